/*
 * Carries out a list of styles at one point and puts the program's state back afterwards. The
 * public apply sets up guards whose destructors restore tools, flags, undo buffer and drawing,
 * then applyAll takes the styles in order. For each, the private apply does a command or loads the
 * style's tools and paints with them. A wish to stop arrives through MultiFillStopRequested or the
 * user's cancel; both are looked at between styles and between replayed strokes.
 */
#include "tvlmain/multifill/multifillrun.h"

#include <cmath>
#include <utility>

#include "toolkit/progress.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/filler/filler.h"
#include "tvlmain/multifill/multifill.h"
#include "tvlmain/multifill/runflags.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/toolskept.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/messages.h"

namespace {

constexpr std::uint32_t RunningMessage = 11138, GoOnMessage = 10405, LeftOutMessage = 10490;

// Another value for as long as it lives.
template <class Value>
class Meanwhile {
public:
    // Relies on the order of the members: the reference must be bound before the exchange reads
    // the old value through it.
    Meanwhile(Value& itsVariable, Value value)
        : variable(itsVariable), before(std::exchange(variable, std::move(value))) {}
    // Puts back what was there, not a fixed false: when a nested run ends, the flags stay true for
    // the outer one.
    ~Meanwhile() { variable = std::move(before); }
    Meanwhile(const Meanwhile&) = delete;
    Meanwhile& operator=(const Meanwhile&) = delete;

private:
    Value& variable;
    Value before;
};

// What is done meanwhile makes no steps of its own in the document's history.
class OneStepForUndo {
public:
    // The buffer has to be fetched before the body sets null. A nested run fetches null and puts
    // null back, so the outer run stays one step.
    explicit OneStepForUndo(VumoDocument& itsDocument)
        : document(itsDocument), history(document.paintingState.undoBuffer()) {
        document.paintingState.setUndoBuffer(nullptr);
    }
    ~OneStepForUndo() { document.paintingState.setUndoBuffer(history); }
    OneStepForUndo(const OneStepForUndo&) = delete;
    OneStepForUndo& operator=(const OneStepForUndo&) = delete;

private:
    VumoDocument& document;
    const Zuv::Handle<UndoBuffer> history;
};

class DrawingSuspended {
public:
    DrawingSuspended(VumoDocument& itsDocument, bool suspends) : document(itsDocument) {
        // With |= a nested run that doesn't suspend can't lift the suspension of the outer one.
        // The old value is already in before, as members are initialised ahead of this body.
        MultiFillSuspendDrawing |= suspends;
    }
    ~DrawingSuspended() {
        // Announces the pixels only when this object began the suspension. In a nested run before
        // is true, so the outer run makes the announcement at its end.
        if (std::exchange(MultiFillSuspendDrawing, before) && !before)
            DocumentChanged(document, Changed::Pixels);
    }
    DrawingSuspended(const DrawingSuspended&) = delete;
    DrawingSuspended& operator=(const DrawingSuspended&) = delete;

private:
    VumoDocument& document;
    const bool before = MultiFillSuspendDrawing;
};

bool hasEnded() { return MultiFillStopRequested || UserCancelled(); }

}  // namespace

bool MultiFillRun::apply(const MultiFillList& list, bool suspendsDrawing) {
    // Declared first, so destroyed last: the tools return once MultiFillRunning has its old value
    // again. Reordering these guards changes what is in force while the others clean up.
    const ToolsKept tools;  // the windows follow when it has put them back
    const Meanwhile running(MultiFillRunning, true), cancellable(MultiFillAlertsCancellable, true);
    const OneStepForUndo step(document);
    const DrawingSuspended drawing(document, suspendsDrawing);
    const ProgressLevel progress(RunningMessage);
    // Drops a request left from earlier. It isn't cleared at the end, so an outer run sees that a
    // nested one was stopped.
    MultiFillStopRequested = false;
    const bool isWhole = applyAll(list, tools);
    if (leftOut) UserDialogue::current().showStatusText(Zuv::MessageText(LeftOutMessage));
    return isWhole;
}

bool MultiFillRun::applyAll(const MultiFillList& list, const ToolsKept& tools) {
    ProgressRange range;
    int done = 0;
    for (const Zuv::Handle<TsvStyle>& style : list.styles) {
        // The same test gave list.applied, so the progress fits: the third of 4 such styles steps
        // to 0.75. It also means that the divisor isn't 0 here.
        if (!IsAppliedStyle(*style)) continue;
        range.step(double(++done) / list.applied);
        apply(*style, tools);
        if (hasEnded() && !goesOn(list.applied - done)) return false;
    }
    return true;
}

bool MultiFillRun::goesOn(int left) {
    DocumentChanged(document, Changed::Pixels);
    // With nothing left there is no question to ask, so a cancel during the last style still makes
    // the run count as ended.
    if (left == 0 || !UserDialogue::current().alertMessage(GoOnMessage, AlertKind::CautionWithCancel))
        return false;
    // Both signals must go, or hasEnded would be true again after the next style.
    MultiFillStopRequested = false;
    ClearUserCancel();
    return true;
}

void MultiFillRun::apply(TsvStyle& style, const ToolsKept& tools) {
    if (style.isCommand()) return DoStyleCommand(style, document, {point.x, point.y});
    const ToolState& wanted = style.toolState();
    // The effect counts only if the style has that field active; otherwise the tool is looked up
    // without one.
    const EffectType effect = style.activeFields & EffectField ? wanted.effectType : EffectType::None;
    if (!MultiFillTools::current().isAvailable(wanted.toolMode, effect)) {
        leftOut = true;
        return;
    }
    {
        ProgressRange loading(0.05);
        SettingsStore(&style).loadTools();
        loading.step(1);
        // A stop requested while the tools load skips the painting, but not putBack below.
        if (!MultiFillStopRequested) paint(style);
    }
    // Done after each style, so that the next one is loaded over the user's tools and not over
    // what this one left.
    tools.putBack();
}

void MultiFillRun::paint(TsvStyle& style) {
    // Belongs between loading the style and fetching the applicator: it replaces the matting tool
    // and, in Fill mode, the applicator too.
    if (MultiFillConfinement) {
        SetCurrentMattingTool(Zuv::Handle<MattingTool>(MultiFillConfinement));
        if (Toolbox().toolMode == ToolMode::Fill) SetCurrentApplicator(Zuv::MakeHandle<Filler>(false));
    }
    const Zuv::Handle<Applicator> tool = GetCurrentApplicator();
    if (!tool) return;
    // Recorded strokes have their own points, so the clicked point isn't used for them.
    if (!style.strokes.empty()) return replay(style.strokes);
    PrepareStroke(document.paintingState, *tool);
    tool->beginStroke(document, view, point);
    tool->endStroke(document, view);
}

void MultiFillRun::replay(const std::vector<StrokeRecord>& strokes) {
    for (const StrokeRecord& stroke : strokes) {
        // The points are worked out for the size of this document, not taken as recorded.
        const std::vector<StrokePoint> points = stroke.pointsIn(document.width(), document.height());
        if (stroke.undone || points.empty()) continue;
        const Zuv::Handle<Applicator> tool = GetCurrentApplicator();
        PrepareStroke(document.paintingState, *tool);
        tool->applyStroke(document, view, points);
        if (hasEnded()) return;
    }
}
