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
    BakedTile(DocumentLayer& layer, int tile, const TileArea& area)
        : colour(layer.colour->tileForWrite(tile, holders[0])),
          depth(layer.depth->tileForWrite(tile, holders[1])),
          depthMask(layer.depthMask->tileForWrite(tile, holders[2])),
          material(layer.material->tileForWrite(tile, holders[3])),
          materialMask(layer.materialMask->tileForWrite(tile, holders[4])) {
        std::fill_n(depth, area.width * area.height, NoDepth);
    }

    std::array<TileHandle, 5> holders;
    RgbaPixel* colour;
    std::uint32_t* depth;
    std::uint8_t* depthMask;
    std::uint16_t* material;
    std::uint8_t* materialMask;
};

template <class Put>
void forEachPixelOf(const CutoutTileEntry& entry, const TileArea& area, Put put) {
    for (int y = 0; y < area.height; ++y)
        for (int x = 0; x < area.width; ++x) {
            const std::size_t p = static_cast<std::size_t>(y) * area.width + x;
            if (entry.opacity * entry.coverage[p] != 0) put(p, area.x + x, area.y + y);
        }
}

DocumentLayer newLayer(std::uint32_t name, int blendType, float opacity, VumoDocument& document) {
    DocumentLayer layer;
    layer.name = Zuv::MessageText(name);
    layer.blendType = blendType;
    layer.opacity = opacity;
    layer.visible = document.showsCutouts;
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

// Lays cutouts into new layers. They blend with each other as with the picture: those that can be seen
// through need a layer for each that lies over another, the farthest in the lowest.
class CutoutsBaker {
public:
    explicit CutoutsBaker(VumoDocument& of)
        : document(of),
          isOpaque(of.cutoutDefaults.blendOpacity == 1),
          needsOne(isOpaque && of.cutoutDefaults.blendType == int(BlendType::Normal)) {}

    void bakeTile(int tile, const std::vector<CutoutTileEntry>& entries) {
        const TileArea area = document.tiles.area(tile);
        std::vector<BakedTile> tiles;
        const auto layer = [&](std::size_t i) -> BakedTile& {
            if (i == layers.size()) layers.push_back(newCutoutsLayer(document));
            if (i == tiles.size()) tiles.emplace_back(layers[i], tile, area);
            return tiles[i];
        };
        if (entries.size() == 1) return bakeAlone(layer(0), entries.front(), area);
        std::size_t p = 0;
        for (int y = area.y; y < area.y + area.height; ++y)
            for (int x = area.x; x < area.x + area.width; ++x, ++p) {
                sample(entries, p, x, y);
                for (std::size_t i = 0; i < samples.size(); ++i)
                    lay(layer(needsOne ? 0 : i), samples[samples.size() - 1 - i], p, x, y);
            }
    }

    std::vector<DocumentLayer> layers;

private:
    // Where only one cutout lies in the tile, its pixels are taken as they are.
    static void bakeAlone(BakedTile& to, const CutoutTileEntry& entry, const TileArea& area) {
        const FloatingCutoutData& data = entry.cutout->data();
        forEachPixelOf(entry, area, [&](std::size_t p, int x, int y) {
            to.colour[p] = entry.pixel(p);
            to.depth[p] = data.depthAt(x, y);
            to.material[p] = data.materialAt(x, y);
            to.depthMask[p] = to.materialMask[p] = to.colour[p].alpha;
        });
    }

    // What lies at the pixel, without what something opaque in front of it hides.
    void sample(const std::vector<CutoutTileEntry>& entries, std::size_t p, int x, int y) {
        samples.clear();
        std::uint32_t front = NoDepth;  // the nearest opaque thing so far
        for (const CutoutTileEntry& entry : entries) {
            const RgbaPixel paint = entry.pixel(p);
            if (paint.alpha == 0) continue;
            const FloatingCutoutData& data = entry.cutout->data();
            const std::uint32_t depth = data.depthAt(x, y);
            if (LiesBehind(depth, front, document.depthTolerance)) continue;
            samples.add({depth, entry.cutout->order(), data.materialAt(x, y), paint});
            if (isOpaque && paint.alpha == 255 && depth < front) front = depth;
        }
    }

    static void lay(BakedTile& to, const CutoutSample& sample, std::size_t p, int x, int y) {
        const std::uint8_t alpha = sample.pixel.alpha;
        BlendRgbaRow(to.colour + p, &sample.pixel, 0, 1, 0, 1, x, y);
        if (alpha >= FullMask || to.depthMask[p] < alpha) to.depth[p] = sample.depth, to.depthMask[p] = alpha;
        if (alpha >= FullMask || to.materialMask[p] < alpha)
            to.material[p] = sample.material, to.materialMask[p] = alpha;
    }

    VumoDocument& document;
    const bool isOpaque, needsOne;
    CutoutSamples samples;
};

void bakeShadow(RgbaBitmap& colour, int tile, const std::vector<float>& shadow, RgbPixel c) {
    TileHandle holder;
    RgbaPixel* pixels = colour.tileForWrite(tile, holder);
    for (std::size_t p = 0; p < shadow.size(); ++p)
        if (shadow[p] != 0) pixels[p] = {c.red, c.green, c.blue, ShadowAlpha(shadow[p])};
}

// Whether the shadow lies on one of the cutouts.
bool fallsOn(const std::vector<float>& shadow, const std::vector<CutoutTileEntry>& cutouts) {
    for (const CutoutTileEntry& cutout : cutouts)
        for (std::size_t p = 0; p < shadow.size(); ++p)
            if (shadow[p] != 0 && cutout.coverage[p] != 0) return true;
    return false;
}

// Between the cutouts that are baked and those that stay.
struct ShadowsBetween {
    bool onOthers = false, onBaked = false;
};

void insert(VumoDocument& document, int at, const std::vector<DocumentLayer>& layers) {
    {
        const Zuv::ExclusiveInterlock changing(document.layerInterlock);
        document.layers.insert(document.layers.begin() + at, layers.begin(), layers.end());
        if (document.currentLayer >= at) document.currentLayer += int(layers.size());
    }
    for (const DocumentLayer& layer : layers)
        for (int t = 0; t < layer.colour->slotCount(); ++t)
            if (!layer.colour->isEmptyTile(t)) document.markTileDirty(t);
}

// ---- Into the current layer

// Whether both have colour at some pixel.
bool meet(const DocumentLayer& a, const DocumentLayer& b) {
    for (int t = 0; a.colour && b.colour && t < a.colour->slotCount(); ++t) {
        const LayerTile one(a, t), other(b, t);
        if (!one.colour || !other.colour) continue;
        const TileArea area = a.colour->geometry().area(t);
        for (int p = 0; p < area.width * area.height; ++p)
            if (one.colour[p].alpha != 0 && other.colour[p].alpha != 0) return true;
    }
    return false;
}

// Whether the picture stays as it is when the new layers, which belong at that place, become part of the
// current one. Nothing between may cover them, or be covered. One layer blends all it holds in the same way;
// under the lowest there is nothing to blend with.
bool canFold(VumoDocument& document, int at, const std::vector<DocumentLayer>& baked,
             const ShadowsBetween& shadows) {
    const DocumentLayer* const target = document.currentLayerRecord();
    constexpr int normal = int(BlendType::Normal);
    if (!target || !target->visible || target->blendType != normal || target->opacity != 1) return false;
    const int current = document.currentLayer;
    if (current > 0 && document.cutoutDefaults.blendType != normal) return false;
    const bool isAbove = current >= at;
    if (isAbove ? shadows.onBaked : shadows.onOthers) return false;
    for (int i = isAbove ? at : current + 1; i < (isAbove ? current : at); ++i) {
        const DocumentLayer& between = document.layers[std::size_t(i)];
        if (between.visible &&
            std::ranges::any_of(baked, [&](const DocumentLayer& layer) { return meet(layer, between); }))
            return false;
    }
    return true;
}

// A layer has one depth for each pixel: that of a cutout which is hidden there would hide the current layer's
// paint with it.
void leaveOutUnderPaint(DocumentLayer& baked, const VumoDocument& document, int at) {
    const DocumentLayer& current = document.layers[std::size_t(document.currentLayer)];
    for (int t = 0; baked.depth && t < baked.colour->slotCount(); ++t) {
        const LayerTile paint(current, t);
        if (baked.colour->isEmptyTile(t) || !paint.colour) continue;
        std::vector<LayerTile> below;
        for (int i = 0; i < at; ++i)
            if (const DocumentLayer& layer = document.layers[std::size_t(i)]; layer.visible)
                below.emplace_back(layer, t);
        TileHandle colourTile, depthMaskTile, materialMaskTile, depthTile;
        RgbaPixel* const colour = baked.colour->tileForWrite(t, colourTile);
        std::uint8_t* const depthMask = baked.depthMask->tileForWrite(t, depthMaskTile);
        std::uint8_t* const materialMask = baked.materialMask->tileForWrite(t, materialMaskTile);
        const std::uint32_t* const depth = baked.depth->tileForRead(t, depthTile);
        const TileArea area = document.tiles.area(t);
        for (int p = 0; p < area.width * area.height; ++p) {
            if (paint.colour[p].alpha == 0 || (paint.depth && paint.depthMask[p] != 0)) continue;
            if (std::ranges::any_of(below, [&](const LayerTile& layer) {
                    return layer.depth && layer.depthMask[p] >= FullMask &&
                           LiesBehind(depth[p], layer.depth[p], document.depthTolerance);
                }))
                colour[p] = {}, depthMask[p] = materialMask[p] = 0;
        }
    }
}

void foldIntoCurrentLayer(VumoDocument& document, int first, int count) {
    std::set<unsigned> chosen = {static_cast<unsigned>(document.currentLayer)};
    for (int i = first; i < first + count; ++i) chosen.insert(static_cast<unsigned>(i));

    DocumentLayer& current = document.layers[std::size_t(document.currentLayer)];
    const DocumentLayer merged = MergeLayers(document, chosen, false);
    const Zuv::ExclusiveInterlock changing(document.layerInterlock);
    current.colour = merged.colour;
    current.depth = merged.depth;
    current.depthMask = merged.depthMask;
    current.material = merged.material;
    current.materialMask = merged.materialMask;
    current.changed = true;
    document.layers.erase(document.layers.begin() + first, document.layers.begin() + first + count);
    if (document.currentLayer >= first) document.currentLayer -= count;
}

}  // namespace

