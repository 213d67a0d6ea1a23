/*
 * Checks the bitmap made of tiles that the pixel planes are built on, its grid and the memory
 * under it. Tiles nobody has painted take no memory and read as zero, copies share their tiles,
 * and a write first gives the plane a tile of its own if another holder has it too.
 * TileBitmapAccess and TileHandle hold on to tiles between calls, so the tests detach an access
 * before they work on the plane as a whole.
 */
#include "zuvvumo/tilebitmap.h"

#include <gtest/gtest.h>

#include <numeric>
#include <stdexcept>
#include <vector>

#include "zuvvumo/pixelkinds.h"
#include "zuvvumo/testing/testframe.h"
#include "zuvvumo/tilebitmapaccess.h"
#include "zuvvumo/tilememory.h"

using Zuv::MakeHandle;

namespace {

using Depths = TileBitmapAccess<std::uint32_t>;

// Makes a new access for each read, so none is left holding a tile that a later write would then
// have to copy.
std::uint32_t DepthAt(const Zuv::Handle<ZBitmap>& plane, int x, int y) { return Depths(plane).read(x, y); }

}  // namespace

TEST(TileGeometry, TileSizeFollowsEachAxisAlone) {
    // The side of a tile is 64 pixels up to 2048, 128 up to 4096 and 256 beyond, chosen for width
    // and height separately. 2049 rows make 17 tiles of 128, the last with a single row.
    const struct {
        int width, height, tileWidth, tileHeight, across, down, lastColumn, lastRow;
    } cases[] = {
        {1, 1, 64, 64, 1, 1, 1, 1},
        {100, 128, 64, 64, 2, 2, 36, 64},
        {2048, 2049, 64, 128, 32, 17, 64, 1},
        {3000, 1000, 128, 64, 24, 16, 56, 40},
        {4097, 4096, 256, 128, 17, 32, 1, 128},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.width);
        const TileGeometry g(c.width, c.height);
        EXPECT_EQ(g.tileWidth, c.tileWidth);
        EXPECT_EQ(g.tileHeight, c.tileHeight);
        EXPECT_EQ(g.tilesAcross, c.across);
        EXPECT_EQ(g.tilesDown, c.down);
        EXPECT_EQ(g.lastColumnWidth, c.lastColumn);
        EXPECT_EQ(g.lastRowHeight, c.lastRow);
        // The last tile has to end exactly at the image's lower right corner, and one pixel
        // further right already belongs to no tile.
        const TileArea last = g.area(g.tileCount() - 1);
        EXPECT_EQ(last.x + last.width, c.width);
        EXPECT_EQ(last.y + last.height, c.height);
        EXPECT_EQ(g.tileAt(c.width - 1, c.height - 1), g.tileCount() - 1);
        EXPECT_EQ(g.tileAt(c.width, 0), -1);
    }
    EXPECT_EQ(TileGeometry(-5, 10).tileCount(), 0);
    // The number of tiles would not fit an int, so the constructor throws instead of going on with
    // a wrapped count.
    EXPECT_THROW(TileGeometry(2147483647, 2147483647), std::bad_alloc);
}

