#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "tvlmain/compositing/cutouttile.h"
#include "tvlmain/compositing/layertile.h"

struct CutoutDefaults;

// The visible layers and cutouts of a tile.
struct TileStack {
    TileStack(std::span<const DocumentLayer> all, int cutoutPosition, const CutoutSet& cutoutsShown,
              const TileGeometry& grid, int tile);

    std::span<const LayerTile> below() const { return std::span(layers).first(belowCutouts); }
    std::span<const LayerTile> above() const { return std::span(layers).subspan(belowCutouts); }

    std::vector<LayerTile> layers;
    std::size_t belowCutouts = 0;
    CutoutTile cutouts;
};

// For who goes up through a tile's layers without composing them: tells what of the next one is to be seen (0
// where something below hides it), and brings the depths below it to the nearest so far. It must have depths.
void AddDepths(const DepthTolerance& tolerance, const LayerTile& layer, std::span<std::uint32_t> depth,
               std::span<std::uint32_t> shown);

// A tile's pixels, to be composed. The last two may be null where there are no cutouts.
struct ComposedPixels {
    RgbaPixel* colour = nullptr;
    std::uint32_t* depth = nullptr;
    std::uint16_t* material = nullptr;
};

// Makes a part of a tile anew: starts from nothing and takes layers and cutouts from the bottom up. Several
// threads may compose at once.
class TileComposer {
public:
    TileComposer(const VumoDocument& document, int tile, const Zuv::IntExtent& part,
                 const ComposedPixels& pixels);

    int pixelCount() const { return (end - left) * (bottom - top); }
    void compose(const TileStack& stack);

private:
    std::size_t at(int x, int y) const { return static_cast<std::size_t>(y) * area.width + x; }

    void addRow(const LayerTile& layer, bool isLowest, std::uint32_t* depthRow, int y);
    void addMaterial(const LayerTile& layer, std::size_t p);
    void blendPixel(const RgbaPixel& paint, int blendType, float opacity, int x, int y);
    void addColour(const LayerTile& layer, int x, int y);
    void addCutout(const CutoutSample& sample, int x, int y);
    void addWithCutouts(std::span<const LayerTile> below, std::span<const CutoutTileEntry> entries, int x,
                        int y);
    void collectSamples(std::span<const LayerTile> below, std::span<const CutoutTileEntry> entries, int x,
                        int y);
    void addShadow(std::span<const float> shadow, int y);

    const TileArea area;
    const int left, end, top, bottom;  // the part within the tile, without end and bottom
    const DepthTolerance tolerance;
    const int cubeFace;  // the size of a cube map's faces, else 0
    const CutoutDefaults& defaults;
    RgbaPixel* const colour;
    std::uint32_t* const depth;
    std::uint16_t* const material;
    std::vector<CutoutSample> samples;  // of one pixel, the nearest first
};
