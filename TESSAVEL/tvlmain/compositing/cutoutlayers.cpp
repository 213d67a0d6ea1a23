/*
 * Renders placed cutouts into planes of their own, one tile at a time. SeenCutouts lists for each
 * pixel the cutouts that show there, the nearest first, and layOver blends them from the far end.
 * RenderCutoutLayers puts all of them into one picture, while RenderCutout keeps to one cutout and
 * mixes into its colours what lies before it. OpacityOfCutouts decides which opacity is blended in
 * here and which is left to the caller.
 */
#include "tvlmain/compositing/cutoutlayers.h"

#include <algorithm>
#include <utility>

#include "tvlmain/compositing/seencutouts.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/document/document.h"
#include "tvlmain/stages/blendtype.h"

namespace {

// The nearest ones, as many, from the farthest to the nearest.
void layOver(RgbaPixel& pixel, const std::vector<SeenCutout>& cutouts, std::size_t count, float opacity,
             int x, int y) {
    // Counts down through the first entries: a count of 3 blends 2, 1 and then 0, so that the
    // nearest ends on top.
    while (count-- > 0)
        BlendRgbaRow(&pixel, &cutouts[count].pixel, int(BlendType::Normal), opacity, 0, 1, x, y);
}

std::vector<int> tilesIn(const VumoDocument& document, const Zuv::IntExtent& region) {
    std::vector<int> tiles;
    for (int tile = 0; tile < document.tiles.tileCount(); ++tile)
        if (!(document.tiles.extent(tile) & region).isEmpty()) tiles.push_back(tile);
    return tiles;
}

// put(p, x, y) for each pixel.
template <class Put>
void forEachPixel(const TileArea& area, Put put) {
    // The index runs on from row to row without gaps, while x and y are positions in the document.
    std::size_t p = 0;
    for (int y = area.y; y < area.y + area.height; ++y)
        for (int x = area.x; x < area.x + area.width; ++x) put(p++, x, y);
}

}  // namespace

CutoutsOpacity OpacityOfCutouts(const VumoDocument& document) {
    const CutoutDefaults& defaults = document.cutoutDefaults;
    // An opacity of 0.5 gives each = 0.5 and all = 1 with normal blending, and each = 1 and all =
    // 0.5 with any other.
    if (defaults.blendType == int(BlendType::Normal)) return {.each = defaults.blendOpacity};
    return {.all = defaults.blendOpacity};
}

void RenderCutoutLayers(VumoDocument& document, RgbaBitmap& colour, ByteAlphaBitmap& coverage,
                        AlphaBitmap& shadow, const Zuv::IntExtent& region) {
    CutoutSet cutouts;
    if (document.floatingCutouts) document.floatingCutouts->visibleCutouts(cutouts);
    if (cutouts.empty()) return;

    const float opacity = OpacityOfCutouts(document).each;
    for (const int t : tilesIn(document, region)) {
        CutoutTile tile(cutouts, document.tiles, t);
        // Comes before the test for entries, because a shadow can fall on a tile that no cutout
        // covers.
        if (!tile.shadow.empty()) {
            TileHandle holder;
            std::ranges::copy(tile.shadow, shadow.tileForWrite(t, holder));
        }
        if (tile.entries.empty()) continue;

        SeenCutouts here(document, t, std::move(tile.entries));
        TileHandle colourHolder, coverageHolder;
        RgbaPixel* const pixels = colour.tileForWrite(t, colourHolder);
        std::uint8_t* const alphas = coverage.tileForWrite(t, coverageHolder);
        forEachPixel(document.tiles.area(t), [&](std::size_t p, int x, int y) {
            const std::vector<SeenCutout>& seen = here.at(p, x, y).seen;
            // The planes come in empty, so blending starts from a transparent pixel, and the alpha
            // that results is the coverage of all cutouts together.
            layOver(pixels[p], seen, seen.size(), opacity, x, y);
            alphas[p] = pixels[p].alpha;
        });
    }
    colour.releaseZeroTiles();  // where everything was hidden
    coverage.releaseZeroTiles();
}

Zuv::Handle<RgbaBitmap> RenderCutout(VumoDocument& document, const Zuv::Handle<CFloatingCutoutItem>& cutout,
                                     const CutoutSet& under, const Zuv::IntExtent& region) {
    const auto picture = Zuv::MakeHandle<RgbaBitmap>(document);
    const float opacity = OpacityOfCutouts(document).each;
    CutoutSet cutouts = under;
    // In a set the cutout is there once, even if the caller's set already had it.
    cutouts.insert(cutout);
    for (const int t : tilesIn(document, region)) {
        std::vector<CutoutTileEntry> entries = CutoutsInTile(cutouts, t);
        const auto own = std::ranges::find(entries, cutout, &CutoutTileEntry::cutout);
        if (own == entries.end()) continue;
        // Leaves the cutout's own fade out of its alpha. The others keep theirs, as they are mixed
        // into its colours.
        own->opacity = 1;
        SeenCutouts here(document, t, std::move(entries));
        TileHandle holder;
        RgbaPixel* const pixels = picture->tileForWrite(t, holder);
        forEachPixel(document.tiles.area(t), [&](std::size_t p, int x, int y) {
            const std::vector<SeenCutout>& seen = here.at(p, x, y).seen;
            const auto shown =
                std::ranges::find(seen, cutout, [](const SeenCutout& each) { return each.of->cutout; });
            // Only full alpha together with a common opacity of 1 covers. With 0.5 the cutout
            // behind still shines through.
            const auto covers = [&](const SeenCutout& each) {
                return each.pixel.alpha == 255 && opacity == 1;
            };
            // Hidden pixels are left untouched and so stay transparent.
            if (shown == seen.end() || std::any_of(seen.begin(), shown, covers)) return;
            RgbaPixel pixel = shown->pixel;
            // Nearer cutouts may change the colour but not the shape. The pixel is opaque during
            // the blending and then gets its alpha back: one with 128 ends with 128, however much
            // lies over it.
            pixel.alpha = 255;
            layOver(pixel, seen, std::size_t(shown - seen.begin()), opacity, x, y);
            pixel.alpha = shown->pixel.alpha;
            pixels[p] = pixel;
        });
    }
    picture->releaseZeroTiles();
    return picture;
}
