/*
 * Checks the text fields for numbers, measures and names: how typed text becomes a value, what is
 * shown when an edit ends, and when the window hears of it. Most tests attach fields to controls
 * of the sheet by number, set a value, type over it and read the value back. A field remembers the
 * value it was given, returns to it if the text can't be read, and limits readable numbers to its
 * range. Typing rules are shared by the whole program, so the fixture resets them after each test.
 */
#include <algorithm>
#include <cmath>

#include "platform/eventkinds.h"
#include "platform/helptag.h"
#include "platform/input.h"
#include "toolkit/measurefields.h"
#include "toolkit/numberfields.h"
#include "toolkit/sliderbutton.h"
#include "toolkit/tests/sheet.h"
#include "toolkit/texts.h"
#include "zuvcore/units.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class Fields : public ControlSheet {
protected:
    Fields() { LoadTexts(); }  // with the units
    // The rules may hold lambdas that refer to a test's local variables, so none may stay behind.
    ~Fields() override { typingRules() = {}; }

    // Sets the text on the control itself and not through the field object, so the field finds a
    // text that it didn't write, as after typing. Calling reports empties the list, so a later
    // check sees just what follows.
    void typeOver(const AnyControl& field, const std::wstring& text) {
        window.setFocus(field.control());
        field.control().setText(text);
        reports();
    }
    // Starts at the focused control, so a field being edited meets the command first.
    static Status command(Code id) {
        Event event(Events::CommandProcess);
        event.set(Params::Command, {.id = id});
        return send(event, EventTarget::userFocus());
    }
};

TEST_F(Fields, WholeNumbersAreReadAsTheyStandAndKeptInTheirRange) {
    IntegerControl field(1, 100, 1, 100);
    ASSERT_EQ(field.attach(window, 3), NoError);
    field.setValue(7);
    const struct {
        const wchar_t* typed;
        int value;
    } cases[] = {{L"500", 100}, {L"", 7},  {L"12abc", 7}, {L"-3", 1},   {L"12,7 px", 12}, {L"99999999999", 7},
                 {L"words", 7}, {L"7", 7}, {L" 8", 8},    {L"12.", 12}, {L"9 pixels", 9}, {L"8 cm", 7}};
    // Reading doesn't replace the remembered 7: after 500 has been read as 100, the empty text
    // still gives 7. A number too large for an int counts as unreadable and isn't cut to 100, and
    // a foreign unit such as cm is refused, while "12,7 px" loses its fraction.
    for (const auto& c : cases) {
        typeOver(field, c.typed);
        EXPECT_EQ(field.getValue(), c.value) << c.typed;
    }
    field.setValue(100);
    typeOver(field, L"500");
    // The value set equals the one already read, yet the text must be written again; skipping an
    // equal value would leave 500 standing.
    field.setValue(field.getValue());
    EXPECT_EQ(field.getText(), L"100") << "what was typed is gone";

    bool isPercent = false;
    const struct {
        const wchar_t* typed;
        double value;
        bool isPercent;
    } percents[] = {{L"50%", 50, true}, {L"50", 50, false}, {L"150 %", 100, true}, {L"nan%", 100, false}};
    // The sign decides whether the number is a percentage. "nan%" can't be read, so it gives the
    // 100 set above, which wasn't one.
    for (const auto& c : percents) {
        typeOver(field, c.typed);
        EXPECT_EQ(field.getPercent(isPercent), c.value) << c.typed;
        EXPECT_EQ(isPercent, c.isPercent) << c.typed;
    }
    field.setPercent(30);
    EXPECT_EQ(field.getText(), L"30%");
    // The step keeps the percent sign: 30% becomes 31% and not 31.
    key(KeyChar::Up);
    EXPECT_EQ(field.getText(), L"31%");
}

