/*
 * Checks to which world points CutoutImageTransform takes pixels of a 100 × 50 image on a wall,
 * and how nested scopes of style loading treat a stop. The cases vary the settings of one shared
 * picture, and each compares a single pixel under two sizes of the world unit.
 */
#include "tvlmain/cutout/cutoutplacement.h"

#include <gtest/gtest.h>

#include "tvlmain/cutout/cutoutloading.h"
#include "tvlmain/cutout/cutoutsettings.h"
#include "zuvvumo/surfaceframe.h"

namespace {

using Zuv::Point;

// Upright on a wall that looks to -y, seen from there.
SurfaceFrame onWall() {
    SurfaceFrame frame;
    frame.origin = {1000, 0, 500};
    frame.normal = {0, -1, 0};
    frame.u = {1, 0, 0};
    frame.v = {0, 0, -1};
    // Gives {0, 1, 0}, which points into the wall, against the normal. That is why an offset of 7
    // ends at y = 7.
    frame.w = frame.u.cross(frame.v);
    return frame;
}

// Of 100 × 50 pixels, held at (30, 10), 200 mm wide.
CutoutSettings picture() {
    CutoutSettings settings;
    settings.hookPoint = {30, 10, 0};
    settings.measure = CutoutSettings::Width;
    // 200 mm across 100 pixels make 2 mm a pixel, so ten columns to the right add 20 to x.
    settings.size = 200;
    return settings;
}

}  // namespace

TEST(CutoutImageTransform, PutsPixelsIntoTheWorld) {
    const auto with = [](auto change) {
        CutoutSettings settings = picture();
        change(settings);
        return settings;
    };
    using Settings = CutoutSettings;
    // By height, 200 mm over 50 rows make 4 mm a pixel, and ten columns reach 1040. Mirroring
    // moves the hook from column 30 to 100 - 30 = 70; upside down it moves from row 10 to 40, so
    // row 45 lies 10 mm above it. A vScale of 3 makes ten rows 60 mm, hence 440.
    const struct {
        const char* what;
        Settings settings;
        Point<3> pixel, world;
    } cases[] = {
        {"held by its hook", picture(), {30, 10, 0}, {1000, 0, 500}},
        {"rows go down", picture(), {40, 20, 0}, {1020, 0, 480}},
        {"by its height",
         with([](Settings& s) { s.measure = Settings::Height; }),
         {40, 10, 0},
         {1040, 0, 500}},
        {"its own size",
         with([](Settings& s) { s.measure = Settings::OwnSize, s.sourceInfo.value = 50; }),
         {40, 10, 0},
         {1010, 0, 500}},
        {"mirrored, its hook too", with([](Settings& s) { s.reflectX = true; }), {70, 10, 0}, {1000, 0, 500}},
        {"mirrored, to the left", with([](Settings& s) { s.reflectX = true; }), {80, 10, 0}, {980, 0, 500}},
        {"upside down", with([](Settings& s) { s.reflectY = true; }), {30, 45, 0}, {1000, 0, 510}},
        {"turned from across to down",
         with([](Settings& s) { s.angle = Zuv::Angle::fromDegrees(90); }),
         {40, 10, 0},
         {1000, 0, 480}},
        {"stretched", with([](Settings& s) { s.vScale = 3; }), {40, 20, 0}, {1020, 0, 440}},
        {"into the wall", with([](Settings& s) { s.offset = 7; }), {30, 10, 0}, {1000, 7, 500}},
        {"a measure of models",
         with([](Settings& s) { s.measure = Settings::Depth; }),
         {90, 9, 0},
         {1000, 0, 500}},
    };
    for (const auto& c : cases)
        for (const double millimetres : {1.0, 10.0}) {  // in a world unit
            SurfaceFrame frame = onWall();
            const auto transform = CutoutImageTransform(frame, {{0, 0}, {100, 50}}, c.settings, millimetres);
            // The table gives distances from the origin in millimetres: 20 of them are 2 units
            // when a unit has 10. The origin is in world units already and isn't divided.
            const Point<3> expected = frame.origin + (c.world - frame.origin) / millimetres;
            EXPECT_LT(transform.preMultiply(c.pixel).distance(expected), 1e-9) << c.what;
        }
    // An image without pixels has no width.
    const auto nowhere = CutoutImageTransform(onWall(), {{0, 0}, {0, 0}}, picture(), 1);
    // So any pixel falls on the frame's origin, rather than a division by 0 spoiling the result.
    EXPECT_EQ(nowhere.preMultiply(Point<3>{5, 5, 0}), (Point<3>{1000, 0, 500}));
}

TEST(CutoutStyleLoading, AStopHoldsUntilTheNextCutout) {
    // A stop from before any scope must not carry over into the next outermost one.
    StopCutoutLoading();
    {
        const CutoutStyleLoading outer;
        EXPECT_FALSE(IsCutoutLoadingStopped());
        StopCutoutLoading();
        { const CutoutStyleLoading inner; }
        // The end of inner must not end the loading while outer still lives.
        EXPECT_TRUE(IsLoadingCutoutStyle());
    }
    EXPECT_FALSE(IsLoadingCutoutStyle());
}
