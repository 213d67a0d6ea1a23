/*
 * Composes a tile's pixels from its visible layers and cutouts, from the bottom up. TileStack
 * gathers what the tile holds and splits the layers at the cutouts' position; TileComposer then
 * clears each row and lays the lower layers, the cutouts, their shadow and the upper layers into
 * it. Without cutouts whole rows are blended at once, else the lower layers go pixel by pixel, as
 * cutouts may belong between them. Both ways carry along the nearest depth so far, which decides
 * whether what comes next is hidden. Smaller depth codes are nearer.
 */
#include "tvlmain/compositing/tilecomposer.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/document/document.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/newerprocessors.h"

namespace {

// Sizes the row buffers on the stack below; a part wider than this would overrun them.
constexpr int WidestTile = 256;

// What a layer's pixels are, one by one: behind something that lies below the layer, or to be seen.
constexpr std::uint32_t Hidden = 0, Shown = ~Hidden;

// Tells which of them are shown, and brings the depth to the nearest so far.
FOR_NEWER_PROCESSORS void addDepthRow(std::uint32_t* __restrict depth, const std::uint32_t* __restrict own,
                                      const std::uint8_t* __restrict mask, const DepthTolerance tolerance,
                                      std::uint32_t* __restrict shown, int count) {
    for (int i = 0; i < count; ++i) {
        const std::uint32_t under = depth[i], code = own[i], strength = mask[i];
        // Joined with & instead of && so that the loop has no branches. The difference wraps round
        // when code is smaller, but code > under is false then. With 1000 below and a tolerance of
        // 200, a code of 1500 is hidden and one of 1100 is shown. A mask of 0 never hides a pixel.
        const bool isHidden = (strength != 0) & (code > under) & (code - under > tolerance.at(code));
        const std::uint32_t nearest = std::min(code, under);
        shown[i] = isHidden ? Hidden : Shown;
        // Only a full mask brings the depth nearer: a half masked pixel can be hidden but hides
        // nothing itself.
        depth[i] = !isHidden & (strength >= FullMask) ? nearest : under;
    }
}

FOR_NEWER_PROCESSORS void addMaterialRow(std::uint16_t* __restrict material,
                                         const std::uint16_t* __restrict own,
                                         const std::uint8_t* __restrict mask,
                                         const std::uint32_t* __restrict shown, int count) {
    for (int i = 0; i < count; ++i)
        material[i] = (shown[i] == Shown) & (mask[i] >= FullMask) ? own[i] : material[i];
}

FOR_NEWER_PROCESSORS void keepShown(RgbaPixel* __restrict seen, const RgbaPixel* __restrict paint,
                                    const std::uint32_t* __restrict shown, int count) {
    // Shown has all bits set and Hidden none, so the AND either keeps a pixel or makes it wholly
    // clear. The copies through memcpy let it be handled as one number without breaking the
    // aliasing rules.
    for (int i = 0; i < count; ++i) {
        std::uint32_t pixel;
        std::memcpy(&pixel, paint + i, sizeof pixel);
        pixel &= shown[i];
        std::memcpy(static_cast<void*>(seen + i), &pixel, sizeof pixel);
    }
}

// Has the processor read the pixels before they are asked for. Always inline: GCC drops calls of functions
// that only prefetch.
[[gnu::always_inline]] inline void fetch(const RgbaPixel* pixels, int count) {
    constexpr int CacheLine = 64 / sizeof(RgbaPixel);
    for (int i = 0; i < count; i += CacheLine) __builtin_prefetch(pixels + i);
}

}  // namespace

// The layer is read from the tile's first pixel on, so depth must begin there too, and shown must
// be at least as long.
void AddDepths(const DepthTolerance& tolerance, const LayerTile& layer, std::span<std::uint32_t> depth,
               std::span<std::uint32_t> shown) {
    addDepthRow(depth.data(), layer.depth, layer.depthMask, tolerance, shown.data(), int(depth.size()));
}

// The layer itself is left out: for layer 0 each pixel stays at NoDepth. What shown receives is
// overwritten by each layer and not used here.
std::vector<std::uint32_t> DepthsBelowLayer(const VumoDocument& document, int layer, int tile) {
    const TileArea area = document.tiles.area(tile);
    std::vector<std::uint32_t> depth(std::size_t(area.width) * area.height, NoDepth), shown(depth.size());
    const DepthTolerance tolerance(document);
    for (int i = 0; i < layer; ++i) {
        const LayerTile below(document.layers[std::size_t(i)], tile);
        if (document.layers[std::size_t(i)].visible && below.depth) AddDepths(tolerance, below, depth, shown);
    }
    return depth;
}

