/*
 * The tests run an edge effect over a small picture or a room with depth and read back what has
 * landed on the layer, where alpha is the strength of the line. The fixture sets a recolour tool
 * first, draw() makes the effect current and covers the document with it, and lineAt() turns part
 * of a row into text. What is expected comes from the scene itself: a known border, a slow search
 * around each pixel, or the world position behind a pixel.
 */
#include "tvlmain/edges/edges.h"

#include "tvlmain/testing/coverall.h"
#include "tvlmain/testing/testroom.h"
#include "zuvcore/random.h"
#include "zuvvumo/cubemap.h"

namespace {

constexpr RgbaPixel White{255, 255, 255, 255}, Black{0, 0, 0, 255};

class Edges : public StagesOnPicture {
protected:
    void SetUp() override {
        StagesOnPicture::SetUp();
        // One colour at full strength, so that the alpha on the layer depends on the effect alone.
        SetCurrentRecolourTool(Zuv::MakeHandle<LinearRecolour>(RgbPixel{}, 1.0f));
    }
    // The picture, its layer and the recolour tool must be in place before this, since cover()
    // paints at once with the tools that are current.
    void draw(const EdgeSettings& settings) {
        SetCurrentEffectTool(MakeEdgeEffect(settings));
        cover();
    }
    // Which pixels of the row are covered, from x on.
    std::string lineAt(int x, int y, int count) {
        std::string line;
        for (int i = 0; i < count; ++i) line += painted(x + i, y).alpha == 0 ? '.' : '#';
        return line;
    }
};

TEST_F(Edges, MaterialsHaveTheirLineOnOneSide) {
    EdgeSettings settings;
    settings.type = EdgeSettings::Material;
    // The material changes between x = 31 and x = 32, and the fine line lies on 32 alone, the
    // sixth letter from 27 on. Width 2 reaches 2 / 2 = 1 pixel to each side, so 31 to 33, and
    // width 5 reaches 2, so 30 to 34.
    for (const auto& [width, line] : {std::pair(1, ".....#...."), {2, "....###..."}, {5, "...#####.."}}) {
        makePicture(64, 64, [](int, int) { return White; });
        fill(document.baseMaterial, [](int x, int) { return std::uint16_t(x < 32 ? 3 : 5); });
        useEmptyLayer();
        settings.lineWidth = width;
        draw(settings);
        EXPECT_EQ(lineAt(27, 30, 10), line);
    }
}

// As far as half its width around each pixel of a fine line, over tiles and faces; where several reach, the
// strongest counts.
TEST_F(Edges, WideLinesAreRoundAtEachPixel) {
    constexpr int Side = 300;
    for (const int kind : {NewDocumentParams::Plan, NewDocumentParams::CubeMap}) {
        const bool isPanorama = kind == NewDocumentParams::CubeMap;
        Zuv::RandomGenerator random;
        // Some spots of all strengths, and dense ones.
        const auto pixel = [&](int x, int y) {
            // The left half of a face gets few spots and the right half many, in bands of 20 rows
            // with 40 empty ones between. The widest line, 24, reaches only 12 rows out of a band,
            // so blank rows remain that would show a line going too far.
            const double share = x % Side < Side / 2 ? 0.002 : 0.2;
            const bool isSpot = y % 60 < 20 && random.unit() < share;
            return isSpot ? RgbaPixel{std::uint8_t(random.unit() * 255), 255, 255, 255} : White;
        };
        makePicture(isPanorama ? 6 * Side : Side, Side, pixel, kind);
        EdgeSettings settings;
        settings.type = EdgeSettings::Colour;
        const auto alphas = [&](int width) {
            useEmptyLayer();
            settings.lineWidth = width;
            draw(settings);
            std::vector<int> all;
            for (int y = 0; y < Side; ++y)
                for (int x = 0; x < Side; ++x) all.push_back(painted(x, y).alpha);
            return all;
        };
        const std::vector<int> fine = alphas(1);
        for (const int width : {2, 9, 24}) {
            const std::vector<int> wide = alphas(width);
            // The search below knows only the first face of a panorama, while lines may reach in
            // from its neighbours. A border wider than half a line is therefore left out there.
            const int half = width / 2, margin = isPanorama ? half + 1 : 0;
            int wrong = 0, drawn = 0;
            for (int y = margin; y < Side - margin; ++y)
                for (int x = margin; x < Side - margin; ++x) {
                    int strongest = 0;
                    for (int row = std::max(0, y - half); row <= std::min(Side - 1, y + half); ++row)
                        for (int column = std::max(0, x - half); column <= std::min(Side - 1, x + half);
                             ++column) {
                            const int dx = column - x, dy = row - y;
                            // Distance against half the width, in whole numbers. For width 9 the
                            // offset (4, 2) gives 4 * 20 = 80, within 81, while (4, 3) gives 100
                            // and is left out.
                            if (4 * (dx * dx + dy * dy) <= width * width)
                                strongest = std::max(strongest, fine[std::size_t(row * Side + column)]);
                        }
                    wrong += wide[std::size_t(y * Side + x)] != strongest;
                    drawn += strongest > 0;
                }
            EXPECT_EQ(wrong, 0) << kind << ", " << width;
            EXPECT_GT(drawn, Side * Side / 10);
        }
    }
}

TEST_F(Edges, ColoursByTheirDifference) {
    // With colourStep at 25, a difference of four steps gives a full line and one of two steps
    // gives 64, on both sides unless contours keeps it to the dark one. 20 is less than a step and
    // gives nothing.
    const struct {
        int difference;
        bool contours;
        int left, right;  // alpha on the dark and the light side
    } cases[] = {{100, false, 255, 255}, {50, false, 64, 64}, {50, true, 255, 0}, {20, true, 0, 0}};
    for (const auto& c : cases) {
        makePicture(64, 64, [&](int x, int) {
            return RgbaPixel{std::uint8_t(x < 32 ? 100 : 100 + c.difference), 100, 100, 255};
        });
        EdgeSettings settings;
        settings.type = EdgeSettings::Colour;
        settings.contours = c.contours;
        draw(settings);
        EXPECT_EQ(painted(31, 30).alpha, c.left) << c.difference;
        EXPECT_EQ(painted(32, 30).alpha, c.right) << c.difference;
        EXPECT_EQ(painted(40, 30).alpha, 0);
    }
}

// Floor and two walls: lines where they meet, and none on them, however they are seen.
TEST_F(Edges, SurfacesHaveLinesWhereTheyMeet) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap}) {
        SCOPED_TRACE(int(kind));
        if (document.width() != 0) document.reset();
        MakeRoom(document, {kind, 320, 240});
        useEmptyLayer();
        EdgeSettings bends;
        bends.order = 1;
        bends.k = 2, bends.kl = 10;
        draw(bends);
        int drawn = 0, wrong = 0;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) {
                const std::uint32_t depth = document.baseDepthAt(x, y);
                if (painted(x, y).alpha < 128 || depth < 50000000) continue;  // there the view is cut off
                ++drawn;
                // All of them lie near two of the planes x = 0, y = 0 and z = 0.
                const Zuv::Point<3> p = document.pixelToWorld(x, y, depth);
                // The tolerance grows with the distance, as a pixel covers more of the room
                // farther away: at 2000 it is 200. One plane within it means a point on a surface,
                // two a seam and three the corner.
                const double close = p.distance(document.camera.eye) / 10;
                const int near = (std::abs(p.x) < close) + (std::abs(p.y) < close) + (std::abs(p.z) < close);
                wrong += near < 2;
            }
        EXPECT_GT(drawn, 200);
        EXPECT_EQ(wrong, 0);
    }
}

