/*
 * Checks how each kind of plane turns its pixels into colours for display, and how much memory an
 * undo copy accounts for. A value is written through TileBitmapAccess and read back as RGB and
 * RGBA blocks, whose memory is held by the TileHandle passed along. The document is 100 pixels
 * square, so it has two by two tiles, with 36 pixels in the last column and row.
 */
#include "zuvvumo/pixelkinds.h"

#include <gtest/gtest.h>

#include "zuvvumo/testing/testframe.h"
#include "zuvvumo/tilebitmapaccess.h"

using Zuv::MakeHandle;

namespace {

// Shows a value at a pixel in the last, narrower column of tiles, once alone and once in a whole row of its
// tile.
template <class T>
void ExpectShown(const Zuv::Handle<TileBitmap>& plane, T value, RgbPixel rgb, RgbaPixel rgba) {
    // The access is a temporary, so it has let go of the tile before the blocks are read.
    TileBitmapAccess<T>(plane).write(70, 3, value);
    TileHandle tile;
    const auto expect = [&](const auto* shown, int index, auto colour) {
        ASSERT_NE(shown, nullptr);
        EXPECT_EQ(shown[index], colour);
    };
    expect(plane->rgbBlock(70, 3, 1, 1, tile), 0, rgb);
    // The block starts at (64, 2) with rows of 36 pixels, so (70, 3) is one row down and six
    // across.
    expect(plane->rgbBlock(64, 2, 36, 5, tile), 36 + 6, rgb);
    expect(plane->rgbaBlock(70, 3, 1, 1, tile), 0, rgba);
    expect(plane->rgbaBlock(64, 2, 36, 5, tile), 36 + 6, rgba);
}

}  // namespace

TEST(PixelKinds, ShowTheirPixels) {
    const TestFrame document(100, 100);
    const auto colour = MakeHandle<RgbaBitmap>(document);
    // RGB is blended over white: 10 · 128/255 + 255 · 127/255 = 132. RGBA keeps colour and alpha
    // apart, even at alpha 0.
    ExpectShown<RgbaPixel>(colour, {10, 20, 30, 128}, {132, 137, 142}, {10, 20, 30, 128});
    ExpectShown<RgbaPixel>(colour, {10, 20, 30, 0}, {255, 255, 255}, {10, 20, 30, 0});
    ExpectShown<RgbaPixel>(colour, {10, 20, 30, 255}, {10, 20, 30}, {10, 20, 30, 255});
    ExpectShown<RgbPixel>(MakeHandle<RgbBitmap>(document), {10, 20, 30}, {10, 20, 30}, {10, 20, 30, 255});

    // The second argument is the value that stands for an empty pixel, shown dark red and
    // transparent. With 0 there, NoDepth is an ordinary depth and shows white.
    const auto depth = MakeHandle<ZBitmap>(document), cutout = MakeHandle<ZBitmap>(document, 0);
    ExpectShown<std::uint32_t>(depth, 0, {0, 0, 0}, {0, 0, 0, 255});
    // A quarter of the 32-bit range shows as half grey, so grey isn't proportional to depth.
    ExpectShown<std::uint32_t>(depth, 1073741824, {127, 127, 127}, {127, 127, 127, 255});
    ExpectShown<std::uint32_t>(depth, NoDepth, {0x60, 0, 0}, {0, 0, 0, 0});
    ExpectShown<std::uint32_t>(cutout, NoDepth, {255, 255, 255}, {255, 255, 255, 255});
    ExpectShown<std::uint32_t>(cutout, 0, {0x60, 0, 0}, {0, 0, 0, 0});

    const auto material = MakeHandle<MatBitmap>(document);
    // Material 0 has a colour in RGB but is transparent in RGBA.
    ExpectShown<std::uint16_t>(material, 0, {0, 1, 2}, {0, 0, 0, 0});
    ExpectShown<std::uint16_t>(material, 9, {9, 1, 2}, {9, 1, 2, 255});

    const auto coverage = MakeHandle<AlphaBitmap>(document);
    // Coverage is shown inverted, full as black and none as white.
    ExpectShown<Alpha>(coverage, 0.5f, {127, 127, 127}, {127, 127, 127, 255});
    ExpectShown<Alpha>(coverage, 1, {0, 0, 0}, {0, 0, 0, 255});
    ExpectShown<std::uint8_t>(MakeHandle<ByteAlphaBitmap>(document), 0, {255, 255, 255},
                              {255, 255, 255, 255});
}

// What an earlier caller still reads isn't converted over.
TEST(PixelKinds, EachCallerKeepsItsBlock) {
    const TestFrame document(100, 100);
    const auto plane = MakeHandle<MatBitmap>(document);
    TileBitmapAccess<std::uint16_t>(plane).write(70, 0, 9);
    TileHandle first, second;
    const RgbPixel* kept = plane->rgbBlock(0, 0, 64, 64, first);
    plane->rgbBlock(64, 0, 36, 64, second);
    // Index 6 of the second block is the pixel with material 9; had both blocks shared one buffer,
    // the first would now read 9 here.
    EXPECT_EQ(kept[6], (RgbPixel{0, 1, 2}));
}

// Pixels smaller than a screen pixel can't be handed out as they are.
TEST(PixelKinds, PlanesWithoutAViewShowNothing) {
    const TestFrame document(100, 100);
    TileHandle tile;
    EXPECT_EQ(MakeHandle<TileBitmap>(document, PixelKind::Flag)->rgbaBlock(0, 0, 64, 64, tile), nullptr);
    EXPECT_EQ(MakeHandle<RgbCacheBitmap>(document)->rgbaBlock(0, 0, 64, 64, tile), nullptr);
}

TEST(UndoBitmap, CountsWhatItAloneHolds) {
    const TestFrame document(100, 100);
    const auto plane = MakeHandle<ZBitmap>(document);
    TileBitmapAccess<std::uint32_t> access(plane);
    access.write(0, 0, 1);
    access.write(99, 99, 1);
    // The access would otherwise go on holding the last tile it wrote to.
    access.attach(nullptr);

    const auto before = MakeHandle<UndoBitmap>(*plane);
    const std::size_t own = before->overheadBytes(), tile = 64 * 64 * 4;
    // Tiles that a neighbour in the undo chain shares aren't counted, which leaves only the copy's
    // own overhead.
    EXPECT_EQ(before->uniqueMemory(plane.get(), plane.get()), own);
    EXPECT_EQ(before->ownedMemory(), own);

    access.attach(plane);
    // Writing gives the plane a tile of its own, and the old one now belongs to the copy alone.
    access.write(0, 0, 2);
    EXPECT_EQ(before->uniqueMemory(nullptr, plane.get()), own + tile);
    EXPECT_EQ(before->ownedMemory(), own + tile);
    const TestFrame smaller(10, 10);
    // A plane of another size can share nothing, and here all four slots count as full tiles, even
    // the two that were never painted.
    EXPECT_EQ(before->uniqueMemory(MakeHandle<ZBitmap>(smaller).get(), nullptr), own + 4 * tile);
}
