#include "toolkit/comboboxcontrol.h"

using namespace Platform;

Status ComboBoxControl::attach(Window window, int controlId) {
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    control().setCompleting(true);
    installHandler(control(), {Events::ControlClick, Events::ControlHit, Events::ControlGetClickActivation});
    return NoError;
}

void ComboBoxControl::removeAllItems() {
    while (control().removeFromList(1) == NoError) {
    }
}

Status ComboBoxControl::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(Events::ControlGetClickActivation)) return AnyControl::handleEvent(call, event);
    notifyChanged(0);  // opened, or an item was chosen
    return EventNotHandled;
}
