/*
 * Merges a stack of layers into one, on a white ground if flattened. MergeLayers copies the chosen
 * layers and hands them to MergeLayerStack, which feeds the visible ones that hold planes to a
 * LayerMerger. The first of them starts the result, and later ones are merged into it tile by
 * tile. Where both have depth in a tile, it is settled first which pixels are hidden, and only
 * then is the colour blended. Layers must come lowest first, as each is laid over what was added
 * before.
 */
#include <algorithm>
#include <vector>

#include "tvlmain/compositing/compositing.h"
#include "tvlmain/compositing/depthtolerance.h"
#include "tvlmain/compositing/layertile.h"
#include "tvlmain/document/document.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/rounding.h"

namespace {

// With a factor of 0.5, an alpha of 200 becomes 100. A factor of 1 returns before the tile is
// opened for writing, so a tile that addColour has just shared stays shared.
void scaleTileAlpha(RgbaBitmap& bitmap, int tile, float factor) {
    if (factor == 1.0f) return;
    TileHandle holder;
    RgbaPixel* pixels = bitmap.tileForWrite(tile, holder);
    const TileArea area = bitmap.geometry().area(tile);
    for (int p = 0; p < area.width * area.height; ++p)
        pixels[p].alpha = Zuv::RoundToByte(pixels[p].alpha * factor);
}

void blendTile(const VumoDocument& document, const TileArea& area, RgbaPixel* under, const RgbaPixel* source,
               int blendType, float opacity) {
    const int cubeFace = document.isCubeMap() ? document.height() : 0;
    for (int y = 0; y < area.height; ++y) {
        const std::size_t row = static_cast<std::size_t>(y) * area.width;
        // The pixels are counted from the start of the tile, but the place is given in the
        // document: row 3 of a tile with area.y 64 is row 67.
        BlendRgbaRow(under + row, source + row, blendType, opacity, 0, area.width, area.x, area.y + y,
                     cubeFace);
    }
}

template <class Plane>
Zuv::Handle<Plane> copied(const Zuv::Handle<Plane>& plane, const VumoDocument& document) {
    if (!plane) return {};
    auto copy = Zuv::MakeHandle<Plane>(document);
    copy->shareAllTiles(*plane, true);
    return copy;
}

// A full mask counts as little as it can, so that that of any later layer beats it.
int beatable(std::uint8_t mask) { return std::min<int>(mask, FullMask - 1); }

// Each layer's opacity goes into the pixels, and so does Dissolve unless the result itself has
// that type.
class LayerMerger {
public:
    LayerMerger(VumoDocument& of, int blendType) : document(of), tolerance(of) {
        // Must be set before the first add, because addColour compares each layer's type with it.
        result.blendType = blendType;
    }

    void add(const DocumentLayer& layer) {
        if (started)
            merge(layer);
        else
            start(layer);
        started = true;
    }

    DocumentLayer result;

private:
    // The colour goes through addColour instead of being copied like the other planes, so that
    // opacity and Dissolve also take effect on the lowest layer.
    void start(const DocumentLayer& layer) {
        if (layer.colour) result.colour = Zuv::MakeHandle<RgbaBitmap>(document);
        for (int t = 0; layer.colour && t < result.colour->slotCount(); ++t)
            if (!layer.colour->isEmptyTile(t)) addColour(layer, t, {});
        result.depth = copied(layer.depth, document);
        result.depthMask = copied(layer.depthMask, document);
        result.material = copied(layer.material, document);
        result.materialMask = copied(layer.materialMask, document);
    }

    void merge(const DocumentLayer& layer) {
        if (layer.colour && !result.colour) result.colour = Zuv::MakeHandle<RgbaBitmap>(document);
        // Depth and its mask count only together, so both are made anew unless both are there.
        if (layer.depth && !(result.depth && result.depthMask)) {
            result.depth = Zuv::MakeHandle<ZBitmap>(document);
            result.depthMask = Zuv::MakeHandle<ByteAlphaBitmap>(document);
        }
        if (layer.material && !(result.material && result.materialMask)) {
            result.material = Zuv::MakeHandle<MatBitmap>(document);
            result.materialMask = Zuv::MakeHandle<ByteAlphaBitmap>(document);
        }
        for (int t = 0; t < document.tiles.tileCount(); ++t) {
            const LayerTile tile(layer, t);
            if (!tile.isEmpty()) mergeTile(layer, tile, t);
        }
    }

