#pragma once

#include <string>

#include "toolkit/eventhandler.h"
#include "toolkit/progresswindow.h"

// What the progress window says.
struct FeedbackText {
    std::wstring title, stage;
    int percent = 0;
    bool isOver = false;  // hide it
};

// The window is changed on the main thread alone: from another one this sends an event there.
void ShowFeedback(const FeedbackText& text, bool onMainThread);

// The one progress window. It never takes the keys from whoever types.
class Feedback : public EventHandler {
public:
    Feedback();
    void show(const FeedbackText& text);

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    ProgressWindow window;
};
