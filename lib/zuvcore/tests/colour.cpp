/*
 * Makes the same colours from RGB, HLS and HSV and expects each to give back the other two forms.
 * Two further tests cover rounding close to white and the change to bytes.
 */
#include "zuvcore/colour.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace Zuv;

TEST(Colour, EachFormGivesTheOthers) {
    // In the last row the largest part is 0.8 and the smallest 0.6: the lightness is 1.4 / 2 =
    // 0.7, the saturations are 0.2 / (2 - 1.4) = 1/3 and 0.2 / 0.8 = 0.25, and the hue is 60 *
    // (0.6 - 0.7) / 0.2 = -30.
    const struct {
        double red, green, blue, hue, lightness, hlsSaturation, hsvSaturation, value;
    } cases[] = {
        {0, 0, 0, 0, 0, 0, 0, 0},
        {1, 0, 0, 0, 0.5, 1, 1, 1},
        {0, 1, 0, 120, 0.5, 1, 1, 1},
        {1, 0, 1, -60, 0.5, 1, 1, 1},
        {0.5, 0.5, 0.5, 0, 0.5, 0, 0, 0.5},
        {0, 0.5, 0.5, 180, 0.25, 1, 1, 0.5},
        {0.8, 0.6, 0.7, -30, 0.7, 1.0 / 3, 0.25, 0.8},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.red << ',' << c.green << ',' << c.blue);
        const Angle hue = Angle::fromDegrees(c.hue);
        // Asking for the forms in either order takes different ways from one to the next.
        for (const Colour& colour :
             {Colour::fromRGB(c.red, c.green, c.blue), Colour::fromHLS(hue, c.lightness, c.hlsSaturation),
              Colour::fromHSV(hue, c.hsvSaturation, c.value)})
            for (const bool hsvFirst : {true, false}) {
                // A fresh copy for each order, because a colour keeps the forms it has worked out
                // even when it is const.
                const Colour asked = colour;
                if (hsvFirst) asked.computeHSV();
                EXPECT_NEAR(asked.lightness(), c.lightness, 1e-12);
                EXPECT_NEAR(asked.hlsSaturation(), c.hlsSaturation, 1e-12);
                EXPECT_NEAR(asked.value(), c.value, 1e-12);
                EXPECT_NEAR(asked.hsvSaturation(), c.hsvSaturation, 1e-12);
                // Hues are compared on the circle, where 180 and -180 degrees are the same.
                EXPECT_TRUE(asked.hlsHue().nearlyEqual(hue, 1e-9));
                EXPECT_TRUE(asked.hsvHue().nearlyEqual(hue, 1e-9));
                EXPECT_NEAR(asked.red(), c.red, 1e-12);
                EXPECT_NEAR(asked.green(), c.green, 1e-12);
                EXPECT_NEAR(asked.blue(), c.blue, 1e-12);
            }
    }
}

TEST(Colour, WhiteWithATraceOfColourStaysWhite) {
    // The gap between 1 and the next smaller double. With red that much below 1 the lightness
    // rounds to 1, and the usual divisor, 2 less the largest and smallest part, rounds to 0.
    const double least = 1 - std::nextafter(1.0, 0.0);
    for (const Colour& white : {Colour(1 - least, 1, 1), Colour::fromHSV(Angle(), least / 4, 1)}) {
        EXPECT_LE(white.hlsSaturation(), 1);
        const Colour again = Colour::fromHLS(white.hlsHue(), white.lightness(), white.hlsSaturation());
        EXPECT_NEAR(again.red(), 1, 1e-12);
    }
}

TEST(Colour, BecomesBytesByRounding) {
    std::uint8_t blue, green, red;
    Colour(1, 0.5, 0).toBGR(blue, green, red);
    EXPECT_EQ(blue, 0);
    // 0.5 * 255 = 127.5 is rounded up. Blue comes first in both directions, and 51 / 255 gives
    // 0.2.
    EXPECT_EQ(green, 128);
    EXPECT_EQ(red, 255);
    EXPECT_EQ(Colour::fromBGR(51, 0, 255).blue(), 0.2);
}
