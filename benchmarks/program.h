#pragma once

#include <benchmark/benchmark.h>

#include <cstdlib>

#include "platform/application.h"
#include "platform/testing/driver.h"

// The main of benchmarks that work the paint program with mouse and keys. Program starts it, opens what they
// need, and ends it.
template <class Program>
int RunWithProgram(int argc, char** argv) {
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    const Platform::Application application(argc, argv, Platform::Starts::Freely);
    Platform::Testing::setWorkspaceSize(1920, 1080);
    benchmark::Initialize(&argc, argv);
    const Program program;
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
