#pragma once

#include <span>
#include <vector>

#include "tessavel/cutouts/cutoutlist.h"
#include "toolkit/controltable.h"
#include "toolkit/draggablewindow.h"
#include "toolkit/swatchbuttons.h"

// The palette with the cutouts of the front document, and with the light and the shadows that they share.
class CutoutManager final : public DraggableWindow {
public:
    CutoutManager();
    ~CutoutManager() override;

    void place();
    void saveState();

    void refresh();                             // list and controls, as the front document has them now
    void forget(const VumoDocument& document);  // it is going
    void setShadowColourSwatch(RgbPixel colour);

    CutoutListControl& list() { return cutouts; }

    static std::span<const ControlRow<CutoutManager>> controlRows();
    static std::vector<int> controlIds();  // of its interface file

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    Platform::Status showContextMenu(const Platform::Event& event);
    bool isCommandEnabled(Platform::Code command);
    Platform::Status updateCommand(const Platform::Event& event);
    Platform::Status processCommand(Platform::Code command);
    void showCutoutPosition();
    void chooseShadowColour();
    void renameSelected();
    void selectAll(bool all);  // else none

    friend struct CutoutCommand;

    BoundControls<CutoutManager> controls{*this};
    CutoutListControl cutouts;
    VectorControl position{false};
    ColourButton shadowColour;
};

void ShowCutoutManager();
void ResetCutoutManager();    // what the cutouts of new documents share: light, shadows and blending
void RefreshCutoutManager();  // where it shows
