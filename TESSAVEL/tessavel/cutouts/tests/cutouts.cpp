/*
 * These tests run the program itself and work it with clicks, keys, drags and menus, then check
 * the placed cutouts, the palette's rows, undo and the pixels of the picture. Each one goes
 * through withThree, which opens a room, places three cutouts, shows the palette and runs the body
 * while the program is running. A test that needs shadows must set light before that call. The
 * helpers look at the document in room, so a test that points room at another document moves them
 * all there. KeptPicture holds a picture to compare with after saving, reopening or casting
 * shadows again.
 */
#include <gtest/gtest.h>

#include "platform/input.h"
#include "platform/program.h"
#include "platform/safefile.h"
#include "platform/testing/driver.h"
#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/testing/shownview.h"
#include "tessavel/testing/waystopaint.h"
#include "tessavel/tools/construct/setconstruct.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tweak/cutouttweaker.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/pathtext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// The program with a room in which pictures stand, worked with mouse and keys.
class Cutouts : public testing::Test, protected ::Testing::Session {
protected:
    // The user, after three pictures were placed from left to right.
    void withThree(const std::function<void()>& user) {
        // A fixed workspace gives the clicks the same room on any screen.
        setWorkspaceSize(1280, 800);
        runProgram([&] {
            room = ::Testing::openRoom({.width = 640, .height = 480});
            ChooseTool(ToolMode::Cutout);
            CutoutSettings settings;
            settings.fileName = Zuv::TextFromPath(std::filesystem::path(TEST_DATA) /
                                                  "../../../../samples/screenshots/channels.png");
            const CutoutSource source = LoadCutoutSource(settings, nullptr, false);
            // Puts the picture straight into the tool's settings, so no file has to be chosen in a
            // dialog.
            CutoutPanel()->settings.installSource(settings.fileName, source, settings.sourceInfo);
            CutoutPanel()->settings.imageSettings.size = 300;
            CutoutPanel()->settings.imageSettings.shadows = light.has_value();
            // Set before the first click, so that the three are drawn with this light from the
            // start.
            if (light) room->cutoutDefaults.lightDirection = *light;
            CutoutPanel()->apply();
            // In a picture of 640 by 480 these are the points 192, 320 and 448 across, all at 432
            // down. The rows of the palette follow the same order.
            for (const double x : {0.3, 0.5, 0.7}) click(at(x));
            ASSERT_EQ(placed().cutoutCount(), 3);
            palette().show();
            settle();
            user();
            // Lets go of the document while the program is still running.
            room = nullptr;
        });
    }

    CutoutManager& palette() const { return app.lasting<CutoutManager>(); }
    CutoutListControl& list() const { return palette().list(); }
    CFloatingCutoutImp& placed() const { return *PlacedCutouts(*room); }
    // Takes fractions of the picture, not pixels, and converts them to a point on the workspace
    // where the front view shows it.
    Point at(double x, double y = 0.9) const {
        return ::Testing::onWorkspace(*app.frontDocumentView(), room->width() * x, room->height() * y);
    }
    // Rows count from 1 here, whereas isItemSelected counts from 0. The usual x of 120 lies to the
    // right of the triangle, eye and shadow boxes, so a click there selects the row.
    Point inRow(int row, double x = 120) const {
        const Rect place = list().rowRect(row);
        return View::convert({x, place.y + place.height / 2}, list().listView(), {});
    }

    // The picture is what it would be with all shadows cast anew.
    void expectShadowsInPlace() {
        // Keeps the picture first, then makes all shadows count as not cast and casts them again.
        // A difference means that an earlier step left a shadow out of date.
        const ::Testing::KeptPicture now(*room);
        placed().root().forEachCutout(
            [](CFloatingCutoutItem& cutout) { PlacedItem(&cutout)->data().shadowCast = 0; });
        placed().renewShadows();
        now.expectIn(*room);
    }

    std::optional<Zuv::Vector<3>> light;  // in which the three cast shadows
    Zuv::Handle<MacVumoDocument> room;
};

// Where the eye and the shadow stand in the rows.
constexpr double Eye = 12, Shadow = 32, Triangle = 10;

