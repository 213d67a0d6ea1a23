#pragma once

#include <cstdint>
#include <functional>

#include "platform/status.h"
#include "platform/window.h"

namespace Platform {

// Runs the program until quitApplicationLoop. Requests to open files arrive inside it.
void runApplicationLoop();
void quitApplicationLoop();

// Runs until quitModalLoop is called for the window or the window is gone. Meanwhile no other window takes
// the user's input, except windows above it; events that the program sends reach them all.
Status runModalLoop(Window window);
Status quitModalLoop(Window window);

// A function that the main loop calls later. Main thread only. The last copy of a timer that goes takes the
// timer with it.
class Timer {
public:
    Timer() = default;  // none
    // Not armed yet.
    explicit Timer(std::function<void()> function);
    ~Timer();
    Timer(Timer&& other) noexcept;
    Timer& operator=(Timer&& other) noexcept;

    void fireIn(double seconds);  // once. Arming it again, also from its own function, moves the firing.
    void fireEvery(double seconds);
    void stop();

private:
    std::uint64_t number = 0;
};

// Calls its function once each time the user has done nothing for so many seconds.
class IdleTimer {
public:
    IdleTimer() = default;
    IdleTimer(double seconds, std::function<void()> function);
    ~IdleTimer();
    IdleTimer(IdleTimer&& other) noexcept;
    IdleTimer& operator=(IdleTimer&& other) noexcept;

private:
    std::uint64_t number = 0;
};

// For long work on the main thread: true when the cancel key waits to be read, and takes it. Looks past all
// other input, which stays where it is. Everything else waits as well, timers and commands included.
bool cancelIsWaiting();
// Lets at most one waiting event of the windows' system through: one redraw, one change of size.
bool letOneWindowEventThrough();

}  // namespace Platform
