/*
 * Shows a document flat, at a zoom and an origin, from a rendered copy of its pixels. Changes of
 * zoom and position come together in moveTo, which sets origin and asks for a redraw. The document
 * fills rendered through drawBlock when drawFlat is called: in whole by drawContent if the copy is
 * empty, in part by invalidate. viewToPixel and pixelToView link the two coordinate systems for
 * drawing and for the mouse.
 */
#include "tessavel/documentwindow/simpleview.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/document/document.h"
#include "zuvcore/rounding.h"

using namespace Platform;

Zuv::Point<2> SimpleView::viewToPixel(const Zuv::Point<2>& p) const {
    // Whole numbers are the centres of pixels. With the origin at 10 and a scale of 4, pixel 0
    // covers 10 to 14, and 12 gives 0.
    return {(p.x - origin.x) / scale() - 0.5, (p.y - origin.y) / scale() - 0.5};
}

Zuv::Point<2> SimpleView::pixelToView(const Zuv::Point<2>& p) const {
    return {origin.x + (p.x + 0.5) * scale(), origin.y + (p.y + 0.5) * scale()};
}

FaceRects SimpleView::visibleFaceRects() const {
    const Rect bounds = contentView().bounds();
    const Zuv::Point<2> a = viewToPixel({0, 0}), b = viewToPixel({bounds.width, bounds.height});
    // Rounded outwards, so that pixels which show in part are included.
    return FaceRects(document())
        .plus({{Zuv::ToPixel(std::floor(a.x)), Zuv::ToPixel(std::floor(a.y))},
               {Zuv::ToPixel(std::ceil(b.x)), Zuv::ToPixel(std::ceil(b.y))}});
}

Zuv::IntExtent SimpleView::visibleRect() const {
    const FaceRects rects = visibleFaceRects();
    return rects.count() ? rects[0] : Zuv::IntExtent();
}

void SimpleView::moveTo(const Zuv::Point<2>& centre) {
    const Rect bounds = contentView().bounds();
    const auto place = [&](double room, double size, double at) {
        const double whole = size * scale();
        // A picture smaller than the view is centred: 400 in 800 begins at 200. A larger one is
        // clamped so that no gap opens at its edges: 1600 in 800 stays between -800 and 0. Since
        // whole exceeds room there, the lower limit is below the upper.
        return std::round(whole <= room ? (room - whole) / 2
                                        : std::clamp(room / 2 - (at + 0.5) * scale(), room - whole, 0.0));
    };
    origin = {place(bounds.width, document().width(), centre.x),
              place(bounds.height, document().height(), centre.y)};
    redrawContent();
    redrawOverlay();
}

void SimpleView::setZoom(ZoomRatio zoom, const Zuv::Point<2>* centre, bool, bool record) {
    if (IsLarger(zoom, maxZoom())) zoom = maxZoom();
    if (IsLarger(minZoom(), zoom)) zoom = minZoom();
    const Rect bounds = contentView().bounds();
    // Must be found before currentZoom changes, as the middle of the view is meant at the old
    // zoom.
    const Zuv::Point<2> middle = centre ? *centre : viewToPixel({bounds.width / 2, bounds.height / 2});
    currentZoom = zoom;
    moveTo(middle);
    refreshZoomStatus();
    // The centre that was asked for is recorded, even if moveTo had to hold the picture at an
    // edge.
    if (record) recordZoom({zoom, middle});
}

void SimpleView::zoomToRect(const Zuv::Point<2>& a, const Zuv::Point<2>& b) {
    const Rect bounds = contentView().bounds();
    // Both corner pixels belong to the area, hence the 1: from 0 to 99 are 100 pixels.
    const double fit =
        std::min(bounds.width / (std::abs(a.x - b.x) + 1), bounds.height / (std::abs(a.y - b.y) + 1));
    const Zuv::Point<2> centre{(a.x + b.x) / 2, (a.y + b.y) / 2};
    // Whole ratios that still fit: 8.7 becomes 8 to 1, and 0.3 becomes 1 to 4, as 3.33 is rounded
    // up.
    setZoom(fit >= 1 ? ZoomRatio{int(fit), 1} : ZoomRatio{1, int(std::ceil(1 / fit))}, &centre, false, true);
}

