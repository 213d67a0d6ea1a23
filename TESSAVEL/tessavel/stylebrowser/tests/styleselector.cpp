/*
 * Tests the style selector in the running program: it opens from a button, shows styles as icons
 * and gives the chosen one to the tool. The fixture starts the program with a copy of the sample
 * library and runs the test's body inside it. There openAnd() clicks a button and does the user's
 * part while the selector is open; the checks on the tools follow once it has closed.
 */
#include "tessavel/stylebrowser/styleselector.h"

#include <gtest/gtest.h>

#include "platform/program.h"
#include "platform/testing/driver.h"
#include "tessavel/stylebrowser/collectitems.h"
#include "tessavel/stylebrowser/selectormemory.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/grain/setgrain.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/messages.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class Selector : public testing::Test, protected ::Testing::Session {
protected:
    // The program with the library of its first start.
    void runWithStyles(std::function<void(StyleLib& library)> user) {
        namespace fs = std::filesystem;
        // A copy, so that nothing a test does to the styles can reach the sample. It overwrites
        // what an earlier run left.
        const fs::path file = fs::temp_directory_path() / "styles.xml";
        fs::copy_file(fs::path(TEST_DATA) / "../../../../samples/styles.xml", file,
                      fs::copy_options::overwrite_existing);
        SetPrefStyleLibraries({});
        SetPrefStyleSelectorLibraries(Zuv::MessageText(2051));
        runProgram([&] {
            StyleLib* const library = OpenStyleLibrary(file);
            // Leaves only this lambda when it fails, so the test's own part is skipped and the
            // program can still end.
            ASSERT_TRUE(library);
            TheApp().lasting<CToolbarContainer>().show();  // the other toolbar may stand over it
            user(*library);
        });
    }
    static View find(Window window, int id) { return window.findControl({program().signature, id}); }
    static Window selector() { return Window::userFocus(); }
    static Point in(Window window, double x, double y) {
        return View::convert({x, y}, window.contentView(), {});
    }
    static Point styleButton() { return in(TheApp().lasting<CToolbarContainer>().window(), 600, 17); }

    // Opens it under the button, and does something there while it is open.
    static void openAnd(Point button, std::function<void()> user) {
        // Without this a selector that didn't open would go unnoticed, as the checks in the user's
        // part would simply not run.
        bool wasOpen = false;
        whenAsked([&] {
            wasOpen = true;
            user();
        });
        click(button);
        settle();
        EXPECT_TRUE(wasOpen);
    }
    static bool isOpen() { return isAsking(); }

    // Cells are 50 wide, so the middle of icon 0 is at 25 and that of icon 1 at 75. Works only
    // while the selector has the focus.
    static Point icon(int index) {
        const View list = find(selector(), 11);
        return View::convert({25.0 + 50 * index, 25}, list, {});
    }
};

TEST_F(Selector, AtFirstEachToolFindsStyles) {
    runWithStyles([&](StyleLib& library) {
        SelectorMemory memory;
        memory.load();
        // A context is also the filter for its list, so the category remembered for it must exist
        // and hold at least one style that passes.
        for (const auto& [context, shown] : memory.contexts) {
            const StyleCat* const category = library.findCategory(shown.category);
            ASSERT_TRUE(category) << context;
            EXPECT_FALSE(CollectItems(*category, Listed::Styles, context).empty()) << context;
        }
    });
}

TEST_F(Selector, ADoubleClickGivesTheToolItsStyle) {
    runWithStyles([&](StyleLib&) {
        ChooseTool(ToolMode::Fill);
        // Kept to show that a style without a colour leaves the user's colour alone.
        const RgbPixel colour = Toolbox().recolourColour;
        openAnd(styleButton(), [] { click(icon(0), 2); });  // "Cover a material"
        EXPECT_FALSE(isOpen());
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Fill);
        EXPECT_EQ(Toolbox().lockMask, MaterialLock);
        EXPECT_EQ(Toolbox().recolourColour, colour);
    });
}

TEST_F(Selector, AClickElsewhereClosesItAndActsThere) {
    runWithStyles([&](StyleLib&) {
        const auto room = ::Testing::openRoom();
        const VumoView& view = *app.frontDocumentView();
        const PixelPoint wall{room->width() / 4, room->height() / 2};
        // The one click does two things: it closes the selector and still reaches the picture,
        // where it leaves something to undo.
        openAnd(styleButton(), [&] { click(::Testing::onWorkspace(view, wall.x, wall.y)); });
        EXPECT_FALSE(isOpen());
        EXPECT_TRUE(room->paintingState.canUndo()) << "the click paints";

        // The button that opened it is the exception: its click isn't passed on, or the selector
        // would open again at once.
        openAnd(styleButton(), [&] { click(styleButton()); });
        EXPECT_FALSE(isOpen()) << "its own button only closes it";
        openAnd(styleButton(), [] { key(KeyChar::Escape); });
        EXPECT_FALSE(isOpen());
    });
}

TEST_F(Selector, OfTextureAndGrainStylesOnlyThatPartIsUsed) {
    runWithStyles([&](StyleLib& library) {
        ChooseTool(ToolMode::Pen);
        EnableGrain(true);
        TsvStyle* const paper = library.findCategory(L"Paper")->findChild(L"Handmade");
        ASSERT_TRUE(paper);
        // Gives the grain style a colour as well, in memory only. Were the whole style used, the
        // colour would change and the test would fail.
        paper->availableFields |= ColourField;
        const std::uint32_t fields = paper->activeFields |= ColourField;
        const RgbPixel colour = Toolbox().recolourColour;
        openAnd(in(TheApp().lasting<GrainFade>().window(), 280, 14), [&] {
            EXPECT_FALSE(find(selector(), 5).isVisible());
            EXPECT_FALSE(find(selector(), 6).isVisible());
            click(icon(0), 2);
        });
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Pen);
        EXPECT_EQ(GrainPanel()->settings.grain.scale, 10);
        EXPECT_EQ(Toolbox().recolourColour, colour);
        // Narrowing the style to its grain must not stick: afterwards the style still has the
        // fields it had, the added colour among them.
        EXPECT_EQ(paper->activeFields, fields);
    });
}

}  // namespace
