/*
 * Turns mouse, wheel and key events into what happens in the picture. handleMouse brings the place
 * into the content view and passes it to the handler for the press, drag, move or release. The
 * press decides what the hand is doing and keeps it in the variant drag; the later handlers act on
 * what they find there. Strokes go on to ViewStroke, points for tools to Views().pick.
 * effectiveMode works out what held keys make of the tool, and updateCursor shows it.
 */
#include <cmath>

#include "platform/helptag.h"
#include "platform/input.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/viewtools.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/panels.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/cursors.h"
#include "tvlmain/brush/applicator.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/pseudocursor/dragpc.h"
#include "zuvcore/rounding.h"

// The mouse over the picture: strokes of the tool, moving and zooming the picture, picking points.

using namespace Platform;

namespace {

constexpr std::uint32_t AnyOption = OptionKey | RightOptionKey, AnyControl = ControlKey | RightControlKey,
                        AnyShift = ShiftKey | RightShiftKey;

// modifiersChanged tests ZoomInCursor to HandCursor as a range, so these three numbers must stay
// in a row.
constexpr std::uint32_t Arrow = 0, ZoomInCursor = 513, ZoomOutCursor = 514, HandCursor = 515,
                        PickCursor = 519;
// The cutout manager's cursors for choosing cutouts: they follow the pick, not the keys.
constexpr int SelectCursors[] = {753, 755, 759};

ToolMode currentTool() { return Toolbox().toolMode; }

// Each direction is measured by itself: 4 across and 4 down is still a click, 5 in either
// direction isn't.
bool isClick(Point pressed, Point where) {
    constexpr double reach = 5;
    return std::abs(where.x - pressed.x) < reach && std::abs(where.y - pressed.y) < reach;
}

}  // namespace

// With the space bar held, Control and the first button zoom in (see effectiveMode), so they don't
// stand for the right button then.
bool VumoView::Mouse::opensMenu() const {
    return button == 2 || (button == 1 && modifiers & AnyControl && !TheApp().spaceHeld);
}

// ---- Events

Status VumoView::handleMouse(const Event& event) {
    Point inWorkspace;
    // A status other than zero means that the event has no place, and nothing can be done with it
    // here.
    if (event.get(Params::MouseLocation, inWorkspace)) return EventNotHandled;
    const Point where = View::convert(inWorkspace, {}, content);
    if (event.is(Events::MouseWheelMoved))
        return turnWheel(where, event.valueOr(Params::WheelDelta, 0)) ? NoError : EventNotHandled;

    // What the event doesn't tell is taken as the first button, no keys and full pressure: 65535
    // becomes 1, so a device without pressure paints at full strength.
    const Mouse mouse{where, event.valueOr(Params::KeyModifiers, 0),
                      int(event.valueOr(Params::MouseButton, 1)),
                      float(event.valueOr(Params::Pressure, 65535)) / 65535};
    if (event.is(Events::MouseDown)) mouseDown(mouse);
    if (event.is(Events::MouseDragged)) mouseDragged(mouse);
    if (event.is(Events::MouseMoved)) mouseMoved(mouse);
    if (event.is(Events::MouseUp)) mouseUp(mouse);
    // Also returned when one of the handlers above has acted, so the event counts as unhandled in
    // any case.
    return EventNotHandled;
}

