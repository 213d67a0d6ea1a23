#pragma once

#include "tvlmain/multifill/multifill.h"
#include "tvlmain/program.h"
#include "tvlmain/segment/usercolours.h"
#include "tvlmain/styles/toolskept.h"

// Passes on to toolbox and panels what the engine asks of them.
class EngineToolbox final : public ToolboxHost {
public:
    EngineToolbox() { install(); }

    void loadToolboxState(const SettingsStore& store) override;
    void saveToolboxState(const SettingsStore& store) override;
    void loadToolPanels(const SettingsStore& store) override;
    void saveToolPanels(const SettingsStore& store) override;
    void applyToolPanels() override;
    void loadCutoutPanel(const SettingsStore& store) override;
    void saveCutoutPanel(const SettingsStore& store) override;
    std::uint32_t styleFields() override;
    TextureTool* texture() override;
    std::wstring texturePath(const std::wstring& text) override;
};

// Has the tools let go of documents.
class ToolDocuments final : public DocumentUsers {
public:
    ToolDocuments() { install(); }

    void releaseTextureDocument(const VumoDocument* document) override;
    void dropFilterPreview(const VumoDocument& document) override;
};

// Lends the colours of the colour picker to filters.
class PickerColours final : public UserColours {
public:
    PickerColours() { install(); }

    ColourPalette palette() override;
};

// Lends the tools to runs that load styles into them.
class LentTools final : public ToolsKeeper, public MultiFillTools {
public:
    LentTools() {
        ToolsKeeper::install();
        MultiFillTools::install();
    }

    std::function<void()> copyTools() override;
    bool isAvailable(ToolMode mode, EffectType effect) override;
    void captureTexture(VumoDocument& document, PixelPoint at) override;
};
