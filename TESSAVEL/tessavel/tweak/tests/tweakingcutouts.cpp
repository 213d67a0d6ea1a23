/*
 * Tests how placed cutouts are changed by mouse, keys and commands in the running program. The
 * fixture opens a room and places a door of known size by a click; the tests then drag its handles
 * between points of the world, which at() turns into places on the screen. Results are read from
 * the cutout's data and settings, from its handles in the world, or from the colour on the screen.
 */
#include <gtest/gtest.h>

#include <thread>

#include "platform/eventkinds.h"
#include "platform/testing/driver.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tweak/cutouttweaker.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/enginecontext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// A door of two colours.
Zuv::Handle<RasterTexture> door() {
    // The inner square, columns and rows 10 to 49, has a red of 60 and the rest one of 200, which
    // is what showsRedAt looks for. The lower half is red all over.
    constexpr int width = 60, height = 100;
    std::vector<RgbPixel> colour(std::size_t(width) * height, RgbPixel{200, 60, 40});
    for (int y = 10; y < 50; ++y)
        for (int x = 10; x < 50; ++x) colour[std::size_t(y) * width + std::size_t(x)] = {60, 90, 200};
    return Zuv::MakeHandle<RasterTexture>(
        Zuv::MakeHandle<MipMap>(std::move(colour), std::vector<std::uint8_t>(), false, width, height, false));
}

// The door stands 1000 high with its lower edge at Floor, so Top is on its upper edge. Middle is
// half way up and 100 to the side, within its width of 600.
const Zuv::Point<3> Floor{-1000, -1000, 0}, Middle{-1100, -1000, 500}, Top{-1000, -1000, 1000};
const Zuv::Vector<3> Up{0, 0, 1};

class TweakingCutouts : public testing::Test, protected ::Testing::Session {
protected:
    TweakingCutouts() {
        // The middle of the lower edge of a picture of 60 by 100 pixels. At a size of 1000 one
        // pixel is 10 units of the world.
        settings.hookPoint = {30, 100, 0};
        settings.size = 1000;
        SetUpTools();
        settle();
    }
    ~TweakingCutouts() override {
        // The tweaker belongs to the program and not to the test, so it has to let go of this
        // document first. The handles are emptied here because the members would otherwise keep
        // theirs until after endSession.
        TheCutoutTweaker().forget(*document);
        view = nullptr;
        document = nullptr;
        endSession();
    }
    Point at(const Zuv::Point<3>& world) const {
        const Zuv::Point<3> p = document->projection()->worldToPixel(world);
        return ::Testing::onWorkspace(*view, p.x, p.y);
    }
    void place(const Zuv::Point<3>& world) {
        SetCurrentApplicator(Cutout::createForImage(door(), settings, false));
        click(at(world));
        const auto placed = shown();
        // Leaving the cutout tool deselects what it has placed, as the next line expects; the
        // handle taken before allows it to be selected again.
        ChooseTool(ToolMode::Brush);
        EXPECT_FALSE(shown());
        placed->setSelected(true);
    }
    Zuv::Handle<CFloatingCutoutItemImp> shown() const {
        return PlacedCutouts(*document)->singleSelectedCutout();
    }
    double height() const {
        // Measures between the transformed handles and not by the settings, so that it tells what
        // the geometry has become.
        const TweakedCutout cutout(shown());
        return cutout.toWorld.preMultiply(cutout.handleAt(TweakHandle::Top))
            .distance(cutout.toWorld.preMultiply(cutout.handleAt(TweakHandle::Bottom)));
    }
    // Things that are dragged are drawn after a moment.
    bool showsRedAt(const Zuv::Point<3>& world) const {
        const Point place = at(world);
        const auto isRed = [&] {
            const Image now = screen();
            return now.pixels(PixelForm::Rgb)[std::size_t(3 * (int(place.y) * now.width() + int(place.x)))] ==
                   200;
        };
        // Waits 0.2 seconds, then up to 20 times 0.1: a colour that never appears costs 2.2
        // seconds of waiting.
        pass(0.2);
        for (int i = 0; i < 20 && !isRed(); ++i) pass(0.1);
        return isRed();
    }
    void choose(Code command) {
        send(Event(Events::CommandProcess).set(Params::Command, {.id = command}), view->window());
        settle();
    }
    static CutoutTweaker& tweaker() { return TheCutoutTweaker(); }

    CutoutSettings settings;
    Zuv::Handle<MacVumoDocument> document = ::Testing::openRoom();
    Zuv::Handle<VumoView> view = document->views()[0];
};

