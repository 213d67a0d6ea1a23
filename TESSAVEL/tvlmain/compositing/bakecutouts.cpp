#include <algorithm>
#include <array>
#include <optional>

#include "tvlmain/compositing/compositing.h"
#include "tvlmain/compositing/cutouttile.h"
#include "tvlmain/compositing/layertile.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/messages.h"

namespace {

constexpr std::uint32_t CutoutsLayerName = 10727, ShadowLayerName = 10728;

// Writable pixels of one tile of the planes that cutouts are baked into.
struct BakedTile {
    RgbaPixel* colour = nullptr;
    std::uint32_t* depth = nullptr;
    std::uint8_t* depthMask = nullptr;
    std::uint16_t* material = nullptr;
    std::uint8_t* materialMask = nullptr;
    std::array<TileHandle, 5> holders;
};

// Where only one cutout lies in the tile, its pixels are taken as they are.
template <class Put>
void forEachPixelOf(const CutoutTileEntry& entry, const TileArea& area, Put put) {
    for (int y = 0; y < area.height; ++y)
        for (int x = 0; x < area.width; ++x) {
            const std::size_t p = static_cast<std::size_t>(y) * area.width + x;
            if (entry.opacity * entry.coverage[p] != 0) put(p, area.x + x, area.y + y);
        }
}

// What lies at the pixel, without what something opaque in front of it hides. front is the depth of the
// nearest opaque thing so far.
void sampleCutouts(CutoutSamples& samples, const std::vector<CutoutTileEntry>& entries, std::size_t p, int x,
                   int y, std::uint32_t front, std::uint32_t tolerance) {
    samples.clear();
    for (const CutoutTileEntry& entry : entries) {
        const RgbaPixel paint = entry.pixel(p);
        if (paint.alpha == 0) continue;
        const FloatingCutoutData& data = entry.cutout->data();
        const std::uint32_t depth = data.depthAt(x, y);
        if (LiesBehind(depth, front, tolerance)) continue;
        samples.add({depth, entry.cutout->order(), data.materialAt(x, y), paint});
        if (paint.alpha == 255 && depth < front) front = depth;
    }
}

void bakeTile(BakedTile& to, const std::vector<CutoutTileEntry>& entries, const TileArea& area,
              std::uint32_t tolerance) {
    if (entries.size() == 1) {
        const CutoutTileEntry& entry = entries.front();
        const FloatingCutoutData& data = entry.cutout->data();
        forEachPixelOf(entry, area, [&](std::size_t p, int x, int y) {
            to.colour[p] = entry.pixel(p);
            to.depth[p] = data.depthAt(x, y);
            to.material[p] = data.materialAt(x, y);
            to.depthMask[p] = to.materialMask[p] = to.colour[p].alpha;
        });
        return;
    }
    CutoutSamples samples;
    for (int y = 0; y < area.height; ++y)
        for (int x = 0; x < area.width; ++x) {
            const std::size_t p = static_cast<std::size_t>(y) * area.width + x;
            sampleCutouts(samples, entries, p, area.x + x, area.y + y, NoDepth, tolerance);
            for (std::size_t i = samples.size(); i-- > 0;) {
                const CutoutSample& sample = samples[i];
                const std::uint8_t alpha = sample.pixel.alpha;
                BlendRgbaRow(to.colour + p, &sample.pixel, 0, 1, 0, 1, area.x + x, area.y + y);
                if (alpha >= FullMask || to.depthMask[p] < alpha)
                    to.depth[p] = sample.depth, to.depthMask[p] = alpha;
                if (alpha >= FullMask || to.materialMask[p] < alpha)
                    to.material[p] = sample.material, to.materialMask[p] = alpha;
            }
        }
}

DocumentLayer newLayer(std::uint32_t name, int blendType, float opacity, VumoDocument& document) {
    DocumentLayer layer;
    layer.name = Zuv::MessageText(name);
    layer.blendType = blendType;
    layer.opacity = opacity;
    layer.colour = Zuv::MakeHandle<RgbaBitmap>(document);
    return layer;
}

DocumentLayer newCutoutsLayer(VumoDocument& document) {
    const CutoutDefaults& defaults = document.cutoutDefaults;
    DocumentLayer layer = newLayer(CutoutsLayerName, defaults.blendType, defaults.blendOpacity, document);
    layer.depth = Zuv::MakeHandle<ZBitmap>(document);
    layer.depthMask = Zuv::MakeHandle<ByteAlphaBitmap>(document);
    layer.material = Zuv::MakeHandle<MatBitmap>(document);
    layer.materialMask = Zuv::MakeHandle<ByteAlphaBitmap>(document);
    return layer;
}

void bakeShadow(RgbaBitmap& colour, int tile, const std::vector<float>& shadow, RgbPixel c) {
    TileHandle holder;
    RgbaPixel* pixels = colour.tileForWrite(tile, holder);
    for (std::size_t p = 0; p < shadow.size(); ++p)
        if (shadow[p] != 0) pixels[p] = {c.red, c.green, c.blue, ShadowAlpha(shadow[p])};
}

void append(VumoDocument& document, const DocumentLayer& layer) {
    {
        const Zuv::ExclusiveInterlock changing(document.layerInterlock);
        document.layers.push_back(layer);
    }
    for (int t = 0; t < layer.colour->slotCount(); ++t)
        if (!layer.colour->isEmptyTile(t)) document.markTileDirty(t);
}

// The topmost layers become part of the current one, which counts as visible and opaque meanwhile: it keeps
// its own opacity afterwards.
void foldIntoCurrentLayer(VumoDocument& document, unsigned count) {
    std::set<unsigned> chosen = {static_cast<unsigned>(document.currentLayer)};
    const auto top = static_cast<unsigned>(document.layers.size());
    for (unsigned i = 0; i < count; ++i) chosen.insert(top - 1 - i);

    DocumentLayer& current = document.layers[document.currentLayer];
    struct Restored {
        DocumentLayer& layer;
        const bool visible = layer.visible;
        const float opacity = layer.opacity;
        ~Restored() { layer.visible = visible, layer.opacity = opacity; }
    };
    DocumentLayer merged;
    {
        const Restored restored{current};
        current.visible = true;
        current.opacity = 1;
        merged = MergeLayers(document, chosen, false);
    }
    const Zuv::ExclusiveInterlock changing(document.layerInterlock);
    current.colour = merged.colour;
    current.depth = merged.depth;
    current.depthMask = merged.depthMask;
    current.material = merged.material;
    current.materialMask = merged.materialMask;
    current.changed = true;
    document.layers.resize(document.layers.size() - count);
}

}  // namespace

