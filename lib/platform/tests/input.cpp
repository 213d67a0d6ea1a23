/*
 * Drives windows, controls, menus, alerts and file dialogs with simulated mouse, key and pen
 * input, and checks which handlers hear of it and in what order. The fixture builds a fresh
 * window, palette and menu bar for each test, and handlers put in with listen() turn the events
 * they see into short strings in a shared log, which the tests compare with an expected list.
 * Calls that wait for an answer, such as runAlert, runModalLoop or popUp, would block the test, so
 * the input that answers them is handed to whenAsked beforehand. Where a test has several stages,
 * the log is cleared between them.
 */
#include "platform/input.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>

#include "platform/alert.h"
#include "platform/control.h"
#include "platform/dropdown.h"
#include "platform/eventkinds.h"
#include "platform/filedialog.h"
#include "platform/runloop.h"
#include "platform/testing/driver.h"
#include "platform/workspace.h"

namespace Platform {
namespace {

using namespace Testing;

using Log = std::vector<std::string>;

// Takes the four bytes from the highest down, so "save"_code reads "save" again. A code of zero
// gives a string of four NUL characters, not an empty one; the menu test counts on that for an
// item without a command.
std::string textOf(Code code) { return {char(code >> 24), char(code >> 16), char(code >> 8), char(code)}; }

// Writes class and kind first, then the details the event carries, as in "cntl 7 part 0", "cmds 1
// save" or "keyb 1 ']'". get() returns zero when it finds the parameter, hence the negations. The
// expected logs depend on this exact spelling.
std::string textOf(const Event& event) {
    std::string text = textOf(event.eventClass()) + ' ' + std::to_string(event.kind());
    int part = 0;
    // The part tells a control that gains the focus from one that loses it, where it is 0.
    if (event.is(Events::ControlSetFocusPart) && !event.get(Params::Part, part))
        text += " part " + std::to_string(part);
    Command command;
    if (!event.get(Params::Command, command)) text += ' ' + textOf(command.id);
    char32_t character = 0;
    // The character is cut down to one char, which is enough for the ASCII keys used here.
    if (!event.get(Params::KeyCharacter, character)) text += std::string(" '") + char(character) + '\'';
    std::uint32_t count = 0;
    // Single clicks stay without a count, so that "cntl 13" is a first click and "cntl 13 x2" the
    // second one of a double click.
    if (event.is(Events::ControlClick) && !event.get(Params::ClickCount, count) && count > 1)
        text += " x" + std::to_string(count);
    return text;
}

// A dialog-like document window with two text fields and a check box, a palette, and a menu bar. What their
// handlers see goes into the log.
struct Input : ::testing::Test {
    // The order of these members matters: they are initialized from top to bottom, the windows
    // need the options, and add() needs the window to exist already.
    WindowOptions options{.closeBox = true, .collapseBox = true, .resizable = true};
    Window window = Window::create(WindowClass::Document, options, {100, 100, 400, 300});
    Window palette = Window::create(WindowClass::Floating, options, {500, 100, 650, 300});
    // Control frames are x, y, width and height within the content view, so the two fields and the
    // box lie one below the other.
    Control first = add(ControlKind::EditText, {20, 20, 120, 24});
    Control second = add(ControlKind::EditText, {20, 60, 120, 24});
    Control box = add(ControlKind::CheckBox, {20, 100, 120, 20});
    Menu bar = Menu::create(0), file = Menu::create(1, L"File");
    std::vector<Handler> handlers;
    Log log;

    // Save becomes item 1, Larger item 2 and Recent item 3. The hidden item keeps its number,
    // which is why choosing Recent later gives 3.
    Input() {
        file.append(L"Save", "save"_code).setKey('s', 0);
        const MenuItem larger = file.append(L"Larger", "incr"_code);
        // With NoCommand the bare key picks the item, so it competes with typing the same
        // character into a field.
        larger.setKey(']', MenuKey::NoCommand);
        larger.setHidden(true);  // for its key alone
        // Has no command code, so its command arrives with the code zero.
        file.append(L"Recent");
        bar.append(L"File").setSubmenu(file);
        Menu::setBar(bar);
        palette.show();
        window.show();
        // The palette was shown as well, so the document window is selected explicitly; settle()
        // then works off what this causes before a test installs its handlers.
        window.select();
        settle();
    }
    // Handlers go first. Many of them refer to local variables of the test body, which are gone by
    // now, and disposing of the windows could still send events to them. The window may already
    // have been disposed of by the test itself.
    ~Input() override {
        for (Handler& handler : handlers) handler.remove();
        for (const Object object : {Object(window), Object(palette), Object(bar)}) object.dispose();
        settle();
    }

    Control add(Code kind, const Rect& frame) {
        const Control control = Control::create(kind, frame);
        window.contentView().addSubview(control);
        return control;
    }

