#pragma once

#include "zuvvumo/pixel.h"

// How floating cutouts and their shadows meet the picture, for all documents. The user sets it.
struct CutoutDefaults {
    RgbPixel shadowColour;
    float shadowStrength = 0.4f;
    float blendOpacity = 1;
    int blendType = 0;  // a BlendType
};

CutoutDefaults& CurrentCutoutDefaults();

// Takes the user's settings over, once a run. Whoever reads the defaults calls it first.
void LoadCutoutDefaults();
