/*
 * Outlines are stored as offsets from the mouse and handed to the view together with its pixel, so
 * the mouse is not added here. The kinds in pixels pass their points on unchanged. The Frac kinds
 * first go through ToPixels, in each draw, because the width is that of the document in the view:
 * the same cursor gets another size over another document.
 */
#include "tvlmain/pseudocursor/outlinepc.h"

#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "zuvcore/rounding.h"

namespace {

// Both directions are scaled by the width, which keeps the shape whatever the height is. In a
// document 800 wide, (0.5, 0.25) becomes (400, 200).
std::vector<PixelPoint> ToPixels(const std::vector<Zuv::Point<2>>& parts, const VumoViewBase& view) {
    const double width = view.document().width();
    std::vector<PixelPoint> pixels;
    pixels.reserve(parts.size());
    for (const Zuv::Point<2>& p : parts)
        pixels.push_back({Zuv::RoundToPixel(width * p.x), Zuv::RoundToPixel(width * p.y)});
    return pixels;
}

}  // namespace

Zuv::Handle<PseudoCursor> BezierPC::create(std::vector<PixelPoint> points) {
    auto cursor = Zuv::MakeHandle<BezierPC>();
    cursor->points_ = std::move(points);
    return cursor;
}

void BezierPC::draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) {
    view.drawBezierChain(context, mouse, points_);
}

Zuv::Handle<PseudoCursor> BezierFracPC::create(std::vector<Zuv::Point<2>> points) {
    auto cursor = Zuv::MakeHandle<BezierFracPC>();
    cursor->points_ = std::move(points);
    return cursor;
}

void BezierFracPC::draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) {
    view.drawBezierChain(context, mouse, ToPixels(points_, view));
}

Zuv::Handle<PseudoCursor> PolyPC::create(std::vector<std::vector<PixelPoint>> polylines) {
    auto cursor = Zuv::MakeHandle<PolyPC>();
    cursor->polylines_ = std::move(polylines);
    return cursor;
}

void PolyPC::draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) {
    view.drawPolylines(context, mouse, polylines_);
}

Zuv::Handle<PseudoCursor> PolyFracPC::create(std::vector<std::vector<Zuv::Point<2>>> polylines) {
    auto cursor = Zuv::MakeHandle<PolyFracPC>();
    cursor->polylines_ = std::move(polylines);
    return cursor;
}

void PolyFracPC::draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) {
    std::vector<std::vector<PixelPoint>> pixels;
    // Lines are converted one by one and an empty one stays empty, so no two of them get joined.
    for (const auto& polyline : polylines_) pixels.push_back(ToPixels(polyline, view));
    view.drawPolylines(context, mouse, pixels);
}
