/*
 * Draws lines, rectangles, curves and the lock display over a panorama seen from inside a cube.
 * Pixels become directions from the eye and points of the scene go through the document's
 * projection; both end as Seen points, with z the depth before the eye. Clipping happens on these,
 * before onScreen divides by z, because the division makes no sense at or behind the eye. addLine
 * and addBezier only add to the context's path and leave stroking to the caller.
 */
#include <cmath>

#include "tessavel/documentwindow/curve.h"
#include "tessavel/documentwindow/maccubicview.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tvlmain/cutoutscene/windowcamera.h"
#include "zuvvumo/cubemap.h"

// What tools draw over the panorama.

using namespace Platform;
using Zuv::Vector;

namespace {

constexpr int MostHalvings = 10;

// How far inside each edge of the room a seen point lies, and before the eye.
std::array<double, 5> insides(const Zuv::Point<3>& p, const Zuv::IntExtent& room) {
    // Positive means inside. Multiplying the edges by z saves the division and keeps the values
    // linear along a line, which addLine needs. With room.max.x = 100, x = 150 and z = 2, the
    // point is 200 - 150 = 50 inside and appears at 75.
    return {p.z, p.x - room.min.x * p.z, room.max.x * p.z - p.x, p.y - room.min.y * p.z,
            room.max.y * p.z - p.y};
}

Point onScreen(const Zuv::Point<3>& p) { return {p.x / p.z, p.y / p.z}; }

}  // namespace

MacCubicView::Seen MacCubicView::seen(const Zuv::Point<3>& world) const {
    return seen(document().projection()->toProjection().preMultiply(world) - Zuv::Point<3>{});
}

Vector<3> MacCubicView::pixelRay(PixelPoint pixel) const {
    return CubePixelToDirection(faceSize, pixel).unit();
}

// Gives a flat plane that touches the unit sphere at the pixel: its middle, then a step of one
// pixel across and one down. A cube face reaches from -1 to 1, so a pixel is 2 / faceSize wide at
// its middle, 0.002 for a face of 1000.
std::array<Vector<3>, 3> MacCubicView::pixelPlane(PixelPoint pixel) const {
    const Vector<3> middle = pixelRay(pixel);
    Vector<3> across = Vector<3>{0, 1, 0}.cross(middle);
    // Looking straight up or down, the cross product with the vertical nearly vanishes and has no
    // usable direction, so another axis takes its place.
    if (across.length() < 0.01) across = Vector<3>{0, 0, 1}.cross(middle);
    across = across.unit();
    return {middle, across * (2.0 / faceSize), across.cross(middle) * (2.0 / faceSize)};
}

// ---- Lines

void MacCubicView::addLine(Context& context, const Seen& from, const Seen& to) const {
    const auto a = insides(from, overlayClip), b = insides(to, overlayClip);
    double start = 0, end = 1;
    for (std::size_t edge = 0; edge < a.size(); ++edge) {
        // Both ends lie beyond the same edge, and so does all between them. Past this test the
        // divisors below can't be zero, as one end is inside and the other isn't.
        if (a[edge] <= 0 && b[edge] <= 0) return;
        // With a = -1 and b = 3 the line enters at -1 / -4 = 0.25 of its length. The latest entry
        // and the earliest exit count.
        if (a[edge] <= 0) start = std::max(start, a[edge] / (a[edge] - b[edge]));
        if (b[edge] <= 0) end = std::min(end, a[edge] / (a[edge] - b[edge]));
    }
    // The line passes a corner of the room without touching it.
    if (start >= end) return;
    context.moveTo(onScreen(from + (to - from) * start));
    context.lineTo(onScreen(from + (to - from) * end));
}

void MacCubicView::drawLine(Context& context, PixelPoint a, PixelPoint b) {
    addLine(context, seen(pixelRay(a)), seen(pixelRay(b)));
}

void MacCubicView::drawLine3d(Context& context, const Zuv::Point<3>& a, const Zuv::Point<3>& b) {
    if (document().projection()) addLine(context, seen(a), seen(b));
}

void MacCubicView::drawPolylines(Context& context, PixelPoint offset,
                                 const std::vector<std::vector<PixelPoint>>& lines) {
    // The points are pixel offsets on a plane around offset, so a shape keeps its form where it
    // crosses from one cube face to another.
    const auto [middle, across, down] = pixelPlane(offset);
    for (const auto& line : lines) {
        Seen last;
        for (std::size_t i = 0; i < line.size(); ++i) {
            const Seen next = seen(middle + across * line[i].x + down * line[i].y);
            if (i > 0) addLine(context, last, next);
            last = next;
        }
    }
}

