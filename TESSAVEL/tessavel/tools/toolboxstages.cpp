/*
 * Turns ToolboxState into stages of the engine and tells the panels whether they take part.
 * Callers write the state first; the functions here read it, and only SetToolboxMode writes to it,
 * to keep the tool through the end of picking. SetToolboxMode runs the whole chain: the tool's
 * panel, then the effect with recolouring, texture and blending, then fog, locks and grain. Each
 * Apply function can also be called alone after a smaller change. All but DeselectCutouts open a
 * ToolboxChange when they change stages, so a chain ends in one notification.
 */
#include "tessavel/tools/toolboxstages.h"

#include <algorithm>
#include <utility>

#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolpanels.h"
#include "tessavel/tweak/cutouttweaker.h"
#include "tvlmain/brush/applicator.h"
#include "tvlmain/brush/paint.h"
#include "tvlmain/construct/restore.h"
#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/program.h"

namespace {

// Of a tool that doesn't paint; 0 for the others, whose applicator shows its own.
int cursorOf(ToolMode mode) {
    // The 0 also serves as a test: ApplyTexture and ApplyLocks take any other number as a tool
    // without strokes.
    switch (mode) {
        case ToolMode::Zoom:
            return 513;
        case ToolMode::Pan:
            return 515;
        case ToolMode::ColourPick:
            return 519;
        default:
            return 0;
    }
}

void applyPanel(CToolUI* panel) {
    if (panel) panel->apply();
}

}  // namespace

void SetToolboxMode(bool show) {
    const ToolboxChange change;
    ToolboxState& toolbox = Toolbox();
    // A copy, since EndPointPick may replace toolMode with an earlier tool; the chosen one is
    // written back after it.
    const ToolMode mode = toolbox.toolMode;
    const bool picksColour = mode == ToolMode::ColourPick;
    if (!picksColour && !CutoutHost::current().isBusy()) {
        EndPointPick(0);  // may bring back the tool before it
        toolbox.toolMode = mode;
    }
    if (show && PlacesCutouts(Toolbox().toolMode)) ShowCutoutManager();
    // Picking a colour applies no panel of its own, so the settings of the tool before it stay in
    // place.
    if (!picksColour) applyPanel(ToolPanel(mode));
    if (toolbox.effectType != EffectType::Paint)
        ActivateToolPanel(toolbox.effectType, show);
    else if (!picksColour)
        ActivateToolPanel(mode, show);
    // Painting tools are passed over here; ApplyLocks activates their applicator, which brings its
    // own cursor.
    if (const int cursor = cursorOf(mode)) {
        SetToolCursor(cursor);
        SetPseudoCursor(nullptr);
    }
    // No show from here on: only the panel activated above may come to the front.
    ApplyEffectType(false);
    ApplyFog(false);
    ApplyLocks(false);
    ApplyGrain(false);
}

void DeselectCutouts() {
    CFloatingCutoutImp* const placed = FrontCutouts();
    if (!placed || PlacesCutouts(Toolbox().toolMode) || IsToolboxQuiet()) return;
    // The tweaker hears first. If the host is busy after that, the selection stays.
    TheCutoutTweaker().toolboxChanged();
    if (CutoutHost::current().isBusy()) return;
    placed->deselectAll();
    RefreshCutoutManager();
}

void ApplyEffectType(bool show) {
    const ToolboxChange change;
    const EffectType type = Toolbox().effectType;
    ActivateToolPanel(type, show);
    applyPanel(ToolPanel(type));
    // These three depend on the effect: the share of the colour, and through TakesPaintAway both
    // texture and blending.
    ApplyRecolour();
    ApplyTexture(false);
    ApplyBlend();
}

