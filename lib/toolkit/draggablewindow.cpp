/*
 * Moves palettes with the mouse, snaps them to nearby edges and carries along those that hang
 * together with them. A drag starts in startDrag, which collects the followers and notes the
 * starting point; changeBounds then corrects each position that the system proposes, and endDrag
 * may dock the palette on another one. Collapsing, resizing and moveDown all go through
 * lowerEdgeMoved, which shifts what is stacked below. The followers and the drag are shared by all
 * palettes, so just one such movement can be under way at a time.
 */
#include "toolkit/draggablewindow.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/input.h"
#include "platform/menu.h"
#include "platform/program.h"
#include "platform/workspace.h"
#include "toolkit/cursors.h"
#include "toolkit/tabwindows.h"
#include "zuvcore/messages.h"

using namespace Platform;

namespace {

constexpr Code paletteTag = "drag"_code;
// Both distances are inclusive. Touching has to be more than the gap of one point that
// SnapRectangle leaves, or palettes that were snapped together wouldn't count as attached.
constexpr int snapDistance = 7, touching = 3;
constexpr double dockingDistance = 10;  // a shorter drag never docks
constexpr std::uint32_t plusCursor = 6;

bool isPalette(Window window) {
    const WindowClass windowClass = window.windowClass();
    return windowClass == WindowClass::Floating || windowClass == WindowClass::Utility;
}

// Collects the windows before anything is done with them, so callers can move or reorder windows
// while they go through the result. The order is that of the system's window list.
template <class Accepts>
std::vector<Window> visibleWindows(Accepts accepts) {
    std::vector<Window> found;
    for (Window window = Window::first(); window; window = window.next())
        if (window.isVisible() && accepts(window)) found.push_back(window);
    return found;
}

// ---- Palettes that touch each other

// Those that move together with another one, and where their content's corner lies from its.
struct Follower {
    Window window;
    int right, down;
};
std::vector<Follower> followers;

bool follows(Window window) {
    return std::any_of(followers.begin(), followers.end(),
                       [&](const Follower& follower) { return follower.window == window; });
}

bool meet(int a, int b) { return std::abs(a - b) <= touching; }

// Stacked means that the left or right edges line up and one's bottom meets the other's top. Side
// by side means that the tops or bottoms line up and the facing edges meet. With touching at 3, a
// bottom at 200 meets a top at 203 but not one at 204.
bool areAttached(const Bounds& a, const Bounds& b, bool verticalOnly) {
    if ((meet(a.left, b.left) || meet(a.right, b.right)) && (meet(a.bottom, b.top) || meet(a.top, b.bottom)))
        return true;
    return !verticalOnly && (meet(a.top, b.top) || meet(a.bottom, b.bottom)) &&
           (meet(a.right, b.left) || meet(a.left, b.right));
}

// Finds the palettes below and to the right that hang together with the window, whose frame is or was there.
void collectFollowers(Window window, const Bounds& frame, bool verticalOnly) {
    // Cleared before the test, so a window that is no palette ends up without followers instead of
    // keeping those of an earlier call.
    followers.clear();
    if (!isPalette(window)) return;
    struct Candidate {
        Window window;
        Bounds frame;
    };
    std::vector<Candidate> rest;
    for (const Window other : visibleWindows(isPalette)) {
        const Bounds place = other.bounds(WindowPart::Structure);
        // The allowance of 4 is one more than touching, so a neighbour whose top or left edge
        // lines up only roughly isn't lost. Palettes clearly above or to the left stay behind,
        // which lets the user pull a palette off the ones it hangs from.
        if (other != window && place.top >= frame.top - 4 && place.left >= frame.left - 4)
            rest.push_back({other, place});
    }
    const Bounds corner = window.bounds(WindowPart::Content);
    std::vector<Bounds> group{frame};
    // The group grows while it is searched: each palette found is later tested for neighbours of
    // its own, so whole chains are followed. Whatever joins leaves rest, so none is taken twice
    // and the loop ends.
    for (std::size_t i = 0; i < group.size(); i++) {
        std::erase_if(rest, [&](const Candidate& other) {
            if (!areAttached(other.frame, group[i], verticalOnly)) return false;
            const Bounds content = other.window.bounds(WindowPart::Content);
            // Offsets are taken from the content's corner as it is now, even if the frame passed
            // in is an earlier one. moveFollowers expects a position of that same corner.
            followers.push_back({other.window, content.left - corner.left, content.top - corner.top});
            group.push_back(other.frame);
            return true;
        });
    }
}

void moveFollowers(int left, int top) {
    // Goes through a copy, because moving a window can run event handlers, and collectFollowers
    // would change the list under the loop.
    for (const Follower& follower : std::vector(followers)) {
        follower.window.move(left + follower.right, top + follower.down);
        follower.window.constrain();
    }
}

void bringFollowersToFront() {
    if (followers.empty()) return;
    // Noted before the order changes: the palette that was in front is raised last and so ends up
    // above the followers again.
    const std::vector<Window> palettes = visibleWindows(isPalette);
    for (const Follower& follower : followers) follower.window.bringToFront();
    if (!palettes.empty()) palettes.front().bringToFront();
}

// ---- The drag that is under way

struct Drag {
    Point mouse;
    Bounds content;
    // Once set it stays set until the drag ends, even if the mouse comes back to where it started.
    bool wentFar = false;
    std::uint32_t cursor = 0;
};
Drag drag;

void showDragCursor(std::uint32_t number) {
    // Bounds change many times during a drag, so the cursor is loaded only when it differs from
    // the last one.
    if (number == drag.cursor) return;
    drag.cursor = number;
    LoadCursorTable(number);
}

}  // namespace

