/*
 * Wraps check boxes and radio groups and reports what the user picks. The check box changes its
 * own value on a press, while the radio group reports a hit without setting any value itself.
 */
#include "toolkit/checkcontrol.h"

using namespace Platform;

Status CheckControl::attach(Window window, int controlId) {
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    // Otherwise the control would flip itself as well, and the handler's own flip would undo it.
    control().setAutoToggle(false);
    installHandler(control(), {Events::ControlClick, Events::KeyDown, Events::ControlGetClickActivation});
    return NoError;
}

void CheckControl::setChecked(bool checked) {
    if (checked != isOn()) control().setValue(checked);
}

void CheckControl::setTitle(const std::wstring& title) { control().setTitle(title); }

Status CheckControl::handleEvent(HandlerCall& call, const Event& event) {
    const int presses = pressesOf(event);
    if (!presses || !isEnabled()) return AnyControl::handleEvent(call, event);
    // The other field reports first; then the value is set before notifyChanged, whose listener
    // reads it.
    endTypingElsewhere();
    setChecked(!isOn());
    notifyChanged(presses);
    return EventNotHandled;
}

Status RadioControl::attach(Window window, int controlId) {
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    installHandler(control(), {Events::ControlHit, Events::ControlGetClickActivation});
    return NoError;
}

void RadioControl::setValue(int button) {
    if (button != getValue()) control().setValue(button);
}

Status RadioControl::handleEvent(HandlerCall& call, const Event& event) {
    if (!event.is(Events::ControlHit)) return AnyControl::handleEvent(call, event);
    endTypingElsewhere();
    // A hit carries no press count, so a whenChanged function gets 0.
    notifyChanged(0);
    return EventNotHandled;
}
