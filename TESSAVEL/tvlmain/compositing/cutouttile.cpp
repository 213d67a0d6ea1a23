/*
 * Collects what placed cutouts bring into one tile, and turns float coverage into byte alphas and
 * shadowed colours. Each entry holds the tile handles beside the raw pointers got with them, so
 * keep the entry for as long as its pixels are read. Shadows are merged into one plane apart from
 * the entries.
 */
#include "tvlmain/compositing/cutouttile.h"

#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/document/document.h"
#include "tvlmain/stages/coverage.h"
#include "zuvcore/rounding.h"

std::uint8_t CutoutTileEntry::alpha(std::size_t p) const {
    // Opacity 0.5 with coverage 0.5 gives 63.75, which becomes 64.
    return Zuv::RoundToByte(opacity * coverage[p] * 255);
}

RgbaPixel CutoutTileEntry::pixel(std::size_t p) const {
    const RgbPixel c = colour ? colour[p] : RgbPixel{};
    return {c.red, c.green, c.blue, alpha(p)};
}

std::vector<CutoutTileEntry> CutoutsInTile(const CutoutSet& cutouts, int tile) {
    std::vector<CutoutTileEntry> entries;
    for (const auto& cutout : cutouts) {
        const auto coverage = cutout->isVisible() ? cutout->data().coverage() : nullptr;
        if (!coverage || coverage->isEmptyTile(tile)) continue;
        // The entry is made first, so that the handles are filled where they will stay.
        CutoutTileEntry& entry = entries.emplace_back();
        entry.cutout = cutout;
        entry.opacity = cutout->fade();
        entry.coverage = coverage->tileForRead(tile, entry.coverageTile);
        if (const auto colour = cutout->data().colour())
            entry.colour = colour->tileForRead(tile, entry.colourTile);
    }
    return entries;
}

CutoutTile::CutoutTile(const CutoutSet& cutouts, const TileGeometry& grid, int tile)
    : entries(CutoutsInTile(cutouts, tile)) {
    const TileArea area = grid.area(tile);
    const int pixels = area.width * area.height;
    // Goes through all cutouts again and not through the entries, since one can cast a shadow into
    // a tile that it doesn't cover itself.
    for (const auto& cutout : cutouts) {
        const auto cast = cutout->isVisible() && cutout->castsShadow() ? cutout->data().shadow() : nullptr;
        if (!cast || cast->isEmptyTile(tile)) continue;
        TileHandle holder;
        const float* of = cast->tileForRead(tile, holder);
        int first = 0, end = pixels;
        // A tile without any real coverage leaves the shadow empty, which is what callers test
        // for.
        if (!TrimCoverageSpan(of, first, end)) continue;
        // The first shadow is copied whole to give the vector its full size; later ones are united
        // only within their trimmed span.
        if (shadow.empty())
            shadow.assign(of, of + pixels);
        else
            UnionCoverageSpan(shadow.data(), first, end, shadow.data(), of);
    }
}

bool AreCutoutsOpaque(const CutoutDefaults& defaults) {
    return defaults.blendOpacity == 1 && defaults.blendType == int(BlendType::Normal);
}

std::uint8_t ShadowAlpha(float coverage) { return Zuv::RoundToByte(coverage * 255); }

RgbaPixel InShadow(RgbaPixel colour, float coverage, const CutoutDefaults& defaults) {
    // The factor runs from 1 down to the shadow colour's own share. With black, coverage 1,
    // strength 0.5 and opacity 0.8 the share is 0.4 and the factor 0.6, so 200 becomes 120. A
    // shadow channel of 255 changes nothing.
    const float share = coverage * (defaults.shadowStrength * defaults.blendOpacity);
    const auto darkened = [share](std::uint8_t c, std::uint8_t towards) {
        return Zuv::RoundToByte(c * ((static_cast<float>(towards) / 255 - 1) * share + 1));
    };
    const RgbPixel& towards = defaults.shadowColour;
    return {darkened(colour.red, towards.red), darkened(colour.green, towards.green),
            darkened(colour.blue, towards.blue), colour.alpha};
}
