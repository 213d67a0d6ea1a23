#include "tvlmain/document/applicatorrun.h"

#include "toolkit/cancellablework.h"
#include "toolkit/progress.h"
#include "tvlmain/compositing/compositing.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/document/operationtiming.h"
#include "tvlmain/light/lastlight.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/stylehosts.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/tilememory.h"

namespace {

// Finishing a stroke lets events through, which must not finish it again.
bool finishing = false;
struct Finishing {
    Finishing() { finishing = true; }
    ~Finishing() { finishing = false; }
};

bool hasEnded(const Applicator& applicator) { return applicator.hasStopped() || applicator.hasStrokeEnded(); }

// Brings a run that is in the way to its end. False when it is this very run, which goes on.
bool settleRunningApplicator(const VumoViewBase& view) {
    const auto running = GetActiveApplicator();
    if (!running) return true;
    const bool ended = hasEnded(*running);
    if (!ended && &view == GetActiveView() && running == GetCurrentApplicator()) return false;
    if (!ended) running->stop();
    if (!GetActiveView()) return true;
    PaintingState& state = *GetActivePaintingState();
    FinishApplicatorStroke(state, true);
    DocumentChanged(state.document(), Changed::Pixels);
    return true;
}

void clearRunPlanes(PaintingState& state) {
    state.coverageBitmap()->clearAll();
    state.cacheAlphaBitmap()->clearAll();
    state.rgbCacheBitmap()->clearAll();
    state.colourAlphaBitmap()->clearAll();
}

// The picture has all that was painted. What a run keeps besides can be as large as the picture.
void letGoOfRun(PaintingState& state) {
    ReleaseActiveView();
    if (state.coverageBitmap()) clearRunPlanes(state);
    state.dropDocumentBuffers();
}

// Mostly there is no memory. The run's next step would reach an applicator without all of its parts. What has
// been painted stays and can be undone.
void endFailedRun() {
    const auto applicator = GetActiveApplicator();
    if (!applicator) return;
    PaintingState& state = *GetActivePaintingState();
    // Even ending it takes some, as does telling the user.
    if (state.coverageBitmap()) clearRunPlanes(state);
    FreeTileMemoryPools(false);
    EndApplicatorRun(state, true);
    applicator->activate();  // its outline may be one of the run's
}

// What the run has left is a step that undo takes back, if there is anything.
void recordRun(PaintingState& state, int label) {
    VumoDocument& document = state.document();
    const auto undo = state.undoBuffer();
    if (undo && !undo->hasNews()) {
        document.setModified(!undo->isAtSavedState() || document.changedBeyondUndo);
        return state.setPendingAfterNothing();
    }
    if (undo) undo->record(label);
    document.setModified(true);
    state.setPending(true);
}

void prepareRun(PaintingState& state, VumoViewBase& view, std::vector<StrokePoint> points) {
    BindActiveView(view, state);
    clearRunPlanes(state);
    state.setPending(false);
    state.setStrokePoints(std::move(points));
    ForgetLastLight();
}

// Both sides of a panorama's edges are painted, but rounded apart. Files keep one of them.
void matchSeams(VumoDocument& document) {
    if (!document.isCubeMap()) return;
    const Zuv::SharedInterlock reading(document.layerInterlock);
    if (const DocumentLayer* const layer = document.currentLayerRecord())
        layer->forEachPlane([&](TileBitmap& plane) { MatchLayerSeams(document, plane); });
}

}  // namespace

int BeginApplicatorRun(PaintingState& state, const StrokePoint& first, VumoViewBase& view) try {
    if (!state.coverageBitmap() || !GetCurrentApplicator()) return NoDocument;
    if (!settleRunningApplicator(view)) return 0;
    prepareRun(state, view, {first});
    ReleaseTextureDocument(nullptr);
    EnsureDocumentBuffers(state);

    const auto applicator = GetActiveApplicator();
    applicator->beginStroke(state.document(), view, first);
    if (applicator->hasStopped() || GetActiveApplicator() != applicator) return NoDocument;
    state.document().setModified(true);
    return 0;
} catch (...) {
    endFailedRun();
    throw;
}

int AddStrokePoint(PaintingState& state, const StrokePoint& point) try {
    VumoViewBase* view = GetActiveView();
    if (!view) return NoDocument;
    // A polygon takes several clicks. After one in the list of layers, it goes on over what the new layer
    // holds.
    if (!state.isForCurrentLayer()) {
        state.coverageBitmap()->clearAll();
        EnsureDocumentBuffers(state);
    }
    const auto applicator = GetActiveApplicator();
    if (applicator->addPoint(state.document(), *view, point)) state.recordStrokePoint(point);
    return 0;
} catch (...) {
    endFailedRun();
    throw;
}

int FinishApplicatorStroke(PaintingState& state, bool recordUndo) try {
    if (finishing) return 0;
    const Finishing now;
    VumoViewBase* view = GetActiveView();
    if (!view) return NoDocument;
    const auto applicator = GetActiveApplicator();
    applicator->endStroke(state.document(), *view);
    matchSeams(state.document());
    // That showed its cursor again. Another tool may have been chosen during the stroke.
    if (const auto chosen = GetCurrentApplicator(); chosen && chosen != applicator) chosen->activate();
    state.document().setModified(true);  // it may have been saved since the run began
    RecordStyle(state.document());
    DocumentChanged(state.document(), Changed::Layers);  // the view has drawn the stroke already
    return hasEnded(*applicator) ? EndApplicatorRun(state, recordUndo) : 0;
} catch (...) {
    endFailedRun();
    throw;
}

int EndApplicatorRun(PaintingState& state, bool recordUndo) {
    if (!GetActiveView()) return NoDocument;
    const auto applicator = GetActiveApplicator();
    const int label = applicator->undoMessage();
    letGoOfRun(state);
    if (recordUndo)
        recordRun(state, label);
    else
        state.setPending(true);
    state.setLastRunWasCutout(applicator->placesCutouts() && !state.hasLeftNothing());
    // When the mouse button goes up, its window tells the picture's other ones. Return or another tool end a
    // line, too.
    if (!finishing) DocumentChanged(state.document(), Changed::Pixels);
    return 0;
}

void PrepareStroke(PaintingState& state, Applicator& applicator) {
    HandStagesTo(applicator);
    clearRunPlanes(state);
    EnsureDocumentBuffers(state);
}

int CloseApplicatorRun(PaintingState& state) {
    if (GetActivePaintingState() != &state) return NoDocument;
    if (const auto running = GetActiveApplicator(); !hasEnded(*running)) running->stop();
    return GetActiveView() ? FinishApplicatorStroke(state, true) : 0;
}

int ReportReapply(PaintingState& state, std::vector<StrokePoint> points, VumoViewBase& view) try {
    if (!state.coverageBitmap() || !GetCurrentApplicator() || points.empty()) return NoDocument;
    OperationTiming timing;
    {
        const WaitCursorShown waiting;
        const CancellableWork work;
        if (GetActiveView()) FinishApplicatorStroke(*GetActivePaintingState(), false);
        prepareRun(state, view, points);
        EnsureDocumentBuffers(state);

        const auto applicator = GetActiveApplicator();
        const int label = applicator->undoMessage();
        applicator->applyStroke(state.document(), view, points);
        matchSeams(state.document());
        RecordStyle(state.document());
        DocumentChanged(state.document(), Changed::Layers);
        letGoOfRun(state);
        recordRun(state, label);
    }
    timing.report(L"Reapply");
    return 0;
} catch (...) {
    endFailedRun();
    throw;
}
