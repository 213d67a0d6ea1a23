#pragma once

#include <QPointer>
#include <QString>

#include "platform/internal/view.h"
#include "platform/window.h"

namespace Platform::Internal {

class Frame;

// The body of a window. Its root view is the whole frame, with the title bar; its content view lies in that.
class WindowBody final : public ObjectBody {
public:
    // The owner, if any, is that of an overlay.
    WindowBody(WindowClass itsClass, const WindowOptions& itsOptions, const Bounds& itsContent,
               WindowBody* itsOwner);
    ~WindowBody() override;

    static WindowBody* around(const QWidget* widget);  // the window that the widget lies in, or null
    static std::vector<WindowBody*> all();             // from front to back

    Window reference() const { return Window(id()); }
    WindowClass windowClass() const { return ownClass; }
    const WindowOptions& options() const { return ownOptions; }
    ViewBody& root() const { return *rootView; }
    ViewBody& content() const { return *contentView; }
    Frame& frame() const;

    bool isPalette() const;   // one of those that leave the document window active
    bool takesInput() const;  // no modal window or sheet stands before it
    bool isVisible() const;
    bool isCollapsed() const { return collapsed; }
    Bounds bounds(WindowPart part) const;

    // Each tells the window's handlers, which may do anything, even dispose of the window.
    void show();
    void hide();
    void close();
    void setCollapsed(bool now);
    // The handlers may change what is wanted. The attributes are those of Params::BoundsAttributes; a drag or
    // resize by the user says how it began.
    void changeContent(Bounds wanted, std::uint32_t attributes = 0, const Bounds* original = nullptr);
    // A toolbar above the content, which keeps its size; hidden with a height of 0.
    void setStrip(ViewBody& view, int height);
    void zoom();  // between its own size and all of the workspace
    // Its content's place when it fills such a workspace, less the palettes along the edges, which would hide
    // its title bar and scroll bars.
    Bounds zoomed(const Bounds& usable) const;
    Bounds roomBesidePalettes(const Bounds& usable) const;  // for its frame
    void tell(EventKind what);                              // of the class WindowClass

    Status standard(const Event& event) override;
    void vanish() override;

    // The view that gets the window's keys, by id: 0 for none.
    std::uint64_t focus = 0;
    std::uint64_t defaultButton = 0, cancelButton = 0;
    std::uint64_t returnButton = 0;  // looks like the one that the Return key presses

    WindowLevel level;
    std::uint64_t owner = 0;  // of an overlay, or a sheet while it shows: it stays in front of that window
    bool shown = false, active = false, independent = false, modified = false, tracksDrags = false;
    Size smallest{40, 2}, largest{30000, 30000};
    QString title;
    QString proxyFile;

private:
    void place();                          // puts the widgets where the bounds say
    std::vector<Window> attached() const;  // its sheets and overlays
    void cancelSheets();

    const WindowClass ownClass;
    const WindowOptions ownOptions;
    QPointer<Frame> ownFrame;  // which may go first
    ViewBody *rootView, *contentView;
    std::uint64_t strip = 0;
    Bounds contentBounds, beforeZoom;
    bool collapsed = false;
};

// Which window is in front of which. A window's sheets and overlays are right in front of it.
void bringToFront(WindowBody& window);

// Chooses the active window and the user focus anew, after windows have come, gone or changed places.
void updateActivation();
WindowBody* activeWindow();

// The window whose modal loop runs, the innermost; null when none does.
WindowBody* modalWindow();
int modalLoopCount();
bool isQuitting();                 // the program's loop has been told to end
void endModalLoop(Window window);  // when it is gone or hidden, too

void hitButton(View button);  // as a click does

// The workspace's widget, the parent of all windows' frames. Its corner is that of the menu bar.
QWidget& workspaceArea();

}  // namespace Platform::Internal
