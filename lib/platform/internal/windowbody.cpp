/*
 * Keeps the windows in one list from front to back and derives from it how Qt stacks the frames,
 * which window is active and which one gets the keys. A change of order runs through bringToFront,
 * which rearranges the list and has Qt follow; updateActivation then looks for the frontmost
 * window that may be active. Places are held as content bounds, from which the frame and the inner
 * views are worked out. Many steps send events whose handlers may hide or dispose of windows, so
 * windows are remembered by id or reference and looked up again after such a step.
 */
#include <algorithm>

#include "platform/eventkinds.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/focus.h"
#include "platform/internal/frame.h"
#include "platform/internal/overlay.h"
#include "platform/internal/workspace.h"
#include "platform/workspace.h"

namespace Platform::Internal {
namespace {

// From front to back.
auto& stack() {
    // Made with new and not deleted, so the list is still there for windows that go while the
    // program ends.
    static auto& all = *new std::vector<WindowBody*>;
    return all;
}

// Sheets and overlays fall under the default. Where they stand depends on the level of the window
// they are attached to, which baseOf finds.
WindowLevel levelOf(WindowClass windowClass) {
    switch (windowClass) {
        case WindowClass::Alert:
        case WindowClass::MovableAlert:
        case WindowClass::Modal:
        case WindowClass::MovableModal:
            return WindowLevel::Modal;
        case WindowClass::Floating:
        case WindowClass::Utility:
        case WindowClass::Help:
        case WindowClass::Toolbar:
            return WindowLevel::Floating;
        default:
            return WindowLevel::Document;
    }
}

// The window that the sheet or overlay is attached to in the end.
WindowBody& baseOf(const WindowBody& window) {
    // Climbs from owner to owner until none is found, so a window without an owner is its own
    // base. Owners must not form a circle, or this wouldn't end.
    auto* base = const_cast<WindowBody*>(&window);
    while (auto* owner = find<WindowBody>(Window(base->owner))) base = owner;
    return *base;
}

// The stack, but sheets of the front document stand before the palettes, which could hide their buttons.
std::vector<WindowBody*> shownOrder() {
    // A copy: the sheets move forward for drawing, while the stack keeps each group together.
    std::vector<WindowBody*> order = stack();
    // Finds the frontmost visible window whose base has at most this level. The base's level
    // counts, so the sheet of a palette is found with the palettes.
    const auto first = [&](WindowLevel most) {
        return std::find_if(order.begin(), order.end(), [=](const WindowBody* window) {
            return baseOf(*window).level <= most && baseOf(*window).isVisible();
        });
    };
    const auto document = first(WindowLevel::Document);
    if (document == order.end()) return order;
    const WindowBody* const front = &baseOf(**document);
    // With palette P, sheet S and its document D in the stack as P, S, D, the result is S, P, D.
    // The search starts behind visible modal windows, so these stay in front, and the partition is
    // stable, so the others keep their order.
    std::stable_partition(first(WindowLevel::Floating), order.end(), [=](const WindowBody* window) {
        const bool isSheet =
            window->windowClass() == WindowClass::Sheet || window->windowClass() == WindowClass::SheetAlert;
        return isSheet && &baseOf(*window) == front;
    });
    return order;
}

// Qt draws in that order. Only what is in the wrong place moves, since that redraws it.
void applyOrder() {
    std::vector<QWidget*> wanted, now;  // from back to front
    const std::vector<WindowBody*> order = shownOrder();
    for (auto window = order.rbegin(); window != order.rend(); ++window) {
        Frame& frame = (*window)->frame();
        // An overlay's frame lies in its owner's widget and moves with it, so it has no place
        // among the workspace's children.
        if (frame.parentWidget() != &workspaceArea()) continue;
        // Before its frame in the list, and so right behind it on the screen.
        if (QWidget* shadow = frame.shadowWidget()) wanted.push_back(shadow);
        wanted.push_back(&frame);
    }
    // Last, so the menu bar ends up in front of the windows.
    wanted.push_back(&menuBar());
    // Qt keeps children in stacking order, the last in front, so this gives the present order of
    // those in the wanted list.
    for (QObject* child : workspaceArea().children())
        if (const auto place = std::find(wanted.begin(), wanted.end(), child); place != wanted.end())
            now.push_back(*place);
    // Raising puts a widget in front of its siblings, so raising the rest in turn leaves them in
    // the wanted order. With A B C D wanted and A C B D present, B, C and D are raised and A isn't
    // touched.
    auto wrong = std::mismatch(wanted.begin(), wanted.end(), now.begin(), now.end()).first;
    for (; wrong != wanted.end(); ++wrong) (*wrong)->raise();
}

// Takes the window out of the stack together with what is attached to it, in order.
std::vector<WindowBody*> liftOut(WindowBody& window) {
    std::vector<WindowBody*> group;
    // Follows the owners by id and not through the stack, so the answer stays the same while
    // windows are being erased from it.
    const auto belongs = [&](const WindowBody* other) {
        for (const WindowBody* at = other; at; at = find<WindowBody>(Window(at->owner)))
            if (at == &window) return true;
        return false;
    };
    std::copy_if(stack().begin(), stack().end(), std::back_inserter(group), belongs);
    std::erase_if(stack(), belongs);
    // A sheet may have stood behind its window until now.
    const auto depth = [](const WindowBody* at) {
        int owners = 0;
        while ((at = find<WindowBody>(Window(at->owner)))) owners++;
        return owners;
    };
    // Deeper ones come first: an overlay (2 owners) on a sheet (1) on a document (0) gives
    // overlay, sheet, document. Siblings have the same depth and keep their order.
    std::stable_sort(group.begin(), group.end(),
                     [&](const WindowBody* a, const WindowBody* b) { return depth(a) > depth(b); });
    return group;
}

// Ids, so a window that has gone is just not found. A userFocusId of 0 means that the keys follow
// the active window.
std::uint64_t activeId = 0, userFocusId = 0;

// Does the window become active when it is in front?
bool canBeActive(const WindowBody& window) {
    return window.isVisible() && !window.isPalette() && !window.independent &&
           !window.options().ignoresClicks && window.windowClass() != WindowClass::Overlay;
}

}  // namespace

WindowBody::WindowBody(WindowClass itsClass, const WindowOptions& itsOptions, const Bounds& itsContent,
                       WindowBody* itsOwner)
    : ObjectBody("platform.window"),
      level(levelOf(itsClass)),
      owner(itsOwner ? itsOwner->id() : 0),
      ownClass(itsClass),
      ownOptions(itsOptions),
      contentBounds(itsContent) {
    // An overlay's frame becomes a child of its owner's root widget, which is why place() has to
    // work with the owner's corner as origin.
    QWidget* parent = itsOwner ? itsOwner->root().widget() : &workspaceArea();
    ownFrame = itsOptions.transparent ? new OverlayFrame(*this, parent) : new Frame(*this, parent);
    rootView = ownFrame->makeView();
    if (itsOptions.transparent) {
        // A transparent window has one view for both. Other methods compare the two to tell that
        // there are no separate content view and title bar to arrange.
        contentView = rootView;
    } else {
        auto* widget = new ViewWidget(ownFrame);
        contentView = new ViewBody(widget, PlainViewClass);
        widget->show();
    }
    // It must be in the stack first, since bringToFront moves what it finds there. With an owner,
    // the owner's whole group comes forward too.
    stack().push_back(this);
    bringToFront(*this);
    place();
}

Frame& WindowBody::frame() const { return *ownFrame; }

WindowBody* WindowBody::around(const QWidget* widget) {
    // The top-level widget is still looked at before the search ends. An overlay's frame lies
    // inside its owner's, so the overlay is found first.
    for (; widget; widget = widget->isWindow() ? nullptr : widget->parentWidget())
        if (const auto* frame = dynamic_cast<const Frame*>(widget))
            return frame->window() && !frame->window()->isGone() ? frame->window() : nullptr;
    return nullptr;
}

// Returns a copy, so the list that a caller goes through doesn't change when the stack does.
std::vector<WindowBody*> WindowBody::all() { return stack(); }

// Asks the class and not the level, which can be set from outside.
bool WindowBody::isPalette() const { return levelOf(ownClass) == WindowLevel::Floating; }

bool WindowBody::isVisible() const {
    const auto* base = find<WindowBody>(Window(owner));
    // An owner that can't be found, is hidden or is collapsed hides this window too, though its
    // own shown stays true. Being collapsed itself doesn't count as hidden.
    return shown && (!owner || (base && base->isVisible() && !base->collapsed));
}

// Finds direct ones only; a sheet's own overlay belongs to the sheet. References rather than
// pointers let callers check after a handler whether each still exists.
std::vector<Window> WindowBody::attached() const {
    std::vector<Window> found;
    for (const WindowBody* other : stack())
        if (other->owner == id()) found.push_back(other->reference());
    return found;
}

bool WindowBody::takesInput() const {
    // A shown sheet blocks its window even when no modal loop runs. An overlay doesn't.
    for (const WindowBody* other : stack())
        if (other->owner == id() && other->shown && other->windowClass() != WindowClass::Overlay)
            return false;
    const WindowBody* modal = modalWindow();
    // The modal window's own group is let through here, since a sheet in it has already been ruled
    // on above.
    if (!modal || &baseOf(*this) == &baseOf(*modal)) return true;
    // What is in front of the modal window was opened for it.
    const auto place = [](const WindowBody& window) {
        return std::find(stack().begin(), stack().end(), &window);
    };
    return level >= WindowLevel::Modal && place(*this) < place(*modal);
}

Bounds WindowBody::bounds(WindowPart part) const {
    const QMargins margins = ownFrame->margins();
    Bounds bounds = contentBounds;
    if (part == WindowPart::Content) return bounds;
    bounds.left -= margins.left();
    bounds.right += margins.right();
    // Collapsed, the frame ends where the content would begin. contentBounds itself stays as it
    // was, so expanding brings back the old size.
    bounds.bottom = collapsed ? bounds.top : bounds.bottom + margins.bottom();
    // Must come before top is moved, as it counts from the content's top. With that at 100, a top
    // margin of 50 and a strip of 30, the title bar goes from 50 to 70.
    if (part == WindowPart::TitleBar) bounds.bottom = bounds.top - ownFrame->stripHeight;
    bounds.top -= margins.top();
    return bounds;
}

void WindowBody::place() {
    const Bounds outer = bounds(WindowPart::Structure);
    const auto* base = find<WindowBody>(Window(owner));
    // Bounds are in workspace coordinates, but a widget is placed relative to its parent. An
    // overlay at 130 whose owner's frame begins at 100 gets 30; a frame right in the workspace
    // keeps its numbers.
    const Bounds origin =
        base && ownFrame->parentWidget() != &workspaceArea() ? base->bounds(WindowPart::Structure) : Bounds{};
    rootView->setFrame(outer.offset(-origin.left, -origin.top).rect());
    if (contentView == rootView) return;
    const QMargins margins = ownFrame->margins();
    // Relative to the root view, so the margins alone give the corner. The strip below takes the
    // lowest part of the top margin, right above the content.
    contentView->setFrame({double(margins.left()), double(margins.top()), double(contentBounds.width()),
                           double(contentBounds.height())});
    if (auto* view = find<ViewBody>(View(strip)))
        view->setFrame({double(margins.left()), double(margins.top() - ownFrame->stripHeight),
                        double(contentBounds.width()), double(ownFrame->stripHeight)});
}

void WindowBody::setStrip(ViewBody& view, int height) {
    strip = view.id();
    // Set before place(), which reads it. contentBounds isn't touched, so the content keeps its
    // place on the screen as the strip comes or goes.
    ownFrame->stripHeight = height;
    view.reference().setVisible(height > 0);
    place();
}

void WindowBody::changeContent(Bounds wanted, std::uint32_t attributes, const Bounds* original) {
    const Window self = reference();
    Event changing(Events::WindowBoundsChanging);
    changing.set(Params::Window, self).set(Params::CurrentBounds, wanted);
    // While the user drags, this is the place where the drag began, if the caller gives it;
    // otherwise the place before this step.
    changing.set(Params::OriginalBounds, original ? *original : contentBounds);
    changing.set(Params::BoundsAttributes, attributes);
    send(changing, self);
    if (!self.exists()) return;
    changing.get(Params::CurrentBounds, wanted);

    const auto within = [](int size, double least, double most) {
        // std::clamp needs its lower limit not to exceed the upper. If largest is below smallest,
        // smallest wins: with 40 and 20 the size becomes 40.
        return std::clamp(size, int(least), std::max(int(least), int(most)));
    };
    // Left and top stay as wanted, so a size out of range is corrected at the right and bottom
    // edges.
    wanted.right = wanted.left + within(wanted.width(), smallest.width, largest.width);
    wanted.bottom = wanted.top + within(wanted.height(), smallest.height, largest.height);
    // Stored before place(), which works from it. If the limits or a handler have led back to the
    // old bounds, nothing moves and WindowBoundsChanged isn't sent.
    const Bounds old = std::exchange(contentBounds, wanted);
    if (old == wanted) return;
    place();
    if (!self.exists()) return;

    const int dx = wanted.left - old.left, dy = wanted.top - old.top;
    // Of the caller's attributes only the user's part is kept; the rest comes from the real
    // difference. A drag from left 10 to 20 at the same size gives UserDrag and OriginChanged.
    std::uint32_t what = attributes & (UserDrag | UserResize);
    if (dx || dy) what |= OriginChanged;
    if (wanted.width() != old.width() || wanted.height() != old.height()) what |= SizeChanged;
    // Sheets and overlays keep their place on the window.
    if (dx || dy)
        for (const Window other : attached())
            if (auto* body = find<WindowBody>(other)) {
                // Each goes through its own events and limits and takes its own attached windows
                // along. Its handlers may dispose of this window, hence the check.
                body->changeContent(body->contentBounds.offset(dx, dy));
                if (!self.exists()) return;
            }
    Event changed(Events::WindowBoundsChanged);
    // The member and not wanted, since a handler of an attached window may have changed the bounds
    // once more.
    changed.set(Params::Window, self).set(Params::CurrentBounds, contentBounds);
    changed.set(Params::OriginalBounds, old).set(Params::BoundsAttributes, what);
    send(changed, self);
}

void WindowBody::tell(EventKind what) {
    Event event(what);
    event.set(Params::Window, reference());
    send(event, reference());
}

void WindowBody::show() {
    if (shown) return;
    // Set first: isVisible() depends on it, and a handler that calls show() again then returns at
    // once.
    shown = true;
    showWorkspace();
    ownFrame->show();
    // Before the event, so the handlers of WindowShown find the activation settled.
    updateActivation();
    if (isGone()) return;
    tell(Events::WindowShown);
}

// Without their palette, questions would stand alone on the screen.
void WindowBody::cancelSheets() {
    for (const Window sheet : attached())
        if (sheet.sheetParent() && sheet.isLatentlyVisible())
            hitButton(sheet.cancelButton() ? sheet.cancelButton() : sheet.defaultButton());
}

void WindowBody::hide() {
    if (!shown) return;
    if (isPalette()) cancelSheets();
    // The buttons' handlers may have hidden or disposed of this palette already.
    if (isGone() || !shown) return;
    // Must precede updateActivation(), which would otherwise still find this window fit to be
    // active.
    shown = false;
    ownFrame->hide();
    endModalLoop(reference());
    updateActivation();
    if (isGone()) return;
    tell(Events::WindowHidden);
}

void WindowBody::setCollapsed(bool now) {
    if (collapsed == now || contentView == rootView) return;
    if (now && isPalette()) {  // nobody types into what can't be seen
        moveFocus(*this, {}, Window::FocusNone);
        if (isGone() || collapsed) return;
    }
    collapsed = now;
    contentView->widget()->setVisible(!now);
    // Listed once, so those told below are the ones that were attached when the collapse began,
    // less those that have gone since.
    const std::vector<Window> others = attached();
    for (const Window other : others)
        if (auto* body = find<WindowBody>(other); body && body->shown)
            body->root().widget()->setVisible(!now);
    place();
    const Window self = reference();
    const EventKind what = now ? Events::WindowCollapsed : Events::WindowExpanded;
    for (const Window other : others) {
        if (auto* body = find<WindowBody>(other)) body->tell(what);
        if (!self.exists()) return;
    }
    tell(what);
}

Bounds WindowBody::zoomed(const Bounds& usable) const {
    const QMargins margins = ownFrame->margins();
    if (isPalette())  // keeps its width
        return {contentBounds.left, usable.top + margins.top(), contentBounds.right,
                usable.bottom - margins.bottom()};
    // The room is for the frame, so the margins come off to leave the content.
    const Bounds room = roomBesidePalettes(usable);
    return {room.left + margins.left(), room.top + margins.top(), room.right - margins.right(),
            room.bottom - margins.bottom()};
}

Bounds WindowBody::roomBesidePalettes(const Bounds& usable) const {
    constexpr int near = 10;  // as far from an edge as a palette may stand that belongs there
    std::vector<std::pair<Bounds, bool>> palettes;  // and whether it is a bar
    for (const WindowBody* window : WindowBody::all()) {
        if (!window->isPalette() || !window->isVisible()) continue;
        const Bounds frame = window->bounds(WindowPart::Structure);
        // A bar is more than three times as wide as high: 600 by 40 is one, 200 by 300 isn't. A
        // collapsed palette is just a flat title bar and would pass for one, so it is left out.
        palettes.emplace_back(frame, !window->isCollapsed() && frame.width() > 3 * frame.height());
    }
    // From top to bottom, because each bar is measured against the room that those above it leave.
    // With usable.top at 20, bars from 22 to 60 and 64 to 90 move room.top to 61 and then to 91.
    std::ranges::sort(palettes, {}, [](const auto& palette) { return palette.first.top; });
    Bounds room = usable;
    for (const auto& [palette, isBar] : palettes)  // bars may stand one below the other
        if (isBar && palette.top - room.top < near) room.top = std::max(room.top, palette.bottom + 1);
    const int middle = (usable.left + usable.right) / 2;
    for (const auto& [palette, isBar] : palettes) {
        if (isBar) continue;
        const bool isNarrow = palette.width() < usable.width() / 3;
        // One that reaches up to the title bar in the right half narrows the room at any width and
        // at any distance from the edge.
        const bool hidesButtons = palette.top < room.top + ownFrame->margins().top() && palette.left > middle;
        if (isNarrow && palette.left - usable.left < near)
            room.left = std::max(room.left, palette.right + 1);
        else if (hidesButtons || (isNarrow && usable.right - palette.right < near))
            room.right = std::min(room.right, palette.left - 1);
    }
    // At the left a second one may stand beside the first, as long as half of the width remains.
    for (const auto& [palette, isBar] : palettes)
        if (!isBar && std::abs(palette.left - room.left) < near && palette.width() < usable.width() / 3 &&
            room.right - palette.right > usable.width() / 2)
            room.left = palette.right + 1;
    return room;
}

void WindowBody::zoom() {
    if (collapsed) return setCollapsed(false);
    // Worked out anew each time. If palettes have moved since the last zoom, the bounds differ, so
    // the window zooms again and beforeZoom takes the place it has now.
    const Bounds all = zoomed(Workspace::usableBounds());
    const bool isZoomed = contentBounds == all && !beforeZoom.empty();
    if (!isZoomed) beforeZoom = contentBounds;
    changeContent(isZoomed ? beforeZoom : all);
}

void WindowBody::close() {
    // Sent while the window still exists, so handlers can ask it things. One of them may dispose
    // of it, which the next line allows for.
    tell(Events::WindowClosed);
    if (!isGone()) disposeOf(*this);
}

Status WindowBody::standard(const Event& event) {
    // WindowClose leads to closing, while close() itself sends WindowClosed, so this doesn't call
    // itself again.
    if (event.is(Events::WindowClose)) {
        close();
        return NoError;
    }
    if (event.is(Events::WindowConstrain)) return reference().constrain(Window::Fit::Partial);
    return EventNotHandled;
}

void WindowBody::vanish() {
    // First, so that an updateActivation() while the attached windows go passes over this one.
    // They are looked up through the stack, which this window leaves afterwards.
    shown = false;
    ownFrame->hide();
    endModalLoop(reference());
    for (const Window other : attached()) other.dispose();
    std::erase(stack(), this);
    if (!rootView->isGone()) disposeOf(*rootView);
    updateActivation();
}

void hitButton(View button) {
    Event hit(Events::ControlHit);
    hit.set(Params::View, button).set(Params::Part, 1);
    send(hit, button);
}

WindowBody::~WindowBody() {
    // The frame may have gone before. If it outlives the body, it must not keep pointing to it;
    // around() then gets null from it.
    if (ownFrame) ownFrame->forgetWindow();
}

void bringToFront(WindowBody& window) {
    WindowBody& base = baseOf(window);
    const std::vector<WindowBody*> group = liftOut(base);
    // The front of its own level: behind windows of higher levels, before those of the same. With
    // palette P and documents A and B, bringing B forward gives P, B, A. The active window changes
    // only with updateActivation().
    const auto place = std::find_if(stack().begin(), stack().end(), [&](const WindowBody* other) {
        return baseOf(*other).level <= base.level;
    });
    stack().insert(place, group.begin(), group.end());
    applyOrder();
}

WindowBody* activeWindow() { return find<WindowBody>(Window(activeId)); }

void updateActivation() {
    static bool updating = false;
    if (updating) return;  // a handler below changes the order again: the loop sees it
    updating = true;
    struct Reset {
        ~Reset() { updating = false; }
    } reset;
    const std::uint64_t before = activeId;
    // Handlers may reorder windows again and again, so the number of rounds is limited. Usually
    // the second round finds the front window already active and ends.
    for (int tries = 0; tries < 8; tries++) {
        const auto front =
            std::find_if(stack().begin(), stack().end(), [](const WindowBody* w) { return canBeActive(*w); });
        const std::uint64_t next = front == stack().end() ? 0 : (*front)->id();
        if (next == activeId) break;
        const std::uint64_t old = std::exchange(activeId, next);
        if (auto* window = find<WindowBody>(Window(old))) {
            window->active = false;
            window->root().widget()->update();
            window->tell(Events::WindowDeactivated);
        }
        // Looked up after the old window was told, since its handler may have disposed of the next
        // one. The next round then chooses another.
        if (auto* window = find<WindowBody>(Window(next)); window && next == activeId) {
            window->active = true;
            window->root().widget()->update();
            window->tell(Events::WindowActivated);
        }
    }
    // A window that has gone or been hidden can't keep the keys. They return to the active window,
    // or to a visible modal palette.
    if (const auto* window = find<WindowBody>(Window(userFocusId));
        userFocusId && (!window || !window->isVisible()))
        Window::setUserFocus({});
    // Compared with the start, so going from A to B and back to A counts as no change.
    if (activeId != before) showGuestFocus();
}

ObjectBody* focusedBody() {
    auto* window = find<WindowBody>(Window::userFocus());
    if (!window) return nullptr;
    if (auto* view = find<ViewBody>(View(window->focus))) return view;
    // With no view in focus, the window itself stands for it.
    return window;
}

ObjectBody* documentAfter(const ObjectBody& last) {
    const auto* window = dynamic_cast<const WindowBody*>(&last);
    // Past this point last is either a palette or the body that userFocusBody() gives. From
    // anything else there is no way on to the document.
    if (!window && &last != &userFocusBody()) return nullptr;
    if (window && !window->isPalette()) return nullptr;
    auto* document = find<WindowBody>(Window::activeDocument());
    return document && document->takesInput() ? document : nullptr;
}

}  // namespace Platform::Internal

