/*
 * Keeps one process-wide record of the selected applicator and tool stages, and of the run under
 * way. The setters change only the selection; BindActiveView copies the applicator into the run
 * and hands it the stages as they are at that moment. ReleaseActiveView ends the run's entry, and
 * a view that is destroyed in mid-run calls it for itself.
 */
#include "tvlmain/document/enginecontext.h"

#include <utility>

#include "tvlmain/brush/brushapplicator.h"
#include "tvlmain/brush/paint.h"
#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/document/paintingstate.h"
#include "tvlmain/document/texturehandles.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/program.h"
#include "tvlmain/toolboxstate.h"
#include "tvlmain/tools.h"

namespace {

constexpr int NoToolCursor = 523;

// The first group is what is selected, the second what a run is using. They can differ: selecting
// another applicator in mid-run replaces the first and leaves activeApplicator alone. View and
// state are bare pointers, so they must be cleared before their objects go.
struct EngineContext {
    Zuv::Handle<Applicator> applicator;
    Zuv::Handle<MattingTool> matting;
    Zuv::Handle<EffectTool> effect;
    Zuv::Handle<FogTool> fog;
    Zuv::Handle<TextureTool> texture;
    Zuv::Handle<RecolourTool> recolour;
    Zuv::Handle<GrainTool> grain;
    Zuv::Handle<BlendTool> blend;

    // The run under way: all three or none.
    VumoViewBase* activeView = nullptr;
    PaintingState* activeState = nullptr;
    Zuv::Handle<Applicator> activeApplicator;
};

// Never destroyed: tools let go of what they hold when the pipeline is reset, before the program ends.
EngineContext& context() {
    static EngineContext& made = *new EngineContext;
    return made;
}

template <class Tool>
void change(Zuv::Handle<Tool> EngineContext::*stage, const Zuv::Handle<Tool>& tool) {
    // Told before the assignment, while the context still holds the old tool.
    TextureHandles::current().toolsChange();
    context().*stage = tool;
}

// Either preference is enough. Both start as false, which stands if a getter leaves its argument
// untouched.
bool smoothsWhenPaintingStops() {
    bool smooth = false, whilePainting = false;
    GetPrefAntiAliasOptimise(whilePainting);
    GetPrefAntiAlias(smooth);
    return whilePainting || smooth;
}

}  // namespace

Zuv::Handle<Applicator> GetCurrentApplicator() { return context().applicator; }
Zuv::Handle<MattingTool> GetCurrentMattingTool() { return context().matting; }
Zuv::Handle<EffectTool> GetCurrentEffectTool() { return context().effect; }
Zuv::Handle<FogTool> GetCurrentFogTool() { return context().fog; }
Zuv::Handle<TextureTool> GetCurrentTextureTool() { return context().texture; }
Zuv::Handle<RecolourTool> GetCurrentRecolourTool() { return context().recolour; }
Zuv::Handle<GrainTool> GetCurrentGrainTool() { return context().grain; }
Zuv::Handle<BlendTool> GetCurrentBlendTool() { return context().blend; }

void SetCurrentMattingTool(const Zuv::Handle<MattingTool>& tool) { change(&EngineContext::matting, tool); }
void SetCurrentEffectTool(const Zuv::Handle<EffectTool>& tool) { change(&EngineContext::effect, tool); }
void SetCurrentFogTool(const Zuv::Handle<FogTool>& tool) { change(&EngineContext::fog, tool); }
void SetCurrentTextureTool(const Zuv::Handle<TextureTool>& tool) { context().texture = tool; }
void SetCurrentRecolourTool(const Zuv::Handle<RecolourTool>& tool) { change(&EngineContext::recolour, tool); }
void SetCurrentGrainTool(const Zuv::Handle<GrainTool>& tool) { change(&EngineContext::grain, tool); }
void SetCurrentBlendTool(const Zuv::Handle<BlendTool>& tool) { change(&EngineContext::blend, tool); }

void SetCurrentApplicator(const Zuv::Handle<Applicator>& applicator) {
    // A handle of its own, since stopping may end the run and so empty the context's. Selecting
    // the applicator that is already running doesn't stop it.
    const auto running = context().activeApplicator;
    if (running && running != applicator && running->stopsOnReselect()) running->stop();
    change(&EngineContext::applicator, applicator);
    if (applicator) {
        applicator->activate();
    } else {
        // With no applicator nothing else would replace the outline and cursor of the previous
        // one.
        SetPseudoCursor(nullptr);
        SetToolCursor(NoToolCursor);
    }
}

void ShowCurrentApplicator() {
    if (OnlyLooks(Toolbox().toolMode))
        SetPseudoCursor(nullptr);
    else if (const auto applicator = GetCurrentApplicator())
        applicator->activate();
}

void ResetToolPipeline() {
    SetCurrentMattingTool(nullptr);
    SetCurrentEffectTool(Zuv::MakeHandle<Paint>());
    SetCurrentTextureTool(nullptr);
    SetCurrentRecolourTool(Zuv::MakeHandle<LinearRecolour>(RgbPixel{}, 1.0f));
    SetCurrentGrainTool(nullptr);
    SetCurrentBlendTool(Zuv::MakeHandle<Blender>());
    // Comes last, so that the brush is activated with the stages above already in place. As it is
    // a new object, a running applicator that stops on reselection is stopped here.
    SetCurrentApplicator(BrushApplicator::create(FirstBrush()));
}

VumoViewBase* GetActiveView() { return context().activeView; }
PaintingState* GetActivePaintingState() { return context().activeState; }
Zuv::Handle<Applicator> GetActiveApplicator() { return context().activeApplicator; }

// A run keeps the applicator it starts with. Stages set later reach only the context, not this
// applicator, until HandStagesTo is called again.
void BindActiveView(VumoViewBase& view, PaintingState& state) {
    EngineContext& c = context();
    c.activeView = &view;
    c.activeState = &state;
    PaintingState::setRunUnderWay(true);
    c.activeApplicator = c.applicator;
    if (c.applicator) HandStagesTo(*c.applicator);
}

// Null stages are passed on too, not skipped: the applicator may still hold a stage from an
// earlier run that has since been taken out.
void HandStagesTo(Applicator& applicator) {
    const EngineContext& c = context();
    applicator.setMatteTool(c.matting);
    applicator.setEffectTool(c.effect);
    applicator.setFogTool(c.fog);
    applicator.setTextureTool(c.texture);
    applicator.setRecolourTool(c.recolour);
    applicator.setGrainTool(c.grain);
    applicator.setBlendTool(c.blend);
}

void ReleaseActiveView() {
    EngineContext& c = context();
    // The run's entries are all cleared before the redraw, so whatever the redraw calls finds no
    // run under way. Without an active view this only resets the state and refreshes the cursor.
    VumoViewBase* const view = std::exchange(c.activeView, nullptr);
    c.activeState = nullptr;
    PaintingState::setRunUnderWay(false);
    c.activeApplicator = nullptr;
    if (view && !CutoutHost::current().isBusy() && smoothsWhenPaintingStops()) view->redrawContent();
    RefreshCursorUnderMouse();
}

VumoViewBase::~VumoViewBase() {
    if (GetActiveView() != this) return;
    // Fetched first, because ReleaseActiveView empties the context's handle.
    const auto applicator = GetActiveApplicator();
    ReleaseActiveView();
    applicator->activate();  // its outline may be one of the run's
}
