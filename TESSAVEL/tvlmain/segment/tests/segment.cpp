/*
 * Tests the two stages that simplify the colours of a picture: one divides it into regions with a
 * mean colour each, the other reduces it to a palette. Most tests make a small picture, run the
 * stage directly or through a filter and a stroke, and compare single pixels with colours known
 * beforehand. Others check when a kept result may be used again, and that a search which the user
 * cancels leaves neither paint nor a result behind. For those, Escape is put into the key queue
 * before or while the search runs, after a pause long enough for the program to look at its input
 * again.
 */
#include <set>
#include <thread>

#include "platform/input.h"
#include "platform/testing/driver.h"
#include "platform/window.h"
#include "toolkit/progress.h"
#include "tvlmain/filler/filler.h"
#include "tvlmain/filters/filters.h"
#include "tvlmain/segment/regionclassifier.h"
#include "tvlmain/segment/usercolours.h"
#include "tvlmain/shape/shape.h"
#include "tvlmain/testing/coverall.h"
#include "tvlmain/testing/testroom.h"

namespace {

constexpr RgbaPixel White{255, 255, 255, 255}, Red{255, 0, 0, 255}, Blue{0, 0, 255, 255}, Nothing{};

class Regions : public StagesOnPicture {
protected:
    // The pixel is copied into the return value while the local tile handle still exists, so no
    // reference into the bitmap gets out.
    RgbaPixel meanAt(int x, int y) {
        TileHandle tile;
        return *regions->pixelForRead(x, y, tile);
    }
    // The result goes into a member because ASSERT_TRUE can stand only in a function that returns
    // void.
    void divide(const ClassifySettings& settings) {
        EnsureDocumentBuffers(document.paintingState);
        regions = ComputeClassification(document, settings);
        ASSERT_TRUE(regions);
    }
    Zuv::Handle<RgbaBitmap> regions;
};

TEST_F(Regions, HoldPixelsThatHangTogetherAndLookAlike) {
    // A white U on blue, whose arms meet at the bottom, and a dot.
    const auto isU = [](int x, int y) {
        return (x >= 10 && x < 20 && y >= 5) || (x >= 30 && x < 40 && y >= 5) ||
               (x >= 10 && x < 40 && y >= 30);
    };
    makePicture(50, 40, [&](int x, int y) {
        if (x == 25 && y == 10) return Red;
        // The arms differ in red, 200 on the left and 240 on the right. Only a region that runs
        // through the bottom bar gives both the same mean, somewhere between the two.
        return isU(x, y) ? RgbaPixel{std::uint8_t(x < 25 ? 200 : 240), 255, 255, 255} : Blue;
    });
    divide({});
    EXPECT_EQ(meanAt(12, 6), meanAt(38, 6));
    EXPECT_GT(meanAt(12, 6).red, 200);
    EXPECT_LT(meanAt(12, 6).red, 240);
    EXPECT_NE(meanAt(25, 10), Red) << "single pixels join what is around them";
    // The dot has taken the mean of the blue around it, so two pixels below the dot the colour is
    // the same.
    EXPECT_EQ(meanAt(25, 10), meanAt(25, 12));

    // Without merging, the dot is a region of its own, and the blue stays exact as no red is
    // counted in it.
    divide({.mergeIsolated = false});
    EXPECT_EQ(meanAt(25, 10), Red);
    EXPECT_EQ(meanAt(25, 12), Blue);
}

TEST_F(Regions, MeansOfLargeOnesAreRight) {
    // The 120000 pixels add up to 30600000 in each channel. That is too much for 16 bits, and more
    // than the 16777216 up to which a float holds every whole number.
    makePicture(400, 300, [](int, int) { return White; });
    divide({});
    EXPECT_EQ(meanAt(0, 0), White);
}

TEST_F(Regions, TransparentPlacesStayApart) {
    makePicture(40, 20, [](int x, int) { return x < 20 ? Nothing : RgbaPixel{0, 0, 0, 255}; });
    divide({.colourLevels = 1});
    // A mean taken across the border would have an alpha between 0 and 255, so both sides are
    // checked.
    EXPECT_EQ(meanAt(3, 3), Nothing);
    EXPECT_EQ(meanAt(30, 3).alpha, 255);

    // A clear hole, and a speck in it.
    makePicture(40, 20, [](int x, int y) {
        // The hole is 4 by 4 pixels with one red pixel at (11, 12). That pixel is merged by
        // default, but may colour neither the hole nor let it run into the white.
        const bool isHole = x >= 10 && x < 14 && y >= 10 && y < 14;
        return x == 11 && y == 12 ? Red : isHole ? Nothing : White;
    });
    divide({});
    EXPECT_EQ(meanAt(12, 12), Nothing);
    EXPECT_EQ(meanAt(20, 12), White);
}

// In a white room, shades tell the surfaces apart only for the test.
TEST_F(Regions, EndWhereTheSurfaceTurns) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap}) {
        SCOPED_TRACE(int(kind));
        document.reset();
        MakeRoom(document, {.kind = kind, .width = 160, .height = 120});
        const auto surfaceAt = [&](int x, int y) {
            // Gives the axis along which the surface faces: 0 for x, 1 for y, 2 for z, and 3 for a
            // slanting one. The sign is dropped, so opposite walls count as the same surface.
            const auto n = document.fittedPlaneAt(x, y, true).normal();
            return std::abs(n.x) > 0.9 ? 0 : std::abs(n.y) > 0.9 ? 1 : std::abs(n.z) > 0.9 ? 2 : 3;
        };
        constexpr std::uint8_t shades[] = {200, 220, 240, 255};
        // Each surface gets a shade of its own by which a pixel's region can be recognised
        // afterwards, while one colour level leaves the division to the geometry.
        fill(document.baseColour, [&](int x, int y) {
            const std::uint8_t shade = shades[surfaceAt(x, y)];
            return RgbaPixel{shade, shade, shade, 255};
        });
        divide({.colourLevels = 1, .restore = true});
        std::array<int, 4> pixels{}, kept{};
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) {
                // Places without depth have no surface, and are left out of both counts.
                if (document.baseDepthAt(x, y) == NoDepth) continue;
                const int surface = surfaceAt(x, y);
                ++pixels[std::size_t(surface)];
                // The mean may be off by one from rounding. A pixel counts as kept when its region
                // has the shade of the surface it lies on.
                kept[std::size_t(surface)] += std::abs(meanAt(x, y).red - shades[surface]) <= 1;
            }
        // Slanting normals, index 3, are not judged. The comparison is strict, so a surface that
        // does not show at all fails as well: 0 is not greater than 0.
        for (int surface = 0; surface < 3; ++surface)
            EXPECT_GT(kept[std::size_t(surface)], 0.95 * pixels[std::size_t(surface)]) << surface;

        // With delta at 180, turns of the surface no longer divide. The pixels sampled at every
        // tenth place then show at most two different means, though the surfaces were painted in
        // different shades.
        divide({.colourLevels = 1, .delta = 180, .restore = true});
        std::set<int> all;
        for (int y = 0; y < document.height(); y += 10)
            for (int x = 0; x < document.width(); x += 10)
                if (document.baseDepthAt(x, y) != NoDepth) all.insert(meanAt(x, y).red);
        EXPECT_LE(all.size(), 2u) << "surfaces hang together";
    }
}

