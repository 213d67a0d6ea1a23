/*
 * Carries out the calls on Window handles by looking up the WindowBody behind the id. Changes run
 * inside with, which holds on to the body while handlers may dispose of the window.
 * WindowBody::all gives the shared list of windows, whose start is taken as the front by searches
 * and hit tests. Calls that alter level or order let updateActivation work out afterwards who is
 * active. A sheet is a window whose owner field names the window that it hangs on.
 */
#include "platform/window.h"

#include <algorithm>

#include "platform/eventkinds.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/focus.h"
#include "platform/internal/frame.h"
#include "platform/internal/workspace.h"
#include "platform/workspace.h"

namespace Platform {

using Internal::WindowBody;

namespace {

// Null off the main thread too, so with answers InvalidWindow there.
WindowBody* bodyOf(Window window) {
    return Internal::onMainThread() ? Internal::find<WindowBody>(window) : nullptr;
}

// Calls the function with the window's body, when there is one, and keeps it in memory meanwhile.
template <class Function>
Status with(Window window, Function&& function) {
    WindowBody* body = bodyOf(window);
    if (!body) return InvalidWindow;
    const Internal::Route route(body);
    const Internal::Running running(route);
    function(*body);
    // Says that the window was there at the start, not that it still is: the function may have
    // disposed of it.
    return NoError;
}

// The last argument picks the field, defaultButton or cancelButton. Only the id is stored, so the
// window doesn't own the button or keep it alive. A button has to be in this window already; an
// empty one clears the field.
Status setButton(Window window, View button, std::uint64_t WindowBody::*place) {
    if (button && button.window() != window) return InvalidControl;
    return with(window, [&](WindowBody& body) {
        body.*place = button.id();
        body.root().widget()->update();
    });
}

// Compares a view before those inside it and takes the first match, so among views with the same
// id the one further back wins over its sibling. The view that the search starts from is not
// compared.
View findView(const Internal::ViewBody& in, ControlId id) {
    for (const Internal::ViewBody* view : in.subviews()) {
        if (view->controlId == id) return view->reference();
        if (const View inner = findView(*view, id)) return inner;
    }
    return {};
}

}  // namespace

Window Window::create(WindowClass windowClass, const WindowOptions& options, const Bounds& content) {
    if (!Internal::onMainThread()) return {};
    // The handle is merely the id of the new body, so dropping it doesn't end the window. The null
    // says that it has no owner.
    return (new WindowBody(windowClass, options, content, nullptr))->reference();
}

// Lies over the owner's content as it is placed at this moment. As it ignores clicks, Window::at
// looks through it to the windows behind.
Window Window::createOverlay(Window owner) {
    WindowBody* body = bodyOf(owner);
    if (!body) return {};
    WindowOptions options;
    options.titleBar = false;
    options.ignoresClicks = options.transparent = true;
    return (new WindowBody(WindowClass::Overlay, options, body->bounds(WindowPart::Content), body))
        ->reference();
}

Window Window::first() {
    const auto all = WindowBody::all();
    return all.empty() ? Window() : all.front()->reference();
}

// Looks for its own place in a fresh list each time, so a walk with first and next follows the
// order of that moment. A window that is gone has no next.
Window Window::next() const {
    const auto all = WindowBody::all();
    auto at =
        std::find_if(all.begin(), all.end(), [this](const WindowBody* body) { return body->id() == id(); });
    // The order matters: at is moved on only after it is known not to be the end.
    return at == all.end() || ++at == all.end() ? Window() : (*at)->reference();
}

Window Window::firstOfClass(WindowClass windowClass, bool visibleOnly) {
    for (const WindowBody* body : WindowBody::all())
        if (body->windowClass() == windowClass && (body->isVisible() || !visibleOnly))
            return body->reference();
    return {};
}

Window Window::activeDocument() { return firstOfClass(WindowClass::Document); }

// The menu bar goes first, since it covers windows that reach under it; it gives a part but no
// window. A point that hits nothing gives an empty window and Nowhere.
Window Window::at(Point where, HitPart* part) {
    HitPart found = HitPart::Nowhere;
    Window window;
    if (Workspace::isMenuBarVisible() && Workspace::bounds().contains(where) &&
        where.y < Workspace::usableBounds().top)
        found = HitPart::MenuBar;
    else
        for (const WindowBody* body : WindowBody::all()) {
            if (!body->isVisible() || body->options().ignoresClicks) continue;
            const Bounds frame = body->bounds(WindowPart::Structure);
            if (!frame.contains(where)) continue;
            window = body->reference();
            using Part = Internal::Frame::Part;
            // The frame wants the point relative to its own corner: (130, 95) over a frame at
            // (100, 80) is asked as (30, 15).
            switch (body->frame().partAt(QPoint(int(where.x) - frame.left, int(where.y) - frame.top))) {
                // Inside the bounds but on no part of the frame, so it has to be the content.
                case Part::None:
                    found = HitPart::Content;
                    break;
                case Part::Title:
                    found = HitPart::TitleBar;
                    break;
                case Part::Close:
                    found = HitPart::Close;
                    break;
                case Part::Collapse:
                case Part::Zoom:
                    found = HitPart::Structure;
                    break;
                // What remains are the parts for resizing, which callers needn't tell apart.
                default:
                    found = HitPart::Resize;
            }
            // Leaves the loop, not the switch: this window hides those behind it.
            break;
        }
    if (part) *part = found;
    return window;
}

WindowClass Window::windowClass() const {
    const WindowBody* body = bodyOf(*this);
    return body ? body->windowClass() : WindowClass::Plain;
}

WindowLevel Window::level() const {
    const WindowBody* body = bodyOf(*this);
    return body ? body->level : WindowLevel::Document;
}

// Setting the level alone doesn't reorder anything, so the window is brought to the front again
// with its new level.
Status Window::setLevel(WindowLevel level) const {
    return with(*this, [&](WindowBody& body) {
        body.level = level;
        Internal::bringToFront(body);
        Internal::updateActivation();
    });
}

bool Window::isVisible() const {
    const WindowBody* body = bodyOf(*this);
    return body && body->isVisible();
}

bool Window::isLatentlyVisible() const {
    const WindowBody* body = bodyOf(*this);
    return body && body->shown;
}

Status Window::show() const {
    return with(*this, [](WindowBody& body) { body.show(); });
}

Status Window::hide() const {
    return with(*this, [](WindowBody& body) { body.hide(); });
}

// The focus is dropped before the order changes, while the earlier document is still active; a
// palette or an already active window skips this. Since handlers may run then and during
// activation, the body is looked up again and the window's existence checked before it gets the
// focus.
Status Window::select() const {
    // What was typed into a palette counts for the document that was in front.
    if (const WindowBody* body = bodyOf(*this); body && !body->isPalette() && !body->active) setUserFocus({});
    return with(*this, [this](WindowBody& body) {
        Internal::bringToFront(body);
        Internal::updateActivation();
        // With a sheet on it, the keys are the sheet's.
        if (exists() && isVisible() && !body.isPalette()) setUserFocus(body.takesInput() ? *this : Window());
    });
}

// Like select, but without its focus calls.
Status Window::bringToFront() const {
    return with(*this, [](WindowBody& body) {
        Internal::bringToFront(body);
        Internal::updateActivation();
    });
}

// Several windows can be active at once: visible palettes and independent windows count beside the
// one that is marked active.
bool Window::isActive() const {
    const WindowBody* body = bodyOf(*this);
    return body && (body->active || (body->isVisible() && (body->isPalette() || body->independent)));
}

Status Window::setIndependentActivation(bool independent) const {
    return with(*this, [=](WindowBody& body) {
        body.independent = independent;
        Internal::updateActivation();
    });
}

// Only sends the event and returns its result; nothing is hidden or disposed of here.
Status Window::close() const {
    if (!exists()) return InvalidWindow;
    Event event(Events::WindowClose);
    event.set(Params::Window, *this);
    return send(event, *this);
}

Bounds Window::bounds(WindowPart part) const {
    const WindowBody* body = bodyOf(*this);
    return body ? body->bounds(part) : Bounds{};
}

// The body is changed by its content, so bounds of the whole frame are first reduced by the
// margins. With margins of 1 and 22 at the top, a frame from (100, 100) to (302, 223) gives
// content from (101, 122) to (301, 222). The title bar can't be set by itself.
Status Window::setBounds(WindowPart part, const Bounds& bounds) const {
    if (part == WindowPart::TitleBar) return BadParameter;
    return with(*this, [&](WindowBody& body) {
        Bounds content = bounds;
        if (part == WindowPart::Structure) {
            const QMargins margins = body.frame().margins();
            content = {bounds.left + margins.left(), bounds.top + margins.top(),
                       bounds.right - margins.right(), bounds.bottom - margins.bottom()};
            // A collapsed window that only moves keeps the height that it will have again.
            if (body.isCollapsed() && bounds.height() == body.bounds(part).height())
                content.bottom = content.top + body.bounds(WindowPart::Content).height();
        }
        body.changeContent(content);
    });
}

// Places the corner of the content, not of the frame. For a missing window the bounds are empty,
// and setBounds reports the error.
Status Window::move(int left, int top) const {
    const Bounds now = bounds(WindowPart::Content);
    return setBounds(WindowPart::Content, now.offset(left - now.left, top - now.top));
}

Status Window::resize(int width, int height) const {
    const Bounds now = bounds(WindowPart::Content);
    return setBounds(WindowPart::Content, {now.left, now.top, now.left + width, now.top + height});
}

Status Window::setSizeLimits(Size smallest, Size largest) const {
    return with(*this, [&](WindowBody& body) {
        body.smallest = smallest;
        body.largest = largest;
        // The present bounds are set once more after the limits, so that these count now and not
        // just at the next change.
        body.changeContent(body.bounds(WindowPart::Content));
    });
}

Status Window::constrain(Fit fit) const {
    if (!exists()) return InvalidWindow;
    const Bounds frame = bounds(WindowPart::Structure), usable = Workspace::usableBounds();
    // How much of the frame has to lie inside, from its upper left corner on or from any side.
    const int width = fit == Fit::Whole ? frame.width() : std::min(frame.width(), 60);
    // At least 20 pixels are asked for, even if the title bar is lower than that.
    const int height =
        fit == Fit::Whole ? frame.height() : std::max(20, bounds(WindowPart::TitleBar).height());
    // The shift along one axis that brings the needed length inside. With 60 needed between 0 and
    // 1000, a frame from -300 to -20 moves by 80 and ends at 60; one that starts at 980 moves by
    // -40 to 940. Zero means that it fits.
    const auto moved = [](int low, int high, int need, int from, int to) {
        if (high - need < from) return from + need - high;  // first what can't be reached on the far side …
        return low + need > to ? to - need - low : 0;
    };
    int dx = moved(frame.left, frame.right, width, usable.left, usable.right);
    // Downwards the upper edge counts, where the title bar is: with the usable area ending at 800,
    // a top of 790 and 22 needed, the frame moves up by 12.
    int dy = frame.top + height > usable.bottom ? usable.bottom - height - frame.top : 0;
    // A frame wider than the usable area can't fit, so its left edge wins. One 1200 wide at 50, in
    // an area from 0 to 1000, was to move by -250; now it moves by -50 and starts at 0.
    if (fit == Fit::Whole && frame.left + dx < usable.left) dx = usable.left - frame.left;
    if (frame.top + dy < usable.top)
        dy = usable.top - frame.top;  // … but the title bar is reached in any case
    if (!dx && !dy) return NoError;
    return setBounds(WindowPart::Structure, frame.offset(dx, dy));
}

bool Window::isCollapsed() const {
    const WindowBody* body = bodyOf(*this);
    return body && body->isCollapsed();
}

Status Window::setCollapsed(bool collapsed) const {
    return with(*this, [=](WindowBody& body) { body.setCollapsed(collapsed); });
}

std::wstring Window::title() const {
    const WindowBody* body = bodyOf(*this);
    return body ? body->title.toStdWString() : std::wstring();
}

Status Window::setTitle(const std::wstring& title) const {
    return with(*this, [&](WindowBody& body) {
        body.title = QString::fromStdWString(title);
        // The title is just a field of the body; this redraw brings it to the screen.
        body.root().widget()->update();
    });
}

bool Window::isModified() const {
    const WindowBody* body = bodyOf(*this);
    return body && body->modified;
}

Status Window::setModified(bool modified) const {
    return with(*this, [=](WindowBody& body) {
        body.modified = modified;
        body.root().widget()->update();
    });
}

Status Window::setProxyFile(const std::filesystem::path& file) const {
    return with(*this, [&](WindowBody& body) { body.proxyFile = QString::fromStdString(file.string()); });
}

View Window::rootView() const {
    const WindowBody* body = bodyOf(*this);
    return body ? body->root().reference() : View();
}

View Window::contentView() const {
    const WindowBody* body = bodyOf(*this);
    return body ? body->content().reference() : View();
}

// Starts at the root view, so views outside the content are found too.
View Window::findControl(ControlId id) const {
    const WindowBody* body = bodyOf(*this);
    return body ? findView(body->root(), id) : View();
}

View Window::defaultButton() const {
    const WindowBody* body = bodyOf(*this);
    return body ? View(body->defaultButton) : View();
}

Status Window::setDefaultButton(View button) const {
    const Status status = setButton(*this, button, &WindowBody::defaultButton);
    // Comes after setButton, so that it works with the new button. The status stays that of
    // setButton.
    if (WindowBody* body = bodyOf(*this)) Internal::showReturnButton(*body);
    return status;
}

View Window::cancelButton() const {
    const WindowBody* body = bodyOf(*this);
    return body ? View(body->cancelButton) : View();
}

Status Window::setCancelButton(View button) const {
    return setButton(*this, button, &WindowBody::cancelButton);
}

Status Window::showSheet(Window parent) const {
    parent.setCollapsed(false);  // on a mere title bar nobody would see it, and it would have no keys
    WindowBody *body = bodyOf(*this), *owner = bodyOf(parent);
    if (!body || !owner || body == owner) return InvalidWindow;
    // Follows the owners upwards. If B hangs on A, showing A as a sheet of B would meet A here;
    // the owners would form a ring.
    for (const WindowBody* at = owner; at; at = Internal::find<WindowBody>(Window(at->owner)))
        if (at == body) return BadParameter;
    // Where there is a sheet already, the new one hangs on that: it is to be answered first.
    for (const WindowBody* other : WindowBody::all())
        if (other != body && other->owner == parent.id() && other->isVisible() &&
            other->reference().sheetParent())
            return showSheet(other->reference());
    // Centres the sheet and puts its top at the top of the content: a frame 400 wide over content
    // 600 wide at 100 starts at 200. The constrain that follows may shift it again to keep it on
    // the screen.
    const Bounds under = owner->bounds(WindowPart::Content), frame = bounds(WindowPart::Structure);
    const int left = under.left + (under.width() - frame.width()) / 2;
    setBounds(WindowPart::Structure, frame.offset(left - frame.left, under.top - frame.top));
    constrain(Fit::Whole);
    // Moving may have run handlers, so both windows are checked before they are tied together.
    if (!exists() || !parent.exists()) return InvalidWindow;
    // Set before the sheet is shown, so that showing and selecting already find it tied to its
    // parent. The parent comes forward first, and select then puts the sheet in front of it.
    body->owner = parent.id();
    Internal::bringToFront(*owner);
    if (show() || select()) return InvalidWindow;
    // After select, which gives the focus to the window as a whole; the first field takes it from
    // there.
    return with(*this, [](WindowBody& sheet) { Internal::startInFirstField(sheet); });
}

Status Window::hideSheet() const {
    return with(*this, [this](WindowBody& body) {
        // Hidden while still tied to its parent, so handlers can ask for sheetParent. The tie is
        // cut only if they left the window alive, and activation is worked out last, without the
        // tie.
        body.hide();
        if (exists()) body.owner = 0;
        Internal::updateActivation();
    });
}

// An overlay has an owner too but is no sheet, so it gives an empty window.
Window Window::sheetParent() const {
    const WindowBody* body = bodyOf(*this);
    return body && body->windowClass() != WindowClass::Overlay ? Window(body->owner) : Window();
}

}  // namespace Platform