TEST_F(Cutouts, ABoxInARowChangesThatCutoutOrAllSelectedOnes) {
    withThree([&] {
        // Writes two characters for each cutout, v for visible and s for casting shadows, with a
        // dash for no. Three visible ones without shadows read v-v-v-.
        const auto state = [&] {
            std::wstring text;
            placed().root().forEachCutout([&](CFloatingCutoutItem& cutout) {
                text += cutout.isVisible() ? L'v' : L'-';
                text += cutout.castsShadow() ? L's' : L'-';
            });
            return text;
        };
        click(inRow(1));
        click(inRow(2), 1, ShiftKey);
        EXPECT_EQ(state(), L"v-v-v-");
        // Row 3 isn't selected, so its box changes that cutout alone, although two others are
        // selected.
        click(inRow(3, Eye));
        EXPECT_EQ(state(), L"v-v---");
        EXPECT_TRUE(room->changedBeyondUndo) << "closing must ask, whatever is undone";
        // Row 1 belongs to the selection, so its box hides row 2 as well.
        click(inRow(1, Eye));
        EXPECT_EQ(state(), L"------");
        // Brings both selected ones back, while the third stays hidden.
        click(inRow(2, Eye));
        // Cleared so that the check further down shows what the shadow box did, not what the eye
        // did before.
        room->changedBeyondUndo = false;
        click(inRow(2, Shadow));
        EXPECT_EQ(state(), L"vsvs--");
        EXPECT_TRUE(room->changedBeyondUndo);
        EXPECT_EQ(list().selectedCount(), 2) << "the boxes leave the selection alone";
        click(inRow(3, Eye), 1, CommandKey);
        EXPECT_EQ(state(), L"vsvs--");
        EXPECT_EQ(list().selectedCount(), 3) << "with these keys a click only selects";
    });
}

TEST_F(Cutouts, GroupsHoldTheirCutoutsOpenAndClosed) {
    withThree([&] {
        click(inRow(1));
        click(inRow(2), 1, CommandKey);
        TheCutoutManager().groupSelected();
        settle();
        // The closed group takes one row and the cutout beside it the other.
        ASSERT_EQ(list().rowCount(), 2);
        EXPECT_TRUE(room->changedBeyondUndo);
        // Counts cutouts and not rows, so one selected group of two gives 2.
        EXPECT_EQ(TheCutoutManager().selectionState().count, 2);
        click(inRow(1, Triangle));
        // Opened, the list has the group, its two cutouts and the one beside it.
        ASSERT_EQ(list().rowCount(), 4);
        click(inRow(4));
        // A plain click replaces the selection, so the cutout of row 4 must no longer count.
        click(inRow(1));
        EXPECT_EQ(TheCutoutManager().selectionState().count, 2) << "the group's, and not the one beside it";
        // Row 3 is a cutout inside the selected group. The Command-click takes it out, which
        // leaves one.
        click(inRow(3), 1, CommandKey);
        EXPECT_EQ(TheCutoutManager().selectionState().count, 1);
        click(inRow(1));
        // Grouping has set this already, so it is cleared to see that ungrouping sets it too.
        room->changedBeyondUndo = false;
        TheCutoutManager().ungroupSelected();
        settle();
        EXPECT_TRUE(room->changedBeyondUndo);
        EXPECT_EQ(list().rowCount(), 3);
    });
}

TEST_F(Cutouts, AGroupOfOneIsNoCutoutToEditAndABlankNameNoChange) {
    withThree([&] {
        click(inRow(1));
        TheCutoutManager().groupSelected();
        settle();
        // Starting from another tool makes a switch to the cutout tool visible.
        ChooseTool(ToolMode::Brush);
        click(inRow(1));
        // Row 1 is now the group. Return on it must not open the tool, even though it holds a
        // single cutout.
        key(KeyChar::Return);
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Brush);

        click(inRow(2));
        // Grouping may have left the document modified, which would hide the effect of the blank
        // name.
        room->setModified(false);
        // The answer is prepared before the command is sent, because the dialog is open while send
        // is still at work.
        whenAsked([] {
            type(L"  ");
            key(KeyChar::Return);
        });
        send(Event(Events::CommandProcess).set(Params::Command, {.id = "rCut"_code}), palette().window());
        EXPECT_FALSE(room->isModified());

        click(inRow(2));
        // The same key on an ordinary cutout does switch tools, which shows that the group was the
        // reason before.
        key(KeyChar::Return);
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Cutout);
    });
}

