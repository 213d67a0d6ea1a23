/*
 * Tests commands as a user meets them: which are enabled in a given situation, and what menus,
 * keys, dropped files and dialogs do to documents, tools and palettes. Most tests work inside
 * runProgram, where keys and clicks pass through the program's own event handling. Where a dialog
 * blocks the caller, the test hands whenAsked a function beforehand, which looks at the dialog and
 * closes it. Settings and files that would outlast a test are put back or removed at its end.
 */
#include <gtest/gtest.h>

#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/menu.h"
#include "platform/safefile.h"
#include "platform/testing/driver.h"
#include "tessavel/shortcuts/shortcutlist.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/web/lookforupdates.h"
#include "toolkit/webpages.h"
#include "tvlmain/document/documentoperation.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class Commands : public testing::Test, protected ::Testing::Session {
protected:
    // The commands of all items that a user could choose now.
    static std::string enabled(Menu menu = Menu::bar()) {
        // Sent before the items are read, because whoever answers it may still change them.
        send(Event(Events::MenuOpening).set(Params::Menu, menu), menu);
        std::string all;
        // Items count from 1.
        for (int i = 1; i <= menu.itemCount(); ++i) {
            const MenuItem item = menu.item(i);
            // A submenu adds the commands of its own items, not one for itself.
            if (item.submenu()) all += enabled(item.submenu());
            if (item.submenu() || item.isSeparator()) continue;
            const Command command{.id = item.command(), .menu = menu, .item = i, .fromMenu = true};
            // Without this the item would still show the state of an earlier situation.
            send(Event(Events::CommandUpdateStatus).set(Params::Command, command), EventTarget::userFocus());
            if (!item.isEnabled() || item.isHidden()) continue;
            // Four letters from the highest byte down, then a space, so the result reads like
            // "open quit " and a test can search it for a code.
            for (int shift = 24; shift >= 0; shift -= 8) all += static_cast<char>(item.command() >> shift);
            all += ' ';
        }
        return all;
    }
    static std::wstring textOf(Code command) { return Menu::bar().findCommand(command).text(); }
};

TEST_F(Commands, WithoutADocumentThoseThatNeedOneAreGrey) {
    runProgram([&] {
        // Recent files left from earlier would put further items into the menu.
        app.recentFiles.clearAll();
        const std::string now = enabled();
        for (const char* command : {"open", "quit", "abou"})
            EXPECT_NE(now.find(command), now.npos) << command;
        for (const char* command :
             {"clos", "cloA", "save", "savA", "undo", "past", "prnt", "zOin", "cLme", "reAp"})
            EXPECT_EQ(now.find(command), now.npos) << command;
    });
}

TEST_F(Commands, ADocumentInFrontAnswersItsOwn) {
    runProgram([&] {
        const auto document = ::Testing::openRoom();
        const std::string now = enabled();
        for (const char* command : {"clos", "cloA", "svas", "zOin", "cDEP", "ScrF", "nWin"})
            EXPECT_NE(now.find(command), now.npos) << command;
        // A freshly opened room has no changes, so there is nothing to save or undo.
        for (const char* command : {"savA", "save", "undo", "zOiv"})
            EXPECT_EQ(now.find(command), now.npos) << command;
        document->setModified(true);
        EXPECT_NE(enabled().find("savA"), std::string::npos);

        // With the mark gone, closing has nothing to ask and the document disappears at once.
        document->setModified(false);
        EXPECT_TRUE(chooseFromMenuBar("clos"_code));
        EXPECT_TRUE(app.documents().empty());
    });
}

TEST_F(Commands, NoOtherDialogOpensOverOneThatBlocksTheProgram) {
    runProgram([&] {
        const auto document = ::Testing::openRoom();
        // Has to be set up before the command is chosen, since choosing it returns after the
        // dialog has ended.
        whenAsked([] {
            const std::string now = enabled();
            for (const char* command : {"new ", "open", "cloA", "cMan", "abou"})
                EXPECT_EQ(now.find(command), now.npos) << command;
            EXPECT_NE(now.find("aHlp"), now.npos);
            // Ends the dialog; the command below would wait for ever without it.
            key(KeyChar::Escape);
        });
        EXPECT_TRUE(chooseFromMenuBar("new "_code));
        // The same command is available again once the dialog is gone.
        EXPECT_NE(enabled().find("new "), std::string::npos);
    });
}