    void mergeTile(const DocumentLayer& layer, const LayerTile& tile, int t) {
        const bool bothDepth = tile.depth && LayerTile::hasContent(result.depth, t) &&
                               LayerTile::hasContent(result.depthMask, t);
        std::vector<RgbaPixel> seen;  // the layer's colour without what is hidden; empty when all is seen
        // Pixels can hide one another only where both sides have masked depth. That case handles
        // the material as well, since a hidden pixel mustn't leave its own.
        if (bothDepth) {
            seen = mergeByDepth(tile, t);
        } else {
            if (tile.depth) {
                result.depth->shareTile(*layer.depth, t);
                result.depthMask->shareTile(*layer.depthMask, t);
            }
            if (tile.material) mergeMaterial(layer, tile, t);
        }
        if (tile.colour) addColour(layer, t, seen);
    }

    // What is seen of the layer may come as pixels of its own.
    void addColour(const DocumentLayer& layer, int t, const std::vector<RgbaPixel>& seen) {
        TileHandle holder, layerHolder;
        // Over nothing, the other types show the paint as it is.
        const bool dissolves =
            layer.blendType == int(BlendType::Dissolve) && result.blendType != layer.blendType;
        // Over nothing, the paint can be taken as it is with the opacity multiplied into its
        // alpha. Dissolve has to be blended even there, unless the result keeps that type.
        if (!result.colour->isEmptyTile(t) || dissolves) {
            const RgbaPixel* const paint =
                seen.empty() ? layer.colour->tileForRead(t, layerHolder) : seen.data();
            blendTile(document, document.tiles.area(t), result.colour->tileForWrite(t, holder), paint,
                      layer.blendType, layer.opacity);
            return;
        }
        if (seen.empty())
            result.colour->shareTile(*layer.colour, t);
        else
            std::copy(seen.begin(), seen.end(), result.colour->tileForWrite(t, holder));
        // Lets go of the tile before scaleTileAlpha opens it with a holder of its own.
        holder = nullptr;
        scaleTileAlpha(*result.colour, t, layer.opacity);
    }

    // Writes depth and material straight into the result and returns the layer's colour with the
    // hidden pixels made transparent, or nothing if none had to be. Both depth planes of the
    // result must have content in this tile, and its material planes must exist if the layer has
    // material here.
    std::vector<RgbaPixel> mergeByDepth(const LayerTile& tile, int t) {
        TileHandle depthHolder, depthMaskHolder, materialHolder, materialMaskHolder;
        std::uint32_t* depth = result.depth->tileForWrite(t, depthHolder);
        std::uint8_t* depthMask = result.depthMask->tileForWrite(t, depthMaskHolder);
        std::uint16_t* material = nullptr;
        std::uint8_t* materialMask = nullptr;
        if (tile.material) {
            material = result.material->tileForWrite(t, materialHolder);
            materialMask = result.materialMask->tileForWrite(t, materialMaskHolder);
        }
        const TileArea area = document.tiles.area(t);
        const std::size_t pixels = static_cast<std::size_t>(area.width) * area.height;
        std::vector<RgbaPixel> seen;
        for (std::size_t p = 0; p < pixels; ++p) {
            const std::uint8_t mask = tile.depthMask[p];
            // Hidden means farther than a fully masked depth by more than the tolerance. A pixel
            // that is farther by less still shows its colour and may leave its material.
            if (mask != 0 && depthMask[p] >= FullMask && LiesBehind(tile.depth[p], depth[p], tolerance)) {
                if (!tile.colour) continue;
                if (seen.empty()) seen.assign(tile.colour, tile.colour + pixels);
                seen[p].alpha = 0;
                continue;
            }
            // A mask of 60 yields to 100 whatever the depths are, but not to 50. A full 200 counts
            // as 127, so 128 beats it, but then only a smaller depth is taken.
            if (beatable(depthMask[p]) < mask && (tile.depth[p] < depth[p] || depthMask[p] < FullMask)) {
                depth[p] = tile.depth[p];
                depthMask[p] = mask;
            }
            if (material && beatable(materialMask[p]) < tile.materialMask[p]) {
                material[p] = tile.material[p];
                materialMask[p] = tile.materialMask[p];
            }
        }
        return seen;
    }

