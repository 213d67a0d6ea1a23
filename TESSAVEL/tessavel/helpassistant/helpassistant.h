#pragma once

#include "tessavel/tools/toolbox.h"
#include "toolkit/draggablewindow.h"
#include "toolkit/webviewcontrol.h"

// The palette that tells what the tool in use does. Its pages lie in help/Help Assistant of the resources:
// applicator_NUMBER.htm, by the tool's ToolMode or the effect's EffectRow::page.
class HelpAssistant final : public DraggableWindow, private ToolboxWatcher {
public:
    static constexpr int controlIds[] = {1, 2};  // of its interface file

    HelpAssistant();
    ~HelpAssistant() override;

    void place();  // beside the toolbox, below the toolbars
    void saveState();

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void toolboxChanged() override;

    WebViewControl page;
    int shownPage = 0;
    int usualWidth = 0, usualHeight = 0;
};

// Of the tool in use.
int HelpPageNumber();
