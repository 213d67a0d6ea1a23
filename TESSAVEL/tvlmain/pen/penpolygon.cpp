/*
 * Finishes a closed polyline: fills the joint between its last band and its first, unless it is a
 * hairline, then paints its inside row by row, one cube face after another. It relies on the
 * vertices and bands that drawSegment has recorded.
 */
#include "tvlmain/document/document.h"
#include "tvlmain/pen/penimp.h"
#include "tvlmain/pen/polygonrows.h"
#include "tvlmain/program.h"

void PenImp::closePolygon(VumoDocument& document, VumoViewBase* progressive, FaceRects& changed) {
    // A triangle has four entries, A B C A, since closing repeats the first vertex.
    if (vertices_.size() < 4 || vertices_.back() != vertices_.front()) return;
    if (!isHairline()) fillJoint(document, last_, first_, changed);
    if (!settings_.filledPoly) return;

    // The last vertex is the first one again.
    const int faceSize = document.isCubeMap() ? projection_->faceSize() : 0;
    PolygonRows polygon({vertices_.begin() + 1, vertices_.end()}, faceSize);
    const TileGeometry& tiles = document.tiles;
    const int rowsToShow = tiles.tilesDown > 1 ? tiles.tileHeight : tiles.lastRowHeight;
    const int width = faceSize != 0 ? faceSize : document.width();

    std::vector<float> row;
    for (int left = 0; left + width <= document.width(); left += width)
        for (int y = 0; y < document.height(); ++y) {
            for (const auto& [first, end] : polygon.runs(y, left, left + width - 1)) {
                row.assign(end - first, 1.0f);
                paintRow(document, first, y, 0, end - first, row.data(), changed);
            }
            // Starting changed afresh keeps a redraw to what was painted since the last one.
            if (progressive && (y + 1) % rowsToShow == 0 && !changed.isEmpty()) {
                progressive->invalidate(changed, false);
                changed = FaceRects(document);
            }
        }
}
