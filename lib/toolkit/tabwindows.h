#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/runloop.h"
#include "platform/window.h"

class CTabWindow;

// Palettes that are docked together: their contents are the pages of a tab window, while their own windows
// wait hidden. The user docks one by dropping it on another, and undocks it from the menu of its tab. A
// program that wants this keeps one such object as long as it has palettes; without it palettes stay alone.
class TabWindows {
public:
    // The numbers that palettes have by DraggableWindow::setTab, in the order in which their tabs stand.
    explicit TabWindows(std::vector<int> tabOrder);
    ~TabWindows();
    TabWindows(const TabWindows&) = delete;
    TabWindows& operator=(const TabWindows&) = delete;

    static TabWindows* current();  // null: the program has none

    // ---- For palettes, docked or not. A docked one's tab window stands in for it.

    static bool isDocked(Platform::Window palette);
    // Expanded, in front, its tab the current one.
    static void showPalette(Platform::Window palette, bool show);
    static bool isPaletteVisible(Platform::Window palette);
    static Platform::Window shownWindow(Platform::Window palette);  // the tab window, or itself
    static void setPaletteTitle(Platform::Window palette, const std::wstring& title);
    static void sizePalette(Platform::Window palette, int width, int height);  // of the content
    static int ownWidth(Platform::Window palette);  // of the content, as it will be undocked

    // ---- Docking

    // As tabs of one window. Either can be a tab window itself; without a target the palette gets one of its
    // own.
    void dock(Platform::Window palette, Platform::Window target);
    void undockPalette(int tab);
    void undockAll();
    Platform::Window paletteWindow(int tab) const;  // the docked one, or none

    // Where a palette that is being dragged can be dropped.
    void beginDrag(Platform::Window palette);
    Platform::Window dropTargetAt(Platform::Point where) const;

    // Which palettes are docked together, and where, as the preferences keep it; one tab window can be left
    // out. Loading asks for each palette by its tab, none while the program doesn't have it, and leaves the
    // tab windows hidden.
    std::wstring layout(Platform::Window without = {}) const;
    void loadLayout(const std::wstring& layout, const std::function<Platform::Window(int tab)>& palette);

    void forget(Platform::Window palette);  // it is gone

private:
    friend CTabWindow;
    struct Docked {
        Platform::Window window;
        int width = 0;  // of its own, before it was docked
        CTabWindow* in = nullptr;
    };
    CTabWindow* tabWindowOf(Platform::Window window) const;  // that it is, or is docked in; or null
    std::vector<Platform::Window> palettesIn(const CTabWindow& tabWindow) const;
    bool isDockable(Platform::Window window) const;
    CTabWindow& newTabWindow(Platform::Window palette);
    void dockInto(CTabWindow& target, Platform::Window palette);
    void merge(CTabWindow& target, CTabWindow& other);
    void fitWidth(CTabWindow& tabWindow);

    const std::vector<int> tabOrder;
    std::map<int, Docked> docked;
    std::vector<std::unique_ptr<CTabWindow>> tabWindows;
    std::vector<Platform::Window> dropTargets;

    // Tab windows that went into others while their own drag was still being handled.
    std::vector<std::unique_ptr<CTabWindow>> leftOver;
    Platform::Timer cleaner;
};
