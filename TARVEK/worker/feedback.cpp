/*
 * Brings progress texts to the one window. On the main thread ShowFeedback calls show directly;
 * from another thread it posts an event that carries the text, and handleEvent passes that to
 * show.
 */
#include "tarvek/worker/feedback.h"

#include "tarvek/app/tarvekapp.h"

using namespace Platform;

namespace {
constexpr Param<FeedbackText> TextParam{"Desc"_code};
}

Feedback::Feedback() { installHandler(EventTarget::application(), {KindOf(ProgramEvent::UpdateDisplay)}); }

void Feedback::show(const FeedbackText& text) {
    if (text.isOver)
        window.end();
    else
        window.showStage(text.title, text.stage == text.title ? std::wstring() : text.stage, text.percent);
}

Status Feedback::handleEvent(HandlerCall&, const Event& event) {
    FeedbackText text;
    if (event.get(TextParam, text)) return EventNotHandled;
    show(text);
    return NoError;
}

void ShowFeedback(const FeedbackText& text, bool onMainThread) {
    if (onMainThread) {
        TheApp().lasting<Feedback>().show(text);
        return;
    }
    post(Event(KindOf(ProgramEvent::UpdateDisplay)).set(TextParam, text), Priority::Low);
}
