/*
 * Drives the export dialog as a user would, with clicks, typed numbers and menu choices, and
 * checks the files and sizes that come of it. Each test opens a picture or room inside the running
 * program and brings up the dialog from the menu bar or through ExportPicture. The fixture finds
 * the dialog's controls by number in the front sheet, so its helpers work only while that sheet is
 * open. Answers to a menu or a further question are arranged before the action that brings it up.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "platform/control.h"
#include "platform/imagefile.h"
#include "platform/preferences.h"
#include "platform/program.h"
#include "platform/testing/cursor.h"
#include "platform/testing/driver.h"
#include "tessavel/exportdialog/exportdialog.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/rastexpo/rasterexport.h"
#include "zuvcore/pathtext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class Exporting : public testing::Test, protected ::Testing::Session {
protected:
    // The numbers by which the dialog's controls are found, so they have to agree with the
    // dialog's own.
    static constexpr int ViewOnly = 2, Resize = 3, Width = 4, Height = 6, KeepProportions = 7;

    static Window sheet() { return Window::firstOfClass(WindowClass::Sheet); }
    static Control control(int id) { return Control(sheet().findControl({program().signature, id})); }
    static void enter(int field, const std::wstring& number) {
        // The double click selects the old number, so that typing replaces it; the Tab then leaves
        // the field and so ends the input.
        click(control(field), 2);
        type(number);
        key(KeyChar::Tab);
    }
    static std::wstring size() { return control(Width).text() + L"x" + control(Height).text(); }
    static void choose(const std::wstring& format) {
        for (const View& view : sheet().contentView().subviews())
            if (Control(view).kind() == ControlKind::PopUpButton) {
                // Arranged before the click, because the click is what opens the menu in which the
                // choice has to be made.
                whenAsked([&] { EXPECT_TRUE(chooseFromOpenMenu(format)); });
                click(view);
            }
    }
};

}  // namespace

TEST_F(Exporting, TheSideThatWasTypedLeadsTheOther) {
    runProgram([&] {
        ::Testing::openPicture(1000, 333, [](int, int) { return RgbaPixel{0, 0, 0, 255}; });
        ASSERT_TRUE(chooseFromMenuBar("eXpo"_code));
        click(control(Resize));
        enter(Width, L"500");
        // 500 * 333 / 1000 is 166.5, which rounds up to 167.
        EXPECT_EQ(size(), L"500x167");
        // Were the height to lead now, 167 * 1000 / 333 would give a width of about 501.5 and the
        // 500 would be lost.
        click(control(Height));
        key(KeyChar::Tab);  // a look into the field changes nothing
        EXPECT_EQ(size(), L"500x167");
        click(control(Width), 2);
        type(L"250");
        const Bounds content = sheet().bounds(WindowPart::Content);
        // Leaves the width by a click instead of the Tab. The height still has to follow: 250 *
        // 0.333 is 83.25, so 83.
        click(Point{content.left + 300.0, content.top + 304.0});  // the file's name
        EXPECT_EQ(size(), L"250x83");

        click(control(KeepProportions));
        enter(Height, L"333");
        EXPECT_EQ(size(), L"250x333");
        // The height was typed last, so it leads when the proportions are kept again: 333 brings
        // back the width of 1000.
        click(control(KeepProportions));
        EXPECT_EQ(size(), L"1000x333");
        EXPECT_TRUE(answer(2));
    });
}

TEST_F(Exporting, TheViewAloneIsAsLargeAsTheDialogSays) {
    const auto file = std::filesystem::path(std::getenv("HOME")) / "view.png";
    runProgram([&] {
        ::Testing::openPicture(1000, 333, [](int, int) { return RgbaPixel{0, 0, 0, 255}; });
        // Zoomed in this far, the window shows only a part of the picture, so the size of the view
        // differs from 1000x333 and the test can tell the two apart.
        for (int i = 0; i < 4; ++i) EXPECT_TRUE(chooseFromMenuBar("zOin"_code));
        ASSERT_TRUE(chooseFromMenuBar("eXpo"_code));
        choose(fileKind(L".png"));
        click(control(ViewOnly));
        // Read before the answer, since the fields go away with the dialog.
        const std::wstring shown = size();
        EXPECT_NE(shown, L"1000x333");
        EXPECT_TRUE(answer({file}));
        ImageFile written;
        ASSERT_EQ(readImageFile(file, written), NoError);
        EXPECT_EQ(std::to_wstring(written.image.width()) + L"x" + std::to_wstring(written.image.height()),
                  shown);
    });
}

TEST_F(Exporting, ADepthImageDoesNotTakeTheDocumentsOwnFile) {
    namespace fs = std::filesystem;
    runProgram([&] {
        for (const std::string extension : {".vmx", ".vmp"}) {
            const fs::path folder = fs::path(std::getenv("HOME")) / ("own" + extension),
                           own = folder / ("room" + extension);
            fs::create_directories(folder);
            const bool isPanorama = extension == ".vmp";
            const auto document =
                ::Testing::openRoom({isPanorama ? CameraKind::CubeMap : CameraKind::Perspective, 64, 48});
            ASSERT_EQ(DoDocumentOperation(document->paintingState, DocumentOperation::SaveAs, own), 0);
            preferences().remove(L"FileDialog DExp");  // so that the dialog shows the document's folder
            // Taken after the document is saved, so that any later writing to its file would show
            // as another time.
            const auto saved = fs::last_write_time(own);
            ASSERT_TRUE(chooseFromMenuBar("eXpo"_code));
            choose(L"Depth image");
            // Accepts the name that the dialog proposes. It differs from the document's, so no
            // question may follow.
            EXPECT_TRUE(answer(1));
            settle();
            EXPECT_FALSE(isAsking());
            EXPECT_TRUE(fs::exists(folder / ("room depth image" + extension)));
            EXPECT_EQ(fs::last_write_time(own), saved);

            ASSERT_TRUE(chooseFromMenuBar("eXpo"_code));
            int refusals = 0;
            // Counts the refusals that were answered. The dialog stays open after one, which is
            // why it still takes another answer below.
            whenAsked([&] { refusals += answer(1); });
            ASSERT_TRUE(answer({own}));
            EXPECT_EQ(refusals, 1);
            EXPECT_TRUE(answer(2));
        }
    });
}

// They have holes, which would be white.
TEST_F(Exporting, TexturesDoNotTakeTheFormatOfPictures) {
    runProgram([&] {
        const auto document = ::Testing::openRoom();
        ASSERT_TRUE(chooseFromMenuBar("eXpo"_code));
        // This choice is made in a dialog that is then left, and must not carry over to the
        // texture below, whose file name gets .png.
        choose(fileKind(L".bmp"));
        EXPECT_TRUE(answer(2));
        const auto file = std::filesystem::path(std::getenv("HOME")) / "mirror";
        whenAsked([&] { EXPECT_TRUE(answer({file})); });
        const std::wstring written = ExportPicture([&](RasterExport& exporter) {
            return exporter.exportImage(document->compositeColour, *document);
        });
        EXPECT_EQ(written, Zuv::TextFromPath(file) + L".png");
    });
}

TEST_F(Exporting, AsksForTheQualityWithoutAWaitCursor) {
    runProgram([&] {
        ::Testing::openRoom();
        ASSERT_TRUE(chooseFromMenuBar("eXpo"_code));
        choose(fileKind(L".jpg"));
        std::string cursor;
        whenAsked([&] {
            // The cursor has to be read while the question is up. If the question never comes, the
            // string stays empty and the first check below fails.
            cursor = shownCursor();
            EXPECT_TRUE(answer(2));
        });
        EXPECT_TRUE(answer({std::filesystem::path(std::getenv("HOME")) / "room.jpg"}));
        EXPECT_FALSE(cursor.empty());  // it was asked
        EXPECT_NE(cursor, "wait");
    });
}
