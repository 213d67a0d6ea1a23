/*
 * Builds small documents in memory or from a temporary picture and checks what can be read back
 * after creating, painting, merging, resizing and reverting them. Paint goes through the current
 * layer's pixel pointers, which marks the tile it lands in as dirty; reading a composite pixel
 * brings that tile up to date again, and the base picture changes only when the composite is baked
 * into it. Many checks therefore depend on the order of painting, reading and counting dirty
 * tiles. Tiles are 64 pixels wide and high, and the sizes are chosen so that the interesting
 * pixels lie at tile, face or picture edges.
 */
#include "tvlmain/document/document.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/imagefile.h"
#include "tvlmain/compositing/compositing.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/testing/testdocument.h"
#include "zuvvumo/histogram.h"
#include "zuvvumo/paintspan.h"

using namespace Platform::Literals;

namespace {

constexpr RgbaPixel White{255, 255, 255, 255}, Red{255, 0, 0, 255}, Blue{0, 0, 255, 255};

// Holds a fresh, still empty document for each test, so a test has to call createNew before it can
// paint. The helpers write to the layer that currentLayer names and leave the composite stale
// until somebody reads it.
class Document : public testing::Test {
protected:
    void SetUp() override { UseTestTexts(); }

    // The point must lie inside the picture: outside it layerColourPixel returns null, and the
    // result is dereferenced unchecked. The holder is declared first so that it still exists while
    // the pixel is written through the pointer.
    void paint(int x, int y, RgbaPixel colour) {
        TileHandle holder;
        *document.layerColourPixel(x, y, holder) = colour;
    }
    // A material needs its alpha as well, so both are written. The two calls share one holder,
    // which is why the first write is finished before the second pointer is fetched.
    void paintMaterial(int x, int y, std::uint16_t id) {
        TileHandle holder;
        *document.layerMaterialPixel(x, y, holder) = id;
        *document.layerMaterialAlphaPixel(x, y, holder) = 255;
    }
    // Counts whatever isn't up to date, so the result is zero only after every tile has been
    // flattened.
    int dirtyTiles() const {
        return int(document.tileFlags.size()) - int(std::ranges::count(document.tileFlags, TileUpToDate));
    }

    TestDocument document;
};

}  // namespace

TEST_F(Document, BlankOneIsWhiteAndHasOneLayerThatCostsNothing) {
    ASSERT_EQ(document.createNew(BlankParams(640, 480)), 0);
    EXPECT_EQ(document.baseColourAt(639, 479), White);
    EXPECT_EQ(document.baseDepthAt(300, 200), 0x7FFFFFFFu);
    EXPECT_EQ(document.compositeColourAt(0, 0), White);
    EXPECT_EQ(document.compositeDepthAt(0, 0), 0x7FFFFFFFu);
    EXPECT_FLOAT_EQ(document.xResolution, 2834.6458f);
    EXPECT_FALSE(document.changedBeyondUndo);

    ASSERT_EQ(document.layers.size(), 1u);
    const DocumentLayer& layer = document.layers[0];
    EXPECT_EQ(layer.name, L"Layer 1");
    EXPECT_TRUE(layer.visible);
    // The new layer has the very tiles of the base picture, for colour as for depth, so a blank
    // layer adds no pixels of its own.
    EXPECT_EQ(layer.colour->tileAt(5), document.baseColour->tileAt(5));
    EXPECT_EQ(layer.depth->tileAt(5), document.baseDepth->tileAt(5));
}

TEST_F(Document, SizesThatCantBeAreRefused) {
    const struct {
        int width, height, kind, status;
    } cases[] = {
        {0, 100, NewDocumentParams::Plan, -1},      {100, -5, NewDocumentParams::Plan, -1},
        {601, 100, NewDocumentParams::CubeMap, -1},  // a cube map is six squares
        {600, 50, NewDocumentParams::CubeMap, -1},  {2147483647, 2147483647, NewDocumentParams::Plan, -10},
    };
    // 601 can't be divided by six, and 600 × 50 fails because its faces would be 100 wide but only
    // 50 high. The largest sizes get a status of their own, -10, since each side is valid but
    // their product is far too big.
    for (const auto& c : cases) {
        TestDocument refused;
        EXPECT_EQ(refused.createNew(BlankParams(c.width, c.height, c.kind)), c.status) << c.width;
        EXPECT_FALSE(refused.baseColour);
        // A refused document stays without bitmaps, and preparing it reports -13 instead of
        // filling it in.
        EXPECT_EQ(refused.prepareForEditing(), -13);
    }
}