int BakeCutouts(VumoDocument& document, bool fold) {
    if (!document.floatingCutouts) return 0;
    CutoutSet cutouts;
    document.floatingCutouts->markedCutouts(0, cutouts);

    std::optional<DocumentLayer> cutoutsLayer, shadowLayer;
    for (int t = 0; t < document.tiles.tileCount(); ++t) {
        const CutoutTile tile(cutouts, document.tiles, t);
        if (!tile.entries.empty()) {
            if (!cutoutsLayer) cutoutsLayer = newCutoutsLayer(document);
            BakedTile to;
            to.colour = cutoutsLayer->colour->tileForWrite(t, to.holders[0]);
            to.depth = cutoutsLayer->depth->tileForWrite(t, to.holders[1]);
            to.depthMask = cutoutsLayer->depthMask->tileForWrite(t, to.holders[2]);
            to.material = cutoutsLayer->material->tileForWrite(t, to.holders[3]);
            to.materialMask = cutoutsLayer->materialMask->tileForWrite(t, to.holders[4]);
            const TileArea area = document.tiles.area(t);
            std::fill_n(to.depth, area.width * area.height, NoDepth);
            bakeTile(to, tile.entries, area, document.depthTolerance);
        }
        if (!tile.shadow.empty()) {
            if (!shadowLayer) {
                const CutoutDefaults& defaults = document.cutoutDefaults;
                shadowLayer = newLayer(ShadowLayerName, static_cast<int>(BlendType::Multiply),
                                       defaults.shadowStrength * defaults.blendOpacity, document);
            }
            bakeShadow(*shadowLayer->colour, t, tile.shadow, document.cutoutDefaults.shadowColour);
        }
    }
    const bool folds = fold && document.currentLayerRecord();  // the user may have deleted all layers
    if (cutoutsLayer) append(document, *cutoutsLayer);
    if (shadowLayer) append(document, *shadowLayer);
    const unsigned made = (cutoutsLayer ? 1 : 0) + (shadowLayer ? 1 : 0);
    if (folds && made > 0) foldIntoCurrentLayer(document, made);
    if (!document.currentLayerRecord()) document.currentLayer = int(document.layers.size()) - 1;

    document.floatingCutouts->deleteMarked(true);
    RefreshLayerManager();
    return 0;
}