    // With the default answer a listener just watches: the event goes on to the next handler and
    // to the standard behavior. With NoError it ends the event there. The name is copied into the
    // handler, so a temporary string will do. Of two handlers on the same target the one installed
    // later is asked first.
    void listen(EventTarget target, const std::string& name, std::initializer_list<EventKind> kinds,
                Status answer = EventNotHandled) {
        handlers.push_back(Handler::install(target, kinds, [=, this](HandlerCall&, const Event& event) {
            log.push_back(name + ": " + textOf(event));
            return answer;
        }));
    }
};

TEST_F(Input, AClickFromAFieldToACheckBoxCommitsTheFieldBeforeTheBoxReports) {
    click(first);
    ASSERT_EQ(window.focus(), first);
    type(L"7");
    EXPECT_EQ(first.text(), L"7");

    // Installed after the typing, so that the log starts with the click on the box.
    for (const auto& [control, name] : {std::pair(first, "field"), std::pair(box, "box")})
        listen(control, name,
               {Events::ControlGetClickActivation, Events::ControlSetFocusPart, Events::ControlClick,
                Events::ControlTrack, Events::ControlHit});
    listen(window, "window", {Events::MouseDown, Events::MouseUp});
    click(box);
    // The field gives up the focus, part 0, before the box gets its click, so a program reading
    // the field in the box's handler finds the finished text. The box's last report follows the
    // mouse up.
    EXPECT_EQ(log, (Log{"window: mous 1", "box: cntl 17", "field: cntl 7 part 0", "box: cntl 13",
                        "box: cntl 51", "window: mous 2", "box: cntl 1"}));
    EXPECT_EQ(box.value(), 1);
    // The check box doesn't take the focus from the field; the window is left without one.
    EXPECT_FALSE(window.focus());

    log.clear();
    click(box, 2);
    // The first press of the double click is logged without a count, so just one entry has x2.
    EXPECT_EQ(std::count(log.begin(), log.end(), "box: cntl 13 x2"), 1);
}

TEST_F(Input, AKeyMeetsUserFocusFieldWindowApplicationMenusAndThenTypes) {
    const std::initializer_list<EventKind> kinds = {Events::KeyDown, Events::TextInput,
                                                    Events::CommandUpdateStatus, Events::CommandProcess};
    listen(EventTarget::application(), "application", kinds);
    listen(EventTarget::userFocus(), "focus", {Events::KeyDown});
    listen(first, "field", {Events::KeyDown, Events::TextInput});
    listen(window, "window", {Events::KeyDown});

    key(']');
    // Nobody handles the key, so after the application the menus look for it. The hidden Larger
    // item has it: its status is asked for first (cmds 2), then its command is sent (cmds 1).
    EXPECT_EQ(log, (Log{"focus: keyb 1 ']'", "window: keyb 1 ']'", "application: keyb 1 ']'",
                        "application: cmds 2 incr", "application: cmds 1 incr"}));

    // With a field the program disables such items while their keys are looked for, and the key is typed.
    handlers.push_back(Handler::install(EventTarget::application(), {Events::CommandUpdateStatus},
                                        [](HandlerCall&, const Event& event) {
                                            // The command names its menu and item, which lets the
                                            // handler disable the very item being looked up. Being
                                            // installed later than the "application" listener and
                                            // returning NoError, it also keeps these questions out
                                            // of the log.
                                            const Command command = event.valueOr(Params::Command, {});
                                            command.menu.item(command.item).setEnabled(false);
                                            return NoError;
                                        }));
    click(first);
    log.clear();
    key(']');
    EXPECT_EQ(first.text(), L"]");
    // The disabled item no longer takes the key, so it comes back as text input, which goes from
    // the field outwards again.
    EXPECT_EQ(log, (Log{"focus: keyb 1 ']'", "field: keyb 1 ']'", "window: keyb 1 ']'",
                        "application: keyb 1 ']'", "field: text 2", "application: text 2"}));

    log.clear();
    // This later handler on the same target runs before "focus" and takes the key, so neither the
    // other listeners nor the field get it.
    listen(EventTarget::userFocus(), "taker", {Events::KeyDown}, NoError);
    key('x');
    EXPECT_EQ(log, Log{"taker: keyb 1 'x'"});
    EXPECT_EQ(first.text(), L"]");
}

TEST_F(Input, AKeyTellsWhatItWritesWithShiftAndWithout) {
    char32_t character = 0, plain = 0, shifted = 0;
    // Asks translateKey what the same physical key would write with no modifiers and with Shift,
    // independent of those held during the press. NoError keeps the Command key combination from
    // going any further.
    handlers.push_back(Handler::install(window, {Events::KeyDown}, [&](HandlerCall&, const Event& event) {
        character = event.valueOr(Params::KeyCharacter, 0);
        plain = translateKey(event.valueOr(Params::KeyCode, 0), 0);
        shifted = translateKey(event.valueOr(Params::KeyCode, 0), ShiftKey);
        return NoError;
    }));
    const struct {
        char32_t key, plain, shifted;
    } cases[] = {{'=', '=', '+'}, {'-', '-', '_'}, {'a', 'a', 'A'}, {'<', ',', '<'}};
    for (const auto& c : cases) {
        key(c.key, CommandKey);
        EXPECT_EQ(character, c.key);
        EXPECT_EQ(plain, c.plain);
        EXPECT_EQ(shifted, c.shifted);
    }
}

TEST_F(Input, TabMovesTheFocusWhileAFieldHasItAndElseBelongsToTheProgram) {
    listen(EventTarget::application(), "application", {Events::KeyDown});
    click(first);
    key(KeyChar::Tab);
    EXPECT_EQ(window.focus(), second);
    key(KeyChar::Tab, ShiftKey);
    EXPECT_EQ(window.focus(), first);
    // Both Tabs were used up by moving the focus, so the application didn't hear of them.
    EXPECT_TRUE(log.empty());
    window.clearFocus();
    key(KeyChar::Tab);
    // Without a focused field the same key does reach the application, and it doesn't put the
    // focus anywhere.
    EXPECT_EQ(log.size(), 1u);
    EXPECT_FALSE(window.focus());
}

TEST_F(Input, TabAndSpaceReachEveryButtonOfAnAlert) {
    whenAsked([] {
        // Three Tabs lead to the third button, and Space presses the one that has the focus.
        for (int i = 0; i < 3; ++i) key(KeyChar::Tab);
        key(KeyChar::Space);
    });
    EXPECT_EQ(runAlert({.message = L"Save?", .cancel = true, .otherText = L"Don’t Save"}), 3);
}

TEST_F(Input, ReturnPressesTheButtonThatHasTheFocusElseTheDefaultOne) {
    // Opens the alert anew for each number of Tabs. With none, Return gives the default button 1;
    // two Tabs lead to Cancel, which is 2, and three to the other button, 3.
    const auto answerAfter = [](int tabs) {
        whenAsked([=] {
            for (int i = 0; i < tabs; ++i) key(KeyChar::Tab);
            key(KeyChar::Return);
        });
        return runAlert({.message = L"Revert?", .cancel = true, .otherText = L"Save First"});
    };
    EXPECT_EQ(answerAfter(0), 1);
    EXPECT_EQ(answerAfter(2), 2);
    EXPECT_EQ(answerAfter(3), 3);
}

TEST_F(Input, SheetsAndDialogsTakeTheKeysFromAPalette) {
    const Control inPalette = Control::create(ControlKind::EditText, {10, 10, 100, 24});
    palette.contentView().addSubview(inPalette);
    // Returns the field along with the window, since the test has to read what was typed into it.
    const auto makeDialog = [](WindowClass windowClass) {
        const Window dialog = Window::create(windowClass, {}, {200, 350, 400, 450});
        const Control button = Control::create(ControlKind::PushButton, {10, 10, 80, 24}, L"OK");
        const Control field = Control::create(ControlKind::EditText, {10, 40, 100, 24});
        for (const Control& control : {button, field}) dialog.contentView().addSubview(control);
        return std::pair(dialog, field);
    };
    // Puts the focus into the palette before each of the three cases, so that typing would land
    // there if the new window didn't take the keys.
    click(inPalette);
    const auto [sheet, sheetField] = makeDialog(WindowClass::Sheet);
    EXPECT_EQ(sheet.showSheet(window), NoError);
    type(L"sheet");
    EXPECT_EQ(sheetField.text(), L"sheet");
    sheet.dispose();

    click(inPalette);
    const auto [dialog, dialogField] = makeDialog(WindowClass::MovableModal);
    // The typing has to happen inside the loop, and quitModalLoop is what makes runModalLoop
    // return. The capture makes a copy under the same name because dialog is a structured binding.
    whenAsked([dialog = dialog] {
        type(L"dialog");
        quitModalLoop(dialog);
    });
    runModalLoop(dialog);
    EXPECT_EQ(dialogField.text(), L"dialog");
    dialog.dispose();

    click(inPalette);
    const auto typed = std::filesystem::path(std::getenv("HOME")) / "typed.txt";
    // The temporary stream closes at the end of this statement, so the file is complete before the
    // dialog opens.
    std::ofstream(typed) << "x";
    FileDialog files = FileDialog::chooseFiles({.folder = typed.parent_path()});
    whenAsked([] {
        type(L"typed.txt");
        key(KeyChar::Return);
    });
    EXPECT_EQ(files.run(), NoError);
    EXPECT_EQ(files.files(), std::vector{typed});
    // Checks the three cases together: not one character went to the palette's field.
    EXPECT_EQ(inPalette.text(), L"");
}

TEST_F(Input, WhatHasDroppedDownKeepsTheKeysUntilItCloses) {
    const Window dropped = Window::create(WindowClass::Utility, {}, {200, 350, 400, 450});
    const Control field = Control::create(ControlKind::EditText, {10, 10, 100, 24});
    const Control button = Control::create(ControlKind::BevelButton, {10, 40, 24, 24});
    for (const Control& control : {field, button}) dropped.contentView().addSubview(control);
    int escapes = 0;
    Handler::install(dropped, {Events::KeyDown}, [&](HandlerCall&, const Event& event) {
        // Adds 1 for the cancel key and 0 for others, so the final count shows that Escape came
        // here once, although the field no longer had the typing.
        escapes += isCancelKey(event);
        return NoError;
    });
    whenAsked([&] {
        click(field);
        click(button);  // which ends the typing
        key(KeyChar::Escape);
        quitModalLoop(dropped);
    });
    runDropDown(dropped, [](Point) { return false; });
    EXPECT_EQ(escapes, 1);
    dropped.dispose();
    // After closing, the keys go back to the document window.
    EXPECT_EQ(Window::userFocus(), window);
}

TEST_F(Input, AMenuCommandGoesFromTheFocusedPaletteToTheDocumentAndTheApplication) {
    const Control field = Control::create(ControlKind::EditText, {10, 10, 100, 24});
    palette.contentView().addSubview(field);
    click(field);
    ASSERT_EQ(Window::userFocus(), palette);
    // The palette has the keys while the document remains the active window. That is why commands
    // visit both.
    EXPECT_TRUE(window.isActive());

    const std::initializer_list<EventKind> kinds = {Events::CommandProcess};
    listen(EventTarget::application(), "application", kinds);
    listen(window, "document", kinds);
    listen(palette, "palette", kinds);
    listen(field, "field", kinds);
    // The way of a command: focused control, its window, the active document, the application.
    // Menu choice and key equivalent must follow the same one.
    const Log whole{"field: cmds 1 save", "palette: cmds 1 save", "document: cmds 1 save",
                    "application: cmds 1 save"};
    EXPECT_TRUE(chooseFromMenuBar("save"_code));
    EXPECT_EQ(log, whole);
    log.clear();
    key('s', CommandKey);
    EXPECT_EQ(log, whole);

    // A field that sends the command on to the document itself doesn't make it come twice.
    log.clear();
    handlers.push_back(Handler::install(
        field, kinds, [this](HandlerCall&, const Event& event) { return sendOnlyTo(event, window); }));
    key('s', CommandKey);
    EXPECT_EQ(std::count(log.begin(), log.end(), "document: cmds 1 save"), 1);
}

TEST_F(Input, AMenuAsksBeforeItOpensAndTellsHowItClosed) {
    listen(EventTarget::application(), "application",
           {Events::MenuPopulate, Events::MenuOpening, Events::MenuEndTracking, Events::CommandUpdateStatus,
            Events::CommandProcess});
    EXPECT_TRUE(chooseFromMenuBar("save"_code));
    // The menu events 9 and 4 come before the items' states are asked for, so a program can still
    // fill the menu. The hidden Larger is asked about too, Recent without a command isn't. Menu
    // event 2 follows the choice but precedes its command.
    EXPECT_EQ(log, (Log{"application: menu 9", "application: menu 4", "application: cmds 2 save",
                        "application: cmds 2 incr", "application: menu 2", "application: cmds 1 save"}));
    log.clear();
    whenAsked([this] {
        log.push_back("open");
        EXPECT_TRUE(chooseFromOpenMenu(L"Recent"));
    });
    EXPECT_EQ(file.popUp({300, 300}), 3);
    // The four entries before this one are the two menu events and the two status questions, so
    // the menu was ready before it could be answered.
    EXPECT_EQ(log[4], "open");
    // The code zero is four NUL characters. They are built by count, since a plain literal would
    // end at the first one.
    EXPECT_EQ(log.back(), std::string("application: cmds 1 ") + std::string(4, '\0'));
    whenAsked([] { key(KeyChar::Escape); });
    // Closing with Escape gives 0, which is no item's number.
    EXPECT_EQ(file.popUp({300, 300}), 0);

    // What belongs to a control does so with its submenus.
    const Menu more = Menu::create(0), owned = Menu::create(0);
    more.append(L"By Name", "sort"_code);
    owned.append(L"Sort").setSubmenu(more);
    // The owner is set on the outer menu alone, yet the command from its submenu has to go to the
    // box. The box answers NoError, so the application doesn't get it.
    owned.setOwner(box);
    listen(box, "box", {Events::CommandUpdateStatus, Events::CommandProcess}, NoError);
    log.clear();
    whenAsked([] {
        // Down marks Sort, Right enters its submenu, and Return chooses By Name.
        key(KeyChar::Down);
        key(KeyChar::Right);
        key(KeyChar::Return);
    });
    owned.popUp({300, 300});
    EXPECT_EQ(log.back(), "box: cmds 1 sort");
    EXPECT_EQ(std::ranges::count(log, "box: cmds 2 sort"), 1);
    owned.dispose();

    // A menu that closes without a choice leaves the keys to the program.
    click(Point{20, 10});
    key(KeyChar::Escape);
    log.clear();
    key('s', CommandKey);
    ASSERT_FALSE(log.empty());
    EXPECT_EQ(log.back(), "application: cmds 1 save");
}

TEST_F(Input, MenusAreReachedByKeysAlone) {
    listen(EventTarget::application(), "application", {Events::CommandProcess});
    // Send begins with the same letter as Save. Since it is disabled, 's' still has a single match
    // and chooses it at once, without Return.
    file.append(L"Send").setEnabled(false);  // doesn't count
    click(first);
    key('f', OptionKey);
    // The menu is still open when key() returns, so the next key is meant for it and not for the
    // focused field.
    ASSERT_TRUE(isAsking());
    key('s');
    EXPECT_FALSE(isAsking());
    EXPECT_EQ(log, (Log{"application: cmds 1 save"}));
}

TEST_F(Input, TheRightButtonOpensAContextMenuFromInnerToOuterViews) {
    Menu menu = Menu::create(9);
    menu.append(L"Collapse", "coll"_code);
    listen(box, "box", {Events::ControlContextualClick, Events::ControlClick});
    handlers.push_back(
        Handler::install(window, {Events::ControlContextualClick}, [&](HandlerCall&, const Event& event) {
            const Point at = event.valueOr(Params::WindowMouseLocation, {});
            // The event's location is relative to the window's structure, while popUp wants a
            // place on the screen, so the frame's corner is added.
            const Bounds frame = window.bounds(WindowPart::Structure);
            log.push_back("chosen " + std::to_string(menu.popUp({frame.left + at.x, frame.top + at.y})));
            return NoError;
        }));
    // The second button alone and the first one with Control must do the same. The box is asked
    // first, declines, and the window opens the menu. No ordinary click (cntl 13) may appear
    // besides.
    for (const auto& [button, modifiers] : {std::pair(2, 0u), std::pair(1, ControlKey)}) {
        log.clear();
        whenAsked([] { chooseFromOpenMenu(L"Collapse"); });
        click(box, 1, modifiers, button);
        EXPECT_EQ(log, (Log{"box: cntl 12", "chosen 1"}));
    }
    menu.dispose();
}

TEST_F(Input, AModalWindowKeepsInputAndCommandsFromTheOthers) {
    const Window dialog = Window::create(WindowClass::MovableModal, {}, {200, 350, 400, 450});
    listen(EventTarget::application(), "application", {Events::CommandProcess});
    listen(window, "window", {Events::MouseDown, Events::CommandProcess, {"Test"_code, 1}});
    listen(dialog, "dialog", {Events::MouseDown, Events::CommandProcess});
    whenAsked([&] {
        // This click and the window's share of the command are missing from the expected log: the
        // modal loop holds back user input, but not an event sent directly to the window.
        click(first);
        click(Point{300, 400});
        key('s', CommandKey);
        send(Event("Test"_code, 1), window);  // what the program itself sends arrives
        quitModalLoop(dialog);
    });
    EXPECT_EQ(runModalLoop(dialog), NoError);
    EXPECT_EQ(log,
              (Log{"dialog: mous 1", "dialog: cmds 1 save", "application: cmds 1 save", "window: Test 1"}));
    // Once hidden and out of its loop, the dialog no longer blocks the window.
    dialog.hide();
    click(first);
    EXPECT_EQ(window.focus(), first);

    // Disposing of the dialog ends its running loop without an error. Starting a loop for it
    // afterwards fails at once with InvalidWindow.
    whenAsked([&] { dialog.dispose(); });
    EXPECT_EQ(runModalLoop(dialog), NoError);
    EXPECT_EQ(runModalLoop(dialog), InvalidWindow);
}

TEST_F(Input, AlertsAndFileDialogsAreAnsweredFromOutside) {
    for (const int button : {1, 2, 3}) {
        whenAsked([=] { EXPECT_TRUE(answer(button)); });
        EXPECT_EQ(runAlert({.message = L"Go on?", .cancel = true, .otherText = L"Later"}), button);
    }
    const auto folder = std::filesystem::path(std::getenv("HOME")) / "pictures";
    std::filesystem::create_directories(folder);
    const std::vector files{folder / "one.vmx", folder / "two.vmx"};
    for (const auto& path : files) std::ofstream(path) << "x";
    FileDialog dialog = FileDialog::chooseFiles({.multiple = true});
    whenAsked([&] { EXPECT_TRUE(answer(files)); });
    EXPECT_EQ(dialog.run(), NoError);
    EXPECT_EQ(dialog.files(), files);
    // With nothing open to be answered, answer() says so by returning false.
    EXPECT_FALSE(answer(1));
}

TEST_F(Input, AWindowCanGoInItsOwnClick) {
    handlers.push_back(Handler::install(box, {Events::ControlHit}, [this](HandlerCall&, const Event&) {
        // The handler destroys the window whose click is still being worked off. Although it
        // returns EventNotHandled, the window's own listener must not be called any more.
        window.dispose();
        log.push_back("gone");
        return EventNotHandled;
    }));
    listen(window, "window", {Events::ControlHit});
    click(box);
    EXPECT_EQ(log, Log{"gone"});
    EXPECT_FALSE(window.exists());
}

TEST_F(Input, AnExceptionInAHandlerEndsItsEventAndIsToldButNothingElse) {
    // The return type is spelled out because the body just throws, and void would be deduced
    // otherwise.
    handlers.push_back(Handler::install(box, {Events::ControlHit}, [](HandlerCall&, const Event&) -> Status {
        throw std::runtime_error("from a handler, as the test wants it");
    }));
    handlers.push_back(Handler::install(EventTarget::application(), {Events::MenuOpening},
                                        [](HandlerCall&, const Event&) -> Status {
                                            throw std::runtime_error("from a menu, as the test wants it");
                                        }));
    // The exception is reported in an alert. It has to be answered, or the click below would wait
    // for it.
    whenAsked([this] {
        log.push_back("told");
        EXPECT_TRUE(answer(1));
    });
    click(box);
    EXPECT_EQ(std::exchange(log, {}), Log{"told"});
    // The box was switched before its handler threw, and that stays so.
    EXPECT_EQ(box.value(), 1);
    listen(EventTarget::application(), "application", {Events::CommandProcess});
    // Here the exception comes while the menu opens; the command is chosen and delivered all the
    // same.
    EXPECT_TRUE(chooseFromMenuBar("save"_code));
    EXPECT_EQ(log, Log{"application: cmds 1 save"});
    click(second);
    EXPECT_EQ(window.focus(), second);
}

TEST_F(Input, MouseEventsBelongToTheWindowThatGotTheDown) {
    std::vector<Point> points;
    handlers.push_back(Handler::install(
        window, {Events::MouseMoved, Events::MouseDown, Events::MouseDragged, Events::MouseUp},
        [&](HandlerCall&, const Event& event) {
            log.push_back(std::to_string(event.kind()));
            points.push_back(event.valueOr(Params::WindowMouseLocation, {}));
            return EventNotHandled;
        }));
    listen(palette, "palette", {Events::MouseDown, Events::MouseDragged, Events::MouseUp});
    // Starts outside both windows, so that going to the start of the drag gives one move (5) into
    // the window.
    moveTo({50, 700});
    drag({300, 250}, {580, 250});
    // A move, the press, eight drag steps of 35 from x 300 to 580, and the release. The way ends
    // over the palette, which hears nothing because the press wasn't its own.
    EXPECT_EQ(log, (Log{"5", "1", "6", "6", "6", "6", "6", "6", "6", "6", "2"}));
    const Bounds frame = window.bounds(WindowPart::Structure);
    EXPECT_EQ(points.front(), (Point{300.0 - frame.left, 250.0 - frame.top}));
    // Locations stay relative to the window that got the press, even where the pointer has left
    // it.
    EXPECT_EQ(points.back(), (Point{580.0 - frame.left, 250.0 - frame.top}));
}

TEST_F(Input, APenTellsItsPressureAndWhichEndItUses) {
    handlers.push_back(Handler::install(
        window, {Events::MouseDown, Events::MouseUp, Events::TabletProximity},
        [this](HandlerCall&, const Event& event) {
            std::uint32_t pressure = 0;
            if (event.is(Events::TabletProximity))
                log.push_back((event.valueOr(Params::PenEntering, false) ? "enters " : "leaves ") +
                              std::to_string(int(event.valueOr(Params::PenPointer, PenPointer::Unknown))));
            else
                log.push_back(event.get(Params::Pressure, pressure) ? "mouse" : std::to_string(pressure));
            return EventNotHandled;
        }));
    for (const bool isTold : {true, false}) {
        log.clear();
        holdPen(0.5, true, isTold);
        click(Point{300, 250});
        holdPen({}, false, isTold);
        click(Point{300, 250});
        // Half the pressure, 0.5, reads 32768 for both press and release. The pen's leaving is
        // told before the mouse's own click, and the log has to be the same for both values of
        // isTold, which is printed if it isn't.
        EXPECT_EQ(log, (Log{"enters 3", "32768", "32768", "leaves 3", "mouse", "mouse"})) << isTold;
    }
}

TEST_F(Input, ADragBelongsToTheButtonThatBeganIt) {
    Log buttons;
    handlers.push_back(Handler::install(
        window, {Events::MouseDown, Events::MouseDragged, Events::MouseMoved, Events::MouseUp},
        [&](HandlerCall&, const Event& event) {
            buttons.push_back(textOf(event) + " by " + std::to_string(event.valueOr(Params::MouseButton, 0)));
            return EventNotHandled;
        }));
    const Point here{300, 250}, there{320, 250};
    for (const auto& [own, other] : {std::pair(1, 2), {1, 3}, {3, 1}}) {
        press(here, 0, own);
        buttons.clear();
        press(there, 0, other);
        release(there, 0, other);
        press(here, 0, other);
        release(here, 0, own);
        moveTo(there);
        release(there, 0, other);
        const std::string by = " by " + std::to_string(own);
        // The other button's presses at there and here appear just as drags of the first button,
        // and its releases not at all. When the first button goes up the drag is over, so the next
        // movement is a plain one with button 0, although the other button is still down.
        EXPECT_EQ(buttons, (Log{"mous 6" + by, "mous 6" + by, "mous 2" + by, "mous 5 by 0"}));
    }
}

TEST_F(Input, ADragGoesOnWhenWhatWasPressedHides) {
    // A safety net: if the release got lost with the hidden box, Escape would end the tracking
    // after five seconds and the test would fail instead of hanging.
    Timer giveUp([] { key(KeyChar::Escape); });
    std::optional<MouseStep> last;
    handlers.push_back(Handler::install(box, {Events::ControlClick}, [&](HandlerCall&, const Event&) {
        do {
            last = trackMouse().step;
            // Hides the box in the middle of its own tracking, which must still deliver the steps
            // up to the release.
            box.setVisible(false);
        } while (last == MouseStep::Dragged);
        return NoError;
    }));
    giveUp.fireIn(5);
    drag(middleOf(box), {300, 250});
    EXPECT_EQ(last, MouseStep::Up);
    click(first);
    EXPECT_EQ(window.focus(), first);
}

TEST_F(Input, AMenuChoosesNothingUntilThePointerLeavesItsPlace) {
    Menu menu = Menu::create(9);
    for (const wchar_t* text : {L"Undo", L"Redo", L"Fade"}) menu.append(text);
    int chosen = 0;
    handlers.push_back(
        Handler::install(window, {Events::ControlContextualClick}, [&](HandlerCall&, const Event& event) {
            chosen = menu.popUp(event.valueOr(Params::MouseLocation, {}));
            return NoError;
        }));
    const Point pressed{300, 250};
    bool stays = false;
    whenAsked([&] {
        // The pointer trembles between 1 and 2 to the right, 6 below the press. That is too little
        // to count as leaving, so the release keeps the menu open and Escape has to close it.
        for (int i = 0; i < 9; i++) moveTo({pressed.x + 1 + i % 2, pressed.y + 6});
        release({pressed.x + 1, pressed.y + 6}, 0, 2);
        stays = isAsking();
        key(KeyChar::Escape);
    });
    press(pressed, 0, 2);
    EXPECT_TRUE(stays);
    EXPECT_EQ(chosen, 0);

    whenAsked([&] {
        // Now the pointer moves down in steps of 8 to 32 below the press, where the second item,
        // Redo, lies, and the release chooses it.
        for (int i = 1; i <= 4; i++) moveTo({pressed.x + 10, pressed.y + 8 * i});
        release({pressed.x + 10, pressed.y + 32}, 0, 2);
    });
    press(pressed, 0, 2);
    EXPECT_EQ(chosen, 2);
    menu.dispose();
}

TEST_F(Input, FollowingTheMouseGetsEachStepAndTheCancelKey) {
    Log steps;
    handlers.push_back(Handler::install(box, {Events::ControlClick}, [&](HandlerCall&, const Event&) {
        for (TrackedMouse mouse;;) {
            mouse = trackMouse();
            // Logs step and x position, such as "3@" for a drag step, "1@" for the release and
            // "4@" for a cancelled tracking.
            steps.push_back(std::to_string(int(mouse.step)) + '@' + std::to_string(int(mouse.where.x)));
            if (mouse.step == MouseStep::Up || mouse.step == MouseStep::Cancelled) return NoError;
        }
    }));
    listen(window, "window", {Events::MouseDragged, Events::MouseUp});
    const double x = middleOf(box).x, y = middleOf(box).y;
    drag({x, y}, {x + 80, y});
    // Eight drag steps of 10 and the release. The second step is therefore at x + 20 and the ninth
    // entry at x + 80.
    ASSERT_EQ(steps.size(), 9u);
    EXPECT_EQ(steps[1], "3@" + std::to_string(int(x + 20)));
    EXPECT_EQ(steps[8], "1@" + std::to_string(int(x + 80)));
    // What the tracking loop takes doesn't reach the window's handlers as well.
    EXPECT_TRUE(log.empty());

    steps.clear();
    Timer timer([] { key(KeyChar::Escape); });
    // press() doesn't return while the handler tracks, so Escape has to come from a timer.
    timer.fireIn(0.02);
    press(middleOf(box));
    EXPECT_EQ(steps, Log{"4@" + std::to_string(int(x))});
    release(middleOf(box));
}

TEST_F(Input, WhatWasTypedIntoAPaletteCountsBeforeAnotherDocumentComesToTheFront) {
    const Control inPalette = Control::create(ControlKind::EditText, {10, 10, 100, 24});
    palette.contentView().addSubview(inPalette);
    const Window other = Window::create(WindowClass::Document, options, {700, 100, 900, 300});
    other.show();
    // Brings the first document back to the front, so that the click on the other one changes the
    // active window.
    window.select();
    click(inPalette);
    listen(inPalette, "field", {Events::ControlSetFocusPart});
    listen(other, "other", {Events::WindowActivated});
    click(Point{800, 200});
    // The field in the palette has to give up the focus, and with it the typed text, while the old
    // document is still the active one.
    EXPECT_EQ(log, (Log{"field: cntl 7 part 0", "other: wind 5"}));
    other.dispose();
}

TEST_F(Input, TheEndOfAKeyIsToldAlsoDuringADrag) {
    listen(window, "window", {Events::KeyUp});
    Timer keys([] {
        key(KeyChar::Space);
        key(KeyChar::Escape);
    });
    handlers.push_back(Handler::install(box, {Events::ControlClick}, [&](HandlerCall&, const Event&) {
        // Started inside the handler, so that the keys come while the mouse is being tracked.
        keys.fireIn(0.01);
        while (trackMouse().step != MouseStep::Cancelled) {
        }
        return NoError;
    }));
    press(middleOf(box));
    release(middleOf(box));
    // The tracking uses the keys' downs, but both releases are told, even that of the Escape that
    // ended it.
    EXPECT_EQ(log, (Log{"window: keyb 3 ' '", "window: keyb 3 '\x1B'"}));
}

TEST_F(Input, APressThatOnlyEndsTheTrackingGoesOnToWhatLiesThere) {
    handlers.push_back(Handler::install(box, {Events::ControlClick}, [&](HandlerCall&, const Event&) {
        while (trackMouse().step != MouseStep::Down) {
        }
        // Gives back the press that ended the loop. Without this the second field would miss the
        // first of its two clicks.
        passOnInput();
        return NoError;
    }));
    listen(second, "second", {Events::ControlClick});
    listen(window, "window", {Events::MouseUp});
    Timer beside([this] { click(second, 2); });
    beside.fireIn(0.02);
    click(box);
    EXPECT_EQ(log, (Log{"second: cntl 13", "window: mous 2", "second: cntl 13 x2", "window: mous 2"}));
    EXPECT_EQ(window.focus(), second);
}

TEST_F(Input, LookingForTheCancelKeyLeavesAllElseWaiting) {
    listen(window, "window", {Events::MouseDown, Events::KeyDown});
    listen(EventTarget::application(), "application", {{"Test"_code, 1}});
    Timer timer([this] { log.push_back("timer"); });
    timer.fireIn(0);
    post(Event("Test"_code, 1));
    keyAhead('a');
    clickAhead(middleOf(first));
    // Has to look past the waiting key and click without handling them, or the log would fill
    // here.
    EXPECT_FALSE(cancelIsWaiting());
    keyAhead(KeyChar::Escape);
    EXPECT_TRUE(cancelIsWaiting());
    // The previous call took the Escape out, so there is none left to find.
    EXPECT_FALSE(cancelIsWaiting());
    window.setTitle(L"Busy");
    // The new title leaves one window event to let through. The second call finds no more, and
    // input, timer and posted event still wait.
    EXPECT_TRUE(letOneWindowEventThrough());
    EXPECT_FALSE(letOneWindowEventThrough());
    EXPECT_TRUE(log.empty());
    settle();
    // The timer, the posted event, the key and the click. Just the key and the click have a fixed
    // order between them; where the other two come is left open.
    EXPECT_EQ(log.size(), 4u);
    const auto place = [this](const char* what) {
        return std::find(log.begin(), log.end(), what) - log.begin();
    };
    EXPECT_LT(place("window: keyb 1 'a'"), place("window: mous 1"));
    EXPECT_EQ(window.focus(), first);

    EXPECT_FALSE(inputIsWaiting());
    keyAhead(KeyChar::Escape);
    // Unlike cancelIsWaiting, this leaves the key in place, so settling logs it as the fifth
    // entry.
    EXPECT_TRUE(inputIsWaiting());
    settle();
    EXPECT_EQ(log.size(), 5u) << "the key is still there";

    keyAhead('b');
    clickAhead(middleOf(second));
    // Throws away the key and the click, so neither the log nor the focus changes. The click
    // further down shows that later input arrives as usual.
    dropWaitingInput();
    settle();
    EXPECT_EQ(log.size(), 5u);
    EXPECT_EQ(window.focus(), first);
    click(second);
    EXPECT_EQ(window.focus(), second);
}

TEST_F(Input, MovesThatWaitStayWhereTheMouseWas) {
    std::vector<Point> way;
    handlers.push_back(
        Handler::install(window, {Events::MouseDragged}, [&](HandlerCall&, const Event& event) {
            way.push_back(event.valueOr(Params::MouseLocation, Point()));
            return EventNotHandled;
        }));
    press(Point{300, 250});
    keyAhead('a');
    // Looking for Escape goes through the waiting input with the key in it, and the moves that
    // follow must still keep their own places.
    EXPECT_FALSE(cancelIsWaiting());
    const std::vector<Point> places{{320, 250}, {360, 260}, {420, 240}, {500, 230}};
    moveInARow(places);
    release(places.back());
    // The four moves wait together, so a location read from the pointer when they are handled
    // would give the last place four times. The release at that place adds no further step.
    EXPECT_EQ(way, places);
}

}  // namespace
}  // namespace Platform