// The cutouts' position counts all layers, belowCutouts only those kept. With position 3 and layer
// 1 hidden, layers 0 and 2 are kept below, so belowCutouts is 2.
TileStack::TileStack(std::span<const DocumentLayer> all, int cutoutPosition, const CutoutSet& cutoutsShown,
                     const TileGeometry& grid, int tile)
    : cutouts(cutoutsShown, grid, tile) {
    for (int i = 0; i < int(all.size()); ++i) {
        if (!all[std::size_t(i)].visible) continue;
        LayerTile layer(all[std::size_t(i)], tile);
        if (layer.isEmpty()) continue;
        layers.push_back(std::move(layer));
        if (i < cutoutPosition) ++belowCutouts;
    }
}

// The part comes in picture coordinates including its last pixel, and is kept relative to the tile
// without it: in a tile that starts at x = 256, a part from 260 to 299 becomes left 4 and end 44.
// The pixel pointers belong to the tile's first pixel, not the part's.
TileComposer::TileComposer(const VumoDocument& document, int tile, const Zuv::IntExtent& part,
                           const ComposedPixels& pixels)
    : area(document.tiles.area(tile)),
      left(part.min.x - area.x),
      end(part.max.x + 1 - area.x),
      top(part.min.y - area.y),
      bottom(part.max.y + 1 - area.y),
      tolerance(document),
      cubeFace(document.isCubeMap() ? document.height() : 0),
      defaults(document.cutoutDefaults),
      colour(pixels.colour),
      depth(pixels.depth),
      material(pixels.material) {}

// Row by row, so that what many layers go into stays in the processor's nearest cache. Their own rows lie far
// apart in memory: each is on its way while the ones before it are blended.
void TileComposer::compose(const TileStack& stack) {
    const std::span<const LayerTile> below = stack.below(), above = stack.above();
    const CutoutTile& cutouts = stack.cutouts;
    const bool isPlain = cutouts.entries.empty();
    const int count = end - left;
    // Nothing lies under this layer, so it can't be hidden and may simply be copied. Where there
    // are cutouts, no layer counts as the lowest.
    const LayerTile* const lowest = !isPlain ? nullptr : !below.empty() ? &below[0] : above.data();
    const auto canBeHidden = [=](const LayerTile& layer) { return layer.depth && &layer != lowest; };
    // If nobody keeps the depth and no layer above the lowest has any, nothing would read it, and
    // the work is saved.
    const bool needsDepth =
        depth || std::ranges::any_of(below, canBeHidden) || std::ranges::any_of(above, canBeHidden);

    const auto addRows = [&](std::span<const LayerTile> layers, std::uint32_t* depthRow, int y) {
        constexpr std::size_t Ahead = 2;
        for (std::size_t i = 0; i < layers.size(); ++i) {
            if (i + Ahead < layers.size() && layers[i + Ahead].colour)
                fetch(layers[i + Ahead].colour + at(left, y), count);
            addRow(layers[i], &layers[i] == lowest, depthRow, y);
        }
    };

    std::array<std::uint32_t, WidestTile> passing;  // the depth, where it isn't kept
    for (int y = top; y < bottom; ++y) {
        std::uint32_t* const depthRow = depth ? depth + at(left, y) : needsDepth ? passing.data() : nullptr;
        std::fill_n(colour + at(left, y), count, RgbaPixel{});
        // The passing row is used again for each y, so it must forget the row before.
        if (depthRow) std::fill_n(depthRow, count, NoDepth);
        if (material) std::fill_n(material + at(left, y), count, std::uint16_t(0));

        if (isPlain)
            addRows(below, depthRow, y);
        else
            for (int x = left; x < end; ++x) addWithCutouts(below, cutouts.entries, x, y);
        // Between the two groups, so that the shadow falls on the lower layers and cutouts but not
        // on the upper layers.
        if (!cutouts.shadow.empty()) addShadow(cutouts.shadow, y);
        addRows(above, depthRow, y);
    }
}

// The depth goes first, since it finds out which pixels are shown; material and colour depend on
// that.
void TileComposer::addRow(const LayerTile& layer, bool isLowest, std::uint32_t* depthRow, int y) {
    const std::size_t row = at(left, y);
    const int count = end - left;
    std::array<std::uint32_t, WidestTile> shown;
    if (layer.depth && depthRow)
        addDepthRow(depthRow, layer.depth + row, layer.depthMask + row, tolerance, shown.data(), count);
    if (layer.material && material) {
        if (!layer.depth) std::fill_n(shown.data(), count, Shown);
        addMaterialRow(material + row, layer.material + row, layer.materialMask + row, shown.data(), count);
    }
    if (!layer.colour) return;
    const RgbaPixel* paint = layer.colour + row;
    if (isLowest && layer.isAsPainted()) {
        std::copy_n(paint, count, colour + row);
        return;
    }
    std::array<RgbaPixel, WidestTile> seen;
    // Such a layer made compose() provide a depth row, so shown has been filled above. The layer's
    // own pixels must not change, hence the copy.
    if (layer.depth && !isLowest) {
        keepShown(seen.data(), paint, shown.data(), count);
        paint = seen.data();
    }
    BlendRgbaRow(colour + row, paint, layer.blendType, layer.opacity, 0, count, area.x + left, area.y + y,
                 cubeFace);
}

