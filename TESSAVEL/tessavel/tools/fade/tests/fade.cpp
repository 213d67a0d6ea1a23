/*
 * Tests the fog panel from outside, with mouse and keys on an open document, and looks at the
 * settings and at painted pixels. Each test runs inside runProgram(), switches a family on with
 * ToggleFog() and starts a pick by its command code. Positions are given in pixels of the picture
 * and go through onWorkspace() to become places for the mouse. The first test covers a linear fade
 * from drag to paint to storage, the second the handles of the centred types.
 */
#include <gtest/gtest.h>

#include "platform/input.h"
#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/fade/setfade.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/document/enginecontext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class FadeTool : public testing::Test, protected ::Testing::Session {};

TEST_F(FadeTool, DragInThePictureSaysWherePaintFadesAndIsRemembered) {
    // Declared out here so that it can be compared after the run with what a fresh CSetFog loads.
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
        // The press sets the none end and the release the full end, so one drag lays down the
        // whole gradient.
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
        // Halfway along the gradient half of the paint arrives. The paint itself has next to no
        // green, as the last check shows, so a green of 200 should drop to about 100, give or take
        // 12.
        EXPECT_NEAR(greenAt((left + right) / 2), before / 2, 12);
        EXPECT_LT(greenAt(right + 2), 5);

        // What is broken off changes nothing.
        const PixelPoint none = panel.settings.fog.none2D;
        panel.beginPick("NnPk"_code);
        moveTo(at(right));
        // The same command again ends the pick, and the end that followed the mouse must return to
        // its old place.
        panel.beginPick("NnPk"_code);
        EXPECT_FALSE(panel.isPicking());
        EXPECT_EQ(panel.settings.fog.none2D, none);

        ToggleFog(0);
        EXPECT_FALSE(GetCurrentFogTool());
        panel.apply();
        EXPECT_FALSE(GetCurrentFogTool()) << "its switch is off";
    });
    // A new object starts from the defaults, so what it shows after load() can only come from the
    // store.
    CSetFog next;
    next.load();
    EXPECT_EQ(next.fog.fogType, FogSettings::FogImageGradient);
    EXPECT_EQ(next.fog.full2D, dragged);
}

TEST_F(FadeTool, ItsHandlesMoveAndSizeIt) {
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        const VumoView& view = *app.frontDocumentView();
        const auto at = [&](PixelPoint p) { return ::Testing::onWorkspace(view, p.x, p.y); };
        ToggleFog(1);
        SetFog& panel = *FogPanel();
        FogSettings& fog = panel.settings.fog;
        fog.twoD = FogSettings::FogImageLine;
        fog.full2D = {100, 100};
        fog.none2D = {200, 100};
        fog.range2D = 30;
        panel.apply();

        ASSERT_TRUE(panel.beginPick("Twek"_code));
        // This leaves the line running from (100, 200) to (200, 100), with (150, 150) as its
        // middle, which is where the next drag takes hold.
        drag(at({100, 100}), at({100, 200}));
        EXPECT_NEAR(fog.full2D.y, 200, 1);
        drag(at({150, 150}), at({180, 150}));  // the line itself
        // Both ends go 30 to the right, from 100 to 130 and from 200 to 230, and the range stays
        // as it was.
        EXPECT_NEAR(fog.full2D.x, 130, 1);
        EXPECT_NEAR(fog.none2D.x, 230, 1);
        EXPECT_EQ(fog.range2D, 30);
        drag(at({330, 60}), at({280, 150}));  // anything else
        // The line now runs from (130, 200) to (230, 100). The drag ends at (280, 150), 50 across
        // and 50 down from the near end and square to the line, so the range is the root of 5000,
        // about 70.7.
        EXPECT_NEAR(fog.range2D, 70.7, 2.5);
        const FogSettings before = fog;

        press(at(fog.none2D));
        moveTo(at({300, 300}));
        // Escape comes while the button is still down. It puts the end back and closes the
        // handles, and the release after it must do nothing.
        key(KeyChar::Escape);
        release(at({300, 300}));
        EXPECT_EQ(fog.none2D, before.none2D);
        EXPECT_FALSE(panel.isPicking());

        // In the scene, the middle lies on the surface that is there.
        fog.twoD = FogSettings::FogCentre;
        panel.apply();
        fog.centre = {};
        ASSERT_TRUE(panel.beginPick("Twek"_code));
        const auto corner = room->projection()->worldToPixel({});
        // Adding 0.5 before the cut to int rounds to the nearest pixel: 212.6 becomes 213.
        const PixelPoint middle{int(corner.x + 0.5), int(corner.y + 0.5)}, to{middle.x - 100, middle.y};
        drag(at(middle), at(to));
        // The expected place is worked out from the depth of the picture at the pixel where the
        // drag ended.
        const Zuv::Point<3> there = room->pixelToWorld(to.x, to.y, room->compositeDepthAt(to.x, to.y));
        EXPECT_LT(fog.centre.distance(there), 20);

        // They go with it, switched off or for the other kind.
        for (const int group : {1, 0}) {
            ASSERT_TRUE(panel.showsHandles());
            // Group 1 switches the fade itself off, group 0 goes over to the linear family. Either
            // way the handles must end, and a drag that would have changed the range must leave it
            // alone.
            ToggleFog(group);
            EXPECT_FALSE(panel.isPicking());
            const FogSettings now = fog;
            drag(at({330, 60}), at({280, 150}));
            EXPECT_EQ(fog.fogType, now.fogType);
            EXPECT_EQ(fog.range, now.range);
            ToggleFog(1, true);
            // Shows the handles again for the next round, and after the last one for the window
            // test below.
            panel.beginPick("Twek"_code);
        }
        // Nor do they stay when nothing shows any more that they are there.
        ShowGrainFade();
        ASSERT_TRUE(panel.showsHandles());
        const Bounds title = app.lasting<GrainFade>().window().bounds(WindowPart::TitleBar);
        // This spot near the right end of the title bar closes the window, and the handles must
        // end with it.
        click({title.right - 9.0, title.top + 9.0});
        EXPECT_FALSE(IsGrainFadeVisible());
        EXPECT_FALSE(panel.isPicking());
        room->setModified(false);
    });
}

}  // namespace