void VumoView::mouseDown(const Mouse& mouse) {
    // Taken and cleared before any return below, so that it holds for this one press and not for a
    // later one.
    const bool busy = AreToolsBusy(), wasBehind = std::exchange(comesToFront, false);
    const bool inContent = content.bounds().contains(mouse.where);
    const PixelPoint pixel = pixelAt(mouse.where);
    const bool inPicture = inContent && isInPicture(pixel);

    // The returns below that set no drag leave it empty, and the moves that follow then neither
    // pull, frame nor paint.
    drag = {};
    if (!busy && mouse.opensMenu()) return showContextMenu(mouse.where);
    if (mouse.button != 1) {
        // The middle button pulls the picture with any tool, but not during a stroke.
        if (mouse.button != 3 || !inPicture || GetActiveView()) return;
        updateCursor(Held::Pan, true);
        Views().flushCutoutOverlay();
        drag = PullsPicture{mouse.where};
        return;
    }
    // Asked before the test for the content view, because a press outside that goes no further
    // than the next line.
    if (statusFieldAt(mouse.where) != StatusField::None) return showContextMenu(mouse.where);
    if (!inContent) return;

    ToolMode tool = currentTool();
    // May change tool: with the space bar it becomes Pan or Zoom, with Option ColourPick. The
    // branches below go by the result, while the toolbox keeps its own tool.
    const Held held = effectiveMode(tool, mouse.modifiers);
    PointPick& pick = Views().pick;
    pick.note(mouse.where, pixel);
    // The drag stays empty here. mouseUp asks the pick itself whether it is active, and ends it.
    if (pick.isActive() || held == Held::Sample) {
        pick.take(*this, inPicture);
        pick.sendDown();
        return;
    }
    if (tool == ToolMode::Pan) {
        drag = PullsPicture{mouse.where};
        return;
    }
    if (tool == ToolMode::Zoom) {
        const Zuv::Point<2> centre{double(pixel.x), double(pixel.y)};
        // The zoom tool by itself waits for the release, when zoomToFrame tells a click from a
        // frame. With keys held the press zooms at once, and no drag begins.
        if (held == Held::Nothing) {
            if (inPicture) {
                SetToolCursor(ZoomInCursor);
                SetPseudoCursor(DragRectPC::create(pixel));
            }
            // Kept as a pixel of the picture, since autoScroll may move the picture under the
            // mouse before the release.
            drag = FramesPart{viewToPixel(mouse.where)};
        } else if (inPicture) {
            held == Held::ZoomIn ? zoomIn(true, &centre) : zoomOut(true, &centre);
        }
        return;
    }
    drag = Paints{};  // from beside the picture only goes on with a stroke
    if (!inPicture) return;
    const StrokePoint point{pixel.x, pixel.y, mouse.pressure, mouse.modifiers};
    // Nobody wants a mark for having clicked on another picture.
    if (wasBehind && !busy)
        drag = StrokeToCome{mouse.where, point};
    else
        stroke.begin(point);
}

void VumoView::mouseDragged(const Mouse& mouse) {
    if (auto* const pulls = std::get_if<PullsPicture>(&drag)) {
        updateCursor(Held::Pan, true);
        // The exchange stores the new place and hands on the one before, so each call gets just
        // the latest step: from 100 by way of 103 to 107 makes steps of 3 and 4.
        dragScroll(std::exchange(pulls->last, mouse.where), mouse.where);
        return;
    }
    // Keys that are pressed during a stroke are the tool's.
    const bool opensMenu = mouse.opensMenu() && !stroke.isUnderWay();
    // While tools are busy, other buttons get through to the pick below.
    if (!AreToolsBusy() && (mouse.button != 1 || opensMenu)) return;

    const PixelPoint pixel = pixelAt(mouse.where);
    PointPick& pick = Views().pick;
    pick.note(mouse.where, pixel);
    ToolMode tool = currentTool();
    // In these cases held keys mustn't exchange the tool. Not calling effectiveMode matters as
    // well, because it can end a pick.
    const bool keysAreTools = pick.isActive() || GetActiveView() || movesPicture();
    const Held held = keysAreTools ? Held::Nothing : effectiveMode(tool, mouse.modifiers);
    const bool inPicture = content.bounds().contains(mouse.where) && isInPicture(pixel);
    updateCursor(held, inPicture || GetActiveView());
    // Outside the content view a pixel still counts if the drag began in the picture.
    pick.take(*this, isInPicture(pixel) && (inPicture || pick.isDragFromPicture()));
    pick.sendMove();
    if (tool == ToolMode::ColourPick) ShowColourTag(View::convert(mouse.where, content, {}));

    if (std::holds_alternative<FramesPart>(drag)) autoScroll(mouse.where);
    // Pressed at 100, 100, the stroke still waits at 104, 104 and begins at 105, 104. It starts
    // from the point that was pressed, and moveTo below adds the present one.
    if (const auto* const waits = std::get_if<StrokeToCome>(&drag);
        waits && !isClick(waits->pressed, mouse.where)) {
        // A copy, because waits points into drag, and the next line destroys what it points to.
        const StrokePoint start = waits->first;
        drag = Paints{};
        stroke.begin(start);
    }
    // Paints alone isn't enough: the press may have been beside the picture with no stroke to go
    // on with, or the engine may have refused to begin.
    if (std::holds_alternative<Paints>(drag) && stroke.isUnderWay()) {
        const bool scrolls = tool == ToolMode::Brush || tool == ToolMode::Cutout ||
                             tool == ToolMode::Painter || tool == ToolMode::Pen || tool == ToolMode::Stamp;
        if (scrolls && mouse.modifiers & CommandKey) autoScroll(mouse.where);
        stroke.moveTo({pixel.x, pixel.y, mouse.pressure, mouse.modifiers});
    }
    refreshStatus(&pixel);
}

