#pragma once

#include <cstdint>
#include <span>

#include "tvlmain/compositing/cutouttile.h"
#include "tvlmain/compositing/layertile.h"

struct CutoutDefaults;
struct OutdatedPart;

// Makes a part of one of the composite's tiles anew: starts from nothing and takes layers and cutouts from
// the bottom up. Made on the main thread; composers of different tiles may then compose at once.
class TileComposer {
public:
    // Where only the colour is outdated, there may be no cutouts.
    TileComposer(VumoDocument& document, int tile, const OutdatedPart& part);

    int pixelCount() const { return (end - left) * (bottom - top); }
    void compose(std::span<const LayerTile> below, const CutoutTile& cutouts,
                 std::span<const LayerTile> above);

    // Whether the document still holds what was written here.
    bool isCurrent() const;

private:
    std::size_t at(int x, int y) const { return static_cast<std::size_t>(y) * area.width + x; }

    void addRow(const LayerTile& layer, bool isLowest, std::uint32_t* depthRow, int y);
    void addMaterial(const LayerTile& layer, std::size_t p);
    void blendPixel(const RgbaPixel& paint, int blendType, float opacity, int x, int y);
    void addColour(const LayerTile& layer, int x, int y);
    void addCutout(RgbaPixel paint, std::uint16_t ofMaterial, int x, int y);
    void addWithCutouts(std::span<const LayerTile> below, std::span<const CutoutTileEntry> entries, int x,
                        int y);
    void collectSamples(std::span<const LayerTile> below, std::span<const CutoutTileEntry> entries, int x,
                        int y);
    void addShadow(std::span<const float> shadow, int y);

    const TileArea area;
    const int left, end, top, bottom;  // the part within the tile, without end and bottom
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
    std::uint32_t* depth = nullptr;  // these two stay null when only the colour is outdated
    std::uint16_t* material = nullptr;
    CutoutSamples samples;
};
