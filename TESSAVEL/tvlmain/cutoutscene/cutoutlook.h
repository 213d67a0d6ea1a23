#pragma once

#include "tvlmain/cutout/cutoutsettings.h"
#include "tvlmain/stages/pipelinetool.h"
#include "zuvvumo/pixel.h"

class TsvStyle;

// What of the toolbox shows in a placed cutout.
struct CutoutTools {
    RgbPixel colour;
    float own = 1;       // how much shows of the cutout's own colours
    float fade = 1;      // its opacity
    float covering = 1;  // how much of the colour lies on what is behind

    Zuv::Handle<MattingTool> locks;  // without them it shows everywhere
    bool haveLocksBegun = false;     // their stroke; else it begins where the mouse is
};
CutoutTools ToolsForNextCutout();
CutoutTools ToolsOfCutout(TsvStyle& style);  // the toolbox's where the style leaves them alone

// How the colours of a cutout mix with the toolbox's.
struct CutoutLook {
    RgbPixel tint;
    float tintStrength = 1;  // 0 shows the cutout's own colours
    bool isLit = false;      // only models are, as the next
    bool ownMaterials = false;
    float opacity = 1;  // less where the picture's colours show in it

    friend bool operator==(const CutoutLook&, const CutoutLook&) = default;
};

// hasColours: the image has some, and not only a shape. All models do.
CutoutLook LookOfCutout(const CutoutSettings& settings, const CutoutTools& tools, bool isModel,
                        bool hasColours);
RgbPixel LineOfCutout(const CutoutSettings& settings, const CutoutTools& tools);  // in the outline style
