/*
 * Checks the colour, depth and material of the composed picture where layers, cutouts and shadows
 * hide, cover or blend with one another, and that merging, baking and flattening keep its look.
 * The fixture makes a small document with one wall; its helpers add a layer painted at one pixel,
 * or a flat cutout. Tests change the document first and then read single composite pixels. To see
 * a change after an earlier read, the tiles must be flagged in between, by recompose(), by
 * addCutout() or by the command under test.
 */
#include "tvlmain/compositing/compositing.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "tvlmain/compositing/capturer.h"
#include "tvlmain/compositing/currentlayer.h"
#include "tvlmain/compositing/cutoutlayers.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/testing/flatcutout.h"
#include "tvlmain/testing/testroom.h"

namespace {

constexpr RgbaPixel White{255, 255, 255, 255}, Red{255, 0, 0, 255}, Green{0, 255, 0, 255},
    Blue{0, 0, 255, 255};

// A white wall at depth 1000 below everything.
class Compositing : public testing::Test {
protected:
    void SetUp() override {
        UseTestTexts();
        ASSERT_EQ(document.createNew(BlankParams(100, 80)), 0);
        // Depths up to 10 codes apart count as one surface, so against the wall 1010 still shows
        // and 1011 is hidden.
        document.depthTolerance = 10;
        document.layers[0].depth->fill(1000);
        document.floatingCutouts = cutouts;
        recompose();
    }

    // Flags every tile, so that the next read composes it anew. Writes that go straight into
    // layers or fields need this once the picture has been read.
    void recompose() { std::fill(document.tileFlags.begin(), document.tileFlags.end(), std::uint8_t(1)); }

    // Puts the layer on top, makes it current and moves the cutouts above it. The reference holds
    // only until another layer is added, as the vector may then move its elements.
    DocumentLayer& addLayer(int x, int y, RgbaPixel colour) {
        document.layers.emplace_back();
        document.currentLayer = int(document.layers.size()) - 1;
        document.cutoutLayerPosition = int(document.layers.size());
        // The pixel calls take no layer, so currentLayer has to be set before this write.
        TileHandle holder;
        *document.layerColourPixel(x, y, holder) = colour;
        return document.layers.back();
    }
    // Writes to the current layer. With material 0 both material planes stay untouched, so the
    // material below keeps showing.
    void setDepth(int x, int y, std::uint32_t depth, std::uint8_t mask, std::uint16_t material = 0) {
        TileHandle a, b, c, d;
        *document.layerDepthPixel(x, y, a) = depth;
        *document.layerDepthAlphaPixel(x, y, b) = mask;
        if (material == 0) return;
        *document.layerMaterialPixel(x, y, c) = material;
        *document.layerMaterialAlphaPixel(x, y, d) = 255;
    }
    // The cutout covers columns and rows 5 to 20, both ends included. Its material is 100 + order,
    // so a test can tell from the picture which one it sees: order 1 gives 101.
    FlatData& addCutout(int order, RgbPixel colour, std::uint32_t depth) {
        const auto data = Zuv::MakeHandle<FlatData>(document, Zuv::IntExtent({5, 5}, {20, 20}), colour, depth,
                                                    std::uint16_t(100 + order));
        cutouts->all.insert(Zuv::MakeHandle<FlatCutout>(order, data));
        recompose();
        return *data;
    }

    TestDocument document;
    Zuv::Handle<Cutouts> cutouts = Zuv::MakeHandle<Cutouts>();
};

}  // namespace

