#pragma once

#include <sys/resource.h>

#include <ctime>

// How long a stroke took that was done again: shown, and put on the clipboard for a table, when the
// environment variable TESSAVELTIMING is set.
class ReapplyTiming {
public:
    ReapplyTiming();
    void report() const;

private:
    std::time_t started;
    std::clock_t processor;
    rusage usage;
};
