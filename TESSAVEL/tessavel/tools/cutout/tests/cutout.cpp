#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/floatingcutoutimp.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class CutoutTool : public testing::Test, protected ::Testing::Session {
protected:
    static void usePicture() {
        CutoutSettings settings;
        settings.fileName = textFromPath(std::filesystem::path(TEST_DATA) /
                                         "../../../../../samples/screenshots/tessavel.png");
        const CutoutSource source = LoadCutoutSource(settings, nullptr, false);
        CutoutPanel()->settings.installSource(settings.fileName, source, settings.sourceInfo);
        CutoutPanel()->apply();
    }
};

TEST_F(CutoutTool, APressOnTheFloorStandsThePictureThereAndUndoTakesItAway) {
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        VumoView& view = *app.frontDocumentView();
        ChooseTool(ToolMode::Cutout);
        usePicture();
        const PixelPoint floor{room->width() / 2, room->height() - 10};
        click(::Testing::onWorkspace(view, floor.x, floor.y));
        EXPECT_EQ(PlacedCutouts(*room)->cutoutCount(), 1);
        const PixelPoint above{floor.x, floor.y - 20};
        EXPECT_NE(room->compositeMaterialAt(above.x, above.y), room->baseMaterialAt(above.x, above.y));
        key(U'z', CommandKey);
        EXPECT_TRUE(PlacedCutouts(*room)->isEmpty());
    });
}

}  // namespace
