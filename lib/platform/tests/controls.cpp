/*
 * Drives controls with simulated clicks, keys and menu choices and checks the values, texts and
 * result codes that follow. The fixture owns one window, whose handler puts down in hits the
 * control and its value at a ControlHit, so a test can tell what the user did from what the
 * program set. A menu is answered by a step handed to whenAsked before the click that opens it,
 * because the checks after the click count on the menu being closed. Points inside a control go
 * through at, which turns them into workspace points for the mouse.
 */
#include "platform/control.h"

#include <gtest/gtest.h>

#include "platform/clipboard.h"
#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/testing/soon.h"

namespace Platform {
namespace {

using namespace Testing;

struct Controls : ::testing::Test {
    Window window = Window::create(WindowClass::Document, {}, {100, 100, 500, 400});
    std::vector<std::pair<Control, int>> hits;  // the control and its value at that moment

    Controls() {
        window.show();
        window.select();
        Handler::install(window, {Events::ControlHit}, [this](HandlerCall&, const Event& event) {
            const Control control(event.valueOr(Params::View, {}));
            hits.emplace_back(control, control.value());
            return EventNotHandled;
        });
    }
    ~Controls() override {
        // The window goes while the members still exist: the handler writes to hits through this,
        // so a hit that comes during dispose or settle must still find the list.
        window.dispose();
        settle();
    }

