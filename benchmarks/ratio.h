#pragma once

#include <benchmark/benchmark.h>

#include <chrono>

#include "zuvcore/testing/processortime.h"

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
