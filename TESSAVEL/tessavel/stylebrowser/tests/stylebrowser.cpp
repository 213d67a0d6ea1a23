/*
 * Tests the style browser, its libraries and the pictures of styles by running the program and
 * acting as its user. A Start is one run of the program; tests of what is remembered make several
 * in turn, with the settings and library files carrying the state between them. Alerts are
 * answered by a callback set up before the step that raises them, by a repeating timer, or by a
 * replaced alert output. The Browser fixture clears the library file and the list of libraries
 * around the tests.
 */
#include "tessavel/stylebrowser/stylebrowser.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <optional>

#include "platform/files.h"
#include "platform/input.h"
#include "platform/program.h"
#include "platform/safefile.h"
#include "platform/testing/driver.h"
#include "platform/testing/silentdisk.h"
#include "tessavel/palettes.h"
#include "tessavel/stylebrowser/applystyle.h"
#include "tessavel/stylebrowser/itempicture.h"
#include "tessavel/stylebrowser/stylebrowserimp.h"
#include "tessavel/stylebrowser/stylelibraries.h"
#include "tessavel/stylebrowser/stylepictures.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/alertoutput.h"
#include "tvlmain/multicutout/multicutoutsettings.h"
#include "tvlmain/preferences/papersizes.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/pathtext.h"

using namespace Platform;
using namespace Platform::Testing;
namespace fs = std::filesystem;

namespace {

// A start of the program with the browser and, in it, a library of two categories with two styles each.
struct Start : ::Testing::Session {
    using Session::app;
    using Session::runProgram;

    // Creates the library if its file isn't there and opens it otherwise, so the same call serves
    // a first start and a later one.
    StyleLib& open() {
        StyleLib* const library =
            fs::exists(file()) ? OpenStyleLibrary(file()) : app.lasting<StyleLibraries>().create(file());
        EXPECT_NE(library, nullptr);
        browser().showContainer(library);
        return *library;
    }
    // Changes the library in memory. Tests that need the file to agree save it themselves.
    StyleLib& fill() {
        StyleLib& library = open();
        for (const wchar_t* name : {L"Walls", L"Roofs"}) {
            StyleCat* const category = library.addCategory(nullptr, name);
            for (const wchar_t* style : {L"Old", L"New"}) category->addStyle(style);
        }
        browser().refresh();
        return library;
    }
    StyleBrowserImp& browser() {
        auto& made = app.lasting<StyleBrowserImp>();
        if (!made.isVisible()) made.show();
        return made;
    }
    static fs::path file() { return fs::path(std::getenv("HOME")) / "browser.xml"; }

    void command(Code id) {
        send(Event(Events::CommandProcess).set(Params::Command, {.id = id}), browser().window());
    }
    // Asks as a menu would: a temporary menu with one item is sent along with the status event,
    // and the handler's answer is read from that item before the menu is disposed of.
    bool can(Code id) {
        const Menu menu = Menu::create(0);
        const MenuItem item = menu.append(L"x", id);
        Event event(Events::CommandUpdateStatus);
        event.set(Params::Command, {.id = id, .menu = menu, .item = 1, .fromMenu = true});
        send(event.set(Params::MenuContext, 0), browser().window());
        const bool enabled = item.isEnabled();
        menu.dispose();
        return enabled;
    }
    void typeInto(int id, const std::wstring& text) {
        const View field = browser().window().findControl({program().signature, id});
        click(field);
        // Selects the old text, so that typing replaces it; Return then ends the entry.
        key('a', CommandKey);
        type(text);
        key(KeyChar::Return);
    }
};

class Browser : public testing::Test {
protected:
    // Without the file, the first open() of a test creates a new library.
    Browser() { fs::remove(Start::file()); }
    // The next test would be asked about a library that is gone.
    ~Browser() override { SetPrefStyleLibraries({}); }
};

}  // namespace

