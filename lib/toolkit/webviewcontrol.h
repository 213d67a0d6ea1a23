#pragma once

#include <filesystem>

#include "platform/webview.h"
#include "toolkit/anycontrol.h"

// Pages of help inside a window. Links to other pages of the same folder open in place, those to help books
// and to the web in the desktop's browser.
class WebViewControl : public AnyControl {
public:
    Platform::Status attach(Platform::Window window, int controlId) override;

    void loadPage(const std::filesystem::path& file);

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void follow(const Platform::PageLink& link);
};
