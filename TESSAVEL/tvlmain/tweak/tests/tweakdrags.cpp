/*
 * Checks how cutouts follow the mouse, in a room drawn for each test and with cutouts placed by
 * strokes. The tests of single drags hand a TweakDrag to SolveTweakTransform and compare where
 * points of the cutout come to lie, without drawing it again; two more ask which handle is found
 * under the mouse. The tests with SeveralCutouts go through CutoutTweak, so that they also cover
 * drawing, undo, storing and locks. Places are given in the world and turned into whole pixels by
 * pixelOf, which is why many comparisons leave room for a pixel's error.
 */
#include <gtest/gtest.h>

#include <numeric>

#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/cutouthook.h"
#include "tvlmain/cutout/cutoutsfile.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/matte/matte.h"
#include "tvlmain/testing/strokes.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/tweak/cutouttweak.h"
#include "tvlmain/tweak/dragsteps.h"
#include "tvlmain/tweak/tweakhandles.h"
#include "zuvtarve/smoothmodel.h"

namespace {

using namespace TweakHandle;
using Zuv::Point;
using Zuv::Vector;

// The own coordinates of a flat cutout are the pixels of this picture: its right side is at x =
// 60, its lower edge at y = 100. It has no green, by which greenAt tells it from the room.
Zuv::Handle<RasterTexture> redPicture() {
    constexpr int width = 60, height = 100;
    return Zuv::MakeHandle<RasterTexture>(
        Zuv::MakeHandle<MipMap>(std::vector<RgbPixel>(std::size_t(width) * height, RgbPixel{200, 0, 0}),
                                std::vector<std::uint8_t>(), false, width, height, false));
}

// A closed pyramid on a triangle. Its base reaches from -1 to 2 in y and its top is at 3, so that
// a model turned round or upside down has its corners elsewhere.
Zuv::Handle<Zuv::Model> wedge() {
    const auto model = Zuv::NewSmoothModel();
    model->addMaterial(L"Red", {1, 0, 0});
    model->noteScale(1);
    const Point<3> a{-1, -1, 0}, b{1, -1, 0}, c{0, 2, 0}, top{0, 0, 3};
    // The corners run anticlockwise as seen from outside. That is why the base, which faces down,
    // is named a, c, b and not a, b, c.
    for (const auto& side : {std::array{a, b, top}, {b, c, top}, {c, a, top}, {a, c, b}})
        model->addTriangle(side, {}, L"Red");
    model->finishModel();
    return model;
}

// Also plays the part of the program's windows: there is one view, and the cursors that are set
// are merely kept in the fields below.
class TweakDrags : public Strokes, public DocumentWindows {
protected:
    void SetUp() override {
        Strokes::SetUp();
        install();
    }
    VumoViewBase* frontView() override { return &view; }
    Zuv::Handle<PseudoCursor> pseudoCursor() override { return shown; }
    void setPseudoCursor(const Zuv::Handle<PseudoCursor>& cursor) override { shown = cursor; }
    void setToolCursor(int number) override { toolCursor = number; }

    // Rounds, so the pixel may be up to half a pixel away from the place in either direction.
    // Whatever starts from here starts with that error.
    PixelPoint pixelOf(const Point<3>& world) {
        const Point<3> p = document.projection()->worldToPixel(world);
        return {Zuv::RoundToPixel(p.x), Zuv::RoundToPixel(p.y)};
    }
    // Leaves the projected place unrounded, unlike pixelOf, as otherwise differences below a pixel
    // couldn't be seen.
    double pixelsBetween(const Point<3>& world, PixelPoint pixel) {
        const Point<3> p = document.projection()->worldToPixel(world);
        return std::hypot(p.x - pixel.x, p.y - pixel.y);
    }
    // Places a cutout by a stroke at that place and returns it by way of the selection, which must
    // hold just this one; tests assert that it isn't null. Any turn also mirrors the cutout, so 20
    // degrees tests both at once.
    Zuv::Handle<CFloatingCutoutItemImp> place(bool isModel, const Point<3>& at, int degrees = 0) {
        CutoutSettings settings;
        settings.sourceInfo.is3D = isModel;
        settings.size = 1000;
        settings.fileName = L"/picture.png";
        settings.angle = Zuv::Angle::fromDegrees(degrees);
        // Off the middle in both directions, so that mirroring moves it: 25 from the left of 60
        // becomes 35.
        settings.hookPoint = isModel ? Point<3>{0.1, 0.2, 0.3} : Point<3>{25, 90, 0};
        settings.reflectX = degrees != 0;
        SetCurrentApplicator(isModel ? Cutout::createForModel(wedge(), settings, false)
                                     : Cutout::createForImage(redPicture(), settings, false));
        const PixelPoint pixel = pixelOf(at);
        press({pixel.x, pixel.y});
        FinishApplicatorStroke(document.paintingState, true);
        return PlacedCutouts(document)->singleSelectedCutout();
    }

