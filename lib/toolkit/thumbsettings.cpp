/*
 * Handles the events of a small preview whose contents can be dragged. A press is tested for a
 * part, and drag then follows the mouse in a loop of its own until the button is released or the
 * user cancels. The subclass changes the settings in track, while the panel hears of each change
 * through the ThumbControl on the same view. The settings are recorded before the drag starts, so
 * that a cancel can restore them.
 */
#include "toolkit/thumbsettings.h"

#include "platform/eventkinds.h"
#include "platform/input.h"

using namespace Platform;

ThumbSettings::ThumbSettings(Object made) : ZuvHIObject(made) {
    const EventKind kinds[] = {Events::ControlHitTest,
                               Events::ControlDraw,
                               Events::ControlContextualClick,
                               Events::ControlTrack,
                               Events::ControlTrackingAreaEntered,
                               Events::ControlTrackingAreaExited,
                               KindOf(ProgramEvent::UpdateControl)};
    addEventTypes(kinds);
}

std::function<void()> ThumbSettings::keepSettings() {
    // The values are captured now, but written back through this object, which must still exist
    // when the function is called.
    return [this, hook = hookPoint(), turn = angle(), stretch = aspect()] {
        setHookPoint(hook);
        setAngle(turn);
        setAspect(stretch);
    };
}

Status ThumbSettings::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(Events::ControlDraw)) {
        Context* const context = event.valueOr(Params::DrawContext, nullptr);
        if (!context) return EventNotHandled;
        draw(*context);
        return NoError;
    }
    if (event.is(KindOf(ProgramEvent::UpdateControl))) {
        update();
        return NoError;
    }
    if (event.is(Events::ControlTrackingAreaEntered) || event.is(Events::ControlTrackingAreaExited)) {
        if (view().isVisible()) event.is(Events::ControlTrackingAreaEntered) ? mouseEntered() : mouseExited();
        return EventNotHandled;
    }

    if (event.is(Events::ControlContextualClick)) {
        // Other handlers get the click first; only one that nobody has handled starts a drag.
        if (const Status status = call.callNext(event); status != EventNotHandled) return status;
        if (!view().isEnabled()) return EventNotHandled;
    }
    // Of plain clicks only those of the middle button, 3, are taken here. The others start their
    // drag through ControlTrack.
    if (event.is(Events::ControlClick) && event.valueOr(Params::MouseButton, 1) != 3) return EventNotHandled;
    Point where;
    if (const Status status = event.get(Params::ViewPoint, where)) return status;
    const int part = hitTest(where);
    if (!event.is(Events::ControlContextualClick)) event.set(Params::Part, part);
    // A hit test ends with the part filled in; only a press goes on to the drag.
    if (event.is(Events::ControlHitTest)) return NoError;
    button = event.is(Events::ControlContextualClick) ? 2 : event.is(Events::ControlClick) ? 3 : 1;
    if (part) drag(part, where);
    return NoError;
}

void ThumbSettings::drag(int part, Point where) {
    // Recorded before beginTracking, which may already change something.
    const std::function<void()> putBack = keepSettings();
    beginTracking(where);
    bool cancelled = false;
    // The panel may do away with the view when it hears of a change. The first round uses the
    // point of the press, so a click without movement counts as a step too.
    while (view().exists()) {
        if (track(part, where)) tellPanel(true);
        const TrackedMouse mouse = trackMouse();
        cancelled = mouse.step == MouseStep::Cancelled;
        if (cancelled) putBack();
        if (cancelled || mouse.step == MouseStep::Up) break;
        where = View::convert(mouse.where, {}, view());
    }
    endTracking(where, cancelled);
    // The final report comes after a cancel as well, so that the panel takes over the restored
    // settings.
    tellPanel(false);
}

void ThumbSettings::tellPanel(bool dragging) {
    auto* const control = dynamic_cast<ThumbControl*>(GetControlObject(view()));
    if (!control) return;
    // Set before the report, so that the panel can ask isDragging and tell a step from the end.
    control->dragging = dragging;
    control->notifyChanged();
}

// The settings belong to another object on the same view, so they are reached by an event and not
// by a call.
void ThumbControl::update() { send(Event(KindOf(ProgramEvent::UpdateControl)), control()); }
