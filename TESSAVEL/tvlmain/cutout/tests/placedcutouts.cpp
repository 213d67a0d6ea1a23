/*
 * Places pictures and texts as cutouts in a small room scene by the strokes a user would make, and
 * judges them by composed colours, depths, materials and shadow coverage. A test changes the
 * shared settings, calls placeAt, which presses at the pixel where a point of the world shows, and
 * then samples pixels through pixelOf and colourAt. The settings are handed over when the
 * applicator is made, so they have to be changed before placing. Tests that reset the document
 * build the room anew before they set the light and place anything. Where a second document is
 * opened with a view of its own, front points to that view. An Impatient object stands for a user
 * who presses Escape in the middle of long work.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <functional>
#include <new>
#include <numbers>
#include <optional>
#include <span>
#include <thread>
#include <utility>

#include "platform/code.h"
#include "platform/files.h"
#include "platform/imagefile.h"
#include "platform/input.h"
#include "platform/safefile.h"
#include "platform/testing/driver.h"
#include "platform/window.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/commonplane.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/cutoutloading.h"
#include "tvlmain/cutout/cutoutplacement.h"
#include "tvlmain/cutout/cutoutsfile.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/cutout/litsurfaces.h"
#include "tvlmain/cutout/storedlight.h"
#include "tvlmain/cutout/textsource.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/operationbodies.h"
#include "tvlmain/grain/grain.h"
#include "tvlmain/matte/matte.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/testing/samepicture.h"
#include "tvlmain/testing/strokes.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/vumofile/tessavelvumofile.h"
#include "zuvcore/pathtext.h"
#include "zuvvumo/vumoformat.h"

using Platform::operator""_code;

namespace {

// It has no green, while the bare room composes to a green of 255 at the places the tests look at.
// Coverage can therefore be read off that channel: 0 where a picture covers fully, 255 where there
// is none, about 128 at half.
constexpr RgbPixel Red{200, 0, 0};

// A disc whose alpha falls off over its outer half.
Zuv::Handle<RasterTexture> softDisc(int size) {
    // The cast comes before the product, so that this is not worked out in int. The colour is the
    // same where the disc is clear, so mixing neighbouring pixels at the soft edge can't bring in
    // another colour.
    std::vector<RgbPixel> colour(std::size_t(size) * size, Red);
    std::vector<std::uint8_t> alpha(colour.size());
    const double radius = size / 2.0;
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // Measured from the middle of the pixel, hence the halves, and as a share of the
            // radius: 0 in the centre, 1 on the rim, about 1.4 in the corners of the square.
            const double r = std::hypot(x + 0.5 - radius, y + 0.5 - radius) / radius;
            // Full up to half the radius, then falling evenly to the rim: at r = 0.75, 2 - 1.5
            // leaves 0.5, which is stored as 127. The clamp is needed at both ends, as r = 0 would
            // give 2 and the corners a negative number, neither of which fits into a byte.
            alpha[std::size_t(y) * size + x] = std::uint8_t(255 * std::clamp(2 - 2 * r, 0.0, 1.0));
        }
    return Zuv::MakeHandle<RasterTexture>(
        Zuv::MakeHandle<MipMap>(std::move(colour), std::move(alpha), false, size, size, false));
}

// With hard edges and full alpha, coverage is exactly 1 inside. Tests that count pixels or compare
// shadows use it, since the rim of the soft disc would leave them in doubt.
Zuv::Handle<RasterTexture> opaqueSquare(int size) {
    return Zuv::MakeHandle<RasterTexture>(Zuv::MakeHandle<MipMap>(
        std::vector<RgbPixel>(std::size_t(size) * size, Red),
        std::vector<std::uint8_t>(std::size_t(size) * size, 255), false, size, size, false));
}

// Stands in a room, seen through the front view.
class PlacedCutoutsTest : public Strokes, public DocumentWindows {
protected:
    // The base comes first, for the lines after it work on the document. Sizes and places in the
    // tests build on these values: at a size of 1000 a picture reaches from the floor to z = 1000.
    void SetUp() override {
        Strokes::SetUp();
        install();
        MakeRoom(document, {});
        // In pixels of the picture, with y counted from the top: the middle of the lower edge of
        // one that is 100 pixels wide and high. The pressed point thus becomes its foot. Tests
        // that want it centred there take {50, 50} instead.
        settings.hookPoint = {50, 100, 0};
        settings.size = 1000;
    }
    // Strokes go to the view this returns. A test that works on a second document sets the pointer
    // for that time; it doesn't own the view, so it mustn't be used once that view is gone.
    VumoViewBase* frontView() override { return front ? front : &view; }
    VumoViewBase* front = nullptr;

    CFloatingCutoutImp& placed() { return *PlacedCutouts(document); }
    // Where a point of the room shows.
    PixelPoint pixelOf(const Zuv::Point<3>& world) {
        // The depth is dropped and the place rounded to a whole pixel. What is read back there may
        // thus belong to a point slightly beside the given one, which is why the tests compare
        // places with a tolerance.
        const Zuv::Point<3> p = document.projection()->worldToPixel(world);
        return {Zuv::RoundToPixel(p.x), Zuv::RoundToPixel(p.y)};
    }
    // Goes the way of a user's click: applicator, press, end of the stroke. The new cutout is then
    // found through the selection, so this relies on a new one being selected. It returns null
    // when nothing is, which callers assert against before they go on.
    Zuv::Handle<CFloatingCutoutItem> placeAt(const Zuv::Point<3>& world,
                                             const Zuv::Handle<RasterTexture>& image = softDisc(100)) {
        SetCurrentApplicator(Cutout::createForImage(image, settings, false));
        const PixelPoint at = pixelOf(world);
        press({at.x, at.y});
        FinishApplicatorStroke(document.paintingState, true);
        // Looked up after the stroke has been finished, since the cutout has to stand before it
        // can be selected.
        CutoutSet selected;
        placed().selectedCutouts(selected);
        return selected.empty() ? nullptr : *selected.begin();
    }
    // Asking for a colour composes the tile it lies in if that is out of date, so no flattening is
    // needed before it.
    RgbaPixel colourAt(const Zuv::Point<3>& world) {
        const PixelPoint p = pixelOf(world);
        return document.compositeColourAt(p.x, p.y);
    }

    // Taken over by the next placing. A cutout keeps settings of its own afterwards, so changing
    // these between two placings leaves the first as it is.
    CutoutSettings settings;
};

// The first is where the foot goes, the second the centre of a picture 1000 high that stands
// there. The floor is z = 0, and the walls used below are the planes x = 0 and y = 0, with the
// room on their negative sides.
const Zuv::Point<3> Floor{-1000, -1000, 0}, Middle{-1000, -1000, 500};

TEST_F(PlacedCutoutsTest, APictureStandsOnTheFloorWithSoftEdges) {
    // With this scale a size of 2000 comes to 1000 world units, so Middle is still the centre of
    // the disc. If the scale were ignored, the disc would be twice as high and each of the heights
    // below would miss its mark.
    document.camera.lengthScale = 2;
    settings.size = 2000;
    const auto item = placeAt(Floor);
    ASSERT_TRUE(item);
    // It hangs by its foot: two metres high, which are a thousand world units, upright over the place that
    // was pressed.
    EXPECT_NEAR(colourAt(Middle).red, Red.red, 3);
    EXPECT_LT(colourAt(Middle).green, 3);
    // 375 above the centre of a disc with a radius of 500 is r = 0.75, where alpha is one half.
    // Over the room's 255 that leaves a green of about 128; the wide bounds allow for rounding to
    // a pixel and for filtering.
    const int edge = colourAt({-1000, -1000, 875}).green;  // three quarters out from the middle
    EXPECT_GT(edge, 90);
    EXPECT_LT(edge, 170);
    EXPECT_EQ(colourAt({-1000, -1000, 1050}).green, 255);
    const PixelPoint p = pixelOf(Middle);
    // Goes back from the pixel through its composed depth to the world. This proves that the
    // cutout has brought its own depth into the picture and not just its colour, for the wall
    // behind it lies much farther away.
    const Zuv::Point<3> shown = document.pixelToWorld(p.x, p.y, document.compositeDepthAt(p.x, p.y));
    EXPECT_LT(shown.distance(Middle), 10);
    EXPECT_EQ(document.compositeMaterialAt(p.x, p.y), item->data().materialAt(p.x, p.y));
    // Checked apart, because the line before would also pass if both were 0.
    EXPECT_NE(document.compositeMaterialAt(p.x, p.y), 0);
}

TEST_F(PlacedCutoutsTest, TheNearerOfTwoHidesTheOther) {
    // A blue one and a red one, so that a single pixel tells which of them is in front.
    settings.cutoutStyle = CutoutSettings::Outline;
    settings.solidColour = {0, 0, 255};
    const auto near = placeAt(Floor);
    settings.cutoutStyle = CutoutSettings::Plain;
    near->setVisible(false);                    // or the other one would stand on it
    const auto far = placeAt({-700, -600, 0});  // on the same line of sight, half a metre behind
    ASSERT_TRUE(near && far);
    near->setVisible(true);
    placed().invalidateAllCutouts();
    const PixelPoint p = pixelOf(Middle);
    // The near one was placed first. If mere order decided, the later, red one would lie on top;
    // the blue shows that depth does.
    EXPECT_EQ(document.compositeColourAt(p.x, p.y).blue, 255);
    Zuv::Handle<CFloatingCutoutItem> hit;
    // The third argument counts from the front: 0 gives the cutout that is seen at the pixel, 1
    // the one hidden behind it.
    placed().cutoutAt(hit, p, 0, true);
    EXPECT_EQ(hit, near);
    placed().cutoutAt(hit, p, 1, true);
    EXPECT_EQ(hit, far);
}

TEST_F(PlacedCutoutsTest, PicturesHangOnWallsThatHideOtherCutouts) {
    settings.size = 2000;
    const auto tree = PlacedItem(placeAt(Floor, opaqueSquare(100)).get());
    ASSERT_TRUE(tree);
    SurfaceFrame garden = tree->data().frame;
    // Beyond the wall at x = 0, out of the room. The wall hides it from the eye, but it still
    // covers pixels on which the wall shows.
    garden.origin = {500, -1200, 0};
    const auto behind = MoveCutout(tree, garden, view);
    ASSERT_TRUE(behind);
    const Zuv::Point<3> onWall{0, -1500, 1000};
    const PixelPoint p = pixelOf(onWall);
    // Without this the test would prove nothing: the hidden cutout has to have a depth of its own
    // at the very pixel that is pressed next, or it couldn't get in the way.
    ASSERT_NE(behind->data().depthAt(p.x, p.y), NoDepth);

    settings.size = 300;
    // Not turned to the viewer, so the picture takes the plane of the surface it is pressed on.
    settings.frontal = false;
    const auto picture = placeAt(onWall, opaqueSquare(100));
    ASSERT_TRUE(picture);
    // The press must find the wall that is seen there, not the cutout behind it, which would put
    // the origin far from the wall.
    EXPECT_LT(PlacedItem(picture.get())->data().frame.origin.distance(onWall), 10);
}

// Roundings mustn't decide what is seen of a picture on a wall and of one that hangs half on it.
TEST_F(PlacedCutoutsTest, OnesOnTheSameWallHideOneAnotherByTheirOrderAndCastNoShadow) {
    settings.frontal = false;
    settings.shadows = true;
    for (const auto kind : {CameraKind::Perspective, CameraKind::CubeMap}) {
        document.reset();
        MakeRoom(document, {.kind = kind});
        document.cutoutDefaults.lightDirection = Zuv::Vector<3>{-0.3, -1, 0.5}.unit();
        // Now centred on the press. The lower one reaches from x = -2000 to -1000 and from z = 500
        // to 1500. The upper one is pressed at z = 1510, just above that edge, and reaches from
        // -1800 to -800 and from 1010 to 2010. They overlap from x = -1800 to -1000 and from z =
        // 1010 to 1500, all of it in one plane.
        settings.hookPoint = {50, 50, 0};
        const auto lower = placeAt({-1500, 0, 1000}, opaqueSquare(100));
        const auto upper = placeAt({-1300, 0, 1510}, opaqueSquare(100));  // beside the other's edge
        ASSERT_TRUE(lower && upper);
        int covered = 0, wrong = 0, shaded = 0;
        TileHandle tile;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) {
                // Counted before any pixel is skipped, so a shadow of either of them is noticed
                // anywhere in the picture. One without a shadow bitmap has cast none and adds
                // nothing.
                for (const auto& cutout : {lower, upper})
                    if (const auto shadow = cutout->data().shadow())
                        shaded += *shadow->pixelForRead(x, y, tile) != 0;
                // Pixels on the edge are partly covered and may rightly belong to something else,
                // so only full coverage counts.
                if (*upper->data().coverage()->pixelForRead(x, y, tile) != 1) continue;
                ++covered;
                wrong += document.compositeMaterialAt(x, y) != upper->data().materialAt(x, y);
            }
        // Guards the next check, which would also pass if the upper one covered nothing.
        EXPECT_GT(covered, 1000);
        EXPECT_EQ(wrong, 0) << int(kind);
        EXPECT_EQ(shaded, 0) << int(kind);
    }
}

TEST_F(PlacedCutoutsTest, OneThatNearlyLiesInThePlaneOfAnotherTakesItOver) {
    settings.frontal = false;
    settings.hookPoint = {50, 50, 0};
    const Zuv::Handle<CFloatingCutoutItemImp> lower =
        PlacedItem(placeAt({-1500, 0, 1000}, opaqueSquare(100)).get());
    ASSERT_TRUE(lower);
    // Turns a copy of the lower one's frame about the upright axis, moves it aside, lets
    // InPlaneOfCutoutBelow adjust it and returns the angle in degrees that is left between both
    // planes. 0 means that it was taken into the plane of the other.
    const auto tiltAfter = [&](double degrees, const Zuv::Vector<3>& beside) {
        // The order counts: the origin of the frame is brought to zero, then comes the turn, then
        // the way back together with the shift. Turned without that first step, the frame would
        // swing about the origin of the world and end up far from the wall.
        auto turn = Zuv::UniformTransform<3>::makeTranslation(-ToVector(lower->data().frame.origin));
        turn.postMultiply(
            Zuv::UniformTransform<3>::makeRotation(Zuv::Angle::fromDegrees(degrees), {0, 0, 1}));
        turn.postMultiply(
            Zuv::UniformTransform<3>::makeTranslation(ToVector(lower->data().frame.origin) + beside));
        const SurfaceFrame frame = InPlaneOfCutoutBelow(document, lower->source, settings,
                                                        TransformCutoutPlacement(lower->data().frame, turn));
        // Rounding can bring the product of two unit vectors slightly above 1, for which acos
        // gives no number.
        return std::acos(std::min(1.0, dot(frame.w, lower->data().frame.w))) * 180 / std::numbers::pi;
    };
    // Both are 1000 wide. Moved by 300 they overlap, so a tilt of 1 degree is taken out while 10
    // degrees count as meant. Moved by 1200 they leave a gap of 200, and even the slight tilt
    // stays.
    EXPECT_NEAR(tiltAfter(1, {300, 0, 0}), 0, 1e-3);
    EXPECT_NEAR(tiltAfter(10, {300, 0, 0}), 10, 1e-3);
    EXPECT_NEAR(tiltAfter(1, {1200, 0, 0}), 1, 1e-3) << "it lies beside the other";

    // A large one behind it isn't drawn to where the small one lies.
    settings.size = 10000;
    SurfaceFrame behind = lower->data().frame;
    behind.origin += behind.normal * 150;
    // Compared exactly: the place has to be left alone, not merely changed a little.
    EXPECT_EQ(InPlaneOfCutoutBelow(document, lower->source, settings, behind).origin, behind.origin);
}

TEST_F(PlacedCutoutsTest, StandsApartFromWhatIsBehindItAlsoWhereThePictureReachesToTheHorizon) {
    settings.shadows = true;
    document.reset();
    // The far depth is what this test is about: near surfaces have to be told apart although the
    // range of depths is very large.
    MakeRoom(document, {.farDepth = 5e6});
    document.cutoutDefaults.lightDirection = Zuv::Vector<3>{0.3, 0.4, 1}.unit();  // from behind it
    const auto item = placeAt(Floor, opaqueSquare(100));
    ASSERT_TRUE(item && item->data().shadow());
    TileHandle tile;
    for (const double before : {50, 100, 400}) {
        // The light falls by 1 for each 0.5 it goes sideways, as {0.3, 0.4} has that length. The
        // picture is 1000 high, so its shadow reaches 500 along {-0.6, -0.8}. The distances 50,
        // 100 and 400 belong to points 100, 200 and 800 up; the shortest shows whether the shadow
        // begins right at the foot.
        const PixelPoint p = pixelOf(Floor + Zuv::Vector<3>{-0.6, -0.8, 0} * before);
        EXPECT_GT(*item->data().shadow()->pixelForRead(p.x, p.y, tile), 0.9) << before;
    }

    item->setVisible(false);  // or the other one would stand on it
    placed().invalidateAllCutouts();
    // 300 farther along the line on which the light comes, so it stands behind the first but is
    // placed after it.
    const auto behind = placeAt(Floor + Zuv::Vector<3>{0.6, 0.8, 0} * 300, opaqueSquare(100));
    ASSERT_TRUE(behind);
    item->setVisible(true);
    placed().invalidateAllCutouts();
    int hidden = 0;
    for (int y = 0; y < document.height(); ++y)
        for (int x = 0; x < document.width(); ++x) {
            if (*item->data().coverage()->pixelForRead(x, y, tile) != 1) continue;
            // The first is nearer and has to win wherever it covers fully, also over one that
            // comes later in the order.
            EXPECT_EQ(document.compositeMaterialAt(x, y), item->data().materialAt(x, y))
                << "though it is later";
            // Counts the pixels that both cover fully. Without enough of them the check above
            // would say nothing about hiding.
            hidden += *behind->data().coverage()->pixelForRead(x, y, tile) == 1;
        }
    EXPECT_GT(hidden, 100);
}

// Part of it sinks into the wall.
TEST_F(PlacedCutoutsTest, CastsNoShadowOnItselfHoweverFarThePictureReaches) {
    settings.shadows = true;
    // The same scene with a modest and a very large range of depths, since a surface shading
    // itself is a matter of how finely depths can be told apart.
    for (const double reach : {2e4, 5e6}) {
        document.reset();
        MakeRoom(document, {.farDepth = reach});
        document.cutoutDefaults.lightDirection = Zuv::Vector<3>{1, -0.4, 1}.unit();
        const auto item = placeAt({-1500, 0, 1000}, opaqueSquare(100));
        ASSERT_TRUE(item && item->data().shadow());
        int onWall = 0, onItself = 0;
        TileHandle tile;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) {
                // Faint shares are left out. What is left is sorted by the material seen at the
                // pixel: the cutout's own means that it shades itself, another one that the shadow
                // lies on the room.
                if (*item->data().shadow()->pixelForRead(x, y, tile) < 0.1) continue;
                const bool isItself = document.compositeMaterialAt(x, y) == item->data().materialAt(x, y);
                ++(isItself ? onItself : onWall);
            }
        // There has to be a real shadow, or none on itself would be no achievement.
        EXPECT_GT(onWall, 1000) << reach;
        EXPECT_EQ(onItself, 0) << reach;
    }
}

TEST_F(PlacedCutoutsTest, UndoTakesItAndItsMaterialAwayAndRedoBringsBothBack) {
    const int materials = document.materialCount();
    const auto item = placeAt(Floor);
    ASSERT_TRUE(item);
    EXPECT_EQ(document.materialCount(), materials + 1);
    const std::uint16_t material = item->data().materials.at(0).id;
    // Given to the material after placing. It takes no undo step of its own, for the single undo
    // below removes the cutout. Redo has to bring the material back under the same number and with
    // this link.
    const MaterialLink link{L"https://example.org/disc", L"A disc", false};
    document.setMaterialTexts(material, link);
    const auto undo = document.paintingState.undoBuffer();
    ASSERT_EQ(undo->undo(), 0);
    EXPECT_TRUE(placed().isEmpty());
    EXPECT_EQ(document.materialCount(), materials);
    EXPECT_EQ(colourAt(Middle).green, 255);
    ASSERT_EQ(undo->redo(), 0);
    EXPECT_EQ(document.materialCount(), materials + 1);
    EXPECT_EQ(document.materialLink(material), link);
    EXPECT_LT(colourAt(Middle).green, 3);
}

TEST_F(PlacedCutoutsTest, ItsShadowFallsOnTheFloorAwayFromTheLight) {
    settings.shadows = true;
    document.cutoutDefaults.lightDirection = Zuv::Vector<3>{0.6, -1.2, 1}.unit();
    const auto item = placeAt(Floor);
    ASSERT_TRUE(item);
    const auto shadowAt = [&](const Zuv::Point<3>& world) {
        const PixelPoint p = pixelOf(world);
        TileHandle tile;
        // -1 stands for no shadow at all. It fails the checks below instead of following a null
        // handle.
        return item->data().shadow() ? *item->data().shadow()->pixelForRead(p.x, p.y, tile) : -1;
    };
    // The middle is half a metre up, so its shadow lies to the side.
    EXPECT_NEAR(shadowAt({-1000 - 300, -1000 + 600, 0}), 1, 0.05);
    // The same distance towards the light, where nothing may be dark.
    EXPECT_EQ(shadowAt({-1000 + 300, -1000 - 600, 0}), 0);
    // The shadow's centre is at x = -1300 and the disc has a radius of 500, so 600 farther along x
    // is outside.
    EXPECT_EQ(shadowAt({-1000 - 900, -1000 + 600, 0}), 0);
    EXPECT_EQ(shadowAt(Middle), 0);
}

// Those that were turned and pulled to one side, or whose upright line was dragged aside.
TEST_F(PlacedCutoutsTest, SlantedPicturesAndTheirShadowsLieWhereTheirPlacementSays) {
    constexpr int side = 100;
    std::vector<RgbPixel> colour;
    // Each pixel carries its own place: red is twice the column, green twice the row, at most 198
    // and so within a byte. A colour read from the document thus tells which part of the picture
    // was drawn there.
    for (int i = 0; i < side * side; ++i)
        colour.push_back({std::uint8_t(2 * (i % side)), std::uint8_t(2 * (i / side)), 0});
    // No alpha is given, and the coverage checked below shows that such a picture counts as
    // opaque.
    const auto image = Zuv::MakeHandle<RasterTexture>(
        Zuv::MakeHandle<MipMap>(std::move(colour), std::vector<std::uint8_t>(), false, side, side, false));
    settings.shadows = true;
    const Zuv::Vector<3> light = Zuv::Vector<3>{0.3, -0.6, 1}.unit();
    for (const CameraKind camera : {CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap}) {
        SCOPED_TRACE(int(camera));
        document.reset();
        MakeRoom(document, {camera});
        document.cutoutDefaults.lightDirection = light;
        const Zuv::Handle<CFloatingCutoutItemImp> upright = PlacedItem(placeAt(Floor, image).get());
        ASSERT_TRUE(upright);
        SurfaceFrame frame = upright->data().frame;
        // Pulls the upright axis aside by 0.7 of the other one, so that the square becomes a
        // slanted shape whose corners are no longer right angles.
        frame.v += frame.u * 0.7;
        const Zuv::Handle<CFloatingCutoutItemImp> item =
            PlacedItem(RenderCutoutAgain(upright, upright->settings, frame, view).get());
        // Getting the old item back would mean that it wasn't drawn again, and everything below
        // would then test the upright one.
        ASSERT_TRUE(item && item != upright && item->data().shadow());
        const auto placement = item->source.placement(document, item->data().frame, item->settings);
        int inShadow = 0, beside = 0;
        // Pixels of the picture, some of them 10 outside its left, right and upper edge. There are
        // none below the lower edge, as that is where it stands on the floor.
        for (const int x : {-10, 10, 50, 90, 110})
            for (const int y : {-10, 10, 50, 90}) {
                const bool isInside = x > 0 && x < side && y > 0;
                const Zuv::Point<3> world = placement.preMultiply(Zuv::Point<3>{double(x), double(y), 0});
                // At x = 50 a red of 100 is expected. The tolerance of 6 is three pixels of the
                // picture.
                if (isInside) {
                    EXPECT_NEAR(colourAt(world).red, 2 * x, 6) << x << ' ' << y;
                    EXPECT_NEAR(colourAt(world).green, 2 * y, 6) << x << ' ' << y;
                }
                // Follows the light from the point down to z = 0. One that is 500 up lands 150
                // towards negative x and 300 towards positive y, as the light is {0.3, -0.6, 1}
                // before it is brought to unit length.
                const PixelPoint at = pixelOf(world), below = pixelOf(world - light * (world.z / light.z));
                TileHandle tile;
                EXPECT_NEAR(*item->data().coverage()->pixelForRead(at.x, at.y, tile), isInside, 0.01)
                    << x << ' ' << y;
                // The place on the floor may be outside the document, beyond a wall or hidden by
                // the cutout itself. Where what shows isn't the floor, within 1 unit, the pixel
                // says nothing about the shadow there.
                if (!document.tiles.contains(below.x, below.y) ||
                    std::abs(
                        document.pixelToWorld(below.x, below.y, document.compositeDepthAt(below.x, below.y))
                            .z) > 1)
                    continue;
                ++(isInside ? inShadow : beside);
                EXPECT_NEAR(*item->data().shadow()->pixelForRead(below.x, below.y, tile), isInside, 0.1)
                    << x << ' ' << y;
            }
        // So many points may be skipped that both counts have to be checked: some must have been
        // tested in the shadow and some beside it, for each camera.
        EXPECT_GT(inShadow, 3);
        EXPECT_GT(beside, 3);
    }
}

// By rounding, every other pixel would have a shadow.
TEST_F(PlacedCutoutsTest, ASurfaceThatTheLightRunsAlongBearsNoShadow) {
    for (const auto kind : {CameraKind::Perspective, CameraKind::CubeMap}) {
        document.reset();
        MakeRoom(document, {.kind = kind});
        // The surfaces are judged by composed depths, so the room has to be composed first.
        document.flattenAll();
        // This light has no part along y and so runs exactly along the wall at y = 0. Rounding
        // alone would make its pixels now lit, now not.
        LitSurfaces surfaces(document, LightDirectionAsKept({-1, 0, 1}));
        int lit = 0, onWall = 0, onFloor = 0;
        for (int y = 1; y < document.height() - 1; ++y)
            for (int x = 1; x < document.width() - 1; ++x) {
                const Zuv::Point<3> at = document.pixelToWorld(x, y, document.compositeDepthAt(x, y));
                constexpr double margin = 100;  // in corners pixels belong to both
                // Picks the wall at y = 0, well away from the corners with the other wall and the
                // floor.
                if (std::abs(at.y) < 1 && at.x < -margin && at.z > margin) {
                    ++onWall;
                    lit += surfaces.isLit(x, y);
                }
                onFloor += std::abs(at.z) < 1 && at.y < -margin && at.x < -margin && surfaces.isLit(x, y);
            }
        EXPECT_GT(onWall, 10000);
        // The whole wall has to count as unlit. What gets no light can't lose any to a cutout, so
        // no pattern of shadow can appear on it. The floor, which is counted too, shows that the
        // light does reach other surfaces.
        EXPECT_EQ(lit, 0) << int(kind);
        EXPECT_GT(onFloor, 10000);
    }
}

TEST_F(PlacedCutoutsTest, TheSoftShadowOfABlurredOneEndsNowhereAbruptly) {
    settings.shadows = true;
    settings.cutoutStyle = CutoutSettings::Blur;
    settings.blurDistance = 20;
    document.cutoutDefaults.lightDirection = Zuv::Vector<3>{0.6, -1.2, 1}.unit();
    const Zuv::Handle<CFloatingCutoutItemImp> item = PlacedItem(placeAt(Floor, opaqueSquare(100)).get());
    ASSERT_TRUE(item);
    const FloatingCutoutDataImp& data = item->data();
    // The smallest and largest pixel both belong to the region, hence <= in the loops.
    const Zuv::IntExtent& where = data.shadowRegion[0];
    float most = 0, atBorder = 0;
    for (int y = where.min.y; y <= where.max.y; ++y)
        for (int x = where.min.x; x <= where.max.x; ++x) {
            TileHandle tile;
            const float share = *data.shadow()->pixelForRead(x, y, tile);
            // The border of the region counts unless it is also the border of the document. There
            // the picture cuts the shadow off, and it may well be dark.
            const auto ends = [](int at, int first, int last, int size) {
                return (at == first && at > 0) || (at == last && at < size - 1);
            };
            most = std::max(most, share);
            if (ends(x, where.min.x, where.max.x, document.width()) ||
                ends(y, where.min.y, where.max.y, document.height()))
                atBorder = std::max(atBorder, share);
        }
    // Proves that there is a shadow; a region of nothing but zeros would end softly too.
    EXPECT_GT(most, 0.5f);
    EXPECT_LT(atBorder, 0.01f);
}

// Stripes that run into each other show a kink in the way of the blur at once.
TEST_F(PlacedCutoutsTest, ItsBlurRunsStraightOnWhereTheFacesOfAPanoramaMeet) {
    constexpr int s = 300;
    document.reset();
    // Six square faces side by side, 1800 by 300 pixels, so the first two meet between x = 299 and
    // x = 300.
    MakeRoom(document, {CameraKind::CubeMap, 6 * s, s});
    std::vector<RgbPixel> colour;
    // Row and column are added, which gives slanting stripes 5 pixels wide in black and white.
    for (int i = 0; i < 100 * 100; ++i)
        colour.push_back((i / 100 + i % 100) / 5 % 2 ? RgbPixel{255, 255, 255} : RgbPixel{0, 0, 0});
    const auto stripes = Zuv::MakeHandle<RasterTexture>(Zuv::MakeHandle<MipMap>(
        std::move(colour), std::vector<std::uint8_t>(100 * 100, 255), false, 100, 100, false));
    settings.cutoutStyle = CutoutSettings::Blur;
    settings.blurAngle = {};
    settings.blurDistance = 12;
    settings.size = 1800;
    settings.frontal = settings.vertical = true;
    SetCurrentApplicator(Cutout::createForImage(stripes, settings, false));
    // 20 pixels to the left of where the faces meet and near the lower edge, so the wide cutout
    // reaches over onto the next face.
    press({s - 20, s * 19 / 20});
    FinishApplicatorStroke(document.paintingState, true);
    double atEdge = 0, before = 0;  // differences over as many pixels
    for (int y = s / 10; y < s * 2 / 3; ++y) {
        const auto green = [&](int x) { return int(document.compositeColourAt(x, y).green); };
        // Pixels 298 and 301 lie on either side of the edge, 296 and 298 both on the left face.
        // Summed over 170 rows, a kink in the blur makes the first sum much larger than the
        // second.
        atEdge += std::abs(green(s - 2) - green(s + 1));
        before += std::abs(green(s - 4) - green(s - 2));
    }
    // The stripes have to be visible still. If the blur wiped them out, there would be nothing to
    // compare the edge with.
    EXPECT_GT(before, s);
    EXPECT_LT(atEdge, 2 * before);
}

// Composing takes long where there are many cutouts.
TEST_F(PlacedCutoutsTest, NothingIsComposedThatNobodyLooksAt) {
    settings.size = 2000;
    settings.shadows = true;
    document.cutoutDefaults.lightDirection = Zuv::Vector<3>{0.6, -1.2, 1}.unit();
    // Looks at the flag of the tile and asks for no colour, since that would compose the very tile
    // it is to report on.
    const auto isComposed = [&](const Zuv::Point<3>& world) {
        const PixelPoint p = pixelOf(world);
        return document.tileFlags[std::size_t(document.tiles.tileAt(p.x, p.y))] == TileUpToDate;
    };
    const Zuv::Point<3> top{-1000, -1000, 1900}, inShadow{-1300, -400, 0};
    // Brings all tiles up to date, so that what is out of date later comes from the placings.
    document.flattenAll();
    {
        // Holds the casting of shadows back while it lives. Casting needs the composed scene and
        // would make the check in this block fail.
        const ShadowsWait untilBothStand;
        placeAt(Floor);
        placeAt({-900, -900, 0});
        EXPECT_FALSE(isComposed(top)) << "the second one doesn't depend on what lies behind it";
    }
    // Makes up for what was held back. After that everything is composed once more and then just
    // the shadows are declared out of date.
    placed().renewShadows();
    document.flattenAll();
    placed().invalidateShadows();
    const PixelPoint p = pixelOf(inShadow);
    // Reading a depth mustn't compose the tile, as a shadow changes colours and not depths.
    // Reading the colour two lines on has to.
    document.compositeDepthAt(p.x, p.y);
    EXPECT_FALSE(isComposed(inShadow)) << "shadows leave depths alone";
    document.compositeColourAt(p.x, p.y);
    EXPECT_TRUE(isComposed(inShadow));
}

// In large pictures it takes seconds.
TEST_F(PlacedCutoutsTest, TheShadowIsCastOnce) {
    settings.size = 2000;
    settings.shadows = true;
    document.cutoutDefaults.lightDirection = Zuv::Vector<3>{0.6, -1.2, 1}.unit();
    const Zuv::Handle<CFloatingCutoutItemImp> first = PlacedItem(placeAt(Floor).get());
    ASSERT_TRUE(first);
    SurfaceFrame aside = first->data().frame;
    aside.origin.x -= 100;
    // Collects the handles of the tiles, not their contents. Equal lists then mean that the very
    // same tiles are still in use and nothing was cast anew. Holding them also keeps the old tiles
    // alive for the comparison further down.
    const auto shadowOf = [](const CFloatingCutoutItem& item) {
        std::vector<TileHandle> tiles;
        for (int i = 0; i < item.data().shadow()->slotCount(); ++i)
            tiles.push_back(item.data().shadow()->tileAt(i));
        return tiles;
    };
    const Zuv::Handle<CFloatingCutoutItemImp> item = PlacedItem(MoveCutout(first, aside, view).get());
    ASSERT_TRUE(item && item->data().shadow());
    const auto cast = shadowOf(*item);
    placed().renewShadows();
    EXPECT_TRUE(shadowOf(*item) == cast);

    LitSurfaces surfaces(document, item->data().light.direction);
    // Casts it again on purpose. These are new tiles, so their contents are compared: if they
    // differed, the first cast would have been wrong and renewShadows should have replaced it.
    EXPECT_TRUE(RecastCutoutShadow(item, view, surfaces, {}));
    const auto castAgain = shadowOf(*item);
    for (std::size_t i = 0; i < cast.size(); ++i)
        EXPECT_TRUE(std::ranges::equal(std::span(cast[i]->data(), cast[i]->size()),
                                       std::span(castAgain[i]->data(), castAgain[i]->size())))
            << "it would have been needed";
}

// A part of it is cast again whenever something comes or goes there.
TEST_F(PlacedCutoutsTest, AShadowWithGrainByThePicturesColoursDoesNotGoByItself) {
    settings.size = 2000;
    settings.shadows = true;
    document.cutoutDefaults.lightDirection = Zuv::Vector<3>{0.6, -1.2, 1}.unit();
    SetCurrentGrainTool(MakeGrain({.type = GrainSettings::Rgb}));
    const Zuv::Handle<CFloatingCutoutItemImp> item = PlacedItem(placeAt(Floor).get());
    ASSERT_TRUE(item);
    SettingsStore(&item->style()).putString(L"Toolbox", L"ToolState", L"0,0,0,0,1,0");  // it has grain
    // The text was written past the style, so the tool state it may have remembered has to be
    // dropped before the new one is read.
    item->style().forgetToolState();
    // All values row by row, for an exact comparison: the grain may not differ even slightly from
    // one cast to the next.
    const auto shadow = [&] {
        std::vector<float> all;
        for (int y = 0; y < document.height(); ++y)
            item->data().shadow()->visitRow(0, y, document.width(),
                                            [&](auto run) { all.insert(all.end(), run.begin(), run.end()); });
        return all;
    };
    const std::vector<float> cast = shadow();
    ASSERT_GT(std::ranges::max(cast), 0.5f);
    document.flattenAll();
    LitSurfaces surfaces(document, item->data().light.direction);
    // The function says yes for each tile, so the whole shadow is cast again. With grain that
    // changed by itself, a part that is cast alone would stand out from the rest.
    EXPECT_TRUE(RecastCutoutShadow(item, view, surfaces, [](int) { return true; }));
    EXPECT_TRUE(shadow() == cast);
}

// The list has a box for it, which may say something else than the settings did when it was placed.
TEST_F(PlacedCutoutsTest, CastsAShadowOrNoneAfterAChangeAsBefore) {
    for (const bool casts : {true, false}) {
        // The settings say the opposite of what the box is set to below, so it shows which of the
        // two is followed.
        settings.shadows = !casts;
        const Zuv::Handle<CFloatingCutoutItemImp> item = PlacedItem(placeAt(Floor).get());
        ASSERT_TRUE(item);
        item->setCastsShadow(casts);
        SurfaceFrame aside = item->data().frame;
        aside.origin.x -= 100;
        const auto drawnAgain = RenderCutoutAgain(item, item->settings, aside, view);
        // Drawing again goes by the box, both in what the new item says and in whether it has a
        // shadow bitmap.
        EXPECT_EQ(drawnAgain->castsShadow(), casts);
        EXPECT_EQ(bool(drawnAgain->data().shadow()), casts);
        const Zuv::Handle<CFloatingCutoutItemImp> old = PlacedItem(drawnAgain.get());
        // The box is switched once more on the item just drawn, which shows that moving follows
        // its present state as well.
        old->setCastsShadow(!casts);
        EXPECT_EQ(MoveCutout(old, item->data().frame, view)->castsShadow(), !casts);
        placed().removeAll();
    }
}

// Pictures of the viewer come with the light of their model, and older ones without blending.
TEST_F(PlacedCutoutsTest, HowTheyMeetThePictureIsKeptInItsFileEvenWithoutAny) {
    const auto file = std::filesystem::temp_directory_path() / "tessavel-light.vmx";
    TessavelVumoFile format;
    // The user's defaults are shared by the whole process and are put back at the end, or later
    // tests would start with the ones set here.
    const CutoutDefaults last = CurrentCutoutDefaults();
    // Unlike those of the documents below, so that a document which fell back on the user's choice
    // when read would be found out.
    CurrentCutoutDefaults() = {.shadowStrength = 0.95f, .blendOpacity = 0.2f, .blendType = 3};
    // Saves the document, reads the file into a fresh one and returns the defaults found there.
    // The file holds no cutouts, so nothing may be restored from it.
    const auto reopened = [&] {
        EXPECT_EQ(document.save(file, &format), 0);
        TestDocument again;
        TestView itsView(again);
        front = &itsView;
        EXPECT_EQ(again.readFile(file, format), 0);
        EXPECT_FALSE(again.storedCutouts && RestoreStoredCutouts(again));
        front = nullptr;
        return again.cutoutDefaults;
    };
    const CutoutDefaults ofViewer{.lightDirection = {0, 0.6, 0.8}};
    document.cutoutDefaults = ofViewer;
    document.storedCutouts = std::make_shared<Platform::PropertyDictionary>();
    document.storedCutouts->set(L"Shadows", std::wstring(L"2 0.4 0.000000/0.600000/0.800000 0.0 0/0/0"));
    EXPECT_EQ(reopened(), ofViewer);

    // The direction has a length of 1, as 0.36 and 0.64 add up to it, so bringing it to unit
    // length wouldn't change what is compared.
    const CutoutDefaults chosen{.shadowColour = {1, 2, 3},
                                .shadowStrength = 0.7f,
                                .blendOpacity = 0.38f,
                                .blendType = int(BlendType::Multiply),
                                .lightDirection = {0.6, 0, 0.8},
                                .lightSpread = 0.25f};
    document.cutoutDefaults = chosen;
    EXPECT_EQ(reopened(), chosen);
    // The same has to come back when the document has no dictionary of stored cutouts to begin
    // with.
    document.storedCutouts = nullptr;
    EXPECT_EQ(reopened(), chosen);
    document.cutoutDefaults = {};
    // Plain defaults could be taken for nothing having been chosen. Once they are kept, they have
    // to come back as they are, not as the user's.
    KeepCutoutDefaults(document);
    EXPECT_EQ(reopened(), CutoutDefaults());

    // Older ones with cutouts went by what the user had chosen, and are told so when they are stored again.
    TestDocument older;
    older.storedCutouts = std::make_shared<Platform::PropertyDictionary>();
    older.storedCutouts->set(L"Categories", std::make_shared<Platform::PropertyArray>());
    // There are categories but no word about the defaults, so the document takes the user's.
    TakeStoredCutoutDefaults(older);
    EXPECT_EQ(older.cutoutDefaults, CurrentCutoutDefaults());
    older.cutoutDefaults = {};
    StoreCutoutDefaults(older, *older.storedCutouts);
    // Set to something else in memory, so that the next line can succeed only by reading what was
    // just stored.
    older.cutoutDefaults = CurrentCutoutDefaults();
    TakeStoredCutoutDefaults(older);
    EXPECT_EQ(older.cutoutDefaults, CutoutDefaults());
    CurrentCutoutDefaults() = last;
    std::filesystem::remove(file);
}

// They would change behind the user's back. The first ones come with their light.
TEST_F(PlacedCutoutsTest, OthersFromAFileLeaveThemTheirLight) {
    settings.fileName = L"/a disc.png";
    ASSERT_TRUE(placeAt(Floor));
    document.cutoutDefaults.shadowStrength = 0.95f;
    const auto library = Zuv::MakeHandle<StyleLib>(L"*");
    ASSERT_TRUE(placed().WriteCutoutsFile(*library, false, false));
    // The library holds 0.95 by now. The document goes on with another strength and another light,
    // so it shows which side each value comes from.
    document.cutoutDefaults.shadowStrength = 0.4f;
    document.modified = false;
    const Zuv::Vector<3> lowSun = document.cutoutDefaults.lightDirection = LightDirectionAsKept({-3, -4, 1});
    ReadCutoutsFile(document, *library);
    // A cutout already stands here, so the document keeps its own values and the one that is read
    // is lit by them.
    EXPECT_EQ(document.cutoutDefaults.shadowStrength, 0.4f);
    CutoutSet read;
    placed().markedCutouts(0, read);
    ASSERT_EQ(read.size(), 1u);
    EXPECT_EQ(PlacedItem(read.begin()->get())->data().light.direction, lowSun) << "not that of its file";
    placed().removeAll();
    ReadCutoutsFile(document, *library);
    // With no cutout left there is nothing whose look could change, so the values of the file are
    // taken. Undo doesn't cover this, which is why the document also has to count as changed
    // beyond it.
    EXPECT_EQ(document.cutoutDefaults.shadowStrength, 0.95f);
    EXPECT_TRUE(document.modified && document.changedBeyondUndo);

    // Into the same scene at dusk, which came with its sun.
    placed().removeAll();
    document.cutoutDefaults.lightDirection = lowSun;
    document.cutoutDefaults.shadowStrength = 0.4f;
    // Now the document's values are marked as kept. It holds no cutouts and so takes the strength
    // of the file, but its light stays, as that belongs to the scene.
    KeepCutoutDefaults(document);
    ReadCutoutsFile(document, *library);
    EXPECT_EQ(document.cutoutDefaults.lightDirection, lowSun);
    EXPECT_EQ(document.cutoutDefaults.shadowStrength, 0.95f);
}

TEST_F(PlacedCutoutsTest, ComesBackFromAStyleLibraryAsItWas) {
    const auto folder = std::filesystem::temp_directory_path() / "tessavel-cutouts";
    std::filesystem::create_directories(folder);
    settings.fileName = Zuv::TextFromPath(folder / "disc.png");
    settings.shadows = true;
    const auto item = placeAt(Floor);
    item->setPath(L"Discs");
    const MaterialLink link{L"https://example.org/disc", L"A disc", false};
    document.setMaterialTexts(item->data().materials.at(0).id, link);
    const auto library = Zuv::MakeHandle<StyleLib>(L"*");
    ASSERT_TRUE(placed().WriteCutoutsFile(*library, false, false));
    // The colours as they were with the first cutout, kept row by row for the comparison with the
    // one read back.
    std::vector<RgbaPixel> before;
    document.flattenAll();
    for (int y = 0; y < document.height(); ++y)
        for (int x = 0; x < document.width(); ++x) before.push_back(document.compositeColourAt(x, y));

    // The file is gone, but the placed one still has the picture.
    EXPECT_TRUE(ReadCutoutsFile(document, *library).empty());
    EXPECT_EQ(placed().cutoutCount(), 2);
    EXPECT_EQ(item->shadingStatus(), CFloatingCutoutItem::Shading::UpToDate) << "the light is the same";
    // All are marked and the original is unmarked again, which leaves the one that was read.
    placed().markAll();
    item->setMarked(false);
    CutoutSet others;
    placed().markedCutouts(1, others);
    ASSERT_EQ(others.size(), 1u);
    CutoutSet read;
    placed().markedCutouts(0, read);
    ASSERT_EQ(read.size(), 1u);
    EXPECT_EQ(document.materialLink((*read.begin())->data().materials.at(0).id), link);
    // To the last digit, which decides how much shows of one that is far smaller than a pixel.
    const auto frameOf = [](const CFloatingCutoutItem& cutout) { return PlacedItem(&cutout)->data().frame; };
    const SurfaceFrame placedAt = frameOf(*item), readAt = frameOf(**read.begin());
    EXPECT_EQ(readAt.origin, placedAt.origin);
    EXPECT_EQ(readAt.u, placedAt.u);
    EXPECT_EQ(readAt.v, placedAt.v);
    // Both stand at the same place. The original has to go before the comparison, or it would hide
    // a fault of the one that was read.
    placed().removeCutout(item, false);
    placed().invalidateCutouts(others);
    // It was set as "Discs", so groups are found whatever the case of their letters.
    EXPECT_TRUE(placed().root().findGroup(L"discs"));
    int different = 0;
    for (int y = 0, i = 0; y < document.height(); ++y)
        for (int x = 0; x < document.width(); ++x, ++i)
            different += std::abs(document.compositeColourAt(x, y).green - before[i].green) > 1;
    EXPECT_EQ(different, 0);

    PlacedItem(read.begin()->get())->settings.name = L"Moon";
    (*read.begin())->setVisible(false);
    const auto withHidden = Zuv::MakeHandle<StyleLib>(L"*");
    ASSERT_TRUE(placed().WriteCutoutsFile(*withHidden, false, false));
    // What is returned are those that couldn't be placed, so empty means success. The cutout read
    // before is removed afterwards, which leaves the hidden one with its name.
    EXPECT_TRUE(ReadCutoutsFile(document, *withHidden).empty());
    placed().removeCutout(*read.begin(), false);
    ASSERT_EQ(placed().cutoutCount(), 1);
    placed().root().forEachCutout([](CFloatingCutoutItem& cutout) {
        EXPECT_FALSE(cutout.isVisible());
        EXPECT_EQ(PlacedItem(&cutout)->displayName(), L"Moon");
    });

    // Without it nothing can be placed, and nothing is lost.
    placed().removeAll();
    // Until now the picture was found with a cutout that had it. With all of them gone and no
    // file, the one in the library is handed back instead of being dropped.
    EXPECT_EQ(ReadCutoutsFile(document, *library).size(), 1u);
}

TEST_F(PlacedCutoutsTest, StandAtTheirPlaceInAPictureWithAnotherUnitOfLength) {
    namespace fs = std::filesystem;
    settings.fileName =
        Zuv::TextFromPath(fs::path(TEST_DATA) / "../../../resources/help/Help Assistant/pictures/2013.png");
    const CutoutSource source = LoadCutoutSource(settings, nullptr, false);
    ASSERT_TRUE(source);
    // The middle of the lower edge, from the real size of this picture, as it isn't 100 pixels
    // high like the others.
    settings.hookPoint = {source.image->width() / 2.0, double(source.image->height()), 0};
    ASSERT_TRUE(placeAt(Floor, source.image));
    const auto library = Zuv::MakeHandle<StyleLib>(L"*");
    ASSERT_TRUE(placed().WriteCutoutsFile(*library, false, false));

    // The same room in metres. Documents tell their unit; files of cutouts may be too old for that.
    TestDocument metres;
    MakeRoom(metres, {});
    ProjectionParams camera = metres.camera;
    // The fixture's room is in millimetres. The eye and both depths are divided by 1000 along with
    // the change of unit, so both documents show the same picture and can be compared pixel by
    // pixel.
    camera.eye = ToPoint(ToVector(camera.eye) / 1000);
    camera.nearDepth /= 1000;
    camera.farDepth /= 1000;
    camera.lengthUnit = Zuv::Metre;
    metres.setProjectionParams(camera);
    metres.computePicturePlane();
    TestView itsView(metres);
    front = &itsView;
    // In the first round the library still holds its own entry for the unit and 0 is passed. That
    // entry is removed at the end of the round, so in the second the unit has to come from the
    // argument.
    const double knownUnits[] = {0, 1};
    for (const double unit : knownUnits) {
        EXPECT_TRUE(ReadCutoutsFile(metres, *library, unit).empty());
        int different = 0;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x)
                different += std::abs(document.compositeColourAt(x, y).green -
                                      metres.compositeColourAt(x, y).green) > 2;
        EXPECT_EQ(different, 0) << unit;
        // Clears the way for the next round, which would otherwise pass with the cutouts of this
        // one.
        PlacedCutouts(metres)->removeAll();
        for (const auto& style : library->categories().back()->styles())
            style->dictionary()->remove(L"CM\\WorldUnit");
    }
    front = nullptr;
}

TEST_F(PlacedCutoutsTest, StayAsTheyStandWhenTheUnitOfLengthChanges) {
    // The distance from the surface is a length too and has to follow the unit with the size. At 0
    // a mistake in it wouldn't show.
    settings.offset = 50;
    const Zuv::Handle<CFloatingCutoutItemImp> hidden = PlacedItem(placeAt(Floor).get());
    hidden->setVisible(false);
    const Zuv::Handle<CFloatingCutoutItemImp> undone = PlacedItem(placeAt({-1800, -1000, 0}).get());
    // Where a point near the upper left corner of the picture lies in the world. It depends on
    // frame, size, offset and unit together, so it stays put only if all of them fit.
    const auto cornerOf = [&](const CFloatingCutoutItemImp& item) {
        return item.source.placement(document, item.data().frame, item.settings)
            .preMultiply(Zuv::Point<3>{10, 0, 0});
    };
    const Zuv::Point<3> before[] = {cornerOf(*hidden), cornerOf(*undone)};
    const auto undo = document.paintingState.undoBuffer();
    // Takes the second one away, so that it is in the history alone while the unit changes. The
    // first stays in the list but is hidden. Both have to follow although neither can be seen.
    ASSERT_EQ(undo->undo(), 0);
    document.camera.lengthUnit = Zuv::Centimetre;
    placed().followWorldUnit();
    placed().followWorldUnit();  // changes nothing more
    ASSERT_EQ(undo->redo(), 0);
    EXPECT_LT(cornerOf(*hidden).distance(before[0]), 1e-6);
    EXPECT_LT(cornerOf(*undone).distance(before[1]), 1e-6);
    // 1000 world units were a metre and are ten metres now that a unit is a centimetre. To fill
    // the same part of the room the size has to grow from 1000 to 10000.
    EXPECT_NEAR(hidden->settings.size, 10000, 1e-6) << "as the tool will show it";
}

// They come back when the file is opened, and then nothing tells that the user had hidden all of them.
TEST_F(PlacedCutoutsTest, FlatFilesGoWithoutThemWhileTheyAreHidden) {
    const auto file = std::filesystem::temp_directory_path() / "tessavel-flat.vmx";
    ASSERT_TRUE(placeAt(Floor));
    TessavelVumoFile format;
    for (const bool areShown : {true, false}) {
        document.showsCutouts = areShown;
        // Takes in what is written and puts it in place of the file with commit, so the file can't
        // be read before that.
        Platform::SafeFile target(file);
        ASSERT_EQ(format.Write(document, target, L"/", true), 0);
        ASSERT_EQ(target.commit(), 0);
        // Writing mustn't leave the document's own setting changed.
        EXPECT_EQ(document.showsCutouts, areShown);
        TestDocument read;
        ASSERT_EQ(format.Read(read, file, true), 0);
        EXPECT_EQ(read.storedCutouts && read.storedCutouts->array(L"Categories"), areShown);
    }
    std::filesystem::remove(file);
}

// The first with all it needs, the second with its picture missing for a while, the third with a damaged
// place.
TEST_F(PlacedCutoutsTest, AreStoredWithTheDocumentEvenWhileTheyCantBeShown) {
    namespace fs = std::filesystem;
    const fs::path folder = fs::temp_directory_path() / "tessavel-placed", away = folder / "away.png";
    fs::create_directories(folder);
    settings.size = 400;
    const std::pair<const char*, Zuv::Point<3>> pictures[] = {
        {"first.png", Floor}, {"second.png", {-1800, -1000, 0}}, {"third.png", {-1000, -1800, 0}}};
    for (const auto& [name, place] : pictures) {
        // One picture under three names, so that each cutout has a file that can go missing by
        // itself.
        fs::copy_file(fs::path(TEST_DATA) / "../../../resources/help/Help Assistant/pictures/2013.png",
                      folder / name, fs::copy_options::overwrite_existing);
        settings.fileName = Zuv::TextFromPath(folder / name);
        const CutoutSource source = LoadCutoutSource(settings, nullptr, false);
        ASSERT_TRUE(source);
        settings.hookPoint = {source.image->width() / 2.0, double(source.image->height()), 0};
        ASSERT_TRUE(placeAt(place, source.image));
    }
    ASSERT_EQ(placed().cutoutCount(), 3);

    TessavelVumoFile format;
    const fs::path file = folder / "room.vmx";
    const Platform::PropertyData unread{'f', 'u', 't', 'u', 'r', 'e'};  // of a newer program
    document.storedCutouts = std::make_shared<Platform::PropertyDictionary>();
    // Data this program can't read. It has to be passed on unchanged through each opening and
    // saving.
    document.storedCutouts->set(UnreadCutouts, unread);
    ASSERT_EQ(document.save(file, &format), 0);
    std::wstring place;
    // Opens the file, damages or mends the last cutout's place, and stores the document again.
    const auto passOn = [&](bool isDamaged, int shown) {
        TestDocument opened;
        TestView itsView(opened);
        front = &itsView;
        ASSERT_EQ(opened.readFile(file, format), 0);
        const auto library = StoredCutoutsOf(opened);
        ASSERT_TRUE(library);
        const SettingsStore last(library->categories().back()->styles().back().get());
        // Remembered on the first pass, before the place is overwritten, as it is needed to mend
        // the cutout on the last.
        if (place.empty()) place = last.getString(L"CM", L"Axes", L"");
        last.putString(L"CM", L"Axes", isDamaged ? L"nowhere" : place);
        // The changed library has to be put into the document before the cutouts are restored from
        // it.
        opened.storedCutouts = library->dictionary();
        RestoreStoredCutouts(opened);
        EXPECT_EQ(PlacedCutouts(opened)->cutoutCount(), shown);
        ASSERT_TRUE(opened.storedCutouts);
        // Entries stay in the dictionary as long as some cutout can't be shown. Once all three
        // stand they have been taken over, and a rest would bring them twice.
        EXPECT_EQ(bool(opened.storedCutouts->array(L"Categories")), shown < 3);
        const auto* kept = opened.storedCutouts->get<Platform::PropertyData>(UnreadCutouts);
        EXPECT_TRUE(kept && *kept == unread);
        opened.camera.lengthScale *= 4;  // those that can't be shown must follow later
        // Applies the change of scale to those that stand. Those still waiting in the dictionary
        // have to make up for it when their turn comes, which the comparison of the whole picture
        // at the end proves.
        PlacedCutouts(opened)->followWorldUnit();
        ASSERT_EQ(opened.save(file, &format), 0);
        // With a cutout missing the picture can't be the same as the first, so the colours are
        // compared on the last pass alone.
        if (shown < 3) return;
        int different = 0;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x)
                different += !(document.compositeColourAt(x, y) == opened.compositeColourAt(x, y));
        EXPECT_EQ(different, 0);
    };
    // The second has no picture and the third no place, so one is left. Then the picture comes
    // back, and at last the place is mended.
    fs::rename(folder / "second.png", away);
    passOn(true, 1);
    fs::rename(away, folder / "second.png");
    passOn(true, 2);
    passOn(false, 3);

    // One that was missing stands below the others again.
    struct : UserDialogue {
        bool alertText(const std::wstring&, const std::wstring&, AlertKind) override { return true; }
    } goesOn;
    goesOn.install();
    for (const bool isThere : {false, true}) {
        // In the first round the file of the lowest cutout goes away, in the second it returns.
        // The document is saved in between, so its place in the order has to survive a file
        // written while it was missing.
        fs::rename(isThere ? away : folder / "first.png", isThere ? folder / "first.png" : away);
        TestDocument opened;
        TestView itsView(opened);
        front = &itsView;
        ASSERT_EQ(opened.readFile(file, format), 0);
        RestoreStoredCutouts(opened);
        CutoutSet shown;
        PlacedCutouts(opened)->visibleCutouts(shown);
        ASSERT_EQ(shown.size(), isThere ? 3u : 2u);
        // The first in the set is the lowest one. If the returning cutout were put on top, its
        // name wouldn't be found here.
        EXPECT_EQ(PlacedItem(shown.begin()->get())->displayName(), isThere ? L"first.png" : L"second.png");
        ASSERT_EQ(opened.save(file, &format), 0);
    }
    front = nullptr;
    fs::remove_all(folder);
}

// Presses Escape when a good part of the work is done, if need be of a later one.
class Impatient final : public ProgressDisplay {
public:
    // The number says which work is interrupted, counted from 1. With 2 the first work runs
    // through and Escape comes in the second.
    explicit Impatient(int works = 1) : toCome(works) {
        window.show();  // keys need one
        SetProgressDisplay(this);
    }
    // The display is taken back before the window goes, as this object is about to end. A cancel
    // that is still pending is cleared, or the next long work would stop at once.
    ~Impatient() override {
        SetProgressDisplay(nullptr);
        window.dispose();
        ClearUserCancel();
    }
    void begin(const std::wstring&) override {
        // Set back for each work, so that those after the chosen one are interrupted as well.
        pressed = false;
        --toCome;
    }
    void show(int percent) override {
        // The exchange comes last on purpose: it runs once the work is the right one and far
        // enough, so the mark isn't used up by an earlier report, and the key is sent once in a
        // work.
        if (toCome > 0 || percent < 45 || std::exchange(pressed, true)) return;
        std::this_thread::sleep_for(std::chrono::milliseconds(250));  // until the key is looked for again
        Platform::Testing::keyAhead(Platform::KeyChar::Escape);
    }
    void end() override {}

private:
    Platform::Window window =
        Platform::Window::create(Platform::WindowClass::Document, {}, {100, 100, 400, 300});
    int toCome;
    bool pressed = false;
};

// On the upper and the lower half of a picture 1000 high. Work that stops about half way has drawn
// the first but not the second.
const Zuv::Point<3> Above{-1000, -1000, 750}, Below{-1000, -1000, 100};

TEST_F(PlacedCutoutsTest, EscapeKeepsWhatWasDrawnOfANewOne) {
    {
        // Lives just as long as the placing, so that composing for the checks below isn't
        // interrupted too.
        const Impatient user;
        ASSERT_TRUE(placeAt(Floor));
    }
    EXPECT_EQ(placed().cutoutCount(), 1);
    EXPECT_LT(colourAt(Above).green, 130);
    // Drawn, the disc would show here: 400 below the centre is r = 0.8 with an alpha of 0.4, a
    // green of about 153. The full 255 means that this part was left out.
    EXPECT_EQ(colourAt(Below).green, 255);
    // What was kept is an ordinary step in the history, which a single undo takes back.
    ASSERT_EQ(document.paintingState.undoBuffer()->undo(), 0);
    EXPECT_TRUE(placed().isEmpty());
    EXPECT_EQ(colourAt(Above).green, 255);
}

TEST_F(PlacedCutoutsTest, EscapeWhileAPictureOpensIsToldWhenItLeavesSomethingOut) {
    struct : UserDialogue {
        // Counts the messages and agrees to them, as any count above 0 converts to true.
        bool alertText(const std::wstring&, const std::wstring&, AlertKind) override { return ++told; }
        int told = 0;
    } dialogue;
    dialogue.install();
    // A text is made from the settings alone, so no picture file is needed when the document is
    // opened again.
    settings.text = L"Low";
    settings.hookPoint = {};
    for (const Zuv::Point<3>& at : {Floor, Zuv::Point<3>{-2000, -1000, 0}}) {
        SetCurrentApplicator(Cutout::createFor(MakeTextSource(settings), settings, true));
        const PixelPoint pixel = pixelOf(at);
        press({pixel.x, pixel.y});
        FinishApplicatorStroke(document.paintingState, true);
    }
    const auto file = std::filesystem::temp_directory_path() / "tessavel-escape.vmx";
    TessavelVumoFile format;
    ASSERT_EQ(document.save(file, &format), 0);
    for (const bool waits : {true, false}) {
        TestDocument again;
        TestView itsView(again);
        front = &itsView;
        ASSERT_EQ(again.readFile(file, format), 0);
        // Declared after the document and its view, so it ends before them. In the round that
        // waits it stays empty, and nothing interrupts the work.
        std::optional<Impatient> user;
        if (!waits) user.emplace();
        FinishReading(again);
        // Without Escape both are there and nothing is said. With it at least one is left out, and
        // the user has to be told once, not for each.
        EXPECT_EQ(PlacedCutouts(again)->cutoutCount() == 2, waits);
        EXPECT_EQ(dialogue.told, waits ? 0 : 1);
    }
    front = nullptr;
    std::filesystem::remove(file);
}

TEST_F(PlacedCutoutsTest, EscapeKeepsTheOldOneWhenItIsDrawnAgainOrMoved) {
    const auto item = placeAt(Floor);
    ASSERT_TRUE(item);
    const Zuv::Handle<CFloatingCutoutItemImp> old = PlacedItem(item.get());
    const int materials = document.materialCount();
    CutoutSettings outlined = old->settings;
    outlined.cutoutStyle = CutoutSettings::Outline;
    outlined.solidColour = {0, 0, 255};
    SurfaceFrame aside = old->data().frame;
    aside.origin.x -= 800;
    const std::function<Zuv::Handle<CFloatingCutoutItem>()> changes[] = {
        [&] { return RenderCutoutAgain(old, outlined, old->data().frame, view); },
        [&] { return MoveCutout(old, aside, view); }};
    for (const auto& change : changes) {
        {
            const Impatient user;
            // The same item has to come back, not an equal copy: the list, the selection and the
            // history go on with it.
            EXPECT_EQ(change(), item);
        }
        document.flattenAll();
        EXPECT_EQ(placed().cutoutCount(), 1);
        EXPECT_TRUE(item->isVisible());
        // A new drawing that was given up mustn't leave a material behind.
        EXPECT_EQ(document.materialCount(), materials);
        EXPECT_NEAR(colourAt(Middle).red, Red.red, 3);
        // In the middle of where the moved one would have stood.
        EXPECT_EQ(colourAt({-1800, -1000, 750}).green, 255);
    }
    // The changes that were given up left no step either, so this undo takes back the placing
    // itself.
    ASSERT_EQ(document.paintingState.undoBuffer()->undo(), 0);
    EXPECT_TRUE(placed().isEmpty());
}

TEST_F(PlacedCutoutsTest, ShadowsFollowAgainAfterEscape) {
    document.cutoutDefaults.lightDirection = LightDirectionAsKept({1, 1, 1});  // they fall towards the eye
    settings.shadows = true;
    const Zuv::Handle<CFloatingCutoutItemImp> behind = PlacedItem(placeAt(Floor, opaqueSquare(100)).get());
    ASSERT_TRUE(behind);
    // Composes everything and returns a copy, which later changes don't touch.
    const auto picture = [&] {
        document.flattenAll();
        return *document.compositeColour;
    };
    const auto undo = document.paintingState.undoBuffer();
    const RgbaBitmap alone = picture();
    // Nearer to the eye than the other and in the way of its shadow, so that shadow has to be cast
    // again when something comes to stand here.
    const Zuv::Point<3> before{-1500, -1500, 0};
    settings.shadows = false;
    ASSERT_TRUE(placeAt(before));
    const RgbaBitmap both = picture();
    undo->undo();
    {
        // Counting to 2 lets the placing finish and stops the shadow that is cast after it.
        const Impatient user(2);  // the cutout stands, and the other's shadow is to fall on it
        ASSERT_TRUE(placeAt(before));
    }
    ASSERT_EQ(behind->shadingStatus(), CFloatingCutoutItem::Shading::CastShadow);
    EXPECT_FALSE(SamePixels(&both, document.compositeColour.get()));
    // Escape was the user's wish, so a mere renewing doesn't start the work again.
    placed().renewShadows();
    EXPECT_EQ(behind->shadingStatus(), CFloatingCutoutItem::Shading::CastShadow) << "nobody has asked for it";

    // The scene is the one for which the shadow was cast, so the first picture comes back. Placing
    // the cutout once more then asks for the shadow anew, and this time it is finished.
    undo->undo();
    picture();
    EXPECT_TRUE(SamePixels(&alone, document.compositeColour.get()));
    ASSERT_TRUE(placeAt(before));
    picture();
    EXPECT_TRUE(SamePixels(&both, document.compositeColour.get()));
    EXPECT_FALSE(placed().hasStaleCutouts());
}

// As after opening a picture, when the user has stopped before it was its turn.
TEST_F(PlacedCutoutsTest, AShadowThatWasNeverCastFollowsToo) {
    document.cutoutDefaults.lightDirection = LightDirectionAsKept({1, 1, 1});
    settings.shadows = true;
    Zuv::Handle<CFloatingCutoutItem> first, second;
    {
        const ShadowsWait untilBothStand;
        first = placeAt({-2500, -500, 0}, opaqueSquare(100));
        second = placeAt(Floor, opaqueSquare(100));
    }
    {
        const Impatient user;
        // Both shadows are still to be cast here. Escape stops the work before the second one has
        // its own.
        placed().renewShadows();
    }
    using Shading = CFloatingCutoutItem::Shading;
    ASSERT_EQ(second->shadingStatus(), Shading::CastShadow);
    placed().renewShadows();
    EXPECT_EQ(second->shadingStatus(), Shading::CastShadow) << "nobody has asked for it";
    // The next cutout casts no shadow itself. Its coming is enough to have the missing one cast.
    settings.shadows = false;
    ASSERT_TRUE(placeAt({-1500, -1500, 0}));
    EXPECT_EQ(second->shadingStatus(), Shading::UpToDate);
}

TEST_F(PlacedCutoutsTest, OneThatFailsLeavesNothing) {
    struct : ViewOf {
        using ViewOf::ViewOf;
        void invalidate(const FaceRects&, bool) override {
            // Composes first, so that the new cutout is already in the composed picture when the
            // memory seems to run out. Taking it back then has to repair those pixels too, not
            // just the list.
            document().flattenAll();
            throw std::bad_alloc();
        }
    } full(document);
    document.flattenAll();
    const RgbaBitmap before = *document.compositeColour;
    const int materials = document.materialCount();
    SetCurrentApplicator(Cutout::createForImage(softDisc(100), settings, false));
    const PixelPoint at = pixelOf(Floor);
    // Begun by hand with the view that throws, as press works with the usual one.
    ASSERT_EQ(BeginApplicatorRun(document.paintingState, {at.x, at.y}, full), 0);
    EXPECT_THROW(FinishApplicatorStroke(document.paintingState, true), std::bad_alloc);
    document.flattenAll();
    EXPECT_TRUE(SamePixels(&before, document.compositeColour.get()));
    EXPECT_TRUE(placed().isEmpty());
    // The material that had been made for it has to be gone as well, and the next line shows that
    // placing works again afterwards.
    EXPECT_EQ(document.materialCount(), materials);
    EXPECT_TRUE(placeAt(Floor));
}

TEST_F(PlacedCutoutsTest, OneThatComesAndGoesInOneStepIsNoNews) {
    const Zuv::Handle<CFloatingCutoutItemImp> item = PlacedItem(placeAt(Floor).get());
    ASSERT_TRUE(item);
    const auto undo = document.paintingState.undoBuffer();
    // A copy that is added and removed with nothing recorded in between. After the first there is
    // something to record; after the second the state is as before.
    const Zuv::Handle<CFloatingCutoutItemImp> passing = item->clone();
    placed().addCutout(passing);
    EXPECT_TRUE(undo->hasNews());
    placed().removeCutout(passing, false);
    EXPECT_FALSE(undo->hasNews()) << "a stroke that was to be repeated would be lost for it";
    EXPECT_EQ(placed().cutoutCount(), 1);
}

// Whatever was done since: to layers, to cutouts, or in another document.
TEST_F(PlacedCutoutsTest, DoneAgainItStandsInPlaceOfTheOneBefore) {
    PaintingState& state = document.paintingState;
    // Two steps in the history that have nothing to do with cutouts and leave the layer as it was.
    const auto hideAndShow = [&] {
        for (const bool visible : {false, true}) {
            document.layers[0].visible = visible;
            state.undoBuffer()->record(33588);
        }
    };
    TestDocument other;
    const std::function<void()> steps[] = {
        [] {},
        hideAndShow,
        [&] { hideAndShow(), state.undoBuffer()->undo(), state.undoBuffer()->undo(); },
        [&] {
            // One undo more than steps were recorded here, which goes back past the last placing.
            // The cutout has to come anew then and still be the only one.
            hideAndShow(), state.undoBuffer()->undo(), state.undoBuffer()->undo(), state.undoBuffer()->undo();
        },
        [&] {  // as a double click in the list does
            CutoutSet selected;
            placed().selectedCutouts(selected);
            ASSERT_EQ(selected.size(), 1u);
            MakeCurrentCutoutItem(placed().putCopyInPlaceOf(PlacedItem(selected.begin()->get())));
            state.undoBuffer()->record(1101);
            // After this the copy is what is being worked on. The steps on the layer come in
            // between and mustn't make the program lose it.
            state.setPending(true);
            hideAndShow();
        },
        [&] { placed().groupSelection(); },
        [&] {
            MakeRoom(other, {});
            TestView itsView(other);
            // A stroke in another document, with an applicator that both share. The first document
            // still has to know its own last one.
            BeginApplicatorRun(other.paintingState, {320, 400}, itsView);
            FinishApplicatorStroke(other.paintingState, true);
        },
    };
    VumoViewBase* in = &view;
    ASSERT_TRUE(placeAt(Floor));
    for (std::size_t i = 0; i < std::size(steps); ++i) {
        SCOPED_TRACE(i);
        steps[i]();
        ASSERT_TRUE(state.canReapply());
        // The size changes each time, so an old drawing that was left standing would show. At z =
        // 200 both sizes cover: it is the centre at 400, and at 1000 it is r = 0.6 with a green of
        // about 51. At z = 600 only the larger one reaches.
        settings.size = i % 2 ? 1000 : 400;
        SetCurrentApplicator(Cutout::createForImage(softDisc(100), settings, false));
        ASSERT_EQ(DoDocumentOperation(state, DocumentOperation::Reapply, in), 0);
        EXPECT_EQ(placed().cutoutCount(), 1);
        EXPECT_LT(colourAt({-1000, -1000, 200}).green, 100);
        EXPECT_EQ(colourAt({-1000, -1000, 600}).green < 100, i % 2 == 1);
    }
    EXPECT_EQ(placed().root().groups().size(), 1u) << "it stays in its group";
}

// The floor is all of one material, the cutout that stood there isn't.
TEST_F(PlacedCutoutsTest, ItsLocksDontKeepAMovedOneFromWhereItStood) {
    // Limits drawing to the material found where the stroke began.
    SetCurrentMattingTool(Zuv::MakeHandle<Matte>(MatteSettings(), MatteLocks{.material = true}));
    const Zuv::Handle<CFloatingCutoutItemImp> old = PlacedItem(placeAt(Floor).get());
    ASSERT_TRUE(old);
    SurfaceFrame aside = old->data().frame;
    aside.origin.x -= 100;
    // The old item would come back if nothing had been drawn. The middle then shows that the new
    // one also fills the place where the old one stood, which the lock would have spared had it
    // seen the old one there.
    EXPECT_NE(MoveCutout(old, aside, view), old);
    EXPECT_NEAR(colourAt(Middle).red, Red.red, 3);
}

// Where it was clicked, it stands itself, and others that came later.
TEST_F(PlacedCutoutsTest, ItsLocksLetItShowAsBeforeWhenItIsDrawnAgain) {
    // The pressed point lies inside the picture, 20 pixels above its lower edge, so the cutout
    // covers the very place by which its lock is judged.
    settings.hookPoint = {50, 80, 0};
    PaintingState& state = document.paintingState;
    // Asked for anew each time, as a change puts another item in place of the old one. The first
    // in the set is the lowest, the one placed first.
    const auto first = [&] {
        CutoutSet all;
        placed().visibleCutouts(all);
        return Zuv::Handle<CFloatingCutoutItemImp>(PlacedItem(all.begin()->get()));
    };
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"drawn again", [&] { RenderCutoutAgain(first(), first()->settings, first()->data().frame, view); }},
        {"moved and back",
         [&] {
             const SurfaceFrame frame = first()->data().frame;
             SurfaceFrame aside = frame;
             aside.origin.x -= 300;
             // The lock has to be judged from the point that the cutout keeps, not from the last
             // stroke of the document.
             state.setStrokePoints({{5, 5}});  // something else was painted last
             for (const SurfaceFrame& to : {aside, frame}) MoveCutout(first(), to, view);
         }},
        {"edited",
         [&] {
             const auto copy = placed().putCopyInPlaceOf(first());
             state.undoBuffer()->record(1101);
             // Here the stroke is repeated by the document, so the document has to be given the
             // point of the cutout, and the marks that a cutout was placed last and is still being
             // changed.
             state.setStrokePoints({copy->data().strokePoint});
             state.setLastRunWasCutout(true);
             state.setPending(true);
             MakeCurrentCutoutItem(copy);
             SetCurrentApplicator(Cutout::createFor(*copy));
             EXPECT_EQ(DoDocumentOperation(state, DocumentOperation::Reapply, &view), 0);
         }},
    };
    const Zuv::Point<3> wall{-1000, 0, 1000};
    for (const CameraKind camera : {CameraKind::Perspective, CameraKind::CubeMap})
        for (const MatteLocks& locks : {MatteLocks{.plane = true}, MatteLocks{.material = true}})
            for (const auto& [name, change] : changes) {
                SCOPED_TRACE(testing::Message() << int(camera) << ' ' << locks.plane << ' ' << name);
                document.reset();
                MakeRoom(document, {camera});
                const auto lock = Zuv::MakeHandle<Matte>(MatteSettings(), locks);
                SetCurrentMattingTool(lock);
                ASSERT_TRUE(placeAt(wall, opaqueSquare(100)));
                const AlphaBitmap before = *first()->data().coverage();
                // Two empty coverages would be equal as well, so there has to be something to
                // compare.
                ASSERT_TRUE(HasPixels(&before));
                // The second is placed without a lock, so that it covers the clicked place fully.
                // The lock is set again before the change, as the first is drawn with it.
                SetCurrentMattingTool(nullptr);
                ASSERT_TRUE(placeAt(wall, opaqueSquare(100)));
                SetCurrentMattingTool(lock);
                change();
                EXPECT_EQ(placed().cutoutCount(), 2);
                // The coverage has to be the same in each pixel. If the lock saw the material or
                // plane of either cutout instead of the wall, another shape would come out.
                EXPECT_TRUE(SamePixels(&before, first()->data().coverage().get()));
            }
}

TEST_F(PlacedCutoutsTest, SetUprightAndBackItLiesAsBeforeAlsoUnderAnother) {
    settings.frontal = settings.vertical = false;
    settings.hookPoint = {50, 50, 0};
    const Zuv::Handle<CFloatingCutoutItemImp> rug = PlacedItem(placeAt(Floor, opaqueSquare(100)).get());
    // The second stands upright on the same spot and now shows where the rug was pressed. Looking
    // for the surface there anew would find it instead of the floor.
    settings.frontal = settings.vertical = true;
    ASSERT_TRUE(rug && placeAt(Floor, opaqueSquare(100)));
    MakeCurrentCutoutItem(rug);
    const SurfaceFrame& before = rug->data().frame;
    RefreshCurrentPlacing(settings, false);
    // The upright axis has nearly its whole length along z, so the frame stands. Afterwards the
    // rug's own settings have to lay it down again just as it was.
    EXPECT_GT(std::abs(GetCurrentCutoutFrame().v.z), 0.99);
    RefreshCurrentPlacing(rug->settings, false);
    EXPECT_LT((GetCurrentCutoutFrame().u - before.u).length(), 1e-6);
    EXPECT_LT((GetCurrentCutoutFrame().v - before.v).length(), 1e-6);
}

// What a document keeps of the first picture's shape doesn't suit the second.
TEST_F(PlacedCutoutsTest, AreDrawnFromOnePictureWhenItsFileIsWrittenAnew) {
    namespace fs = std::filesystem;
    const fs::path folder = fs::temp_directory_path() / "tessavel-edited";
    fs::create_directories(folder);
    // One half of it is clear.
    const auto write = [&](bool showsLeft, const RgbPixel& colour) {
        constexpr int width = 100, height = 102;
        std::vector<std::uint8_t> pixels;
        for (int i = 0; i < width * height; ++i)
            pixels.insert(pixels.end(), {colour.red, colour.green, colour.blue,
                                         std::uint8_t((i % width < width / 2) == showsLeft ? 255 : 0)});
        Platform::ImageExporter exporter("PNGf"_code, folder / "half.png");
        ASSERT_EQ(exporter.write(Platform::Image::owning(pixels, {width, height})), 0);
    };
    // Looks 20 pixels to the left (-1) or right (1) of the centre. A low green means that the
    // picture covers there.
    const auto showsAt = [&](VumoDocument& in, int side) {
        const PixelPoint middle = pixelOf(Middle);
        return in.compositeColourAt(middle.x + 20 * side, middle.y).green < 100;
    };
    write(true, {200, 0, 0});
    settings.fileName = Zuv::TextFromPath(folder / "half.png");
    const CutoutSource first = LoadCutoutSource(settings, nullptr, false);
    SetCurrentMattingTool(Zuv::MakeHandle<Matte>(MatteSettings(), MatteLocks{.material = true}));
    ASSERT_TRUE(placeAt(Floor, first.image));
    EXPECT_TRUE(showsAt(document, -1));
    EXPECT_FALSE(showsAt(document, 1));
    TessavelVumoFile format;
    ASSERT_EQ(document.save(folder / "room.vmx", &format), 0);

    write(false, {0, 0, 200});
    // A new loading has to notice that the file has changed. The cutout that stands already keeps
    // the picture it was made from, which undo and redo below bring back unchanged.
    EXPECT_NE(LoadCutoutSource(settings, &document, false).image, first.image) << "for the next one";
    ASSERT_EQ(document.paintingState.undoBuffer()->undo(), 0);
    ASSERT_EQ(document.paintingState.undoBuffer()->redo(), 0);
    EXPECT_TRUE(showsAt(document, -1));
    EXPECT_FALSE(showsAt(document, 1));

    TestDocument again;
    TestView itsView(again);
    front = &itsView;
    ASSERT_EQ(again.readFile(folder / "room.vmx", format), 0);
    RestoreStoredCutouts(again);
    // The new document has just the file as it is now, so the right half shows. A shape kept from
    // the first picture would cut away exactly that half.
    EXPECT_FALSE(showsAt(again, -1));
    EXPECT_TRUE(showsAt(again, 1));
    front = nullptr;
    fs::remove_all(folder);
}

TEST_F(PlacedCutoutsTest, DrawnAgainItKeepsItsPlaceInListAndHistory) {
    const auto item = placeAt(Floor);
    ASSERT_TRUE(item);
    const Zuv::Handle<CFloatingCutoutItemImp> old = PlacedItem(item.get());
    CutoutSettings smaller = old->settings;
    smaller.size = 400;
    const int materials = document.materialCount();
    const auto now = RenderCutoutAgain(old, smaller, old->data().frame, view);
    ASSERT_TRUE(now && !(now == item));
    // The order decides which of two in one plane is on top, so a new drawing has to take over the
    // place of the old.
    EXPECT_EQ(now->order(), item->order());
    EXPECT_EQ(placed().cutoutCount(), 1);
    EXPECT_EQ(document.materialCount(), materials);
    // The centre of the smaller one, which reaches up to z = 400. The old centre at 500 is
    // therefore free again.
    EXPECT_LT(colourAt({-1000, -1000, 200}).green, 3);
    EXPECT_EQ(colourAt(Middle).green, 255);
    // One undo takes the cutout away altogether, so drawing it again has become part of the step
    // that placed it. Its material goes with it.
    ASSERT_EQ(document.paintingState.undoBuffer()->undo(), 0);
    EXPECT_TRUE(placed().isEmpty());
    EXPECT_EQ(document.materialCount(), materials - 1);
}

}  // namespace