TEST_F(Commands, AFileDroppedOnASheetOpensInFrontOfIt) {
    runProgram([&] {
        const auto document = ::Testing::openRoom();
        ASSERT_TRUE(chooseFromMenuBar("pRop"_code));
        // The sheet has the user's focus now, so this point lies inside it and the drop goes to
        // the sheet, not to the document.
        const Point where = middleOf(Window::userFocus().contentView());
        dropFiles(where, {std::filesystem::path(TEST_DATA) / "../../../samples/room.vmx"});
        settle();
        ASSERT_EQ(app.documents().size(), 2u);
        // Looks up which window is on top at that very point: it must be the new document's and
        // not the sheet.
        EXPECT_EQ(Window::at(where), app.documents()[1]->views()[0]->window());
        document->closeWindows();
    });
}

TEST_F(Commands, OptionPicksNoColourAnyMoreWhenItsKeyHasOpenedADialog) {
    runProgram([&] {
        const auto document = ::Testing::openRoom();
        // The mouse has to be over the picture before Option is pressed.
        moveTo(::Testing::onWorkspace(*document->views()[0], 90, 100));
        holdModifiers(OptionKey);
        EXPECT_EQ(Toolbox().toolMode, ToolMode::ColourPick);
        // Option is still down while its combination with Return opens the sheet.
        key(KeyChar::Return, OptionKey);
        EXPECT_EQ(Window::userFocus().sheetParent(), document->views()[0]->window()) << "the properties";
        // The release comes while the sheet has the focus, and still has to bring the brush back.
        holdModifiers(0);
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Brush);
        key(KeyChar::Escape);
        document->closeWindows();
    });
}

TEST_F(Commands, KeysStepTheBrushOnAnyKeyboard) {
    runProgram([&] {
        const auto document = ::Testing::openRoom();
        const BrushSettings& brush = BrushPanel()->settings.brush;
        moveTo(::Testing::onWorkspace(*document->views()[0], 90, 100));
        const int size = brush.size;
        holdModifiers(RightOptionKey);  // with which a German one writes brackets
        EXPECT_EQ(Toolbox().toolMode, ToolMode::ColourPick);
        // Arrives without modifiers although Option is down, and has to step the brush's size
        // instead of picking a colour.
        key(']');
        EXPECT_GT(brush.size, size);
        holdModifiers(0);
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Brush);
        EXPECT_GT(brush.size, size);

        // Rounded to whole degrees, so that a step there and back compares as equal.
        const auto degrees = [&] { return std::lround(brush.angle.degrees()); };
        const long start = degrees();
        key('>', ShiftKey);
        const long turned = degrees();
        EXPECT_NE(turned, start);
        key('<', ShiftKey);
        EXPECT_EQ(degrees(), start);
        // The same step as '>' without Shift, and the comma below takes it back as '<' did.
        key('.');
        EXPECT_EQ(degrees(), turned);
        key(',');
        EXPECT_EQ(degrees(), start);

        // A command that has such a key keeps it.
        auto& keys = app.lasting<CShortcutListBox>();
        // The list is searched by name, as the position of a command may change. The loop needs a
        // command of that name to end.
        int pen = 0;
        while (keys.commandName(pen) != L"Pen") ++pen;
        keys.setShortcut(pen, {'.', MenuKey::NoCommand});
        // Now the key belongs to the pen, so the angle must stay as it is.
        key('.');
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Pen);
        EXPECT_EQ(degrees(), start);
        // Takes the test's shortcut away again.
        keys.resetToDefaults();
    });
}

TEST_F(Commands, XStepsThroughTheScreenModes) {
    runProgram([&] {
        const auto document = ::Testing::openRoom();
        const VumoView& view = *document->views()[0];
        // A new window starts in the normal mode, so the third press comes round to it.
        for (const int mode : {VumoView::Maximised, VumoView::FullScreen, VumoView::Normal}) {
            key('x');
            EXPECT_EQ(view.screenMode(), mode);
        }
    });
}

