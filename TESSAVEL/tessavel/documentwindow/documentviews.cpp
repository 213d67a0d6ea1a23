/*
 * Keeps track of which document view shows the tool's outline, the cutout outlines and the status
 * message. Each has its own view pointer; when it moves or vanishes, the view that had it is
 * refreshed as well as the new one. Nothing is drawn here: redrawOverlay() makes a view draw
 * again, and showsPseudoCursor() and showsCutouts() tell whether these belong to it. The pointers
 * do not own the views, so forget() has to be called before a view goes.
 */
#include "tessavel/documentwindow/documentviews.h"

#include "platform/input.h"
#include "tessavel/documentwindow/lockdisplaystate.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/viewtools.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/cursors.h"
#include "toolkit/progress.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/pseudocursor/hiding.h"

using namespace Platform;

DocumentViews& Views() { return TheApp().lasting<DocumentViews>(); }

namespace {

// Of the window under the mouse, title bar included; null when it has none.
VumoView* viewUnderMouse() {
    HitPart part = HitPart::Nowhere;
    const Window window = Window::at(mouseLocation(), &part);
    return part == HitPart::Nowhere || part == HitPart::MenuBar ? nullptr : GetWindowView(window);
}

bool locksCanShow() {
    bool on = true;
    GetPrefDisplayLockToggles(on);
    return on || LockDisplayState::instance().isOn();
}

}  // namespace

// ---- The tool's cursor

void DocumentViews::setToolCursor(int number) {
    // Kept even if the cursor is not loaded now, so that toolCursor() is right once the mouse
    // reaches a view.
    cursor = number;
    if (GetActiveView() || viewUnderMouse()) LoadCursorTable(std::uint32_t(number));
}

void DocumentViews::refreshCursorUnderMouse() {
    if (VumoView* view = viewUnderMouse()) view->modifiersChanged(currentModifiers());
}

// ---- The outline under the mouse

void DocumentViews::setPseudoCursor(const Zuv::Handle<PseudoCursor>& now) {
    if (now == outline) return;
    outline = now;
    // Cleared first, so that the old view redraws without the outline if there is no new one.
    VumoView* const before = std::exchange(outlineView, nullptr);
    if (!now || IsPseudoCursorHidden()) {
        if (before) before->redrawOverlay();
        return;
    }
    VumoView* const view = before ? before : viewUnderMouse();
    // Outlines follow the mouse, but handles stay where they are.
    if (!view || (!before && !view->isUnderMouse() && !AreToolsBusy())) return;
    outlineView = view;
    view->redrawOverlay();
}

void DocumentViews::drawPseudoCursorAt(VumoView& view) {
    const bool canDraw = !IsPseudoCursorHidden() && (outline || locksCanShow());
    if (!canDraw || outlineView != &view) erasePseudoCursor();
    if (!canDraw) return;
    // Set before the redraw, since showsPseudoCursor() compares with it.
    outlineView = &view;
    view.redrawOverlay();
}

void DocumentViews::erasePseudoCursor() {
    if (VumoView* view = std::exchange(outlineView, nullptr)) view->redrawOverlay();
}

// ---- Outlines of floating cutouts

void DocumentViews::requestCutoutOverlay(VumoViewBase& view) {
    // The cast gives null for other kinds of view; then no view shows cutouts, and only the old
    // one is redrawn.
    VumoView* const before = std::exchange(cutoutView, dynamic_cast<VumoView*>(&view));
    cutoutsShow = true;
    if (before && before != cutoutView) before->redrawOverlay();
    if (cutoutView) cutoutView->redrawOverlay();
}

void DocumentViews::flushCutoutOverlay() {
    // Redraws only if the outlines were showing, so repeated calls cost nothing. The view is
    // remembered for showCutoutsAgain().
    if (cutoutView && std::exchange(cutoutsShow, false)) cutoutView->redrawOverlay();
}

void DocumentViews::showCutoutsAgain() {
    if (cutoutView && !std::exchange(cutoutsShow, true)) cutoutView->redrawOverlay();
}

// ---- Status message

void DocumentViews::showStatusMessage(const std::wstring& text) {
    VumoView* const front = TheApp().frontDocumentView();
    if (!front) return;
    // The message moves with the front document, and the view that had it before gets its position
    // back.
    if (messageView && messageView != front) messageView->showPosition({});
    messageView = front;
    message = text;
    // A hiding requested earlier must not take away this newer text when the work ends.
    hidesAfterWork = false;
    front->showPosition(text);
}

void DocumentViews::hideStatusMessage() {
    if (IsProgressActive())
        hidesAfterWork = true;
    else
        showStatusMessage({});
}

void DocumentViews::workEnded() {
    if (hidesAfterWork) showStatusMessage({});
}

void DocumentViews::takeBackMessage(const std::wstring& text) {
    if (message == text) showStatusMessage({});
}

void DocumentViews::layersChanged() {
    if (VumoView* const front = TheApp().frontDocumentView()) front->stroke.endOutdatedWarning();
}

// ---- For the engine

VumoViewBase* DocumentViews::frontView() { return TheApp().frontDocumentView(); }

void DocumentViews::forget(const VumoView& view) {
    pick.forget(view);
    if (outlineView == &view) outlineView = nullptr;
    if (cutoutView == &view) cutoutView = nullptr;
    if (messageView == &view) messageView = nullptr;
}
