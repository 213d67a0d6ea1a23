/*
 * Checks how perspective, parallel and cube-map projections turn pixels with a depth into world
 * points and back. Expected points are worked out by hand in the camera frame and taken to the
 * world by InFront, which has the eye at (10, 20, 30), looking along +y with +z up; other tests go
 * there and back or compare two methods. The later tests cover clipped segments, planes in view
 * space and the printed form.
 */
#include "zuvvumo/viewproj.h"

#include <gtest/gtest.h>

#include <cmath>
#include <sstream>
#include <vector>

#include "zuvvumo/pixel.h"
#include "zuvvumo/testing/testframe.h"

using Zuv::MakeHandle;
using Zuv::Point;
using Zuv::Vector;

namespace {

// The distance has to be strictly below the tolerance, so a NaN in either point fails too.
void ExpectNear(const Point<3>& a, const Point<3>& b, double tolerance = 1e-6) {
    EXPECT_LT(a.distance(b), tolerance)
        << a.x << ' ' << a.y << ' ' << a.z << " / " << b.x << ' ' << b.y << ' ' << b.z;
}

// In the world, from the camera frame of TestCamera.
Point<3> InFront(double right, double up, double ahead) { return {10 + right, 20 + ahead, 30 + up}; }

}  // namespace

TEST(ViewProj, PixelsLieWhereTheCameraSeesThem) {
    const ViewProj perspective(TestCamera(CameraKind::Perspective), 201, 101);
    // The window is 1 unit ahead and widens with the distance. Depth 9 is therefore 9 + 1 = 10
    // units ahead, where a corner 1 unit off the axis at depth 0 is 10 units off.
    EXPECT_EQ(perspective.depthOffset(), 1);
    ExpectNear(perspective.pixelToWorld(0, 0, 0), InFront(-1, 1, 1));
    ExpectNear(perspective.pixelToWorld(200, 100, 9), InFront(10, -10, 10));
    ExpectNear(perspective.pixelToWorld(100, 50, 4), InFront(0, 0, 5));

    ProjectionParams slanted = TestCamera(CameraKind::Parallel);
    const ViewProj parallel(slanted, 201, 101);
    EXPECT_EQ(parallel.depthOffset(), 0);
    ExpectNear(parallel.pixelToWorld(0, 0, 4), InFront(-1, 1, 5));
    // Two to the right for four ahead is half a unit per unit. The window stays put at the nearest
    // surface, 1 ahead, so at 5 ahead the corner has moved by 4 * 0.5 = 2, from -1 to 1.
    slanted.projectionDirection = {2, 0, 4};
    ExpectNear(ViewProj(slanted, 201, 101).pixelToWorld(0, 0, 4), InFront(-1.5 + 2.5, 1, 5));

    const ViewProj cube(TestCamera(CameraKind::CubeMap), 600, 100);
    EXPECT_EQ(cube.faceSize(), 100);
    ExpectNear(cube.pixelToWorld(0, 0, 4), InFront(-5, 5, 5));
    ExpectNear(cube.pixelToWorld(100, 99, 4), InFront(5, -5, 5));    // right face, its left edge
    ExpectNear(cube.pixelToWorld(500, 99, 4), InFront(-5, -5, -5));  // down
    EXPECT_EQ(ViewProj(TestCamera(CameraKind::CubeMap), 601, 100).faceSize(), 100);

    // An unknown kind gives an Invalid projection, which answers with the default point instead of
    // failing. Five columns can't hold six faces, so that cube map is Invalid too.
    const ViewProj invalid(TestCamera(CameraKind(2)), 200, 100);
    EXPECT_EQ(invalid.kind(), ViewProj::Kind::Invalid);
    EXPECT_EQ(invalid.pixelToWorld(1, 2, 3), Point<3>());
    EXPECT_EQ(ViewProj(TestCamera(CameraKind::CubeMap), 5, 1).kind(), ViewProj::Kind::Invalid);
}

TEST(ViewProj, WorldPointsReturnToTheirPixels) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap}) {
        const ViewProj projection(TestCamera(kind), 60, 10);
        for (int x = 0; x < 60; ++x) {
            // Pixels inside the faces: those on an edge return to another copy.
            const Point<3> pixel{double(x), double(1 + x % 8), 1000.0 * x};
            // With faces of 10 pixels, columns ending in 0 or 9 are edges. Rows need no check, as
            // 1 + x % 8 stays within 1 to 8.
            if (kind == CameraKind::CubeMap && (x % 10 == 0 || x % 10 == 9)) continue;
            ExpectNear(projection.worldToPixel(projection.pixelToWorld(pixel)), pixel);
        }
    }
}