TEST_F(Cutouts, DeletedAndMergedOnesComeBackByUndo) {
    withThree([&] {
        // The point 320 across and 422 down, on the body of the middle cutout.
        const PixelPoint middle{room->width() / 2, int(room->height() * 0.88)};
        const RgbaPixel before = room->compositeColourAt(middle.x, middle.y);
        click(inRow(2));
        key(KeyChar::Delete);
        EXPECT_EQ(placed().cutoutCount(), 2);
        EXPECT_NE(room->compositeColourAt(middle.x, middle.y), before);
        // Sent to the picture's window, since the palette was the last to be clicked.
        send(Event(Events::CommandProcess).set(Params::Command, {.id = "undo"_code}),
             room->views()[0]->window());
        EXPECT_EQ(placed().cutoutCount(), 3);
        EXPECT_EQ(room->compositeColourAt(middle.x, middle.y), before);

        click(inRow(1));  // the others lie over its edge
        // Merging can also turn cutouts into layers of their own, so the number before it is
        // needed to tell the two apart.
        const std::size_t layers = room->layers.size();
        click(palette().window().findControl({program().signature, 21}));
        EXPECT_EQ(placed().cutoutCount(), 2);
        EXPECT_EQ(room->layers.size(), layers) << "it went into the current one";
        // The middle cutout is still placed, and merging the first one must not paint over it.
        EXPECT_EQ(room->compositeColourAt(middle.x, middle.y), before);
    });
}

TEST_F(Cutouts, ADoubleClickHandsItToTheToolWhichPlacesItAnew) {
    withThree([&] {
        ChooseTool(ToolMode::Brush);
        // Makes the present state the saved one. At the end isAtSavedState can then tell whether a
        // single undo leads exactly back here.
        room->paintingState.undoBuffer()->markSavedState();
        room->setModified(false);
        click(inRow(2), 2);
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Cutout);
        // Handing the cutout to the tool is no change yet; only placing it anew is.
        EXPECT_FALSE(room->isModified());
        // Lies at about 336 down, above the cutout at size 300 but covered by it at size 1500.
        const PixelPoint above{room->width() / 2, int(room->height() * 0.7)};
        const RgbaPixel empty = room->compositeColourAt(above.x, above.y);
        CutoutPanel()->settings.imageSettings.size = 1500;
        CutoutPanel()->apply();
        // The edited cutout is replaced, not joined by a second one, so the count stays at 3.
        app.frontDocumentView()->reapplyLastOperation();
        EXPECT_EQ(placed().cutoutCount(), 3);
        EXPECT_TRUE(list().isItemSelected(1)) << "it keeps its place in the list";
        EXPECT_NE(room->compositeColourAt(above.x, above.y), empty);
        // One undo has to take back both the removal of the old cutout and the placing of the new
        // one.
        room->paintingState.undoBuffer()->undo();
        EXPECT_EQ(placed().cutoutCount(), 3) << "as it was before";
        EXPECT_EQ(room->compositeColourAt(above.x, above.y), empty);
        EXPECT_TRUE(room->paintingState.undoBuffer()->isAtSavedState());
    });
}

TEST_F(Cutouts, OneThatCannotBePlacedAnewComesBackByRedo) {
    withThree([&] {
        ChooseTool(ToolMode::Cutout);
        // Switches the tool to text while none has been typed, so placing anew has to fail.
        SetCutoutKind(true);
        bool told = false;
        // The message must be answered for the call below to return, and told shows that it really
        // came.
        whenAsked([&] { told = answer(1); });
        app.frontDocumentView()->reapplyLastOperation();
        EXPECT_TRUE(told) << "there is no text";
        SetCutoutKind(false);
        // The last stroke was taken back and nothing took its place. The lost cutout is still
        // there for redo.
        EXPECT_EQ(placed().cutoutCount(), 2);
        ASSERT_TRUE(room->paintingState.undoBuffer()->canRedo());
        room->paintingState.undoBuffer()->redo();
        EXPECT_EQ(placed().cutoutCount(), 3);
    });
}

TEST_F(Cutouts, TypedPositionsMoveTheSelectedOneInOneStep) {
    withThree([&] {
        click(inRow(2));
        Zuv::Vector<3> before, after;
        ASSERT_TRUE(TheCutoutManager().selectedPosition(before));
        // The moved cutout has to keep this number, by which the manager knows the one that is
        // being edited even after another takes its place.
        const int order = placed().singleSelectedCutout()->order();
        // Changes the height alone, by 500 in the units in which lengths are shown.
        TheCutoutManager().moveSelectedCutout(before + Zuv::Vector<3>{0, 0, 500});
        ASSERT_TRUE(TheCutoutManager().selectedPosition(after));
        EXPECT_NEAR(after.z - before.z, 500, 0.01);
        EXPECT_EQ(placed().singleSelectedCutout()->order(), order);
        EXPECT_EQ(placed().cutoutCount(), 3);
        // A single undo must bring back the old position, without a state in between where the
        // cutout is gone.
        room->paintingState.undoBuffer()->undo();
        // Selected again because selectedPosition answers only for a single selected cutout.
        click(inRow(2));
        ASSERT_TRUE(TheCutoutManager().selectedPosition(after));
        EXPECT_NEAR(after.z, before.z, 0.01);
    });
}

