#include "tvlmain/cutout/cutoutdefaults.h"

#include <cmath>

#include "tvlmain/preferences/preferences.h"

Zuv::Vector<3> LightDirectionAsKept(const Zuv::Vector<3>& direction) {
    constexpr double steps = 1e6;
    // One from a file is a little longer or shorter than 1. To change that would change its last decimal.
    const bool isUnit = std::abs(direction.length() - 1) < 2 / steps;
    const Zuv::Vector<3> v = isUnit ? direction : direction.unit();
    const auto kept = [](double part) { return std::round(part * steps) / steps; };
    return {kept(v.x), kept(v.y), kept(v.z)};
}

CutoutDefaults& CurrentCutoutDefaults() {
    static CutoutDefaults defaults;
    return defaults;
}

ShadowCasting& CurrentShadowCasting() {
    static ShadowCasting casting;
    return casting;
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
    if (light.length() > 0) defaults.lightDirection = LightDirectionAsKept(light);
    GetPrefShadowSpread(defaults.lightSpread);
    GetPrefGenerateShadows(CurrentShadowCasting().generatesShadows);
}
