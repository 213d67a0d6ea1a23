/*
 * Runs a pop-up button whose menu can be made anew just before it opens. A choice arrives as a
 * menu command and goes through choose, which sets the value and tells the window; the button's
 * own hit comes later and is corrected to what the window decided.
 */
#include "toolkit/droplistcontrol.h"

#include <utility>

using namespace Platform;

Status DropListControl::attach(Window window, int controlId) {
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    installHandler(control(), {Events::CommandProcess, Events::MenuPopulate, Events::MenuEndTracking,
                               Events::ControlHit, Events::ControlGetClickActivation});
    return NoError;
}

void DropListControl::setValue(int item) {
    if (item != getValue()) control().setValue(item);
}

void DropListControl::rebuildMenu() {
    if (fill) refill(control().menu());
}

// Needs a fill function, since calling an empty one throws; both callers test for it. The range
// follows the new number of items.
void DropListControl::refill(Menu menu) {
    fill(menu);
    control().setRange(1, menu.itemCount());
    refilled = true;
}

void DropListControl::choose(int item) {
    if (!refilled && item == getValue()) return;
    endTypingElsewhere();
    setValue(item);
    notifyChanged(0);
    refilled = false;
    // Read after the window was told, since it may have set another value. If the user picks 5 and
    // the window sets 3, the later hit puts 3 back.
    decided = getValue();
}

Status DropListControl::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(Events::CommandProcess)) {
        // Commands of other menus come by while the list has the focus.
        const Command command = event.valueOr(Params::Command, {});
        // The test for a menu keeps a command without one from matching.
        if (command.menu && command.menu == control().menu() && command.item > 0) choose(command.item);
    } else if (event.is(Events::ControlHit)) {
        // By now the button has taken the item, although the window may have decided otherwise.
        if (const std::optional<int> value = std::exchange(decided, {})) control().setValue(*value);
    } else if (event.is(Events::MenuPopulate)) {
        // A search for a command's key doesn't open the menu, so it isn't rebuilt then.
        if (fill && !(event.valueOr(Params::MenuContext, 0) & CommandSearch))
            refill(event.valueOr(Params::Menu, {}));
    } else if (event.is(Events::MenuEndTracking)) {
        if (event.valueOr(Params::MenuDismissed, 0) == 1) return EventNotHandled;
        Event closed(KindOf(ProgramEvent::UpdateDisplay));
        closed.set(ProgramParams::Control, this);
        send(closed, control().window());
    } else {
        return AnyControl::handleEvent(call, event);
    }
    return EventNotHandled;
}