TEST(TileBitmap, PaintingOnePixelOfACopyTakesOneTile) {
    const TestFrame document(8000, 6000);
    const auto plane = MakeHandle<ZBitmap>(document);
    // Reading an unpainted pixel yields 0 without making a tile, so the 32 · 24 = 768 slots take
    // less than 20000 bytes.
    EXPECT_EQ(DepthAt(plane, 7999, 5999), 0u);
    EXPECT_EQ(plane->nonEmptyCount(), 0);
    EXPECT_LT(plane->memoryUse(), 20000u);

    Depths(plane).write(7999, 5999, 7);  // the last tile, 64 × 112 pixels
    EXPECT_EQ(plane->nonEmptyCount(), 1);
    EXPECT_EQ(plane->tileAt(plane->slotCount() - 1)->size(), 64u * 112 * 4);
    Depths(plane).write(0, 0, 8);

    const auto copy = MakeHandle<ZBitmap>(*plane);
    // Separates only the first tile; the last one remains the same object in both planes, as
    // compared below.
    Depths(copy).write(0, 0, 9);
    EXPECT_EQ(DepthAt(plane, 0, 0), 8u);
    EXPECT_EQ(DepthAt(copy, 0, 0), 9u);
    EXPECT_EQ(copy->tileAt(copy->slotCount() - 1), plane->tileAt(plane->slotCount() - 1));

    // The tally remembers what it has counted. The plane comes with two tiles, the copy only with
    // the one it doesn't share, and asking again adds nothing. Tiles count at the full 256 by 256,
    // even the last, whose pixels take less.
    MemoryTally tally;
    const std::size_t tile = 256 * 256 * 4;
    EXPECT_EQ(plane->tallyMemory(tally), plane->overheadBytes() + 2 * tile);
    EXPECT_EQ(copy->tallyMemory(tally), copy->overheadBytes() + tile);
    EXPECT_EQ(copy->tallyMemory(tally), 0u);
}

TEST(TileBitmap, WritingThroughOneHandleAgainCopiesNothing) {
    const TestFrame document(10, 10);
    const auto plane = MakeHandle<ZBitmap>(document);
    TileHandle tile;
    const std::uint32_t* first = plane->pixelForWrite(0, 0, tile);
    // The handle itself holds the tile, but passing it in again doesn't count as another holder.
    // Rows are as wide as the tile's part of the image, 10 pixels, so (3, 2) is 2 · 10 + 3 = 23
    // further on.
    EXPECT_EQ(plane->pixelForWrite(3, 2, tile), first + 23);
}

TEST(TileBitmap, NothingLiesOutsideTheImage) {
    const TestFrame document(70, 5);
    const auto plane = MakeHandle<ZBitmap>(document);
    Depths access(plane);
    access.write(69, 4, 3);
    for (const auto& [x, y] :
         {PixelPoint{-1, 0}, {70, 4}, {69, 5}, {0, -1}, {2147483647, 0}, {0, -2147483647 - 1}}) {
        TileHandle tile;
        // Starts with a value that can't be the answer, to show that the slot is set to -1 even on
        // failure.
        int slot = 5;
        EXPECT_EQ(plane->pixelForRead(x, y, tile, &slot), nullptr);
        EXPECT_EQ(slot, -1);
        EXPECT_EQ(plane->pixelForWrite(x, y, tile), nullptr);
        // Outside the image a write is dropped and a read gives 0, so callers needn't clip; the
        // count below shows that no tile was made.
        access.write(x, y, 9);
        EXPECT_EQ(access.read(x, y), 0u);
        EXPECT_TRUE(access.run(x, y).empty());
    }
    EXPECT_EQ(plane->nonEmptyCount(), 1);

    TileHandle tile;
    const void* pixels;
    // A run ends with its tile or with the image, whichever comes first: 70 - 69 = 1 and 64 - 3 =
    // 61.
    EXPECT_EQ(plane->runForRead(69, 0, tile, pixels), 1);
    EXPECT_EQ(plane->runForRead(3, 0, tile, pixels), 61);
    // Two tiles across and one down leave 0 and 1 as the only slots.
    EXPECT_EQ(plane->tileForWrite(2, tile), nullptr);
}

TEST(TileBitmap, RowsCrossTiles) {
    const TestFrame document(200, 3);
    const auto plane = MakeHandle<ZBitmap>(document);
    std::vector<std::uint32_t> row(150), back(150);
    std::iota(row.begin(), row.end(), 1);
    // Columns 40 to 189 pass the tile borders at 64 and 128.
    plane->writeRow(40, 1, row);
    EXPECT_EQ(DepthAt(plane, 40, 1), 1u);
    EXPECT_EQ(DepthAt(plane, 189, 1), 150u);
    plane->readRow(40, 1, back);
    EXPECT_EQ(back, row);
    // Only 100 of the 150 values fit, so column 199 gets the hundredth; a row starting at 200
    // writes nothing.
    plane->writeRow(100, 2, row);  // ends with the image
    plane->writeRow(200, 2, row);
    EXPECT_EQ(DepthAt(plane, 199, 2), 100u);
}

