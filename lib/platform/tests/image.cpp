/*
 * Checks how images interpret, own, share and hand out their pixels, mostly by drawing them into a
 * small bitmap or asking for the bytes in another form. Copies and images derived from them share
 * one buffer, whose release is counted. The last test draws one image on several threads, where
 * clipboard and cursor have to refuse.
 */
#include "platform/image.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "platform/clipboard.h"
#include "platform/context.h"
#include "platform/cursor.h"
#include "platform/testing/profiles.h"

namespace Platform {
namespace {

using Bytes = std::vector<std::uint8_t>;

// What one pixel of the form looks like on white.
Bytes overWhite(PixelForm form, const Bytes& pixel) {
    BitmapContext paper(1, 1, PixelForm::Rgbx);
    paper.setFillColour(Colour(1, 1, 1));
    paper.fillRect({0, 0, 1, 1});
    // A mask is painted in the current fill colour, so red is set after the white ground: mask 0
    // gives red and 255 leaves the paper white.
    paper.setFillColour(Colour(1, 0, 0));
    paper.drawImage({0, 0, 1, 1}, Image::owning(pixel, {.width = 1, .height = 1, .form = form}));
    return paper.image().pixels(PixelForm::Rgb);
}

TEST(Image, EveryFormShowsItsColour) {
    // Half covered, 200 becomes 200 * 128 / 255 + 127 = 227. The premultiplied forms hold 100
    // already and only add the 127 of the paper.
    const struct {
        PixelForm form;
        Bytes pixel, shown;
    } cases[] = {
        {PixelForm::Rgb, {10, 20, 30}, {10, 20, 30}},
        {PixelForm::Rgbx, {10, 20, 30, 0}, {10, 20, 30}},
        {PixelForm::Rgba, {200, 100, 0, 128}, {227, 177, 127}},
        {PixelForm::Argb, {128, 200, 100, 0}, {227, 177, 127}},
        {PixelForm::RgbaPremultiplied, {100, 50, 0, 128}, {227, 177, 127}},
        {PixelForm::ArgbPremultiplied, {128, 100, 50, 0}, {227, 177, 127}},
        {PixelForm::Mask, {0}, {255, 0, 0}},
        {PixelForm::Mask, {255}, {255, 255, 255}},
    };
    for (const auto& c : cases) {
        const Bytes got = overWhite(c.form, c.pixel);
        for (int i = 0; i < 3; i++)
            EXPECT_NEAR(got[i], c.shown[i], 1) << static_cast<int>(c.form) << "/" << i;
    }
}

TEST(Image, ReleasesTheBufferOnceWhenTheLastCopyHasGone) {
    int released = 0;
    const auto release = [&] { released++; };
    const std::uint8_t pixels[16] = {};
    {
        Image image = Image::over(pixels, {.width = 2, .height = 2}, release);
        Image copy = image, proofed;
        proofed = copy.proofed({}, RenderingIntent::Default);
        image = copy = {};
        EXPECT_EQ(released, 0) << "the proofed image still shows them";
    }
    EXPECT_EQ(released, 1);
    // Both are refused: one has no width, the other needs 4 * 4 = 16 bytes for a row but has rows
    // 8 apart. Each calls release, which takes the count from 1 to 3.
    EXPECT_FALSE(Image::over(pixels, {.width = 0, .height = 2}, release));
    EXPECT_FALSE(Image::over(pixels, {.width = 4, .height = 1, .rowBytes = 8}, release));
    EXPECT_EQ(released, 3) << "a refused buffer is given back at once";
}

TEST(Image, TooFewBytesMakeNoImage) {
    // Two rows of two pixels need 2 * 2 * 3 = 12 bytes. With rows 8 apart it is 8 + 6 = 14.
    EXPECT_FALSE(Image::owning(Bytes(11), {.width = 2, .height = 2, .form = PixelForm::Rgb}));
    EXPECT_TRUE(Image::owning(Bytes(12), {.width = 2, .height = 2, .form = PixelForm::Rgb}));
    // Gaps between rows, none behind the last.
    EXPECT_TRUE(Image::owning(Bytes(14), {.width = 2, .height = 2, .form = PixelForm::Rgb, .rowBytes = 8}));
}

TEST(Image, HandsOutPixelsTopRowFirstInAnyForm) {
    const Image image =
        Image::owning({1, 2, 3, 255, 4, 5, 6, 128},
                      {.width = 1, .height = 2, .form = PixelForm::Rgba, .bottomRowFirst = true});
    EXPECT_EQ(image.pixels(PixelForm::Rgba), (Bytes{4, 5, 6, 128, 1, 2, 3, 255}));
    EXPECT_EQ(image.pixels(PixelForm::Argb), (Bytes{128, 4, 5, 6, 255, 1, 2, 3}));
    EXPECT_EQ(image.pixels(PixelForm::Rgb), (Bytes{4, 5, 6, 1, 2, 3}));
    // Multiplied by 128 / 255, the values 4, 5 and 6 round to 2, 3 and 3.
    EXPECT_EQ(image.pixels(PixelForm::ArgbPremultiplied), (Bytes{128, 2, 3, 3, 255, 1, 2, 3}));
}

// The viewer's worker makes pictures while the main thread shows others.
TEST(Image, WorksOnSeveralThreadsAtOnceWhereTheRestRefuses) {
    // The profile swaps colours, so stored red has to come out green. That makes every thread do a
    // real conversion.
    const Image shared = Image::owning({255, 0, 0, 255}, {.width = 1, .height = 1},
                                       *ColourSpace::fromProfile(Testing::swappedRgbProfile()));
    std::atomic<int> green = 0, refusals = 0;
    const auto work = [&] {
        for (int i = 0; i < 50; i++) {
            BitmapContext bitmap(20, 20, PixelForm::RgbaPremultiplied);
            bitmap.drawImage({0, 0, 20, 20}, shared);
            green += bitmap.image().pixels(PixelForm::Rgb)[1] > 250;
        }
        // Adds one for each thread, and only if both calls refuse: 4 in the end, beside 4 * 50 =
        // 200 green pictures.
        refusals += putTextOnClipboard(L"") == WrongThread && showThemeCursor(0) == WrongThread;
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; i++) threads.emplace_back(work);
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(green, 200);
    EXPECT_EQ(refusals, 4);
}

}  // namespace
}  // namespace Platform