// Every test uses the original rectangle, and in each direction the first edge that fits wins.
// Example from outside, with a width of 100: a left edge at 205 near a right edge at 200 goes to
// 201, and a right edge at 296 near a left edge at 300 puts the left one at 199, so that the right
// one is at 299.
bool SnapRectangle(Bounds& moving, const Bounds& other, bool outside) {
    const Bounds from = moving;
    const auto near = [](int a, int b) { return std::abs(a - b) <= snapDistance; };
    const int width = from.width(), height = from.height();
    int left = from.left, top = from.top;
    bool aside = false, above = false;
    const auto put = [](bool fits, int& edge, int value, bool& snapped) {
        if (fits && !snapped) edge = value;
        snapped |= fits;
    };

    // Left and right edges count only if the two overlap in height; otherwise a rectangle far
    // above or below would attract this one.
    if (from.bottom > other.top && from.top < other.bottom) {
        if (outside) {
            put(near(from.right, other.left), left, other.left - 1 - width, aside);
            put(near(from.left, other.right), left, other.right + 1, aside);
        } else {
            put(near(from.left, other.left), left, other.left, aside);
            put(near(from.right, other.right), left, other.right - width, aside);
        }
        // Starts as true, meaning already done, unless the sides have snapped. Tops or bottoms are
        // thus lined up only with a rectangle that this one now adjoins.
        bool aligned = !aside;
        put(near(from.top, other.top), top, other.top, aligned);
        put(near(from.bottom, other.bottom), top, other.bottom - height, aligned);
    }
    // The same with the directions exchanged. A top or bottom edge that snaps here replaces the
    // alignment found above.
    if (from.right > other.left && from.left < other.right) {
        if (outside) {
            put(near(from.top, other.bottom), top, other.bottom + 1, above);
            put(near(from.bottom, other.top), top, other.top - 1 - height, above);
        } else {
            put(near(from.bottom, other.bottom), top, other.bottom - height, above);
            put(near(from.top, other.top), top, other.top, above);
        }
        bool aligned = !above;
        put(near(from.left, other.left), left, other.left, aligned);
        put(near(from.right, other.right), left, other.right - width, aligned);
    }
    moving = from.offset(left - from.left, top - from.top);
    return moving != from;
}

// ---- DraggableWindow

DraggableWindow::~DraggableWindow() {
    // The handlers hold a pointer to this object, so they go first, before the docking and the
    // window's property are undone.
    windowHandler.remove();
    titleHandler.remove();
    if (TabWindows* docking = TabWindows::current()) docking->forget(ownWindow);
    // Removed only if it still points here, since another palette may have been set for the window
    // since.
    if (of(ownWindow) == this) ownWindow.removeProperty(program().signature, paletteTag);
}

DraggableWindow* DraggableWindow::of(Window window) {
    DraggableWindow* palette = nullptr;
    window.getProperty(program().signature, paletteTag, palette);
    return palette;
}

// The property is what lets of() find the palette from its window. Clicks are heard at the root
// view, the other events at the window itself, but both arrive in handleWindowEvent.
bool DraggableWindow::setWindow(Window window) {
    const auto hear = [this](HandlerCall&, const Event& event) { return handleWindowEvent(event); };
    ownWindow = window;
    window.setProperty(program().signature, paletteTag, this);
    windowHandler.remove();
    titleHandler.remove();
    windowHandler =
        Handler::install(window,
                         {Events::WindowDragStarted, Events::WindowDragCompleted,
                          Events::WindowBoundsChanging, Events::WindowCollapsed, Events::WindowExpanded},
                         hear);
    titleHandler =
        Handler::install(window.rootView(), {Events::ControlClick, Events::ControlContextualClick}, hear);
    return true;
}

