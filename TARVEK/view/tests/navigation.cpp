/*
 * Checks that views, cameras, lights and thumbnails agree with each other, mostly by sending a
 * known point of the model through a camera and comparing the pixel it lands on. Many tests set up
 * a view, by hand or from a NamedView, change it with one of the navigation functions and then
 * build a fresh camera, since a camera doesn't follow later changes of its view. Expected pixels
 * are worked out from the size of the picture; the middle lies half a pixel lower in parallel
 * cameras than in perspective ones.
 */
#include "tarvek/view/navigation.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tarvek/view/thumbwheel.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

// Off the origin and far from radius 1, so that mixing up model and normalised coordinates shows.
const ModelPlace place{{100, -50, 20}, 250, 250};

void expectNear(const Point<3>& a, const Point<3>& b, double tolerance = 1e-9) {
    EXPECT_NEAR(a.x, b.x, tolerance);
    EXPECT_NEAR(a.y, b.y, tolerance);
    EXPECT_NEAR(a.z, b.z, tolerance);
}

// A target away from the origin makes sure that the angles are taken around the target and not
// around the model's middle.
TEST(ViewParameters, OrbitingToTheSameAnglesLeavesTheEyeWhereItIs) {
    ViewParameters view;
    view.target = {0.5, 0.25, -1};
    const Point<3> eye = view.eye;
    view.orbitTo(view.orbitAngles());
    expectNear(view.eye, eye);
}

TEST(ViewParameters, StraightFromAboveThePictureStillTurns) {
    ViewParameters view;
    view.target = {0.5, 0.25, -1};
    view.orbitTo({30, 90});
    const ViewParameters before = view;
    // From straight above, the line of sight has next to no horizontal part to read an azimuth
    // from, yet the angle has to survive the way through the eye's position. Hence the wider
    // tolerance.
    EXPECT_NEAR(view.orbitAngles().azimuth, 30, 0.01);
    view.orbitTo({-60, view.orbitAngles().elevation});
    EXPECT_NEAR(view.orbitAngles().azimuth, -60, 0.01);
    EXPECT_NEAR(view.orbitAngles().elevation, 90, 0.001);
    // The two views differ only by a turn of the picture, and that has to count as a different
    // look.
    EXPECT_FALSE(view.looksLike(before));
}

// Plans and elevations are turned until it does.
TEST(Thumbwheel, SaysNinetyWhereverTheModelIsSeenFromTheSouth) {
    ViewParameters view;
    view.target = {0.5, 0.25, -1};
    for (const double azimuth : {-180.0, 180.0})
        for (const double elevation : {0.0, 30.0, 90.0}) {
            view.orbitTo({azimuth, elevation});
            // An azimuth of -180 gives 90 directly, but 180 gives -270, which the wheel has to
            // bring round to 90.
            const Thumbwheel wheel(Thumbwheel::Edge::Bottom, -90 - view.orbitAngles().azimuth);
            EXPECT_NEAR(wheel.shownValue(), 90, 1e-3) << azimuth << ", " << elevation;
        }
}

TEST(ViewParameters, NamedViewGivesThePictureItsShapeAndKeepsItsPixels) {
    Zuv::NamedView named;
    named.eye = {0, 0, 500};
    named.direction = {0, 0, 0};  // straight down
    named.aspect = 2;
    named.fit = 1;  // halfSize is half the height
    named.halfSize = 0.5;
    int width = 640, height = 480;
    ViewParameters view;
    view.setFromNamedView(place.centre, place.size, named, width, height, true);
    // 640 * 480 is 307200 pixels. At twice as wide as high that makes a height of sqrt(153600),
    // rounded to 392, and a width of 784.
    EXPECT_EQ(width, 784);
    EXPECT_EQ(height, 392);
    // The lens is measured to the corner, halfSize here to the upper edge, so it grows by the
    // ratio of diagonal to height, to about 1.118.
    EXPECT_NEAR(view.lens, 0.5 * std::hypot(784, 392) / 392, 1e-12);
    expectNear(place.toModel(view.eye), named.eye);

    named.aspect = 0;  // of a damaged file
    view.setFromNamedView(place.centre, place.size, named, width, height, true);
    // An aspect of 0 can't shape a picture, so the size from before stays.
    EXPECT_EQ(width, 784);
}

