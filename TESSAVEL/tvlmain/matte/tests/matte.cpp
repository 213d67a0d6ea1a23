/*
 * Strokes are begun at known pixels of test pictures, and what the matte then lets through is
 * compared with what lies there. The fixture's document supplies two floors, a ramp, two materials
 * and a red gradient, while later tests build rooms and cube maps of their own. A matte learns its
 * material, plane or colour in beginStroke, so that call comes before processRow, nextSpan,
 * growSpan and strokePlane. Refused pixels show as coverage of zero, whereas spans come back as
 * column ranges whose end is exclusive; the fixture checks that the two agree.
 */
#include "tvlmain/matte/matte.h"

#include <gtest/gtest.h>

#include <numeric>

#include "tvlmain/testing/testroom.h"
#include "zuvvumo/cubemap.h"

namespace {

// The deepest floor lies at 110 units, which is 472446370 and so still fits the 32 bits of a depth
// code.
constexpr std::uint32_t Unit = 4294967;  // depth codes of one unit, which is as long as a pixel is wide

// A flat floor, a ramp of 45 degrees from column 20 to 29, and a floor that lies ten units deeper from there
// on. The floor's columns 5 to 9 are grass, the rest is stone; the last column has no depth and no colour.
class MatteTest : public testing::Test {
protected:
    static constexpr int Width = 50;
    void SetUp() override {
        UseTestTexts();
        ASSERT_EQ(document.createNew(BlankParams(Width, 20)), 0);
        stone = document.createMaterial(L"Stone", {99, 99, 99}, false, false);
        grass = document.createMaterial(L"Green grass", {0, 99, 0}, false, false);
        TileHandle a, b, c, d, e;
        for (int y = 0; y < 20; ++y)
            for (int x = 0; x < Width; ++x) {
                const bool last = x == Width - 1;
                // The ramp meets both floors without a jump: column 19 gives 0, column 20 gives 1,
                // and column 29 gives 10, as deep as the floor that starts at column 30.
                const int deeper = x < 20 ? 0 : x < 30 ? x - 19 : 10;
                *document.layerDepthPixel(x, y, a) = last ? NoDepth : std::uint32_t(100 + deeper) * Unit;
                *document.layerDepthAlphaPixel(x, y, b) = 255;
                *document.layerMaterialPixel(x, y, c) = last ? 0 : x >= 5 && x < 10 ? grass : stone;
                *document.layerMaterialAlphaPixel(x, y, d) = 255;
                *document.layerColourPixel(x, y, e) =
                    last ? RgbaPixel() : RgbaPixel{std::uint8_t(x * 5), 100, 0, 255};
            }
        document.baseColour = nullptr;
    }

    // The columns that a stroke from this one may paint: "0-4,10-19".
    std::string admitted(const MatteSettings& settings, MatteLocks locks, int from) {
        Matte matte(settings, locks);
        matte.beginStroke(from, 10, document);
        // Coverage starts at one everywhere, so a zero found afterwards is the matte's doing.
        std::vector<float> coverage(Width, 1.0f);
        StageRow row;
        row.document = &document;
        row.y = 10;
        row.count = Width;
        row.coverage = coverage.data();
        matte.processRow(row, 0, Width);

        std::string text;
        // Writes the runs of columns that kept coverage. At a refused column end stays equal to
        // first, so the step to first + 1 is what keeps the loop moving. A run of one column is
        // written with both ends, as "49-49".
        for (int first = 0; first < Width;) {
            int end = first;
            while (end < Width && coverage[end] != 0) ++end;
            if (end > first) {
                if (!text.empty()) text += ',';
                text += std::to_string(first) + "-" + std::to_string(end - 1);
            }
            first = std::max(end, first + 1);
        }
        expectSameSpans(matte, text, from);
        return text;
    }

    // The fill must find the run in which the stroke began.
    void expectSameSpans(Matte& matte, const std::string& text, int from) {
        int first = from, last = from + 1;
        // Finding no span is accepted, since inverted restrictions refuse the very pixel where the
        // stroke began.
        if (!matte.nextSpan(first, last, 10, MattingTool::SeedSpan, document)) return;
        const std::string span = std::to_string(first) + "-" + std::to_string(last - 1);
        EXPECT_NE((" " + text + " ").find(span), std::string::npos) << span << " in " << text;
    }

    TestDocument document;
    std::uint16_t stone = 0, grass = 0;
};

}  // namespace

