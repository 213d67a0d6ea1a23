/*
 * Drives the pen by simulated mouse and keys in a running program, and checks the painted pixels,
 * the controls and what is left active afterwards. The PenTool tests find controls by their ids
 * and do their work inside runProgram. The PenStyle tests save and load a CSetPen through a style
 * instead, without running the program. Tests that change the tool's settings may reset them at
 * the end, because they outlast a run.
 */
#include <gtest/gtest.h>

#include "platform/testing/driver.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/pen/setpen.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/testing/teststyle.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class PenTool : public testing::Test, protected ::Testing::Session {
protected:
    // A control that shows in the toolbar of the tool in use.
    static Control inToolbar(int id) {
        // Looks through the panes and their direct subviews only. Hidden views are passed over, as
        // rows can be hidden by the type in use.
        for (const View pane : TheApp().lasting<CToolbarContainer>().window().contentView().subviews())
            for (const View view : pane.subviews())
                if (view.isVisible() && view.controlId().id == id) return Control(view);
        // An id that isn't showing gives an empty control.
        return {};
    }
    // Compares by distance, since directions taken from whole mouse pixels are not exact.
    static void expectNear(const Zuv::Vector<3>& a, const Zuv::Vector<3>& b) {
        EXPECT_LT((a - b).length(), 0.01) << a.x << "/" << a.y << "/" << a.z;
    }
};

TEST_F(PenTool, DrawsLinesAndFilledShapesByMouse) {
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        VumoView& view = *app.frontDocumentView();
        const auto at = [&](int x, int y) { return ::Testing::onWorkspace(view, x, y); };
        // Dark counts as painted, so the tests need a brighter background where they draw.
        const auto isPainted = [&](int x, int y) {
            TileHandle tile;
            return room->compositeColourPixel(x, y, tile)->green < 128;
        };
        ChooseTool(ToolMode::Pen);
        click(inToolbar(20));  // single lines
        drag(at(100, 100), at(200, 100));
        EXPECT_TRUE(isPainted(150, 100));
        EXPECT_FALSE(isPainted(150, 105));

        click(inToolbar(21));  // from click to click
        // The filling has a control only for types other than single lines, so the polyline must
        // be chosen first.
        click(inToolbar(101));
        for (const auto& [x, y] : {std::pair{300, 100}, {400, 100}, {400, 200}, {300, 200}}) click(at(x, y));
        // Nothing is filled while the polyline is still open; Return closes it, and then its
        // middle is painted.
        EXPECT_FALSE(isPainted(350, 150));
        key(KeyChar::Return);
        EXPECT_TRUE(isPainted(350, 150));
        EXPECT_FALSE(isPainted(290, 150));
    });
}

// The polyline is begun in one document, and the mouse then moves over another that was opened
// meanwhile.
TEST_F(PenTool, APictureWithCutoutsOpensWhileALineIsBegun) {
    runProgram([&] {
        ::Testing::openRoom();
        VumoView& view = *app.frontDocumentView();
        ChooseTool(ToolMode::Pen);
        click(inToolbar(21));
        click(::Testing::onWorkspace(view, 300, 100));
        moveTo(::Testing::onWorkspace(view, 350, 120));
        VumoView* const opened =
            app.openDocumentFile(TEST_DATA / "../../../../../samples/pictures/paintedroom.vmx");
        ASSERT_TRUE(opened);
        moveTo(::Testing::onWorkspace(*opened, 100, 100));  // draws the outline, if there is one
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Pen);
    });
}

