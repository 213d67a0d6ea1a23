#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "zuvcore/reporter.h"

// Tells the user how far long work has come, in a window that comes when the work is slow, and the work when
// the user wants it to end. For the main thread and the worker.
class MacProgress final : public Zuv::Reporter {
public:
    // The stage is a format for the number of the step and that of all steps: "Step %d of %d".
    MacProgress(std::wstring title, std::wstring stageFormat);
    ~MacProgress() override;

    bool progress(int steps, int step, double fraction) override;
    void report() { Reporter::report(steps, stage, furthest); }  // no farther than before, but still at work
    using Reporter::report;
    void cancel() { cancelled = true; }  // from any thread

    // The user has pressed the cancel key, and nobody else has taken it.
    static void noteCancelKey();

private:
    std::wstring stageText() const;
    static bool pollCancelKey();

    const std::wstring title, stageFormat;
    std::atomic<bool> cancelled = false;

    double started = -1, updated = 0, polled = 0;  // eventTime(); -1: not yet
    bool shown = false;
    int steps = 0, stage = 0;
    double furthest = 0;  // in this stage
    std::uint32_t cancelKeysBefore = 0;
};
