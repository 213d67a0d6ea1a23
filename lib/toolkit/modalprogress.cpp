/*
 * Holds the caller in a modal loop behind a progress window until end quits it, while events that
 * mean giving up merely call the function handed to run.
 */
#include "toolkit/modalprogress.h"

#include <utility>

#include "platform/input.h"
#include "platform/interfacefile.h"
#include "platform/runloop.h"

using namespace Platform;

ModalProgress::ModalProgress(const std::string& interfaceFile, const std::string& windowName, int barId) {
    InterfaceFile file;
    // Either call gives a nonzero status on failure, and then there is neither bar nor handler.
    if (InterfaceFile::open(interfaceFile, file) || file.createWindow(windowName, window)) return;
    bar.attach(window, barId);
    installHandler(window, {Events::KeyDown, Events::WindowClose, Events::CommandProcess});
}

ModalProgress::~ModalProgress() {
    removeHandler();
    window.dispose();
}

void ModalProgress::run(std::function<void()> cancelled) {
    cancel = std::move(cancelled);
    bar.setPercent(0);
    window.show();
    window.select();
    runModalLoop(window);
    window.hide();
    cancel = nullptr;
}

void ModalProgress::end() { quitModalLoop(window); }

Status ModalProgress::handleEvent(HandlerCall&, const Event& event) {
    const bool givesUp = event.is(Events::WindowClose) || isCancelKey(event) ||
                         event.valueOr(Params::Command, {}).id == "not!"_code;
    if (!givesUp) return EventNotHandled;
    // A copy is called, so that the function outlives the call even if cancel is cleared or
    // replaced meanwhile.
    if (const auto tell = cancel) tell();
    return NoError;
}
