#pragma once

#include <vector>

#include "platform/geometry.h"
#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/document/texturehandles.h"

class VumoView;

// Nobody else may begin a stroke or undo meanwhile.
inline bool AreToolsBusy() { return CutoutHost::current().isBusy() || TextureHandles::current().areShown(); }

// 0 normal, 1 as large as the workspace, 2 full screen without the menu bar. Null when there is no view left.
void SetViewScreenMode(VumoView* view, int mode);
