/*
 * Runs the main loop and the nested loops of modal windows on top of Qt, and feeds posted events
 * and timers into them. Posting puts an event into a queue and sends a wake to the main thread,
 * where each wake takes at most one event out. A modal loop lives on the stack of the call that
 * runs it, and a list of pointers, innermost last, tells the others which one is in charge. Idle
 * timers share one time of last activity and measure from there.
 */
#include "platform/runloop.h"

#include <QApplication>
#include <QEventLoop>
#include <QTimer>
#include <QWindow>
#include <algorithm>
#include <deque>
#include <mutex>

#include "platform/clock.h"
#include "platform/dropdown.h"
#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/focus.h"
#include "platform/internal/input.h"
#include "platform/internal/workspace.h"

namespace Platform {
namespace Internal {
namespace {

// Rounds to the nearest: 0.0166 seconds give 17. The upper bound, about 23 days, keeps the result
// within an int.
int milliseconds(double seconds) { return int(std::clamp(seconds * 1000 + 0.5, 0.0, 2e9)); }

// Events that were posted and wait for the main loop.
class PostedEvents final : public QObject {
public:
    void add(const Event& event, Priority priority) {
        {
            const std::lock_guard lock(mutex);
            waiting[int(priority)].push_back(event);
        }
        // Sent only after the event is in its queue, so a wake can't come before its event. Qt
        // owns the wake and deletes it.
        QCoreApplication::postEvent(this, new QEvent(PostedEventType), priority == Priority::Low ? -1 : 0);
    }

    // A wake isn't tied to the event it was sent for: it takes the oldest one from the highest
    // queue that has any.
    bool event(QEvent* wake) override {
        if (wake->type() != PostedEventType) return QObject::event(wake);
        // The events stay in their queues meanwhile. Only the wakes are used up, so we count them
        // for goOn to send again.
        if (pictureTimer) {
            ++late;
            return true;
        }
        Event next;
        {
            const std::lock_guard lock(mutex);
            for (auto queue = waiting.rbegin(); queue != waiting.rend() && !next; ++queue)
                if (!queue->empty()) {
                    next = std::move(queue->front());
                    queue->pop_front();
                }
        }
        // Sent after the lock is released, for the handler may post events itself and the mutex
        // can't be locked twice.
        if (next)
            guardedCommand("a posted event",
                           [&] { send(next, next.valueOr(Params::PostTarget, EventTarget::application())); });
        return true;
    }

    // What was posted before the program runs may take long: the user sees the workspace first. Not for ever,
    // for it may be on another desktop.
    void waitForPicture() {
        latestPicture = eventTime() + 0.5;
        pictureTimer = startTimer(1);
    }
    // Clears pictureTimer first, or the new wakes would be counted again instead of served. It
    // also runs after the main loop, in case that ended before the picture came; a second call
    // finds nothing to do.
    void goOn() {
        if (pictureTimer) killTimer(std::exchange(pictureTimer, 0));
        for (; late > 0; --late) QCoreApplication::postEvent(this, new QEvent(PostedEventType));
    }

protected:
    void timerEvent(QTimerEvent*) override {
        if (workspaceArea().windowHandle()->isExposed() || eventTime() > latestPicture) goOn();
    }

private:
    std::mutex mutex;
    std::array<std::deque<Event>, 3> waiting;  // by priority
    int pictureTimer = 0, late = 0;
    double latestPicture = 0;
};

// Never destroyed: other threads may still post while the program ends. Made on the main thread, before main.
PostedEvents& postedEvents = *new PostedEvents;

// The modal loops that run, the innermost last.
struct ModalLoop {
    ModalLoop(Window itsWindow, PressOutside function)
        : window(itsWindow), pressedOutside(std::move(function)) {}
    Window window;
    PressOutside pressedOutside;  // of one that drops down
    QEventLoop loop;
    // Needed beside loop.quit(), which has no effect on a loop that hasn't started. It also marks
    // an outer loop that was told to end but must wait for those inside it.
    bool ended = false;
};
std::vector<ModalLoop*> modalLoops;

// The innermost that hasn't been told to end; null when there is none.
ModalLoop* currentLoop() {
    for (auto loop = modalLoops.rbegin(); loop != modalLoops.rend(); ++loop)
        if ((*loop)->window.exists() && !(*loop)->ended) return *loop;
    return nullptr;
}

bool quitting = false;

}  // namespace

WindowBody* modalWindow() {
    const ModalLoop* const loop = currentLoop();
    return loop ? find<WindowBody>(loop->window) : nullptr;
}

bool endsDropDown(Point press) {
    const ModalLoop* const loop = currentLoop();
    if (!loop || !loop->pressedOutside) return false;
    const PressOutside function = loop->pressedOutside;  // the loop may be gone when it returns
    return function(press);
}

bool isQuitting() { return quitting; }

int modalLoopCount() { return int(modalLoops.size()); }

void endModalLoop(Window window) {
    // Goes on after a match, so that every loop of this window ends.
    for (ModalLoop* loop : modalLoops)
        if (loop->window == window) {
            loop->ended = true;
            loop->loop.quit();
        }
}

}  // namespace Internal

using namespace Internal;

Status post(const Event& event, Priority priority) {
    if (!event) return BadParameter;
    postedEvents.add(event, priority);
    return NoError;
}

void runApplicationLoop() {
    showWorkspace();
    postedEvents.waitForPicture();
    QCoreApplication::exec();
    postedEvents.goOn();
    rememberWorkspace();
    // Reset so that modal loops can run again should the main loop be started once more.
    quitting = false;
}

void quitApplicationLoop() {
    // Set so that a modal loop about to start doesn't: runDropDown looks at it just before exec.
    quitting = true;
    QCoreApplication::exit();  // quit() would ask the workspace to close, and so the program again
    noteMouse({});
}

Status runModalLoop(Window window) { return runDropDown(window, {}); }

Status runDropDown(Window window, PressOutside pressedOutside) {
    if (!window.exists()) return InvalidWindow;
    if (const Status status = window.show()) return status;
    ModalLoop run(window, std::move(pressedOutside));
    modalLoops.push_back(&run);
    // Takes the loop off the list however the function is left, even by an exception. Being
    // declared after run, it is destroyed first, so the list never points to a dead loop. Nested
    // calls have returned by then, so ours is the last entry.
    struct Ends {
        ~Ends() {
            modalLoops.pop_back();
            updateActivation();
            if (!modalLoops.empty()) Window::setUserFocus(modalLoops.back()->window);  // Escape is its again
        }
    } ends;
    window.select();
    if (Window::userFocus() != window) Window::setUserFocus(window);  // a palette leaves it to the document
    if (auto* body = find<WindowBody>(window)) startInFirstField(*body);
    // Selecting and focusing can run code that closes the window, ends this loop or quits the
    // program. A loop started after that would miss the call to end it.
    if (window.exists() && !run.ended && !quitting) run.loop.exec();
    return NoError;
}

Status quitModalLoop(Window window) {
    if (std::none_of(modalLoops.begin(), modalLoops.end(),
                     [=](const ModalLoop* loop) { return loop->window == window; }))
        return BadParameter;
    endModalLoop(window);
    return NoError;
}

namespace {

double lastActivity = 0;

struct IdleState {
    double seconds = 0;
    std::function<void()> function;
    Timer timer;
    bool fired = false;

