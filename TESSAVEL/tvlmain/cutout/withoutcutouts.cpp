/*
 * Takes the visible cutouts of a set out of a document's picture and brings them back when the
 * object is destroyed. Both ways go through show, which switches the cutouts and then marks what
 * has to be composed anew: everything they touch, or just the surroundings of one pixel. Beside it
 * stands the search for the cutouts that came with or after a stroke.
 */
#include "tvlmain/cutout/withoutcutouts.h"

#include <algorithm>

#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/surfacequeries.h"
#include "zuvvumo/drawable.h"

namespace {

// Those hidden already are left out, since the destructor shows all that were kept.
CutoutSet visibleOf(const CutoutSet& cutouts) {
    CutoutSet visible;
    for (const auto& cutout : cutouts)
        if (cutout->isVisible()) visible.insert(cutout);
    return visible;
}

}  // namespace

WithoutCutouts::WithoutCutouts(VumoDocument& itsDocument, const CutoutSet& which)
    : document(itsDocument), hidden(visibleOf(which)) {
    show(false);
}

WithoutCutouts::WithoutCutouts(VumoDocument& itsDocument, const CutoutSet& which, PixelPoint pixel)
    : document(itsDocument), hidden(visibleOf(which)) {
    // Found before show, which reads it to decide how much to mark.
    if (!hidden.empty()) where = SurroundingsOf(document, pixel);
    show(false);
}

CutoutSet CutoutsSinceStrokeOf(const CFloatingCutoutItemImp& cutout, PixelPoint start) {
    const PixelPoint before = cutout.data().startPixel();
    const auto isOfThatStroke = [&](const FloatingCutoutDataImp& data) {
        const PixelPoint its = data.startPixel();
        // The stroke is known by its pixel, either the given one or the one that the cutout holds
        // now.
        return data.goesByPicture && (its == start || its == before);
    };
    CutoutSet since;
    PlacedCutouts(cutout.data().mutableDocument())->root().forEachCutout([&](CFloatingCutoutItem& other) {
        const auto* const item = PlacedItem(&other);
        if (other.order() >= cutout.order() || (item && isOfThatStroke(item->data()))) since.insert(&other);
    });
    return since;
}

WithoutCutouts::~WithoutCutouts() { show(true); }

void WithoutCutouts::show(bool visible) {
    if (hidden.empty()) return;
    for (const auto& cutout : hidden) cutout->setVisible(visible);
    if (where.count() == 0) return OutdateCutouts(document, hidden);
    const auto outdate = [&](const TileArea& part, int) {
        const int tile = document.tiles.tileAt(part.x, part.y);
        // Tiles on which none of the hidden cutouts lies keep their picture.
        const auto covers = [tile](const auto& cutout) {
            const auto coverage = cutout->data().coverage();
            return coverage && !coverage->isEmptyTile(tile);
        };
        if (std::ranges::any_of(hidden, covers))
            document.markTilePart(
                tile, {.pixels = {{part.x, part.y}, {part.x + part.width - 1, part.y + part.height - 1}}});
        return true;
    };
    for (int face = 0; face < where.count(); ++face) ForEachBlock(document.tiles, where[face], outdate);
}
