#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/files.h"
#include "platform/imagefile.h"
#include "platform/testing/driver.h"
#include "tessavel/scripts/runscripts.h"
#include "tessavel/scripts/scriptfile.h"
#include "tessavel/stylebrowser/stylelibraries.h"
#include "tessavel/stylerecorder/stylerecorder.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/progress.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/styles/toolskept.h"

using namespace Platform;
using namespace Platform::Testing;
namespace fs = std::filesystem;

namespace {

TEST(ScriptLines, QuotesKeepWordsTogether) {
    const struct {
        const wchar_t* line;
        std::vector<std::wstring> words;
    } cases[] = {
        {L"  open\tmy.vmx ", {L"open", L"my.vmx"}},
        {L"open \"my room.vmx\"x 'b c\" d", {L"open", L"my room.vmx", L"x", L"b c", L"d"}},
        {L"open \"my room", {L"open", L"my room"}},
        {L"a \"\" b'c \"", {L"a", L"", L"b'c", L"\""}},
        {L" \t", {}},
    };
    for (const auto& c : cases) {
        ScriptState state;
        SplitScriptLine(state, c.line);
        EXPECT_EQ(state.words, c.words) << Platform::pathFromText(c.line);
    }
}

class Scripts : public testing::Test, protected ::Testing::Session {
protected:
    Scripts() { fs::create_directories(folder / "in" / "deep"); }
    ~Scripts() override { fs::remove_all(folder); }

    fs::path script(const std::string& lines, const char* name = "script.txt") {
        std::ofstream(folder / name) << lines;
        return folder / name;
    }
    ScriptState run(const std::string& lines) {
        ScriptState state;
        RunScriptFile(state, script(lines));
        return state;
    }
    // A white picture; its lower half is of the material "Wall".
    void makePicture(const fs::path& file) {
        const auto document = Zuv::MakeHandle<MacVumoDocument>();
        document->createNew(BlankParams(80, 40, NewDocumentParams::Plan));
        document->addMaterial(1, L"Wall", {1, 2, 3}, false);
        {
            TileBitmapAccess<std::uint16_t> pixels(document->baseMaterial);
            for (int y = 20; y < 40; ++y)
                for (int x = 0; x < 80; ++x) pixels.write(x, y, 1);
        }
        document->layers.clear();
        document->prepareForEditing();
        ::Testing::openInWindow(document);
        EXPECT_EQ(document->saveTo(file), 0);
        document->close();
    }
    // A library with fills in red and blue, and a brush.
    void makeStyles() {
        auto& libraries = app.lasting<StyleLibraries>();
        StyleLib& library = *libraries.create(folder / "paints.xml");
        StyleCat& category = *library.addCategory(library.addCategory(nullptr, L"Walls"), L"Plain colours");
        const ToolsKept tools;
        const std::tuple<const wchar_t*, ToolMode, RgbPixel> all[] = {{L"Red", ToolMode::Fill, {255, 0, 0}},
                                                                      {L"Blue", ToolMode::Fill, {0, 0, 255}},
                                                                      {L"Zap", ToolMode::Brush, {0, 255, 0}}};
        for (const auto& [name, tool, colour] : all) {
            ChooseTool(tool);
            SetRecolourColour(colour);
            TsvStyle& style = *category.addStyle(name);
            SaveToolsWithoutPictures(style);
        }
        ASSERT_TRUE(libraries.close(library));
    }
    RgbaPixel colourAt(int x, int y) { return app.frontDocumentView()->document().compositeColourAt(x, y); }

    const fs::path folder = fs::temp_directory_path() / "scripts";
};

constexpr RgbaPixel White{255, 255, 255, 255}, Red{255, 0, 0, 255}, Blue{0, 0, 255, 255};

TEST_F(Scripts, PaintExportAndSave) {
    runProgram([&] {
        makePicture(folder / "room.vmx");
        makeStyles();
        ChooseTool(ToolMode::Pen);
        SetRecolourColour({9, 9, 9});
        SetStyleRecording(true);
        run("OPEN room.vmx\nopenlibrary paints.xml\n# a note\n"
            "applystyle paints Walls \"plain colours\" blue\n");
        ASSERT_EQ(app.documents().size(), 1u);
        EXPECT_EQ(colourAt(0, 0), Blue);
        EXPECT_EQ(colourAt(79, 39), Blue);
        run("material W* paints Walls \"Plain colours\" Red\nmaterial Roof paints Walls \"Plain colours\" "
            "Red\n");
        EXPECT_EQ(colourAt(70, 10), Blue);
        EXPECT_EQ(colourAt(70, 30), Red);
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Pen);
        EXPECT_EQ(Toolbox().recolourColour, (RgbPixel{9, 9, 9}));
        EXPECT_EQ(Toolbox().lockMask, 0);
        EXPECT_TRUE(IsStyleRecording());

        EXPECT_FALSE(
            run("export out.JPG\nexport out.png\nexport out.psd\nexport out.odd\nsaveas 'new one.vmx'\n"
                "import out.png\nsave\nclose\ncloselibrary paints.xml")
                .stop);
        for (const char* made : {"out.JPG", "out.png", "out.psd", "new one.vmx"})
            EXPECT_TRUE(fs::exists(folder / made)) << made;
        EXPECT_FALSE(fs::exists(folder / "out.odd"));
        EXPECT_TRUE(app.documents().empty());
        run("open 'new one.vmx'");
        EXPECT_EQ(app.documents().front()->layers.size(), 2u);
    });
}

TEST_F(Scripts, WhatCantBeSavedStaysOpen) {
    runProgram([&] {
        makePicture(folder / "in" / "a.vmx");
        makePicture(folder / "in" / "deep" / "b.VMX");
        const auto paint = "rerender\n";
        const auto bad = script(std::string(paint) + "saveas missing/x.vmx\nclose\n");
        whenAsked([] { answer(1); });
        EXPECT_TRUE(RunScriptsOnFolder({bad}, folder / "in"));
        ASSERT_EQ(app.documents().size(), 1u) << "the second one isn't begun";
        EXPECT_TRUE(app.documents().front()->isModified());

        // Nor does it take the file of another document.
        run("open in/deep/b.VMX");
        whenAsked([] { answer(1); });
        EXPECT_TRUE(run("saveas in/a.vmx\nclose").stop);
        EXPECT_EQ(app.documents().size(), 2u);
        for (const auto& document : app.documents()) document->setModified(false);
    });
}

TEST_F(Scripts, WorkOnAllPicturesOfAFolder) {
    runProgram([&] {
        makePicture(folder / "in" / "a.vmx");
        makePicture(folder / "in" / "deep" / "b.VMX");
        fs::create_directory_symlink(folder / "in", folder / "in" / "deep" / "round");
        const std::vector<fs::path> scripts{script("import none.png\nrerender", "1.txt"),
                                            script("export seen.png\nsave\nclose", "2.txt")};
        EXPECT_FALSE(RunScriptsOnFolder(scripts, folder / "in"));
        EXPECT_TRUE(fs::exists(folder / "seen.png"));
        EXPECT_TRUE(app.documents().empty());

        whenAsked([] { answer(1); });
        fs::create_directory(folder / "empty");
        EXPECT_FALSE(RunScriptsOnFolder(scripts, folder / "empty"));

        fs::remove(folder / "seen.png");
        keyAhead(KeyChar::Escape);
        EXPECT_TRUE(RunScriptsOnFolder(scripts, folder / "in"));
        EXPECT_FALSE(fs::exists(folder / "seen.png"));
    });
}

}  // namespace