// Narrow pictures have no pixel steps to take their geometry from.
TEST_F(Document, OneOfASinglePixelHasASurface) {
    for (const int kind : {NewDocumentParams::Plan, NewDocumentParams::Elevation}) {
        ASSERT_EQ(document.createNew(BlankParams(1, 1, kind)), 0);
        // A plane found from neighbouring pixels would have a normal of length 0 here, or one that
        // isn't a number; the length of 1 rules out both.
        for (const auto& plane : {document.surfacePlaneAt(0, 0), document.backgroundPlaneAt(0)})
            EXPECT_NEAR(plane.normal().length(), 1, 1e-9);
    }
}

TEST_F(Document, BlankPanoramaStandsOnAGround) {
    // Six faces of 32 × 32 side by side. Row 16 is the middle of the side faces and so the
    // horizon: above it there is neither depth nor white, below it lies the ground.
    ASSERT_EQ(document.createNew(BlankParams(6 * 32, 32, NewDocumentParams::CubeMap)), 0);
    const int horizon = 16;
    EXPECT_EQ(document.baseDepthAt(16, horizon - 4), NoDepth);
    EXPECT_EQ(document.baseColourAt(16, horizon - 4), (RgbaPixel{0, 0, 0, 255}));
    EXPECT_NE(document.baseDepthAt(16, 31), NoDepth);
    EXPECT_EQ(document.baseColourAt(16, 31), White);
    // Straight down, and one tenth of the way into the depths.
    EXPECT_NEAR(document.baseDepthAt(5 * 32 + 16, 16), 429496729.0, 1e7);
    // Column 5 · 32 + 16 = 176 is in the middle of the last face, which looks down. The ground is
    // level there, so its normal runs along z; the sign is left open by taking the absolute value.
    EXPECT_NEAR(std::abs(document.surfacePlaneAt(5 * 32 + 16, 16).normal().z), 1, 1e-6);
}

// From the first layer to the merged picture.
TEST_F(Document, LayersArePaintedMovedAndMerged) {
    ASSERT_EQ(document.createNew(BlankParams(200, 100)), 0);
    // Brings all tiles up to date first, so that the counts of dirty tiles below come from the
    // painting alone.
    document.flattenAll();

    DocumentLayer layer;
    layer.name = document.nextLayerName();
    EXPECT_EQ(layer.name, L"Layer 2");
    document.layers.push_back(layer);
    // The helpers paint in the current layer, so the new layer has to be made current or the paint
    // would land in the blank one.
    document.currentLayer = 1;
    paint(70, 10, Red);
    paint(71, 10, Blue);
    // Columns 70 and 71 both lie in the second tile, which covers 64 to 127, so two strokes make
    // one tile dirty. The new layer likewise gets one colour tile and no more.
    EXPECT_EQ(dirtyTiles(), 1);  // 64 pixels wide
    EXPECT_EQ(document.layers[1].colour->nonEmptyCount(), 1);
    EXPECT_EQ(document.compositeColourAt(70, 10), Red);
    EXPECT_EQ(document.compositeColourAt(72, 10), White);
    // Reading the composite above has flattened the tile. The base is still white at that place,
    // because flattening doesn't write to it.
    EXPECT_EQ(dirtyTiles(), 0);
    EXPECT_EQ(document.baseColourAt(70, 10), White);

    // The blank layer comes on top and hides the paint.
    std::swap(document.layers[0], document.layers[1]);
    // After the swap the painted layer is at index 0. Only the tile it has paint in needs
    // flattening again, so one tile becomes dirty and not all eight of the 200 × 100 picture.
    document.invalidateLayer(document.layers[0]);
    EXPECT_EQ(dirtyTiles(), 1);
    EXPECT_EQ(document.compositeColourAt(70, 10), White);
    std::swap(document.layers[0], document.layers[1]);
    // The painted layer is back at index 1, so that is the one to invalidate. Without this the
    // composite would go on showing the white from the read before.
    document.invalidateLayer(document.layers[1]);

    // The two layers are replaced by the merged one, so currentLayer must go back to 0; index 1
    // would now be past the end.
    document.layers = {MergeLayers(document, {0, 1}, false)};
    document.currentLayer = 0;
    document.invalidateLayer(document.layers[0]);
    EXPECT_EQ(document.compositeColourAt(71, 10), Blue);
    document.bakeComposite();
    EXPECT_EQ(document.baseColourAt(71, 10), Blue);
    // Baking hands the composite's tile to the base, so the two compare equal as tiles and not
    // just pixel by pixel.
    EXPECT_EQ(document.baseColour->tileAt(1), document.compositeColour->tileAt(1));
}

