#pragma once

#include "zuvcore/geometry.h"
#include "zuvvumo/pixel.h"

// The direction as files keep it, with six decimals. So it is the very same after a document was opened
// again, and the shadows that were cast before still hold.
Zuv::Vector<3> LightDirectionAsKept(const Zuv::Vector<3>& direction);

// How floating cutouts and their shadows meet the picture, for all documents. The user sets it.
struct CutoutDefaults {
    RgbPixel shadowColour;
    float shadowStrength = 0.4f;
    float blendOpacity = 1;
    int blendType = 0;  // a BlendType

    // The light that casts the shadows.
    Zuv::Vector<3> lightDirection = LightDirectionAsKept({1, 1, 1});  // towards it; none without a length
    float lightSpread = 0;                                            // how soft the shadows get, 0 to 1
    bool generatesShadows = true;
    int shadowDeferral = 0;  // while above 0, shadows wait for CFloatingCutoutImp::refreshStaleCutouts

    bool castsShadowsNow() const { return generatesShadows && shadowDeferral == 0; }
};

CutoutDefaults& CurrentCutoutDefaults();

// Takes the user's settings over, once a run. Whoever reads the defaults calls it first.
void LoadCutoutDefaults();