TEST_F(TweakingCutouts, GoBackToTheStartWithUndo) {
    place(Floor);
    const auto start = shown();
    moveTo(at(Middle));
    choose("twCt"_code);
    ASSERT_TRUE(tweaker().isActive());
    const Point inside = at(Middle);
    press(inside);
    moveTo({inside.x + 3, inside.y});
    EXPECT_TRUE(showsRedAt({-1100, -1000, 250})) << "it stays where it is";
    release({inside.x + 3, inside.y});
    EXPECT_FALSE(tweaker().canUndo()) << "a click whose hand trembles";

    // Its upper side, from one metre above the floor to one and a half.
    drag(at(Top), at(Top + Up * 500));
    // The height goes from 1000 to 1500, and a drag may change either factor, so their product is
    // compared.
    EXPECT_NEAR(shown()->settings.size * shown()->settings.vScale, 1500, 30);
    EXPECT_NEAR(height(), 1500, 20);
    key(KeyChar::Up, ShiftKey);
    EXPECT_NEAR(shown()->data().frame.origin.z - start->data().frame.origin.z, 100, 1);
    ASSERT_TRUE(tweaker().isActive());
    // One undo takes back both the drag and the key's step, and the tweak stays active.
    choose("undo"_code);
    EXPECT_EQ(shown(), start);
    EXPECT_TRUE(tweaker().isActive() && !tweaker().canUndo());

    drag(at(Top), at(Top + Up * 500));
    // Begins where the first drag left the handle: 1000 + 500 + 300 = 1800.
    drag(at(Top + Up * 500), at(Top + Up * 800));
    EXPECT_NEAR(height(), 1800, 20);
    click(at({-2500, -500, 0}));
    EXPECT_FALSE(tweaker().isActive());
    // After the end the whole tweak is one step of the document: a single undo passes over both
    // drags.
    choose("undo"_code);
    EXPECT_EQ(shown(), start);
    choose("redo"_code);
    EXPECT_NEAR(height(), 1800, 20);
}

// Its lock looks where it was clicked, and something else stands there now.
TEST_F(TweakingCutouts, WithALockShowWhileTheyAreDragged) {
    const Zuv::Point<3> wall{-1500, 0, 800};
    settings.frontal = false;
    // With the hook at row 30 the large door reaches from 1100 down to 100. The small one, at 3
    // units to a pixel, covers heights from 890 to 590 only, so it can't be mistaken for the red
    // looked for at 300, which is row 80 of the large one.
    settings.hookPoint = {30, 30, 0};
    SetLocks(PlaneLock);
    place(wall);
    ClearLocks();
    const auto locked = shown();
    settings.frontal = true;
    settings.size = 300;
    place(wall);
    PlacedCutouts(*document)->deselectAll();
    locked->setSelected(true);
    tweaker().startSelected();
    const Zuv::Vector<3> aside{800, 0, 0};
    press(at(wall));
    moveTo(at(wall + aside));
    EXPECT_TRUE(showsRedAt(wall + aside - Up * 500));
    release(at(wall + aside));
    key(KeyChar::Escape);
    EXPECT_TRUE(showsRedAt(wall + aside - Up * 500));
}

TEST_F(TweakingCutouts, BeginsWithTheSelectedOneWhereTheMouseIsOnNone) {
    place(Floor);
    moveTo(at({-2500, -500, 0}));
    choose("twCt"_code);
    EXPECT_TRUE(tweaker().isActive());
    key(KeyChar::Escape);
    shown()->setSelected(false);
    choose("twCt"_code);
    EXPECT_FALSE(tweaker().isActive());
}

TEST_F(TweakingCutouts, ThatAreSelectedGoTogetherByTheHandlesOfEither) {
    const Zuv::Point<3> beside{-2000, -1000, 0};
    place(Floor);
    place(beside);
    CFloatingCutoutImp& placed = *PlacedCutouts(*document);
    // Also selects each cutout it meets, which startSelected relies on below.
    const auto origins = [&] {
        std::vector<Zuv::Point<3>> all;
        placed.root().forEachCutout([&](CFloatingCutoutItem& cutout) {
            cutout.setSelected(true);
            all.push_back(PlacedItem(&cutout)->data().frame.origin);
        });
        return all;
    };
    const auto before = origins();
    tweaker().startSelected();
    // A click on the other cutout's mark chooses that one and leaves the tweak active.
    click(at(beside));  // the mark of the second one
    ASSERT_TRUE(tweaker().isActive());
    const Zuv::Point<3> target{-2000, -1600, 0};
    drag(at(beside), at(target));  // by its hook
    const auto now = origins();
    ASSERT_EQ(now.size(), 2u);
    EXPECT_LT(now[1].distance(target), 10);
    // Both have gone the same way: the difference of their movements is nearly zero.
    EXPECT_LT((now[0] - before[0] - (now[1] - before[1])).length(), 1);

    // The palette's selection counts.
    placed.deselectAll();
    tweaker().followSelection();
    EXPECT_FALSE(tweaker().isActive());
}

TEST_F(TweakingCutouts, EndWithoutAChangeByEscapeAToolOrTheirDocument) {
    place(Floor);
    const auto start = shown();
    // Leaves the button down, so that each ending comes in the middle of a drag.
    const auto startDrag = [&] {
        tweaker().startSelected();
        ASSERT_TRUE(tweaker().isActive());
        press(at(Top));
        moveTo(at(Top + Up * 500));
    };
    startDrag();
    key(KeyChar::Escape);
    // Comes after the end, and must not apply the drag any more.
    release(at(Top + Up * 500));
    EXPECT_FALSE(tweaker().isActive());
    EXPECT_EQ(shown(), start);

    startDrag();
    ChooseTool(ToolMode::Fill);
    release(at(Top));
    EXPECT_FALSE(tweaker().isActive());
    EXPECT_FALSE(shown()) << "still selected";
    start->setSelected(true);
    EXPECT_EQ(shown(), start);

    startDrag();
    // The fixture's handle keeps the document itself alive, so its destructor can still pass it to
    // forget.
    document->closeWindows();
    settle();
    EXPECT_TRUE(document->views().empty());
    EXPECT_FALSE(tweaker().isActive());
    const auto other = ::Testing::openRoom();
    moveTo(::Testing::onWorkspace(*other->views()[0], 100, 100));
}