TEST_F(PenTool, TakesItsDirectionFromThePicture) {
    runProgram([&] {
        ::Testing::openRoom();
        VumoView& view = *app.frontDocumentView();
        ChooseTool(ToolMode::Pen);
        CSetPen& settings = PenPanel()->settings;
        const auto cursor = Views().toolCursor();
        // The button needs the axis constraint, which is not what the pen starts with here.
        EXPECT_FALSE(inToolbar(201).isEnabled());
        SetPenConstraintType(settings, 2);
        // The setter was called directly and not through a row, so the controls have to be told.
        PenPanel()->updateControls();

        const Point floor = ::Testing::onWorkspace(view, 320, 350);
        click(inToolbar(201));
        EXPECT_NE(Views().toolCursor(), cursor);
        click(floor);
        // A click takes the direction of the surface: the floor's normal points straight up.
        expectNear(settings.pen.constraintAxis, {0, 0, 1});
        EXPECT_EQ(Views().toolCursor(), cursor);

        click(inToolbar(201));
        drag(floor, {floor.x, floor.y - 40});  // away from the eye, on the floor
        // A drag takes the direction along itself. The expected axis has length 1, as 0.36 + 0.64
        // = 1.
        expectNear(settings.pen.constraintAxis, {0.6, 0.8, 0});

        click(inToolbar(201));
        // Escape ends the pick: the cursor comes back and the axis of the last pick stays.
        key(KeyChar::Escape);
        EXPECT_EQ(Views().toolCursor(), cursor);
        expectNear(settings.pen.constraintAxis, {0.6, 0.8, 0});
    });
}

TEST_F(PenTool, DrawsRectanglesAndEllipsesFromCornerToCorner) {
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        VumoView& view = *app.frontDocumentView();
        const auto at = [&](int x, int y) { return ::Testing::onWorkspace(view, x, y); };
        const auto isPainted = [&](int x, int y) {
            TileHandle tile;
            return room->compositeColourPixel(x, y, tile)->green < 128;
        };
        ChooseTool(ToolMode::Pen);
        click(inToolbar(22));
        drag(at(100, 100), at(200, 140));
        // Both pixels lie 4 inside opposite corners, where an ellipse in the same box would leave
        // them unpainted.
        EXPECT_TRUE(isPainted(104, 104));
        EXPECT_TRUE(isPainted(196, 136));
        EXPECT_FALSE(isPainted(150, 145));

        click(inToolbar(23));
        // Pressed and not released, so that the turn and Shift below reach a shape that is still
        // being drawn.
        press(at(300, 100));
        moveTo(at(400, 140));
        PenPanel()->rotateUp();
        EXPECT_EQ(inToolbar(102).text(), L"1");
        EXPECT_EQ(GetActiveView(), &view) << "it turns while it is drawn";
        // Turns back to 0 degrees, since the pixels checked below are those of an upright ellipse.
        PenPanel()->rotateDown();
        const auto outline = screen().pixels(PixelForm::Rgb);
        holdModifiers(ShiftKey);
        EXPECT_TRUE(screen().pixels(PixelForm::Rgb) != outline) << "it gets round before the mouse moves";
        holdModifiers(0);
        release(at(400, 140));
        EXPECT_TRUE(isPainted(350, 120));
        // The ellipse has its middle at (350, 120) and radii of 50 and 20. For this pixel 0.92² +
        // 0.8² is about 1.49, more than 1, so it lies outside.
        EXPECT_FALSE(isPainted(304, 104));

        holdModifiers(ShiftKey);
        drag(at(400, 200), at(500, 220), ShiftKey);
        holdModifiers(0);
        // Shift makes the drag of 100 by 20 a circle around (450, 250) with radius 50, which holds
        // this pixel. Without it the ellipse would end at y = 220.
        EXPECT_TRUE(isPainted(450, 290)) << "it is round";

        // A click leaves the shape open; Escape ends it.
        click(at(300, 300));
        EXPECT_EQ(GetActiveView(), &view);
        key(KeyChar::Escape);
        EXPECT_EQ(GetActiveView(), nullptr);
        EXPECT_EQ(Views().pseudoCursor(), nullptr);
        PenPanel()->reset(true);  // the next run starts with what this one ends with
    });
}

