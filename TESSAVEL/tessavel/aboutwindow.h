#pragma once

#include "toolkit/eventhandler.h"

// Says which program and version this is, until the user closes it.
class AboutWindow : public EventHandler {
public:
    ~AboutWindow() override;

    void run();

    static constexpr int controlIds[] = {1, 10, 3, 2, 7, 8};  // see logowindow.h

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    Platform::Window window;
};
