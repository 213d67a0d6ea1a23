/*
 * Tests flat masks from the dab they lay to the pictures and step lengths they report. Most tests
 * make a mask, attach it to a document, lay one dab through LaidDab and compare coverage with a
 * known area or profile. Cube maps get documents of their own, where shapes are measured by the
 * rays of the pixels instead of by their positions. Bristle dots come from a random generator that
 * all masks share, so their test sets it to a known state before comparing dabs.
 */
#include "tvlmain/penmask/penmask2d.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "dab.h"
#include "tvlmain/penmask/maskprofile.h"
#include "tvlmain/testing/testdocument.h"
#include "zuvvumo/cubemap.h"

using Zuv::Angle;
using Zuv::Handle;
using Zuv::IntExtent;

namespace {

// Full coverage right up to the edge, so a dab's total is the area of its mark.
const PlateauMaskProfile Hard(1);
const SoftMaskProfile Soft(1);

class FlatMask : public testing::Test {
protected:
    void SetUp() override {
        UseTestTexts();
        ASSERT_EQ(document.createNew(BlankParams(200, 150)), 0);
    }
    // Masks must be attached before a dab is laid. The same mask may be attached to another
    // document later without being detached in between.
    Handle<PenMask2d> attached(Handle<PenMask2d> mask, VumoDocument& to) {
        mask->attachDocument({0, 0, 1}, to);
        return mask;
    }
    LaidDab dab(Handle<PenMask2d> mask, PixelPoint at = {100, 75}) {
        return {*attached(mask, document), document, at};
    }

    TestDocument document;
};

}  // namespace

TEST_F(FlatMask, RoundMarksFollowTheirProfileToASmoothEdge) {
    const LaidDab hard = dab(PenMask2d::createRound(10, 1, {}, Hard, false));
    const LaidDab soft = dab(PenMask2d::createRound(10, 1, {}, Soft, false));
    // Stops short of the edge, where the smoothing would mix with the profile.
    for (int x = 0; x < 9; ++x) {
        EXPECT_EQ(hard.at(100 + x, 75), 1);
        EXPECT_NEAR(soft.at(100, 75 - x), Soft.evaluate(x / 10.0), 1e-4);
    }
    // The pixel's middle lies exactly 10 from the centre, on the edge itself.
    EXPECT_FLOAT_EQ(hard.at(110, 75), 0.5f);  // half of it lies inside
    EXPECT_EQ(hard.at(111, 75), 0);
    EXPECT_NEAR(hard.total(), 100 * std::numbers::pi, 1);

    // With the last argument set, the profile runs across the whole mark instead of outwards from
    // its centre. Turned by 90 degrees it goes from y = 65 to 85, so y = 70 is at 5 / 20 = 0.25.
    const LaidDab ramp = dab(PenMask2d::createRound(10, 1, Angle::fromDegrees(90), Soft, true));
    EXPECT_NEAR(ramp.at(100, 70), Soft.evaluate(0.25), 1e-4);  // from the top, as it is turned
    EXPECT_NEAR(ramp.at(100, 80), Soft.evaluate(0.75), 1e-4);
}

// Whatever its angle and however thin it is, a hard mark covers its own area.
TEST_F(FlatMask, MarksKeepTheirAreaWhenTurned) {
    for (const double degrees : {0.0, 20.0, 45.0, 90.0, 200.0}) {
        SCOPED_TRACE(degrees);
        const Angle angle = Angle::fromDegrees(degrees);
        for (const double aspect : {1.0, 0.5, 0.1}) {
            EXPECT_NEAR(dab(PenMask2d::createRound(30, aspect, angle, Hard, false)).total(),
                        900 * aspect * std::numbers::pi, 0.02 * 900 * aspect * std::numbers::pi);
            EXPECT_NEAR(dab(PenMask2d::createRectangular(50, aspect, angle, Hard, true, false)).total(),
                        2500 * aspect, 0.02 * 2500 * aspect);
        }
    }
}

