/*
 * Joins the water effect's settings with the panel that shows them. CSetWater holds the record and
 * the mode and works without windows; SetWater owns one, forwards the panel calls to it and binds
 * controls to its record. The settings are saved once more when they are destroyed.
 */
#pragma once

#include "tessavel/tools/effectmode.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"
#include "tvlmain/water/watersettings.h"

// The settings of the effect that smears and mixes like wet paint.
class CSetWater final : public CToolStyle {
public:
    CSetWater() : CToolStyle(L"Water") {}
    // save needs the record and the name in the base, and both still exist while this body runs.
    ~CSetWater() override { save(); }

    void apply();
    void reset(bool all);  // all: also the tool that it is painted with
    void load();
    void save() const;

    WaterSettings water;
    EffectMode mode{EffectMode::Fills::No};
};

class SetWater final : public CToolUI {
public:
    SetWater() : CToolUI(L"Water", PanelKind::Effect) {}
    ~SetWater() override;

    void apply() override;
    void reset(bool all) override { settings.reset(all); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    // The function refers to two members of this panel, so it mustn't be called after the panel is
    // gone.
    std::function<void()> copySettings() override { return CopyOf(settings.water, settings.mode); }
    void showSettings() override { controls.refresh(); }
    void setMode(ToolMode tool) override { settings.mode.set(tool); }
    ToolMode getMode() override { return settings.mode.get(); }

    Platform::Window createWindows() override;
    Platform::Window toolbarWindow() override { return toolbar; }

    static std::span<const ControlRow<SetWater>> toolbarRows();
    static std::span<const ControlRow<SetWater>> advancedRows();

    CSetWater settings;
    WaterSettings& record() { return settings.water; }

private:
    BoundControls<SetWater> controls{*this};
    Platform::Window toolbar, advanced;
};

inline SetWater* WaterPanel() { return PanelAs<SetWater>(PanelIndex::Water); }
