#pragma once

#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"

// The settings of the fill tool: whether it fills what hangs together around the click, or everything that
// the locks admit. The value is in ToolboxState, since the display of the locks reads it, too.
class CSetFill final : public CToolStyle {
public:
    CSetFill() : CToolStyle(L"Fill") {}
    ~CSetFill() override { save(); }

    void apply() const;
    void reset() const;
    void load() const;
    void save() const;

    bool flood() const;
    void setFlood(bool flood) const;
};

// Its panel: a check box in its toolbar, and the same where an effect is laid with it.
class SetFill final : public CToolUI {
public:
    SetFill() : CToolUI(L"Fill", PanelKind::Tool) {}
    ~SetFill() override;

    void apply() override { settings.apply(); }
    void reset(bool) override { settings.reset(); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    void showSettings() override { controls.refresh(); }

    Platform::Window createWindows() override;
    Platform::Window toolbarWindow() override { return toolbar; }
    Platform::Window effectToolbarWindow() override { return effectToolbar; }

    static std::span<const ControlRow<SetFill>> controlRows();

    CSetFill settings;

private:
    BoundControls<SetFill> controls{*this};
    Platform::Window toolbar, effectToolbar;
};

inline SetFill* FillPanel() { return PanelAs<SetFill>(PanelIndex::Fill); }
