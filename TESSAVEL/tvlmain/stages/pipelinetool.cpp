/*
 * Passes a coverage row to processRow in pieces that each stay within a tile.
 */
#include "tvlmain/stages/pipelinetool.h"

#include <algorithm>

#include "tvlmain/document/document.h"

void MattingTool::processAcrossTiles(VumoDocument& document, int x, int y, std::span<float> coverage) {
    // Coverage left of the picture is skipped: with x = -3 the first piece starts at coverage[3].
    int column = std::max(x, 0);
    const int end = x + int(coverage.size());
    document.tiles.forEachRun(column, y, end - column, [&](int, int, int count) {
        StageRow row{.document = &document, .x = column, .y = y, .count = count};
        row.coverage = coverage.data() + (column - x);
        processRow(row, 0, count);
        column += count;
    });
}