void VumoView::mouseMoved(const Mouse& mouse) {
    if (!content.bounds().contains(mouse.where)) return;
    takeTextBeingTyped();
    const PixelPoint pixel = pixelAt(mouse.where);
    PointPick& pick = Views().pick;
    pick.note(mouse.where, pixel);
    ToolMode tool = currentTool();
    Held held = Held::Nothing;
    if (!pick.isActive() && !GetActiveView()) {
        held = effectiveMode(tool, mouse.modifiers);
        // Asks the toolbox again, because effectiveMode has already made tool ColourPick. Without
        // the test each move with Option held would toggle once more.
        if (held == Held::Sample && currentTool() != ToolMode::ColourPick) ToggleColourPick();
    }
    pick.take(*this, isInPicture(pixel));
    updateCursor(held, pick.hit);
    pick.sendMove();
    if (tool == ToolMode::ColourPick) ShowColourTag(View::convert(mouse.where, content, {}));
    refreshStatus(&pixel);
}

void VumoView::mouseUp(const Mouse& mouse) {
    // Emptied before anything else: modifiersChanged, which is called on the ways out below, does
    // nothing as long as movesPicture() is true.
    const Drag ended = std::exchange(drag, {});
    stroke.rest();
    const PixelPoint pixel = pixelAt(mouse.where);
    PointPick& pick = Views().pick;
    pick.note(mouse.where, pixel);
    // Comes before the test of the button, since the middle button pulls too.
    if (std::holds_alternative<PullsPicture>(ended)) return letGoOfPicture(mouse.modifiers);
    if (mouse.button != 1) return;
    if (const auto* const frames = std::get_if<FramesPart>(&ended)) return zoomToFrame(frames->start, mouse);
    if (pick.isActive()) {
        const bool counts = content.bounds().contains(mouse.where) || pick.isDragFromPicture();
        pick.take(*this, counts && isInPicture(pixel));
        pick.end(true);
        return;
    }
    if (std::holds_alternative<Paints>(ended) && stroke.finish()) showPainted();
    // Comes last because it may throw: by now the stroke is ended and shown.
    stroke.reportFailure();
}

// Expects drag to be emptied already, as mouseUp and cancelDrag do; otherwise modifiersChanged
// would return at once and the hand cursor would stay.
void VumoView::letGoOfPicture(std::uint32_t modifiers) {
    recordCurrentZoom();
    InvalidateNavigator();
    modifiersChanged(modifiers);
    Views().showCutoutsAgain();
}

