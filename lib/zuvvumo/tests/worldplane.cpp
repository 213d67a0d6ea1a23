/*
 * Checks a plane prepared for a projection: at which depth each pixel sees it, how far points are
 * from it, and whether they are in front of it, on it or behind it. The reference is the plain
 * way, taking the pixel to the world and measuring there. A WorldPlane built from a projection
 * gets its tolerance in world units, one built from a document gets a factor of the pixel size.
 * The last tests cover cube-map pixels that exist twice and targets moved back to where the plane
 * shows.
 */
#include "zuvvumo/worldplane.h"

#include <gtest/gtest.h>

#include <cmath>

#include "zuvvumo/cubemap.h"
#include "zuvvumo/testing/testframe.h"

using Zuv::Plane;
using Zuv::Point;
using Zuv::Vector;

namespace {

// Depth codes of a thousandth of a unit, from 1 unit on.
ProjectionParams FineCamera(CameraKind kind) {
    ProjectionParams camera = TestCamera(kind);
    // There are 4294967294 steps of 0.001, so a surface d units ahead has the code (d - 1) * 1000:
    // 7 units ahead is 6000.
    camera.farDepth = 1 + 4294967.294;
    return camera;
}

// In the world, from the camera frame of TestCamera.
Plane PlaneInFront(const Vector<3>& normal, const Point<3>& point) {
    // Arguments come as right, up, ahead, but in the world ahead is y and up is z, hence the swap.
    // The normal (0, 0, -1) points back at the eye, so the eye is on the positive side.
    return {{normal.x, normal.z, normal.y}, {10 + point.x, 20 + point.z, 30 + point.y}};
}

}  // namespace

// Whatever the projection: the point at the plane's depth lies on the plane, and distances are those of the
// world.
TEST(WorldPlane, AgreesWithTheWorld) {
    const struct {
        CameraKind kind;
        int width, height;
        WorldPlane::Kind prepared;
    } cases[] = {{CameraKind::Perspective, 60, 40, WorldPlane::Kind::Perspective},
                 {CameraKind::Parallel, 60, 40, WorldPlane::Kind::Parallel},
                 {CameraKind::CubeMap, 60, 10, WorldPlane::Kind::CubeMap}};
    const Plane ahead = PlaneInFront({0.3, 0.2, -1}, {0, 0, 7});
    const Plane floor = PlaneInFront({0.1, 1, -0.2}, {0, -3, 0});
    for (const auto& c : cases) {
        SCOPED_TRACE(int(c.kind));
        const TestFrame document(c.width, c.height, FineCamera(c.kind));
        const ViewProj& projection = *document.projection();
        // The reversed plane lies in the same place with the signs of its distances turned. The
        // floor ends at a horizon, which brings in pixels that don't see the plane.
        for (const Plane& plane : {ahead, ahead.reversed(), floor}) {
            const WorldPlane prepared(plane, projection, 0.01);
            const WorldPlane other(ahead, projection, 0);
            EXPECT_EQ(prepared.kind(), c.prepared);
            int shown = 0;
            for (int x = 0; x < c.width; ++x) {
                for (int y = 0; y < c.height; ++y) {
                    bool inFront;
                    const Point<3> point = prepared.pointAt(x, y, inFront);
                    EXPECT_NEAR(prepared.distanceAt(x, y, 5000),
                                plane.distance(projection.pixelToWorld(x, y, 5000)), 1e-6);
                    std::uint32_t code = 0;
                    const bool depth = prepared.depthAt(code, x, y);
                    EXPECT_EQ(depth, inFront);
                    // Before the nearest surface the depth is negative while its code is held at
                    // 0, so the two couldn't agree below.
                    if (!inFront || point.z < 0 || point.z > 1e8) continue;

                    ++shown;
                    EXPECT_NEAR(plane.distance(projection.pixelToWorld(point)), 0, 1e-4);
                    // Rounding to a whole code moves the depth by up to half a code.
                    EXPECT_NEAR(code, point.z, 0.500001);
                    EXPECT_NEAR(prepared.distanceOfPoint({point.x, point.y, point.z + 5}),
                                plane.distance(projection.pixelToWorld(point.x, point.y, point.z + 5)), 1e-4);
                    bool otherInFront;
                    const Point<3> behind = other.pointAt(x, y, otherInFront);
                    if (!otherInFront || behind.z > 1e8) continue;
                    EXPECT_NEAR(prepared.planeDistanceAt(x, y, other),
                                plane.distance(projection.pixelToWorld(behind)), 1e-3);
                }
            }
            // Keeps the test from passing by skipping its pixels: at 60 by 40, more than 480 have
            // to get this far.
            EXPECT_GT(shown, c.width * c.height / 5);
        }
    }
}