void MacCubicView::drawRect(Context& context, PixelPoint a, PixelPoint b) {
    const Vector<3> from = pixelRay(a), to = pixelRay(b), middle = from + to, diagonal = to - from;
    // Opposite directions cancel out and leave no middle to lay the rectangle around.
    if (middle.length() < 1e-9) return;
    Vector<3> across = Vector<3>{0, 1, 0}.cross(middle.unit());
    across = across.length() > 0.01 ? across.unit() : right;
    const Vector<3> down = across.cross(middle).unit();
    // Both rays have length 1, so the diagonal is at right angles to their sum. Its parts along
    // across and down lead from the first corner to the two that weren't given.
    const Seen corners[] = {seen(from), seen(from + across * dot(diagonal, across)), seen(to),
                            seen(from + down * dot(diagonal, down))};
    for (int i = 0; i < 4; ++i) addLine(context, corners[i], corners[(i + 1) % 4]);
}

// ---- Curves

void MacCubicView::addBezier(Context& context, const std::array<Seen, 4>& p, int depth) const {
    bool allInside = true;
    std::array<int, 5> outside{};
    for (const Seen& point : p) {
        const auto inside = insides(point, overlayClip);
        for (std::size_t edge = 0; edge < inside.size(); ++edge) {
            outside[edge] += inside[edge] <= 0;
            allInside = allInside && inside[edge] > 0;
        }
    }
    // A Bézier curve stays within the hull of its control points. When all four are beyond one
    // edge, nothing of it can show.
    if (std::ranges::count(outside, int(p.size()))) return;
    // A curve on the screen is only nearly what perspective makes of one: nearer points are larger.
    const auto [nearest, farthest] = std::ranges::minmax(p, {}, &Seen::z);
    // Depths from 2 to 2.9 are even enough to draw at once, from 2 to 3.2 the curve is halved
    // again. At the last depth a piece is drawn as it is, even if it crosses an edge, provided it
    // lies before the eye.
    if ((allInside && farthest.z < 1.5 * nearest.z) || (depth == MostHalvings && nearest.z > 0)) {
        context.moveTo(onScreen(p[0]));
        context.curveTo(onScreen(p[1]), onScreen(p[2]), onScreen(p[3]));
        return;
    }
    // Some control point is at or behind the eye and can't be put on the screen, so this tiny
    // piece is left out. Ten halvings make at most 1024 pieces.
    if (depth == MostHalvings) return;
    const auto [begin, end] = halves(p);
    addBezier(context, begin, depth + 1);
    addBezier(context, end, depth + 1);
}

void MacCubicView::drawBezier3d(Context& context, const std::array<Zuv::Point<3>, 4>& p) {
    if (document().projection()) addBezier(context, {seen(p[0]), seen(p[1]), seen(p[2]), seen(p[3])}, 0);
}

void MacCubicView::drawBezierChain(Context& context, PixelPoint offset, std::span<const PixelPoint> points) {
    const auto [middle, across, down] = pixelPlane(offset);
    // Neighbouring curves share an end point: 7 points give curves from 0 and from 3. Points left
    // over that don't complete a curve are ignored.
    for (std::size_t start = 0; start + 3 < points.size(); start += 3) {
        std::array<Seen, 4> curve;
        for (std::size_t i = 0; i < curve.size(); ++i)
            curve[i] = seen(middle + across * points[start + i].x + down * points[start + i].y);
        addBezier(context, curve, 0);
    }
}

// ---- Solid things, and what the locks let through

VumoViewBase::Camera MacCubicView::cameraTransform() const {
    const auto projection = document().projection();
    // Without a projection there is no way from the view to the scene, and the caller gets a
    // default camera.
    if (!projection) return {};
    const auto inWorld = [&](const Vector<3>& way) { return projection->toWorld().preMultiply(way).unit(); };
    const Rect room = contentView().bounds();
    Camera result = CameraOfWindow(
        document(), room.width, room.height, {inWorld(forward), inWorld(right), inWorld(up)},
        [&](Point where, double code) {
            const Vector<3> behind = rayAt(where) / focalLength * (code + projection->depthOffset());
            return projection->toWorld().preMultiply(Zuv::Point<3>{} + behind);
        });
    // The corner of a cube whose faces are 1 away is at (1, 1, 1), about 1.73 from the eye.
    result.depthRatio *= std::sqrt(3.0);  // depths count along the faces' axes: corners are that much farther
    return result;
}

void MacCubicView::drawLockDisplay(Context& context) {
    drawOverlayImage(context, locks.extent(), locks.image());
}
