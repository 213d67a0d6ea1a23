/*
 * Shows the finished overview with a frame over it and turns the mouse into movements of the front
 * view. Two overviews are kept: the one shown and the one coming, which takes its place only when
 * complete. changed() drops the one coming and sets the timer; the timer runs drawSome(), which
 * begins a new one and works on it in short slices. The frame is taken from the live view at each
 * drawing, so it can move before the picture does. Mouse positions go through the overview that is
 * shown, whose conversions match what the user sees.
 */
#include "tessavel/navigator/overviewview.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include "platform/input.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/progress.h"
#include "tvlmain/document/enginecontext.h"

using namespace Platform;

namespace {

constexpr double Rest = 0.25;  // seconds without a change before drawing begins
// Looked at between portions only, so a slow portion may make a slice longer.
constexpr auto Slice = std::chrono::milliseconds(8);

Zuv::Point<2> middleOf(const VumoView& view) {
    const Rect room = view.contentView().bounds();
    return view.viewToPixel({room.width / 2, room.height / 2});
}

}  // namespace

OverviewView::OverviewView(Object made) : ThumbSettings(made) {
    const EventKind kinds[] = {Events::ControlClick, Events::MouseWheelMoved};
    addEventTypes(kinds);
}

// While waits is set, draw() leaves the timer alone; otherwise each drawing of a stale picture
// would put off the start again.
void OverviewView::waitForRest() {
    waits = true;
    timer.fireIn(Rest);
}

void OverviewView::changed() {
    isStale = true;
    // It was begun for an earlier state. The one that is shown stays until the next is complete.
    coming.reset();
    waitForRest();
    if (!GetActiveView()) view().invalidate();  // the frame follows at once; a stroke doesn't move it
}

void OverviewView::drawSome() {
    waits = false;
    if (!view().isVisible()) return;  // the next drawing of the view begins again
    // Drawn anew during a drag, other things would lie under the mouse.
    if (isDragging || GetActiveView() || IsProgressActive()) return waitForRest();
    const VumoView* front = TheApp().frontDocumentView();
    if (!front) {
        shown.reset();
        coming.reset();
        return;
    }
    // Cleared at the beginning and not at the end, so that a change during the drawing marks it
    // stale again and starts it over.
    if (std::exchange(isStale, false)) {
        const Rect room = view().bounds();
        drawnWidth = int(room.width);
        drawnHeight = int(room.height);
        // Two points less than the view leave a margin of one point around a picture that fills
        // the room: 220 by 188 gives 218 by 186.
        coming =
            Overview::of(*front, channel ? channel : front->displayMode(), drawnWidth - 2, drawnHeight - 2);
    }
    if (!coming) return;
    const auto end = std::chrono::steady_clock::now() + Slice;
    bool done = false;
    while (!done && std::chrono::steady_clock::now() < end) done = coming->drawSome();
    // A short pause between slices lets the run loop handle events.
    if (!done) return timer.fireIn(0.005);
    shown = std::move(coming);
    view().invalidate();
}

// ---- What shows

VumoView* OverviewView::shownView() const {
    // Null also while the overview still shows another document, so that nobody steers the new one
    // by the old picture.
    VumoView* front = TheApp().frontDocumentView();
    return front && shown && shown->shows(front->document()) ? front : nullptr;
}

// Needs an overview in shown, as pixelAt() does: ask shownView() first. Rounded down to whole
// points: 201 points in a room of 220 begin at 9.
Rect OverviewView::place() const {
    const Rect room = view().bounds();
    return {std::floor((room.width - shown->width()) / 2), std::floor((room.height - shown->height()) / 2),
            double(shown->width()), double(shown->height())};
}