TEST_F(FlatMask, RowsAreTouchedOnlyWhereAsked) {
    const auto mask = attached(PenMask2d::createRectangular(5, 1, {}, Hard, false, false), document);
    // coverageRow answers for the dab that was placed last, so this call is needed even though its
    // result isn't.
    mask->dabRegion({10, 10}, document);  // covers 8 to 12
    // Entry i belongs to pixel x + i, and only those from first up to, but without, end may
    // change. In the first case these are pixels 6 to 11: 6 and 7 lie outside the mark and become
    // 0, 8 to 11 are multiplied by 1. Starting from 2 tells a multiplied entry from one that was
    // overwritten with 1.
    const struct {
        int x, y, first, end;
        std::vector<float> row;
    } cases[] = {
        {5, 10, 1, 7, {2, 0, 0, 2, 2, 2, 2, 2}},  // hangs over on the left
        {10, 10, 0, 6, {2, 2, 2, 0, 0, 0, 2, 2}}, {20, 10, 2, 4, {2, 2, 0, 0, 2, 2, 2, 2}},
        {-9, 10, 2, 4, {2, 2, 0, 0, 2, 2, 2, 2}}, {8, 7, 2, 4, {2, 2, 0, 0, 2, 2, 2, 2}},
        {8, 13, 2, 4, {2, 2, 0, 0, 2, 2, 2, 2}},  {8, 10, 4, 4, {2, 2, 2, 2, 2, 2, 2, 2}},
    };
    for (const auto& c : cases) {
        std::vector<float> row(8, 2);
        mask->coverageRow(c.x, c.y, row.data(), c.first, c.end);
        EXPECT_EQ(row, c.row) << c.x << ' ' << c.y;
    }
}

TEST_F(FlatMask, StepsAreCountedInSizesOfTheMark) {
    // The round mark's 10 is a radius and the square's 20 a side, so both are 20 high and 10 wide
    // after the quarter turn.
    const auto round = PenMask2d::createRound(10, 0.5, Angle::fromDegrees(90), Soft, false);
    const auto square = PenMask2d::createRectangular(20, 0.5, Angle::fromDegrees(90), Soft, false, false);
    EXPECT_NEAR(round->stepLength({0, 0}, {0, 20}, document), 1, 1e-12);
    EXPECT_NEAR(round->stepLength({0, 0}, {10, 0}, document), 1, 1e-12);
    // A round mark adds up the two directions as a length, √(1² + 1²); a rectangular one takes the
    // larger of them.
    EXPECT_NEAR(round->stepLength({0, 0}, {10, 20}, document), std::sqrt(2), 1e-12);
    EXPECT_NEAR(square->stepLength({0, 0}, {10, 20}, document), 1, 1e-12);

    // In a panorama as in a picture of what lies ahead. Towards its faces' edges pixels see less.
    constexpr int s = 400;
    TestDocument cube;
    ASSERT_EQ(cube.createNew(BlankParams(6 * s, s, NewDocumentParams::CubeMap)), 0);
    // At a face's edge the ray is √2 times as long as at its middle. Steps along the edge shrink
    // by that factor, and steps across it by its square, to a half. From s - 1 to s + 10 are ten
    // pixels and not eleven, because s - 1 and s are copies of each other.
    const struct {
        PixelPoint from, to;
        double sizes;
    } steps[] = {{{200, 200}, {210, 200}, 1},
                 {{200, 200}, {200, 220}, 1},
                 {{s - 1, 200}, {s + 10, 200}, 0.5},
                 {{s - 1, 200}, {s - 1, 220}, std::sqrt(0.5)}};
    for (const auto& mask : {round, square}) {
        mask->attachDocument({}, cube);
        for (const auto& step : steps)
            EXPECT_NEAR(mask->stepLength(step.from, step.to, cube), step.sizes, 0.03) << step.to.x;
        mask->detach();
    }
    // The extent is relative to the mouse, so (7, 9) doesn't move it.
    EXPECT_EQ(PenMask2d::createRound(2, 1, {}, Soft, false)->outlineExtent(document, {7, 9}),
              IntExtent({-2, -2}, {2, 2}));
}

TEST_F(FlatMask, BristlesAreSoManyDotsAndNeverTheSame) {
    const auto bristles = [](int count) {
        return PenMask2d::createBristle(30, 0.5, Angle::fromDegrees(30), Hard, count, false);
    };
    PenMask2d::bristleRandom = Zuv::QuickRandom(7);
    const LaidDab first = dab(bristles(200));
    EXPECT_NEAR(first.total(), 200, 4);  // a dot has the area of a pixel; a few overlap
    // Another mask made alike draws on from where the generator stands. Only setting it back to
    // the same seed brings the same dots again.
    EXPECT_NE(first.coverage, dab(bristles(200)).coverage);
    PenMask2d::bristleRandom = Zuv::QuickRandom(7);
    EXPECT_EQ(first.coverage, dab(bristles(200)).coverage);
    EXPECT_EQ(dab(bristles(0)).total(), 0);
    // A panorama shows them, too, also when the brush has been on a flat picture before.
    TestDocument cube;
    ASSERT_EQ(cube.createNew(BlankParams(1200, 200, NewDocumentParams::CubeMap)), 0);
    const auto mask = bristles(200);
    // Laid on the flat document first, so that the cube map below has to replace what the mask
    // prepared for this one.
    const double flat = dab(mask).total();
    EXPECT_NEAR(LaidDab(*attached(mask, cube), cube, {100, 100}).total(), flat, 10);
    // With a dot for every cell, only chance leaves gaps.
    EXPECT_GT(dab(bristles(100000)).total(), 0.8 * 450 * std::numbers::pi);
}

