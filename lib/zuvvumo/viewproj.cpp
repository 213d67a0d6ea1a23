/*
 * Converts between pixels with depth codes and points of the world, for perspective, parallel and
 * cube map cameras. The constructor turns the camera record into one matrix, toWorld_, and its
 * inverse; between pixels and world lies a view space whose depth is counted in codes. Pixels
 * reach the world through pixelToView() and toWorld_, and world points come back through
 * toProjection_ and viewToPixel(). Segments are clipped in view space, before any division by
 * depth. For an unknown camera kind, or a cube map less than six pixels wide, the kind stays
 * Invalid and the point conversions give the origin.
 */
#include "zuvvumo/viewproj.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <ostream>

#include "zuvcore/units.h"
#include "zuvvumo/cubemap.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

// The code of farDepth, when nearDepth has code 0: the number of steps between the two.
constexpr double DepthCodes = 4294967294;

// Pixel coordinates beyond it don't fit the integers that lines are drawn with.
constexpr double PixelLimit = (1 << 26) - 1;

// No segment comes closer to the eye, in depth codes.
constexpr double EyeDistance = 0.001;

// A rectangle of the window and the way across it from pixel to pixel.
struct Window {
    Point<2> first;
    double stepX, stepY;

    // An image of a single column has no step of its own and takes that of its rows, and the other way round.
    Window(const Point<2>& from, const Point<2>& to, int width, int height)
        : first(from),
          stepX(width > 1 ? (to.x - from.x) / (width - 1) : 0),
          stepY(height > 1 ? (to.y - from.y) / (height - 1) : 0) {
        // Neither step may stay 0, or the matrix built from them would have no inverse. A single
        // pixel gets the steps 1 and -1.
        if (stepX == 0) stepX = stepY == 0 ? 1 : std::abs(stepY);
        if (stepY == 0) stepY = -std::abs(stepX);
    }
};

// The part of a segment that lies within some bounds, as parameters from a to b. Each bound is a function
// that is negative outside and linear in between: atA and atB hold its values at the ends.
template <std::size_t Bounds>
SegmentClip ClipToBounds(const std::array<double, Bounds>& atA, const std::array<double, Bounds>& atB,
                         double& start, double& end) {
    const auto inside = [](double value) { return value >= 0; };
    const bool keepsA = std::all_of(atA.begin(), atA.end(), inside);
    const bool keepsB = std::all_of(atB.begin(), atB.end(), inside);
    if (keepsA == keepsB) return keepsA ? SegmentClip::Whole : SegmentClip::Nothing;
    for (std::size_t i = 0; i < Bounds; ++i) {
        // With -1 at a and 3 at b, the bound is crossed at -1 / (-1 - 3) = 0.25. Where neither
        // value is negative the quotient may be 0 / 0, but then it isn't used.
        const double crossing = atA[i] / (atA[i] - atB[i]);
        if (!inside(atA[i])) start = std::max(start, crossing);
        if (!inside(atB[i])) end = std::min(end, crossing);
    }
    return keepsA ? SegmentClip::EndMoved : SegmentClip::StartMoved;
}

// How far a point lies behind code 0. The nearest surface has that code: rounding must not put what lies on
// it before it.
double BehindNearest(double code) { return std::abs(code) < 0.5 ? 0 : code; }

// What a cube map can't show lies in a box around the eye.
SegmentClip ClipToOutsideOfBox(const Point<3>& a, const Point<3>& b, double halfSide, double& start,
                               double& end) {
    // Cuts the line with the three pairs of opposite sides, one axis at a time: it is in the box
    // from the last entry to the first exit. Unlike in ClipToBounds(), start and end enclose the
    // part that is hidden, not the part that is kept.
    const Vector<3> way = b - a;
    double enters = 0, leaves = 1;
    bool contained = true;
    for (int k = 0; k < 3; ++k) {
        if (!(std::abs(a[k]) <= halfSide && std::abs(b[k]) <= halfSide)) contained = false;
        // A segment that doesn't move along this axis never crosses these two sides: either it
        // misses the box altogether, or the other axes decide.
        if (way[k] == 0) {
            if (std::abs(a[k]) > halfSide) return SegmentClip::Whole;
            continue;
        }
        // The sign of the way makes -side the side that is met first. From -3 to 3 with halfSide
        // 1, the segment enters at (-1 + 3) / 6 = 1/3 and leaves at (1 + 3) / 6 = 2/3.
        const double side = std::copysign(halfSide, way[k]);
        enters = std::max(enters, (-side - a[k]) / way[k]);
        leaves = std::min(leaves, (side - a[k]) / way[k]);
    }
    if (contained) return SegmentClip::Nothing;
    if (!(enters < leaves)) return SegmentClip::Whole;
    start = enters;
    end = leaves;
    // enters is still 0 when a lies in the box, so the visible part begins at leaves. In the same
    // way leaves is still 1 when b lies in it.
    if (enters == 0) return SegmentClip::StartMoved;
    return leaves == 1 ? SegmentClip::EndMoved : SegmentClip::TwoPieces;
}

}  // namespace

