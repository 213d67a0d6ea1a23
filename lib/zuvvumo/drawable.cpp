/*
 * Hands a plane's pixels to flat or cube map targets as RGBA, whatever the plane holds, through
 * its own rgbaBlock.
 */
#include "zuvvumo/drawable.h"

#include "zuvvumo/cubicdrawable.h"

void TileBitmap::drawFlat(ScaledDrawable& target, const Zuv::IntExtent& region) const {
    ForEachBlock(geometry_, region, [&](const TileArea& part, int rowLength) {
        // Holds the block's pixels only until drawBlock returns, since the target gets an empty
        // handle.
        TileHandle tile;
        if (const RgbaPixel* pixels = rgbaBlock(part.x, part.y, part.width, part.height, tile))
            target.drawBlock(part.x, part.y, part.width, part.height, rowLength, pixels, {});
        return true;
    });
}

void TileBitmap::drawCubic(CubicDrawable& target, const FaceRects& region,
                           const Zuv::IntExtent& output) const {
    const auto block = [this](int x, int y, int width, int height, TileHandle& tile) {
        return rgbaBlock(x, y, width, height, tile);
    };
    // No cancel flag goes along, so the drawing can't be interrupted.
    target.drawRows(region, output, {geometry_, block});
}
