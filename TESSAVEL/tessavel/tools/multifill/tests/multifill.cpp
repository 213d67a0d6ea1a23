/*
 * Tests a run of a whole style category by one click of the multi-fill tool, and what the run
 * leaves behind. The tests open the library that the fixture has written, put styles and commands
 * into a category, choose it and click into the picture. They then read the composite colours, the
 * layers and the toolbox, since fills, strokes, layer commands and tool settings all pass through
 * the same global panels. Two tests stop short of painting: one asks why a category can't be
 * applied, the other loads the tool's settings from styles of different versions.
 */
#include "tvlmain/multifill/multifill.h"

#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/filter/setfilter.h"
#include "tessavel/tools/multifill/tests/multifilltool.h"
#include "tvlmain/multifill/runflags.h"
#include "tvlmain/styles/settingsstore.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// Keeps the last colour that the toolbox announced, so a test can tell what a watcher was left
// with after the run.
struct ColourShown final : ToolboxWatcher {
    void showColour(RgbPixel now) override { colour = now; }
    RgbPixel colour;
};

TEST_F(MultiFillTool, OneClickAppliesTheCategoryAndOneUndoTakesItBack) {
    runProgram([&] {
        openLibrary();
        const auto room = ::Testing::openRoom();
        const VumoView& view = *app.frontDocumentView();
        addStyle(L"Walls", L"1 ground", Fill, Red);
        addCommand(L"Walls", L"2 layer", 5);
        // The first stroke names a picture half as wide and high as this one, so its points are
        // doubled when it is painted: y 10 becomes 20 and the right end moves from x 300 to 600.
        // That is why the line is looked for at (300, 21). The second stroke names no size.
        addStyle(L"Walls", L"3 line", Brush, Green)
            .setStrokes(
                L"Stroke",
                {{{{10, 10, 1, 0}, {10, 10, 1, 0}, {300, 10, 1, 0}}, room->width() / 2, room->height() / 2},
                 {{{100, 100, 1, 0}}, 0, 0}});
        // addStyle read the keys before the strokes were set, so they are read again.
        category(L"Walls").findChild(L"3 line")->readStyleKeys();
        addStyle(L"Other", L"all blue", Fill, Blue);
        const std::size_t layers = room->layers.size();

        // These odd values are the user's own settings. The run changes brush and filter for its
        // styles, and the checks below look for the same numbers again.
        SetBrushSize(BrushPanel()->settings, 33);
        BrushPanel()->settings.brush.bristles = 77;  // of another kind of brush: no style holds it now
        FilterPanel()->settings.filter.levels = 9;
        choose(L"Walls");
        // Taken after choose, so the tool in it is already the multi-fill tool.
        const ToolboxState before = Toolbox();
        const ColourShown shown;
        clickMiddle(view);

        EXPECT_EQ(room->compositeColourAt(5, 300), (RgbaPixel{255, 0, 0, 255}));
        EXPECT_GT(room->compositeColourAt(300, 21).green, 200) << "the line spans the larger picture";
        // The one layer more comes from command 5.
        EXPECT_EQ(room->layers.size(), layers + 1);
        EXPECT_EQ(Toolbox().toolMode, ToolMode::MultiFill);
        EXPECT_EQ(Toolbox().recolourColour, before.recolourColour);
        EXPECT_EQ(shown.colour, before.recolourColour);
        EXPECT_EQ(BrushPanel()->settings.brush.size, 33);
        EXPECT_EQ(BrushPanel()->settings.brush.bristles, 77);
        EXPECT_EQ(FilterPanel()->settings.filter.levels, 9);

        // Fill, new layer and line must all go with a single undo, and nothing may be left to undo
        // after it.
        key('z', CommandKey);
        EXPECT_EQ(room->compositeColourAt(5, 300), (RgbaPixel{255, 255, 255, 255}));
        EXPECT_EQ(room->layers.size(), layers);
        EXPECT_FALSE(room->paintingState.canUndo());
    });
}

TEST_F(MultiFillTool, ACategoryThatHoldsItsOwnMultiFillEnds) {
    runProgram([&] {
        openLibrary();
        const auto room = ::Testing::openRoom();
        addStyle(L"Loop", L"a", Fill, Red);
        // This style is itself a multi-fill of the category it stands in. The run has to end
        // instead of entering the category again, and the red of the first style has to remain.
        TsvStyle& again = addStyle(L"Loop", L"b", L"2009,0,1,0,0,0", Blue);
        again.setString(L"MultiFill\\Library", L"Fills");
        again.setString(L"MultiFill\\Category", L"Loop");
        // The stroke carries the picture's own size, so its point is used unscaled.
        again.setStrokes(L"Stroke", {{{{50, 50, 1, 0}}, room->width(), room->height()}});
        again.readStyleKeys();
        choose(L"Loop");
        clickMiddle(*app.frontDocumentView());
        EXPECT_EQ(room->compositeColourAt(5, 300), (RgbaPixel{255, 0, 0, 255}));
    });
}