TEST_F(MatteTest, AdmitsWhatIsLikeTheFirstPixel) {
    // The members run plane, orientation, material, colour, so {true} locks the plane alone.
    const MatteLocks material{false, false, true, false}, plane{true}, orientation{false, true},
        colour{false, false, false, true};
    MatteSettings plain, inverted, grassList, allList, near, channel, thick, hue;
    inverted.invert = true;
    grassList.useMaterialList = allList.useMaterialList = true;
    // This has to find "Green grass", so the star stands for the words before and the case of
    // letters doesn't count.
    grassList.materialPatterns = {L"*GRASS"};
    allList.materialPatterns = {L"*"};
    // Red grows by 5 a column: from column 20 with red 100, columns 18 to 22 hold 90 to 110, while
    // column 17 with 85 is too far off.
    near.colourTolerance = 10;
    channel.colourMode = MatteSettings::EachChannel;
    // Red is what differs between the coloured columns, so without it they are all alike.
    channel.red.enabled = false;
    thick.planeTolerance = 100;
    hue.colourMode = MatteSettings::HueLightnessSaturation;
    // Column 10 is {50, 100, 0}, a hue of 90 degrees. Column 7 has 99 and column 13 has 81, both
    // within 10; columns 6 and 14 are 12 degrees off.
    hue.hueTolerance = 10;
    hue.lightnessEnabled = hue.saturationEnabled = false;
    MatteSettings background = grassList;
    // A list without patterns admits no material, which leaves includeBackground alone to let
    // column 49 in.
    background.materialPatterns.clear();
    MatteSettings withBackground = background;
    withBackground.includeBackground = true;

    // Columns 19 and 29, where floor and ramp meet, count for both orientations. Column 49 has
    // neither depth, material nor colour: it passes an inverted plane or material lock, and a
    // colour lock passes it too. A stroke begun there isn't confined by colour at all. With two
    // locks a pixel must satisfy both, so plane 0-19 and stone leave 0-4 and 10-19.
    const struct {
        const char* what;
        MatteSettings settings;
        MatteLocks locks;
        int from;
        const char* admitted;
    } cases[] = {
        {"nothing locked", plain, {}, 7, "0-49"},
        {"material", plain, material, 7, "5-9"},
        {"other materials", inverted, material, 7, "0-4,10-49"},
        {"materials by name", grassList, material, 30, "5-9"},
        {"all materials", allList, material, 30, "0-48"},
        {"no material", background, material, 30, ""},
        {"background", withBackground, material, 30, "49-49"},
        {"plane", plain, plane, 3, "0-19"},
        {"deeper plane", plain, plane, 40, "29-48"},
        {"as far from it as allowed", thick, plane, 3, "0-20"},
        {"pixels without depth", plain, plane, 49, "49-49"},
        {"other planes", inverted, plane, 3, "20-49"},
        {"orientation", plain, orientation, 3, "0-19,29-48"},
        {"orientation of the ramp", plain, orientation, 25, "19-29"},
        {"colour", near, colour, 20, "18-22,49-49"},
        {"channels that count", channel, colour, 20, "0-49"},
        {"hue alone", hue, colour, 10, "7-13,49-49"},
        {"no colour", plain, colour, 49, "0-49"},
        {"plane and material", plain, {true, false, true}, 3, "0-4,10-19"},
    };
    for (const auto& c : cases) EXPECT_EQ(admitted(c.settings, c.locks, c.from), c.admitted) << c.what;
}

TEST_F(MatteTest, OrientationKnowsTheSkyFromAWallThatFacesTheEye) {
    TileHandle tile;
    // These columns hold one and the same code, so their depth is as even as that of the floor.
    // Differences between neighbours alone couldn't tell the two apart.
    for (int y = 0; y < 20; ++y)
        for (int x = 40; x < Width; ++x) *document.layerDepthPixel(x, y, tile) = NoDepth;
    MatteSettings inverted;
    inverted.invert = true;
    EXPECT_EQ(admitted({}, {.orientation = true}, 3), "0-19,29-39");
    EXPECT_EQ(admitted({}, {.orientation = true}, 45), "40-49");
    EXPECT_EQ(admitted(inverted, {.orientation = true}, 3), "20-28,40-49");
}

// A strip of a picture for print, and of panoramas with their front turned either way.
TEST_F(MatteTest, PlanesGoOnToTheirEndsInLargePicturesThatReachFar) {
    const struct {
        RoomCamera camera;
        PixelPoint onWall;
    } cases[] = {{{.width = 3200, .height = 40, .farDepth = 2e7}, {2300, 20}},
                 {{.kind = CameraKind::Parallel, .width = 3200, .height = 40, .farDepth = 2e7}, {2300, 20}},
                 {{.kind = CameraKind::CubeMap, .height = 400, .farDepth = 2e8}, {320, 150}},
                 {{.kind = CameraKind::CubeMap, .height = 400, .farDepth = 2e8, .turned = 45}, {720, 150}}};
    for (const auto& c : cases) {
        TestDocument room;
        MakeRoom(room, c.camera);
        Matte matte({}, {.plane = true});
        matte.beginStroke(c.onWall.x, c.onWall.y, room);
        // The wall is the plane x = 0. Pixels less than 1 from it should pass, and those farther
        // off than a tenth of their distance from the eye must not: at 500 from the eye, that is
        // beyond 50. Pixels in between are left uncounted unless they are within 1.
        int all = 0, admitted = 0, elsewhere = 0;
        for (int y = 0; y < room.height(); y += 10)
            for (int x = 0; x < room.width();) {
                // A row is handed over one tile's width at a time; x moves on in the innermost
                // loop, so the next pass starts at the next tile.
                const TileArea tile = room.tiles.areaAt(x, y);
                std::vector<float> coverage(std::size_t(tile.width), 1.0f);
                StageRow row;
                row.document = &room;
                row.x = x, row.y = y, row.count = tile.width;
                row.coverage = coverage.data();
                matte.processRow(row, 0, tile.width);
                for (const float covered : coverage) {
                    const Zuv::Point<3> place = room.pixelToWorld(x, y, room.baseDepthAt(x, y));
                    const double before = std::abs(place.x);
                    all += before < 1;
                    admitted += before < 1 && covered != 0;
                    elsewhere += before > place.distance(room.camera.eye) / 10 && covered != 0;
                    ++x;
                }
            }
        // Makes sure that the percentage below rests on enough pixels of the wall.
        EXPECT_GT(all, 1000);
        EXPECT_GT(admitted, 0.99 * all) << int(c.camera.kind) << ", " << c.camera.turned;
        EXPECT_EQ(elsewhere, 0) << int(c.camera.kind) << ", " << c.camera.turned;
    }
}