TEST_F(Cutouts, TheArrowKeysMoveTheOneThatIsAdjustedFromTheList) {
    withThree([&] {
        // Fails the test if there isn't exactly one selected cutout, and otherwise gives its
        // position.
        const auto place = [&] {
            Zuv::Vector<3> position;
            EXPECT_TRUE(TheCutoutManager().selectedPosition(position));
            return position;
        };
        click(inRow(2));
        const Zuv::Vector<3> before = place();
        // Prepared before the click with the second button, which opens the menu and waits for a
        // choice.
        whenAsked([] { EXPECT_TRUE(chooseFromOpenMenu(L"Adjust")); });
        click(inRow(2), 1, 0, 2);
        key(KeyChar::Up);
        // One press of the arrow raises the cutout by 10, within a tolerance of 0.1.
        EXPECT_NEAR(place().z - before.z, 10, 0.1);
        key(KeyChar::Escape);
    });
}

TEST_F(Cutouts, AdjustingEndsWhenTheToolGetsSomethingElseToPlace) {
    withThree([&] {
        const CSetCutout& tool = CutoutPanel()->settings;
        const View toolbar = TheApp().lasting<CToolbarContainer>().window().contentView();
        const View thumb = ::Testing::shownControl(::Testing::shownControl(toolbar, 310).parent(), 3);
        // Drops a picture on the tool's thumbnail and checks that its name arrived in the
        // settings, so that the checks after it rest on a drop that worked.
        const auto drop = [&](const char* picture) {
            dropFiles(View::convert({10, 10}, thumb, {}),
                      {std::filesystem::path(TEST_DATA) / "../../../../samples/pictures" / picture});
            EXPECT_NE(tool.imageSettings.fileName.find(Zuv::TextFromPath(picture)), std::wstring::npos);
        };
        // The cutout that was placed last is still selected, so there is one to adjust.
        TheCutoutTweaker().startSelected();
        ASSERT_TRUE(TheCutoutTweaker().isActive());
        // Kept to compare with later: the same object afterwards means that the adjusting went on
        // undisturbed.
        const auto handles = GetPseudoCursor();
        CutoutPanel()->settings.setSize(400);
        CutoutPanel()->apply();
        EXPECT_EQ(GetPseudoCursor(), handles) << "that is for the next one";
        // Another picture is something else to place, so the handles must not stay on the old
        // cutout.
        drop("palm.png");
        EXPECT_FALSE(TheCutoutTweaker().isActive());
        click(at(0.4));
        // The click places a fourth one, where during the adjusting it would have gone to the
        // handles.
        EXPECT_EQ(placed().cutoutCount(), 4);

        // From here on the tool's settings belong to the placed cutout, so a new picture is a
        // change to it and the adjusting goes on.
        TheCutoutManager().editSelectedCutout();
        TheCutoutTweaker().startSelected();
        drop("palm.jpg");
        EXPECT_TRUE(TheCutoutTweaker().isActive()) << "that is for the one that is edited";
        // Switching between picture and text ends the adjusting even while a cutout is edited.
        SetCutoutKind(true);
        EXPECT_FALSE(TheCutoutTweaker().isActive());
        ResetAllTools();
    });
}

TEST_F(Cutouts, TheyAreSelectedByClicksUntilEscape) {
    withThree([&] {
        const auto count = [] { return TheCutoutManager().selectionState().count; };
        click(palette().window().findControl({program().signature, 17}));
        ASSERT_TRUE(TheCutoutManager().isPickingSelection());
        const View size =
            ::Testing::shownControl(TheApp().lasting<CToolbarContainer>().window().contentView(), 310);
        EXPECT_FALSE(size.isEnabled());  // what would be placed doesn't matter now
        // Down at 422 of 480, where the clicks hit the cutouts themselves.
        const double body = 0.88;
        click(at(0.3, body));
        EXPECT_EQ(count(), 1);
        // Held apart from the click's own Shift, because the selector asks for the keys that are
        // down at the moment and not for those of the event.
        holdModifiers(ShiftKey);
        click(at(0.7, body), 1, ShiftKey);
        EXPECT_EQ(count(), 2);
        // A Shift-click on a selected cutout takes it out again, from two to one.
        click(at(0.3, body), 1, ShiftKey);
        EXPECT_EQ(count(), 1);
        holdModifiers(0);
        // Nothing stands there. Without Shift such a click empties the selection but doesn't end
        // the picking.
        click(at(0.5, 0.2));
        EXPECT_EQ(count(), 0);
        EXPECT_TRUE(TheCutoutManager().isPickingSelection());
        key(KeyChar::Escape);
        EXPECT_FALSE(TheCutoutManager().isPickingSelection());
        EXPECT_TRUE(size.isEnabled());
        // The cutout tool is still chosen, but none of these clicks may have placed anything.
        EXPECT_EQ(placed().cutoutCount(), 3);
    });
}

