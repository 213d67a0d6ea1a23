#include "tvlmain/compositing/cutoutlayers.h"

#include <algorithm>

#include "tvlmain/compositing/cutouttile.h"
#include "tvlmain/compositing/layertile.h"
#include "tvlmain/document/document.h"
#include "zuvcore/rounding.h"

namespace {

// What the layers below the cutouts hide of them in one tile.
class LayersBefore {
public:
    LayersBefore(VumoDocument& document, int tile) : tolerance(document.depthTolerance) {
        const Zuv::SharedInterlock reading(document.layerInterlock);
        const int below = std::min(document.cutoutLayerPosition, int(document.layers.size()));
        for (int i = 0; i < below; ++i)
            if (const DocumentLayer& layer = document.layers[std::size_t(i)];
                layer.visible && layer.blendType == int(BlendType::Normal))
                layers.emplace_back(layer, tile);
        std::erase_if(layers, [](const LayerTile& layer) { return !layer.depth || !layer.colour; });
    }
    // How much shows of what lies there at that depth.
    float share(std::size_t p, std::uint32_t depth) const {
        float shown = 1;
        for (const LayerTile& layer : layers)
            if (layer.depthMask[p] >= FullMask && LiesBehind(depth, layer.depth[p], tolerance))
                shown *= 1 - layer.opacity * float(layer.colour[p].alpha) / 255;
        return shown;
    }

private:
    const std::uint32_t tolerance;
    std::vector<LayerTile> layers;
};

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

        const LayersBefore before(document, t);
        TileHandle colourHolder, coverageHolder;
        RgbaPixel* const pixels = colour.tileForWrite(t, colourHolder);
        std::uint8_t* const alphas = coverage.tileForWrite(t, coverageHolder);
        forEachPixel(document.tiles.area(t), [&](std::size_t p, int x, int y) {
            samples.clear();
            for (const CutoutTileEntry& entry : tile.entries) {
                RgbaPixel paint = entry.pixel(p);
                if (paint.alpha == 0) continue;
                const std::uint32_t depth = entry.cutout->data().depthAt(x, y);
                paint.alpha = Zuv::RoundToByte(float(paint.alpha) * before.share(p, depth));
                if (paint.alpha != 0) samples.add({depth, entry.cutout->order(), 0, paint});
            }
            for (std::size_t i = samples.size(); i-- > 0;)
                BlendRgbaRow(pixels + p, &samples[i].pixel, int(BlendType::Normal), 1, 0, 1, x, y);
            alphas[p] = pixels[p].alpha;
        });
    }
    colour.releaseZeroTiles();  // where everything was hidden
    coverage.releaseZeroTiles();
}

Zuv::Handle<ByteAlphaBitmap> RenderCutoutCoverage(VumoDocument& document, const CFloatingCutoutItem& cutout,
                                                  const CutoutSet& under, const Zuv::IntExtent& region) {
    const auto shown = Zuv::MakeHandle<ByteAlphaBitmap>(document);
    const FloatingCutoutData& data = cutout.data();
    const auto covered = data.coverage();
    for (const int t : tilesIn(document, region)) {
        if (!covered || covered->isEmptyTile(t)) continue;
        const LayersBefore before(document, t);
        const std::vector<CutoutTileEntry> others = CutoutsInTile(under, t);
        TileHandle coveredHolder, shownHolder;
        const float* const coverage = covered->tileForRead(t, coveredHolder);
        std::uint8_t* const alphas = shown->tileForWrite(t, shownHolder);
        forEachPixel(document.tiles.area(t), [&](std::size_t p, int x, int y) {
            if (coverage[p] == 0) return;
            const std::uint32_t depth = data.depthAt(x, y);
            float share = before.share(p, depth);
            for (const CutoutTileEntry& other : others) {
                const std::uint8_t alpha = other.alpha(p);
                if (alpha == 0) continue;
                const std::uint32_t its = other.cutout->data().depthAt(x, y);
                if (its < depth || (its == depth && other.cutout->order() > cutout.order()))
                    share *= 1 - float(alpha) / 255;
            }
            alphas[p] = Zuv::RoundToByte(coverage[p] * share * 255);
        });
    }
    shown->releaseZeroTiles();
    return shown;
}
