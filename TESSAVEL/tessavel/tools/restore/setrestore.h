#pragma once

#include "tessavel/tools/effectmode.h"
#include "tessavel/tools/toolpanels.h"

// The effect that brings back the picture as it was loaded. It has nothing to set.
class SetRestore final : public CToolUI {
public:
    SetRestore() : CToolUI(L"Restore", PanelKind::Effect) {}
    ~SetRestore() override { toolbar.dispose(); }

    void apply() override;
    std::function<void()> copySettings() override { return CopyOf(mode); }
    void setMode(ToolMode tool) override { mode.set(tool); }
    ToolMode getMode() override { return mode.get(); }

    Platform::Window createWindows() override;
    Platform::Window toolbarWindow() override { return toolbar; }

private:
    // The painter's strokes come from pens that were turned round, when they were recorded.
    EffectMode mode{EffectMode::Fills::Yes, EffectMode::Scatters::Yes};
    Platform::Window toolbar;
};
