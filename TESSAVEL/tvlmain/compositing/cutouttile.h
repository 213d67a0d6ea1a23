#pragma once

#include <cstdint>
#include <iterator>
#include <vector>

#include "tvlmain/compositing/depthtolerance.h"
#include "tvlmain/compositing/layertile.h"
#include "tvlmain/cutout/floatingcutout.h"

class VumoDocument;
struct CutoutDefaults;

// Those that the document's picture shows, and among them the one that is being placed.
CutoutSet ShownCutouts(VumoDocument& document);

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

// Those of the cutouts that are visible and cover some of it, in their order.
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
    RgbaPixel pixel;
    const CutoutTileEntry* of;
};

// Who lies before whom, wherever cutouts meet at a pixel: adds one that is later than all the others to them,
// the nearest first. Of those on one surface the later one lies in front.
template <class AtDepth, class Tolerance>
void AddByDepth(std::vector<AtDepth>& nearestFirst, const AtDepth& latest, const Tolerance& tolerance) {
    auto at = nearestFirst.end();
    while (at != nearestFirst.begin() && !LiesBehind(latest.depth, std::prev(at)->depth, tolerance)) --at;
    nearestFirst.insert(at, latest);
}

// Whether cutouts hide all behind them where they are opaque themselves.
bool AreCutoutsOpaque(const CutoutDefaults& defaults);

// A shadow's alpha for its coverage from 0 to 1.
std::uint8_t ShadowAlpha(float coverage);
// A colour on which the shadows of cutouts fall with that coverage.
RgbaPixel InShadow(RgbaPixel colour, float coverage, const CutoutDefaults& defaults);