TEST(TileBitmap, SharesTilesOnlyWithItsLike) {
    const TestFrame document(100, 100), other(200, 100);
    const auto painted = MakeHandle<ZBitmap>(document), plane = MakeHandle<ZBitmap>(document);
    Depths(painted).write(0, 0, 1);
    Depths(painted).write(99, 0, 1);
    Depths(plane).write(0, 0, 2);
    plane->clearChanged();

    // Without replacing, the plane keeps the tiles it has painted and takes over only those it
    // lacks. With true, below, it takes the other's empty slots as well and loses its own tiles.
    plane->shareAllTiles(*painted, false);
    EXPECT_EQ(DepthAt(plane, 0, 0), 2u);
    EXPECT_EQ(DepthAt(plane, 99, 0), 1u);
    EXPECT_TRUE(plane->changed());
    EXPECT_EQ(plane->nonEmptyCount(), 2);
    plane->shareAllTiles(*MakeHandle<ZBitmap>(document), true);
    EXPECT_EQ(plane->nonEmptyCount(), 0);

    // Tiles fit only a plane with the same grid and the same size of pixel, and an access has to
    // match the pixel size too.
    EXPECT_THROW(plane->shareAllTiles(*MakeHandle<ZBitmap>(other), true), std::logic_error);
    EXPECT_THROW(plane->shareTile(*MakeHandle<MatBitmap>(document), 0), std::logic_error);
    EXPECT_THROW(TileBitmapAccess<std::uint16_t>{plane}, std::logic_error);
}

TEST(TileBitmap, GivesUpTilesPaintedBackToZero) {
    const TestFrame document(5000, 300);  // 256 by 64 pixels a tile
    const auto plane = MakeHandle<TileBitmap>(document, PixelKind::Wet);
    TileBitmapAccess<std::uint64_t> access(plane);
    access.write(0, 0, 1);
    access.write(4999, 0, 1);
    // The tile is zero again but still allocated; releaseZeroTiles has to look at its contents to
    // find that out.
    access.write(0, 0, 0);
    access.attach(nullptr);
    plane->releaseZeroTiles();
    EXPECT_EQ(plane->nonEmptyCount(), 1);
    EXPECT_TRUE(plane->isEmptyTile(0));
}

// The largest tiles of the largest pixels are read from the shared empty one, too.
TEST(TileBitmap, EmptyTileHoldsEveryKindOfPixel) {
    const TestFrame document(5000, 5000);
    const auto plane = MakeHandle<TileBitmap>(document, PixelKind::Wet);
    // The last pixel of a 256 by 256 tile at 8 bytes each, so the shared empty tile must be at
    // least 524288 bytes long.
    EXPECT_EQ(TileBitmapAccess<std::uint64_t>(plane).read(255, 255), 0u);
}

