/*
 * Drives a document window with made-up events for mouse, keys, pen and wheel, then asks the
 * document and the view what came of them. A test gives places in picture coordinates, which at()
 * turns into workspace points, and isPainted() reads the composited picture at the same
 * coordinates. A stroke goes through press, moveTo and release, with drag and click as short
 * forms, and GetActiveView() names the view that has it in hand until it ends. The tool, the pen,
 * the applicator and the pseudo cursor are shared state outside the view, so the fixture resets
 * the tools before each test and drops the applicator after it.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "platform/testing/soon.h"
#include "platform/workspace.h"
#include "tessavel/documentwindow/viewtools.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/brush/applicator.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/toolboxstate.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// The mouse and the keys over a picture of 640 × 480 at 1:1.
class PictureUnderMouse : public testing::Test, protected ::Testing::Session {
protected:
    // The members are initialised before this body runs, so the view exists here. settle() comes
    // last, so that a test starts with the new zoom in effect.
    PictureUnderMouse() {
        ResetToolPipeline();
        view->setZoom({1, 1}, nullptr, false, true);
        settle();
    }
    // A test may have put its own Spray in the global applicator, so that goes first. The handles
    // are emptied by hand because members are destroyed only after this body, which would be later
    // than endSession().
    ~PictureUnderMouse() override {
        SetCurrentApplicator(nullptr);
        view = nullptr;
        document = nullptr;
        endSession();
    }
    // Worked out anew from the view's present zoom and position. A Point kept across a zoom or a
    // pull still names the same spot of the workspace, but no longer the same pixel of the
    // picture.
    Point at(double x, double y) const { return ::Testing::onWorkspace(*view, x, y); }
    // Takes a dark pixel for paint, so it tells something only where the picture was light before
    // and the brush is dark.
    bool isPainted(int x, int y) const { return document->compositeColourAt(x, y).red < 128; }

    Zuv::Handle<MacVumoDocument> document = ::Testing::openRoom();
    // Must stay below document: members are initialised in the order of their declaration, and
    // this one reads the other.
    Zuv::Handle<VumoView> view = document->views()[0];
};

TEST_F(PictureUnderMouse, TakesStrokesThatCanBeUndone) {
    drag(at(100, 100), at(200, 100));
    EXPECT_TRUE(isPainted(150, 100));
    EXPECT_FALSE(isPainted(150, 200));
    EXPECT_TRUE(document->isModified());
    EXPECT_EQ(GetActiveView(), nullptr);
    const auto history = document->paintingState.undoBuffer();
    ASSERT_TRUE(history->canUndo());
    // Undo goes through the window as a command, the way a menu would send it, and must also take
    // back the modified mark.
    send(Event(Events::CommandProcess).set(Params::Command, {.id = "undo"_code}), view->window());
    EXPECT_FALSE(isPainted(150, 100));
    EXPECT_FALSE(document->isModified());

    // After the undo there is nothing left to take back and the document counts as unmodified. If
    // either check below fails, it is this click or the one beside the picture that left something
    // behind.
    click(at(300, 300), 1, CommandKey);  // lifts the brush
    EXPECT_FALSE(history->canUndo());
    EXPECT_FALSE(document->isModified());
    click(at(-20, 100));  // beside the picture
    EXPECT_FALSE(history->canUndo());
    EXPECT_FALSE(document->isModified());
}

TEST_F(PictureUnderMouse, TheClickThatBringsItToTheFrontLeavesNoMarkButADragPaints) {
    const Zuv::Handle<MacVumoDocument> other = ::Testing::openRoom();
    const Window front = other->views()[0]->window();
    ASSERT_EQ(Window::activeDocument(), front);
    const Point visible = at(50, 200);
    // The left edge of the front window goes 100 to the right of the point, so that the click
    // reaches the window behind it.
    front.move(int(visible.x) + 100, 200);
    click(visible);
    EXPECT_EQ(Window::activeDocument(), view->window());
    EXPECT_FALSE(document->isModified());
    // The window is active by now, so this drag paints like any other. The place of the first
    // click is still clean, and only the second click there leaves a mark.
    drag(at(200, 300), at(260, 300));
    EXPECT_TRUE(isPainted(230, 300));
    EXPECT_FALSE(isPainted(50, 200));
    click(visible);
    EXPECT_TRUE(isPainted(50, 200));

    front.select();
    // The window is behind again, yet a press that turns into a drag paints from its very start:
    // (50, 300) is the place of the press itself, not only of a later move.
    drag(at(50, 300), at(50, 360));
    EXPECT_TRUE(isPainted(50, 300));
    EXPECT_TRUE(isPainted(50, 330));
}

TEST_F(PictureUnderMouse, AStrokeTakesAllMovesThatCameWhileTheProgramWasBusy) {
    press(at(100, 100));
    click(at(100, 100), 1, 0, 2);  // the pen's other button, touched by the finger
    // The release of button 2 must not be taken for the end of the stroke that button 1 began.
    // Were moves merged from here on, the corners below would be lost.
    EXPECT_FALSE(mergesMoves());
    // The path is a zigzag with five straight parts. If only the last move were kept, the stroke
    // would run straight from (100, 100) to (200, 300).
    moveInARow({at(200, 100), at(200, 200), at(100, 200), at(100, 300), at(200, 300)});
    release(at(200, 300));
    // The middle of each part: for example (200, 150) lies between (200, 100) and (200, 200). The
    // straight line that merged moves would give passes through (150, 200) alone of these five, so
    // the other four tell the difference.
    for (const auto& [x, y] : {std::pair(150, 100), {200, 150}, {150, 200}, {100, 250}, {150, 300}})
        EXPECT_TRUE(isPainted(x, y)) << x << " " << y;
    EXPECT_FALSE(isPainted(150, 150));
}

TEST_F(PictureUnderMouse, EscapeEndsAStrokeThatCanStillBeUndone) {
    press(at(100, 100));
    moveTo(at(200, 100));
    EXPECT_EQ(GetActiveView(), view.get());
    // Returns true only if there was something to end. The same call after the release returns
    // false.
    EXPECT_TRUE(view->cancelInteraction());
    EXPECT_EQ(GetActiveView(), nullptr);
    // The button is still down here. Were the stroke alive, this move would paint the line from
    // (200, 100) to (200, 300) and with it (200, 250).
    moveTo(at(200, 300));
    release(at(200, 300));
    EXPECT_FALSE(isPainted(200, 250));
    EXPECT_TRUE(document->paintingState.canUndo());
    EXPECT_FALSE(view->cancelInteraction());
}

// The button is still down, and the mouse goes on.
TEST_F(PictureUnderMouse, EscapeEndsAlsoWhatHasNotPaintedYet) {
    const Zuv::Handle<MacVumoDocument> other = ::Testing::openRoom();
    const Point visible = at(50, 200);
    other->views()[0]->window().move(int(visible.x) + 100, 200);
    // A press on a window behind paints only once it becomes a drag, so nothing is painted yet
    // when it is cancelled. The move that follows must not make a drag of it after all.
    press(visible);
    EXPECT_TRUE(view->cancelInteraction());
    moveTo(at(50, 300));
    release(at(50, 300));
    EXPECT_FALSE(document->isModified());

    view->setZoom({8, 1}, nullptr, false, true);
    for (const ToolMode tool : {ToolMode::Pan, ToolMode::Zoom}) {
        Toolbox().toolMode = tool;
        const Point mouse = at(310, 230);
        press(mouse);
        moveTo({mouse.x + 40, mouse.y});
        EXPECT_TRUE(view->cancelInteraction());
        // Taken after the cancelling, since the first 40 pixels of the pull may already have moved
        // the picture. What counts is that the later moves and the release change neither place
        // nor zoom.
        const Point stands = at(310, 230);
        moveTo({mouse.x + 80, mouse.y + 80});
        release({mouse.x + 80, mouse.y + 80});
        EXPECT_EQ(at(310, 230), stands) << int(tool);
        EXPECT_EQ(view->zoom(), (ZoomRatio{8, 1})) << int(tool);
        EXPECT_FALSE(view->cancelInteraction()) << int(tool);
    }
}

TEST_F(PictureUnderMouse, UndoDuringAStrokeTakesBackThatOneAlone) {
    drag(at(100, 100), at(200, 100));
    press(at(100, 200));
    moveTo(at(200, 200));
    // Comes with the button down. It must remove the second stroke and end it, so that the move to
    // (300, 200) doesn't paint at (250, 200), and it must leave the finished first stroke alone.
    send(Event(Events::CommandProcess).set(Params::Command, {.id = "undo"_code}), view->window());
    moveTo(at(300, 200));
    release(at(300, 200));
    EXPECT_TRUE(isPainted(150, 100));
    EXPECT_FALSE(isPainted(150, 200));
    EXPECT_FALSE(isPainted(250, 200));
}

TEST_F(PictureUnderMouse, AStrokeEndsWithTheButtonEvenWhenADialogHasOpened) {
    press(at(100, 100));
    moveTo(at(200, 100));
    // Opens its dialog while the button is down. The release then comes with the dialog in front,
    // and the stroke has to hear of it all the same.
    document->saveAs();
    settle();
    release(at(200, 100));
    EXPECT_EQ(GetActiveView(), nullptr);
    constexpr int cancel = 2;
    ASSERT_TRUE(answer(cancel));
    // A stroke that was still alive would be carried on from (200, 100) to the start of this drag
    // at (200, 300), and so across (200, 200).
    drag(at(200, 300), at(300, 300));
    EXPECT_FALSE(isPainted(200, 200)) << "no line between the two";
}

TEST_F(PictureUnderMouse, ClosingItsWindowEndsTheStroke) {
    // The second window keeps the document open when the first is closed. The first is selected
    // again so that the press goes to it.
    document->openView();
    view->window().select();
    press(at(100, 100));
    view->window().close();
    EXPECT_EQ(GetActiveView(), nullptr);
    release({500, 500});
    EXPECT_EQ(document->views().size(), 1u);

    Toolbox().toolMode = ToolMode::Zoom;
    // With the zoom tool a press puts up a rectangle as pseudo cursor. That is global, so closing
    // the windows has to take it away.
    press(::Testing::onWorkspace(*document->views()[0], 100, 100));
    EXPECT_TRUE(GetPseudoCursor());
    document->closeWindows();
    EXPECT_FALSE(GetPseudoCursor()) << "its rectangle would follow the mouse in other pictures";
    release({500, 500});
}

// Asks for its points again, as a tool that sprays does.
class Spray final : public Applicator {
public:
    bool addPoint(VumoDocument&, VumoViewBase& view, const StrokePoint& point) override {
        points.push_back(point);
        // Every point asks for the next one, repeated points included, so they go on coming while
        // the view grants it.
        view.repeatPoint(20);
        return true;
    }
    void endStroke(VumoDocument&, VumoViewBase&) override { strokeEnded = true; }
    void applyStroke(VumoDocument&, VumoViewBase&, const std::vector<StrokePoint>&) override {}
    void activate() override {}
    int undoMessage() const override { return 1106; }
    Zuv::Handle<Thumb> makeMark(ThumbInfo&) override { return {}; }
    std::vector<StrokePoint> points;
};

TEST_F(PictureUnderMouse, RepeatsThePointWhileTheMouseRests) {
    const auto spray = Zuv::MakeHandle<Spray>();
    SetCurrentApplicator(spray);
    press(at(100, 100));
    EXPECT_TRUE(soon([&] { return spray->points.size() >= 4; }));
    // A repeated point is the same in all its values, so a resting mouse adds no movement of its
    // own.
    EXPECT_EQ(spray->points.back(), spray->points.front());
    moveTo(at(150, 100));
    EXPECT_TRUE(soon([&] { return spray->points.back().x == 150; }));
    release(at(150, 100));
    // Counted after the release, so a point that came just before it does no harm. From here on
    // none may follow.
    const std::size_t after = spray->points.size();
    pass(0.1);
    EXPECT_EQ(spray->points.size(), after);
}

TEST_F(PictureUnderMouse, FeelsThePenAndItsOtherEnd) {
    const auto spray = Zuv::MakeHandle<Spray>();
    SetCurrentApplicator(spray);
    holdPen(0.25);
    click(at(100, 100));
    ASSERT_FALSE(spray->points.empty());
    EXPECT_NEAR(spray->points.front().pressure, 0.25, 0.01);
    EXPECT_FALSE(Toolbox().recolourSuspended);
    // The second argument turns the pen round. Each change of the pen is followed by a move before
    // the flag is read.
    holdPen(0.25, true);
    moveTo(at(110, 100));
    EXPECT_TRUE(Toolbox().recolourSuspended);
    holdPen({});
    moveTo(at(120, 100));
    EXPECT_FALSE(Toolbox().recolourSuspended);
}

TEST_F(PictureUnderMouse, StrokesAreRepeatedByTheEndOfThePenThatMadeThem) {
    ChooseTool(ToolMode::Brush);
    SetRecolourColour({0, 0, 0});
    // Puts black under the place where the next stroke crosses. The turned pen has to take it away
    // at (150, 100), which only shows if something was there.
    drag(at(150, 50), at(150, 150));
    ASSERT_TRUE(isPainted(150, 100));
    holdPen(1, true);
    drag(at(100, 100), at(200, 100));
    EXPECT_FALSE(isPainted(150, 100));
    holdPen({});
    // The pen is put away by now. Repeated as a brush stroke, the operation would paint (150, 100)
    // black, so a light pixel shows that it remembers the end it was made with.
    for (int time = 0; time < 2; ++time) {
        view->reapplyLastOperation();
        EXPECT_FALSE(isPainted(150, 100)) << time;
    }
    drag(at(100, 200), at(200, 200));
    // The other way round: a brush stroke is repeated while the pen is turned. It must still
    // paint, and the flag must afterwards be what the pen says, not what the repeated stroke
    // needed.
    holdPen(1, true);
    view->reapplyLastOperation();
    EXPECT_TRUE(isPainted(150, 200));
    EXPECT_TRUE(Toolbox().recolourSuspended) << "the pen is still turned round";
    holdPen({});
}

TEST_F(PictureUnderMouse, HeldKeysMakeAnotherToolOfIt) {
    const struct {
        const char* what;
        ToolMode tool;
        bool space;
        std::uint32_t modifiers;
        ZoomRatio zoom;
    } cases[] = {
        {"space and Option", ToolMode::Brush, true, OptionKey, {1, 2}},
        {"space and Control", ToolMode::Brush, true, ControlKey, {2, 1}},
        {"Option", ToolMode::Brush, false, OptionKey, {1, 1}},
        {"zoom tool", ToolMode::Zoom, false, 0, {2, 1}},
        {"zoom tool and Option", ToolMode::Zoom, false, OptionKey, {1, 2}},
    };
    for (const auto& c : cases) {
        // Each case counts from 1:1, so one step gives 2:1 or 1:2 whatever the case before has
        // left.
        view->setZoom({1, 1}, nullptr, false, true);
        Toolbox().toolMode = c.tool;
        app.spaceHeld = c.space;
        click(at(320, 240), 1, c.modifiers);
        EXPECT_EQ(view->zoom(), c.zoom) << c.what;
        EXPECT_FALSE(document->isModified()) << c.what;
    }
    app.spaceHeld = false;
}

TEST_F(PictureUnderMouse, TheHandAndTheMiddleButtonPullIt) {
    view->setZoom({8, 1}, nullptr, false, true);
    // Tells whether the picture went exactly as far as the mouse. At 8:1 the pull of 80 by 40 is
    // 10 by 5 pixels of the picture, so no fraction gets in the way of the comparison.
    const auto pulled = [&](std::uint32_t button) {
        const Point from = at(320, 240);
        drag(from, {from.x + 80, from.y - 40}, 0, int(button));
        const Point now = at(320, 240);
        return now == Point{from.x + 80, from.y - 40};
    };
    EXPECT_TRUE(pulled(3));
    EXPECT_FALSE(document->isModified());
    Toolbox().toolMode = ToolMode::Pan;
    EXPECT_TRUE(pulled(1));
}

TEST_F(PictureUnderMouse, TheZoomToolFillsTheWindowWithItsRectangle) {
    Toolbox().toolMode = ToolMode::Zoom;
    drag(at(100, 100), at(200, 150));
    const Zuv::IntExtent seen = view->visibleRect();
    // The largest corner counts as part of the extent, so a drag to (200, 150) must show pixels up
    // to (199, 149). The view at 1:1 could hold these as well, hence the limit on the width.
    EXPECT_TRUE(Zuv::IntExtent({100, 100}, {199, 149}).isInside(seen));
    EXPECT_LT(seen.max.x - seen.min.x, 160);
    EXPECT_FALSE(GetPseudoCursor());
}

TEST_F(PictureUnderMouse, TheWheelZoomsAroundTheMouse) {
    const Point mouse = at(200, 150);
    wheel(mouse, 2);
    // Each step of the wheel doubles or halves: two steps lead from 1:1 to 4:1, and three back
    // lead over 2:1 and 1:1 to 1:2.
    EXPECT_EQ(view->zoom(), (ZoomRatio{4, 1}));
    const Point now = at(200, 150);
    // One pixel of the picture measures 4 at this zoom, so the point under the mouse may be off by
    // that much.
    EXPECT_NEAR(now.x, mouse.x, 4);
    EXPECT_NEAR(now.y, mouse.y, 4);
    wheel(mouse, -3);
    EXPECT_EQ(view->zoom(), (ZoomRatio{1, 2}));
    view->setZoom({12, 1}, nullptr, false, true);
    wheel(mouse, 1);
    // Doubling 12:1 would give 24:1. The zoom stops at its limit instead.
    EXPECT_EQ(view->zoom(), view->maxZoom());
}

TEST_F(PictureUnderMouse, ScreenModesGiveTheWindowItsPlaceBack) {
    const Bounds before = view->window().bounds(WindowPart::Structure);
    SetViewScreenMode(view.get(), VumoView::FullScreen);
    settle();
    EXPECT_EQ(view->window().bounds(WindowPart::Content), Workspace::bounds());
    EXPECT_FALSE(Workspace::isMenuBarVisible());
    // Goes from one mode straight to the next. The place to return to is the one before full
    // screen, not the one the window had between the two.
    SetViewScreenMode(view.get(), VumoView::Maximised);
    SetViewScreenMode(view.get(), VumoView::Normal);
    settle();
    EXPECT_EQ(view->window().bounds(WindowPart::Structure), before);
}

TEST_F(PictureUnderMouse, MinimisingAPictureThatFillsTheScreenLeavesItsTitleBar) {
    const Bounds before = view->window().bounds(WindowPart::Structure);
    SetViewScreenMode(view.get(), VumoView::FullScreen);
    // Collapsing has to leave full screen too, and the title bar that remains stands at the old
    // top edge. Opened again, the window has its normal bounds and doesn't fill the screen.
    view->window().setCollapsed(true);
    settle();
    EXPECT_FALSE(Workspace::isFullScreen());
    EXPECT_EQ(view->window().bounds(WindowPart::Structure).top, before.top);
    view->window().setCollapsed(false);
    EXPECT_EQ(view->window().bounds(WindowPart::Structure), before);
}

}  // namespace
