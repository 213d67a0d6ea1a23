/*
 * Splits the edge effect into a settings object, which holds the record and the tool it is painted
 * with, and a panel that owns one such object and shows it in two windows. The panel hands reset,
 * load, save and the choice of tool straight on to the object; its apply also refreshes the
 * controls, which the object knows nothing of.
 */
#pragma once

#include "tessavel/tools/effectmode.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"
#include "tvlmain/edges/edgesettings.h"

// The settings of the edge effect, which draws lines along the edges in the picture.
class CSetEdge final : public CToolStyle {
public:
    CSetEdge() : CToolStyle(L"Edge") {}
    // Stores the values as they are at the end, so the global settings store has to be usable
    // until then.
    ~CSetEdge() override { save(); }

    void apply();
    void reset(bool all);  // all: also the sort of edges, and the tool that lays them
    void load();
    void save() const;

    EdgeSettings edge;
    EffectMode mode;
};

class SetEdge final : public CToolUI {
public:
    SetEdge() : CToolUI(L"Edge", PanelKind::Effect) {}
    ~SetEdge() override;

    void apply() override;
    void reset(bool all) override { settings.reset(all); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    std::function<void()> copySettings() override { return CopyOf(settings.edge, settings.mode); }
    void showSettings() override;
    void setMode(ToolMode tool) override { settings.mode.set(tool); }
    ToolMode getMode() override { return settings.mode.get(); }

    Platform::Window createWindows() override;
    Platform::Window toolbarWindow() override { return toolbar; }

    static std::span<const ControlRow<SetEdge>> toolbarRows();
    static std::span<const ControlRow<SetEdge>> advancedRows();

    CSetEdge settings;
    EdgeSettings& record() { return settings.edge; }

private:
    BoundControls<SetEdge> controls{*this};
    UserPaneControlSet depthGroup, colourGroup;
    Platform::Window toolbar, advanced;
};

inline SetEdge* EdgePanel() { return PanelAs<SetEdge>(PanelIndex::Edge); }
