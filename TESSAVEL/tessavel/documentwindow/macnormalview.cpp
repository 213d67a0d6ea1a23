/*
 * Shows a flat picture as a window onto a plane: origin says where the picture's corner lies in
 * the view, currentZoom how large its pixels are. Zooming, dragging and new layouts end in
 * scrollTo, which sets origin and the scroll bars together; the bars, the keys and automatic
 * scrolling go through scrollByPart, which moves from where origin is. Since the conversions
 * depend on both values, a pixel that is to keep its place must be worked out before either
 * changes.
 */
#include "tessavel/documentwindow/macnormalview.h"

#include <cmath>
#include <numeric>

#include "platform/input.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/panels.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/rounding.h"

using namespace Platform;
using Zuv::RoundToPixel;

namespace {

// Beside the parts of the scroll bars: both go to their beginning or end.
constexpr int ScrollHome = 1000, ScrollEnd = 1001;

// How far the parts scroll, in lengths of what shows.
double stepOf(int part) {
    switch (part) {
        case ControlPart::UpArrow:
            return -0.1;
        case ControlPart::DownArrow:
            return 0.1;
        case ControlPart::PageUp:
            return -1;
        case ControlPart::PageDown:
            return 1;
    }
    return 0;
}

// The ratio at which the pixels just fill the room in one direction and fit in the other.
ZoomRatio fitting(std::int64_t width, std::int64_t height, const Rect& room) {
    const int across = std::max(1, RoundToPixel(room.width)), down = std::max(1, RoundToPixel(room.height));
    // Compares the two ratios by cross products, in 64 bits and without dividing. For 2000 by 1000
    // pixels in a room of 500 by 500, the width decides and gives 500:2000; setZoom reduces that
    // to 1:4. A room without size counts as 1, so the ratio is never zero.
    return height * across < width * down ? ZoomRatio{across, int(width)} : ZoomRatio{down, int(height)};
}

}  // namespace

MacNormalView::MacNormalView(MacVumoDocument& itsDocument, Window window) : VumoView(itsDocument, window) {
    for (const Control bar : {horizontalBar, verticalBar})
        bar.setAction([this](Control scrolled, int part) { scrollByPart(scrolled, part); });
}

void MacNormalView::placeWindow() {
    Zuv::IntExtent bounds;
    if (GetPrefDefaultWindowSize(bounds) && !bounds.isEmpty()) {
        window().setBounds(WindowPart::Structure, {bounds.min.x, bounds.min.y, bounds.max.x, bounds.max.y});
        window().constrain();
        zoomToFit(false);
    } else {
        placeNewWindow(0, 0);
    }
    if (zoomHistory().empty()) recordCurrentZoom();
    firstZoom = currentZoom;
}

void MacNormalView::keepWhole() {
    // The picture is refitted only while it still has the zoom that was chosen for it. Another
    // zoom, or a resize by the user that emptied firstZoom, ends this.
    if (screenMode() != Normal || firstZoom != currentZoom) return;
    const Rect room = contentView().bounds();
    if (shownLength(document().width()) <= room.width && shownLength(document().height()) <= room.height)
        return;
    zoomToFit(true);
    firstZoom = currentZoom;
}

// ---- Pixels and view points

Zuv::Point<2> MacNormalView::pixelToView(const Zuv::Point<2>& p) const {
    // Whole numbers stand for the middles of pixels, hence the half. At 2:1 with the origin at 0,
    // pixel 3 covers 6 to 8 points and its middle is at 7.
    return {origin.x + (p.x + 0.5) * scale(), origin.y + (p.y + 0.5) * scale()};
}

Zuv::Point<2> MacNormalView::viewToPixel(const Zuv::Point<2>& p) const {
    return {(p.x - origin.x) / scale() - 0.5, (p.y - origin.y) / scale() - 0.5};
}

FaceRects MacNormalView::visibleFaceRects() const {
    const Rect bounds = contentView().bounds();
    const Zuv::Point<2> a = viewToPixel({0, 0}), b = viewToPixel({bounds.width, bounds.height});
    // Rounded outwards, so that pixels cut by the view's edge are included.
    return FaceRects(document())
        .plus({{Zuv::ToPixel(std::floor(a.x)), Zuv::ToPixel(std::floor(a.y))},
               {Zuv::ToPixel(std::ceil(b.x)), Zuv::ToPixel(std::ceil(b.y))}});
}

Zuv::IntExtent MacNormalView::visibleRect() const {
    const FaceRects rects = visibleFaceRects();
    return rects.count() ? rects[0] : Zuv::IntExtent();
}

Zuv::Point<2> MacNormalView::centrePixel() const {
    const Zuv::IntExtent bounds = contentBounds();
    return viewToPixel(
        {(double(bounds.min.x) + bounds.max.x) / 2, (double(bounds.min.y) + bounds.max.y) / 2});
}