TEST_F(Regions, EndAtAStepHoweverFarThePictureReaches) {
    for (const double reach : {2e4, 5e6}) {
        document.reset();
        MakeRoom(document, {.farDepth = reach});
        const WorldPlane step({{0, 0, 1}, {0, 0, 150}}, document, 0);
        const int middle = document.width() / 2, row = document.height() - 10;
        // The left half takes its depth from the step's plane where that gives one, the right half
        // keeps the depth of the room. The two meet at the middle column, which is where the
        // shades change too.
        fill(document.baseDepth, [&](int x, int y) {
            std::uint32_t depth = document.baseDepthAt(x, y);
            if (x < middle) step.depthAt(depth, x, y);
            return depth;
        });
        fill(document.baseColour, [&](int x, int) {
            const std::uint8_t shade = x < middle ? 200 : 240;
            return RgbaPixel{shade, shade, shade, 255};
        });
        divide({.colourLevels = 1, .restore = true});
        // Exactly 200 is wanted, as anything taken in from the right half would pull the mean
        // towards 240.
        EXPECT_EQ(meanAt(middle - 5, row).red, 200) << reach;
    }
}

TEST_F(Regions, ArePaintedAndKeptOnesAreUsed) {
    makePicture(40, 40, [](int x, int) { return x < 20 ? Red : Blue; });
    FilterSettings settings;
    settings.kind = FilterSettings::Classify;
    const auto kept = Zuv::MakeHandle<RgbaBitmap>(document);
    // White occurs nowhere in the picture, so white paint can only come from this kept bitmap.
    kept->fill(White);
    for (const bool isOfThisOne : {false, true}) {
        // Adding !isOfThisOne makes the serial number one too high in the first round. The kept
        // regions then belong to another document and have to be computed again, which gives red.
        settings.classification = {kept, document.serialNumber + !isOfThisOne, RegionsWantedBy(settings)};
        SetCurrentEffectTool(MakeFilter(settings));
        cover();
        EXPECT_EQ(painted(10, 10), isOfThisOne ? White : Red);
    }
}

