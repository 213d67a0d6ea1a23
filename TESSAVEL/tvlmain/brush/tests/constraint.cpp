/*
 * Feeds mouse positions to a Constraint and checks the pixels and world points it returns, on
 * blank pictures, in a room under several cameras and on a ground plane. A constraint gets its
 * start first, then positions through apply, and worldPoint afterwards tells where the last
 * settled position lies in space. The document supplies the projection and the depths that link
 * pixels to world points, so it is set up before a constraint is used.
 */
#include "tvlmain/brush/constraint.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tvlmain/program.h"
#include "tvlmain/pseudocursor/constraintpc.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/testing/viewof.h"
#include "zuvvumo/cubemap.h"

namespace {

class ConstraintTest : public testing::Test {
protected:
    void SetUp() override { UseTestTexts(); }

    // Where the world's axis through the pixel's surface point leads to.
    PixelPoint along(PixelPoint from, const Zuv::Vector<3>& way) {
        // The depth at the pixel gives the surface point to set out from, so the room must already
        // be in the document.
        const auto world = document.pixelToWorld(from.x, from.y, document.compositeDepthAt(from.x, from.y));
        const auto pixel = document.projection()->worldToPixel(world + way);
        return {int(std::lround(pixel.x)), int(std::lround(pixel.y))};
    }
    static double distance(PixelPoint a, PixelPoint b) { return std::hypot(a.x - b.x, a.y - b.y); }

    TestDocument document;
    const PixelPoint floor{320, 420};
};

// For the modes that find their direction from the mouse movement instead of being given one.
constexpr Zuv::Vector<3> NoAxis;

}  // namespace

TEST_F(ConstraintTest, ChoosesTheRowOrColumnOnceTheMouseHasMoved) {
    document.createNew(BlankParams(200, 200));
    const struct {
        // Measured from the start at 100, 100. Equal distances choose the column, so 105, 105
        // gives 100, 105, while 106, 105 is wider than high and gives the row. Results may lie
        // outside the picture, as -50 does.
        PixelPoint to, result;
    } cases[] = {{{103, 100}, {103, 100}},  // too near to tell
                 {{104, 100}, {104, 100}},
                 {{105, 105}, {100, 105}},
                 {{106, 105}, {106, 100}},
                 {{-50, 90}, {-50, 100}}};
    for (const auto& c : cases) {
        // A new one for each case, because with the lock on, the first choice would hold for the
        // cases after it.
        Constraint constraint(Constraint::HorizontalVertical, NoAxis, document, {}, true);
        constraint.start({100, 100});
        EXPECT_EQ(constraint.apply(c.to, true), c.result) << c.to.x;
    }
    for (const bool lock : {true, false}) {
        Constraint constraint(Constraint::HorizontalVertical, NoAxis, document, {}, lock);
        // Without a call of start, the first position applied becomes the start.
        constraint.apply({100, 100}, true);
        constraint.apply({120, 101}, true);
        // The move to 120, 101 chose the row. Locked, it stays, and y remains 100; unlocked, the
        // choice is made anew, and 50 down against 1 across gives the column.
        EXPECT_EQ(constraint.apply({101, 150}, true), lock ? PixelPoint(101, 100) : PixelPoint(100, 150));
        constraint.reset();
        // Comes back unchanged because reset dropped the start as well as the row, making this
        // position a new start. The old row would have given 10, 100.
        EXPECT_EQ(constraint.apply({10, 20}, true), PixelPoint(10, 20));
    }
}