TEST_F(Document, WorkingBuffersKeepThePictureFromBeforeTheStroke) {
    ASSERT_EQ(document.createNew(BlankParams(100, 100)), 0);
    EXPECT_EQ(document.paintingState.depthBitmap()->tileAt(0), document.compositeDepth->tileAt(0));
    PaintSpan span;
    // The result is the number of pixels that can be painted in one go. The second tile would
    // reach to column 127, but the picture ends at 99, so 100 - 70 = 30 are left.
    EXPECT_EQ(document.paintSpanPointers(70, 5, span, true), 30);  // to the end of the last column
    // Here the tile ends before the picture does: 64 - 6 = 58.
    EXPECT_EQ(document.paintSpanPointers(6, 5, span, true), 58);
    span.coverage[0] = 0.5f;
    paint(6, 5, Red);
    // The span's pointers were fetched before the red was painted and still show white, so a
    // stroke can be mixed anew from the untouched picture however often it passes.
    EXPECT_EQ(span.composite[0], White);
    EXPECT_EQ(span.layer[0], White);
    // One coverage tile for each of the two spans, though a value was written only in the second.
    EXPECT_EQ(document.paintingState.coverageBitmap()->nonEmptyCount(), 2);
    EXPECT_EQ(document.compositeColourAt(6, 5), Red);
    // The composite already has the stroke, while the working colour remains what it was before
    // it.
    EXPECT_EQ(document.workingColourAt(6, 5), White);
    EXPECT_EQ(document.paintSpanPointers(100, 5, span, false), 0);

    // A layer without colour looks empty.
    document.layers[0].colour = nullptr;
    // The buffers have to be set up again after the layer has lost its bitmap; the copy of the
    // layer's colours is then empty and doesn't keep the old tiles.
    EnsureDocumentBuffers(document.paintingState);
    EXPECT_EQ(document.paintingState.layerColourBitmap()->nonEmptyCount(), 0);
}

TEST_F(Document, PixelsOutsideTheImageReadAsNothingAndTakeNoPaint) {
    // 65 columns take two tiles, the second of which has just one column in the picture. Column 65
    // is thus inside a tile but outside the image, so a check by tile alone would let it through.
    ASSERT_EQ(document.createNew(BlankParams(65, 3)), 0);
    document.flattenAll();
    TileHandle holder;
    for (const PixelPoint p : {PixelPoint{-1, 0}, {65, 0}, {0, 3}, {2147483647, -2147483647}}) {
        EXPECT_EQ(document.baseColourPixel(p.x, p.y, holder), nullptr);
        // Depth outside reads as 0 and not as NoDepth, so a caller can't tell such a pixel from a
        // real depth of 0 by the value.
        EXPECT_EQ(document.compositeDepthAt(p.x, p.y), 0u);
        EXPECT_EQ(document.layerColourPixel(p.x, p.y, holder), nullptr);
        EXPECT_EQ(document.channelColourAt(BaseColour, p.x, p.y), RgbPixel{});
    }
    // The two tiles have the indices 0 and 1, so -1 and 2 are the nearest ones that don't exist;
    // marking them has to change nothing.
    document.markTileDirty(-1);
    document.markTileDirty(2);
    EXPECT_EQ(dirtyTiles(), 0);
}

