#include "tvlmain/texture/surfacerect.h"

#include <cmath>

#include "tvlmain/document/document.h"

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
    constexpr double vertical = 1e-5;
    const Vector<3>& normal = surface.plane().normal();
    Vector<3> level = normal.cross({0, 0, 1});
    if (level.length() < vertical) level = normal.cross({0, 1, 0});

    SurfaceRect rect;
    rect.right = level.unit();
    rect.down = normal.cross(rect.right).unit();
    const Vector<3> way = *end - *start;
    rect.width = std::abs(dot(way, rect.right));
    rect.height = std::abs(dot(way, rect.down));
    rect.corner = *start + way * 0.5 - rect.right * (rect.width / 2) - rect.down * (rect.height / 2);
    return rect;
}
