/*
 * Runs the filters on small pictures and checks what they paint. A test makes a picture, makes the
 * filter for some settings the current effect tool, covers the picture with it and reads single
 * pixels or the whole look back. Expected values come from a slow second calculation, from numbers
 * worked out by hand, or from a second run that has to look the same. Since a filter paints into
 * the document, most loops make a new picture for each case.
 */
#include "tvlmain/filters/filters.h"

#include <cmath>

#include "tvlmain/brush/brushapplicator.h"
#include "tvlmain/filler/filler.h"
#include "tvlmain/filters/dithermatrix.h"
#include "tvlmain/filters/filtereffect.h"
#include "tvlmain/testing/coverall.h"
#include "zuvcore/random.h"
#include "zuvvumo/cubemap.h"

namespace {

// Nothing has no colour either, so a comparison with it also fails for a clear pixel that kept
// some colour.
constexpr RgbaPixel White{255, 255, 255, 255}, Black{0, 0, 0, 255}, Red{255, 0, 0, 255}, Nothing{};

using Settings = FilterSettings;

class Filters : public StagesOnPicture {
protected:
    void filter(const Settings& settings) {
        // cover() isn't told what to paint with, so the tool must be the current one before it
        // runs.
        SetCurrentEffectTool(MakeFilter(settings));
        cover();
    }
    static Settings settingsOf(int kind) {
        Settings settings;
        settings.kind = kind;
        return settings;
    }
};

// Alpha is left out; tests that care about it compare it on their own.
int largestDifference(RgbaPixel a, RgbaPixel b) {
    return std::max({std::abs(a.red - b.red), std::abs(a.green - b.green), std::abs(a.blue - b.blue)});
}

// Colours without any order, of which some are transparent.
auto noisyPixels() {
    // The fixed seed gives the same colours in each run. They depend on the order of the calls and
    // not on the place, which is why the generator lives in the returned function. Values in
    // braces are evaluated from left to right, so the channels too get theirs in a fixed order.
    // About one pixel in five has a random alpha.
    return [random = Zuv::RandomGenerator(7)](int, int) mutable {
        const auto byte = [&] { return std::uint8_t(random.next() >> 8); };
        return RgbaPixel{byte(), byte(), byte(), random.next() % 5 == 0 ? byte() : std::uint8_t(255)};
    };
}

TEST_F(Filters, SmoothingIsTheWeightedMeanOfAllPixelsAroundAsFarAsTheyShow) {
    // The nine weights add up to 2.032, so the middle one should be 1 / 2.032, about 0.492.
    constexpr double Beside = 0.25, Corner = 0.008, Sum = 1 + 4 * Beside + 4 * Corner;
    const double ofRadius1[] = {Corner, Beside, Corner, Beside, 1, Beside, Corner, Beside, Corner};
    for (std::size_t i = 0; i < 9; ++i)
        EXPECT_NEAR(Kernel::softDisc(1).weights.at(i), ofRadius1[i] / Sum, 1e-4) << i;
    // Radius 0 must leave the picture alone. With 40 the window is 81 pixels high, more than the
    // 70 of the picture, so it sticks out above and below at once.
    for (int radius : {0, 1, 3, 4, 9, 40}) {
        SCOPED_TRACE(radius);
        makePicture(150, 70, noisyPixels());
        Settings settings;
        settings.range = radius;
        filter(settings);
        const Kernel disc = Kernel::softDisc(radius);
        for (PixelPoint p : {PixelPoint{0, 0}, {75, 30}, {63, 69}, {149, 2}, {128, 64}}) {
            double red = 0, green = 0, blue = 0, alpha = 0;
            for (int dy = -radius; dy <= radius; ++dy)
                for (int dx = -radius; dx <= radius; ++dx) {
                    // Beyond the edge the nearest pixel of the picture is repeated. The base
                    // colour can still be read after filtering, as the paint doesn't go into it.
                    const RgbaPixel c =
                        document.baseColourAt(std::clamp(p.x + dx, 0, 149), std::clamp(p.y + dy, 0, 69));
                    // A pixel counts as much as it shows: at alpha 51 its weight is a fifth. The
                    // weights of the disc add up to 1, so the sum of these is the alpha of the
                    // result, and the colours have to be divided by it.
                    const double w = disc.weights[(dy + radius) * disc.width + dx + radius] * c.alpha / 255;
                    red += c.red * w, green += c.green * w, blue += c.blue * w, alpha += w;
                }
            const auto mean = [&](double sum) { return std::uint8_t(sum / alpha + 0.5); };
            const RgbaPixel expected{mean(red), mean(green), mean(blue), std::uint8_t(alpha * 255 + 0.5)};
            // One step of difference is allowed for rounding.
            EXPECT_LE(largestDifference(painted(p.x, p.y), expected), 1) << p.x << ' ' << p.y;
            EXPECT_NEAR(painted(p.x, p.y).alpha, expected.alpha, 1) << p.x << ' ' << p.y;
        }
    }
}

TEST_F(Filters, WhereAllAroundIsTransparentNothingIsPainted) {
    Settings smallDisc, largeDisc, means;
    // The last clear column is 39. Pixel 25 is 14 columns from it and pixel 60 is 20 from the
    // first red one, so a range of 8 sees only one side from either.
    smallDisc.range = 2, largeDisc.range = 8, means.keepEdge = true;
    for (const Settings& settings : {smallDisc, largeDisc, means}) {
        makePicture(80, 40, [](int x, int) { return x < 40 ? Nothing : Red; });
        filter(settings);
        EXPECT_EQ(painted(25, 20), Nothing);
        EXPECT_EQ(painted(60, 20), Red);
    }
}

// Ink with soft edges in a layer of its own, the only one that shows.
class FiltersOnInk : public Filters {
protected:
    static constexpr int Width = 160, Height = 100;
    static RgbaPixel ink(int x, int y) {
        // Fully opaque up to 18 pixels from the middle, as 1.6 - 18 / 30 is 1, and clear from 48
        // on. The ink thus ends inside the picture, and its corners are clear ground.
        const double distance = std::hypot(x - 80, y - 50), alpha = std::clamp(1.6 - distance / 30, 0.0, 1.0);
        const RgbPixel colour = x < 80 ? RgbPixel{200, 30, 20} : RgbPixel{30, 50, 160};
        if (alpha == 0) return {};
        return {colour.red, colour.green, colour.blue, std::uint8_t(alpha * 255)};
    }
    // Looks like ink() but is opaque, so a filter sees the same colours without any alpha.
    static RgbaPixel inkOnWhite(int x, int y) {
        const RgbPixel seen = OverWhite(ink(x, y));
        return {seen.red, seen.green, seen.blue, 255};
    }
    template <class Pixel>
    void makeLayer(const Pixel& pixel, float opacity) {
        makePicture(Width, Height, pixel);
        // The base would show through the clear parts, so it is hidden, and layer 1 gets the
        // pixels in a bitmap of its own.
        document.layers[0].visible = false;
        DocumentLayer& layer = document.layers[1];
        layer.colour = Zuv::MakeHandle<RgbaBitmap>(*document.baseColour);
        layer.opacity = opacity;
        // The layers were changed directly here, so the tiles have to be marked by hand for the
        // picture to be composed anew.
        for (int tile = 0; tile < document.tiles.tileCount(); ++tile) document.markTileDirty(tile);
    }
    std::vector<RgbPixel> look() {
        std::vector<RgbPixel> look;
        for (int y = 0; y < Height; ++y)
            for (int x = 0; x < Width; ++x) look.push_back(OverWhite(document.compositeColourAt(x, y)));
        // Over white, clear ground and white ground give the same colour, which makes the two
        // kinds of layer comparable.
        return look;
    }
    // Counts the pixels where some channel is off by more than 4, so that roundings don't count.
    // The second list must be at least as long as the first.
    static int differing(const std::vector<RgbPixel>& a, const std::vector<RgbPixel>& b) {
        int count = 0;
        for (std::size_t i = 0; i < a.size(); ++i)
            count += std::abs(a[i].red - b[i].red) > 4 || std::abs(a[i].green - b[i].green) > 4 ||
                     std::abs(a[i].blue - b[i].blue) > 4;
        return count;
    }
};

TEST_F(FiltersOnInk, LookTheSameOnClearGroundAsOnWhite) {
    const auto with = [](int kind, auto set) {
        Settings settings = settingsOf(kind);
        set(settings);
        return settings;
    };
    const auto nothing = [](Settings&) {};
    const struct {
        const char* name;
        Settings settings;
        bool atAnyOpacity = false;  // else the roundings of a faint layer decide
    } cases[] = {
        {"small disc", with(Settings::Smooth, [](Settings& s) { s.range = 2; }), true},
        {"large disc", with(Settings::Smooth, [](Settings& s) { s.range = 12; }), true},
        {"edges kept", with(Settings::Smooth, [](Settings& s) { s.keepEdge = true; })},
        {"sharpen", with(Settings::Sharpen, [](Settings& s) { s.sharpness = 2; }), true},
        {"noise", with(Settings::Noise, nothing), true},
        {"hue", with(Settings::Hue, [](Settings& s) { s.hue = 90; }), true},
        {"majority", with(Settings::Majority, nothing)},
        {"majority by brightness", with(Settings::Majority, [](Settings& s) { s.majorityType = 1; })},
        {"edge blur", with(Settings::Edges, [](Settings& s) { s.edgeType = EdgeSettings::Colour; }), true},
        {"dither matrix", with(Settings::Halftone, [](Settings& s) { s.halfType = Settings::Ordered; })},
    };
    for (const auto& c : cases)
        for (const float opacity : {1.0f, 0.5f}) {
            // Cases without the flag run at full opacity only.
            if (opacity < 1 && !c.atAnyOpacity) continue;
            SCOPED_TRACE(testing::Message() << c.name << ", " << opacity);
            makeLayer(inkOnWhite, opacity);
            filter(c.settings);
            const std::vector<RgbPixel> onWhite = look();
            // The layer is made anew, as the first run has painted on it. Apart from the ground,
            // both runs have the same settings and opacity.
            makeLayer(ink, opacity);
            filter(c.settings);
            EXPECT_EQ(differing(look(), onWhite), 0);
            // The pixel is about 90 from the middle, far outside the ink that ends at 48, so a
            // filter has nothing to paint there.
            EXPECT_EQ(painted(3, 3).alpha, 0) << "clear ground isn't painted";
        }
}

TEST_F(FiltersOnInk, ThatMakeNewTonesKeepItsDarkness) {
    const auto darkness = [this] {
        double sum = 0;
        // White counts 0 and black 765, three times 255. A halftone changes the single pixels a
        // lot, but the sum over the picture may move by only 3 percent.
        for (const RgbPixel p : look()) sum += 765 - p.red - p.green - p.blue;
        return sum;
    };
    Settings hilbert = settingsOf(Settings::Halftone);
    hilbert.halfType = Settings::Hilbert;
    for (const Settings& settings :
         {settingsOf(Settings::Halftone), hilbert, settingsOf(Settings::Classify)}) {
        makeLayer(ink, 1);
        const double before = darkness();
        filter(settings);
        EXPECT_NEAR(darkness() / before, 1, 0.03) << settings.kind << ", " << settings.halfType;
        // New tones must come from the ink alone: ground that was clear gets no dots.
        EXPECT_EQ(painted(3, 3).alpha, 0);
    }
}

TEST_F(FiltersOnInk, ThatChangeNothingLeaveItAsItIsWithEachTool) {
    BrushSettings brush;
    // Much larger than the picture of 160 by 100, so that a short stroke from its middle can cover
    // it.
    brush.size = 300;
    brush.continuous = false;
    // The tools differ in how they lay the paint on, and one has a strength of only 0.6. Where a
    // filter returns the colour it got, neither soft edges nor a faint layer may become denser or
    // paler by it.
    const Zuv::Handle<Applicator> tools[] = {Zuv::MakeHandle<CoverAll>(0.6f), Zuv::MakeHandle<Filler>(false),
                                             BrushApplicator::create(brush)};
    Settings smooth;
    // A disc of radius 0 is only the pixel itself. The other settings are used as they are by
    // default, which has to mean no change.
    smooth.range = 0;
    for (const Settings& settings :
         {smooth, settingsOf(Settings::Custom), settingsOf(Settings::Brightness), settingsOf(Settings::Hue)})
        for (const float opacity : {1.0f, 0.5f, 0.1f})
            for (const auto& tool : tools) {
                makeLayer(ink, opacity);
                const std::vector<RgbPixel> before = look();
                SetCurrentEffectTool(MakeFilter(settings));
                paint(tool, {{80, 50}, {90, 50}});
                EXPECT_EQ(differing(look(), before), 0) << settings.kind << ", " << opacity;
            }
}

TEST_F(FiltersOnInk, LeaveWhatTheyCannotSee) {
    for (const bool isHidden : {false, true}) {
        // The layer is invisible for one reason at a time: first an opacity of 0 while it is
        // switched on, then full opacity while it is switched off.
        makeLayer(ink, isHidden ? 1 : 0);
        document.layers[1].visible = !isHidden;
        filter(settingsOf(Settings::Hue));
        EXPECT_EQ(painted(80, 50), ink(80, 50));
    }
}

TEST_F(Filters, KernelsOfTheTables) {
    const auto stripes = [](int x, int) {
        // The step of 10 lies between columns 31 and 32, the two that are read beside it.
        return x < 32 ? RgbaPixel{100, 100, 100, 255} : RgbaPixel{110, 110, 110, 255};
    };
    Settings emboss = settingsOf(Settings::Emboss), sharpen = settingsOf(Settings::Sharpen);
    emboss.emboss = 3;  // light from the left
    sharpen.sharpness = 0;
    Settings zeros = settingsOf(Settings::Custom), identity = settingsOf(Settings::Custom);
    zeros.weights = {};
    zeros.offset = 77;
    Settings corner = zeros;
    // The offset of 77 was copied along with the weights and has to go, or it would be added to
    // the result.
    corner.offset = 0;
    corner.weights[4][4] = 1;
    // The flat value is read at the left, where the colour is 100. At the step the difference of
    // 10 counts three times: emboss gives 128 - 30 on both sides, sharpen 100 - 30 on the left and
    // 110 + 30 on the right. Without weights only the offset of 77 is left.
    const struct {
        const Settings& settings;
        int flat, leftOfStep, rightOfStep;
    } cases[] = {
        {emboss, 128, 98, 98},     {sharpen, 100, 70, 140}, {zeros, 77, 77, 77},
        {identity, 100, 100, 110}, {corner, 100, 110, 110},  // two pixels on and down
    };
    for (const auto& c : cases) {
        makePicture(64, 64, stripes);
        filter(c.settings);
        EXPECT_EQ(painted(0, 0).green, c.flat);
        EXPECT_EQ(painted(31, 20).green, c.leftOfStep);
        EXPECT_EQ(painted(32, 20).green, c.rightOfStep);
    }
}

TEST_F(Filters, MostPixelsAroundGiveTheColour) {
    // A line through a red area that ends at a white one.
    const auto pixels = [](int x, int y) { return y == 20 ? Black : x < 32 ? Red : White; };
    for (int radius : {1, 12})
        for (int type : {0, 1}) {
            SCOPED_TRACE(testing::Message() << radius << ' ' << type);
            makePicture(64, 64, pixels);
            Settings settings = settingsOf(Settings::Majority);
            settings.kernel = radius;
            settings.majorityType = type;
            filter(settings);
            // On the black line: with radius 1 the window has 3 black pixels and 6 red ones, with
            // 12 it has 25 black ones among 625.
            EXPECT_EQ(painted(15, 20), Red);
            // With radius 12 the window covers columns 19 to 43, 13 red and 12 white, so a single
            // column decides. For the white pixel at 32 it is the other way round. Row 40 is far
            // enough from the line for the window not to touch it.
            EXPECT_EQ(painted(31, 40), Red);
            EXPECT_EQ(painted(32, 40), White);
        }
}

TEST_F(Filters, ColoursThatAllOccurOnceStayAsTheyAre) {
    const auto pixels = [](int x, int y) {
        // At 60 pixels a side the channels go up to 236 and don't wrap round, so no colour occurs
        // twice. Each has one vote in a window, and the pixel's own has to win the tie.
        return RgbaPixel{std::uint8_t(4 * x), std::uint8_t(4 * y), 0, 255};
    };
    makePicture(60, 60, pixels);
    Settings settings = settingsOf(Settings::Majority);
    filter(settings);
    EXPECT_EQ(painted(30, 30), pixels(30, 30));
}

TEST_F(Filters, SmoothingThatKeepsEdges) {
    auto noise = noisyPixels();
    makePicture(64, 64, [&](int x, int y) {
        // Grey from 50 to 65 on the left and from 200 to 215 on the right, with means near 57 and
        // 207.
        const auto grey = std::uint8_t((x < 32 ? 50 : 200) + noise(x, y).red % 16);
        return RgbaPixel{grey, grey, grey, 255};
    });
    Settings settings;
    settings.keepEdge = true;
    filter(settings);
    for (int y : {0, 30, 63}) {
        // These two columns touch the edge. A plain mean across it would lie near 130, far outside
        // the tolerance of 4. Rows 0 and 63 check this at the border of the picture too.
        EXPECT_NEAR(painted(31, y).red, 57, 4);
        EXPECT_NEAR(painted(32, y).red, 207, 4);
    }
}

TEST_F(Filters, SinglePixels) {
    const RgbaPixel colour{200, 100, 50, 255};
    const auto with = [](int kind, auto set) {
        Settings settings = settingsOf(kind);
        set(settings);
        return settings;
    };
    // Without contrast the strongest channel, 200, becomes 127.5 and the others follow by the same
    // factor: 100 gives 64 and 50 gives 32. Grey is the lightness, (200 + 50) / 2 = 125. With two
    // levels a lightness of 120 / 255 rounds to 0, so the colour ends as black whatever its hue.
    const struct {
        const char* name;
        Settings settings;
        RgbaPixel before, after;
    } cases[] = {
        {"brightness as it is", settingsOf(Settings::Brightness), colour, colour},
        {"all light",
         with(Settings::Brightness, [](Settings& s) { s.brightness = 100; }),
         {100, 50, 25, 255},
         {255, 128, 64, 255}},
        {"black becomes grey",
         with(Settings::Brightness, [](Settings& s) { s.brightness = 60; }),
         Black,
         {153, 153, 153, 255}},
        {"no contrast",
         with(Settings::Brightness, [](Settings& s) { s.contrast = -100; }),
         colour,
         {128, 64, 32, 255}},
        {"once round", with(Settings::Hue, [](Settings& s) { s.hue = 360; }), colour, colour},
        {"to green", with(Settings::Hue, [](Settings& s) { s.hue = 120; }), colour, {50, 200, 100, 255}},
        {"and back", with(Settings::Hue, [](Settings& s) { s.hue = -120; }), {50, 200, 100, 255}, colour},
        {"grey", with(Settings::Hue, [](Settings& s) { s.saturation = -100; }), colour, {125, 125, 125, 255}},
        {"three levels",
         with(Settings::Posterise, [](Settings& s) { s.levels = 3; }),
         {63, 64, 192, 255},
         {0, 127, 255, 255}},
        {"pure hues",
         with(Settings::Posterise, [](Settings& s) { s.levels = 2, s.posteriseType = 1; }),
         {200, 40, 45, 255},
         {0, 0, 0, 255}},
        {"transparent", settingsOf(Settings::Hue), Nothing, Nothing},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // With one colour throughout, the place that is read doesn't matter.
        makePicture(20, 20, [&](int, int) { return c.before; });
        filter(c.settings);
        // A limit of 0 means that the colours must match exactly.
        EXPECT_LE(largestDifference(painted(9, 9), c.after), 0);
        EXPECT_EQ(painted(9, 9).alpha, c.after.alpha);
    }
}

TEST_F(Filters, HalftonesKeepTheTone) {
    // Goes through the types by number, up to the line screen.
    for (int type = 0; type <= Settings::LineScreen; ++type)
        for (int grey : {40, 128, 210}) {
            if (type == Settings::LineScreen && grey != 128) continue;  // light and dark tones have no lines
            SCOPED_TRACE(testing::Message() << type << ' ' << grey);
            makePicture(256, 256, [&](int, int) {
                return RgbaPixel{std::uint8_t(grey), std::uint8_t(grey), std::uint8_t(grey), 255};
            });
            Settings settings = settingsOf(Settings::Halftone);
            settings.halfType = type;
            settings.cluster = 8;
            // The direction of the lines shall come from the settings and not from a surface.
            settings.align = false;
            filter(settings);
            double sum = 0;
            for (int y = 0; y < 256; ++y)
                for (int x = 0; x < 256; ++x) {
                    const RgbaPixel p = painted(x, y);
                    // Only if there is nothing but black and white is the mean of red the share of
                    // white: grey 128 needs white in about half of the pixels.
                    ASSERT_TRUE(p == Black || p == White);
                    sum += p.red;
                }
            EXPECT_NEAR(sum / (256 * 256), grey, type == Settings::LineScreen ? 16 : 3);
        }
}

TEST(DitherMatrix, DotsGrowFromTheMiddle) {
    // The ranks are listed row by row, and each number from 0 to 15 occurs once. In the clustered
    // matrix 0, 2, 4 and 6 fill the middle square, while 1, 3, 5 and 7 take the corners, which
    // meet where the matrix is repeated. So two dots grow in turn.
    EXPECT_EQ(DitherMatrix::ordered(4).ranks,
              (std::vector{0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5}));
    EXPECT_EQ(DitherMatrix::clustered(4).ranks,
              (std::vector{7, 8, 12, 3, 15, 0, 4, 11, 9, 6, 2, 13, 1, 14, 10, 5}));
    EXPECT_EQ(DitherMatrix::clustered(5).size, 6);
}

TEST_F(Filters, FrostedGlassTakesColoursFromNearBy) {
    // A pixel's colour is its own place, so the difference between two colours tells how far a
    // pixel came in x or y. With 200 pixels a side, no coordinate exceeds a byte.
    const auto pixels = [](int x, int y) { return RgbaPixel{std::uint8_t(x), std::uint8_t(y), 9, 255}; };
    makePicture(200, 200, pixels);
    Settings settings = settingsOf(Settings::Noise);
    settings.dist = 12;
    filter(settings);
    int moved = 0;
    // A margin of 20 is more than the distance of 12, so these pixels can't take anything from
    // outside the picture.
    for (int y = 20; y < 180; ++y)
        for (int x = 20; x < 180; ++x) {
            const int difference = largestDifference(painted(x, y), pixels(x, y));
            EXPECT_LE(difference, 12);
            moved += difference > 0;
        }
    // Of the 25600 pixels looked at, more than three quarters must have come from another place; a
    // filter that does nothing would pass the check on distance.
    EXPECT_GT(moved, 20000);
}

TEST_F(Filters, PanoramasShowNoSeams) {
    constexpr int Side = 64;
    Settings majority = settingsOf(Settings::Majority), means;
    means.keepEdge = true;
    Settings disc, noise = settingsOf(Settings::Noise);
    disc.range = 12;
    for (const Settings& settings : {disc, means, majority, noise, settingsOf(Settings::Sharpen)}) {
        SCOPED_TRACE(testing::Message() << settings.kind << settings.keepEdge);
        // Colours by direction, so that all copies of a pixel have the same.
        makePicture(
            6 * Side, Side,
            [](int x, int y) {
                const Zuv::Vector<3> d = CubePixelToDirection(Side, PixelPoint{x, y}).unit();
                // The waves stay between 28 and 228, so no byte wraps round and makes an edge of
                // its own.
                const auto wave = [](double v) { return std::uint8_t(128 + 100 * std::sin(9 * v)); };
                return RgbaPixel{wave(d.x), wave(d.y), wave(d.z), 255};
            },
            NewDocumentParams::CubeMap);
        filter(settings);
        for (int x = 0; x < 6 * Side; ++x)
            for (int y : {0, Side - 1}) {
                const PixelPoint copy = CanonicalCubePixel(Side, {x, y});
                ASSERT_EQ(painted(x, y), painted(copy.x, copy.y)) << x << ' ' << y;
            }
        if (settings.range == disc.range) {
            // Evenly on: what lies at the seam is the mean of what lies beside it.
            const int beside = painted(Side - 2, 30).green + painted(Side + 1, 30).green;
            EXPECT_NEAR(painted(Side, 30).green, beside / 2, 2);
        }
    }
}

TEST_F(Filters, PaintingOverAPlaceAgainFiltersNoMore) {
    makePicture(64, 64, [](int x, int) { return x < 32 ? Black : White; });
    Settings settings;
    // Pixel 30 is 2 from the first white column, so a range of 6 gives it a grey that a second
    // filtering would change.
    settings.range = 6;
    SetCurrentEffectTool(MakeFilter(settings));
    SetCurrentApplicator(Zuv::MakeHandle<CoverAll>(0.5f));
    press({});
    const RgbaPixel once = painted(30, 30);
    // The same stroke goes on, so the place is covered twice at half strength. The paint may
    // become denser, but its colour must still come from the picture before the stroke and not
    // from what is already smoothed.
    drag({});
    const RgbaPixel twice = painted(30, 30);
    EXPECT_EQ(largestDifference(once, twice), 0);
    // Shows that the second covering did paint; otherwise the equal colours would prove nothing.
    EXPECT_GT(twice.alpha, once.alpha);
}

TEST_F(Filters, ThePictureAsItWasLoaded) {
    makePicture(64, 64, [](int, int) { return Red; });
    // At full strength this turns the red picture blue, so that what is painted differs from what
    // was loaded.
    SetCurrentRecolourTool(Zuv::MakeHandle<LinearRecolour>(RgbPixel{0, 0, 255}, 1.0f));
    SetCurrentEffectTool(Zuv::MakeHandle<Paint>());
    cover();
    // The recolour tool stays current until it is taken away, and would turn the results of the
    // filter blue as well.
    SetCurrentRecolourTool(nullptr);
    Settings settings = settingsOf(Settings::Hue);
    filter(settings);
    EXPECT_EQ(painted(9, 9), (RgbaPixel{0, 0, 255, 255}));
    // The filter itself changes no colour, so the result tells where it reads from: blue is the
    // picture as painted, red the one that was loaded.
    settings.restore = true;
    filter(settings);
    EXPECT_EQ(painted(9, 9), Red);
}

}  // namespace
