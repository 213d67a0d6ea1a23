#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/companions.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/documentoperation.h"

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
    // Other tools have controls with the same numbers.
    static View shownControl(View in, int id) {
        if (!in.isVisible()) return {};
        if (in.controlId().id == id) return in;
        for (const View view : in.subviews())
            if (const View found = shownControl(view, id); found.exists()) return found;
        return {};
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

TEST_F(CutoutTool, TypedTextStandsInThePictureAndIsThereAgainAfterSaving) {
    const std::filesystem::path file = std::filesystem::temp_directory_path() / "textcutout.vmx";
    runProgram([&] {
        auto room = ::Testing::openRoom();
        ChooseTool(ToolMode::Cutout);
        SetCutoutKind(true);
        CSetCutout& settings = CutoutPanel()->settings;
        click(shownControl(TheApp().lasting<CToolbarContainer>().window().contentView(), 101));
        type(L"Grüße");
        key(KeyChar::Return);
        type(L"aus \u0141\u00f3d\u017a ♔");
        const PixelPoint floor{room->width() / 2, room->height() / 2};
        click(::Testing::onWorkspace(*app.frontDocumentView(), floor.x, floor.y));
        EXPECT_EQ(settings.textSettings.text, L"Grüße\naus Łódź ♔");
        ASSERT_EQ(PlacedCutouts(*room)->cutoutCount(), 1);

        ASSERT_EQ(DoDocumentOperation(room->paintingState, DocumentOperation::SaveAs, file), 0);
        room->close();
        SetCutoutKind(false);
        ASSERT_TRUE(app.openDocumentFile(file));
        const CFloatingCutoutImp& placed = *PlacedCutouts(*app.documents()[0]);
        ASSERT_EQ(placed.cutoutCount(), 1);
        EXPECT_FALSE(settings.isText) << "the tool is as it was left";
    });
    std::filesystem::remove(file);
}

}  // namespace