TEST_F(Cutouts, TheLightComesFromWhereTheUserShowsIt) {
    withThree([&] {
        const Zuv::Vector<3> before = room->cutoutDefaults.lightDirection;
        TheCutoutManager().pickShadowDirection();
        // Cancelling before a press must leave the light as it was.
        key(KeyChar::Escape);
        EXPECT_EQ(room->cutoutDefaults.lightDirection, before);
        TheCutoutManager().pickShadowDirection();
        // A click without a drag takes the direction in which the surface faces.
        click(at(0.5, 0.97));
        EXPECT_NEAR(room->cutoutDefaults.lightDirection.z, 1, 1e-3) << "the floor faces up";
        TheCutoutManager().pickShadowDirection();
        // The direction points from the shadow back to its cause. A shadow to the right therefore
        // means light from the left, with x below zero.
        drag(at(0.2, 0.97), at(0.8, 0.97));  // the shadow falls to the right
        EXPECT_LT(room->cutoutDefaults.lightDirection.x, -0.5);
        // The pick keeps clicks and drags to itself, so none of them placed a cutout.
        EXPECT_EQ(placed().cutoutCount(), 3);
    });
}

TEST_F(Cutouts, ExportedOnesStandInAnotherDocumentAtTheirPlace) {
    withThree([&] {
        const auto file = std::filesystem::temp_directory_path() / "cutouts of a test.xml";
        click(inRow(1));
        // With true, just the selected cutout of row 1 is written.
        placed().exportCutoutsFile(file, true);
        const PixelPoint left{int(room->width() * 0.3), int(room->height() * 0.88)};
        const RgbaPixel there = room->compositeColourAt(left.x, left.y);
        // Any tool but the cutout tool will do, as importing must not switch tools.
        const ToolMode tool = ToolMode::Brush;
        ChooseTool(tool);
        // From here on placed() and list() show the new, empty document.
        room = ::Testing::openRoom({.width = 640, .height = 480});
        ImportCutoutFiles({file}, *room);
        EXPECT_EQ(placed().cutoutCount(), 1);
        // Equal colours at the same point show that the cutout arrived at its old place with its
        // old look.
        EXPECT_EQ(room->compositeColourAt(left.x, left.y), there);
        EXPECT_EQ(Toolbox().toolMode, tool);
        EXPECT_EQ(list().rowCount(), 1);
        std::filesystem::remove(file);
    });
}

TEST_F(Cutouts, AnotherDocumentGivesItsCutoutsAndADamagedOneOnlyAMessage) {
    withThree([&] {
        const auto folder = std::filesystem::temp_directory_path();
        const auto whole = folder / "room with cutouts.vmx", damaged = folder / "damaged.vmx";
        // Written by the document operation, which returns 0 when it succeeds.
        ASSERT_EQ(DoDocumentOperation(room->paintingState, DocumentOperation::SaveAs, whole), 0);
        ASSERT_EQ(replaceFile(damaged, "not a picture"), NoError);
        room = ::Testing::openRoom({.width = 640, .height = 480});
        ImportCutoutFiles({whole}, *room);
        EXPECT_EQ(placed().cutoutCount(), 3);
        // The first document is still open at the front of the list. Equal numbers show that only
        // the cutouts were taken over and no layers.
        EXPECT_EQ(room->layers.size(), app.documents().front()->layers.size());

        bool told = false;
        // The message needs an answer, and told proves that there was one to give.
        whenAsked([&] { told = answer(1); });
        room->setModified(false);
        ImportCutoutFiles({damaged}, *room);
        // A file that can't be read must not make the document count as changed.
        EXPECT_FALSE(room->isModified());
        EXPECT_TRUE(told);
        whenAsked([] { answer(1); });
        ImportCutoutFiles({damaged, whole}, *room);
        // The damaged file comes first on purpose: the three cutouts of the whole one still join
        // the three that were there.
        EXPECT_EQ(placed().cutoutCount(), 6) << "what comes after it is read";
        for (const auto& file : {whole, damaged}) std::filesystem::remove(file);
    });
}