TEST_F(Edges, SurfacesHaveTheSameLinesHoweverFarThePictureReaches) {
    EdgeSettings settings;
    settings.k = 2, settings.kl = 10;
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::CubeMap}) {
        std::vector<int> lines[2];
        for (const bool isFar : {false, true}) {
            if (document.width() != 0) document.reset();
            MakeRoom(document, {kind, 320, 240, isFar ? 5e6 : 2e4});
            useEmptyLayer();
            draw(settings);
            for (int y = 0; y < document.height(); ++y)
                for (int x = 0; x < document.width(); ++x) {
                    const Zuv::Point<3> p = document.pixelToWorld(x, y, document.baseDepthAt(x, y));
                    const double distance = p.distance(document.camera.eye);
                    // Pixels out of this range still push a 0, so that the same index means the
                    // same pixel in both lists.
                    const bool isCompared = distance > 1000 && distance < 6000;
                    lines[isFar].push_back(isCompared ? painted(x, y).alpha : 0);
                }
        }
        int drawn = 0, others = 0;
        for (std::size_t i = 0; i < lines[0].size(); ++i) {
            drawn += lines[0][i] > 128;
            others += std::abs(lines[0][i] - lines[1][i]) > 32;
        }
        EXPECT_GT(drawn, 100) << int(kind);
        // Positions come from each picture's own depths, so a pixel at the limit of the range can
        // count in one and not in the other. Fewer than a twentieth of the drawn pixels may
        // differ.
        EXPECT_LT(others, drawn / 20) << int(kind);
    }
}

