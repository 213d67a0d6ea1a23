#include "tvlmain/compositing/cutoutlayers.h"

#include <algorithm>

#include "tvlmain/compositing/cutouttile.h"
#include "tvlmain/compositing/layertile.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/document/document.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/rounding.h"

namespace {

// The layers below the cutouts in one tile.
class LayersBelow {
public:
    LayersBelow(VumoDocument& document, int tile) : tolerance(document.depthTolerance) {
        const Zuv::SharedInterlock reading(document.layerInterlock);
        const int below = std::min(document.cutoutLayerPosition, int(document.layers.size()));
        for (int i = 0; i < below; ++i)
            if (const DocumentLayer& layer = document.layers[std::size_t(i)]; layer.visible)
                layers.emplace_back(layer, tile);
    }

    // A cutout as it is to lie over all of them: what they have before it comes over its colour. Where that
    // hides it, it is clear.
    RgbaPixel seen(const RgbaPixel& cutout, std::uint32_t depth, std::size_t p, int x, int y) const {
        RgbaPixel result{cutout.red, cutout.green, cutout.blue, 255};
        std::uint32_t nearest = NoDepth;
        bool isBehind = false;
        for (const LayerTile& layer : layers) {
            if (layer.depth) {
                if (layer.depthMask[p] != 0 && LiesBehind(layer.depth[p], nearest, tolerance)) continue;
                if (layer.depthMask[p] >= FullMask) nearest = std::min(nearest, layer.depth[p]);
                isBehind = isBehind || LiesBehind(depth, nearest, tolerance);
            }
            if (!isBehind || !layer.colour) continue;
            if (layer.covers(p)) return {};
            BlendRgbaRow(&result, layer.colour + p, layer.blendType, layer.opacity, 0, 1, x, y);
        }
        return {result.red, result.green, result.blue, cutout.alpha};
    }

private:
    const std::uint32_t tolerance;
    std::vector<LayerTile> layers;
};

std::vector<CutoutTileEntry> faded(std::vector<CutoutTileEntry> entries, const VumoDocument& document) {
    for (CutoutTileEntry& entry : entries) entry.opacity *= OpacityOfCutouts(document).each;
    return entries;
}

// From the farthest to the nearest.
void layOver(RgbaPixel& pixel, const CutoutSamples& samples, int x, int y) {
    for (std::size_t i = samples.size(); i-- > 0;)
        BlendRgbaRow(&pixel, &samples[i].pixel, int(BlendType::Normal), 1, 0, 1, x, y);
}

std::vector<int> tilesIn(const VumoDocument& document, const Zuv::IntExtent& region) {
    std::vector<int> tiles;
    for (int tile = 0; tile < document.tiles.tileCount(); ++tile)
        if (!(document.tiles.extent(tile) & region).isEmpty()) tiles.push_back(tile);
    return tiles;
}

// put(p, x, y) for each pixel.
template <class Put>
void forEachPixel(const TileArea& area, Put put) {
    std::size_t p = 0;
    for (int y = area.y; y < area.y + area.height; ++y)
        for (int x = area.x; x < area.x + area.width; ++x) put(p++, x, y);
}

}  // namespace

CutoutsOpacity OpacityOfCutouts(const VumoDocument& document) {
    const CutoutDefaults& defaults = document.cutoutDefaults;
    if (defaults.blendType == int(BlendType::Normal)) return {.each = defaults.blendOpacity};
    return {.all = defaults.blendOpacity};
}

void RenderCutoutLayers(VumoDocument& document, RgbaBitmap& colour, ByteAlphaBitmap& coverage,
                        AlphaBitmap& shadow, const Zuv::IntExtent& region) {
    CutoutSet cutouts;
    if (document.floatingCutouts) document.floatingCutouts->visibleCutouts(cutouts);
    if (cutouts.empty()) return;

    CutoutSamples samples;
    for (const int t : tilesIn(document, region)) {
        const CutoutTile tile(cutouts, document.tiles, t);
        if (!tile.shadow.empty()) {
            TileHandle holder;
            std::ranges::copy(tile.shadow, shadow.tileForWrite(t, holder));
        }
        if (tile.entries.empty()) continue;

        const std::vector<CutoutTileEntry> entries = faded(tile.entries, document);
        const LayersBelow layers(document, t);
        TileHandle colourHolder, coverageHolder;
        RgbaPixel* const pixels = colour.tileForWrite(t, colourHolder);
        std::uint8_t* const alphas = coverage.tileForWrite(t, coverageHolder);
        forEachPixel(document.tiles.area(t), [&](std::size_t p, int x, int y) {
            samples.clear();
            for (const CutoutTileEntry& entry : entries) {
                if (entry.coverage[p] == 0) continue;
                const std::uint32_t depth = entry.cutout->data().depthAt(x, y);
                const RgbaPixel paint = layers.seen(entry.pixel(p), depth, p, x, y);
                if (paint.alpha != 0) samples.add({depth, entry.cutout->order(), 0, paint});
            }
            layOver(pixels[p], samples, x, y);
            alphas[p] = pixels[p].alpha;
        });
    }
    colour.releaseZeroTiles();  // where everything was hidden
    coverage.releaseZeroTiles();
}

Zuv::Handle<RgbaBitmap> RenderCutout(VumoDocument& document, const Zuv::Handle<CFloatingCutoutItem>& cutout,
                                     const CutoutSet& under, const Zuv::IntExtent& region) {
    const auto picture = Zuv::MakeHandle<RgbaBitmap>(document);
    CutoutSamples before;
    for (const int t : tilesIn(document, region)) {
        std::vector<CutoutTileEntry> own = CutoutsInTile({cutout}, t);
        if (own.empty()) continue;
        own.front().opacity = 1;
        const std::vector<CutoutTileEntry> others = faded(CutoutsInTile(under, t), document);
        const LayersBelow layers(document, t);
        TileHandle holder;
        RgbaPixel* const pixels = picture->tileForWrite(t, holder);
        forEachPixel(document.tiles.area(t), [&](std::size_t p, int x, int y) {
            if (own.front().coverage[p] == 0) return;
            const std::uint32_t depth = cutout->data().depthAt(x, y);
            const RgbaPixel paint = layers.seen(own.front().pixel(p), depth, p, x, y);
            if (paint.alpha == 0) return;
            before.clear();
            for (const CutoutTileEntry& other : others) {
                if (other.coverage[p] == 0) continue;
                const std::uint32_t its = other.cutout->data().depthAt(x, y);
                const int order = other.cutout->order();
                if (its > depth || (its == depth && order < cutout->order())) continue;
                const RgbaPixel over = layers.seen(other.pixel(p), its, p, x, y);
                if (over.alpha == 255) return;  // it is hidden
                before.add({its, order, 0, over});
            }
            RgbaPixel seen{paint.red, paint.green, paint.blue, 255};
            layOver(seen, before, x, y);
            pixels[p] = {seen.red, seen.green, seen.blue, paint.alpha};
        });
    }
    picture->releaseZeroTiles();
    return picture;
}
