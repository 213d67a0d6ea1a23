/*
 * Draws lines, rectangles and curves of the tools over the flat picture, and supplies the camera
 * for solid things. Positions in the picture go through middleOf() and pixelToView(); positions in
 * the world are projected to pixels first. Lines are cut to overlayClip, while curves are halved
 * until their pieces fit DrawablePoints or can be dropped. The lock display notes its area in
 * overlayTouches.
 */
#include <algorithm>
#include <cmath>

#include "tessavel/documentwindow/curve.h"
#include "tessavel/documentwindow/macnormalview.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tvlmain/cutoutscene/windowcamera.h"
#include "zuvcore/rounding.h"

// What tools draw over the flat picture, and how solid things are laid over it.

using namespace Platform;
using Zuv::RoundToPixel;

namespace {

Zuv::Point<2> middleOf(PixelPoint pixel, PixelPoint offset = {}) {
    return {double(pixel.x) + offset.x, double(pixel.y) + offset.y};
}

// Curves are drawn in pieces that lie within these view points.
constexpr Zuv::IntExtent DrawablePoints({-2000, -2000}, {30000, 30000});
// Ends the recursion for curves that never fit; after ten halvings a piece spans 1/1024 of the
// curve's parameter.
constexpr int MostHalvings = 10;

// A Bézier curve stays within the hull of its four points, so these bounds hold all of it, though
// they may be larger.
Zuv::IntExtent boundsOf(const std::array<Zuv::Point<2>, 4>& points) {
    Zuv::IntExtent bounds;
    for (const Zuv::Point<2>& p : points) bounds.include({RoundToPixel(p.x), RoundToPixel(p.y)});
    return bounds;
}

void addCurve(Context& context, const std::array<Zuv::Point<2>, 4>& p) {
    context.moveTo(p[0]);
    context.curveTo(p[1], p[2], p[3]);
}

}  // namespace

// ---- In the picture

// Only the part near what is being drawn: far zoomed in, the rest reaches very far.
void MacNormalView::addClippedLine(Context& context, const Zuv::Point<2>& from,
                                   const Zuv::Point<2>& to) const {
    // The visible part as fractions of the line, narrowed by each edge in turn. In a room from 0
    // to 100, a level line from x = -50 to 150 gets start = 50/200 = 0.25 and end = 150/200 =
    // 0.75, and so is drawn from 0 to 100.
    double start = 0, end = 1;
    const auto cut = [&](double a, double b) {  // distances inside an edge
        if (a <= 0 && b <= 0) return false;
        // Past the first test at most one distance is zero or negative, so a - b cannot be zero.
        if (a <= 0) start = std::max(start, a / (a - b));
        if (b <= 0) end = std::min(end, a / (a - b));
        return start < end;
    };
    const Zuv::IntExtent& room = overlayClip;
    if (!cut(from.x - room.min.x, to.x - room.min.x) || !cut(room.max.x - from.x, room.max.x - to.x) ||
        !cut(from.y - room.min.y, to.y - room.min.y) || !cut(room.max.y - from.y, room.max.y - to.y))
        return;
    context.moveTo(from + (to - from) * start);
    context.lineTo(from + (to - from) * end);
}

void MacNormalView::drawLine(Context& context, PixelPoint a, PixelPoint b) {
    addClippedLine(context, pixelToView(middleOf(a)), pixelToView(middleOf(b)));
}

void MacNormalView::drawRect(Context& context, PixelPoint a, PixelPoint b) {
    drawPolylines(context, {}, {{a, {b.x, a.y}, b, {a.x, b.y}, a}});
}

void MacNormalView::drawPolylines(Context& context, PixelPoint offset,
                                  const std::vector<std::vector<PixelPoint>>& lines) {
    for (const auto& line : lines)
        for (std::size_t i = 1; i < line.size(); ++i)
            addClippedLine(context, pixelToView(middleOf(line[i - 1], offset)),
                           pixelToView(middleOf(line[i], offset)));
}

void MacNormalView::drawBezierChain(Context& context, PixelPoint offset, std::span<const PixelPoint> points) {
    // Neighbouring curves share an end point: 7 points make two curves, 0 to 3 and 3 to 6. Points
    // left over that do not complete a curve are not drawn.
    for (std::size_t start = 0; start + 3 < points.size(); start += 3) {
        Curve curve;
        for (std::size_t i = 0; i < 4; ++i) curve[i] = pixelToView(middleOf(points[start + i], offset));
        addBezier(context, curve, 0);
    }
}

