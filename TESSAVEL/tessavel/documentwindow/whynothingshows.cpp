#include "tessavel/documentwindow/whynothingshows.h"

#include <algorithm>

#include "tessavel/tools/filter/setfilter.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolboxstages.h"
#include "tvlmain/brush/applicator.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/document/surfacequeries.h"
#include "tvlmain/filters/filters.h"
#include "tvlmain/light/lastlight.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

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
    LampIsTooFar = 90229,
    HasNoColour = 90231,
};

std::uint32_t whyLightIsLost() {
    const LightParameters& light = GetLastLightParameters();
    if (light.hasPlace()) return light.centrePickOffset > 0 ? LampIsTooFar : LampFallsOnNothing;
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
    if (toolbox.recolourAmount == 0 && RecolourAvailable()) return HasNoColour;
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

// On a new layer it has left a copy of the picture, which nobody sees.
bool isFilterWithoutEffect() {
    const ToolboxState& toolbox = Toolbox();
    const SetFilter* const panel = FilterPanel();
    return panel && toolbox.effectType == EffectType::Filter && toolbox.toolMode != ToolMode::Light &&
           toolbox.toolMode != ToolMode::MultiFill && !toolbox.textureOn && toolbox.filterAmount == 100 &&
           KeepsPicture(panel->settings.filter);
}

// Whoever has just placed a cutout may want to paint on it.
bool isCoveredByCutouts(VumoDocument& document) {
    if (!document.floatingCutouts || document.currentLayer >= document.cutoutLayerPosition) return false;
    const ToolMode tool = Toolbox().toolMode;
    if (tool != ToolMode::Brush && tool != ToolMode::Pen && tool != ToolMode::Painter &&
        tool != ToolMode::Stamp)
        return false;  // others paint elsewhere, too
    return std::ranges::all_of(document.paintingState.strokePoints(), [&](const StrokePoint& point) {
        return bool(CutoutShownAt(document, {point.x, point.y}));
    });
}

}  // namespace

std::wstring WhyStrokeDoesntShow(VumoDocument& document) {
    constexpr std::uint32_t layerIsHidden = 90015;
    const auto applicator = GetCurrentApplicator();
    std::uint32_t reason = applicator ? applicator->whyNothingShows() : 0;
    if (!PlacesCutouts(Toolbox().toolMode)) {  // these are in no layer
        // Somebody who opens a document paints in its lowest layer, which may be hidden.
        if (const DocumentLayer* layer = document.currentLayerRecord(); layer && !layer->visible)
            return Zuv::FormatWideString(Zuv::MessageText(layerIsHidden), layer->name);
        const auto effect = GetCurrentEffectTool();
        if (!reason && effect) reason = effect->whyNothingIsPainted();
        const PaintingState& state = document.paintingState;
        // One that has stopped has told why, or the user has ended it.
        if (!reason && applicator && !applicator->hasStopped() && state.isPending()) {
            if (hasFadedAway(*applicator))
                reason = FadeHidesIt;
            else if (hasLeftNothing(state) || isLostLight(*applicator))
                reason = whyNothingHasChanged(applicator->hasLaidPaint());
            else if (isFilterWithoutEffect())
                reason = FilterKeepsPicture;
            else if (isCoveredByCutouts(document))
                reason = CutoutCoversIt;
        }
    }
    return reason ? Zuv::MessageText(reason) : std::wstring();
}
