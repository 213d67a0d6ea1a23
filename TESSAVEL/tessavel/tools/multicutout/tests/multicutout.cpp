/*
 * Drives the tool with simulated clicks, drags and keys, and checks what then stands in the
 * document. Most tests run inside withTwo, which opens a room, places two texts and chooses the
 * tool. They change the panel's record directly, so they must call apply before the next gesture
 * for the tool to learn of it. Cutouts beyond those already there are the copies, and tests that
 * repeat a gesture undo it first so that each round begins alike. Two tests need no gestures: one
 * computes the steps of a grid, the other loads settings from a style.
 */
#include <gtest/gtest.h>

#include <thread>

#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/multicutout/setmulticutout.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/multicutout/cutoutpositions.h"
#include "tvlmain/multicutout/cutoutsources.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/testing/samepicture.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

using S = MultiCutoutSettings;

// The helpers reach the document through room, which is set only while withTwo runs its callback,
// so they can't be used outside it.
class ManyCutouts : public testing::Test, protected ::Testing::Session {
protected:
    // The user, in a room on whose floor two texts stand.
    void withTwo(const std::function<void()>& user) {
        setWorkspaceSize(1280, 800);
        runProgram([&] {
            room = ::Testing::openRoom({.width = 640, .height = 480});
            ChooseTool(ToolMode::Cutout);
            SetCutoutKind(true);
            CSetCutout& texts = CutoutPanel()->settings;
            texts.textSettings.size = 300;
            for (const auto& [text, x] : {std::pair{L"One", 0.4}, {L"Two", 0.5}}) {
                // The text has to be applied before the click, which places whatever the cutout
                // tool holds by then.
                texts.setText(text);
                CutoutPanel()->apply();
                click(at(x, 0.65));
            }
            // Later counts such as 2 + count rest on this.
            ASSERT_EQ(placed().cutoutCount(), 2);
            ChooseTool(ToolMode::MultiCutout);
            user();
            // A failed ASSERT in the callback only leaves the callback, so the document is let go
            // of here in that case too.
            room = nullptr;
        });
    }
    CFloatingCutoutImp& placed() const { return *PlacedCutouts(*room); }
    S& settings() const { return MultiCutoutPanel()->settings.record; }
    void apply() const { MultiCutoutPanel()->apply(); }
    // Has the tool place copies of the first text, with plain settings.
    void copyFirst() const {
        // Deselecting first leaves the first text as the only one to copy. The record is reset but
        // not applied; the caller does that after its own changes.
        placed().deselectAll();
        cutouts()[0]->setSelected(true);
        settings() = {};
    }
    // x and y are fractions of the picture: at(0.5, 0.65) is pixel (320, 312) of the 640 by 480
    // room, turned into a point of the workspace.
    Point at(double x, double y) const {
        return ::Testing::onWorkspace(*app.frontDocumentView(), room->width() * x, room->height() * y);
    }
    // In the order in which the root visits them. The tests take the first for the text "One" and
    // the last for the newest copy.
    std::vector<CFloatingCutoutItemImp*> cutouts() const {
        std::vector<CFloatingCutoutItemImp*> all;
        placed().root().forEachCutout([&](CFloatingCutoutItem& item) { all.push_back(PlacedItem(&item)); });
        return all;
    }

    Zuv::Handle<MacVumoDocument> room;
};

TEST_F(ManyCutouts, ADragPlacesThemInARowOrAGridAndOneUndoTakesThemBack) {
    withTwo([&] {
        copyFirst();
        // Both modes use repeatX = 3. A line then has 3 cutouts, and a grid 3 times the 2 of
        // repeatY, which is left at its default.
        const struct { int mode, count; } cases[] = {{S::Line, 3}, {S::Grid, 6}};
        for (const auto& [mode, count] : cases) {
            SCOPED_TRACE(mode);
            settings().mode = mode;
            settings().repeatX = 3;
            settings().group = settings().newGroup = true;
            settings().targetGroup = L"Row";
            apply();
            drag(at(0.3, 0.55), at(0.6, 0.65));
            ASSERT_EQ(placed().cutoutCount(), 2 + count);
            // The same name is expected in both rounds, the second of which begins after the first
            // was undone.
            CutoutGroup* const row = placed().root().childGroupNamed(L"Row 1");
            ASSERT_TRUE(row);
            EXPECT_EQ(int(row->cutouts().size()), count);
            EXPECT_TRUE(cutouts()[0]->isSelected()) << "the next drag takes the same one";
            // A single undo has to take back the whole row or grid, as the count of 2 shows.
            key(U'z', CommandKey);
            EXPECT_EQ(placed().cutoutCount(), 2);
        }
    });
}

