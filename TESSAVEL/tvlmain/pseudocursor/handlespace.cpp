/*
 * Turns pixels into points and lines of sight and back, so that handles can be dragged in the same
 * way in the world, on a flat picture or on a panorama. The methods choose among these three by
 * isSphere and isWorld. A drag can take the line from sight and pass it to NearestBetween, or cut
 * it with a plane in pointOn.
 */
#include "tvlmain/pseudocursor/handlespace.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

using Zuv::Point;
using Zuv::Vector;

bool IsAtHandle(const VumoViewBase& view, PixelPoint mouse, PixelPoint handle) {
    constexpr double reach = 5;
    const double scale = double(view.zoom().num) / view.zoom().den;
    // The reach is rounded to whole document pixels, at least one, and scaled back. At a scale of
    // 0.25 that is 20 pixels, or 5 on the screen; at 8 it is one pixel, and as the comparison is
    // strict, a neighbour 8 away is out.
    const double most = std::max(1, Zuv::RoundToPixel(reach / scale)) * scale;
    const Vector<2> way = view.pixelToView({double(mouse.x), double(mouse.y)}) -
                          view.pixelToView({double(handle.x), double(handle.y)});
    return std::abs(way.x) < most && std::abs(way.y) < most;
}

Point<3> NearestBetween(const Point<3>& a, const Point<3>& b, const Zuv::Line<3>& line) {
    const Vector<3> way = b - a;
    Point<3> nearest, onLine;
    Zuv::ClosestPointsOfLines(nearest, onLine, {way.unit(), a}, line);
    const double part = dot(nearest - a, way) / dot(way, way);
    // The part is clamped to the stretch, so 1.3 gives b. If a and b coincide, the division by
    // zero isn't finite and a is returned.
    return std::isfinite(part) ? a + way * std::clamp(part, 0.0, 1.0) : a;
}

HandleSpace::HandleSpace(const VumoDocument& document, Kind kind)
    : kind_(kind), projection_(document.projection()), eye_(document.camera.eye) {}

Point<3> HandleSpace::pointAt(PixelPoint pixel) const {
    if (isSphere()) return Point<3>() + CubePixelToDirection(projection_->faceSize(), pixel).unit();
    return {double(pixel.x), double(pixel.y), 0};
}

std::optional<PixelPoint> HandleSpace::pixelOf(const Point<3>& point) const {
    if (isSphere()) return CubeDirectionToFacePixel(projection_->faceSize(), point);
    if (!isWorld()) return PixelPoint{Zuv::RoundToPixel(point.x), Zuv::RoundToPixel(point.y)};
    Point<3> pixel, same;
    // A segment of no length tests the single point: unless it comes through whole, it has no
    // pixel.
    if (!projection_ || projection_->projectSegment(pixel, same, point, point, false) != SegmentClip::Whole)
        return {};
    return PixelPoint{Zuv::RoundToPixel(pixel.x), Zuv::RoundToPixel(pixel.y)};
}

Zuv::Line<3> HandleSpace::sight(PixelPoint pixel) const {
    if (isSphere()) return {pointAt(pixel) - Point<3>(), {}};
    // On a flat picture the line runs along z, so only x and y count for what is nearest.
    if (!isWorld() || !projection_) return {{0, 0, 1}, pointAt(pixel)};
    const bool parallel = projection_->kind() == ViewProj::Kind::Parallel;
    // Parallel rays share no eye, so the line goes through the pixel's own point at depth 0.
    return {projection_->viewingRay(pixel.x, pixel.y).unit(),
            parallel ? projection_->pixelToWorld(pixel.x, pixel.y, 0) : eye_};
}

Vector<3> HandleSpace::sightTo(const Point<3>& point) const {
    if (projection_ && projection_->kind() == ViewProj::Kind::Parallel)
        return projection_->viewingRay(0, 0).unit();
    return (point - eye_).unit();
}

std::optional<Point<3>> HandleSpace::pointOn(const Zuv::Plane& plane, PixelPoint pixel) const {
    const Zuv::Line<3> line = sight(pixel);
    const Point<3> point = Zuv::IntersectLinePlane(line, plane);
    const double distance = dot(point - line.point, line.direction);
    const bool parallel = !projection_ || projection_->kind() == ViewProj::Kind::Parallel;
    // Lines from the eye show only what is ahead of them. A parallel one starts at an arbitrary
    // depth, so a negative distance is valid there.
    if (!std::isfinite(distance) || (distance <= 0 && !parallel)) return {};
    return point;
}