TEST_F(Regions, AreNotPaintedWhenTheUserCancelsAndTheNextStrokeLooksForThemAnew) {
    struct Impatient final : ProgressDisplay {
        // The window is a member with an initialiser, so it exists before this body runs. The
        // destructor takes the display away again, so that no pointer to it outlives the object.
        Impatient() { SetProgressDisplay(this), window.show(); }
        ~Impatient() override { SetProgressDisplay(nullptr), window.dispose(); }
        // Escape is queued only once progress is reported, so that it interrupts a search that has
        // already begun.
        void begin(const std::wstring&) override {
            Platform::Testing::keyAhead(Platform::KeyChar::Escape);
            std::this_thread::sleep_for(std::chrono::milliseconds(250));  // until it is looked for again
        }
        void show(int) override {}
        void end() override {}
        Platform::Window window =
            Platform::Window::create(Platform::WindowClass::Document, {}, {100, 100, 400, 300});
    };
    makePicture(900, 600, [](int x, int) { return x < 20 ? Red : Blue; });
    FilterSettings settings;
    settings.kind = FilterSettings::Classify;
    SetCurrentEffectTool(MakeFilter(settings));
    // Returns the status with which the run began. It drags only after a status of 0, and finishes
    // only while a view is still active, since a cancelled start leaves none.
    const auto stroke = [&](const Zuv::Handle<Applicator>& tool) {
        SetCurrentApplicator(tool);
        const int status = BeginApplicatorRun(document.paintingState, {5, 5}, view);
        if (status == 0) drag({45, 45});
        if (GetActiveView()) finish();
        return status;
    };
    struct Windows final : DocumentWindows {
        // Keeps the cursor that was set last, so that an outline which stays behind after a
        // cancelled start can be seen.
        void setPseudoCursor(const Zuv::Handle<PseudoCursor>& shown) override { outline = shown; }
        Zuv::Handle<PseudoCursor> outline;
    } windows;
    windows.install();
    for (const bool isLine : {false, true}) {
        const Impatient user;
        EXPECT_NE(stroke(isLine ? Zuv::Handle<Applicator>(Pen::create({})) : Shape::create({})), 0);
        EXPECT_FALSE(GetActiveView());
        EXPECT_FALSE(windows.outline) << "as if the drag went on";
        // Repeats the stroke from its points while the impatient user is still there. This way has
        // to paint nothing either, which the check of alpha further down shows.
        ReportReapply(document.paintingState, {{5, 5}, {45, 45, 1, Platform::ShiftKey}}, view);
    }
    {
        const Impatient user;
        EXPECT_NE(stroke(Zuv::MakeHandle<Filler>(true)), 0);
    }
    EXPECT_EQ(painted(10, 10).alpha, 0);
    EXPECT_FALSE(GetActiveView());
    // Now nobody presses Escape. The same stroke succeeds only if it looks for the regions again
    // and takes nothing from the cancelled search.
    EXPECT_EQ(stroke(Zuv::MakeHandle<Filler>(true)), 0);
    EXPECT_EQ(painted(10, 10), Red);
}

// ---- Palettes

class Palettes : public StagesOnPicture {
protected:
    void reduce(int type, int size = 8, float error = 5) {
        FilterSettings settings;
        settings.kind = FilterSettings::Posterise;
        settings.posteriseType = type;
        settings.paletteSize = size;
        settings.paletteError = error;
        SetCurrentEffectTool(MakeFilter(settings));
        cover();
    }
    // Packs each colour into 24 bits, so Red becomes 0xFF0000. Alpha is left out, and pixels that
    // differ only in it count as one colour.
    std::set<std::uint32_t> paintedColours() {
        std::set<std::uint32_t> colours;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) {
                const RgbaPixel p = painted(x, y);
                colours.insert(std::uint32_t(p.red) << 16 | std::uint32_t(p.green) << 8 | p.blue);
            }
        return colours;
    }
    // No channel wraps around in the sizes used here. At x = 249 and y = 99, green is 198 and blue
    // is 255 - 124 - 49 = 82.
    static RgbaPixel rainbow(int x, int y) {
        return {std::uint8_t(x), std::uint8_t(y * 2), std::uint8_t(255 - x / 2 - y / 2), 255};
    }
};

