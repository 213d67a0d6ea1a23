/*
 * Checks the store that keeps a rendered picture: how it clips incoming blocks, when it wants a
 * tile copied again, and how it makes smaller images. Expected values are worked out by hand or by
 * a plain loop and compared with the pixels of createImage.
 */
#include <gtest/gtest.h>

#include "tessavel/documentwindow/backingstore.h"
#include "tessavel/testing/session.h"
#include "zuvcore/errors.h"

using namespace Platform;

namespace {

class BackingStores : public testing::Test, protected ::Testing::Session {};

// The pixels that an image of the store has.
std::vector<std::uint8_t> redOf(BackingStore& store) {
    const std::vector<std::uint8_t> bytes = store.createImage().pixels(PixelForm::Rgba);
    std::vector<std::uint8_t> red;
    for (std::size_t i = 0; i < bytes.size(); i += 4) red.push_back(bytes[i]);
    return red;
}

TEST_F(BackingStores, TakesThePartOfABlockThatLiesInside) {
    constexpr int width = 4, height = 3, rowLength = 5;
    RgbaPixel block[4 * rowLength];
    // Counts from 1, so a 0 in the result means that nothing was copied there. A row has 5 pixels,
    // so code that steps by the block's width instead of rowLength picks wrong numbers. With the
    // block at (-2, -1), the store's first pixel is column 2 of row 1: 5 + 2 + 1 = 8.
    for (int i = 0; i < 4 * rowLength; ++i) block[i].red = std::uint8_t(i + 1);
    const struct {
        int x, y, width, height;
    } cases[] = {{0, 0, 4, 3}, {0, 0, 4, 4}, {-2, -1, 4, 4}, {3, 2, 5, 4}, {4, 0, 2, 2}, {0, -4, 4, 4}};
    for (const auto& c : cases) {
        const auto store = BackingStore::create(width, height);
        store->copyPixels(block, c.x, c.y, c.width, c.height, rowLength);
        std::vector<std::uint8_t> expected;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                const int column = x - c.x, row = y - c.y;
                const bool inside = column >= 0 && column < c.width && row >= 0 && row < c.height;
                expected.push_back(inside ? std::uint8_t(row * rowLength + column + 1) : 0);
            }
        EXPECT_EQ(redOf(*store), expected) << c.x << ' ' << c.y;
    }
    EXPECT_THROW(BackingStore::create(-1, 4), Zuv::ZuvError);
}

TEST_F(BackingStores, KnowsWhichTilesItHoldsAsAWhole) {
    const TileGeometry grid(100, 70);  // two tiles of 64 columns and 36, two of 64 rows and 6
    ASSERT_EQ(grid.tileCount(), 4);
    const TileHandle before = Zuv::MakeHandle<TileBitmapTile>(36, 64, 4),
                     after = Zuv::MakeHandle<TileBitmapTile>(36, 64, 4);
    const auto store = BackingStore::create(100, 70);
    const auto needs = [&](int height, const TileHandle& tile) {
        return store->needsCopy(grid, 64, 0, 36, height, tile);
    };
    // The order of the calls matters, since needsCopy also notes what the store will hold
    // afterwards. A part counts as a mixture, and the tile is held once its full height of 64 has
    // been asked for.
    EXPECT_TRUE(needs(10, before)) << "only a part of it";
    EXPECT_TRUE(needs(64, before));
    EXPECT_FALSE(needs(64, before));
    EXPECT_FALSE(needs(10, before));
    EXPECT_TRUE(needs(10, after));
    EXPECT_TRUE(needs(64, before)) << "undone: some of it is still that of the other";
    EXPECT_TRUE(needs(64, nullptr));
    EXPECT_TRUE(needs(64, nullptr)) << "nobody knows whose pixels these are";
    EXPECT_TRUE(store->needsCopy(grid, 100, 0, 36, 64, before)) << "outside the document";
}

TEST_F(BackingStores, HalvesItsPictureByWhatEachPixelShows) {
    constexpr RgbaPixel red{255, 0, 0, 255}, blue{0, 0, 255, 255}, clear{0, 255, 0, 0};
    const RgbaPixel pixels[] = {red,  red,   clear,  //
                                red,  red,   clear,  //
                                blue, clear, blue};
    const auto store = BackingStore::create(3, 3);
    store->copyPixels(pixels, 0, 0, 3, 3, 3);
    const auto halved = [&](int times) {
        return store->createImage(times).pixels(PixelForm::RgbaPremultiplied);
    };
    // The lone column and row at the end are averaged over the pixels that exist: blue beside
    // clear gives 128, blue alone stays 255. The green of clear pixels has no weight.
    EXPECT_EQ(halved(1),
              (std::vector<std::uint8_t>{255, 0, 0, 255, 0, 0, 0, 0, 0, 0, 128, 128, 0, 0, 255, 255}));
    EXPECT_EQ(halved(2), (std::vector<std::uint8_t>{64, 0, 96, 160}));
    // One of the four reds turns blue, so red falls from 64 to 48. An image made before the copy
    // must not be used again.
    store->copyPixels(&blue, 0, 0, 1, 1, 1);
    EXPECT_EQ(halved(2), (std::vector<std::uint8_t>{48, 0, 112, 160}));
}

}  // namespace
