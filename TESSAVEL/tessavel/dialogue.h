#pragma once

#include <optional>

#include "toolkit/cursors.h"
#include "tvlmain/program.h"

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
