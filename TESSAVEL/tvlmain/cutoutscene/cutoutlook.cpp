#include "tvlmain/cutoutscene/cutoutlook.h"

#include <algorithm>

#include "tvlmain/brush/paint.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/tsvstyle.h"
#include "tvlmain/toolboxstate.h"

CutoutTools ToolsForNextCutout() {
    const ToolboxState& toolbox = Toolbox();
    return {toolbox.recolourColour,
            toolbox.cutoutOpacityFactor(),
            float(toolbox.fade) / 100,
            GetCurrentMattingTool(),
            {}};
}

CutoutTools ToolsOfCutout(TsvStyle& style) {
    CutoutTools tools = ToolsForNextCutout();
    const ToolState& state = style.toolState();
    if (style.activeFields & ColourField) tools.colour = state.colour;
    if (style.activeFields & BlendField) tools.fade = float(std::clamp(state.fade, 1, 100)) / 100;
    const int own = SettingsStore(&style).getInt(L"Toolbox", L"Cutout", Toolbox().cutoutOpacity);
    tools.own = own < 0 || own > 100 ? 1 : float(own) / 100;
    return tools;
}

CutoutLook LookOfCutout(const CutoutSettings& settings, const CutoutTools& tools, bool isModel,
                        bool hasColours) {
    const float own = std::clamp(tools.own, 0.0f, 1.0f);
    const RgbPixel colour = tools.colour;
    if (settings.cutoutStyle == CutoutSettings::Outline)
        return {ColourTowards(colour, settings.solidColour, own), 1, false, false};
    if (isModel ? settings.white : !hasColours) return {colour, 1, isModel, false};
    const bool showsOwn = isModel && own > 0;
    return {colour, 1 - own, showsOwn, showsOwn};
}

RgbPixel LineOfCutout(const CutoutSettings& settings, const CutoutTools& tools) {
    return ColourTowards(tools.colour, settings.outlineColour, std::clamp(tools.own, 0.0f, 1.0f));
}