double DepthUnit(const ProjectionParams& params) {
    const double range = params.farDepth - params.nearDepth;
    // Without a depth range the unit must still not be 0: the constructor divides by it and
    // inverts a matrix scaled with it.
    return (range == 0 ? 1 : range) / DepthCodes;
}

double MillimetresPerWorldUnit(const ProjectionParams& params) {
    const double scale = params.lengthScale;
    // A scale that is zero, negative, infinite or not a number counts as 1.
    return (std::isfinite(scale) && scale > 0 ? scale : 1) * Zuv::MillimetresPerUnit(params.lengthUnit);
}

ViewProj::ViewProj(const ProjectionParams& params, int width, int height)
    : kind_(Kind::Invalid), width_(width), height_(height) {
    using Rows = Zuv::NonUniformTransform<3>;
    const double unit = DepthUnit(params);
    const Vector<3> u = params.viewXAxis.unit(), v = params.viewYAxis.unit(), w = params.viewDirection.unit();
    const Vector<3> eye = params.eye - Point<3>{};
    const Point<3>&first = params.windowMinimum, &last = params.windowMaximum;

    switch (params.kind) {
        case CameraKind::Perspective: {
            kind_ = Kind::Perspective;
            // Dividing by z puts the window at distance 1 from the eye, where its corners are the
            // slopes of the rays through the first and the last pixel.
            const Window window({first.x / first.z, first.y / first.z}, {last.x / last.z, last.y / last.z},
                                width, height);
            // View space holds (x * z, y * z, z), with z = code + depthOffset_. The rows multiply
            // that out to z * unit along the pixel's ray, and z * unit is nearDepth + code * unit.
            toWorld_ = Rows::makeFromRows(u * (window.stepX * unit), v * (window.stepY * unit),
                                          (u * window.first.x + v * window.first.y + w) * unit);
            toWorld_.postMultiply(Zuv::UniformTransform<3>::makeTranslation(eye));
            depthOffset_ = params.nearDepth / unit;
            pixelWidth_ = std::abs(window.stepX);
            break;
        }
        case CameraKind::Parallel: {
            kind_ = Kind::Parallel;
            const Vector<3>& rays = params.projectionDirection;
            // Sideways movement for each unit of depth. Rays along (1, 0, 2) have slantX 0.5, so a
            // corner at x = 3, z = 4 moves to x = 1 on the eye's plane.
            const double slantX = rays.x / rays.z, slantY = rays.y / rays.z;
            // The window's corners, moved along the rays to the eye's own plane.
            const Window window({first.x - slantX * first.z, first.y - slantY * first.z},
                                {last.x - slantX * last.z, last.y - slantY * last.z}, width, height);
            const Vector<3> depth = u * slantX + v * slantY + w;
            toWorld_ = Rows::makeFromRows(u * window.stepX, v * window.stepY, depth * unit);
            // The near depth goes into the translation here, so that view space holds plain pixel
            // coordinates and the code itself.
            toWorld_.postMultiply(Zuv::UniformTransform<3>::makeTranslation(
                eye + depth * params.nearDepth + u * window.first.x + v * window.first.y));
            pixelWidth_ = std::abs(window.stepX / unit);
            break;
        }
        case CameraKind::CubeMap:
            if (width < 6) break;  // no pixel for each face
            kind_ = Kind::CubeMap;
            faceSize_ = width / 6;
            toWorld_ = Rows::makeFromRows(u * unit, v * unit, w * unit);
            toWorld_.postMultiply(Zuv::UniformTransform<3>::makeTranslation(eye));
            depthOffset_ = params.nearDepth / unit;
            // A face reaches from -1 to 1 at distance 1, with its first and last pixel on the
            // edges. The maximum avoids a division by zero for faces of one pixel.
            pixelWidth_ = 2.0 / std::max(faceSize_ - 1, 1);
            break;
    }
    toProjection_ = toWorld_.inverse();
}

