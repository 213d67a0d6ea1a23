#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <vector>

#include "tvlmain/compositing/compositing.h"
#include "tvlmain/compositing/cutouttile.h"
#include "tvlmain/compositing/layertile.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/rounding.h"

namespace {

enum TileState : std::uint8_t { UpToDate = 0, Outdated = 1, UnderWay = 2 };

constexpr int WidestTile = 256;

// Composes one tile: starts from nothing and takes layers and cutouts from the bottom up.
class TileComposer {
public:
    TileComposer(VumoDocument& document, int tile)
        : area(document.tiles.area(tile)),
          tolerance(document.depthTolerance),
          cubeFace(document.isCubeMap() ? document.height() : 0),
          defaults(CurrentCutoutDefaults()),
          planes{*document.compositeColour, *document.compositeDepth, *document.compositeMaterial},
          index(tile) {
        planes.colour.clearTile(tile);
        planes.material.clearTile(tile);
        colour = planes.colour.tileForWrite(tile, colourTile);
        depth = static_cast<std::uint32_t*>(planes.depth.tileForOverwrite(tile, depthTile));
        material = planes.material.tileForWrite(tile, materialTile);
        std::fill_n(depth, area.width * area.height, NoDepth);
    }

    void compose(std::span<const LayerTile> below, const CutoutTile& cutouts,
                 std::span<const LayerTile> above) {
        if (cutouts.entries.empty()) {
            for (const LayerTile& layer : below) addLayer(layer);
        } else {
            const bool one = cutouts.entries.size() == 1;
            for (int y = 0; y < area.height; ++y)
                for (int x = 0; x < area.width; ++x)
                    one ? addWithCutout(below, cutouts.entries.front(), x, y)
                        : addWithCutouts(below, cutouts.entries, x, y);
        }
        if (!cutouts.shadow.empty()) addShadow(cutouts.shadow);
        for (const LayerTile& layer : above) addLayer(layer);
    }

    // Whether the document still holds what was written here.
    bool isCurrent() const {
        return planes.colour.tileAt(index) == colourTile && planes.depth.tileAt(index) == depthTile &&
               planes.material.tileAt(index) == materialTile;
    }

private:
    std::size_t at(int x, int y) const { return static_cast<std::size_t>(y) * area.width + x; }

    void addLayer(const LayerTile& layer) {
        std::array<RgbaPixel, WidestTile> seen;  // the row without what is hidden
        for (int y = 0; y < area.height; ++y) {
            const std::size_t row = at(0, y);
            const RgbaPixel* paint = layer.colour ? layer.colour + row : nullptr;
            if (layer.depth || layer.material) {
                for (int x = 0; x < area.width; ++x) {
                    const bool hidden = !addDepthAndMaterial(layer, row + x);
                    if (layer.colour && layer.depth) seen[x] = hidden ? RgbaPixel{} : paint[x];
                }
                if (layer.colour && layer.depth) paint = seen.data();
            }
            if (paint)
                BlendRgbaRow(colour + row, paint, layer.blendType, layer.opacity, 0, area.width, area.x,
                             area.y + y, cubeFace);
        }
    }

    // False when the layer's pixel is hidden and so writes nothing.
    bool addDepthAndMaterial(const LayerTile& layer, std::size_t p) {
        if (layer.depth) {
            if (layer.depthMask[p] != 0 && LiesBehind(layer.depth[p], depth[p], tolerance)) return false;
            if (layer.depthMask[p] >= FullMask) depth[p] = std::min(depth[p], layer.depth[p]);
        }
        addMaterial(layer, p);
        return true;
    }

    void addMaterial(const LayerTile& layer, std::size_t p) {
        if (layer.material && layer.materialMask[p] >= FullMask) material[p] = layer.material[p];
    }

    void blendPixel(const RgbaPixel& paint, int blendType, float opacity, int x, int y) {
        BlendRgbaRow(colour + at(x, y), &paint, blendType, opacity, 0, 1, area.x + x, area.y + y, cubeFace);
    }

