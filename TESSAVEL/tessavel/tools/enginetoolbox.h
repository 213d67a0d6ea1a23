#pragma once

#include "tvlmain/program.h"
#include "tvlmain/segment/usercolours.h"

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
