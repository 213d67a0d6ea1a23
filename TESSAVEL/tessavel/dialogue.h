#pragma once

#include <optional>

#include "toolkit/cursors.h"
#include "toolkit/progresswindow.h"
#include "tvlmain/program.h"

// How far long work is. What it has told in the status bar goes with it.
class WorkProgress final : public ProgressWindow {
public:
    void end() override;
};

// What the engine asks and tells the user.
class Dialogue final : public UserDialogue {
public:
    Dialogue() { install(); }

    bool isQuiet() override;
    bool alertText(const std::wstring& message, const std::wstring& explanation, AlertKind kind) override;
    bool askImageExtent(VumoDocument& document, CanvasMargins& margins) override;
    void showStatusMessage(std::uint32_t message) override;
    void showStatusText(const std::wstring& text) override;
    void hideProgressWindow() override;
    void showWaitCursor(bool show) override;

private:
    std::optional<WaitCursor> waiting;
    int waits = 0;
};
