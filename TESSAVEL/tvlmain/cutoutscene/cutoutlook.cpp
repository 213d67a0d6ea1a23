/*
 * Works out how a cutout's own colours, the toolbox's and those of the picture behind mix.
 * CutoutTools come from the toolbox, and for a placed cutout from its style where that has fields
 * of its own. LookOfCutout and LineOfCutout then turn them into a tint, its strength and an
 * opacity.
 */
#include "tvlmain/cutoutscene/cutoutlook.h"

#include <algorithm>

#include "tvlmain/brush/paint.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/tsvstyle.h"
#include "tvlmain/toolboxstate.h"

namespace {

// The cutout's own colours lie on the toolbox's, and those on the picture's.
struct Mixture {
    float own;  // their share in what hides the picture
    float opacity;
};
Mixture mixtureOf(const CutoutTools& tools) {
    const float own = std::clamp(tools.own, 0.0f, 1.0f);
    // With own 0.5 and covering 0.4 the opacity is 0.5 + 0.5 * 0.4 = 0.7, of which 0.5 / 0.7 =
    // 0.71 is the cutout's own.
    const float opacity = own + (1 - own) * tools.covering;
    return {opacity > 0 ? own / opacity : 0, opacity};
}

}  // namespace

CutoutTools ToolsForNextCutout() {
    const ToolboxState& toolbox = Toolbox();
    return {toolbox.recolourColour,    toolbox.cutoutOpacityFactor(),
            float(toolbox.fade) / 100, float(toolbox.recolourAmount) / 100,
            GetCurrentMattingTool(),   {}};
}

CutoutTools ToolsOfCutout(TsvStyle& style) {
    CutoutTools tools = ToolsForNextCutout();
    const ToolState& state = style.toolState();
    if (style.activeFields & ColourField) {
        tools.colour = state.colour;
        tools.covering = float(std::clamp(state.resultLevel, 0, 100)) / 100;
    }
    if (style.activeFields & BlendField) tools.fade = float(std::clamp(state.fade, 1, 100)) / 100;
    const int own = SettingsStore(&style).getInt(L"Toolbox", L"Cutout", Toolbox().cutoutOpacity);
    // A value outside 0 to 100 counts as the cutout's own colours in full.
    tools.own = own < 0 || own > 100 ? 1 : float(own) / 100;
    return tools;
}

CutoutLook LookOfCutout(const CutoutSettings& settings, const CutoutTools& tools, bool isModel,
                        bool hasColours) {
    const RgbPixel colour = tools.colour;
    const Mixture mixed = mixtureOf(tools);
    // The colours are mixed beforehand, so the tint is laid on at full strength.
    if (settings.cutoutStyle == CutoutSettings::Outline)
        return {ColourTowards(colour, settings.solidColour, mixed.own), 1, false, false, mixed.opacity};
    // Nothing of its own to show: the toolbox's colour alone, as opaque as that covers.
    if (isModel ? settings.white : !hasColours) return {colour, 1, isModel, false, tools.covering};
    const bool showsOwn = isModel && mixed.own > 0;
    return {colour, 1 - mixed.own, showsOwn, showsOwn, mixed.opacity};
}

RgbPixel LineOfCutout(const CutoutSettings& settings, const CutoutTools& tools) {
    return ColourTowards(tools.colour, settings.outlineColour, mixtureOf(tools).own);
}
