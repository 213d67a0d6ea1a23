/*
 * Runs a pick from its start to its end. A PointPicker registers with the one shared PointPick,
 * which holds it in asking and refuses others meanwhile. The pick is told of the mouse through
 * note and take, and its send functions pass that on to the picker as presses and moves. Click,
 * cancel key, cancel() and a view or document that goes away lead to PointPick::end, which calls
 * finish, and that restores the cursor and outline before it calls ended.
 */
#include "tessavel/documentwindow/pointpick.h"

#include <algorithm>
#include <cmath>

#include "platform/eventkinds.h"
#include "platform/helptag.h"
#include "platform/input.h"
#include "platform/workspace.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/brush/applicator.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/toolboxstate.h"
#include "zuvvumo/viewproj.h"

using namespace Platform;

Zuv::Point<3> PickPlace::inMillimetres() const {
    if (!document) return {};
    const double unit = MillimetresPerWorldUnit(document->camera);
    // The point is the one picked at the moment of the call; the pixel of this place isn't read.
    // Ask while the place is still the current one.
    const Zuv::Point<3> world = GetPickedPoint().world;
    return {world.x * unit, world.y * unit, world.z * unit};
}

// ---- PointPicker

PointPicker::PointPicker() = default;
// Without this, asking would be left pointing to a picker that is gone. The derived part is
// already destroyed here, so its own ended isn't called; a class that needs the call must cancel
// in its own destructor.
PointPicker::~PointPicker() { cancel(); }

bool PointPicker::begin(int cursor) {
    PointPick& pick = Views().pick;
    // Comes first, so that a refusal leaves cursor, outline and picker as they were.
    if (!pick.begin(*this)) return false;
    picking = true;
    pressPoint.reset();
    // Must be read before SetToolCursor replaces it, since finish puts this one back.
    toolCursor = Views().toolCursor();
    outline.emplace();
    SetToolCursor(cursor);
    SetPseudoCursor(nullptr);
    return true;
}

void PointPicker::cancel() {
    // The way through end clears asking as well; finish then resets picking, so a second cancel
    // does nothing.
    if (picking) Views().pick.end(false);
}

void PointPicker::press(const PickPlace& place, Point where) {
    pressPoint = where;
    start = place;
    pressed(place);
}

bool PointPicker::isDragging() const {
    constexpr double clickReach = 10;
    const Point where = Views().pick.viewPoint;
    // Both conditions are needed: another pixel, and more than 10 in one direction. From a press
    // at (100, 100), (110, 100) is still a click and (111, 100) a drag, but at a large zoom the
    // latter stays a click if it lies in the same pixel.
    return pressPoint && !(Views().pick.pixel == start.pixel) &&
           (std::abs(where.x - pressPoint->x) > clickReach || std::abs(where.y - pressPoint->y) > clickReach);
}

void PointPicker::finish(const PickPlace& place, bool withClick) {
    picking = false;
    SetToolCursor(toolCursor);
    outline->bringBack();
    outline.reset();
    if (!withClick) return ended({}, Pick::Cancelled);
    // Comes last, when nothing of this pick is left to restore, so that ended can begin the next
    // one. pressPoint is still set, which isDragging needs.
    ended(place, isDragging() ? Pick::Drag : Pick::Click);
}

void LetPick(PointPicker& picker) {
    const VumoView* front = TheApp().frontDocumentView();
    if (!front) return picker.cancel();
    const Window documentWindow = front->window();
    // The events sent below can end the pick in the document's window, and finish then resets
    // picking, which ends the loop.
    while (picker.isPicking()) {
        const TrackedMouse mouse = trackMouse();
        if (mouse.step == MouseStep::Cancelled) {
            picker.cancel();
            break;
        }
        // Keys aren't sent on as mouse events; the condition is checked again, in case cancelKey
        // has ended the pick.
        if (mouse.step == MouseStep::Key) continue;
        Event event(mouse.step == MouseStep::Down    ? Events::MouseDown
                    : mouse.step == MouseStep::Up    ? Events::MouseUp
                    : mouse.step == MouseStep::Moved ? Events::MouseMoved
                                                     : Events::MouseDragged);
        event.set(Params::MouseLocation, mouse.where);
        event.set(Params::KeyModifiers, mouse.modifiers);
        event.set(Params::MouseButton, 1);
        send(event, documentWindow);
    }
    // While the dialog keeps the mouse's moves from the document, the tool's outline would stand still there.
    Views().erasePseudoCursor();
}

