#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <optional>
#include <vector>

#include "tvlmain/document/facerects.h"
#include "tvlmain/document/pixel.h"
#include "tvlmain/document/tilebitmap.h"
#include "zuvcore/geometry.h"
#include "zuvcore/rounding.h"
#include "zuvcore/transform.h"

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

// Takes the shown pixels of a cube map, in rows of the view's own pixels.
class CubicDrawable {
public:
    virtual ~CubicDrawable() = default;

    virtual void drawRun(int x, int y, int count, const RgbaPixel* pixels, const TileHandle& tile) = 0;

    // How the view's row y runs over the cube from column x on: returns the last column, up to last, that is
    // still on the same face. Column x + i shows the pixel (p.x / p.z, p.y / p.z) with p = start + i·step.
    int faceSpan(int x, int y, int& face, int last, Zuv::Point<3>& start, Zuv::Vector<3>& step) const;

    // Draws the view's pixels within output as far as they show something of the region. pixelAt(x, y) gives
    // the cube map's pixels. False when cancelled.
    template <class PixelAt>
    bool drawRows(const FaceRects& region, const Zuv::IntExtent& output, PixelAt pixelAt,
                  const std::atomic<bool>* cancel = nullptr);

protected:
    // What the view computes before it draws. Screen pixel (x, y) looks along
    // origin + x·columnStep - y·rowStep in the cube map's camera frame; each face's transform takes (x, y, 1)
    // to p as above.
    int faceSize_ = 0;
    Zuv::Vector<3> origin_, columnStep_, rowStep_;
    std::array<Zuv::NonUniformTransform<3>, 6> faceTransforms_;
};

template <class PixelAt>
bool CubicDrawable::drawRows(const FaceRects& region, const Zuv::IntExtent& output, PixelAt pixelAt,
                             const std::atomic<bool>* cancel) {
    if (output.isEmpty()) return true;
    std::vector<RgbaPixel> run;  // what is to be drawn up to the column before x
    run.reserve(std::size_t(output.max.x) - output.min.x + 1);
    // Neighbouring columns often show the same pixel.
    std::optional<PixelPoint> known;
    RgbaPixel colour;

    for (int y = output.min.y; y <= output.max.y; ++y) {
        if (cancel && *cancel) return false;
        const auto drawUpTo = [&](int x) {
            if (!run.empty()) drawRun(x - int(run.size()), y, int(run.size()), run.data(), {});
            run.clear();
        };
        int face = 0, lastOnFace = output.min.x - 1;
        Zuv::Point<3> p;
        Zuv::Vector<3> step;
        for (int x = output.min.x; x <= output.max.x; ++x, p += step) {
            if (x > lastOnFace) lastOnFace = faceSpan(x, y, face, output.max.x, p, step);
            const PixelPoint pixel{Zuv::RoundToPixel(p.x / p.z), Zuv::RoundToPixel(p.y / p.z)};
            if (!Zuv::IntExtent(pixel, pixel).isInside(region[face])) {
                drawUpTo(x);
                continue;
            }
            if (known != pixel) {
                known = pixel;
                colour = pixelAt(pixel.x, pixel.y);
            }
            run.push_back(colour);
        }
        drawUpTo(output.max.x + 1);
    }
    return true;
}