TEST_F(Fields, RealNumbersKeepTheirExactValueUntilSomebodyTypes) {
    DoubleControl field(SliderScale::Linear, 1, 10, 1, 10, 0);
    ASSERT_EQ(field.attach(window, 4), NoError);
    EXPECT_EQ(DoubleControl(SliderScale::Linear, 1, 10, 1, 10, 0).getValue(), 1);
    field.setValue(1.23456);
    EXPECT_EQ(field.getText(), L"1.235");
    // The text holds the rounded 1.235, but as nobody has typed, the exact number is returned.
    EXPECT_EQ(field.getValue(), 1.23456);
    // "1e999" looks like a number but is too large for a double; like the other texts it leaves
    // the old value.
    for (const wchar_t* const nonsense : {L"inf", L"nan", L"1e999", L"-", L""}) {
        typeOver(field, nonsense);
        EXPECT_EQ(field.getValue(), 1.23456) << nonsense;
    }
    typingRules().lengthUnit = [] { return std::int32_t(Zuv::Metre); };
    // With metres as the program's unit, "m" may be written or left out, and a comma serves as the
    // decimal point.
    for (const wchar_t* const typed : {L"2.5 m", L"2,5", L"2.5%", L"2.5°", L"2,5m "}) {
        typeOver(field, typed);
        EXPECT_EQ(field.getValue(), 2.5) << typed;
    }
    // A different unit is refused and not converted. So are fractions and a comma used for
    // thousands; reading only their first digits would yield a wrong 2 or 1.
    for (const wchar_t* const other : {L"2.5 cm", L"5/2", L"1,234.5", L"2\"", L"2'"}) {
        typeOver(field, other);
        EXPECT_EQ(field.getValue(), 1.23456) << other << " isn't 2";
    }
    typeOver(field, L"77");
    EXPECT_EQ(field.getValue(), 10);
}

TEST_F(Fields, ForNumbersShowWhatCountsOnceTheTypingEnds) {
    IntegerControl whole(1, 100, 1, 100);
    DistanceControl distance;
    ASSERT_EQ(whole.attach(window, 3), NoError);
    ASSERT_EQ(distance.attach(window, 5), NoError);
    whole.setValue(7);
    distance.setValue(10);
    const struct {
        TextControl& field;
        const wchar_t *typed, *shown;
    } cases[] = {{distance, L"20 mm", L"20.000"},
                 {distance, L"3 cm", L"20.000"},
                 {whole, L"500", L"100"},
                 {whole, L"words", L"100"},
                 {whole, L"50%", L"50%"}};
    // The order of the cases matters, since ending an edit makes its value the remembered one: "3
    // cm" returns to the 20 accepted before it, not to the first 10, and "words" to the 100 that
    // 500 was limited to.
    for (const auto& c : cases) {
        typeOver(c.field, c.typed);
        window.clearFocus();
        EXPECT_EQ(c.field.getText(), c.shown) << c.typed;
    }
}

TEST_F(Fields, ArrowKeysStepAlongTheSlidersScale) {
    // A small step is a hundredth of the slider's way, a large one a tenth, whole numbers moving
    // by 1 or 10. On the square root scale 25 of 100 lies at 0.5 of the way; one step leads to
    // 0.51, and 0.51 squared times 100 is 26.01. At the lower end a step down stays put.
    const struct {
        SliderRange range;
        int decimals;
        double from;
        bool up, large;
        double to;
    } cases[] = {
        {{SliderScale::Integer, 0, 100}, 0, 5, true, true, 15},
        {{SliderScale::Linear, 1, 10}, 0, 1, true, false, 2},  // 0.09 would show no change
        {{SliderScale::Linear, 1, 10}, 0, 1, true, true, 1.9},
        {{SliderScale::Linear, 1, 10}, 2, 1, false, false, 1},
        {{SliderScale::Logarithmic, 1, 100}, 2, 10, true, true, 10 * std::pow(100, 0.1)},
        {{SliderScale::SquareRoot, 0, 100}, 2, 25, true, false, 26.01},
        {{SliderScale::SquareRoot, 0, 100}, 2, 0, false, false, 0},
    };
    for (const auto& c : cases)
        EXPECT_NEAR(c.range.stepped(c.from, c.up, c.large, c.decimals), c.to, 1e-9) << c.from;
    // The range starts at 1 and not at 0; a step up has to lead upwards there, too.
    const SliderRange offset{SliderScale::SquareRoot, 1, 100};
    EXPECT_GT(offset.stepped(25.75, true, false, 2), 25.75);
    // A range without any width must give 0, where a plain division would be 0 by 0.
    EXPECT_EQ((SliderRange{SliderScale::Linear, 5, 5}.wayTo(5)), 0);
    for (const SliderScale scale : {SliderScale::Linear, SliderScale::Logarithmic, SliderScale::SquareRoot}) {
        const SliderRange range{scale, 1, 100};
        for (const double way : {0.0, 0.3, 1.0}) EXPECT_NEAR(range.wayTo(range.valueAt(way)), way, 1e-12);
        // 0 lies below the range, where a logarithm or root has no ordinary result. Minus infinity
        // would pass as the left end, but a NaN would fail the comparison.
        EXPECT_LE(range.wayTo(0), 0) << "the left end";
    }

    IntegerControl field(0, 100);
    ASSERT_EQ(field.attach(window, 3), NoError);
    field.setValue(5);
    window.setFocus(field.control());
    reports();
    // 5 + 1 - 10 = -4: the 0 given as the slider's start doesn't limit the field itself. Each key
    // is reported at once, without waiting for the end of the edit.
    key(KeyChar::Up);
    key(KeyChar::Down, ShiftKey);
    EXPECT_EQ(field.getText(), L"-4");
    EXPECT_EQ(reports(), L"3, 3");
}