TEST_F(ManyCutouts, ARowBeginsWhereControlIsLetGo) {
    withTwo([&] {
        copyFirst();
        settings().mode = S::Line;
        apply();
        for (const std::uint32_t control : {ControlKey, CommandKey}) {
            SCOPED_TRACE(control);
            // The press at 0.25 and the move to 0.35 come before the key is let go, so neither may
            // be where the row begins. The next move, to 0.45, is the first without the key.
            press(at(0.25, 0.6));
            moveTo(at(0.35, 0.6), control);
            moveTo(at(0.45, 0.62));
            moveTo(at(0.6, 0.65));
            release(at(0.6, 0.65));
            ASSERT_EQ(placed().cutoutCount(), 4);
            // The limit is 0.38 * 640, about 243 pixels. The press was at 160 and so would fail.
            // The two texts, clicked at 256 and 320, lie beyond it, which is why the loop needn't
            // leave them out.
            for (const auto* cutout : cutouts())
                EXPECT_GT(room->projection()->worldToPixel(cutout->data().frame.origin).x,
                          0.38 * room->width());
            key(U'z', CommandKey);
        }
    });
}

TEST_F(ManyCutouts, StandOnTheSurfaceOnWhichShiftWasLetGo) {
    withTwo([&] {
        copyFirst();
        settings().mode = S::Single;
        apply();
        press(at(0.3, 0.85));
        moveTo(at(0.3, 0.8), ShiftKey);
        // Shift is no longer held here, so the cutout leaves the floor where the press was and
        // follows the pointer up to a wall.
        moveTo(at(0.3, 0.3));
        release(at(0.3, 0.3));
        ASSERT_EQ(placed().cutoutCount(), 3);
        const Zuv::Point<3> there = cutouts().back()->data().frame.origin;
        // The walls are taken to lie in the planes x = 0 and y = 0, so on either of them one
        // coordinate is near zero, whichever wall was hit. The height then rules out the floor.
        EXPECT_LT(std::min(std::abs(there.x), std::abs(there.y)), 10) << "a wall";
        EXPECT_GT(there.z, 100);
    });
}

TEST_F(ManyCutouts, CopiesCastAShadowWhenTheirCutoutDoesNow) {
    withTwo([&] {
        copyFirst();
        apply();
        // With both values tried, a fixed default can't pass.
        for (const bool casts : {true, false}) {
            moveTo(at(0.3, 0.85));  // shows it
            // The shadow changes after the move has already shown a copy. The click must therefore
            // look at the cutout again instead of placing what was prepared.
            for (auto* cutout : cutouts()) cutout->setCastsShadow(casts);
            click(at(0.3, 0.85));
            ASSERT_EQ(placed().cutoutCount(), 3);
            for (const auto* cutout : cutouts()) EXPECT_EQ(cutout->castsShadow(), casts);
            key(U'z', CommandKey);
        }
    });
}

TEST_F(ManyCutouts, CopiesAreAsTheirCutoutIsNow) {
    withTwo([&] {
        copyFirst();
        apply();
        click(at(0.3, 0.6));
        cutouts()[0]->settings.size = 600;
        click(at(0.7, 0.6));
        ASSERT_EQ(placed().cutoutCount(), 4);
        // The sizes are 600 for the original, 300 for the copy made before the change, 600 for the
        // one made after it, and 300 for the second text, so two match.
        EXPECT_EQ(std::ranges::count(cutouts(), 600, [](const auto* c) { return c->settings.size; }), 2);

        settings().managerType = S::OfGroup;  // whose name wasn't entered yet
        apply();
        bool told = false;
        // Has to be set up before the click, during which the question comes. Answering it sets
        // told, so the test fails if the tool stays silent.
        whenAsked([&] { told = answer(1); });
        click(at(0.3, 0.7));
        EXPECT_TRUE(told);
    });
}