bool DraggableWindow::isVisible() const { return TabWindows::isPaletteVisible(ownWindow); }
void DraggableWindow::show() { TabWindows::showPalette(ownWindow, true); }
void DraggableWindow::hide() { TabWindows::showPalette(ownWindow, false); }

Status DraggableWindow::handleWindowEvent(const Event& event) {
    if (event.is(Events::WindowBoundsChanging)) return changeBounds(event);
    if (event.is(Events::WindowDragStarted)) startDrag();
    if (event.is(Events::WindowDragCompleted)) endDrag();
    if (event.is(Events::WindowCollapsed) || event.is(Events::WindowExpanded)) {
        // The event comes after the change, so the earlier lower edge is worked out from the
        // content: just below it if the window was open, at its top if only the title bar was
        // there.
        Bounds before = ownWindow.bounds(WindowPart::Structure);
        const Bounds content = ownWindow.bounds(WindowPart::Content);
        before.bottom = event.is(Events::WindowCollapsed) ? content.bottom + 1 : content.top;
        if (movesAttached) lowerEdgeMoved(before);
    }

    // Clicks that nobody inside the window has taken come by as well.
    const bool onTitle = event.valueOr(Params::View, {}) == ownWindow.rootView() &&
                         ownWindow.bounds(WindowPart::TitleBar).contains(mouseLocation());
    if (!collapsible || !onTitle) return EventNotHandled;
    if (event.is(Events::ControlContextualClick)) {
        showTitleMenu();
        return NoError;
    }
    if (event.is(Events::ControlClick) && event.valueOr(Params::ClickCount, 1) == 2)
        setCollapsed(!isCollapsed(), true);
    return EventNotHandled;
}

void DraggableWindow::showTitleMenu() {
    std::wstring text;
    Zuv::GetResourceString(isCollapsed() ? 15018 : 15019, text);
    const Menu menu = Menu::create(1234);
    menu.setSmallType(true);
    menu.append(text);
    // The palette may be destroyed while the menu is open. The copy of the window lets the check
    // after it be made without touching this object: of() finds this palette only if it still owns
    // the window.
    const Window window = ownWindow;
    const bool chosen = menu.popUp(mouseLocation());
    menu.dispose();
    if (chosen && of(window) == this) setCollapsed(!isCollapsed(), true);
}

void DraggableWindow::setCollapsed(bool collapse, bool moveAttached) {
    if (!collapsible || collapse == isCollapsed()) return;
    // Passes the choice to handleWindowEvent, which hears of the change while the window collapses
    // or expands. It goes back to true afterwards, so a change from elsewhere takes the stacked
    // palettes along.
    movesAttached = moveAttached;
    ownWindow.setCollapsed(collapse);
    movesAttached = true;
}

void DraggableWindow::setHeight(int height, bool moveAttached) {
    const Bounds before = ownWindow.bounds(WindowPart::Structure);
    ownWindow.resize(ownWindow.bounds(WindowPart::Content).width(), height);
    if (moveAttached) lowerEdgeMoved(before);
}

void DraggableWindow::moveDown(int by) {
    const Bounds before = ownWindow.bounds(WindowPart::Structure),
                 content = ownWindow.bounds(WindowPart::Content);
    ownWindow.move(content.left, content.top + by);
    lowerEdgeMoved(before);
}

// Expects the window to have changed already and the frame from before. If the bottom went from
// 300 to 120, down is -180, and each palette stacked below moves up by 180. They are searched for
// at the old frame, because they still stand against its edge.
void DraggableWindow::lowerEdgeMoved(const Bounds& before) {
    const int down = ownWindow.bounds(WindowPart::Structure).bottom - before.bottom;
    if (!down) return;
    collectFollowers(ownWindow, before, true);
    const Bounds content = ownWindow.bounds(WindowPart::Content);
    moveFollowers(content.left, content.top + down);
}

// ---- Dragging

void DraggableWindow::startDrag() {
    if (currentModifiers() & CommandKey) {
        followers.clear();
    } else {
        collectFollowers(ownWindow, ownWindow.bounds(WindowPart::Structure), false);
        bringFollowersToFront();
    }
    if (TabWindows* docking = TabWindows::current()) docking->beginDrag(ownWindow);
    // Also resets wentFar and the cursor left by the last drag.
    drag = {.mouse = mouseLocation(), .content = ownWindow.bounds(WindowPart::Content)};
}