// The corner of the walls, in strips of pictures from small to print size.
TEST_F(Edges, SurfacesHaveFullLinesAndNothingElseInAllSizes) {
    for (const RoomCamera& room : {RoomCamera{.width = 320, .height = 40},
                                   {.width = 3200, .height = 40, .farDepth = 2e7},
                                   {.kind = CameraKind::CubeMap, .height = 120}}) {
        if (document.width() != 0) document.reset();
        MakeRoom(document, room);
        useEmptyLayer();
        draw({});
        int full = 0, stray = 0;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) {
                const Zuv::Point<3> p = document.pixelToWorld(x, y, document.baseDepthAt(x, y));
                const double close = p.distance(document.camera.eye) / 10;
                const int near = (std::abs(p.x) < close) + (std::abs(p.y) < close) + (std::abs(p.z) < close);
                full += near > 1 && painted(x, y).alpha > 250;
                stray += near == 1 && p.distance(document.camera.eye) < 6000 && painted(x, y).alpha != 0;
            }
        // In the flat strips that is one full pixel for each of the 40 rows, on average.
        EXPECT_GE(full, 40) << room.width;
        EXPECT_EQ(stray, 0) << room.width;
    }
}

TEST_F(Edges, LinesGoOnOverThePanoramasSeams) {
    constexpr int Side = 64;
    // One material in front, and two around, one above the other.
    const auto materialAt = [](int x, int y) {
        // Copies of an edge pixel on different faces resolve to one place and so get the same
        // material. Testing x and y directly would give the two sides of a seam different ones.
        const PixelPoint p = CanonicalCubePixel(Side, {x, y});
        return std::uint16_t(p.x < Side ? 5 : p.y > 30 ? 1 : 0);
    };
    makePicture(
        6 * Side, Side, [](int, int) { return White; }, NewDocumentParams::CubeMap);
    fill(document.baseMaterial, materialAt);
    useEmptyLayer();
    EdgeSettings settings;
    settings.type = EdgeSettings::Material;
    draw(settings);
    for (int y = 1; y < Side - 1; ++y) {
        EXPECT_EQ(painted(Side - 1, y).alpha, 255) << y;
        EXPECT_EQ(painted(Side, y).alpha, 255) << y;
    }
    // Row 31 is the first with material 1, and these eight pixels lie four on each side of the
    // border between the third and the fourth face.
    EXPECT_EQ(lineAt(3 * Side - 4, 31, 8), "########");
}

TEST_F(Edges, StepsAreSmoothedAlongTheEdge) {
    // A jagged upright edge.
    makePicture(64, 64, [](int x, int y) { return x < 32 + y / 8 % 2 ? Black : White; });
    // The tool from SetUp would lay its single colour; here the smoothed colours themselves have
    // to arrive.
    SetCurrentRecolourTool(nullptr);
    EdgeSettings settings;
    settings.type = EdgeSettings::Colour;
    SetCurrentEffectTool(MakeEdgeSmoothing(settings, 0.5f));
    cover();
    EXPECT_EQ(painted(10, 10).alpha, 0);
    int between = 0;
    for (int y = 0; y < 64; ++y) {
        const int grey = document.compositeColourAt(32, y).red;
        between += grey > 20 && grey < 235;
    }
    // The edge shifts by one pixel every 8 rows, so column 32 changes colour 7 times in 64 rows,
    // at 8, 16 and so on up to 56. That asks for one grey pixel per step on average.
    EXPECT_GE(between, 7);
}

}  // namespace