double ViewProj::seamlessDepth(int x, int y, std::uint32_t code) const {
    if (kind_ != Kind::CubeMap || code == NoDepth) return code;
    // A code on a cube face counts along the pixel's direction vector, whose length differs from
    // pixel to pixel. Multiplying by that length gives the distance from the eye, which doesn't
    // depend on the face. With an offset of 10 and a direction of length 1.5, code 90 becomes 100
    // * 1.5 - 10 = 140.
    return (code + depthOffset_) * CubePixelToDirection(faceSize_, PixelPoint{x, y}).length() - depthOffset_;
}

Point<3> ViewProj::pixelToView(double x, double y, double code) const {
    const double z = code + depthOffset_;
    switch (kind_) {
        case Kind::Perspective:
            return {x * z, y * z, z};
        case Kind::Parallel:
            return {x, y, code};
        case Kind::CubeMap:
            return Point<3>{} + CubePixelToDirection(faceSize_, Point<2>{x, y}) * z;
        case Kind::Invalid:
            break;
    }
    return {};
}

Point<3> ViewProj::viewToPixel(const Point<3>& view) const {
    switch (kind_) {
        case Kind::Perspective:
            // Needs view.z other than 0. clipSegment() sees to that for segments by keeping them
            // EyeDistance in front of the eye.
            return {view.x / view.z, view.y / view.z, view.z - depthOffset_};
        case Kind::Parallel:
            return view;
        case Kind::CubeMap: {
            const Point<3> pixel = DirectionToCubePixel(faceSize_, view);
            return {pixel.x, pixel.y, pixel.z - depthOffset_};
        }
        case Kind::Invalid:
            break;
    }
    return {};
}

Point<3> ViewProj::pixelToWorld(double x, double y, double code) const {
    return kind_ == Kind::Invalid ? Point<3>{} : toWorld_.preMultiply(pixelToView(x, y, code));
}

Point<3> ViewProj::worldToPixel(const Point<3>& world) const {
    return viewToPixel(toProjection_.preMultiply(world));
}

// The ray isn't a unit vector: it is the way in the world that one depth code adds at this pixel.
// Being a vector, it takes no part in the matrix's translation.
Vector<3> ViewProj::viewingRay(double x, double y) const {
    switch (kind_) {
        case Kind::Perspective:
            return toWorld_.preMultiply(Vector<3>{x, y, 1});
        case Kind::Parallel:
            return toWorld_.preMultiply(Vector<3>{0, 0, 1});
        case Kind::CubeMap:
            return toWorld_.preMultiply(CubePixelToDirection(faceSize_, Point<2>{x, y}));
        case Kind::Invalid:
            break;
    }
    return {};
}

void ViewProj::rowToWorld(int x, int y, std::span<const std::uint32_t> codes,
                          std::span<Point<3>> world) const {
    // The shorter span sets the count. Codes are converted as they are, NoDepth too, so telling
    // such pixels apart is up to the caller.
    const std::size_t count = std::min(codes.size(), world.size());
    if (kind_ == Kind::Invalid) {
        std::fill_n(world.begin(), count, Point<3>{});
        return;
    }
    // Along a row, or the part of it on one face, both the ray and the point at depth 0 advance by the same
    // step from pixel to pixel.
    for (std::size_t done = 0; done < count;) {
        const int column = x + int(done);
        std::size_t end = count;
        Vector<3> ray = viewingRay(column, y), rayStep, start = toWorld_.translation(), startStep;
        if (kind_ == Kind::Parallel) {
            start = toWorld_.preMultiply(Point<3>{double(column), double(y), 0}) - Point<3>{};
            startStep = toWorld_.preMultiply(Vector<3>{1, 0, 0});
        } else if (kind_ == Kind::Perspective) {
            rayStep = toWorld_.preMultiply(Vector<3>{1, 0, 0});
        } else {
            // A run ends with its face, because the step changes there. With faces of 100 pixels,
            // column 250 has 50 left, and the next round starts at column 300. A run of one pixel
            // needs no step, and its right neighbour would be on another face.
            const int left = faceSize_ - column % faceSize_;
            end = std::min(count, done + std::size_t(left));
            if (left > 1) rayStep = viewingRay(column + 1, y) - ray;
        }
        for (std::size_t i = done; i < end; ++i) {
            // Multiplying the step by the distance from the run's start, rather than adding it up,
            // keeps rounding errors from growing along the row.
            const double step = double(int(i - done)), z = codes[i] + depthOffset_;
            world[i] = Point<3>{} + (start + startStep * step + (ray + rayStep * step) * z);
        }
        done = end;
    }
}