Status DraggableWindow::changeBounds(const Event& event) {
    // Moves made by the program pass unchanged. That includes the followers' own, which would
    // otherwise snap and drag others along in turn.
    if (!(event.valueOr(Params::BoundsAttributes, 0) & UserDrag)) return EventNotHandled;
    const bool free = currentModifiers() & CommandKey;
    Bounds wanted = event.valueOr(Params::CurrentBounds, {});
    const Bounds now = ownWindow.bounds(WindowPart::Content);
    // The event speaks of the content, but it is the frames that snap, so the current frame is
    // shifted by the same distance as the content.
    const Bounds frame =
        ownWindow.bounds(WindowPart::Structure).offset(wanted.left - now.left, wanted.top - now.top);
    Bounds snapped = frame;
    // A drag that was given up puts the window back exactly.
    if (!free && wanted != event.valueOr(Params::OriginalBounds, {})) {
        SnapRectangle(snapped, Workspace::usableBounds(), false);
        // Followers are left out because they move along: snapping to them would hold the palette
        // to its own group. Each rectangle works on the result of the one before, so a later one
        // can still shift it.
        for (const Window other : visibleWindows(isPalette))
            if (other != ownWindow && !follows(other))
                SnapRectangle(snapped, other.bounds(WindowPart::Structure), true);
        const auto isDocument = [](Window window) {
            bool snaps = false;
            return window.getProperty(program().signature, PalettesSnapToIt, snaps) == NoError && snaps;
        };
        for (const Window document : visibleWindows(isDocument))
            SnapRectangle(snapped, document.bounds(WindowPart::Structure), true);
    }
    // Carries the correction over to the content: a frame that snapped from 205 to 201 moves it 4
    // to the left.
    wanted = wanted.offset(snapped.left - frame.left, snapped.top - frame.top);
    event.set(Params::CurrentBounds, wanted);
    moveFollowers(wanted.left, wanted.top);

    // Only a palette that is dragged alone can be docked, so one with followers never shows the
    // plus.
    if (isPalette(ownWindow) && !free && followers.empty()) {
        const Point mouse = mouseLocation();
        drag.wentFar |= std::abs(mouse.x - drag.mouse.x) > dockingDistance ||
                        std::abs(mouse.y - drag.mouse.y) > dockingDistance;
        const TabWindows* docking = TabWindows::current();
        showDragCursor(drag.wentFar && docking && docking->dropTargetAt(mouse) ? plusCursor : 0);
    }
    return snapped == frame ? EventNotHandled : NoError;
}

void DraggableWindow::endDrag() {
    // Short drags end here. The plus cursor needs wentFar, so there is none to take back.
    if (!std::exchange(drag.wentFar, false)) return;
    showDragCursor(0);
    TabWindows* docking = TabWindows::current();
    const Bounds content = ownWindow.bounds(WindowPart::Content);
    // A drag that was given up leaves the window at its starting place, and that must not dock it,
    // wherever the mouse is.
    const bool moved = content.left != drag.content.left || content.top != drag.content.top;
    if (!docking || !moved || currentModifiers() & CommandKey) return;
    const Window target = docking->dropTargetAt(mouseLocation());
    if (!target) return;
    // Hidden first, so that the user doesn't see it jump back and expand. It is docked with the
    // place it had before the drag, and those stacked below stay put.
    ownWindow.hide();
    ownWindow.move(drag.content.left, drag.content.top);
    setCollapsed(false, false);
    docking->dock(ownWindow, target);
}

void RestorePalettePlace(Window window, int left, int top) {
    constexpr int farthest = 100'000;
    // The limits keep the sums with widths and offsets below from overflowing if the stored
    // numbers are absurd.
    window.move(std::clamp(left, -farthest, farthest), std::clamp(top, -farthest, farthest));
    const Bounds frame = window.bounds(WindowPart::Structure);
    const int before = Workspace::widthBefore(), now = Workspace::bounds().right;
    // With a width of 1440 before and 1920 now, a frame from 1200 to 1438 moves by 480, to 1680 to
    // 1918. One from 100 to 300 stays. An earlier width of 0 means there is nothing to compare
    // with.
    if (before && (meet(frame.right, before) || (frame.left > before / 2 && frame.right < before)))
        window.setBounds(WindowPart::Structure, frame.offset(now - before, 0));
    // Comes last, so that it works on the shifted place.
    window.constrain();
}

void SetWindowCollapsed(bool collapse, Window window, bool moveAttached) {
    if (DraggableWindow* palette = DraggableWindow::of(window)) palette->setCollapsed(collapse, moveAttached);
}

void SizeDraggableWindow(Window window, int width, int height) {
    if (DraggableWindow::of(window)) window.resize(width, height);
}