int MacNormalView::shownLength(int pixels) const {
    return int(std::int64_t(pixels) * currentZoom.num / currentZoom.den);
}

// ---- Scrolling

double MacNormalView::scrollRange(double room, int pixels) const {
    // In the document's pixels, as the scroll bars count. It is negative when the picture is
    // smaller than the room.
    return (shownLength(pixels) - room) / scale();
}

void MacNormalView::scrollTo(const Zuv::Point<2>& centre) {
    const auto place = [&](Control bar, double room, int pixels, double at) {
        const double visible = room / scale(), range = scrollRange(room, pixels);
        // The position is the pixel edge at the view's left or top. With 800 points at 2:1, 400
        // pixels show; to centre pixel 500 it is 300.5 and the origin -601, which puts that
        // pixel's middle at 400. A picture that fits has a negative range, and half of it centres
        // the picture: 400 points in 800 start at 200.
        const double position = range > 0 ? std::clamp(at - visible / 2 + 0.5, 0.0, range) : range / 2;
        bar.setViewSize(RoundToPixel(visible));
        bar.setRange(0, RoundToPixel(range));
        bar.setValue(RoundToPixel(position));
        return -RoundToPixel(position * scale());
    };
    const Rect bounds = contentView().bounds();
    origin = {place(horizontalBar, bounds.width, document().width(), centre.x),
              place(verticalBar, bounds.height, document().height(), centre.y)};
    redrawContent();
    pictureMoved();
}

void MacNormalView::scrollByPart(Control bar, int part) {
    const auto scrolled = [&](Control along, double room, int pixels, int before) {
        const double range = scrollRange(room, pixels);
        // A direction in which the picture fits is left alone, as it must stay centred.
        if (range <= 0 || (along != bar && part != ScrollHome && part != ScrollEnd)) return before;
        // A dragged indicator already holds the new place. Otherwise the origin is the start,
        // being finer than the bar's rounded value when pixels are enlarged.
        double position = part == ControlPart::Indicator ? along.value() : -before / scale();
        position += stepOf(part) * room / scale();
        if (part == ScrollHome) position = 0;
        if (part == ScrollEnd) position = range;
        position = std::clamp(position, 0.0, range);
        along.setValue(RoundToPixel(position));
        return -RoundToPixel(position * scale());
    };
    const Rect bounds = contentView().bounds();
    const PixelPoint before = origin;
    origin = {scrolled(horizontalBar, bounds.width, document().width(), before.x),
              scrolled(verticalBar, bounds.height, document().height(), before.y)};
    if (origin == before) return;
    redrawContent();  // there is always an overlay above it: nothing could be moved
    pictureMoved();
    InvalidateNavigator();
}

void MacNormalView::autoScroll(Point mouse) {
    const Rect bounds = contentView().bounds();
    if (mouse.x < 0)
        scrollByPart(horizontalBar, ControlPart::UpArrow);
    else if (mouse.x > bounds.width)
        scrollByPart(horizontalBar, ControlPart::DownArrow);
    else if (mouse.y < 0)
        scrollByPart(verticalBar, ControlPart::UpArrow);
    else if (mouse.y > bounds.height)
        scrollByPart(verticalBar, ControlPart::DownArrow);
}

void MacNormalView::dragScroll(Point from, Point to) {
    // Moves the centre against the mouse: 10 points to the right at 2:1 take it 5 pixels to the
    // left.
    scrollTo(centrePixel() + (viewToPixel(from) - viewToPixel(to)));
}

void MacNormalView::layoutControls() {
    // Taken before the new layout, so that the same pixel returns to the middle afterwards.
    const Zuv::Point<2> centre = centrePixel();
    VumoView::layoutControls();
    scrollTo(centre);
    InvalidateNavigator();
}

// ---- Zoom

void MacNormalView::setZoom(ZoomRatio zoom, const Zuv::Point<2>* centre, bool resizeWindow, bool record) {
    if (zoom.num < 1 || zoom.den < 1 || IsLarger(minZoom(), zoom)) zoom = minZoom();
    if (IsLarger(zoom, maxZoom())) zoom = maxZoom();
    // Reduced, so that equal zooms such as 2:4 and 1:2 also compare as equal.
    const int common = std::gcd(zoom.num, zoom.den);
    zoom = {zoom.num / common, zoom.den / common};
    const Zuv::Point<2> before = centrePixel(), wanted = centre ? *centre : before;
    if (!resizeWindow && zoom == currentZoom && wanted == before) return;

    currentZoom = zoom;
    if (resizeWindow) {
        const Bounds frame = window().bounds(WindowPart::Content);
        const Rect room = contentView().bounds();
        // What the window holds beside the picture's room keeps its size; the room itself becomes
        // as large as the picture shown.
        window().resize(frame.width() - RoundToPixel(room.width) + shownLength(document().width()),
                        frame.height() - RoundToPixel(room.height) + shownLength(document().height()));
    }
    // Comes after the resize, since the place of the centre depends on the room's new size.
    scrollTo(wanted);
    InvalidateNavigator();
    refreshZoomStatus();
    if (record) recordZoom({zoom, wanted});
}

