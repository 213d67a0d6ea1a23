/*
 * Tests how a MipMap is sampled at many footprints: across the seams of its tiles, at the borders
 * of single pictures, beside clear texels, for one copy out of a row, and at coordinates that are
 * no places. The helper at() takes one sample and returns its colour and alpha together.
 */
#include "tvlmain/texture/mipmap.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "tvlmain/texture/texture.h"
#include "zuvcore/random.h"

namespace {

// The seed is fixed, so each run tests the same pixels.
std::vector<RgbPixel> noise(int count) {
    Zuv::RandomGenerator random(1);
    std::vector<RgbPixel> pixels;
    for (int i = 0; i < count; ++i)
        pixels.push_back(
            {std::uint8_t(random.next()), std::uint8_t(random.next()), std::uint8_t(random.next())});
    return pixels;
}

TextureSample at(const MipMap& image, double x, double y, double footprint, bool pictureSpace = false) {
    TextureSample s;
    image.sample(s.colour, s.alpha, x, y, footprint, pictureSpace);
    return s;
}

}  // namespace

TEST(MipMap, TilesHaveNoSeamsAtAnySize) {
    // Odd sides can't be halved evenly, which is where seams would show first.
    const auto image =
        Zuv::MakeHandle<MipMap>(noise(13 * 7), std::vector<std::uint8_t>(), false, 13, 7, true);
    for (const double footprint : {0.5, 1.0, 1.5, 2.0, 4.0, 7.0, 100.0})
        for (const double across : {0.0, 13.0, -26.0})
            for (double y = 0; y < 7; y += 0.7) {
                // Just left and right of a border between tiles; -26 is two tiles to the left of
                // the origin.
                const RgbPixel left = at(*image, across - 0.001, y, footprint).colour;
                const RgbPixel right = at(*image, across + 0.001, y, footprint).colour;
                EXPECT_NEAR(left.red, right.red, 1) << footprint;
                EXPECT_NEAR(left.blue, right.blue, 1) << footprint;
                // A whole number of tiles farther on, the colour must be exactly the same.
                EXPECT_EQ(at(*image, across + 3, y, footprint).colour, at(*image, 3, y, footprint).colour);
            }
}

// A picture that is drawn small fades at its borders, but doesn't vanish or lose a side.
TEST(MipMap, SinglePicturesStayFarAway) {
    const int width = 100, height = 37;
    const auto image = Zuv::MakeHandle<MipMap>(std::vector<RgbPixel>(width * height, RgbPixel{200, 100, 50}),
                                               std::vector<std::uint8_t>(), false, width, height, false);
    for (const double size : {1.0, 2.0, 8.0, 32.0, 128.0}) {
        double area = 0;
        // The samples lie one footprint apart, so each stands for size × size pixels, and their
        // alphas add up to the area of the picture, here 3700. At 128, larger than the picture
        // itself, half of that is enough.
        for (double y = -size / 2; y < height + 2 * size; y += size)
            for (double x = -size / 2; x < width + 2 * size; x += size) {
                const TextureSample seen = at(*image, x, y, size);
                area += seen.alpha * size * size;
                if (seen.alpha > 0) {
                    // Fading may only lower the alpha: the colour mustn't mix with what lies
                    // outside.
                    EXPECT_EQ(seen.colour, (RgbPixel{200, 100, 50}));
                }
            }
        EXPECT_LT(area, 1.001 * width * height) << size;
        EXPECT_GT(area, (size > 32 ? 0.5 : 0.85) * width * height) << size;
    }
}

TEST(MipMap, ClearTexelsHaveNoColour) {
    std::vector<RgbPixel> colour(64, RgbPixel{255, 0, 0});
    std::vector<std::uint8_t> alpha(64, 255);
    // Every third texel is clear but green, so any share it had in a mean would show in the red.
    for (int i = 0; i < 64; i += 3) colour[i] = {0, 255, 0}, alpha[i] = 0;
    const auto image = Zuv::MakeHandle<MipMap>(colour, alpha, false, 8, 8, true);
    for (double x = 0; x < 8; x += 0.3)
        for (const double size : {1.0, 1.7, 4.0}) {
            const TextureSample seen = at(*image, x, x / 2, size);
            if (seen.alpha > 0) {
                EXPECT_EQ(seen.colour, (RgbPixel{255, 0, 0}));
            }
        }
}

TEST(MipMap, OneCopyShowsWhereTheStrokeBegan) {
    const auto image = Zuv::MakeHandle<MipMap>(noise(12), std::vector<std::uint8_t>(), false, 4, 3, true);
    image->repeatsAcross = false;
    // Copies are 4 wide, so 9 picks the one from 8 to 12. At its border, 8, a footprint of 1 is
    // half covered, except in picture space; 4.5 belongs to the copy before. Downwards it still
    // repeats: 30.5 is in the eleventh copy.
    image->anchor(9, 1);
    EXPECT_EQ(at(*image, 8.5, 0.5, 1).alpha, 1);
    EXPECT_EQ(at(*image, 8.5, 30.5, 1).alpha, 1);
    EXPECT_EQ(at(*image, 8, 0.5, 1).alpha, 0.5f);
    EXPECT_EQ(at(*image, 8, 0.5, 1, true).alpha, 1);
    EXPECT_EQ(at(*image, 4.5, 0.5, 1).alpha, 0);
}

TEST(MipMap, PlacesThatAreNoneAreClear) {
    const auto image = Zuv::MakeHandle<MipMap>(noise(12), std::vector<std::uint8_t>(), false, 4, 3, true);
    const double none = std::numeric_limits<double>::quiet_NaN(),
                 far = std::numeric_limits<double>::infinity();
    EXPECT_EQ(at(*image, none, 0, 1).alpha, 0);
    EXPECT_EQ(at(*image, 0, far, 1).alpha, 0);
    EXPECT_EQ(at(*image, 0, 0, none).alpha, 0);
    // Huge but finite coordinates still fall on some tile, and an endless footprint covers the
    // whole tiling, so both are opaque.
    EXPECT_EQ(at(*image, 1e300, -1e300, 1).alpha, 1);
    EXPECT_EQ(at(*image, 0, 0, far).alpha, 1);
}
