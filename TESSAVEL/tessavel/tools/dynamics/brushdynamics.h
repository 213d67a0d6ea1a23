#pragma once

#include "tessavel/tools/dynamics/strokedynamics.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/controltable.h"
#include "toolkit/draggablewindow.h"

class CToolUI;

// The palette in which the user sets how the marks of a stroke differ: for whichever tool makes marks now. A
// tool takes part by CToolUI::dynamics.
class CSetBrushDynamics final : public DraggableWindow, private ToolboxWatcher {
public:
    CSetBrushDynamics();
    ~CSetBrushDynamics() override;

    void place();  // beside the toolbox
    void saveState();
    void updateControls();

    static std::span<const ControlRow<CSetBrushDynamics>> controlRows();
    MarkDynamics& record() { return *dynamics.marks; }
    void apply();

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void toolboxChanged() override;

    CToolUI* panel = nullptr;  // of the tool that it shows, or null
    MarkDynamics none;         // to show without one
    StrokeDynamics dynamics{.marks = &none};
    BoundControls<CSetBrushDynamics> controls{*this};
    TextControl title;
    AnyControl emptyNote;
    UserPaneControlSet settings;
    int fullHeight = 0, noteHeight = 0;
};

void ShowBrushDynamics(bool show);
bool IsBrushDynamicsVisible();
void ClearBrushDynamics();   // no tool uses them from now on; their values stay
void UpdateBrushDynamics();  // a tool's settings have changed