TEST(WorldPlane, TellsWhatHidesWhat) {
    using enum PlaneSide;
    const Plane ahead = PlaneInFront({0, 0, -1}, {0, 0, 7});  // at code 6000
    const Plane behind = PlaneInFront({0, 0, -1}, {0, 0, -7});
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap}) {
        const TestFrame document(606, 101, FineCamera(kind));
        const WorldPlane plane(ahead, *document.projection(), 0.1);
        // The tolerance of 0.1 units is 100 codes, so On reaches from about 5900 to 6100. A pixel
        // with NoDepth counts as farther than the plane.
        const struct {
            std::uint32_t code;
            PlaneSide side;
        } cases[] = {{0, InFront}, {5800, InFront}, {5950, On},
                     {6050, On},   {6200, Behind},  {NoDepth, Behind}};
        for (const auto& c : cases) {
            EXPECT_EQ(plane.classifyDepth(50, 50, c.code), c.side) << c.code;
            EXPECT_EQ(plane.classifyPoint({50, 50, double(c.code)}), c.side) << c.code;
        }
        EXPECT_EQ(WorldPlane(behind, *document.projection(), 0).classifyDepth(50, 50, 100), Invisible);
    }
}

TEST(WorldPlane, SeenEdgeOnCoversItsLine) {
    const TestFrame document(201, 201, FineCamera(CameraKind::Parallel));  // 0.01 units a pixel
    // Half a unit to the right is column 100 + 50 = 150. The tolerance of 0.015 is one and a half
    // pixels, so columns 149 to 151 belong to the line, and there the depth is given as 0, the
    // nearest.
    const WorldPlane plane(PlaneInFront({1, 0, 0}, {0.5, 0, 0}), *document.projection(), 0.015);
    EXPECT_EQ(plane.kind(), WorldPlane::Kind::EdgeOn);
    std::uint32_t code = 5;
    EXPECT_FALSE(plane.depthAt(code, 148, 7));
    EXPECT_TRUE(plane.depthAt(code, 149, 7));
    EXPECT_EQ(code, 0u);
    EXPECT_EQ(plane.classifyDepth(151, 0, 9), PlaneSide::On);
    EXPECT_EQ(plane.classifyDepth(152, 0, 9), PlaneSide::Invisible);
    EXPECT_NEAR(plane.distanceAt(160, 0, 9), 0.1, 1e-9);

    PixelPoint target{10, 10};
    // Column 10 is off the line, so the target is brought back to column 150.
    EXPECT_EQ(plane.clippedDepthAt({150, 3}, target), 0);
    EXPECT_EQ(target.x, 150);
}

