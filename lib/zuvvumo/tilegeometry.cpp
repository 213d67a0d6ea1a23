/*
 * Splits an image into a grid of tiles and tells which pixels a tile covers. area() and extent()
 * rely on the sizes of the last column and row that the constructor works out.
 */
#include "zuvvumo/tilegeometry.h"

#include <limits>
#include <new>

namespace {

// log2 of the tile size along an axis.
int TileShift(int size) { return size > 4096 ? 8 : size > 2048 ? 7 : 6; }

// What is left for the last column or row.
int LastTile(int size, int tileSize) { return size % tileSize ? size % tileSize : tileSize; }

}  // namespace

TileGeometry::TileGeometry(int imageWidth, int imageHeight) {
    // An image without pixels leaves every field 0: a grid of no tiles.
    if (imageWidth < 1 || imageHeight < 1) return;
    width = imageWidth;
    height = imageHeight;
    tileShiftX = TileShift(width);
    tileShiftY = TileShift(height);
    tileWidth = 1 << tileShiftX;
    tileHeight = 1 << tileShiftY;
    maskX = tileWidth - 1;
    maskY = tileHeight - 1;
    lastColumnWidth = LastTile(width, tileWidth);
    // 5000 pixels take tiles 256 wide: 136 are left for the last column, which starts at 4864, so
    // there are 4864 / 256 + 1 = 20 columns.
    lastColumnStart = width - lastColumnWidth;
    lastRowHeight = LastTile(height, tileHeight);
    lastRowStart = height - lastRowHeight;
    tilesAcross = lastColumnStart / tileWidth + 1;
    tilesDown = lastRowStart / tileHeight + 1;
    // Keeps tileCount() within an int; dividing tests that without overflowing.
    if (tilesDown > std::numeric_limits<int>::max() / tilesAcross) throw std::bad_alloc();
}

TileArea TileGeometry::area(int tile) const {
    const int column = tile % tilesAcross, row = tile / tilesAcross;
    return {column << tileShiftX, row << tileShiftY, column == tilesAcross - 1 ? lastColumnWidth : tileWidth,
            row == tilesDown - 1 ? lastRowHeight : tileHeight};
}

Zuv::IntExtent TileGeometry::extent(int tile) const {
    const TileArea a = area(tile);
    return {{a.x, a.y}, {a.x + a.width - 1, a.y + a.height - 1}};
}
