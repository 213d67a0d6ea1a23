/*
 * Holds the values of the filter effect in one class and its panel in another. The panel hands
 * loading, saving, resetting and the tool mode on to the settings it owns, while its windows and
 * buttons work on that same object.
 */
#pragma once

#include "tessavel/tools/effectmode.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"
#include "tvlmain/filters/filtersettings.h"

// The settings of the filter effect.
class CSetFilter final : public CToolStyle {
public:
    CSetFilter() : CToolStyle(L"Filter") {}
    // Destroying the object saves its values, so even a short-lived one writes to the store.
    ~CSetFilter() override { save(); }

    void apply();
    void reset(bool all);  // all: also which filter it is, and the tool that paints it
    void load();           // these two: filterstorage.cpp
    void save() const;

    FilterSettings filter;
    EffectMode mode;

private:
    void loadKind();
};

class SetFilter final : public CToolUI {
public:
    SetFilter();
    ~SetFilter() override;

    void apply() override;
    void reset(bool all) override { settings.reset(all); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    std::function<void()> copySettings() override { return CopyOf(settings.filter, settings.mode); }
    void showSettings() override;
    void setMode(ToolMode tool) override { settings.mode.set(tool); }
    ToolMode getMode() override { return settings.mode.get(); }

    Platform::Window createWindows() override;
    Platform::Window toolbarWindow() override { return toolbar; }

    static std::span<const ControlRow<SetFilter>> toolbarRows();  // filterrows.cpp
    static std::span<const ControlRow<SetFilter>> advancedRows();

    // What its buttons do (pictureanalysis.cpp).
    void pickRegions();
    bool hasRegionsOfFrontDocument() const;
    void exportRegions();
    void copyPaletteToPicker();

    // Declared before the picker and the controls, so it is destroyed after them and saves last.
    CSetFilter settings;
    // The record itself, not a copy: what is written through it changes the settings at once.
    FilterSettings& record() { return settings.filter; }

private:
    class RegionPicker;

    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    double advancedHeight() const;
    void setByHistogram();

    // RegionPicker is only declared here, so the constructor and destructor of the panel must be
    // defined where it is complete.
    const std::unique_ptr<RegionPicker> regionPicker;
    BoundControls<SetFilter> controls{*this};
    Platform::Window toolbar, advanced;
};

inline SetFilter* FilterPanel() { return PanelAs<SetFilter>(PanelIndex::Filter); }