TEST_F(Cutouts, ThePicturesMenuActsOnTheOneUnderTheMouse) {
    withThree([&] {
        // Prepares the choice before the click with the second button, as the menu is open until
        // something is chosen.
        const auto choose = [&](const wchar_t* item) {
            whenAsked([=] { EXPECT_TRUE(chooseFromOpenMenu(item)); });
            click(at(0.3, 0.88), 1, 0, 2);
        };
        choose(L"Select Cutout");
        EXPECT_EQ(list().selectedCount(), 2) << "besides the one that was placed last";
        choose(L"Delete Cutout");
        EXPECT_EQ(placed().cutoutCount(), 2);
        Zuv::Handle<CFloatingCutoutItem> there;
        // Looks at the point that was clicked before; an empty handle means that nothing stands
        // there any more.
        placed().cutoutAt(there, {int(room->width() * 0.3), int(room->height() * 0.88)}, 0, true);
        EXPECT_FALSE(there);
    });
}

// Shadows fall to the front and to the right.
const Zuv::Vector<3> FromBehind = Zuv::Vector<3>{-0.2, 1.4, 1}.unit();

TEST_F(Cutouts, ShadowsFallOnWhatThereIsAfterEachStep) {
    // Must be set before withThree, which turns shadows on only when there is a light.
    light = FromBehind;
    withThree([&] {
        // The steps build on each other, so their order matters: an undo takes back the step
        // before it, and the rows meant are those that the earlier steps have left.
        const struct {
            const char* name;
            std::function<void()> act;
            bool changesPicture = true;
        } steps[] = {
            {"another one comes", [&] { click(at(0.42, 0.95)); }},
            {"and goes", [&] { key('z', CommandKey); }},
            {"and comes back", [&] { key('z', CommandKey | ShiftKey); }},
            {"one that bears a shadow is hidden", [&] { click(inRow(2, Eye)); }},
            {"and shown", [&] { click(inRow(2, Eye)); }},
            {"one has none", [&] { click(inRow(1, Shadow)); }},
            {"the other light is for new ones",
             [&] {
                 // Placed cutouts keep the light they were drawn with, so this is the one step
                 // after which the picture must look the same.
                 TheCutoutManager().setShadowDirection({0.3, -0.8, 1});
             },
             false},
            {"one is moved",
             [&] {
                 click(inRow(2));
                 // The keys have to reach the picture and not the palette, where the row was
                 // clicked just before.
                 room->views()[0]->window().select();
                 TheCutoutTweaker().startSelected();
                 key(KeyChar::Right, ShiftKey);
                 // Ends the adjusting, so that the undo of the next step finds the move completed.
                 TheCutoutTweaker().finish();
             }},
            {"and back", [&] { key('z', CommandKey); }},
            {"one is deleted",
             [&] {
                 click(inRow(2));
                 key(KeyChar::Delete);
             }},
            {"something is built where a shadow lies",
             [&] {
                 TileHandle depth, mask;
                 // This is 456 down, and the loop runs from 320 to 479 across: 160 pixels in which
                 // a shadow lies.
                 const int y = room->height() * 19 / 20;
                 for (int x = room->width() / 2; x < room->width() * 3 / 4; ++x) {
                     *room->layerDepthPixel(x, y, depth) /= 2;
                     *room->layerDepthAlphaPixel(x, y, mask) = 255;
                 }
                 // The pixels were written directly, so this call is what makes an undo step of
                 // them and marks the document as modified.
                 RecordCutoutStep(*room, 1);
             }},
        };
        for (const auto& step : steps) {
            SCOPED_TRACE(step.name);
            // Brings the composite up to date before it is copied; the same is done after the
            // step, so that two finished pictures are compared.
            room->flattenAll();
            const RgbaBitmap before = *room->compositeColour;
            step.act();
            settle();
            room->flattenAll();
            EXPECT_EQ(bool(SamePixels(&before, room->compositeColour.get())), !step.changesPicture);
            // Even where the picture was meant to change, the shadows must be those that a fresh
            // cast would give.
            expectShadowsInPlace();
        }
    });
}