TEST_F(Compositing, DepthAndItsMaskDecideWhatALayerShows) {
    const struct {
        std::uint32_t depth;
        std::uint8_t mask;
        RgbaPixel colour;
        std::uint32_t composite;
        std::uint16_t material;
    } cases[] = {
        {500, 255, Red, 500, 7},      // in front
        {1010, 255, Red, 1000, 7},    // behind, but within the tolerance
        {1011, 255, White, 1000, 0},  // hidden, and its material with it
        {500, 127, Red, 1000, 7},     // a weak mask isn't written
        {1011, 127, White, 1000, 0},  // but hides
        {1011, 0, Red, 1000, 7},      // no mask, no depth
        {NoDepth, 255, White, 1000, 0},
    };
    int x = 0;
    addLayer(x, 3, Red);
    // Each case gets a pixel of its own in row 3, so one composed picture answers them all. A mask
    // of 127 hides the paint at 1011 but leaves the composite depth at 1000 when the paint lies in
    // front.
    for (const auto& c : cases) {
        TileHandle holder;
        *document.layerColourPixel(x, 3, holder) = Red;
        setDepth(x, 3, c.depth, c.mask, 7);
        ++x;
    }
    x = 0;
    for (const auto& c : cases) {
        EXPECT_EQ(document.compositeColourAt(x, 3), c.colour) << x;
        EXPECT_EQ(document.compositeDepthAt(x, 3), c.composite) << x;
        EXPECT_EQ(document.compositeMaterialAt(x, 3), c.material) << x;
        ++x;
    }
}

TEST_F(Compositing, SurfacesAreToldApartHoweverFarThePictureReaches) {
    for (const double reach : {2e4, 5e6})
        for (const double behind : {2.0, 150.0}) {
            document.reset();
            MakeRoom(document, {.farDepth = reach});
            const PixelPoint at{320, 240};
            // The distance is divided by the size of one depth code, so 2 and 150 mean the same
            // gap however far the room reaches. The smaller one has to count as the same surface,
            // the larger one as hidden.
            const double steps = behind / DepthUnit(document.camera);
            addLayer(at.x, at.y, Red);
            setDepth(at.x, at.y, document.baseDepthAt(at.x, at.y) + std::uint32_t(steps), 255);
            const RgbaPixel seen = behind < 10 ? Red : White;
            EXPECT_EQ(document.compositeColourAt(at.x, at.y), seen) << reach;
            // Merging judges depth too, and must come to the same answer as the composite.
            const DocumentLayer merged = MergeLayers(document, {0, 1}, false);
            TileHandle holder;
            EXPECT_EQ(*merged.colour->pixelForRead(at.x, at.y, holder), seen) << reach;
        }
}

TEST_F(Compositing, HiddenLayersBringNothingAndTransparentOnesTheirDepth) {
    addLayer(3, 3, Red).visible = false;
    setDepth(3, 3, 500, 255, 7);
    recompose();
    EXPECT_EQ(document.compositeDepthAt(3, 3), 1000u);
    // No recompose() follows these two commands, although the picture has just been read: they
    // have to flag the tiles themselves, or the depth would stay at 1000.
    SetCurrentLayerVisible(document, true);
    SetCurrentLayerBlend(document, 0, 0);
    EXPECT_EQ(document.compositeColourAt(3, 3), White);
    EXPECT_EQ(document.compositeDepthAt(3, 3), 500u);
    EXPECT_EQ(document.compositeMaterialAt(3, 3), 7);
    // With nothing visible, not even the wall, the picture is empty and has no depth.
    for (DocumentLayer& layer : document.layers) layer.visible = false;
    recompose();
    EXPECT_EQ(document.compositeColourAt(3, 3), RgbaPixel());
    EXPECT_EQ(document.compositeDepthAt(3, 3), NoDepth);
}

// Files and undo give up tiles that hold only zeros.
TEST_F(Compositing, NoMaterialCoversAMaterialWhateverElseTheTileHolds) {
    document.layers[0].material->fill(7);
    // The material's mask stays at 255 while the material itself goes to 0. So the pixel covers
    // the wall's 7 with none, while its neighbour, without a mask, lets the 7 through.
    DocumentLayer& layer = addLayer(3, 3, Red);
    setDepth(3, 3, 500, 255, 8);
    TileHandle holder;
    *document.layerMaterialPixel(3, 3, holder) = 0;
    holder = nullptr;
    // The first pass reads a tile that is there and holds zeros, the second one reads after it was
    // released. Both must give the same answer.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(document.compositeMaterialAt(3, 3), 0);
        EXPECT_EQ(document.compositeMaterialAt(4, 3), 7);
        layer.material->releaseZeroTiles();
        recompose();
    }
}