TEST_F(ConstraintTest, FollowsTheAxesOfTheWorld) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::Parallel}) {
        document.reset();
        MakeRoom(document, {kind});
        for (const Zuv::Vector<3>& axis : {Zuv::Vector<3>{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}) {
            const PixelPoint target = along(floor, axis * 500);
            // An axis seen nearly end on would leave too few pixels to tell it from the others.
            ASSERT_GT(distance(floor, target), 20);
            Constraint nearest(Constraint::WorldAxes, NoAxis, document, {}, true);
            nearest.start(floor);
            // The mouse is off the target by 3 and 2 pixels, about 3.6 in all, so the nearest
            // point on the axis is at most that far away, and 4 leaves room for rounding.
            EXPECT_LE(distance(nearest.apply({target.x + 3, target.y + 2}, true), target), 4);
            Zuv::Point<3> world;
            ASSERT_TRUE(nearest.worldPoint(world));
            const auto start =
                document.pixelToWorld(floor.x, floor.y, document.compositeDepthAt(floor.x, floor.y));
            // Far looser than the pixel check, since a pixel or two along the axis can be many
            // units in the room.
            EXPECT_LT((world - start - axis * 500).length(), 60);

            Constraint given(Constraint::Axis, axis, document, {}, true);
            given.start(floor);
            EXPECT_LE(distance(given.apply({target.x + 3, target.y + 2}, true), target), 4);
        }
    }
}

TEST_F(ConstraintTest, KeepsToItsPlane) {
    MakeRoom(document, {});
    const WorldPlane ground(Zuv::Plane({0, 0, 1}, {0, 0, 0}), document, 0);
    Constraint upwards(Constraint::Axis, {0, 0, 1}, document, ground, true);
    upwards.start(floor);
    // The axis stands at right angles to the ground, so the start is the one point they share and
    // the result can't leave it.
    EXPECT_EQ(upwards.apply({320, 300}, true), floor);

    // The column ends at the horizon.
    Constraint column(Constraint::HorizontalVertical, NoAxis, document, ground, true);
    column.start(floor);
    const PixelPoint end = column.apply({330, 5}, true);
    EXPECT_EQ(end.x, floor.x);
    bool shows = false;
    ground.pointAt(end.x, end.y, shows);
    EXPECT_TRUE(shows);
    EXPECT_GT(end.y, 5);
    // The segment is changed in place: the end on the ground stays, and the one above the horizon
    // is pulled back to where the plane still shows.
    PixelPoint a{300, 400}, b{300, -200};
    column.clipSegment(a, b);
    EXPECT_EQ(a, PixelPoint(300, 400));
    EXPECT_GT(b.y, -200);
}

TEST_F(ConstraintTest, RunsAroundTheEyeInACubeMap) {
    constexpr int S = 100;
    MakeRoom(document, {CameraKind::CubeMap, 0, S});
    const PixelPoint from{50, 60};
    // Neighbouring directions can lie on faces far apart in the picture, so results are compared
    // as directions from the eye and not by pixel distance.
    const auto way = [&](PixelPoint p) { return CubePixelToDirection(S, p).unit(); };
    // Upright: over the upper edge of the first face into the one above.
    Constraint upright(Constraint::HorizontalVertical, NoAxis, document, {}, true);
    upright.start(from);
    upright.apply({51, 40}, true);
    // Faces lie side by side, S pixels wide, so x 455 is column 55 of face 4.
    const PixelPoint above = upright.apply({4 * S + 55, 80}, true);
    EXPECT_EQ(above.x / S, 4);
    // An upright line and the eye span an upright plane, in which x to z stays the same however
    // high the direction points.
    EXPECT_NEAR(way(above).x / way(above).z, way(from).x / way(from).z, 0.05);
    // Along the world's x axis: in one plane with the eye, the start and the axis.
    Constraint along(Constraint::WorldAxes, NoAxis, document, {}, true);
    along.start(from);
    const auto world = document.pixelToWorld(from.x, from.y, document.compositeDepthAt(from.x, from.y));
    const auto on = document.projection()->worldToPixel(world + Zuv::Vector<3>{800, 0, 0});
    const PixelPoint target{int(std::lround(on.x)), int(std::lround(on.y))};
    const PixelPoint result = along.apply({target.x, target.y + 2}, true);
    // The cosine of about 4.4 degrees, which allows for the 2 pixels the mouse is off the line.
    EXPECT_GT(dot(way(result), way(target)), 0.997);
}

