/*
 * Plays a user at the cutout tool, with clicks, typing, drags and dropped files, and checks both
 * the tool's settings and the cutouts that reach the document. The steps run inside runProgram,
 * where the panel, the toolbars and an open picture can be used. Values set from code take effect
 * with CutoutPanel()->apply(), while typed text, drops and presses in the preview must do so by
 * themselves, and several tests check just that. Placing is judged by the number of cutouts in the
 * document, and by pixels where the number alone would prove too little.
 */
#include <gtest/gtest.h>

#include "platform/safefile.h"
#include "platform/testing/soon.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/testing/shownview.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolbarcontainer2.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/enginecontext.h"
#include "zuvcore/pathtext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// Inherits the session as a protected base, so the tests reach its members without a prefix, while
// the outside can't.
class CutoutTool : public testing::Test, protected ::Testing::Session {
protected:
    static std::filesystem::path picture() {
        return std::filesystem::path(TEST_DATA) / "../../../../../samples/screenshots/tessavel.png";
    }
    // Takes the way of a chosen file without its dialog: load the source, hand it to the settings
    // under its file name, then apply. It needs the panel, so call it inside runProgram.
    static void usePicture() {
        CutoutSettings settings;
        settings.fileName = Zuv::TextFromPath(picture());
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
        // In pixels of the picture: half across and ten above its lower edge. onWorkspace turns
        // this into the place on the screen that is clicked.
        const PixelPoint floor{room->width() / 2, room->height() - 10};
        click(::Testing::onWorkspace(view, floor.x, floor.y));
        EXPECT_EQ(PlacedCutouts(*room)->cutoutCount(), 1);
        // Twenty pixels higher the composite must differ from the base picture, which shows that
        // the cutout was drawn there and not merely counted.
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
        const Window toolbar = TheApp().lasting<CToolbarContainer>().window();
        // The font sheet must belong to the toolbar's window. Escape then closes it, so that the
        // field can take the typing.
        click(named(L"Font"));
        EXPECT_EQ(Window::firstOfClass(WindowClass::Sheet).sheetParent(), toolbar) << "without its settings";
        key(KeyChar::Escape);
        click(::Testing::shownControl(toolbar.contentView(), 101));
        type(L"Grüße");
        // Return starts a second line in this field and doesn't end the input; the text expected
        // below has a line break here.
        key(KeyChar::Return);
        type(L"aus \u0141\u00f3d\u017a ♔");
        const PixelPoint floor{room->width() / 2, room->height() / 2};
        // No apply before this click: the press itself has to fetch the text from the field before
        // it places anything.
        click(::Testing::onWorkspace(*app.frontDocumentView(), floor.x, floor.y));
        EXPECT_EQ(settings.textSettings.text, L"Grüße\naus Łódź ♔");
        ASSERT_EQ(PlacedCutouts(*room)->cutoutCount(), 1);

        ASSERT_EQ(DoDocumentOperation(room->paintingState, DocumentOperation::SaveAs, file), 0);
        room->close();
        // The tool is changed after saving, in text and in kind. If opening the file wrote the
        // placed text's settings into the tool, the checks below would see it.
        settings.setText(L"Next");
        SetCutoutKind(false);
        ASSERT_TRUE(app.openDocumentFile(file));
        const CFloatingCutoutImp& placed = *PlacedCutouts(*app.documents()[0]);
        ASSERT_EQ(placed.cutoutCount(), 1);
        EXPECT_FALSE(settings.isText) << "the tool is as it was left";
        EXPECT_EQ(settings.textSettings.text, L"Next");
    });
    // A failed ASSERT above leaves only the lambda, so the file is removed in that case too.
    std::filesystem::remove(file);
}

