/*
 * Connects a document window to its events, from its opening to its close. start installs separate
 * handlers for the content, the overlay and the window; handleEvent then sorts the window's events
 * by class and hands them to the mouse, key, window and command methods. Activation, collapsing
 * and closing also keep the palettes, the screen mode and the menu bar in step with the document
 * in front. Returning EventNotHandled lets the system's own handling follow, which many branches
 * rely on after doing their part.
 */
#include "platform/eventkinds.h"
#include "platform/helptag.h"
#include "platform/input.h"
#include "platform/workspace.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/viewtools.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tweak/cutouttweaker.h"
#include "toolkit/cursors.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/preferences/preferences.h"

using namespace Platform;

namespace {

std::vector<Window> allWindows() {  // a handler may change their order
    std::vector<Window> windows;
    for (Window window = Window::first(); window; window = window.next()) windows.push_back(window);
    return windows;
}

// A window without its menu bar must not leave the user without it.
void bringBackMenuBar() {
    const VumoView* front = TheApp().frontDocumentView();
    const bool needsNone =
        front && front->screenMode() == VumoView::FullScreen && !front->window().isCollapsed();
    if (!needsNone && !Workspace::isMenuBarVisible()) Workspace::setMenuBarVisible(true);
}

// A palette's field may have the keys, but no dialog: the document can take them.
bool onlyPalettesBefore(Window document) {
    // Ends at the document, so windows behind it don't matter. The test relies on the order of the
    // class numbers: a visible window in the way is one whose class lies below Floating.
    for (Window window = Window::first(); window && window != document; window = window.next())
        if (window.isVisible() && int(window.windowClass()) < int(WindowClass::Floating)) return false;
    return true;
}

}  // namespace

// The view may be null, as when the last document window has closed.
void BroadcastFrontView(VumoView* view) {
    for (const Window window : allWindows()) {
        Event event(KindOf(ProgramEvent::ViewChanged));
        event.set(ViewParam, view);
        send(event, window);
    }
}

void BroadcastStatusChange() {
    for (const Window window : allWindows()) send(Event(KindOf(ProgramEvent::StatusSettingsChanged)), window);
}

// Handlers come first, so that the events caused by layout, placing and showing already find them.
// The controls are laid out before the window is seen, and the overlay is shown after the window
// it belongs to.
void VumoView::start() {
    Handler::install(content,
                     {Events::ControlDraw, Events::ControlGetPartRegion, Events::ControlClick,
                      Events::ControlTrackingAreaEntered, Events::ControlTrackingAreaExited},
                     [this](HandlerCall&, const Event& event) { return handleContent(event); });
    content.addTrackingArea();

    overlay = Window::createOverlay(ownWindow);
    Handler::install(overlay.contentView(), {Events::ControlDraw}, [this](HandlerCall&, const Event& event) {
        if (Context* context = event.valueOr(Params::DrawContext, nullptr))
            drawOverlayPart(*context, event.valueOr(Params::DrawArea, {}));
        return NoError;
    });

    installHandler(ownWindow, {Events::WindowBoundsChanged,
                               Events::WindowClose,
                               Events::WindowClosed,
                               Events::WindowGetClickActivation,
                               Events::WindowActivated,
                               Events::WindowDeactivated,
                               Events::WindowConstrain,
                               Events::WindowShown,
                               Events::WindowHidden,
                               Events::WindowCollapsed,
                               Events::WindowExpanded,
                               Events::CommandProcess,
                               Events::CommandUpdateStatus,
                               KindOf(ProgramEvent::MenuOpening),
                               KindOf(ProgramEvent::StatusSettingsChanged),
                               Events::MouseWheelMoved,
                               Events::MouseDown,
                               Events::MouseDragged,
                               Events::MouseUp,
                               Events::MouseMoved,
                               Events::KeyDown,
                               Events::KeyRepeat,
                               Events::TabletProximity});
    showTitle();
    setDisplayMode(channel);
    layoutControls();
    placeWindow();
    ownWindow.show();
    ownWindow.select();
    overlay.show();
    // Taken last, when the window has its place.
    normalBounds = ownWindow.bounds(WindowPart::Structure);
}

Status VumoView::handleContent(const Event& event) {
    // Keeps the view until the method returns, even if handling the event lets go of it elsewhere.
    const Zuv::Handle<VumoView> alive(this);
    if (event.is(Events::ControlDraw)) {
        if (Context* context = event.valueOr(Params::DrawContext, nullptr))
            drawContent(*context, event.valueOr(Params::DrawArea, {}));
        return NoError;
    }
    if (event.is(Events::ControlGetPartRegion)) {
        // Claims the whole content as opaque, so that the system needn't draw what lies behind it.
        // Questions about other parts go to the standard handler.
        if (event.valueOr(Params::Part, 0) != View::OpaquePart) return EventNotHandled;
        event.set(Params::DrawArea, content.bounds());
        return NoError;
    }
    if (event.is(Events::ControlTrackingAreaEntered)) mouseEntered();
    if (event.is(Events::ControlTrackingAreaExited)) mouseLeft();
    return event.is(Events::ControlClick) ? NoError : EventNotHandled;  // the window has seen to the click
}

Status VumoView::handleEvent(HandlerCall&, const Event& event) {
    const Zuv::Handle<VumoView> alive(this);
    switch (event.eventClass()) {
        case Events::MouseClass:
            return handleMouse(event);
        case Events::KeyboardClass:
            return handleKey(event);
        case Events::WindowClass:
            return handleWindow(event);
        case Events::CommandClass:
            return event.is(Events::CommandProcess) ? processCommand(event) : updateCommand(event);
        case Events::TabletClass:
            // The preference is read first and then tested. Watched or not, the event passes on.
            if (bool enabled = true; GetPrefTabletEraserEnable(enabled), enabled) watchEraser(event);
            return EventNotHandled;
        default:
            if (event.is(KindOf(ProgramEvent::StatusSettingsChanged))) refreshStatus(nullptr);
            if (event.is(KindOf(ProgramEvent::MenuOpening))) nameUndo(event.valueOr(Params::Menu, {}));
            return EventNotHandled;
    }
}

