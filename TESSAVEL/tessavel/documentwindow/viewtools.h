#pragma once

#include <vector>

#include "platform/geometry.h"
#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/program.h"

class MacVumoDocument;
class VumoView;

namespace ToolMode {  // as styles and settings store them
enum : int {
    Brush = 2001,
    Cutout = 2002,
    Fill = 2003,
    Painter = 2004,
    Hand = 2005,
    Zoom = 2006,
    Pick = 2007,
    Pen = 2008,
    Stamp = 2010,
    Light = 2016
};
}

// The panels that can ask for a point of the document.
enum class PickPanel { Fog, Texture, Construct, Brush, Painter, Pen, Stamp, Light, Matte };

// What document windows ask of the toolbox, the tools' panels and the cutout manager. Those install it; until
// then the brush is the tool.
class ViewTools : public ProgramPart<ViewTools> {
public:
    virtual int toolMode() { return ToolMode::Brush; }
    virtual RgbPixel paintingColour() { return {}; }  // as the toolbox shows it
    virtual bool fogIsOn() { return false; }
    virtual bool textureIsOn() { return false; }
    virtual int effectType() { return 1; }
    virtual void setEraserActive(bool) {}  // the pen was turned round
    virtual void showSampleIndicator() {}  // to pick a colour anywhere on the screen
    virtual bool styleBrowserKeepsFocus() { return false; }
    // Palettes beside or above which a new window finds its place.
    virtual std::vector<Platform::Bounds> palettesAtLeft() { return {}; }
    virtual std::vector<Platform::Bounds> palettesAtTop() { return {}; }

    // How a panel is set up, as far as it decides which points it can ask for.
    struct PanelState {
        int mode = 0;
        bool flagA = false, flagB = false, flagC = false;
    };
    virtual PanelState panelState(PickPanel) { return {}; }
    // Starts a pick of the panel's item, or ends it when that one is under way.
    virtual void pickFor(PickPanel, int /*item*/) {}

    // The texture tool takes pictures of the document; then undo is its own.
    virtual bool isCapturingTexture() { return false; }
    virtual bool canUndoCapture() { return false; }
    virtual void undoCapture() {}

    // The cutout manager: its own undo while it is busy, and its commands for one cutout ("deCt" and so on).
    virtual bool canUndoCutouts() { return false; }
    virtual void undoCutouts() {}
    virtual bool isSelected(const CFloatingCutoutItem&) { return false; }
    virtual void changeCutout(std::uint32_t /*command*/, const Zuv::Handle<CFloatingCutoutItem>&,
                              MacVumoDocument&) {}
};

// Nobody else may begin a stroke or undo meanwhile.
inline bool AreToolsBusy() {
    return CutoutHost::current().isBusy() || ViewTools::current().isCapturingTexture();
}

// 0 normal, 1 as large as the workspace, 2 full screen without the menu bar. Null when there is no view left.
void SetViewScreenMode(VumoView* view, int mode);
