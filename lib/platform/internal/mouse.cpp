/*
 * Receives Qt's input events, sorts them by type and turns those of mouse and wheel into events
 * for the handlers of windows and views. A true answer means that the event is dealt with, false
 * that Qt may go on with it. Mouse events pass a series of gates: an active tracking or capture
 * takes them first, then blocked windows refuse them, then a press settles activation and the
 * resizing edges, and what remains is sent to the window. The record of the last press ties drags
 * and releases to the window where the button went down. Input kept during tracking can be given
 * back to Qt afterwards.
 */
#include <QApplication>
#include <QCursor>
#include <QWheelEvent>
#include <cmath>

#include "platform/input.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/frame.h"
#include "platform/internal/input.h"
#include "platform/internal/press.h"
#include "platform/workspace.h"

// The way of the mouse: from Qt to the windows' handlers.
namespace Platform::Internal {
namespace {

std::unique_ptr<QInputEvent> trackedInput;  // the last press or key that whoever follows the mouse has taken

// While set, it stands in for the real cursor, both when the position is read and when it is
// moved.
std::optional<QPoint> testMouse;

double penPressure = 1;  // of the last event of a tablet; its mouse event follows

// Qt keeps only the last of the moves that wait in a row. Without a button the others cost little, and a
// press may be among them.
void mergeMoves(bool merge) {
    for (const auto device : {Qt::AA_CompressHighFrequencyEvents, Qt::AA_CompressTabletEvents})
        QCoreApplication::setAttribute(device, merge);
}

Point inWorkspace(QPointF global) {
    const QPointF here = workspaceArea().mapFromGlobal(global);
    return {here.x(), here.y()};
}

EventKind kindOf(const QMouseEvent& event) {
    switch (event.type()) {
        case QEvent::MouseButtonPress:
        // The second press of a double click is a press like others to the handlers, who tell it
        // by its click count.
        case QEvent::MouseButtonDblClick:
            return Events::MouseDown;
        case QEvent::MouseButtonRelease:
            return Events::MouseUp;
        default:
            return event.buttons() ? Events::MouseDragged : Events::MouseMoved;
    }
}

Event makeEvent(EventKind kind, const WindowBody& window, QPointF global, Qt::KeyboardModifiers modifiers) {
    const Point where = inWorkspace(global);
    const Bounds frame = window.bounds(WindowPart::Structure);
    Event event(kind);
    event.set(Params::MouseLocation, where);
    // Counted from the corner of the whole frame, title included: a mouse at (150, 90) over a
    // frame that begins at (100, 50) gives (50, 40).
    event.set(Params::WindowMouseLocation, {where.x - frame.left, where.y - frame.top});
    event.set(Params::KeyModifiers, mouseModifiersOf(modifiers));
    return event;
}

// What a press does to the order of the windows. False when it does nothing else.
bool activate(WindowBody& window) {
    const Window self = window.reference();
    // Stands when no handler answers. The value is read as two bits below, one for bringing the
    // window forward and one for passing the press on.
    auto activation = ClickActivation::ActivateAndHandle;
    if (!window.active) {
        Event ask(Events::WindowGetClickActivation);
        ask.set(Params::Window, self).set(Params::ClickActivation, activation);
        send(ask, self);
        ask.get(Params::ClickActivation, activation);
        if (!self.exists()) return false;
    }
    // A window that is active already skips the question but is still selected. Selecting may run
    // handlers, so its existence is checked again afterwards.
    if (int(activation) & int(ClickActivation::Activate)) self.select();
    return self.exists() && (int(activation) & int(ClickActivation::Handle));
}

// Shows what an edge of a window is for. The widget under the mouse gets its own cursor back afterwards.
void updateCursor(QWidget& widget, Frame::Part part) {
    // At most one widget wears a borrowed cursor at a time. The QPointer becomes null if that
    // widget is deleted, and then there is nothing to restore.
    static QPointer<QWidget> changed;
    static std::optional<QCursor> before;
    Qt::CursorShape shape;
    switch (part) {
        case Frame::Part::Left:
        case Frame::Part::Right:
            shape = Qt::SizeHorCursor;
            break;
        case Frame::Part::Bottom:
            shape = Qt::SizeVerCursor;
            break;
        case Frame::Part::BottomLeft:
            shape = Qt::SizeBDiagCursor;
            break;
        case Frame::Part::BottomRight:
            shape = Qt::SizeFDiagCursor;
            break;
        default:
            if (!changed) return;
            if (before)
                changed->setCursor(*before);
            else
                changed->unsetCursor();
            changed = nullptr;
            return;
    }
    if (changed == &widget && widget.cursor().shape() == shape) return;
    // Gives back the old cursor before the next is saved. Otherwise, moving from an edge to a
    // corner of the same widget would save the edge's arrow as the widget's own.
    updateCursor(widget, Frame::Part::None);
    // Without a cursor of its own the widget inherits its parent's. Nothing is saved then, and
    // unsetCursor lets it inherit again.
    before = widget.testAttribute(Qt::WA_SetCursor) ? std::optional(widget.cursor()) : std::nullopt;
    changed = &widget;
    widget.setCursor(shape);
}

}  // namespace

// Qt's Ctrl is the layer's Command and its Meta the layer's Control, as in MenuShortcut::text.
// Ctrl with Shift gives CommandKey | ShiftKey.
std::uint32_t modifiersOf(Qt::KeyboardModifiers modifiers) {
    std::uint32_t bits = 0;
    if (modifiers & Qt::ControlModifier) bits |= CommandKey;
    if (modifiers & Qt::ShiftModifier) bits |= ShiftKey;
    if (modifiers & Qt::AltModifier) bits |= OptionKey;
    if (modifiers & Qt::MetaModifier) bits |= ControlKey;
    return bits;
}

// The right button is 2 and the middle one 3; a button without a number here gives 0.
std::uint32_t buttonOf(Qt::MouseButton button) {
    switch (button) {
        case Qt::LeftButton:
            return 1;
        case Qt::RightButton:
            return 2;
        case Qt::MiddleButton:
            return 3;
        case Qt::BackButton:
            return 4;
        case Qt::ForwardButton:
            return 5;
        default:
            return 0;
    }
}

QPoint globalMouse() { return testMouse ? *testMouse : QCursor::pos(); }
void setTestMouse(std::optional<QPoint> global) { testMouse = global; }

namespace {

// Null while nothing captures the mouse. Shared, so that a call in progress can hold on to the
// function after the capture has ended.
std::shared_ptr<MouseCapture::Function> capture;

bool eraserIsNear = false;

void tellProximity(bool comes, bool isEraser) {
    // A pen that comes leaves the flag alone: if the eraser was near and never reported as gone,
    // noteEraser still sees the difference and tells of its leaving.
    if (isEraser || !comes) eraserIsNear = comes;
    Event own(Events::TabletProximity);
    own.set(Params::PenEntering, comes);
    own.set(Params::PenPointer, isEraser ? PenPointer::Eraser : PenPointer::Pen);
    const Window document = Window::activeDocument();
    send(own, document ? EventTarget(document) : EventTarget::application());
}

// Many drivers don't tell when a pen comes near, but each of its events tells which end it is.
void noteEraser(const QMouseEvent& event) {
    const bool isEraser = event.pointerType() == QPointingDevice::PointerType::Eraser;
    // The first event of the eraser reports that it comes, and the first of anything else that it
    // leaves. The arrival of the pen's tip is not made up here.
    if (isEraser != eraserIsNear) tellProximity(isEraser, true);
}

}  // namespace

void tellProximity(const QTabletEvent& event) {
    tellProximity(event.type() == QEvent::TabletEnterProximity,
                  event.pointerType() == QPointingDevice::PointerType::Eraser);
}

void keepInput(const QInputEvent& event) {
    // A copy, because Qt's own event doesn't outlast its delivery. It replaces whatever was kept
    // before.
    trackedInput.reset(event.clone());
    if (event.isPointerEvent()) keepPlace(static_cast<QPointerEvent&>(*trackedInput));
}

bool takesMouse(QWidget& widget, QMouseEvent& event) {
    if (isTremble(widget, event)) return true;
    if (widget.window() != &workspaceArea()) return false;  // a menu or dialog of Qt's
    if (isOthersDrag(event)) return true;
    // The replacement is delivered in place of this event, which is then finished with.
    if (const auto alone = withoutOthers(event)) {
        QCoreApplication::sendEvent(&widget, alone.get());
        return true;
    }
    const EventKind kind = kindOf(event);
    // A pen turned around has to be lifted first, so drags and releases needn't be looked at.
    if (kind == Events::MouseMoved || kind == Events::MouseDown) noteEraser(event);
    if (kind == Events::MouseDown) notePress(widget, event);
    // On a release, buttons() no longer includes the button let go. With two held, letting go of
    // one keeps the merging on, and letting go of the last ends it.
    if (kind == Events::MouseDown || kind == Events::MouseUp) mergeMoves(event.buttons() != Qt::NoButton);
    // Tracking goes before a capture, and either uses up the event, so no window hears of it.
    if (isTracking() || capture) {
        const MouseStep step = kind == Events::MouseDown      ? MouseStep::Down
                               : kind == Events::MouseUp      ? MouseStep::Up
                               : kind == Events::MouseDragged ? MouseStep::Dragged
                                                              : MouseStep::Moved;
        const TrackedMouse mouse{step, inWorkspace(event.globalPosition()),
                                 mouseModifiersOf(event.modifiers())};
        // Only the press is kept, for passOnInput to repeat once tracking is over.
        if (isTracking() && kind == Events::MouseDown) keepInput(event);
        if (isTracking())
            noteMouse(mouse);
        else if (const auto function = capture)  // lives on when the call ends the capture
            (*function)(mouse);
        return true;
    }

    // A press or a plain move belongs to the window under the mouse. A drag or release goes to the
    // window of the press, even far outside it; if that one is gone, the lookup gives null.
    WindowBody* window = kind == Events::MouseDown || kind == Events::MouseMoved
                             ? WindowBody::around(&widget)
                             : find<WindowBody>(Window(lastPress().window));
    // Outside of every window only the bare workspace counts, not, say, the menu bar. A window
    // that takes no input counts as outside, too.
    const bool isOutside = window ? !window->takesInput() : &widget == &workspaceArea();
    if (kind == Events::MouseDown && isOutside && endsDropDown(inWorkspace(event.globalPosition())))
        return true;
    if (!window) return false;
    const Route route(window);
    const Running running(route);
    // The end of a drag also arrives when a dialog has opened meanwhile: the drag would go on after it.
    const bool isBlocked = !window->takesInput();
    // Presses on a blocked window beep, and moves and drags vanish silently. A release passes on
    // to the handlers, but the last line still keeps it from Qt.
    if (isBlocked && kind != Events::MouseUp) {
        if (kind == Events::MouseDown) {
            Workspace::beep();
            if (!modalWindow()) window->reference().select();  // shows the sheet that is to be answered
        }
        return true;
    }
    const Window self = window->reference();
    Frame& frame = window->frame();
    const QPoint inFrame = frame.mapFromGlobal(event.globalPosition()).toPoint();
    const Frame::Part part = frame.partAt(inFrame);
    const bool onTitleOrContent = part == Frame::Part::None || part == Frame::Part::Title;

    if (kind == Events::MouseDown) {
        // Set before activation can stop the press, so the drag and release that follow find this
        // window in any case.
        lastPress().window = self.id();
        if (!activate(*window)) return true;
        // A press on an edge never reaches the handlers. The left button starts resizing, and the
        // others do nothing.
        if (!onTitleOrContent) {
            if (event.button() == Qt::LeftButton) frame.follow(part, inWorkspace(event.globalPosition()));
            return true;
        }
    } else if (kind == Events::MouseMoved) {
        // Only for moves without a button, so the cursor doesn't change while something is dragged
        // across an edge.
        frame.setHot(part);
        updateCursor(widget, part);
    }

    Event own = makeEvent(kind, *window, event.globalPosition(), event.modifiers());
    if (kind != Events::MouseMoved) {
        // Qt names no button for a move, so a drag takes over that of the press which began it.
        const Qt::MouseButton held = event.button() ? event.button() : lastPress().button;
        own.set(Params::MouseButton, buttonOf(held));
        own.set(Params::ClickCount, std::uint32_t(lastPress().count));
        // Qt's mouse event doesn't carry the tablet's pressure, so the value noted from the tablet
        // event before it is used. It is scaled from 0–1 to 0–65535: 0.5 becomes 32767.5 and is
        // rounded to 32768.
        if (event.pointerType() == QPointingDevice::PointerType::Pen ||
            event.pointerType() == QPointingDevice::PointerType::Eraser)
            own.set(Params::Pressure, std::uint32_t(std::lround(std::clamp(penPressure, 0.0, 1.0) * 65535)));
    }
    // A window that the handlers have disposed of counts as taken, since Qt must not go on with
    // the event in its widgets.
    return send(own, self) != EventNotHandled || isBlocked || !self.exists();
}

bool takesInput(QWidget& widget, QEvent& event) {
    switch (event.type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseMove:
            noteActivity();
            noteModifiers(static_cast<QInputEvent&>(event).modifiers());
            return takesMouse(widget, static_cast<QMouseEvent&>(event));
        case QEvent::Wheel:
            noteActivity();
            return takesWheel(widget, static_cast<QWheelEvent&>(event));
        case QEvent::TabletPress:
        case QEvent::TabletMove:
        case QEvent::TabletRelease:
            // The tablet event is left to Qt, which makes a mouse event of it when no widget
            // accepts it; that one arrives here next and picks up the pressure.
            penPressure = static_cast<QTabletEvent&>(event).pressure();
            return false;
        case QEvent::InputMethod:
            return takesComposedText(widget, static_cast<QInputMethodEvent&>(event));
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
            noteActivity();
            return takesKey(widget, static_cast<QKeyEvent&>(event));
        case QEvent::Enter: {
            const WindowBody* window = WindowBody::around(&widget);
            // Withheld so that controls don't light up under the mouse while it is followed or
            // their window is blocked.
            return window && (isTracking() || !window->takesInput());
        }
        case QEvent::Hide:
            keepDrag(widget);
            return false;
        case QEvent::WindowDeactivate:
            noteAltGr(false);  // its end would go to another program
            return false;
        default:
            return false;
    }
}

bool takesWheel(QWidget& widget, QWheelEvent& event) {
    WindowBody* window = WindowBody::around(&widget);
    if (!window) return false;
    // Swallowed, so that nothing scrolls in a blocked window or during tracking.
    if (!window->takesInput() || isTracking()) return true;
    // Fine wheels and touchpads report parts of a notch.
    static int rest = 0;
    // A change of direction drops the remainder, so that turning back doesn't first have to make
    // up for it.
    if ((rest < 0) != (event.angleDelta().y() < 0)) rest = 0;
    rest += event.angleDelta().y();
    // Qt reports 120 for a notch. Three steps of 50 add up to 150, which gives one notch and
    // leaves 30. Division rounds towards zero, so -150 likewise gives -1 and leaves -30.
    const int notches = rest / 120;
    // Less than a notch isn't told to the handlers; the widget gets the event and may scroll by
    // the small amount.
    if (!notches) return false;
    Event own = makeEvent(Events::MouseWheelMoved, *window, event.globalPosition(), event.modifiers());
    own.set(Params::WheelDelta, notches);
    const ViewBody* view = ViewBody::around(&widget);  // what scrolls in a window comes before the window
    const bool taken = send(own, view ? EventTarget(view->reference()) : EventTarget(window->reference())) !=
                       EventNotHandled;
    rest -= notches * 120;
    return taken;
}

}  // namespace Platform::Internal