TEST_F(Document, CanvasGrowsAroundThePicture) {
    ASSERT_EQ(document.createNew(BlankParams(100, 50)), 0);
    paint(0, 0, Red);
    const double left = document.camera.windowMinimum.x, span = document.camera.windowMaximum.x - left;
    // The margins are given as left, right, top, bottom. Ten columns on the left move every old
    // pixel ten to the right, so the red one goes from column 0 to column 10.
    ASSERT_EQ(document.extendCanvas(10, 0, 0, 0), 0);

    EXPECT_EQ(document.width(), 110);
    EXPECT_EQ(document.compositeColourAt(10, 0), Red);
    EXPECT_EQ(document.baseColourAt(9, 0), White);
    EXPECT_EQ(document.baseDepthAt(9, 0), NoDepth);
    EXPECT_EQ(document.baseDepthAt(10, 0), 0x7FFFFFFFu);
    EXPECT_EQ(document.compositeColourAt(9, 0), RgbaPixel{});  // layers end where they did
    // Ten new columns on a width of 100 widen the camera's window by a tenth of its old span, on
    // the left side alone.
    EXPECT_DOUBLE_EQ(document.camera.windowMinimum.x, left - span / 10);
    EXPECT_TRUE(document.changedBeyondUndo);

    // -110 would leave a width of 0, and the other two are the ends of the int range, where adding
    // the width to the largest overflows. The smallest is written as a difference because
    // 2147483648 doesn't fit in an int.
    for (const int margin : {-110, -2147483647 - 1, 2147483647})
        EXPECT_EQ(document.extendCanvas(margin, 0, 0, 0), -1);
    // Negative margins crop: 110 - 60 = 50 columns and 50 - 49 = 1 row remain, the smallest height
    // there can be.
    EXPECT_EQ(document.extendCanvas(-60, 0, -49, 0), 0);
    EXPECT_EQ(document.width(), 50);
    EXPECT_EQ(document.height(), 1);

    // Whichever side grows, what is seen stays where it is in space.
    const CanvasMargins sides[] = {{20, 0, 0, 0}, {0, 20, 0, 0}, {0, 0, 20, 0}, {0, 0, 0, 20}};
    for (const CanvasMargins& m : sides)
        for (const PixelPoint p : {PixelPoint{0, 0}, {99, 49}}) {
            document.reset();
            ASSERT_EQ(document.createNew(BlankParams(100, 50)), 0);
            const auto place = document.pixelToWorld(p.x, p.y, 5);
            // Only the left and top margins shift pixel numbers, so the old pixel p is now at p +
            // (left, top). Growing on the right or at the bottom leaves the numbers alone, but a
            // window grown on the wrong side would still show as a displaced point.
            ASSERT_EQ(document.extendCanvas(m.left, m.right, m.top, m.bottom), 0);
            EXPECT_LT(document.pixelToWorld(p.x + m.left, p.y + m.top, 5).distance(place), 0.5)
                << m.left << ' ' << m.right << ' ' << m.top << ' ' << m.bottom;
        }
}

TEST_F(Document, APageGrowsWithItsDepthButAPictureWithoutAny) {
    for (const bool isPage : {true, false}) {
        document.reset();
        ASSERT_EQ(document.createNew(BlankParams(100, 50)), 0);
        TileHandle holder;
        // One pixel of another depth, in the base and in the layer, is enough for the picture to
        // count no longer as an even page.
        if (!isPage) {
            *document.baseDepth->pixelForWrite(3, 4, holder) = 7;
            *document.layerDepthPixel(3, 4, holder) = 7;
        }
        // Goes through the operation, because extendCanvas alone leaves NoDepth in the margin even
        // of an even page, as the test above shows. The canvas becomes 120 × 55, so (110, 10) lies
        // in the right margin and (110, 52) in the corner of both.
        ASSERT_EQ(DoDocumentOperation(document.paintingState, DocumentOperation::ExtendCanvas,
                                      CanvasMargins{0, 20, 0, 5}),
                  0);
        const std::uint32_t depth = isPage ? 0x7FFFFFFF : NoDepth;
        EXPECT_EQ(document.baseDepthAt(110, 10), depth);
        EXPECT_EQ(document.compositeDepthAt(110, 52), depth);
    }
}

