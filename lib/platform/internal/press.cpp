/*
 * Remembers the last press of the mouse in one shared record and judges later events by it. Noting
 * a press counts its clicks; the tests after that tell whether an event belongs to another button,
 * or moves too little to matter. When the pressed widget hides in the middle of a drag, an event
 * filter on the workspace's window passes on the rest.
 */
#include "platform/internal/press.h"

#include <QApplication>
#include <QLineEdit>
#include <QMenu>
#include <QStyleHints>
#include <QWindow>

#include "platform/internal/input.h"

namespace Platform::Internal {

Press& lastPress() {
    static Press press;
    return press;
}

int clickCount() { return lastPress().count; }

void notePress(const QWidget& widget, const QMouseEvent& press) {
    const Press last = lastPress();
    const QPoint where = press.globalPosition().toPoint();
    const QStyleHints& hints = *QGuiApplication::styleHints();
    const int distance = press.deviceType() == QInputDevice::DeviceType::Mouse
                             ? hints.mouseDoubleClickDistance()
                             : hints.touchDoubleTapDistance();
    const bool again = press.button() == last.button &&
                       press.timestamp() - last.time <= std::uint64_t(hints.mouseDoubleClickInterval()) &&
                       (where - last.where).manhattanLength() <= distance;
    // The fields left out start anew: no window gets the drag yet, and the pointer rests. A third
    // click in time and place makes 3 of 2, one that fails a test makes 1.
    lastPress() = {press.button(), where, press.timestamp(), again ? last.count + 1 : 1, &widget};
}

bool isOthersDrag(const QMouseEvent& event) {
    if (event.type() == QEvent::MouseMove) return false;
    if (event.type() == QEvent::MouseButtonRelease) return event.button() != lastPress().button;
    // For a press: was the first button down already? With left held and right pressed, the
    // buttons without right still contain left, so it is another's.
    return event.buttons() & ~event.button() & lastPress().button;
}

std::unique_ptr<QMouseEvent> withoutOthers(const QMouseEvent& event) {
    // A move has no button of its own, so the one that began the drag stands in.
    const Qt::MouseButton own = event.button() ? event.button() : lastPress().button;
    if (!(event.buttons() & ~own)) return nullptr;
    auto alone = std::make_unique<QMouseEvent>(event.type(), event.position(), event.scenePosition(),
                                               event.globalPosition(), event.button(), event.buttons() & own,
                                               event.modifiers(), event.source(), event.pointingDevice());
    // The constructor takes no time, and notePress needs it to tell a double click.
    alone->setTimestamp(event.timestamp());
    return alone;
}

bool isTremble(const QWidget& widget, const QMouseEvent& event) {
    Press& press = lastPress();
    const bool hasSelected = press.count > 1 && qobject_cast<const QLineEdit*>(&widget);
    if (!hasSelected && !qobject_cast<const QMenu*>(&widget)) return false;
    const QPoint way = event.globalPosition().toPoint() - press.where;
    // Once false it stays so until the next press: a pointer that comes back to its place doesn't
    // tremble again.
    if (event.type() != QEvent::MouseMove || way.manhattanLength() > QApplication::startDragDistance())
        press.rests = false;
    return press.rests && event.buttons();
}

namespace {

// Takes a drag from the desktop's window while Qt looks for no widget.
class RestOfDrag final : public QObject {
    bool eventFilter(QObject* window, QEvent* event) override {
        const auto type = event->type();
        const bool isMouse = type == QEvent::MouseMove || type == QEvent::MouseButtonPress ||
                             type == QEvent::MouseButtonRelease;
        if (!isMouse || QApplication::activePopupWidget()) return false;
        const auto& mouse = static_cast<const QMouseEvent&>(*event);
        // With a move the button is none, so equality means that all are up; with a press it means
        // a new one with nothing else held. Both end the drag and go on to Qt, while the last
        // release is still passed on.
        const bool isOver = type != QEvent::MouseButtonRelease && mouse.buttons() == mouse.button();
        if (isOver || !mouse.buttons()) window->removeEventFilter(this);
        if (!isOver) guarded("the rest of a drag", [&] { takesInput(workspaceArea(), *event); });
        return !isOver;
    }
};

}  // namespace

void keepDrag(const QWidget& hidden) {
    // Compares addresses only. A widget that grabs the mouse gets the drag without help.
    if (&hidden != lastPress().widget || !(QGuiApplication::mouseButtons() & lastPress().button) ||
        QWidget::mouseGrabber())
        return;
    static auto& rest = *new RestOfDrag;
    workspaceArea().windowHandle()->installEventFilter(&rest);
}

}  // namespace Platform::Internal