    void addColour(const LayerTile& layer, int x, int y) {
        if (layer.colour) blendPixel(layer.colour[at(x, y)], layer.blendType, layer.opacity, x, y);
    }

    void addCutout(RgbaPixel paint, std::uint16_t ofMaterial, int x, int y) {
        blendPixel(paint, defaults.blendType, defaults.blendOpacity, x, y);
        if (paint.alpha >= FullMask) material[at(x, y)] = ofMaterial;
    }

    // One cutout takes the short way: it is laid when the first layer before it comes, or at the end.
    void addWithCutout(std::span<const LayerTile> below, const CutoutTileEntry& entry, int x, int y) {
        const std::size_t p = at(x, y);
        const RgbaPixel paint = entry.pixel(p);
        if (paint.alpha == 0) {
            for (const LayerTile& layer : below)
                if (addDepthAndMaterial(layer, p)) addColour(layer, x, y);
            return;
        }
        const FloatingCutoutData& data = entry.cutout->data();
        const std::uint32_t own = data.depthAt(area.x + x, area.y + y);
        const std::uint16_t ownMaterial = data.materialAt(area.x + x, area.y + y);
        for (const LayerTile& layer : below) {
            if (layer.depth) {
                if (layer.depthMask[p] != 0 && layer.depth[p] > depth[p]) continue;
                if (layer.depthMask[p] >= FullMask) {
                    if (!LiesBehind(own, depth[p], tolerance) && LiesBehind(own, layer.depth[p], tolerance))
                        addCutout(paint, ownMaterial, x, y);
                    depth[p] = layer.depth[p];
                }
            }
            addMaterial(layer, p);
            addColour(layer, x, y);
        }
        if (LiesBehind(own, depth[p], tolerance)) return;
        addCutout(paint, ownMaterial, x, y);
        if (paint.alpha >= FullMask) depth[p] = std::min(depth[p], own);
    }

    // Several are laid from the farthest to the nearest, in between the layers.
    void addWithCutouts(std::span<const LayerTile> below, std::span<const CutoutTileEntry> entries, int x,
                        int y) {
        const std::size_t p = at(x, y);
        collectSamples(below, entries, x, y);
        std::size_t left = samples.size();
        const auto layNext = [&](bool raisesDepth) {
            const CutoutSample& sample = samples[--left];
            if (LiesBehind(sample.depth, depth[p], tolerance)) return;
            addCutout(sample.pixel, sample.material, x, y);
            if (raisesDepth && sample.pixel.alpha >= FullMask) depth[p] = std::min(depth[p], sample.depth);
        };
        for (const LayerTile& layer : below) {
            if (layer.depth) {
                if (layer.depthMask[p] != 0 && LiesBehind(layer.depth[p], depth[p], tolerance)) continue;
                if (layer.depthMask[p] >= FullMask && layer.depth[p] < depth[p]) {
                    while (left > 0 && LiesBehind(samples[left - 1].depth, layer.depth[p], tolerance))
                        layNext(false);
                    depth[p] = layer.depth[p];
                }
            }
            addMaterial(layer, p);
            addColour(layer, x, y);
        }
        while (left > 0) layNext(true);
    }

    // Leaves out what something opaque hides anyway.
    void collectSamples(std::span<const LayerTile> below, std::span<const CutoutTileEntry> entries, int x,
                        int y) {
        const std::size_t p = at(x, y);
        samples.clear();
        std::uint32_t front = depth[p];
        for (const LayerTile& layer : below)
            if (layer.depth && layer.depthMask[p] >= FullMask && layer.covers(p))
                front = std::min(front, layer.depth[p]);
        for (const CutoutTileEntry& entry : entries) {
            const RgbaPixel paint = entry.pixel(p);
            if (paint.alpha == 0) continue;
            const FloatingCutoutData& data = entry.cutout->data();
            const std::uint32_t own = data.depthAt(area.x + x, area.y + y);
            if (LiesBehind(own, front, tolerance)) continue;
            samples.add({own, entry.cutout->order(), data.materialAt(area.x + x, area.y + y), paint});
            if (defaults.blendOpacity == 1.0f && paint.alpha == 255 && LiesBehind(front, own, tolerance))
                front = own;
        }
    }