TEST_F(MatteTest, OffersItsPlaneUnlessInverted) {
    MatteSettings settings;
    Zuv::Plane plane;
    Matte matte(settings, {true});
    matte.beginStroke(3, 10, document);
    ASSERT_TRUE(matte.strokePlane(plane));
    // The normal may point either way, hence the absolute value.
    EXPECT_NEAR(std::abs(plane.normal().z), 1, 1e-6);
    settings.invert = true;
    Matte inverted(settings, {true});
    inverted.beginStroke(3, 10, document);
    EXPECT_FALSE(inverted.strokePlane(plane));
    int first = 3, last = 4;
    // The stroke's own pixel lies in the plane that is now refused, so there is no span to start
    // from.
    EXPECT_FALSE(inverted.nextSpan(first, last, 10, MattingTool::SeedSpan, document));
}

TEST_F(MatteTest, SpansStayOnOneFaceOfACubeMap) {
    TestDocument panorama;
    ASSERT_EQ(panorama.createNew(BlankParams(6 * 32, 32, NewDocumentParams::CubeMap)), 0);
    Matte matte({}, {false, false, true});
    matte.beginStroke(40, 10, panorama);
    // Column 40 is on the second face, columns 32 to 63, and the exclusive end is therefore 64.
    int first = 40, last = 41;
    EXPECT_TRUE(matte.growSpan(first, last, 10, panorama));
    EXPECT_EQ(first, 32);
    EXPECT_EQ(last, 64);

    // The ground runs on over the faces' edges in one direction.
    Matte ground({}, {false, true});
    ground.beginStroke(5 * 32 + 16, 16, panorama);
    // The first, middle and last columns of the sixth face must each yield the whole face, 160 to
    // 192, though neighbours of the outer two lie across an edge.
    for (const int x : {5 * 32, 5 * 32 + 16, 6 * 32 - 1}) {
        first = x, last = x + 1;
        ASSERT_TRUE(ground.nextSpan(first, last, 16, 1, panorama)) << x;
        EXPECT_EQ(first, 5 * 32);
        EXPECT_EQ(last, 6 * 32);
    }
}

// There the pixels on the left and above are copies of one.
TEST_F(MatteTest, OrientationIsKnownInACubesCorner) {
    TestDocument panorama;
    MakeRoom(panorama, {CameraKind::CubeMap, 0, 128});
    Matte wall({}, {false, true});
    // The stroke begins away from the corner, so its orientation is known, and the corner pixel is
    // then measured against it.
    wall.beginStroke(5, 5, panorama);
    int first = 0, last = 1;
    EXPECT_TRUE(wall.nextSpan(first, last, 0, MattingTool::RangeToScan, panorama));
}

TEST_F(MatteTest, AdmitsAllCopiesOfAPixelOrNone) {
    constexpr int s = 32;
    TestDocument panorama;
    MakeRoom(panorama, {.kind = CameraKind::CubeMap, .height = s});
    // Starts in the middle of the sixth, the first and the second face, for surfaces that face
    // different ways.
    for (const PixelPoint start : {PixelPoint{5 * s + 16, 16}, {16, 16}, {s + 16, 16}}) {
        Matte matte({}, {.orientation = true});
        matte.beginStroke(start.x, start.y, panorama);
        // Asks about a single pixel by way of a row that is one column long.
        const auto admits = [&](PixelPoint at) {
            float coverage = 1;
            StageRow row;
            row.document = &panorama;
            row.x = at.x, row.y = at.y, row.count = 1;
            row.coverage = &coverage;
            matte.processRow(row, 0, 1);
            return coverage != 0;
        };
        // Goes through all 6144 pixels and compares each with the one that stands for its copies.
        // A difference would let a stroke paint one copy and leave another, which would show as a
        // seam.
        for (int y = 0; y < s; ++y)
            for (int x = 0; x < 6 * s; ++x)
                EXPECT_EQ(admits({x, y}), admits(CanonicalCubePixel(s, {x, y}))) << x << ", " << y;
    }
}