TEST(ViewProj, RowsAreTheirPixels) {
    std::vector<std::uint32_t> codes(40);
    for (std::size_t i = 0; i < codes.size(); ++i) codes[i] = std::uint32_t(i % 5 ? 1000 + 7 * i : NoDepth);
    for (const CameraKind kind :
         {CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap, CameraKind(7)}) {
        ProjectionParams camera = TestCamera(kind);
        camera.farDepth = 1001;
        const ViewProj projection(camera, 60, 10);
        std::vector<Point<3>> world(codes.size());
        // From column 15, 40 codes reach column 54, which on the cube map is from the second face
        // into the sixth.
        projection.rowToWorld(15, 3, codes, world);  // over several faces
        for (std::size_t i = 0; i < codes.size(); ++i)
            ExpectNear(world[i], projection.pixelToWorld(15 + double(i), 3, codes[i]), 1e-9);
    }
}

// New images may have a single row or column, and a camera's depths may be the same.
TEST(ViewProj, SmallestImagesHaveAGeometry) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap}) {
        ProjectionParams camera = TestCamera(kind);
        // Equal depths leave a range of zero, and a single row or column leaves no step between
        // pixels. Dividing by either would give infinities or NaN.
        camera.farDepth = camera.nearDepth;
        for (const auto& [width, height] : {PixelPoint{1, 1}, {1, 9}, {9, 1}, {6, 1}}) {
            const ViewProj projection(camera, width, height);
            const Point<3> world = projection.pixelToWorld(0, 0, 5);
            EXPECT_TRUE(std::isfinite(world.x + world.y + world.z));
            const Point<3> pixel = projection.worldToPixel(world);
            EXPECT_TRUE(std::isfinite(pixel.x + pixel.y + pixel.z));
        }
    }
}