void ApplyLocks(bool show) {
    const ToolboxChange change;
    SetToolPanelActive(PanelIndex::Matte, Toolbox().lockMask != 0, show);
    applyPanel(ToolPanel(PanelIndex::Matte));
    // Activating the applicator would replace the cursor that such a tool has just set.
    if (cursorOf(Toolbox().toolMode)) return;
    if (const auto applicator = GetCurrentApplicator()) applicator->activate();  // its cursor tells of locks
    static int shownLocks = 0;  // in the picture, where strokes could paint
    const int now = Toolbox().lockMask;
    // Stores the new mask and compares the old one: going from 0 to 4 refreshes, a second call
    // with 4 doesn't. Locks changed under a tool with its own cursor are noticed at the next call
    // with a painting tool.
    if (std::exchange(shownLocks, now) != now) RefreshCursorUnderMouse();
}

void ApplyFog(bool show) {
    const ToolboxChange change;
    const bool on = Toolbox().fogOn;
    SetToolPanelActive(PanelIndex::Fog, on && IsPaintingMode(), show);
    // Goes by fogOn alone. With a tool that doesn't paint the panel is inactive, but its settings
    // are still applied.
    if (on && !LoadingState::isOn) applyPanel(ToolPanel(PanelIndex::Fog));
    if (!on) SetCurrentFogTool(nullptr);
}

void ApplyTexture(bool show) {
    const ToolboxChange change;
    const ToolboxState& toolbox = Toolbox();
    // The flag textureOn stays set when the tool or effect rules texture out, so it comes back
    // with the next tool that can use it.
    const bool active = toolbox.textureOn && !TakesPaintAway() && !PlacesCutouts(Toolbox().toolMode) &&
                        !cursorOf(toolbox.toolMode);
    SetToolPanelActive(PanelIndex::Texture, active, show);
    if (active != LoadingState::isOn) applyPanel(ToolPanel(PanelIndex::Texture));
    if (!active) SetCurrentTextureTool(nullptr);
}

void ApplyGrain(bool show) {
    const ToolboxChange change;
    const bool active = Toolbox().grainOn && IsPaintingMode();
    SetToolPanelActive(PanelIndex::Grain, active, show);
    if (active && !LoadingState::isOn) applyPanel(ToolPanel(PanelIndex::Grain));
    if (!active) SetCurrentGrainTool(nullptr);
}

void ApplyRecolour() {
    const ToolboxChange change;
    const ToolboxState& toolbox = Toolbox();
    int percent = toolbox.recolourAmount;
    // Cutouts keep the amount the user set, whatever the effect. For the others a filter amount of
    // 30 leaves 70 percent, and Restore and Water leave none.
    if (toolbox.toolMode != ToolMode::Cutout) {
        if (toolbox.effectType == EffectType::Filter) percent = 100 - toolbox.filterAmount;
        if (toolbox.effectType == EffectType::Restore || toolbox.effectType == EffectType::Water) percent = 0;
    }
    // Comes last, so that it overrides every case above, cutouts included.
    if (toolbox.recolourSuspended) percent = 0;
    SetCurrentRecolourTool(Zuv::MakeHandle<LinearRecolour>(toolbox.recolourColour, float(percent) / 100));
}

void ApplyBlend() {
    const ToolboxChange change;
    const float opacity = float(Toolbox().fade) / 100;
    // Restoring takes the opacity but no mode; blendMode stays in the state for later.
    if (TakesPaintAway())
        SetCurrentBlendTool(Zuv::MakeHandle<RestoreBlend>(opacity));
    else
        SetCurrentBlendTool(Zuv::MakeHandle<Blender>(opacity, Toolbox().blendMode));
}

bool TakesPaintAway() {
    const ToolboxState& toolbox = Toolbox();
    // With any effect other than Paint the suspended colour doesn't count: only Restore takes
    // paint away.
    if (toolbox.effectType != EffectType::Paint) return toolbox.effectType == EffectType::Restore;
    return toolbox.recolourSuspended && toolbox.toolMode != ToolMode::Light;  // light lies on the paint
}