int BakeCutouts(VumoDocument& document, bool fold, bool onTop) {
    if (!document.floatingCutouts) return 0;
    CutoutSet cutouts, others;
    document.floatingCutouts->markedCutouts(0, cutouts);
    document.floatingCutouts->visibleCutouts(others);
    for (const auto& cutout : cutouts) others.erase(cutout);

    CutoutsBaker baker(document);
    std::optional<DocumentLayer> shadowLayer;
    ShadowsBetween shadows;
    for (int t = 0; t < document.tiles.tileCount(); ++t) {
        const CutoutTile tile(cutouts, document.tiles, t), rest(others, document.tiles, t);
        shadows.onOthers = shadows.onOthers || fallsOn(tile.shadow, rest.entries);
        shadows.onBaked = shadows.onBaked || fallsOn(rest.shadow, tile.entries);
        if (!tile.entries.empty()) baker.bakeTile(t, tile.entries);
        if (!tile.shadow.empty()) {
            if (!shadowLayer) {
                const CutoutDefaults& defaults = document.cutoutDefaults;
                shadowLayer = newLayer(ShadowLayerName, static_cast<int>(BlendType::Multiply),
                                       defaults.shadowStrength * defaults.blendOpacity, document);
            }
            bakeShadow(*shadowLayer->colour, t, tile.shadow, document.cutoutDefaults.shadowColour);
        }
    }
    std::vector<DocumentLayer>& baked = baker.layers;
    if (shadowLayer) baked.push_back(*shadowLayer);
    const int count = int(document.layers.size()), made = int(baked.size());
    const int at = onTop ? count : std::clamp(document.cutoutLayerPosition, 0, count);
    const bool folds = fold && made > 0 && document.showsCutouts && canFold(document, at, baked, shadows);
    if (folds)
        for (DocumentLayer& layer : baked) leaveOutUnderPaint(layer, document, at);
    insert(document, at, baked);
    if (folds)
        foldIntoCurrentLayer(document, at, made);
    else if (!onTop)  // under what lies on other cutouts alone
        document.cutoutLayerPosition = at + made - (shadows.onOthers ? 1 : 0);
    if (!document.currentLayerRecord()) document.currentLayer = int(document.layers.size()) - 1;

    document.floatingCutouts->deleteMarked(true);
    RefreshLayerManager();
    return 0;
}
