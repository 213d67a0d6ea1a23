#pragma once

#include <algorithm>

#include "toolkit/cancellablework.h"
#include "toolkit/progress.h"
#include "zuvcore/reporter.h"

// Shows how far reading or drawing a model has come, and stops it when the user cancels.
class TessavelReporter final : public Zuv::Reporter {
public:
    bool progress(int steps, int step, double fraction) override {
        // Readers don't know how many steps there will be.
        const double done = steps > 0 ? (step + fraction) / steps : fraction;
        return !SetProgress(std::clamp(done, 0.0, 1.0)) || UserCancelled();
    }

private:
    const CancellableWork work;
};
