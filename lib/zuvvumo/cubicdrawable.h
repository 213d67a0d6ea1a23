#pragma once

#include <array>
#include <atomic>

#include "zuvcore/extent.h"
#include "zuvcore/geometry.h"
#include "zuvcore/transform.h"
#include "zuvvumo/cubetiles.h"
#include "zuvvumo/pixel.h"

class FaceRects;

// A picture of a cube map, as seen from the middle of the cube. Whoever owns it says where it looks, then
// calls updateFaceTransforms, and VumoDocument::drawCubic draws into it.
//
// The picture counts its pixels' middles: (0, 0) is the middle of the first one, and y grows downwards. (x,
// y) looks along focalLength·forward + (x - centre.x)·right - (y - centre.y)·up in the cube map's camera
// frame.
class CubicDrawable {
public:
    CubicDrawable() = default;
    // Looks where the source does, in a picture of its own size. At scale 1 it is as fine as the faces are.
    CubicDrawable(const CubicDrawable& source, int width, int height, double scale);
    virtual ~CubicDrawable() = default;

    virtual void drawRun(int x, int y, int count, const RgbaPixel* pixels, const TileHandle& tile) = 0;
    virtual void updateFaceTransforms();

    // How the picture's row y runs over the cube from column x on: returns the last column, up to last, that
    // is still on the same face. Column x + i shows the pixel (p.x / p.z, p.y / p.z) with p = start + i·step.
    int faceSpan(int x, int y, int& face, int last, Zuv::Point<3>& start, Zuv::Vector<3>& step) const;

    // Draws the picture's pixels within output as far as they show something of the region. False when
    // cancelled.
    bool drawRows(const FaceRects& region, const Zuv::IntExtent& output, const CubeTiles::Source& source,
                  const std::atomic<bool>* cancel = nullptr);

protected:
    Zuv::Vector<3> forward{0, 0, 1}, right{1, 0, 0}, up{0, 1, 0};  // of unit length
    int faceSize = 0;
    double focalLength = 100;  // from the eye to the picture, in its pixels
    Zuv::Point<2> centre;      // straight ahead
    bool smooth = false;       // blends the faces' pixels unless they are large enough to be seen one by one

    // What was read of the cube map for earlier pictures. When it shows something else there, it must forget.
    CubeTiles tiles;

    // Made by updateFaceTransforms: where (0, 0) looks, and for each face what takes (x, y, 1) to p as above.
    Zuv::Vector<3> cornerRay;
    std::array<Zuv::NonUniformTransform<3>, 6> faceTransforms;
};