TEST_F(ManyCutouts, LocksKeepThemToWhatTheDragBeganOn) {
    withTwo([&] {
        copyFirst();
        settings().mode = S::Line;
        apply();
        SetLocks(PlaneLock);
        drag(at(0.3, 0.85), at(0.3, 0.4));  // from the floor to the wall
        // Cleared before the checks, because a failed ASSERT returns at once and would leave the
        // lock on.
        ClearLocks();
        ASSERT_EQ(placed().cutoutCount(), 4);
        for (const auto* cutout : cutouts()) {
            // Origins above 0.6 * 480 = 288 pixels are left out. The others, the two texts among
            // them, have to be visible.
            if (room->projection()->worldToPixel(cutout->data().frame.origin).y < 0.6 * room->height())
                continue;  // far away, where the drag ended
            // One pixel with some coverage is enough. The buffer holds one row of the picture and
            // is used again for each.
            bool isSeen = false;
            std::vector<Alpha> row(std::size_t(room->width()));
            for (int y = 0; y < room->height(); ++y) {
                cutout->data().coverage()->readRow(0, y, row);
                isSeen |= std::ranges::any_of(row, [](Alpha alpha) { return alpha > 0; });
            }
            EXPECT_TRUE(isSeen);
        }
    });
}

// Where the drag began, the nearest of them stands.
TEST_F(ManyCutouts, LocksLetEachOfThemShowAlsoWhenItIsDrawnAgain) {
    withTwo([&] {
        ChooseTool(ToolMode::Cutout);
        SetCutoutKind(false);
        CSetCutout& pictures = CutoutPanel()->settings;
        constexpr int side = 50;
        // A plain red picture of 50 by 50 pixels. Its hook point, {25, 50, 0}, is the middle of
        // the edge at y = 50.
        pictures.installSource(L"board",
                               {Zuv::MakeHandle<RasterTexture>(Zuv::MakeHandle<MipMap>(
                                    std::vector<RgbPixel>(side * side, RgbPixel{200, 0, 0}),
                                    std::vector<std::uint8_t>(), false, side, side, false)),
                                {}},
                               {});
        pictures.imageSettings.size = 900;
        pictures.imageSettings.hookPoint = {side / 2.0, side, 0};
        CutoutPanel()->apply();
        click(at(0.5, 0.8));
        const Zuv::Handle<CFloatingCutoutItemImp> board = cutouts().back();
        ChooseTool(ToolMode::MultiCutout);
        placed().deselectAll();
        board->setSelected(true);
        settings() = {};
        settings().mode = S::Grid;
        apply();
        // The board stays the one that is copied though it is hidden: four copies are still
        // expected.
        board->setVisible(false);
        placed().invalidateAllCutouts();
        SetLocks(PlaneLock);
        drag(at(0.5, 0.66), at(0.55, 0.9));
        ClearLocks();
        // Three stand there already, the two texts and the board. A grid with default numbers adds
        // 2 * 2. The new ones come last, so they are at indices 3 to 6.
        ASSERT_EQ(placed().cutoutCount(), 3 + 4);
        for (int i = 3; i < 3 + 4; ++i) {
            const Zuv::Handle<CFloatingCutoutItemImp> cutout = cutouts()[std::size_t(i)];
            EXPECT_TRUE(HasPixels(cutout->data().coverage().get())) << i;
            const auto again =
                RenderCutoutAgain(cutout, cutout->settings, cutout->data().frame, *app.frontDocumentView());
            // If the same item came back, the comparison below would compare a picture with itself
            // and prove nothing.
            ASSERT_NE(again, cutout);
            EXPECT_TRUE(SamePixels(cutout->data().coverage().get(), again->data().coverage().get())) << i;
        }
    });
}

// Not with those of the cutout that they are copies of.
TEST_F(ManyCutouts, TheyAreDrawnAgainWithTheUsersTools) {
    withTwo([&] {
        copyFirst();
        settings().mode = S::Single;
        settings().overrideColour = true;
        apply();
        // The texts were placed without grain. The copy gets it from the user's tools, and drawing
        // it again gives the same pixels only if those tools are used again.
        EnableGrain();
        click(at(0.3, 0.6));
        ASSERT_EQ(placed().cutoutCount(), 3);
        const Zuv::Handle<CFloatingCutoutItemImp> copy = cutouts().back();
        // Copies the bitmap itself, so that there is something to compare with whatever becomes of
        // the cutout's data.
        const AlphaBitmap before = *copy->data().coverage();
        const auto again =
            RenderCutoutAgain(copy, copy->settings, copy->data().frame, *app.frontDocumentView());
        ASSERT_NE(again, copy);
        EXPECT_TRUE(SamePixels(&before, again->data().coverage().get()));
    });
}

