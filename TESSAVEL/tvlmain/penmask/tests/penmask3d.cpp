/*
 * Lays pen masks on the surfaces of a test scene and checks their coverage against lengths in that
 * scene, for perspective, parallel and cube map cameras. The fixture builds a room for the camera
 * under test. A place in the room becomes a pixel, the mask is attached with the normal of the
 * surface seen there, and a LaidDab then holds what the mask covers. Attaching has to come before
 * laying, since it tells the mask how the surface is turned. Two tests at the end need no room:
 * one looks down on a plan, the other draws a mask as a grey picture.
 */
#include "tvlmain/penmask/penmask3d.h"

#include <gtest/gtest.h>

#include <cmath>

#include "dab.h"
#include "tvlmain/penmask/maskprofile.h"
#include "tvlmain/penmask/penmasktransform.h"
#include "tvlmain/testing/testroom.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

using Zuv::Angle;
using Zuv::Handle;
using Zuv::Plane;
using Zuv::Point;
using Zuv::Vector;

namespace {

const PlateauMaskProfile Hard(1);
const SoftMaskProfile Soft(1);

constexpr CameraKind Cameras[] = {CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap};

class SurfaceMask : public testing::TestWithParam<CameraKind> {
protected:
    void SetUp() override {
        UseTestTexts();
        MakeRoom(document, {GetParam(), 240, GetParam() == CameraKind::CubeMap ? 120 : 180});
    }

    PixelPoint pixelOf(const Point<3>& world) const {
        const Point<3> pixel = document.projection()->worldToPixel(world);
        return {Zuv::RoundToPixel(pixel.x), Zuv::RoundToPixel(pixel.y)};
    }
    // Takes the normal from the surface seen at the pixel, so the dab lies flat on the floor or
    // wall there. Pass the pixel where the dab will be laid.
    Handle<PenMask3d> attached(Handle<PenMask3d> mask, PixelPoint at) {
        mask->attachDocument(document.surfacePlaneAt(at.x, at.y).normal(), document);
        return mask;
    }

    TestDocument document;
};

// On the floor, the right wall and the left one.
constexpr Point<3> Places[] = {{-1000, -1200, 0}, {0, -1400, 1500}, {-900, 0, 1300}};

}  // namespace

// A hard disc covers exactly what lies within its radius, in millimetres, on the surface.
TEST_P(SurfaceMask, HasItsSizeInTheScene) {
    constexpr double radius = 700;
    for (const Point<3>& place : Places) {
        SCOPED_TRACE(testing::Message() << place.x << ' ' << place.y << ' ' << place.z);
        const PixelPoint at = pixelOf(place);
        const auto mask = attached(PenMask3d::createRound(radius, 1, {}, false, Hard, false), at);
        const LaidDab dab(*mask, document, at);
        const Plane plane = document.surfacePlaneAt(at.x, at.y);
        const WorldPlane surface(plane, document, 0);
        // Millimetres from the plane's point to where the line of sight through a pixel meets the
        // plane. Where that isn't in front of the camera the answer is infinite.
        const auto distance = [&](int x, int y) {
            bool inFront = false;
            const Point<3> point = surface.pointAt(x, y, inFront);
            return inFront ? document.projection()->pixelToWorld(point).distance(plane.point()) : INFINITY;
        };
        int inside = 0;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) {
                const double here = distance(x, y);
                // The negated comparison lets NaN in as well as infinity and points far off near
                // the horizon. None of them may be covered.
                if (!(here < 1e6)) {
                    EXPECT_EQ(dab.at(x, y), 0);
                    continue;
                }
                // Pixels at the rim may be covered in part, so the margin is three times the step
                // to the next pixel, and at least 36 mm. Steps of 20 and 15 mm give 60: coverage
                // must be full below 640 mm and nothing beyond 760. If a neighbour is infinitely
                // far, so is the margin, and just the range from 0 to 1 is checked.
                const double pixel = 3 * std::max({std::abs(distance(x + 1, y) - here), 12.0,
                                                   std::abs(distance(x, y + 1) - here)});
                inside += here < radius - pixel;
                EXPECT_GE(dab.at(x, y), here < radius - pixel ? 0.9999f : 0) << x << ',' << y;
                EXPECT_LE(dab.at(x, y), here > radius + pixel ? 0.0001f : 1.0001f) << x << ',' << y;
                // In a cube map several pixels can stand for one direction, and such copies must
                // have equal coverage.
                const PixelPoint copy =
                    document.isCubeMap() ? CanonicalCubePixel(document.height(), {x, y}) : PixelPoint{x, y};
                EXPECT_EQ(dab.at(x, y), dab.at(copy));
            }
        // Without enough pixels well inside the rim, the checks above would pass for an empty dab.
        EXPECT_GT(inside, 50);
    }
}

