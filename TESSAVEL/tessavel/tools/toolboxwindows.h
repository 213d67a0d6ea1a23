#pragma once

#include <memory>
#include <vector>

#include "tessavel/tools/toolbox.h"
#include "toolkit/checkcontrol.h"
#include "toolkit/draggablewindow.h"
#include "toolkit/iconcontrols.h"

// The picture of the tool or effect with which a stroke in a layer would be painted; none for tools that
// paint in none.
Platform::Icon PaintingToolIcon();

// The palette with a button for each tool and effect. A double click also opens the window with all settings.
class CWndToolbox final : public DraggableWindow, private ToolboxWatcher {
public:
    static std::vector<int> controlIds();  // of its interface file

    CWndToolbox();
    ~CWndToolbox() override;

    void place();  // at the left, below the toolbars
    void saveState();
    Platform::Icon iconInUse() const;  // of the pressed button

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void toolboxChanged() override;

    std::vector<std::unique_ptr<CheckControl>> buttons;
};

// The palette with the locks, which keep strokes to a part of the picture.
class CWndToolboxLocks final : public DraggableWindow, private ToolboxWatcher {
public:
    static std::vector<int> controlIds();

    CWndToolboxLocks();
    ~CWndToolboxLocks() override;

    void place();  // below the toolbox
    void saveState();

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void toolboxChanged() override;

    std::vector<std::unique_ptr<CheckControl>> buttons;
    IconButtonControl settings;
};
