/*
 * Runs the program twice within one test, so that the second run has to find the colour, brush
 * size and tool as the first one left them.
 */
#include <gtest/gtest.h>

#include "tessavel/testing/session.h"
#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/toolbox.h"

namespace {

struct OneRun : Testing::Session {
    using Session::runProgram;
};

TEST(AfterARestart, ColourAndBrushAreAsTheyWere) {
    OneRun().runProgram([] {
        EXPECT_EQ(Toolbox().recolourColour, (RgbPixel{255, 0, 0}));
        SetRecolourColour({20, 120, 220});
        BrushPanel()->settings.increaseSize();
        // Picking a colour is a passing state. The next run starts with the brush behind it.
        ToggleColourPick();
    });
    OneRun().runProgram([] {
        EXPECT_EQ(Toolbox().recolourColour, (RgbPixel{20, 120, 220}));
        // One step up from the default of 40.
        EXPECT_EQ(BrushPanel()->settings.brush.size, 45);
        EXPECT_TRUE(BrushPanel()->settings.brush.spaced);
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Brush);
        // Later runs in this process find the defaults again.
        ResetAllTools();
        EXPECT_EQ(Toolbox().recolourColour, (RgbPixel{255, 0, 0}));
        EXPECT_EQ(BrushPanel()->settings.brush.size, 40);
    });
}

}  // namespace