TEST_F(Document, MergedMaterialsBecomeTheFirst) {
    ASSERT_EQ(document.createNew(BlankParams(100, 50)), 0);
    const std::uint16_t ids[] = {5, 7, 9, 11};
    for (int i = 0; i < 4; ++i) paintMaterial(i, 0, ids[i]);
    // Baking puts the materials in the base as well, so that the merge has to renumber both base
    // and layer to pass.
    document.bakeComposite();
    // The first id in the list is the one that stays: 7 and 9 become 5, while 11 isn't listed and
    // keeps its number.
    ASSERT_EQ(document.mergeMaterials({5, 7, 9}), 0);
    const std::uint16_t expected[] = {5, 5, 5, 11};
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(document.baseMaterialAt(i, 0), expected[i]);
        EXPECT_EQ(document.compositeMaterialAt(i, 0), expected[i]);
    }
}

TEST_F(Document, LayersComeFromDocumentsOfAnotherSize) {
    ASSERT_EQ(document.createNew(BlankParams(100, 50)), 0);
    paint(99, 49, Red);
    paint(3, 3, Blue);
    document.layers[0].material = nullptr;
    // One target is larger, with 47 columns of tiles instead of 2, one smaller than the layer, and
    // one of equal size. A tile index means another place in each, so the tiles can't simply be
    // taken over by number.
    for (const PixelPoint size : {PixelPoint{3000, 60}, {10, 4}, {100, 50}}) {
        TestDocument other;
        ASSERT_EQ(other.createNew(BlankParams(size.x, size.y)), 0);
        DocumentLayer copy;
        copy.copyInto(document.layers[0], other);
        EXPECT_EQ(copy.colour->geometry(), other.tiles);
        // A bitmap the layer doesn't have isn't made up for in the copy.
        EXPECT_FALSE(copy.material);
        other.layers = {copy};
        other.invalidateLayer(copy);
        EXPECT_EQ(other.compositeColourAt(3, 3), Blue);
        // In the 10 × 4 document this pixel is outside and reads as nothing. Column 100 is inside
        // the widest one, but the layer ended at 99, so it is clear there too.
        EXPECT_EQ(other.compositeColourAt(99, 49), size.x > 99 ? Red : RgbaPixel{});
        EXPECT_EQ(other.compositeColourAt(100, 49), RgbaPixel{});
    }
}

TEST_F(Document, ImagesGoToTheMiddleOfTheLayer) {
    ASSERT_EQ(document.createNew(BlankParams(100, 50)), 0);
    RasterArray image;
    image.width = 104;  // two columns too many on each side
    image.height = 2;
    image.colour.resize(208, {0, 0, 255});
    image.colour[2] = {255, 0, 0};
    // The image starts at column (100 - 104) / 2 = -2 and row (50 - 2) / 2 = 24. Its pixel 2
    // therefore lands at (0, 24), and row 26 is the first below it. With no alpha given the image
    // is opaque.
    document.putImageInCurrentLayer(image);
    EXPECT_EQ(document.compositeColourAt(0, 24), Red);
    EXPECT_EQ(document.compositeColourAt(99, 25), Blue);
    EXPECT_EQ(document.compositeColourAt(0, 26), White);

    image.alpha.resize(208, 0);
    // Index 104 + 2 is the third pixel of the second row, which lands at (0, 25). Half-covering
    // black over blue leaves 255 · 127 / 255 = 127; elsewhere alpha is 0 and the earlier paint
    // stays.
    image.alpha[104 + 2] = 128;
    image.colour[104 + 2] = {0, 0, 0};
    document.putImageInCurrentLayer(image);
    EXPECT_EQ(document.compositeColourAt(0, 24), Red);
    EXPECT_NEAR(document.compositeColourAt(0, 25).blue, 127, 1);

    image.height = 1 << 20;  // more than there are pixels for
    // Nothing is compared afterwards; what counts is that the call returns although the colours
    // fill only two of the rows promised.
    document.putImageInCurrentLayer(image);
}

