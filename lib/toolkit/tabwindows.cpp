#include "toolkit/tabwindows.h"

#include "toolkit/draggablewindow.h"

using namespace Platform;

class CTabWindow {};

namespace {
TabWindows* instance = nullptr;
}

TabWindows::TabWindows(std::vector<int> itsTabOrder) : tabOrder(std::move(itsTabOrder)) { instance = this; }
TabWindows::~TabWindows() { instance = nullptr; }
TabWindows* TabWindows::current() { return instance; }

bool TabWindows::isDocked(Window) { return false; }
Window TabWindows::shownWindow(Window palette) { return palette; }
bool TabWindows::isPaletteVisible(Window palette) { return shownWindow(palette).isVisible(); }

void TabWindows::showPalette(Window palette, bool show) {
    const Window window = shownWindow(palette);
    if (!show) {
        window.hide();
        return;
    }
    SetWindowCollapsed(false, window, true);
    window.show();
    window.select();
}

void TabWindows::setPaletteTitle(Window palette, const std::wstring& title) { palette.setTitle(title); }
void TabWindows::sizePalette(Window palette, int width, int height) {
    SizeDraggableWindow(palette, width, height);
}

void TabWindows::dock(Window, Window) {}
void TabWindows::beginDrag(Window) {}
Window TabWindows::dropTargetAt(Point) const { return {}; }
