/*
 * Ties each wrapper to its platform control through a property on the control that points back to
 * the wrapper, and turns user input into change reports. Attaching goes through setControl, which
 * writes that property; GetControlObject reads it. The helpers for input are meant to run in a
 * fixed order: pressesOf decides, endTypingElsewhere lets another field finish, then notifyChanged
 * tells the window. The functions for panes and windows move the views out first and dispose of
 * the emptied container last.
 */
#include "toolkit/anycontrol.h"

#include "platform/input.h"
#include "platform/program.h"
#include "toolkit/cursors.h"

using namespace Platform;

namespace {

View findControl(Window window, int id) { return window.findControl({program().signature, id}); }

}  // namespace

// AnyControl::isEnabled wants both states, so setting one alone would leave a control that reports
// nothing.
void EnableView(View view, bool enabled) {
    view.setActive(enabled);
    view.setEnabled(enabled);
}

AnyControl::~AnyControl() { letGo(); }

// Another wrapper may have the control by now.
void AnyControl::letGo() {
    if (GetControlObject(wrapped) == this)
        wrapped.removeProperty(program().signature, ControlProperty::Wrapper);
}

Status AnyControl::attach(Window window, int controlId) {
    const View view = findControl(window, controlId);
    if (!view) return InvalidControl;
    setControl(view);
    return NoError;
}

void AnyControl::setControl(View view) {
    // Works on the old control, so it has to come before wrapped is overwritten.
    letGo();
    wrapped = Control(view);
    wrapped.setProperty(program().signature, ControlProperty::Wrapper, this);
}

void AnyControl::setEnabled(bool enabled) { EnableView(wrapped, enabled); }
void AnyControl::setVisible(bool visible) { wrapped.setVisible(visible); }

void AnyControl::setSmallSize() {
    if (wrapped.setFont(SystemFont::SmallSystem)) wrapped.setData(0, ControlProperty::Size, 1);
}

void AnyControl::notifyChanged(int clicks, int part) {
    if (!isEnabled()) return;
    // The function replaces the event altogether and isn't told the part.
    if (changed) return changed(clicks);
    Event event(KindOf(ProgramEvent::ControlUpdated));
    event.set(ProgramParams::Control, this).set(ProgramParams::Part, part);
    if (clicks == 2) event.set(ProgramParams::Clicks, 2);
    Window window = wrapped.window();
    // Counts on the window staying as it was when the control has no such property.
    wrapped.getProperty(program().signature, ControlProperty::ChangeWindow, window);
    send(event, window);
}

void AnyControl::endTypingElsewhere() {
    const Window window = wrapped.window();
    const View focus = window.focus();
    // A control that has the focus itself keeps it.
    if (!focus || focus == wrapped) return;
    window.clearFocus();
    LoadCursorTable(CursorId());
}

int AnyControl::pressesOf(const Event& event) {
    if (event.is(Events::ControlClick))
        return event.valueOr(Params::MouseButton, 1) == 1 ? int(event.valueOr(Params::ClickCount, 1)) : 0;
    // Caps Lock is masked out, so space counts with it on, while a held Shift leaves a bit set and
    // gives 0.
    return event.is(Events::KeyDown) && event.valueOr(Params::KeyCharacter, 0) == KeyChar::Space &&
           !(event.valueOr(Params::KeyModifiers, 0) & ~CapsLock);
}

Status AnyControl::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::ControlGetClickActivation)) {
        // This is the window with the user's focus, not necessarily the control's own, so typing
        // in another window ends too.
        const Window window = Window::userFocus();
        const View focus = window.focus();
        if (focus && focus != wrapped) window.clearFocus();
    }
    return EventNotHandled;
}

AnyControl* GetControlObject(View control) {
    AnyControl* object = nullptr;
    control.getProperty(program().signature, ControlProperty::Wrapper, object);
    return object;
}

void UserPaneControlSet::extract(Window window, int paneId) {
    const View pane = findControl(window, paneId);
    extractTo(pane.frame(), pane, pane);
}

void UserPaneControlSet::extractAt(Window window, int paneId, int placeId) {
    const View place = findControl(window, placeId);
    // The views land in the pane's parent at the place's frame, so pane and place need the same
    // parent.
    extractTo(place.frame(), findControl(window, paneId), place);
}

// Tab reaches the views where it would have reached the one before them. A field takes the arrow beside it
// along, so all places are read before the first view moves.
void UserPaneControlSet::extractTo(const Rect& place, View pane, View before) {
    const View parent = pane.parent();
    views = pane.subviews();
    std::vector<Rect> frames;
    // Frames are relative to the pane: a view at (5, 8) with the place at (20, 50) goes to (25,
    // 58).
    for (const View& view : views) frames.push_back(view.frame().offset(place.x, place.y));
    for (std::size_t i = 0; i < views.size(); ++i) {
        parent.addSubview(views[i]);
        views[i].setFrame(frames[i]);
        views[i].followInTabOrder(before);
        before = views[i];
    }
    // Last, because the first view may take its tab position from the pane itself.
    pane.dispose();
}

void UserPaneControlSet::setVisible(bool visible) {
    for (const View& view : views) view.setVisible(visible);
}

void UserPaneControlSet::setEnabled(bool enabled) {
    for (const View& view : views) EnableView(view, enabled);
}

View EmbedWindowContent(Window source, View parent) {
    View pane;
    // On failure the source window stays as it was and the caller gets an empty view.
    if (!source.exists() || View::create(PlainViewClass, pane)) return {};
    const Rect content = source.contentView().bounds();
    parent.addSubview(pane);
    pane.setFrame(content);
    for (const View view : source.contentView().subviews()) pane.addSubview(view);
    pane.setVisible(true);
    source.dispose();
    return pane;
}

void SetControlsZOrder(std::initializer_list<View> controls) {
    const View* below = nullptr;
    for (const View& control : controls) {
        // For {a, b, c}, b goes in front of a, then c in front of b; a stays put.
        if (below) control.placeInFrontOf(*below);
        below = &control;
    }
}