TEST_F(Browser, WhatTheUserDidIsThereAfterARestart) {
    // Outlives the first start, to be compared in the second.
    Bounds frame;
    {
        Start run;
        run.runProgram([&] {
            StyleLib& library = run.fill();
            RevealStyleItem(library.findCategory(L"Walls")->findChild(L"Old"));
            // The spaces around the name must be gone afterwards.
            run.typeInto(201, L"  Ancient ");
            EXPECT_NE(library.findCategory(L"Walls")->findChild(L"Ancient"), nullptr);
            // Has to be set up before the typing, which brings up the alert.
            whenAsked([] { answer(1); });
            // Differs from the neighbour's name New in case alone and is still refused.
            run.typeInto(201, L"new");
            EXPECT_EQ(run.browser().onlyStyle()->name(), L"Ancient") << "its neighbour is called so";
            run.command("lIco"_code);
            const Window window = run.browser().window();
            frame = window.bounds(WindowPart::Structure).offset(10, -60);
            window.setBounds(WindowPart::Structure, frame);
            // Collapsed just before saving: the next start must have the full frame again, not the
            // one of the collapsed window.
            run.browser().setCollapsed(true, false);
            run.browser().saveState();
        });
    }
    Start run;
    run.runProgram([&] {
        StyleBrowserImp& browser = run.browser();
        EXPECT_EQ(browser.window().bounds(WindowPart::Structure), frame);
        ASSERT_NE(browser.category(), nullptr);
        EXPECT_EQ(browser.category()->fullPath(), L"Walls");
        EXPECT_TRUE(browser.isIconView());
        EXPECT_NE(browser.category()->findChild(L"Ancient"), nullptr);
        EXPECT_EQ(FindStyleLibraryByName(L"browser"), browser.library());
        // Libraries are found by their exact name, unlike the clash of style names above, where
        // case didn't count.
        EXPECT_EQ(FindStyleLibraryByName(L"Browser"), nullptr);
    });
}

// Three starts: one that puts the library in the list, one while the disk is silent, and one after
// it answers again.
TEST_F(Browser, ALibraryOnADiskThatDoesntAnswerIsLookedForAtTheNextStart) {
    const auto isOpenAfterAStart = [] {
        Start run;
        // The alert may come during the start, before the test's own code runs, so a timer tries
        // to answer every hundredth of a second.
        Timer user([] { answer(1); });
        user.fireEvery(0.01);
        bool isOpen = false;
        run.runProgram([&] {
            isOpen = FindStyleLibraryByName(L"browser");
            // Saves the list while the library couldn't be opened. Its entry has to survive this
            // for the last start to find it.
            run.browser().saveState();
        });
        return isOpen;
    };
    {
        Start run;
        run.runProgram([&] {
            run.open();
            run.browser().saveState();
        });
    }
    {
        // The disk is silent until the end of this block.
        const SilentDisk disk(Start::file());
        EXPECT_FALSE(isOpenAfterAStart());
    }
    EXPECT_TRUE(isOpenAfterAStart());
}

TEST_F(Browser, ALibraryWhoseFolderIsAwayComesBackWithItAndIsMissedOnce) {
    const fs::path drive = fs::temp_directory_path() / "drive", away = fs::temp_directory_path() / "away";
    fs::create_directories(drive);
    int told = 0;
    const auto isOpenAfterAStart = [&] {
        Start run;
        // answer() tells whether there was an alert to answer, so told counts the alerts and not
        // the ticks of the timer.
        Timer user([&] { told += answer(1); });
        user.fireEvery(0.01);
        bool isOpen = false;
        run.runProgram([&] {
            isOpen = FindStyleLibraryByName(L"shared");
            run.browser().saveState();
        });
        return isOpen;
    };
    Start().runProgram([&] {
        auto& libraries = TheApp().lasting<StyleLibraries>();
        ASSERT_NE(libraries.create(drive / "shared.xml"), nullptr);
        libraries.saveState();
    });
    // Moves the whole folder, as when a drive is taken away.
    fs::rename(drive, away);
    EXPECT_FALSE(isOpenAfterAStart());
    EXPECT_EQ(told, 1);
    EXPECT_FALSE(isOpenAfterAStart());
    // The second start without the folder must be quiet: the count stays at 1.
    EXPECT_EQ(told, 1);
    fs::rename(away, drive);
    EXPECT_TRUE(isOpenAfterAStart());

    // Now the folder is there and just the file is gone. This is told once more, which makes 2,
    // and the start after it says nothing.
    fs::remove(drive / "shared.xml");
    EXPECT_FALSE(isOpenAfterAStart());
    EXPECT_FALSE(isOpenAfterAStart());
    EXPECT_EQ(told, 2) << "it was taken from the list";
    fs::remove_all(drive);
}