TEST_F(Compositing, CutoutsStandInThePictureAtTheirDepth) {
    // At 400 this one red pixel stands before all cutouts of the test, though they come later in
    // the order.
    addLayer(10, 10, Red);
    setDepth(10, 10, 400, 255);
    addCutout(1, {0, 255, 0}, 600);
    EXPECT_EQ(document.compositeColourAt(10, 10), Red);  // in front of it
    EXPECT_EQ(document.compositeColourAt(11, 10), Green);
    EXPECT_EQ(document.compositeDepthAt(11, 10), 600u);
    EXPECT_EQ(document.compositeMaterialAt(11, 10), 101);
    EXPECT_EQ(document.compositeColourAt(30, 10), White);

    // 610 is farther than 600, but within the tolerance of 10, so the order decides and not the
    // depth.
    addCutout(2, {0, 0, 255}, 610);  // on the same surface: the later one is on top
    EXPECT_EQ(document.compositeColourAt(11, 10), Blue);
    EXPECT_EQ(document.compositeColourAt(10, 10), Red);
    addCutout(3, {9, 9, 9}, 2000);  // behind the wall
    EXPECT_EQ(document.compositeColourAt(11, 10), Blue);

    // Under all layers, a wall without depth covers them.
    document.cutoutLayerPosition = 0;
    document.layers[0].depthMask = nullptr;
    recompose();
    EXPECT_EQ(document.compositeColourAt(11, 10), White);
}

// Paint on the wall may lie a little behind it, by rounding.
TEST_F(Compositing, CutoutsOutOfSightChangeNothingHoweverMany) {
    addLayer(10, 10, Red);
    // 1005 lies within the tolerance, so the red shows, yet the composite keeps the nearer depth,
    // 1000.
    setDepth(10, 10, 1005, 255);
    // Each pass looks first and adds a cutout afterwards, so the picture is checked with none, one
    // and two of them behind the wall.
    for (int count = 0; count < 3; ++count) {
        EXPECT_EQ(document.compositeColourAt(10, 10), Red) << count;
        EXPECT_EQ(document.compositeDepthAt(10, 10), 1000u) << count;
        addCutout(count, {0, 255, 0}, 2000);
    }
}

TEST_F(Compositing, ShadowsUniteAndDarkenWhatLiesBelow) {
    // Two shadows of 0.5 unite to 1 - 0.5 × 0.5 = 0.75 and don't add up to 1. At a strength of 0.4
    // that takes 0.3 from the white: 255 × 0.7 = 178.5, rounded to 179.
    addCutout(1, {0, 255, 0}, 600).castShadow(40, 40, 0.5f);
    addCutout(2, {0, 0, 255}, 600).castShadow(40, 40, 0.5f);
    // 0.75 of the shadow at a strength of 0.4
    EXPECT_EQ(document.compositeColourAt(40, 40), (RgbaPixel{179, 179, 179, 255}));
    EXPECT_EQ(document.compositeColourAt(41, 40), White);
}

TEST_F(Compositing, BakedCutoutsLookAsBefore) {
    addLayer(10, 10, Red);
    setDepth(10, 10, 400, 255);
    addCutout(1, {0, 255, 0}, 600).castShadow(40, 40, 1);
    const RgbaPixel shadowed = document.compositeColourAt(40, 40);
    EXPECT_EQ(BakeCutouts(document, false), 0);
    EXPECT_TRUE(cutouts->isEmpty());
    // The wall and the red layer were there; baking has added two more.
    ASSERT_EQ(document.layers.size(), 4u);
    EXPECT_EQ(document.compositeColourAt(10, 10), Red);
    EXPECT_EQ(document.compositeColourAt(11, 10), Green);
    EXPECT_EQ(document.compositeColourAt(40, 40), shadowed);
}

// The user may delete them all.
TEST_F(Compositing, ADocumentWithoutLayersTakesEveryCommand) {
    document.layers.clear();
    // No layer is current. The commands that follow must cope with that index, and baking must
    // make a layer and turn it into the current one.
    document.currentLayer = -1;
    recompose();
    SetCurrentLayerBlend(document, 1, 0.5f);
    SetCurrentLayerVisible(document, false);
    addCutout(1, {0, 255, 0}, 600);
    EXPECT_EQ(BakeCutouts(document, true), 0);
    ASSERT_EQ(document.layers.size(), 1u);
    EXPECT_EQ(document.compositeColourAt(11, 10), Green);
    EXPECT_EQ(document.currentLayer, 0);
}

