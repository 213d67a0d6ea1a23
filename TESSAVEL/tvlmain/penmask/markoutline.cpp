/*
 * Builds mark outlines as points around the origin. Ellipses and rectangles are made from their
 * sizes and turned; image outlines start as pixel corners or a traced contour, and each point goes
 * through ImageLayout::place.
 */
#include "tvlmain/penmask/markoutline.h"

#include "tvlmain/preferences/preferences.h"

using Zuv::Point;

namespace {

Point<2> Turned(double x, double y, Zuv::Angle angle) {
    return {x * angle.cos() - y * angle.sin(), x * angle.sin() + y * angle.cos()};
}

}  // namespace

std::vector<Point<2>> EllipseCurve(double halfWidth, double halfHeight, Zuv::Angle angle) {
    // Control points this far along the tangents make each cubic curve nearly a quarter circle;
    // scaling them by the half sizes keeps the ellipse equally close.
    constexpr double handle = 0.55;
    constexpr Point<2> circle[] = {{1, 0},       {1, handle},  {handle, 1},   {0, 1},        {-handle, 1},
                                   {-1, handle}, {-1, 0},      {-1, -handle}, {-handle, -1}, {0, -1},
                                   {handle, -1}, {1, -handle}, {1, 0}};
    std::vector<Point<2>> points;
    for (const Point<2>& p : circle) points.push_back(Turned(p.x * halfWidth, p.y * halfHeight, angle));
    return points;
}

std::vector<Point<2>> Rectangle(const Point<2>& from, const Point<2>& to, Zuv::Angle angle) {
    return {Turned(from.x, from.y, angle), Turned(to.x, from.y, angle), Turned(to.x, to.y, angle),
            Turned(from.x, to.y, angle), Turned(from.x, from.y, angle)};
}

Point<2> ImageLayout::place(const Point<2>& image) const {
    // The hook lands on the origin. Aspect stretches only the image's own y, so it must come
    // before the turn: with hook (1, 1), scale 2, aspect 0.5 and no turn, (3, 2) goes to (4, 1).
    return Turned((image.x - hook.x) * scale, (image.y - hook.y) * scale * aspect, angle);
}

std::vector<std::vector<Point<2>>> ImageOutline(const RasterTexture& image, const ImageLayout& layout) {
    const int w = image.width(), h = image.height();
    std::vector<std::vector<PixelPoint>> polygons = {{{0, 0}, {w, 0}, {w, h}, {0, h}, {0, 0}}};
    if (bool traced = true; GetPrefBrushOutline(traced), traced) polygons = image.outline(false);

    std::vector<std::vector<Point<2>>> placed;
    for (const auto& polygon : polygons) {
        if (polygon.empty()) continue;
        placed.emplace_back();
        for (const PixelPoint& p : polygon) placed.back().push_back(layout.place({double(p.x), double(p.y)}));
    }
    return placed;
}
