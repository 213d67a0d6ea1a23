/*
 * Answers what the engine asks of the tools, by handing each call on to the toolbox, the colour
 * picker or a panel. The texture and filter panels may be absent: then a path comes back unchanged
 * and the other calls leave the panel out. copyTools is the one that keeps something: it gathers
 * the state of panels and toolbox in a function, and calling that function puts it all back.
 */
#include "tessavel/tools/enginetoolbox.h"

#include <memory>

#include "tessavel/colourpicker/pickerpalette.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/filter/setfilter.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolboxstages.h"
#include "tessavel/tools/toolpanels.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/segment/picturepalette.h"

void EngineToolbox::loadToolboxState(const SettingsStore& store) { LoadToolboxState(store); }
void EngineToolbox::saveToolboxState(const SettingsStore& store) { SaveToolboxState(store); }
void EngineToolbox::loadToolPanels(const SettingsStore& store) { LoadToolPanels(store); }
void EngineToolbox::saveToolPanels(const SettingsStore& store) { SaveToolPanels(store); }
void EngineToolbox::applyToolPanels() { ApplyToolPanels(); }
void EngineToolbox::loadCutoutPanel(const SettingsStore& store) { LoadCutoutPanel(store); }
void EngineToolbox::saveCutoutPanel(const SettingsStore& store) { SaveCutoutPanel(store); }
std::uint32_t EngineToolbox::styleFields() { return StyleFieldsForCurrentMode(); }
TextureTool* EngineToolbox::texture() { return GetCurrentTextureTool().get(); }
std::wstring EngineToolbox::texturePath(const std::wstring& text) {
    SetTexture* panel = TexturePanel();
    return panel ? panel->settings.cloned().pathForStyle(text) : text;
}

void ToolDocuments::releaseTextureDocument(const VumoDocument* document) {
    SetTexture* panel = TexturePanel();
    // A null document matches whichever one the texture comes from; another document than that
    // leaves the panel as it is.
    if (!panel || (document && panel->settings.document() != document)) return;
    panel->settings.forgetPlacement();
    panel->picks.placementForgotten();
}

void ToolDocuments::dropFilterPreview(const VumoDocument& document) {
    // Done before the panel is looked at, so the palette of this document goes even if the preview
    // belongs to another.
    ForgetSegmentationPalette(document);
    SetFilter* panel = FilterPanel();
    if (!panel || panel->settings.filter.classification.document != document.serialNumber) return;
    panel->settings.filter.classification = {};
    panel->updateControls();
}

ColourPalette PickerColours::palette() { return TheApp().lasting<PickerPalette>().colours; }

std::function<void()> LentTools::copyTools() {
    std::vector<std::function<void()>> panels;
    for (CToolUI* panel : AllToolPanels())
        if (auto putBack = panel->copySettings()) panels.push_back(std::move(putBack));
    // Windows follow when the user's own are back for good.
    return [quiet = std::make_shared<QuietToolbox>(), panels = std::move(panels), toolbox = Toolbox()] {
        const ToolboxChange change;
        for (const auto& putBack : panels) putBack();
        // After the panels, so that whatever their functions did to the toolbox is overwritten.
        Toolbox() = toolbox;
        SetToolboxMode(false);
        ShowToolboxColour(toolbox.recolourColour);
    };
}

bool LentTools::isAvailable(ToolMode mode, EffectType effect) {
    // Without an effect the tool alone decides.
    return IsAvailable(mode) && (effect == EffectType::None || IsAvailable(effect));
}

void LentTools::captureTexture(VumoDocument& document, PixelPoint at) {
    if (SetTexture* panel = TexturePanel()) panel->settings.capture(document, at);
}