// The preference says which end of the pen counts as the eraser. That end suspends recolouring as
// it comes near, unless there is an active view; another end coming near changes nothing. Any end
// that leaves lifts the suspension.
void VumoView::watchEraser(const Event& event) {
    int eraser = int(PenPointer::Eraser);
    GetPrefTabletEraserCursor(eraser);
    const bool entering = event.valueOr(Params::PenEntering, false);
    const auto pointer = int(event.valueOr(Params::PenPointer, PenPointer::Unknown));
    if (!entering)
        SetRecolourSuspended(false);
    else if (pointer == eraser && !GetActiveView())
        SetRecolourSuspended(true);
}

Status VumoView::handleWindow(const Event& event) {
    if (event.is(Events::WindowBoundsChanged)) {
        // A window that was only moved keeps its layout.
        if (event.valueOr(Params::BoundsAttributes, 0) & SizeChanged) layoutControls();
        return NoError;
    }
    // NoError swallows the event and so keeps the window open. Otherwise the standard handler
    // closes it, and WindowClosed follows.
    if (event.is(Events::WindowClose)) return macDocument().canCloseWindow() ? EventNotHandled : NoError;
    if (event.is(Events::WindowClosed)) {
        windowClosed();
        return NoError;
    }
    if (event.is(Events::WindowConstrain)) {
        // In the normal mode the system may fit the window to the screen. In the others the mode
        // is applied again instead, since it decides the bounds.
        if (mode == Normal) return EventNotHandled;
        setScreenMode(mode, true);
        return NoError;
    }
    if (event.is(Events::WindowDeactivated)) {
        // A document that comes to the front with a sheet on it isn't activated, but the palettes show it.
        VumoView* front = TheApp().frontDocumentView();
        if (front && front != this) BroadcastFrontView(front);
        if (Views().showsPseudoCursor(*this)) redrawOverlay();  // without the locks
        return EventNotHandled;
    }
    if (event.is(Events::WindowGetClickActivation)) {
        const bool isInContent = content.bounds().contains(View::convert(mouseLocation(), {}, content));
        // Must be noted now: once the window is activated, it would be the active document itself
        // and the click would look like any other.
        comesToFront = isInContent && Window::activeDocument() != ownWindow;
        return EventNotHandled;
    }
    if (event.is(Events::WindowActivated)) {
        // The document in front need not be the one activated; this view stands in only if there
        // is none.
        VumoView* front = TheApp().frontDocumentView();
        if (!front) front = this;
        BroadcastFrontView(front);
        SetViewScreenMode(front, front->mode);
        refreshStatus(nullptr);
    } else {
        // Its title bar, all that is left of it, lies outside the screen in the other modes.
        if (event.is(Events::WindowCollapsed) && mode != Normal) SetViewScreenMode(this, Normal);
        // Comes after the return to the normal mode, because it reads the mode of the front view.
        // Showing, hiding and expanding a window lead here too.
        bringBackMenuBar();
    }
    return EventNotHandled;
}

// The drag and the stroke are cancelled while the view still belongs to its document. Only after
// the view has been removed is the front one looked up, for the palettes and the screen mode to
// follow.
void VumoView::windowClosed() {
    const Zuv::Handle<MacVumoDocument> document = shownDocument;  // may go with its last window
    cancelDrag();
    cancelStroke();
    // This view is still counted, so 1 means that the last one is closing.
    if (document->views().size() <= 1) TheCutoutTweaker().forget(*document);
    Views().forget(*this);
    forgetWindow();
    document->removeView(*this);
    VumoView* front = TheApp().frontDocumentView();
    BroadcastFrontView(front);
    // Without a front view the normal mode applies.
    SetViewScreenMode(front, front ? front->mode : Normal);
    LoadCursorTable(CursorId());
}

// False also when there is no cutout panel. True makes mouseEntered leave the keyboard focus
// alone.
bool VumoView::takeTextBeingTyped() {
    SetCutout* const cutouts = CutoutPanel();
    return cutouts && cutouts->takeTextBeingTyped();
}

void VumoView::mouseEntered() {
    LoadCursorTable(std::uint32_t(Views().toolCursor()));
    // The cursor changes in any case, but the keys are taken only for the front document, and not
    // past a dialog or an open style sheet.
    if (IsStyleBrowserSheetOpen() || TheApp().frontDocumentView() != this || !onlyPalettesBefore(ownWindow))
        return;
    if (takeTextBeingTyped()) return;
    const WindowClass focused = Window::userFocus().windowClass();
    // Only a palette loses the focus; other windows keep theirs.
    if (focused == WindowClass::Floating || focused == WindowClass::Utility) Window::setUserFocus({});
}

void VumoView::mouseLeft() {
    PointPick& pick = Views().pick;
    // The pick gets its last pixel, as the mouse is no longer over one.
    if (pick.isActive()) pick.sendLeave(pick.pixel);
    refreshStatus(nullptr);
    hideHelpTag();
    LoadCursorTable(CursorId());
    // Overlays are touched only if they are shown in this view; the mouse may leave one view while
    // another has them.
    if (Views().showsCutouts(*this)) Views().flushCutoutOverlay();
    if (Views().showsPseudoCursor(*this)) Views().erasePseudoCursor();
}
