/*
 * Recomposes outdated tiles of a document's composite. A TileUpdate takes in the layers and
 * cutouts, sets the tile's flag to under way and opens the planes, then composes without holding a
 * lock. When it finishes, the flag tells whether somebody marked the tile in between, and if so
 * the tile is composed again. Single tiles do this in a loop; many go through flatten in batches,
 * where only the composing is shared among the cores.
 */
#include <algorithm>
#include <deque>
#include <span>
#include <utility>
#include <vector>

#include "tvlmain/compositing/compositing.h"
#include "tvlmain/compositing/tilecomposer.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/floatingcutoutdata.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "zuvcore/parallel.h"
#include "zuvvumo/drawable.h"

namespace {

// A tile under way counts as outdated, too. Without evenIfOnlyShadows a tile that lacks nothing
// but shadows is passed over.
bool isOutdated(const VumoDocument& document, int tile, bool evenIfOnlyShadows = true) {
    const Zuv::SharedInterlock flags(document.tileFlagInterlock);
    if (tile < 0 || tile >= document.tiles.tileCount()) return false;
    const std::uint8_t state = document.tileFlags[tile];
    return state != TileUpToDate &&
           (evenIfOnlyShadows || state != TilePartlyOutdated || !document.outdatedParts[tile].onlyShadows);
}

// An outdated tile on its way. Made on the main thread.
class TileUpdate {
public:
    // The members are made in the order of their declaration: the stack first, then the handles,
    // and last the composer, for which begin() sets the flag and opens the planes.
    TileUpdate(VumoDocument& ofDocument, int ofTile, const CutoutSet& cutoutsShown)
        : document(ofDocument),
          tile(ofTile),
          stack(look(cutoutsShown)),
          composer(begin(!cutoutsShown.empty())) {}

    // Of all layers. A cutout costs as much as ten: it is laid between them pixel by pixel.
    std::int64_t pixelCount() const {
        // 3 layers and 1 cutout count as 13, so 4096 pixels weigh 53248. The sum is widened before
        // it is multiplied.
        return std::int64_t(stack.layers.size() + 10 * stack.cutouts.entries.size()) * composer.pixelCount();
    }
    void compose() { composer.compose(stack); }
    // Whoever marked the tile or changed its planes meanwhile wants it composed again.
    void finish() {
        const Zuv::ExclusiveInterlock flags(document.tileFlagInterlock);
        std::uint8_t& flag = document.tileFlags[tile];
        // A flag that is no longer TileUnderWay was set by somebody else during the composing and
        // is left as it is. If the flag is unchanged but a plane holds another tile, the result
        // went into one that the document no longer uses.
        if (flag == TileUnderWay) flag = isCurrent() ? TileUpToDate : TileOutdated;
    }

private:
    TileStack look(const CutoutSet& cutoutsShown) const {
        const Zuv::SharedInterlock reading(document.layerInterlock);
        return {document.layers, document.cutoutLayerPosition, cutoutsShown, document.tiles, tile};
    }
    TileComposer begin(bool withCutouts) {
        const Zuv::ExclusiveInterlock flags(document.tileFlagInterlock);
        std::uint8_t& state = document.tileFlags[tile];
        // Fetches the old state and replaces it under one lock, so that any mark from here on can
        // be told from those that this update serves. outdatedParts counts only for a partly
        // outdated tile; in any other state the whole tile is composed.
        const bool isPart = std::exchange(state, TileUnderWay) == TilePartlyOutdated;
        OutdatedPart part = isPart ? document.outdatedParts[tile] : OutdatedPart{document.tiles.extent(tile)};
        part.onlyColour &= !withCutouts;  // whether one shows, and so counts, depends on colours, too
        return {document, tile, part.pixels, open(part)};
    }
    ComposedPixels open(const OutdatedPart& part) {
        // When only a part is composed, the pixels around it must survive, so the tile is opened
        // with its contents. A whole tile is written over and doesn't need them.
        const bool isWhole = part.pixels == document.tiles.extent(tile);
        const auto pixelsOf = [&]<class Plane>(Plane& plane, TileHandle& holder) {
            return static_cast<typename Plane::Pixel*>(isWhole ? plane.tileForOverwrite(tile, holder)
                                                               : plane.tileForWrite(tile, holder));
        };
        ComposedPixels pixels{.colour = pixelsOf(*document.compositeColour, colourTile)};
        // Depth and material stay null and their handles empty, by which isCurrent() knows not to
        // compare them.
        if (part.onlyColour) return pixels;
        pixels.depth = pixelsOf(*document.compositeDepth, depthTile);
        pixels.material = pixelsOf(*document.compositeMaterial, materialTile);
        return pixels;
    }
    // Whether the document still holds what was written here.
    bool isCurrent() const {
        return document.compositeColour->tileAt(tile) == colourTile &&
               (!depthTile || (document.compositeDepth->tileAt(tile) == depthTile &&
                               document.compositeMaterial->tileAt(tile) == materialTile));
    }