TEST_F(Compositing, MergedLayersGiveThePictureOfTheirStack) {
    // Half transparent paint at half opacity, so that the merged layer must carry both factors on
    // in its colour.
    addLayer(3, 3, {255, 0, 0, 128}).opacity = 0.5f;
    setDepth(3, 3, 500, 255, 7);
    addLayer(3, 3, Blue);
    setDepth(3, 3, 900, 255, 8);  // hidden by the one below it
    const RgbaPixel seen = document.compositeColourAt(3, 3);
    const std::vector<DocumentLayer> stack = document.layers;
    // There is no layer 9: a number without a layer must be passed over and not spoil the rest.
    const DocumentLayer upper = MergeLayers(document, {1, 2}, false),
                        all = MergeLayers(document, {0, 1, 2, 9}, false);
    // Two stacks are tried: the wall with the upper two merged, and all three in one layer.
    // Colour, depth and material must each survive both ways.
    for (const auto& merged : {std::vector{stack[0], upper}, std::vector{all}}) {
        document.layers = merged;
        recompose();
        EXPECT_EQ(document.compositeColourAt(3, 3), seen) << merged.size();
        EXPECT_EQ(document.compositeDepthAt(3, 3), 500u);
        EXPECT_EQ(document.compositeMaterialAt(3, 3), 7);
    }

    // A layer without any planes still flattens to white, up to the last pixel of the 100 × 80
    // picture.
    document.layers = {DocumentLayer()};
    const DocumentLayer flat = MergeLayers(document, {0}, true);
    TileHandle holder;
    EXPECT_EQ(*flat.colour->pixelForRead(99, 79, holder), White);
    EXPECT_FALSE(MergeLayers(document, {}, true).colour);
}

TEST_F(Compositing, MergedLayersOfOneTypeActOnThePictureAsBefore) {
    // Four grounds lie side by side in row 3, from opaque white to nothing at all, because a blend
    // type acts differently on a ground that is partly or wholly transparent.
    const RgbaPixel grounds[] = {White, {90, 140, 60, 255}, {90, 140, 60, 128}, {}};
    for (const BlendType type : {BlendType::Multiply, BlendType::Screen, BlendType::Exclusion}) {
        // Drops the layers of the type before and keeps the wall, whose four pixels are written
        // anew below.
        document.layers.resize(1);
        for (const RgbaPixel paint : {RgbaPixel{220, 40, 90, 128}, RgbaPixel{30, 200, 160, 200}}) {
            DocumentLayer& layer = addLayer(0, 3, paint);
            layer.blendType = int(type);
            layer.opacity = 0.8f;
            TileHandle holder;
            std::fill_n(document.layerColourPixel(0, 3, holder), std::size(grounds), paint);
        }
        TileHandle holder;
        // The grounds belong on the wall, so it has to be current while they are written.
        document.currentLayer = 0;
        std::ranges::copy(grounds, document.layerColourPixel(0, 3, holder));
        std::vector<RgbaPixel> before;
        recompose();
        for (int x = 0; x < int(std::size(grounds)); ++x) before.push_back(document.compositeColourAt(x, 3));
        document.layers = {document.layers[0], MergeLayers(document, {1, 2}, false)};
        recompose();
        for (int x = 0; x < int(std::size(grounds)); ++x) {
            // Both are compared over white, as the eye would see them: where alpha is low, the
            // stored colours may differ much without showing. Up to 3 steps are left for rounding.
            const RgbPixel was = OverWhite(before[std::size_t(x)]),
                           is = OverWhite(document.compositeColourAt(x, 3));
            EXPECT_NEAR(is.red, was.red, 3) << int(type) << ", " << x;
            EXPECT_NEAR(is.green, was.green, 3) << int(type) << ", " << x;
            EXPECT_NEAR(is.blue, was.blue, 3) << int(type) << ", " << x;
        }
        EXPECT_EQ(MergeLayers(document, {0, 1}, false).blendType, 0) << "the lowest is Normal";
    }
}