// What is painted up to a face's edge shows on the next face, too.
TEST_F(Document, ImagesLeaveNoSeamsInACubeMap) {
    ASSERT_EQ(document.createNew(BlankParams(384, 64, NewDocumentParams::CubeMap)), 0);
    document.flattenAll();
    RasterArray image;
    image.width = image.height = 64;  // the front
    // Centred, the image would begin at column (384 - 64) / 2 = 160 and miss the front, which
    // takes columns 0 to 63.
    image.centred = false;
    image.colour.resize(64 * 64, {0, 0, 255});
    document.putImageInCurrentLayer(image);
    EXPECT_EQ(document.compositeColourAt(63, 30), Blue);
    EXPECT_EQ(document.compositeColourAt(64, 30), Blue);
}

TEST_F(Document, IsMadeFromAPicture) {
    const auto file = std::filesystem::temp_directory_path() / "document test.png";
    std::vector<std::uint8_t> pixels(70 * 3 * 4, 255);
    // Takes green and blue from the first pixel, which leaves it red among white ones.
    pixels[1] = pixels[2] = 0;
    Platform::ImageExporter exporter("PNGf"_code, file);
    ASSERT_EQ(exporter.write(Platform::Image::owning(pixels, {70, 3})), 0);

    // The size of 0 × 0 would be refused for a blank document; here it comes from the picture.
    NewDocumentParams params = BlankParams(0, 0);
    params.source = NewDocumentParams::Picture;
    params.imagePath = file.wstring();
    ASSERT_EQ(document.createNew(params), 0);
    EXPECT_EQ(document.width(), 70);
    EXPECT_EQ(document.baseColourAt(0, 0), Red);
    EXPECT_EQ(document.compositeColourAt(69, 2), White);
    EXPECT_FALSE(document.paintingState.canUndo());

    // Reverted, it is unsaved again, unless it has a file of its own by now.
    EXPECT_EQ(document.runOperation5(), 0);
    EXPECT_TRUE(document.modified);
    const auto away = std::filesystem::path(file).replace_extension(".elsewhere");
    std::filesystem::rename(file, away);
    paint(0, 0, Blue);
    // Gives the undo buffer an entry, so that the check below can tell whether the failed
    // reverting has thrown it away.
    document.paintingState.undoBuffer()->record(1100);
    // With the file gone nothing may be lost: paint, undo and the modified mark are all still
    // there after the failure.
    EXPECT_EQ(document.runOperation5(), -24);
    EXPECT_EQ(document.compositeColourAt(0, 0), Blue);
    EXPECT_TRUE(document.modified);
    EXPECT_TRUE(document.paintingState.canUndo());
    std::filesystem::rename(away, file);
    EXPECT_EQ(document.runOperation5(), 0);
    const auto saved = std::filesystem::path(file).replace_extension(".vmx");
    // From here the document has its own file with the red pixel in it, so reverting reads that
    // one and leaves the document unmodified.
    ASSERT_EQ(DoDocumentOperation(document.paintingState, DocumentOperation::SaveAs, saved), 0);
    EXPECT_EQ(document.runOperation5(), 0);
    EXPECT_EQ(document.compositeColourAt(0, 0), Red);
    EXPECT_FALSE(document.modified);
    std::filesystem::remove(saved);
    // The picture must be gone before the last check, which uses the same parameters and expects
    // -24 for a missing file.
    std::filesystem::remove(file);

    TestDocument missing;
    EXPECT_EQ(missing.createNew(params), -24);
}