TEST(TileBitmap, MovesToAnotherGrid) {
    // `at` is where the old image's upper left corner goes in the new one. In the last case it is
    // negative, and only the old columns 30 to 89 and rows 20 to 89 remain.
    const struct {
        int width, height;
        PixelPoint at;
        bool fill;
        std::uint32_t margin;
    } cases[] = {
        {120, 120, {10, 10}, true, 0xFFFFFFFF},
        {120, 120, {10, 10}, false, 0},
        {2100, 110, {1990, 0}, true, 0xFFFFFFFF},  // other tiles
        {60, 70, {-30, -20}, false, 0},            // cut
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.width);
        const TestFrame document(100, 100);
        const auto plane = MakeHandle<ZBitmap>(document);
        for (int y = 0; y < 50; ++y)
            for (int x = 0; x < 50; ++x) Depths(plane).write(x, y, std::uint32_t(100 + y * 100 + x));

        // The rectangle is inclusive, so 100 pixels end at 99.
        plane->regrid(TileGeometry(c.width, c.height), {c.at, {c.at.x + 99, c.at.y + 99}}, c.fill);
        Depths access(plane);
        for (int y = 0; y < c.height; ++y) {
            for (int x = 0; x < c.width; ++x) {
                const int oldX = x - c.at.x, oldY = y - c.at.y;
                const bool margin = oldX < 0 || oldY < 0 || oldX > 99 || oldY > 99;
                // Pixels of the old image that were never painted stay 0 even when the margin is
                // filled; only what lies outside the old image gets the margin's value.
                const std::uint32_t old = oldX < 50 && oldY < 50 ? std::uint32_t(100 + oldY * 100 + oldX) : 0;
                ASSERT_EQ(access.read(x, y), margin ? c.margin : old) << x << ' ' << y;
            }
        }
    }
}

TEST(TileBitmap, CubeFacesMeetWithoutSeams) {
    const int face = 8;
    const TestFrame document(6 * face, face);
    const auto plane = MakeHandle<ZBitmap>(document);
    Depths access(plane);
    // Each pixel gets a number of its own, so a copied one tells where it came from: (39, 6) holds
    // 1 + 39 · 8 + 6 = 319.
    for (int x = 0; x < 6 * face; ++x)
        for (int y = 0; y < face; ++y) access.write(x, y, std::uint32_t(1 + x * face + y));
    access.attach(nullptr);
    plane->copyCubeFaceEdges(face);

    access.attach(plane);
    // The four side faces take their top row from the top, their bottom row from the bottom, and
    // their left column from the right column of the face before, with the front following the
    // left face. At the right face the top's right column is read upwards, so column 9 gets (39,
    // 6).
    const struct {
        PixelPoint to, from;
    } copies[] = {{{3, 0}, {35, 7}}, {{9, 0}, {39, 6}}, {{18, 0}, {37, 0}}, {{27, 0}, {32, 3}},
                  {{3, 7}, {43, 0}}, {{9, 7}, {47, 1}}, {{18, 7}, {45, 7}}, {{27, 7}, {40, 4}},
                  {{0, 3}, {31, 3}}, {{8, 3}, {7, 3}},  {{16, 3}, {15, 3}}, {{24, 3}, {23, 3}}};
    for (const auto& c : copies)
        EXPECT_EQ(access.read(c.to.x, c.to.y), std::uint32_t(1 + c.from.x * face + c.from.y)) << c.to.x;

    // A cube map of the wrong shape has pixels for some of the edges only.
    const TestFrame narrow(20, face);
    // At 20 pixels wide the strip ends in the middle of the third face, with no top or bottom to
    // read from; the edge between the first two is still copied.
    const auto cut = MakeHandle<ZBitmap>(narrow);
    Depths(cut).write(7, 3, 5);
    cut->copyCubeFaceEdges(face);
    EXPECT_EQ(DepthAt(cut, 8, 3), 5u);
}

TEST(TileMemory, KeepsAsManyBlocksAsAllowed) {
    SetTileFreeListSize(1);
    std::byte* first = AllocTileMemory(64, false);
    // Both blocks are in use at once, so that freeing them offers two to a list with room for one.
    // The one freed first takes the place.
    std::byte* second = AllocTileMemory(64, false);
    first[5] = std::byte(1);
    FreeTileMemory(first, 64);
    FreeTileMemory(second, 64);  // too many: goes back to the system
    // The kept block still has the 1 written above, so a request for zeroed memory has to clear a
    // reused block too.
    std::byte* again = AllocTileMemory(64, true);
    EXPECT_EQ(again, first);
    EXPECT_EQ(again[5], std::byte(0));
    FreeTileMemory(again, 64);
    SetTileFreeListSize(0);  // the leak check finds blocks that it would forget
}