TEST(WorldPlane, DepthsStayWithinTheCodes) {
    const TestFrame document(201, 201, TestCamera(CameraKind::Perspective));
    std::uint32_t code = 7;
    // True says that the pixel sees the plane, not that the depth is within range: this one lies
    // beyond the last code and comes out as NoDepth.
    EXPECT_TRUE(WorldPlane(PlaneInFront({0, 0, -1}, {0, 0, 5e9}), document, 1).depthAt(code, 100, 100));
    EXPECT_EQ(code, NoDepth);
    // Half a unit ahead is before the nearest surface, which is 1 unit ahead, so the code stops at
    // 0.
    EXPECT_TRUE(WorldPlane(PlaneInFront({0, 0, -1}, {0, 0, 0.5}), document, 1).depthAt(code, 100, 100));
    EXPECT_EQ(code, 0u);
    // Through the eye: at every pixel on its visible side, nearer than any depth.
    EXPECT_TRUE(WorldPlane(PlaneInFront({0, 1, 0}, {0, 0, 0}), document, 1).depthAt(code, 100, 10));
    EXPECT_EQ(code, 0u);

    // A default plane prepares to None, for which a depth counts as On.
    const WorldPlane none(Plane(), TestFrame(10, 10), 1);
    EXPECT_EQ(none.kind(), WorldPlane::Kind::None);
    EXPECT_EQ(none.classifyDepth(1, 1, 1), PlaneSide::On);
}

// The factor counts diagonals of a pixel at the farthest depth.
TEST(WorldPlane, ToleranceFollowsThePixels) {
    const TestFrame document(201, 201, FineCamera(CameraKind::Parallel));  // diagonals of 0.01414 units
    const Plane ahead = PlaneInFront({0, 0, -1}, {0, 0, 7});
    // Ten diagonals are 0.1414 units or 141 codes, so 6140 is still within and 6143 is not. With a
    // factor of 0 a single code is too far.
    EXPECT_EQ(WorldPlane(ahead, document, 10).classifyDepth(3, 3, 6140), PlaneSide::On);
    EXPECT_EQ(WorldPlane(ahead, document, 10).classifyDepth(3, 3, 6143), PlaneSide::Behind);
    EXPECT_EQ(WorldPlane(ahead, document, 0).classifyDepth(3, 3, 6001), PlaneSide::Behind);
}

// Nearer to the eye it is that of the pixels there, however far the picture reaches.
TEST(WorldPlane, ToleranceShrinksTowardsTheEye) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::CubeMap})
        for (const double reach : {1e3, 1e6}) {
            SCOPED_TRACE(testing::Message() << int(kind) << ' ' << reach);
            ProjectionParams camera = TestCamera(kind);
            camera.farDepth = reach;
            // Both views are 101 pixels wide, 606 / 6 on the cube map, so one formula gives the
            // diagonal for both: 100 steps over 2 units at 1 unit ahead, growing with the depth.
            const TestFrame document(kind == CameraKind::CubeMap ? 606 : 101, 101, camera);
            const ViewProj& projection = *document.projection();
            const auto sideAt = [&](double depth, double pixels) {
                const WorldPlane plane(PlaneInFront({0, 0, -1}, {0, 0, depth}), document, 1);
                const double diagonal = depth * std::sqrt(2) * 2 / 100;
                const Point<3> point = projection.worldToPixel({10, 20 + depth + pixels * diagonal, 30});
                return plane.classifyPoint(point);
            };
            // Here the tolerance is three diagonals of the pixels at this depth, each 20 * 0.0283
            // = 0.566 units.
            EXPECT_EQ(sideAt(20, 2.9), PlaneSide::On);
            EXPECT_EQ(sideAt(20, 3.1), PlaneSide::Behind);
            EXPECT_EQ(sideAt(20, -3.1), PlaneSide::InFront);
            // Towards the far end the limit is one diagonal at the farthest depth instead, which
            // is 1 / 0.9 = 1.11 of the diagonals here.
            EXPECT_EQ(sideAt(0.9 * reach, 1.05), PlaneSide::On);
            EXPECT_EQ(sideAt(0.9 * reach, 1.15), PlaneSide::Behind);
        }
}

