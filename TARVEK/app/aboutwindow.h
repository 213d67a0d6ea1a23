#pragma once

#include "platform/window.h"
#include "toolkit/eventhandler.h"

// Says which program and version this is. It stays open beside the models until the user closes it.
class AboutWindow : public EventHandler {
public:
    AboutWindow();
    ~AboutWindow() override;
    void show();

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    Platform::Window window;
};