TEST(ViewParameters, NamedViewKeepsItsCentreAndTheShiftOfItsLens) {
    Zuv::NamedView named;
    named.eye = {0, 0, 500};  // straight above the origin, its target
    named.centre = {30, 40};
    named.shiftX = -0.25;
    named.shiftY = 0.5;
    PictureSize size{400, 300};
    ViewParameters view;
    view.setFromNamedView(place.centre, place.size, named, size.width, size.height, false);
    const Point<3> seen = CameraForView(place, view, size, size)->toView({30, 40, 0});
    // The named centre has to appear where the shift puts it: (1 - 0.25) * 400 / 2 = 150 and (1 +
    // 0.5) * 300 / 2 = 225.
    EXPECT_NEAR(seen.x, 150, 1e-6);
    EXPECT_NEAR(seen.y, 225, 1e-6);
}

TEST(ViewParameters, FromACameraThatOnlyTellsItsWayOneWalksIntoTheModel) {
    const Vector<3> way = Vector<3>{3, 4, 0}.unit();
    Zuv::NamedView named;
    // The model's centre lies 200 ahead of this eye and 30 below its line of sight.
    named.eye = place.centre - way * 200 + Vector<3>{0, 0, 30};
    named.direction = ToVector(named.eye + way);
    PictureSize size{400, 300};
    ViewParameters view;
    view.setFromNamedView(place.centre, place.size, named, size.width, size.height, false);
    expectNear(place.toModel(view.eye), named.eye);
    // The direction names a point just one unit ahead, and a tenth of that would be no step at all
    // in a model of radius 250. The target is expected beside the model's centre instead, 200
    // away, so that the small step below covers 20.
    expectNear(place.toModel(view.target), named.eye + way * 200);
    StepAlong(view, true, false);
    expectNear(place.toModel(view.eye), named.eye + way * 20);

    named.direction = ToVector(named.eye - way);  // away from the model
    view.setFromNamedView(place.centre, place.size, named, size.width, size.height, false);
    // With the model behind the eye there is no such place ahead; the target then lies a tenth of
    // the radius away.
    expectNear(place.toModel(view.target), named.eye - way * 25);
}

TEST(ViewParameters, PerspectiveShowsTheTargetOfAParallelViewAsLarge) {
    Zuv::NamedView named;
    named.eye = {0, -1, 0};  // as drawings have it: a step from the target
    named.parallel = true;
    named.halfSize = 100;
    PictureSize size{400, 300};
    ViewParameters view;
    view.setFromNamedView(place.centre, place.size, named, size.width, size.height, false);
    // The point lies in the plane through the target that is square to the view, where both types
    // of camera should show things at the same size.
    const auto seen = [&] { return CameraForView(place, view, size, size)->toView({30, 0, 40}); };
    const Point<3> before = seen();
    view.parallel = false;
    // Half a pixel is the difference between the two cameras' middles; the rest allows for
    // rounding.
    EXPECT_NEAR(seen().x, before.x, 0.500001);
    EXPECT_NEAR(seen().y, before.y, 0.500001);
}

TEST(ViewParameters, APlanThatLooksFarBelowTheModelCanBeTilted) {
    Zuv::NamedView named;
    // The target is about 5000 below the model. Tilting around a point that deep would swing the
    // model out of the picture.
    named.direction = {place.centre.x, place.centre.y, -5000};
    named.eye = ToPoint(named.direction + Vector<3>{0, 0, 1});
    named.parallel = true;
    named.halfSize = 100;
    PictureSize size{400, 300};
    ViewParameters view;
    view.setFromNamedView(place.centre, place.size, named, size.width, size.height, false);
    for (const double elevation : {90, 30}) {
        view.orbitTo({view.orbitAngles().azimuth, elevation});
        const Point<3> seen = CameraForView(place, view, size, size)->toView(place.centre);
        // The middle of 400 by 300 in a parallel camera, where it has to stay both from above and
        // after the tilt.
        EXPECT_NEAR(seen.x, 199.5, 1e-3);
        EXPECT_NEAR(seen.y, 149.5, 1e-3);
    }
}