TEST_F(FlatMask, AnImageIsStampedPixelForPixel) {
    // The hook counts from the image's corner, so (1.5, 0.5) is the middle of texel (1, 0), and
    // that texel comes to lie on (100, 75). Column 3, the first blue one, is therefore at x = 102.
    // The four opaque rows of six texels make the total of 24.
    const LaidDab whole = dab(PenMask2d::createFromImage(TwoColouredImage(6, 5), 1, 1, {}, {1.5, 0.5}));
    EXPECT_EQ(whole.total(), 24);
    EXPECT_EQ(whole.at(100, 75), 0);  // its hook lies in the transparent row
    EXPECT_EQ(whole.at(99, 76), 1);
    EXPECT_EQ(whole.colourAt(101, 76), (RgbPixel{255, 0, 0}));
    EXPECT_EQ(whole.colourAt(102, 76), (RgbPixel{0, 0, 255}));

    // Before it is turned, the mark is 60 · 0.5 = 30 wide and 40 · 0.5 · 2 = 40 high. The
    // transparent row takes one of those 40, which leaves 30 · 39.
    const LaidDab turned =
        dab(PenMask2d::createFromImage(TwoColouredImage(60, 40), 0.5, 2, Angle::fromDegrees(90), {30, 20}));
    EXPECT_NEAR(turned.total(), 30 * 39, 25);  // images fade a little at their borders when made smaller
    EXPECT_EQ(turned.colourAt(110, 70), (RgbPixel{255, 0, 0}));  // its left is on top now
    EXPECT_EQ(turned.colourAt(110, 80), (RgbPixel{0, 0, 255}));
}

TEST_F(FlatMask, SizesThatMakeNoSenseGiveASmallMark) {
    const auto image = TwoColouredImage(6, 5);
    EXPECT_EQ(dab(PenMask2d::createRound(0, 1, {}, Soft, false)).total(), 1);
    EXPECT_EQ(dab(PenMask2d::createRectangular(0, 0, {}, Hard, false, false)).total(), 1);
    // An aspect that isn't a number gives the thinnest mark: the length stays at 5 to either side,
    // the height shrinks to one pixel around the centre.
    EXPECT_EQ(dab(PenMask2d::createRound(5, NAN, {}, Hard, false)).region[0], IntExtent({95, 74}, {105, 76}));
    for (const double scale : {0.0, -1.0, double(NAN), double(INFINITY)})
        EXPECT_LE(dab(PenMask2d::createFromImage(image, scale, scale, {}, {3, 2})).total(), 1) << scale;
    for (const double far : {1e12, -1e300, double(NAN)}) {
        const auto mask = PenMask2d::createFromImage(image, 1, 1, Angle::fromDegrees(30), {far, far});
        EXPECT_EQ(dab(mask).total(), 0) << far;
        // Even when the dab misses the picture altogether, there has to be something to draw at
        // the mouse.
        EXPECT_FALSE(mask->outlineExtent(document, {100, 75}).isEmpty());
    }
}

// Its grid wouldn't fit into any memory.
TEST_F(FlatMask, AMarkMayBeManyTimesAsLargeAsThePicture) {
    constexpr int radius = 100'000;
    // The centre lies far to the left, at 100 - 100000, so that the right edge passes through the
    // middle of pixel 100. Being so large, the circle is practically straight there.
    const LaidDab round = dab(PenMask2d::createRound(radius, 1, {}, Hard, false), {100 - radius, 75});
    // Each texel is 100000 pixels wide, and the hook is the middle of texel (1, 2). The whole
    // picture thus lies within that one red, opaque texel.
    const LaidDab image = dab(PenMask2d::createFromImage(TwoColouredImage(6, 5), radius, 1, {}, {1.5, 2.5}));
    for (int x = 0; x < 200; ++x) {
        EXPECT_NEAR(round.at(x, 75), x < 100 ? 1 : x == 100 ? 0.5 : 0, 1e-3) << x;
        EXPECT_NEAR(image.at(x, 75), 1, 1e-6);
        EXPECT_EQ(image.colourAt(x, 75), (RgbPixel{255, 0, 0}));
    }
}