void VumoView::zoomToFrame(const Zuv::Point<2>& from, const Mouse& mouse) {
    SetToolCursor(ZoomInCursor);
    SetPseudoCursor(nullptr);
    // Where the pressed pixel lies now. If the picture has scrolled meanwhile, that isn't where
    // the button went down, and a release at the old place makes a frame, not a click.
    const Point start = pixelToView(from);
    if (isClick(start, mouse.where)) {
        const PixelPoint pixel = pixelAt(start);
        const Zuv::Point<2> centre{double(pixel.x), double(pixel.y)};
        if (isInPicture(pixel)) zoomIn(true, &centre);
    } else if (content.bounds().contains(mouse.where) || isInPicture(pixelAt(mouse.where))) {
        zoomToRect(from, viewToPixel(mouse.where));
    }
    InvalidateNavigator();
    modifiersChanged(mouse.modifiers);
}

// One zoom step for each notch. At 16:1 three notches up change nothing: the first step is cut
// back to 16:1, equals the present zoom and ends the loop. The event still counts as handled.
bool VumoView::turnWheel(Point where, int notches) {
    if (!content.bounds().contains(where)) return false;
    Point now = where;
    for (int step = 0; step < std::abs(notches); ++step) {
        ZoomRatio next = notches > 0 ? ZoomedIn(currentZoom, true) : ZoomedOut(currentZoom, true);
        if (IsLarger(next, maxZoom())) next = maxZoom();
        if (IsLarger(minZoom(), next)) next = minZoom();
        if (next == currentZoom) break;
        // Each step goes on from where the last one left the spot, which may have shifted at the
        // picture's edge.
        now = zoomAbout(now, next);
    }
    // The mouse follows the spot that it was on, so that turning back zooms about the same part.
    if (now != where) setMouseLocation(View::convert(now, content, {}));
    return true;
}

// ---- Strokes

void VumoView::showPainted() {
    paintedPixel = overlayPixel;
    macDocument().updateViews(this, false, false);
}

bool VumoView::cancelStroke() {
    if (!stroke.cancel()) return false;
    showPainted();
    return true;
}

// ---- Escape

bool VumoView::cancelInteraction() {
    // One call ends one thing, the first that is found: a pick, then a drag, then a stroke.
    if (Views().pick.isActive()) {
        EndPointPick(0);
        return true;
    }
    return cancelDrag() || cancelStroke();
}

// The mouse's button is still down, but does nothing more. Strokes are cancelStroke's.
bool VumoView::cancelDrag() {
    const Drag cancelled = std::exchange(drag, {});
    if (std::holds_alternative<FramesPart>(cancelled)) SetPseudoCursor(nullptr);
    if (std::holds_alternative<PullsPicture>(cancelled)) letGoOfPicture(currentModifiers());
    // Paints counts as no drag, so that cancelStroke answers for it. After a press beside the
    // picture without a stroke the answer is therefore false, and cancelOrLeaveFullScreen goes on
    // to the normal mode.
    return !std::holds_alternative<std::monostate>(cancelled) && !std::holds_alternative<Paints>(cancelled);
}

void VumoView::cancelOrLeaveFullScreen() {
    if (!cancelInteraction()) SetViewScreenMode(this, Normal);
}

// ---- Keys that are held, and the cursor

VumoView::Held VumoView::effectiveMode(ToolMode& tool, std::uint32_t modifiers) const {
    // Space alone pans, with Control it zooms in, with Option it zooms out, and Option wins over
    // Control. Option without space zooms out with the zoom tool and otherwise picks a colour.
    const bool space = TheApp().spaceHeld, option = modifiers & AnyOption;
    if (Views().pick.isActive()) {
        if (!space || !option || AreToolsBusy()) return Held::Nothing;
        // A change of state in spite of const: space with Option ends the pick and goes on to zoom
        // out.
        EndPointPick(0);
    }
    if (space) {
        tool = option || modifiers & AnyControl ? ToolMode::Zoom : ToolMode::Pan;
        return option ? Held::ZoomOut : tool == ToolMode::Zoom ? Held::ZoomIn : Held::Pan;
    }
    if (!option) return Held::Nothing;
    if (tool == ToolMode::Zoom) return Held::ZoomOut;
    // Busy tools have Option for themselves, except for zooming out just above.
    if (AreToolsBusy()) return Held::Nothing;
    tool = ToolMode::ColourPick;
    return Held::Sample;
}

