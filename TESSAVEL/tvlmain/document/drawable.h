#pragma once

#include <array>

#include "tvlmain/document/pixel.h"
#include "tvlmain/document/tilebitmap.h"
#include "zuvcore/geometry.h"
#include "zuvcore/transform.h"

// Takes the shown pixels of a flat document, in blocks that lie within one tile.
class ScaledDrawable {
public:
    virtual ~ScaledDrawable() = default;

    // Rows are rowLength pixels apart. The tile, when there is one, keeps the pixels alive; without it they
    // must be copied before the call returns.
    virtual void drawBlock(int x, int y, int width, int height, int rowLength, const RgbaPixel* pixels,
                           const TileHandle& tile) = 0;

    // Whether the region to draw is given by the first extent alone.
    virtual bool takesFirstExtentOnly() const { return false; }
};

// Takes the shown pixels of a cube map, in rows of the view's own pixels.
class CubicDrawable {
public:
    virtual ~CubicDrawable() = default;

    virtual void drawRun(int x, int y, int count, const RgbaPixel* pixels, const TileHandle& tile) = 0;

    // How the view's row y runs over the cube from column x on: returns the last column, up to last, that is
    // still on the same face. Column x + i shows the pixel (p.x / p.z, p.y / p.z) with p = start + i·step.
    int faceSpan(int x, int y, int& face, int last, Zuv::Point<3>& start, Zuv::Vector<3>& step) const;

protected:
    // What the view computes before it draws. Screen pixel (x, y) looks along origin + x·columnStep -
    // y·rowStep in the cube map's camera frame; each face's transform takes (x, y, 1) to p as above.
    int faceSize_ = 0;
    Zuv::Vector<3> origin_, columnStep_, rowStep_;
    std::array<Zuv::NonUniformTransform<3>, 6> faceTransforms_;
};
