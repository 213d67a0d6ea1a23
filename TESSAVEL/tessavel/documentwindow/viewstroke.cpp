/*
 * Carries a stroke from the hand to the engine. begin starts the run and paints the first point;
 * moveTo just puts points in a row and sets a timer without delay, which has paintWaitingPoints
 * paint them together. finish and cancel paint what still waits before they end the run. What a
 * point throws is kept until reportFailure.
 */
#include "tessavel/documentwindow/viewstroke.h"

#include <utility>

#include "platform/clock.h"
#include "platform/input.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/documentwindow/whynothingshows.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/cancellablework.h"
#include "tvlmain/brush/applicator.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/enginecontext.h"
#include "zuvvumo/facerects.h"

using namespace Platform;

bool ViewStroke::isUnderWay() const { return GetActiveView() == &view; }

// ---- Points

void ViewStroke::begin(const StrokePoint& first) {
    const CancellableWork start;
    takeEveryMove();
    PaintingState& state = view.document().paintingState;
    const int status = BeginApplicatorRun(state, first, view);
    warnWhenLost();
    // The warning is renewed even if no stroke has begun.
    if (status != 0) return;
    state.setErases(Toolbox().recolourSuspended);
    repeats = false;
    addPoint(first);
}

// Called from timers too, so an exception is kept and not let out. A later one replaces it.
void ViewStroke::addPoint(const StrokePoint& point) try {
    lastPoint = point;
    if (isUnderWay()) AddStrokePoint(view.document().paintingState, point);
} catch (...) {
    failure = std::current_exception();
}

void ViewStroke::moveTo(const StrokePoint& point) {
    // While the tool repeats its point, a move just shifts where the next repetition paints.
    if (repeats) {
        lastPoint = point;
    } else {
        waitingPoints.push_back(point);
        paintTimer.fireIn(0);
    }
}

// All that came while the program was busy, with few drawings.
void ViewStroke::paintWaitingPoints() {
    // Taken out first, so that points arriving during the painting start a new row.
    const std::vector<StrokePoint> points = std::exchange(waitingPoints, {});
    if (points.empty() || !isUnderWay()) return;
    FaceRects changed(view.document());
    gathersChanges = points.size() > 1 ? &changed : nullptr;
    lastShown = eventTime();
    // Clears the pointer however the block is left, since it points to the local changed.
    struct Ends {
        ViewStroke& stroke;
        ~Ends() { stroke.gathersChanges = nullptr; }
    };
    {
        const Ends ends{*this};
        for (const StrokePoint& point : points) addPoint(point);
    }
    if (!changed.isEmpty()) view.invalidate(changed, false);
}

bool ViewStroke::gathersChange(const FaceRects& changed) {
    if (!gathersChanges) return false;
    gathersChanges->unite(changed);
    constexpr double longest = 0.2;  // large marks are slow: the user sees them come
    if (eventTime() - lastShown < longest) return true;
    // Set aside during the call, so that this drawing isn't gathered again. After 0.15 seconds
    // changes are still gathered, after 0.25 they are shown.
    FaceRects* const gathering = std::exchange(gathersChanges, nullptr);
    view.invalidate(std::exchange(*gathering, FaceRects(view.document())), false);
    gathersChanges = gathering;
    lastShown = eventTime();
    return true;
}

// Holds for one repetition: the timer's function clears repeats, so the tool has to ask again.
void ViewStroke::repeatPoint(int milliseconds) {
    repeats = true;
    repeatTimer.fireIn(milliseconds / 1000.0);
}

void ViewStroke::rest() {
    repeats = false;
    repeatTimer.stop();
}

// ---- Its end

bool ViewStroke::finish() {
    if (!isUnderWay()) return false;
    paintWaitingPoints();
    end();
    return true;
}

bool ViewStroke::cancel() {
    if (!isUnderWay()) return false;
    paintWaitingPoints();
    rest();
    if (const auto applicator = GetActiveApplicator()) applicator->stop();
    end();
    return true;
}

void ViewStroke::end() {
    FinishApplicatorStroke(view.document().paintingState, true);
    warnWhenLost();  // what the tool has told meanwhile is over
}

void ViewStroke::reportFailure() {
    if (!failure) return;
    DocumentChanged(view.document(), Changed::Pixels);
    // The exchange empties failure before throwing, so that it is reported once.
    std::rethrow_exception(std::exchange(failure, {}));
}

// ---- One that shows nothing

void ViewStroke::warnWhenLost() {
    endOutdatedWarning();
    warning = WhyStrokeDoesntShow(view.document());
    if (!warning.empty()) Views().showStatusMessage(warning);
}

void ViewStroke::endOutdatedWarning() {
    if (!warning.empty() && warning != WhyStrokeDoesntShow(view.document())) endWarning();
}

void ViewStroke::endWarning() {
    if (!warning.empty()) Views().takeBackMessage(std::exchange(warning, {}));
}
