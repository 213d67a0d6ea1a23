#pragma once

#include "tvlmain/edges/edgesettings.h"
#include "tvlmain/stages/pipelinetool.h"

// The stage that draws them. Null for an unknown type.
Zuv::Handle<EffectTool> MakeEdgeEffect(const EdgeSettings& settings);

// The same edges, along which the picture is smoothed instead. The direction goes from 0, only level
// ones, to 1, only upright ones.
Zuv::Handle<EffectTool> MakeEdgeSmoothing(const EdgeSettings& settings, float direction);
