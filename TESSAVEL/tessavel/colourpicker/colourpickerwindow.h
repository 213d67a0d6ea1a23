#pragma once

#include <array>
#include <filesystem>

#include "tessavel/colourpicker/paletteview.h"
#include "tessavel/colourpicker/pickerview.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/droplistcontrol.h"
#include "toolkit/iconcontrols.h"
#include "toolkit/numberfields.h"
#include "toolkit/rangecontrols.h"

// Where the user chooses the colour to paint with: on a ring of hues and a triangle, by numbers, or from his
// palette. It isn't a window of its own: another one takes in its contents (tools/settingswindows.h).
class ColourPickerWindow final : public EventHandler, private ToolboxWatcher {
public:
    static constexpr int controlIds[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};
    static void registerViews();

    ColourPickerWindow();
    ~ColourPickerWindow() override;

    Platform::Window contents() const { return made; }  // until the other window has taken it in
    void attachToHost(Platform::View pane);
    void setPaletteHeight(double height);  // in the pane, whose height follows

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void showColour(RgbPixel colour) override;
    void pick(const ColourEx& colour);  // and paint with it
    void showNumbers();
    void setModel(int model);
    void drop(Platform::Point where, bool click);
    void paletteChanged();

    void showMenu(Platform::Point where);
    bool doCommand(const Platform::Command& command);
    void openPalette(bool append);
    void savePalette();

    struct Component {
        TextControl label;
        IntSliderControl slider{0, 255};
        IntegerControl number;
    };

    Platform::Window made;
    ColourPickerObject* picker = nullptr;
    AnyControl pickerControl, gamutWarning;
    DragColourButton swatch;
    DropListControl model;
    std::array<Component, 3> components;
    IconButtonControl menuButton;
    ColourPaletteControl palette;
    bool picking = false;  // the toolbox tells of a colour that comes from here
};
