/*
 * Checks where the palettes, toolbars and document windows stand in workspaces of several sizes,
 * and that they show the present state of the document. Most tests run the program, resize the
 * workspace, send menu commands and then compare window frames, often by testing that no two
 * windows cover each other. Others dock palettes, restart the program or read pixels back from the
 * workspace. The size of the workspace and the places of palettes can outlast a run, so tests put
 * back the size they change, and undock what they docked.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <map>

#include "platform/input.h"
#include "platform/program.h"
#include "platform/testing/driver.h"
#include "platform/workspace.h"
#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/layers/layermanager.h"
#include "tessavel/materials/materialswindow.h"
#include "tessavel/navigator/navigator.h"
#include "tessavel/palettes.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/toolbarcontainer2.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolboxwindows.h"
#include "toolkit/tabwindows.h"
#include "tvlmain/compositing/currentlayer.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/stereo/stereopair.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/widestring.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class ShownPalettes : public testing::Test, protected ::Testing::Session {
protected:
    // Loads a sample picture into the settings of the cutout panel and applies them, so that the
    // two clicks that follow each place a cutout of it. The tool has to be chosen and the settings
    // applied before the first click.
    static void placeCutouts(Point first, Point second) {
        ChooseTool(ToolMode::Cutout);
        CSetCutout& settings = CutoutPanel()->settings;
        CutoutSettings picture;
        picture.fileName =
            Zuv::TextFromPath(std::filesystem::path(TEST_DATA) / "../../../samples/screenshots/channels.png");
        const CutoutSource source = LoadCutoutSource(picture, nullptr, false);
        settings.installSource(picture.fileName, source, picture.sourceInfo);
        settings.imageSettings.size = 300;
        CutoutPanel()->apply();
        click(first);
        click(second);
    }
    // Collects the frames of the visible windows other than overlays, then checks that each ends
    // within the right and bottom edges of the workspace and that no two overlap. The left and top
    // edges are not checked.
    static void expectAllApart() {
        constexpr int border = 4;  // of a toolbar that just has room
        const Bounds all = Workspace::bounds();
        std::vector<std::pair<std::wstring, Bounds>> shown;
        for (Window window = Window::first(); window; window = window.next())
            if (window.isVisible() && window.windowClass() != WindowClass::Overlay)
                shown.emplace_back(window.title(), window.bounds(WindowPart::Structure));
        for (const auto& [name, frame] : shown) {
            EXPECT_LE(frame.right, all.right) << Zuv::WideToUtf8(name);
            EXPECT_LE(frame.bottom, all.bottom) << Zuv::WideToUtf8(name);
            // Each pair is tested once, in the order of the titles, so a window is not held
            // against itself, nor against another of the same title. Side by side, an overlap of 4
            // is allowed: a frame ending at 804 passes beside one starting at 800, one ending at
            // 805 does not. One above the other, none is allowed.
            for (const auto& [other, taken] : shown)
                EXPECT_TRUE(name >= other || frame.right <= taken.left + border ||
                            taken.right <= frame.left + border || frame.bottom <= taken.top ||
                            taken.bottom <= frame.top)
                    << Zuv::WideToUtf8(name) << " covers " << Zuv::WideToUtf8(other);
        }
    }
};

TEST_F(ShownPalettes, SnapToDocuments) {
    runProgram([&] {
        const auto document = ::Testing::openRoom();
        const Window picture = document->views()[0]->window();
        picture.setBounds(WindowPart::Structure, {300, 60, 800, 500});
        auto& layers = TheApp().lasting<LayerManager>();
        layers.show();
        const Bounds bar = layers.window().bounds(WindowPart::TitleBar);
        const Point from{bar.left + 60.0, bar.top + 8.0};
        // Aims the corner of the title bar at 805, 64, which is 5 to the right of the document's
        // edge at 800 and 4 below its top at 60. The palette has to jump the rest of the way, to
        // 801 and 60.
        drag(from, {from.x + 805 - bar.left, from.y + 64 - bar.top});
        const Bounds place = layers.window().bounds(WindowPart::Structure);
        EXPECT_EQ(place.left, 801);
        EXPECT_EQ(place.top, 60);
        // Pictures are saved only when the environment names a folder for them; the checks don't
        // depend on it.
        if (const char* folder = std::getenv("PICTURES"))
            savePicture(std::filesystem::path(folder) / "program.png");
    });
}

TEST_F(ShownPalettes, SettingsBesideEachOtherLeaveTheToolboxFree) {
    setWorkspaceSize(1280, 800);
    runProgram([&] {
        ShowAdvancedSettings();
        ShowGrainFade();
        ShowColourTexture();
        EXPECT_GE(TheApp().lasting<ColourTexture>().window().bounds(WindowPart::Structure).left,
                  TheApp().lasting<CWndToolbox>().window().bounds(WindowPart::Structure).right);
    });
    // Puts back the size that other tests here return to as well.
    setWorkspaceSize(1200, 800);
}

TEST_F(ShownPalettes, SettingsGrowUpwardsOnlyAsLongAsTheyMust) {
    runProgram([&] {
        ChooseTool(ToolMode::Brush);
        ShowAdvancedSettings();
        const Window window = TheApp().lasting<AdvancedSettings>().window();
        // Measures anew at each call, since the window moves and grows between the checks.
        const auto frame = [&] { return window.bounds(WindowPart::Structure); };
        const Bounds content = window.bounds(WindowPart::Content);
        // Moves the window down by what is left between its frame and the bottom of the usable
        // area. With a frame ending at 700 and an area ending at 780, the content moves down by
        // 80. The settings can then grow only upwards.
        window.move(content.left, content.top + Workspace::usableBounds().bottom - frame().bottom);
        const Bounds low = frame();
        ChooseEffect(EffectType::Construct);
        EXPECT_LT(frame().top, low.top);
        ChooseTool(ToolMode::Brush);
        // The whole frame has to match, so the window must not only shrink again but also return
        // to the bottom.
        EXPECT_EQ(frame(), low);
    });
}

TEST_F(ShownPalettes, SettingsOfGrainsShowWithToolsThatUseThem) {
    runProgram([&] {
        ChooseTool(ToolMode::Brush);
        EnableGrain(true);
        const Window window = TheApp().lasting<GrainFade>().window();
        const auto height = [&] { return window.bounds(WindowPart::Content).height(); };
        const int whole = height();
        // Picking a colour is a passing state, so the settings must not jump for it, while the
        // change to the Pan tool below does make them smaller.
        ToggleColourPick();
        EXPECT_EQ(height(), whole) << "for the moment";
        // Ends the picking first, so that the lower height afterwards comes from the chosen tool
        // alone.
        ToggleColourPick();
        ChooseTool(ToolMode::Pan);
        EXPECT_LT(height(), whole);
    });
}

TEST(DockedPalettes, OfColoursAndGrainsAloneComeBackAfterARestartUnlessTheyWereClosed) {
    // Makes runProgram callable from outside. Each Start below is a temporary that is gone at the
    // end of its statement, so one session ends before the next begins, and what the next one
    // shows must have been kept from the last.
    struct Start : ::Testing::Session {
        using Session::runProgram;
    };
    Start().runProgram([] {
        ShowColourTexture();
        ShowGrainFade();
        TabWindows::current()->dock(TheApp().lasting<GrainFade>().window(),
                                    TheApp().lasting<ColourTexture>().window());
        // Docked palettes share one window and only one of them may be in front, so it is enough
        // that either is visible.
        EXPECT_TRUE(IsColourTextureVisible() || IsGrainFadeVisible());
    });
    Start().runProgram([] {
        EXPECT_TRUE(IsColourTextureVisible() || IsGrainFadeVisible());
        // The window that shows may belong to the other palette of the pair, so it is looked up
        // before it is closed. Closing it has to hide both.
        TabWindows::shownWindow(TheApp().lasting<ColourTexture>().window()).close();
    });
    Start().runProgram([] {
        EXPECT_FALSE(IsColourTextureVisible() || IsGrainFadeVisible());
        // Undocks them so that later tests don't start with a docked pair.
        TabWindows::current()->undockAll();
    });
}

TEST_F(ShownPalettes, LookAlikeWhenTheyAreDocked) {
    runProgram([] {
        ChooseTool(ToolMode::Brush);
        EnableGrain(true);
        ShowColourTexture();
        ShowGrainFade();  // where others left them, one may lie over the other
        const Window grain = TheApp().lasting<GrainFade>().window();
        // The same view is looked at before and after docking, wherever it is by then.
        const View panel = grain.contentView().subviews().front();
        const auto shown = [&] {
            settle();
            // Worked out at each call, because docking moves the panel to another place in the
            // workspace.
            const Point corner = panel.convert(Point{}, Coordinates::View, Coordinates::Workspace);
            std::vector<double> reds;
            for (int y = 0; y < panel.bounds().height; y++)
                for (int x = 0; x < 80; x++)  // its names
                    reds.push_back(Workspace::colourAt({corner.x + x, corner.y + y}).red());
            return reds;
        };
        const auto before = shown();
        TabWindows::current()->dock(grain, TheApp().lasting<ColourTexture>().window());
        // Compared as a truth value, so that a failure doesn't print thousands of numbers.
        EXPECT_TRUE(shown() == before);
        TabWindows::current()->undockAll();
    });
}

// One that is printed at the start opens before them.
TEST_F(ShownPalettes, LeaveTheTitlesOfOpenDocumentsFree) {
    // Opened before the program runs, so the palettes come up when the document's window is
    // already there.
    const auto document = ::Testing::openRoom();
    runProgram([&] {
        const Window picture = document->views()[0]->window();
        const auto isFree = [&] {
            const Bounds title = picture.bounds(WindowPart::TitleBar);
            // Asks which window lies at a point inside the title bar. Any other window there means
            // that the title is covered.
            return Window::at({title.left + 30.0, title.top + 8.0}) == picture;
        };
        EXPECT_TRUE(isFree());
        picture.move(20, 60);
        // Proves that the place is a covered one, without which the check after the command would
        // say nothing.
        EXPECT_FALSE(isFree());
        ASSERT_TRUE(chooseFromMenuBar("frnt"_code));
        EXPECT_TRUE(isFree());
    });
}

TEST_F(ShownPalettes, OpenBesideEachOther) {
    runProgram([&] {
        // Each size runs twice, first with the materials placed as new and then as the run before
        // left them.
        const struct {
            int width, height;
            bool materialsAreNew;
        } cases[] = {{1600, 1000, true}, {1600, 1000, false}, {1280, 770, true}, {1280, 770, false}};
        for (const auto& [width, height, materialsAreNew] : cases) {
            resizeWorkspace(width, height);
            ASSERT_TRUE(chooseFromMenuBar("rPal"_code));
            ASSERT_TRUE(chooseFromMenuBar("cmOn"_code));
            if (materialsAreNew) TheApp().lasting<CWndMatInfo>().place();  // as when it first opens
            ASSERT_TRUE(chooseFromMenuBar("mtOn"_code));
            ASSERT_TRUE(chooseFromMenuBar("sNav"_code));
            if (const char* folder = std::getenv("PICTURES"))
                savePicture(std::filesystem::path(folder) / (std::to_string(width) + ".png"));
            expectAllApart();
        }
    });
}

TEST_F(ShownPalettes, BrushDynamicsLeaveTheSettingsOfLocksFree) {
    runProgram([&] {
        // The second height leaves less room for the same palettes, which still have to stay
        // apart.
        for (const int height : {1000, 770}) {
            resizeWorkspace(1600, height);
            for (const Code command : {"rPal"_code, "sLse"_code, "sDyn"_code})
                ASSERT_TRUE(chooseFromMenuBar(command));
            expectAllApart();
        }
    });
}

TEST_F(ShownPalettes, NewPicturesOpenBesideTheListOfCutouts) {
    runProgram([&] {
        resizeWorkspace(1900, 1000);
        ASSERT_TRUE(chooseFromMenuBar("rPal"_code));
        // The list has to be open before the document, because the test is about where a new
        // picture goes when the list is already there.
        ASSERT_TRUE(chooseFromMenuBar("cmOn"_code));
        const auto document = ::Testing::openRoom();
        expectAllApart();
        document->closeWindows();
    });
}

TEST_F(ShownPalettes, ColoursStayWhereTheyAreBesideClosedToolOptions) {
    runProgram([&] {
        resizeWorkspace(1600, 900);
        ASSERT_TRUE(chooseFromMenuBar("rPal"_code));
        const Window colours = TheApp().lasting<CToolbarContainer2>().window();
        const Bounds before = colours.bounds(WindowPart::Structure);
        ASSERT_TRUE(chooseFromMenuBar("sTop"_code));
        // The new right edge lies 40 to the left of the palette's own. If that was at 1600, the
        // workspace is now 1560 wide and the palette has to move by exactly 40 and keep its size.
        resizeWorkspace(before.right - 40, 900);
        EXPECT_EQ(colours.bounds(WindowPart::Structure), before.offset(-40, 0)) << "whole";
        // The same command as above, sent a second time to turn the tool options back, after which
        // all windows must again have room.
        ASSERT_TRUE(chooseFromMenuBar("sTop"_code));
        expectAllApart();
    });
}

TEST_F(ShownPalettes, DockedToolSettingsAreCalledAfterTheTool) {
    runProgram([&] {
        resizeWorkspace(1900, 1000);
        ASSERT_TRUE(chooseFromMenuBar("rPal"_code));
        ChooseTool(ToolMode::Brush);
        ShowAdvancedSettings();
        ASSERT_TRUE(chooseFromMenuBar("cmOn"_code));
        const Window settings = TheApp().lasting<AdvancedSettings>().window();
        TabWindows::current()->dock(settings, TheApp().lasting<CutoutManager>().window());
        // After docking, the tabs belong to whichever window shows for the group, so they are
        // looked for there and not in the settings' own window.
        const Control tabs(TabWindows::shownWindow(settings).findControl({program().signature, 100}));
        // The first tab is that of the settings and must bear the name of the tool in the user's
        // language.
        EXPECT_EQ(tabs.tabTitle(1), Zuv::MessageText(FindTool(ToolMode::Brush)->name));
        if (const char* folder = std::getenv("PICTURES"))
            savePicture(std::filesystem::path(folder) / "docked.png");
        expectAllApart();
        TabWindows::current()->undockAll();
    });
}

// Where both don't fit beside each other.
TEST_F(ShownPalettes, ToolbarsStandOneBelowTheOther) {
    runProgram([&] {
        // Both widths go through the same steps, so each round closes its document and hides the
        // settings before the next one starts.
        for (const int width : {1200, 960}) {
            resizeWorkspace(width, 800);
            ASSERT_TRUE(chooseFromMenuBar("rPal"_code));
            const auto document = ::Testing::openRoom();
            const Window picture = document->views()[0]->window();
            if (const char* folder = std::getenv("PICTURES"))
                savePicture(std::filesystem::path(folder) / (std::to_string(width) + ".png"));
            expectAllApart();
            const Bounds place = picture.bounds(WindowPart::Structure);
            ASSERT_TRUE(chooseFromMenuBar("frnt"_code));
            // The title was already free, so the command has no reason to move the picture.
            EXPECT_EQ(picture.bounds(WindowPart::Structure), place);
            document->closeWindows();
            ShowAdvancedSettings();
            if (const char* folder = std::getenv("PICTURES"))
                savePicture(std::filesystem::path(folder) / (std::to_string(width) + "s.png"));
            expectAllApart();
            TheApp().lasting<AdvancedSettings>().hide();
        }
    });
}

TEST_F(ShownPalettes, StayApartInANarrowerWorkspaceAndComeBackInAWiderOne) {
    // Maps the titles of the visible draggable windows to their frames, so that two arrangements
    // can be compared as a whole. A window that appears or vanishes makes them differ too.
    const auto places = [] {
        std::map<std::wstring, Bounds> all;
        for (Window window = Window::first(); window; window = window.next())
            if (window.isVisible() && DraggableWindow::of(window))
                all[window.title()] = window.bounds(WindowPart::Structure);
        return all;
    };
    runProgram([&] {
        const struct {
            int width, less;
        } changes[] = {{1600, 1380}, {1600, 960}, {1280, 960}};  // at 1280 the toolbar reaches the right edge
        for (const auto [width, less] : changes) {
            resizeWorkspace(width, 900);
            // The grain settings have to be visible first, or the check that the command hides
            // them would prove nothing.
            if (!IsGrainFadeVisible()) ToggleGrainFade();
            ASSERT_TRUE(chooseFromMenuBar("rPal"_code));
            EXPECT_FALSE(IsGrainFadeVisible());
            const auto document = ::Testing::openRoom();
            const auto wide = places();
            resizeWorkspace(less, 900);
            expectAllApart();
            const Zuv::IntExtent shown = document->views()[0]->visibleRect();
            // The visible bounds include both ends, hence the 1: columns 0 to 319 are 320.
            EXPECT_GE(shown.max.x - shown.min.x + 1, document->width()) << "a new picture stays whole";
            resizeWorkspace(width, 900);
            expectAllApart();
            // Going narrower and wider again must lead back to the very same frames, not just to
            // an arrangement without overlaps.
            EXPECT_TRUE(places() == wide);
            document->closeWindows();
        }
    });
    // The session has to end before the workspace gets narrower. Its places are then those of the
    // wide workspace, and the next start has to fit them into 960.
    endSession();
    resizeWorkspace(960, 900);
    struct NextStart : ::Testing::Session {
        using Session::runProgram;
    };
    NextStart().runProgram([&] {  // with the places of the wide one
        expectAllApart();
    });
    resizeWorkspace(1200, 800);
}

TEST_F(ShownPalettes, ToolSettingsComeBackInAWiderWorkspace) {
    runProgram([&] {
        const struct { int width, less; } changes[] = {{1600, 1380}, {1390, 1000}, {1280, 960}};
        for (const auto [width, less] : changes) {
            resizeWorkspace(width, 900);
            ASSERT_TRUE(chooseFromMenuBar("rPal"_code));
            ShowAdvancedSettings();
            const Window settings = TheApp().lasting<AdvancedSettings>().window();
            const Bounds before = settings.bounds(WindowPart::Structure);
            // The settings may move or shrink here. Only their frame after the way back is
            // compared.
            resizeWorkspace(less, 900);
            resizeWorkspace(width, 900);
            EXPECT_EQ(settings.bounds(WindowPart::Structure), before) << "from " << less;
            TheApp().lasting<AdvancedSettings>().hide();
        }
    });
    setWorkspaceSize(1200, 800);
}

TEST_F(ShownPalettes, OfCutoutsAndMaterialsStayBesideTheLayersInEachWorkspace) {
    runProgram([&] {
        resizeWorkspace(1300, 900);
        ASSERT_TRUE(chooseFromMenuBar("rPal"_code));
        app.lasting<CutoutManager>().show();
        app.lasting<CWndMatInfo>().show();
        // Measures from the right edge of the workspace: a palette ending at 1290 of 1300 has a
        // distance of 10, and at a width of 1580 it has to end at 1570.
        const auto fromRight = [] {
            std::vector<int> distances;
            for (const Window window :
                 {TheApp().lasting<LayerManager>().window(), TheApp().lasting<CutoutManager>().window(),
                  TheApp().lasting<CWndMatInfo>().window()})
                distances.push_back(Workspace::bounds().right - window.bounds(WindowPart::Structure).right);
            return distances;
        };
        const std::vector<int> before = fromRight();
        // Wider, narrower and then the first width again, all against the distances measured at
        // the start.
        for (const int width : {1580, 1150, 1300}) {
            resizeWorkspace(width, 900);
            EXPECT_EQ(fromRight(), before) << width;
        }
    });
    resizeWorkspace(1200, 800);
}

TEST_F(ShownPalettes, TheButtonOfToolSettingsTellsWhetherTheyShow) {
    // Looks the button up by its name at each call; a value other than 0 means lit.
    const auto isLit = [] { return Control(named(L"Tool settings")).value() != 0; };
    runProgram([&] {
        ChooseTool(ToolMode::Brush);
        ShowAdvancedSettings();
        EXPECT_TRUE(isLit());
        ASSERT_TRUE(chooseFromMenuBar("rPal"_code));
        EXPECT_FALSE(isLit());
        ShowAdvancedSettings();
        // Saved while the settings show, so that restoring has to bring them back after they were
        // hidden, and light the button with them.
        SavePaletteStates();
        app.lasting<AdvancedSettings>().hide();
        RestorePalettes();
        EXPECT_TRUE(isLit());
        ASSERT_TRUE(chooseFromMenuBar("rPal"_code));
    });
}

TEST_F(ShownPalettes, TheKeyboardGoesThroughTheLayers) {
    runProgram([&] {
        const auto document = ::Testing::openRoom();
        auto& layers = TheApp().lasting<LayerManager>();
        layers.show();
        const Window window = layers.window();
        while (Window::userFocus() != window) key(KeyChar::F1 + 5, CommandKey);
        std::string order;
        // Six controls take the focus in turn, and the seventh step shows that the round closes at
        // the first one, 2.
        for (int i = 0; i < 7; i++) {
            order += std::to_string(window.focus().controlId().id) + ' ';
            key(KeyChar::Tab);
        }
        EXPECT_EQ(order, "2 1 0 17 18 23 2 ") << "from above, the list in the middle, and round again";
    });
}

// What shows in each window, by its title.
std::map<std::wstring, std::vector<std::uint8_t>> windowsAsShown() {
    // Until the overview and all else that waits for rest is drawn, which takes longer on a busy machine.
    Image all;
    std::vector<std::uint8_t> pixels, before;
    // Takes a picture every 0.3 seconds until two in a row are equal, but at least two, because
    // the first has nothing to be compared with. It gives up waiting after 20 pictures, about 6
    // seconds.
    for (int i = 0; i < 20 && (i < 2 || pixels != before); ++i) {
        pass(0.3);
        all = screen();
        before = std::exchange(pixels, all.pixels(PixelForm::Rgb));
    }
    std::map<std::wstring, std::vector<std::uint8_t>> shown;
    for (Window window = Window::first(); window; window = window.next()) {
        if (!window.isVisible() || window.windowClass() == WindowClass::Overlay) continue;
        const Bounds frame = window.bounds(WindowPart::Content);
        // Rows below the workspace are left out, as are columns to the right of it further down,
        // since the picture has no pixels for them.
        for (int y = frame.top; y < std::min(frame.bottom, all.height()); ++y) {
            // Three bytes to a pixel: in a picture 1280 wide, row 2 begins at byte 3 * 2 * 1280 =
            // 7680.
            const auto row = pixels.begin() + 3 * std::ptrdiff_t(y) * all.width();
            // Appends, so windows that share a title end up in one entry, one after the other from
            // the front.
            shown[window.title()].insert(shown[window.title()].end(), row + 3 * std::ptrdiff_t(frame.left),
                                         row + 3 * std::ptrdiff_t(std::min(frame.right, all.width())));
        }
    }
    return shown;
}

TEST_F(ShownPalettes, ShowADocumentAsItIsWhateverHasChangedIt) {
    setWorkspaceSize(1280, 800);
    runProgram([&] {
        const auto room = ::Testing::openRoom({.width = 320, .height = 240});
        PaintingState& state = room->paintingState;
        VumoView& view = *room->views()[0];
        // Takes a place as fractions of the document, so 0.5, 0.8 is the middle of its width and
        // four fifths down.
        const auto at = [&](double x, double y) {
            return ::Testing::onWorkspace(view, room->width() * x, room->height() * y);
        };
        const auto inRow = [](NSSList& list, int row, double x) {
            const Rect place = list.rowRect(row);
            return View::convert({x, place.y + place.height / 2}, list.listView(), {});
        };
        const auto choose = [&](Code command) {
            send(Event(Events::CommandProcess).set(Params::Command, {.id = command}), view.window());
        };
        LayerListControl& layers = TheApp().lasting<LayerManager>().list();
        CutoutListControl& cutouts = TheApp().lasting<CutoutManager>().list();
        constexpr double eye = 12;

        // Each step works on what the ones before it left: undo needs the fill, hiding and
        // deleting need the placed cutouts, and the new name needs the material. They can't be
        // reordered or left out singly.
        const struct {
            const char* what;
            std::function<void()> change;
        } steps[] = {
            {"a fill", [&] { ChooseTool(ToolMode::Fill), click(at(0.5, 0.8)); }},
            {"undone", [&] { choose("undo"_code); }},
            {"done again", [&] { choose("redo"_code); }},
            {"cutouts", [&] { placeCutouts(at(0.3, 0.8), at(0.7, 0.8)); }},
            {"one hidden", [&] { click(inRow(cutouts, 1, eye)); }},
            {"one deleted", [&] { TheCutoutManager().deleteSelected(); }},
            {"that undone", [&] { choose("undo"_code); }},
            {"both merged",
             [&] {
                 PlacedCutouts(*room)->markAll();
                 DoDocumentOperation(state, DocumentOperation::MergeCutouts, false);
             }},
            {"a layer more", [&] { AppendNewLayer(*room); }},
            {"a layer doubled", [&] { layers.selectItem(1, true), layers.doCommand("lDup"_code); }},
            {"a layer hidden", [&] { click(inRow(layers, 2, eye)); }},
            {"a layer deleted", [&] { layers.doCommand("lDel"_code); }},
            {"a material",
             [&] {
                 room->createMaterial(L"Brick", {200, 60, 40}, true, false);
             }},
            {"its name",
             [&] {
                 room->setMaterial(1, L"Clay", {90, 60, 200});
             }},
            {"a stereo pair",
             [&] { CaptureStereoPair(*room, StereoSettings::TwoLayers, Zuv::Angle::fromDegrees(1), 1e8); }},
            {"a larger canvas",
             [&] { DoDocumentOperation(state, DocumentOperation::ExtendCanvas, CanvasMargins{.left = 64}); }},
            {"all in one", [&] { DoDocumentOperation(state, DocumentOperation::Bake); }},
            {"as it was made", [&] { room->revert(); }},
        };
        view.window().setBounds(WindowPart::Structure, {80, 80, 740, 600});
        ShowNavigator();
        ShowCutoutManager();
        TheApp().lasting<LayerManager>().show();
        TheApp().lasting<CWndMatInfo>().show();
        for (const auto& step : steps) {
            SCOPED_TRACE(step.what);
            step.change();
            // Takes the pointer to the corner of the workspace, so that nothing is drawn
            // differently for lying under it.
            moveTo({1, 1});
            // What the windows show after the change alone, when they have redrawn only what they
            // were told of.
            const auto then = windowsAsShown();
            // Now marks every layer and every tile as changed and announces it, so that everything
            // is drawn afresh. A window that then looks different had missed a part of the step's
            // change.
            for (DocumentLayer& layer : room->layers) layer.changed = true;
            for (int tile = 0; tile < room->tiles.tileCount(); ++tile) room->markTileDirty(tile);
            DocumentChanged(*room, Changed::Everything);
            for (const auto& [title, pixels] : windowsAsShown())
                EXPECT_TRUE(then.at(title) == pixels) << Zuv::WideToUtf8(title) << " showed something old";
        }
    });
    setWorkspaceSize(1200, 800);
}

}  // namespace
