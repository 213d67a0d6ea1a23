/*
 * Draws document channels into a canvas that records each pixel it is handed, then checks colour
 * pickers and layer thumbnails on similar small documents. drawFlat cuts the wanted region at the
 * picture's edge and at tile borders and passes on one block per tile, so the number of blocks
 * tells how a region was divided, and the recorded pixels tell what it covered. Refused, cancelled
 * and empty drawing show as a status with no block at all.
 */
#include <gtest/gtest.h>

#include "tvlmain/testing/testdocument.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/drawable.h"

namespace {

// Stands in for a view. Rows within a block are rowLength pixels apart, which may be more than its
// width, so the pixel at (i, j) has to be fetched from j · rowLength + i.
class Canvas : public ScaledDrawable {
public:
    void drawBlock(int x, int y, int width, int height, int rowLength, const RgbaPixel* pixels,
                   const TileHandle& tile) override {
        ++blocks;
        keepsTile = bool(tile);
        for (int j = 0; j < height; ++j)
            for (int i = 0; i < width; ++i) seen[{x + i, y + j}] = pixels[j * rowLength + i];
    }
    bool takesFirstExtentOnly() const override { return firstOnly; }

    std::map<std::pair<int, int>, RgbaPixel> seen;
    int blocks = 0;
    bool keepsTile = false, firstOnly = false;
};

// Larger than any document here on all sides, so that drawing with it also tests the cutting at
// the picture's edges.
constexpr Zuv::IntExtent All({-10, -10}, {1000, 1000});

}  // namespace

TEST(DocumentDrawing, HandsOutTheRegionTileByTile) {
    TestDocument document;
    ASSERT_EQ(document.createNew(BlankParams(100, 70)), 0);
    TileHandle holder;
    *document.layerColourPixel(64, 63, holder) = {1, 2, 3, 255};
    // Lets go of the tile, so that the test itself no longer holds it while the document draws.
    holder = nullptr;

    Canvas canvas;
    // Extents include both ends: the two overlap from 60 to 66, which is 7 × 7 = 49 pixels. Tile
    // borders at 64 cut that square both ways into four blocks.
    EXPECT_EQ(document.drawFlat(canvas, CompositeColour, {{60, 60}, {200, 200}}, {{0, 0}, {66, 66}}), 0);
    EXPECT_EQ(canvas.blocks, 4);
    EXPECT_EQ(canvas.seen.size(), 49u);
    EXPECT_EQ((canvas.seen[{64, 63}]), (RgbaPixel{1, 2, 3, 255}));
    EXPECT_EQ((canvas.seen[{65, 64}]), (RgbaPixel{255, 255, 255, 255}));
    EXPECT_TRUE(canvas.keepsTile);

    Canvas depths;
    EXPECT_EQ(document.drawFlat(depths, BaseDepth, All, All), 0);
    EXPECT_EQ(depths.seen.size(), 7000u);
    EXPECT_EQ((depths.seen[{99, 69}]), (RgbaPixel{180, 180, 180, 255}));
    // Depths arrive as grey pixels and, unlike colours, without a tile that the canvas could hold
    // on to.
    EXPECT_FALSE(depths.keepsTile);
}

TEST(DocumentDrawing, StopsAndRefuses) {
    TestDocument document;
    ASSERT_EQ(document.createNew(BlankParams(100, 70)), 0);
    Canvas canvas;
    const std::atomic<bool> cancelled = true;
    // Starts at column 100, the first one to the right of the picture, so nothing is left of it
    // after cutting.
    const Zuv::IntExtent outside({100, 0}, {120, 10}), list[] = {All};
    EXPECT_EQ(document.drawFlat(canvas, CompositeColour, outside, All), 0);
    EXPECT_EQ(document.drawFlat(canvas, CompositeColour, All, All, {}, &cancelled), Cancelled);
    // A list of extents is refused with -12 unless the target says that it takes the first one
    // only, as it does further down.
    EXPECT_EQ(document.drawFlat(canvas, CompositeColour, All, All, list), -12);
    EXPECT_EQ(document.drawFlat(canvas, 64, All, All), 0);  // no such channel
    EXPECT_EQ(canvas.blocks, 0);
    canvas.firstOnly = true;
    // The whole picture would come in four blocks, so the single one shows that the region of one
    // pixel still counts when a list is given.
    EXPECT_EQ(document.drawFlat(canvas, CompositeColour, {{0, 0}, {0, 0}}, {}, list), 0);
    EXPECT_EQ(canvas.blocks, 1);
}

TEST(DocumentDrawing, PickersSeeColoursOverWhite) {
    TestDocument document;
    ASSERT_EQ(document.createNew(BlankParams(10, 10)), 0);
    TileHandle holder;
    *document.baseColour->pixelForWrite(3, 3, holder) = {255, 0, 0, 128};
    // Alpha 128 lets 127 / 255 of the white through, so green and blue become 127. The raw pixel
    // below keeps its alpha and isn't mixed.
    EXPECT_EQ(document.channelColourAt(BaseColour, 3, 3), (RgbPixel{255, 127, 127}));
    EXPECT_EQ(document.channelPixelAt(BaseColour, 3, 3), (RgbaPixel{255, 0, 0, 128}));
    EXPECT_EQ(document.channelColourAt(CutoutColour, 3, 3), RgbPixel());
    EXPECT_EQ(document.channelColourAt(3, 3, 3), RgbPixel());
    EXPECT_EQ(document.channelBitmap(CompositeDepth), document.compositeDepth);
}

TEST(DocumentDrawing, ThumbnailsAreSquareAndFollowTheLayer) {
    TestDocument document;
    ASSERT_EQ(document.createNew(BlankParams(200, 100)), 0);
    DocumentLayer& layer = document.layers[0];
    const auto alphaAt = [](const Platform::Image& image, int x, int y) {
        // The index takes for granted that a thumbnail is 100 pixels wide.
        return int(image.pixels(Platform::PixelForm::Rgba)[(y * 100 + x) * 4 + 3]);
    };
    const Platform::Image image = LayerThumbnailImage(layer, document);
    // 200 × 100 is halved to 100 × 50 and put in the middle of the square, so it fills rows 25 to
    // 74 and leaves the rest clear.
    EXPECT_EQ(alphaAt(image, 50, 24), 0);
    EXPECT_EQ(alphaAt(image, 50, 25), 255);
    EXPECT_EQ(alphaAt(image, 50, 74), 255);
    EXPECT_EQ(alphaAt(image, 50, 75), 0);

    layer.colour->clearAll();
    // Clearing the bitmap directly doesn't set the layer's changed mark, so the kept thumbnail
    // comes back. Whoever alters a layer has to set the mark, or its old picture stays on show.
    EXPECT_EQ(LayerThumbnailImage(layer, document), image);
    layer.changed = true;
    EXPECT_EQ(alphaAt(LayerThumbnailImage(layer, document), 50, 50), 0);
    layer.colour = nullptr;  // as when the first stroke is undone
    EXPECT_FALSE(LayerThumbnailImage(layer, document));
}