TEST_F(Browser, ALibraryThatWasClosedIsNotLookedForAgainThoughItsFolderWasAway) {
    const fs::path drive = fs::temp_directory_path() / "drive", file = drive / "shared.xml";
    // The list names a file whose folder doesn't exist yet.
    SetPrefStyleLibraries({{Zuv::TextFromPath(file), false, true}});
    Start().runProgram([&] {
        auto& libraries = TheApp().lasting<StyleLibraries>();
        // Tries the list first, so that the library counts as missed before its folder appears.
        libraries.openLibraries();
        fs::create_directories(drive);
        // Creating and closing it under the same path must also remove the missed entry, or
        // saveState() would write it back.
        ASSERT_TRUE(libraries.close(*libraries.create(file)));
        libraries.saveState();
        std::vector<StyleLibraryEntry> atNextStart;
        GetStyleLibraryList(atNextStart);
        EXPECT_EQ(std::ranges::count(atNextStart, Zuv::TextFromPath(file), &StyleLibraryEntry::path), 0);
    });
    fs::remove_all(drive);
}

TEST_F(Browser, LibrariesStayOpenWithoutItsWindow) {
    SetPrefStyleBrowserVisible(false);
    Start().runProgram([] {
        ASSERT_NE(TheApp().lasting<StyleLibraries>().create(Start::file()), nullptr);
        // Makes sure that the browser window wasn't made by the way; the list must be saved
        // without it.
        EXPECT_FALSE(TheApp().ifMade<StyleBrowserImp>());
        SavePaletteStates();
    });
    Start().runProgram([] { EXPECT_NE(FindStyleLibraryByName(L"browser"), nullptr); });
}

// Walks through the history of places: first back and forward, then after the library is read
// anew, and last after it is closed.
TEST_F(Browser, GoesBackAndForwardAndForgetsWhatIsGone) {
    Start run;
    run.runProgram([&] {
        StyleLib& library = run.fill();
        StyleBrowserImp& browser = run.browser();
        StyleCat* const walls = library.findCategory(L"Walls");
        StyleCat* const roofs = library.findCategory(L"Roofs");
        RevealStyleItem(walls->findChild(L"Old"));
        browser.showContainer(roofs);
        run.command("caBk"_code);
        EXPECT_EQ(browser.category(), walls);
        // Going back restores the selected style as well as the category.
        EXPECT_EQ(browser.onlyStyle(), walls->findChild(L"Old"));
        EXPECT_TRUE(run.can("caNx"_code));
        run.command("caNx"_code);
        EXPECT_EQ(browser.category(), roofs);
        // Roofs was the last place, so there is nothing further forward.
        EXPECT_FALSE(run.can("caNx"_code));

        // Read anew, everything is found by its name again.
        RevealStyleItem(roofs->findChild(L"New"));
        // What fill() added is in memory alone until now; reading the file anew would lose it.
        ASSERT_EQ(library.save(), 0);
        run.command("lbRv"_code);
        ASSERT_NE(browser.onlyStyle(), nullptr);
        EXPECT_EQ(browser.onlyStyle()->name(), L"New");
        // The library object stays the same, while the styles and categories in it are looked up
        // again. The pointers walls and roofs aren't used from here on.
        EXPECT_EQ(browser.onlyStyle()->library(), &library);
        run.command("caBk"_code);
        EXPECT_EQ(browser.category()->name(), L"Walls");

        CloseStyleLibrary(&library);
        EXPECT_EQ(browser.container(), nullptr);
        // The places in the closed library are gone from the history, though one step back was
        // just made.
        EXPECT_FALSE(run.can("caNx"_code));
    });
}

TEST_F(Browser, CopiesPastesAndDeletesAfterAsking) {
    Start run;
    run.runProgram([&] {
        StyleLib& library = run.fill();
        StyleBrowserImp& browser = run.browser();
        StyleCat* const walls = library.findCategory(L"Walls");
        browser.showContainer(walls);
        browser.selectAll();
        browser.copySelection();
        browser.paste();
        EXPECT_EQ(walls->styles().size(), 4u);
        // The two pasted styles are selected, not the two they were copied from.
        EXPECT_EQ(browser.selectedStyles().size(), 2u);
        // A second StyleLib reads the file itself, which shows that pasting has already written
        // it.
        EXPECT_EQ(StyleLib(Start::file(), StyleLib::Lock).findCategory(L"Walls")->styles().size(), 4u)
            << "also when the program is killed";

        // Button 2 declines and leaves all four styles; button 1 below deletes the two selected
        // ones.
        whenAsked([] { answer(2); });
        run.command("sDel"_code);
        EXPECT_EQ(walls->styles().size(), 4u);
        whenAsked([] { answer(1); });
        run.command("sDel"_code);
        EXPECT_EQ(walls->styles().size(), 2u);
        EXPECT_TRUE(browser.selectedStyles().empty());

        whenAsked([] { answer(1); });
        run.command("caDe"_code);
        EXPECT_EQ(library.findCategory(L"Walls"), nullptr);
        // With its category deleted, the browser shows the library that held it.
        EXPECT_EQ(browser.container(), &library);
        // Roofs is the one category left, so selecting all selects the last one.
        browser.selectAll();
        EXPECT_FALSE(run.can("csDe"_code)) << "a library keeps a category";

        // In a locked library the commands that would change it must be disabled.
        ASSERT_EQ(library.setLocked(true), 0);
        browser.refresh();
        browser.showContainer(library.findCategory(L"Roofs"));
        for (const Code id : {"caDe"_code, "lbSa"_code, "lcTh"_code, "caTh"_code}) EXPECT_FALSE(run.can(id));
    });
}