namespace Platform {

MouseCapture::MouseCapture(Function each) {
    // There is room for one function: a second capture replaces the first, and the end of either
    // clears it.
    Internal::capture = std::make_shared<Function>(std::move(each));
    // With the grab, the workspace also gets the moves outside its area, and they run through
    // takesMouse to the function.
    Internal::workspaceArea().grabMouse();
}

MouseCapture::~MouseCapture() {
    // A function may end its own capture; takesMouse holds a copy of the pointer until the call
    // returns.
    Internal::capture.reset();
    Internal::workspaceArea().releaseMouse();
}

void passOnInput() {
    // Emptied at once, so a press or key is passed on no more than once and a second call does
    // nothing.
    auto input = std::exchange(Internal::trackedInput, nullptr);
    if (!input) return;
    if (input->isPointerEvent()) {
        const auto& press = static_cast<const QMouseEvent&>(*input);
        Internal::lastPress() = {};  // counted already
        // Built anew as a plain press, even if a double click was kept. The position in the window
        // is given as the local one, too, since the event goes to the window and not to the widget
        // that first had it.
        auto again = std::make_unique<QMouseEvent>(
            QEvent::MouseButtonPress, press.scenePosition(), press.scenePosition(), press.globalPosition(),
            press.button(), press.buttons(), press.modifiers(), press.source(), press.pointingDevice());
        again->setTimestamp(press.timestamp());
        Internal::keepPlace(*again);
        input = std::move(again);
    }
    // Starting from the native window lets Qt find the receiving widget afresh, as the one under
    // the mouse may have changed during tracking.
    Internal::sendAgain(*Internal::workspaceArea().windowHandle(), std::move(input));
}

// Holds until the next press or release, where takesMouse sets the merging again.
void takeEveryMove() { Internal::mergeMoves(false); }

bool isButtonDown() { return QGuiApplication::mouseButtons() != Qt::NoButton; }

Point mouseLocation() { return Internal::inWorkspace(Internal::globalMouse()); }

Status setMouseLocation(Point where) {
    const QPoint global = Internal::workspaceArea().mapToGlobal(QPointF(where.x, where.y).toPoint());
    // Wayland leaves the mouse to the user. Its X11 server would only believe that it had moved.
    const bool isUsers = qEnvironmentVariableIsSet("WAYLAND_DISPLAY");
    // With a test position, only the remembered point moves and the real cursor stays put. NoError
    // comes back in every case, also under Wayland, where nothing moves; mouseLocation tells where
    // the mouse really is.
    if (Internal::testMouse)
        Internal::testMouse = global;
    else if (!isUsers)
        QCursor::setPos(global);
    return NoError;
}

}  // namespace Platform
