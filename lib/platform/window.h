#pragma once

#include <filesystem>
#include <string>

#include "platform/geometry.h"
#include "platform/view.h"

namespace Platform {

// The numbers are the toolbox's, which callers compare: those below 5 are modal.
enum class WindowClass {
    Alert = 1,
    MovableAlert = 2,
    Modal = 3,
    MovableModal = 4,
    Floating = 5,
    Document = 6,
    Utility = 8,
    Help = 10,
    Sheet = 11,
    Toolbar = 12,
    Plain = 13,
    Overlay = 14,
    SheetAlert = 15,
};

// Windows stand above all those of lower levels, whatever their order. A new window gets its class's.
enum class WindowLevel { Document, Floating, Modal, PopUp };

enum class WindowPart { Structure, TitleBar, Content };

// What lies at a point.
enum class HitPart {
    Nowhere = 0,
    MenuBar = 1,
    Content = 3,
    TitleBar = 4,
    Resize = 5,
    Close = 6,
    Structure = 15
};

struct WindowOptions {
    bool closeBox = false, collapseBox = false, zoomBox = false, resizable = false, titleBar = true;
    bool ignoresClicks = false;
    bool transparent = false;
};

// A window inside the workspace, with the layer's own title bar. Its bounds are in the workspace's
// coordinates.
class Window : public Object {
public:
    constexpr Window() = default;
    constexpr explicit Window(std::uint64_t id) : Object(id) {}
    constexpr explicit Window(Object object) : Object(object) {}

    // Hidden until show. Windows from interface files: interfacefile.h.
    static Window create(WindowClass windowClass, const WindowOptions& options, const Bounds& content);
    // A transparent window over the owner's content: ignores clicks, moves, stacks, collapses and hides with
    // it, and redraws on its own.
    static Window createOverlay(Window owner);

    // A walk from front to back, hidden windows included.
    static Window first();
    Window next() const;
    static Window firstOfClass(WindowClass windowClass, bool visibleOnly = true);
    static Window activeDocument();  // the frontmost visible document window
    static Window at(Point where, HitPart* part = nullptr);

    WindowClass windowClass() const;  // Plain when the window is gone
    WindowLevel level() const;
    Status setLevel(WindowLevel level) const;

    bool isVisible() const;
    bool isLatentlyVisible() const;  // hidden only because the window that it is attached to is
    Status show() const;
    Status hide() const;
    // To the front of its level, active, and with the user focus. A palette leaves that to the document until
    // something in it is edited.
    Status select() const;
    Status bringToFront() const;
    bool isActive() const;
    // An independent window doesn't make others inactive when it becomes active, nor loses to them.
    Status setIndependentActivation(bool independent) const;
    // The usual end: closes as the close box does. See Events::WindowClose. dispose() asks nobody.
    Status close() const;

    Bounds bounds(WindowPart part) const;                           // empty when the window is gone
    Status setBounds(WindowPart part, const Bounds& bounds) const;  // Structure or Content
    Status move(int left, int top) const;                           // the content's corner
    Status resize(int width, int height) const;                     // the content, down to a height of 2
    Status setSizeLimits(Size smallest, Size largest) const;
    // Moves it into the workspace's usable area: wholly, or so far that it can be reached.
    enum class Fit { Whole, Partial };
    Status constrain(Fit fit = Fit::Whole) const;

    bool isCollapsed() const;
    Status setCollapsed(bool collapsed) const;

    std::wstring title() const;
    Status setTitle(const std::wstring& title) const;
    bool isModified() const;
    Status setModified(bool modified) const;
    // What the window shows the contents of: the title bar tells the whole path. None when empty.
    Status setProxyFile(const std::filesystem::path& file) const;

    View rootView() const;     // covers the whole frame; gets the clicks in the title bar
    View contentView() const;  // everything under the title bar
    View findControl(ControlId id) const;
    View defaultButton() const;
    Status setDefaultButton(View button) const;
    View cancelButton() const;
    Status setCancelButton(View button) const;

    // The view that gets the keys while the window has the user focus.
    View focus() const;
    Status setFocus(View view, int part = FocusNext) const;
    Status clearFocus() const;  // an edited field commits before this returns
    Status advanceFocus(bool backwards = false) const;
    static constexpr int FocusNone = 0, FocusNext = -1, FocusPrevious = -2;
    // The window whose controls get the keys. A palette can have it while a document window stays active.
    static Window userFocus();
    static Status setUserFocus(Window window);  // none: the active window has it again

    // A sheet hangs at its parent's title bar and blocks that window alone.
    Status showSheet(Window parent) const;
    Status hideSheet() const;
    Window sheetParent() const;

    // Its views hear of files that are dragged over them, and can refuse them: see Events::ControlDragEnter.
    Status setAutomaticDragTracking(bool on) const;
};

}  // namespace Platform

template <>
struct std::hash<Platform::Window> : std::hash<Platform::Object> {};