// Whoever loses the library's file mustn't lose its changes, too.
TEST_F(Browser, ALibraryThatCantBeWrittenStaysOpen) {
    Start run;
    run.runProgram([&] {
        StyleLib& library = run.fill();
        fs::remove(Start::file());
        // A directory in the place of the file makes writing fail.
        fs::create_directory(Start::file());
        whenAsked([] { answer(1); });
        EXPECT_FALSE(CloseStyleLibrary(&library));
        EXPECT_EQ(FindStyleLibraryByName(L"browser"), &library);
        // Here button 2 stops the quitting, so the library isn't lost.
        whenAsked([] { answer(2); });
        EXPECT_FALSE(run.app.lasting<StyleLibraries>().saveBeforeQuitting());
        fs::remove(Start::file());
        // With the obstacle gone the same call saves the changes, without a question, and a
        // regular file is there again.
        EXPECT_TRUE(run.app.lasting<StyleLibraries>().saveBeforeQuitting());
        EXPECT_TRUE(fs::is_regular_file(Start::file()));
    });
}

TEST_F(Browser, ChangesGivenUpAtTheEndReplaceNoNewerLibrary) {
    const std::string theirs = "<?xml version=\"1.0\"?><plist><dict><key>Name</key><string/></dict></plist>";
    int questions = 0;
    // Replaces the alerts by a function that counts them and picks the button by their kind: 1 for
    // those with Cancel, 2 for the others.
    const AlertOutput usual = SetAlertOutput([&](const std::wstring&, AlertKind kind) {
        constexpr int loseChanges = 1, dontReplace = 2;
        ++questions;
        return kind == AlertKind::CautionWithCancel ? loseChanges : dontReplace;
    });
    {
        Start run;
        run.runProgram([&] {
            run.fill();
            // Writes another file over the library's while the library holds unsaved changes.
            ASSERT_EQ(replaceFile(Start::file(), theirs), 0);
            // Giving up the changes counts as settled, so quitting may go on.
            EXPECT_TRUE(run.app.lasting<StyleLibraries>().saveBeforeQuitting());
        });
    }
    // Set back only after the run has been destroyed, so that a question raised while the program
    // ends would be counted, too.
    SetAlertOutput(usual);
    EXPECT_EQ(questions, 2) << "none once the program ends";
    std::string left;
    EXPECT_EQ(readFile(Start::file(), left), 0);
    // The file still holds the other text, so the changes that were given up weren't written at
    // the end.
    EXPECT_EQ(left, theirs);
}

TEST_F(Browser, ALibraryOpenedAgainIsAsItsFileIsNowUnlessTheUserKeepsHisChanges) {
    Start run;
    run.runProgram([&] {
        StyleLib& library = run.fill();
        // Leaves the library without unsaved changes, which is why the next reopening needs no
        // question.
        ASSERT_EQ(library.save(), 0);
        std::string theirs;
        ASSERT_EQ(readFile(Start::file(), theirs), NoError);
        theirs.replace(theirs.find("Walls"), 5, "Doorways");  // longer: the clock may stand still
        ASSERT_EQ(replaceFile(Start::file(), theirs), NoError);
        // The open library is returned, with its contents read anew.
        EXPECT_EQ(OpenStyleLibrary(Start::file()), &library);
        EXPECT_TRUE(library.findCategory(L"Doorways")) << "without a question";

        // From here on there is a change to lose, so the user must be asked.
        library.addCategory(nullptr, L"Own");
        // One more character changes the length, so that the file is seen as different.
        ASSERT_EQ(replaceFile(Start::file(), theirs + '\n'), NoError);
        // Button 2 keeps the user's changes and button 1 takes the file. 2 has to come first,
        // because 1 removes Own. The second round asks again though the file wasn't touched in
        // between.
        for (const int button : {2, 1}) {
            whenAsked([&] { EXPECT_TRUE(answer(button)); });
            OpenStyleLibrary(Start::file());
            EXPECT_EQ(library.findCategory(L"Own") != nullptr, button == 2);
        }
    });
}

