#pragma once

#include "tessavel/logowindow.h"
#include "toolkit/eventhandler.h"

// Shows while the program starts. Once the event loop runs, it has the application finish its start, and
// goes.
class SplashWindow : public EventHandler {
public:
    SplashWindow();
    ~SplashWindow() override;

    static constexpr int controlIds[] = {1, 9, 3, 4, 6, 2, 7, 8};  // see logowindow.h

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    Platform::Window window;
};
