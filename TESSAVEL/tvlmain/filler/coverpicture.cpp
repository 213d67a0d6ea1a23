/*
 * Paint goes on from the top down, as many rows at a time as coverRows() returns, and the changed
 * rectangles gather until a whole row of tiles is done.
 */
#include "tvlmain/filler/coverpicture.h"

#include "toolkit/progress.h"
#include "tvlmain/brush/applicator.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"

void CoverPicture(Applicator& applicator, VumoDocument& document, VumoViewBase& view, std::uint32_t message) {
    const ProgressLevel progress(message);
    const int width = document.width(), height = document.height();
    const int rowsAtATime = document.tiles.tilesDown > 1 ? document.tiles.tileHeight : height;
    FaceRects pending(document);
    for (int y = 0; y < height && !applicator.hasStopped();) {
        y += applicator.coverRows(document, {{0, y}, {width - 1, height - 1}}, pending);
        if (y % rowsAtATime == 0 && !pending.isEmpty()) {
            view.invalidate(pending, true);
            pending = FaceRects(document);
        }
        // A cancel ends the loop through hasStopped(), so what is still pending gets shown below.
        if (!SetProgress(double(y) / height)) applicator.stop();
    }
    if (!pending.isEmpty()) view.invalidate(pending, false);
}
