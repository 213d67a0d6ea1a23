#pragma once

#include "tvlmain/cutout/cutoutsettings.h"
#include "zuvvumo/pixel.h"

// How the colours of a cutout mix with the toolbox's.
struct CutoutLook {
    RgbPixel tint;
    float tintStrength = 1;  // 0 shows the cutout's own colours
    bool isLit = false;      // only models are, as the next
    bool ownMaterials = false;

    friend bool operator==(const CutoutLook&, const CutoutLook&) = default;
};

// hasColours: the image has some, and not only a shape. All models do.
CutoutLook LookOfCutout(const CutoutSettings& settings, RgbPixel toolboxColour, bool isModel,
                        bool hasColours);