TEST_F(Fields, MeasuresAreWrittenWithStrokes) {
    DistanceControl distance;
    VectorControl direction(true), vector(false);
    PlaneControl plane;
    ASSERT_EQ(distance.attach(window, 5), NoError);
    distance.setValue(254);
    // The value stays in millimetres while the text follows the unit: 254 / 25.4 = 10 inches.
    // Typing 2 then gives 50.8, which is also what unit 2 shows further down.
    distance.setUnit(7);
    EXPECT_EQ(distance.getText(), L"10.000");
    // Feet, fractions and centimetres are refused here, and each time the value returns to the 254
    // that was set.
    for (const wchar_t* const other : {L"2 cm", L"3/4", L"1'6\"", L"2'"}) {
        typeOver(distance, other);
        EXPECT_DOUBLE_EQ(distance.getValue(), 254) << other;
    }
    for (const wchar_t* const typed : {L"2\"", L"2 in", L"2"}) {
        typeOver(distance, typed);
        EXPECT_DOUBLE_EQ(distance.getValue(), 50.8) << typed;
    }
    distance.setUnit(2);
    EXPECT_EQ(distance.getText(), L"50.800");

    ASSERT_EQ(direction.attach(window, 6), NoError);
    // Made with true, the field keeps directions of length 1: 0/3/4 has length 5 and becomes
    // 0/0.6/0.8. Three zeros have no direction, so the old one stays.
    direction.setValue({0, 3, 4});
    EXPECT_EQ(direction.getText(), L"0.00/0.60/0.80");
    typeOver(direction, L"0/0/0");
    EXPECT_EQ(direction.getValue(), (Zuv::Vector<3>{0, 0.6, 0.8}));
    typeOver(direction, L"0/0/5");
    EXPECT_EQ(direction.getValue(), (Zuv::Vector<3>{0, 0, 1}));
    direction.clear();
    EXPECT_EQ(direction.getText(), L" ");

    ASSERT_EQ(plane.attach(window, 1), NoError);
    // The normal needn't have length 1 when typed. Dividing by its length 2 gives 0/0/1 and an
    // offset of 5 / 2 = 2.5.
    typeOver(plane, L"0/0/2/5");
    EXPECT_EQ(plane.getValue().normal(), (Zuv::Vector<3>{0, 0, 1}));
    EXPECT_EQ(plane.getValue().point(), (Zuv::Point<3>{0, 0, 2.5}));

    IPoint2Control pair;
    ASSERT_EQ(pair.attach(window, 1), NoError);
    pair.setValue({3, -4});
    EXPECT_EQ(pair.getText(), L"3/-4");
    // One unreadable part rejects the whole text; the 5 isn't taken alone.
    typeOver(pair, L"5/x");
    EXPECT_EQ(pair.getValue(), (Zuv::IntPoint{3, -4}));
}