TEST_F(MultiFillTool, ToolsEndWithTheLastStyleIfWanted) {
    runProgram([&] {
        openLibrary();
        const auto room = ::Testing::openRoom();
        addStyle(L"C", L"a", Fill, Green);
        addStyle(L"C", L"b", Brush, Blue);  // only sets up the brush
        choose(L"C");
        // The options are set after choose, which picks the tool, the library and the category.
        MultiFillPanel()->settings.setOption(&MultiFillSettings::selectLast, true);
        MultiFillPanel()->settings.setOption(&MultiFillSettings::suspendDrawing, true);
        clickMiddle(*app.frontDocumentView());
        EXPECT_EQ(room->compositeColourAt(5, 300), (RgbaPixel{0, 255, 0, 255}));
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Brush);
        // The last style's blue is 0xFF0000 in the style and comes out as {0, 0, 255}.
        EXPECT_EQ(Toolbox().recolourColour, (RgbPixel{0, 0, 255}));
        // The flag is global, so a run that left it set would affect whatever is drawn next.
        EXPECT_FALSE(MultiFillSuspendDrawing);
    });
}

TEST_F(MultiFillTool, SaysWhyNothingCanBeApplied) {
    runProgram([&] {
        openLibrary();
        const auto room = ::Testing::openRoom();
        addStyle(L"Set up", L"brush", Brush, Red);
        ChooseTool(ToolMode::MultiFill);
        const auto problemOf = [](const wchar_t* libraryName, const wchar_t* path) {
            return MultiFillList({.library = libraryName, .category = path}).problem;
        };
        // The category exists, but its one style is a brush without strokes, which paints nothing.
        EXPECT_EQ(problemOf(L"Fills", L"Set up"), MultiFillList::NothingToApply);
        EXPECT_EQ(problemOf(L"Fills", L"Gone"), MultiFillList::NoCategory);
        // Only the case of the first letter differs from the name the fixture gave the library,
        // and still no library is to be found.
        EXPECT_EQ(problemOf(L"fills", L""), MultiFillList::NoLibrary);

        // No category is chosen here, so the click has to bring up a question instead of painting.
        MultiFillPanel()->settings.setLibrary(library);
        bool wasAsked = false;
        // Set up before the click, because the question comes while the click is being handled.
        whenAsked([&] { wasAsked = answer(1); });
        clickMiddle(*app.frontDocumentView());
        EXPECT_TRUE(wasAsked);
        EXPECT_FALSE(room->paintingState.canUndo());
    });
}

TEST_F(MultiFillTool, StylesLoadAsTheirVersionHasThem) {
    runProgram([&] {
        openLibrary();
        // The options count from a later version on: version 2 ignores both although they are
        // stored as 1, version 4 takes them. In the third row the library is empty, and then the
        // stored category "C" is to be dropped as well.
        const struct {
            int version;
            const wchar_t *library, *category;
            bool options;
        } cases[] = {{2, L"Fills", L"C", false}, {4, L"Fills", L"C", true}, {4, L"", L"C", true}};
        addStyle(L"C", L"a", Fill, Red);
        for (const auto& c : cases) {
            // The row's index gives the name, so the styles are v0, v1 and v2. This needs c to be
            // a reference into cases.
            TsvStyle& style = addStyle(L"V", (L"v" + std::to_wstring(&c - cases)).c_str(), Fill, Red);
            // Replaces the version 4 that addStyle has set.
            style.setVersion(c.version);
            style.setString(L"MultiFill\\Library", c.library);
            style.setString(L"MultiFill\\Category", c.category);
            style.setInt(L"MultiFill\\SuspendDrawing", 1);
            style.setInt(L"MultiFill\\SelectLast", 1);
            CSetMultiFill& settings = MultiFillPanel()->settings;
            // load reads from the global store, so the store stands on the style just for this
            // call and is put back before anything else reads it.
            GlobalSettingsStore() = SettingsStore(&style);
            settings.load();
            GlobalSettingsStore() = SettingsStore();
            EXPECT_EQ(settings.fill.library, c.library);
            EXPECT_EQ(settings.fill.category, *c.library ? c.category : L"");
            EXPECT_EQ(settings.fill.suspendDrawing, c.options);
            EXPECT_EQ(settings.fill.selectLast, c.options);
        }
    });
}

}  // namespace