TEST_F(Palettes, HaveAsManyColoursAsWanted) {
    for (const int width : {20, 250}) {  // read whole, and by samples
        makePicture(width, 100, rainbow);
        reduce(FilterSettings::PaletteOfSize, 8);
        EXPECT_EQ(paintedColours().size(), 8u);
    }
    // Fewer colours than wanted: the two that exist have to come out unchanged.
    makePicture(100, 100, [](int x, int) { return x < 50 ? Red : Blue; });
    reduce(FilterSettings::PaletteOfSize, 8);
    EXPECT_EQ(painted(10, 10), Red);
    EXPECT_EQ(painted(90, 10), Blue);
}

TEST_F(Palettes, SpendNoColourOnWhatIsClear) {
    for (const int width : {30, 250}) {
        makePicture(width, 60, [&](int x, int y) {
            // Half of the picture is clear, and the palette has room for just two colours. If the
            // clear half took one of them, red and blue would have to share the other.
            return 2 * x < width ? RgbaPixel{} : y < 40 ? Red : Blue;
        });
        reduce(FilterSettings::PaletteOfSize, 2);
        EXPECT_EQ(painted(width - 1, 10), Red);
        EXPECT_EQ(painted(width - 1, 50), Blue);
        // Without a single opaque pixel there is nothing to make a palette from, and the picture
        // still has to stay clear.
        makePicture(width, 60, [](int, int) { return RgbaPixel{}; });
        for (const int type : {FilterSettings::PaletteOfSize, FilterSettings::PaletteOfError}) {
            reduce(type);
            EXPECT_EQ(painted(10, 10), RgbaPixel{});
        }
    }
}

TEST_F(Palettes, AreAsNearAsWanted) {
    std::size_t before = 0;
    // The error shrinks from round to round, so each palette must have more colours than the one
    // before.
    for (const float error : {40.0f, 10.0f, 4.0f}) {
        makePicture(200, 100, rainbow);
        reduce(FilterSettings::PaletteOfError, 0, error);
        double sum = 0;
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 200; ++x)
                sum += ColourEx::fromRgbaBytes(painted(x, y))
                           .labDistanceSquared(ColourEx::fromRgbaBytes(rainbow(x, y)));
        // The root of the mean square over 200 * 100 = 20000 pixels, with a tenth of leeway: a
        // wanted error of 40 may become 44.
        EXPECT_LT(std::sqrt(sum / 20000), error * 1.1);
        EXPECT_GT(paintedColours().size(), before);
        before = paintedColours().size();
    }
    makePicture(60, 60, [](int, int) { return Red; });
    // One colour meets even a tiny error exactly, so the search has to end here.
    reduce(FilterSettings::PaletteOfError, 0, 0.02f);
    EXPECT_EQ(painted(3, 3), Red);
}

TEST_F(Palettes, CanBeTheUsersOwn) {
    struct Own final : UserColours {
        ColourPalette palette() override {
            ColourPalette colours;
            // Both are a little off from Red and Blue, so that the result shows whose palette was
            // used: 250, 10, 10 and not 255, 0, 0.
            colours.add(ColourEx(RgbPixel{250, 10, 10}));
            colours.add(ColourEx(RgbPixel{10, 10, 250}));
            return colours;
        }
    } own;
    own.install();
    makePicture(40, 40, [](int x, int) { return x < 10 ? Red : x < 20 ? Blue : Nothing; });
    reduce(FilterSettings::PickerPalette);
    EXPECT_EQ(painted(5, 5), (RgbaPixel{250, 10, 10, 255}));
    EXPECT_EQ(painted(15, 5), (RgbaPixel{10, 10, 250, 255}));
    EXPECT_EQ(painted(30, 5).alpha, 0) << "nothing is painted where nothing is";
}

