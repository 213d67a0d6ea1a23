#include "tarvek/app/aboutwindow.h"

#include "platform/control.h"
#include "platform/input.h"
#include "platform/interfacefile.h"
#include "platform/program.h"
#include "tarvek/identity.h"
#include "zuvcore/messages.h"

using namespace Platform;

AboutWindow::AboutWindow() {
    InterfaceFile file;
    if (InterfaceFile::open("tarvek", file) || file.createWindow("AboutWindow", window)) return;
    installHandler(window, {Events::WindowClose, Events::CommandProcess, Events::KeyDown});
    const Control version(window.findControl({program().signature, 7}));
    version.setText(Zuv::FormatWideString(Zuv::MessageText(1027), TarvekVersion));
}

AboutWindow::~AboutWindow() {
    removeHandler();
    window.dispose();
}

void AboutWindow::show() {
    window.show();
    window.select();
}

Status AboutWindow::handleEvent(HandlerCall&, const Event& event) {
    const bool closes = event.is(Events::WindowClose) || (event.is(Events::KeyDown) && isCancelKey(event)) ||
                        event.valueOr(Params::Command, {}).id == "ok  "_code;
    if (!closes) return EventNotHandled;
    window.hide();
    return NoError;
}