TEST_F(CutoutTool, TypingATextGoesOnWhileTheMouseShowsItInThePicture) {
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        ChooseTool(ToolMode::Cutout);
        SetCutoutKind(true);
        const View field =
            ::Testing::shownControl(TheApp().lasting<CToolbarContainer>().window().contentView(), 101);
        // The tests below use another x each time, so that each call really moves the mouse.
        const auto above = [&](int x) {
            return ::Testing::onWorkspace(*app.frontDocumentView(), x, room->height() / 2);
        };
        CutoutSettings& settings = CutoutPanel()->settings.textSettings;
        // Starts from an empty text, since the checks compare the whole text and an earlier one
        // would stay in front of the letters.
        CutoutPanel()->settings.setText({});
        CutoutPanel()->apply();
        click(field);
        type(L"Te");
        moveTo(above(100));
        EXPECT_EQ(settings.text, L"Te") << "as its outline shows it";
        // This letter comes after the mouse was over the picture. It must still go into the field,
        // and not be taken for a key that changes the tool.
        type(L"a");
        EXPECT_TRUE(Toolbox().toolMode == ToolMode::Cutout && IsTextCutout());
        moveTo(above(120));
        EXPECT_EQ(settings.text, L"Tea");
        type(L"m");
        click(above(200));
        EXPECT_EQ(settings.text, L"Team");
        EXPECT_EQ(PlacedCutouts(*room)->cutoutCount(), 1);
        // Only the placing click ends the typing: the keyboard then belongs to the document's
        // window.
        EXPECT_EQ(Window::userFocus(), app.frontDocumentView()->window());
    });
}

TEST_F(CutoutTool, TakesADroppedPictureInPlaceOfTheText) {
    const std::filesystem::path damaged = std::filesystem::temp_directory_path() / "damagedcutout.psd";
    // These four bytes are the signature of a Photoshop file. It is recognised by them, but
    // nothing follows that could be read.
    ASSERT_EQ(replaceFile(damaged, "8BPS"), NoError);
    runProgram([&] {
        ChooseTool(ToolMode::Cutout);
        SetCutoutKind(true);
        CSetCutout& settings = CutoutPanel()->settings;
        const View colours = TheApp().lasting<CToolbarContainer2>().window().contentView();
        // Control 204 of the second toolbar tells which kind the tool shows: disabled for a text,
        // enabled for a picture.
        const auto keepsColours = [&] { return ::Testing::shownControl(colours, 204).isEnabled(); };
        EXPECT_FALSE(keepsColours());
        settings.setText(L"Text");
        const CutoutSettings before = settings.textSettings;
        const View toolbar = TheApp().lasting<CToolbarContainer>().window().contentView();
        const Point textField = View::convert({40, 10}, ::Testing::shownControl(toolbar, 101), {});
        int alerts = 0;
        {
            // The drop doesn't return before its alert is answered, so a timer presses button 1
            // meanwhile. The block ends the timer before the second drop, and the sum shows that
            // there was exactly one alert.
            Timer user([&] { alerts += answer(1); });
            user.fireEvery(0.01);
            dropFiles(textField, {damaged});
            settle();
        }
        EXPECT_EQ(alerts, 1);
        EXPECT_TRUE(IsTextCutout());
        // After the failed drop the tool must still be whole: applying it again leaves the kind
        // and the controls as they were.
        CutoutPanel()->apply();
        EXPECT_FALSE(keepsColours()) << "a text has no colours of its own that could show through";

        dropFiles(textField, {picture()});
        EXPECT_FALSE(IsTextCutout());
        EXPECT_TRUE(keepsColours());
        EXPECT_EQ(settings.imageSettings.fileName, Zuv::TextFromPath(picture()));
        EXPECT_EQ(settings.textSettings.hookPoint, before.hookPoint);
        EXPECT_EQ(settings.imageSettings.hookType, int(HookType::Bottom));

        // A press near one line of the cross moves it in one direction; a click puts the cross there.
        const View thumb = ::Testing::shownControl(::Testing::shownControl(toolbar, 310).parent(), 3);
        const Zuv::Point<3> hook = settings.imageSettings.hookPoint;
        // The cross stands at the bottom, so (16, 3) is near its upright line and far from the
        // level one. Of the way to (9, 12) only the 7 to the left count; the 9 downwards are
        // dropped.
        drag(View::convert({16, 3}, thumb, {}), View::convert({9, 12}, thumb, {}));
        EXPECT_LT(settings.imageSettings.hookPoint.x, hook.x);
        EXPECT_EQ(settings.imageSettings.hookPoint.y, hook.y);
        // A point chosen by hand is none of the named places, so the type goes from Bottom to 0.
        EXPECT_EQ(settings.imageSettings.hookType, 0);
        click(View::convert({16, 16}, thumb, {}));
        EXPECT_NEAR(settings.imageSettings.hookPoint.y, settings.imageSource.image->height() / 2.0, 1);
        // The current applicator is what the next press would place. It has to hold the new hook
        // although the test didn't call apply.
        const auto* placing = dynamic_cast<const Cutout*>(GetCurrentApplicator().get());
        ASSERT_TRUE(placing);
        EXPECT_EQ(placing->settings().hookPoint, settings.imageSettings.hookPoint) << "at once";
    });
    std::filesystem::remove(damaged);
}