TEST(ViewProj, SegmentsEndBeforeTheEye) {
    const auto view = MakeHandle<ViewProj>(TestCamera(CameraKind::Perspective), 201, 201);
    const auto cube = MakeHandle<ViewProj>(TestCamera(CameraKind::CubeMap), 600, 100);
    ProjectionParams far = TestCamera(CameraKind::Perspective);
    far.nearDepth += 49;
    far.farDepth += 49;
    const auto distant = MakeHandle<ViewProj>(far, 201, 201);
    const auto flat = MakeHandle<ViewProj>(TestCamera(CameraKind::Parallel), 201, 201);
    const Point<3> eye = InFront(0, 0, 0);

    using enum SegmentClip;
    // With near unset, a perspective segment is cut 0.001 ahead of the eye and a parallel one not
    // at all; with near set, both are cut at the nearest surface. A cube map looks all around, so
    // a segment through the eye loses only 0.001 on either side of it and falls into two pieces.
    const struct {
        Zuv::Handle<ViewProj> projection;
        Point<3> a, b;
        bool near;
        SegmentClip clip;
        std::vector<Point<3>> ends;  // in the camera frame
    } cases[] = {
        {view, InFront(0, 0, 3), InFront(1, 0, 5), false, Whole, {{0, 0, 3}, {1, 0, 5}}},
        {view, InFront(0, 0, -1), InFront(0, 0, 5), false, StartMoved, {{0, 0, 0.001}, {0, 0, 5}}},
        {view, InFront(0, 0, 5), InFront(0, 0, -1), false, EndMoved, {{0, 0, 5}, {0, 0, 0.001}}},
        {view, InFront(0, 0, -1), InFront(0, 0, -5), false, Nothing, {}},
        {distant, InFront(0, 0, 10), InFront(0, 0, 40), true, Nothing, {}},
        {distant, InFront(0, 0, 10), InFront(0, 0, 60), true, StartMoved, {{0, 0, 50}, {0, 0, 60}}},
        {flat, InFront(0, 0, -9), InFront(0, 0, 5), false, Whole, {{0, 0, -9}, {0, 0, 5}}},
        {flat, InFront(0, 0, -9), InFront(0, 0, 5), true, StartMoved, {{0, 0, 1}, {0, 0, 5}}},
        {cube,
         InFront(-10, 0, 0),
         InFront(10, 0, 0),
         false,
         TwoPieces,
         {{-10, 0, 0}, {-0.001, 0, 0}, {0.001, 0, 0}, {10, 0, 0}}},
        {cube, eye, InFront(10, 0, 0), false, StartMoved, {{0.001, 0, 0}, {10, 0, 0}}},
        {cube, InFront(10, 0, 0), eye, false, EndMoved, {{10, 0, 0}, {0.001, 0, 0}}},
        {cube, eye, InFront(0.0005, 0, 0), false, Nothing, {}},
        {cube, InFront(5, 0, 1), InFront(-5, 0, 1), false, Whole, {{5, 0, 1}, {-5, 0, 1}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        std::array<Point<3>, 4> pieces;
        ASSERT_EQ(c.projection->clipSegment(c.a, c.b, c.near, pieces), c.clip);
        // Each piece takes two entries, start then end, so two pieces fill all four. They come in
        // view space, hence the way through toWorld.
        for (std::size_t i = 0; i < c.ends.size(); ++i)
            ExpectNear(c.projection->toWorld().preMultiply(pieces[i]),
                       InFront(c.ends[i].x, c.ends[i].y, c.ends[i].z));
    }
}

// What lies on the nearest surface is there, however its points were rounded.
TEST(ViewProj, SegmentsOnTheNearestSurfaceStayWhole) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::Parallel}) {
        ProjectionParams camera = TestCamera(kind);
        // These depths and the slanted unit direction have no exact binary form, so points
        // computed for depth 0 may land a rounding error before the surface.
        camera.nearDepth = 123.4;
        camera.farDepth = 5678.9;
        camera.eye = {-3000, -4000, 1700};
        camera.viewDirection = Zuv::Vector<3>{3, 4, -1}.unit();
        // Each axis needs the one before: ahead cross up gives right, then right cross ahead gives
        // up.
        camera.viewXAxis = camera.viewDirection.cross({0, 0, 1}).unit();
        camera.viewYAxis = camera.viewXAxis.cross(camera.viewDirection);
        const ViewProj projection(camera, 201, 201);
        std::array<Point<3>, 4> pieces;
        for (int x = 0; x < 200; ++x)
            EXPECT_EQ(projection.clipSegment(projection.pixelToWorld(x, 7, 0),
                                             projection.pixelToWorld(200 - x, 90, 0), true, pieces),
                      SegmentClip::Whole)
                << x;
    }
}

TEST(ViewProj, SegmentsEndWherePixelsFitIntegers) {
    const ViewProj projection(TestCamera(CameraKind::Perspective), 201, 201);
    Point<3> first, second;
    const Point<3> beside = projection.pixelToWorld(1e8, 0, 5), inside = projection.pixelToWorld(100, 0, 5);
    // The start at column 1e8 is pulled along the segment to about 67108863, which is 2^26 - 1.
    // The end at column 100 is within range and stays.
    EXPECT_EQ(projection.projectSegment(first, second, beside, inside, false), SegmentClip::StartMoved);
    EXPECT_NEAR(first.x, 67108863, 1);
    EXPECT_NEAR(second.x, 100, 1e-6);
}

TEST(ViewProj, TakesPlanesToItsOwnSpace) {
    const Zuv::Plane plane({1, 2, 3}, {5, 60, 7});
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap}) {
        const ViewProj projection(TestCamera(kind), 600, 100);
        double scale;
        const Zuv::Plane view = projection.toViewPlane(plane, scale);
        const Point<3> pixel{30, 40, 50};
        // View space need not keep world lengths, so a distance measured there is multiplied by
        // the scale that toViewPlane hands back.
        EXPECT_NEAR(view.distance(projection.pixelToView(30, 40, 50)) * scale,
                    plane.distance(projection.pixelToWorld(pixel)), 1e-6);
    }
}

TEST(ViewProj, Prints) {
    ProjectionParams camera = TestCamera(CameraKind::Parallel);
    // The window now spans 200 units over the 200 steps between 201 columns, which makes a step
    // exactly 1.
    camera.windowMaximum = {199, -199, 1};
    std::wostringstream out;
    ViewProj(camera, 201, 201).putOn(out);
    EXPECT_EQ(out.str().substr(0, 4), L"1 0 ");
}
