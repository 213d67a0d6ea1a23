/*
 * Divides a picture into cells and hands out one position for each. The constructor numbers the
 * cells row by row and starts a scattered order over them; when they are to go from far to near it
 * draws that whole order at once and sorts it by depth.
 */
#include "tvlmain/painter/splattercells.h"

#include <algorithm>

#include "tvlmain/document/document.h"
#include "tvlmain/painter/painter.h"
#include "zuvcore/rounding.h"

namespace {

// Rounds up, so 100 pixels in cells of 30 make 4; the 64 bits keep the sum from overflowing.
std::uint32_t cellsFor(int length, int cell) {
    return std::uint32_t((std::int64_t(length) + cell - 1) / cell);
}

std::uint32_t cellOf(int position, int length, int cell) {
    return std::uint32_t(std::clamp(position, 0, length - 1) / cell);
}

}  // namespace

SplatterCells::SplatterCells(VumoDocument& document, PixelPoint last, const Grid& grid)
    : grid_(grid),
      columns_(cellsFor(document.width(), grid.cellWidth)),
      count_(columns_ * cellsFor(document.height(), grid.cellHeight)),
      order_(count_, cellOf(last.x, document.width(), grid.cellWidth) +
                         cellOf(last.y, document.height(), grid.cellHeight) * columns_) {
    if (!grid.farToNear) return;
    struct Cell {
        double depth;
        PixelPoint at;
    };
    std::vector<Cell> cells(count_);
    for (Cell& cell : cells) {
        cell.at = nextScattered();
        const auto [x, y] = cell.at;
        const std::uint32_t depth = document.tiles.contains(x, y) ? document.workingDepthAt(x, y) : NoDepth;
        // Places without depth or outside the picture count as farthest and come first.
        cell.depth = depth == NoDepth ? HUGE_VAL : document.projection()->seamlessDepth(x, y, depth);
    }
    // Stable, so equal depths keep their scattered order.
    std::stable_sort(cells.begin(), cells.end(),
                     [](const Cell& a, const Cell& b) { return a.depth > b.depth; });
    sorted_.reserve(count_);
    for (const Cell& cell : cells) sorted_.push_back(cell.at);
}

PixelPoint SplatterCells::next() {
    // Starts again after count_ calls.
    return grid_.farToNear ? sorted_[nextSorted_++ % count_] : nextScattered();
}

PixelPoint SplatterCells::nextScattered() {
    const std::uint32_t cell = order_.next();
    const auto stray = [&](int length) {
        if (grid_.jitterPercent == 0) return 0;
        return Zuv::RoundToPixel(double(length) * grid_.jitterPercent / 100 * Painter::random.unit());
    };
    // With 4 columns of 30 pixels, cell 6 lies in column 2 and starts at x = 60.
    const int x = int(cell % columns_) * grid_.cellWidth + stray(grid_.cellWidth);
    const int y = int(cell / columns_) * grid_.cellHeight + stray(grid_.cellHeight);
    return {x, y};
}