TEST_F(Commands, OpenRecentOpensTheFileThatItNames) {
    const auto folder = std::filesystem::temp_directory_path();
    runProgram([&] {
        app.recentFiles.clearAll();
        for (const char* name : {"one.vmx", "two.vmx"}) {
            const auto room = ::Testing::openRoom({.width = 64, .height = 48});
            ASSERT_EQ(DoDocumentOperation(room->paintingState, DocumentOperation::SaveAs, folder / name), 0);
            app.addRecentFile(folder / name);
            // Closed again, so that the file chosen below makes the one and only open document.
            room->close();
        }
        // Opens the menu at the left end of the menu bar, from which the next two lines choose.
        click(Point{20, 10});
        ASSERT_TRUE(chooseFromOpenMenu(L"Open Recent"));
        ASSERT_TRUE(chooseFromOpenMenu(L"one.vmx"));
        ASSERT_EQ(app.documents().size(), 1u);
        EXPECT_TRUE(app.documents()[0]->isSameFile(folder / "one.vmx"));
        EXPECT_FALSE(app.documents()[0]->isModified());

        app.documents()[0]->close();
        pass(0.25);  // the key is looked for five times a second
        // The key waits in the queue before the files are sent, so opening finds it and stops.
        keyAhead(KeyChar::Escape);
        send(Event(Events::OpenDocuments)
                 .set(Params::Files, std::vector{folder / "one.vmx", folder / "two.vmx"}),
             EventTarget::application());
        EXPECT_TRUE(app.documents().empty()) << "Escape ends opening all";

        // Again, and it comes to the front; from another start, too.
        const VumoView* view = app.openDocumentFile(folder / "one.vmx");
        // The second start names a file that is already open: the count grows by one, not two, and
        // the existing view comes to the front because its file is last.
        EXPECT_TRUE(startAgain({folder / "two.vmx", folder / "one.vmx"}));
        EXPECT_EQ(app.documents().size(), 2u);
        EXPECT_EQ(app.frontDocumentView(), view);
    });
    // Stands outside the lambda, so a failing ASSERT in there doesn't leave the files behind.
    for (const char* name : {"one.vmx", "two.vmx"}) std::filesystem::remove(folder / name);
}

TEST_F(Commands, KeysZoomWhereTheSignNeedsShift) {
    runProgram([&] {
        const auto document = ::Testing::openRoom();
        VumoView* view = app.frontDocumentView();
        ASSERT_TRUE(view);
        // A known start for the ratios below.
        view->setZoom({1, 1}, nullptr, false, true);
        // Two steps from 1:1, by way of 2:1, make 4:1. The key is given without Shift, although
        // the plus sign may need it.
        key('=', CommandKey, 2);
        EXPECT_EQ(view->zoom(), (ZoomRatio{4, 1}));
        // Two steps lead back to 1:1 and the third to 1:2.
        key('-', CommandKey, 2);
        key('-', CommandKey);
        EXPECT_EQ(view->zoom(), (ZoomRatio{1, 2}));
        // Pressed and let go: the application must not believe that it is still held.
        key(KeyChar::Space);
        EXPECT_FALSE(app.spaceHeld);
    });
}

TEST_F(Commands, TabHidesThePalettesAndBringsThemBack) {
    runProgram([&] {
        const auto document = ::Testing::openRoom();
        // The second palette is not shown yet, to prove that Tab brings back just what it has
        // hidden.
        const Window one = Window::create(WindowClass::Floating, {}, {50, 50, 150, 150}),
                     hidden = Window::create(WindowClass::Floating, {}, {50, 50, 150, 150});
        one.show();
        // The document window must have the focus, so that Tab reaches it and not a palette.
        app.frontDocumentView()->window().select();
        key(KeyChar::Tab);
        EXPECT_FALSE(one.isVisible());
        EXPECT_TRUE(app.isTemporarilyHidden(one));
        EXPECT_TRUE(app.frontDocumentView()->window().isVisible());
        key(KeyChar::Tab);
        EXPECT_TRUE(one.isVisible());
        EXPECT_FALSE(hidden.isVisible());

        key(KeyChar::Tab);
        // Now one palette waits hidden while the other is visible. The next Tab hides that one as
        // well and keeps the first waiting, and the Tab after it shows both.
        hidden.show();  // as the key of a palette does
        key(KeyChar::Tab);
        EXPECT_FALSE(hidden.isVisible());
        key(KeyChar::Tab);
        EXPECT_TRUE(one.isVisible() && hidden.isVisible());
        // The test made these windows itself and has to dispose of them.
        one.dispose();
        hidden.dispose();
    });
}

