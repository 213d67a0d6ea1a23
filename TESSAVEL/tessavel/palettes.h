#pragma once

#include <cstdint>
#include <span>

#include "platform/menu.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/draggablewindow.h"

// The palettes, as the menus, the start and the end of the program handle them. The table is in palettes.cpp.

struct PaletteWindow {
    bool (*isVisible)();
    void (*show)();  // and brings it to the front
    void (*hide)();
    void (*place)();      // where it stands by default
    void (*saveState)();  // its place, and whether it is visible, into the preferences
};

// For a class with these five as members. It becomes a lasting part of the program (tessavelapp.h): made when
// it first shows, at the place that the preferences have for it, else where it stands by default.
template <class Window>
inline constexpr PaletteWindow PaletteOf{
    [] {
        const Window* made = TheApp().ifMade<Window>();
        return made && made->isVisible();
    },
    [] { TheApp().lasting<Window>().show(); },
    [] {
        if (Window* made = TheApp().ifMade<Window>()) made->hide();
    },
    [] { TheApp().lasting<Window>().place(); },
    [] {
        if (Window* made = TheApp().ifMade<Window>()) made->saveState();
    },
};

struct Palette {
    Platform::Code command;            // of the menu item that shows and hides it
    std::uint32_t hideText, showText;  // messages: what that item says
    const PaletteWindow& window;
    bool (*wasVisible)();  // at the end of the last run
    bool isStandard;       // shows until the user decides otherwise

    void toggle() const;
};

// The numbers that palettes have as tabs (DraggableWindow::setTab): those that can be docked together. The
// preferences keep them.
enum PaletteTab {
    AdvancedSettingsTab,
    CutoutManagerTab,
    BrushDynamicsTab,
    ColourTextureTab,
    GrainFadeTab,
    LockSettingsTab,
    StyleRecorderTab,
    MaterialsTab,
    NavigatorTab,
    PaletteTabCount
};

std::span<const Palette> Palettes();
const Palette* FindPalette(Platform::Code command);

// To be stored as visible: it is, or only something else has hidden it for the moment.
bool CountsAsVisible(Platform::Window window);

Zuv::IntPoint ContentCorner(Platform::Window window);   // as the preferences keep places
Zuv::IntExtent ExpandedFrame(Platform::Window window);  // the whole one, also while it is collapsed
// Puts a palette where the last run has left it, else where it stands by default.
template <class Window>
void PlaceAsStored(Window& palette, bool (*stored)(Zuv::IntPoint&)) {
    Zuv::IntPoint corner;
    if (!stored(corner)) return palette.place();
    RestorePalettePlace(palette.window(), corner.x, corner.y);
}

// Shortens a palette that stands above the place of another one, as on a small screen.
void LeaveRoomBelow(DraggableWindow& palette);

// At the upper right of the workspace, below a toolbar there; left of another palette when it is given.
void PlaceAtUpperRight(DraggableWindow& palette, const DraggableWindow* leftOf = nullptr);

// At the right of the workspace, below toolbar and layers there; on a low screen beside the navigator's
// place.
void PlaceBelowLayers(DraggableWindow& palette);

// Puts the colour toolbar below the tool options where the workspace has no room for it beside them, and back
// when it has.
void FitToolbars();

void RestorePalettes();     // as the last run has left them
void ResetPaletteLayout();  // as at the very first start
void SavePaletteStates();
