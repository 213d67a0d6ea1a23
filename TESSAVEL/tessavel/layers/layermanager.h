#pragma once

#include <array>

#include "tessavel/controls/blendmodelist.h"
#include "tessavel/layers/layerlist.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/draggablewindow.h"
#include "toolkit/iconcontrols.h"
#include "toolkit/numberfields.h"

class VumoDocument;

// The palette with the layers of the front document.
class LayerManager : public DraggableWindow, private ToolboxWatcher {
public:
    static constexpr int controlIds[] = {1,  2,  4,  15, 16, 17,
                                         18, 19, 20, 21, 22, 23};  // of its interface file

    LayerManager();
    ~LayerManager() override;

    void place();
    void saveState();

    void refresh();  // the document's layers have changed
    void updateControls();
    void forget(const VumoDocument& document);  // it is going

    LayerListControl& list() { return layers; }

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void toolboxChanged() override { layers.listView().invalidate(); }  // the current layer shows the tool
    Platform::Status controlChanged(const Platform::Event& event);
    Platform::Status listChanged(const Platform::Event& event);
    Platform::Status showContextMenu(const Platform::Event& event);

    LayerListControl layers;
    IntegerControl opacity{1, 100, 1, 100};
    BlendModeList blend;
    struct Button {
        int id;
        Platform::Code command;
        IconButtonControl control;
    };
    std::array<Button, 9> buttons;
};

void RefreshLayerManager();         // after a change of the layers: see DocumentChanged
void UpdateLayerManagerControls();  // for whoever changes the selection
