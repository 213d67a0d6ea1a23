/*
 * Gathers the views that the mouse can reach in a window, turns what can be done with one into
 * named deeds, and answers the questions that come up meanwhile. viewsToWork finds the views, and
 * deedsWith builds closures that play clicks, drags and keys through the driver. AnyAnswer runs
 * beside them: its timer calls answerOne on the program's thread, also from inside the loops of
 * menus and dialogs. A second thread compares that thread's processor time with the last tick and
 * posts Escape when too much has gone by. The two threads share lastHeard, patience and ends,
 * which are atomic.
 */
#include "platform/testing/anything.h"

#include <pthread.h>

#include <QApplication>
#include <QInputDevice>
#include <QRadioButton>
#include <algorithm>
#include <chrono>
#include <ctime>
#include <stdexcept>
#include <tuple>
#include <utility>

#include "platform/control.h"
#include "platform/input.h"
#include "platform/internal/alertwindow.h"
#include "platform/internal/input.h"
#include "platform/internal/toolbarstrip.h"
#include "platform/internal/window.h"
#include "platform/testing/driver.h"
#include "zuvcore/widestring.h"

namespace Platform::Testing {

namespace {

// Views of these kinds are left out themselves, but collect still goes through what is inside
// them.
constexpr Code shownOnly[] = {ControlKind::StaticText, ControlKind::ProgressBar, ControlKind::Placard,
                              ControlKind::GroupBox, ControlKind::Separator};

// The window found at the view's middle has to be its own, so a view whose middle lies behind
// another window is out of reach.
bool canBeReached(View view) {
    if (!view.isVisible() || !view.isEnabled()) return false;
    return Window::at(middleOf(view)) == view.window();
}

// Inner views come before the one that holds them. The recursion stands before the tests, so a
// button in a group box is listed though the box isn't. A view without a kind, or a user pane, is
// taken only when it has nothing inside.
void collect(View in, std::vector<View>& views) {
    const std::vector<View> inside = in.subviews();
    for (const View view : inside) collect(view, views);
    const Code kind = Control(in).kind();
    if (std::ranges::count(shownOnly, kind) || in.bounds().width < 2 || in.bounds().height < 2) return;
    if ((kind && kind != ControlKind::UserPane) || inside.empty()) views.push_back(in);
}

// The old text is selected, so that typing replaces it. An empty text types nothing and needs
// Delete to clear the field. Tab then moves on from the field.
void enter(View field, const std::wstring& text) {
    click(field);
    key('a', CommandKey);
    if (text.empty()) key(KeyChar::Delete);
    type(text);
    key(KeyChar::Tab);
}

// Along the view's longer side, from 0 to 1.
Point along(View view, double part) {
    const Rect size = view.bounds();
    const bool lies = size.width >= size.height;
    // The ends are kept a little inside the view: in one 100 wide and 16 high, part 0 gives x = 2,
    // part 1 gives x = 97, and y is 8 for both.
    const auto place = [&](double length, bool moves) {
        return moves ? std::clamp(part * length, 2.0, length - 3) : length / 2;
    };
    return view.convert(Point{place(size.width, lies), place(size.height, !lies)}, Coordinates::View,
                        Coordinates::Workspace);
}

Point middleOf(const QWidget& widget, QRect part) {
    const QPoint middle = widget.mapTo(&Internal::workspaceArea(), part.center());
    return {double(middle.x()), double(middle.y())};
}

// Also what has dropped down from a control, with a loop of its own.
bool isDialog(Window window) {
    const WindowClass kind = window.windowClass();
    const Internal::WindowBody* modal = Internal::modalWindow();
    return kind < WindowClass::Floating || kind == WindowClass::Sheet || kind == WindowClass::SheetAlert ||
           (modal && modal->reference() == window);
}

// Takes the first that passes in the order of the windows, or an empty Window when there is none.
Window frontDialog() {
    for (Window window = Window::first(); window; window = window.next())
        if (window.isVisible() && isDialog(window)) return window;
    return {};
}

bool desktopAsks() {
    return std::ranges::any_of(QApplication::topLevelWidgets(), [](const QWidget* widget) {
        return widget->isVisible() && widget->windowType() == Qt::Dialog;
    });
}

Internal::ToolbarStrip* toolbarOf(View view) {
    const auto* body = Internal::find<Internal::ViewBody>(view);
    return body ? dynamic_cast<Internal::ToolbarStrip*>(body->widget()) : nullptr;
}

// For how many seconds a thread has worked, not what it took: a busy machine makes everything last longer,
// and nobody wants an end of what was about to be done.
double workOf(clockid_t thread) {
    timespec time;
    clock_gettime(thread, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

}  // namespace

std::vector<View> viewsToWork(Window window) {
    window.select();
    settle();
    std::vector<View> views;
    // Toolbars are looked for right below the root view, since collect is given the content view
    // only.
    for (const View view : window.rootView().subviews())
        if (toolbarOf(view)) views.push_back(view);
    collect(window.contentView(), views);
    std::erase_if(views, [&](View view) {
        return view == window.defaultButton() || view == window.cancelButton() ||
               view.controlId().signature == Internal::AnswerSignature || !canBeReached(view);
    });
    return views;
}

std::vector<Deed> deedsWith(View view, const std::filesystem::path& toDrop) {
    std::vector<Deed> deeds;
    // Whether the view can be reached is asked when the deed is done, not when the list is made:
    // an earlier deed may have hidden or disabled it.
    const auto add = [&](std::string name, std::function<void()> act) {
        deeds.push_back({std::move(name), [view, act = std::move(act)] {
                             if (canBeReached(view)) act();
                         }});
    };
    const auto drags = [&](double from, double to) {
        add("drag to " + std::to_string(to), [=] { drag(along(view, from), along(view, to)); });
    };
    if (const auto* toolbar = toolbarOf(view)) {
        // The places of the buttons are worked out now, not when the deed is done. After the
        // toolbar has been laid out anew, the list has to be made again.
        for (const int button : toolbar->buttons()) {
            const ToolbarItem item(button < 0 ? 0 : toolbar->items[std::size_t(button)]);
            add("press " + Zuv::WideToUtf8(item.label()),  // nameless: the one with the rest in a menu
                [at = middleOf(*toolbar, toolbar->placeOf(button))] { click(at); });
        }
        return deeds;
    }
    const Control control(view);
    switch (control.kind()) {
        case ControlKind::Slider:
        case ControlKind::ScrollBar:
            // The second drag starts where the first has ended: along 100 points they go from 50
            // to 2, and from 2 to 97.
            drags(0.5, 0);
            drags(0.02, 1);
            add("click its middle", [=] { click(view); });
            break;
        case ControlKind::EditText:
        case ControlKind::UnicodeEditText:
        case ControlKind::ComboBox:
            for (const wchar_t* text : {L"0", L"-1", L"99999", L"", L"x", L"7"})
                add("enter \"" + std::string(text, text + std::wcslen(text)) + '"',
                    [=] { enter(view, text); });
            break;
        case ControlKind::Tabs:
            // From the last tab to the first, each clicked at the middle of an equal share of the
            // width: with 3 tabs on 300 points, tab 3 is clicked at x = 250 and tab 1 at x = 50.
            for (int tab = control.maximum(); tab > 0; --tab)
                add("tab " + std::to_string(tab), [=] {
                    const double width = view.bounds().width / control.maximum();
                    click(view.convert(Point{(tab - 0.5) * width, 8}, Coordinates::View,
                                       Coordinates::Workspace));
                });
            break;
        case ControlKind::RadioGroup:
            for (const QRadioButton* button :
                 Internal::find<Internal::ViewBody>(view)->widget()->findChildren<QRadioButton*>())
                add("choose " + button->text().toStdString(),
                    [at = middleOf(*button, button->rect())] { click(at); });
            break;
        case ControlKind::CheckBox:
        case ControlKind::PopUpButton:
        case ControlKind::PushButton:
        case ControlKind::BevelButton:
            add("click", [=] { click(view); });
            break;
        case ControlKind::PopUpArrow:  // of a slider that shows while it is dragged
            add("click", [=] { click(view); });
            for (const int way : {-200, 200})
                add("drag by " + std::to_string(way), [=] {
                    const Point middle = middleOf(view);
                    drag(middle, {middle.x + way, middle.y + way});
                });
            break;
        default:  // of the program's own: nobody knows what it understands
            add("click", [=] { click(view); });
            add("click twice", [=] { click(view, 2); });
            add("click with the right button", [=] { click(view, 1, 0, 2); });
            drags(0.2, 0.8);
            if (!toDrop.empty()) add("drop a file", [=] { dropFiles(middleOf(view), {toDrop}); });
            break;
    }
    return deeds;
}

std::string describe(View view) {
    const std::wstring title = view.window().title();
    std::string kind;
    // The kind holds up to four letters, the first in the highest byte. Bytes that are zero add
    // nothing.
    for (int shift = 24; shift >= 0; shift -= 8)
        if (const char letter = static_cast<char>(Control(view).kind() >> shift)) kind += letter;
    return std::string(title.begin(), title.end()) + '/' + std::to_string(view.controlId().id) + ' ' + kind;
}

AnyAnswer::AnyAnswer()
    : timer([this] { tick(); }), lastHeard(1e9) {  // before the program runs, nobody waits for it
    timer.fireEvery(0.01);
    QInputDevice::primaryKeyboard();  // made by whoever asks first, and it belongs to this thread
    clockid_t program;
    pthread_getcpuclockid(pthread_self(), &program);
    // Started last, when the members it reads are ready. With lastHeard at 5 and a patience of 2,
    // Escape comes once the thread has worked for more than 7 seconds, and again after more than 9
    // if no tick has come between.
    impatience = std::thread([this, program] {
        for (; !ends; std::this_thread::sleep_for(std::chrono::milliseconds(50)))
            if (const double now = workOf(program); now > lastHeard + patience) {
                keyAhead(KeyChar::Escape);
                lastHeard = now;
            }
    });
}

AnyAnswer::~AnyAnswer() {
    // The thread uses members of this object, so it has to be over before they go. It looks at
    // ends about every 50 milliseconds.
    ends = true;
    impatience.join();
}

void AnyAnswer::tick() {
    // This is the clock of the thread that ticks, the same one the second thread reads through its
    // clock id.
    lastHeard = workOf(CLOCK_THREAD_CPUTIME_ID);
    // A timer doesn't fire before it returns, and the answer may lead to a question that wants one first.
    Timer meanwhile([this] { tick(); });
    meanwhile.fireEvery(0.1);
    answerOne();
}

// With a menu of 3 items the deed is done for items 0, 1 and 2. When no menu pops up, itemsSeen
// stays 0 and it is done once.
void AnyAnswer::tryAllItems(const Deed& deed) {
    item = 0;
    do {
        itemsSeen = 0;
        deed.act();
        leaveDialogs();
    } while (++item < itemsSeen);
    item = -1;
}

// Answers until nothing is left to answer. The count goes up with each key or click that answers,
// so a question that always comes back ends in an exception.
void AnyAnswer::leaveDialogs() {
    for (attempts = 0; answerOne(); settle())
        if (attempts > 300) throw std::runtime_error("nothing ends " + describe(frontDialog().contentView()));
}

// Does one thing at most, and returns false when there is nothing for it to answer.
bool AnyAnswer::answerOne() {
    // A dialog that has gone and is shown again later is worked again.
    std::erase_if(worked, [](Window dialog) { return !dialog.isVisible(); });
    if (const int items = isAsking() ? openMenuItems() : 0) {
        itemsSeen = items;
        ++attempts;
        if (!itemNamed.empty() && chooseFromOpenMenu(itemNamed)) return true;
        // The item goes round: 7 in a menu of 3 chooses the one at 1. After 100 attempts Escape
        // takes over, in case the choice itself brings the menu back.
        if (item < 0 || attempts > 100 || !chooseFromOpenMenu(item % items)) key(KeyChar::Escape);
        return true;
    }
    // Not only until the program has seen that the mouse was let go.
    const bool waitsForMouse = Internal::isTracking() && !isButtonDown();
    // The first look at such a wait does nothing but report it. Only when the next look finds it
    // still there is it answered.
    if (std::exchange(waited, waitsForMouse) != waitsForMouse && waitsForMouse) return true;
    const Window dialog = frontDialog();
    const bool waits = (isAsking() && QApplication::activePopupWidget()) || desktopAsks();
    if (!dialog && !waits && !waitsForMouse) return false;
    if (!waitsForMouse && dialog && inDialog && !std::ranges::count(worked, dialog)) {
        worked.push_back(dialog);
        inWork.push_back(dialog);
        // Work on the dialog starts from a timer of its own, so that this call returns first. It
        // may call tryAllItems or leaveDialogs, which change the three numbers, so they are put
        // back afterwards.
        work.emplace_back([this, dialog, before = std::tuple(item, itemsSeen, attempts)] {
            item = -1;
            inDialog(dialog);
            std::tie(item, itemsSeen, attempts) = before;
            std::erase(inWork, dialog);
        });
        work.back().fireIn(0);
        return true;
    }
    const bool isElsewhere = waitsForMouse || desktopAsks();  // than in the dialog
    // A dialog in work, or one whose way out is just being clicked, is left alone. That lets
    // leaveDialogs, called from within inDialog, end the questions in front and return while the
    // dialog itself stays open.
    const bool isLeft = dialog && (dialog == answering || std::ranges::count(inWork, dialog));
    if (isLeft && !isElsewhere) return false;
    ++attempts;
    // The click or key runs event loops in which a tick can come back here, so the dialog is
    // marked for that time, and the outer mark returns afterwards.
    const Window before = std::exchange(answering, dialog);
    const View wayOut = isElsewhere ? View() : dialog.cancelButton();
    wayOut ? click(wayOut) : key(KeyChar::Escape);
    answering = before;
    return true;
}

}  // namespace Platform::Testing
