/*
 * Moves the frame of a new picture into the plane of a placed one that it nearly coincides with
 * and overlaps. Points spread over the new picture, as it would stand without its offset, are
 * measured against the planes of the visible cutouts, from the topmost down. The first that fits
 * gives its plane, and the frame is turned as little as that needs. When none fits, the frame
 * comes back unchanged.
 */
#include "tvlmain/cutout/commonplane.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/document.h"
#include "zuvcore/rounding.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

constexpr double OnSurface = 0.9;  // the least cosine between both
// How much lies between the planes, as a part of the picture's size: somewhere in it, and where one of them
// was put. That point is exact, whatever the tilt.
constexpr double Nearly = 0.02, Exactly = 0.001;

// Points all over the picture.
std::vector<Point<3>> pointsOf(const Zuv::NonUniformTransform<3>& placement, const Zuv::IntExtent& image) {
    constexpr int steps = 16;
    std::vector<Point<3>> points;
    for (int i = 0; i <= steps; ++i)
        for (int k = 0; k <= steps; ++k)
            points.push_back(placement.preMultiply(
                Point<3>{image.min.x + double(image.max.x - image.min.x) * i / steps,
                         image.min.y + double(image.max.y - image.min.y) * k / steps, 0}));
    return points;
}

}  // namespace

SurfaceFrame InPlaneOfCutoutBelow(const VumoDocument& document, const CutoutSource& source,
                                  const CutoutSettings& settings, const SurfaceFrame& frame) {
    const auto projection = document.projection();
    const CFloatingCutoutImp* const placed = PlacedCutouts(document);
    // Models and pictures that lean more than about 26 degrees from the surface (cosine 0.9) stay
    // as they are.
    if (!placed || !projection || !source.image || !(std::abs(dot(frame.w, frame.normal)) > OnSurface))
        return frame;
    CutoutSettings onSurface = settings;
    onSurface.offset = 0;
    const std::vector<Point<3>> points =
        pointsOf(source.placement(document, frame, onSurface), source.imageRect());
    // The first and last points are opposite corners, so this is the diagonal. With 1000 the
    // tolerances are 20 all over the picture and 1 at an origin.
    const double size = points.front().distance(points.back());

    const auto isOneSurface = [&](const FloatingCutoutDataImp& other) {
        const Zuv::Plane &its = other.plane.plane(), own{frame.w, frame.origin};
        // Either origin may be the one that fits. With a tilt of one degree, planes that meet at
        // one origin are 8.7 apart 500 away, which is too much for the other origin but still
        // within the wider tolerance.
        const double shift = std::min(std::abs(its.distance(frame.origin)),
                                      std::abs(own.distance(its.project(other.frame.origin))));
        return shift <= Exactly * size;
    };
    const auto isBelow = [&](const FloatingCutoutDataImp& other) {
        if (!isOneSurface(other)) return false;
        TileHandle tile;
        return std::ranges::all_of(points,
                                   [&](const Point<3>& point) {
                                       return std::abs(other.plane.plane().distance(point)) <= Nearly * size;
                                   }) &&
               std::ranges::any_of(points, [&](const Point<3>& point) {
                   // Being in one plane isn't enough: the other cutout must also cover a pixel
                   // where this one will be seen.
                   const Point<3> seen = projection->worldToPixel(point);
                   const float* const covers = other.coverage()->pixelForRead(
                       Zuv::RoundToPixel(seen.x), Zuv::RoundToPixel(seen.y), tile);
                   return covers && *covers > 0;
               });
    };
    CutoutSet visible;
    placed->visibleCutouts(visible);
    for (const auto& cutout : visible | std::views::reverse) {  // the topmost first
        const auto* const item = PlacedItem(cutout.get());
        if (!item || item->source.model || !isBelow(item->data())) continue;
        const Zuv::Plane& plane = item->data().plane.plane();
        // A plane's normal may point to either side. The frame must keep facing the way it did, or
        // the picture would be turned over.
        const auto towards = [&](const Vector<3>& old) {
            return dot(old, plane.normal()) < 0 ? -plane.normal() : plane.normal();
        };
        SurfaceFrame result = frame;
        result.origin = plane.project(frame.origin);
        result.normal = towards(frame.normal);
        result.w = towards(frame.w);
        // Needs the new w: what u has along it is taken off, so the picture keeps its direction
        // within the plane. With u = (1, 0, 0) and w = (0.1, 0, 0.995) that gives about (0.995, 0,
        // -0.1).
        result.u = (frame.u - result.w * dot(frame.u, result.w)).unit();
        result.v = result.w.cross(result.u);
        return result;
    }
    return frame;
}
