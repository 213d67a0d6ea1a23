#pragma once

#include <string>

#include "platform/context.h"
#include "platform/geometry.h"
#include "platform/status.h"

namespace Platform {
class Window;
}

// The program's one top-level window, which its other windows take for the screen: the menu bar on top, all
// else inside. Its upper left corner is (0, 0).
namespace Platform::Workspace {

Bounds bounds();
Bounds usableBounds();  // less the menu bar
// Less the palettes at the edges, too: the frame of a document window that fills the rest.
Bounds roomBesidePalettes(Window document);

int widthBefore();  // when the program ended the last time; 0 when nobody knows

bool isFullScreen();
Status setFullScreen(bool on);
bool isMenuBarVisible();
Status setMenuBarVisible(bool visible);

// What the user may do first: it stands in the workspace while no document window shows.
void setInvitation(const std::wstring& text);

// Redraws all windows.
void invalidate();
// Ends all windows, with the dialogs that hang on them.
void disposeWindows();
// Gives back the memory of windows that are gone. Else it waits for the main loop, which long work doesn't
// come to.
void freeClosedWindows();
// A pixel as it is shown, also beside the workspace. Where the desktop doesn't let programs look, it has the
// colour that was asked for last.
Colour colourAt(Point where);

void beep();

}  // namespace Platform::Workspace
