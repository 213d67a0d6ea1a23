#pragma once

#include "platform/interfacefile.h"
#include "platform/program.h"
#include "toolkit/eventhandler.h"

// What a section of the palette holds. Each is drawn as a window of its own; the palette takes out what that
// holds, and sends the section the commands of its buttons.
class SettingsSection : public EventHandler {
public:
    explicit SettingsSection(const char* windowName) {
        Platform::InterfaceFile file;
        if (!Platform::InterfaceFile::open("tarvek", file)) file.createWindow(windowName, window);
    }

    virtual void refresh() = 0;  // shows the active document as it is now

    Platform::Window window;

protected:
    Platform::Status handleEvent(Platform::HandlerCall&, const Platform::Event&) override {
        return Platform::EventNotHandled;
    }
};
