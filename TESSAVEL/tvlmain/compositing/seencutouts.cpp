/*
 * Sorts the cutouts at a pixel into those that the layers let through and those that they hide,
 * with the paint of nearer layers already laid over the seen ones. The constructor gathers the
 * visible layers below the cutouts once for the tile; at() then has look() judge each cutout
 * there. Its result lives in one member, which the next call overwrites.
 */
#include "tvlmain/compositing/seencutouts.h"

#include <algorithm>
#include <utility>

#include "tvlmain/document/document.h"

SeenCutouts::SeenCutouts(const VumoDocument& document, int tile, std::vector<CutoutTileEntry> cutouts)
    : entries(std::move(cutouts)), tolerance(document) {
    const Zuv::SharedInterlock reading(document.layerInterlock);
    const int below = std::min(document.cutoutLayerPosition, int(document.layers.size()));
    for (int i = 0; i < below; ++i)
        if (const DocumentLayer& layer = document.layers[std::size_t(i)]; layer.visible)
            layers.emplace_back(layer, tile);
}

const SeenCutouts::AtPixel& SeenCutouts::at(std::size_t p, int x, int y) {
    here.seen.clear();
    here.hidden.clear();
    for (const CutoutTileEntry& entry : entries) {
        if (entry.coverage[p] == 0) continue;
        SeenCutout cutout{entry.cutout->data().depthAt(x, y), entry.pixel(p), &entry};
        if (cutout.pixel.alpha == 0) continue;
        AddByDepth(look(cutout, p, x, y) ? here.seen : here.hidden, cutout, tolerance);
    }
    return here;
}

// Lays what the layers have before the cutout over its colour. False where that hides it.
bool SeenCutouts::look(SeenCutout& cutout, std::size_t p, int x, int y) const {
    RgbaPixel result{cutout.pixel.red, cutout.pixel.green, cutout.pixel.blue, 255};
    std::uint32_t nearest = NoDepth;
    bool isBehind = false;
    for (const LayerTile& layer : layers) {
        if (layer.depth) {
            // A layer point behind a nearer one is skipped whole, so its paint can't tint the
            // cutout either.
            if (layer.depthMask[p] != 0 && LiesBehind(layer.depth[p], nearest, tolerance)) continue;
            if (layer.depthMask[p] >= FullMask) nearest = std::min(nearest, layer.depth[p]);
            isBehind = isBehind || LiesBehind(cutout.depth, nearest, tolerance);
        }
        if (!isBehind || !layer.colour) continue;
        if (layer.covers(p)) return false;
        BlendRgbaRow(&result, layer.colour + p, layer.blendType, layer.opacity, 0, 1, x, y);
    }
    // The blending starts from an opaque colour; the cutout's own alpha returns only here.
    result.alpha = cutout.pixel.alpha;
    cutout.pixel = result;
    cutout.isBehind = isBehind;
    return true;
}
