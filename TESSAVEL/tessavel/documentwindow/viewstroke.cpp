#include "tessavel/documentwindow/viewstroke.h"

#include <algorithm>
#include <utility>

#include "platform/clock.h"
#include "platform/input.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolboxstages.h"
#include "toolkit/cancellablework.h"
#include "tvlmain/brush/applicator.h"
#include "tvlmain/compositing/depthtolerance.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/light/lastlight.h"
#include "zuvcore/messages.h"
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
    if (status != 0) return;
    state.setErases(Toolbox().recolourSuspended);
    repeats = false;
    addPoint(first);
}

void ViewStroke::addPoint(const StrokePoint& point) try {
    lastPoint = point;
    if (isUnderWay()) AddStrokePoint(view.document().paintingState, point);
} catch (...) {
    failure = std::current_exception();
}

void ViewStroke::moveTo(const StrokePoint& point) {
    if (repeats) {
        lastPoint = point;
    } else {
        waitingPoints.push_back(point);
        paintTimer.fireIn(0);
    }
}

// All that came while the program was busy, with few drawings.
void ViewStroke::paintWaitingPoints() {
    const std::vector<StrokePoint> points = std::exchange(waitingPoints, {});
    if (points.empty() || !isUnderWay()) return;
    FaceRects changed(view.document());
    gathersChanges = points.size() > 1 ? &changed : nullptr;
    lastShown = eventTime();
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
    FaceRects* const gathering = std::exchange(gathersChanges, nullptr);
    view.invalidate(std::exchange(*gathering, FaceRects(view.document())), false);
    gathersChanges = gathering;
    lastShown = eventTime();
    return true;
}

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
    std::rethrow_exception(std::exchange(failure, {}));
}

// ---- One that shows nothing

namespace {

enum Reason : std::uint32_t {
    NothingHasChanged = 90210,
    NoSuchEdges,
    LightFallsOnNothing,
    LampFallsOnNothing,
    FilterKeepsPicture,
    NoPaintToTakeOff,
    LightFallsAlongSurface = 90222,
    NothingToSmear,
    MixingKeepsPicture,
    FadeHidesIt,
    GrainHidesIt,
    CutoutCoversIt,
};

std::uint32_t whyLightIsLost() {
    const LightParameters& light = GetLastLightParameters();
    if (light.hasPlace()) return LampFallsOnNothing;
    return light.fixedDirection ? LightFallsOnNothing : LightFallsAlongSurface;
}

// What the user can look after when a stroke has left the picture as it was.
std::uint32_t whyNothingHasChanged(bool hasLaidPaint) {
    const ToolboxState& toolbox = Toolbox();
    if (toolbox.toolMode == ToolMode::MultiFill) return NothingHasChanged;  // its styles have done it
    if (toolbox.toolMode == ToolMode::Light) {
        if (!hasLaidPaint) return whyLightIsLost();
    } else {
        if (TakesPaintAway()) return NoPaintToTakeOff;
        if (toolbox.effectType == EffectType::Edge) return NoSuchEdges;
        if (toolbox.effectType == EffectType::Filter) return FilterKeepsPicture;
        if (toolbox.effectType == EffectType::Water) return NothingToSmear;
    }
    if (hasLaidPaint) return toolbox.blendMode ? MixingKeepsPicture : NothingHasChanged;
    return toolbox.grainOn ? GrainHidesIt : NothingHasChanged;
}

// All that the last stroke has laid, or so much of it that nobody sees the rest.
bool hasFadedAway(const Applicator& applicator) {
    const ToolboxState& toolbox = Toolbox();
    return toolbox.fogOn && !applicator.hasLaidPaint() && toolbox.toolMode != ToolMode::MultiFill &&
           toolbox.effectType != EffectType::Edge;
}

// Done again with other settings, it may have left nothing in place of the stroke before, which redo has.
bool hasLeftNothing(const PaintingState& state) {
    return state.hasLeftNothing() || (state.isPending() && state.canRedo());
}

// It may have touched a few pixels that nobody sees.
bool isLostLight(const Applicator& applicator) {
    return Toolbox().toolMode == ToolMode::Light && !applicator.hasLaidPaint();
}

// Whoever has just placed a cutout may want to paint on it.
bool isCoveredByCutouts(VumoDocument& document) {
    if (!document.floatingCutouts || document.currentLayer >= document.cutoutLayerPosition) return false;
    const ToolMode tool = Toolbox().toolMode;
    if (tool != ToolMode::Brush && tool != ToolMode::Pen && tool != ToolMode::Painter &&
        tool != ToolMode::Stamp)
        return false;  // others paint elsewhere, too
    const DepthTolerance tolerance(document);
    return std::ranges::all_of(document.paintingState.strokePoints(), [&](const StrokePoint& point) {
        Zuv::Handle<CFloatingCutoutItem> cutout;
        document.floatingCutouts->cutoutAt(cutout, {point.x, point.y}, 0, true);
        return cutout && !LiesBehind(PlacedItem(cutout.get())->data().depthAt(point.x, point.y),
                                     document.compositeDepthAt(point.x, point.y), tolerance);
    });
}

}  // namespace

std::wstring ViewStroke::whyNothingShows() const {
    constexpr std::uint32_t layerIsHidden = 90015;
    const auto applicator = GetCurrentApplicator();
    std::uint32_t reason = applicator ? applicator->whyNothingShows() : 0;
    if (!PlacesCutouts(Toolbox().toolMode)) {  // these are in no layer
        // Somebody who opens a document paints in its lowest layer, which may be hidden.
        if (const DocumentLayer* layer = view.document().currentLayerRecord(); layer && !layer->visible)
            return Zuv::FormatWideString(Zuv::MessageText(layerIsHidden), layer->name);
        const auto effect = GetCurrentEffectTool();
        if (!reason && effect) reason = effect->whyNothingIsPainted();
        const PaintingState& state = view.document().paintingState;
        // One that has stopped has told why, or the user has ended it.
        if (!reason && applicator && !applicator->hasStopped() && state.isPending()) {
            if (hasFadedAway(*applicator))
                reason = FadeHidesIt;
            else if (hasLeftNothing(state) || isLostLight(*applicator))
                reason = whyNothingHasChanged(applicator->hasLaidPaint());
            else if (isCoveredByCutouts(view.document()))
                reason = CutoutCoversIt;
        }
    }
    return reason ? Zuv::MessageText(reason) : std::wstring();
}

void ViewStroke::warnWhenLost() {
    endOutdatedWarning();
    warning = whyNothingShows();
    if (!warning.empty()) Views().showStatusMessage(warning);
}

void ViewStroke::endOutdatedWarning() {
    if (!warning.empty() && warning != whyNothingShows()) endWarning();
}

void ViewStroke::endWarning() {
    if (!warning.empty()) Views().takeBackMessage(std::exchange(warning, {}));
}