    Zuv::Handle<PseudoCursor> shown;
    int toolCursor = 0;
};

const Point<3> Floor{-1000, -1000, 0};
// The three flags are option, control and shift, in this order.
constexpr TweakKeys NoKey, Option{true, false, false}, Control{false, true, false}, Shift{false, false, true},
    OptionControl{true, true, false};
constexpr CameraKind Cameras[] = {CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap};

// A place that the mouse has hold of, and a drag from there by some pixels.
struct Dragged {
    // The mouse goes 23 pixels to the right and 14 up. A test that needs it to end at a certain
    // pixel has to start as far to the other side.
    Dragged(const TweakedCutout& cutout, int handle, PixelPoint start, const TweakKeys& keys)
        : drag(cutout, handle, start, keys) {
        mouse = {start.x + 23, start.y - 14};
        change = SolveTweakTransform(drag, mouse, crops);
    }
    TweakDrag drag;
    PixelPoint mouse;
    bool crops = false;
    CutoutChange change;
};

// Goes through each camera, flat cutouts and models, straight ones and those that are turned and
// mirrored. Corners, hook and axes are each dragged from where they show in the picture, and the
// solved placement is then applied to the same own point or direction.
TEST_F(TweakDrags, WhatWasTakenHoldOfFollowsTheMouse) {
    for (const CameraKind camera : Cameras)
        for (const bool isModel : {false, true})
            for (const int degrees : {0, 20}) {
                SCOPED_TRACE(testing::Message() << int(camera) << ' ' << isModel << ' ' << degrees);
                document.reset();
                MakeRoom(document, {camera});
                const auto item = place(isModel, Floor, degrees);
                ASSERT_TRUE(item);
                const TweakedCutout cutout(item);
                for (const TweakKeys& keys : {NoKey, Option}) {
                    for (int corner = TopLeft; corner <= BottomRight; ++corner) {
                        const Point<3> own = cutout.handleAt(corner);
                        const Dragged dragged(cutout, corner, pixelOf(cutout.toWorld.preMultiply(own)), keys);
                        const auto placement = cutout.placement(dragged.change);
                        // The start was rounded and may lie half a pixel beside the corner. Less
                        // than 0.1 here means that the corner goes to the mouse itself and doesn't
                        // keep that distance.
                        EXPECT_LT(pixelsBetween(placement.preMultiply(own), dragged.mouse), 0.1) << corner;
                        // A corner is dragged against a point that must stay: the opposite corner
                        // or, with option, the hook.
                        const Point<3> fixed = keys.option ? cutout.hook : cutout.oppositeOf(corner);
                        EXPECT_LT(placement.preMultiply(fixed).distance(cutout.toWorld.preMultiply(fixed)),
                                  0.01);
                    }
                }
                const Point<3> hook = cutout.toWorld.preMultiply(cutout.hook);
                for (const TweakKeys& keys : {NoKey, Option, Control, Shift}) {
                    const Dragged dragged(cutout, Hook, pixelOf(hook), keys);
                    EXPECT_LT(pixelsBetween(cutout.placement(dragged.change).preMultiply(cutout.hook),
                                            dragged.mouse),
                              0.1);
                }
                // The axis that the user drags points to the mouse.
                for (int axis = AcrossAxis; axis <= DepthAxis; ++axis)
                    for (const TweakKeys& keys : {NoKey, Control, Option, OptionControl}) {
                        const std::size_t which = std::size_t(axis - AcrossAxis);
                        // Takes hold of the axis 400 units from the hook, well away from the
                        // hook's own handle.
                        const PixelPoint on = pixelOf(hook + cutout.axes[which] * 400);
                        Dragged dragged(cutout, axis, on, keys);
                        const WorldPlane& plane =
                            keys.control ? dragged.drag.controlPlane : dragged.drag.plane;
                        // The mouse has no depth. It gets one on the plane in which this drag
                        // works, and with control that is another plane.
                        const Point<3> mouse = TweakSteps::pointOnPlane(dragged.drag, plane, dragged.mouse);
                        // Made one long again, because a drag may also stretch the cutout; only
                        // the way it points counts here.
                        const Vector<3> now =
                            cutout.placement(dragged.change).preMultiply(cutout.directions[which]).unit();
                        EXPECT_LT((now - (mouse - hook).unit()).length(), 0.001)
                            << axis << ' ' << keys.option << keys.control;
                    }
            }
}

// The mouse is still over the cutout, or over one that goes along.
TEST_F(TweakDrags, StandOnTheGroundBehindThemselves) {
    for (const CameraKind camera : Cameras) {
        SCOPED_TRACE(int(camera));
        document.reset();
        MakeRoom(document, {camera});
        const Point<3> beside{-1600, -1000, 0};
        const auto item = place(false, Floor), other = place(true, beside);
        ASSERT_TRUE(item && other);
        const TweakedCutout cutout(item);
        const PixelPoint hook = pixelOf(Floor), aside = pixelOf(beside);
        document.flattenAll();
        // The model is handed over as one that goes along, so the drag has to look behind both
        // cutouts to find the floor.
        TweakDrag drag(cutout, Hook, hook, {}, {other});
        // Six pixels above each hook the mouse is on the picture of a cutout and no longer on its
        // foot.
        for (const PixelPoint mouse : {PixelPoint{hook.x, hook.y - 6}, {aside.x, aside.y - 6}}) {
            ASSERT_NE(document.compositeMaterialAt(mouse.x, mouse.y), 0);
            bool crops = false;
            const SurfaceFrame frame = SolveTweakTransform(drag, mouse, crops).frame;
            // Height 0 and an upright normal belong to the floor. Had the drag taken the surface
            // of a cutout instead, at least one of the two would differ.
            EXPECT_NEAR(frame.origin.z, 0, 0.1);
            EXPECT_NEAR(std::abs(frame.normal.z), 1, 1e-4);
            EXPECT_NE(document.compositeMaterialAt(mouse.x, mouse.y), 0) << "it is still there";
        }
    }
}

// Compares the placement of a change before and after SettleInSettings, for handles and keys in
// turn. The numbers may move from the frame to the settings, but the eight corners of the box have
// to stay.
TEST_F(TweakDrags, AreSettledWithoutMovingTheCutout) {
    for (const bool isModel : {false, true}) {
        document.reset();
        MakeRoom(document, {});
        const auto item = place(isModel, Floor, 20);
        ASSERT_TRUE(item);
        const TweakedCutout cutout(item);
        for (int handle = TopLeft; handle <= Inside; ++handle) {
            // A flat cutout has no near and far side, so the handles that belong to depth are left
            // out for it.
            if (!isModel && ((handle >= NearLeft && handle <= FarRight) || handle == Near || handle == Far))
                continue;
            for (const TweakKeys& keys : {NoKey, Option, Control, Shift, OptionControl}) {
                // Axes and handles that move the whole are started from the middle; the others
                // from their own place.
                const Point<3> from = isAxis(handle) || moves(handle)
                                          ? cutout.centre()
                                          : cutout.toWorld.preMultiply(cutout.handleAt(handle));
                TweakDrag drag(cutout, handle, pixelOf(from), keys);
                // Also through the opposite side, which mirrors it.
                for (const PixelPoint mouse : {PixelPoint{250, 300}, {150, 390}, {420, 200}}) {
                    bool crops = false;
                    CutoutChange change = SolveTweakTransform(drag, mouse, crops);
                    const auto before = cutout.placement(change);
                    // With one millimetre to the unit, the offset in the settings needs no
                    // conversion.
                    SettleInSettings(change, item->source, 1);
                    const auto after = cutout.placement(change);
                    for (int corner = 0; corner < 8; ++corner)
                        EXPECT_LT(after.preMultiply(cutout.box.corner(corner))
                                      .distance(before.preMultiply(cutout.box.corner(corner))),
                                  1e-4)
                            << isModel << " handle " << handle << " keys " << keys.option << keys.control
                            << keys.shift;
                    EXPECT_EQ(change.frame.scale, (Vector<3>{1, 1, 1}));
                    // Two lengths that add up to 2. Together with the corners, which haven't
                    // moved, this shows that stretching has gone into the settings.
                    EXPECT_NEAR(change.frame.u.length() + change.frame.v.length(), 2, 1e-9);
                    // Mirroring has to end up in reflectX and reflectY, never as a negative scale.
                    EXPECT_GT(std::min(change.settings.hScale, change.settings.vScale), 0);
                }
            }
        }
    }
}

// One side handle does two things: with control it crops the picture, with shift it pushes the
// whole cutout until that side reaches what is under the mouse.
TEST_F(TweakDrags, SidesCropAndPush) {
    MakeRoom(document, {});
    const auto item = place(false, Floor);
    ASSERT_TRUE(item);
    const TweakedCutout cutout(item);
    const auto pixelAt = [&](double x, double y) {
        return pixelOf(cutout.toWorld.preMultiply(Point<3>{x, y, 0}));
    };
    bool crops = false;
    TweakDrag right(cutout, Right, pixelAt(60, 50), Control);
    // The extent counts in parts of the picture: dragged from 60 to 30 of 60 pixels, the right
    // side comes to 0.5. The tolerance of 0.02 covers the rounding to pixels.
    const CutoutChange half = SolveTweakTransform(right, pixelAt(30, 50), crops);
    EXPECT_TRUE(crops);
    EXPECT_NEAR(half.frame.extent.max.x, 0.5, 0.02);
    EXPECT_EQ(half.frame.extent.min, (Point<3>{0, 0, 0}));
    // Past its own edge, at 80, as well as past the opposite one, at -20, the extent comes back
    // empty.
    EXPECT_TRUE(SolveTweakTransform(right, pixelAt(80, 50), crops).frame.extent.isEmpty());
    EXPECT_TRUE(SolveTweakTransform(right, pixelAt(-20, 50), crops).frame.extent.isEmpty());
    TweakDrag top(cutout, Top, pixelAt(30, 0), Control);
    // From the top it is the lower bound that changes: 25 of 100 pixels are 0.25.
    EXPECT_NEAR(SolveTweakTransform(top, pixelAt(30, 25), crops).frame.extent.min.y, 0.25, 0.02);

    // Its right side comes to stand beside the place on the wall.
    right.keys = Shift;
    const Point<3> wall{-500, 0, 900};
    const CutoutChange pushed = SolveTweakTransform(right, pixelOf(wall), crops);
    EXPECT_FALSE(crops);
    const Point<3> side = cutout.placement(pushed).preMultiply(cutout.handleAt(Right));
    // Only the distance along the cutout's width is compared, as the place on the wall may well be
    // higher or farther away than the middle of that side.
    EXPECT_NEAR(dot(wall - side, cutout.axes[0]), 0, 10);  // as exact as a pixel
    // Pushing moves the cutout and must not stretch it.
    EXPECT_EQ(pushed.settings.hScale, 1);
}

// With shift, a dragged axis takes its direction from the surface under the mouse: two walls and
// the floor, each with the direction that leads out of it into the room. The hook has to stay in
// its place meanwhile.
TEST_F(TweakDrags, StandOutOfSurfacesWithTheAxisThatWasDragged) {
    const struct {
        Point<3> at;
        Vector<3> out;
    } surfaces[] = {
        {{0, -1500, 1200}, {-1, 0, 0}}, {{-1500, 0, 1200}, {0, -1, 0}}, {{-1200, -600, 0}, {0, 0, 1}}};
    for (const CameraKind camera : Cameras)
        for (const bool isModel : {false, true}) {
            document.reset();
            MakeRoom(document, {camera});
            const auto item = place(isModel, Floor, 20);
            ASSERT_TRUE(item);
            const TweakedCutout cutout(item);
            for (const auto& surface : surfaces)
                for (int axis = AcrossAxis; axis <= DepthAxis; ++axis) {
                    SCOPED_TRACE(testing::Message()
                                 << int(camera) << isModel << axis << ' ' << surface.out.z);
                    const PixelPoint mouse = pixelOf(surface.at);
                    // Starts 23 pixels to the left and 14 below, since Dragged adds just that: the
                    // mouse ends exactly on the surface's pixel.
                    const Dragged dragged(cutout, axis, {mouse.x - 23, mouse.y + 14}, Shift);
                    const auto placement = cutout.placement(dragged.change);
                    const Vector<3> now =
                        placement.preMultiply(cutout.directions[std::size_t(axis - AcrossAxis)]).unit();
                    // What goes away from the viewer has its back to the surface.
                    EXPECT_LT((now - (axis == DepthAxis ? -surface.out : surface.out)).length(), 0.01);
                    EXPECT_LT(
                        placement.preMultiply(cutout.hook).distance(cutout.toWorld.preMultiply(cutout.hook)),
                        1e-3);
                }
        }
}

// Asks for each handle at the pixel where it shows, a little to the side, with all kinds of
// cameras. The cutout also gets two places besides its own handles, and a hit on the second of
// them is reported as -2.
TEST_F(TweakDrags, TheHandlesAreFoundOnAPanoramaToo) {
    for (const CameraKind camera : Cameras) {
        document.reset();
        MakeRoom(document, {camera});
        const auto item = place(true, Floor);
        ASSERT_TRUE(item);
        const TweakedCutout cutout(item);
        const CutoutAxesPC handles(cutout, {{-2000, -1000, 0}, {-600, -600, 0}});
        int cursor = 0;
        // Two pixels aside by default, so that a handle has to be found near its place and not
        // just on it.
        const auto hit = [&](const Point<3>& world, int aside = 2) {
            PixelPoint pixel = pixelOf(world);
            pixel.x += aside;
            return handles.hitTest(pixel, view, cursor);
        };
        for (int handle = TopLeft; handle <= Far; ++handle)
            EXPECT_EQ(hit(cutout.toWorld.preMultiply(cutout.handleAt(handle)), handle == Bottom ? -3 : 2),
                      handle)
                << int(camera) << " the foot is at the other side of the lower edge's handle";
        const Point<3> hook = cutout.toWorld.preMultiply(cutout.hook);
        // The axes are tried 800 and 1500 units from the hook, beyond the handles of the box.
        EXPECT_EQ(hit(hook + cutout.axes[0] * 800), AcrossAxis);
        EXPECT_EQ(hit(hook + cutout.axes[1] * 1500), UpAxis);
        EXPECT_EQ(hit({-600, -600, 0}), -2);
        PixelPoint beside{5, 5};
        EXPECT_EQ(handles.hitTest(beside, view, cursor), None);
    }
}

// A plant is dragged by its foot, which lies close to its lower edge.
TEST_F(TweakDrags, TheFootIsTakenHoldOfBeforeTheLowerEdge) {
    MakeRoom(document, {});
    const auto item = place(false, Floor);
    ASSERT_TRUE(item);
    // In the middle of the picture's width and 3 of its 100 pixels above the lower edge.
    item->settings.hookPoint = {30, 97, 0};
    const TweakedCutout cutout(item);
    const PixelPoint foot = pixelOf(cutout.toWorld.preMultiply(cutout.hook)),
                     edge = pixelOf(cutout.toWorld.preMultiply(cutout.handleAt(Bottom)));
    // Makes sure that the two are 3 or 4 pixels apart in the view. Farther apart they wouldn't
    // compete, and the test would prove nothing.
    ASSERT_TRUE(edge.y - foot.y >= 3 && edge.y - foot.y < 5) << edge.y - foot.y;
    int cursor = 0;
    PixelPoint mouse = foot;
    EXPECT_EQ(CutoutAxesPC(cutout, {}).hitTest(mouse, view, cursor), Hook);
}

// Both stand on the floor, half a metre from each other.
class SeveralCutouts : public TweakDrags {
protected:
    void SetUp() override {
        TweakDrags::SetUp();
        MakeRoom(document, {});
        first = place(false, Floor);
        second = place(false, {-1800, -1000, 0});
        ASSERT_TRUE(first && second);
    }
    // The cutouts that are in the document now. During a tweak these are copies, whereas first and
    // second still hold the originals with their old frames, which the tests use for comparison.
    std::vector<const CFloatingCutoutItemImp*> all() {
        std::vector<const CFloatingCutoutItemImp*> result;
        PlacedCutouts(document)->root().forEachCutout(
            [&](CFloatingCutoutItem& item) { result.push_back(PlacedItem(&item)); });
        return result;
    }
    int greenAt(const Point<3>& world) {
        const PixelPoint p = pixelOf(world);
        return document.compositeColourAt(p.x, p.y).green;
    }
    Zuv::Handle<CFloatingCutoutItemImp> first, second;
};

TEST_F(SeveralCutouts, GoTogetherAndComeBackInOneStep) {
    const auto undo = document.paintingState.undoBuffer();
    const int labelBefore = undo->undoLabel();
    // The second one gets the handles, so the first has to follow by the computed movement alone.
    CutoutTweak tweak({first, second}, second.get());
    EXPECT_FALSE(tweak.canUndo());
    CTweakCursor& cursor = tweak.showHandles();
    const PixelPoint from = pixelOf(TweakedCutout(second).toWorld.preMultiply(Point<3>{10, 60, 0}));
    const PixelPoint to{from.x - 90, from.y + 30};
    cursor.setKeys(Control);  // over the floor
    ASSERT_EQ(cursor.grab(view, from), Inside);
    const CutoutChange change = cursor.placementAt(to);
    const Vector<3> moved = change.frame.origin - second->data().frame.origin;
    tweak.apply(change, view);
    tweak.nudge(CutoutTweak::Axis::Up, 100, view);
    ASSERT_EQ(all().size(), 2u);
    // Both must have made the drag and then the step of 100 upwards, and the first as exactly as
    // the one that was dragged.
    EXPECT_LT(
        (all()[0]->data().frame.origin - first->data().frame.origin - moved - Vector<3>{0, 0, 100}).length(),
        1);
    EXPECT_LT(
        (all()[1]->data().frame.origin - second->data().frame.origin - moved - Vector<3>{0, 0, 100}).length(),
        1);
    EXPECT_EQ(greenAt(Floor + Vector<3>{0, 0, 30}), 255);  // they have left their places

    // One call takes back the drag and the step together. The document then has the original
    // objects again, not merely equal ones.
    tweak.undo();
    EXPECT_EQ(all(), (std::vector<const CFloatingCutoutItemImp*>{first.get(), second.get()}));
    EXPECT_EQ(undo->undoLabel(), labelBefore);
    EXPECT_LT(greenAt(Floor + Vector<3>{0, 0, 500}), 5);

    // Afterwards the document's own undo does.
    tweak.nudge(CutoutTweak::Axis::Across, 300, view);
    tweak.nudge(CutoutTweak::Axis::Away, 300, view);
    undo->undo();
    EXPECT_EQ(all(), (std::vector<const CFloatingCutoutItemImp*>{first.get(), second.get()}));
    EXPECT_EQ(undo->undoLabel(), labelBefore);
}

TEST_F(SeveralCutouts, GoTheWayOfTheArrowsAlsoWhenTheyAreMirrored) {
    for (const bool isMirrored : {false, true}) {
        // Mirrors the settings only, without drawing. The arrows have to go by the cutout as it
        // shows, so up must raise it even when its own y axis is reversed.
        first->settings.reflectX = first->settings.reflectY = isMirrored;
        const Point<3> before = first->data().frame.origin;
        CutoutTweak tweak({first});
        tweak.nudge(CutoutTweak::Axis::Across, 100, view);
        tweak.nudge(CutoutTweak::Axis::Up, 100, view);
        const Point<3> now = all()[0]->data().frame.origin;
        EXPECT_GT(pixelOf(now).x, pixelOf(before).x) << isMirrored;
        EXPECT_NEAR(now.z - before.z, 100, 1) << isMirrored;
        // Puts the original back into the document, as the next round starts from it again.
        tweak.undo();
    }
}

// Slants, mirrors, stretches and crops a cutout in one change, then writes it to a library and
// reads it back. What was settled into the settings has to give the same corners again.
TEST_F(SeveralCutouts, StandWhereTheyStoodAfterStoringThem) {
    SetHookType(second->settings, second->source, false, int(HookType::BottomLeft));
    CutoutTweak tweak({second});
    CTweakCursor& cursor = tweak.showHandles();
    const TweakedCutout before(second);
    cursor.setKeys(Option);  // slants it
    ASSERT_EQ(cursor.grab(view, pixelOf(before.toWorld.preMultiply(before.hook) + before.axes[1] * 1500)),
              UpAxis);
    CutoutChange change = cursor.placementAt(pixelOf({-1500, -1000, 1500}));
    change.frame.scale.x = -1.5;  // as by a drag through the opposite side
    // Cuts off the first quarter of the width; 0.25 to 1 remains.
    change.frame.extent = {{0.25, 0, 0}, {1, 1, 1}};
    tweak.apply(change, view);
    const CFloatingCutoutItemImp& placed = *all()[1];
    ASSERT_TRUE(placed.settings.reflectX);
    // The negative scale became mirroring, and the hook is still at the same point of the picture,
    // which is now on the right.
    EXPECT_EQ(placed.settings.hookType, int(HookType::BottomRight));

    const auto library = Zuv::MakeHandle<StyleLib>(L"*");
    ASSERT_TRUE(PlacedCutouts(document)->WriteCutoutsFile(*library, false, true));
    ReadCutoutsFile(document, *library);
    // Reading adds a cutout at the end and leaves the one that was written, so both can be
    // compared in the same document.
    const CFloatingCutoutItemImp& read = *all().back();
    ASSERT_NE(&read, &placed);
    const TweakedCutout stored(&const_cast<CFloatingCutoutItemImp&>(placed)),
        now(&const_cast<CFloatingCutoutItemImp&>(read));
    for (int corner = 0; corner < 8; ++corner)
        EXPECT_LT(now.toWorld.preMultiply(now.box.corner(corner))
                      .distance(stored.toWorld.preMultiply(stored.box.corner(corner))),
                  0.01);
    EXPECT_EQ(read.data().frame.extent, placed.data().frame.extent);
}

// The lock on the material lets the third cutout show only on what its stroke began on, which is
// the first one. When both move, the start of that stroke has to go along, or the lock would
// compare with whatever is left at the old pixel.
TEST_F(SeveralCutouts, KeepToEachOtherByTheirLocks) {
    SetCurrentMattingTool(Zuv::MakeHandle<Matte>(MatteSettings(), MatteLocks{.material = true}));
    const auto text = place(false, {-1000, -1000, 400});
    // Adds up the coverage of all 640 by 480 pixels, as a measure of how much shows. The sum is a
    // double, since Alpha couldn't hold it.
    const auto size = [](const CFloatingCutoutItem& cutout) {
        double sum = 0;
        std::vector<Alpha> row(640);
        for (int y = 0; y < 480; ++y) {
            cutout.data().coverage()->readRow(0, y, row);
            sum = std::accumulate(row.begin(), row.end(), sum);
        }
        return sum;
    };
    const double before = size(*text);
    // Between 0.4 and 0.7 of a whole cutout: part of it is held back by the lock, but enough shows
    // to be measured.
    ASSERT_GT(before, 0.4 * size(*first));
    ASSERT_LT(before, 0.7 * size(*first)) << "it shows only on that one";
    CutoutTweak tweak({first, text}, text.get());
    // First up and across by 300, then back by as much, so the lock has to hold in both directions
    // and from a place already changed.
    for (const double way : {300.0, -300.0}) {
        tweak.nudge(CutoutTweak::Axis::Up, way, view);
        tweak.nudge(CutoutTweak::Axis::Across, way, view);
        EXPECT_NEAR(size(*all().back()) / before, 1, 0.1) << way;
    }
}

// A hidden cutout isn't taken, nor is one without a source. When both reasons apply to the two,
// the tweak is empty.
TEST_F(SeveralCutouts, ThatAreHiddenStayOut) {
    first->setVisible(false);
    EXPECT_EQ(CutoutTweak({first, second}).count(), 1u);
    second->source = {};
    EXPECT_TRUE(CutoutTweak({first, second}).isEmpty());
}

}  // namespace
