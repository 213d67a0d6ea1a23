#pragma once

#include "zuvcore/geometry.h"
#include "zuvvumo/pixel.h"

// The direction as files keep it, with six decimals. So it is the very same after a document was opened
// again, and the shadows that were cast before still hold.
Zuv::Vector<3> LightDirectionAsKept(const Zuv::Vector<3>& direction);

// How a document's floating cutouts and their shadows meet its picture. The user sets it.
struct CutoutDefaults {
    RgbPixel shadowColour;
    float shadowStrength = 0.4f;
    float blendOpacity = 1;
    int blendType = 0;  // a BlendType

    // The light that casts the shadows.
    Zuv::Vector<3> lightDirection = LightDirectionAsKept({1, 1, 1});  // towards it; none without a length
    float lightSpread = 0;                                            // how soft the shadows get, 0 to 1

    bool operator==(const CutoutDefaults&) const = default;
};

// The user's last choice of each, with which new documents begin.
CutoutDefaults& CurrentCutoutDefaults();

// Whether cutouts cast shadows, in all documents.
struct ShadowCasting {
    bool generatesShadows = true;  // the user can do without all of them
    int shadowDeferral = 0;        // while above 0, they wait for the next CFloatingCutout::renewShadows

    bool castsShadowsNow() const { return generatesShadows && shadowDeferral == 0; }
};

ShadowCasting& CurrentShadowCasting();

// No shadows are cast while it lives.
class ShadowsWait {
public:
    ShadowsWait() { ++CurrentShadowCasting().shadowDeferral; }
    ~ShadowsWait() { --CurrentShadowCasting().shadowDeferral; }
    ShadowsWait(const ShadowsWait&) = delete;
    ShadowsWait& operator=(const ShadowsWait&) = delete;
};

// The light that a cutout and its shadows were made with: how its document had it then.
struct CutoutLight {
    Zuv::Vector<3> direction;  // towards it
    float spread = 0;
    bool castsShadows = false;

    // The shadow of a blurred model on itself, which is drawn with it. Strength 0 for none.
    float ownShadowStrength = 0;
    RgbPixel ownShadowColour;
};

// Takes the user's last choice over from the preferences, once a run and before there are documents.
void LoadCutoutDefaults();
