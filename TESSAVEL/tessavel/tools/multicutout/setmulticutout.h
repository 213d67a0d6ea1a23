#pragma once

#include "tessavel/controls/libcatlist.h"
#include "tessavel/tools/panesections.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"
#include "tvlmain/multicutout/multicutoutsettings.h"

// The settings of the tool that places many cutouts.
class CSetMultiCutout final : public CToolStyle {
public:
    CSetMultiCutout() : CToolStyle(L"MultiCutout") {}
    ~CSetMultiCutout() override { save(); }

    void apply() const;
    void reset() { record = {}; }
    void load();
    void save() const;

    // Of the library, category or none that the user has chosen; and then of its styles.
    void selectLibraryItem(const StyleItem* item);
    void selectStyle(const std::wstring& style);

    MultiCutoutSettings record;
};

// Its panel: what is placed, and how, in the toolbar; groups, numbers and looks in the settings window.
class SetMultiCutout final : public CToolUI {
public:
    SetMultiCutout() : CToolUI(L"MultiCutout", PanelKind::Tool) {}
    ~SetMultiCutout() override;

    void apply() override;
    void reset(bool) override { settings.reset(); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    std::function<void()> copySettings() override { return CopyOf(settings.record); }
    bool readFilesAgain() override { return settings.record.usesStyles(); }  // each drag then does
    void showSettings() override;

    Platform::Window createWindows() override;
    Platform::Window toolbarWindow() override { return toolbar; }

    static std::span<const ControlRow<SetMultiCutout>> toolbarRows();
    static std::span<const ControlRow<SetMultiCutout>> advancedRows();
    static std::span<const PaneSection<SetMultiCutout>> sectionRows();

    void pickColour(RgbPixel MultiCutoutSettings::*colour);

    CSetMultiCutout settings;
    MultiCutoutSettings& record() { return settings.record; }

private:
    BoundControls<SetMultiCutout> controls{*this};
    PaneSections<SetMultiCutout> sections;
    Platform::Window toolbar, advanced;
};

inline SetMultiCutout* MultiCutoutPanel() { return PanelAs<SetMultiCutout>(PanelIndex::MultiCutout); }
