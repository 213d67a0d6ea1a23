/*
 * Checks how the sheet that shows a flat image on the document follows the mouse. FlatSheet holds
 * settings and placement; its drag builds a TextureSheet from them, finds the grip under the mouse
 * and stores the dragged sheet back into both, where the tests look for the new scale, angle,
 * reflection and hook. The sheet starts out from (100, 100) to (140, 120).
 */
#include "tvlmain/texture/texturesheet.h"

#include <gtest/gtest.h>

#include "tvlmain/import/rasterimport.h"
#include "tvlmain/testing/strokes.h"
#include "tvlmain/testing/testroom.h"

namespace {

// An image of 40 × 20 pixels that lies flat, pixel on pixel, with its hook at (10, 5) on the document's
// (110, 105).
class FlatSheet : public testing::Test {
protected:
    FlatSheet() {
        MakeRoom(document, {.width = 400, .height = 300});
        settings.type = TextureSettings::Image;
        settings.mode = TextureSettings::TwoD;
        settings.hScale = settings.vScale = 0.1f;
        settings.hookX = 10;
        settings.hookY = 5;
        placement.imageOrigin = {110, 105};
    }
    // What becomes of it when the mouse drags it.
    void drag(PixelPoint from, PixelPoint to, TextureSheet::Keys keys = {}) {
        // The sheet is made anew from the current settings, so drags add up unless a test resets
        // them. The last argument picks the copy of the tiled image that holds this point. Without
        // a grip only this helper returns, with nothing stored, and the test goes on.
        const TextureSheet sheet(settings, *image, placement, document, {120, 110});
        const auto grip = sheet.gripAt(view, from);
        ASSERT_TRUE(grip);
        sheet.store(sheet.dragged(*grip, to, keys), *image, settings, placement);
    }

    TestDocument document;
    // Members are initialised in this order, so document must stay ahead of view, which is built
    // from it.
    TestView view{document};
    const Zuv::Handle<RasterTexture> image = [] {
        RasterArray pixels;
        pixels.width = 40;
        pixels.height = 20;
        pixels.colour.resize(800);
        return MakeTexture(pixels, TextureKind::Tiled);
    }();
    TextureSettings settings;
    TexturePlacement placement;
};

TEST_F(FlatSheet, DragsMoveAndSizeItAsTheirHandleSays) {
    // The opposite side stays put unless the hook does. Lower right: 40 by 20 pixels become 80 by
    // 30, so 2 and 1.5, and the hook goes to 100 + 10 * 2 and 100 + 5 * 1.5. About the hook, the
    // edge moves from 30 to 60 pixels away, which is 2. The left edge takes no notice of y.
    const struct {
        const char* what;
        PixelPoint from, to;
        TextureSheet::Keys keys;
        double hScale, vScale;
        Zuv::Point<2> hookAt;
    } drags[] = {
        {"inside", {130, 115}, {137, 112}, {}, 1, 1, {117, 102}},
        {"lower right corner", {140, 120}, {180, 130}, {}, 2, 1.5, {120, 107.5}},
        {"both alike", {140, 120}, {180, 130}, {.alike = true}, 2, 2, {120, 110}},
        {"about the hook", {140, 120}, {170, 120}, {.aboutHook = true}, 2, 1, {110, 105}},
        {"left edge", {100, 110}, {120, 300}, {}, 0.5, 1, {125, 105}},
    };
    const TextureSettings before = settings;
    const TexturePlacement place = placement;
    for (const auto& c : drags) {
        SCOPED_TRACE(c.what);
        settings = before;
        placement = place;
        drag(c.from, c.to, c.keys);
        EXPECT_NEAR(settings.hScale, 0.1 * c.hScale, 1e-6);
        EXPECT_NEAR(settings.vScale, 0.1 * c.vScale, 1e-6);
        EXPECT_NEAR(placement.imageOrigin.x, c.hookAt.x, 1e-6);
        EXPECT_NEAR(placement.imageOrigin.y, c.hookAt.y, 1e-6);
    }
}

// The copy that a stroke has painted, wherever in it the stroke began.
TEST_F(FlatSheet, LiesOnTheCopyThatWasPainted) {
    const auto middleFrom = [&](PixelPoint start) {
        return TextureSheet(settings, *image, placement, document, start).middle();
    };
    EXPECT_EQ(middleFrom({110, 105}), (PixelPoint{120, 110}));
    // Copies are 40 pixels wide, so 145 lies in the one from 140 to 180.
    EXPECT_EQ(middleFrom({145, 105}), (PixelPoint{160, 110}));
    settings.hookFloat = true;
    // A floating hook keeps to the copy of its placement; otherwise (99, 99) would choose the one
    // about (80, 90).
    EXPECT_EQ(middleFrom({99, 99}), (PixelPoint{120, 110}));
}

TEST_F(FlatSheet, IsMirroredBeyondTheOppositeEdgeAndTurnsWithItsAxis) {
    // About the hook at (110, 105) the mouse goes from straight right to straight down, a quarter
    // turn.
    drag({200, 105}, {110, 200});
    EXPECT_NEAR(settings.angle.degrees(), 90, 1e-6);

    settings.angle = {};
    drag({140, 110}, {60, 110});
    EXPECT_TRUE(settings.reflectX);
    // The sheet now spans 60 to 100. The hook counts from the other side, 40 - 10 = 30, and so
    // lies at 60 + 30 = 90, while the scale stays positive.
    EXPECT_EQ(settings.hookX, 30);
    EXPECT_NEAR(settings.hScale, 0.1, 1e-6);
    EXPECT_NEAR(placement.imageOrigin.x, 90, 1e-6) << "what was the left edge stays";
}

}  // namespace