void MacNormalView::addBezier(Context& context, const Curve& curve, int depth) const {
    const Zuv::IntExtent bounds = boundsOf(curve);
    // Dropping pieces outside the clip before halving keeps the work small, even when the whole
    // curve is huge.
    if (depth > MostHalvings || (bounds & overlayClip).isEmpty()) return;
    if (bounds.isInside(DrawablePoints)) return addCurve(context, curve);
    const auto [begin, end] = halves(curve);
    addBezier(context, begin, depth + 1);
    addBezier(context, end, depth + 1);
}

// ---- In the world

void MacNormalView::drawLine3d(Context& context, const Zuv::Point<3>& a, const Zuv::Point<3>& b) {
    const auto projection = document().projection();
    Zuv::Point<3> from, to;
    if (!projection || projection->projectSegment(from, to, a, b, false) == SegmentClip::Nothing) return;
    drawLine(context, {RoundToPixel(from.x), RoundToPixel(from.y)}, {RoundToPixel(to.x), RoundToPixel(to.y)});
}

void MacNormalView::drawBezier3d(Context& context, const std::array<Zuv::Point<3>, 4>& curve) {
    // Checked once here, because addBezier3d() uses the projection without asking.
    if (document().projection()) addBezier3d(context, curve, 0);
}

void MacNormalView::addBezier3d(Context& context, const std::array<Zuv::Point<3>, 4>& curve,
                                int depth) const {
    if (depth > MostHalvings) return;
    const auto projection = document().projection();
    std::array<Zuv::Point<3>, 4> pixels;
    const SegmentClip chord = projection->projectSegment(pixels[0], pixels[3], curve[0], curve[3], false);
    // A piece whose chord cannot be seen at all is dropped without looking at its inner points.
    if (chord == SegmentClip::Nothing) return;
    // All four points must project unclipped before the curve can be drawn in the view. Otherwise
    // it is halved in the world, so that the pieces that do project whole can still be drawn.
    if (chord == SegmentClip::Whole &&
        projection->projectSegment(pixels[1], pixels[2], curve[1], curve[2], false) == SegmentClip::Whole) {
        Curve shown;
        for (int i = 0; i < 4; ++i) shown[i] = pixelToView({pixels[i].x, pixels[i].y});
        const Zuv::IntExtent bounds = boundsOf(shown);
        if (bounds.isInside(DrawablePoints)) return addCurve(context, shown);
        if ((bounds & DrawablePoints).isEmpty()) return;
    }
    const auto [begin, end] = halves(curve);
    addBezier3d(context, begin, depth + 1);
    addBezier3d(context, end, depth + 1);
}

VumoViewBase::Camera MacNormalView::cameraTransform() const {
    const auto projection = document().projection();
    if (!projection) return {};
    const ProjectionParams& camera = document().camera;
    const bool parallel = projection->kind() == ViewProj::Kind::Parallel;
    const Zuv::Vector<3>&a = camera.viewXAxis, &b = camera.viewYAxis, &c = camera.viewDirection,
          &v = camera.projectionDirection;
    // In a parallel projection the direction is given along the camera's axes, and the sum turns
    // it into world coordinates: (0, 0, 1) gives just c. Other kinds look along c itself.
    const Rect room = contentView().bounds();
    return CameraOfWindow(document(), room.width, room.height,
                          {parallel ? a * v.x + b * v.y + c * v.z : c, a, b}, [&](Point where, double code) {
                              const Zuv::Point<2> pixel = viewToPixel(where);
                              return projection->pixelToWorld(pixel.x, pixel.y, code);
                          });
}

// ---- What the locks let through

void MacNormalView::drawLockDisplay(Context& context) {
    // The image is stretched over the whole document: at a scale of 0.5, a width of 1000 pixels
    // takes up 500 points.
    context.drawImage(
        {double(origin.x), double(origin.y), document().width() * scale(), document().height() * scale()},
        locks.image());
    // Noted one point larger on each side, so that rounding does not leave out the edge.
    const Rect place = viewRect(locks.extent()).inset(-1, -1);
    overlayTouches.add({{RoundToPixel(place.x), RoundToPixel(place.y)},
                        {RoundToPixel(place.right()), RoundToPixel(place.bottom())}});
}
