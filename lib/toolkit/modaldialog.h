#pragma once

#include <string>

#include "platform/window.h"
#include "toolkit/eventhandler.h"

// A dialog that waits for OK ("ok  ") or Cancel ("not!", Escape, the close box), and blocks the program
// meanwhile.
//
//     class AskForName : public ModalDialog {
//         AskForName() : ModalDialog("layermanager", "Name") { name.attach(window, 1); }
//         bool accept() override { text = name.getText(); return !text.empty(); }
class ModalDialog : public EventHandler {
public:
    ~ModalDialog() override;

    bool run();  // true when the user agrees; false also without a window

protected:
    ModalDialog(const std::string& interfaceFile, const std::string& windowName);

    virtual Platform::View firstField() { return {}; }  // has the keys when the dialog comes
    virtual bool accept() { return true; }              // false keeps the dialog open
    // What else the window hears, commands among them.
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    Platform::Window window;

private:
    bool accepted = false;
};