    Control add(Code kind, const Rect& frame, const std::wstring& title = {}) {
        const Control control = Control::create(kind, frame, title);
        window.contentView().addSubview(control);
        settle();
        return control;
    }
    // A point of the control's, in the workspace.
    static Point at(Control control, double x, double y) {
        return control.convert(Point{x, y}, Coordinates::View, Coordinates::Workspace);
    }
};

TEST_F(Controls, HaveTheirNewValueAtTheHitAndReportNothingOfTheProgramsChanges) {
    const Control box = add(ControlKind::CheckBox, {10, 10, 100, 20}, L"Box");
    const Control group = add(ControlKind::RadioGroup, {10, 40, 100, 60}, L"One\nTwo\nThree");
    const Control tabs = add(ControlKind::Tabs, {150, 10, 200, 100}, L"First\nSecond\nThird");
    const Control slider = add(ControlKind::Slider, {150, 130, 200, 20});
    slider.setRange(0, 100);

    for (const Control& control : {box, group, tabs, slider}) control.setValue(2);
    box.setValue(0);
    settle();
    EXPECT_TRUE(hits.empty());

    click(box);
    // The group is 60 high with three lines, so 50 falls in the third, from 40 to 60. The slider
    // is 200 wide over 0 to 100: 190 is about 95, and asking for more than 85 leaves room for the
    // thumb.
    click(at(group, 8, 50));
    click(at(tabs, 140, 12));
    click(at(slider, 190, 10));
    ASSERT_EQ(hits.size(), 4u);
    EXPECT_EQ(hits[0], std::pair(box, 1));
    EXPECT_EQ(hits[1], std::pair(group, 3));
    EXPECT_EQ(hits[2], std::pair(tabs, 3));
    EXPECT_EQ(hits[3].first, slider);
    EXPECT_GT(hits[3].second, 85);

    // The toolkit's check boxes are turned over by their wrapper.
    box.setAutoToggle(false);
    // Without the automatic change the click still counts as a hit, but the value stays at the 1
    // of the first click. The disabled box below adds no sixth hit.
    click(box);
    EXPECT_EQ(hits.back(), std::pair(box, 1));
    box.setEnabled(false);
    click(box);
    EXPECT_EQ(hits.size(), 5u);
}

TEST_F(Controls, ScrollBarsCallTheirActionWithTheThumbMovedAndTheStepsLeftToIt) {
    const Control bar = add(ControlKind::ScrollBar, {10, 10, 15, 200});
    bar.setRange(0, 100);
    bar.setViewSize(50);
    bar.setValue(10);
    std::vector<std::pair<int, int>> calls;  // part, value
    // An arrow's call finds the value at 10 and nothing here moves it, so the next call finds 10
    // again. For PageDown the action itself adds the view size: the call is noted first, with 10,
    // and then the value becomes 10 + 50 = 60.
    bar.setAction([&](Control control, int part) {
        calls.emplace_back(part, control.value());
        if (part == ControlPart::PageDown) control.setValue(control.value() + control.viewSize());
    });

    click(at(bar, 7, 4));
    click(at(bar, 7, 196));
    click(at(bar, 7, 170));
    ASSERT_EQ(calls.size(), 3u);
    EXPECT_EQ(calls[0], std::pair(ControlPart::UpArrow, 10));
    EXPECT_EQ(calls[1], std::pair(ControlPart::DownArrow, 10));
    EXPECT_EQ(calls[2], std::pair(ControlPart::PageDown, 10));
    EXPECT_EQ(bar.value(), 60);

    calls.clear();
    // The drag has to begin on the thumb, and 130 lies on it with the value at 60, where the page
    // step left it. Now the bar moves the value by itself, since the action does nothing for the
    // indicator.
    drag(at(bar, 7, 130), at(bar, 7, 60));
    ASSERT_GE(calls.size(), 3u) << "every step of the thumb";
    EXPECT_EQ(calls.back().first, ControlPart::Indicator);
    EXPECT_EQ(calls.back().second, bar.value());
    EXPECT_LT(bar.value(), 20);
    EXPECT_TRUE(hits.empty());

    // Held down, an arrow goes on.
    calls.clear();
    press(at(bar, 7, 196));
    EXPECT_TRUE(soon([&] { return calls.size() >= 3; }));
    release(at(bar, 7, 196));
}

TEST_F(Controls, PopUpButtonsSendTheCommandWhileTheyStillHaveTheirOldValue) {
    const Control button = add(ControlKind::PopUpButton, {10, 10, 140, 24});
    button.menu().append(L"Metres", "metr"_code);
    button.menu().append(L"Feet", "feet"_code);
    button.setRange(1, 2);

    std::vector<std::string> log;
    const auto note = [&](const char* what) { log.push_back(what + std::to_string(button.value())); };
    // Notes the button's value at all three events and leaves the control's own work to go on. At
    // the command it must still be 1, while the hit recorded by the fixture already has 2. The
    // place of "process 1" in the log isn't fixed, so it is searched for.
    Handler::install(button, {Events::MenuPopulate, Events::CommandProcess, Events::MenuEndTracking},
                     [&](HandlerCall&, const Event& event) {
                         if (event.is(Events::MenuPopulate)) note("populate ");
                         if (event.is(Events::CommandProcess)) note("process ");
                         if (event.is(Events::MenuEndTracking)) note("end ");
                         return EventNotHandled;
                     });
    whenAsked([] { EXPECT_TRUE(chooseFromOpenMenu(L"Feet")); });
    click(button);
    EXPECT_EQ(button.value(), 2);
    EXPECT_EQ(hits, (std::vector{std::pair(button, 2)}));
    ASSERT_EQ(log.size(), 3u);
    EXPECT_EQ(log[0], "populate 1");
    EXPECT_NE(std::find(log.begin(), log.end(), "process 1"), log.end());

    whenAsked([] { key(KeyChar::Escape); });
    click(button);
    EXPECT_EQ(button.value(), 2);
    EXPECT_EQ(hits.size(), 1u);
}

TEST_F(Controls, WhatIsTypedLeadsToTheEntryOfAList) {
    const Control button = add(ControlKind::PopUpButton, {10, 10, 140, 24});
    for (const wchar_t* text : {L"Millimetres", L"  Metres", L"Metric Feet", L"Soft Light"})
        button.menu().append(text);
    button.setRange(1, 4);
    // Case and leading spaces don't count: "me" leads to "  Metres", which comes before "Metric
    // Feet", while "Metri" tells the two apart. No entry begins with "mx", and the choice ends at
    // the first one with an m. The button isn't reset, so a case starts from the entry of the one
    // before.
    const struct {
        const wchar_t* typed;
        int entry;
    } cases[] = {{L"me", 2}, {L"soft l", 4}, {L"Metri", 3}, {L"mx", 1}};
    for (const auto& [typed, entry] : cases) {
        whenAsked([=] {
            type(typed);
            key(KeyChar::Return);
        });
        click(button);
        EXPECT_EQ(button.value(), entry) << typed;
    }
}

TEST_F(Controls, TextFieldsTakeTheEditingCommandsAndLeaveOthersAlone) {
    const Control field = add(ControlKind::UnicodeEditText, {10, 10, 140, 24});
    const Control notes = add(ControlKind::MultiLineText, {10, 50, 200, 80});
    // Sends the command to whatever has the focus and hands back the result: NoError means that
    // the field took it, EventNotHandled that it was left for others.
    const auto command = [](Code id) {
        Event event(Events::CommandProcess);
        event.set(Params::Command, {.id = id});
        return send(event, EventTarget::userFocus());
    };
    click(field);
    type(L"chalk");
    EXPECT_EQ(command("sall"_code), NoError);
    EXPECT_EQ(command("cut "_code), NoError);
    EXPECT_EQ(field.text(), L"");
    EXPECT_EQ(textOnClipboard(), L"chalk");

    click(notes);
    type(L"soft");
    key(KeyChar::Return);
    EXPECT_EQ(command("past"_code), NoError);
    EXPECT_EQ(notes.text(), L"soft\nchalk");
    EXPECT_EQ(command("zoom"_code), EventNotHandled);

    // Return leaves a single line to the default button, which must not be pressed from among many lines.
    const Control confirm = add(ControlKind::PushButton, {10, 150, 80, 26}, L"OK");
    window.setDefaultButton(confirm);
    key(KeyChar::Return);
    EXPECT_TRUE(hits.empty());
    click(field);
    key(KeyChar::Return);
    ASSERT_EQ(hits.size(), 1u);
    EXPECT_EQ(hits[0].first, confirm);

    whenAsked([] { EXPECT_TRUE(chooseFromOpenMenu(L"Paste")); });
    click(field, 1, 0, 2);
    EXPECT_EQ(field.text(), L"chalk");
}

TEST_F(Controls, FieldsShowTheStartOfALongTextUntilSomebodyTypes) {
    const Control field = add(ControlKind::UnicodeEditText, {10, 10, 80, 24});
    const Control other = add(ControlKind::UnicodeEditText, {10, 50, 80, 24});
    field.setText(L"-12345678901234567890");
    // Clicks 5 from the left edge and types there, so the place of the first plus tells which
    // character was at the edge: 0 means that the field showed the start of its text.
    const auto typeAtItsLeft = [&] {
        click(at(field, 5, 12));
        key('+');
        return field.text().find('+');
    };
    EXPECT_EQ(typeAtItsLeft(), 0u);
    key(KeyChar::End);
    click(other);
    EXPECT_EQ(typeAtItsLeft(), 0u);
}

TEST_F(Controls, ADoubleClickTakesAWholeNumberOrAWord) {
    const Control field = add(ControlKind::UnicodeEditText, {10, 10, 140, 24});
    // The 7 takes the place of what the double click selected. In "12.345" the point doesn't end
    // the selection, so nothing else is left; in "Oak floor" it ends before the space, which
    // stays.
    const struct { const wchar_t *text, *changed; } cases[] = {{L"12.345", L"7"}, {L"Oak floor", L"7 floor"}};
    for (const auto& [text, changed] : cases) {
        field.setText(text);
        click(at(field, 12, 12), 2);
        key('7');
        EXPECT_EQ(field.text(), changed);
    }
}

TEST_F(Controls, ComboBoxesSortCompleteAndKeepWhatIsTyped) {
    const Control box = add(ControlKind::ComboBox, {10, 10, 140, 24});
    box.setText(L"own");
    box.setSorted(true);
    box.setCompleting(true);
    for (const wchar_t* item : {L"Felt pen", L"Chalk", L"Water colour"}) box.appendToList(item);
    EXPECT_EQ(box.text(), L"own");
    EXPECT_EQ(box.listCount(), 3);
    // Entries count from 1 in sorted order, so this is "Chalk", which was appended second. With
    // three entries, 4 is out of range further down.
    box.setValue(1);
    EXPECT_EQ(box.text(), L"Chalk");

    box.setText({});
    click(at(box, 20, 12));
    ASSERT_EQ(window.focus(), box);
    type(L"fe");
    EXPECT_EQ(box.text(), L"felt pen");
    EXPECT_EQ(box.removeFromList(4), BadParameter);
    EXPECT_EQ(box.removeFromList(1), NoError);
    EXPECT_EQ(box.listCount(), 2);
    EXPECT_EQ(box.text(), L"felt pen");
}

TEST_F(Controls, DrawTheirStandardLookWhereAHandlerAsksForIt) {
    const Control button = add(ControlKind::PushButton, {10, 10, 80, 26}, L"OK");
    Image before, after;
    // Draws the button twice: first into a bitmap of its size through a second event, then with
    // the event that came. The picture taken before callNext must not follow what is drawn later,
    // or the two would be equal.
    Handler::install(button, {Events::ControlDraw}, [&](HandlerCall& call, const Event& event) {
        BitmapContext bitmap(80, 26, PixelForm::RgbaPremultiplied);
        before = bitmap.image();
        Event own(Events::ControlDraw);
        own.set(Params::View, event.valueOr(Params::View, {})).set(Params::DrawContext, &bitmap);
        EXPECT_EQ(call.callNext(own), NoError);
        after = bitmap.image();
        return call.callNext(event);
    });
    button.draw();
    ASSERT_TRUE(after);
    EXPECT_NE(before.pixels(PixelForm::Rgba), after.pixels(PixelForm::Rgba));
}

TEST_F(Controls, AnswerDataByTagAndTellWhatTheyDontKnow) {
    const Control pane = add(ControlKind::UserPane, {10, 10, 80, 80});
    float ratio = 0.25;
    Handler::install(pane, {Events::ControlSetData, Events::ControlGetData},
                     [&](HandlerCall&, const Event& event) {
                         if (event.valueOr(Params::DataTag, 0) != "svsr"_code) return EventNotHandled;
                         if (event.is(Events::ControlGetData)) {
                             event.set(Params::Data, ratio);
                             return NoError;
                         }
                         const std::any data = event.valueOr(Params::Data, {});
                         // The cast wants exactly a float: 0.5f passes, while the plain 1 is an
                         // int, gives a null pointer and ends as WrongDataSize with ratio
                         // unchanged. For the tag "size" the handler steps aside, and the caller
                         // gets DataNotSupported.
                         const float* given = std::any_cast<float>(&data);
                         if (!given) return WrongDataSize;
                         ratio = *given;
                         return NoError;
                     });
    EXPECT_EQ(pane.setData(0, "svsr"_code, 0.5f), NoError);
    EXPECT_EQ(pane.setData(0, "svsr"_code, 1), WrongDataSize);
    EXPECT_EQ(pane.setData(0, "size"_code, 1), DataNotSupported);
    float read = 0;
    EXPECT_EQ(pane.getData(0, "svsr"_code, read), NoError);
    EXPECT_EQ(read, 0.5f);
    window.dispose();
    EXPECT_EQ(pane.getData(0, "svsr"_code, read), InvalidControl);
}

}  // namespace
}  // namespace Platform
