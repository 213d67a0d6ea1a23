/*
 * Works the brush tool through its windows with simulated mouse and keys, inside a running
 * program, then checks the panel's record, the current applicator and what the controls show. The
 * fixture finds controls by number among those visible in the toolbar or the settings window.
 * Settings outlast a run, so the tests that drop an image reset them at their end.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "platform/imagefile.h"
#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/dynamics/brushdynamics.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tvlmain/document/enginecontext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class BrushTool : public testing::Test, protected ::Testing::Session {
protected:
    // With that number, in the panel of the tool in use.
    static Control control(Window window, int id) {
        // Looks two levels down, at the views within each pane. Hidden ones are passed over, so an
        // empty Control also tells that a control isn't shown, which the tests rely on.
        for (const View pane : window.contentView().subviews())
            for (const View view : pane.subviews())
                if (view.isVisible() && view.controlId().id == id) return Control(view);
        return {};
    }
    static Control inToolbar(int id) { return control(TheApp().lasting<CToolbarContainer>().window(), id); }
    static Control inSettings(int id) { return control(TheApp().lasting<AdvancedSettings>().window(), id); }

    // Replaces the whole text and commits it with Return. A failed assertion here leaves this
    // function alone, not the test that called it.
    static void enter(Control field, const std::wstring& text) {
        ASSERT_TRUE(field);
        click(field, 2);
        key('a', CommandKey);
        type(text);
        key(KeyChar::Return);
    }
    static void dropPicture(int width, int height) {  // a black one, on the toolbar
        const std::filesystem::path picture = std::filesystem::temp_directory_path() / "dropped.png";
        ImageExporter(exportFormats()[0].code, picture)
            .write(Image::owning(std::vector<std::uint8_t>(std::size_t(4) * width * height),
                                 {.width = width, .height = height}));
        // The file is deleted right after the drop, so the image has to be read while dropFiles
        // runs.
        dropFiles(middleOf(inToolbar(303)), {picture});
        std::filesystem::remove(picture);
    }
    static BrushSettings& brush() { return BrushPanel()->settings.brush; }
};

TEST_F(BrushTool, ToolbarSetsSizeAndKindOfTheNextStroke) {
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        // Kept to show that a new size makes a new applicator.
        const auto first = GetCurrentApplicator();
        // With a percent sign the entry sets the share of the document's width, from which the
        // pixels follow; a plain number, as below, sets the pixels and clears the share.
        enter(inToolbar(301), L"25%");
        EXPECT_EQ(brush().sizeDocPercent, 25);
        EXPECT_EQ(brush().size, std::lround(room->width() / 4.0));
        EXPECT_NE(GetCurrentApplicator(), first);
        enter(inToolbar(301), L"30");
        EXPECT_EQ(brush().sizeDocPercent, 0);
        EXPECT_EQ(brush().size, 30);

        click(inToolbar(21));
        EXPECT_EQ(brush().type, RectangularBrush);
        click(inToolbar(10));
        EXPECT_EQ(brush().type, RectangularBrush3d);
        // A mark that lies on surfaces has a size in the model, so the field for pixels gives way
        // to another.
        EXPECT_FALSE(inToolbar(301));
        ProjectionParams camera = room->camera;
        camera.lengthUnit = Zuv::Metre;
        room->setProjectionParams(camera);
        enter(inToolbar(304), L"0.5");
        // Entered in metres, kept in millimetres.
        EXPECT_DOUBLE_EQ(brush().modelSize, 500);
        click(inToolbar(23));
        EXPECT_EQ(brush().type, BristleBrush);
        EXPECT_FALSE(inToolbar(10)) << "bristles don't lie on surfaces";
        EXPECT_TRUE(inToolbar(501));
    });
}

TEST_F(BrushTool, TakesAnImageThatIsDroppedOnItsToolbar) {
    runProgram([&] {
        dropPicture(6, 2);
        EXPECT_EQ(brush().type, ImageBrush);
        ASSERT_TRUE(brush().image);
        // The hook starts in the middle of the image, 6 / 2.
        EXPECT_EQ(brush().hookX, 3);
        BrushPanel()->reset(true);  // the next run starts with what this one ends with
    });
}

TEST_F(BrushTool, HandlesOfTheThumbnailTurnAndStretchTheMark) {
    runProgram([&] {
        const Control thumb = inToolbar(3);
        const Point middle = middleOf(thumb);
        // The same 0.8 of half the view at which drawHandles puts the edge of a round mark.
        const double edge = 0.8 * thumb.bounds().width / 2;
        moveTo(middle);
        thumb.draw();  // the handles are where the user sees them
        // The offset (10, 10) lies at 45 degrees, a whole number of the 5-degree steps, so
        // rounding leaves it exact.
        drag({middle.x + edge, middle.y}, {middle.x + 10, middle.y + 10});
        EXPECT_NEAR(brush().angle.degrees(), 45, 1e-6);
        EXPECT_EQ(inToolbar(303).text(), L"45");

        brush().angle = {};
        BrushPanel()->apply();
        moveTo({middle.x + 2, middle.y});
        thumb.draw();
        drag({middle.x, middle.y + edge}, {middle.x, middle.y + edge / 2});
        // Half the distance gives half the aspect; the tolerance lets the result be one tenth off.
        EXPECT_NEAR(brush().aspect, 0.5, 0.11);

        // An image's edge lies where its height has it.
        dropPicture(80, 20);
        moveTo({middle.x + 2, middle.y});
        thumb.draw();
        // The picture is fitted by its diagonal, with 2 points left free on either side, so half
        // its height is that half-diagonal times 20 / 82.5. In a view 104 wide that is 50 * 0.243,
        // about 12.
        const double below = (thumb.bounds().width - 4) / 2 * 20 / std::hypot(80, 20);
        // A press on the handle without a drag must leave the aspect alone.
        click({middle.x, middle.y + below});
        EXPECT_EQ(brush().rasterAspect, 1);
        // An image is stretched in proportion to where it was pressed, so twice the distance
        // doubles the aspect.
        drag({middle.x, middle.y + below}, {middle.x, middle.y + 2 * below});
        EXPECT_NEAR(brush().rasterAspect, 2, 0.3);
        BrushPanel()->reset(true);
    });
}

TEST_F(BrushTool, ADirectionIsPickedByClickAndByDrag) {
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        VumoView& view = *app.frontDocumentView();
        ShowAdvancedSettings();
        brush().constraintType = 1;
        BrushPanel()->apply();
        const auto at = [&](double x, double y) {
            return ::Testing::onWorkspace(view, x * room->width(), y * room->height());
        };
        const Point wall = at(0.25, 0.25);

        TheApp().lasting<AdvancedSettings>().hide();  // it lies over the picture
        ASSERT_TRUE(BrushPanel()->beginPick("BrCo"_code));
        click(wall);
        const Zuv::Plane plane = room->surfacePlaneAt(room->width() / 4, room->height() / 4);
        const Zuv::Vector<3> normal = plane.normal(), axis = brush().constraintAxis;
        // A click takes the direction square to the surface, here opposite to the plane's normal,
        // hence -1.
        EXPECT_NEAR(axis.x * normal.x + axis.y * normal.y + axis.z * normal.z, -1, 1e-3);

        BrushPanel()->beginPick("BrCo"_code);
        // A drag takes the direction along the surface, square to the normal, hence a product of
        // 0.
        drag(wall, {wall.x + 60, wall.y});
        const Zuv::Vector<3> along = brush().constraintAxis;
        EXPECT_NEAR(along.length(), 1, 1e-9);
        EXPECT_NEAR(along.x * normal.x + along.y * normal.y + along.z * normal.z, 0, 1e-2) << "on the wall";

        // Giving up a pick with Escape has to bring back the fields, the former axis and this
        // outline.
        const auto outline = GetPseudoCursor();
        BrushPanel()->beginPick("BrCo"_code);
        EXPECT_FALSE(inToolbar(301).isEnabled());
        key(KeyChar::Escape);
        EXPECT_TRUE(inToolbar(301).isEnabled());
        EXPECT_EQ(brush().constraintAxis, along);
        EXPECT_EQ(GetPseudoCursor(), outline);

        // Stepping the size during a pick must not be undone by Escape: the outline that returns
        // has to be that of the new size.
        BrushPanel()->beginPick("BrCo"_code);
        BrushPanel()->sizeUp();
        key(KeyChar::Escape);
        EXPECT_NE(GetPseudoCursor(), outline) << "the brush is larger now";
    });
}

TEST_F(BrushTool, DynamicsWindowSetsTheToolInUse) {
    runProgram([&] {
        ShowBrushDynamics(true);
        const Window window = TheApp().lasting<CSetBrushDynamics>().window();
        const auto field = [&](int id) { return Control(window.findControl({program().signature, id})); };
        // Entering 0 must not switch the dynamics on, whereas the 5 entered further down does.
        enter(field(101), L"0");
        EXPECT_FALSE(brush().useDynamics);

        // Pressure that doesn't count shows no tick, and stays out when another one is ticked.
        brush().opacity = brush().soften = true;
        BrushPanel()->apply();
        for (const int id : {10, 11, 12}) EXPECT_EQ(field(id).value(), 0) << id;
        click(field(11));
        EXPECT_TRUE(brush().useDynamics);
        for (const int id : {10, 11, 12}) EXPECT_EQ(field(id).value(), id == 11) << id;
        ClearBrushDynamics();

        enter(field(101), L"5");
        EXPECT_EQ(brush().spreadPercent, 5);
        EXPECT_TRUE(brush().useDynamics);
        EXPECT_TRUE(inToolbar(9).value());

        // The field shows the amount without its sign. Entering 0 gives -1: the sign is kept and
        // the amount is at least 1.
        brush().fade = -300;
        brush().fadeType = 2;
        BrushPanel()->apply();
        EXPECT_EQ(field(8).text(), L"300");
        enter(field(8), L"0");
        EXPECT_EQ(brush().fade, -1);

        // The window follows the tool in use: for the fill, one field goes and another shows.
        ChooseTool(ToolMode::Fill);
        EXPECT_FALSE(field(101).isVisible());
        EXPECT_TRUE(field(2).isVisible());
    });
}

}  // namespace
