#pragma once

#include <array>
#include <string>

#include "platform/control.h"
#include "platform/window.h"
#include "toolkit/progress.h"

// How far long work has come, in a window that shows only when the work is slow: it comes after a few
// seconds, later when most is done already.
class ProgressWindow : public ProgressDisplay {
public:
    static constexpr int controlIds[] = {1, 2};  // of its interface file

    ProgressWindow();
    ~ProgressWindow() override;

    void begin(const std::wstring& format) override;
    void show(int percent) override;
    void end() override;

private:
    bool isDue(int percent, double now) const;
    void open();

    Platform::Window window;
    Platform::Control bar, text;
    std::wstring format;
    std::array<double, 3> delays{5, 10, 15};  // seconds: for less than 50 % done, less than 85 %, any
    double started = -1;                      // when the work first told how far it is; -1: not yet
    double updated = 0;
    bool shown = false;
};
