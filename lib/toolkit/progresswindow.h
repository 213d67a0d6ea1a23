#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>

#include "platform/control.h"
#include "platform/window.h"
#include "toolkit/progress.h"

// How far long work has come, in a window that shows only when the work is slow: it comes after a few
// seconds, later when most is done already.
class ProgressWindow : public ProgressDisplay {
public:
    static constexpr int controlIds[] = {1, 2, 3};  // of its interface file

    // In seconds: when it comes for work that is less than 50 % done, less than 85 %, and any.
    using Delays = std::array<double, 3>;
    explicit ProgressWindow(const Delays& itsDelays = {5, 10, 15});
    ~ProgressWindow() override;

    // What the user wants of it: asked when work begins.
    struct Wishes {
        bool visible = true;
        Delays delays;
        std::optional<Zuv::IntPoint> corner;  // of its content
    };
    std::function<void(Wishes& wishes)> askPreferences;

    void begin(const std::wstring& format) override;
    void show(int percent) override;
    void end() override;

    // For those who know by themselves when it is time: shows it at once, with a second line of text if there
    // is one.
    void showStage(const std::wstring& title, const std::wstring& stage, int percent);

private:
    bool isDue(int percent, double now) const;
    void open(bool withStage);

    Platform::Window window;
    Platform::Control bar, text, stageText;
    std::wstring format;
    Wishes wishes;
    double started = -1;  // when the work first told how far it is; -1: not yet
    double updated = 0;
    bool shown = false;
};
