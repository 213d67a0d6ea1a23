/*
 * Spans a rectangle on the plane of the surface under the first pixel, from its place in the world
 * to the place where the second pixel meets that plane. Without a projection, start stays empty
 * and to() returns nothing.
 */
#include "tvlmain/texture/surfacerect.h"

#include <cmath>

#include "tvlmain/document/document.h"
#include "zuvvumo/surfaceframe.h"

using Zuv::Point;
using Zuv::Vector;

RectOnSurface::RectOnSurface(VumoDocument& document, PixelPoint at) : projection(document.projection()) {
    if (!projection) return;
    surface = WorldPlane(document.surfacePlaneAt(at.x, at.y), *projection, 0);
    start = pointAt(at);
}

std::optional<Point<3>> RectOnSurface::pointAt(PixelPoint pixel) const {
    bool isSeen = false;
    const Point<3> point = surface.pointAt(pixel.x, pixel.y, isSeen);
    if (!isSeen) return {};
    return projection->pixelToWorld(point);
}

std::optional<SurfaceRect> RectOnSurface::to(PixelPoint pixel) const {
    const auto end = start ? pointAt(pixel) : std::nullopt;
    if (!end) return {};
    const Vector<3>& normal = surface.plane().normal();
    SurfaceRect rect;
    rect.right = AcrossSurface(normal);
    rect.down = normal.cross(rect.right).unit();
    const Vector<3> way = *end - *start;
    rect.width = std::abs(dot(way, rect.right));
    rect.height = std::abs(dot(way, rect.down));
    // Halfway between the two places is the centre of the rectangle; half of each side back from
    // there is the upper left corner, whichever two opposite corners were picked.
    rect.corner = *start + way * 0.5 - rect.right * (rect.width / 2) - rect.down * (rect.height / 2);
    return rect;
}
