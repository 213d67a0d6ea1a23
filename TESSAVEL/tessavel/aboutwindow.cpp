/*
 * Shows the logo window in a modal loop; handleEvent hides it and quits the loop on a close event,
 * a cancel key or the "ok  " command. Without a handler nothing here could end the loop, so run
 * then returns before starting it.
 */
#include "tessavel/aboutwindow.h"

#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/runloop.h"
#include "tessavel/logowindow.h"

using namespace Platform;

AboutWindow::~AboutWindow() {
    removeHandler();
    window.dispose();
}

void AboutWindow::run() {
    window = MakeLogoWindow("about", "AboutWindow", controlIds);
    if (!installHandler(window, {Events::WindowClose, Events::KeyDown, Events::CommandProcess})) return;
    runModalLoop(window);
}

Status AboutWindow::handleEvent(HandlerCall&, const Event& event) {
    const bool closes = event.is(Events::WindowClose) || (event.is(Events::KeyDown) && isCancelKey(event)) ||
                        event.valueOr(Params::Command, {}).id == "ok  "_code;
    if (!closes) return EventNotHandled;
    window.hide();
    quitModalLoop(window);
    return NoError;
}