Point MacNormalView::zoomAbout(Point where, ZoomRatio zoom) {
    const PixelPoint pixel = pixelAt(where);
    const Rect room = contentView().bounds();
    // Old scale over new. With the middle at 400 and the mouse at 100, going from 1:1 to 2:1 makes
    // it 0.5, and the point at 250 becomes the centre. What was 150 to its left is then 300 to its
    // left, at 100 as before.
    const double shrink = scale() * zoom.den / zoom.num;
    const Zuv::Point<2> centre = viewToPixel(
        {where.x + (room.width / 2 - where.x) * shrink, where.y + (room.height / 2 - where.y) * shrink});
    setZoom(zoom, &centre, false, true);
    const Point now = pixelToView({double(pixel.x), double(pixel.y)});
    // Limits on the zoom or the scrolling can still shift the pixel. Up to two points, or one
    // enlarged pixel, counts as staying; beyond that the pixel's new place is returned, provided
    // that it is in the picture and in view.
    const double near = std::max(2.0, scale());
    const bool stays = std::abs(now.x - where.x) <= near && std::abs(now.y - where.y) <= near;
    return stays || !isInPicture(pixel) || !room.contains(now) ? where : now;
}

void MacNormalView::zoomToRect(const Zuv::Point<2>& a, const Zuv::Point<2>& b) {
    const Zuv::Extent<2> marked(a, b);
    const Zuv::IntExtent pixels =
        wholePicture() &
        Zuv::IntExtent({Zuv::ToPixel(std::floor(marked.min.x)), Zuv::ToPixel(std::floor(marked.min.y))},
                       {Zuv::ToPixel(std::ceil(marked.max.x)), Zuv::ToPixel(std::ceil(marked.max.y))});
    if (pixels.isEmpty()) return;
    // Both ends are included: pixels 10 to 19 have their centre at 14.5, and are 10 in number.
    const Zuv::Point<2> centre{(pixels.min.x + pixels.max.x) / 2.0, (pixels.min.y + pixels.max.y) / 2.0};
    setZoom(fitting(pixels.max.x - pixels.min.x + 1, pixels.max.y - pixels.min.y + 1, contentView().bounds()),
            &centre, false, true);
}

void MacNormalView::zoomToFit(bool resizeWindow) {
    if (wholePicture().isEmpty()) return;
    const ZoomRatio zoom = fitting(document().width(), document().height(), contentView().bounds());
    // Below the smallest zoom, setZoom would enlarge the picture again and size the window for
    // that, so the window is then left as it is.
    setZoom(zoom, nullptr, resizeWindow && IsLarger(zoom, minZoom()), true);
}

// ---- Keys and commands

Status MacNormalView::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(Events::CommandProcess) && event.valueOr(Params::Command, {}).id == "zOfi"_code) {
        bool resizes = true;
        GetPrefFitWindowResize(resizes);
        zoomToFit(resizes && screenMode() == Normal);
        return NoError;
    }
    if (event.is(Events::CommandUpdateStatus)) {
        const CommandStatus status(event);
        if (status.isDisabled) return NoError;
        if (status.id() == "zOfi"_code) return status.enable();
    }
    // The keys scroll and then still reach VumoView, as there is no return here.
    if (event.is(Events::KeyDown) || event.is(Events::KeyRepeat)) {
        const Control bar = event.valueOr(Params::KeyModifiers, 0) & CommandKey ? horizontalBar : verticalBar;
        switch (event.valueOr(Params::KeyCharacter, 0)) {
            case KeyChar::Home:
                scrollByPart(bar, ScrollHome);
                break;
            case KeyChar::End:
                scrollByPart(bar, ScrollEnd);
                break;
            case KeyChar::PageUp:
                scrollByPart(bar, ControlPart::PageUp);
                break;
            case KeyChar::PageDown:
                scrollByPart(bar, ControlPart::PageDown);
                break;
        }
    }
    if (event.is(Events::WindowBoundsChanged) && event.valueOr(Params::BoundsAttributes, 0) & UserResize)
        firstZoom.reset();
    if (event.is(Events::WindowConstrain)) keepWhole();
    return VumoView::handleEvent(call, event);
}
