/*
 * Checks RasterTexture objects made straight from a pixel array, with a flag that says whether the
 * array is a mask. One test compares the outlines of pictures typed as text, the other the colour
 * and coverage sampled from a row of two pixels. Both work in units of pixels, with 0 at the left
 * edge of the first.
 */
#include "tvlmain/texture/rastertexture.h"

#include <gtest/gtest.h>

#include <string_view>

namespace {

using Outline = std::vector<PixelPoint>;

// '#' covers, '.' doesn't, '+' covers a quarter.
Zuv::Handle<RasterTexture> Drawn(int width, std::string_view picture) {
    auto image = Zuv::MakeHandle<RasterArray>();
    image->width = width;
    // Rows follow each other without breaks, so 4 characters at width 2 make 2 rows.
    image->height = int(picture.size()) / width;
    image->colour.resize(picture.size());
    for (const char c : picture) image->alpha.push_back(c == '#' ? 255 : c == '+' ? 64 : 0);
    return Zuv::MakeHandle<RasterTexture>(image, true);
}

}  // namespace

TEST(RasterTexture, OutlinesGoAroundWhatIsCovered) {
    const struct {
        int width;
        std::string_view picture;
        std::vector<Outline> outlines;
    } cases[] = {
        {3, "...##....", {{{0, 1}, {2, 1}, {2, 2}, {0, 2}, {0, 1}}}},
        // Touching at a corner makes no bridge.
        {2, "#..#", {{{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}}, {{1, 1}, {2, 1}, {2, 2}, {1, 2}, {1, 1}}}},
        // A hole has an outline of its own.
        {3,
         "####.####",
         {{{0, 0}, {3, 0}, {3, 3}, {0, 3}, {0, 0}}, {{1, 2}, {2, 2}, {2, 1}, {1, 1}, {1, 2}}}},
        {2, "#+", {{{0, 0}, {2, 0}, {2, 1}, {0, 1}, {0, 0}}}},
        {2, "....", {{{0, 0}, {2, 0}, {2, 2}, {0, 2}, {0, 0}}}},
    };
    for (const auto& c : cases) EXPECT_EQ(Drawn(c.width, c.picture)->outline(false), c.outlines) << c.picture;

    const auto texture = Drawn(2, "#+");
    texture->reflectX = true;
    // The quarter pixel is left out here, and x becomes 2 - x: the full pixel from 0 to 1 is
    // outlined from 2 to 1.
    EXPECT_EQ(texture->outline(true), (std::vector<Outline>{{{2, 0}, {1, 0}, {1, 1}, {2, 1}, {2, 0}}}));
}

TEST(RasterTexture, SamplesAverageTheirSquare) {
    auto image = Zuv::MakeHandle<RasterArray>();
    image->width = 2;
    image->height = 1;
    image->colour = {{0, 0, 0}, {255, 255, 255}};
    const auto mask = Zuv::MakeHandle<RasterTexture>(image, true);
    const auto picture = Zuv::MakeHandle<RasterTexture>(image, false);
    // At x 1 a square of size 2 spans both pixels but twice the height of the row, so half of it
    // lies outside: as a picture it covers 0.5, as a mask 0.25, because only the black half of the
    // inside counts. The colour is averaged over the inside alone, which keeps it at 128.
    const struct {
        double x, size;
        float asMask, asPicture;
        int grey;
    } cases[] = {{0.5, 0, 1, 1, 0},        {1.5, 0, 0, 1, 255},   {1, 1, 0.5f, 1, 128},
                 {1, 2, 0.25f, 0.5f, 128}, {0, 1, 0.5f, 0.5f, 0}, {-5, 1, 0, 0, 0}};
    for (const auto& c : cases) {
        RgbPixel colour;
        float coverage;
        mask->sample(colour, coverage, c.x, 0.5, c.size);
        EXPECT_FLOAT_EQ(coverage, c.asMask) << c.x;  // dark covers
        picture->sample(colour, coverage, c.x, 0.5, c.size);
        EXPECT_FLOAT_EQ(coverage, c.asPicture) << c.x;
        EXPECT_EQ(colour.green, c.grey) << c.x;
    }
}
