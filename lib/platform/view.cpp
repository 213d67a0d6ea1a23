/*
 * Carries out the calls on View handles with Qt widgets. A handle holds an id; the calls look up
 * its ViewBody through bodyOf and work on that body's widget, so a handle whose view is gone ends
 * in an error status or a fallback value. Parent, stacking order and visibility are read from the
 * Qt widget tree and not kept a second time. Sending events or leaving the focus can run handlers
 * that dispose of views, so bodies are looked up again afterwards. Moves within the tree go
 * through moveTo.
 */
#include "platform/view.h"

#include <cmath>

#include "platform/eventkinds.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/focus.h"
#include "platform/internal/view.h"
#include "platform/internal/window.h"

namespace Platform {

using Internal::ViewBody;

namespace {

// Null off the main thread as well as for an id without a ViewBody, so the callers' null checks
// cover both.
ViewBody* bodyOf(View view) { return Internal::onMainThread() ? Internal::find<ViewBody>(view) : nullptr; }

// Widens to the whole pixels that the rectangle touches: x 1.5 with width 2 reaches from 1.5 to
// 3.5 and becomes 1 to 4, so that pixels covered in part are redrawn too.
QRect around(const Rect& r) { return QRectF(r.x, r.y, r.width, r.height).toAlignedRect(); }

// The upper left corner of a view in the workspace.
Point originOf(const ViewBody& body) {
    const QWidget& widget = *body.widget();
    // The top-level Qt widget stands for the workspace: a position inside it is a position in the
    // workspace.
    const QPoint at = widget.mapTo(widget.window(), QPoint(0, 0));
    return {double(at.x()), double(at.y())};
}

// The origin of a coordinate system, itself in workspace coordinates, so that the difference of
// two origins leads from one system to the other. Window means the corner of the root view; for a
// view outside any window it falls back to (0, 0), like Workspace.
Point originOf(const ViewBody& body, Coordinates coordinates) {
    switch (coordinates) {
        case Coordinates::View:
            return originOf(body);
        case Coordinates::Window:
            if (const Internal::WindowBody* window = body.window()) return originOf(window->root());
            break;
        case Coordinates::Workspace:
            break;
    }
    return {0, 0};
}

// The parent hears of the change, not the child. Called after moveTo, so that its handlers find
// the tree as it is now.
void sendSubviewEvent(EventKind kind, const ViewBody& parent, View child) {
    Event event(kind);
    event.set(Params::View, parent.reference()).set(Params::Subview, child);
    send(event, parent.reference());
}

// Qt's setParent hides the widget and moves it to (0, 0), so frame and visibility are read before
// and put back after. isHidden is asked because it tells the view's own state: a view that is only
// unseen because its parent is hidden must not come out hidden.
void moveTo(ViewBody& view, QWidget& parent) {
    QWidget& widget = *view.widget();
    const bool shown = !widget.isHidden();
    const Rect frame = view.frame();
    widget.setParent(&parent);
    view.setFrame(frame);
    widget.setVisible(shown);
}

}  // namespace

Status View::create(const std::string& classId, View& view) {
    Object object;
    if (const Status status = createObject(classId, object)) return status;
    // The class may be registered and still make something other than a view; that object is
    // disposed of, and the caller's view stays untouched, as on any failure.
    if (!bodyOf(View(object))) {
        object.dispose();
        return ClassNotFound;
    }
    view = View(object);
    return NoError;
}

Window View::window() const {
    const ViewBody* body = bodyOf(*this);
    const Internal::WindowBody* window = body ? body->window() : nullptr;
    return window ? window->reference() : Window();
}

View View::parent() const {
    const ViewBody* body = bodyOf(*this);
    const ViewBody* parent = body ? ViewBody::around(body->widget()->parentWidget()) : nullptr;
    return parent ? parent->reference() : View();
}

// Hands out handles and not bodies, so the caller may change the tree while going through the
// list.
std::vector<View> View::subviews() const {
    std::vector<View> found;
    if (const ViewBody* body = bodyOf(*this))
        for (const ViewBody* view : body->subviews()) found.push_back(view->reference());
    return found;
}

Status View::addSubview(View view) const {
    ViewBody *body = bodyOf(*this), *child = bodyOf(view);
    if (!body || !child) return InvalidControl;
    // A view can't go into itself or into something inside it, as that would close the tree to a
    // ring.
    if (child->widget() == body->widget() || child->widget()->isAncestorOf(body->widget()))
        return BadParameter;
    // The old parent hears of the removal before the new one hears of the addition. Adding a view
    // to the parent that it already has therefore sends both events and brings it to the front.
    view.removeFromParent();
    // Its handlers may have disposed of either.
    body = bodyOf(*this);
    child = bodyOf(view);
    if (!body || !child) return InvalidControl;
    moveTo(*child, *body->widget());
    sendSubviewEvent(Events::ControlSubviewAdded, *body, view);
    return NoError;
}

// The view is not disposed of but parked under a widget outside the windows, where it can be
// picked up again. Without a parent there is nothing to do, which counts as success and sends no
// event.
Status View::removeFromParent() const {
    ViewBody* body = bodyOf(*this);
    if (!body) return InvalidControl;
    const View before = parent();
    if (!before) return NoError;
    if (Internal::WindowBody* window = body->window()) {
        // The focus has to leave while the view still belongs to this window. The view may be gone
        // afterwards, hence the second lookup.
        Internal::leaveFocus(*window, id());
        body = bodyOf(*this);
        if (!body) return InvalidControl;
    }
    moveTo(*body, Internal::outsideWindows());
    // The old parent was kept as a handle, since it may be gone too; then nobody is told.
    if (const ViewBody* old = bodyOf(before)) sendSubviewEvent(Events::ControlSubviewRemoved, *old, *this);
    return NoError;
}

Status View::placeInFrontOf(View sibling) const {
    const ViewBody *body = bodyOf(*this), *other = bodyOf(sibling);
    // Only an empty sibling means the very front. A handle whose view is gone is an error, so that
    // it can't raise the view by mistake.
    if (!body || (sibling && !other)) return InvalidControl;
    QWidget* widget = body->widget();
    if (!other) {
        widget->raise();
        return NoError;
    }
    if (other->widget()->parentWidget() != widget->parentWidget()) return BadParameter;
    Internal::placeInTabOrder(*other->widget(), *widget);
    // Qt can only put a widget below another: so below the next one in front of the sibling.
    bool passed = false;
    // Qt lists children from back to front. With A, B, C, placing A in front of B skips A, passes
    // B and puts A under C: B, A, C. In front of C nothing follows, so the loop runs out and raise
    // gives B, C, A.
    for (QObject* child : widget->parentWidget()->children()) {
        auto* next = qobject_cast<QWidget*>(child);
        if (!next || next == widget) continue;
        if (passed) {
            widget->stackUnder(next);
            return NoError;
        }
        passed = next == other->widget();
    }
    widget->raise();
    return NoError;
}

// Changes the Tab order alone and leaves the stacking as it is; both views need the same parent.
Status View::followInTabOrder(View sibling) const {
    const ViewBody *body = bodyOf(*this), *other = bodyOf(sibling);
    if (!body || !other) return InvalidControl;
    if (other->widget()->parentWidget() != body->widget()->parentWidget()) return BadParameter;
    Internal::placeInTabOrder(*other->widget(), *body->widget());
    return NoError;
}

// Here stackUnder does the work directly. Unlike placeInFrontOf, this leaves the Tab order alone.
Status View::placeBehind(View sibling) const {
    const ViewBody *body = bodyOf(*this), *other = bodyOf(sibling);
    if (!body || (sibling && !other)) return InvalidControl;
    if (!other) {
        body->widget()->lower();
        return NoError;
    }
    if (other->widget()->parentWidget() != body->widget()->parentWidget()) return BadParameter;
    body->widget()->stackUnder(other->widget());
    return NoError;
}

Rect View::frame() const {
    const ViewBody* body = bodyOf(*this);
    return body ? body->frame() : Rect{};
}

Rect View::bounds() const {
    const Rect r = frame();
    return {0, 0, r.width, r.height};
}

Status View::setFrame(const Rect& frame) const {
    ViewBody* body = bodyOf(*this);
    if (!body) return InvalidControl;
    body->setFrame(frame);
    return NoError;
}

Status View::moveBy(double dx, double dy) const { return setFrame(frame().offset(dx, dy)); }

// Goes by way of the workspace. From a view at (100, 50) to one at (30, 20), the point (5, 5)
// becomes (105, 55) and then (75, 35). A handle without a body counts as the workspace, whose
// origin needs no shift.
Point View::convert(Point p, View from, View to) {
    const ViewBody *source = bodyOf(from), *target = bodyOf(to);
    if (source) p = p + (originOf(*source) - Point{0, 0});
    if (target) p = p - (originOf(*target) - Point{0, 0});
    return p;
}

// With the view at (110, 80) and its window's root at (100, 50), (5, 5) in the view is shifted by
// (10, 30) to (15, 35) in the window. Without a body the point comes back unchanged.
Point View::convert(Point p, Coordinates from, Coordinates to) const {
    const ViewBody* body = bodyOf(*this);
    return body ? p + (originOf(*body, from) - originOf(*body, to)) : p;
}

Rect View::convert(const Rect& r, Coordinates from, Coordinates to) const {
    const Point corner = convert(Point{r.x, r.y}, from, to);
    return {corner.x, corner.y, r.width, r.height};
}

// The widget is asked only up to the root view, and the window answers for itself. A view outside
// any window is not visible, whatever its own state.
bool View::isVisible() const {
    const ViewBody* body = bodyOf(*this);
    const Internal::WindowBody* window = body ? body->window() : nullptr;
    return window && window->reference().isVisible() && body->widget()->isVisibleTo(window->root().widget());
}

bool View::isLatentlyVisible() const {
    const ViewBody* body = bodyOf(*this);
    return body && !body->widget()->isHidden();
}

Status View::setVisible(bool visible) const {
    ViewBody* body = bodyOf(*this);
    if (!body) return InvalidControl;
    if (!visible)
        if (Internal::WindowBody* window = body->window()) Internal::leaveFocus(*window, id());
    // The view may have ended while it left the focus; then nothing is left to hide, and the call
    // still succeeds.
    if ((body = bodyOf(*this))) body->widget()->setVisible(visible);
    return NoError;
}

Status View::invalidate() const {
    ViewBody* body = bodyOf(*this);
    if (!body) return InvalidControl;
    body->markDirty(body->widget()->rect());
    return NoError;
}

Status View::invalidate(const Rect& part) const {
    ViewBody* body = bodyOf(*this);
    if (!body) return InvalidControl;
    body->markDirty(around(part));
    return NoError;
}

Status View::draw() const {
    ViewBody* body = bodyOf(*this);
    if (!body) return InvalidControl;
    body->markDirty(body->widget()->rect());
    body->widget()->repaint();
    return NoError;
}

Status View::draw(const Rect& part) const {
    ViewBody* body = bodyOf(*this);
    if (!body) return InvalidControl;
    body->markDirty(around(part));
    body->widget()->repaint(around(part));
    return NoError;
}

Status View::scrollPixels(const Rect& part, double dx, double dy) const {
    const ViewBody* body = bodyOf(*this);
    if (!body) return InvalidControl;
    // The view counts as opaque only if it answers with NoError and the bounds of its region
    // contain its own. It is asked on each scroll, as the answer may change.
    Event region(Events::ControlGetPartRegion);
    region.set(Params::View, *this).set(Params::Part, OpaquePart);
    const bool opaque =
        send(region, *this) == NoError && region.valueOr(Params::DrawArea, {}).bounds().contains(bounds());
    // The handler that was just asked may have disposed of the view.
    body = bodyOf(*this);
    if (!body) return InvalidControl;
    QWidget& widget = *body->widget();
    widget.setAttribute(Qt::WA_OpaquePaintEvent, opaque);
    // Qt moves whole pixels of whole rectangles only.
    if (dx == std::floor(dx) && dy == std::floor(dy))
        widget.scroll(int(dx), int(dy), around(part) & widget.rect());
    else
        widget.update(around(part));
    return NoError;
}

std::uint64_t View::addTrackingArea() const {
    ViewBody* body = bodyOf(*this);
    return body ? body->addTrackingArea({}) : 0;
}

std::uint64_t View::addTrackingArea(const Rect& part) const {
    ViewBody* body = bodyOf(*this);
    return body ? body->addTrackingArea(part) : 0;
}

Status View::removeTrackingArea(std::uint64_t area) const {
    ViewBody* body = bodyOf(*this);
    if (!body) return InvalidControl;
    // Tells an unknown area from a missing view, which gives InvalidControl.
    return body->removeTrackingArea(area) ? NoError : BadParameter;
}

ControlId View::controlId() const {
    const ViewBody* body = bodyOf(*this);
    return body ? body->controlId : ControlId{};
}

Status View::setControlId(ControlId id) const {
    ViewBody* body = bodyOf(*this);
    if (!body) return InvalidControl;
    body->controlId = id;
    return NoError;
}

// Walks outwards, so one disabled parent disables all inside it without touching their own states,
// which count again once it is enabled. With no body the loop doesn't run, and exists gives the
// answer.
bool View::isEnabled() const {
    for (const ViewBody* body = bodyOf(*this); body; body = ViewBody::around(body->widget()->parentWidget()))
        if (!body->isEnabled()) return false;
    return exists();
}

Status View::setEnabled(bool enabled) const {
    ViewBody* body = bodyOf(*this);
    if (!body) return InvalidControl;
    // setStates takes both states. The other one comes from the body, which knows the view's own;
    // View::isActive would write a parent's state into this view.
    body->setStates(enabled, body->isActive());
    return NoError;
}

bool View::isActive() const {
    for (const ViewBody* body = bodyOf(*this); body; body = ViewBody::around(body->widget()->parentWidget()))
        if (!body->isActive()) return false;
    return exists();
}

Status View::setActive(bool active) const {
    ViewBody* body = bodyOf(*this);
    if (!body) return InvalidControl;
    body->setStates(body->isEnabled(), active);
    return NoError;
}

View::Layout View::layout() const {
    const ViewBody* body = bodyOf(*this);
    return body ? body->layout : Layout{};
}

// Only stores the edges; the frame stays as it is.
Status View::setLayout(Layout layout) const {
    ViewBody* body = bodyOf(*this);
    if (!body) return InvalidControl;
    body->layout = layout;
    return NoError;
}

}  // namespace Platform