    // Shares both tiles whole where the result has no masked material yet. Otherwise masks decide
    // pixel by pixel: 90 is kept against 70, while 200 counts as 127 and gives way to 128.
    void mergeMaterial(const DocumentLayer& layer, const LayerTile& tile, int t) {
        if (!LayerTile::hasContent(result.materialMask, t)) {
            result.material->shareTile(*layer.material, t);
            result.materialMask->shareTile(*layer.materialMask, t);
            return;
        }
        TileHandle materialHolder, maskHolder;
        std::uint16_t* material = result.material->tileForWrite(t, materialHolder);
        std::uint8_t* mask = result.materialMask->tileForWrite(t, maskHolder);
        const TileArea area = document.tiles.area(t);
        for (int p = 0; p < area.width * area.height; ++p) {
            if (beatable(mask[p]) >= tile.materialMask[p]) continue;
            material[p] = tile.material[p];
            mask[p] = tile.materialMask[p];
        }
    }

    VumoDocument& document;
    const DepthTolerance tolerance;
    bool started = false;
};

Zuv::Handle<RgbaBitmap> onWhite(const VumoDocument& document, const Zuv::Handle<RgbaBitmap>& source) {
    auto result = Zuv::MakeHandle<RgbaBitmap>(document);
    // Tiles where the source is empty, or all of them if it is null, become white, too.
    for (int t = 0; t < result->slotCount(); ++t) {
        const TileArea area = result->geometry().area(t);
        TileHandle holder, sourceHolder;
        RgbaPixel* const pixels = result->tileForWrite(t, holder);
        std::fill_n(pixels, area.width * area.height, RgbaPixel{255, 255, 255, 255});
        if (LayerTile::hasContent(source, t))
            blendTile(document, area, pixels, source->tileForRead(t, sourceHolder), int(BlendType::Normal),
                      1);
    }
    return result;
}

// Layers of one type act on what lies below them together as they do one by one.
int commonBlendType(const std::vector<DocumentLayer>& layers) {
    const DocumentLayer* first = nullptr;
    for (const DocumentLayer& layer : layers) {
        // Hidden layers and those without colour have no say. Types 3 and 3 give 3, but 3 and 5
        // give Normal.
        if (!layer.visible || !layer.colour) continue;
        if (!first) first = &layer;
        if (layer.blendType != first->blendType) return int(BlendType::Normal);
    }
    return first ? first->blendType : int(BlendType::Normal);
}

}  // namespace

DocumentLayer MergeLayers(VumoDocument& document, const std::set<unsigned>& chosen, bool flatten) {
    // Held until the merge is done, not just while the layers are copied. The set yields its
    // numbers in rising order, and those past the last layer are skipped.
    const Zuv::SharedInterlock reading(document.layerInterlock);
    std::vector<DocumentLayer> layers;
    for (const unsigned i : chosen)
        if (i < document.layers.size()) layers.push_back(document.layers[i]);
    return MergeLayerStack(document, layers, flatten);
}

DocumentLayer MergeLayerStack(VumoDocument& document, const std::vector<DocumentLayer>& layers,
                              bool flatten) {
    LayerMerger merger(document, flatten ? int(BlendType::Normal) : commonBlendType(layers));
    // If no layer is visible, flattening adds no ground and the result gets no planes.
    bool any = false;
    for (const DocumentLayer& layer : layers) {
        if (!layer.visible) continue;
        any = true;
        bool hasPlanes = false;
        layer.forEachPlane([&](const auto&) { hasPlanes = true; });
        if (hasPlanes) merger.add(layer);
    }
    // A white ground comes even under layers that hold nothing.
    if (flatten && any) merger.result.colour = onWhite(document, merger.result.colour);
    return merger.result;
}
