#pragma once

#include <cstdint>
#include <vector>

#include "tvlmain/cutout/floatingcutout.h"

class VumoDocument;

// One tile of a placed cutout, for reading.
struct CutoutTileEntry {
    // The cutout's colour there, its coverage and own opacity as alpha.
    RgbaPixel pixel(std::size_t p) const;
    std::uint8_t alpha(std::size_t p) const;

    Zuv::Handle<CFloatingCutoutItem> cutout;
    const RgbPixel* colour = nullptr;
    const float* coverage = nullptr;
    float opacity = 1;
    TileHandle colourTile, coverageTile;
};

// Those of the cutouts that are visible and cover some of it.
std::vector<CutoutTileEntry> CutoutsInTile(const CutoutSet& cutouts, int tile);

// What cutouts bring into one tile.
struct CutoutTile {
    CutoutTile(const CutoutSet& cutouts, const TileGeometry& grid, int tile);

    std::vector<CutoutTileEntry> entries;
    std::vector<float> shadow;  // empty when none falls here
};

// A cutout at one pixel.
struct CutoutSample {
    std::uint32_t depth;
    int order;
    std::uint16_t material;
    RgbaPixel pixel;
};

// Those of one pixel, the nearest first; of two at the same depth the later cutout first.
class CutoutSamples {
public:
    void clear() { samples.clear(); }
    void add(const CutoutSample& sample);  // not again one of the same depth and order
    std::size_t size() const { return samples.size(); }
    const CutoutSample& operator[](std::size_t i) const { return samples[i]; }

private:
    std::vector<CutoutSample> samples;
};

// A shadow's alpha for its coverage from 0 to 1.
std::uint8_t ShadowAlpha(float coverage);
