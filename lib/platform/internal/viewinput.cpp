/*
 * Filters the Qt events of a view's widget and its inner parts and turns them into the platform's
 * own events. A press runs through pressed, which sends hit test, activation and click in turn;
 * the standard click then sends a tracking event, and a hit when a part comes out of it. The flag
 * pressIsQts, set while tracking, decides whether the widget gets the press and the moves and
 * release after it. Handlers run at these steps and may dispose of the view, so the code asks
 * whether it is still there before going on.
 */
#include <QDialog>
#include <QHelpEvent>
#include <QToolTip>

#include "platform/control.h"
#include "platform/input.h"
#include "platform/internal/canvas.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/focus.h"
#include "platform/internal/input.h"
#include "platform/internal/painting.h"
#include "platform/internal/view.h"
#include "platform/menu.h"

// What views make of the mouse, and the standard behaviour behind their events.
namespace Platform::Internal {

// The widget and its inner parts, which aren't views themselves.
void ViewBody::watch(QWidget* part) {
    part->installEventFilter(this);
    part->setMouseTracking(true);
    // A guest keeps the focus and menu policies it came with, as its keys and clicks are left to
    // Qt.
    if (!guest) {
        part->setFocusPolicy(Qt::NoFocus);  // focus.cpp moves it
        part->setContextMenuPolicy(Qt::NoContextMenu);
    }
    for (QObject* child : part->children())
        if (auto* widget = qobject_cast<QWidget*>(child); widget && !widget->isWindow() && !of(widget))
            watch(widget);
}

bool ViewBody::eventFilter(QObject* watched, QEvent* event) {
    auto* part = static_cast<QWidget*>(watched);
    if (isGone()) return false;
    if (part != ownWidget && around(part) != this) {  // it has become a view since
        part->removeEventFilter(this);
        return false;
    }
    bool taken = false;
    const auto position = [&](QPointF at) -> Point {
        // A press at 2, 3 in a part that lies at 30, 5 counts as 32, 8 in the view.
        const QPointF inView = part == ownWidget ? at : QPointF(part->mapTo(ownWidget, at.toPoint()));
        return {inView.x(), inView.y()};
    };
    guarded("an event of a view", [&] {
        const Route route(this);
        const Running running(route);
        switch (event->type()) {
            case QEvent::MouseButtonPress:
            case QEvent::MouseButtonDblClick: {
                if (guest) {
                    // A dialog of Qt's takes the keys: what is typed into a field beside it ends here.
                    WindowBody* owner = qobject_cast<QDialog*>(ownWidget) ? window() : nullptr;
                    if (owner) moveFocus(*owner, {}, Window::FocusNone);
                    break;
                }
                auto* press = static_cast<QMouseEvent*>(event);
                pressIsQts = pressed(*press, position(press->position()));
                // A press that the widget doesn't follow is kept from it, and so are the moves and
                // the release after it, so that it doesn't see one piece of a drag alone.
                taken = !pressIsQts;
                press->accept();  // else Qt would offer it to the views around this one
                break;
            }
            case QEvent::MouseMove: {
                auto* move = static_cast<QMouseEvent*>(event);
                mouseIsAt(position(move->position()));
                // Moves without a button pass, which lets a widget light up what is under the
                // mouse.
                taken = move->buttons() && !guest && !pressIsQts;
                break;
            }
            case QEvent::MouseButtonRelease:
                taken = !guest && !pressIsQts;
                pressIsQts = false;
                break;
            case QEvent::Enter:
                if (part == ownWidget) mouseIsAt(position(static_cast<QEnterEvent*>(event)->position()));
                break;
            case QEvent::Leave:
                if (part == ownWidget) mouseIsAt({});
                break;
            case QEvent::ToolTip: {
                const auto& rest = *static_cast<QHelpEvent*>(event);
                Rect about;
                const HelpContent tag = helpAt ? helpAt(position(rest.pos()), about) : help;
                if (tag.empty()) break;
                const bool longer = !tag.extended.empty() && (currentModifiers() & CommandKey);
                QString text = QString::fromStdWString(longer ? tag.extended : tag.text);
                // The key shown is looked up in the menu bar: Save with a key text of Ctrl+S reads
                // Save (Ctrl+S). Without one the text stays as it is.
                const MenuItem item = tag.keyOf ? Menu::bar().findCommand(tag.keyOf) : MenuItem();
                if (const std::wstring key = item.keyText(); !key.empty())
                    text += QLatin1String(" (") + QString::fromStdWString(key) + QLatin1Char(')');
                QToolTip::showText(rest.globalPos(), text, part, toQt(about).toAlignedRect());
                taken = true;
                break;
            }
            case QEvent::Move:
            case QEvent::Resize:
                if (part == ownWidget) frameMayHaveChanged();
                break;
            // Covers parts that are added later. At ChildAdded a child may still be under
            // construction, and its class couldn't be told yet.
            case QEvent::ChildPolished: {
                auto* child = qobject_cast<QWidget*>(static_cast<QChildEvent*>(event)->child());
                // A dialog of Qt's becomes a guest as soon as it is complete.
                const bool isGuest = qobject_cast<QDialog*>(child);
                if (child && !isGuest && !child->isWindow() && around(child) == this && !of(child))
                    watch(child);
                break;
            }
            default:
                break;
        }
    });
    return taken;
}

// The order that callers rely on: click activation, focus, click, tracking, hit. True when Qt's widget is to
// follow the mouse.
bool ViewBody::pressed(const QMouseEvent& press, Point where) {
    const View self = reference();
    const QPointF inWorkspace = ownWidget->mapTo(ownWidget->window(), QPointF(where.x, where.y));
    const std::uint32_t modifiers = mouseModifiersOf(press.modifiers()), button = buttonOf(press.button());

    // The part starts as 0 and stays so if nothing that gets the event sets it. The click events
    // that follow carry the result.
    Event test(Events::ControlHitTest);
    test.set(Params::View, self).set(Params::ViewPoint, where).set(Params::Part, 0);
    send(test, self);
    const int part = test.valueOr(Params::Part, 0);

    // Returns false once a handler has disposed of the view, so that the caller stops there.
    const auto sendClick = [&](EventKind kind, ClickActivation* answer = nullptr) {
        Event event(kind);
        event.set(Params::View, self)
            .set(Params::ViewPoint, where)
            .set(Params::MouseLocation, {inWorkspace.x(), inWorkspace.y()})
            .set(Params::WindowMouseLocation, self.convert(where, Coordinates::View, Coordinates::Window))
            .set(Params::KeyModifiers, modifiers)
            .set(Params::MouseButton, button)
            .set(Params::ClickCount, std::uint32_t(clickCount()))
            .set(Params::Part, part);
        if (answer) event.set(Params::ClickActivation, *answer);
        send(event, self);
        if (answer) event.get(Params::ClickActivation, *answer);
        return !isGone();
    };

    auto activation = ClickActivation::ActivateAndHandle;
    if (!sendClick(Events::ControlGetClickActivation, &activation)) return false;
    if (activation != ClickActivation::ActivateAndHandle) return false;

    // Comes before the check for enabled and active, so a contextual click doesn't depend on
    // either. The first button with Control counts as one.
    if (button == 2 || (button == 1 && (modifiers & (ControlKey | RightControlKey)))) {
        sendClick(Events::ControlContextualClick);
        return false;
    }
    if (!self.isEnabled() || !self.isActive()) return false;

    if (WindowBody* owner = window()) {
        if (focusing() == Focusing::ByClick) {
            // The window comes first: focusChanged gives the widget Qt's focus only in the window
            // that has the user focus.
            if (Window::userFocus() != owner->reference()) Window::setUserFocus(owner->reference());
            // A click that hit no part still gives the focus, as 0 wouldn't count as gaining it.
            moveFocus(*owner, self, std::max(part, 1));
        } else if (endsTyping()) {
            moveFocus(*owner, {}, Window::FocusNone);
            // What is typed into another palette is to be in force before this control acts.
            const auto* typing = find<WindowBody>(Window::userFocus());
            if (typing && typing != owner && typing->isPalette()) Window::setUserFocus({});
        }
        if (isGone()) return false;
    }
    // Reset because standard sets it when the tracking event gets that far. A handler that takes
    // the click itself leaves it false, and the widget isn't given the press.
    pressIsQts = false;
    return sendClick(Events::ControlClick) && pressIsQts;
}

// The standard behaviour of a click: the view follows the mouse, and what comes of it is a hit. Qt's widgets
// follow it after this and report their hit themselves.
Status ViewBody::click(const Event& event) {
    if (event.valueOr(Params::MouseButton, 1) != 1) return EventNotHandled;
    const View self = reference();
    Event track(Events::ControlTrack);
    track.set(Params::View, self).set(Params::Part, 0);
    track.set(Params::ViewPoint, event.valueOr(Params::ViewPoint, {}));
    track.set(Params::KeyModifiers, event.valueOr(Params::KeyModifiers, 0));
    if (const Status status = send(track, self)) return status;
    const int part = track.valueOr(Params::Part, 0);
    // A part of 0 means that nothing was hit. It is also what remains when the widget follows the
    // press itself, as the toolbar's strip does, and then no hit is sent from here.
    if (!part || !self.exists()) return NoError;
    Event hit(Events::ControlHit);
    hit.set(Params::View, self).set(Params::Part, part).set(Params::KeyModifiers, currentModifiers());
    return send(hit, self);
}

Status ViewBody::claim(const Event& event) {
    if (!event.is(Events::KeyDown) && !event.is(Events::KeyRepeat)) return EventNotHandled;
    if (event.valueOr(Params::KeyCharacter, 0) != KeyChar::Tab) return EventNotHandled;
    const std::uint32_t modifiers = event.valueOr(Params::KeyModifiers, 0);
    const WindowBody* owner = window();
    // Tab moves on only from the view that has the focus. Shift turns the direction, Caps Lock
    // changes nothing, and Command, Option or Control leave the key to others.
    if (!owner || owner->focus != id() || (modifiers & (CommandKey | OptionKey | ControlKey)))
        return EventNotHandled;
    return owner->reference().advanceFocus((modifiers & (ShiftKey | RightShiftKey)) != 0);
}

Status ViewBody::standard(const Event& event) {
    if (event.eventClass() != Events::ControlClass) return EventNotHandled;
    if (event.is(Events::ControlDraw)) {
        Context* context = event.valueOr(Params::DrawContext, nullptr);
        // Looks from the widget across to StandardLook, which isn't a base of QWidget, so it needs
        // the cast at run time. A widget without that look has no standard drawing.
        auto* look = dynamic_cast<StandardLook*>(ownWidget);
        if (!context || !look) return ParameterNotFound;
        look->paintStandard(painterOf(*context));
        return NoError;
    }
    if (event.is(Events::ControlHitTest)) {
        const Point where = event.valueOr(Params::ViewPoint, {});
        event.set(Params::Part, reference().bounds().contains(where) ? partAt(where) : 0);
        return NoError;
    }
    if (event.is(Events::ControlSetFocusPart)) {
        focusChanged(event.valueOr(Params::Part, 0));
        return NoError;
    }
    if (event.is(Events::ControlClick)) return click(event);
    if (event.is(Events::ControlTrack)) {
        pressIsQts = followsPress();
        return pressIsQts ? NoError : EventNotHandled;
    }
    if (event.is(Events::ControlInitialize)) return NoError;
    return EventNotHandled;
}

ViewBody::Focusing ViewBody::focusing() const {
    return features & ControlFeature::SupportsFocus ? Focusing::ByClick : Focusing::Never;
}

void ViewBody::focusChanged(int part) {
    if (part == Window::FocusNone) {
        ownWidget->clearFocus();
        return;
    }
    const WindowBody* owner = window();
    // Qt's focus stays where it is while another window has the user focus.
    if (!owner || Window::userFocus() != owner->reference()) return;
    // Qt's line edits select all their text for the two Tab reasons, but not for the mouse's.
    ownWidget->setFocus(part == Window::FocusNext       ? Qt::TabFocusReason
                        : part == Window::FocusPrevious ? Qt::BacktabFocusReason
                                                        : Qt::MouseFocusReason);
}

std::uint64_t ViewBody::addTrackingArea(std::optional<Rect> part) {
    // Counted over all views, so that two areas don't share a number, and 0 names no area.
    static std::uint64_t last = 0;
    trackingAreas.push_back({++last, part});
    return last;
}

bool ViewBody::removeTrackingArea(std::uint64_t area) {
    return std::erase_if(trackingAreas, [=](const TrackingArea& a) { return a.id == area; }) > 0;
}

// Handlers may add and remove areas meanwhile.
void ViewBody::mouseIsAt(std::optional<Point> where) {
    // Counts by index, as a handler that adds an area may move the vector's storage. For the same
    // reason area isn't used after send.
    for (std::size_t i = 0; i < trackingAreas.size(); i++) {
        TrackingArea& area = trackingAreas[i];
        const bool inside = where && (!area.part || area.part->contains(*where));
        if (inside == area.inside) continue;
        // Set before the event, so that a nested call doesn't send it again.
        area.inside = inside;
        Event event(inside ? Events::ControlTrackingAreaEntered : Events::ControlTrackingAreaExited);
        const QPoint now = ownWidget->mapFromGlobal(QCursor::pos());
        event.set(Params::View, reference()).set(Params::TrackingArea, area.id);
        // After a Leave there is no place given, so the cursor's own is sent.
        event.set(Params::ViewPoint, where ? *where : Point{double(now.x()), double(now.y())});
        send(event, reference());
        if (isGone()) return;
    }
}

}  // namespace Platform::Internal