TEST_F(Palettes, AreTheMeanOfWhatWasSeenWhenTheUserCancels) {
    // The colours alternate from pixel to pixel, so whatever part is read before the search ends
    // holds about as much of one as of the other.
    makePicture(200, 100, [](int x, int y) { return (x + y) % 2 ? Red : Blue; });
    Platform::Window window =
        Platform::Window::create(Platform::WindowClass::Document, {}, {100, 100, 400, 300});
    window.show();
    std::this_thread::sleep_for(std::chrono::milliseconds(250));  // the program looks now and then
    Platform::Testing::keyAhead(Platform::KeyChar::Escape);
    const ColourPalette found = PaletteOfPicture(document.baseColour, {.error = 1});
    window.dispose();
    ASSERT_EQ(found.entries.size(), 1u);
    EXPECT_NEAR(found.entries[0].colour.labL(),
                (ColourEx(RgbPixel{255, 0, 0}).labL() + ColourEx(RgbPixel{0, 0, 255}).labL()) / 2, 3);
}

TEST_F(Palettes, AreNotPaintedWithWhenTheUserCancelsTheSearchAndAreLookedForAnew) {
    makePicture(200, 100, [](int x, int) { return x < 100 ? Red : Blue; });
    FilterSettings settings;
    settings.kind = FilterSettings::Posterise;
    settings.posteriseType = FilterSettings::PaletteOfSize;
    SetCurrentEffectTool(MakeFilter(settings));
    SetCurrentApplicator(Zuv::MakeHandle<Filler>(true));
    Platform::Window window =
        Platform::Window::create(Platform::WindowClass::Document, {}, {100, 100, 400, 300});
    window.show();
    // The tool and the filter stay the same in both rounds. If the cancelled round kept half a
    // palette, the second would paint with that instead of the exact red.
    for (const bool escape : {true, false}) {
        std::this_thread::sleep_for(std::chrono::milliseconds(250));  // the program looks now and then
        if (escape) Platform::Testing::keyAhead(Platform::KeyChar::Escape);
        ReportReapply(document.paintingState, {{5, 5}}, view);
        EXPECT_EQ(painted(10, 10), escape ? RgbaPixel() : Red);
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(250));
    Platform::Testing::keyAhead(Platform::KeyChar::Escape);
    // Computing the palette ahead of a stroke can be cancelled too, and must not leave one that
    // later strokes would take for finished.
    PrecomputeSegmentationPalette(document, PaletteWantedBy(settings));
    EXPECT_FALSE(HasSegmentationPalette(document, PaletteWantedBy(settings)));
    window.dispose();
}

// The panel makes another filter with each change.
TEST_F(Palettes, StayWithTheStrokeThatIsUnderWay) {
    makePicture(40, 40, [](int x, int) { return x < 20 ? Red : Blue; });
    FilterSettings settings;
    settings.kind = FilterSettings::Posterise;
    settings.posteriseType = FilterSettings::PaletteOfSize;
    SetCurrentEffectTool(MakeFilter(settings));
    SetCurrentApplicator(Zuv::MakeHandle<CoverAll>());
    ASSERT_EQ(BeginApplicatorRun(document.paintingState, {5, 5}, view), 0);
    // Swaps the stage after the run has begun. The stroke has to go on with the palette of its own
    // filter, as the blue pixel shows.
    SetCurrentEffectTool(Zuv::MakeHandle<Paint>());
    drag({5, 5});
    finish();
    EXPECT_EQ(painted(30, 10), Blue);
}

TEST_F(Palettes, AreSharedByStrokesThatWantTheSame) {
    makePicture(40, 40, [](int x, int) { return x < 20 ? Red : Blue; });
    const PaletteWanted wanted{.size = 8};
    EnsureDocumentBuffers(document.paintingState);
    PrecomputeSegmentationPalette(document, wanted);
    EXPECT_TRUE(HasSegmentationPalette(document, wanted));
    // What was wanted is part of the match: a palette of 8 colours does not serve a wish for 9.
    EXPECT_FALSE(HasSegmentationPalette(document, {.size = 9}));
    // Alters the stored palette by hand. One made anew from the picture would give 255 again, so a
    // red of 200 proves that the stroke used the stored one.
    SharedColourPalette().setColour(ColourEx(RgbPixel{200, 0, 0}), 1);
    reduce(FilterSettings::PaletteOfSize, 8);
    EXPECT_EQ(painted(3, 3).red, 200);
    document.detachTools();
    ForgetSegmentationPalette(document);
    EXPECT_FALSE(HasSegmentationPalette(document, wanted));
}

}  // namespace
