/*
 * Tests the water tool by painting strokes on small pictures and reading the pixels back. The
 * fixture sets the pigment to pure green, so on red and blue grounds the green channel tells how
 * much pigment was laid, and on white a loss of green tells how much red was smeared. Later tests
 * cover clear ground, settings out of range, use without marks, and cube maps, whose faces have to
 * join without seams.
 */
#include "tvlmain/water/water.h"

#include "tvlmain/brush/brushapplicator.h"
#include "tvlmain/testing/coverall.h"
#include "tvlmain/toolboxstate.h"
#include "zuvvumo/cubemap.h"

namespace {

constexpr RgbaPixel White{255, 255, 255, 255}, Red{255, 0, 0, 255}, Blue{0, 0, 255, 255};

class WetPaint : public StagesOnPicture {
protected:
    void SetUp() override {
        StagesOnPicture::SetUp();
        // The toolbox outlives a test, so its colour is kept here and put back in TearDown.
        // Otherwise later tests would start with this green.
        colourBefore = Toolbox().recolourColour;
        Toolbox().recolourColour = {0, 255, 0};
    }
    void TearDown() override {
        StagesOnPicture::TearDown();
        Toolbox().recolourColour = colourBefore;
    }

    void stroke(const WaterSettings& settings, const std::vector<StrokePoint>& points, int size = 20) {
        SetCurrentEffectTool(Zuv::MakeHandle<Water>(settings));
        BrushSettings brush;
        brush.size = size;
        brush.spaced = true;
        brush.spacing = 0.1f;
        paint(BrushApplicator::create(brush), points);
    }

    RgbPixel colourBefore;
};

// Without pigment, what changes in the picture can come only from dragged colour.
constexpr WaterSettings Smearing{.smear = 90, .pigment = 0};

TEST_F(WetPaint, SmearsAColourAlongAndTheSameWayInAllDirections) {
    const struct { int dx, dy; } ways[] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}};
    std::vector<int> redThere;
    // The sum is the distance from the centre along the way, so the red half always lies behind
    // the stroke. The pixel 15 further on was white, and 255 minus its green is the share of red
    // that reached it.
    for (const auto& way : ways) {
        // The stroke begins on red and goes out onto white.
        makePicture(101, 101,
                    [&](int x, int y) { return (x - 50) * way.dx + (y - 50) * way.dy <= 0 ? Red : White; });
        const auto along = [&](int distance) {
            return StrokePoint{50 + way.dx * distance, 50 + way.dy * distance};
        };
        stroke(Smearing, {along(-20), along(35)});
        const auto at = along(15);
        redThere.push_back(255 - painted(at.x, at.y).green);
    }
    EXPECT_GT(redThere[0], 60) << "smeared";
    for (const int red : redThere) EXPECT_NEAR(red, redThere[0], 3);
}

TEST_F(WetPaint, SmearsInkIntoClearGroundAsOntoWhiteButPaintsNoWhite) {
    const auto smeared = [&](RgbaPixel ground, const WaterSettings& settings) {
        makePicture(101, 60, [&](int x, int) { return x < 50 ? Red : ground; });
        document.layers[0].visible = false;
        document.layers[1].colour = Zuv::MakeHandle<RgbaBitmap>(*document.baseColour);
        document.markTileDirty(0), document.markTileDirty(1);
        stroke(settings, {{30, 30}, {85, 30}});
        std::vector<RgbaPixel> row(101);
        document.layers[1].colour->readRow(0, 30, row);
        return row;
    };
    for (const float pigment : {0.0f, 20.0f}) {
        const WaterSettings settings{.wetness = 50, .smear = 90, .pigment = pigment};
        const auto onWhite = smeared(White, settings), onClear = smeared({}, settings);
        for (std::size_t x = 0; x < onWhite.size(); ++x) {
            EXPECT_NEAR(OverWhite(onClear[x]).red, onWhite[x].red, 4) << x;
            EXPECT_NEAR(OverWhite(onClear[x]).green, onWhite[x].green, 4) << x;
            // Red over white has a green of 255 minus its alpha, so 127 means an alpha of 128.
            // Green pigment would break this relation, hence the check without it.
            if (pigment == 0) {
                EXPECT_NEAR(onClear[x].alpha, 255 - onWhite[x].green, 4) << x;
            }
        }
        EXPECT_LT(onWhite[55].green, 230) << "smeared";
    }
}