// Else the next one would have the old size.
TEST_F(TweakingCutouts, AreStillShownByTheToolThatHasPlacedThem) {
    ChooseTool(ToolMode::Cutout);
    CSetCutout& tool = CutoutPanel()->settings;
    tool.installSource(L"door", {door(), {}}, {});
    tool.imageSettings.size = 1000;
    CutoutPanel()->apply();
    click(at(Floor));
    ASSERT_TRUE(shown());
    const auto heightOf = [](const CutoutSettings& s) { return s.size * s.vScale; };
    struct : ToolboxWatcher {
        // Keeps the answer of the latest notification, so the one from finish has to come when
        // colours can be picked again.
        void toolboxChanged() override { canPick = ColourPickAvailable(); }
        bool canPick = true;
    } colours;
    for (const bool isTouched : {false, true}) {
        tweaker().startSelected();
        // In the first round the cutout grows from 1000 to 1500, and the tool follows. In the
        // second it grows from 1500 to 2000, while the tool, whose settings were changed after the
        // start, stays at 1500.
        const double before = heightOf(tool.imageSettings);
        if (isTouched) tool.setReflected(&CutoutSettings::reflectX, true);
        const Zuv::Point<3> top = Floor + Up * before;
        drag(at(top), at(top + Up * 500));
        key(KeyChar::Escape);
        EXPECT_FALSE(tweaker().isActive());
        EXPECT_TRUE(colours.canPick);
        EXPECT_NEAR(heightOf(tool.imageSettings), isTouched ? before : before + 500, 30);
        EXPECT_NEAR(heightOf(shown()->settings), before + 500, 30);
        EXPECT_NEAR(tool.imageSettings.vScale, 1, 1e-9) << "the toolbar shows the size alone";
    }
    const auto placed = shown();
    EXPECT_TRUE(GetPseudoCursor()) << "the next one shows under the mouse";
    ChooseTool(ToolMode::Pan);
    placed->setSelected(true);
    tweaker().startSelected();
    EXPECT_TRUE(GetPseudoCursor());
    key(KeyChar::Escape);
    EXPECT_FALSE(tweaker().isActive());
    EXPECT_FALSE(GetPseudoCursor()) << "the hand places none";
}

// Presses Escape while the first cutout is drawn.
struct Impatient final : ProgressDisplay {
    Impatient() { SetProgressDisplay(this); }
    ~Impatient() override { SetProgressDisplay(nullptr); }
    void begin(const std::wstring&) override {}
    void show(int percent) override {
        // The comparison with 10 comes first, so that an early call doesn't set pressed; after
        // that the exchange lets the key through once only.
        if (percent < 10 || std::exchange(pressed, true)) return;
        std::this_thread::sleep_for(std::chrono::milliseconds(250));  // until the key is looked for again
        keyAhead(KeyChar::Escape);
    }
    void end() override {}
    bool pressed = false;
};

TEST_F(TweakingCutouts, StoppedAtOnceTheyLeaveNothingToUndo) {
    place(Floor);
    const auto start = shown();
    // Tells whether a step was left in the undo buffer: the stopped nudge has to leave the label
    // as it was.
    const int label = document->paintingState.undoBuffer()->undoLabel();
    tweaker().startSelected();
    {
        const Impatient user;
        key(KeyChar::Up);
        EXPECT_TRUE(user.pressed);
    }
    EXPECT_EQ(shown(), start);
    EXPECT_FALSE(tweaker().canUndo());
    EXPECT_EQ(document->paintingState.undoBuffer()->undoLabel(), label);
    // The display is unregistered by now, so nothing presses Escape and the same key moves the
    // door.
    key(KeyChar::Up);
    EXPECT_TRUE(tweaker().canUndo()) << "the user goes on";
    EXPECT_GT(shown()->data().frame.origin.z, start->data().frame.origin.z);
}

TEST_F(TweakingCutouts, CastTheirShadowsAtTheEnd) {
    settings.shadows = true;
    document->cutoutDefaults.lightDirection = Zuv::Vector<3>{0.6, -1.2, 1}.unit();
    place(Floor);
    ASSERT_TRUE(shown()->data().shadow());
    tweaker().startSelected();
    drag(at(Top), at(Top + Up * 500));
    // Shadows are left off while the tweak lasts; finish has them cast.
    EXPECT_FALSE(shown()->data().shadow());
    key(KeyChar::Escape);
    EXPECT_TRUE(shown()->data().shadow());
}

}  // namespace