bool VumoView::isUnderMouse() const {
    const Point mouse = mouseLocation();
    // The second test is for another window that lies over this place.
    return content.bounds().contains(View::convert(mouse, {}, content)) && Window::at(mouse) == ownWindow;
}

void VumoView::updateCursor(Held held, bool active) {
    // A pick shows the tool's cursor beside the picture too. The cursors for held keys need
    // active, or the arrow stays.
    const bool toolShows = held == Held::Nothing && (active || Views().pick.isActive());
    std::uint32_t cursor = Arrow;
    if (toolShows) cursor = std::uint32_t(Views().toolCursor());
    if (active && held == Held::Sample) cursor = PickCursor;
    if (active && held == Held::Pan) cursor = HandCursor;
    if (active && held == Held::ZoomIn) cursor = ZoomInCursor;
    if (active && held == Held::ZoomOut) cursor = ZoomOutCursor;
    LoadCursorTable(cursor);
    if (held != Held::Sample && currentTool() != ToolMode::ColourPick) hideHelpTag();

    if (toolShows && !Views().showsCutouts(*this))
        Views().drawPseudoCursorAt(*this);
    else
        Views().erasePseudoCursor();
}

void VumoView::modifiersChanged(std::uint32_t modifiers) {
    // Keys don't count while the picture is moved. letGoOfPicture and zoomToFrame call this again
    // at the end, with the keys held then.
    if (menuIsOpen || movesPicture()) return;
    PointPick& pick = Views().pick;
    const int cursor = Views().toolCursor();
    if (AreToolsBusy() || std::ranges::count(SelectCursors, cursor)) {
        // The mouse hasn't moved, but the keys may change what the pick means to the tool.
        if (pick.document) pick.sendMove();
    } else if (!TheApp().spaceHeld && !(modifiers & (AnyOption | AnyShift))) {
        switch (currentTool()) {
            case ToolMode::Pan:
                SetToolCursor(HandCursor);
                break;
            case ToolMode::Zoom:
                SetToolCursor(ZoomInCursor);
                break;
            case ToolMode::ColourPick:
                SetToolCursor(PickCursor);
                EndPointPick(0);
                break;
            default:
                // Only a cursor that the keys can have left behind, 513 to 515 or 519, makes the
                // applicator start anew.
                if ((cursor >= int(ZoomInCursor) && cursor <= int(HandCursor)) || cursor == int(PickCursor))
                    if (const auto applicator = GetCurrentApplicator()) applicator->activate();
        }
    }
    if (GetActiveView()) return;
    ToolMode tool = currentTool();
    // Called before the test for the mouse, so a pick can end here even when the mouse is
    // elsewhere.
    const Held held = effectiveMode(tool, modifiers);
    if (!isUnderMouse()) return;
    const Point inWorkspace = mouseLocation(), where = View::convert(inWorkspace, {}, content);
    const PixelPoint pixel = pixelAt(where);
    if (held == Held::Sample) {
        if (currentTool() != ToolMode::ColourPick) ToggleColourPick();
        pick.note(where, pixel);
        pick.take(*this, isInPicture(pixel));
        ShowColourTag(inWorkspace);
    }
    updateCursor(held, isInPicture(pixel));
}

// ---- Keys

Status VumoView::handleKey(const Event& event) {
    const char32_t key = event.valueOr(Params::KeyCharacter, 0);
    if (key == KeyChar::Enter || key == KeyChar::Return) {
        const auto applicator = GetActiveApplicator();
        return applicator && applicator->handleEnterKey() ? NoError : EventNotHandled;
    }
    // Relies on the arrow keys' characters lying together, from Left to Down.
    if (key >= KeyChar::Left && key <= KeyChar::Down) return Views().pick.sendKey(event);
    return EventNotHandled;
}