TEST_F(Fields, NumbersBesideTheOneThatWasTypedStayExact) {
    Point2Control flat;
    Point3Control point;
    VectorControl vector(false);
    PlaneControl plane;
    ASSERT_EQ(flat.attach(window, 1), NoError);
    flat.setValue({1.234, 5.678});
    EXPECT_EQ(flat.getValue(), (Zuv::Point<2>{1.234, 5.678}));
    // Parts are compared one by one with what the field showed. 1.23 is how 1.234 was written, so
    // the exact number stays, and just the second part changes.
    typeOver(flat, L"1.23/2");
    EXPECT_EQ(flat.getValue(), (Zuv::Point<2>{1.234, 2}));

    ASSERT_EQ(point.attach(window, 1), NoError);
    point.setValue({1.234, 5.678, 0.001});
    EXPECT_EQ(point.getValue(), (Zuv::Point<3>{1.234, 5.678, 0.001}));
    typeOver(point, L"1.23/7/0.00");
    window.clearFocus();
    EXPECT_EQ(point.getValue(), (Zuv::Point<3>{1.234, 7, 0.001}));
    // "0" was typed where "0.00" stood, yet 0.001 survives: the numbers are compared, not the
    // characters.
    typeOver(point, L"8/7/0");
    EXPECT_EQ(point.getValue(), (Zuv::Point<3>{8, 7, 0.001}));

    ASSERT_EQ(vector.attach(window, 1), NoError);
    vector.setValue({1.234, 5.678, 0.001});
    typeOver(vector, L"2/5.68/0.00");
    EXPECT_EQ(vector.getValue(), (Zuv::Vector<3>{2, 5.678, 0.001}));

    ASSERT_EQ(plane.attach(window, 1), NoError);
    const Zuv::Vector<3> slanted = Zuv::Vector<3>{1, 2, 3}.unit();
    plane.setValue({slanted, {0, 0, 1}});
    // The first three parts are the rounded normal as it was shown. Taking them literally would
    // tilt the plane slightly; just the offset may change.
    typeOver(plane, L"0.27/0.53/0.80/5");
    EXPECT_LT((plane.getValue().normal() - slanted).length(), 1e-12);
    EXPECT_DOUBLE_EQ(plane.getValue().offset(), 5);
}

TEST_F(Fields, ReportTheEndOfAnEditOnce) {
    TextControl first, second, third, notes;
    ASSERT_EQ(first.attach(window, 1), NoError);
    ASSERT_EQ(second.attach(window, 6), NoError);
    ASSERT_EQ(third.attach(window, 5), NoError);
    ASSERT_EQ(notes.attach(window, 9), NoError);
    notes.setMultiLine();
    click(first.control());
    type(L"x");
    // An edit in progress isn't reported; leaving the field ends it.
    EXPECT_EQ(reports(), L"");
    // A window may move the focus when it hears of the change. That reports nothing by itself.
    changed = [&](AnyControl&) {
        changed = {};
        window.setFocus(third.control());
        EXPECT_EQ(reports(), L"1");
    };
    window.setFocus(second.control());
    // The handler moved the focus to the third field in between, but the move that was under way
    // still has the last word.
    EXPECT_EQ(window.focus(), second.control());

    // Among many lines Return is a character like any other.
    typeOver(notes, L"");
    type(L"a");
    key(KeyChar::Return);
    EXPECT_EQ(notes.getText(), L"a\n");
    EXPECT_EQ(reports(), L"");

    // Without a default button Return has nothing to press, so the list shows the field's report
    // alone.
    window.setDefaultButton({});
    click(first.control());
    reports();
    key(KeyChar::Return);
    EXPECT_EQ(reports(), L"1");
    EXPECT_EQ(window.focus(), first.control()) << "a dialog's next keys are typed, too";
}

TEST_F(Fields, OfOneCharacterHoldTheLast) {
    TextControl field;
    ASSERT_EQ(field.attach(window, 2), NoError);
    field.setSingleCharacter();
    click(field.control());
    reports();
    // The second character replaces the first. Such a field has no edit to wait for: x, y,
    // Backspace and the last y are each reported, four times in all.
    type(L"xy");
    EXPECT_EQ(field.getText(), L"y");
    key(KeyChar::Backspace);
    EXPECT_EQ(field.getText(), L"");
    type(L"y");
    EXPECT_EQ(field.getText(), L"y");
    EXPECT_EQ(reports(), L"2, 2, 2, 2");
}

