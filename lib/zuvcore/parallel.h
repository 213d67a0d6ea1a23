#pragma once

#include <algorithm>
#include <cstdint>
#include <deque>
#include <functional>
#include <future>
#include <thread>
#include <utility>

// Work on several threads whose results are taken on this one, in order. For each i below the count, start(i)
// gives a function to run on another thread, and take(i, result) gets what it returns. No more are under way
// than keep all cores busy.
template <class Start, class Take>
void RunInOrder(int count, Start start, Take take) {
    const std::size_t most = 2 * std::max(1u, std::thread::hardware_concurrency());
    // One alone can as well run here, as can all when the system has no threads left.
    const std::launch where = count > 1 ? std::launch::async | std::launch::deferred : std::launch::deferred;
    std::deque<decltype(std::async(where, start(0)))> underWay;
    for (int next = 0, taken = 0; taken < count; ++taken) {
        for (; next < count && underWay.size() < most; ++next)
            underWay.push_back(std::async(where, start(next)));
        auto result = underWay.front().get();
        underWay.pop_front();
        take(taken, std::move(result));
    }
}

// Calls work(i) for each i below the count, in any order and on all cores, this thread's among them. Returns
// when all are done; an exception ends the work and comes out here.
void ShareAmongCores(int count, const std::function<void(int)>& work);
// The same for work on so many pixels in all. A few are done here, before others would have woken up.
void SharePixelsAmongCores(std::int64_t pixels, int count, const std::function<void(int)>& work);
