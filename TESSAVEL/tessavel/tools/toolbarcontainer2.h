#pragma once

#include "tessavel/controls/toolswatches.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/controltable.h"
#include "toolkit/draggablewindow.h"

// The palette with what all tools paint with: colour, texture, grain, fade and blending.
class CToolbarContainer2 final : public DraggableWindow, private ToolboxWatcher {
public:
    static std::span<const ControlRow<CToolbarContainer2>> controlRows();

    CToolbarContainer2();
    ~CToolbarContainer2() override;

    void place();  // beside the toolbar of the tool in use, or below it where there is no room
    void saveState();

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void toolboxChanged() override;
    void showColour(RgbPixel colour) override;

    BoundControls<CToolbarContainer2> controls{*this};
    ColourButton colour;
    TextureButton texture;
    GrainButton grain;
    UserPaneControlSet textureGroup, grainGroup, blendGroup;
};
