/*
 * Keeps one shared state for progress and cancelling. Levels may nest, but only the outermost
 * begins and ends the display. Fractions are mapped into the active range, which ProgressRange
 * narrows and restores, and each report also looks whether the user wants to cancel.
 */
#include "toolkit/progress.h"

#include <algorithm>

#include "platform/clock.h"
#include "platform/runloop.h"
#include "toolkit/cancellablework.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"

namespace {

constexpr double SecondsBetweenPolls = 0.2;
constexpr double WorkForDrawing = 4;  // so many times as long as drawing took, nothing else is drawn

struct ProgressState {
    ProgressDisplay* display = nullptr;
    int depth = 0, worksUnderWay = 0;
    int lastPercent = -1;
    float from = 0, to = 1;  // the active range

    double lastPoll = -1, nextDrawing = -1;
    bool cancelled = false;
} state;

// False when the user has cancelled.
bool report(float value) {
    const int percent = Zuv::RoundToPixel(value * 100);
    // The display never goes back within an outermost level; openLevel resets this mark.
    if (percent >= state.lastPercent) {
        state.lastPercent = percent;
        if (state.display && state.depth > 0) state.display->show(percent);
    }
    return !UserCancelled();
}

void beginWork() {
    // Only the first work clears the flag, so work begun inside other work can't lose a cancel.
    if (state.worksUnderWay++ == 0) state.cancelled = false;
}
void endWork() { --state.worksUnderWay; }

void openLevel(const std::wstring& format) {
    beginWork();
    if (++state.depth > 1) return;
    state.lastPercent = -1;
    if (state.display) state.display->begin(format);
}

float part(float from, float to, double fraction) {
    return from + (to - from) * static_cast<float>(std::clamp(fraction, 0.0, 1.0));
}

}  // namespace

void SetProgressDisplay(ProgressDisplay* display) { state.display = display; }

void BeginProgress(std::uint32_t message) {
    std::wstring format;
    if (!Zuv::GetResourceString(message, format)) format = L"%d%%";
    openLevel(format);
}

void BeginProgressWithText(std::uint32_t message, const std::wstring& text) {
    std::wstring format;
    // With the text "Blur" this gives "Blur %d%%", which is the format for the display.
    if (!Zuv::GetResourceString(message, format)) format = L"%ls %%d%%%%";
    std::wstring shown;  // the result is a format again: a percent sign of the text must stay one
    for (const wchar_t c : text) shown.append(c == L'%' ? 2 : 1, c);
    openLevel(Zuv::FormatWideString(format.c_str(), shown.c_str()));
}

void EndProgress() {
    if (state.depth == 0) return;
    endWork();
    if (--state.depth > 0) return;
    if (state.display) state.display->end();
}

CancellableWork::CancellableWork() { beginWork(); }
CancellableWork::~CancellableWork() { endWork(); }

bool IsProgressActive() { return state.depth > 0; }

bool SetProgress(double fraction) { return report(part(state.from, state.to, fraction)); }

ProgressRange::ProgressRange(double fraction)
    : outerFrom(state.from), outerTo(state.to), currentEnd(part(outerFrom, outerTo, fraction)) {
    // With 0 to 1 outside and a fraction of 0.3, SetProgress(0.5) now means 0.15. After step(0.8)
    // the range is 0.3 to 0.8.
    state.to = currentEnd;
    report(state.from);
}

void ProgressRange::step(double fraction) {
    const float end = outerFrom + (outerTo - outerFrom) * static_cast<float>(fraction);
    state.from = currentEnd;
    // An end before the current one gives an empty range instead of a backward one.
    state.to = currentEnd = std::clamp(end, currentEnd, outerTo);
    report(state.from);
}

ProgressRange::~ProgressRange() {
    // Puts back what the constructor found, so ranges must end in the reverse order of their
    // making.
    state.from = outerFrom;
    state.to = outerTo;
    report(outerTo);
}

bool PollUserCancel() {
    // False may also mean that it was too early to look. The flag keeps an earlier cancel, which
    // UserCancelled() returns.
    if (state.lastPoll >= 0 && Platform::eventTime() - state.lastPoll < SecondsBetweenPolls) return false;
    const bool found = Platform::cancelIsWaiting();
    state.lastPoll = Platform::eventTime();
    if (found) {
        state.cancelled = true;
    } else if (const double start = state.lastPoll; start >= state.nextDrawing) {
        Platform::letOneWindowEventThrough();
        state.lastPoll = Platform::eventTime();
        // If the event took 0.05 seconds, the next one has to wait for 0.2.
        state.nextDrawing = state.lastPoll + WorkForDrawing * (state.lastPoll - start);
    }
    return found;
}

bool UserCancelled() {
    PollUserCancel();
    return state.cancelled;
}

void ClearUserCancel() { state.cancelled = false; }
