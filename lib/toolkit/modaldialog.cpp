/*
 * Runs a window from an interface file as a modal dialog. run shows it and stays in the modal loop
 * until handleEvent hides the window and quits the loop; accepted carries the outcome back to run.
 */
#include "toolkit/modaldialog.h"

#include "platform/control.h"
#include "platform/input.h"
#include "platform/interfacefile.h"
#include "platform/runloop.h"

using namespace Platform;

ModalDialog::ModalDialog(const std::string& interfaceFile, const std::string& windowName) {
    InterfaceFile file;
    // On failure no handler is installed, and run returns false at once if there is no window.
    if (InterfaceFile::open(interfaceFile, file) || file.createWindow(windowName, window)) return;
    installHandler(window, {Events::WindowClose, Events::CommandProcess, Events::KeyDown});
}

ModalDialog::~ModalDialog() {
    removeHandler();
    window.dispose();
}

bool ModalDialog::run() {
    if (!window) return false;
    // Cleared each time, so that an earlier run doesn't count.
    accepted = false;
    window.show();
    window.select();
    if (const View field = firstField()) {
        window.setFocus(field);
        Control(field).selectText(0, int(Control(field).text().size()));
    }
    runModalLoop(window);
    return accepted;
}

Status ModalDialog::handleEvent(HandlerCall&, const Event& event) {
    const Code command = event.is(Events::CommandProcess) ? event.valueOr(Params::Command, {}).id : 0;
    const bool accepts = command == "ok  "_code;
    if (!accepts && command != "not!"_code && !event.is(Events::WindowClose) && !isCancelKey(event))
        return EventNotHandled;
    if (accepts) {
        window.clearFocus();  // what is being typed counts
        // A refusal leaves the window open and the loop running. Closing and cancelling don't ask
        // accept.
        if (!accept()) return NoError;
        accepted = true;
    }
    window.hide();
    quitModalLoop(window);
    return NoError;
}