TEST_P(SurfaceMask, ImagesAreNotMirrored) {
    const auto image = TwoColouredImage(20, 20);
    const Point<3> steps[] = {{-200, 200, 0}, {0, 200, 0}, {-200, 0, 0}};  // to the left, for who looks there
    for (int i = 0; i < 3; ++i) {
        const PixelPoint at = pixelOf(Places[i]);
        const auto mask = attached(PenMask3d::createFromImage(image, 40, 1, {}, false, {10, 10}), at);
        const LaidDab dab(*mask, document, at);
        const Vector<3> left = i == 0 ? Vector<3>{-200, 0, 0} : ToVector(steps[i]);
        // The image's red part must appear 200 mm to the viewer's left of the middle and its blue
        // part as far to the right; a mirrored mask would swap them.
        const PixelPoint red = pixelOf(Places[i] + left), blue = pixelOf(Places[i] - left);
        EXPECT_EQ(dab.colourAt(red.x, red.y), (RgbPixel{255, 0, 0})) << i;
        EXPECT_EQ(dab.colourAt(blue.x, blue.y), (RgbPixel{0, 0, 255})) << i;
    }
}

TEST_P(SurfaceMask, StepsAreMeasuredInTheScene) {
    // Pixels are not exactly where the places are.
    const PixelPoint from = pixelOf({0, -2000, 800}), along = pixelOf({0, -1000, 800}),
                     across = pixelOf({0, -1000, 1300});
    // Both masks are 1000 mm wide and half as high. The first step is one width. The second adds
    // 500 mm upwards, one height, so the round mask measures sqrt(1 + 1) and the rectangle takes
    // the larger of the two, 1.
    const auto round = attached(PenMask3d::createRound(500, 0.5, {}, false, Soft, false), from);
    const auto square =
        attached(PenMask3d::createRectangular(1000, 0.5, {}, false, Soft, false, false), from);
    EXPECT_NEAR(round->stepLength(from, along, document), 1, 0.1);
    EXPECT_NEAR(round->stepLength(from, across, document), std::sqrt(2), 0.1);
    EXPECT_NEAR(square->stepLength(from, across, document), 1, 0.1);

    document.camera.lengthScale = 0;  // as a damaged file may have it
    // Attached anew after the change; a scale of zero must not spoil the measure.
    round->attachDocument({1, 0, 0}, document);
    EXPECT_NEAR(round->stepLength(from, along, document), 1, 0.1);
}

TEST_P(SurfaceMask, StaysOnTheStrokesPlane) {
    // A table in the air: dabs lie on it, not on what is seen behind.
    const Plane table({0, 0, -1}, {-1500, -2000, 900});
    const PixelPoint at = pixelOf(table.point());
    const auto mask = attached(PenMask3d::createRound(400, 1, {}, false, Hard, false), at);
    // Replaces the plane of the surface seen at the pixel, so it has to follow the attaching.
    mask->setPlane(WorldPlane(table, document, 0));
    const LaidDab dab(*mask, document, at);
    EXPECT_EQ(dab.at(at), 1);
    EXPECT_EQ(dab.at(pixelOf(table.point() + Vector<3>{200, 0, 0})), 1);
    EXPECT_EQ(dab.at(pixelOf(table.point() + Vector<3>{0, -200, 0})), 1);
    EXPECT_EQ(dab.at(pixelOf(table.point() + Vector<3>{700, 0, 0})), 0);

    const auto transform = mask->makeTransform();
    const PixelPoint middle = transform->toMask(at);
    int width = 0, height = 0;
    transform->size(width, height);
    EXPECT_EQ(middle, (PixelPoint{width / 2, height / 2}));
    EXPECT_EQ(transform->toDocument(middle), at);
    // 80 pixels to the left is beyond the mask, and the answer is its first column, not a negative
    // one.
    EXPECT_EQ(transform->toMask({at.x - 80, at.y}).x, 0);

    if (GetParam() == CameraKind::Parallel) return;  // it sees all planes
    mask->setPlane(WorldPlane({{0, 0, 1}, {0, 0, 3000}}, document, 0));
    EXPECT_TRUE(mask->dabRegion(at, document).isEmpty());  // below the ceiling's horizon
}