// ---- Pixel by pixel, where cutouts stand between the layers

void TileComposer::addMaterial(const LayerTile& layer, std::size_t p) {
    if (layer.material && layer.materialMask[p] >= FullMask) material[p] = layer.material[p];
}

// A row of one pixel, so that blending here follows the same code as whole rows do.
void TileComposer::blendPixel(const RgbaPixel& paint, int blendType, float opacity, int x, int y) {
    BlendRgbaRow(colour + at(x, y), &paint, blendType, opacity, 0, 1, area.x + x, area.y + y, cubeFace);
}

void TileComposer::addColour(const LayerTile& layer, int x, int y) {
    if (layer.colour) blendPixel(layer.colour[at(x, y)], layer.blendType, layer.opacity, x, y);
}

void TileComposer::addCutout(const CutoutSample& sample, int x, int y) {
    blendPixel(sample.pixel, defaults.blendType, defaults.blendOpacity, x, y);
    // A cutout's pixel that isn't opaque leaves the material of what shines through.
    if (sample.pixel.alpha >= FullMask)
        material[at(x, y)] = sample.of->cutout->data().materialAt(area.x + x, area.y + y);
}

// They are laid from the farthest to the nearest, in between the layers.
void TileComposer::addWithCutouts(std::span<const LayerTile> below, std::span<const CutoutTileEntry> entries,
                                  int x, int y) {
    const std::size_t p = at(x, y);
    collectSamples(below, entries, x, y);
    // Samples are sorted with the nearest first, so counting down from the end takes the farthest.
    std::size_t rest = samples.size();
    const auto layNext = [&](bool raisesDepth) {
        const CutoutSample& sample = samples[--rest];
        if (LiesBehind(sample.depth, depth[p], tolerance)) return;
        addCutout(sample, x, y);
        if (raisesDepth && sample.pixel.alpha >= FullMask) depth[p] = std::min(depth[p], sample.depth);
    };
    for (const LayerTile& layer : below) {
        if (layer.depth) {
            // Hidden by what has been laid already: neither material nor colour may be added.
            if (layer.depthMask[p] != 0 && LiesBehind(layer.depth[p], depth[p], tolerance)) continue;
            if (layer.depthMask[p] >= FullMask && layer.depth[p] < depth[p]) {
                // Whatever lies behind this layer has to be laid before it. With cutouts at 500
                // and 900, a layer at 700 and a tolerance of 50, the one at 900 goes first, then
                // the layer, and the one at 500 after the loop. The depth need not be raised for
                // them, as the layer's nearer one is set right afterwards.
                while (rest > 0 && LiesBehind(samples[rest - 1].depth, layer.depth[p], tolerance))
                    layNext(false);
                depth[p] = layer.depth[p];
            }
        }
        addMaterial(layer, p);
        addColour(layer, x, y);
    }
    while (rest > 0) layNext(true);
}

// Leaves out what something opaque hides anyway.
void TileComposer::collectSamples(std::span<const LayerTile> below, std::span<const CutoutTileEntry> entries,
                                  int x, int y) {
    const std::size_t p = at(x, y);
    samples.clear();
    if (std::ranges::all_of(entries, [p](const auto& entry) { return entry.coverage[p] == 0; })) return;
    // Both start from what is there: nearest follows the layers as addWithCutouts() will, front
    // only what nothing can be seen through.
    std::uint32_t front = depth[p], nearest = front;
    for (const LayerTile& layer : below) {
        if (!layer.depth || layer.depthMask[p] < FullMask || LiesBehind(layer.depth[p], nearest, tolerance))
            continue;
        nearest = std::min(nearest, layer.depth[p]);
        // A layer that doesn't cover the pixel lets cutouts behind it shine through, so they must
        // stay in the list.
        if (layer.covers(p)) front = std::min(front, layer.depth[p]);
    }
    for (const CutoutTileEntry& entry : entries) {
        if (entry.coverage[p] == 0) continue;
        const RgbaPixel paint = entry.pixel(p);
        if (paint.alpha == 0) continue;
        const std::uint32_t own = entry.cutout->data().depthAt(area.x + x, area.y + y);
        if (LiesBehind(own, front, tolerance)) continue;
        AddByDepth(samples, {own, paint, &entry}, tolerance);
        // An opaque cutout hides later ones too: with front at 900 and a tolerance of 50, one at
        // 600 moves front there, and one at 700 is then left out.
        if (AreCutoutsOpaque(defaults) && paint.alpha == 255 && LiesBehind(front, own, tolerance))
            front = own;
    }
}

void TileComposer::addShadow(std::span<const float> shadow, int y) {
    for (std::size_t p = at(left, y); p < at(end, y); ++p)
        if (shadow[p] != 0) colour[p] = InShadow(colour[p], shadow[p], defaults);
}
