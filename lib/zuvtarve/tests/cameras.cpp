/*
 * Checks cameras and the frames of rays by sums that can be done by hand. Points go to view
 * coordinates and back, planes are carried along with them, and depths are turned into 32-bit
 * codes whose ends and middle are known. The corner pixels of both kinds of camera are compared
 * with world positions, and frames of rays are tried where a direction runs along an axis.
 */
#include "zuvtarve/cameras.h"

#include <gtest/gtest.h>

using namespace Zuv;

namespace {

// Points from the scene to the light; where a ray needs the way the light travels, it is negated.
const Vector<3> TowardsLight = Vector<3>{0.2, 0.7, 0.6}.unit();

struct NamedCamera {
    const char* name;
    Handle<Camera> camera;
};

std::vector<NamedCamera> Cameras() {
    // The centre 300, 250 lies beside the picture's middle at 320, 240, so a camera that took the
    // middle instead would be found out.
    const PerspectiveCamera::Picture picture{640, 480, 1.6, 1.2, 300, 250};
    const Point<3> eye{3, -8, 2};
    return {{"parallel", new ParallelCamera(640, 480, eye, 200, -20, 12, 9, {0, 0, 1}, 10)},
            {"perspective", new PerspectiveCamera(picture, eye, 200, -20, 0, 40)},
            {"perspective with a tilted picture plane",
             new PerspectiveCamera(picture, eye, Ray(200, -20, TowardsLight * -1.0), 1, 40)}};
}

void ExpectNear(const Point<3>& a, const Point<3>& b, double tolerance) {
    EXPECT_LT(a.distance(b), tolerance)
        << a.x << ' ' << a.y << ' ' << a.z << " and " << b.x << ' ' << b.y << ' ' << b.z;
}

}  // namespace

TEST(Camera, FindsTheWayBackAndKeepsPlanesEven) {
    const Point<3> points[] = {{0, 0, 0}, {1, 2, 0.5}, {-3, 4, 2}, {0.5, -1, 3}};
    for (const NamedCamera& c : Cameras()) {
        SCOPED_TRACE(c.name);
        for (const Point<3>& p : points) {
            EXPECT_TRUE(c.camera->isInFront(p));
            ExpectNear(c.camera->toWorld(c.camera->toView(p)), p, 1e-9);
        }
        // The first three points span the plane, so their distance from it must stay near 0 in
        // view coordinates as well. Then a step of one normal to either side of the second point
        // must keep its sign.
        const Plane plane(points[0], points[1], points[2]), view = c.camera->planeToView(plane);
        for (const Point<3>& p : {points[0], points[1], points[2]})
            EXPECT_NEAR(view.distance(c.camera->toView(p)), 0, 1e-7);
        // The positive side stays the positive one.
        for (double side : {-1.0, 1.0})
            EXPECT_GT(side * view.distance(c.camera->toView(points[1] + plane.normal() * side)), 0);
    }
}

TEST(Camera, DepthCodesRunFromNearToFar) {
    const Handle<Camera> straight = new PerspectiveCamera({100, 100, 1, 1, 50, 50}, {}, 0, 0, 0, 100);
    const Handle<Camera> parallel = new ParallelCamera(100, 100, {0, 40, 0}, 0, 0, 10, 10, {0, -10, 0}, 50);
    // Holds references, so both handles above must outlive the table.
    const struct {
        const Camera& camera;
        // Straight looks along -y from the origin: 50 away is half of 100 and gets half the 32-bit
        // range, 150 away gets the greatest code. Parallel covers 50 on either side of y = -10, so
        // y = 40 gets 0 and y = -60 nearly the greatest.
        Point<3> point;
        std::uint32_t code, tolerance;
    } cases[] = {
        {*straight, {0, -50, 0}, 2147483647, 1},
        {*straight, {0, -150, 0}, 4294967295, 0},
        {*parallel, {3, 40, 0}, 0, 0},
        {*parallel, {0, -10, 1}, 2147483647, 1},
        {*parallel, {0, -60, 0}, 4294967294, 300},
        {*parallel, {0, -61, 0}, 4294967295, 0},
    };
    for (const auto& c : cases) {
        const std::uint32_t code = c.camera.depthCode(c.camera.toView(c.point).z);
        // The smaller is taken from the larger because an unsigned difference would wrap round
        // below zero.
        EXPECT_LE(code > c.code ? code - c.code : c.code - code, c.tolerance) << c.point.y;
    }
    EXPECT_FALSE(straight->isInFront({0, 1, 0}));
    EXPECT_TRUE(std::isfinite(straight->toView({1, 0, 0}).x)) << "beside the eye";
}

