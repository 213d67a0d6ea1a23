#pragma once

#include <benchmark/benchmark.h>

#include <chrono>
#include <ctime>

// All threads of this program together: what others do on the machine doesn't count.
struct ProcessorTime {
    using duration = std::chrono::nanoseconds;
    using time_point = std::chrono::time_point<ProcessorTime, duration>;
    static time_point now() {
        timespec time;
        clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
        return time_point(std::chrono::seconds(time.tv_sec) + duration(time.tv_nsec));
    }
};

// Runs the subject and the plain way of doing the same in turn, times the subject, and reports as "ratio" how
// many times as long it takes. What the subject needs beforehand isn't timed. Register with UseManualTime().
template <class Clock = std::chrono::steady_clock, class Subject, class Plain, class Prepare>
void CompareWithPlain(benchmark::State& state, Subject subject, Plain plain, Prepare prepare) {
    std::chrono::duration<double> subjectTime{}, plainTime{};
    for (auto _ : state) {
        prepare();
        const auto start = Clock::now();
        subject();
        const auto middle = Clock::now();
        plain();
        plainTime += Clock::now() - middle;
        subjectTime += middle - start;
        state.SetIterationTime(std::chrono::duration<double>(middle - start).count());
    }
    state.counters["ratio"] = subjectTime / plainTime;
}

template <class Clock = std::chrono::steady_clock, class Subject, class Plain>
void CompareWithPlain(benchmark::State& state, Subject subject, Plain plain) {
    CompareWithPlain<Clock>(state, subject, plain, [] {});
}