TEST_F(Browser, ANewLibraryReplacesAnOldFileOnlyOnceItIsWritten) {
    Start run;
    run.runProgram([&] {
        // The handle keeps the old library alive. Otherwise the new one could get the same address
        // and the comparison below would mean nothing.
        const Zuv::Handle<StyleLib> library(&run.fill());
        auto& libraries = run.app.lasting<StyleLibraries>();
        StyleLib* const fresh = libraries.create(Start::file());
        ASSERT_NE(fresh, nullptr);
        EXPECT_NE(fresh, library.get());
        // A new library starts with one category, not with the two of the old file.
        EXPECT_EQ(fresh->categories().size(), 1u);
        whenAsked([] { answer(1); });
        // No file can be made in that place, so after the alert there is no library.
        EXPECT_EQ(libraries.create("/proc/none.xml"), nullptr);
    });
}

TEST_F(Browser, ANewUserHasALibraryOfHisOwnToSaveInto) {
    Start run;
    // Makes the user new: no library of his own is there, and the list below names just the
    // samples.
    fs::remove(PaperSizesFile().parent_path() / "My Styles.xml");
    SetPrefStyleLibraries(
        {{Zuv::TextFromPath(fs::path(TEST_DATA) / "../../../../samples/styles.xml"), true}});
    run.runProgram([&] {
        const auto open = run.app.lasting<StyleLibraries>().openLibraries();
        ASSERT_EQ(open.size(), 2u);
        // The samples come first and can't be written; the added library can.
        EXPECT_TRUE(open[0]->flags() & StyleItem::NoWrites);
        EXPECT_FALSE(open[1]->flags() & StyleItem::NoWrites);
    });
}

TEST_F(Browser, PicturesAreMadeWithoutChangingTheTools) {
    Start run;
    run.runProgram([&] {
        StyleLib& library = run.fill();
        TsvStyle* const style = library.findCategory(L"Walls")->findChild(L"Old");
        // The style is saved with fade 40, and the tools are then set to 70. The two values tell
        // below whose settings are in force.
        Toolbox().fade = 40;
        SaveToolsInStyle(*style);
        EXPECT_TRUE(style->hasKey(L"thumb_1")) << "a brush shows its mark";
        Toolbox().fade = 70;
        // Watches the colour that the toolbox shows. It has to exist before the colour is set, to
        // see that and later changes.
        struct : ToolboxWatcher {
            void showColour(RgbPixel colour) override { shown = colour; }
            RgbPixel shown;
        } window;
        SetRecolourColour({1, 2, 3});
        // Without the old picture, a key found afterwards must come from UpdatePictures().
        style->removeKey(L"thumb_1");
        UpdatePictures({&library});
        // The colour shown last is the user's again, whatever was shown while the pictures were
        // made.
        EXPECT_EQ(window.shown, (RgbPixel{1, 2, 3}));
        EXPECT_TRUE(style->hasKey(L"thumb_1"));
        EXPECT_EQ(Toolbox().fade, 70);
        EXPECT_FALSE(IsUpdatingStyleThumbnails());
        ApplyChosenStyle(*style);
        // Applying the style gives 40, so making its picture didn't put the 70 of the tools into
        // it.
        EXPECT_EQ(Toolbox().fade, 40);
    });
}

TEST_F(Browser, APictureStaysWhenItsFileIsMissing) {
    Start run;
    run.runProgram([&] {
        StyleLib& library = run.fill();
        TsvStyle* const style = library.findCategory(L"Walls")->findChild(L"Old");
        SaveToolsInStyle(*style);
        ASSERT_TRUE(style->hasKey(L"thumb_1"));
        style->setString(L"ThumbFile", L"/none/wood.png");
        // Takes the key just set over into the style's fields.
        style->readStyleKeys();
        // A copy, since the dictionary's own value may be replaced by the calls below.
        const auto picture = *style->dictionary()->find(L"thumb_1");
        // Puts the same picture under a second size, so that both keys can be checked for being
        // left alone.
        style->dictionary()->set(L"thumb_256", picture);
        UpdatePictures({&library});
        // Both ways of making a picture are tried; neither may remove or replace what can't be
        // made from the missing file.
        SaveToolsInStyle(*style);
        for (const auto* key : {L"thumb_1", L"thumb_256"}) {
            const auto* now = style->dictionary()->find(key);
            EXPECT_TRUE(now && *now == picture) << key;
        }
    });
}

