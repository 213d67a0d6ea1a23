#pragma once

#include "platform/window.h"
#include "toolkit/eventhandler.h"

// The base of the program's palettes. While the user drags one it snaps to the edges of the workspace, of
// other palettes and of documents, and takes those along that touch it; what is stacked under it follows when
// it collapses to its title bar. Dropped on another one, both become tabs of one window: see tabwindows.h.
// With the Command key held it moves freely and alone.
//
//     LayerManager::LayerManager() {
//         file.createWindow("Layers", made);
//         installHandler(made, {Events::WindowClose, KindOf(ProgramEvent::ControlUpdated)});
//         setWindow(made);
//     }
//
// Its handleEvent passes on what it doesn't handle to handleWindowEvent. It disposes of its window itself.
class DraggableWindow : public EventHandler {
public:
    // One that isn't collapsible has no menu at its title bar either.
    explicit DraggableWindow(bool isCollapsible = true) : collapsible(isCollapsible) {}
    ~DraggableWindow() override;

    // The palette of a window, or null.
    static DraggableWindow* of(Platform::Window window);

    bool setWindow(Platform::Window window);  // true
    Platform::Window window() const { return ownWindow; }

    // Docked palettes are shown, hidden and asked about by their tab.
    bool isVisible() const;
    void show();  // expanded and in front
    void hide();

    bool isCollapsed() const { return ownWindow.isCollapsed(); }
    // Those stacked under it can move up and down with its lower edge.
    void setCollapsed(bool collapse, bool moveAttached);
    void setHeight(int height, bool moveAttached);  // of the content
    void moveDown(int by);                          // with those stacked under it

    // The tab that it becomes when it is docked: a number of the program's own. Without one it can't be.
    void setTab(int number) { dockingTab = number; }
    int tabNumber() const { return dockingTab; }

protected:
    Platform::Status handleWindowEvent(const Platform::Event& event);

private:
    Platform::Status changeBounds(const Platform::Event& event);
    void startDrag();
    void endDrag();
    void showTitleMenu();
    void lowerEdgeMoved(const Platform::Bounds& before);

    const bool collapsible;
    int dockingTab = -1;
    bool movesAttached = true;  // when the window collapses or expands
    Platform::Window ownWindow;
    Platform::Handler windowHandler, titleHandler;
};

// The same for the palette of that window; nothing for a window that is no palette.
void SetWindowCollapsed(bool collapse, Platform::Window window, bool moveAttached);
void SizeDraggableWindow(Platform::Window window, int width, int height);  // collapsed, it stays so

// Puts a new palette where it was when the program ended the last time: its content's corner there. What
// stood at the workspace's right edge or in its right half keeps its distance from that edge, so that those
// that stood side by side still do.
void RestorePalettePlace(Platform::Window window, int left, int top);

// Moves a rectangle to an edge of the other one that is near: outside it leaves a gap of one point. True when
// it moved.
bool SnapRectangle(Platform::Bounds& moving, const Platform::Bounds& other, bool outside);

// A document window that palettes snap to has this property: true.
inline constexpr Platform::Code PalettesSnapToIt = Platform::operator""_code("snap", 4);