    void look() {
        // With 60 seconds wanted and the last activity 20 seconds ago, 40 remain and the timer is
        // set for those. Activity thus needn't touch a timer that is still running.
        const double rest = lastActivity + seconds - eventTime();
        if (rest > 0) {
            timer.fireIn(rest);
        } else {
            fired = true;
            function();
        }
    }
};
std::vector<std::weak_ptr<IdleState>> idleStates;

}  // namespace

// Timers that still wait look at the time when they fire.
void Internal::noteActivity() {
    lastActivity = eventTime();
    for (const auto& weak : idleStates)
        if (const auto state = weak.lock(); state && std::exchange(state->fired, false))
            state->timer.fireIn(state->seconds);
}

struct Timer::Body {
    QTimer timer;
    std::function<void()> function;
};

Timer::Timer(std::function<void()> function) : body(std::make_shared<Body>()) {
    body->function = std::move(function);
    body->timer.setTimerType(Qt::PreciseTimer);
    // A strong reference here would make the body own itself through its connection. The locked
    // one keeps the function alive while it runs.
    QObject::connect(&body->timer, &QTimer::timeout, &body->timer, [weak = std::weak_ptr(body)] {
        const auto self = weak.lock();  // the function may destroy the timer
        if (self) guarded("a timer", self->function);
    });
}

// The body can outlive the timer while its function runs, so it has to be stopped and not just
// released.
Timer::~Timer() { stop(); }
Timer::Timer(Timer&&) noexcept = default;
Timer& Timer::operator=(Timer&& other) noexcept {
    stop();
    body = std::move(other.body);
    return *this;
}

void Timer::fireIn(double seconds) {
    if (!body) return;
    body->timer.setSingleShot(true);
    body->timer.start(milliseconds(seconds));
}

void Timer::fireEvery(double seconds) {
    if (!body) return;
    body->timer.setSingleShot(false);
    body->timer.start(milliseconds(seconds));
}

void Timer::stop() {
    if (body) body->timer.stop();
}

struct IdleTimer::Body : IdleState {};

IdleTimer::IdleTimer(double seconds, std::function<void()> function) : body(std::make_shared<Body>()) {
    body->seconds = seconds;
    body->function = std::move(function);
    // The state owns this timer, so it is held weakly here as well; the lock keeps it alive if the
    // function destroys the IdleTimer.
    body->timer = Timer([weak = std::weak_ptr(body)] {
        if (const auto self = weak.lock()) self->look();
    });
    body->timer.fireIn(seconds);
    // Destroyed idle timers don't sign off, so their entries are swept out whenever a new one is
    // added.
    std::erase_if(idleStates, [](const auto& other) { return other.expired(); });
    idleStates.push_back(body);
}

IdleTimer::~IdleTimer() = default;
IdleTimer::IdleTimer(IdleTimer&&) noexcept = default;
IdleTimer& IdleTimer::operator=(IdleTimer&&) noexcept = default;

}  // namespace Platform
