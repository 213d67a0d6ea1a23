#pragma once

#include <exception>

#include "zuvcore/handle.h"

namespace Zuv {

// Who wants to know how far long work on a model has come. Each program has its own, which shows it.
class Reporter : public Handlable {
public:
    // Ends the work. It isn't an error: handlers of ZuvError let it pass.
    struct Abandoned : std::exception {
        const char* what() const noexcept override { return "Operation abandoned"; }
    };

    // Of so many steps, counted from 0, a fraction of this one is done. True when the user wants to stop.
    // Readers don't know how many steps there will be, and say 0.
    virtual bool progress(int steps, int step, double fraction) = 0;

    // The same for those who do the work: throws Abandoned when they shall stop.
    void report(int steps, int step, double fraction) {
        if (progress(steps, step, fraction)) throw Abandoned();
    }
};

// Shows nothing and never stops.
struct SilentReporter final : Reporter {
    bool progress(int, int, double) override { return false; }
};

}  // namespace Zuv