    void addShadow(std::span<const float> shadow) {
        const float strength = defaults.shadowStrength * defaults.blendOpacity;
        const auto darkened = [](std::uint8_t c, std::uint8_t towards, float share) {
            return Zuv::RoundToByte(c * ((static_cast<float>(towards) / 255 - 1) * share + 1));
        };
        const RgbPixel& towards = defaults.shadowColour;
        for (std::size_t p = 0; p < shadow.size(); ++p) {
            if (shadow[p] == 0) continue;
            RgbaPixel& c = colour[p];
            const float share = shadow[p] * strength;
            c = {darkened(c.red, towards.red, share), darkened(c.green, towards.green, share),
                 darkened(c.blue, towards.blue, share), c.alpha};
        }
    }

    const TileArea area;
    const std::uint32_t tolerance;
    const int cubeFace;  // the size of a cube map's faces, else 0
    const CutoutDefaults& defaults;
    struct {
        RgbaBitmap& colour;
        ZBitmap& depth;
        MatBitmap& material;
    } planes;
    const int index;
    TileHandle colourTile, depthTile, materialTile;
    RgbaPixel* colour;
    std::uint32_t* depth;
    std::uint16_t* material;
    CutoutSamples samples;
};

CutoutSet shownCutouts(VumoDocument& document) {
    CutoutSet cutouts;
    if (!document.showsCutouts) return cutouts;
    if (document.floatingCutouts) document.floatingCutouts->visibleCutouts(cutouts);
    const auto placing = CurrentCutoutItem();
    if (placing && placing->isVisible() && placing->data().document() == &document) cutouts.insert(placing);
    return cutouts;
}

}  // namespace

void FlattenDocumentLayers(VumoDocument& document, int tile) {
    // While a document is read again its windows may be drawn, and it has nothing to show yet.
    if (!document.compositeColour || !document.compositeDepth || !document.compositeMaterial) return;
    for (;;) {
        std::vector<LayerTile> layers;
        std::size_t below = 0;  // how many of them lie under the cutouts
        CutoutSet cutouts;
        std::optional<TileComposer> composer;
        {
            const Zuv::ExclusiveInterlock flags(document.tileFlagInterlock);
            if (tile < 0 || tile >= document.tiles.tileCount() || document.tileFlags[tile] == UpToDate)
                return;
            {
                const Zuv::SharedInterlock reading(document.layerInterlock);
                for (int i = 0; i < static_cast<int>(document.layers.size()); ++i) {
                    if (!document.layers[i].visible) continue;
                    LayerTile layer(document.layers[i], tile);
                    if (layer.isEmpty()) continue;
                    layers.push_back(std::move(layer));
                    if (i < document.cutoutLayerPosition) ++below;
                }
            }
            cutouts = shownCutouts(document);
            LoadCutoutDefaults();
            composer.emplace(document, tile);
            document.tileFlags[tile] = UnderWay;
        }
        const std::span all(layers);
        composer->compose(all.first(below), CutoutTile(cutouts, document.tiles, tile), all.subspan(below));

        // Whoever marked the tile or changed its planes meanwhile wants it composed again.
        const Zuv::ExclusiveInterlock flags(document.tileFlagInterlock);
        if (document.tileFlags[tile] == UnderWay && composer->isCurrent()) {
            document.tileFlags[tile] = UpToDate;
            return;
        }
    }
}

void MatchLayerSeams(VumoDocument& document, TileBitmap& plane) {
    const UndoBitmap before(plane);
    plane.copyCubeFaceEdges(document.height());
    for (int tile = 0; tile < plane.slotCount(); ++tile)
        if (!(plane.tileAt(tile) == before.tileAt(tile))) document.markTileDirty(tile);
}