TEST_F(Compositing, FlattenedLayersLookAsBefore) {
    for (int lower = 0; lower < BlendTypeCount; ++lower)
        for (int upper = 0; upper < BlendTypeCount; ++upper) {
            // No wall here: the lower blend type meets an empty ground, and the composite can stay
            // transparent. So it is laid over white before it is compared with the flattened
            // layer, which is opaque.
            document.layers.clear();
            addLayer(3, 3, {220, 40, 90, 128}).blendType = lower;
            addLayer(3, 3, {30, 200, 160, 200}).blendType = upper;
            recompose();
            const RgbPixel seen = OverWhite(document.compositeColourAt(3, 3));
            const DocumentLayer flat = MergeLayers(document, {0, 1}, true);
            TileHandle holder;
            const RgbaPixel is = *flat.colour->pixelForRead(3, 3, holder);
            EXPECT_NEAR(is.red, seen.red, 1) << lower << ", " << upper;
            EXPECT_NEAR(is.green, seen.green, 1) << lower << ", " << upper;
            EXPECT_NEAR(is.blue, seen.blue, 1) << lower << ", " << upper;
            EXPECT_EQ(is.alpha, 255);
            EXPECT_EQ(flat.blendType, 0);
        }
}

TEST_F(Compositing, CutoutsAloneGoIntoPlanesOfTheirOwn) {
    addLayer(10, 10, Red);
    setDepth(10, 10, 400, 255);
    addCutout(1, {0, 255, 0}, 600);
    RgbaBitmap* colour = new RgbaBitmap(document);
    const Zuv::Handle<RgbaBitmap> keptColour(colour);
    const auto coverage = Zuv::MakeHandle<ByteAlphaBitmap>(document);
    const auto shadow = Zuv::MakeHandle<AlphaBitmap>(document);
    RenderCutoutLayers(document, *colour, *coverage, *shadow, Zuv::IntExtent({0, 0}, {99, 79}));
    TileHandle holder;
    EXPECT_EQ(*colour->pixelForRead(11, 10, holder), Green);
    // The red layer at 400 hides the cutout here. The plane gets neither the cutout's green nor
    // the layer's red.
    EXPECT_EQ(*colour->pixelForRead(10, 10, holder), RgbaPixel());
    EXPECT_EQ(shadow->nonEmptyCount(), 0);
}

TEST_F(Compositing, CaptureGetsLayersInOrderWithWhatIsHiddenLeftOut) {
    struct Recorder final : Capturer {
        void setCutoutBlend(int, float) override { calls += L"b"; }
        void addCutout(CFloatingCutoutItem&, ZBitmap&) override { calls += L"c"; }
        void beginLayer() override { calls += L"("; }
        void addTile(int tile, const RgbaPixel* pixels, const ZBitmap&) override {
            // Tiles are 64 pixels wide, so this index is the pixel (3, 3), where the layers and
            // the shadow of this test have their paint.
            if (tile == 0) seen.push_back(pixels[3 * 64 + 3]);
        }
        void endLayer(int, float, bool isShadow) override { calls += isShadow ? L"s)" : L")"; }
        std::wstring calls;
        std::vector<RgbaPixel> seen;
    } recorder;
    addLayer(3, 3, Red);
    setDepth(3, 3, 2000, 255);
    // Puts the cutouts between the wall and the red layer, so the shadow must arrive between these
    // two.
    document.cutoutLayerPosition = 1;
    addCutout(1, {0, 255, 0}, 600).castShadow(3, 3, 1);
    CompositeForCapture(document, recorder);
    // The blend comes first, then the cutout, the wall, the shadow as a layer of its own, and the
    // red layer. At 2000 the red is behind the wall, so its layer still comes but its pixel is
    // empty.
    EXPECT_EQ(recorder.calls, L"bc()(s)()");
    EXPECT_EQ(recorder.seen, (std::vector<RgbaPixel>{White, {0, 0, 0, 255}, {}}));

    recorder.calls.clear();
    document.showsCutouts = false;
    CompositeForCapture(document, recorder);
    EXPECT_EQ(recorder.calls, L"b()()") << "none of the cutouts that the user has hidden";
}
