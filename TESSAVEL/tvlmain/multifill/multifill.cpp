/*
 * Turns one click into a run over a list of styles. The start of a stroke only stores the point;
 * the work waits for endStroke, which builds the list, then reports its problem or hands it to a
 * MultiFillRun. A run can reach this code again through a style in its list, so the runs under way
 * are kept in a stack shared by all instances.
 */
#include "tvlmain/multifill/multifill.h"

#include <algorithm>

#include "toolkit/progress.h"
#include "tvlmain/multifill/multifillrun.h"
#include "tvlmain/program.h"
#include "tvlmain/pseudocursor/hiding.h"
#include "tvlmain/toolboxstate.h"
#include "zuvvumo/thumb.h"

namespace {

// The runs under way. A style can be a multi-fill itself, even one of the category that holds it.
std::vector<const MultiFillSettings*> running;

// Compares names rather than addresses, as another MultiFill has its own copy of the settings. If
// A leads to B and B to A again, the second A is found here.
bool isRunning(const MultiFillSettings& wanted) {
    return std::ranges::any_of(running, [&](const MultiFillSettings* run) {
        return run->library == wanted.library && run->category == wanted.category;
    });
}

// Stores a pointer, so the settings must outlive it. Runs nest, so the last entry is this one's
// own.
struct Running {
    explicit Running(const MultiFillSettings& settings) { running.push_back(&settings); }
    ~Running() { running.pop_back(); }
};

}  // namespace

void MultiFill::applyStroke(VumoDocument& document, VumoViewBase& view,
                            const std::vector<StrokePoint>& points) {
    if (points.empty()) return;
    beginStroke(document, view, points.front());
    endStroke(document, view);
}

void MultiFill::beginStroke(VumoDocument& document, VumoViewBase& view, const StrokePoint& at) {
    Applicator::beginStroke(document, view, at);
    point = at;
}

void MultiFill::endStroke(VumoDocument& document, VumoViewBase& view) {
    if (PollUserCancel()) stop();
    Zuv::Handle<TsvStyle> last;
    if (!hasStopped() && !isRunning(settings)) {
        const Running now(settings);
        const WaitCursorShown waiting;
        const PseudoCursorHidden hidden;
        const MultiFillList list(settings);
        ReportMultiFillProblem(settings, list.problem);
        if (list.problem != MultiFillList::None)
            stop();
        else if (MultiFillRun(document, view, point).apply(list, settings.suspendDrawing) &&
                 settings.selectLast)
            last = list.last;
        HideProgressWindow();
    }
    Applicator::endStroke(document, view);
    // Has to wait until the run has put the user's tools back, or that would undo it. The handle
    // keeps the style beyond the list's scope.
    if (last) ApplyStyle(*last);  // nothing for a command
}

void MultiFill::activate() {
    constexpr int fillCursor = 511, confinedFillCursor = 527;
    SetToolCursor(Toolbox().lockMask ? confinedFillCursor : fillCursor);
    SetPseudoCursor(nullptr);
}

int MultiFill::undoMessage() const { return 1228; }
Zuv::Handle<Thumb> MultiFill::makeMark(ThumbInfo&) { return {}; }
