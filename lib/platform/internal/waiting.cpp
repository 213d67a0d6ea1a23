#include <QApplication>
#include <QEventLoop>
#include <QPointer>
#include <QTimer>
#include <QWindow>
#include <algorithm>
#include <deque>

#include "platform/clock.h"
#include "platform/input.h"
#include "platform/internal/input.h"
#include "platform/runloop.h"

// The two ways to wait for the user outside the main loop: following the mouse, and looking for the cancel
// key.
namespace Platform {
namespace Internal {
namespace {

int trackers = 0;
std::deque<TrackedMouse> steps;

// Events that came while only the cancel key was looked for. They go on when the main loop runs again.
struct HeldEvent {
    QPointer<QObject> receiver;
    std::unique_ptr<QEvent> event;
};
auto& heldEvents() {
    static auto& all = *new std::deque<HeldEvent>;
    return all;
}
bool holding = false, takesCancel = true, cancelFound = false;
const QEvent* released = nullptr;  // on its way now

// Whoever follows the mouse takes one step at a time.
bool isBlocked() { return holding || (trackers > 0 && !steps.empty()); }

bool isWindowEvent(const QEvent& event) {
    switch (event.type()) {
        case QEvent::Expose:
        case QEvent::UpdateRequest:
        case QEvent::Resize:
        case QEvent::Move:
        case QEvent::WindowStateChange:
            return true;
        default:
            return false;
    }
}

// Those that reach a window of the desktop's, before Qt looks for the widget that they concern.
bool canWait(const QObject& receiver, const QEvent& event) {
    if (event.type() == QEvent::UpdateRequest || event.type() == PostedEventType) return true;
    if (!receiver.isWindowType()) return false;
    return isWindowEvent(event) || event.isInputEvent() || event.type() == QEvent::Close;
}

// Moving the mouse does nothing yet, nor is a key that stays down new.
bool isAction(const QEvent& event) {
    switch (event.type()) {
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
            return !static_cast<const QKeyEvent&>(event).isAutoRepeat();
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::Wheel:
        case QEvent::TabletPress:
        case QEvent::TabletRelease:
            return true;
        default:
            return false;
    }
}

bool isPress(const QEvent& event) {
    const auto type = event.type();
    return isAction(event) && type != QEvent::KeyRelease && type != QEvent::MouseButtonRelease &&
           type != QEvent::TabletRelease;
}

bool isCancel(const QEvent& event) {
    if (event.type() != QEvent::KeyPress) return false;
    const auto& key = static_cast<const QKeyEvent&>(event);
    return key.key() == Qt::Key_Escape ||
           (key.key() == Qt::Key_Period && (key.modifiers() & Qt::ControlModifier));
}

// Of the mouse's way without a button only the end counts.
bool isPassedBy(const HeldEvent& held, const QObject& receiver, const QEvent& event) {
    const auto isHover = [](const QEvent& move) {
        return move.type() == QEvent::MouseMove && !static_cast<const QMouseEvent&>(move).buttons();
    };
    return held.receiver == &receiver && isHover(*held.event) && isHover(event);
}

void release(HeldEvent held) {
    if (!held.receiver) return;
    const QEvent* const outer = std::exchange(released, held.event.get());
    QCoreApplication::sendEvent(held.receiver, held.event.get());
    released = outer;
}

// One at a time, each from a call of its own: any of them may wait for the next.
void releaseSoon() {
    static bool planned = false;
    if (std::exchange(planned, true)) return;
    QTimer::singleShot(0, qApp, [] {
        planned = false;
        if (heldEvents().empty()) return;
        if (isBlocked()) {
            releaseSoon();
            return;
        }
        HeldEvent next = std::move(heldEvents().front());
        heldEvents().pop_front();
        if (!heldEvents().empty()) releaseSoon();
        release(std::move(next));
    });
}

// Takes in what the desktop has sent, without letting anything happen.
void collectEvents(bool lookingForCancel = true) {
    takesCancel = lookingForCancel;
    holding = true;
    QCoreApplication::processEvents(QEventLoop::X11ExcludeTimers);
    holding = false;
    if (!heldEvents().empty()) releaseSoon();
}

}  // namespace

// Its points are still those of the device, which the next event of the same millisecond moves. With another
// time they become its own.
void keepPlace(QPointerEvent& event) {
    const auto time = event.timestamp();
    event.setTimestamp(time + 1);
    event.setTimestamp(time);
}

bool holdsBack(QObject* receiver, QEvent* event) {
    // What comes later mustn't overtake what waits.
    if (event == released || (!isBlocked() && heldEvents().empty()) || !canWait(*receiver, *event))
        return false;
    if (holding && takesCancel && isCancel(*event)) {
        cancelFound = true;
        return true;
    }
    const bool isNews = heldEvents().empty() || !isPassedBy(heldEvents().back(), *receiver, *event);
    HeldEvent& held = isNews ? heldEvents().emplace_back() : heldEvents().back();
    held = {receiver, std::unique_ptr<QEvent>(event->clone())};
    if (event->isPointerEvent()) keepPlace(static_cast<QPointerEvent&>(*held.event));
    if (!holding) releaseSoon();
    return true;
}

bool releasesEvents() { return !isBlocked() && !heldEvents().empty(); }

void sendAgain(QWindow& receiver, std::unique_ptr<QEvent> event) {
    heldEvents().push_front({&receiver, std::move(event)});
    releaseSoon();
}

bool isTracking() { return trackers > 0; }

void noteMouse(const TrackedMouse& mouse) {
    if (isTracking()) steps.push_back(mouse);
}

}  // namespace Internal

using namespace Internal;

Status trackMouse(double seconds, TrackedMouse& mouse) {
    const double end = eventTime() + seconds;
    trackers++;
    struct Ends {
        ~Ends() { trackers--; }
    } ends;
    QTimer wake;  // lets the wait below end in time
    wake.setSingleShot(true);
    while (steps.empty()) {
        const double rest = end - eventTime();
        if (rest <= 0) return LoopTimedOut;
        wake.start(int(std::min(rest, 1e6) * 1000) + 1);
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    mouse = steps.front();
    steps.pop_front();
    return NoError;
}

TrackedMouse trackMouse() {
    TrackedMouse mouse;
    while (trackMouse(3600, mouse) == LoopTimedOut) {
    }
    return mouse;
}

bool cancelIsWaiting() {
    collectEvents();
    return std::exchange(cancelFound, false);
}

bool inputIsWaiting() {
    collectEvents(false);
    return std::ranges::any_of(heldEvents(), [](const HeldEvent& held) { return isAction(*held.event); });
}

void dropWaitingInput() {
    collectEvents(false);
    // What is let go before may have been pressed earlier.
    const auto isFirst = [](const HeldEvent& held) { return isPress(*held.event); };
    const auto dropped = std::remove_if(std::ranges::find_if(heldEvents(), isFirst), heldEvents().end(),
                                        [](const HeldEvent& held) { return held.event->isInputEvent(); });
    heldEvents().erase(dropped, heldEvents().end());
}

bool letOneWindowEventThrough() {
    collectEvents();
    for (auto held = heldEvents().begin(); held != heldEvents().end(); ++held)
        if (isWindowEvent(*held->event)) {
            HeldEvent next = std::move(*held);
            heldEvents().erase(held);
            release(std::move(next));
            return true;
        }
    return false;
}

}  // namespace Platform
