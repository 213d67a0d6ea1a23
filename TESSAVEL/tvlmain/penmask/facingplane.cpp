/*
 * Builds pixel-sized axes square to one cube map direction, then measures other pixels' directions
 * along them.
 */
#include "tvlmain/penmask/facingplane.h"

#include <algorithm>

#include "zuvvumo/cubemap.h"

using Zuv::Vector;

FacingPlane::FacingPlane(int faceSize, PixelPoint pixel)
    : ahead(CubePixelToDirection(faceSize, pixel).unit()) {
    const double step = 2.0 / std::max(faceSize - 1, 1);
    Vector<3> across = Vector<3>{0, 1, 0}.cross(ahead);
    // Close to the y axis the first cross product nearly vanishes and gives no usable direction.
    if (across.length() < 0.01) across = Vector<3>{0, 0, 1}.cross(ahead);
    right = across.unit() * step;
    down = across.cross(ahead).unit() * step;
}

Vector<2> FacingPlane::towards(int faceSize, PixelPoint pixel) const {
    const Vector<3> way = CubePixelToDirection(faceSize, pixel).unit();
    return {dot(way, right), dot(way, down)};
}
