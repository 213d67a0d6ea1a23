#pragma once

#include "tvlmain/segment/picturepalette.h"
#include "tvlmain/stages/pipelinetool.h"

// The stage that gives each pixel the nearest colour of a palette: of the user's own, or of one that is made
// from the picture when a stroke begins, unless there is one already (PrecomputeSegmentationPalette).
Zuv::Handle<EffectTool> MakeUserPaletteFilter(bool restore);
Zuv::Handle<EffectTool> MakePicturePaletteFilter(const PaletteWanted& wanted);
