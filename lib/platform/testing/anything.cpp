#include "platform/testing/anything.h"

#include <algorithm>
#include <chrono>
#include <stdexcept>
#include <utility>

#include "platform/clock.h"
#include "platform/control.h"
#include "platform/input.h"
#include "platform/internal/alertwindow.h"
#include "platform/internal/input.h"
#include "platform/testing/driver.h"

namespace Platform::Testing {

namespace {

constexpr Code shownOnly[] = {ControlKind::StaticText, ControlKind::ProgressBar, ControlKind::Placard,
                              ControlKind::GroupBox, ControlKind::Separator};

bool canBeReached(View view) {
    if (!view.isVisible() || !view.isEnabled()) return false;
    return Window::at(middleOf(view)) == view.window();
}

void collect(View in, std::vector<View>& views) {
    const std::vector<View> inside = in.subviews();
    for (const View view : inside) collect(view, views);
    const Code kind = Control(in).kind();
    if (std::ranges::count(shownOnly, kind) || in.bounds().width < 2 || in.bounds().height < 2) return;
    if ((kind && kind != ControlKind::UserPane) || inside.empty()) views.push_back(in);
}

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
    const auto place = [&](double length, bool moves) {
        return moves ? std::clamp(part * length, 2.0, length - 3) : length / 2;
    };
    return view.convert(Point{place(size.width, lies), place(size.height, !lies)}, Coordinates::View,
                        Coordinates::Workspace);
}

bool isDialog(Window window) {
    const WindowClass kind = window.windowClass();
    return kind < WindowClass::Floating || kind == WindowClass::Sheet || kind == WindowClass::SheetAlert;
}

Window frontDialog() {
    for (Window window = Window::first(); window; window = window.next())
        if (window.isVisible() && isDialog(window)) return window;
    return {};
}

}  // namespace

std::vector<View> viewsToWork(Window window) {
    window.select();
    settle();
    std::vector<View> views;
    collect(window.contentView(), views);
    std::erase_if(views, [&](View view) {
        return view == window.defaultButton() || view == window.cancelButton() ||
               view.controlId().signature == Internal::AnswerSignature || !canBeReached(view);
    });
    return views;
}

std::vector<Deed> deedsWith(View view, const std::filesystem::path& toDrop) {
    std::vector<Deed> deeds;
    const auto add = [&](std::string name, std::function<void()> act) {
        deeds.push_back({std::move(name), [view, act = std::move(act)] {
                             if (canBeReached(view)) act();
                         }});
    };
    const auto drags = [&](double from, double to) {
        add("drag to " + std::to_string(to), [=] { drag(along(view, from), along(view, to)); });
    };
    const Control control(view);
    switch (control.kind()) {
        case ControlKind::Slider:
        case ControlKind::ScrollBar:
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
            for (int tab = control.maximum(); tab > 0; --tab)
                add("tab " + std::to_string(tab), [=] {
                    const double width = view.bounds().width / control.maximum();
                    click(view.convert(Point{(tab - 0.5) * width, 8}, Coordinates::View,
                                       Coordinates::Workspace));
                });
            break;
        case ControlKind::CheckBox:
        case ControlKind::RadioGroup:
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
    for (int shift = 24; shift >= 0; shift -= 8)
        if (const char letter = static_cast<char>(Control(view).kind() >> shift)) kind += letter;
    return std::string(title.begin(), title.end()) + '/' + std::to_string(view.controlId().id) + ' ' + kind;
}

AnyAnswer::AnyAnswer()
    : timer([this] {
          lastHeard = eventTime();
          answerOne();
      }),
      lastHeard(1e9) {  // before the program runs, nobody waits for it
    timer.fireEvery(0.01);
    impatience = std::thread([this] {
        for (; !ends; std::this_thread::sleep_for(std::chrono::milliseconds(50)))
            if (eventTime() > lastHeard + patience) {
                keyAhead(KeyChar::Escape);
                lastHeard = eventTime();
            }
    });
}

AnyAnswer::~AnyAnswer() {
    ends = true;
    impatience.join();
}

void AnyAnswer::leaveDialogs() {
    for (attempts = 0; answerOne(); settle())
        if (attempts > 300) throw std::runtime_error("nothing ends " + describe(frontDialog().contentView()));
}

bool AnyAnswer::answerOne() {
    ++attempts;
    if (const int items = isAsking() ? openMenuItems() : 0) {
        itemsSeen = items;
        if (item < 0 || attempts > 100 || !chooseFromOpenMenu(item % items)) key(KeyChar::Escape);
        return true;
    }
    const bool waitsForMouse = Internal::isTracking() && !isButtonDown();
    const Window dialog = frontDialog();
    if (!dialog && !isAsking() && !waitsForMouse) return false;
    if (!waitsForMouse && dialog && inDialog && !std::ranges::count(worked, dialog)) {
        worked.push_back(dialog);
        const Window around = std::exchange(inWork, dialog);
        inDialog(dialog);
        inWork = around;
        return true;
    }
    if (!waitsForMouse && dialog && dialog == inWork && attempts % 100)
        return false;  // unless one of the desktop's lies over it
    if (waitsForMouse || !answer(2)) key(KeyChar::Escape);
    return true;
}

}  // namespace Platform::Testing