namespace Platform {

Window Window::userFocus() {
    if (const auto* window = Internal::find<Internal::WindowBody>(Window(Internal::userFocusId)))
        return window->reference();
    const Internal::WindowBody* active = Internal::activeWindow();
    return active ? active->reference() : Window();
}

Status Window::setUserFocus(Window window) {
    if (window && !window.exists()) return InvalidWindow;
    // What has dropped down from a control keeps the keys until it closes.
    const Internal::WindowBody* const modal = Internal::modalWindow();
    if (!window && modal && modal->isPalette() && modal->isVisible()) window = modal->reference();
    const Window old = userFocus();
    // The active window is stored as 0. If 7 is active and asked for, the focus later moves along
    // when 9 becomes active; a window stored by its id keeps it.
    Internal::userFocusId = window.id() == Internal::activeId ? 0 : window.id();
    const Window now = userFocus();
    if (old == now) return NoError;
    // A palette's field commits when the keys go elsewhere; a document or dialog keeps its place for later.
    if (auto* body = Internal::find<Internal::WindowBody>(old); body && body->isPalette() && body->focus)
        Internal::moveFocus(*body, {}, FocusNone);
    // Asked anew, because taking the focus from the palette may have run handlers that moved it.
    if (const auto* body = Internal::find<Internal::WindowBody>(userFocus())) Internal::showFocus(*body);
    Internal::showGuestFocus();
    return NoError;
}

}  // namespace Platform
