#pragma once

#include <array>
#include <map>

#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/checkcontrol.h"
#include "toolkit/draggablewindow.h"
#include "toolkit/iconcontrols.h"

// The palette with the toolbar of the tool in use. The panels make their toolbars; it takes them in. While an
// effect is laid, it also has the choice between brush, pen, fill and stamp, and what the chosen one offers
// there.
class CToolbarContainer final : public DraggableWindow, private ToolboxWatcher {
public:
    static constexpr int controlIds[] = {1, 2, 3, 4, 5, 1001, 1002, 1003, 1004};  // of its interface file
    static void registerViews();

    CToolbarContainer();
    ~CToolbarContainer() override;

    void place();  // at the upper left of the workspace
    void saveState();
    void showStyles();  // as its style button does

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void toolboxChanged() override;
    void takeToolbars();
    void choose(ToolMode mode) const;

    struct EffectWay {
        ToolMode mode;
        int controlId;
        CheckControl button;
        Platform::View pane;  // what the tool offers while it lays an effect
    };
    std::array<EffectWay, 4> effectWays;
    std::map<const CToolUI*, Platform::View> toolbars;
    Platform::View zoomToolbar;  // of the tools that only look
    IconButtonControl styles, reset;
    CheckControl advanced;
    AnyControl thumb;
};

// The panel that the user works with: the effect's, or that of the tool. Null for pan and zoom.
CToolUI* CurrentToolPanel();
