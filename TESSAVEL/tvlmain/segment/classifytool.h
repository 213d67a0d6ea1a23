#pragma once

#include "tvlmain/segment/classifysettings.h"
#include "tvlmain/stages/pipelinetool.h"

// The stage that paints each region in its mean colour. It takes the kept regions when they are those of the
// document; else a stroke begins with dividing the picture, and doesn't paint when the user cancels that.
Zuv::Handle<EffectTool> MakeClassifyTool(const ClassifySettings& settings, const Classification& kept);
