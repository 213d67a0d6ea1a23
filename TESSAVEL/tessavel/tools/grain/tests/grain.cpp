/*
 * Drops a picture file on the list of grains in a running program, and follows it from the panel's
 * settings to the grain tool that strokes are given. The panel, the list and the thumb share one
 * GrainSettings record, so each step of the mouse is checked there. Whether strokes would notice
 * is checked by comparing the handle of the present tool with the one before it.
 */
#include <gtest/gtest.h>

#include "platform/context.h"
#include "platform/imagefile.h"
#include "platform/program.h"
#include "platform/testing/driver.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/grain/setgrain.h"
#include "tessavel/tools/settingswindows.h"
#include "tvlmain/document/enginecontext.h"
#include "zuvcore/pathtext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class GrainPane : public testing::Test, protected ::Testing::Session {
protected:
    // The window around the pane has controls with the same numbers.
    static View paneControl(int id) {
        // Looks just two levels down and takes the first match, so the panes must be direct
        // subviews of the content view. An empty View means there is none.
        for (const View pane : TheApp().lasting<GrainFade>().window().contentView().subviews())
            for (const View view : pane.subviews())
                if (view.controlId().id == id) return view;
        return {};
    }
};

TEST_F(GrainPane, DroppedPictureBecomesTheGrainAndItsBeginningCanBeDragged) {
    const std::filesystem::path file = std::filesystem::temp_directory_path() / "grain.png";
    runProgram([&] {
        BitmapContext picture(40, 20, PixelForm::Rgbx);
        picture.setFillColour(Colour(1, 1, 1));
        picture.fillRect({0, 0, 20, 20});
        ASSERT_EQ(ImageExporter("PNGf"_code, file).write(picture.image()), NoError);

        EnableGrain(true);
        SetGrain& panel = *GrainPanel();
        ASSERT_EQ(panel.settings.grain.type, GrainSettings::Noise);
        const auto noise = GetCurrentGrainTool();
        ASSERT_TRUE(noise);

        const View list = paneControl(2);
        dropFiles(View::convert({5, 5}, list, {}), {file});
        EXPECT_EQ(panel.settings.grain.type, GrainSettings::Raster);
        EXPECT_EQ(panel.settings.grain.filename, Zuv::TextFromPath(file));
        const auto raster = GetCurrentGrainTool();
        ASSERT_TRUE(raster);
        EXPECT_NE(raster, noise);

        const View thumb = paneControl(1);
        const Rect bounds = thumb.bounds();
        drag(View::convert({bounds.width / 4, bounds.height / 4}, thumb, {}),
             View::convert({bounds.width / 2, bounds.height / 2}, thumb, {}));
        // The mouse ends at half the thumb's width and height, which is 20, 10 in a picture of 40
        // by 20. The way it was dragged, a quarter of each, would give 10, 5.
        EXPECT_NEAR(panel.settings.grain.hookX, 20, 0.5);
        EXPECT_NEAR(panel.settings.grain.hookY, 10, 0.5);
        EXPECT_NE(GetCurrentGrainTool(), raster) << "the next stroke must know";
        // The same file again counts as a new choice, so the beginning that was dragged to 20 goes
        // back to 0.
        dropFiles(View::convert({5, 5}, list, {}), {file});
        EXPECT_EQ(panel.settings.grain.hookX, 0);

        ToggleGrain();
        EXPECT_FALSE(GetCurrentGrainTool());
    });
    std::filesystem::remove(file);
}

}  // namespace