void OverviewView::draw(Context& context) {
    const Rect room = view().bounds();
    // After a change of size the old picture is still drawn, centred, until a fitting one is
    // there.
    if (int(room.width) != drawnWidth || int(room.height) != drawnHeight) isStale = true;
    if (isStale && !waits) waitForRest();
    const VumoView* front = shownView();
    if (!front) return;

    const Rect picture = place();
    context.save();
    context.clip(room);
    context.drawImage(picture, shown->image());
    context.clip(picture);
    // addFrame() counts from the picture's corner. The rectangle is kept in the view's
    // coordinates, so the corner is subtracted there.
    context.translate(picture.x, picture.y);
    // Red on white, so that it shows on every picture.
    for (const bool onTop : {false, true}) {
        context.setStrokeColour(onTop ? Colour(1, 0.25, 0.2) : Colour(1, 1, 1));
        // The wider white line shows one point on each side of the red one.
        context.setLineWidth(onTop ? 1.5 : 3.5);
        context.beginPath();
        shown->addFrame(context, *front);
        if (drawsRectangle)
            context.addRect({std::min(corner.x, opposite.x) - picture.x,
                             std::min(corner.y, opposite.y) - picture.y, std::abs(corner.x - opposite.x),
                             std::abs(corner.y - opposite.y)});
        if (!context.pathEmpty()) context.strokePath();
    }
    context.restore();
}

// ---- The mouse

Zuv::Point<2> OverviewView::pixelAt(Point where) const {
    const Rect picture = place();
    return shown->pixelAt({where.x - picture.x, where.y - picture.y});
}

int OverviewView::hitTest(Point where) { return shownView() && place().contains(where) ? 1 : 0; }

void OverviewView::beginTracking(Point where) {
    const VumoView* front = shownView();
    isDragging = true;
    drawsRectangle = mouseButton() == 2;
    corner = opposite = where;
    // With no offset, the left button brings the view's middle to the mouse at once.
    grabbed = {};
    if (!front || mouseButton() != 3) return;
    const Rect picture = place();
    // The third button keeps the distance: if the middle shows at (100, 80) and the press is at
    // (110, 85), track() subtracts (10, 5) and nothing jumps.
    grabbed = where - (Point{picture.x, picture.y} + (shown->pointOf(middleOf(*front)) - Point{}));
}

bool OverviewView::track(int, Point where) {
    VumoView* front = shownView();
    if (!front) return false;
    const Rect picture = place();
    where = {std::clamp(where.x, picture.x, picture.right()),
             std::clamp(where.y, picture.y, picture.bottom())};
    if (drawsRectangle) {
        opposite = where;
        view().invalidate();
        return false;
    }
    const Zuv::Point<2> centre = pixelAt(where - grabbed);
    // The zoom stays as it is; only the pixel in the middle changes.
    front->setZoom(front->zoom(), &centre, false, false);
    return false;
}

void OverviewView::endTracking(Point, bool cancelled) {
    isDragging = false;
    if (!std::exchange(drawsRectangle, false)) return;
    view().invalidate();
    VumoView* front = shownView();
    // A rectangle narrower or lower than two points counts as a mere click and zooms nothing.
    if (cancelled || !front || std::abs(corner.x - opposite.x) < 2 || std::abs(corner.y - opposite.y) < 2)
        return;
    front->zoomToRect(pixelAt(corner), pixelAt(opposite));
}

std::function<void()> OverviewView::keepSettings() {
    const VumoView* front = shownView();
    if (!front) return [] {};
    // The middle is captured now, the view looked up only when the function runs, as another
    // document may be in front by then. A rectangle hasn't moved the view, so there is nothing to
    // put back.
    return [this, centre = middleOf(*front)] {
        if (VumoView* now = drawsRectangle ? nullptr : shownView())
            now->setZoom(now->zoom(), &centre, false, false);
    };
}

Status OverviewView::handleEvent(HandlerCall& call, const Event& event) {
    if (!event.is(Events::MouseWheelMoved)) return ThumbSettings::handleEvent(call, event);
    Point where;
    if (event.get(Params::MouseLocation, where)) return EventNotHandled;
    where = View::convert(where, {}, view());
    if (!hitTest(where)) return EventNotHandled;
    VumoView* front = shownView();
    // A panorama's overview may have been drawn anew since the last notch, with that pixel in its middle.
    const bool goesOn = where == turnedAt && (middleOf(*front) - turnedTo).length() < 1;
    // A mouse that has moved, or a view that has moved by a pixel or more, begins with the pixel
    // under the mouse.
    const Zuv::Point<2> pixel = goesOn ? turnedTo : pixelAt(where);
    turnedAt = where;
    turnedTo = pixel;
    const int notches = event.valueOr(Params::WheelDelta, 0);
    // One event zooms by 16 steps at most, even if it reports 40 notches.
    for (int i = 0; i < std::min(std::abs(notches), 16); ++i)
        notches > 0 ? front->zoomIn(false, &pixel) : front->zoomOut(false, &pixel);
    return NoError;
}