// Floors tilt a little, each pixel another way. A drag may also go up to something that stands on them.
TEST(GridOfCutouts, GoesAlongTheWorldsAxesOnLevelGround) {
    // Four along one axis have 3 gaps and three along the other have 2. The drag spans 1500 in y
    // and 3000 in x, so the steps are 1500 / 3 = 500 and 3000 / 2 = 1500. Both are expected to be
    // positive although the drag runs towards smaller x and y: they lead from its end back to the
    // anchor.
    S grid;
    grid.mode = S::Grid;
    grid.repeatX = 4;
    grid.repeatY = 3;
    const Zuv::Point<3> anchor{1000, 2000, 0};
    for (const double height : {0.0, 0.01, 700.0})
        for (const double tilt : {0.0, 1e-9, 1e-5, 5e-3})
            for (const double towards : {0.0, 1.0, 4.0}) {
                SCOPED_TRACE(testing::Message() << height << ' ' << tilt << ' ' << towards);
                // Points down, leaning by tilt in the direction of the angle towards, in radians.
                // Even the tiniest lean has a direction, which must not turn the grid away from
                // the axes.
                const Zuv::Vector<3> normal{tilt * std::cos(towards), tilt * std::sin(towards), -1};
                const auto steps = GridStepsOf(grid, anchor, {-2000, 500, height}, normal.unit());
                ASSERT_TRUE(steps);
                const auto& [column, row] = *steps;
                // Only x and y are compared, as the end of the drag may be 700 above the ground.
                // The allowance of 30 leaves room for the tilt.
                EXPECT_LT((Zuv::Vector<2>{column.x, column.y} - Zuv::Vector<2>{0, 500}).length(), 30);
                EXPECT_LT((Zuv::Vector<2>{row.x, row.y} - Zuv::Vector<2>{1500, 0}).length(), 30);
            }
}

// Presses Escape when half is done.
struct Impatient final : ProgressDisplay {
    Impatient() { SetProgressDisplay(this); }
    ~Impatient() override { SetProgressDisplay(nullptr); }
    void begin(const std::wstring&) override {}
    void show(int percent) override {
        // The exchange runs only from 50 percent on. So 30 returns and leaves pressed false, 50
        // sets it and presses the key, and 70 finds it set and returns.
        if (percent < 50 || std::exchange(pressed, true)) return;
        keyAhead(KeyChar::Escape);
        std::this_thread::sleep_for(std::chrono::milliseconds(250));  // the program looks now and then
    }
    void end() override {}
    bool pressed = false;
};

TEST_F(ManyCutouts, EscapeAsksWhetherToGoOn) {
    withTwo([&] {
        settings().mode = S::Grid;
        settings().repeatX = settings().repeatY = 3;
        apply();
        for (const bool goesOn : {true, false}) {
            SCOPED_TRACE(goesOn);
            int questions = 0;
            // Made anew in each round, so pressed starts as false and the display is unset again
            // at the round's end.
            const Impatient user;
            whenAsked([&] {
                ++questions;
                answer(goesOn ? 1 : 2);
            });
            drag(at(0.3, 0.55), at(0.6, 0.65));
            EXPECT_EQ(questions, 1);
            // Without the two texts. Going on gives all 9; stopping keeps those placed so far, at
            // least one but fewer than 9, and one undo removes them too.
            const int count = placed().cutoutCount() - 2, all = 3 * 3;
            EXPECT_GT(count, 0);
            EXPECT_EQ(count == all, goesOn);
            key(U'z', CommandKey);
            EXPECT_EQ(placed().cutoutCount(), 2);
        }
    });
}

// A browser with one library, which has a text and a brush.
struct OneLibrary final : StyleBrowser {
    // Members are initialised before this body runs, so the library exists by the time the browser
    // is installed.
    OneLibrary() { install(); }
    std::vector<StyleLib*> openLibraries() override { return {library.get()}; }
    const Zuv::Handle<StyleLib> library = Zuv::MakeHandle<StyleLib>(L"Trees");
};

// What windows are told of the toolbox.
struct Told final : ToolboxWatcher {
    void toolboxChanged() override { tools.insert(Toolbox().toolMode); }
    // One wrong colour makes this false for good, even if the right one follows.
    void showColour(RgbPixel colour) override { isMine &= colour == RgbPixel{1, 2, 3}; }
    std::set<ToolMode> tools;
    bool isMine = true;
};

