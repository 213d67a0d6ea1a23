#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/input.h"
#include "tessavel/documentwindow/macnormalview.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/lockdisplay.h"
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
constexpr int MostHalvings = 10;

template <class Curve>
auto halves(const Curve& p) {
    const auto between = [](const auto& a, const auto& b) { return a + (b - a) * 0.5; };
    const auto a = between(p[0], p[1]), b = between(p[1], p[2]), c = between(p[2], p[3]);
    const auto ab = between(a, b), bc = between(b, c), middle = between(ab, bc);
    return std::pair{Curve{p[0], a, ab, middle}, Curve{middle, bc, c, p[3]}};
}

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
    double start = 0, end = 1;
    const auto cut = [&](double a, double b) {  // distances inside an edge
        if (a <= 0 && b <= 0) return false;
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
    for (std::size_t start = 0; start + 3 < points.size(); start += 3) {
        Curve curve;
        for (std::size_t i = 0; i < 4; ++i) curve[i] = pixelToView(middleOf(points[start + i], offset));
        addBezier(context, curve, 0);
    }
}

void MacNormalView::addBezier(Context& context, const Curve& curve, int depth) const {
    const Zuv::IntExtent bounds = boundsOf(curve);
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
    if (document().projection()) addBezier3d(context, curve, 0);
}

void MacNormalView::addBezier3d(Context& context, const std::array<Zuv::Point<3>, 4>& curve,
                                int depth) const {
    if (depth > MostHalvings) return;
    const auto projection = document().projection();
    std::array<Zuv::Point<3>, 4> pixels;
    const SegmentClip chord = projection->projectSegment(pixels[0], pixels[3], curve[0], curve[3], false);
    if (chord == SegmentClip::Nothing) return;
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
    const Rect bounds = contentView().bounds();
    if (!projection || bounds.empty()) return {};
    const ProjectionParams& camera = document().camera;
    const double farthest = std::numeric_limits<std::uint32_t>::max();
    const double width = document().width(), height = document().height();

    Camera result;
    result.perspective = projection->kind() == ViewProj::Kind::Perspective;
    const Zuv::Vector<3>&a = camera.viewXAxis, &b = camera.viewYAxis, &c = camera.viewDirection,
          &v = camera.projectionDirection;
    const Zuv::Vector<3> forward = result.perspective ? c : a * v.x + b * v.y + c * v.z;
    result.worldToEye = Zuv::UniformTransform<3>::makeTranslation(Zuv::Point<3>{} - camera.eye);
    result.worldToEye.postDivide(Zuv::UniformTransform<3>::makeAxesFromZ(forward, a));
    if (dot(a, b.cross(forward)) < 0)
        result.worldToEye.postMultiply(Zuv::UniformTransform<3>::makeReflection({{0, 1, 0}, {}}));

    // The picture's corners, far behind it, and one of them near the eye, go to their places in the window,
    // which spans -1 to 1 with y up and depths from 1 to 0.
    const auto inEye = [&](double x, double y, double code) {
        return result.worldToEye.preMultiply(projection->pixelToWorld(x, y, code));
    };
    const auto inWindow = [&](double x, double y, double depth) {
        const Zuv::Point<2> p = pixelToView({x, y});
        return Zuv::Vector<3>{p.x / (bounds.width / 2) - 1, 1 - p.y / (bounds.height / 2), depth};
    };
    // A near depth of 0 is the eye itself, where all corners meet.
    const double nearest = result.perspective && camera.nearDepth <= 0 ? 1 : 0;
    const Zuv::Point<3> corner = inEye(0, 0, farthest);
    const Zuv::Vector<3> place = inWindow(0, 0, 1);
    const auto edges = Zuv::NonUniformTransform<3>::makeFromRows(inEye(width, 0, farthest) - corner,
                                                                 inEye(0, height, farthest) - corner,
                                                                 inEye(0, 0, nearest) - corner);
    result.eyeToWindow =
        Zuv::NonUniformTransform<3>(Zuv::UniformTransform<3>::makeTranslation(Zuv::Point<3>{} - corner));
    result.eyeToWindow.postDivide(edges);
    result.eyeToWindow.postMultiply(Zuv::NonUniformTransform<3>::makeFromRows(
        inWindow(width, 0, 1) - place, inWindow(0, height, 1) - place, {0, 0, -1}));
    result.eyeToWindow.postMultiply(Zuv::UniformTransform<3>::makeTranslation(place));

    result.depthRatio = !result.perspective    ? 0
                        : camera.nearDepth > 0 ? camera.farDepth / camera.nearDepth
                                               : farthest;
    return result;
}

// ---- What the locks let through

void MacNormalView::drawLockDisplay(Context& context) {
    const Zuv::Point<2> mouse = viewToPixel(View::convert(mouseLocation(), {}, contentView()));
    const LockDisplay locks({RoundToPixel(mouse.x), RoundToPixel(mouse.y)}, *this);
    const Zuv::IntExtent marked = locks.extent();
    if (marked.isEmpty()) return;
    context.drawImage(
        {double(origin.x), double(origin.y), document().width() * scale(), document().height() * scale()},
        locks.image());
    const Rect touched = viewRect(marked).inset(-1, -1);
    overlayExtent |= {{RoundToPixel(touched.x), RoundToPixel(touched.y)},
                      {RoundToPixel(touched.right()), RoundToPixel(touched.bottom())}};
}
