/*
 * Tests the fill tool by clicking in an open document and on its toolbar. One test checks which
 * pixels a locked fill reaches, the other that the check box changes both the shared flag and the
 * applicator.
 */
#include "tessavel/tools/fill/setfill.h"

#include <gtest/gtest.h>

#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tvlmain/document/enginecontext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class FillTool : public testing::Test, protected ::Testing::Session {
protected:
    // The one that shows in the toolbar of the tool in use.
    static Control floodBox() {
        // The boxes in both toolbars have the id 3, so the visible one is taken. An empty control
        // means none shows.
        for (const View pane : TheApp().lasting<CToolbarContainer>().window().contentView().subviews())
            for (const View view : pane.subviews())
                if (view.isVisible() && view.controlId().id == 3) return Control(view);
        return {};
    }
};

TEST_F(FillTool, FillsTheWallThatIsLockedAndNothingElse) {
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        VumoView& view = *app.frontDocumentView();
        TileHandle tile;
        const auto colourAt = [&](PixelPoint p) { return *room->compositeColourPixel(p.x, p.y, tile); };
        const int width = room->width(), height = room->height();
        const auto wall = PixelPoint{width / 4, height / 4}, floor = PixelPoint{width / 2, height - 3};
        const RgbaPixel before = colourAt(floor);

        key('g');
        key('1');
        // Makes sure that the keys chose the plane lock, on which the result below depends.
        ASSERT_EQ(Toolbox().lockMask, PlaneLock);
        click(::Testing::onWorkspace(view, wall.x, wall.y));
        EXPECT_EQ(colourAt(wall), (RgbaPixel{255, 0, 0, 255}));
        EXPECT_EQ(colourAt(floor), before);
    });
}

TEST_F(FillTool, BoxInItsToolbarDecidesWhatTheNextClickFills) {
    runProgram([&] {
        ChooseTool(ToolMode::Fill);
        // Kept to show that the click on the box installs another applicator, since the old one
        // was built with the old flag.
        const auto first = GetCurrentApplicator();
        const Control box = floodBox();
        ASSERT_TRUE(box);
        EXPECT_TRUE(box.value());
        click(box);
        EXPECT_FALSE(Toolbox().flood);
        EXPECT_NE(GetCurrentApplicator(), first) << "the next stroke must know";
    });
    // CSetFill has no value of its own; this reads the toolbox.
    EXPECT_FALSE(CSetFill().flood());
}

}  // namespace