TEST(ParallelCamera, ShowsTheWholeViewInAPictureOfAnotherShape) {
    // The 10 by 10 view must fit the shorter side, so a unit takes 100 / 10 = 10 pixels both ways.
    // Pixel middles have whole numbers and the centre is 99.5, 49.5; five units aside and up give
    // 99.5 + 50 = 149.5 and 49.5 - 50 = -0.5.
    const ParallelCamera camera(200, 100, {}, 0, 0, 10, 10, {0, -5, 0}, 5);
    ExpectNear(camera.toView({-5, -5, 5}), {149.5, -0.5, -50},
               1e-9);  // x runs to the left when one looks along -y
    const CameraViewRecord view = camera.viewInfo();
    EXPECT_EQ(view.projection, 1);
    ExpectNear(view.origin, {9.95, 0, 4.95}, 1e-9);  // the first pixel's middle
    // From the first pixel's middle to the last there are 199 steps across and 99 down, of 0.1
    // each.
    ExpectNear(ToPoint(view.lastPixel), {19.9, -9.9, 0}, 1e-9);
}

TEST(PerspectiveCamera, TellsWhereItsCornerPixelsLie) {
    // A pixel is 2 / 255 wide, and the corner pixels lie 127.5 pixels from the centre, which makes
    // exactly 1 at distance 1.
    const double size = 512.0 / 255;
    const PerspectiveCamera camera({256, 256, size, size, 127.5, 127.5}, {}, 0, 0, 0, 1);
    const CameraViewRecord view = camera.viewInfo();
    EXPECT_EQ(view.projection, 0);
    EXPECT_EQ(view.firstPixel, (Vector<3>{-1, 1, 1}));
    EXPECT_EQ(view.lastPixel, (Vector<3>{1, -1, 1}));
}

TEST(Ray, LightFramesHoldForEveryDirection) {
    const struct {
        const char* light;
        Vector<3> direction;
    } cases[] = {{"aslant", TowardsLight},
                 {"from above", {0, 0, 1}},
                 {"along the view", {0, 1, 0}},
                 {"against the view", {0, -1, 0}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.light);
        const Ray ray(0, 0, c.direction);
        EXPECT_EQ(ray.zAxis, -c.direction);
        EXPECT_NEAR(ray.xAxis.length(), 1, 1e-12);
        EXPECT_NEAR(dot(ray.xAxis, ray.zAxis), 0, 1e-12);
        EXPECT_TRUE(std::isfinite(ray.shearX) && std::isfinite(ray.shearY));
    }
}

// Else a view would leap round when it comes to look straight down, and could no longer be turned.
TEST(Ray, StraightDownAFrameForAPictureIsTurnedAsTheViewIs) {
    for (const double azimuth : {0.0, 70.0, 200.0})
        for (const double elevation : {-90.0, -89.9999, 90.0}) {
            // Points against the view, up when one looks down and down when one looks up. At 90
            // degrees the view lies along it, so the azimuth must settle the x axis; -89.9999
            // shows that the frame doesn't jump just beside that.
            const Vector<3> picture{0, 0, elevation < 0 ? 1.0 : -1.0};
            EXPECT_NEAR((Ray(azimuth, elevation, picture).xAxis - Ray(azimuth, elevation).xAxis).length(), 0,
                        1e-9)
                << azimuth << ", " << elevation;
        }
}
