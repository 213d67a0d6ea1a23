#pragma once

#include <functional>
#include <memory>

#include "platform/status.h"
#include "platform/window.h"

namespace Platform {

// Runs the program until quitApplicationLoop. Requests to open files arrive inside it.
void runApplicationLoop();
void quitApplicationLoop();

// Runs until quitModalLoop is called for the window, or it is gone or hidden. Meanwhile no other window takes
// the user's input, except windows above it; events that the program sends reach them all.
Status runModalLoop(Window window);
Status quitModalLoop(Window window);

// Calls its function from the main loop. Main thread only. The function may stop, arm again or destroy the
// timer.
class Timer {
public:
    Timer() = default;                               // none
    explicit Timer(std::function<void()> function);  // not armed yet
    ~Timer();
    Timer(Timer&&) noexcept;
    Timer& operator=(Timer&&) noexcept;

    void fireIn(double seconds);  // once. Arming it again moves the firing.
    void fireEvery(double seconds);
    void stop();

private:
    struct Body;
    std::shared_ptr<Body> body;
};

// Calls its function once each time the user has done nothing for so many seconds.
class IdleTimer {
public:
    IdleTimer() = default;
    IdleTimer(double seconds, std::function<void()> function);
    ~IdleTimer();
    IdleTimer(IdleTimer&&) noexcept;
    IdleTimer& operator=(IdleTimer&&) noexcept;

private:
    struct Body;
    std::shared_ptr<Body> body;
};

// For long work on the main thread: true when the user has pressed the cancel key, and takes that press. All
// else that waits goes on waiting, timers and commands included.
bool cancelIsWaiting();
// For work that the user needn't wait for: true when a key, the mouse's button or wheel, or a pen has been
// used meanwhile. Takes nothing, and what waits goes on waiting.
bool inputIsWaiting();
// After long work: drops the keys and clicks that wait. They were meant for what showed before it.
void dropWaitingInput();
// Lets at most one waiting event of the workspace itself through: a redraw, a change of size. False when none
// waits.
bool letOneWindowEventThrough();

}  // namespace Platform
