/*
 * Builds a modal window or sheet with room for controls above two buttons, and sees that its
 * question is answered once. The button handler, which the window holds, owns the question; the
 * SettingsWindow has only a weak pointer to it. Buttons, direct answers and a window that goes
 * away all meet in the same function, which ends the sheet or loop, calls back and disposes of the
 * window.
 */
#include "platform/internal/settingswindow.h"

#include <algorithm>

#include "platform/control.h"
#include "platform/eventkinds.h"
#include "platform/internal/alertwindow.h"
#include "platform/internal/dispatch.h"
#include "platform/runloop.h"
#include "platform/workspace.h"

namespace Platform::Internal {

namespace {

constexpr double Margin = 20, ButtonWidth = 90, ButtonHeight = 26, Gap = 10;

// A room of 300 by 100 makes a window of 340 by 166: a margin on each side, and the height of a
// button.
Size around(Size room) { return {room.width + 2 * Margin, room.height + 2 * Margin + ButtonHeight}; }

Window makeWindow(const std::wstring& title, Size content, bool sheet) {
    const int width = static_cast<int>(content.width), height = static_cast<int>(content.height);
    const Bounds space = Workspace::usableBounds();
    // Centred, but a window wider than the space starts at its left edge instead of beyond it.
    const int left = space.left + std::max(0, (space.width() - width) / 2), top = space.top + 60;
    const Window window = Window::create(sheet ? WindowClass::Sheet : WindowClass::MovableModal, {},
                                         {left, top, left + width, top + height});
    window.setTitle(title);
    return window;
}

}  // namespace

struct SettingsWindow::Question {
    ~Question() {
        // Reached with a function still set when the window went without an answer; that counts as
        // Cancel.
        if (answered) guardedCommand("the end of a dialog", [this] { answered(false); });
    }

    void answer(bool accepted) {
        // Taken out first, so that a second answer, even from within the function, finds nothing
        // and returns.
        const auto function = std::exchange(answered, nullptr);
        if (!function) return;
        // Disposes of the window on the way out, after the function has read the controls, and
        // also if it throws.
        struct End {
            const Window window;
            ~End() { window.dispose(); }
        } end{window};
        if (parent)
            window.hideSheet();
        else
            quitModalLoop(window);
        function(accepted);
    }

    const Window window, parent;
    std::function<void(bool)> answered;
};

SettingsWindow::SettingsWindow(const std::wstring& title, Size room, Window parent, const std::wstring& agree,
                               std::function<bool()> check)
    : window(makeWindow(title, around(room), bool(parent))) {
    const View content = window.contentView();
    ownRoom = Control::create(ControlKind::UserPane, {Margin, Margin, room.width, room.height});
    content.addSubview(ownRoom);
    const auto addButton = [&](int number, const std::wstring& text, double right) {
        const Size size = around(room);
        const Control button =
            Control::create(ControlKind::PushButton,
                            {size.width - right - ButtonWidth, size.height - Margin - ButtonHeight + 6,
                             ButtonWidth, ButtonHeight},
                            text);
        button.setControlId({AnswerSignature, number});
        // Bound to the right and bottom, so the buttons follow when resizeRoom changes the window.
        button.setLayout({.right = true, .bottom = true});
        content.addSubview(button);
        return button;
    };
    window.setDefaultButton(addButton(1, agree, Margin));
    // In a window 340 wide Cancel starts at 130 and the first button at 230, with the gap of 10
    // between them.
    window.setCancelButton(addButton(2, L"Cancel", Margin + ButtonWidth + Gap));

    const std::shared_ptr<Question> shared(new Question{window, parent, {}});
    question = shared;
    onAnswer(window, [shared, check = std::move(check)](int button) {
        const auto kept = shared;  // the handler goes with the window
        // The check is asked for button 1 alone; if it answers false nothing happens, and the user
        // can go on.
        if (button != 1 || !check || check()) kept->answer(button == 1);
    });
}

void SettingsWindow::resizeRoom(Size size) const {
    ownRoom.setFrame({Margin, Margin, size.width, size.height});
    window.resize(static_cast<int>(around(size).width), static_cast<int>(around(size).height));
}

void SettingsWindow::answer(bool accepted) const {
    if (const auto kept = question.lock()) kept->answer(accepted);
}

Status SettingsWindow::ask(std::function<void(bool)> answered) const {
    const auto kept = question.lock();
    if (!onMainThread() || !kept) return onMainThread() ? InvalidWindow : WrongThread;
    kept->answered = std::move(answered);
    const Status status = kept->parent ? window.showSheet(kept->parent) : runModalLoop(window);
    if (status) {
        // Cleared before the window goes, or the question's end would call the function despite
        // the error.
        kept->answered = nullptr;
        window.dispose();
    } else if (!kept->parent) {
        kept->answer(false);  // when the window went without one
    }
    return status;
}

}  // namespace Platform::Internal
