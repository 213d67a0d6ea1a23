/*
 * Lays image colours onto a row, or hands the row on when the mask has none.
 */
#include "tvlmain/brush/brushrecolour.h"

#include "tvlmain/brush/paint.h"

BrushRecolour::BrushRecolour(const Zuv::Handle<PenMask>& of, const Zuv::Handle<RecolourTool>& standsFor)
    : mask(of), inner(standsFor), strength(standsFor->amount()) {}

void BrushRecolour::processRow(StageRow& row, int first, int end) {
    if (!mask || !mask->isColoured()) {
        inner->processRow(row, first, end);
        return;
    }
    if (!(strength > 0)) return;
    // Indexed by the row's own columns, so it needs end entries although only those from first on
    // are filled.
    own.resize(end);
    mask->colourRow(row.x, row.y, own.data(), first, end);
    for (int i = first; i < end; ++i) {
        if (!(row.coverage[i] > 0)) continue;
        RgbPixel& c = row.colour[i];
        c = strength >= 1 ? own[i] : ColourTowards(c, own[i], strength);
    }
}
