/*
 * Writes the program's version into control 7 of the AboutWindow layout, so the text stands before
 * the dialog runs.
 */
#include "tarvek/app/aboutwindow.h"

#include "platform/control.h"
#include "platform/program.h"
#include "tarvek/identity.h"
#include "zuvcore/messages.h"

AboutWindow::AboutWindow() : ModalDialog("tarvek", "AboutWindow") {
    const Platform::Control version(window.findControl({Platform::program().signature, 7}));
    version.setText(Zuv::FormatWideString(Zuv::MessageText(1027), TarvekVersion));
}