TEST_F(FlatMask, PicturesStandOnTheirLastRow) {
    int type = 0;
    const auto coloured = PenMask2d::createFromImage(TwoColouredImage(2, 2), 1, 1, {}, {1, 1});
    const Handle<Thumb> thumb = coloured->makeThumb(4, 2, type);
    EXPECT_EQ(type, ThumbInfo::Colour);
    // The pixels are 16 bits each but are compared byte by byte, so the order of the two bytes
    // counts as well: 4 · 2 · 2 = 16 bytes.
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(
        dynamic_cast<VectorThumb<std::uint16_t>&>(*thumb).pixels.data());
    const std::vector<std::uint8_t> expected = {0xFF, 0xFF, 0xF8, 0x00, 0x00, 0x1F, 0xFF, 0xFF,  // bottom row
                                                0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};
    EXPECT_EQ(std::vector<std::uint8_t>(bytes, bytes + 16), expected);

    // One that is smaller than the mark shows its middle.
    std::vector<std::uint8_t> grey(9);
    PenMask2d::createRound(10, 1, {}, Soft, false)->renderGrey(grey.data(), 3, 3);
    EXPECT_EQ(grey[4], 255);
    // The corners are √2 pixels from the middle, only 0.14 of the radius, so the profile has
    // hardly fallen there. Shrinking the whole mark to 3 by 3 would make them much darker.
    EXPECT_GT(grey[0], 240);
    EXPECT_LT(grey[0], 255);
}

// On a cube map a round mark covers the same cone from the eye everywhere, across edges and corners, and all
// copies of a pixel agree.
TEST_F(FlatMask, KeepsItsShapeAllAroundAPanorama) {
    constexpr int s = 60;
    TestDocument cube;
    ASSERT_EQ(cube.createNew(BlankParams(6 * s, s, NewDocumentParams::CubeMap)), 0);
    const auto hard = attached(PenMask2d::createRound(12, 1, {}, Hard, false), cube);
    const auto single = attached(PenMask2d::createRound(0, 1, {}, Soft, false), cube);
    // Faces reach from -1 to 1, so a pixel is 2 / (s - 1) wide and the radius 24 / 59, about 0.41.
    // It is the tangent of the cone's half angle.
    const double radius = 12 * 2.0 / (s - 1);
    for (const PixelPoint centre : {PixelPoint{30, 30}, {59, 25}, {0, 59}, {130, 0}, {270, 30}, {335, 2}}) {
        SCOPED_TRACE(testing::Message() << centre.x << ',' << centre.y);
        const LaidDab dab(*hard, cube, centre), dot(*single, cube, centre);
        const auto ahead = CubePixelToDirection(s, centre).unit();
        for (int y = 0; y < s; ++y)
            for (int x = 0; x < 6 * s; ++x) {
                const auto ray = CubePixelToDirection(s, PixelPoint{x, y});
                const double along = Zuv::dot(ray, ahead);
                // Cross product over dot product is the tangent of the angle between the rays.
                // Rays that lead away from the mark would repeat the values of those ahead, so
                // they count as infinitely far.
                const double distance = along > 0 ? ray.cross(ahead).length() / along : INFINITY;
                const double pixel = 2.0 / (s - 1) * 1.5;
                // Within one and a half pixels of the edge any coverage will do; inside that band
                // it must be full, and beyond it none.
                EXPECT_GE(dab.at(x, y), distance < radius - pixel ? 0.9999f : 0) << x << ',' << y;
                EXPECT_LE(dab.at(x, y), distance > radius + pixel ? 0.0001f : 1.0001f) << x << ',' << y;
                const PixelPoint copy = CanonicalCubePixel(s, {x, y});
                EXPECT_EQ(dab.at(x, y), dab.at(copy));
                EXPECT_GE(dot.at(x, y), copy == CanonicalCubePixel(s, centre) ? 0.9999f : 0);
            }
        EXPECT_LT(dot.total(), 10);  // near corners pixels are smaller, and have up to three copies
    }
    EXPECT_TRUE(hard->dabRegion({-1, 5}, cube).isEmpty());
    // A centre outside the picture leaves no dab behind: the row must come out as 0, not as the
    // last dab's coverage.
    float row[3] = {1, 1, 1};
    hard->coverageRow(30, 30, row, 0, 3);
    EXPECT_EQ(row[1], 0);
    EXPECT_GT(hard->stepLength({59, 30}, {70, 30}, cube), 0.2);
    EXPECT_NEAR(hard->stepLength({59, 30}, {60, 30}, cube), 0, 1e-7);  // copies of one pixel
}
