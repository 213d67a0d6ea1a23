/*
 * Tests the store of pixels behind the flat view and the view's own zooming. The first two tests
 * use a store alone: one copies blocks that lie partly outside it, the other asks in a fixed order
 * which tiles must be copied again. The fixture's test shows a picture in a window and compares
 * positions, zoom ratios and the visible part.
 */
#include <gtest/gtest.h>

#include "platform/testing/driver.h"
#include "tessavel/documentwindow/macnormalview.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "zuvcore/errors.h"

using namespace Platform;

namespace {

// The values wrap at 256, so column 300 has a red of 44.
RgbaPixel rising(int x, int y) { return {std::uint8_t(x), std::uint8_t(y), 7, 255}; }

// The pixels that an image of the store has.
std::vector<std::uint8_t> redOf(BackingStore& store) {
    const std::vector<std::uint8_t> bytes = store.createImage().pixels(PixelForm::Rgba);
    std::vector<std::uint8_t> red;
    // Four bytes to a pixel with red first, hence the step of 4.
    for (std::size_t i = 0; i < bytes.size(); i += 4) red.push_back(bytes[i]);
    return red;
}

TEST(BackingStore, TakesThePartOfABlockThatLiesInside) {
    // Rows in the block are 5 pixels apart even where only 2 or 4 of them are copied, so a mix-up
    // of width and row length shows.
    constexpr int width = 4, height = 3, rowLength = 5;
    RgbaPixel block[4 * rowLength];
    for (int i = 0; i < 4 * rowLength; ++i) block[i].red = std::uint8_t(i + 1);
    // Blocks that fit, that stick out at each side, and that lie wholly outside, as at column 4 of
    // a store 4 wide.
    const struct {
        int x, y, width, height;
    } cases[] = {{0, 0, 4, 3}, {0, 0, 4, 4}, {-2, -1, 4, 4}, {3, 2, 5, 4}, {4, 0, 2, 2}, {0, -4, 4, 4}};
    for (const auto& c : cases) {
        const auto store = BackingStore::create(width, height);
        store->copyPixels(block, c.x, c.y, c.width, c.height, rowLength);
        std::vector<std::uint8_t> expected;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                // For the block at -2, -1 the store's pixel 0, 0 is column 2 of row 1, so its red
                // is 1 * 5 + 2 + 1 = 8. Pixels outside the block stay 0.
                const int column = x - c.x, row = y - c.y;
                const bool inside = column >= 0 && column < c.width && row >= 0 && row < c.height;
                expected.push_back(inside ? std::uint8_t(row * rowLength + column + 1) : 0);
            }
        EXPECT_EQ(redOf(*store), expected) << c.x << ' ' << c.y;
    }
    EXPECT_THROW(BackingStore::create(-1, 4), Zuv::ZuvError);
}

TEST(BackingStore, KnowsWhichTilesItHoldsAsAWhole) {
    const TileGeometry grid(100, 70);  // two tiles of 64 columns and 36, two of 64 rows and 6
    ASSERT_EQ(grid.tileCount(), 4);
    const TileHandle before = Zuv::MakeHandle<TileBitmapTile>(36, 64, 4),
                     after = Zuv::MakeHandle<TileBitmapTile>(36, 64, 4);
    const auto store = BackingStore::create(100, 70);
    // Asking also changes what the store remembers about the tile at column 64, so the order of
    // the checks below is part of the test.
    const auto needs = [&](int height, const TileHandle& tile) {
        return store->needsCopy(grid, 64, 0, 36, height, tile);
    };
    EXPECT_TRUE(needs(10, before)) << "only a part of it";
    EXPECT_TRUE(needs(64, before));
    EXPECT_FALSE(needs(64, before));
    EXPECT_FALSE(needs(10, before));
    // Ten rows of another tile leave a mixture, so the first tile counts as held no longer.
    EXPECT_TRUE(needs(10, after));
    EXPECT_TRUE(needs(64, before)) << "undone: some of it is still that of the other";
    EXPECT_TRUE(needs(64, nullptr));
    EXPECT_TRUE(needs(64, nullptr)) << "nobody knows whose pixels these are";
    EXPECT_TRUE(store->needsCopy(grid, 100, 0, 36, 64, before)) << "outside the document";
}

class FlatView : public testing::Test, protected ::Testing::Session {
protected:
    ~FlatView() override {
        for (const auto& document : CTessavelApp::Documents(app.documents())) document->closeWindows();
    }
    Zuv::Handle<VumoView> show(int width, int height) {
        return ::Testing::ShowPicture(width, height, rising);
    }
};

TEST_F(FlatView, FitsThePictureIntoTheWindowAndZoomsAboutItsMiddle) {
    const auto view = show(400, 300);
    const Rect room = view->contentView().bounds();
    // Whole numbers are the middles of pixels, so the picture reaches from -0.5 to 399.5 across.
    EXPECT_EQ(view->pixelToView({-0.5, -0.5}), (Zuv::Point<2>{0, 0})) << "no margin";
    EXPECT_NEAR(view->pixelToView({399.5, 299.5}).x, room.width, 1);
    EXPECT_NEAR(view->pixelToView({399.5, 299.5}).y, room.height, 1);

    // Ratios are reduced and kept between 1:16 and 16:1. The last case leaves the view at 1:1, on
    // which the checks after the loop rely.
    const struct {
        ZoomRatio wanted, got;
    } cases[] = {
        {{3, 6}, {1, 2}}, {{40, 1}, {16, 1}}, {{1, 40}, {1, 16}}, {{0, 0}, {1, 16}}, {{1, 1}, {1, 1}}};
    for (const auto& c : cases) {
        view->setZoom(c.wanted, nullptr, false, true);
        EXPECT_EQ(view->zoom(), c.got);
    }
    EXPECT_EQ(view->pixelToView({0, 0}), (Zuv::Point<2>{std::round((room.width - 400) / 2) + 0.5,
                                                        std::round((room.height - 300) / 2) + 0.5}));

    const std::size_t steps = view->zoomHistory().size();
    view->setZoom({1, 1}, nullptr, false, true);
    EXPECT_EQ(view->zoomHistory().size(), steps) << "nothing new";
    view->zoomToRect({-9, -5}, {-2, -3});
    EXPECT_EQ(view->zoom(), (ZoomRatio{1, 1})) << "nothing there";
    view->zoomToRect({200, 100}, {249, 149});
    const Zuv::IntExtent seen = view->visibleRect();
    EXPECT_TRUE(Zuv::IntExtent({200, 100}, {249, 149}).isInside(seen));
    // The bounds include both ends, so a difference below 53 means at most 53 rows for the 50
    // asked for.
    EXPECT_LT(seen.max.y - seen.min.y, 53);
}

}  // namespace
