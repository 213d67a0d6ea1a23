#pragma once

#include "tvlmain/brush/applicator.h"
#include "zuvcore/handle.h"

class PaintingState;
class VumoViewBase;

// What the user paints with, and where a run is under way. Main thread only.

// The selected tool's applicator. It takes part from the next run on, with the stages set below by then. Null
// for a tool that doesn't paint.
Zuv::Handle<Applicator> GetCurrentApplicator();
void SetCurrentApplicator(const Zuv::Handle<Applicator>& applicator);
// Its cursor and outline, after something else had the mouse. Hand and zoom leave the applicator where it is,
// but have none.
void ShowCurrentApplicator();

// The stages. Null leaves one out.
Zuv::Handle<MattingTool> GetCurrentMattingTool();
Zuv::Handle<EffectTool> GetCurrentEffectTool();
Zuv::Handle<FogTool> GetCurrentFogTool();
Zuv::Handle<TextureTool> GetCurrentTextureTool();
Zuv::Handle<RecolourTool> GetCurrentRecolourTool();
Zuv::Handle<GrainTool> GetCurrentGrainTool();
Zuv::Handle<BlendTool> GetCurrentBlendTool();
void SetCurrentMattingTool(const Zuv::Handle<MattingTool>& tool);
void SetCurrentEffectTool(const Zuv::Handle<EffectTool>& tool);
void SetCurrentFogTool(const Zuv::Handle<FogTool>& tool);
void SetCurrentTextureTool(const Zuv::Handle<TextureTool>& tool);
void SetCurrentRecolourTool(const Zuv::Handle<RecolourTool>& tool);
void SetCurrentGrainTool(const Zuv::Handle<GrainTool>& tool);
void SetCurrentBlendTool(const Zuv::Handle<BlendTool>& tool);

// A plain brush with plain paint: at start, and before the program ends.
void ResetToolPipeline();

// The run under way; null when there is none.
VumoViewBase* GetActiveView();
PaintingState* GetActivePaintingState();
Zuv::Handle<Applicator> GetActiveApplicator();

// For the runs themselves (applicatorrun.h).
void BindActiveView(VumoViewBase& view, PaintingState& state);  // hands the current applicator its stages
void HandStagesTo(Applicator& applicator);
void ReleaseActiveView();