TEST(Scene, WholeModelJustFitsThePicture) {
    for (const PictureSize size : {PictureSize{800, 600}, PictureSize{300, 900}}) {
        ViewParameters view;
        view.centreShiftX = 0.5;  // of the camera that one looked through before
        ViewWholeModel(view, size);
        const auto camera = CameraForView(place, view, size, size);
        expectNear(camera->toView(place.centre),
                   {size.width / 2.0, size.height / 2.0, camera->toView(place.centre).z});
        // The sphere's outline, as seen from the eye.
        const Vector<3> out = ToVector(view.eye);
        const Vector<3> right = Vector<3>{0, 0, 1}.cross(out).unit(), up = out.cross(right).unit();
        // The line from the eye touches the unit sphere at 1 / distance towards the eye and the
        // rest of the radius across. For 800 by 600, with the eye about 4.69 away, these are about
        // 0.21 and 0.98.
        const double along = 1 / out.length(), across = std::sqrt(1 - along * along);
        // The sphere touches the picture's edge along the shorter side only: the width for 300 by
        // 900, the height for 800 by 600.
        const Vector<3> side = size.width < size.height ? right : up;
        const Point<3> edge = camera->toView(place.toModel(ToPoint(out.unit() * along + side * across)));
        const double far = size.width < size.height ? std::abs(edge.x - size.width / 2.0)
                                                    : std::abs(edge.y - size.height / 2.0);
        EXPECT_NEAR(far, std::min(size.width, size.height) / 2.0, 0.5);
    }
}

TEST(Scene, ParallelAndUprightViewsShowTheTargetInTheMiddle) {
    const PictureSize size{400, 300};
    // -1 stands for the parallel view, 0 to 2 for the kinds of perspective.
    for (int kind = -1; kind <= 2; ++kind) {
        ViewParameters view;
        view.parallel = kind < 0;
        view.perspectiveKind = std::max(kind, 0);
        const auto camera = CameraForView(place, view, size, size);
        const Point<3> middle = camera->toView(place.toModel(view.target));
        const double half = view.parallel ? 0.5 : 0;  // of a pixel
        EXPECT_NEAR(middle.x, 200 - half, 1e-6) << kind;
        EXPECT_NEAR(middle.y, 150 - half, 1e-6) << kind;
        // One foot above another: upright lines stay upright in the second kind.
        const Point<3> low = camera->toView(place.toModel({0.5, 0, 0}));
        const Point<3> high = camera->toView(place.toModel({0.5, 0, 0.5}));
        // Pixel rows count downwards, so the higher point has the smaller y.
        EXPECT_LT(high.y, low.y);
        if (kind == ViewParameters::UprightPicture) {
            EXPECT_NEAR(high.x, low.x, 1e-6);
        }
    }
}

TEST(Navigation, AParallelViewFitsTheModelWhereItsEyeIs) {
    for (const PictureSize size : {PictureSize{800, 600}, PictureSize{300, 900}}) {
        ViewParameters view;
        view.parallel = true;
        view.eye = {0, -3, 0};
        const Point<3> eye = view.eye;
        AdvanceToModel(view, size);
        // Only the lens may change here, as the eye has no effect on what a parallel view shows.
        expectNear(view.eye, eye);
        const auto camera = CameraForView(place, view, size, size);
        const Point<3> right = camera->toView(place.toModel({1, 0, 0})),
                       top = camera->toView(place.toModel({0, 0, 1}));
        const double half = std::min(size.width, size.height) / 2.0;
        // Both points are on the sphere's outline as seen along y, so each lies half the shorter
        // side from the middle: 300 pixels for 800 by 600. The 0.5 makes up for the parallel
        // camera's middle.
        EXPECT_NEAR(std::abs(right.x + 0.5 - size.width / 2.0), half, 1e-6);
        EXPECT_NEAR(std::abs(top.y + 0.5 - size.height / 2.0), half, 1e-6);

        const double lens = view.lens;
        StepAlong(view, true, true);
        EXPECT_NEAR(view.lens, lens / 2, 1e-9);
        StepAlong(view, false, false);
        // A small step back multiplies by 1.1 and so doesn't undo the large one: 0.55 of the first
        // lens is left.
        EXPECT_NEAR(view.lens, lens / 2 * 1.1, 1e-9);
    }
}

TEST(Scene, LightsComeFromWhereTheyAreSet) {
    ViewParameters view;
    // Without ambient light, what is measured comes from the second light alone.
    view.ambientUp = view.ambientDown = 0;
    view.lights = {{0, 30, 0}, {90, 0, 0.5}};  // the first is off, the second in the east
    const auto lights = LightsForView(view);
    EXPECT_NEAR(lights->colour({1, 0, 0}).red, 0.5, 1e-9);
    EXPECT_NEAR(lights->colour({-1, 0, 0}).red, 0, 1e-9);
    // The light that is off must not be counted.
    EXPECT_EQ(lights->shadowCount(), 1);
}

