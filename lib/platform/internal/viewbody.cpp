/*
 * Keeps a table from widgets to view bodies and answers from it and the widget tree which view a
 * widget is, what it lies in and what it contains. A view has two frames: the exact one asked for
 * and the whole points its widget got. Changes by setFrame and by Qt's layouts meet in
 * frameMayHaveChanged, which moves the subviews and then tells the handlers. For painting, the
 * widget's paint event becomes a draw event, and handlers or the widget's own look draw into its
 * context.
 */
#include <cmath>
#include <unordered_map>

#include "platform/eventkinds.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/focus.h"
#include "platform/internal/painting.h"
#include "platform/internal/view.h"
#include "platform/internal/window.h"

// Where views live: their widgets, places and pictures. What the mouse does to them is in viewinput.cpp.
namespace Platform::Internal {
namespace {

auto& viewsOfWidgets() {
    // Never deleted, so that a body destroyed while the program ends can still take itself out.
    static auto& all = *new std::unordered_map<const QWidget*, ViewBody*>;
    return all;
}

QRect wholePoints(const Rect& r) {
    const auto round = [](double x) { return static_cast<int>(std::lround(std::clamp(x, -1e6, 1e6))); };
    // Rounds the edges and not the size, so that neighbours still meet: 20.4 wide from 10.4 ends
    // at 30.8 and becomes 10 to 31, where a neighbour from 30.8 begins.
    const int left = round(r.x), top = round(r.y);
    return {left, top, std::max(0, round(r.right()) - left), std::max(0, round(r.bottom()) - top)};
}

Rect rectOf(const QRect& r) { return {double(r.x()), double(r.y()), double(r.width()), double(r.height())}; }

// Where a subview goes when its parent changes from one size to another.
Rect followed(const Rect& frame, View::Layout layout, double moreWidth, double moreHeight) {
    Rect r = frame;
    // With 10 more in width, a view tied left and right grows by 10, one tied only on the right
    // moves by 10, and one tied only on the left stays.
    if (layout.right) (layout.left ? r.width : r.x) += moreWidth;
    if (layout.bottom) (layout.top ? r.height : r.y) += moreHeight;
    return r;
}

}  // namespace

ViewBody::ViewBody(QWidget* widget, std::string classId, bool itsGuest)
    : QObject(widget),
      ObjectBody(std::move(classId)),
      ownWidget(widget),
      knownFrame(rectOf(widget->geometry())),
      guest(itsGuest) {
    viewsOfWidgets()[widget] = this;
    exactFrame = knownFrame;
    watch(widget);
}

ViewBody::~ViewBody() { viewsOfWidgets().erase(ownWidget); }

ViewBody* ViewBody::of(const QWidget* widget) {
    const auto found = viewsOfWidgets().find(widget);
    // A body that is gone stays in the table until its destructor runs, but no longer counts as a
    // view.
    return found == viewsOfWidgets().end() || found->second->isGone() ? nullptr : found->second;
}

ViewBody* ViewBody::around(const QWidget* widget) {
    // Stops at a window, so that a dialog isn't taken for a part of the view its parent widget
    // lies in.
    for (; widget; widget = widget->isWindow() ? nullptr : widget->parentWidget())
        if (ViewBody* body = of(widget)) return body;
    return nullptr;
}

WindowBody* ViewBody::window() const { return WindowBody::around(ownWidget); }

std::vector<ViewBody*> ViewBody::subviews() const {
    std::vector<ViewBody*> found;
    const auto look = [&](const QWidget* in, auto&& again) -> void {
        for (QObject* child : in->children())
            if (auto* widget = qobject_cast<QWidget*>(child)) {
                if (ViewBody* view = of(widget))
                    found.push_back(view);
                else
                    again(widget, again);
            }
    };
    look(ownWidget, look);
    return found;
}

ObjectBody* ViewBody::container() const {
    if (ViewBody* parent = around(ownWidget->parentWidget())) return parent;
    return window();
}

Status ViewBody::initialise() {
    Event event(Events::ControlInitialize);
    event.set(Params::View, reference()).set(Params::Features, features);
    const Status status = send(event, reference());
    event.get(Params::Features, features);  // handlers add theirs after the standard behaviour
    return status;
}

void ViewBody::vanish() {
    if (WindowBody* owner = window()) forgetFocus(*owner, id());
    ownWidget->hide();
    for (ViewBody* view : subviews())
        if (!view->isGone()) disposeOf(*view);
}

void ViewBody::destroy() {
    endInstance(*this);
    // Qt itself may still be in one of the widget's functions.
    ownWidget->deleteLater();
}

Rect ViewBody::frame() const {
    const QRect now = ownWidget->geometry();
    // If Qt has moved the widget since, the exact frame no longer rounds to its geometry, and the
    // geometry counts.
    return wholePoints(exactFrame) == now ? exactFrame : rectOf(now);
}

void ViewBody::setFrame(const Rect& frame) {
    // Set first, since setGeometry may bring Move and Resize events at once, whose filter calls
    // frameMayHaveChanged and reads it through frame.
    exactFrame = frame;
    ownWidget->setGeometry(wholePoints(frame));
    frameMayHaveChanged();
}

// Also called for what Qt's layouts do. A hidden widget hears of a new frame only when it shows, so setFrame
// doesn't wait for that.
void ViewBody::frameMayHaveChanged() {
    const Rect old = knownFrame, now = frame();
    if (old == now || isGone()) return;
    // Noted before anything is sent, so that a nested call from a handler compares with the new
    // frame and doesn't report this change twice.
    knownFrame = now;
    if (old.width != now.width || old.height != now.height)
        for (ViewBody* view : subviews())
            if (view->layout.right || view->layout.bottom)
                view->setFrame(
                    followed(view->frame(), view->layout, now.width - old.width, now.height - old.height));
    Event changed(Events::ControlBoundsChanged);
    changed.set(Params::View, reference()).set(Params::OldFrame, old).set(Params::NewFrame, now);
    send(changed, reference());
}

void ViewBody::setStates(bool nowEnabled, bool nowActive) {
    enabled = nowEnabled;
    active = nowActive;
    const bool usable = enabled && active;
    if (!usable)
        if (WindowBody* owner = window()) leaveFocus(*owner, id());
    ownWidget->setEnabled(usable);
}

void paintByEvent(QWidget& widget, QPaintEvent& event) {
    QPainter painter(&widget);
    sendDraw(widget, painter, event.region());
}

void sendDraw(QWidget& widget, QPainter& painter, const QRegion& part) {
    ViewBody* body = ViewBody::of(&widget);
    if (!body) return;
    guarded("drawing", [&] {
        const Route route(body);
        const Running running(route);
        // On a screen of scale 1.5 the pixels at its edges belong to it, which points cover only in part.
        const double scale = widget.devicePixelRatioF();
        const int beyond = scale == std::floor(scale) ? 0 : 1;
        QRegion whole;
        // At scale 1.5 a part 20 wide from 10 becomes 22 wide from 9, cut to the widget's bounds.
        for (const QRect& r : part) whole += r.adjusted(-beyond, -beyond, beyond, beyond) & widget.rect();
        std::vector<Rect> rects;
        for (const QRect& r : whole) rects.push_back(rectOf(r));
        const auto context = contextFor(painter);
        Event draw(Events::ControlDraw);
        draw.set(Params::View, body->reference());
        draw.set(Params::DrawContext, context.get());
        draw.set(Params::DrawArea, Area(std::move(rects)));
        send(draw, body->reference());
    });
}

ViewBody& makePlainView(const std::string& classId) {
    auto* widget = new ViewWidget(&outsideWindows());
    widget->hide();
    return *new ViewBody(widget, classId);
}

QWidget& outsideWindows() {
    const QString name = QStringLiteral("outside windows");
    QWidget& area = workspaceArea();
    // Found by name among the direct children and made at first need; as a child of the workspace
    // area it goes with it.
    auto* place = area.findChild<QWidget*>(name, Qt::FindDirectChildrenOnly);
    if (!place) {
        place = new QWidget(&area);
        place->setObjectName(name);
        place->hide();
    }
    return *place;
}

}  // namespace Platform::Internal