TEST(WorldPlane, CopiesOfACubePixelAgree) {
    const TestFrame document(48, 8, FineCamera(CameraKind::CubeMap));
    const WorldPlane plane(PlaneInFront({0.3, 0.2, -1}, {0, 0, 7}), document, 1);
    bool inFront;
    // Column 8 opens the right face and looks the same way as column 7, the front's last. Both
    // give the front's pixel.
    const Point<3> own = plane.pointAt(7, 3, inFront);
    EXPECT_EQ(plane.pointAt(8, 3, inFront), own);
    EXPECT_EQ(own.x, 7);
    // The nearest column is 8, and 7.6 lies 0.4 before it. Counted from the front's column 7 that
    // is 6.6.
    EXPECT_NEAR(plane.pointAtSubpixel(7.6, 3, inFront).x, 6.6, 1e-12);
    EXPECT_NEAR(plane.pointAtSubpixel(35, 7.25, inFront).y, 0.25,
                1e-12);  // up's last row is the front's first
    EXPECT_NEAR(plane.pointAtSubpixel(35, 6.75, inFront).y, -0.25, 1e-12);

    // The left face's last column is the front's first, left of which the image ends.
    const Point<3> beside = plane.pointAtSubpixel(30.7, 3, inFront);
    EXPECT_TRUE(inFront);
    EXPECT_NEAR(plane.plane().distance(document.projection()->pixelToWorld(beside)), 0, 1e-6);
}

TEST(WorldPlane, TargetsMoveBackToWhereThePlaneShows) {
    // The floor shows below the horizon, which lies between two rows in the middle.
    const Plane floor = PlaneInFront({0, 1, 0}, {0, -3, 0});
    const TestFrame flat(100, 100, FineCamera(CameraKind::Perspective));
    const WorldPlane plane(floor, flat, 1);

    PixelPoint target{80, 90};
    plane.clippedDepthAt({50, 70}, target);
    EXPECT_EQ(target.x, 80);
    // The middle of 100 rows is at 49.5, so row 50 is the first to see the floor.
    target = {50, 0};
    const double depth = plane.clippedDepthAt({50, 90}, target);
    EXPECT_EQ(target.x, 50);
    EXPECT_EQ(target.y, 50);
    std::uint32_t code;
    ASSERT_TRUE(plane.depthAt(code, 50, 50));
    EXPECT_NEAR(depth, code, 1);
    target = {50, 0};
    plane.clippedDepthAt({9, 3}, target);  // the plane shows at neither
    EXPECT_EQ(target.x, 9);

    // On a cube map the floor ends at the same height all around. From any pixel that sees it towards any
    // other:
    const TestFrame cube(60, 10, FineCamera(CameraKind::CubeMap));
    const WorldPlane around(floor, cube, 1);
    for (int from = 0; from < 600; from += 7) {
        for (int to = 0; to < 600; ++to) {
            PixelPoint end{to % 60, to / 60};
            if (!around.depthAt(code, from % 60, from / 60)) continue;
            // This has to be asked first, since clippedDepthAt may move end.
            const bool visible = around.depthAt(code, end.x, end.y);
            const double found = around.clippedDepthAt({from % 60, from / 60}, end);
            ASSERT_TRUE(!visible || end.y * 60 + end.x == to);
            ASSERT_TRUE(around.depthAt(code, end.x, end.y)) << from << ' ' << to;
            ASSERT_NEAR(found, code, 1);

            // On the straight way between them, give or take a pixel.
            const Vector<3> across = CubePixelToDirection(10, PixelPoint{from % 60, from / 60})
                                         .cross(CubePixelToDirection(10, PixelPoint{to % 60, to / 60}));
            // Directions that almost agree or are almost opposite give no reliable normal.
            if (across.length() < 0.1) continue;
            ASSERT_LT(std::abs(dot(across.unit(), CubePixelToDirection(10, PixelPoint{end.x, end.y}))), 0.3)
                << from << ' ' << to;
        }
    }
}