// A site plan in millimetres, with the coordinates of the land survey.
TEST_F(CutoutTool, ModelsCanBeHeldByPointsFarAway) {
    runProgram([&] {
        ChooseTool(ToolMode::Cutout);
        // Both numbers are too large for a signed 32-bit integer, and a float would round them to
        // steps of 256 and 512. The exact comparison fails if a coordinate passes through either.
        const Zuv::Point<3> far{3456789012, 5412345678, 0};
        CutoutPanel()->settings.setHookPoint(far);
        EXPECT_EQ(CutoutPanel()->settings.current().hookPoint, far);
    });
}

// While one is placed, the windows are redrawn. Two pictures of a model at a time would be mixed up.
TEST_F(CutoutTool, ThePreviewOfAModelWaitsForTheEndOfOtherWork) {
    runProgram([&] {
        ChooseTool(ToolMode::Cutout);
        SetCutoutKind(true);
        CSetCutout& settings = CutoutPanel()->settings;
        settings.setText(L"L");
        // A thickness above 0 makes the text a model, which is the kind of preview that has to
        // wait.
        settings.setThickness(30);
        CutoutPanel()->apply();
        const View toolbar = TheApp().lasting<CToolbarContainer>().window().contentView();
        const View thumb = ::Testing::shownControl(::Testing::shownControl(toolbar, 310).parent(), 3);
        // Lets pending work finish, takes the screen and cuts out the preview's rectangle as plain
        // bytes, so that two states can be compared with ==.
        const auto shown = [&] {
            settle();
            const Image now = screen();
            const auto pixels = now.pixels(PixelForm::Rgb);
            const Rect room = thumb.bounds();
            const Point corner = View::convert({0, 0}, thumb, {});
            std::vector<std::uint8_t> part;
            for (int y = 0; y < int(room.height); ++y) {
                // Three bytes a pixel, rows without gaps: on a screen 1000 wide, with the corner
                // at (10, 5), row 2 begins at 3 * (7 * 1000 + 10) = 21030.
                const auto row = pixels.begin() + 3 * (int(corner.y + y) * now.width() + int(corner.x));
                part.insert(part.end(), row, row + 3 * int(room.width));
            }
            return part;
        };
        const auto before = shown();
        {
            // Counts as work under way until the block ends. The preview must stay as it is for
            // that long, even though apply asks for a new one.
            const ProgressLevel placing(1);
            // A mirrored L looks different from the one before; with a symmetrical letter the last
            // check could never succeed.
            settings.setReflected(&CutoutSettings::reflectX, true);
            CutoutPanel()->apply();
            EXPECT_TRUE(shown() == before);
        }
        // The new preview comes some time after the work has ended, so this asks repeatedly
        // instead of once.
        EXPECT_TRUE(soon([&] { return shown() != before; }));
        ResetAllTools();
    });
}

TEST_F(CutoutTool, IsThereAgainAfterARestart) {
    runProgram([&] {
        ResetAllTools();
        usePicture();
        CSetCutout& settings = CutoutPanel()->settings;
        settings.setScale(&CutoutSettings::hScale, 2);
        SetCutoutKind(true);
        settings.setText(L"Noch da");
        settings.setThickness(30);
    });
    // The first run has to end before the next begins, since its settings are read back from what
    // it stored.
    endSession();
    // Makes the protected runProgram callable from here, on a second session that shares no
    // objects with the first.
    struct NextRun : ::Testing::Session {
        using Session::runProgram;
    };
    NextRun().runProgram([&] {
        const CSetCutout& settings = CutoutPanel()->settings;
        EXPECT_TRUE(settings.isText);
        EXPECT_EQ(settings.textSettings.text, L"Noch da");
        // Not only the settings must return: the model of the text and the picture have to be
        // there again, ready to be placed.
        EXPECT_TRUE(settings.textSource.model);
        EXPECT_EQ(settings.imageSettings.vScale, 2) << "the scales are linked";
        EXPECT_TRUE(settings.imageSource.image);
        ResetAllTools();
    });
}

}  // namespace
