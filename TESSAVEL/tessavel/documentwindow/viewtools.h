#pragma once

#include <vector>

#include "platform/geometry.h"
#include "tvlmain/cutout/cutouthost.h"

class VumoView;

// The handles of a texture that lies in the picture. While they show, undo takes back what they have changed.
class TextureHandles : public ProgramPart<TextureHandles> {
public:
    virtual bool areShown() { return false; }
    virtual bool canUndo() { return false; }
    virtual void undo() {}
};

// Nobody else may begin a stroke or undo meanwhile.
inline bool AreToolsBusy() { return CutoutHost::current().isBusy() || TextureHandles::current().areShown(); }

// 0 normal, 1 as large as the workspace, 2 full screen without the menu bar. Null when there is no view left.
void SetViewScreenMode(VumoView* view, int mode);
