#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>

// Times what must be done before the next of its kind comes, so many seconds later. Reports which share of
// them was "late", and the slowest. It is the thread's own time, so that a busy machine doesn't spoil it.
// Register with UseManualTime().
class Steps {
public:
    Steps(benchmark::State& itsState, double limit) : state(itsState), longest(limit) {}
    ~Steps() {
        state.counters["late"] = double(late) / count;
        state.counters["slowest_ms"] = slowest * 1000;
    }
    template <class Step>
    void time(Step step) {
        const double start = now();
        step();
        const double seconds = now() - start;
        state.SetIterationTime(seconds);
        ++count;
        late += seconds > longest;
        slowest = std::max(slowest, seconds);
    }

private:
    static double now() {
        timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
    }

    benchmark::State& state;
    const double longest;
    int count = 0, late = 0;
    double slowest = 0;
};
