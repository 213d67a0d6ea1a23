/*
 * Keeps track of which pixels of a document are touched, as one rectangle or as six in a cube map,
 * whose faces lie side by side in a strip. The constructor settles the count, and a region of no
 * document keeps 0 and so stays empty. Polygons are clipped in projection space first, then
 * projected, and their bounds widened by the margin and rounded outwards. What is added ends in
 * addRect, which cuts it to the faces.
 */
#include "zuvvumo/facerects.h"

#include <algorithm>
#include <cmath>

#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/documentframe.h"

using Zuv::IntExtent;
using Zuv::Plane;
using Zuv::Point;
using Zuv::Vector;

namespace {

// The part of a polygon on the positive side of all planes.
template <std::size_t N>
ViewPolygon ClipToPlanes(ViewPolygon polygon, const std::array<Plane, N>& planes) {
    for (const Plane& plane : planes) {
        if (polygon.empty()) break;
        polygon = ClipPolygonToPlane(polygon, plane, false);
    }
    return polygon;
}

Plane ThroughEye(const Vector<3>& normal) { return {normal, {}}; }

}  // namespace

// Walks round the outline, keeping the corners inside and adding a point wherever an edge changes
// sides. A corner exactly on the plane counts as outside, but an edge that reaches it from inside
// puts it back as its crossing point. A polygon that merely touches the plane comes out empty.
ViewPolygon ClipPolygonToPlane(const ViewPolygon& polygon, const Plane& plane, bool negative) {
    ViewPolygon result;
    if (polygon.empty()) return result;
    const auto inside = [&](const Point<3>& p) { return negative ? -plane.distance(p) : plane.distance(p); };
    const auto cross = [&](const Point<3>& p, const Point<3>& q) {
        const double atP = inside(p), atQ = inside(q);
        // With distances 3 at p and -1 at q, the crossing lies -3 / (-1 - 3) = 0.75 of the way to
        // q. The divisor can't be 0, as the signs differ.
        if ((atP > 0) != (atQ > 0)) result.push_back(p + (q - p) * (-atP / (atQ - atP)));
    };
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        if (i > 0) cross(polygon[i - 1], polygon[i]);
        if (inside(polygon[i]) > 0) result.push_back(polygon[i]);
    }
    // The edge that closes the outline comes last, so that its crossing point keeps its place in
    // the order.
    cross(polygon.back(), polygon.front());
    return result;
}

std::array<ViewPolygon, 6> SplitCubePolygon(int s, const ViewPolygon& polygon, double margin) {
    // How far sideways a face sees for each unit ahead: 6 / 4 = 1.5 for 5 pixels and a margin of
    // 1. A face of one pixel divides by 1 instead of 0.
    const double reach = (s + margin) / std::max(s - 1, 1);
    const Vector<3> axes[] = {{0, 0, 1}, {1, 0, 0}, {0, 0, -1}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}};
    std::array<ViewPolygon, 6> parts;
    for (int face = 0; face < 6; ++face) {
        const Vector<3>& ahead = axes[face];
        // An axis square to the one ahead. Its sign doesn't matter, because the clipping below is
        // the same on both sides.
        const Vector<3> side = ahead.x == 0 ? Vector<3>{1, 0, 0} : Vector<3>{0, 0, 1};
        const Vector<3> other = ahead.cross(side);
        parts[face] = ClipToPlanes<5>(
            polygon, {ThroughEye(ahead), ThroughEye(ahead * reach - side), ThroughEye(ahead * reach + side),
                      ThroughEye(ahead * reach - other), ThroughEye(ahead * reach + other)});
    }
    return parts;
}

FaceRects::FaceRects(const DocumentFrame& document)
    : count_(1), width_(document.tileGeometry().width), height_(document.tileGeometry().height) {
    const Zuv::Handle<ViewProj> projection = document.projection();
    // Without a camera the document counts as a single flat picture.
    if (!projection) return;
    parallel_ = projection->kind() == ViewProj::Kind::Parallel;
    if (projection->isCubeMap()) {
        count_ = 6;
        faceSize_ = projection->faceSize();
    }
}

bool FaceRects::isEmpty() const {
    return std::all_of(rects_.begin(), rects_.end(), [](const IntExtent& rect) { return rect.isEmpty(); });
}

