#pragma once

#include "tvlmain/filters/filtersettings.h"
#include "tvlmain/segment/classifysettings.h"
#include "tvlmain/segment/picturepalette.h"
#include "tvlmain/stages/pipelinetool.h"

// The stage that paints the filtered picture. Null for a filter that doesn't exist.
//
//     SetCurrentEffectTool(MakeFilter(settings));
Zuv::Handle<EffectTool> MakeFilter(const FilterSettings& settings);
// Whether it gives each pixel the colour that it has, as some do until they are set up.
bool KeepsPicture(const FilterSettings& settings);

// The one among them that leaves few colours.
Zuv::Handle<EffectTool> MakePosteriseFilter(const FilterSettings& settings);

// What is looked for in the picture before such a stroke can paint: a palette, or regions.
PaletteWanted PaletteWantedBy(const FilterSettings& settings);
ClassifySettings RegionsWantedBy(const FilterSettings& settings);
