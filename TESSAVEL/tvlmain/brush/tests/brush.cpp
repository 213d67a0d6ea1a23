/*
 * Tests the brush as a user would see it: settings go into a BrushApplicator, points are played as
 * a stroke, and the darkness of the picture's pixels is compared with what geometry predicts.
 * BrushTest adds a blank picture of 600 by 400 and a way to find separate marks to the helpers of
 * Strokes, which press, drag, finish and measure. The first tests look at shapes, spacing,
 * dynamics, outlines and colours on flat pictures. Those at the end turn to surfaces, to cube maps
 * with their shared edges, and to long moves that the user can break off.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <thread>

#include "platform/context.h"
#include "platform/input.h"
#include "platform/testing/driver.h"
#include "platform/window.h"
#include "tvlmain/brush/brushapplicator.h"
#include "tvlmain/brush/brushtip.h"
#include "tvlmain/brush/strokeway.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/matte/matte.h"
#include "tvlmain/testing/strokes.h"
#include "tvlmain/testing/testroom.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/thumb.h"

namespace {

class BrushTest : public Strokes {
protected:
    void SetUp() override {
        Strokes::SetUp();
        ASSERT_EQ(document.createNew(BlankParams(600, 400)), 0);
    }
    void paint(const BrushSettings& settings, const std::vector<StrokePoint>& points) {
        Strokes::paint(BrushApplicator::create(settings), points);
    }

    // Where separate marks lie along a row.
    std::vector<int> marksInRow(int y) {
        // Follows one row and closes a mark at the first white pixel after it: dark from 45 to 55
        // gives 50. A mark that touches the right edge is never closed and so doesn't count.
        std::vector<int> middles;
        for (int x = 0, first = -1; x < document.width(); ++x) {
            if (darkness(x, y) > 0 && first < 0) first = x;
            if (darkness(x, y) == 0 && first >= 0) {
                middles.push_back((first + x - 1) / 2);
                first = -1;
            }
        }
        return middles;
    }
};

// A hard disc.
BrushSettings disc(int size) {
    BrushSettings settings;
    settings.size = size;
    settings.modelSize = size;
    settings.hardness = 100;
    return settings;
}

// One colour all over.
Zuv::Handle<RasterTexture> plainImage(int width, int height, RgbPixel colour, bool asMask = false) {
    // As a mask the image takes the brush's colour; otherwise it brings its own.
    auto image = Zuv::MakeHandle<RasterArray>();
    image->width = width;
    image->height = height;
    image->colour.assign(std::size_t(width) * height, colour);
    image->alpha.assign(std::size_t(width) * height, 255);
    return MakeTexture(*image, asMask ? TextureKind::SingleMask : TextureKind::AsStored);
}

MultiMarkSettings stampOf(int width, int height) {
    MultiMarkSettings mark;
    mark.image = plainImage(width, height, {}, true);
    // The size of an image is its diagonal, 50 for 30 by 40, so this lays it at its own scale. The
    // hook, the point that lies under the mouse, is the middle.
    mark.size = int(std::lround(std::hypot(width, height)));
    mark.hookX = width / 2.0, mark.hookY = height / 2.0;
    return mark;
}

}  // namespace

TEST_F(BrushTest, EachKindLaysAMarkOfItsSize) {
    BrushSettings image = disc(100);
    image.image = plainImage(30, 40, {}, true);
    image.hookX = 15, image.hookY = 20;
    // One click lays the first mark; the second, without an image, is there to be passed over.
    image.marks = {stampOf(30, 40), MultiMarkSettings()};
    image.marks[0].modelSize = 50;
    const BrushSettings noImage = disc(100);
    const double pi = 3.14159;
    // Areas are in pixels. An image of 30 by 40 has a diagonal of 50, so size 100 doubles it to 60
    // by 80, while the stamp keeps its own 50. Without an image a square of diagonal 100 is laid,
    // whose sides are 71. At two millimetres to a pixel the disc of 100 shrinks to a radius of 25,
    // hence 625 pi.
    const struct {
        int type;
        const BrushSettings& settings;
        double area;
        double lengthScale = 1;  // millimetres of a pixel
    } cases[] = {
        {RoundBrush, image, 2500 * pi},     {RectangularBrush, image, 10000},
        {ImageBrush, image, 60 * 80},       {MultiImageBrush, image, 30 * 40},
        {RoundBrush3d, image, 2500 * pi},   {RectangularBrush3d, image, 10000},
        {ImageBrush3d, image, 60 * 80},     {MultiImageBrush3d, image, 30 * 40},
        {ImageBrush, noImage, 71 * 71},     {MultiImageBrush, noImage, 71 * 71},
        {ImageBrush3d, noImage, 71 * 71},   {MultiImageBrush3d, noImage, 71 * 71},
        {RoundBrush3d, image, 625 * pi, 2},
    };
    for (const auto& c : cases) {
        wipe();
        document.camera.lengthScale = c.lengthScale;
        BrushSettings settings = c.settings;
        settings.type = c.type;
        const auto brush = BrushApplicator::create(settings);
        // Must make no difference: an update with equal settings may not scale the mark a second
        // time.
        BrushApplicator::updateFromSettings(settings, brush);  // the same size again
        Strokes::paint(brush, {{300, 200}});
        EXPECT_NEAR(totalDarkness(), c.area, 0.04 * c.area) << c.type;
    }
    BrushSettings bristles = disc(100);
    bristles.type = BristleBrush;
    bristles.bristles = 50;
    wipe();
    paint(bristles, {{300, 200}});
    // About one dark pixel for each of the 50 bristles, with room for some that fall together.
    EXPECT_NEAR(totalDarkness(), 50, 8);

    BrushSettings unknown;
    unknown.type = 9;
    // No brush has this type, so there is none to be had.
    EXPECT_FALSE(BrushApplicator::create(unknown));
}

TEST_F(BrushTest, SmallDiscsHaveTheirOwnSizes) {
    for (const int size : {1, 2, 3, 4, 5, 9}) {
        wipe();
        paint(disc(size), {{300, 200}});
        // A disc of size 1 is a whole pixel, not the 0.79 of a circle.
        const double area = size == 1 ? 1 : size * size * std::numbers::pi / 4;
        EXPECT_NEAR(totalDarkness(), area, 0.05 * area + 0.1) << size;
        int width = 0;
        for (int x = 290; x < 310; ++x) width += darkness(x, 200) > 0;
        // Discs are centred on a pixel, so their width is odd: size 4 reaches half a pixel into
        // both neighbours and touches 5, and size 5 touches 5 as well.
        EXPECT_EQ(width, size / 2 * 2 + 1) << size;
    }
}

// Their diagonals are no whole numbers, but sizes are.
TEST_F(BrushTest, ImagesInTheirOwnSizeAreLaidPixelForPixel) {
    constexpr int Width = 31, Height = 42;
    RasterArray image;
    image.width = Width, image.height = Height;
    for (int i = 0; i < Width * Height; ++i) {
        image.colour.push_back({});
        // A chessboard of single pixels, which any scaling would blur to grey.
        image.alpha.push_back((i % Width + i / Width) % 2 ? 255 : 0);
    }
    // The diagonal is 52.2 and the size 52. Taken literally, that would shrink the image by a
    // hair.
    BrushSettings settings = disc(int(std::lround(std::hypot(Width, Height))));
    settings.image = MakeTexture(image, TextureKind::SingleMask);
    settings.hookX = Width / 2.0, settings.hookY = Height / 2.0;
    settings.marks = {stampOf(Width, Height)};
    settings.marks[0].image = settings.image;
    for (const int type : {ImageBrush, MultiImageBrush}) {
        settings.type = type;
        wipe();
        paint(settings, {{300, 200}});
        // Of 1302 pixels exactly half are black. Even the slightest greying would be likely to
        // miss this number or the pattern in the row below.
        EXPECT_EQ(totalDarkness(), Width * Height / 2) << type;
        for (int x = 290; x < 310; ++x) EXPECT_EQ(darkness(x, 200), darkness(290, 200) ^ (x % 2 ? 255 : 0));
    }
}

TEST_F(BrushTest, AStrokeIsEvenHoweverTheMouseIsSeen) {
    for (const int size : {10, 200})
        for (const bool spaced : {false, true}) {
            wipe();
            BrushSettings settings;
            settings.size = size;
            settings.spaced = spaced;
            settings.spacing = 0.1;
            settings.continuous = !spaced;
            std::vector<StrokePoint> points;
            // Uneven steps between 1 and 31 pixels: 1, 8, 15, 22, 29, 5 and so on, like a hand
            // that speeds up and slows down.
            for (int x = 120, i = 0; x < 480; x += 1 + i * 7 % 31, ++i) points.push_back({x, 200});
            points.push_back({480, 200});
            paint(settings, points);
            for (int y = 200 - size / 2; y <= 200 + size / 2; y += std::max(size / 10, 1)) {
                int least = 255, most = 0;
                // Half a brush is left out at both ends, where fewer marks overlap.
                for (int x = 120 + size / 2; x < 480 - size / 2; ++x) {
                    least = std::min(least, darkness(x, y));
                    most = std::max(most, darkness(x, y));
                }
                // Spaced marks a tenth of the size apart leave a slight ripple, so they are
                // allowed more.
                EXPECT_LE(most - least, spaced ? 14 : 5) << size << " " << spaced << " row " << y;
            }
        }
}

TEST_F(BrushTest, SpacedMarksKeepTheirDistance) {
    BrushSettings settings = disc(10);
    settings.spaced = true;
    // 2.05 times the size is 20.5 pixels, no whole number, so rounding errors would add up if each
    // mark counted from the rounded place of the last.
    settings.spacing = 2.05;
    std::vector<int> expected;
    // 400 pixels hold 19 distances after the first mark, which makes 20 marks at 50, 71, 91, 112
    // and so on.
    for (int i = 0; i < 20; ++i) expected.push_back(int(std::lround(50 + i * 20.5)));
    // Points closer than the distance, just below and just above it, and the whole way at once:
    // what is left over has to carry on from point to point.
    for (const int step : {1, 3, 20, 21, 400}) {
        wipe();
        std::vector<StrokePoint> points;
        for (int x = 50; x <= 450; x += step) points.push_back({x, 100});
        paint(settings, points);
        const std::vector<int> marks = marksInRow(100);
        ASSERT_GE(marks.size(), 19u) << step;
        for (std::size_t i = 0; i < marks.size(); ++i) EXPECT_NEAR(marks[i], expected[i], 1) << step;
    }
}

// A slow hand is seen on each pixel, often several times.
TEST_F(BrushTest, MarksThatVaryLookTheSameHoweverTheMouseIsSeen) {
    BrushSettings spaced = disc(20), sizes = disc(40);
    spaced.useDynamics = sizes.useDynamics = true;
    spaced.sizeSpread = sizes.sizeSpread = 80;
    spaced.spaced = sizes.continuous = true;
    spaced.spacing = 1.5;
    // Copied once sizes is set up, so both are continuous, of size 40 and with dynamics on; each
    // then varies something else.
    BrushSettings turns = sizes, soft = sizes;
    turns.type = RectangularBrush;
    turns.aspect = 0.1;
    turns.twist = 90;
    // The turning brush keeps its size and hardness, so that its angle alone varies. The soft one
    // has nothing left to chance, which is why its tolerance is so small.
    turns.sizeSpread = soft.sizeSpread = soft.hardness = 0;
    const struct {
        const char* name;
        const BrushSettings& brush;
        int rows;
        double tolerance;  // for chance
    } cases[] = {{"spaced", spaced, 40, 0.3},
                 {"sizes", sizes, 100, 0.05},
                 {"turns", turns, 100, 0.05},
                 {"soft", soft, 100, 0.001}};
    for (const auto& c : cases) {
        // Total darkness of several rows of strokes, as a single one would leave too much to
        // chance. Points are repeated so many times, as a resting hand does. 480 is a multiple of
        // both steps, so the strokes end alike.
        const auto darkness = [&](int step, int times) {
            wipe();
            for (int y = 50; y < 400; y += c.rows) {
                std::vector<StrokePoint> points;
                for (int x = 60; x <= 540; x += step) points.insert(points.end(), std::size_t(times), {x, y});
                paint(c.brush, points);
            }
            return totalDarkness();
        };
        // Each pixel seen three times against one point in 48: marks must go by the way covered,
        // not by the number of points.
        EXPECT_NEAR(darkness(1, 3) / darkness(48, 1), 1, c.tolerance) << c.name;
    }
}

// In moves of one pixel there are but eight directions.
TEST_F(BrushTest, MarksTurnWithASlowStrokeAsWithAQuickOne) {
    constexpr int S = 200;
    for (const bool isPanorama : {false, true}) {
        BrushSettings settings;
        settings.type = ImageBrush;
        settings.follows = settings.spaced = true;
        settings.size = 60;
        // A thin bar, which shows by its place how far it was turned.
        settings.image = plainImage(60, 4, {}, true);
        settings.hookX = 30, settings.hookY = 2;
        // 3 and 90 pixels apart: marks that run together, and marks that stand alone.
        for (const double spacing : {0.05, 1.5}) {
            settings.spacing = spacing;
            std::vector<int> pictures[2];
            for (const int step : {1, 40}) {
                document.reset();
                if (isPanorama)
                    MakeRoom(document, {CameraKind::CubeMap, 0, S});
                else
                    document.createNew(BlankParams(600, 400));
                std::vector<StrokePoint> points;
                for (int x = 0; x <= 120; x += step)
                    points.push_back({40 + x, 60 + int(std::lround(x * 0.4))});
                paint(settings, points);
                // In a panorama this square is the first face; in the flat picture it is the
                // corner where the stroke lies.
                for (int y = 0; y < S; ++y)
                    for (int x = 0; x < S; ++x) pictures[step > 1].push_back(darkness(x, y));
            }
            double both = 0, apart = 0;
            for (std::size_t i = 0; i < pictures[0].size(); ++i) {
                both += pictures[0][i] + pictures[1][i];
                // The share of darkness that the two don't have in common: 0 for equal pictures, 1
                // for such as don't touch.
                apart += std::abs(pictures[0][i] - pictures[1][i]);
            }
            EXPECT_GT(both, 0);
            EXPECT_LT(apart / both, 0.25) << isPanorama << " " << spacing;
        }
    }
}

TEST_F(BrushTest, TheCommandKeyLiftsTheBrush) {
    BrushSettings settings = disc(10);
    settings.continuous = true;
    paint(settings, {{50, 50}, {100, 50}, {200, 50, 1, Platform::CommandKey}, {300, 50}, {350, 50}});
    // One line runs from 50 to 100 and another from 300 to 350, with middles at 75 and 325. The
    // point between them, with the key down, neither marks nor joins.
    EXPECT_EQ(marksInRow(50), (std::vector{75, 325}));
}

TEST_F(BrushTest, APointFarAwayCostsNoTime) {
    for (const int type : {RoundBrush, RectangularBrush3d}) {
        BrushSettings settings = disc(10);
        settings.type = type;
        settings.continuous = true;
        paint(settings,
              {{50, 50}, {std::numeric_limits<int>::max(), 50}, {50, std::numeric_limits<int>::min()}});
        // The part within the picture is painted nonetheless.
        EXPECT_GT(darkness(590, 50), 0);
    }
}

TEST_F(BrushTest, ShiftHoldsItToALine) {
    BrushSettings settings = disc(10);
    // The second point is brought to row 50, where the first one was. The third comes without the
    // key and is taken where it is.
    paint(settings, {{50, 50, 1, Platform::ShiftKey}, {100, 60, 1, Platform::ShiftKey}, {150, 90}});
    EXPECT_GT(darkness(100, 50), 0);
    EXPECT_EQ(darkness(100, 60), 0);
    EXPECT_GT(darkness(150, 90), 0);
}

TEST_F(BrushTest, PressureAndFadeTakeDynamics) {
    BrushSettings settings = disc(40);
    // Without useDynamics this has no effect: half the pressure still lays the whole disc, 400 pi
    // or 1257 pixels.
    settings.shrink = true;
    paint(settings, {{100, 100, 0.5f}});
    const double full = totalDarkness();
    EXPECT_NEAR(full, 1257, 30);

    settings.useDynamics = true;
    settings.opacity = false;
    for (int i = 0; i < 2; ++i) {  // also when the pressure stays the same
        wipe();
        paint(settings, {{100, 100, 0.5f}});
        // Half the pressure halves the diameter, which leaves a quarter of the area.
        EXPECT_NEAR(totalDarkness(), full / 4, 20);
    }
    settings.shrink = false;
    settings.opacity = true;
    wipe();
    paint(settings, {{100, 100, 0.5f}});
    // Now the size stays and each pixel is half as dark.
    EXPECT_NEAR(totalDarkness(), full / 2, 10);

    settings = disc(4);
    settings.useDynamics = settings.continuous = true;
    settings.fadeType = 2;
    // Over 200 pixels a positive fade runs out and a negative one comes up, from the beginning of
    // the stroke at 50.
    for (const int fade : {200, -200}) {
        wipe();
        settings.fade = fade;
        paint(settings, {{50, 100}, {100, 100}, {180, 100}, {300, 100}, {500, 100}});
        EXPECT_EQ(darkness(fade > 0 ? 52 : 400, 100), 255);
        // At 150 half the way is done in both cases. Four marks of half opacity leave a sixteenth
        // of the white: 255 * 15 / 16 is 239.
        EXPECT_NEAR(darkness(150, 100), 239, 5);  // four marks of half the opacity
        EXPECT_EQ(darkness(fade > 0 ? 400 : 48, 100), 0);
    }
}

// A pen that is seen before it presses must not spoil the spacing of what follows.
TEST_F(BrushTest, SpacingOutlastsPointsWithoutPressure) {
    for (const int type : {RoundBrush, RectangularBrush, BristleBrush}) {
        wipe();
        BrushSettings settings = disc(20);
        settings.type = type;
        settings.useDynamics = settings.shrink = settings.spaced = true;
        settings.opacity = false;
        settings.spacing = 2;
        // No pressure shrinks the mark to nothing. A distance worked out from that size would be
        // nothing too, instead of the 40 pixels that leave some 11 gaps between 100 and 550.
        paint(settings, {{50, 200, 0}, {50, 200, 0}, {100, 200, 1}, {550, 200, 1}});
        EXPECT_GT(marksInRow(200).size(), 9u) << type;  // else they have run together
    }
}

TEST_F(BrushTest, ItsOutlineIsWholeAgainWhenThePenIsLifted) {
    // Keeps the cursor that the brush sets, so that handles can be compared.
    struct : DocumentWindows {
        Zuv::Handle<PseudoCursor> pseudoCursor() override { return shown; }
        void setPseudoCursor(const Zuv::Handle<PseudoCursor>& cursor) override { shown = cursor; }
        Zuv::Handle<PseudoCursor> shown;
    } windows;
    windows.install();
    BrushSettings settings = disc(40);
    settings.useDynamics = settings.shrink = true;
    SetCurrentApplicator(BrushApplicator::create(settings));
    const auto whole = windows.shown;
    press({100, 100, 0.1f});
    EXPECT_NE(windows.shown, whole);
    finish();
    // The same cursor object as before the press, not one that merely looks like it.
    EXPECT_EQ(windows.shown, whole);
}

// Sizes that go by the document show the same outline as those in pixels, also of marks that are made
// smaller.
TEST_F(BrushTest, OutlinesAreAsLargeAsTheirMarks) {
    // Gathers the extent of all points that an outline would draw, and draws nothing.
    struct NotingView : ViewOf {
        using ViewOf::ViewOf;
        void drawPolylines(Platform::Context&, PixelPoint,
                           const std::vector<std::vector<PixelPoint>>& lines) override {
            for (const auto& line : lines) note(line);
        }
        void drawBezierChain(Platform::Context&, PixelPoint, std::span<const PixelPoint> points) override {
            note(points);
        }
        void note(std::span<const PixelPoint> points) {
            for (const PixelPoint& p : points) extent.include(p);
        }
        Zuv::IntExtent extent;
    } noting(document);
    const auto outlineOf = [&](const BrushSettings& settings) {
        BrushTip tip(settings);
        // Both reduce the mark, by pressure and by chance, so the outline has to follow their
        // product.
        tip.vary({.pressure = 0.5f, .scale = 0.5});
        // Drawing asks for a context; a single pixel will do, as the view takes the points.
        Platform::BitmapContext context(1, 1, Platform::PixelForm::Rgbx);
        noting.extent = {};
        tip.mask()->outline()->draw(context, {}, noting);
        return noting.extent;
    };
    for (const int type : {RoundBrush, RectangularBrush, ImageBrush, MultiImageBrush, BristleBrush}) {
        BrushSettings settings = disc(120);
        settings.type = type;
        settings.useDynamics = settings.shrink = true;
        settings.image = plainImage(60, 80, {}, true);
        // The diagonal of 72 by 96 is 120, the size of the other kinds.
        settings.marks = {stampOf(72, 96)};
        settings.marks[0].aspect = 2;
        settings.multiScale = 0.5;
        const Zuv::IntExtent inPixels = outlineOf(settings);
        // A fifth of the document's 600 pixels is 120, so both ways of giving the size must come
        // to the same.
        settings.sizeDocPercent = settings.marks[0].docPercent = 20;
        const Zuv::IntExtent byDocument = outlineOf(settings);
        EXPECT_NEAR(byDocument.max.x - byDocument.min.x, inPixels.max.x - inPixels.min.x, 1) << type;
        EXPECT_NEAR(byDocument.max.y - byDocument.min.y, inPixels.max.y - inPixels.min.y, 1) << type;
    }
}

TEST_F(BrushTest, MarksThatFollowTheStrokeWaitForItsDirection) {
    BrushSettings settings;
    settings.type = ImageBrush;
    settings.follows = true;
    settings.size = 80;
    settings.image = plainImage(60, 6, {}, true);
    // With the hook at its left end the bar lies wholly to one side of the mouse, and so shows
    // where the stroke is going.
    settings.hookX = 0, settings.hookY = 3;
    SetCurrentApplicator(BrushApplicator::create(settings));
    press({100, 100});
    drag({100, 100});
    // The mouse has come back to the pixel it was on, which gives no direction, so nothing may be
    // laid yet.
    EXPECT_EQ(totalDarkness(), 0);
    drag({100, 300});
    finish();
    // The mark at the first point, laid late, reaches down from 100 to about 180; unturned it
    // would have covered 150, 100.
    EXPECT_GT(darkness(100, 150), 0);  // downwards
    EXPECT_EQ(darkness(150, 100), 0);
    EXPECT_GT(darkness(100, 350), 0);

    wipe();
    paint(settings, {{300, 200}});  // a click lays it too
    EXPECT_GT(totalDarkness(), 0);
}

TEST_F(BrushTest, SeveralImagesTakeTurnsAlsoFromStrokeToStroke) {
    BrushSettings settings;
    settings.type = MultiImageBrush;
    settings.marks = {stampOf(20, 20), stampOf(20, 40), stampOf(20, 60)};
    const auto brush = BrushApplicator::create(settings);
    Strokes::paint(brush, {{50, 200}, {100, 200}});
    // The same applicator again, so the turn goes on with the third image and then returns to the
    // first.
    Strokes::paint(brush, {{150, 200}, {200, 200}});
    const auto height = [&](int x) {
        int count = 0;
        // Rows more than half dark, so that a soft edge doesn't count as height.
        for (int y = 0; y < 400; ++y) count += darkness(x, y) > 127;
        return count;
    };
    EXPECT_NEAR(height(50), 20, 1);
    EXPECT_NEAR(height(100), 40, 1);
    EXPECT_NEAR(height(150), 60, 1);
    EXPECT_NEAR(height(200), 20, 1);
    EXPECT_EQ(brush->undoMessage(), 1123);
}

TEST_F(BrushTest, ColouredImagesKeepTheirColoursAsFarAsTheyMay) {
    BrushSettings settings;
    settings.type = ImageBrush;
    // The diagonal of 40 by 40, rounded, which lays the image at its own scale.
    settings.size = 57;
    settings.image = plainImage(40, 40, {0, 255, 0});
    settings.hookX = settings.hookY = 20;
    const struct {
        float amount;
        RgbaPixel result;
    } cases[] = {{1, {0, 255, 0, 255}}, {0.5f, {127, 255, 127, 255}}, {0, {255, 255, 255, 255}}};
    // The recolouring amount decides how much of the image's green comes through over white: all
    // of it, half or nothing. The tool's own black never shows.
    for (const auto& c : cases) {
        wipe();
        SetCurrentRecolourTool(Zuv::MakeHandle<LinearRecolour>(RgbPixel{}, c.amount));
        paint(settings, {{100, 100}});
        EXPECT_EQ(document.compositeColourAt(100, 100), c.result) << c.amount;
    }
}

TEST_F(BrushTest, AVariedColourEndsWithItsStroke) {
    BrushSettings stamp;
    stamp.type = MultiImageBrush;
    stamp.marks = {stampOf(20, 20), stampOf(20, 20)};
    stamp.marks[0].image = plainImage(20, 20, {0, 255, 0});
    stamp.useDynamics = true;
    // A strong spread, which a colour carried over to the next stroke could hardly hide.
    stamp.colourSpread = 200;
    SetCurrentRecolourTool(Zuv::MakeHandle<LinearRecolour>(RgbPixel{100, 100, 100}, 1.0f));
    paint(stamp, {{50, 50}, {100, 50}});
    paint(disc(20), {{200, 50}});
    // LinearRecolour forgets its varied colour in endStroke; a stroke ending without that call
    // would tint the plain disc after it.
    EXPECT_EQ(document.compositeColourAt(200, 50), (RgbaPixel{100, 100, 100, 255}));
}

// The later mark's soft edge lies over the earlier one, instead of taking its place.
TEST_F(BrushTest, ColoursOfMarksMixWhereTheyOverlap) {
    BrushSettings settings;
    settings.type = MultiImageBrush;
    settings.marks = {stampOf(40, 40), stampOf(40, 40)};
    settings.marks[0].image = plainImage(40, 40, {255, 0, 0});
    auto half = Zuv::MakeHandle<RasterArray>();
    half->width = half->height = 40;
    half->colour.assign(1600, {0, 0, 255});
    // An alpha of 51 is a fifth.
    half->alpha.assign(1600, 51);
    settings.marks[1].image = MakeTexture(*half, TextureKind::AsStored);
    // Two points almost on top of each other: red comes first, then the thin blue.
    paint(settings, {{100, 100}, {101, 100}});
    const RgbaPixel c = document.compositeColourAt(100, 100);
    // Four fifths of 255 are left of the red, which is 204, and one fifth, 51, is blue.
    EXPECT_NEAR(c.red, 204, 2);
    EXPECT_NEAR(c.blue, 51, 2);
}

TEST_F(BrushTest, TakesOnAnotherSizeWhileItPaints) {
    BrushSettings settings = disc(10);
    const auto brush = BrushApplicator::create(settings);
    SetCurrentApplicator(brush);
    press({50, 50});
    settings.size = 40;
    BrushApplicator::updateFromSettings(settings, brush);
    drag({100, 50});
    finish();
    // The first mark has a radius of 5 and keeps it, though the brush grew later; the second
    // reaches 20 and covers row 65.
    EXPECT_EQ(darkness(50, 60), 0);
    EXPECT_GT(darkness(100, 65), 0);

    settings.type = ImageBrush;
    settings.image = plainImage(40, 8, {}, true);
    settings.hookX = 20, settings.hookY = 4;
    const auto stamp = BrushApplicator::create(settings);
    SetCurrentApplicator(stamp);
    press({50, 200});
    settings.angle = Zuv::Angle::fromDegrees(90);
    BrushApplicator::updateFromSettings(settings, stamp);
    drag({150, 200});
    finish();
    // The bar is 8 pixels high, so row 210 is out of its reach unless the quarter turn was taken
    // on in the middle of the stroke.
    EXPECT_GT(darkness(150, 210), 0) << "it turns, too";
}

TEST_F(BrushTest, ShowsItsMarkInThumbs) {
    BrushSettings settings = disc(400);
    ThumbInfo info;
    // Set to something else than 0, so that the check below shows that makeMark has written to it.
    info.size = 7;
    ASSERT_TRUE(BrushApplicator::create(settings)->makeMark(info));
    EXPECT_EQ(info.size, 0);
    settings.type = ImageBrush;
    EXPECT_FALSE(BrushApplicator::create(settings)->makeMark(info));
}

// ---- Surfaces and cube maps ----

TEST_F(BrushTest, ASurfaceStrokeEndsAtThePicturesEdge) {
    BrushSettings settings = disc(10);
    settings.type = RoundBrush3d;
    settings.continuous = true;
    // Leaves on the right, moves down outside and comes back further below.
    paint(settings, {{500, 100}, {700, 100}, {700, 300}, {500, 300}});
    EXPECT_GT(darkness(599, 100), 0);
    EXPECT_EQ(darkness(595, 200), 0);  // not connected outside
    // The stroke starts afresh at the first point inside, so the way from the edge to it stays
    // white.
    EXPECT_EQ(darkness(550, 300), 0);  // begins anew
    EXPECT_GT(darkness(500, 300), 0);
    wipe();
    paint(settings, {{-50, 100}, {50, 100}});
    // Likewise for a stroke that begins outside: the first mark is at 50.
    EXPECT_EQ(darkness(20, 100), 0);
    EXPECT_GT(darkness(50, 100), 0);
}

TEST_F(BrushTest, AMattesPlaneCarriesTheMarks) {
    document.reset();
    MakeRoom(document, {});
    // On the wall beside the corner, with the plane locked: marks stay in it, and don't reach the floor.
    SetCurrentMattingTool(new Matte(MatteSettings(), MatteLocks{.plane = true}));
    BrushSettings settings = disc(600);
    settings.type = RoundBrush3d;
    settings.continuous = true;
    const PixelPoint wall{150, 150};
    // Taken before the stroke, as the measure for all that is painted.
    const Zuv::Plane plane = document.surfacePlaneAt(wall.x, wall.y);
    paint(settings, {{wall.x, wall.y}, {wall.x, 400}});
    int painted = 0;
    for (int y = 0; y < document.height(); ++y)
        for (int x = 0; x < document.width(); ++x) {
            if (darkness(x, y) == 0) continue;
            ++painted;
            // Each dark pixel is placed in space by its depth and must lie near the wall's plane.
            // Floor pixels would soon be further off than 20.
            const double away = plane.distance(document.pixelToWorld(x, y, document.compositeDepthAt(x, y)));
            ASSERT_LT(std::abs(away), 20) << x << " " << y;
        }
    // Without this the loop would pass on an empty picture.
    EXPECT_GT(painted, 5000);
}

// Also far from the middle of a face, where pixels lie closer around the eye.
TEST_F(BrushTest, TheWayOverACubeLeavesNoPixelOut) {
    constexpr int S = 120;
    document.reset();
    MakeRoom(document, {CameraKind::CubeMap, 0, S});
    // Faces lie side by side, so x / S tells the face. The ways stay on one face, cross to a
    // neighbour, go further around, start on a shared edge or run between distant faces.
    const std::pair<PixelPoint, PixelPoint> ways[] = {{{5, 3}, {8, 110}},
                                                      {{100, 115}, {S + 30, 100}},
                                                      {{S / 2, 20}, {4 * S + 10, 60}},
                                                      {{S - 1, 10}, {S, 100}},
                                                      {{20, 30}, {2 * S + S - 21, S - 31}}};
    for (const auto& [from, to] : ways) {
        const StrokeWay way(document, {from.x, from.y}, {to.x, to.y});
        EXPECT_EQ(PixelOf(way.at(0)), from);
        EXPECT_EQ(PixelOf(way.at(way.steps())), to);
        for (int step = 1; step <= way.steps(); ++step) {
            const PixelPoint before = PixelOf(way.at(step - 1)), here = PixelOf(way.at(step));
            // Across an edge the numbers jump, so the earlier pixel is first expressed on the face
            // of the later one.
            const PixelPoint moved = CubeFaceCoords(S, before.x, before.y, here.x / S);
            // Exactly 1: a greater distance would leave a gap, and 0 would lay a pixel twice.
            EXPECT_EQ(std::max(std::abs(moved.x - here.x), std::abs(moved.y - here.y)), 1)
                << before.x << "," << before.y << " " << here.x << "," << here.y;
        }
    }
}

TEST_F(BrushTest, StrokesGoOnOverTheEdgesOfACube) {
    constexpr int S = 120;
    for (const int type : {RoundBrush, RoundBrush3d}) {
        document.reset();
        MakeRoom(document, {CameraKind::CubeMap, 0, S});
        BrushSettings settings = disc(12);
        settings.type = type;
        settings.modelSize = 800;
        settings.continuous = true;
        // Over the floor, along a circle around the eye.
        const PixelPoint from{S / 2, 100}, to{S + S / 2, 90};
        paint(settings, {{from.x, from.y}, {to.x, to.y}});
        // The expected way is worked out apart from StrokeWay, as an arc between the two
        // directions.
        const Zuv::Vector<3> a = CubePixelToDirection(S, from).unit(), b = CubePixelToDirection(S, to).unit();
        for (int i = 0; i <= 200; ++i) {
            const double angle = i / 200.0 * std::acos(dot(a, b));
            // The part of b at right angles to a; cosine and sine of the angle then mix the two
            // into a direction on the arc.
            const Zuv::Vector<3> aside = (b - a * dot(a, b)).unit();
            const Zuv::Vector<3> way = a * std::cos(angle) + aside * std::sin(angle);
            const PixelPoint at = CubeDirectionToFacePixel(S, ToPoint(way));
            ASSERT_GT(darkness(at), 200) << type << " " << i;
        }
        for (int x = 0; x < 6 * S; ++x)
            for (const int y : {0, S / 3, S / 2, 2 * S / 3, S - 1})
                for (int face = 0; face < 6; ++face) {
                    // Pixels on an edge exist on more than one face and must look alike. Starting
                    // as the pixel itself, copy compares equal where CubePixelCopy sets nothing.
                    PixelPoint copy{x, y};
                    CubePixelCopy(S, {x, y}, face, copy);
                    ASSERT_EQ(darkness(x, y), darkness(copy)) << type << " " << x << " " << y;
                }
    }
}

TEST_F(BrushTest, ALongMoveShowsWhatItPaintsAndEndsWithEscape) {
    auto window = Platform::Window::create(Platform::WindowClass::Document, {}, {100, 100, 400, 300});
    window.show();  // keys need one
    document.reset();
    ASSERT_EQ(document.createNew(BlankParams(3000, 400)), 0);  // for each part of the way something is left
    BrushSettings settings = disc(1000);
    settings.spaced = settings.useDynamics = true;
    // Marks 10 pixels apart and up to very large, so that crossing 3000 pixels is slow enough to
    // need updates on the way.
    settings.spacing = 0.01;
    settings.sizeSpread = 1000;
    SetCurrentApplicator(BrushApplicator::create(settings));
    // The program looks at anything else a few times a second.
    const auto pause = [] { std::this_thread::sleep_for(std::chrono::milliseconds(250)); };
    press({0, 200});
    pause();
    // What was shown for the press doesn't count for the move that follows.
    const int shown = view.final;
    drag({3000, 200});
    // More than one update during a single drag, not just the one at its end.
    EXPECT_GT(view.final, shown + 1);
    EXPECT_FALSE(GetActiveApplicator()->hasStopped());
    // The key waits in the queue before the move starts, and the move has to find it by itself
    // while painting.
    Platform::Testing::keyAhead(Platform::KeyChar::Escape);
    pause();
    drag({0, 200});
    EXPECT_TRUE(GetActiveApplicator()->hasStopped());
    window.dispose();
}