IntExtent FaceRects::faceArea(int face) const {
    if (count_ == 1) return {{0, 0}, {width_ - 1, height_ - 1}};
    // Extents include their last pixel: with faces of 100, face 2 has columns 200 to 299.
    return {{face * faceSize_, 0}, {face * faceSize_ + faceSize_ - 1, std::min(faceSize_, height_) - 1}};
}

FaceRects& FaceRects::addRect(const IntExtent& rect) {
    // Divides a rectangle that crosses faces: with faces of 100, columns 150 to 250 become 150 to
    // 199 on face 1 and 200 to 250 on face 2.
    for (int face = 0; face < count_; ++face) rects_[face] |= rect & faceArea(face);
    return *this;
}

void FaceRects::addPoint(PixelPoint pixel) {
    addRect({pixel, pixel});
    // Copies are looked up only for a pixel within the strip of six faces.
    if (count_ < 6 || !IntExtent(pixel, pixel).isInside({{0, 0}, {6 * faceSize_ - 1, faceSize_ - 1}})) return;
    for (int face = 0; face < 6; ++face)
        if (PixelPoint copy; CubePixelCopy(faceSize_, pixel, face, copy)) addRect({copy, copy});
}

void FaceRects::addBounds(int face, const Zuv::Extent<2>& bounds, double margin) {
    if (bounds.isEmpty()) return;
    // With a margin of 1, 10.4 to 12.2 becomes 9 to 14. Cutting to the face here matters, because
    // the margin would otherwise run into the next face of the strip, which is no neighbour in
    // this polygon's sense, and addRect would count it there.
    addRect(IntExtent({Zuv::ToPixel(std::floor(bounds.min.x - margin)),
                       Zuv::ToPixel(std::floor(bounds.min.y - margin))},
                      {Zuv::ToPixel(std::ceil(bounds.max.x + margin)),
                       Zuv::ToPixel(std::ceil(bounds.max.y + margin))}) &
            faceArea(face));
}

void FaceRects::addPolygon(const ViewPolygon& polygon, double margin) {
    if (count_ == 0) return;
    Zuv::Extent<2> bounds;
    if (count_ == 6) {
        const std::array<ViewPolygon, 6> parts = SplitCubePolygon(faceSize_, polygon, margin);
        for (int face = 0; face < 6; ++face) {
            bounds = {};
            for (const Point<3>& p : parts[face]) bounds |= CubeDirectionOnFace(faceSize_, p, face);
            addBounds(face, bounds, margin);
        }
        return;
    }

    // The margin widens the picture for the clipping too, so that a polygon just outside it still
    // counts when its margin reaches in.
    const double right = width_ - 1 + margin, bottom = height_ - 1 + margin;
    if (parallel_) {
        for (const Point<3>& p :
             ClipToPlanes<4>(polygon, {Plane({1, 0, 0}, {-margin, 0, 0}), Plane({-1, 0, 0}, {right, 0, 0}),
                                       Plane({0, 1, 0}, {0, -margin, 0}), Plane({0, -1, 0}, {0, bottom, 0})}))
            bounds |= Point<2>{p.x, p.y};
    } else {
        // The first plane drops what lies behind the eye, where dividing by z would mirror it. The
        // others are the picture's edges multiplied by z: x / z > -margin becomes x + margin·z >
        // 0.
        for (const Point<3>& p : ClipToPlanes<5>(
                 polygon, {ThroughEye({0, 0, 1}), ThroughEye({1, 0, margin}), ThroughEye({-1, 0, right}),
                           ThroughEye({0, 1, margin}), ThroughEye({0, -1, bottom})}))
            bounds |= Point<2>{p.x / p.z, p.y / p.z};
    }
    addBounds(0, bounds, margin);
}

void FaceRects::clip(const IntExtent& rect) {
    for (IntExtent& own : rects_) own &= rect;
}

void FaceRects::unite(const FaceRects& other) {
    for (int face = 0; face < count_; ++face) rects_[face] |= other.rects_[face];
}

void FaceRects::intersect(const FaceRects& other) {
    for (int face = 0; face < count_; ++face) rects_[face] &= other.rects_[face];
}