    VumoDocument& document;
    const int tile;
    const TileStack stack;
    // These must stay above the composer: begin() fills them while the composer is being made.
    TileHandle colourTile, depthTile, materialTile;
    TileComposer composer;
};

// While a document is read again its windows may be drawn, and it has nothing to show yet.
bool hasComposite(const VumoDocument& document) {
    return document.compositeColour && document.compositeDepth && document.compositeMaterial;
}

// On all cores. False when cancelled.
bool flatten(VumoDocument& document, const std::vector<int>& outdated, const std::atomic<bool>* cancel) {
    // Nothing to do counts as success, since false is kept for cancelling.
    if (!hasComposite(document) || outdated.empty()) return true;
    const CutoutSet cutouts = ShownCutouts(document);
    constexpr std::size_t AtATime = 64;  // of so many, what they are made of is held
    for (std::size_t first = 0; first < outdated.size(); first += AtATime) {
        // Asked only between batches. Tiles of earlier batches are finished and stay so.
        if (cancel && *cancel) return false;
        // The last batch may be smaller: 150 tiles go as 64, 64 and 22.
        const std::span tiles =
            std::span(outdated).subspan(first).first(std::min(AtATime, outdated.size() - first));
        // A deque builds the updates in place and never moves them as it grows, which a vector
        // would have to do.
        std::deque<TileUpdate> updates;
        for (const int tile : tiles) updates.emplace_back(document, tile, cutouts);
        std::int64_t pixels = 0;
        for (const TileUpdate& update : updates) pixels += update.pixelCount();
        SharePixelsAmongCores(pixels, int(updates.size()), [&](int i) { updates[i].compose(); });
        // Runs after all of the batch are composed, back on the calling thread.
        for (TileUpdate& update : updates) update.finish();
    }
    for (const int tile : outdated) FlattenDocumentLayers(document, tile);  // those marked meanwhile
    return true;
}

}  // namespace

CutoutSet ShownCutouts(VumoDocument& document) {
    CutoutSet cutouts;
    if (!document.showsCutouts) return cutouts;
    if (document.floatingCutouts) document.floatingCutouts->visibleCutouts(cutouts);
    const auto placing = CurrentCutoutItem();
    // The cutout being placed belongs to the program and not to a document, so it is taken only if
    // its data names this one.
    if (placing && placing->isVisible() && placing->data().document() == &document) cutouts.insert(placing);
    return cutouts;
}

void FlattenDocumentLayers(VumoDocument& document, int tile) {
    // Goes round again when finish() leaves the tile outdated, with the cutouts looked up afresh
    // each time.
    while (hasComposite(document) && isOutdated(document, tile)) {
        TileUpdate update(document, tile, ShownCutouts(document));
        update.compose();
        update.finish();
    }
}

void FlattenDocumentSurfaces(VumoDocument& document, int tile) {
    // Once more than shadows is missing, the tile is composed completely, shadows included.
    if (isOutdated(document, tile, false)) FlattenDocumentLayers(document, tile);
}

void FlattenDocumentSurfaces(VumoDocument& document) {
    std::vector<int> outdated;
    for (int tile = 0; tile < document.tiles.tileCount(); ++tile)
        if (isOutdated(document, tile, false)) outdated.push_back(tile);
    // Without a cancel flag the result can't be false, so it is ignored.
    flatten(document, outdated, nullptr);
}

void FlattenOutdatedSurfaces(VumoDocument& document) {
    const CutoutSet cutouts = ShownCutouts(document);
    const auto isSurfaceOutdated = [&](int tile) {
        if (!isOutdated(document, tile, false)) return false;
        const bool isOnlyColour =
            document.tileFlags[tile] == TilePartlyOutdated && document.outdatedParts[tile].onlyColour;
        // Missing colours alone don't matter to a reader of depths, unless a cutout covers the
        // tile: then its colours decide whether the cutout shows, and with that the depth.
        return !isOnlyColour || !CutoutsInTile(cutouts, tile).empty();
    };
    std::vector<int> outdated;
    for (int tile = 0; tile < document.tiles.tileCount(); ++tile)
        if (isSurfaceOutdated(tile)) outdated.push_back(tile);
    flatten(document, outdated, nullptr);
}

bool FlattenDocumentLayers(VumoDocument& document, const Zuv::IntExtent& region,
                           const std::atomic<bool>* cancel) {
    std::vector<int> outdated;
    ForEachBlock(document.tiles, region, [&](const TileArea& part, int) {
        // The part's corner is enough to find its tile.
        const int tile = document.tiles.tileAt(part.x, part.y);
        if (isOutdated(document, tile)) outdated.push_back(tile);
        return true;
    });
    return flatten(document, outdated, cancel);
}

void MatchLayerSeams(VumoDocument& document, TileBitmap& plane, bool isShadow) {
    // Keeps the tiles as they were, so that the loop below can tell by their handles which ones
    // the copying replaced. Only those are marked.
    const UndoBitmap before(plane);
    plane.copyCubeFaceEdges(document.height());
    for (int tile = 0; tile < plane.slotCount(); ++tile)
        if (!(plane.tileAt(tile) == before.tileAt(tile)))
            isShadow ? OutdateShadow(document, tile) : document.markTileDirty(tile);
}
