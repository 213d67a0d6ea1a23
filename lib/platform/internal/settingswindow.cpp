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

Window makeWindow(const std::wstring& title, Size room, bool sheet) {
    const int width = static_cast<int>(room.width + 2 * Margin);
    const int height = static_cast<int>(room.height + 2 * Margin);
    const Bounds space = Workspace::usableBounds();
    const int left = space.left + std::max(0, (space.width() - width) / 2), top = space.top + 60;
    const Window window = Window::create(sheet ? WindowClass::Sheet : WindowClass::MovableModal, {},
                                         {left, top, left + width, top + height});
    window.setTitle(title);
    return window;
}

}  // namespace

// Held by a sheet's handler: it goes when the sheet does.
struct SettingsWindow::Question {
    ~Question() {
        if (answered) guarded("the end of a dialog", [this] { answered(false); });
    }
    std::function<void(bool)> answered;
};

SettingsWindow::SettingsWindow(const std::wstring& title, Size room, Window itsParent)
    : parent(itsParent),
      window(makeWindow(title, room, bool(itsParent))),
      question(std::make_shared<Question>()) {
    ownRoom = Control::create(ControlKind::UserPane, {Margin, Margin, room.width, room.height});
    window.contentView().addSubview(ownRoom);
}

void SettingsWindow::addButtons(const std::wstring& agree) {
    const Bounds before = window.bounds(WindowPart::Content);
    const double top = before.height();
    window.resize(before.width(), static_cast<int>(top + ButtonHeight + Margin - 6));
    const auto add = [&](int number, const std::wstring& text, double right) {
        const Control button =
            Control::create(ControlKind::PushButton,
                            {before.width() - right - ButtonWidth, top - 6, ButtonWidth, ButtonHeight}, text);
        button.setControlId({AnswerSignature, number});
        window.contentView().addSubview(button);
        return button;
    };
    window.setDefaultButton(add(1, agree, Margin));
    window.setCancelButton(add(2, L"Cancel", Margin + ButtonWidth + Gap));
}

void SettingsWindow::answer(bool accepted) const {
    const auto answered = std::exchange(question->answered, nullptr);
    if (!answered) return;
    struct End {
        const Window window;
        ~End() { window.dispose(); }
    } end{window};
    if (parent)
        window.hideSheet();
    else
        quitModalLoop(window);
    answered(accepted);
}

Status SettingsWindow::ask(std::function<void(bool)> answered) {
    if (!onMainThread()) return WrongThread;
    question->answered = std::move(answered);
    onAnswer(window, [self = *this](int button) { self.answer(button == 1); });
    const Status status = parent ? window.showSheet(parent) : runModalLoop(window);
    if (status) {
        question->answered = nullptr;
        window.dispose();
    } else if (!parent) {
        answer(false);  // when the window went without one
    }
    return status;
}

}  // namespace Platform::Internal
