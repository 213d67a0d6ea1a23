/*
 * Runs the capturer and CaptureStereoPair on small made documents and checks what each eye sees
 * there. The way through the fixture is make, then paint or floating cutouts, then capture. Only
 * after that may left and right be asked, for they read the optional capturer. Tests that want
 * layers call CaptureStereoPair instead, which makes a capturer of its own. The settings need no
 * picture, so they are checked without the fixture.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <optional>

#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/stereo/stereocapturer.h"
#include "tvlmain/stereo/stereopair.h"
#include "tvlmain/testing/flatcutout.h"
#include "tvlmain/testing/testdocument.h"
#include "tvlmain/testing/testroom.h"

namespace {

constexpr double Codes = NoDepth;

// A colour tells which pixel it came from: (300, 40) becomes {44, 40, 1}. The high byte is for
// cube maps, whose six faces in a row are wider than 256.
RgbaPixel numbered(int x, int y) { return {std::uint8_t(x), std::uint8_t(y), std::uint8_t(x >> 8), 255}; }

// A wall across the whole picture, half way between the near and the far depth, on which each pixel has its
// own colour.
class Stereo : public testing::Test {
protected:
    void SetUp() override { UseTestTexts(); }

    void make(const RoomCamera& camera) {
        // The old capturer works on the old document, so it goes first. For the same reason it's
        // declared after made, and so destroyed before it.
        capturer.reset();
        made = std::make_unique<TestDocument>();
        VumoDocument& document = *made;
        MakeRoom(document, camera);
        // Cutouts 5 and 9 codes behind the wall, as in a test below, lie within this.
        document.depthTolerance = 10;
        paint({{0, 0}, {document.width() - 1, document.height() - 1}}, std::uint32_t(Codes / 2), numbered);
    }
    // Fills the base planes, the area's last row and column included. It also throws all layers
    // away and prepares the document anew, so it has to come before a capture.
    template <class ColourAt>
    void paint(const Zuv::IntExtent& area, std::uint32_t depth, ColourAt colourAt) {
        VumoDocument& document = *made;
        TileBitmapAccess<RgbaPixel> colours(document.baseColour);
        TileBitmapAccess<std::uint32_t> depths(document.baseDepth);
        for (int y = area.min.y; y <= area.max.y; ++y)
            for (int x = area.min.x; x <= area.max.x; ++x) {
                colours.write(x, y, colourAt(x, y));
                depths.write(x, y, depth);
            }
        colours.attach({});
        depths.attach({});
        document.layers.clear();
        document.prepareForEditing();
    }
    void capture(double halfDegrees, double convergence = Codes / 2) {
        // By default the eyes meet at the wall, which then stays where it is. Both pictures may be
        // read only after the flush.
        capturer.emplace(*made, Zuv::Angle::fromDegrees(halfDegrees), convergence);
        CompositeForCapture(*made, *capturer);
        capturer->flushCutouts();
    }
    RgbaPixel left(int x, int y) const { return at(*capturer->leftColour(), x, y); }
    RgbaPixel right(int x, int y) const { return at(*capturer->rightColour(), x, y); }
    static RgbaPixel at(const RgbaBitmap& plane, int x, int y) {
        TileHandle holder;
        return *plane.pixelForRead(x, y, holder);
    }

    std::unique_ptr<TestDocument> made;
    std::optional<StereoCapturer> capturer;
};

constexpr RoomCamera Flat{CameraKind::Perspective, 200, 120}, Parallel{CameraKind::Parallel, 200, 120},
    Around{CameraKind::CubeMap, 0, 60};
constexpr RgbaPixel Red{255, 0, 0, 255};

}  // namespace

TEST_F(Stereo, TheEyesLookAtWhatIsNearAlsoWhereLandReachesToTheHorizon) {
    make(Flat);  // a wall half way
    EXPECT_NEAR(UsualConvergence(*made), 0.5, 1e-6);
    // Rows 40 to 119 are two thirds of the picture, so the median falls on the land, and its 0.001
    // lies below the limit of 0.05.
    paint({{0, 40}, {199, 119}}, std::uint32_t(Codes / 1000), numbered);
    EXPECT_NEAR(UsualConvergence(*made), 0.001, 1e-6);
    paint({{0, 0}, {199, 119}}, NoDepth, numbered);
    EXPECT_EQ(UsualConvergence(*made), 0.5);
}

TEST_F(Stereo, BothEyesSeeTheSameWithoutAnAngle) {
    for (const RoomCamera& camera : {Flat, Parallel, Around}) {
        make(camera);
        VumoDocument& document = *made;
        capture(0);
        int wrong = 0;
        const int edge = camera.kind == CameraKind::CubeMap;  // its pixels also lie on the next face
        for (int y = edge; y < document.height() - edge; ++y)
            for (int x = 0; x < document.width(); ++x)
                if (!edge || (x % document.height() > 0 && (x + 1) % document.height() > 0))
                    wrong += left(x, y) != numbered(x, y) || right(x, y) != numbered(x, y);
        EXPECT_EQ(wrong, 0) << int(camera.kind);
    }
}

TEST_F(Stereo, WhatIsNearerMovesApartAndHidesTheRest) {
    for (const RoomCamera& camera : {Flat, Parallel, Around}) {
        SCOPED_TRACE(int(camera.kind));
        make(camera);
        VumoDocument& document = *made;
        // For the cube map that's the middle of the first face, 60 pixels wide, so that the patch
        // and the search 29 columns around it stay on that face.
        const int middle = camera.kind == CameraKind::CubeMap ? 30 : 100, half = document.height() / 2;
        paint({{middle - 5, half - 5}, {middle + 5, half + 5}}, std::uint32_t(Codes / 8),
              [](int, int) { return Red; });
        capture(4);
        const auto middleOfRed = [&](auto seenAt) {
            int count = 0, sum = 0;
            for (int x = middle - 29; x < middle + 29; ++x)
                if (seenAt(x, half) == Red) sum += x, ++count;
            EXPECT_GE(count, 9);
            // EXPECT_GE doesn't end the test, so a count of 0 may get here.
            return double(sum) / std::max(count, 1);
        };
        const double seenLeft = middleOfRed([&](int x, int y) { return left(x, y); });
        const double seenRight = middleOfRed([&](int x, int y) { return right(x, y); });
        EXPECT_GT(seenLeft, middle + 1) << "the left eye sees near things farther right";
        EXPECT_NEAR(seenLeft - middle, middle - seenRight, 1.01);
        // What both look at stays.
        const int beside = camera.kind == CameraKind::CubeMap ? 2 : middle;
        // The patch reaches only five rows up from the middle, so here red still holds the wall's
        // column.
        EXPECT_NEAR(left(beside, half - 20).red, beside, 1);
        EXPECT_NEAR(right(beside, half - 20).red, beside, 1);
    }
}

TEST_F(Stereo, CutoutsLieBetweenWhatIsBehindAndBeforeThem) {
    make(Flat);
    VumoDocument& document = *made;
    const auto cutouts = Zuv::MakeHandle<Cutouts>();
    document.floatingCutouts = cutouts;
    const auto add = [&](int order, int x, RgbPixel colour, double depth, float opacity = 1) {
        cutouts->all.insert(Zuv::MakeHandle<FlatCutout>(
            order,
            Zuv::MakeHandle<FlatData>(document, Zuv::IntExtent({x, 20}, {x + 20, 40}), colour,
                                      std::uint32_t(Codes * depth), std::uint16_t(1)),
            opacity));
    };
    // Each is 21 wide, so 1 and 2 share columns 30 to 40, where the nearer blue one must win. 5
    // and 6 share 150 to 160: there the one of higher order must win, though its depth is four
    // codes farther.
    add(1, 20, {0, 255, 0}, 0.25);
    add(2, 30, {0, 0, 255}, 0.125);
    add(3, 80, {0, 255, 0}, 0.75);  // behind the wall
    add(4, 110, {0, 255, 0}, 0.25, 0.5f);
    add(5, 140, {0, 255, 0}, 0.5 + 5 / Codes);  // on the wall, and one on it: the depths are rounded
    add(6, 150, {0, 0, 255}, 0.5 + 9 / Codes);
    capture(0);
    EXPECT_EQ(left(25, 30), (RgbaPixel{0, 255, 0, 255}));
    EXPECT_EQ(left(35, 30), (RgbaPixel{0, 0, 255, 255}));
    EXPECT_EQ(right(45, 30), (RgbaPixel{0, 0, 255, 255}));
    EXPECT_EQ(right(90, 30), numbered(90, 30));
    EXPECT_EQ(left(145, 30), (RgbaPixel{0, 255, 0, 255}));
    EXPECT_EQ(left(155, 30), (RgbaPixel{0, 0, 255, 255}));
    // The wall's green is its row: (30 + 255) / 2 = 142.
    EXPECT_NEAR(right(120, 30).green, (numbered(120, 30).green + 255) / 2, 1) << "half transparent";
}

TEST_F(Stereo, ShadowsShowThroughTheFaintEdgesOfCutouts) {
    make(Flat);
    VumoDocument& document = *made;
    const auto cutouts = Zuv::MakeHandle<Cutouts>();
    document.floatingCutouts = cutouts;
    const auto data = Zuv::MakeHandle<FlatData>(document, Zuv::IntExtent({20, 20}, {40, 40}),
                                                RgbPixel{0, 255, 0}, std::uint32_t(Codes / 4), 1);
    // One pixel is only 0.3 covered and has a shadow cast on it. Losing the shadow would change
    // its green.
    TileHandle holder;
    *data->coverage()->pixelForWrite(30, 30, holder) = 0.3f;
    data->castShadow(30, 30, 1);
    cutouts->all.insert(Zuv::MakeHandle<FlatCutout>(1, data));
    capture(0);
    // The document's own compositing gives the value to compare with, for without an angle the
    // left eye must see the same.
    document.flattenAll();
    EXPECT_NEAR(left(30, 30).green, at(*document.compositeColour, 30, 30).green, 1);
}

TEST_F(Stereo, ASlantingCutoutHasNoHoles) {
    for (const RoomCamera& camera : {Flat, Parallel, RoomCamera{CameraKind::CubeMap, 0, 120}}) {
        SCOPED_TRACE(int(camera.kind));
        make(camera);
        VumoDocument& document = *made;
        const auto cutouts = Zuv::MakeHandle<Cutouts>();
        document.floatingCutouts = cutouts;
        const Zuv::IntExtent area({30, 40}, {90, 80});
        const auto data =
            Zuv::MakeHandle<FlatData>(document, area, RgbPixel{255, 0, 0}, std::uint32_t(Codes / 2), 1);
        // From the first column to the last, 60 steps of 1/300 make a fifth of the whole range. So
        // the columns move sideways by different amounts, which could tear gaps between them.
        data->nearerByColumn = int(Codes / 300);
        cutouts->all.insert(Zuv::MakeHandle<FlatCutout>(1, data));
        capture(3);
        int widest = 0, holes = 0;
        for (const auto& eye : {capturer->leftColour(), capturer->rightColour()})
            for (int y = 50; y < 70; ++y) {
                int first = -1, last = -1, red = 0;
                for (int x = 0; x < 120; ++x) {
                    if (at(*eye, x, y) != Red) continue;
                    if (first < 0) first = x;
                    last = x;
                    ++red;
                }
                // Counts what isn't red between the first and the last red pixel. A row without
                // any red gives -1 + 1 + 1 - 0 = 1, so a missing cutout fails too.
                holes += last - first + 1 - red;
                widest = std::max(widest, red);
            }
        // It's 61 wide as made. Only if one eye sees it stretched does the lack of holes prove
        // anything.
        EXPECT_GT(widest, 62) << "one eye sees more of it";
        EXPECT_EQ(holes, 0);
    }
}

TEST_F(Stereo, BecomesTwoLayersOrOneForColouredGlasses) {
    make(Around);
    VumoDocument& document = *made;
    const std::size_t before = document.layers.size();
    CaptureStereoPair(document, StereoSettings::TwoLayers, Zuv::Angle::fromDegrees(10), Codes / 4);
    ASSERT_EQ(document.layers.size(), before + 2);
    EXPECT_EQ(document.cutoutLayerPosition, int(before) + 2) << "no row for cutouts that there aren't";
    // These refer to the bitmaps, not to the layers, so adding more layers below doesn't disturb
    // them.
    const RgbaBitmap &leftEye = *document.layers[before].colour,
                     &rightEye = *document.layers[before + 1].colour;
    EXPECT_NE(at(leftEye, 30, 30), at(rightEye, 30, 30));
    // Else the next capture would see these pictures instead of the wall.
    document.layers[before].visible = document.layers[before + 1].visible = false;

    for (const auto layout : {StereoSettings::RedGreenBlue, StereoSettings::RedGreen_Blue}) {
        CaptureStereoPair(document, layout, Zuv::Angle::fromDegrees(10), Codes / 4);
        const DocumentLayer& both = document.layers.back();
        const RgbaPixel l = at(leftEye, 25, 30), r = at(rightEye, 25, 30);
        // 255 only if both are opaque. Then mixed leaves the channels as they are, and they can be
        // compared exactly.
        ASSERT_EQ(l.alpha & r.alpha, 255);
        EXPECT_EQ(
            at(*both.colour, 25, 30),
            (RgbaPixel{l.red, layout == StereoSettings::RedGreenBlue ? r.green : l.green, r.blue, 255}));
        // So the next layout starts from the same picture.
        document.layers.pop_back();
    }
}

TEST_F(Stereo, ShowsWhatIsClearAsWhiteThroughColouredGlasses) {
    make({CameraKind::Perspective, 200, 60});
    // Only columns 80 to 120 are opaque. As the eyes meet before the wall, each sees the strip
    // elsewhere, and at its sides one sees colour where the other sees nothing.
    paint({{0, 0}, {199, 59}}, std::uint32_t(Codes / 2), [](int x, int) {
        return x < 80 || x > 120 ? RgbaPixel{} : RgbaPixel{40, 50, 60, 255};
    });
    VumoDocument& document = *made;
    const std::size_t before = document.layers.size();
    CaptureStereoPair(document, StereoSettings::TwoLayers, Zuv::Angle::fromDegrees(2), Codes / 4);
    for (std::size_t i = before; i < document.layers.size(); ++i) document.layers[i].visible = false;
    CaptureStereoPair(document, StereoSettings::RedGreenBlue, Zuv::Angle::fromDegrees(2), Codes / 4);
    int apart = 0;
    for (int x = 0; x < 200; ++x) {
        const RgbPixel l = OverWhite(at(*document.layers[before].colour, x, 30)),
                       r = OverWhite(at(*document.layers[before + 1].colour, x, 30)),
                       both = OverWhite(at(*document.layers.back().colour, x, 30));
        EXPECT_NEAR(both.red, l.red, 2) << x;
        EXPECT_NEAR(both.green, r.green, 2) << x;
        EXPECT_NEAR(both.blue, r.blue, 2) << x;
        // Clear for the left eye, which gives 255, but strip for the right one, whose green is 50.
        apart += l.red > 200 && r.green < 100;
    }
    EXPECT_GT(apart, 2) << "only one eye sees something there";
}

TEST(StereoSettings, FollowDistancesInTheDocument) {
    TestDocument document;
    document.camera.nearDepth = 1;
    document.camera.farDepth = 5;
    document.camera.lengthUnit = 4;  // metres
    StereoSettings settings;
    // 1 + 4 * 0.5 = 3 metres.
    EXPECT_DOUBLE_EQ(settings.convergenceDistance(document), 3000);
    EXPECT_NEAR(settings.halfAngle(document).degrees(), 0.25, 1e-12);
    settings.mode = StereoSettings::BySeparation;
    settings.setConvergenceDistance(document, 2000);
    EXPECT_DOUBLE_EQ(settings.convergence, 0.25);
    EXPECT_NEAR(settings.halfAngle(document).tan(), 75 / 2.0 / 2000, 1e-12);

    document.camera.farDepth = 1;  // all at one depth
    // Without a range the distance has no effect, and the share keeps its 0.25 from above.
    settings.setConvergenceDistance(document, 4000);
    EXPECT_DOUBLE_EQ(settings.convergence, 0.25);
    // Now the distance is 0, for which halfAngle gives a zero angle.
    document.camera.nearDepth = document.camera.farDepth = 0;
    EXPECT_EQ(settings.halfAngle(document).tan(), 0);
}
