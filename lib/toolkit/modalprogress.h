#pragma once

#include <functional>
#include <string>

#include "platform/window.h"
#include "toolkit/eventhandler.h"
#include "toolkit/rangecontrols.h"

// A window that blocks the program while something goes on in the main loop (a timer, a download), and shows
// how far that is. Its button, its close box and the cancel key end it.
class ModalProgress : public EventHandler {
public:
    ~ModalProgress() override;

    // Until end is called. The function hears when the user gives up, and has to see to the end.
    void run(std::function<void()> cancelled);
    void end();
    void setPercent(int percent) { bar.setPercent(percent); }

protected:
    ModalProgress(const std::string& interfaceFile, const std::string& windowName, int barId);
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    Platform::Window window;

private:
    ProgressControl bar;
    std::function<void()> cancel;
};