TEST_F(Cutouts, ShadowsLieInTheFileAsTheyWereCast) {
    light = FromBehind;
    withThree([&] {
        const auto file = std::filesystem::temp_directory_path() / "shadows of a test.vmx";
        // With this off, the cutout and the light that follow leave shadows that don't match what
        // casting anew would give.
        TheCutoutManager().setGeneratesShadows(false);
        click(at(0.42, 0.95));
        TheCutoutManager().setShadowDirection({0.3, -0.8, 1});
        ASSERT_EQ(room->saveTo(file), 0);
        // Keeps the picture with these old shadows, as it has to come back from the file.
        const ::Testing::KeptPicture saved(*room);
        room->closeWindows();
        // The handle is let go as well, so that the document opened below is really read from the
        // file.
        room = nullptr;
        settle();
        ASSERT_TRUE(app.openDocumentFile(file));
        room = app.documents().front();
        saved.expectIn(*room);

        TheCutoutManager().setGeneratesShadows(true);
        // Once shadows are generated again, the difference that was saved shows as stale cutouts
        // until all are drawn again.
        EXPECT_TRUE(placed().hasStaleCutouts());
        TheCutoutManager().regenerateAll();
        EXPECT_FALSE(placed().hasStaleCutouts());
        expectShadowsInPlace();
        std::filesystem::remove(file);
    });
}

// What is done to another picture, or to the tools, leaves this one as it was painted.
TEST_F(Cutouts, EachPictureHasShadowsAndBlendingOfItsOwn) {
    // The directions are compared exactly further down, so the test begins with the form in which
    // a document keeps them.
    light = LightDirectionAsKept(FromBehind);
    withThree([&] {
        // Reads the text of a control in the palette by its number, to see what the user sees.
        const auto shown = [&](int id) {
            return Control(palette().window().findControl({program().signature, id})).text();
        };
        const auto choose = [](int strength, BlendType blending, int opacity, const Zuv::Vector<3>& from) {
            TheCutoutManager().setShadowStrength(strength);
            TheCutoutManager().setBlendMode(int(blending));
            TheCutoutManager().setBlendAlphaPercent(opacity);
            TheCutoutManager().setShadowDirection(from);
        };
        choose(95, BlendType::Multiply, 38, *light);
        EXPECT_TRUE(room->isModified() && room->changedBeyondUndo);
        // Copied, not referred to, so that later choices can't change what is compared with.
        const CutoutDefaults chosen = room->cutoutDefaults;
        const ::Testing::KeptPicture first(*room);
        const auto file = std::filesystem::temp_directory_path() / "blending of a test.vmx";
        ASSERT_EQ(room->saveTo(file), 0);

        const auto other = ::Testing::openRoom({.width = 640, .height = 480});
        EXPECT_EQ(other->cutoutDefaults, chosen) << "a new one begins with the last choice";
        // All four values differ from the first document's, so whatever leaks over to it would
        // show.
        choose(40, BlendType::Normal, 100, {1, 0, 1});
        EXPECT_TRUE(other->isModified());
        EXPECT_EQ(shown(7), L"40");
        // Resetting the tools must leave the light of the open document alone.
        ResetAllTools();
        EXPECT_EQ(other->cutoutDefaults.lightDirection, LightDirectionAsKept({1, 0, 1}));

        // Bringing the first picture to the front must fill the palette with its own values and
        // change nothing in it.
        room->views()[0]->window().select();
        settle();
        EXPECT_EQ(shown(7), L"95");
        EXPECT_EQ(shown(8), L"38%");
        EXPECT_FALSE(room->isModified());
        EXPECT_FALSE(placed().hasStaleCutouts());
        // Forces a new composition with the document's own values, where an untouched picture
        // would prove nothing.
        placed().invalidateAllCutouts();
        first.expectIn(*room);

        room->closeWindows();
        room = nullptr;
        settle();
        ASSERT_TRUE(app.openDocumentFile(file));
        room = app.documents().back();
        EXPECT_EQ(room->cutoutDefaults, chosen);
        first.expectIn(*room);
        // The percentage is kept as a fraction: 40 becomes 0.4.
        EXPECT_EQ(other->cutoutDefaults.shadowStrength, 0.4f);
        // After the reset a new document begins with the built-in strength, although a file with
        // 95 percent was opened since.
        EXPECT_EQ(::Testing::openRoom()->cutoutDefaults.shadowStrength, CutoutDefaults().shadowStrength)
            << "opening a picture is no choice";

        for (const auto& [document, strength] : {std::pair(room, L"95"), std::pair(other, L"40")}) {
            ASSERT_EQ(document->saveTo(file), 0);
            document->views()[0]->window().select();
            settle();
            // A value that neither file holds, so that only going back to the file can bring the
            // old one into the palette again.
            TheCutoutManager().setShadowStrength(10);
            document->runOperation5();
            EXPECT_EQ(shown(7), strength) << "reverting is also of these";
            EXPECT_FALSE(document->isModified());
        }
        std::filesystem::remove(file);
    });
}

