/*
 * Checks alerts and the colour, font and file dialogs by pressing their buttons and typing into
 * them. A dialog that isn't a sheet holds up its caller, so the steps go to whenAsked first; where
 * such a step raises a further question, the answer to that is handed to another whenAsked inside
 * it, before the press. Sheets return at once and are answered afterwards from the test itself.
 * The tests of file dialogs share a fixture that makes a fresh folder of small files and logs the
 * callback's steps.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "platform/alert.h"
#include "platform/colourdialog.h"
#include "platform/control.h"
#include "platform/eventkinds.h"
#include "platform/filedialog.h"
#include "platform/fontdialog.h"
#include "platform/internal/alertwindow.h"
#include "platform/menu.h"
#include "platform/program.h"
#include "platform/testing/driver.h"
#include "platform/testing/fonts.h"
#include "platform/testing/silentdisk.h"
#include "platform/workspace.h"
#include "zuvcore/widestring.h"

namespace Platform {
namespace {

using namespace Testing;

using Log = std::vector<std::string>;

// Presses a button of the alert or file dialog in front.
void answer(int button) {
    // Searches from the front window backwards and takes the first visible button with this
    // number, so a question is answered before the dialog behind it, provided that it has such a
    // button. If no window has one, the test is marked as failed but goes on.
    for (Window window = Window::first(); window; window = window.next())
        if (const View found = window.findControl({Internal::AnswerSignature, button}); found.isVisible()) {
            click(found);
            return;
        }
    ADD_FAILURE() << "nobody asks";
}

TEST(Alert, AnswersWithTheNumberOfTheButton) {
    const Alert alert{.kind = Alert::Kind::Caution,
                      .message = L"Delete the brush “Chalk”?",
                      .explanation = L"Styles that use it keep a copy.",
                      .defaultText = L"Delete",
                      .cancel = true,
                      .otherText = L"Keep a Copy"};
    // Button 1 is the default, 2 is Cancel and 3 the other one; below, Return gives 1 and Escape
    // 2.
    for (const int button : {1, 2, 3}) {
        whenAsked([=] { answer(button); });
        EXPECT_EQ(runAlert(alert), button);
    }
    whenAsked([] { key(KeyChar::Return); });
    EXPECT_EQ(runAlert(alert), 1);
    whenAsked([] { key(KeyChar::Escape); });
    EXPECT_EQ(runAlert(alert), 2);
}

TEST(Alert, ButtonsStayInReachBelowALongName) {
    whenAsked([] {
        EXPECT_LE(Window::first().bounds(WindowPart::Structure).bottom, Workspace::usableBounds().bottom);
        answer(1);
    });
    runAlert({.message = std::wstring(20000, L'x'), .explanation = std::wstring(20000, L'x')});
}

TEST(ColourDialog, GoesWithThePaletteThatItBelongsTo) {
    const Window palette = Window::create(WindowClass::Floating, {.closeBox = true}, {50, 50, 250, 200});
    const auto ask = [&] {
        palette.show();
        ASSERT_EQ(showColourDialog(palette, {9, 8, 7}, [](ChosenColour) { ADD_FAILURE() << "chosen"; }),
                  NoError);
    };
    ask();
    const Window dialog = Window::first();
    ASSERT_EQ(dialog.sheetParent(), palette);
    // The dialog is a sheet of the palette, so hiding this must close it, and without a choice:
    // the callback fails the test if it is called.
    palette.hide();
    settle();
    EXPECT_FALSE(dialog.exists());
    ask();  // nothing is in its way
    palette.dispose();
}

// The first style of the one font is slanted, and the other one's medium style has no letters of its own.
TEST(FontDialog, GivesTheStyleAndSizeThatItShowsWhenReturnIsPressed) {
    ASSERT_TRUE(addFont(TEST_DATA / "signs.ttf"));
    ASSERT_TRUE(addFont(TEST_DATA / "signs-medium.ttf"));
    const Window parent = Window::create(WindowClass::Document, {}, {50, 50, 650, 500});
    parent.show();
    // Where no style is typed, the new family takes over what the old font was: bold DejaVu Sans
    // at 72 becomes "DejaVu Serif Bold" at 72, and the plain one "DejaVu Serif Book". Empty
    // strings just pass a list by, so in the last case only the size changes, from 30 to 60. The
    // third value of a FontChoice goes with the slanted styles here and the fourth with the bold
    // ones.
    const struct {
        FontChoice before;
        std::vector<std::wstring> typed;  // into the lists of families and styles, and for the size
        FontChoice chosen;
    } cases[] = {
        {{L"DejaVu Sans", 72}, {L"dejavu serif"}, {L"DejaVu Serif Book", 72}},
        {{L"DejaVu Sans", 72, false, true}, {L"dejavu serif"}, {L"DejaVu Serif Bold", 72, false, true}},
        {{L"DejaVu Sans", 30}, {L"test signs", L"medium"}, {L"Test Signs Medium", 30}},
        {{L"DejaVu Sans", 30}, {L"dejavu serif", L"italic", L"60"}, {L"DejaVu Serif Italic", 60, true}},
        {{L"DejaVu Sans Condensed Oblique", 30, true},
         {L"", L"", L"60"},
         {L"DejaVu Sans Condensed Oblique", 60, true}},
    };
    for (const auto& c : cases) {
        FontChoice chosen;
        ASSERT_EQ(showFontDialog(parent, c.before, [&](const FontChoice& font) { chosen = font; }), NoError);
        const Window sheet = Window::firstOfClass(WindowClass::Sheet);
        for (const std::wstring& text : c.typed) {
            // Compares addresses to find the first entry, which works because text is a reference
            // into the vector. That entry needs no Tab: the list of families has the keys from the
            // start.
            if (&text != &c.typed[0]) key(KeyChar::Tab);
            type(text);
        }
        key(KeyChar::Return);
        EXPECT_FALSE(sheet.exists());
        EXPECT_EQ(chosen, c.chosen) << Zuv::WideToUtf8(chosen.name) << chosen.size;
    }
    parent.dispose();
}

TEST(Alert, AsASheetReturnsAtOnceAndSendsItsAnswerToTheParent) {
    const Window parent = Window::create(WindowClass::Document, {}, {50, 50, 650, 500});
    parent.show();
    Code answered = 0;
    Handler::install(parent, {Events::CommandProcess}, [&](HandlerCall&, const Event& event) {
        answered = event.valueOr(Params::Command, {}).id;
        return NoError;
    });
    // The call returns before anybody answers, so answered is still 0; the answer then comes to
    // the parent's handler as a command, here the one for Cancel.
    ASSERT_EQ(showAlertSheet({.message = L"Revert?", .cancel = true}, parent), NoError);
    EXPECT_EQ(answered, 0u);
    answer(2);
    EXPECT_EQ(answered, AlertCommand::Cancel);
    EXPECT_EQ(Window::firstOfClass(WindowClass::SheetAlert), Window()) << "the sheet has gone";
    parent.dispose();
    EXPECT_EQ(showAlertSheet({.message = L"Revert?"}, parent), InvalidWindow);
}

struct FileDialogs : ::testing::Test {
    std::filesystem::path folder = std::filesystem::path(std::getenv("HOME")) / "pictures";
    Log log;
    FileDialogOptions options{.preferenceKey = "DTst"_code};

    FileDialogs() {
        std::filesystem::remove_all(folder);
        std::filesystem::create_directories(folder / "older");
        for (const char* name : {"a.vmx", "b.vmx", "notes.txt"}) std::ofstream(folder / name) << name;
        options.folder = folder;
        options.callback = [this](FileDialog& dialog, FileDialogStep step) {
            static const char* names[] = {"customize", "start", "adjust", "format", "action", "terminate"};
            // The step's number is the index, so the names must stand in the order of
            // FileDialogStep. A user action adds its own number, which gives entries such as
            // "action 3".
            log.push_back(names[int(step)]);
            if (step == FileDialogStep::UserAction) log.back() += ' ' + std::to_string(int(dialog.action()));
        };
    }
};

TEST_F(FileDialogs, CallInTheOrderThatCustomAreasRelyOn) {
    options.fileName = L"view.jpg";
    options.formats = {L"JPEG", L"PNG"};
    options.extensions = {L".jpg", L".png"};
    const Control box = Control::create(ControlKind::CheckBox, {0, 0, 200, 20}, L"Only what is visible");
    // A copy, since the callback is replaced in the next statement and the new one still calls the
    // fixture's to keep the log.
    const auto note = options.callback;
    options.callback = [&](FileDialog& dialog, FileDialogStep step) {
        note(dialog, step);
        // The area gets its size at Customize and its view is filled at Start, the order that the
        // log below checks. Setting names during the format step must not bring a further one: the
        // log has "format" just once.
        if (step == FileDialogStep::Customize) dialog.setCustomArea({300, 30});
        if (step == FileDialogStep::Start) dialog.customView().addSubview(box);
        if (step == FileDialogStep::FormatSelected) {
            for (const wchar_t* there : {L"a.vmx", L"b.vmx"}) {
                dialog.setFileName(there);
                EXPECT_EQ(dialog.fileName(), there);
            }
            dialog.setFileName(L"view.png");
        }
        if (step == FileDialogStep::UserAction) {
            EXPECT_EQ(box.value(), 1) << "the controls are still there";
        }
    };
    FileDialog dialog = FileDialog::saveFile(options);
    whenAsked([&] {
        click(box);
        Control formats;
        for (const View& view : box.window().contentView().subviews())
            if (Control(view).kind() == ControlKind::PopUpButton) formats = Control(view);
        whenAsked([] { EXPECT_TRUE(chooseFromOpenMenu(L"PNG")); });
        click(formats);
        answer(1);
    });
    EXPECT_EQ(dialog.run(), NoError);
    EXPECT_EQ(log, (Log{"customize", "start", "adjust", "format", "action 3", "terminate"}));
    EXPECT_EQ(dialog.files(), (std::vector{folder / "view.png"}));
    EXPECT_EQ(dialog.format(), 1);
    EXPECT_FALSE(box.exists());
}

TEST_F(FileDialogs, SaveSamplesAmongTheUsersOwnFiles) {
    const ProgramIdentity before = program();
    ProgramIdentity identity = before;
    // In the first round the samples folder is given; in the second, a dialog that was given it is
    // cancelled first and then no folder is given. Both times a plain "b.vmx" must end up in the
    // folder above the pictures, while a full path into the samples brings an alert and leaves the
    // dialog open.
    options.folder = identity.samples = folder / "older";
    std::ofstream(identity.samples / "b.vmx") << "sample";
    setProgram(identity);
    options.preferenceKey = 0;
    options.fileName = L"b.vmx";
    options.extensions = {L".vmx"};
    for (const bool opensBefore : {false, true}) {
        if (opensBefore) {
            FileDialog dialog = FileDialog::chooseFiles(options);
            whenAsked([&] { answer(2); });
            dialog.run();
            options.folder.clear();
        }
        FileDialog dialog = FileDialog::saveFile(options);
        whenAsked([&] {
            whenAsked([] { answer(1); });
            dialog.setFileName((identity.samples / "b.vmx").wstring());
            answer(1);
            EXPECT_EQ(dialog.action(), FileAction::None) << "the next build would take it away";
            dialog.setFileName(L"b.vmx");
            answer(1);
        });
        EXPECT_EQ(dialog.run(), NoError);
        EXPECT_EQ(dialog.files(), std::vector{folder.parent_path() / "b.vmx"});
    }
    // The identity belongs to the whole program, so later tests would run with these samples if it
    // weren't put back.
    setProgram(before);
}

TEST_F(FileDialogs, ChooseFolders) {
    options.preferenceKey = 0;  // the others begin where they left off
    options.multiple = true;
    std::filesystem::create_directories(folder / "newer");
    FileDialog dialog = FileDialog::chooseFolders(options);
    // Written out in full because answer alone means the function above, which hides the one in
    // Testing.
    whenAsked([&] { Platform::Testing::answer(std::vector{folder / "newer", folder / "older"}); });
    ASSERT_EQ(dialog.run(), NoError);
    EXPECT_EQ(dialog.files(), (std::vector{folder / "newer", folder / "older"}));

    dialog = FileDialog::chooseFolders(options);
    whenAsked([&] { Platform::Testing::answer(1); });
    ASSERT_EQ(dialog.run(), NoError);
    EXPECT_EQ(dialog.files(), std::vector{folder}) << "the one that it shows";
}

TEST_F(FileDialogs, KeepTheExtensionAndAskBeforeReplacing) {
    options.extensions = {L".vmx"};
    FileDialog dialog = FileDialog::saveFile(options);
    const auto save = [&](const wchar_t* name) {
        dialog.setFileName(name);
        answer(1);
    };
    // "a" becomes "a.vmx", which exists, so a question comes and 2 keeps the dialog open.
    // "nowhere/b" names a folder that isn't there. "c.d" gets the ending added, since ".d" isn't
    // one of the extensions, and as "c.d.vmx" is new the dialog ends and run returns.
    whenAsked([&] {
        whenAsked([] { answer(2); });
        save(L"a");
        EXPECT_EQ(dialog.action(), FileAction::None) << "not replaced: still open";
        whenAsked([] { answer(1); });
        save(L"nowhere/b");
        EXPECT_EQ(dialog.action(), FileAction::None) << "no such folder: still open";
        save(L"c.d");
    });
    EXPECT_EQ(dialog.run(), NoError);
    EXPECT_EQ(dialog.files(), (std::vector{folder / "c.d.vmx"}));
}

TEST_F(FileDialogs, DontWaitForASilentDisk) {
    for (const bool saves : {true, false}) {
        options.extensions = {L".vmx"};
        FileDialog dialog = saves ? FileDialog::saveFile(options) : FileDialog::chooseFiles(options);
        std::ofstream(folder / "older" / "c.vmx") << "c";
        whenAsked([&] {
            {
                // The disk lives just within this block, so it is gone again before the dialog is
                // cancelled below. The alert has to come while it lasts.
                const SilentDisk disk(folder / "older");
                whenAsked([] { answer(1); });
                dialog.setFileName(L"older/c.vmx");
                answer(1);
                EXPECT_EQ(dialog.action(), FileAction::None) << "still open";
            }
            answer(2);
        });
        dialog.run();
    }
}

TEST_F(FileDialogs, TakeATypedEndingForItsFormat) {
    options.formats = {L"JPEG", L"PNG", L"Layers"};
    options.extensions = {L".jpg", L".png", L".psd"};
    options.fileName = L"room.png";
    // Formats count from 0, and before is the one chosen at the start. With PNG chosen,
    // "view.jpeg" moves to format 0 and logs one "format", as ".jpeg" passes for ".jpg"; with JPEG
    // chosen already there is no news. Of two known endings the first counts: "view.jpg.png"
    // becomes "view.jpg". An unknown one stays in the name, so "view.old" becomes "view.old.png".
    const struct {
        int before;
        const wchar_t* name;
        const char* file;
        int format;
        bool isNews;
    } cases[] = {{2, L"again.PNG", "again.PNG", 1, true},
                 {1, L"view.jpeg", "view.jpeg", 0, true},
                 {0, L"view.jpeg", "view.jpeg", 0, false},
                 {1, L"view.png.png", "view.png", 1, false},  // typed before the proposed ending
                 {1, L"view.jpg.png", "view.jpg", 0, true},
                 {1, L"view.old", "view.old.png", 1, false}};
    for (const auto& c : cases) {
        options.format = c.before;
        log.clear();
        FileDialog dialog = FileDialog::saveFile(options);
        whenAsked([&] {
            dialog.setFileName(c.name);
            answer(1);
        });
        EXPECT_EQ(dialog.run(), NoError);
        EXPECT_EQ(dialog.files(), std::vector{folder / c.file});
        EXPECT_EQ(dialog.format(), c.format) << c.file;
        EXPECT_EQ(std::ranges::count(log, "format"), c.isNews) << c.file;
    }
}

TEST_F(FileDialogs, LeaveTheKeysToTheirQuestions) {
    options.fileName = L"a.vmx";
    FileDialog dialog = FileDialog::saveFile(options);
    whenAsked([&] {
        // Escape must reach the question alone; if the dialog took it as well, it would close and
        // the Returns after it would have nothing to save.
        whenAsked([] { key(KeyChar::Escape); });
        key(KeyChar::Return);
        EXPECT_EQ(dialog.action(), FileAction::None) << "not replaced: still open";
        whenAsked([] { key(KeyChar::Return); });
        key(KeyChar::Return);
    });
    EXPECT_EQ(dialog.run(), NoError);
    EXPECT_EQ(dialog.action(), FileAction::Save);
}

TEST_F(FileDialogs, GetTheKeysBackFromQuestionsAndMenus) {
    const Menu bar = Menu::create(0), file = Menu::create(1, L"File");
    file.append(L"Save", "save"_code);
    bar.append(L"File").setSubmenu(file);
    Menu::setBar(bar);
    options.fileName = L"a.vmx";
    FileDialog dialog = FileDialog::saveFile(options);
    whenAsked([&] {
        whenAsked([] { key(KeyChar::Escape); });
        key(KeyChar::Return);
        // After the question the name is still selected without its ending, so "new" replaces "a"
        // and ".vmx" stays. The menu opened and left below doesn't select it anew: "er" is added
        // to make "newer.vmx".
        type(L"new");
        EXPECT_EQ(dialog.fileName(), L"new.vmx") << "the name is still to be typed over";
        click(Point{20, 10});
        key(KeyChar::Escape);
        type(L"er");
        EXPECT_EQ(dialog.fileName(), L"newer.vmx");
        const Bounds content = Window::first().bounds(WindowPart::Content);
        // Places in the dialog's layout, measured from its content, which have to change along
        // with it. The click on the list takes the keys away, and the three on the field select
        // all of the name, ending included, so "newest.vmx" isn't given a second ending.
        const Point list{content.left + 300.0, content.top + 200.0}, field{list.x, content.top + 304.0};
        click(list);
        click(field, 3);
        type(L"newest.vmx");
        key(KeyChar::Return);
    });
    EXPECT_EQ(dialog.run(), NoError);
    EXPECT_EQ(dialog.files(), (std::vector{folder / "newest.vmx"}));
    bar.dispose();
}

TEST_F(FileDialogs, TakeANameAfterAClickOnAPlace) {
    FileDialog dialog = FileDialog::chooseFiles(options);
    whenAsked([&] {
        const Bounds content = Window::first().bounds(WindowPart::Content);
        click(Point{content.left + 60.0, content.top + 84.0});  // the user's own folder
        // The name is taken from the folder just clicked: "pictures/a.vmx" exists below that one,
        // but not below the folder that the dialog was given.
        type(L"pictures/a.vmx");
        key(KeyChar::Return);
    });
    EXPECT_EQ(dialog.run(), NoError);
    EXPECT_EQ(dialog.files(), std::vector{folder / "a.vmx"});
}

TEST_F(FileDialogs, GetNoKeysBehindAnotherDocument) {
    const Window parent = Window::create(WindowClass::Document, {}, {50, 50, 750, 600});
    // It lies 40 lower than the parent, which leaves the parent's title bar free for the click
    // below.
    const Window other = Window::create(WindowClass::Document, {}, {50, 90, 750, 640});
    parent.show();
    options.fileName = L"new.vmx";
    options.sheetParent = parent;
    FileDialog dialog = FileDialog::saveFile(options);
    ASSERT_EQ(dialog.run(), NoError);
    other.show();
    other.select();
    // These keys belong to the document in front, so the sheet's name stays. Once the click has
    // made the parent active, typing replaces the "new" before the ending.
    type(L"old");
    key(KeyChar::Return);
    EXPECT_EQ(dialog.fileName(), L"new.vmx");
    const Bounds title = parent.bounds(WindowPart::TitleBar);
    click(Point{title.left + 100.0, title.top + 10.0});
    EXPECT_EQ(Window::activeDocument(), parent);
    type(L"newer");
    EXPECT_EQ(dialog.fileName(), L"newer.vmx");
    key(KeyChar::Escape);
    for (const Window window : {parent, other}) window.dispose();
}

TEST_F(FileDialogs, OpenTheChosenFilesAndRememberTheirFolder) {
    options.multiple = true;
    options.filter = [](const std::filesystem::path& file) { return file.extension() == ".vmx"; };
    FileDialog dialog = FileDialog::chooseFiles(options);
    whenAsked([&] {
        dialog.setFileName(L"missing.vmx");
        whenAsked([] { answer(1); });
        answer(1);
        EXPECT_EQ(dialog.action(), FileAction::None);
        dialog.setFileName(L"\"a.vmx\" \"b.vmx\"");
        answer(1);
    });
    EXPECT_EQ(dialog.run(), NoError);
    EXPECT_EQ(dialog.action(), FileAction::Open);
    EXPECT_EQ(dialog.files(), (std::vector{folder / "a.vmx", folder / "b.vmx"}));

    // With no folder given, the dialog finds "b.vmx" in the folder that the last one used. A
    // folder that is given counts for more than the remembered one, as the renaming below shows.
    options.folder.clear();
    FileDialog again = FileDialog::chooseFiles(options);
    whenAsked([&] {
        again.setFileName(L"b.vmx");
        answer(1);
    });
    again.run();
    EXPECT_EQ(again.files(), (std::vector{folder / "b.vmx"}));

    // The project's folder gets another name: what it had before isn't the place any more.
    const std::filesystem::path renamed = folder.parent_path() / "project";
    std::filesystem::rename(folder, renamed);
    options.folder = renamed;
    FileDialog save = FileDialog::saveFile(options);
    whenAsked([&] {
        save.setFileName(L"c.vmx");
        answer(1);
    });
    save.run();
    EXPECT_EQ(save.files(), (std::vector{renamed / "c.vmx"}));
    std::filesystem::remove_all(renamed);  // and the dialogs of other tests begin in theirs
}

TEST_F(FileDialogs, OpenAFileWithTheMarkOfAnInch) {
    std::ofstream(folder / "pipe 6\".vmx") << "pipe";
    FileDialog dialog = FileDialog::chooseFiles(options);
    whenAsked([&] {
        type(L"pipe 6\".vmx");
        key(KeyChar::Return);
        // If Return didn't close the dialog, this cancels it, so that run returns and the test
        // fails by its checks instead of waiting for good.
        if (dialog.files().empty()) answer(2);
    });
    EXPECT_EQ(dialog.run(), NoError);
    EXPECT_EQ(dialog.files(), (std::vector{folder / "pipe 6\".vmx"}));
}

TEST_F(FileDialogs, OpenWhatIsTypedWithItsFolders) {
    FileDialog dialog = FileDialog::chooseFiles(options);
    whenAsked([&] {
        for (const wchar_t c : (folder / "a.vmx").wstring()) {
            type(std::wstring(1, c));
            // Lets the dialog react to every unfinished path, which must not disturb the letters
            // that follow.
            settle();
        }
        key(KeyChar::Return);
        if (dialog.files().empty()) answer(2);
    });
    EXPECT_EQ(dialog.run(), NoError);
    EXPECT_EQ(dialog.files(), (std::vector{folder / "a.vmx"}));
}

TEST_F(FileDialogs, AskAboutChangesOnASheetAndEndWithItsWindow) {
    const Window parent = Window::create(WindowClass::Document, {}, {50, 50, 650, 500});
    parent.show();
    options.sheetParent = parent;
    options.fileName = L"Harbour.vmx";
    EXPECT_EQ(FileDialog::askSaveChanges(options, false).run(), NoError);
    EXPECT_TRUE(log.empty()) << "a sheet's run returns at once";
    answer(3);
    EXPECT_EQ(log, (Log{"action 5", "terminate"}));

    log.clear();
    // The FileDialog objects are gone after each round while their sheets stay open on the parent.
    // Disposing of the parent has to end both with a "terminate", so that a caller can rely on
    // this step for its cleaning up.
    for (const bool asks : {true, false}) {
        FileDialog dialog = asks ? FileDialog::askSaveChanges(options, false) : FileDialog::saveFile(options);
        EXPECT_EQ(dialog.run(), NoError);
    }
    parent.dispose();
    settle();
    EXPECT_EQ(std::count(log.begin(), log.end(), "terminate"), 2) << "whatever happens";

    // Without a parent it is no sheet, and run waits: the answer has to be arranged beforehand.
    options.sheetParent = {};
    FileDialog review = FileDialog::askReviewDocuments(options, 3);
    whenAsked([] { answer(1); });
    review.run();
    EXPECT_EQ(review.action(), FileAction::Review);
}

}  // namespace
}  // namespace Platform
