#include "tvlmain/cutoutscene/cutoutlook.h"

#include <algorithm>

#include "tvlmain/brush/paint.h"
#include "tvlmain/toolboxstate.h"

CutoutLook LookOfCutout(const CutoutSettings& settings, RgbPixel colour, bool isModel, bool hasColours) {
    const float own = std::clamp(Toolbox().cutoutOpacityFactor(), 0.0f, 1.0f);
    if (settings.cutoutStyle == CutoutSettings::Outline)
        return {ColourTowards(colour, settings.solidColour, own), 1, false, false};
    if (isModel ? settings.white : !hasColours) return {colour, 1, isModel, false};
    const bool showsOwn = isModel && own > 0;
    return {colour, 1 - own, showsOwn, showsOwn};
}