TEST_F(Cutouts, AreThoseOfTheFileAfterItWasRevertedTo) {
    const auto file = std::filesystem::temp_directory_path() / "reverted.vmx";
    withThree([&] {
        ASSERT_EQ(room->saveTo(file), 0);
        click(at(0.4));
        EXPECT_EQ(list().rowCount(), 4);
        // In the first round the file holds three cutouts and the fourth one must go. It is then
        // saved empty and gets one cutout, so the second round must end with no rows.
        for (const int stored : {3, 0}) {
            EXPECT_EQ(room->runOperation5(), 0);
            EXPECT_EQ(list().rowCount(), stored);
            EXPECT_EQ(placed().cutoutCount(), stored);
            EXPECT_FALSE(room->paintingState.canUndo()) << "they would go";
            // Clicks into the list right after it was filled again, in the second round where it
            // has no row left.
            click(inRow(1));
            if (stored == 0) break;
            placed().removeAll();
            ASSERT_EQ(room->saveTo(file), 0);
            click(at(0.4));
            EXPECT_EQ(list().rowCount(), 1);
        }
        // Otherwise closing would ask whether to save.
        room->setModified(false);
    });
    std::filesystem::remove(file);
}

// The one on itself is drawn with it.
TEST_F(Cutouts, ABlurredModelLosesAndGetsAllItsShadowsAtOnce) {
    light = FromBehind;
    withThree([&] {
        SetCutoutKind(true);
        CSetCutout& tool = CutoutPanel()->settings;
        tool.setText(L"L");
        tool.setThickness(300);
        tool.setSize(600);
        // Such a model is drawn with the shadow on itself, so switching its shadows means drawing
        // it again and not just casting them.
        tool.textSettings.cutoutStyle = CutoutSettings::Blur;
        tool.textSettings.shadows = true;
        CutoutPanel()->apply();
        click(at(0.5, 0.95));
        // Selects another cutout, so that the box in row 4 acts on that row alone.
        click(inRow(1));
        const ::Testing::KeptPicture shaded(*room);
        click(inRow(4, Shadow));
        EXPECT_FALSE(placed().hasStaleCutouts());
        // The last one in the list is the text that was placed just now, and its shadow must be
        // gone entirely.
        EXPECT_EQ(placed().root().cutouts().rbegin()->get()->data().shadow(), nullptr);
        click(inRow(4, Shadow));
        EXPECT_FALSE(placed().hasStaleCutouts());
        // Off and on again must give the very same picture, both on the model and around it.
        shaded.expectIn(*room);
        EXPECT_TRUE(list().isItemSelected(0));
        EXPECT_EQ(list().selectedCount(), 1);
        ResetAllTools();
    });
}

TEST_F(Cutouts, WhatIsBuiltOnOneKeepsItsMaterial) {
    withThree([&] {
        click(inRow(1));
        key(KeyChar::Delete);
        click(at(0.3));  // has the number of the first one, and comes last in the file
        ChooseEffect(EffectType::Construct);
        // The check further down makes sense only if the tool takes the material from where the
        // drag begins.
        ASSERT_TRUE(ConstructPanel()->settings.construct.materialAtMouse);
        // Begins on the cutout at 422 down and ends at 240, where the wall is.
        drag(at(0.3, 0.88), at(0.3, 0.5));  // on the wall behind it
        // Gives the name of the material at the end of the drag, as names can be compared after
        // reopening even if the numbers differ.
        const auto painted = [&] {
            const auto& plane = room->layers[0].material;
            TileHandle tile;
            const PixelPoint p{int(room->width() * 0.3), int(room->height() * 0.5)};
            return room->materialNameCopy(*plane->pixelForRead(p.x, p.y, tile));
        };
        // The newest cutout is the last in the list, and its first material is what the drag began
        // on.
        const std::wstring name =
            room->materialNameCopy(placed().root().cutouts().rbegin()->get()->data().materials[0].id);
        EXPECT_EQ(painted(), name);

        const auto file = std::filesystem::temp_directory_path() / "materials of a test.vmx";
        ASSERT_EQ(room->saveTo(file), 0);
        room->closeWindows();
        // Without this the reopened document would not be the only one that room could stand for.
        room = nullptr;
        settle();
        ASSERT_TRUE(app.openDocumentFile(file));
        room = app.documents().front();
        EXPECT_EQ(painted(), name);
        EXPECT_EQ(room->materialCount(), 3);
        // With all cutouts gone, the wall still needs the material, so it must not disappear
        // together with the cutout it came from.
        placed().markAll();
        placed().deleteMarked(false);
        EXPECT_EQ(painted(), name);
        std::filesystem::remove(file);
    });
}

}  // namespace
