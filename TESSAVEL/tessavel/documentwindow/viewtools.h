#pragma once

#include <vector>

#include "platform/geometry.h"
#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/program.h"

class VumoView;

// What document windows ask of the toolbox and the tools' panels. Those install it.
class ViewTools : public ProgramPart<ViewTools> {
public:
    virtual bool styleBrowserKeepsFocus() { return false; }
    // Palettes beside or above which a new window finds its place.

    // The texture's handles show: until they are gone, undo takes back only what they have moved.
    virtual bool isTweakingTexture() { return false; }
    virtual bool canCancelTweak() { return false; }
    virtual void cancelTweak() {}
};

// Nobody else may begin a stroke or undo meanwhile.
inline bool AreToolsBusy() {
    return CutoutHost::current().isBusy() || ViewTools::current().isTweakingTexture();
}

// 0 normal, 1 as large as the workspace, 2 full screen without the menu bar. Null when there is no view left.
void SetViewScreenMode(VumoView* view, int mode);