// In a palette, whose keys and commands are the document's as far as they aren't typed.
TEST_F(Fields, LeaveCommandsAndToolKeysToTheProgram) {
    const Window palette = Window::create(WindowClass::Floating, {}, {900, 100, 1100, 200});
    const Control inner = Control::create(ControlKind::UnicodeEditText, {10, 10, 100, 24});
    inner.setControlId({program().signature, 50});
    palette.contentView().addSubview(inner);
    palette.show();
    std::vector<std::wstring> heard;
    // Records what a window hears, in order. Only the document's 'save' is answered as handled;
    // everything else is passed on, so the list also shows windows that a command merely goes
    // through.
    const auto note = [&](Window in, const wchar_t* name) {
        Handler::install(in, {Events::CommandProcess, KindOf(ProgramEvent::ControlUpdated)},
                         [&heard, name](HandlerCall&, const Event& event) {
                             const bool isCommand = event.is(Events::CommandProcess);
                             heard.push_back(name + (isCommand ? CommandIdText(event) : L" field"));
                             return isCommand && heard.back() == L"document'save'" ? NoError
                                                                                   : EventNotHandled;
                         });
    };
    window.hideSheet();
    note(document, L"document");
    note(palette, L"palette");
    TextControl field;
    ASSERT_EQ(field.attach(palette, 50), NoError);
    typingRules().documentWindow = [&] { return document; };
    int adjusted = 0;
    // A returned function marks the character as a tool key, which runs it and keeps it out of the
    // text; an empty one lets the character be typed.
    typingRules().toolKey = [&](char32_t character, std::uint32_t) {
        return character == '+' ? std::function<void()>([&] { adjusted++; }) : nullptr;
    };
    click(inner);
    type(L"a+b");
    EXPECT_EQ(field.getText(), L"ab");
    EXPECT_EQ(adjusted, 1);
    heard.clear();
    // The field reports its change before the document gets the command, so what is saved includes
    // it. The second command finds no open edit and adds no report.
    EXPECT_EQ(command("save"_code), NoError);
    EXPECT_EQ(command("sall"_code), NoError);
    EXPECT_EQ(heard, (std::vector<std::wstring>{L"palette field", L"document'save'"}));

    // It may be the change that makes "Save" possible.
    type(L"c");
    heard.clear();
    send(Event(Events::CommandUpdateStatus).set(Params::Command, {.id = "save"_code}),
         EventTarget::userFocus());
    EXPECT_EQ(heard, (std::vector<std::wstring>{L"palette field"}));

    // Also when no document is open, as before quitting. What follows finds nothing new.
    typingRules().documentWindow = [] { return Window(); };
    type(L"d");
    heard.clear();
    // The first command ends the edit, and the second must not report it again.
    for (int i = 0; i < 2; i++) command("quiz"_code);
    EXPECT_EQ(std::ranges::count(heard, L"palette field"), 1);
    EXPECT_EQ(heard.front(), L"palette field");
    typingRules().documentWindow = [&] { return document; };

    // Unlike in the sheet, where the field keeps the focus, ending an edit in a palette gives the
    // keyboard back to the document.
    for (const char32_t ends : {KeyChar::Return, KeyChar::Enter}) {
        click(inner);
        heard.clear();
        key(ends);
        EXPECT_EQ(heard, (std::vector<std::wstring>{L"palette field"}));
        EXPECT_EQ(Window::userFocus(), document) << "the next key isn't typed";
    }
    palette.dispose();
}

TEST_F(Fields, TellInATagWhatADisabledOneCutsOff) {
    TextControl field, withHelp;
    ASSERT_EQ(field.attach(window, 2), NoError);
    ASSERT_EQ(withHelp.attach(window, 1), NoError);
    // Asks for the help directly, without waiting for the mouse to rest on the field; an empty
    // text means no tag.
    const auto tag = [](const TextControl& of) {
        HelpContent help;
        getHelp(of.control(), help);
        return help.text;
    };
    const std::wstring text = L"A text far too long for any field that one can make room for in a window";
    for (TextControl* const one : {&field, &withHelp}) one->setText(text);
    EXPECT_EQ(tag(field), L"");
    for (TextControl* const one : {&field, &withHelp}) one->setEnabled(false);
    EXPECT_EQ(tag(field), text);
    // This control has a help text of its own, which goes before the text that is cut off.
    EXPECT_EQ(tag(withHelp), L"The name of this layer");
    field.setText(L"a");
    EXPECT_EQ(tag(field), L"");
}

}  // namespace
