/*
 * Runs scripts in the whole program and checks what they leave behind: files, pixels, open
 * documents and the reasons in the report. A test makes its pictures and libraries in the
 * temporary folder, and run() writes lines to a script there and does them with a new ScriptState.
 * Documents, libraries and tools last from one run() to the next, so a picture that one run leaves
 * changed counts as the user's unsaved work in the following one. Many of the tests rest on that,
 * and others call dropChanges to get round it.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <thread>

#include "platform/files.h"
#include "platform/imagefile.h"
#include "platform/menu.h"
#include "platform/program.h"
#include "platform/safefile.h"
#include "platform/testing/driver.h"
#include "platform/testing/permissions.h"
#include "tessavel/scripts/runscripts.h"
#include "tessavel/scripts/scriptfile.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/stylebrowser/stylelibraries.h"
#include "tessavel/stylerecorder/stylerecorder.h"
#include "tessavel/stylerecorder/stylerecorderimp.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/grain/setgrain.h"
#include "tessavel/tools/multifill/setmultifill.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/alertoutput.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/styles/stylepath.h"
#include "tvlmain/styles/toolskept.h"
#include "zuvcore/pathtext.h"

using namespace Platform;
using namespace Platform::Testing;
namespace fs = std::filesystem;

namespace {

// Splitting needs no program, but the constructor of ScriptState asks the application for its
// documents, hence the session.
class ScriptLines : public testing::Test, protected ::Testing::Session {};

TEST_F(ScriptLines, QuotesKeepWordsTogether) {
    // In the fourth line the quote isn't closed, and its word runs to the end. In the fifth, "" is
    // an empty word, the quote inside b'c opens nothing because it doesn't begin the word, and the
    // last quote, with nothing behind it, is a word itself.
    const struct {
        const wchar_t* line;
        std::vector<std::wstring> words;
    } cases[] = {
        {L"  open\tmy.vmx ", {L"open", L"my.vmx"}},
        {L"open \"my room.vmx\"x 'b c' d", {L"open", L"my room.vmx", L"x", L"b c", L"d"}},
        {L"open \"Anna's house.vmx\" '6\" tiles'", {L"open", L"Anna's house.vmx", L"6\" tiles"}},
        {L"open \"my room", {L"open", L"my room"}},
        {L"a \"\" b'c \"", {L"a", L"", L"b'c", L"\""}},
        {L" \t", {}},
    };
    for (const auto& c : cases) {
        ScriptState state;
        SplitScriptLine(state, c.line);
        EXPECT_EQ(state.words, c.words) << Zuv::PathFromText(c.line);
    }
}

class Scripts : public testing::Test, protected ::Testing::Session {
protected:
    // The folder itself comes into being with these, and makePicture and script() write into it
    // without asking.
    Scripts() { fs::create_directories(folder / "in" / "deep"); }
    ~Scripts() override {
        // Has to come before the list is filtered: the entries of this test are known by their
        // files being gone.
        fs::remove_all(folder);
        std::vector<StyleLibraryEntry> libraries;  // the next start would miss those of the folder
        GetStyleLibraryList(libraries);
        std::erase_if(libraries, [](const auto& library) { return !fs::exists(library.path); });
        SetPrefStyleLibraries(libraries);
    }

    // The program looks for it five times a second: now, the next time is at once.
    void pressEscapeAhead() {
        // Five times a second is every 200 ms, so after 250 ms the next look is due.
        std::this_thread::sleep_for(std::chrono::milliseconds(250));
        keyAhead(KeyChar::Escape);
    }
    fs::path script(const std::string& lines, const char* name = "script.txt") {
        // The stream is a temporary and closes at the end of the statement, so the script is
        // complete when its path is returned. An older one of the same name is overwritten; tests
        // that need two at once give them names.
        std::ofstream(folder / name) << lines;
        return folder / name;
    }
    ScriptState run(const std::string& lines) {
        // A new state for each call: awaitsOpen and stop don't carry over, and what is changed by
        // now goes into unsaved. Tests that need several scripts in one run call RunScriptFile
        // with a state of their own.
        ScriptState state;
        RunScriptFile(state, script(lines));
        return state;
    }
    // A white picture; its lower half is of the material "Wall", and a spot above it.
    void makePicture(const fs::path& file) {
        // 80 by 40 pixels, with the wall in rows 20 to 39. The document is closed again, so a test
        // has to open the file to work on it.
        const auto document = Zuv::MakeHandle<MacVumoDocument>();
        document->createNew(BlankParams(80, 40, NewDocumentParams::Plan));
        document->addMaterial(1, L"Wall", {1, 2, 3}, false);
        {
            // The block ends the access to the pixels before the document is made ready for
            // editing.
            TileBitmapAccess<std::uint16_t> pixels(document->baseMaterial);
            for (int y = 20; y < 40; ++y)
                for (int x = 0; x < 80; ++x) pixels.write(x, y, 1);
            // One pixel that doesn't touch the wall. A fill that spreads from a click in the wall
            // wouldn't get there, and its row is too short to be chosen for the click.
            pixels.write(30, 5, 1);
        }
        document->layers.clear();
        document->prepareForEditing();
        ::Testing::openInWindow(document);
        EXPECT_EQ(document->saveTo(file), 0);
        document->close();
    }
    static void addStyle(StyleCat& category, const wchar_t* name, ToolMode tool, RgbPixel colour) {
        // The style is saved from the tools as they are set, so they are changed here and come
        // back at the end of the function.
        const ToolsKept tools;
        ChooseTool(tool);
        SetRecolourColour(colour);
        SaveToolsWithoutPictures(*category.addStyle(name));
    }
    // A library with fills in red and blue, and a brush.
    void makeStyles() {
        // The library is closed at the end: scripts have to open it before they can name its
        // styles, as paints, Walls, Plain colours and the style.
        auto& libraries = app.lasting<StyleLibraries>();
        StyleLib& library = *libraries.create(folder / "paints.xml");
        StyleCat& category = *library.addCategory(library.addCategory(nullptr, L"Walls"), L"Plain colours");
        addStyle(category, L"Red", ToolMode::Fill, {255, 0, 0});
        addStyle(category, L"Blue", ToolMode::Fill, {0, 0, 255});
        addStyle(category, L"Zap", ToolMode::Brush, {0, 255, 0});
        // Leaves only this function when it fails; the test itself goes on.
        ASSERT_TRUE(libraries.close(library));
    }
    // Of the front document, so one must be open in a window.
    RgbaPixel colourAt(int x, int y) { return app.frontDocumentView()->document().compositeColourAt(x, y); }

    static std::vector<std::wstring> reasons(const ScriptState& state) {
        std::vector<std::wstring> all;
        for (const RunReport::Failure& failure : state.report.failures()) all.push_back(failure.text());
        return all;
    }
    static void dropChanges() {
        // Takes away the mark and leaves the pixels. Without it, the next run would take the
        // picture for unsaved work and not close it.
        for (const auto& document : TheApp().documents()) document->setModified(false);
    }
    static std::string contentsOf(const fs::path& file) {
        std::string contents;
        EXPECT_EQ(readFile(file, contents), NoError) << file;
        return contents;
    }

    // The same path for each test, which is why the destructor clears it away.
    const fs::path folder = fs::temp_directory_path() / "scripts";
};

constexpr RgbaPixel White{255, 255, 255, 255}, Red{255, 0, 0, 255}, Blue{0, 0, 255, 255};

TEST_F(Scripts, PaintExportAndSave) {
    runProgram([&] {
        makePicture(folder / "room.vmx");
        makeStyles();
        // Stands for what the user has in hand. None of it is in the styles that follow, so it
        // shows below whether the runs have put everything back.
        ChooseTool(ToolMode::Pen);
        SetRecolourColour({9, 9, 9});
        SetStyleRecording(true);
        // OPEN, plain colours and blue are written in another case than the command elsewhere and
        // the names in the library, and have to be found all the same.
        run("OPEN room.vmx\nopenlibrary paints.xml\n# a note\n"
            "applystyle paints Walls \"plain colours\" blue\n");
        ASSERT_EQ(app.documents().size(), 1u);
        EXPECT_EQ(colourAt(0, 0), Blue);
        // The first and the last pixel, as applystyle has to cover the whole picture.
        EXPECT_EQ(colourAt(79, 39), Blue);
        // The pattern W* finds Wall, and only the lower half turns red. There is no material Roof,
        // so that line paints nothing: the upper half stays blue.
        run("material W* paints Walls \"Plain colours\" Red\nmaterial Roof paints Walls \"Plain colours\" "
            "Red\n");
        EXPECT_EQ(colourAt(70, 10), Blue);
        EXPECT_EQ(colourAt(70, 30), Red);
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Pen);
        EXPECT_EQ(Toolbox().recolourColour, (RgbPixel{9, 9, 9}));
        EXPECT_EQ(Toolbox().lockMask, 0);
        EXPECT_TRUE(IsStyleRecording());

        // The picture is still changed from the runs before. Once saveas has written it,
        // forgetSaved takes it off the list ahead of the next line, and the script may import,
        // save and close. The one failure is the export to out.gif.
        EXPECT_EQ(
            run("export out.JPG\nexport out.jpeg\nexport out.tiff\nexport out.png\nexport out.psd\n"
                "export out.gif\nsaveas 'new one.vmx'\nimport out.png\nsave\nclose\ncloselibrary paints.xml")
                .report.failures()
                .size(),
            1u);
        for (const char* made : {"out.JPG", "out.jpeg", "out.tiff", "out.png", "out.psd", "new one.vmx"})
            EXPECT_TRUE(fs::exists(folder / made)) << made;
        EXPECT_FALSE(fs::exists(folder / "out.gif"));
        EXPECT_TRUE(app.documents().empty());
        run("open 'new one.vmx'");
        // Its own layer and the imported one.
        EXPECT_EQ(app.documents().front()->layers.size(), 2u);
    });
}

TEST_F(Scripts, WhatCantBeSavedStaysOpen) {
    runProgram([&] {
        makePicture(folder / "a.vmx");
        makePicture(folder / "b.vmx");
        const std::string before = contentsOf(folder / "a.vmx");
        // Nor does it take the file of another document.
        ScriptState state =
            run("open b.vmx\nopen a.vmx\nrerender\nsaveas b.vmx\nsave\nclose\nexport late.png");
        EXPECT_FALSE(state.stop);
        EXPECT_EQ(reasons(state),
                  std::vector<std::wstring>{
                      L"script.txt, line 4: “b.vmx” is open. Close it first, or choose another name."});
        EXPECT_EQ(app.documents().size(), 2u);
        // The rerendering is all that made a.vmx differ from its file, and it must not get lost
        // with the failed saveas.
        EXPECT_TRUE(app.documents().back()->isModified());
        EXPECT_FALSE(fs::exists(folder / "late.png"));
        dropChanges();
        run("close\nclose");

        // Another variant begins with the picture as it was, not with the one that couldn't be saved.
        state = run("open a.vmx\nimport b.vmx\nsaveas missing/1.vmx\nclose\nopen a.vmx\nsaveas 2.vmx\nclose");
        EXPECT_EQ(state.report.failures().size(), 1u);
        EXPECT_TRUE(app.documents().empty());
        EXPECT_EQ(contentsOf(folder / "a.vmx"), before);
        run("open 2.vmx");
        // One layer, so nothing of the import has come along.
        EXPECT_EQ(app.documents()[0]->layers.size(), 1u);

        // What is exported, which has no layers, doesn't take the place of its own picture.
        EXPECT_EQ(run("export 2.vmx").report.failures().size(), 1u);

        // What somebody else has written meanwhile stays.
        ASSERT_EQ(replaceFile(folder / "2.vmx", "newer"), NoError);
        EXPECT_EQ(run("rerender\nsave\nclose").report.failures().size(), 1u);
        EXPECT_EQ(contentsOf(folder / "2.vmx"), "newer");
        EXPECT_EQ(app.documents().size(), 1u);
        dropChanges();
    });
}

// The user has looked at them before, and another program has written them since.
TEST_F(Scripts, TakePicturesAndLibrariesAsTheirFilesAreNow) {
    runProgram([&] {
        makePicture(folder / "room.vmx");
        makePicture(folder / "in" / "a.vmx");
        makeStyles();
        // Makes red.vmx, then leaves both pictures open and unpainted. Next their files are
        // replaced with the red one, so that window and file differ although nothing is unsaved.
        run("open room.vmx\nopenlibrary paints.xml\napplystyle paints Walls 'Plain colours' Red\n"
            "saveas red.vmx\nclose\nopen in/a.vmx\nopen room.vmx");
        ASSERT_EQ(colourAt(0, 0), White);
        for (const char* name : {"room.vmx", "in/a.vmx"})
            ASSERT_EQ(replaceFile(folder / name, contentsOf(folder / "red.vmx")), NoError);
        // If open took the document that is there already, save would write the white picture back
        // or fail.
        EXPECT_TRUE(run("open room.vmx\nrerender\nsave").report.failures().empty());
        EXPECT_EQ(colourAt(0, 0), Red);
        ScriptState batch;
        // The same for a folder's run, which meets in/a.vmx open with its old pixels.
        EXPECT_FALSE(RunScriptsOnFolder({script("rerender")}, folder / "in", batch));
        EXPECT_TRUE(batch.report.failures().empty());
        run("open in/a.vmx");
        EXPECT_EQ(colourAt(0, 0), Red);

        // Edits the first place in the file where the name stands, as another program would. The
        // open library doesn't notice until it is opened again.
        const auto rename = [&](const std::string& from, const std::string& to) {
            std::string contents = contentsOf(folder / "paints.xml");
            contents.replace(contents.find(from), from.size(), to);
            ASSERT_EQ(replaceFile(folder / "paints.xml", contents), NoError);
        };
        const auto has = [](const wchar_t* category) {
            return FindStyleLibraryByName(L"paints")->findCategory(category) != nullptr;
        };
        rename("Walls", "Doors");
        EXPECT_TRUE(has(L"Walls"));
        EXPECT_TRUE(run("openlibrary paints.xml").report.failures().empty());
        EXPECT_TRUE(has(L"Doors"));
        // A change that isn't in the file. From here on a new reading of the file would lose it,
        // so the library has to be left alone.
        FindStyleLibraryByName(L"paints")->addCategory(nullptr, L"Own");
        rename("Doors", "Floors");
        EXPECT_EQ(
            reasons(run("openlibrary paints.xml")),
            std::vector<std::wstring>{L"script.txt, line 1: “paints” has unsaved changes from before, or "
                                      L"an open dialog. It was left alone."});
        EXPECT_TRUE(has(L"Own"));
        ASSERT_EQ(replaceFile(folder / "paints.xml", "<?xml half"), NoError);
        // With the change given up, the library may be read again, but its file is only half
        // there. Floors was never read, so the categories have to be the ones from the last good
        // reading, with Doors.
        FindStyleLibraryByName(L"paints")->giveUpChanges();
        run("openlibrary paints.xml");
        EXPECT_TRUE(has(L"Doors")) << "while it is being written";
    });
}

TEST_F(Scripts, LinesThatGoWrongHitNoOtherPicture) {
    runProgram([&] {
        makePicture(folder / "other.vmx");
        makeStyles();
        run("openlibrary paints.xml");
        // Names with blanks but no quotes, a missing file, no name at all, and a word too many.
        // The lines that follow would paint, save and close other.vmx, which is in front, if the
        // failure didn't hold them back.
        for (const char* line :
             {"open my room.vmx", "open 'missing room.vmx'", "open", "saveas my misty room.vmx", "save it"}) {
            run("open other.vmx");
            const ScriptState state = run(std::string(line) +
                                          "\napplystyle paints Walls 'Plain colours' Red\n"
                                          "save\nclose\nopenlibrary paints.xml");
            // One failure: the lines held back aren't told each for itself, and openlibrary, which
            // touches no picture, still works.
            EXPECT_EQ(state.report.failures().size(), 1u) << line;
            ASSERT_EQ(app.documents().size(), 1u) << line;
            EXPECT_FALSE(app.documents()[0]->isModified()) << line;
        }
        run("close");
        EXPECT_EQ(reasons(run("close\nrerender\nsave")),
                  std::vector<std::wstring>{L"script.txt, line 2: No picture is open."});
    });
}

TEST_F(Scripts, WorkOnAllPicturesOfAFolder) {
    runProgram([&] {
        makePicture(folder / "in" / "a.vmx");
        // In a folder below, and with its extension in capitals.
        makePicture(folder / "in" / "deep" / "b.VMX");
        // Leads back to the folder above it. A search that followed it would find a.vmx again and
        // again; "and 1 more" below says that there are two pictures.
        fs::create_directory_symlink(folder / "in", folder / "in" / "deep" / "round");
        // Both are done for each picture, the second on what the first leaves. The import fails
        // for both pictures, and yet the report is to have one entry.
        const std::vector<fs::path> scripts{script("import none.png\nrerender", "1.txt"),
                                            script("export seen.png\nsave\nclose", "2.txt")};
        ScriptState batch;
        EXPECT_FALSE(RunScriptsOnFolder(scripts, folder / "in", batch));
        ASSERT_EQ(batch.report.failures().size(), 1u) << "not one for each picture";
        EXPECT_TRUE(
            batch.report.failures()[0].text().starts_with(L"a.vmx and 1 more – 1.txt, line 1: “none.png”"));
        // The name belongs to the folder of the scripts and not to that of the pictures, so the
        // second picture's export replaces the first one's.
        EXPECT_TRUE(batch.report.text().ends_with(
            L"Several pictures were written to “seen.png”. Only the last one is there."));
        EXPECT_TRUE(fs::exists(folder / "seen.png"));
        EXPECT_TRUE(app.documents().empty());

        fs::create_directory(folder / "empty");
        EXPECT_FALSE(RunScriptsOnFolder(scripts, folder / "empty", batch));
        // The same batch goes on, so the earlier failures are still in the report and the new one
        // is the last.
        EXPECT_TRUE(
            batch.report.failures().back().text().ends_with(L"empty: There are no pictures in this folder."));

        // Gone, so that it can only be there again if the second script has run in spite of
        // Escape.
        fs::remove(folder / "seen.png");
        pressEscapeAhead();
        EXPECT_TRUE(RunScriptsOnFolder(scripts, folder / "in", batch));
        EXPECT_FALSE(fs::exists(folder / "seen.png"));
    });
}

// Writes fail behind that many bytes, as on a full disk.
class TinyDisk {
public:
    explicit TinyDisk(rlim_t bytes) {
        getrlimit(RLIMIT_FSIZE, &before);
        // Only the soft limit goes down. The hard one stays, as a process without privileges
        // couldn't raise it again, and the destructor has to.
        const rlimit tight = {bytes, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &tight);
    }
    ~TinyDisk() { setrlimit(RLIMIT_FSIZE, &before); }

private:
    rlimit before = {};
    // A member, and so done before the constructor's body sets the limit. By default SIGXFSZ ends
    // the process; ignored, it lets the write fail with an error that the program can report.
    void (*const ignored)(int) = std::signal(SIGXFSZ, SIG_IGN);
};

TEST_F(Scripts, AWriteProtectedPictureDoesntEndAFoldersRunButAFullDiskDoes) {
    runProgram([&] {
        for (const char* name : {"a.vmx", "b.vmx", "c.vmx"}) makePicture(folder / "in" / name);
        makePicture(folder / "in" / "deep" / "d.vmx");
        // These can be opened but not written. a.vmx and d.vmx remain as they were, so that the
        // run has something to save after the failures.
        for (const char* name : {"b.vmx", "c.vmx"}) fs::permissions(folder / "in" / name, fs::perms(0444));
        const auto file = script("applystyle paints Walls Nothing\nrerender\nsave\nclose");
        // Goes by the menu and its two dialogs, as the text of the alert is wanted here. It hides
        // the fixture's run within this test.
        const auto run = [&] {
            std::wstring told;
            const AlertOutput before = SetAlertOutput([&](const std::wstring& text, AlertKind) {
                told = text;
                return 1;
            });
            // The first dialog asks for the scripts, the second for the folder. The timer answers
            // the second one, as whenAsked has been used up by the first.
            Timer whenScriptsAreChosen([&] { answer({folder / "in"}); });
            whenAsked([&] {
                answer({file});
                whenScriptsAreChosen.fireIn(0);
            });
            EXPECT_TRUE(chooseFromMenuBar("rCmf"_code));
            // The output writes into a variable of this function, so it must not stay set after
            // the return.
            SetAlertOutput(before);
            return told;
        };
        {
            const PermissionsCount now;
            EXPECT_EQ(
                run(),
                L"The scripts couldn’t do everything. "
                L"a.vmx and 3 more – script.txt, line 1: The open style libraries have no “paints › Walls › "
                L"Nothing”.\n"
                L"b.vmx and 1 more – script.txt, line 3: “b.vmx” couldn’t be saved. You have no permission "
                L"for "
                L"this file.");
        }
        EXPECT_TRUE(app.documents().empty());
        {
            // No picture fits into 100 bytes, so already the first save fails, and the run ends
            // instead of failing three times more.
            const TinyDisk disk(100);
            EXPECT_TRUE(
                run().ends_with(L"“a.vmx” couldn’t be saved. The disk is full.\n"
                                L"Pictures that the run didn’t come to: 3"));
        }
        // a.vmx, which couldn't be written, stays open with its changes.
        EXPECT_EQ(app.documents().size(), 1u);
        dropChanges();
    });
}

TEST_F(Scripts, LoseNoWorkOfTheUser) {
    runProgram([&] {
        for (const char* name : {"a.vmx", "b.vmx"}) makePicture(folder / "in" / name);
        std::ofstream(folder / "in" / "deep" / "damaged.vmx") << "no picture";
        const std::string before = contentsOf(folder / "in" / "a.vmx");
        // That run is over when the next one begins, so the rerendered a.vmx passes for a picture
        // in which the user has painted.
        run("open in/a.vmx\nrerender");
        const auto painted = app.documents().front();

        // One that the user has painted in stays open, and its file as it is.
        EXPECT_EQ(
            run("close\nexport late.png\nopen in/b.vmx\nexport seen.png\nclose").report.failures().size(),
            1u);
        EXPECT_FALSE(fs::exists(folder / "late.png"));
        EXPECT_TRUE(fs::exists(folder / "seen.png")) << "the night's other pictures are made";
        ScriptState batch;
        EXPECT_FALSE(RunScriptsOnFolder({script("rerender")}, folder / "in", batch));
        ASSERT_EQ(app.documents(), CTessavelApp::Documents{painted});
        EXPECT_TRUE(painted->isModified());
        EXPECT_EQ(contentsOf(folder / "in" / "a.vmx"), before);
        // One for a.vmx, which is open with changes, and one for the damaged file. b.vmx lies
        // between them and is done.
        ASSERT_EQ(batch.report.failures().size(), 2u) << "nobody had to agree to anything";
        EXPECT_TRUE(batch.report.failures()[0].text().starts_with(L"a.vmx – It is open"));
        EXPECT_TRUE(batch.report.failures()[1].text().starts_with(L"deep/damaged.vmx – "));

        // What the script itself has changed may go, and what it has saved.
        EXPECT_TRUE(run("save\nrerender\nclose").report.failures().empty());
        EXPECT_TRUE(app.documents().empty());

        // No variant takes the place of what the user hasn't saved.
        run("open in/a.vmx\nrerender");
        // Opening it anew would drop the changes, so the first line fails and the rest isn't done
        // to the old picture either.
        EXPECT_EQ(run("open in/a.vmx\nexport late.png\nsaveas 1.vmx\nclose").report.failures().size(), 1u);
        EXPECT_TRUE(app.documents()[0]->isModified());
        EXPECT_FALSE(fs::exists(folder / "1.vmx") || fs::exists(folder / "late.png"));
        run("save\nclose");

        // Nor does a dialog go that the user is filling in.
        run("open in/b.vmx");
        // The picture has no changes, and only the sheet on its window keeps it in the list.
        // Escape takes the sheet away, and the same script then closes the picture.
        ASSERT_TRUE(chooseFromMenuBar("pRop"_code));
        EXPECT_EQ(run("close").report.failures().size(), 1u);
        EXPECT_EQ(app.documents().size(), 1u);
        key(KeyChar::Escape);
        EXPECT_TRUE(run("close").report.failures().empty());
        EXPECT_TRUE(app.documents().empty());
    });
}

TEST_F(Scripts, LeaveAloneWhatOnlyAWindowStillHasButTheirOwnWorkMayGo) {
    runProgram([&] {
        makePicture(folder / "in" / "a.vmx");
        const auto file = folder / "in" / "a.vmx";
        const std::string before = contentsOf(file);
        run("open in/a.vmx");
        ChooseTool(ToolMode::Brush);
        SetRecolourColour({255, 0, 0});
        const VumoView& view = *app.frontDocumentView();
        // A red stroke from (4, 10) to (14, 10), saved with the key below. The pixel at (9, 10) in
        // its middle tells later whether the window's picture is still the painted one.
        drag(::Testing::onWorkspace(view, 4, 10), ::Testing::onWorkspace(view, 14, 10));
        key('s', CommandKey);
        ASSERT_FALSE(app.documents()[0]->isModified());
        // After this, the stroke is nowhere but in the window, although the document isn't marked
        // as changed. The extra blank makes the file differ from what the picture was made with.
        ASSERT_EQ(replaceFile(file, before + ' '), NoError);  // as another program does
        // Reading the file, closing the window and writing over the file would each lose
        // somebody's work, so each is refused.
        for (const char* lines : {"open in/a.vmx\nclose", "close", "save"}) {
            EXPECT_EQ(run(lines).report.failures().size(), 1u) << lines;
            ASSERT_EQ(app.documents().size(), 1u) << lines;
            EXPECT_EQ(colourAt(9, 10), Red) << lines;
        }
        ScriptState batch;
        RunScriptsOnFolder({script("rerender")}, folder / "in", batch);
        EXPECT_EQ(batch.report.failures().size(), 1u);
        EXPECT_EQ(colourAt(9, 10), Red);
        EXPECT_EQ(contentsOf(file), before + ' ');
        app.documents()[0]->closeWindows();

        // One state for both scripts, as in one run. The file is replaced between them, as above,
        // but this time the picture holds only what the run itself has done, so close neither
        // fails nor asks.
        ScriptState state;
        RunScriptFile(state, script("open in/a.vmx\nrerender\nsave"));
        ASSERT_EQ(replaceFile(file, before), NoError);
        RunScriptFile(state, script("close"));
        EXPECT_FALSE(isAsking());
        EXPECT_TRUE(app.documents().empty() && state.report.failures().empty());
    });
}

TEST_F(Scripts, SaveNothingAmongTheProgramsOwnFiles) {
    const fs::path samples = program().samples;
    // Read before the program starts, to compare with at the end: the test works on the real
    // samples.
    const std::string before = contentsOf(samples / "room.vmx");
    runProgram([&] {
        const std::string open = "open '" + (samples / "room.vmx").string() + "'\n";
        // Three ways to write there: over the sample itself, to a new picture beside it, and to an
        // export beside it.
        for (const std::string& line :
             {std::string("rerender\nsave"), "saveas '" + (samples / "new.vmx").string() + "'",
              "export '" + (samples / "new.png").string() + "'"}) {
            EXPECT_EQ(run(open + line).report.failures().size(), 1u) << line;
            app.documents()[0]->closeWindows();
        }
        // Opening a sample is allowed. After saveas the picture belongs to mine.vmx in the
        // script's folder, so the plain save works too.
        EXPECT_TRUE(run(open + "rerender\nsaveas mine.vmx\nsave\nclose").report.failures().empty());
    });
    // Compared without EXPECT_EQ, which would print both files if they differed.
    EXPECT_TRUE(contentsOf(samples / "room.vmx") == before);
    // remove says whether there was something to remove, and clears it away if there was.
    for (const char* name : {"new.vmx", "new.png"}) EXPECT_FALSE(fs::remove(samples / name)) << name;
}

// A library that was moved or copied while the program runs.
TEST_F(Scripts, TakeTheLibraryThatTheyHaveOpenedOutOfSeveralWithItsName) {
    runProgram([&] {
        makePicture(folder / "room.vmx");
        makeStyles();
        // A second library with the same name, categories and style, but its Red is blue. The
        // colour on the picture so tells which of the two was used.
        StyleLib& other = *app.lasting<StyleLibraries>().create(folder / "in" / "paints.xml");
        addStyle(*other.addCategory(other.addCategory(nullptr, L"Walls"), L"Plain colours"), L"Red",
                 ToolMode::Fill, {0, 0, 255});
        run("open room.vmx");
        // Both are open in the second round, and the name alone doesn't decide: it has to be the
        // one that the script has just opened.
        for (const auto& [library, colour] : {std::pair("paints.xml", Red), {"in/paints.xml", Blue}}) {
            run(std::string("openlibrary ") + library + "\napplystyle paints Walls 'Plain colours' Red");
            EXPECT_EQ(colourAt(40, 10), colour) << library;
        }
        dropChanges();
    });
}

TEST_F(Scripts, WriteOverPicturesAlone) {
    const fs::path notes = folder / "notes";
    std::ofstream(notes) << "BMW, 8 o'clock";
    // Names of pictures that lead to a text file. Going by the extension alone, a script would
    // write over the notes.
    for (const char* link : {"out.png", "out.psd", "out.vmx"}) fs::create_symlink(notes, folder / link);
    // Leads to a file that doesn't exist yet. Writing through it would make one at a place that
    // the script didn't name, hence the check for "new" below.
    fs::create_symlink(folder / "new", folder / "nowhere.png");
    runProgram([&] {
        makePicture(folder / "room.vmx");
        run("open room.vmx");
        for (const char* line : {"export out.png", "export out.psd", "export out.vmx", "saveas out.vmx",
                                 "saveas notes", "export nowhere.png"}) {
            // Each line gets a run of its own, with the picture in front again.
            run("open room.vmx");
            EXPECT_EQ(run(line).report.failures().size(), 1u) << line;
        }
        EXPECT_TRUE(contentsOf(notes) == "BMW, 8 o'clock");
        EXPECT_FALSE(fs::exists(folder / "new"));

        // A script that runs each night replaces its own results.
        for (int night = 0; night < 2; ++night)
            EXPECT_TRUE(run("export a.png\nexport a.jpg\nexport a.tif\nexport a.bmp\nexport a.psd\n"
                            "export a.vmx\nsaveas b.vmx")
                            .report.failures()
                            .empty());
    });
}

TEST_F(Scripts, LinesThatFailAreToldAndTheOthersDone) {
    runProgram([&] {
        makePicture(folder / "room.vmx");
        makeStyles();
        const auto file = script(
            "open room.vmx\nimport none.png\nopenlibrary paints.xml\n"
            "applystyle paints Walls Nothing\nmaterial Wall paints Nowhere Red\n"
            "replay none.xml\nreplaystyle elsewhere Walls Red\nreplay paints.xml\nexport seen.png\n" +
            std::string(501, 'x') + "\nexport late.png\n");
        ScriptState state;
        RunScriptFile(state, file);
        // Fails before a line is read, so the reason begins with the name of the file and has no
        // number.
        RunScriptFile(state, folder / "missing.txt");
        EXPECT_FALSE(state.stop);
        std::vector<std::wstring> places;
        // Keeps the place and leaves the wording out, from the first colon on.
        for (const RunReport::Failure& failure : state.report.failures())
            places.push_back(failure.reason.substr(0, failure.reason.find(L':')));
        EXPECT_EQ(places, (std::vector<std::wstring>{L"script.txt, line 2", L"script.txt, line 4",
                                                     L"script.txt, line 5", L"script.txt, line 6",
                                                     L"script.txt, line 7", L"script.txt, line 8",
                                                     L"script.txt, line 10", L"missing.txt"}));
        EXPECT_TRUE(fs::exists(folder / "seen.png"));
        EXPECT_FALSE(fs::exists(folder / "late.png"));

        bool told = false;
        // Answers the alert with the report. If the Return pressed during the run had closed it
        // already, there would be nothing left to answer, and told would stay false.
        Timer whenRead([&] {
            if (const char* pictures = std::getenv("PICTURES")) savePicture(fs::path(pictures) / "told.png");
            told = answer(1);
        });
        Timer whenTold([&] { whenRead.fireIn(0.05); });  // a key pressed during the run doesn't answer it
        // The file is chosen, and the key waits while the script runs. whenTold then starts
        // whenRead, which leaves the alert 0.05 seconds in which the waiting key could do harm.
        whenAsked([&] {
            answer({file});
            keyAhead(KeyChar::Return);
            whenTold.fireIn(0);
        });
        ASSERT_TRUE(chooseFromMenuBar("rCom"_code));
        EXPECT_TRUE(told);
        dropChanges();
    });
}

// Its window got the key.
TEST_F(Scripts, StartedWithAKeyTheyMayCloseThePictureInFront) {
    runProgram([&] {
        makePicture(folder / "room.vmx");
        run("open room.vmx");
        // Closes the window that is still in the middle of handling the key that started the
        // script, then opens the picture again and closes that one too.
        const auto file = script("save\nclose\nopen room.vmx\nclose");
        Menu::bar().findCommand("rCom"_code).setKey('J', 0);
        click(::Testing::onWorkspace(*app.frontDocumentView(), 10, 10));
        whenAsked([&] { answer({file}); });
        key('J', CommandKey);
        EXPECT_TRUE(app.documents().empty());
    });
}

TEST_F(Scripts, EscapeEndsThisOneAndTheNext) {
    runProgram([&] {
        makePicture(folder / "room.vmx");
        run("open room.vmx");
        // Escape comes while the first line is done. If either the rest of 1.txt or 2.txt still
        // ran, the picture would be open again at the end.
        const std::vector<fs::path> files{script("close\nopen room.vmx", "1.txt"),
                                          script("open room.vmx", "2.txt")};
        whenAsked([&] {
            answer(files);
            pressEscapeAhead();
        });
        ASSERT_TRUE(chooseFromMenuBar("rCom"_code));
        EXPECT_TRUE(app.documents().empty()) << "only the first line was done";
    });
}

TEST_F(Scripts, StylesPaintTheSameWhateverTheUserPaintsWith) {
    runProgram([&] {
        makePicture(folder / "room.vmx");
        makeStyles();
        run("openlibrary paints.xml\nopen room.vmx");
        StyleCat& colours = *FindStyleLibraryByName(L"paints")->findCategory(L"Walls")->categories()[0];
        TsvStyle& red = *colours.findChild(L"Red");
        // Leaves the style nothing but its tool and colour. It says nothing about texture, grain,
        // fog and fade, so whatever is on when it is applied could show in its paint.
        red.setInt(L"FldActive", ToolField | ColourField);
        red.readStyleKeys();

        EnableTexture();
        EnableGrain();
        ToggleFog(0, true);
        SetFade(50);
        const auto mirror = ::Testing::openRoom();
        // A captured texture comes from a picture that is closed again, so nobody could read it
        // anew: it has to outlast the scripts as it is.
        TexturePanel()->settings.capture(*mirror, {320, 440});
        mirror->close();
        ASSERT_FALSE(TexturePanel()->settings.captured().isEmpty());
        const ToolboxState before = Toolbox();
        for (const char* line : {"applystyle", "material Wall"}) {
            run(std::string(line) + " paints Walls 'Plain colours' Red");
            // Pure red in four places: a texture, grain, fog or a fade of 50 would make at least
            // some of them differ.
            for (const int x : {0, 17, 40, 79}) EXPECT_EQ(colourAt(x, 30), Red) << line;
            run("close\nopen room.vmx");
        }
        // Turned off only for the painting.
        EXPECT_TRUE(Toolbox().textureOn && Toolbox().grainOn && Toolbox().fogOn);
        EXPECT_EQ(Toolbox().fade, before.fade);
        EXPECT_FALSE(TexturePanel()->settings.captured().isEmpty());
    });
}

TEST_F(Scripts, StylesThatCantPaintAsMeantPaintNothing) {
    runProgram([&] {
        makePicture(folder / "room.vmx");
        makeStyles();
        run("openlibrary paints.xml\nopen room.vmx");
        StyleLib& library = *FindStyleLibraryByName(L"paints");
        StyleCat& boards = *library.addCategory(nullptr, L"Boards");
        StyleCat& all = *library.addCategory(nullptr, L"All");
        {
            const ToolsKept tools;
            // The multiple fill All › Boards takes its parts from the category Boards, which gets
            // its styles below.
            MultiFillPanel()->settings.fill.library = L"paints";
            MultiFillPanel()->settings.fill.category = L"Boards";
            addStyle(all, L"Boards", ToolMode::MultiFill, {0, 255, 0});
            TexturePanel()->record().type = TextureSettings::Image;
            TexturePanel()->record().filename = Zuv::TextFromPath(folder / "gone.png");
            EnableTexture();
            addStyle(boards, L"Texture", ToolMode::Fill, {0, 255, 0});
            // Off again, or the next style would have the missing texture too and be told for that
            // instead of its grain.
            ToggleTexture();
            GrainPanel()->record().type = GrainSettings::Raster;
            GrainPanel()->record().filename = Zuv::TextFromPath(folder / "gone.png");
            EnableGrain();
            addStyle(boards, L"Grain", ToolMode::Fill, {0, 255, 0});
        }
        // A brush in hand, so that the style Colour, which brings no tool, finds none that fills.
        ChooseTool(ToolMode::Brush);
        TsvStyle& colour = *boards.addStyle(L"Colour");
        colour.setInt(L"FldActive", ColourField);
        colour.readStyleKeys();
        const std::wstring gone = Zuv::TextFromPath(folder / "gone.png");
        // The fourth names a part and not the multiple fill itself, as the image is the part's.
        // Zap and Colour fail in different words: one has the wrong tool, the other none.
        const struct {
            const char* line;
            std::wstring reason;
        } cases[] = {
            {"applystyle paints Boards Texture",
             L"The image for the texture of “Texture” is missing. " + gone},
            {"material Wall paints Boards Texture",
             L"The image for the texture of “Texture” is missing. " + gone},
            {"applystyle paints Boards Grain", L"The image for the grain of “Grain” is missing. " + gone},
            {"applystyle paints All Boards", L"The image for the grain of “Grain” is missing. " + gone},
            {"applystyle paints Walls 'Plain colours' Zap",
             L"“paints › Walls › Plain colours › Zap” is no style of the fill tools."},
            {"material Wall paints Walls 'Plain colours' Zap",
             L"“paints › Walls › Plain colours › Zap” is no style of the fill tools."},
            {"material Wall paints Boards Colour",
             L"“paints › Boards › Colour” has no tool of its own. Choose the fill tool first."},
        };
        for (const auto& c : cases) {
            EXPECT_EQ(reasons(run(c.line)), std::vector{L"script.txt, line 1: " + c.reason}) << c.line;
            // The reason comes before any paint, so the picture isn't even marked as changed.
            EXPECT_FALSE(app.documents()[0]->isModified()) << c.line;
        }
        // In the order of their names these are Blue, Red and Zap. Zap is for the brush and is
        // passed over, so red covers blue.
        EXPECT_TRUE(run("applystyle paints Walls 'Plain colours' *").report.failures().empty());
        EXPECT_EQ(colourAt(40, 30), Red) << "the last one that fills";
    });
}

TEST_F(Scripts, MaterialsArePaintedFromTheMiddleOfTheirLongestRowAndNothingElse) {
    runProgram([&] {
        makePicture(folder / "room.vmx");
        makeStyles();
        run("openlibrary paints.xml\nopen room.vmx");
        {
            const ToolsKept tools;
            MultiFillPanel()->settings.fill.library = L"paints";
            MultiFillPanel()->settings.fill.category = JoinStylePath(L"Walls", L"Plain colours");
            StyleCat& walls = *FindStyleLibraryByName(L"paints")->findCategory(L"Walls");
            addStyle(walls, L"Both", ToolMode::MultiFill, {0, 255, 0});
            addStyle(walls, L"Colour", ToolMode::Fill, {255, 0, 0});
            TsvStyle& colour = *walls.findChild(L"Colour");
            // A style with a colour and no tool. With the fill tool chosen below it can paint,
            // unlike in the test before.
            for (const auto* key : {L"FldAvail", L"FldActive"}) colour.setInt(key, ColourField);
            colour.readStyleKeys();
        }
        ChooseTool(ToolMode::Fill);
        // With this on, a fill stays within the place that is clicked. It is the user's setting,
        // and the script has to do without it to reach the spot at (30, 5).
        ASSERT_TRUE(Toolbox().flood);
        for (const char* style : {"'Plain colours' Red", "Both", "Colour"}) {
            run(std::string("material Wall paints Walls ") + style);
            // A texture lies on the surface there as it does after a click.
            EXPECT_EQ(app.documents()[0]->paintingState.strokePoints(), (std::vector<StrokePoint>{{39, 20}}));
            EXPECT_EQ(colourAt(70, 10), White) << style;
            EXPECT_EQ(colourAt(70, 30), Red) << style;
            EXPECT_EQ(colourAt(30, 5), Red) << style;
            dropChanges();
            run("close\nopen room.vmx");
        }
    });
}

TEST_F(Scripts, EscapeWhileAStyleReadsItsPictureLeavesTheDocumentAsItWas) {
    runProgram([&] {
        makePicture(folder / "room.vmx");
        run("open room.vmx");
        StyleCat& plants =
            *app.lasting<StyleLibraries>().create(folder / "plants.xml")->addCategory(nullptr, L"Plants");
        {
            const ToolsKept tools;
            TextureSettings& texture = TexturePanel()->settings.texture;
            texture.type = TextureSettings::Image;
            texture.mode = TextureSettings::TwoD;
            texture.filename = Zuv::TextFromPath(fs::path(TEST_DATA) / "../../../../samples/styles/leaf.png");
            EnableTexture(true);
            addStyle(plants, L"Leaf", ToolMode::Fill, {0, 255, 0});
        }
        // Painting can be undone, so this buffer tells whether the style has touched the picture.
        const auto undo = app.frontDocumentView()->document().paintingState.undoBuffer();
        // Escape has to be tried first, while there is nothing to undo. The second round shows
        // that the same line does paint when nobody presses it.
        for (const bool escape : {true, false}) {
            if (escape) pressEscapeAhead();
            EXPECT_EQ(run("applystyle plants Plants Leaf").stop, escape);
            EXPECT_EQ(undo->canUndo(), !escape);
        }
    });
}

TEST_F(Scripts, RecordedStrokesAndCutoutsGoToOtherPictures) {
    runProgram([&] {
        makePicture(folder / "room.vmx");
        auto& libraries = app.lasting<StyleLibraries>();
        // Leaves strokes.xml as the one open library, so the stroke recorded below has no other to
        // go to.
        for (StyleLib* const other : libraries.openLibraries()) libraries.close(*other);
        StyleLib& library = *libraries.create(folder / "strokes.xml");
        library.categories()[0]->setName(L"Takes");
        run("open room.vmx");
        SetStyleRecording(true);
        ChooseTool(ToolMode::Brush);
        SetRecolourColour({255, 0, 0});
        const VumoView& view = *app.frontDocumentView();
        // The stroke to be recorded passes (9, 10), the pixel that is looked at again after each
        // replay.
        drag(::Testing::onWorkspace(view, 4, 10), ::Testing::onWorkspace(view, 14, 10));
        ASSERT_EQ(colourAt(9, 10), Red);
        auto& recorder = app.lasting<StyleRecorderImp>();
        recorder.show();
        // The button asks for the name of the new style, so the answer has to be ready before the
        // click.
        whenAsked([] {
            type(L"Line");
            key(KeyChar::Return);
        });
        click(recorder.window().findControl({program().signature, 4}));
        // Off before the cutout is placed, so that the strokes alone are in the style.
        SetStyleRecording(false);

        ChooseTool(ToolMode::Cutout);
        CutoutSettings settings;
        settings.fileName =
            Zuv::TextFromPath(fs::path(TEST_DATA) / "../../../../samples/screenshots/channels.png");
        const CutoutSource source = LoadCutoutSource(settings, nullptr, false);
        CutoutPanel()->settings.installSource(settings.fileName, source, settings.sourceInfo);
        CutoutPanel()->settings.imageSettings.size = 30;
        CutoutPanel()->apply();
        click(::Testing::onWorkspace(view, 60, 30));
        ASSERT_EQ(PlacedCutouts(*app.documents()[0])->cutoutCount(), 1);
        // The cutout travels in the picture's file and the stroke in the library, and the runs
        // below bring both to a fresh room.vmx.
        run("saveas 'with cutout.vmx'\nclose\ncloselibrary strokes.xml");

        // Once by the file, without opening the library, and once by names, in another case and
        // with "*" for the style.
        for (const char* again :
             {"replay strokes.xml", "openlibrary strokes.xml\nreplaystyle strokes takes *"}) {
            EXPECT_TRUE(run(std::string("open room.vmx\ncutoutimport 'with cutout.vmx'\n") + again)
                            .report.failures()
                            .empty());
            // The picture that the cutout came from isn't left open beside the other.
            ASSERT_EQ(app.documents().size(), 1u);
            EXPECT_EQ(colourAt(9, 10), Red) << again;
            EXPECT_EQ(PlacedCutouts(*app.documents()[0])->cutoutCount(), 1);
            dropChanges();
            run("close");
        }
    });
}

// Word for word: they are what users begin with.
TEST_F(Scripts, ExamplesOfTheHelpWork) {
    std::string help;
    readFile(fs::path(TEST_DATA) / "../../../resources/help/Tessavel Help/index.html", help);
    std::size_t at = help.find("id=\"scripts\"");
    // Each call gives the next example, as at moves on to the end of the last one. The 5 is the
    // length of "<pre>". The text is taken as it stands, so an entity in the page would get into
    // the script as such.
    const auto example = [&] {
        const std::size_t begin = help.find("<pre>", at) + 5;
        at = help.find("</pre>", begin);
        return help.substr(begin, at - begin);
    };
    runProgram([&] {
        makePicture(folder / "room.vmx");
        makePicture(folder / "in" / "a.vmx");
        // Makes the second picture that the first example needs, under the name that it uses.
        run("open room.vmx\nexport 'logo with shadow.png'\nclose");
        EXPECT_TRUE(run(example()).report.failures().empty());
        EXPECT_TRUE(app.documents().empty());
        EXPECT_TRUE(fs::exists(folder / "room.jpg"));
        run("open 'room with logo.vmx'");
        // The picture's own layer and the logo's.
        EXPECT_EQ(app.documents()[0]->layers.size(), 2u);
        run("close");

        auto& libraries = app.lasting<StyleLibraries>();
        StyleLib& library = *libraries.create(folder / "My paints.xml");
        // The names have to be those that the second example uses. When the help changes, they
        // change with it.
        addStyle(*library.addCategory(nullptr, L"Walls"), L"Light blue", ToolMode::Fill, {0, 0, 255});
        ASSERT_TRUE(libraries.close(library));
        ScriptState batch;
        EXPECT_FALSE(RunScriptsOnFolder({script(example())}, folder / "in", batch));
        EXPECT_TRUE(batch.report.failures().empty());
        run("open in/a.vmx");
        // Above the wall the picture stays white, so the example paints the material and not
        // everything.
        EXPECT_EQ(colourAt(70, 10), White);
        EXPECT_EQ(colourAt(70, 30), Blue);
    });
}

}  // namespace