TEST_P(SurfaceMask, LiesOnlyWhereASurfaceIs) {
    const PixelPoint at = pixelOf(Places[1]);
    const auto mask = attached(PenMask3d::createRound(300, 1, {}, false, Hard, false), at);
    EXPECT_FALSE(mask->dabRegion(at, document).isEmpty());
    EXPECT_TRUE(mask->dabRegion({-1, 0}, document).isEmpty());
    float row[] = {1, 1};
    // The dab just tried has an empty region, so coverage there is 0. One entry is asked for, and
    // the second must keep its value.
    mask->coverageRow(at.x, at.y, row, 0, 1);
    EXPECT_EQ(row[0], 0);
    EXPECT_EQ(row[1], 1);

    // The depth is written behind the document's back, so the tile is marked and the buffers are
    // dropped; otherwise the mask could still see the old surface.
    TileBitmapAccess<std::uint32_t>(document.layers[0].depth).write(at.x, at.y, NoDepth);
    document.markTileDirty(document.tiles.tileAt(at.x, at.y));
    document.paintingState.dropDocumentBuffers();
    EXPECT_EQ(mask->dabRegion(at, document).isEmpty(), GetParam() != CameraKind::Parallel);

    mask->attachDocument({NAN, 0, 0}, document);
    // One pixel lower, because the depth at the place itself is gone by now. A normal that isn't a
    // number must give no dab at all.
    EXPECT_EQ(LaidDab(*mask, document, {at.x, at.y + 1}).total(), 0);
    document.cameraProjection = nullptr;
    mask->attachDocument({1, 0, 0}, document);
    EXPECT_TRUE(mask->dabRegion(at, document).isEmpty());
    EXPECT_TRUE(mask->outlineExtent(document, at).isEmpty());
}

INSTANTIATE_TEST_SUITE_P(Cameras, SurfaceMask, testing::ValuesIn(Cameras));

// What stands upright is a line in a plan, and a line has no area.
TEST(VerticalSurfaceMask, IsNotSeenFromAbove) {
    UseTestTexts();
    TestDocument plan;
    ASSERT_EQ(plan.createNew(BlankParams(100, 100)), 0);
    const auto mask = PenMask3d::createRound(20, 1, {}, true, Hard, false);
    // A normal without a z part belongs to an upright surface.
    mask->attachDocument({1, 1, 0}, plan);
    EXPECT_EQ(LaidDab(*mask, plan, {50, 50}).total(), 0);
}

TEST(SurfaceMaskPicture, FillsItsHeight) {
    std::vector<std::uint8_t> grey(40 * 20);
    // The size of 7 doesn't matter here: the square is scaled to the picture's height, less an
    // edge. Centred in 40 columns it spans about 10 to 30, so column 12 is covered and column 8
    // isn't, while row 0 stays empty.
    PenMask3d::createRectangular(7, 1, {}, false, Hard, false, false)->renderGrey(grey.data(), 40, 20);
    EXPECT_EQ(grey[10 * 40 + 20], 255);
    EXPECT_EQ(grey[2 * 40 + 12], 255);
    EXPECT_EQ(grey[0 * 40 + 20], 0);
    EXPECT_EQ(grey[10 * 40 + 8], 0);
}
