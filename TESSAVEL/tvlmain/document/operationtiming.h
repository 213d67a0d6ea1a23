#pragma once

#include <sys/resource.h>

#include <ctime>

// How long an operation took: shown, and put on the clipboard for a table, when the
// environment variable TESSAVELTIMING is set.
class OperationTiming {
public:
    OperationTiming();
    void report(const wchar_t* operation) const;

private:
    std::time_t started;
    std::clock_t processor;
    rusage usage;
};
