// Which tiles are composed at once, and how much of them, must not show in the picture.
#include <gtest/gtest.h>

#include <algorithm>

#include "tvlmain/compositing/compositing.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/testing/testdocument.h"
#include "zuvcore/random.h"

namespace {

// Gives each test a 300 by 200 document with a painted picture and one more layer for each blend
// type. The fixed seed makes a difference repeatable. The tests let flattenAll bring the composite
// up to date, copy it, and compare the copy with what comes out when each tile is marked dirty and
// composed alone.
class CompositeTiles : public testing::Test {
public:
    void SetUp() override {
        UseTestTexts();
        ASSERT_EQ(document.createNew(BlankParams(300, 200)), 0);
        document.depthTolerance = 1000;
        for (int i = 0; i < 20; ++i) paint();  // blend types differ only over a picture
        for (int type = 0; type < BlendTypeCount; ++type) addLayer(type);
    }

    // Paints some pixels of some rows: any colour, depth and material.
    void paint() {
        // Only every fifth row is painted, so the rows between keep what they held and painted
        // pixels lie next to untouched ones.
        for (int y = int(random.unit() * 9); y < 200; y += 5) {
            TileHandle holders[5];
            const int x = int(random.unit() * 300);
            RgbaPixel* colour = document.layerColourPixel(x, y, holders[0]);
            std::uint32_t* depth = document.layerDepthPixel(x, y, holders[1]);
            std::uint8_t* depthMask = document.layerDepthAlphaPixel(x, y, holders[2]);
            std::uint16_t* material = document.layerMaterialPixel(x, y, holders[3]);
            std::uint8_t* materialMask = document.layerMaterialAlphaPixel(x, y, holders[4]);
            // The run ends at the tile's right edge, because the pointers reach no farther than
            // their tile's row. Were tiles 256 wide, x = 290 would give 44 - 34 = 10 pixels.
            const int count = document.tiles.rowLengthAt(x) - (x & document.tiles.maskX);
            for (int i = 0; i < count; ++i) {
                // Every third alpha is an extreme one: i = 0 gives 0, i = 3 gives 255, i = 6 gives
                // 0 again. Random values alone would seldom hit fully clear and fully opaque
                // pixels.
                colour[i] = {any(), any(), any(), std::uint8_t(i % 3 ? any() : i % 2 * 255)};
                // The codes run from 0x7FFFF000 to 0x80000FE0 and so lie on both sides of the top
                // bit; a signed comparison would order them wrongly.
                depth[i] = 0x7FFFF000 + std::uint32_t(any() * 32);
                depthMask[i] = materialMask[i] = any();
                material[i] = any();
            }
        }
    }

    struct Picture {
        std::vector<RgbaPixel> colour;
        std::vector<std::uint32_t> depth;
        std::vector<std::uint16_t> material;
        bool operator==(const Picture&) const = default;
    };
    // As the composite stands, whether it is up to date or not.
    Picture picture() const {
        Picture all{std::vector<RgbaPixel>(60000), std::vector<std::uint32_t>(60000),
                    std::vector<std::uint16_t>(60000)};
        for (std::size_t y = 0; y < 200; ++y) {
            document.compositeColour->readRow(0, int(y), std::span(all.colour).subspan(y * 300, 300));
            document.compositeDepth->readRow(0, int(y), std::span(all.depth).subspan(y * 300, 300));
            document.compositeMaterial->readRow(0, int(y), std::span(all.material).subspan(y * 300, 300));
        }
        return all;
    }
    // Marking each tile dirty first has it composed even if it is up to date. This overwrites the
    // composite, so a picture to compare with must be copied before the call.
    Picture composedTileByTile() {
        for (int tile = 0; tile < document.tiles.tileCount(); ++tile) {
            document.markTileDirty(tile);
            FlattenDocumentLayers(document, tile);
        }
        return picture();
    }

    TestDocument document;

private:
    // The factor just under 256 reaches all values from 0 to 255, and even a unit of exactly 1
    // would still give 255.
    std::uint8_t any() { return std::uint8_t(random.unit() * 255.99); }
    void addLayer(int blendType) {
        document.layers.emplace_back();
        // Must come before paint(), which writes into the current layer.
        document.currentLayer = int(document.layers.size()) - 1;
        document.layers.back().blendType = blendType;
        document.layers.back().opacity = blendType % 2 ? 1 : 0.7f;
        paint();
    }
    Zuv::QuickRandom random{1};
};

}  // namespace

TEST_F(CompositeTiles, AreTheSameOnAllCoresAsOneByOne) {
    document.flattenAll();
    const Picture all = picture();
    EXPECT_TRUE(all == composedTileByTile());
}

TEST_F(CompositeTiles, AreAsGoodAsNewAfterAPartHasChanged) {
    document.flattenAll();
    const struct {
        const char* what;
        void (*change)(CompositeTiles&);
    } cases[] = {
        {"painting", [](CompositeTiles& test) { test.paint(); }},
        {"one colour",
         [](CompositeTiles& test) {
             TileHandle holder;
             test.document.currentLayer = 1;
             *test.document.layerColourPixel(70, 70, holder) = {1, 2, 3, 255};
         }},
        {"opacity",
         [](CompositeTiles& test) {
             test.document.layers[1].opacity = 0.3f;
             // The field was written directly, so the layer has to be invalidated by hand; the
             // cases that paint leave that to the pixel access.
             test.document.invalidateLayer(test.document.layers[1], true);
         }},
        {"a hidden layer",
         [](CompositeTiles& test) {
             test.document.layers[5].visible = false;
             test.document.invalidateLayer(test.document.layers[5]);
         }},
        {"the first paint of a layer over clear pixels",
         [](CompositeTiles& test) {
             std::vector<DocumentLayer>& layers = test.document.layers;
             // Drops all but two layers, so this case has to stay behind those that use layer 5.
             layers.resize(2);
             layers[0].colour->fill({1, 2, 3, 0});
             layers[1] = {};
             // Brings the composite up to date, so that only the paint below can make a tile
             // dirty.
             test.composedTileByTile();
             TileHandle holder;
             test.document.currentLayer = 1;
             *test.document.layerColourPixel(70, 70, holder) = {1, 2, 3, 255};
         }},
    };
    // The cases share one document and their changes add up.
    for (const auto& [what, change] : cases) {
        const Picture before = picture();
        change(*this);
        document.flattenAll();
        const Picture after = picture();
        // Without this, a change that has no effect would let the comparison below pass while
        // proving nothing.
        EXPECT_FALSE(after == before) << what;
        EXPECT_TRUE(after == composedTileByTile()) << what;
    }
}