// A shape and a polyline wait for the next click, while their document closes.
TEST_F(PenTool, WhatIsHalfDrawnGoesWithItsDocument) {
    runProgram([&] {
        const auto staying = ::Testing::openRoom();
        VumoView& other = *app.frontDocumentView();
        ChooseTool(ToolMode::Pen);
        for (const int type : {PenRectangle, PenPolyline}) {
            SetPenType(PenPanel()->settings, type);
            auto room = ::Testing::openRoom();
            const Point where = ::Testing::onWorkspace(*app.frontDocumentView(), 300, 300);
            click(where);
            ASSERT_EQ(GetActiveView(), app.frontDocumentView());
            room->setModified(false);  // else it asks
            room->close();
            // Lets go of the test's own reference too, so that it doesn't keep the closed
            // document.
            room = nullptr;
            EXPECT_EQ(GetActiveView(), nullptr);
            EXPECT_EQ(Views().pseudoCursor(), nullptr);
            const auto at = [&](int x, int y) { return ::Testing::onWorkspace(other, x, y); };
            // Moving, turning and drawing in the other document would touch anything left over
            // from the closed one.
            moveTo(at(200, 200));
            PenPanel()->rotateUp();
            drag(at(100, 100), at(200, 140));
            key(KeyChar::Return);
            TileHandle tile;
            // Both kinds of mark begin at (100, 100), so one pixel serves for both types.
            EXPECT_LT(staying->compositeColourPixel(100, 100, tile)->green, 200) << type;
        }
        click(::Testing::onWorkspace(other, 300, 300));  // the program ends with this one
        EXPECT_EQ(GetActiveView(), &other);
        PenPanel()->reset(true);
    });
}

// Runs CSetPen against a style, with an object of its own instead of the panel's.
class PenStyle : public PenTool, protected TestStyle {
protected:
    CSetPen pen;
};

TEST_F(PenStyle, KeepsWhatItsKindOfMarkHasUseFor) {
    // From here on load and save take their path for styles, which leaves out what the type
    // doesn't use.
    GlobalSettingsStore() = SettingsStore(style);
    pen.shape.angle = Zuv::Angle::fromDegrees(-30);
    SetPenType(pen, PenEllipse);
    pen.save();
    EXPECT_FALSE(style->hasKey(L"Pen\\ConstraintType"));
    // Reset between save and load, so that the values checked can only come from the style.
    pen.reset();
    pen.load();
    EXPECT_EQ(pen.type(), PenEllipse);
    EXPECT_NEAR(pen.shape.angle.degrees(), -30, 1e-6);

    pen.reset();
    SetPenConstraintType(pen, 2);
    // Stored with length 1, hence {0, 1, 0} below.
    SetPenConstraintAxis(pen, {0, 3, 0});
    pen.save();
    EXPECT_EQ(pen.getInt(L"ConstraintType", -1), 2);
    pen.reset();
    pen.load();
    EXPECT_EQ(pen.type(), PenPolyline);
    EXPECT_EQ(pen.pen.constraintType, Constraint::Axis);
    EXPECT_EQ(pen.pen.constraintAxis, (Zuv::Vector<3>{0, 1, 0}));
}

// The thickness is limited and reaches the shape as well. The unknown type and the axis without
// length are ignored, so the values from reset remain.
TEST_F(PenStyle, BrokenOneLoadsWithinTheLimits) {
    GlobalSettingsStore() = SettingsStore(style);
    pen.putInt(L"Thickness", 5000);
    pen.putInt(L"Type", 77);
    pen.putInt(L"ConstraintType", 2);
    pen.putVector(L"ConstraintAxis", {0, 0, 0});
    pen.load();
    EXPECT_EQ(pen.pen.thickness, 100);
    EXPECT_EQ(pen.shape.thickness, 100);
    EXPECT_EQ(pen.type(), PenPolyline);
    EXPECT_EQ(pen.pen.constraintAxis, (Zuv::Vector<3>{0, 0, 1}));
}

}  // namespace
