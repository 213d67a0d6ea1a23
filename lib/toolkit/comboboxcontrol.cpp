/*
 * Switches on completion for a combo box and reports clicks and choices through notifyChanged,
 * leaving those events unhandled so that the control still does its own work.
 */
#include "toolkit/comboboxcontrol.h"

#include "platform/input.h"
#include "toolkit/textcontrol.h"

using namespace Platform;

Status ComboBoxControl::attach(Window window, int controlId) {
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    control().setCompleting(true);
    installHandler(control(), {Events::ControlClick, Events::ControlHit, Events::ControlGetClickActivation,
                               Events::TextInput});
    return NoError;
}

void ComboBoxControl::removeAllItems() {
    // The first item goes each time and the rest move up, until removing fails on the empty list.
    while (control().removeFromList(1) == NoError) {
    }
}

Status ComboBoxControl::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(Events::ControlGetClickActivation)) return AnyControl::handleEvent(call, event);
    if (event.is(Events::TextInput)) {
        const std::wstring text = event.valueOr(Params::Text, {});
        // Return or Enter is taken only when it comes alone and leavePalette says yes; other
        // typing goes on to the field.
        const bool ends = text == std::wstring(1, KeyChar::Return) || text == std::wstring(1, KeyChar::Enter);
        return ends && leavePalette(control()) ? NoError : EventNotHandled;
    }
    notifyChanged(0);  // opened, or an item was chosen
    return EventNotHandled;
}
