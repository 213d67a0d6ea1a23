#include "tvlmain/cutout/cutoutdefaults.h"

#include "tvlmain/preferences/preferences.h"

CutoutDefaults& CurrentCutoutDefaults() {
    static CutoutDefaults defaults;
    return defaults;
}

void LoadCutoutDefaults() {
    static bool loaded = false;
    if (loaded) return;
    loaded = true;
    bool wanted = true;
    GetPrefLoadSettings(wanted);
    if (!wanted) return;

    // What isn't stored keeps its value: the getters' own defaults are the same.
    CutoutDefaults& defaults = CurrentCutoutDefaults();
    GetPrefShadowCol(defaults.shadowColour);
    GetPrefShadowStrength(defaults.shadowStrength);
    GetPrefCMBlendAlpha(defaults.blendOpacity);
    GetPrefCMBlend(defaults.blendType);
    Zuv::Vector<3> light = defaults.lightDirection;
    GetPrefShadowDir(light);
    if (light.length() > 0) defaults.lightDirection = light.unit();
    GetPrefShadowSpread(defaults.lightSpread);
    GetPrefGenerateShadows(defaults.generatesShadows);
}