TEST_F(ManyCutouts, StylesAreScatteredAndTheUsersToolsStayAsTheyWere) {
    withTwo([&] {
        const OneLibrary browser;
        StyleCat* const category = browser.library->addCategory(nullptr, L"Wood");
        ChooseTool(ToolMode::Cutout);
        CSetCutout& texts = CutoutPanel()->settings;
        for (const auto& [name, stands] : {std::pair{L"Oak", true}, {L"Elm", false}}) {
            texts.setText(name);
            texts.textSettings.frontal = texts.textSettings.vertical = stands;
            // Saves the tools as they are at this moment, so the text and its stance must be set
            // before it.
            SettingsStore(category->addStyle(name)).saveTools();
        }
        // The style is saved with the brush chosen, which makes it one that isn't for cutouts.
        ChooseTool(ToolMode::Brush);
        SettingsStore(category->addStyle(L"Moss")).saveTools();
        SetRecolourColour({1, 2, 3});
        // Differs from the text of either style, so a leftover of theirs in the user's settings
        // would be noticed.
        texts.setText(L"Mine");
        ChooseTool(ToolMode::MultiCutout);
        settings().source = S::Library;
        settings().library = L"Trees";
        settings().category = L"Wood";
        settings().mode = S::Single;
        apply();
        // Sorted by name, although Oak was added first. Moss is missing because it holds a brush.
        EXPECT_EQ(NamesOfCutoutStyles(L"Trees", L"Wood"), (std::vector<std::wstring>{L"Elm", L"Oak"}));

        // Created only now, so that the tool changes above aren't recorded.
        const Told told;
        moveTo(at(0.3, 0.6));
        EXPECT_EQ(texts.textSettings.text, L"Mine") << "hovering shows another one";
        click(at(0.3, 0.6));
        click(at(0.6, 0.6));
        ASSERT_EQ(placed().cutoutCount(), 4);
        std::set<std::wstring> scattered;
        for (const auto* cutout : cutouts()) scattered.insert(cutout->settings.text);
        // Two clicks have to bring both styles, so the second may not repeat the first.
        EXPECT_EQ(scattered, (std::set<std::wstring>{L"One", L"Two", L"Oak", L"Elm"}));
        EXPECT_EQ(texts.textSettings.text, L"Mine");
        EXPECT_EQ(Toolbox().toolMode, ToolMode::MultiCutout);
        EXPECT_EQ(told.tools, std::set{ToolMode::MultiCutout})
            << "windows don't follow the tools of the styles";
        EXPECT_TRUE(told.isMine) << "nor their colours";
        EXPECT_EQ(settings().library, L"Trees");

        settings().mode = S::Line;
        settings().repeatX = 2;
        apply();
        drag(at(0.3, 0.75), at(0.6, 0.85));
        // Of each cutout on the floor, the stance in its settings is paired with whether its
        // frame's v axis really points up or down. Oak should give {true, true} and Elm {false,
        // false}; a style placed in the wrong way would add a mixed pair.
        std::set<std::pair<bool, bool>> onFloor;  // stands as its style says, and as it is
        for (const auto* cutout : cutouts())
            if (const SurfaceFrame& frame = cutout->data().frame; std::abs(frame.normal.z) > 0.5)
                onFloor.emplace(cutout->settings.vertical, std::abs(frame.v.z) > 0.5);
        EXPECT_EQ(onFloor, (std::set<std::pair<bool, bool>>{{false, false}, {true, true}}));
    });
}

// What a style or the preferences say goes through the limits that the controls have.
TEST_F(ManyCutouts, SettingsFromStylesKeepTheirLimits) {
    const auto library = Zuv::MakeHandle<StyleLib>(L"L");
    TsvStyle* const style = library->addCategory(nullptr, L"c")->addStyle(L"s");
    const SettingsStore store(style);
    const wchar_t* const section = L"MultiCutout";
    store.putInt(section, L"Source", 5);
    store.putInt(section, L"RepeatX", 0);
    store.putInt(section, L"RepeatY", 1 << 30);
    store.putString(section, L"Category", L"Wood");
    store.putString(section, L"Style", L"Oak");
    store.putInt(section, L"BlurDistance", 3);
    S loaded;
    // Set beforehand to show that the stored 5, which is out of range, leaves the present source
    // alone. The repeats are brought into range instead: 0 becomes 2, and 1 << 30 becomes 100.
    loaded.source = S::Library;
    LoadMultiCutoutSettings(store, loaded);
    EXPECT_EQ(loaded.source, S::Library);
    EXPECT_EQ(loaded.repeatX, 2);
    EXPECT_EQ(loaded.repeatY, 100);
    // The joined names are empty only if both are, so this checks that the category and the style
    // were dropped.
    EXPECT_EQ(loaded.category + loaded.style, L"") << "there is no library";
    EXPECT_EQ(loaded.blurDistance, 8) << "not in use";
}

}  // namespace
