#include <gtest/gtest.h>

#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/fade/setfade.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/document/enginecontext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class FadeTool : public testing::Test, protected ::Testing::Session {};

TEST_F(FadeTool, DragInThePictureSaysWherePaintFadesAndIsRemembered) {
    PixelPoint dragged;
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        VumoView& view = *app.frontDocumentView();
        ToggleFog(0, true);
        SetFog& panel = *FogPanel();
        panel.settings.fog.linearMode = FogSettings::FogImageGradient;
        panel.apply();

        const int y = room->height() / 4, left = room->width() / 8, right = room->width() / 3;
        const auto at = [&](int x) { return ::Testing::onWorkspace(view, x, y); };
        ASSERT_TRUE(panel.beginPick("NnPk"_code));
        ASSERT_TRUE(panel.isPicking(FogPart::None));
        drag(at(left), at(right));
        EXPECT_FALSE(panel.isPicking());
        EXPECT_NEAR(panel.settings.fog.none2D.x, left, 1);
        dragged = panel.settings.fog.full2D;
        EXPECT_NEAR(dragged.x, right, 1);

        TileHandle tile;
        const auto greenAt = [&](int x) { return int(room->compositeColourPixel(x, y, tile)->green); };
        const int before = greenAt(left);
        ChooseTool(ToolMode::Fill);
        click(at((left + right) / 2));
        EXPECT_EQ(greenAt(left - 2), before) << "no paint where the drag began";
        EXPECT_NEAR(greenAt((left + right) / 2), before / 2, 12);
        EXPECT_LT(greenAt(right + 2), 5);

        // What is broken off changes nothing.
        const PixelPoint none = panel.settings.fog.none2D;
        panel.beginPick("NnPk"_code);
        moveTo(at(right));
        panel.beginPick("NnPk"_code);
        EXPECT_FALSE(panel.isPicking());
        EXPECT_EQ(panel.settings.fog.none2D, none);

        ToggleFog(0);
        EXPECT_FALSE(GetCurrentFogTool());
        panel.apply();
        EXPECT_FALSE(GetCurrentFogTool()) << "its switch is off";
    });
    CSetFog next;
    next.load();
    EXPECT_EQ(next.fog.fogType, FogSettings::FogImageGradient);
    EXPECT_EQ(next.fog.full2D, dragged);
}

}  // namespace
