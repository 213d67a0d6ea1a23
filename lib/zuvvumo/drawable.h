#pragma once

#include <algorithm>

#include "zuvcore/extent.h"
#include "zuvvumo/pixel.h"
#include "zuvvumo/tilebitmap.h"

// Takes the shown pixels of a flat document, in blocks that lie within one tile.
class ScaledDrawable {
public:
    virtual ~ScaledDrawable() = default;

    // Rows are rowLength pixels apart. The tile, when there is one, keeps the pixels alive; without it they
    // must be copied before the call returns.
    virtual void drawBlock(int x, int y, int width, int height, int rowLength, const RgbaPixel* pixels,
                           const TileHandle& tile) = 0;

    // Whether the first extent alone says what to draw.
    virtual bool takesFirstExtentOnly() const { return false; }
};

// Calls block(part, rowLength) for the part of each tile that lies within the region, row by row, until it
// returns false; so does this then.
template <class Block>
bool ForEachBlock(const TileGeometry& grid, Zuv::IntExtent region, Block block) {
    region &= {{0, 0}, {grid.width - 1, grid.height - 1}};
    if (region.isEmpty()) return true;
    for (int y = region.min.y, bottom; y <= region.max.y; y = bottom + 1) {
        bottom = std::min(y | grid.maskY, region.max.y);
        for (int x = region.min.x, right; x <= region.max.x; x = right + 1) {
            right = std::min(x | grid.maskX, region.max.x);
            if (!block(TileArea{x, y, right - x + 1, bottom - y + 1}, grid.rowLength(grid.tileAt(x, y))))
                return false;
        }
    }
    return true;
}