void MoveBesidePicture(Window dialog) {
    const VumoView* front = TheApp().frontDocumentView();
    if (!front || !dialog) return;
    const Bounds usable = Workspace::usableBounds(), picture = front->window().bounds(WindowPart::Structure);
    const Bounds frame = dialog.bounds(WindowPart::Structure), content = dialog.bounds(WindowPart::Content);
    // Takes the side with more room. With usable space from 0 to 1440 and a picture from 300 to
    // 1400, that is the left; a frame 260 wide goes to 40, one 400 wide to 0, where it covers part
    // of the picture.
    const bool atLeft = picture.left - usable.left > usable.right - picture.right;
    const int left = atLeft ? std::max(usable.left, picture.left - frame.width())
                            : std::min(usable.right - frame.width(), picture.right);
    // The window is moved by its content, hence the width of the frame's left border is added; the
    // height on the screen stays.
    dialog.move(left + (content.left - frame.left), content.top);
    dialog.constrain();
}

// ---- PointPick

bool PointPick::begin(PointPicker& picker) {
    if (asking) return false;
    asking = &picker;
    hit = false;
    cancelKey = Handler::install(EventTarget::userFocus(), {Events::KeyDown},
                                 [this](HandlerCall&, const Event& event) -> Status {
                                     // Other keys are passed on, so that typing still works during
                                     // a pick.
                                     if (!isCancelKey(event)) return EventNotHandled;
                                     end(false);
                                     return NoError;
                                 });
    // Without a front document, view and document stay as the last pick left them.
    if (VumoView* front = TheApp().frontDocumentView()) {
        view = front;
        document = &front->document();
    }
    return true;
}

void PointPick::end(bool withClick) {
    hideHelpTag();
    // Cleared before finish is called: an end from within ended then returns at once, and a begin
    // from there isn't refused.
    PointPicker* const ending = std::exchange(asking, nullptr);
    if (!ending) return;
    cancelKey.remove();
    ending->finish({hit, document, pixel}, withClick);
}

bool PointPick::isDragFromPicture() const { return asking && asking->pressPoint && asking->start.hit; }

void PointPick::note(Point where, PixelPoint itsPixel) {
    viewPoint = where;
    pixel = itsPixel;
}

void PointPick::take(VumoView& itsView, bool isHit) {
    view = &itsView;
    document = &itsView.document();
    displayMode = itsView.displayMode();
    zoom = itsView.zoom();
    hit = isHit;
}

void PointPick::sendDown() {
    if (asking) asking->press({hit, document, pixel}, viewPoint);
}

void PointPick::sendMove() {
    if (asking) asking->moved({hit, document, pixel});
}

void PointPick::sendLeave(PixelPoint where) {
    // The members document and pixel stay, so the functions that read the pick still answer for
    // the last place; just the picker hears that the mouse is outside.
    hit = false;
    if (asking) asking->moved({false, nullptr, where});
}

Status PointPick::sendKey(const Event& key) {
    const bool used = asking && asking->arrowKey(key.valueOr(Params::KeyCharacter, 0),
                                                 key.valueOr(Params::KeyModifiers, 0));
    return used ? NoError : EventNotHandled;
}

void PointPick::pickFromScreenPoint(Point where) {
    if (!asking) return;
    viewPoint = where;
    hit = false;
    // The last view serves even when the point lies outside it; hit then tells whether the pixel
    // is on the picture. Without a view, viewPoint stays a point of the workspace.
    if (view) {
        viewPoint = View::convert(where, {}, view->contentView());
        pixel = view->pixelAt(viewPoint);
        displayMode = view->displayMode();
        zoom = view->zoom();
        hit = view->isInPicture(pixel);
    }
    sendMove();
    // Reads the members set above, so it can't come sooner.
    if (Toolbox().toolMode == ToolMode::ColourPick) ShowColourTag(where);
}

void PointPick::forget(const VumoView& going) {
    if (view == &going) {
        // The pick ends while the pointers still hold; then both are cleared together, so that no
        // later call follows one that has gone.
        end(false);
        view = nullptr;
        document = nullptr;
    }
}

void PointPick::forget(const VumoDocument& going) {
    if (document == &going) {
        end(false);
        view = nullptr;
        document = nullptr;
    }
}
