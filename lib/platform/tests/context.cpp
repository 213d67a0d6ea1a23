/*
 * Tests what drawing leaves in a bitmap: paths, strokes, clips, images, patterns, shading and
 * snapshots. Small drawings in plain colours are compared as text through picture, with '/'
 * between the rows and '.' for a transparent pixel. Where colours mix or the bitmap is large, the
 * bytes themselves are compared.
 */
#include "platform/context.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace Platform {
namespace {

using Bytes = std::vector<std::uint8_t>;

// The pixels as text, a letter for each colour that tests use and '?' for any other.
std::string picture(const BitmapContext& bitmap) {
    const Image image = bitmap.image();
    const Bytes pixels = image.pixels(PixelForm::Rgba);
    std::string text;
    for (std::size_t i = 0; i < pixels.size(); i += 4) {
        const int red = pixels[i], green = pixels[i + 1], blue = pixels[i + 2], alpha = pixels[i + 3];
        // A pixel that is partly transparent gets -1, which matches no colour and ends as '?'. A
        // transparent one gets 0 like black, but its alpha is asked first.
        const int code = alpha != 255 ? (alpha ? -1 : 0) : red << 16 | green << 8 | blue;
        text += alpha == 0         ? '.'
                : code == 0        ? 'k'
                : code == 0xFF0000 ? 'r'
                : code == 0x00FF00 ? 'g'
                : code == 0x0000FF ? 'b'
                : code == 0xFFFFFF ? 'w'
                                   : '?';
        // In a bitmap 4 wide the pixel with index 3 ends a row, as 4 % 4 is 0. The second
        // condition keeps a slash from following the last row.
        if ((i / 4 + 1) % image.width() == 0 && i + 4 < pixels.size()) text += '/';
    }
    return text;
}

// Red, green; blue, white.
Image fourColours() {
    return Image::owning({255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 255},
                         {.width = 2, .height = 2, .form = PixelForm::Rgb});
}

TEST(Context, PathOutlivesRestoreAndKeepsItsPlace) {
    BitmapContext bitmap(4, 2, PixelForm::RgbaPremultiplied);
    EXPECT_TRUE(bitmap.pathEmpty());
    bitmap.save();
    bitmap.translate(1, 0);
    bitmap.scale(2, 1);
    bitmap.addRect({0, 0, 1, 1});
    // Bounds are told in the present coordinates. After the restore the same path runs from 1 to
    // 3, since x had become 1 + 2 * x.
    EXPECT_EQ(bitmap.pathBounds(), (Rect{0, 0, 1, 1}));
    bitmap.restore();
    EXPECT_EQ(bitmap.pathBounds(), (Rect{1, 0, 2, 1}));
    bitmap.setFillColour(Colour(1, 0, 0));
    bitmap.fillPath();
    EXPECT_EQ(picture(bitmap), ".rr./....");
    EXPECT_TRUE(bitmap.pathEmpty()) << "filling uses it up";
    // Blue would show if anything of the path were left.
    bitmap.setFillColour(Colour(0, 0, 1));
    bitmap.fillPath();
    EXPECT_EQ(picture(bitmap), ".rr./....");
}

TEST(Context, StrokesWithWidthDashAndTransform) {
    BitmapContext bitmap(8, 3, PixelForm::RgbaPremultiplied);
    // Two on and one off cover columns 0 and 1, 3 and 4, 6 and 7, as x isn't scaled. The line runs
    // from 0.5 to 1 in height, which doubled is 1 to 2: just the middle row.
    const double dash[] = {2, 1};
    bitmap.setLineDash(0, dash);
    bitmap.setStrokeColour(Colour(0, 0, 1));
    bitmap.scale(1, 2);  // the line gets thicker too
    bitmap.setLineWidth(0.5);
    bitmap.lineTo({0, 0.75});
    bitmap.lineTo({8, 0.75});
    bitmap.strokePath();
    EXPECT_EQ(picture(bitmap), "......../bb.bb.bb/........");
}

TEST(Context, ClipsNestAndEndWithRestore) {
    BitmapContext bitmap(4, 1, PixelForm::RgbaPremultiplied);
    bitmap.save();
    bitmap.clip(Area({{0, 0, 1, 1}, {2, 0, 2, 1}}));
    bitmap.save();
    // Clips only ever narrow: columns 0, 2 and 3 meet columns 0 to 2, which leaves 0 and 2.
    bitmap.clip(Rect{0, 0, 3, 1});
    bitmap.fillRect({0, 0, 4, 1});
    EXPECT_EQ(picture(bitmap), "k.k.");
    bitmap.clip(Area());
    bitmap.setFillColour(Colour(1, 0, 0));
    bitmap.fillRect({0, 0, 4, 1});
    bitmap.drawImage({0, 0, 4, 1}, fourColours());
    EXPECT_EQ(picture(bitmap), "k.k.") << "an empty area lets nothing through";
    bitmap.restore();
    bitmap.restore();
    bitmap.clearRect({0, 0, 1, 1});
    EXPECT_EQ(picture(bitmap), "..k.");
    // Column 3 lay outside the inner clip, so this shows that the clip is gone, and the black that
    // the red went with it.
    bitmap.fillRect({3, 0, 1, 1});
    EXPECT_EQ(picture(bitmap), "..kk") << "restored to black";
}

TEST(Context, ImagesStandUprightOrUpsideDown) {
    const struct {
        double sx, sy;
        const char* picture;
    } cases[] = {{1, 1, "rg/bw"}, {1, -1, "bw/rg"}, {-1, 1, "gr/wb"}};
    for (const auto& c : cases) {
        BitmapContext bitmap(2, 2, PixelForm::ArgbPremultiplied);
        // A negative scale draws to the other side of the origin, so the origin first moves to the
        // far edge: x lands on 2 - x.
        bitmap.translate(c.sx < 0 ? 2 : 0, c.sy < 0 ? 2 : 0);
        bitmap.scale(c.sx, c.sy);
        bitmap.drawImage({0, 0, 2, 2}, fourColours());
        EXPECT_EQ(picture(bitmap), c.picture) << c.sx << c.sy;
    }
}

TEST(Context, StretchesWithAndWithoutInterpolation) {
    BitmapContext hard(4, 4, PixelForm::Rgbx), small(1, 1, PixelForm::Rgbx);
    hard.setInterpolation(Interpolation::None);
    hard.drawImage({0, 0, 4, 4}, fourColours());
    EXPECT_EQ(picture(hard), "rrgg/rrgg/bbww/bbww");
    // Each channel is 255 in two of the four pixels: 510 / 4 is 127.5, rounded to 128.
    small.drawImage({0, 0, 1, 1}, fourColours());
    EXPECT_EQ(small.image().pixels(PixelForm::Rgb), (Bytes{128, 128, 128})) << "the average of all four";
}

// A view redraws a strip of itself at a time. No strip may show where it begins, nor may it show how many
// cores have drawn a large picture.
TEST(Context, ImageDrawnInPiecesIsTheSameAsDrawnWhole) {
    // A fixed seed, so that a failure comes again with the same noise.
    std::srand(7);
    for (const int times : {1, 12}) {
        Bytes noise(50 * 40 * 4 * times * times);
        for (auto& byte : noise) byte = static_cast<std::uint8_t>(std::rand());
        const Image image = Image::owning(noise, {.width = 50 * times, .height = 40 * times});
        const int width = 31 * times, height = 29 * times;
        for (const double zoom : {0.13, 0.7, 1.0, 1.9, 300.0}) {
            for (const Interpolation how : {Interpolation::None, Interpolation::High}) {
                // It begins outside the bitmap and between pixels. At 0.13 nearly eight pixels of
                // the image fall into one; at 300 a single one is wider than the small bitmap.
                const Rect place{-3.3, -2.6, 50 * times * zoom, 40 * times * zoom};
                BitmapContext whole(width, height, PixelForm::RgbaPremultiplied),
                    pieces(width, height, PixelForm::RgbaPremultiplied);
                whole.setInterpolation(how);
                whole.drawImage(place, image);
                pieces.setInterpolation(how);
                // Neither 31 is a multiple of 7 nor 29 of 5, so the last pieces reach over the
                // edge.
                for (int y = 0; y < height; y += 5 * times) {
                    for (int x = 0; x < width; x += 7 * times) {
                        pieces.save();
                        pieces.clip(Rect{double(x), double(y), 7.0 * times, 5.0 * times});
                        pieces.drawImage(place, image);
                        pieces.restore();
                    }
                }
                EXPECT_EQ(whole.image().pixels(PixelForm::RgbaPremultiplied),
                          pieces.image().pixels(PixelForm::RgbaPremultiplied))
                    << times << ' ' << zoom;
            }
        }
    }
}

TEST(Context, PatternStaysPutWhereverTheRectangleBegins) {
    BitmapContext bitmap(5, 3, PixelForm::RgbaPremultiplied);
    bitmap.translate(1, 0);
    bitmap.scale(2, 1);
    bitmap.fillRect(Rect{0, 0, 2, 3}, fourColours());
    // The tiles count from the bitmap's corner, one pixel each, whatever the shift and scale.
    // Column 1 is odd and so begins with green.
    EXPECT_EQ(picture(bitmap), ".grgr/.wbwb/.grgr");
}

// Else the ground behind a picture would show beside it.
TEST(Context, PatternsCoverTheSamePixelsAsImages) {
    // Scaled by 1.5 these end at 1.5, 3, 3.75, 4.5 and 4.8, both on the border of a pixel row and
    // within one.
    for (const double height : {1.0, 2.0, 2.5, 3.0, 3.2}) {
        std::string covered[2];
        for (const bool isImage : {false, true}) {
            BitmapContext bitmap(3, 6, PixelForm::RgbaPremultiplied);
            bitmap.scale(1.5, 1.5);
            const Rect place{0, 0, 2, height};
            isImage ? bitmap.drawImage(place, fourColours()) : bitmap.fillRect(place, fourColours());
            const Bytes pixels = bitmap.image().pixels(PixelForm::Rgba);
            // Only alpha is compared, because a stretched image and a repeated pattern differ in
            // colour.
            for (std::size_t i = 3; i < pixels.size(); i += 4)
                covered[isImage] += std::to_string(pixels[i]) + ' ';
        }
        EXPECT_EQ(covered[0], covered[1]) << height;
    }
}

TEST(Context, AxialShadingRunsBetweenItsEndsAndNoFurther) {
    BitmapContext bitmap(8, 2, PixelForm::RgbaPremultiplied);
    bitmap.scale(8, 2);
    // The upper half, which is the first of the two rows. The ends at 0.25 and 0.75 are columns 2
    // and 6.
    bitmap.clip(Rect{0, 0, 1, 0.5});
    double lowest = 1, highest = 0;
    bitmap.fillAxialShading({0.25, 0}, {0.75, 0}, [&](double t) {
        lowest = std::min(lowest, t);
        highest = std::max(highest, t);
        // Held to 0 and 1, these are plain black and plain green.
        return t < 0.5 ? Colour(-3, 0, 0) : Colour(0, 7, 0);  // out of range
    });
    EXPECT_EQ(picture(bitmap), "..kkgg../........");
    // Both ends must be asked for exactly, though no pixel has its middle there: that of column 2
    // is at 0.125.
    EXPECT_EQ(lowest, 0);
    EXPECT_EQ(highest, 1);
}

TEST(BitmapContext, ImageKeepsWhatWasDrawnBefore) {
    BitmapContext bitmap(1, 1, PixelForm::Rgbx);
    const Image before = bitmap.image();
    bitmap.setFillColour(Colour(1, 1, 1, 0.5));
    bitmap.fillRect({0, 0, 1, 1});
    EXPECT_EQ(before.pixels(PixelForm::Rgb), (Bytes{0, 0, 0}));
    // Half of white over the black it starts with is 127.5, rounded to 128, and the fourth byte
    // stays 255.
    EXPECT_EQ(bitmap.image().pixels(PixelForm::Rgbx), (Bytes{128, 128, 128, 255}));
    EXPECT_THROW(BitmapContext(0, 5, PixelForm::Rgbx), std::invalid_argument);
    // Inks need a colour space, and none is given here.
    EXPECT_THROW(BitmapContext(5, 5, PixelForm::Cmyk), std::invalid_argument);
}

}  // namespace
}  // namespace Platform
