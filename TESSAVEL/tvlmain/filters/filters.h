#pragma once

#include "tvlmain/filters/filtersettings.h"
#include "tvlmain/stages/pipelinetool.h"

// The stage that paints the filtered picture. Null for a filter that doesn't exist.
//
//     SetCurrentEffectTool(MakeFilter(settings));
Zuv::Handle<EffectTool> MakeFilter(const FilterSettings& settings);

// The one among them that leaves few colours. Null for those that look for a palette in the picture.
Zuv::Handle<EffectTool> MakePosteriseFilter(const FilterSettings& settings);