void SimpleView::zoomToFit(bool) {
    zoomToRect({0, 0}, {document().width() - 1.0, document().height() - 1.0});
}

void SimpleView::dragScroll(Point from, Point to) {
    const Rect bounds = contentView().bounds();
    // The centre moves against the mouse, so the picture goes with it: 30 to the right shows what
    // was 30 further left.
    moveTo(viewToPixel({bounds.width / 2 + from.x - to.x, bounds.height / 2 + from.y - to.y}));
}

void SimpleView::placeWindow() {
    placeNewWindow(0, 0);
    // Gives the history a first entry to go back to.
    if (zoomHistory().empty()) recordCurrentZoom();
}

void SimpleView::discardBackingStore() {
    // An empty copy is the sign for drawContent to render the whole again.
    rendered.clear();
    redrawContent();
}

void SimpleView::invalidate(const FaceRects& region, bool deferred) {
    if (region.isEmpty()) return;
    // While there is no copy, nothing needs mending; drawContent will make it with the change
    // included.
    if (!rendered.empty()) document().drawFlat(*this, displayMode(), region[0], region[0]);
    // The corners are centres of the neighbouring pixels, which leaves half a pixel of margin. At
    // a scale of 4 and origin 0, pixels 4 to 6 cover 16 to 28, and 14 to 30 is redrawn.
    const Zuv::Point<2> a = pixelToView({region[0].min.x - 1.0, region[0].min.y - 1.0});
    const Zuv::Point<2> b = pixelToView({region[0].max.x + 1.0, region[0].max.y + 1.0});
    const Rect changed{a.x, a.y, b.x - a.x, b.y - a.y};
    if (deferred)
        contentView().invalidate(changed);
    else
        contentView().draw(changed);
}

void SimpleView::drawBlock(int x, int y, int width, int height, int rowLength, const RgbaPixel* pixels,
                           const TileHandle&) {
    // The block's rows are rowLength apart, those of the copy as far as the document is wide. The
    // copy must have its full size by now.
    for (int row = 0; row < height; ++row)
        std::copy_n(pixels + std::ptrdiff_t(row) * rowLength, width,
                    rendered.data() + std::ptrdiff_t(y + row) * document().width() + x);
}

void SimpleView::drawContent(Context& context, const Area& part) {
    const int width = document().width(), height = document().height();
    if (rendered.empty()) {
        rendered.resize(std::size_t(width) * std::size_t(height));
        const Zuv::IntExtent all({0, 0}, {width - 1, height - 1});
        document().drawFlat(*this, displayMode(), all, all);
    }
    // Painted from the back: grey around the picture, the checkerboard where it is transparent,
    // then the picture.
    context.setFillColour(Colour::fromRGB(0.5, 0.5, 0.5));
    context.fillRect(part.bounds());
    const Rect picture{origin.x, origin.y, width * scale(), height * scale()};
    context.fillRect(picture, checkerboard);
    // The empty function releases nothing, for rendered goes on owning the pixels.
    context.drawImage(picture, Image::over(rendered.data(), {width, height, PixelForm::Rgba}, [] {}));
}

void SimpleView::drawLine(Context& context, PixelPoint a, PixelPoint b) {
    // Runs between pixel centres and just adds to the path; stroking is left to the caller.
    context.moveTo(pixelToView({double(a.x), double(a.y)}));
    context.lineTo(pixelToView({double(b.x), double(b.y)}));
}

void SimpleView::drawRect(Context& context, PixelPoint a, PixelPoint b) {
    // The first corner is repeated at the end to close the outline.
    drawPolylines(context, {0, 0}, {{a, {b.x, a.y}, b, {a.x, b.y}, a}});
}

void SimpleView::drawPolylines(Context& context, PixelPoint offset,
                               const std::vector<std::vector<PixelPoint>>& lines) {
    // A line of fewer than two points adds nothing.
    for (const auto& line : lines)
        for (std::size_t i = 1; i < line.size(); ++i)
            drawLine(context, {line[i - 1].x + offset.x, line[i - 1].y + offset.y},
                     {line[i].x + offset.x, line[i].y + offset.y});
}
