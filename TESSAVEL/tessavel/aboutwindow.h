#pragma once

#include "tessavel/logowindow.h"
#include "toolkit/eventhandler.h"

// Says which program and version this is, until the user closes it.
class AboutWindow : public EventHandler {
public:
    ~AboutWindow() override;

    void run();

    static const LogoWindowIds ids;

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    Platform::Window window;
};