TEST_F(Document, AutomaticLevelsUseTheWholeRange) {
    ASSERT_EQ(document.createNew(BlankParams(100, 100)), 0);
    RasterArray image;
    image.width = image.height = 100;
    for (int i = 0; i < 10000; ++i) {
        // The upper 50 rows get level 100 and the lower 50 level 150.
        const auto level = std::uint8_t(i < 5000 ? 100 : 150);
        image.colour.push_back({level, level, level});
    }
    document.putImageInCurrentLayer(image);
    // No pixel is lighter than 150 and yet the last bin holds all 10000, as running totals do.
    EXPECT_EQ(document.lightnessHistogram(true).bins[255], 10000);
    // The range from 100 to 150 is stretched to 0 to 255, so the upper half becomes black and the
    // lower white.
    ASSERT_EQ(document.autoLevels(), 0);
    EXPECT_EQ(document.compositeColourAt(0, 0), (RgbaPixel{0, 0, 0, 255}));
    EXPECT_EQ(document.compositeColourAt(0, 99), White);

    // A clear margin is no dark place.
    image.alpha.assign(10000, 255);
    // An empty bitmap is needed, since pixels with alpha 0 would leave the old opaque ones in
    // place. The first 2000 pixels, rows 0 to 19, are then really clear. Were they counted as
    // black, level 100 would come out as 170 instead of 0.
    document.layers[0].colour = Zuv::MakeHandle<RgbaBitmap>(document);
    std::fill_n(image.alpha.begin(), 2000, std::uint8_t(0));
    document.putImageInCurrentLayer(image);
    ASSERT_EQ(document.autoLevels(), 0);
    EXPECT_EQ(document.compositeColourAt(0, 40), (RgbaPixel{0, 0, 0, 255}));
    EXPECT_EQ(document.compositeColourAt(0, 99), White);

    // One level alone: all white or all black.
    image.alpha.clear();
    std::fill(image.colour.begin(), image.colour.end(), RgbPixel{120, 120, 120});
    document.putImageInCurrentLayer(image);
    // Lowest and highest level are both 120, so there is no range to divide by; the expected
    // outcome is black.
    document.autoLevels();
    EXPECT_EQ(document.compositeColourAt(50, 50), (RgbaPixel{0, 0, 0, 255}));
}

TEST_F(Document, MemoryGrowsByThePaintedTiles) {
    ASSERT_EQ(document.createNew(BlankParams(1000, 800)), 0);
    document.flattenAll();
    const std::uint64_t before = document.memoryUse();
    DocumentLayer layer;
    document.layers.push_back(layer);
    document.currentLayer = 1;
    paint(500, 400, Red);
    const std::uint64_t painted = document.memoryUse() - before;
    // A single painted pixel costs one tile of colour, 64 · 64 · 4 = 16384 bytes, plus some
    // bookkeeping that has to stay below the size of another tile.
    EXPECT_GE(painted, 64u * 64 * 4);
    EXPECT_LT(painted, 64u * 64 * 4 * 2);
    // 1024 × 1024 pixels are one megapixel, so this amounts to 21 bytes for each pixel.
    EXPECT_DOUBLE_EQ(NewDocumentMemoryMB(1024, 1024, nullptr), 21);
}

TEST_F(Document, PreparingCompletesWhatAFileLeavesOut) {
    ASSERT_EQ(document.createNew(BlankParams(100, 50)), 0);
    document.layers.resize(2);
    document.layers[0].name = L"Sky";
    document.layers[1].name = L"";
    // Past the end of the two layers; preparing has to bring it back to the last one, index 1.
    document.currentLayer = 5;
    document.baseMaterial = nullptr;
    ASSERT_EQ(document.prepareForEditing(), 0);
    EXPECT_EQ(document.currentLayer, 1);
    EXPECT_EQ(document.layers[0].name, L"Sky");
    // The number 1 is free again, since the layer that had it is now called Sky. Names that are
    // already there are kept.
    EXPECT_EQ(document.layers[1].name, L"Layer 1");
    EXPECT_TRUE(document.baseMaterial);

    // Somebody's name that looks like a number is no reason to count on from there.
    document.layers[0].name = L"Layer 99999999999";
    document.layers[1].name = L"";
    EXPECT_EQ(document.prepareForEditing(), 0);
    EXPECT_EQ(document.layers[1].name, L"Layer 1");
    EXPECT_EQ(document.nextLayerName(), L"Layer 2");

    document.reset();
    EXPECT_EQ(document.prepareForEditing(), -13);
}