TEST_F(WetPaint, PigmentMixesInAsMuchAsItSays) {
    // A single point makes a single mark, which has nothing to drag yet, so even a smear of 250
    // changes nothing. 20 percent of 255 is 51, and the blue left is 204. Pigment beyond 0 to 100
    // percent ends at the nearer limit.
    const struct {
        WaterSettings settings;
        int green;  // laid once on blue
    } cases[] = {
        {{.smear = 0, .pigment = 0}, 0},     {{.smear = 0, .pigment = 20}, 51},
        {{.smear = 0, .pigment = 500}, 255},  // from a style
        {{.smear = 0, .pigment = -500}, 0},  {{.smear = -50, .pigment = 20}, 51},
        {{.smear = 250, .pigment = 20}, 51},
    };
    for (const auto& c : cases) {
        makePicture(60, 60, [](int, int) { return Blue; });
        stroke(c.settings, {{30, 30}});
        EXPECT_EQ(painted(30, 30).green, c.green);
        EXPECT_EQ(painted(30, 30).blue, 255 - c.green);
    }
}

TEST_F(WetPaint, WithoutMarksItLaysTheColour) {
    makePicture(20, 20, [](int, int) { return Blue; });
    // cover() is used in place of a stroke, and the tool lays its colour whole instead of mixing
    // it.
    SetCurrentEffectTool(Zuv::MakeHandle<Water>(WaterSettings{}));
    cover();
    EXPECT_EQ(painted(5, 5), (RgbaPixel{0, 255, 0, 255}));
    makePicture(20, 20, [](int x, int) { return x < 10 ? Blue : Red; });
    SetCurrentEffectTool(Zuv::MakeHandle<Water>(WaterSettings{.pigmentRestore = true}));
    cover();
    EXPECT_EQ(painted(15, 5), Blue) << "the colour where the stroke began";
}

// Both reds are near 255, so a mix that went past the limit and wrapped around would come out
// dark. Hence the bound of 128.
TEST_F(WetPaint, MoreThanAllOfTheSmearStaysWithinTheColours) {
    makePicture(100, 40, [](int x, int) {
        return x < 40 ? RgbaPixel{250, 10, 10, 255} : RgbaPixel{240, 0, 0, 255};
    });
    stroke({.smear = 400, .pigment = 0}, {{20, 20}, {80, 20}});
    for (int x = 15; x < 85; ++x) EXPECT_GT(painted(x, 20).red, 128) << x;
}

TEST_F(WetPaint, ShowsNoSeamsWhereTheFacesOfAPanoramaMeet) {
    constexpr int s = 64;
    makePicture(
        6 * s, s,
        [](int x, int y) {
            // Of the direction, so that the picture itself has no seams.
            const auto d = CubePixelToDirection(s, PixelPoint{x, y}).unit();
            const auto wave = [](double v) { return std::uint8_t(127.5 + 127.5 * std::sin(4 * v)); };
            return RgbaPixel{wave(d.x + d.y), wave(d.y - d.z), wave(d.z), 255};
        },
        NewDocumentParams::CubeMap);
    // Over the edge from the front to the right, and into the upper corner.
    stroke({.wetness = 50, .smear = 90, .pigment = 10}, {{s - 14, 20}, {s + 12, 20}, {s - 3, 2}}, 16);
    int compared = 0;
    for (int x = 0; x < 6 * s; ++x)
        for (int y = 0; y < s; ++y) {
            const PixelPoint first = CanonicalCubePixel(s, {x, y});
            // Skips pixels that are their own canonical one, as they would be compared with
            // themselves. The count afterwards makes sure that the loop didn't skip everything.
            if (first == PixelPoint{x, y} || painted(first.x, first.y).alpha == 0) continue;
            const RgbaPixel a = painted(x, y), b = painted(first.x, first.y);
            EXPECT_EQ(RgbPixel(a.red, a.green, a.blue), RgbPixel(b.red, b.green, b.blue)) << x << ' ' << y;
            ++compared;
        }
    EXPECT_GT(compared, 10);
}

// Where a mark drags from nothing, the picture beneath shows as a line.
TEST_F(WetPaint, IsAsSmoothInPanoramasAsOnFlatPictures) {
    constexpr int s = 160;
    Toolbox().recolourColour = {255, 0, 0};
    for (const auto kind : {NewDocumentParams::Plan, NewDocumentParams::CubeMap}) {
        makePicture(
            6 * s, s, [](int, int) { return White; }, kind);
        stroke({}, {{20, 50}, {140, 60}}, 40);
        int worst = 0;
        for (int x = 60; x < 130; ++x)
            for (int y = 45; y < 65; ++y) {
                // Compares each pixel with the mean of its left and right neighbours. A smooth
                // slope gives about 0, while a line one pixel wide stands out: 110 between 100 and
                // 104 gives 8 and fails.
                const int beside = (painted(x - 1, y).green + painted(x + 1, y).green) / 2;
                worst = std::max(worst, std::abs(painted(x, y).green - beside));
            }
        EXPECT_LT(worst, 6) << kind;
    }
}

}  // namespace
