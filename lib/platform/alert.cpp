/*
 * Builds alert windows and brings back the number of the button pressed: 1 for the default, 2 for
 * cancel, 3 for the other one. makeWindow measures the texts, places everything and gives each
 * button its number as control id, which onAnswer later reads from the event. runAlert waits for
 * that number in a modal loop, while showAlertSheet returns at once and passes it to a function
 * or, as a command, to the parent. tellException uses the same alerts for errors caught elsewhere,
 * but shows them from a timer.
 */
#include "platform/alert.h"

#include <QApplication>
#include <QFontMetrics>
#include <QTimer>
#include <algorithm>
#include <new>

#include "platform/control.h"
#include "platform/eventkinds.h"
#include "platform/files.h"
#include "platform/internal/alertwindow.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/look.h"
#include "platform/internal/window.h"
#include "platform/program.h"
#include "platform/runloop.h"
#include "platform/workspace.h"

namespace Platform {
namespace {

constexpr int Margin = 20, IconSide = 48, TextLeft = Margin + IconSide + 16, TextWidth = 330;
constexpr int ButtonHeight = 26, ButtonGap = 10;

// A word as long as a page would push the buttons off the screen.
std::wstring shortened(const std::wstring& word) {
    // Longer words keep their first and last 150 characters, so the end of a file's name, with its
    // extension, can still be read.
    constexpr std::size_t longest = 300;
    if (word.size() <= longest) return word;
    return word.substr(0, longest / 2) + L'…' + word.substr(word.size() - longest / 2);
}

// The name of a file may be wider than the alert, without a blank to break the line at: it breaks anywhere.
std::wstring breakable(const std::wstring& text, SystemFont font) {
    std::wstring result;
    for (std::size_t from = 0; from < text.size();) {
        // The end lies just past the next blank or line break, or at the end of the text, where
        // npos is cut down to the last index. "ab cd" gives "ab " and then "cd".
        const std::size_t end = std::min(text.find_first_of(L" \n", from), text.size() - 1) + 1;
        const std::wstring word = shortened(text.substr(from, end - from));
        const bool fits = measureText(word, font).width <= TextWidth;
        // A word too wide for a line gets a zero-width space before each character, where the line
        // may break. Combining marks get none, since they must stay with the character before
        // them.
        for (const wchar_t c : word)
            result.append(fits || QChar::isMark(char32_t(c)) ? 0 : 1, L'\u200B') += c;
        from = end;
    }
    return result;
}

// The height when wrapped at TextWidth. Empty text gives 0, by which makeWindow knows that there
// is no explanation and leaves out its gap, too.
int heightOf(const std::wstring& text, SystemFont font) {
    if (text.empty()) return 0;
    const QRect room(0, 0, TextWidth, 10000);
    return QFontMetrics(Internal::fontFor(font))
               .boundingRect(room, Qt::TextWordWrap, QString::fromStdWString(text))
               .height() +
           2;
}

// Room for the text and 32 more, but at least 84: a text 40 wide gets 84, one 100 wide gets 132.
int widthOf(const std::wstring& buttonText) {
    return std::max(84, int(measureText(buttonText, SystemFont::System).width) + 32);
}

// The height must come from heightOf with the same font, as the label has the width that was
// measured there.
Control addText(View in, const std::wstring& text, SystemFont font, int top, int height) {
    const Control label =
        Control::create(ControlKind::StaticText, {TextLeft, double(top), TextWidth, double(height)}, text);
    label.setFont(font);
    label.setWrapping(true);
    in.addSubview(label);
    return label;
}

Icon iconOf(Alert::Kind kind) {
    return Icon::stock(kind == Alert::Kind::Note      ? "note"_code
                       : kind == Alert::Kind::Caution ? "caut"_code
                                                      : "stop"_code);
}

// Sizes the window before creating it, since the position depends on the size. With a text 40 high
// and two buttons of 84, the width is 84 + 330 + 20 = 434, the buttons begin at 20 + 48 + 18 = 86,
// and the height is 86 + 26 + 16 = 128. The result may be an empty window, which callers have to
// expect.
Window makeWindow(const Alert& alert, WindowClass windowClass) {
    const std::wstring message = breakable(alert.message, SystemFont::EmphasizedSystem),
                       explanation = breakable(alert.explanation, SystemFont::SmallSystem);
    const int messageHeight = heightOf(message, SystemFont::EmphasizedSystem);
    const int explanationHeight = heightOf(explanation, SystemFont::SmallSystem);
    const int textHeight = messageHeight + (explanationHeight ? 8 + explanationHeight : 0);
    // Must agree with the placing of the buttons below. The third button counts two gaps, as it
    // stands apart at the left.
    const int buttonsWidth = widthOf(alert.defaultText) +
                             (alert.cancel ? ButtonGap + widthOf(alert.cancelText) : 0) +
                             (alert.otherText.empty() ? 0 : 2 * ButtonGap + widthOf(alert.otherText));
    const int width = TextLeft + std::max(TextWidth, buttonsWidth) + Margin;
    const int buttonTop = Margin + std::max(IconSide, textHeight) + 18;
    const int height = buttonTop + ButtonHeight + Margin - 4;

    // Centred across, with a third of the spare height above. An alert larger than the room starts
    // at its top left corner instead of beyond it.
    const Bounds room = Workspace::usableBounds();
    const int left = room.left + std::max(0, (room.width() - width) / 2);
    const int top = room.top + std::max(0, (room.height() - height) / 3);
    const Window window = Window::create(windowClass, {}, {left, top, left + width, top + height});
    if (!window) return window;
    window.setTitle(program().name);
    const View content = window.contentView();

    const Control icon = Control::create(ControlKind::IconView, {Margin, Margin, IconSide, IconSide});
    icon.setContent({.type = ControlContent::Type::Icon, .icon = iconOf(alert.kind)});
    content.addSubview(icon);
    addText(content, message, SystemFont::EmphasizedSystem, Margin, messageHeight);
    if (explanationHeight)
        addText(content, explanation, SystemFont::SmallSystem, Margin + messageHeight + 8, explanationHeight);

    // The signature tells these buttons from other controls in onAnswer, and the number becomes
    // the answer.
    const auto addButton = [&](int number, const std::wstring& text, int x) {
        const Control button =
            Control::create(ControlKind::PushButton,
                            {double(x), double(buttonTop), double(widthOf(text)), ButtonHeight}, text);
        button.setControlId({Internal::AnswerSignature, number});
        content.addSubview(button);
        return button;
    };
    // The left edge of the button placed last; the row grows from here to the left. In a window
    // 434 wide with buttons of 84, the default one stands at 330 and the cancel one at 236.
    int right = width - Margin - widthOf(alert.defaultText);
    const Control confirm = addButton(1, alert.defaultText, right);
    window.setDefaultButton(confirm);
    // Holds only without a cancel button, which takes this role over below. Esc on a mere message
    // therefore answers 1.
    window.setCancelButton(confirm);  // Esc puts a mere message away, too
    if (alert.cancel) {
        right -= ButtonGap + widthOf(alert.cancelText);
        window.setCancelButton(addButton(2, alert.cancelText, right));
    }
    if (!alert.otherText.empty()) addButton(3, alert.otherText, TextLeft);
    return window;
}

}  // namespace

int runAlert(const Alert& alert) {
    if (!Internal::onMainThread()) return 2;
    const Window window = makeWindow(alert, WindowClass::MovableAlert);
    // The handler refers to this variable on the stack, so the window is disposed of before the
    // function returns. 0 means no answer yet and turns into 2 at the end.
    int answer = 0;
    Internal::onAnswer(window, [&](int button) {
        if (!answer) answer = button;  // keys typed ahead may still press another button
        quitModalLoop(window);
    });
    window.show();
    window.select();
    runModalLoop(window);
    window.dispose();
    return answer ? answer : 2;
}

// The command goes out after the sheet is gone, as the function below disposes of it before
// calling back.
Status showAlertSheet(const Alert& alert, Window parent) {
    return Internal::showAlertSheet(alert, parent, [parent](int button) {
        Event command(Events::CommandProcess);
        command.set(Params::Command, {.id = button == 1   ? AlertCommand::Default
                                            : button == 2 ? AlertCommand::Cancel
                                                          : AlertCommand::Other});
        send(command, parent);
    });
}

namespace Internal {

namespace {

bool isSeen() {
    const QWidgetList windows = QApplication::topLevelWidgets();
    return std::any_of(windows.begin(), windows.end(), [](const QWidget* w) { return w->isVisible(); });
}

// Inside a handler of the exception.
Alert alertOfException() {
    Alert alert{.kind = Alert::Kind::Stop};
    try {
        // Throws the current exception again to sort it by type. Without one being handled, this
        // would end the program.
        throw;
    } catch (const std::bad_alloc&) {
        alert.message = L"There isn’t enough memory for that.";
        alert.explanation = L"Close other pictures or programs, and try again.";
    } catch (...) {
        alert.message = L"An error in " + program().name + L" has ended that.";
        alert.explanation = L"Save your work under another name before you go on.";
    }
    return alert;
}

}  // namespace

// The exception is reported in any case; the alert comes only on the main thread, with a window in
// view and no other such alert pending. Its text is made at once, in the lambda's capture, because
// the exception can no longer be asked when the timer fires.
void tellException(const char* where) noexcept {
    reportException(where);
    static bool telling = false;
    if (telling || !onMainThread() || isQuitting()) return;
    try {
        if (!isSeen()) return;
        // Later: what was thrown may have left a handler half done.
        QTimer::singleShot(0, qApp, [alert = alertOfException()] {
            guarded("an alert", [&] { runAlert(alert); });
            telling = false;
        });
        // Set only once the timer is started: had that thrown, the flag would stay true and hold
        // back all later alerts.
        telling = true;
    } catch (...) {
        reportException("an alert");
    }
}

void onAnswer(Window window, std::function<void(int)> answered) {
    Handler::install(window, {Events::ControlHit},
                     [answered = std::move(answered)](HandlerCall&, const Event& event) {
                         const ControlId id = event.valueOr(Params::View, {}).controlId();
                         // Leaves hits on other controls to other handlers.
                         if (id.signature != AnswerSignature) return EventNotHandled;
                         answered(id.id);
                         return NoError;
                     });
}

// True for button 1 alone, so an alert that could not be shown counts as a no and the file is
// kept.
bool mayReplace(const std::filesystem::path& file) {
    return runAlert({.kind = Alert::Kind::Caution,
                     .message = L"“" + displayName(file) + L"” already exists. Do you want to replace it?",
                     .explanation = L"Replacing it overwrites what it holds now.",
                     .defaultText = L"Replace",
                     .cancel = true}) == 1;
}

Status showAlertSheet(const Alert& alert, Window parent, std::function<void(int)> answered) {
    if (!onMainThread()) return WrongThread;
    if (!parent.exists()) return InvalidWindow;
    const Window sheet = makeWindow(alert, WindowClass::SheetAlert);
    if (!sheet) return InvalidWindow;
    onAnswer(sheet, [sheet, answered = std::move(answered)](int button) {
        // The copy is needed because disposing of the sheet destroys this lambda with what it
        // captured.
        const auto function = answered;  // which goes with the sheet
        sheet.hideSheet();
        sheet.dispose();
        function(button);
    });
    const Status status = sheet.showSheet(parent);
    // A status other than 0 means that the sheet did not appear: it is disposed of here, and
    // answered is not called.
    if (status) sheet.dispose();
    return status;
}

}  // namespace Internal
}  // namespace Platform