TEST(Navigation, StepsNeitherPassTheTargetNorLeapAway) {
    // The first two distances can be reached. The last can't, because steps forward end below
    // 2e-6, so that loop runs its 200 rounds.
    for (const double nearest : {0.02, 1e-3, 1e-7}) {  // held until the eye is there, or can't come nearer
        ViewParameters view;
        const Vector<3> sight = view.direction().unit();
        const auto distance = [&] { return view.eye.distance(view.target); };
        for (int i = 0; i < 200 && distance() > nearest; ++i) {
            const ViewParameters before = view;
            // Small and large steps take turns, and each pair leaves 0.9 * 0.5 = 0.45 of the
            // distance.
            StepAlong(view, true, i % 2);
            // Equal is allowed, since very close to the target a step does nothing.
            ASSERT_LE(distance(), before.eye.distance(before.target));
            // A step past the target would turn the view round and make this negative.
            ASSERT_GT(dot(view.direction().unit(), sight), 0.999);
            if (distance() > 1e-5) {
                ASSERT_FALSE(view.looksLike(before)) << "one can return to each step";
            }
        }
        EXPECT_LT(distance(), std::max(nearest, 1e-5));
        const double before = distance();
        StepAlong(view, false, false);
        EXPECT_GT(distance(), before);
        // A tenth more, or at least the shortest step of 1e-4 when the eye almost touches the
        // target.
        EXPECT_LT(distance(), before * 1.1 + 2e-4);
        EXPECT_GT(dot(view.direction().unit(), sight), 0.999);
    }
}

TEST(Navigation, ZoomKeepsTheMiddleOfAShiftedPicture) {
    const PictureSize size{800, 600};
    ViewParameters view;
    view.centreShiftX = 0.4;
    view.centreShiftY = -0.2;
    // With these shifts the camera's centre is at pixel {560, 240}, so the middle of the picture
    // sees a point off the axis, which a plain change of the lens would move.
    const Point<3> seen = CameraForView(place, view, size, size)->toWorld({400, 300, -100});
    ZoomBy(view, 0.5, place, size);
    const Point<3> now = CameraForView(place, view, size, size)->toView(seen);
    EXPECT_NEAR(now.x, 400, 1e-6);
    EXPECT_NEAR(now.y, 300, 1e-6);

    ZoomBy(view, 0, place, size);  // a frame without a size
    // The factor is raised to 0.01 first, and the lens then stops at its narrowest angle.
    EXPECT_NEAR(view.lens, std::tan(5 * 3.14159265358979 / 180), 1e-9);
    view.parallel = true;
    ZoomBy(view, 0, place, size);
    // No angle limits a parallel view; the least factor alone keeps its lens above 0.
    EXPECT_GT(view.lens, 0);
}

TEST(Thumbnails, PixelsAndPointsMatchTheirCameras) {
    const PictureSize size{200, 160};
    const Point<3> point{0.3, -0.6, 0.2};
    for (int sense = 1; sense <= 2; ++sense)
        for (int direction = 3; direction <= 6; ++direction) {
            Thumbnails thumbs;
            thumbs.planSense = sense;
            thumbs.orientationCode = direction;
            thumbs.offset = {0.1, 0.2, -0.3};
            for (const auto kind : {ThumbnailKind::Plan, ThumbnailKind::Elevation}) {
                // 60 pixels to the radius, with the origin in the middle of the 200 by 160
                // picture, as the camera has it.
                thumbs.of(kind).scale = 60;
                thumbs.of(kind).origin = {100, 80};
                const Platform::Point pixel = thumbs.toPixel(kind, point);
                const auto camera = ThumbnailCamera(place, thumbs, kind, size);
                const Point<3> seen = camera->toView(place.toModel(point));
                // The thumbnail's pixels count from the corner of a pixel and the camera's from
                // its middle, hence the 0.5.
                EXPECT_NEAR(pixel.x, seen.x + 0.5, 1e-6) << sense << direction;
                EXPECT_NEAR(pixel.y, seen.y + 0.5, 1e-6) << sense << direction;
                // A pixel fixes two coordinates only; the point passed along supplies the third.
                expectNear(thumbs.toModel(kind, pixel, point), point);
            }
            thumbs.centre(ThumbnailKind::Plan, thumbs.toPixel(ThumbnailKind::Plan, point));
            // Centring on the point brings it to half the width.
            EXPECT_NEAR(thumbs.toPixel(ThumbnailKind::Plan, point).x, 100, 1e-6);
        }
}

}  // namespace