TEST_F(Browser, AStyleKeepsItsOwnPictureOnlyAsLongAsItsTool) {
    Start run;
    run.runProgram([&] {
        StyleLib& library = run.fill();
        TsvStyle* const style = library.findCategory(L"Walls")->findChild(L"Old");
        ChooseTool(ToolMode::Brush);
        SaveToolsInStyle(*style);
        style->setString(L"ThumbFile", L"/none/airbrush.png");
        style->readStyleKeys();
        // Another setting of the same tool: the picture's file stays.
        SetFade(50);
        SaveToolsInStyle(*style);
        EXPECT_FALSE(style->thumbFile.empty());
        // With another tool the old picture no longer fits, and the field and its key must both
        // go.
        ChooseTool(ToolMode::Light);
        SaveToolsInStyle(*style);
        EXPECT_TRUE(style->thumbFile.empty());
        EXPECT_FALSE(style->hasKey(L"ThumbFile"));
    });
}

TEST_F(Browser, OnlyPicturesThatAreDrawnGetABackground) {
    Start run;
    run.runProgram([&] {
        StyleLib& library = run.fill();
        TsvStyle* const style = library.findCategory(L"Walls")->findChild(L"Old");
        ChooseTool(ToolMode::Cutout);
        SaveToolsInStyle(*style);
        // Selects the style, as the two commands act on the selection.
        RevealStyleItem(style);
        for (const Code id : {"sTBg"_code, "sTDf"_code}) EXPECT_TRUE(run.can(id));
        // With a picture file of its own the picture isn't drawn from the cutout, so both commands
        // must be disabled.
        style->setString(L"ThumbFile", L"/none/palm.png");
        style->readStyleKeys();
        for (const Code id : {"sTBg"_code, "sTDf"_code}) EXPECT_FALSE(run.can(id));
    });
}

TEST(ItemPicture, OfWhitePaintCanBeSeenInAList) {
    // Two pixels: the mask leaves the left one empty and covers the right one fully with white.
    const ItemPicture white{
        .image = Image::owning({0, 255}, {.width = 2, .height = 1, .form = PixelForm::Mask}),
        .colour = {1, 1, 1}};
    BitmapContext list(2, 1, PixelForm::Rgbx);
    list.setFillColour({1, 1, 1});
    list.fillRect({0, 0, 2, 1});
    white.draw(list, {0, 0, 2, 1});
    const auto pixels = list.image().pixels(PixelForm::Rgb);
    // With three bytes to a pixel, index 0 is the red of the left and 3 that of the right. The
    // covered one must be more than 80 darker, though paint and list are both white.
    EXPECT_GT(pixels[0] - pixels[3], 80);
}

TEST_F(Browser, ALibraryThatCantBeReadIsReportedOnceAndWithItsReason) {
    Start run;
    const fs::path own = PaperSizesFile().parent_path() / "My Styles.xml";
    fs::create_directories(own.parent_path());
    // The user's own library is there but can't be read as XML.
    ASSERT_EQ(replaceFile(own, "<?xml damaged"), NoError);
    SetPrefStyleLibraries({{Zuv::TextFromPath(fs::path(TEST_DATA) / "../../../../samples/styles.xml"), true},
                           {Zuv::TextFromPath(own), false}});
    // This tool asks for its library at the start, when nothing is reported yet.
    DefaultStyleSetInt(L"MultiCutout\\Source", MultiCutoutSettings::Library);
    DefaultStyleSetString(L"MultiCutout\\Library", L"Trees");
    int alerts = 0;
    // Counts the alerts that could be answered, at whatever moment they come.
    Timer user([&] { alerts += answer(1); });
    user.fireEvery(0.01);
    run.runProgram([&] {
        run.browser();
        // Gives a second alert the time to appear before the count is checked.
        settle();
        EXPECT_EQ(alerts, 1);
        // The samples are open; the damaged library isn't, nor is an empty one put in its place.
        EXPECT_EQ(run.app.lasting<StyleLibraries>().openLibraries().size(), 1u);
        ToolPanel(PanelIndex::MultiCutout)->reset(true);
    });
    // Removes the damaged file, which would otherwise be met by later tests.
    fs::remove(own);
}
