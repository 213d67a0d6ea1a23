/*
 * Runs downloads, the question for consent, scripts, tool panels and the model warehouse against a
 * test web server whose answers the tests set. The fixture puts the cache into a temporary folder,
 * so counting the files there shows what a download leaves behind, and server.requests shows
 * whether something was really fetched. Modal windows hold up the call that opens them; whenAsked
 * or an AlertReader must therefore be in place before that call.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include "platform/context.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/imagefile.h"
#include "platform/safefile.h"
#include "platform/testing/driver.h"
#include "platform/testing/webserver.h"
#include "tessavel/scripts/runscripts.h"
#include "tessavel/startup.h"
#include "tessavel/stylebrowser/applystyle.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/stylebrowser/stylelibraries.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/grain/setgrain.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/web/downloadurl.h"
#include "tessavel/web/modelwarehouse.h"
#include "tessavel/web/webconsent.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/styles/toolskept.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/widestring.h"

using namespace Platform;
using namespace Platform::Testing;
namespace fs = std::filesystem;

namespace {

class Web : public testing::Test, protected ::Testing::Session {
protected:
    // DownloadedFiles takes the cache path once, when it is made, so the folder must be set before
    // the first download.
    Web() {
        fs::create_directories(folder);
        setFolderPath(Folder::Cache, folder / "cache");
    }
    ~Web() override {
        setFolderPath(Folder::Cache, {});
        fs::remove_all(folder);
    }

    static std::string contentsOf(const fs::path& file) {
        std::string contents;
        EXPECT_EQ(readFile(file, contents), NoError) << file;
        return contents;
    }
    // A real PNG with its left half filled, for tests that load what they fetch. The file goes
    // again so that filesKept() doesn't count it.
    std::string picture() const {
        BitmapContext drawn(40, 20, PixelForm::Rgbx);
        drawn.setFillColour(Colour(1, 1, 1));
        drawn.fillRect({0, 0, 20, 20});
        const fs::path png = folder / "drawn.png";
        EXPECT_EQ(ImageExporter("PNGf"_code, png).write(drawn.image()), NoError);
        const std::string contents = contentsOf(png);
        fs::remove(png);
        return contents;
    }
    // Folders don't count; emptied ones may stay.
    std::size_t filesKept() const {
        std::size_t count = 0;
        for (const auto& entry : fs::recursive_directory_iterator(folder)) count += entry.is_regular_file();
        return count;
    }
    // Agrees to the next alert, behind whatever windows come before it, and tells what it said.
    class AlertReader {
    public:
        AlertReader() { timer.fireEvery(0.02); }
        std::wstring said;

    private:
        // Takes a front window for an alert when its texts contain OK or Replace, so the progress
        // window is passed over. It answers once: for a second alert a new reader is needed.
        void look() {
            std::wstring text;
            for (const View view : Window::first().contentView().subviews())
                text += Control(view).text() + Control(view).title();
            const bool isAlert = text.find(L"OK") != text.npos || text.find(L"Replace") != text.npos;
            if (!said.empty() || !isAlert) return;
            // Noted before the answer, which closes the alert.
            said = text;
            EXPECT_TRUE(answer(1));
        }
        Timer timer{[this] { look(); }};
    };

    // The process id keeps runs at the same time apart.
    const fs::path folder = fs::temp_directory_path() / ("web" + std::to_string(getpid()));
    WebServer server;
    fs::path file;
};

TEST_F(Web, FetchesAnAddressOnceUnlessItsFileHasGone) {
    // Addresses differ by case: "/a.png" and "/A.png" are two files.
    server.answers["/a.png"] = {.body = "picture"};
    server.answers["/A.png"] = {.body = "another"};
    ASSERT_TRUE(DownloadURL(server.address("/a.png"), file, true, true));
    EXPECT_EQ(contentsOf(file), "picture");
    const fs::path first = file;
    ASSERT_TRUE(DownloadURL(server.address("/a.png"), file, true, true));
    EXPECT_EQ(file, first);
    EXPECT_EQ(server.requests, 1);
    ASSERT_TRUE(DownloadURL(server.address("/A.png"), file, true, true));
    EXPECT_EQ(contentsOf(file), "another");

    // The address is still remembered, but find() misses its file, which makes the next call the
    // third request.
    fs::remove(first);
    ASSERT_TRUE(DownloadURL(server.address("/a.png"), file, true, true));
    EXPECT_EQ(contentsOf(file), "picture");
    EXPECT_EQ(server.requests, 3);
    // The look for updates always asks the server.
    ASSERT_TRUE(DownloadURL(server.address("/a.png"), file, false, false));
    EXPECT_EQ(server.requests, 4);
    // The remembered file holds the plain name, so the fresh copy gets a numbered one.
    EXPECT_NE(file, first);
    // Ends the lasting objects, and DownloadedFiles clears its folder as it goes.
    endSession();
    EXPECT_EQ(filesKept(), 0u);
}

TEST_F(Web, FilesGetPlainNamesInTheProgramsOwnFolder) {
    // The order matters: the second wood.jpg gets its number because the first is still there.
    const struct {
        const char* proposed;
        const char* name;
    } cases[] = {{"../../../wood.jpg", "wood.jpg"},
                 {"wood.jpg", "wood 2.jpg"},
                 {"wood.psd.txt", "wood.psd"},
                 {"notes.txt", "notes"},
                 {"..", "download"}};
    for (const auto& c : cases) {
        server.answers["/file"] = {
            .headers = "Content-Disposition: attachment; filename=\"" + std::string(c.proposed) + "\"\r\n",
            .body = c.proposed};
        // Without the cache, as the cases share one address and would all get the first file.
        ASSERT_TRUE(DownloadURL(server.address("/file"), file, false, false));
        EXPECT_EQ(file, folder / "cache/tessavel/downloads" / c.name);
        EXPECT_EQ(contentsOf(file), c.proposed);
    }
}

TEST_F(Web, AFailureIsToldAndLeavesNoFile) {
    server.answers["/half"] = {.body = std::string(50000, 'x'), .breaksOffAfter = 20000};
    // Its announced 600,000,000 bytes are over the limit of 500,000,000, so it is refused before a
    // byte is written.
    server.answers["/endless"] = {
        .headers = "Content-Length: 600000000\r\n", .body = "x", .tellsLength = false};
    const struct {
        std::wstring address;
        const wchar_t* said;
    } cases[] = {{server.address("/missing"), L"404 Not Found"},
                 {server.address("/half"), L"can’t be fetched"},
                 {server.address("/endless"), L"larger than 500 MB"},
                 {L"ftp://example.org/a.png", L"no address on the web"}};
    for (const auto& c : cases) {
        // A new one for each case, since a reader answers a single alert.
        const AlertReader alert;
        EXPECT_FALSE(DownloadURL(c.address, file, true, true));
        EXPECT_NE(alert.said.find(c.said), std::wstring::npos) << Zuv::WideToUtf8(alert.said);
        EXPECT_EQ(filesKept(), 0u);
    }
}

TEST_F(Web, EscapeEndsADownloadAtOnceAndQuietly) {
    server.answers["/silent"] = {.isSilent = true};
    bool seen = false;
    // The server stays silent, so Escape is what ends the call. No alert is expected, and none
    // would be answered here.
    whenAsked([&] {
        pass(0.1);
        seen = Window::first().isVisible();
        key(KeyChar::Escape);
    });
    EXPECT_FALSE(DownloadURL(server.address("/silent"), file, true, true));
    EXPECT_TRUE(seen);
    EXPECT_EQ(filesKept(), 0u);
}

// Searches depth first and skips a hidden view with all that is in it, so a button of a hidden
// panel isn't taken. An empty View means that none was found.
View shownButton(View in, Code command) {
    if (!in.isVisible()) return {};
    if (Control(in).command() == command) return in;
    for (const View view : in.subviews())
        if (const View found = shownButton(view, command); found.exists()) return found;
    return {};
}

// Whoever has made a document would learn who opens it, and when.
TEST_F(Web, WhatADocumentNamesIsFetchedAfterOneQuestion) {
    const fs::path cutouts = folder / "cutouts.xml";
    const char* const names[] = {"a.png", "b.png"};
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        ChooseTool(ToolMode::Cutout);
        for (const char* name : names) {
            const fs::path local = folder / name;
            // The cutouts are placed from local files first, so that the program itself writes the
            // file whose names are then changed.
            ASSERT_EQ(replaceFile(local, picture()), NoError);
            server.answers[std::string("/") + name] = {.body = picture()};
            CutoutSettings settings;
            settings.fileName = Zuv::TextFromPath(local);
            const CutoutSource source = LoadCutoutSource(settings, nullptr, false);
            CutoutPanel()->settings.installSource(settings.fileName, source, settings.sourceInfo);
            CutoutPanel()->apply();
            click(::Testing::onWorkspace(*app.frontDocumentView(), name[0] == 'a' ? 200 : 300, 300));
        }
        CFloatingCutoutImp& placed = *PlacedCutouts(*room);
        ASSERT_EQ(placed.cutoutCount(), 2);
        placed.exportCutoutsFile(cutouts, false);
        std::string xml = contentsOf(cutouts);
        for (const char* name : names) {
            const std::string local = "<string>" + std::string(name);
            const std::string onWeb = Zuv::WideToUtf8(server.address(std::string("/") + name));
            // Comes to an end because the whole address now stands where the bare name was, and
            // the old text no longer matches.
            for (std::size_t at; (at = xml.find(local)) != xml.npos;)
                xml.replace(at, local.size(), "<string>" + onWeb);
        }
        ASSERT_EQ(replaceFile(cutouts, xml), NoError);

        // The refusal has to come first: once the files are fetched, fetch() needs no consent for
        // them. It leaves 0 requests and 2 cutouts; the agreement brings 2 requests and 4 cutouts.
        for (const bool agrees : {false, true}) {
            // Answers one question per import, though the file names two addresses.
            whenAsked([&] { EXPECT_TRUE(answer(agrees ? 1 : 2)); });
            placed.importCutoutsFile(cutouts);
            EXPECT_EQ(server.requests, agrees ? 2 : 0);
            EXPECT_EQ(placed.cutoutCount(), agrees ? 4 : 2);
        }

        // Nor does a tool keep what the user hasn't agreed to: each start would fetch it.
        const auto kept = [](const std::wstring& address) {
            TexturePanel()->settings.texture.filename = address;
            TexturePanel()->settings.save();
            KeepSettings();
            return GlobalSettingsStore().getPath(L"Texture", L"Filename", {});
        };
        // Nobody has agreed to c.png, whereas a.png was agreed to with the import above.
        EXPECT_EQ(kept(server.address("/c.png")), L"");
        EXPECT_EQ(kept(server.address("/a.png")), server.address("/a.png"));
        // Left in the panel for the store at the end of the run, which is checked below.
        TexturePanel()->settings.texture.filename = server.address("/c.png");
        room->setModified(false);
    });
    EXPECT_EQ(GlobalSettingsStore().getPath(L"Texture", L"Filename", {}), L"") << "stored at the very end";
}

TEST_F(Web, WhoeverChoosesAStyleAgainIsAskedAgain) {
    server.answers["/wood.png"] = {.body = picture()};
    runProgram([&] {
        const auto library = Zuv::MakeHandle<StyleLib>(L"*");
        TsvStyle& style = *library->addCategory(nullptr, L"Woods")->addStyle(L"Oak");
        ChooseTool(ToolMode::Brush);
        EnableTexture(true);
        TextureSettings& texture = TexturePanel()->settings.texture;
        texture.type = TextureSettings::Image;
        texture.filename = server.address("/wood.png");
        // The style keeps the web address and the panel is emptied next, so the image can come
        // only from applying the style.
        SaveToolsWithoutPictures(style);
        texture.filename.clear();
        // If the agreement came first, the file would be here and the second round would bring no
        // question.
        for (const bool agrees : {false, true}) {
            int questions = 0;
            whenAsked([&] { questions += answer(agrees ? 1 : 2); });
            ApplyChosenStyle(style);
            EXPECT_EQ(questions, 1);
            EXPECT_EQ(bool(TexturePanel()->image()), agrees);
        }
        ResetAllTools();
    });
}

// A picture with many cutouts from a server that is gone.
TEST_F(Web, WhatADocumentCantHaveIsTriedOnceAndToldAtTheEnd) {
    server.answers["/here.png"] = {.body = "picture"};
    server.answers["/silent"] = {.isSilent = true};
    FetchedFiles& files = app.lasting<FetchedFiles>();
    // Agrees beforehand, so that no question mixes with the alerts.
    const auto fetches = [&](const char* path) {
        app.lasting<WebConsent>().agree(server.address(path));
        return files.fetch(server.address(path), file);
    };
    {
        // Outlives the inner block, because the alert comes when FetchingMany goes at its end.
        const AlertReader alert;
        {
            const FetchingMany pictures;
            // The second "/a.png" is found among the failures and not asked for: with "/here.png"
            // that makes 3 requests.
            for (const char* gone : {"/a.png", "/b.png", "/a.png"}) EXPECT_FALSE(fetches(gone));
            EXPECT_TRUE(fetches("/here.png"));
            EXPECT_EQ(alert.said, L"");
        }
        for (const wchar_t* said : {L"2 files", L"/a.png", L"/b.png"})
            EXPECT_NE(alert.said.find(said), std::wstring::npos) << Zuv::WideToUtf8(alert.said);
        EXPECT_EQ(server.requests, 3);
    }
    // A new round has forgotten that "/b.png" failed, so below it is the Escape that keeps it from
    // being asked for.
    const FetchingMany pictures;
    whenAsked([] { key(KeyChar::Escape); });
    EXPECT_FALSE(fetches("/silent"));
    const int soFar = server.requests;
    EXPECT_FALSE(fetches("/b.png"));
    EXPECT_EQ(server.requests, soFar) << "Escape ends them all";
}

TEST_F(Web, TheAnswerForAHostHoldsForAllDocumentsOfAScriptsRun) {
    WebConsent& consent = app.lasting<WebConsent>();
    const auto allows = [&](const std::wstring& address) {
        consent.announce({address});  // each by a document of its own
        return consent.allows(address);
    };
    const auto refuse = [] { EXPECT_TRUE(answer(2)); };
    {
        // While this lives, the refusal for the host also covers the second address; afterwards
        // the same host is asked about again.
        const WebConsent::KeepsAnswers run;
        whenAsked(refuse);
        EXPECT_FALSE(allows(L"http://example.org/a"));
        EXPECT_FALSE(allows(L"http://example.org/b")) << "without a question";
    }
    whenAsked(refuse);
    EXPECT_FALSE(allows(L"http://example.org/c"));
}

// Each of many pictures may want something from a server that is gone.
TEST_F(Web, AScriptTriesWhatItCantHaveOnce) {
    // The server has no answer for it and says 404.
    const std::wstring address = server.address("/gone.png");
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        // With consent given beforehand, whenAsked is left for the script's file dialog.
        app.lasting<WebConsent>().agree(address);
        StyleLib& library = *app.lasting<StyleLibraries>().create(folder / "papers.xml");
        ChooseTool(ToolMode::Fill);
        EnableTexture(true);
        TexturePanel()->settings.texture.type = TextureSettings::Image;
        TexturePanel()->settings.texture.filename = address;
        SaveToolsWithoutPictures(*library.addCategory(nullptr, L"All")->addStyle(L"Wood"));
        // From here on the style alone carries the address.
        ResetAllTools();
        const fs::path script = folder / "script.txt";
        // Two lines apply the same style, yet one request is expected: the second finds the
        // failure.
        ASSERT_EQ(replaceFile(script, "applystyle papers All Wood\napplystyle papers All Wood"), NoError);
        // The report comes when the script is through, so the reader waits from before the start.
        const AlertReader report;
        whenAsked([&] { EXPECT_TRUE(answer({script})); });
        RunScriptCommand();
        EXPECT_EQ(server.requests, 1);
        EXPECT_NE(report.said.find(L"404"), std::wstring::npos) << Zuv::WideToUtf8(report.said);
        EXPECT_TRUE(CloseStyleLibrary(&library)) << "or the next start misses it";
        room->setModified(false);
    });
}

TEST_F(Web, TexturesGrainsBrushesAndCutoutsComeFromAnAddress) {
    // The space may be asked for as it is or as %20; both get the picture.
    server.answers["/wood picture.png"] = server.answers["/wood%20picture.png"] = {.body = picture()};
    std::wstring address = server.address("/wood picture.png");
    runProgram([&] {
        // Finds the button by its command, then types the address into the window it opens. The
        // address is taken by reference, so a later change counts here.
        const auto fetchBy = [&](Window window, Code command) {
            const View button = shownButton(window.contentView(), command);
            ASSERT_TRUE(button.exists());
            whenAsked([&] {
                type(address);
                key(KeyChar::Return);
            });
            click(button);
        };
        EnableTexture(true);
        TexturePanel()->settings.texture.type = TextureSettings::Image;
        TexturePanel()->apply();
        fetchBy(app.lasting<ColourTexture>().window(), "TxUr"_code);
        EXPECT_EQ(TexturePanel()->settings.texture.filename, address);
        EXPECT_TRUE(TexturePanel()->image());

        EnableGrain(true);
        GrainPanel()->settings.grain.type = GrainSettings::Raster;
        GrainPanel()->apply();
        fetchBy(app.lasting<GrainFade>().window(), "GrUr"_code);
        EXPECT_EQ(GrainPanel()->settings.grain.filename, address);
        EXPECT_TRUE(GrainPanel()->image());

        ChooseTool(ToolMode::Brush);
        BrushPanel()->settings.brush.type = ImageBrush;
        BrushPanel()->apply();
        fetchBy(app.lasting<CToolbarContainer>().window(), "BrUr"_code);
        EXPECT_EQ(BrushPanel()->settings.brush.filename, address);
        EXPECT_TRUE(BrushPanel()->settings.brush.image);

        ChooseTool(ToolMode::Cutout, true);
        fetchBy(app.lasting<AdvancedSettings>().window(), "mUrl"_code);
        EXPECT_EQ(CutoutPanel()->settings.imageSettings.fileName, address);
        EXPECT_TRUE(CutoutPanel()->image());
        // All four tools share one download, for the address is the same.
        EXPECT_EQ(server.requests, 1);

        // In the clouds, a slash can belong to a name.
        server.answers["/o/wood%2Fred%20oak.png"] = {.body = picture()};
        address = server.address("/o/wood%2Fred%20oak.png");
        fetchBy(app.lasting<AdvancedSettings>().window(), "mUrl"_code);
        // %20 becomes a space but %2F stays, since a plain slash would part the name into folder
        // and file.
        EXPECT_EQ(CutoutPanel()->settings.imageSettings.fileName, server.address("/o/wood%2Fred oak.png"));
    });
}

TEST_F(Web, AFileAddressOfAStyleIsReadAsAPath) {
    const fs::path here = folder / "a b.png";
    ASSERT_EQ(replaceFile(here, picture()), NoError);
    // The space needs no %20 here, and the server isn't asked.
    EXPECT_TRUE(RasterImport(ImportPurpose::Texture).load(L"file://" + Zuv::TextFromPath(here)));
    EXPECT_EQ(server.requests, 0);
}

// ---- The model warehouse

class Warehouse final : public ModelWarehouse {
public:
    // Takes the place of the base class, whose browseModal() finds nothing.
    explicit Warehouse(fs::path itsModel) : model(std::move(itsModel)) { install(); }
    bool isThere() override { return true; }
    fs::path browseModal() override { return model; }

    fs::path model;
};

TEST_F(Web, AModelFromTheWarehouseGoesWhereTheUserSaysAndNothingIsLost) {
    // Must come before a Warehouse is made, which installs itself.
    EXPECT_EQ(BrowseModelWarehouse(), L"");  // without one

    const fs::path model = folder / "house.skp", old = folder / "old.skp";
    Warehouse warehouse(model);
    // Two answers are needed: the place for the save dialog, and Replace when a file is there
    // already.
    const auto saveAs = [](const fs::path& place) {
        const AlertReader replacing;
        whenAsked([place] { EXPECT_TRUE(answer({place})); });
        return BrowseModelWarehouse();
    };
    ASSERT_EQ(replaceFile(model, "model"), NoError);
    // The dialog is cancelled, and the fetched model stays where it is.
    whenAsked([] { EXPECT_TRUE(answer(2)); });
    EXPECT_EQ(BrowseModelWarehouse(), L"");
    EXPECT_EQ(contentsOf(model), "model");

    ASSERT_EQ(replaceFile(old, "old"), NoError);
    EXPECT_EQ(saveAs(old), Zuv::TextFromPath(old));
    EXPECT_EQ(contentsOf(old), "model");
    EXPECT_FALSE(fs::exists(model));

    // moveFile() stops at once here; copying and then deleting would lose the file.
    warehouse.model = old;  // the same place again
    EXPECT_EQ(saveAs(old), Zuv::TextFromPath(old));
    EXPECT_EQ(contentsOf(old), "model");

    // This file was never written, so reading it fails before anything is replaced.
    warehouse.model = folder / "gone.skp";
    const AlertReader alert;
    whenAsked([&] { EXPECT_TRUE(answer({folder / "new.skp"})); });
    EXPECT_EQ(BrowseModelWarehouse(), L"");
    EXPECT_NE(alert.said.find(L"couldn’t be saved"), std::wstring::npos);
    EXPECT_EQ(contentsOf(old), "model");
}

}  // namespace