TEST_F(Commands, TheKeysGoIntoAPaletteAndBack) {
    runProgram([&] {
        const auto document = ::Testing::openRoom();
        const Window palette = Window::create(WindowClass::Floating, {}, {700, 100, 900, 200});
        const Control box = Control::create(ControlKind::CheckBox, {10, 10, 100, 20}, L"Smooth");
        palette.contentView().addSubview(box);
        palette.show();
        // Each press moves the focus on by one palette. The limit of 30 ends the loop if it never
        // arrives, and the ASSERT below then reports it.
        for (int i = 0; i < 30 && !palette.focus(); i++) key(KeyChar::F1 + 5, CommandKey);  // past the others
        ASSERT_EQ(palette.focus(), box);
        key(KeyChar::Space);
        EXPECT_EQ(box.value(), 1);
        // Hands the keys back to the document without closing the palette.
        key(KeyChar::Escape);
        EXPECT_EQ(Window::userFocus(), document->views()[0]->window());
        EXPECT_FALSE(palette.focus());
        palette.dispose();
    });
}

TEST_F(Commands, EscapeAndReturnCloseTheAboutWindow) {
    runProgram([] {
        for (const char32_t closing : {KeyChar::Escape, KeyChar::Return}) {
            bool seen = false;
            whenAsked([&] {
                // An ordinary key must not close the window: whether it is still in front is noted
                // after this press.
                key('x');
                seen =
                    Window::first().windowClass() == WindowClass::MovableModal && Window::first().isVisible();
                key(closing);
            });
            // Goes straight to the application instead of through the menu, and returns once the
            // window has closed, so seen is final below.
            send(Event(Events::CommandProcess).set(Params::Command, {.id = "abou"_code}),
                 EventTarget::application());
            EXPECT_TRUE(seen);
        }
    });
}

TEST_F(Commands, AnUpdateIsOfferedWhenTheListHasANewerVersion) {
    // Each list of versions with part of the text that the dialog must show. Where 7.0 comes first
    // and 6.1 after it, 6.1 is expected. The cases assume that the program's own version is at
    // least 6.0.2 and below 6.1, so a new version of the program needs new lines here.
    const struct {
        const char* lines;
        const wchar_t* said;
    } cases[] = {
        {"Tessavel 6.0.2 - http://x/602\n", L"no newer version"},
        {"Tessavel 6.0.1 - http://x/601\nTessavel 5.9 - http://x/59\n", L"no newer version"},
        {"Tessavel 6.0.3\nTessavel 99999999999.1 -\nnothing\n", L"no newer version"},  // without links
        {"Tessavel 7.0 - http://x/7\nTessavel 6.1 - http://x/61\n", L"Tessavel 6.1 is there"},
        {"Tessavel 6.0.2 - http://x/602\nTessavel 7.0 - http://x/7\n", L"Tessavel 7.0 is there, a new"},
    };
    const auto file = std::filesystem::temp_directory_path() / "versions";
    for (const auto& c : cases) {
        ASSERT_EQ(replaceFile(file, c.lines), NoError);
        std::wstring said;
        // Runs while ReportUpdates waits for its dialog, and gathers the texts and titles of all
        // its controls, so it doesn't matter which one holds the message.
        whenAsked([&] {
            for (const View view : Window::first().contentView().subviews())
                said += Control(view).text() + Control(view).title();
            // Button 2 is tried first; where that fails, button 1 closes the dialog.
            EXPECT_TRUE(answer(2) || answer(1));
        });
        ReportUpdates(file);
        EXPECT_NE(said.find(c.said), said.npos) << c.lines;
    }
    std::filesystem::remove(file);
    // An address of another kind than the web's is refused with an error.
    EXPECT_EQ(OpenWebPage(L"ftp://example.org/"), BadParameter);
}

}  // namespace
