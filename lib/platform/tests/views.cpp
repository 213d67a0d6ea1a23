/*
 * Checks views as a tree: their order, geometry, drawing, mouse tracking and lifetime, in a window
 * made anew for each test. Handlers write what they hear to log or to local variables, and the
 * tests compare these entries in order. settle() lets pending work finish, so that it isn't taken
 * for the effect of the step under test. A view inside the tree goes with its parent or window,
 * while one that was taken out needs its own dispose().
 */
#include "platform/view.h"

#include <gtest/gtest.h>

#include "platform/context.h"
#include "platform/control.h"
#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/testing/driver.h"

namespace Platform {
namespace {

using namespace Testing;

using Log = std::vector<std::string>;

struct Views : ::testing::Test {
    Window window = Window::create(WindowClass::Document, {}, {100, 100, 500, 400});
    Log log;

    Views() {
        window.show();
        window.select();
        settle();
    }
    // Also runs after a test that has disposed of the window itself, so dispose() may get a window
    // that is gone.
    ~Views() override {
        window.dispose();
        settle();
    }

    // The view has no parent yet, so a test can set its layout or pick its parent before it joins
    // a tree.
    static View make(const Rect& frame) {
        View view;
        EXPECT_EQ(View::create(PlainViewClass, view), NoError);
        view.setFrame(frame);
        view.setVisible(true);
        return view;
    }
    View add(const Rect& frame) {
        const View view = make(frame);
        window.contentView().addSubview(view);
        return view;
    }
};

TEST_F(Views, KeepTheirOrderAndFractionsInATreeThatTellsItsChanges) {
    const View parent = add({10, 20, 200, 100});
    Handler::install(
        parent, {Events::ControlSubviewAdded, Events::ControlSubviewRemoved, Events::ControlBoundsChanged},
        [&](HandlerCall&, const Event& event) {
            log.push_back(std::to_string(event.kind()));
            // Only listens: the unhandled answer lets the event go on.
            return EventNotHandled;
        });
    const View a = make({0.25, 0, 50.5, 20}), b = make({0, 0, 10, 10}), c = make({0, 0, 10, 10});
    for (const View& view : {a, b, c}) parent.addSubview(view);
    EXPECT_EQ(parent.subviews(), (std::vector{a, b, c}));
    // 0.25 and 50.5 come back as they were, so frames aren't rounded to whole pixels.
    EXPECT_EQ(a.frame(), (Rect{0.25, 0, 50.5, 20}));

    // The list runs from back to front. Putting a in front of b turns a, b, c into b, a, c.
    a.placeInFrontOf(b);
    EXPECT_EQ(parent.subviews(), (std::vector{b, a, c}));
    c.placeBehind(a);
    EXPECT_EQ(parent.subviews(), (std::vector{b, c, a}));
    // With an empty view to refer to, b goes in front of all its siblings, to the end of the list.
    b.placeInFrontOf({});
    EXPECT_EQ(parent.subviews(), (std::vector{c, a, b}));

    EXPECT_EQ(a.addSubview(parent), BadParameter) << "a view can't lie in itself";
    // Outside the tree a has no window but lives on, so the disposal of parent below doesn't reach
    // it.
    a.removeFromParent();
    EXPECT_EQ(a.window(), Window());
    EXPECT_TRUE(a.exists());
    // Three additions and one removal. Neither the changes of order nor the refused addSubview()
    // are told as such.
    EXPECT_EQ(log, (Log{"152", "152", "152", "153"}));

    // The subviews' own changes don't reach the parent.
    log.clear();
    b.moveBy(1, 1);
    parent.setFrame({10, 20, 300, 100});
    // The same frame again is no change, so the two calls leave a single entry.
    parent.setFrame({10, 20, 300, 100});
    EXPECT_EQ(log, Log{"154"});

    parent.dispose();
    EXPECT_FALSE(b.exists());
    EXPECT_TRUE(a.exists());
    a.dispose();
}

TEST_F(Views, FollowTheEdgesOfTheirParent) {
    const View parent = add({0, 0, 200, 100});
    // The parent grows by 100 across and 50 down. Tied to no edge, a view stays. Tied to right and
    // bottom it moves, to 10 + 100 = 110 and 10 + 50 = 60. Tied to all four it stretches, to 50 +
    // 100 = 150 by 20 + 50 = 70.
    const struct {
        View::Layout layout;
        Rect wanted;
    } cases[] = {{{}, {10, 10, 50, 20}},
                 {{.right = true, .bottom = true}, {110, 60, 50, 20}},
                 {{.left = true, .top = true, .right = true, .bottom = true}, {10, 10, 150, 70}}};
    std::vector<View> views;
    for (const auto& c : cases) {
        views.push_back(make({10, 10, 50, 20}));
        views.back().setLayout(c.layout);
        parent.addSubview(views.back());
    }
    window.hide();  // it happens unseen, too
    parent.setFrame({0, 0, 300, 150});
    for (std::size_t i = 0; i < views.size(); i++) EXPECT_EQ(views[i].frame(), cases[i].wanted) << i;
}

TEST_F(Views, ConvertAmongViewWindowAndWorkspace) {
    const View outer = add({10, 20, 200, 100}), inner = make({5, 6, 50, 50});
    outer.addSubview(inner);
    const Bounds content = window.bounds(WindowPart::Content), frame = window.bounds(WindowPart::Structure);
    // The origin of inner lies 10 + 5 = 15 across and 20 + 6 = 26 down in the content, so its
    // point (1, 1) is 16 and 27 from the content's corner.
    EXPECT_EQ(inner.convert(Point{1, 1}, Coordinates::View, Coordinates::Workspace),
              (Point{content.left + 16.0, content.top + 27.0}));
    // Window coordinates begin at the corner of the structure, so the distance from there to the
    // content is added.
    EXPECT_EQ(inner.convert(Point{1, 1}, Coordinates::View, Coordinates::Window),
              (Point{content.left - frame.left + 16.0, content.top - frame.top + 27.0}));
    // Between the two views only inner's place in outer counts: 1 + 5 and 1 + 6.
    EXPECT_EQ(View::convert({1, 1}, inner, outer), (Point{6, 7}));
}

TEST_F(Views, OfTheProgramsClassesLiveFromConstructToDestruct) {
    // The data of one object of the class. The procedure allocates it at the construct, hands it
    // over as Params::Instance, and gets it back as instance to delete it at the destruct.
    struct Instance {
        Log& log;
        Handler handler;
    };
    const auto procedure = [this](HandlerCall& call, const Event& event, void* instance) -> Status {
        if (event.is(Events::ObjectConstruct)) {
            auto* made = new Instance{log, {}};
            // Installed while the object is still being constructed, which is early enough to hear
            // ControlInitialize.
            made->handler =
                Handler::install(event.valueOr(Params::ConstructedObject, {}), {Events::ControlInitialize},
                                 [made](HandlerCall& rest, const Event& initialise) {
                                     made->log.push_back("features");
                                     const Status status = rest.callNext(initialise);
                                     // Set after callNext(), so that nothing the next handler
                                     // writes there can replace it.
                                     initialise.set(Params::Features, ControlFeature::SupportsEmbedding);
                                     return status;
                                 });
            log.push_back("construct");
            event.set(Params::Instance, made);
            return NoError;
        }
        if (event.is(Events::ObjectInitialize)) {
            // The log entry waits for callNext(), so whatever the base class does to initialise
            // comes before it in the log.
            const Status status = call.callNext(event);
            log.push_back("initialise");
            return status;
        }
        // Anything that is neither construct nor initialise ends here and deletes the instance. A
        // further kind of event needs its own branch above this.
        log.push_back("destruct");
        delete static_cast<Instance*>(instance);
        return EventNotHandled;
    };
    ASSERT_EQ(registerClass("test.view", PlainViewClass, procedure), NoError);
    EXPECT_EQ(registerClass("test.view", PlainViewClass, procedure), ClassExists);
    ASSERT_EQ(
        registerClass("test.broken", PlainViewClass, [](auto&, const Event&, void*) { return BadParameter; }),
        NoError);

    View view;
    // The status of a failing construct comes back unchanged, and view stays empty after this
    // failure and the next.
    EXPECT_EQ(View::create("test.broken", view), BadParameter);
    EXPECT_EQ(View::create("test.missing", view), ClassNotFound);
    EXPECT_FALSE(view);
    ASSERT_EQ(View::create("test.view", view), NoError);
    EXPECT_EQ(log, (Log{"construct", "features", "initialise"}));
    // Instances are asked for by class name; a class the view doesn't belong to gives null.
    EXPECT_NE(view.instance("test.view"), nullptr);
    EXPECT_EQ(view.instance("test.broken"), nullptr);
    EXPECT_TRUE(Control(view).features() & ControlFeature::SupportsEmbedding);

    // With its window, and not under the feet of its own handler.
    window.contentView().addSubview(view);
    Handler::install(view, {Events::ControlBoundsChanged}, [&](HandlerCall&, const Event&) {
        window.dispose();
        log.push_back("handled");
        return NoError;
    });
    log.clear();
    view.setFrame({0, 0, 5, 5});
    // The handler disposes of the window and so of its own view, yet handled comes first: the
    // instance has to outlive the code that is still running.
    EXPECT_EQ(log, (Log{"handled", "destruct"}));
}

TEST_F(Views, DrawAtOnceAndOnlyWhatScrollingLaysBare) {
    const View view = add({0, 0, 200, 100});
    std::vector<Rect> drawn;
    Handler::install(view, {Events::ControlDraw, Events::ControlGetPartRegion},
                     [&](HandlerCall&, const Event& event) {
                         if (event.is(Events::ControlGetPartRegion)) {
                             event.set(Params::DrawArea, view.bounds());
                             return NoError;
                         }
                         event.valueOr(Params::DrawContext, nullptr)->fillRect(view.bounds());
                         drawn.push_back(event.valueOr(Params::DrawArea, {}).bounds());
                         return NoError;
                     });
    // Draws during the call, without settle(), and asks for no more than the given rectangle.
    view.draw({10, 10, 20, 20});
    EXPECT_EQ(drawn, (std::vector{Rect{10, 10, 20, 20}}));
    settle();
    drawn.clear();
    view.scrollPixels(view.bounds(), 0, -30);
    settle();
    // The picture moves up by 30, so of the height of 100 the strip from 70 down is laid bare. The
    // rest is moved, not drawn again.
    EXPECT_EQ(drawn, (std::vector{Rect{0, 70, 200, 30}}));
}

TEST_F(Views, HearTheMouseEnterBeforeItsFirstMove) {
    const View view = add({50, 50, 100, 100});
    // The corner lies inside the whole, so the mouse can be in both at once. The returned numbers
    // tell the two apart in the handler.
    const std::uint64_t whole = view.addTrackingArea(), corner = view.addTrackingArea({0, 0, 10, 10});
    Handler::install(
        view, {Events::ControlTrackingAreaEntered, Events::ControlTrackingAreaExited},
        [&](HandlerCall&, const Event& event) {
            log.push_back((event.is(Events::ControlTrackingAreaEntered) ? "in " : "out ") +
                          std::string(event.valueOr(Params::TrackingArea, 0) == whole ? "view" : "corner"));
            return NoError;
        });
    Handler::install(window, {Events::MouseMoved}, [&](HandlerCall&, const Event&) {
        log.push_back("moved");
        return EventNotHandled;
    });
    const auto at = [&](double x, double y) {
        return view.convert(Point{x, y}, Coordinates::View, Coordinates::Workspace);
    };
    moveTo(at(-20, -20));
    // Drops what the way to the starting point has logged.
    log.clear();
    moveTo(at(50, 50));
    moveTo(at(5, 5));
    moveTo(at(-20, 5));
    // One moved for each of the three moves. Crossing the edge of the view is told before the
    // move, entering the corner from within the view after it.
    EXPECT_EQ(log, (Log{"in view", "moved", "moved", "in corner", "out view", "out corner", "moved"}));
    EXPECT_EQ(view.removeTrackingArea(corner), NoError);
    // A number is used up by its first removal.
    EXPECT_EQ(view.removeTrackingArea(corner), BadParameter);
}

TEST_F(Views, FollowTheMouseThemselvesAndReportThePartAsAHit) {
    const View view = add({50, 50, 100, 100});
    int hit = 0;
    Point last;
    Handler::install(view, {Events::ControlHitTest, Events::ControlTrack},
                     [&](HandlerCall&, const Event& event) {
                         if (event.is(Events::ControlTrack)) {
                             // Stays here until a step other than Dragged arrives. That step isn't
                             // copied to last, which therefore holds the place of the last drag.
                             TrackedMouse mouse;
                             while ((mouse = trackMouse()).step == MouseStep::Dragged) last = mouse.where;
                         }
                         // Both events answer with part 2; after the tracking it is what the
                         // window's handler receives with ControlHit.
                         event.set(Params::Part, 2);
                         return NoError;
                     });
    Handler::install(window, {Events::ControlHit}, [&](HandlerCall&, const Event& event) {
        hit = event.valueOr(Params::Part, 0);
        return NoError;
    });
    // The view is 100 wide, so its right edge is 50 from the middle and the drag ends 250 beyond
    // it.
    const Point from = middleOf(view), to{from.x + 300, from.y};
    drag(from, to);
    EXPECT_EQ(last, to) << "also outside the view";
    EXPECT_EQ(hit, 2);
}

}  // namespace
}  // namespace Platform