TEST_F(ConstraintTest, ALineThatPassesTheEyeLeadsFarAway) {
    MakeRoom(document, {});
    Constraint constraint(Constraint::Axis, {3, 4, 0}, document, {}, true);
    constraint.start(floor);
    constraint.apply({320, 300}, true);
    constraint.apply({320, -2000}, true);  // above the horizon: the line's nearest point is behind the eye
    Zuv::Point<3> world;
    ASSERT_TRUE(constraint.worldPoint(world));
    EXPECT_GT(document.projection()->worldToPixel(world).z, 0);
}

TEST_F(ConstraintTest, ALineToItsVanishingPointLeadsFarAway) {
    // The odd size puts the middle exactly on pixel 320, 240. The camera set below looks along y,
    // so lines along y vanish there.
    MakeRoom(document, {CameraKind::Perspective, 641, 481});
    ProjectionParams camera = document.camera;
    camera.viewXAxis = {1, 0, 0};
    camera.viewYAxis = {0, 0, 1};
    camera.viewDirection = {0, 1, 0};
    document.setProjectionParams(camera);
    Constraint constraint(Constraint::Axis, {0, 1, 0}, document, {}, true);
    // Starts from a point in space, well to the side of the eye, so that the line is not seen end
    // on.
    constraint.startAtPoint({-3000, 0, 0});
    constraint.apply({320, 300}, true);
    EXPECT_EQ(constraint.apply({320, 240}, true), PixelPoint(320, 240));
    Zuv::Point<3> world;
    ASSERT_TRUE(constraint.worldPoint(world));
    // The line reaches its vanishing point only at infinity, yet the world point has to be one
    // with a usable depth.
    EXPECT_GT(document.projection()->worldToPixel(world).z, NoDepth);
}

TEST_F(ConstraintTest, ALookAheadSettlesNothing) {
    document.createNew(BlankParams(200, 200));
    Constraint constraint(Constraint::HorizontalVertical, NoAxis, document, {}, true);
    Zuv::Point<3> world;
    constraint.start({100, 100});
    // With false, the row is used for this answer but not kept: despite the lock, the next call is
    // free to choose the column, and there is no world point yet.
    EXPECT_EQ(constraint.apply({150, 110}, false), PixelPoint(150, 100));
    EXPECT_FALSE(constraint.worldPoint(world));
    EXPECT_EQ(constraint.apply({110, 150}, true), PixelPoint(100, 150));
    EXPECT_TRUE(constraint.worldPoint(world));
    constraint.apply({110, 400}, true);
    EXPECT_FALSE(constraint.worldPoint(world));  // outside the picture
}

TEST_F(ConstraintTest, ItsLineIsShownWhileItIsActive) {
    // Keeps the ends of the last line drawn, in place of drawing it.
    class LineView final : public ViewOf {
    public:
        using ViewOf::ViewOf;
        void drawLine(Platform::Context&, PixelPoint a, PixelPoint b) override { from = a, to = b; }
        PixelPoint from, to;
    };
    document.createNew(BlankParams(200, 200));
    LineView view(document);
    const Zuv::Handle<Constraint> constraint =
        new Constraint(Constraint::HorizontalVertical, NoAxis, document, {}, false);
    const auto cursor = ConstraintPC::create(*constraint, {50, 50});
    EXPECT_TRUE(cursor->isDrag());
    auto& context = *reinterpret_cast<Platform::Context*>(&view);  // only passed on
    constraint->setActivationCallback([] { return false; });
    cursor->draw(context, {90, 60}, view);
    // While the callback says no, the line runs to the mouse itself. Once it says yes, the same
    // cursor draws to 90, 50, since 40 across against 10 down gives the row.
    EXPECT_EQ(view.to, PixelPoint(90, 60));
    constraint->setActivationCallback([] { return true; });
    cursor->draw(context, {90, 60}, view);
    EXPECT_EQ(view.from, PixelPoint(50, 50));
    EXPECT_EQ(view.to, PixelPoint(90, 50));
}