SegmentClip ViewProj::clipSegment(const Point<3>& a, const Point<3>& b, bool near,
                                  std::array<Point<3>, 4>& pieces) const {
    // The matrix is affine, so a segment stays straight in view space and can be cut there by
    // parameter. The pieces are returned in view space as well, not in pixels.
    const Point<3> from = toProjection_.preMultiply(a), to = toProjection_.preMultiply(b);
    const double nearest = near ? std::max(depthOffset_, EyeDistance) : EyeDistance;
    double start = 0, end = 1;
    SegmentClip result = SegmentClip::Nothing;
    switch (kind_) {
        case Kind::Perspective: {
            const auto bounds = [&](const Point<3>& p) {
                // The same as x / z <= PixelLimit, but multiplied out: that is linear along the
                // segment, as ClipToBounds() needs, and doesn't divide by z.
                const double limit = PixelLimit * p.z;
                return std::array{p.z - EyeDistance, near ? BehindNearest(p.z - depthOffset_) : 0,
                                  limit - p.x,       limit + p.x,
                                  limit - p.y,       limit + p.y};
            };
            result = ClipToBounds(bounds(from), bounds(to), start, end);
            break;
        }
        case Kind::Parallel: {
            const auto bounds = [&](const Point<3>& p) {
                return std::array{near ? BehindNearest(p.z) : 0, PixelLimit - p.x, PixelLimit + p.x,
                                  PixelLimit - p.y, PixelLimit + p.y};
            };
            result = ClipToBounds(bounds(from), bounds(to), start, end);
            break;
        }
        case Kind::CubeMap:
            // A cube map looks in all directions, so there is no plane to clip at. What is too
            // near forms a box, and a segment through it may show on both sides.
            result = ClipToOutsideOfBox(from, to, nearest, start, end);
            break;
        case Kind::Invalid:
            break;
    }

    const Vector<3> way = to - from;
    switch (result) {
        case SegmentClip::Nothing:
            break;
        case SegmentClip::Whole:
            pieces = {from, to};
            break;
        case SegmentClip::StartMoved:
            // For a cube map, start and end enclose the hidden part, so what remains begins at
            // end; for the other kinds it begins at start.
            pieces = {from + way * (kind_ == Kind::CubeMap ? end : start), to};
            break;
        case SegmentClip::EndMoved:
            pieces = {from, from + way * (kind_ == Kind::CubeMap ? start : end)};
            break;
        case SegmentClip::TwoPieces:
            // Two separate segments: the first two points up to the box, the last two from where
            // it is left.
            pieces = {from, from + way * start, from + way * end, to};
            break;
    }
    return result;
}

SegmentClip ViewProj::projectSegment(Point<3>& first, Point<3>& second, const Point<3>& a, const Point<3>& b,
                                     bool near) const {
    std::array<Point<3>, 4> pieces;
    const SegmentClip result = clipSegment(a, b, near, pieces);
    // first and second keep their values when nothing is visible. For TwoPieces they get the piece
    // that begins at a; the other one is to be had from clipSegment().
    if (result == SegmentClip::Nothing) return result;
    first = viewToPixel(pieces[0]);
    second = viewToPixel(pieces[1]);
    return result;
}

Zuv::Plane ViewProj::toViewPlane(const Zuv::Plane& plane, double& scale) const {
    const Vector<3>& n = plane.normal();
    // Putting the matrix into the plane's equation gives the dot products of n with its rows as
    // the new normal, and the translation's share goes to the offset.
    const Vector<3> normal{dot(n, toWorld_.preMultiply(Vector<3>{1, 0, 0})),
                           dot(n, toWorld_.preMultiply(Vector<3>{0, 1, 0})),
                           dot(n, toWorld_.preMultiply(Vector<3>{0, 0, 1}))};
    scale = normal.length();
    const double offset = plane.offset() - dot(n, toWorld_.translation());
    // The plane's point nearest to the view origin. A normal of (0, 0, 2) with offset 6 gives
    // scale 2 and the point (0, 0, 3), and 2 * 3 is 6 again.
    return {normal, Point<3>{} + normal * (offset / (scale * scale))};
}

std::wostream& ViewProj::putOn(std::wostream& out) const {
    // The number is the projection's own Kind, not the CameraKind that files store.
    return out << int(kind_) << L' ' << depthOffset_ << L' ' << toWorld_;
}
