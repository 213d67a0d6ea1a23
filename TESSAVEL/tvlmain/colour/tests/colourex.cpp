/*
 * Checks that colours keep their look between Lab and RGB, and what happens to those a screen
 * can't show.
 */
#include "tvlmain/colour/colourex.h"

#include <gtest/gtest.h>

TEST(ColourEx, ConvertsToLabAndBack) {
    const struct {
        double l, a, b;
        RgbPixel rgb;
        bool inGamut;
    } cases[] = {
        {100, 0, 0, {255, 255, 255}, false},  // red comes out a trace too strong
        {0, 0, 0, {0, 0, 0}, true},
        {50, 0, 0, {119, 119, 119}, true},
    };
    for (const auto& c : cases) {
        const ColourEx colour = ColourEx::fromLab(c.l, c.a, c.b);
        // White counts as out of gamut, yet its bytes must still be exactly 255.
        EXPECT_EQ(colour.inGamut(), c.inGamut) << c.l << ' ' << c.a;
        EXPECT_EQ(ColourEx::toRgbBytes(colour), c.rgb) << c.l;
    }
    const ColourEx vivid = ColourEx::fromLab(50, 200, 0);  // no screen has it
    EXPECT_FALSE(vivid.inGamut());
    // Components outside the range are cut to 0 and 1.
    EXPECT_EQ(vivid.red(), 1);
    EXPECT_EQ(vivid.green(), 0);

    // Pure red of a screen lies at about 54, 81, 70 under D50.
    const ColourEx red(RgbPixel{255, 0, 0});
    // Made from RGB, it holds no Lab of its own, but the values can still be asked for.
    EXPECT_FALSE(red.hasLab());
    EXPECT_NEAR(red.labL(), 54.3, 0.1);
    EXPECT_NEAR(red.labA(), 80.8, 0.1);
    EXPECT_NEAR(red.labB(), 69.9, 0.1);
    const ColourEx back = ColourEx::fromLab(red.labL(), red.labA(), red.labB());
    EXPECT_EQ(ColourEx::toRgbBytes(back), (RgbPixel{255, 0, 0}));
    EXPECT_LT(red.labDistanceSquared(back), 1e-9);
    // With an alpha of 0 the stored 9 doesn't count.
    EXPECT_EQ(ColourEx::fromRgbaBytes({9, 9, 9, 0}).red(), 0);
}
