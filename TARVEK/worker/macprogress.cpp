/*
 * Long work calls progress again and again and stops when it returns true. The first call merely
 * starts the clock; later ones look for a cancel key and update the window, which appears after a
 * delay. The destructor hides it if it was shown.
 */
#include "tarvek/worker/macprogress.h"

#include <algorithm>
#include <thread>

#include "platform/clock.h"
#include "platform/runloop.h"
#include "tarvek/app/viewerpreferences.h"
#include "tarvek/worker/feedback.h"
#include "zuvcore/format.h"
#include "zuvcore/rounding.h"

namespace {

constexpr double secondsBetweenUpdates = 0.1;

const std::thread::id mainThread = std::this_thread::get_id();  // static data is made there

// A count and not a flag: each task compares it with the count at its start, so earlier presses
// don't cancel it and one press reaches all that run.
std::atomic<std::uint32_t> cancelKeys = 0;

}  // namespace

MacProgress::MacProgress(std::wstring itsTitle, std::wstring itsStageFormat)
    : title(std::move(itsTitle)), stageFormat(std::move(itsStageFormat)) {}

MacProgress::~MacProgress() {
    if (shown) ShowFeedback({.isOver = true}, std::this_thread::get_id() == mainThread);
}

void MacProgress::noteCancelKey() { ++cancelKeys; }

std::wstring MacProgress::stageText() const {
    // Stages count from 1 here. The total never falls below the current one: stage 2 of 2 steps
    // reads 3 and 3.
    return Zuv::FormatWideString(stageFormat, stage + 1, std::max(steps, stage + 1));
}

// The main thread is busy with the work itself: nobody else looks for the key, or redraws the windows.
bool MacProgress::pollCancelKey() {
    const bool found = Platform::cancelIsWaiting();
    while (Platform::letOneWindowEventThrough()) {
    }
    return found;
}

bool MacProgress::progress(int ofSteps, int step, double fraction) {
    const double now = Platform::eventTime();
    const bool onMainThread = std::this_thread::get_id() == mainThread;
    if (started < 0) {
        started = polled = now;
        cancelKeysBefore = cancelKeys;
        return cancelled;
    }
    if (cancelKeys != cancelKeysBefore) cancelled = true;
    if (onMainThread && now - polled >= secondsBetweenUpdates) {
        if (pollCancelKey()) cancelled = true;
        polled = now;
    }

    // Compared before stage is overwritten. Within a stage the bar doesn't go back: after 0.4, a
    // fraction of 0.3 still shows 40.
    const bool isNewStage = step != stage;
    if (isNewStage) furthest = 0;
    steps = ofSteps;
    stage = step;
    furthest = std::max(furthest, fraction);
    // The delay is in tenths of a second: 20 waits 2 seconds. Once the window is there, a new
    // stage shows at once and other changes at most every 0.1 seconds.
    const bool isDue = shown ? isNewStage || now - updated > secondsBetweenUpdates
                             : now - started > Preferences().progressDelay / 10.0;
    if (isDue) {
        ShowFeedback({title, stageText(), Zuv::RoundToPixel(100 * furthest)}, onMainThread);
        shown = true;
        updated = now;
    }
    return cancelled;
}
