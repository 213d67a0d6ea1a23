/*
 * Draws pseudo cursors into a view that writes its drawing calls into a string, and compares this
 * with the text expected. The fixture makes a room and runs its tests with three kinds of camera,
 * so expected pixels come from the document's projection and not from fixed numbers. Windows holds
 * the picked point, the plane and the current cursor, which the tests set or read directly. The
 * last test needs no document, only Windows, as it checks just the hiding.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "platform/context.h"
#include "tvlmain/program.h"
#include "tvlmain/pseudocursor/constraintpc.h"
#include "tvlmain/pseudocursor/cutoutpc.h"
#include "tvlmain/pseudocursor/dragpc.h"
#include "tvlmain/pseudocursor/hiding.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/testing/viewof.h"
#include "zuvcore/rounding.h"

using Zuv::Point;

namespace {

// Writes down what is drawn in it: "line 1,2 3,4". Lines in the world by their pixels, where the camera sees
// them.
class NotingView final : public ViewOf {
public:
    using ViewOf::ViewOf;

    void drawLine(Platform::Context&, PixelPoint a, PixelPoint b) override { note("line", a, b); }
    void drawRect(Platform::Context&, PixelPoint a, PixelPoint b) override { note("rect", a, b); }
    void drawLine3d(Platform::Context&, const Point<3>& a, const Point<3>& b) override {
        note("edge", pixelOf(a), pixelOf(b));
    }

    PixelPoint pixelOf(const Point<3>& world) const {
        // The projection is used unchecked, so a test may take it away only after its last call of
        // this.
        const Point<3> p = document().projection()->worldToPixel(world);
        return {Zuv::RoundToPixel(p.x), Zuv::RoundToPixel(p.y)};
    }
    std::string drawn(PseudoCursor& cursor, PixelPoint mouse) {
        Platform::BitmapContext context(1, 1, Platform::PixelForm::Rgbx);
        // Emptied first, so the text holds one drawing only, even when a view is used several
        // times in a test.
        notes_.str("");
        cursor.draw(context, mouse, *this);
        return notes_.str();
    }

private:
    void note(const char* what, PixelPoint a, PixelPoint b) {
        notes_ << what << ' ' << a.x << ',' << a.y << ' ' << b.x << ',' << b.y << "; ";
    }
    std::ostringstream notes_;
};

class Windows final : public DocumentWindows {
public:
    // Installed on construction, so a test needs one of these before it calls SetPseudoCursor or
    // draws a cursor that asks for the picked point.
    Windows() { install(); }
    PickedPoint pickedPoint() override { return picked; }
    Zuv::Plane pickedPlane() override { return plane; }
    Zuv::Handle<PseudoCursor> pseudoCursor() override { return cursor; }
    void setPseudoCursor(const Zuv::Handle<PseudoCursor>& next) override { cursor = next; }

    PickedPoint picked;
    Zuv::Plane plane;
    Zuv::Handle<PseudoCursor> cursor;
};

class PseudoCursors : public testing::TestWithParam<CameraKind> {
protected:
    void SetUp() override {
        UseTestTexts();
        RoomCamera room;
        room.kind = GetParam();
        if (room.kind == CameraKind::CubeMap) room.height = 200;
        MakeRoom(document, room);
    }
    // Must match what drawLine3d notes to the letter, with the closing semicolon and space, since
    // tests join several of these into one expected string.
    std::string edge(const Point<3>& a, const Point<3>& b) const {
        const PixelPoint p = view.pixelOf(a), q = view.pixelOf(b);
        std::ostringstream text;
        text << "edge " << p.x << ',' << p.y << ' ' << q.x << ',' << q.y << "; ";
        return text.str();
    }

    TestDocument document;
    // Built from the document, so it has to be declared after it.
    NotingView view{document};
    Windows windows;
};

INSTANTIATE_TEST_SUITE_P(Cameras, PseudoCursors,
                         testing::Values(CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap));

// An image of 100 × 50 pixels that hangs by its middle and is to be a metre wide.
const Zuv::IntExtent Image({0, 0}, {100, 50});
// A closed triangle, an empty line and a single point. The last two have no edges and must add
// nothing to the drawing.
const CutoutOutline Triangle = {{{0, 0}, {100, 0}, {50, 50}, {0, 0}}, {}, {{7, 7}}};
CutoutSettings hungByItsMiddle() {
    CutoutSettings settings;
    settings.hookPoint = {50, 25, 0};
    settings.measure = CutoutSettings::Width;
    // With 1000 mm over 100 pixels, a pixel is 10 mm. Counted from the hook point (50, 25), the
    // corner (0, 0) lies at (-500, -250) and (50, 50) at (0, 250).
    settings.size = 1000;
    settings.frontal = settings.vertical = false;
    return settings;
}

}  // namespace

TEST_P(PseudoCursors, RubberBandsEndAtTheMouse) {
    EXPECT_EQ(view.drawn(*DragRectPC::create({5, 6}), {1, 2}), "rect 5,6 1,2; ");
    EXPECT_EQ(view.drawn(*DragLinePC::create({5, 6}), {1, 2}), "line 5,6 1,2; ");

    // Half a metre behind the wall at y = 0, however it is seen.
    windows.picked.world = {-1000, 0, 1000};
    windows.plane = Zuv::Plane({0, -1, 0}, {0, 0, 0});
    const PixelPoint behind = view.pixelOf({-1000, 500, 1000});
    // The mouse at (1, 2) has no part in the expected line, as the end comes from the picked point
    // and plane.
    EXPECT_EQ(view.drawn(*DragOffsetLinePC::create({5, 6}, 500), {1, 2}),
              "line 5,6 " + std::to_string(behind.x) + "," + std::to_string(behind.y) + "; ");
    // Comes last, because pixelOf above still needs the projection.
    document.cameraProjection = nullptr;
    EXPECT_EQ(view.drawn(*DragOffsetLinePC::create({5, 6}, 500), {1, 2}), "");
}

// The mouse may pass over another picture before a polyline goes on.
TEST_P(PseudoCursors, TheBandOfAnOpenLineShowsInItsOwnPictureOnly) {
    Constraint constraint(Constraint::HorizontalVertical, {}, document, {}, false);
    const auto band = ConstraintPC::create(constraint, {5, 6});
    EXPECT_EQ(view.drawn(*band, {1, 2}), "line 5,6 1,2; ");
    TestDocument other;
    ASSERT_EQ(other.createNew(BlankParams(50, 50)), 0);
    // Same band and same mouse, but the constraint was made for the first document, so nothing
    // shows over this one.
    EXPECT_EQ(NotingView(other).drawn(*band, {1, 2}), "");
}

TEST_P(PseudoCursors, ACutoutLiesOnTheSurfaceUnderTheMouse) {
    const Point<3> middle{-1000, -1000, 0};
    const PixelPoint mouse = view.pixelOf(middle);
    const auto cursor = Poly3dPC::create({Triangle, Image}, hungByItsMiddle(), false);
    // The expected frame is asked for at the same whole pixel and with the same options as the
    // cursor's, so rounding the point to a pixel shifts both alike.
    const SurfaceFrame frame =
        document.surfaceFrameAt(mouse, hungByItsMiddle().frameOptions(), false, nullptr);
    const auto at = [&](double u, double v) { return frame.origin + frame.u * u + frame.v * v; };
    EXPECT_NEAR(frame.origin.z, 0, 1);
    EXPECT_EQ(view.drawn(*cursor, mouse), edge(at(-500, -250), at(500, -250)) +
                                              edge(at(500, -250), at(0, 250)) +
                                              edge(at(0, 250), at(-500, -250)));
    // An x of -1 is outside the picture, where there is no surface to lie on.
    EXPECT_EQ(view.drawn(*cursor, {-1, 10}), "");
}

TEST_P(PseudoCursors, NothingLiesWhereThereIsNoDepth) {
    TileHandle holder;
    *document.layerDepthPixel(10, 20, holder) = NoDepth;
    *document.layerDepthAlphaPixel(10, 20, holder) = 255;
    // Checks the composite as well, since a depth there from elsewhere would give the cutouts a
    // surface and make the test pointless.
    ASSERT_EQ(document.compositeDepthAt(10, 20), NoDepth);
    const auto moving = Poly3dPC::create({Triangle, Image}, hungByItsMiddle(), false);
    // An empty frame will do, because nothing should be drawn with it.
    const auto oriented = PolyOriented3dPC::create({Triangle, Image}, hungByItsMiddle(), {});
    EXPECT_EQ(view.drawn(*moving, {10, 20}), "");
    EXPECT_EQ(view.drawn(*oriented, {10, 20}), "");
}

TEST_P(PseudoCursors, APressedCutoutSlidesOverItsPlaneAndKeepsItsAxes) {
    SurfaceFrame frame;
    frame.u = {0, 1, 0};
    frame.v = {0, 0, -1};
    // The product of (0, 1, 0) and (0, 0, -1) is (-1, 0, 0), the normal of the wall below, so the
    // cutout lies flat in the wall.
    frame.w = frame.u.cross(frame.v);
    const PixelPoint hook = view.pixelOf({0, -1000, 1000}), mouse = view.pixelOf({0, -1500, 800});
    const WorldPlane wall(Zuv::Plane({-1, 0, 0}, {0, 0, 0}), document, 0);
    CutoutSettings settings = hungByItsMiddle();
    // The outline is one line through the hook point at half height, so it reaches 500 to either
    // side along u and has no part along v.
    const auto cursor =
        PolyPlaneHook3dPC::create({{{{0, 25}, {100, 25}}}, Image}, settings, frame, hook, wall);
    bool inFront = false;
    // The point of the wall that shows under the mouse, not under the hook: the cutout follows the
    // mouse within the plane.
    const Point<3> at = document.projection()->pixelToWorld(wall.pointAt(mouse.x, mouse.y, inFront));
    const std::string line = "line " + std::to_string(hook.x) + "," + std::to_string(hook.y) + " " +
                             std::to_string(mouse.x) + "," + std::to_string(mouse.y) + "; ";
    EXPECT_EQ(view.drawn(*cursor, mouse), edge(at - frame.u * 500, at + frame.u * 500) + line);
    // Without an outline the line from the hook is still drawn.
    EXPECT_EQ(view.drawn(*PolyPlaneHook3dPC::create({{}, Image}, settings, frame, hook, wall), mouse), line);

    // Let go of the plane, it stands 100 mm off the surface under the mouse.
    settings.offset = -100;
    const PixelPoint floor = view.pixelOf({-1000, -1000, 0});
    bool noDepth = false;
    // An offset of -100 counts against the normal, so the expected point is 100 along it.
    const Point<3> above =
        document.pixelToWorld(floor.x, floor.y, document.compositeDepthAt(floor.x, floor.y)) +
        document.surfacePlaneWithCutouts(floor, nullptr, noDepth).normal() * 100;
    // The surface is now the floor, yet the edge still runs along the u of the wall's frame.
    EXPECT_EQ(view.drawn(*PolyOriented3dPC::create({{{{0, 25}, {100, 25}}}, Image}, settings, frame), floor),
              edge(above - frame.u * 500, above + frame.u * 500));
}

TEST(HiddenPseudoCursor, ComesBackWhenAllOperationsHaveEnded) {
    Windows windows;
    const auto cursor = DragLinePC::create({1, 1});
    SetPseudoCursor(cursor);
    {
        const PseudoCursorHidden outer;
        EXPECT_TRUE(IsPseudoCursorHidden());
        { const PseudoCursorHidden inner; }
        // The end of the inner one lowers the count from 2 to 1, which still hides.
        EXPECT_TRUE(IsPseudoCursorHidden());
        // The inner one found no outline to save, so it brought back none.
        EXPECT_FALSE(GetPseudoCursor());
    }
    EXPECT_FALSE(IsPseudoCursorHidden());
    EXPECT_EQ(GetPseudoCursor(), cursor);
}
