/*
 * Tests the painter mostly from outside: runProgram runs the program while clicks, keys and drops
 * work its controls, and the results are read from the panel's settings or the document's pixels.
 * The settings outlast a run, so tests that change the panel's settings end by resetting them. The
 * image dialog gets its input from a function set up before it opens, and loading broken settings
 * is tested on a settings object alone.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "platform/imagefile.h"
#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/painter/marksdialog.h"
#include "tessavel/tools/painter/setpainter.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/document/document.h"
#include "tvlmain/testing/teststyle.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class PainterTool : public testing::Test, protected ::Testing::Session {
protected:
    // With that number, among what the tool shows now.
    static Control visible(View within, int id) {
        // Searches depth first and leaves out hidden views with everything in them, so a control
        // in a hidden part isn't found. An empty control means that there is none.
        for (const View view : within.subviews()) {
            if (!view.isVisible()) continue;
            if (view.controlId().id == id) return Control(view);
            if (const Control found = visible(view, id)) return found;
        }
        return {};
    }
    static Control inToolbar(int id) {
        return visible(TheApp().lasting<CToolbarContainer>().window().contentView(), id);
    }
    static void enter(Control field, const std::wstring& text) {
        // A failed ASSERT leaves only this helper; the test that called it goes on.
        ASSERT_TRUE(field);
        // Everything in the field is selected, so the text replaces what was there, and Return
        // makes the field take it.
        click(field, 2);
        key('a', CommandKey);
        type(text);
        key(KeyChar::Return);
    }
    static PainterSettings& painter() { return PainterPanel()->settings.painter; }

    // Pixels that are no longer white.
    static int painted(VumoDocument& document) {
        // Only pixels with green below 128 count, so faint edges of a stroke don't.
        int count = 0;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) count += document.compositeColourAt(x, y).green < 128;
        return count;
    }
    static std::filesystem::path blackPicture(const char* name) {
        // 12 by 12 pixels of 4 bytes, all zero. The file stays in the temporary folder until the
        // test removes it.
        const std::filesystem::path file = std::filesystem::temp_directory_path() / name;
        ImageExporter(exportFormats()[0].code, file)
            .write(Image::owning(std::vector<std::uint8_t>(4 * 12 * 12), {.width = 12, .height = 12}));
        return file;
    }
};

TEST_F(PainterTool, PaintsLinesAsItsToolbarSays) {
    runProgram([&] {
        const auto picture = ::Testing::openPicture(300, 200, [](int, int) {
            return RgbaPixel{255, 255, 255, 255};
        });
        VumoView& view = *app.frontDocumentView();
        ChooseTool(ToolMode::Painter);
        // reset only sets the values; apply brings them to the controls and the applicator.
        PainterPanel()->reset(true);
        PainterPanel()->apply();
        SetRecolourColour({0, 0, 0});

        // The length goes from 50 to 52 and the end from 10 to 11. Stepping back takes 52 / 20 = 2
        // and the least step of 1, which leads exactly to 50 and 10.
        key(']');
        EXPECT_GT(painter().length, 50);
        EXPECT_GT(painter().end, 10);
        key('[');
        EXPECT_EQ(painter().length, 50);
        EXPECT_EQ(painter().end, 10);
        // The picture is 300 wide, so 10% makes 30 pixels.
        enter(inToolbar(101), L"10%");
        EXPECT_EQ(painter().length, 30);
        enter(inToolbar(11), L"90");
        EXPECT_EQ(painter().angle, 90);
        drag(::Testing::onWorkspace(view, 100, 100), ::Testing::onWorkspace(view, 200, 100));
        const int alongTheMouse = painted(*picture);
        // Wide bounds, as the exact pixels don't matter: the stroke must leave a real trace but
        // cover less than half of the 60,000 pixels.
        EXPECT_GT(alongTheMouse, 300);
        EXPECT_LT(alongTheMouse, 300 * 200 / 2);

        click(inToolbar(15));
        EXPECT_TRUE(painter().splatter);
        PainterPanel()->reset(true);  // the next run starts with what this one ends with
    });
}

TEST_F(PainterTool, ItsSettingsStayWhileItAsksForADirection) {
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        ChooseTool(ToolMode::Painter);
        // canPick refuses any other frame. beginPick would return true even then, so it is the
        // disabled controls below that show a pick is on.
        painter().markFrame = PainterSettings::FixedDirection;
        PainterPanel()->apply();
        for (const bool picks : {true, false}) {
            if (picks)
                ASSERT_TRUE(PainterPanel()->beginPick("PaPk"_code));
            else
                key(KeyChar::Escape);
            // 11 has a condition of its own, while the others rely on the one given to the panel's
            // controls. The second round checks that all come back after Escape.
            for (const int id : {101, 11, 15, 16}) EXPECT_EQ(inToolbar(id).isEnabled(), !picks) << id;
        }
        PainterPanel()->reset(true);
    });
}

TEST_F(PainterTool, LaysTheImagesThatAreDroppedAndFindsThemAgain) {
    const std::filesystem::path files[] = {blackPicture("first.png"), blackPicture("second.png")};
    runProgram([&] {
        ChooseTool(ToolMode::Painter);
        dropFiles(middleOf(inToolbar(11)), {files[0], files[1]});
        EXPECT_EQ(painter().shape, PainterSettings::Images);
        ASSERT_EQ(painter().multiMarks.size(), 2u);
        // The middle of a picture 12 wide.
        EXPECT_EQ(painter().multiMarks[0].hookX, 6);
        // Set directly, to make the marks differ. Entering 30 turns the first from 0 by 30, and
        // the second has to go from 20 to 50 with it.
        painter().multiMarks[1].angle = Zuv::Angle::fromDegrees(20);
        enter(inToolbar(11), L"30");
        EXPECT_NEAR(painter().multiMarks[1].angle.degrees(), 50, 1e-6) << "they turn together";

        // A mark without a file would end the list.
        painter().multiMarks.insert(painter().multiMarks.begin(), MultiMarkSettings());
        PainterPanel()->save();
        PainterPanel()->reset(true);
        PainterPanel()->load();
        // The tool is still chosen and the shape is Images, so this reads the pictures that
        // haven't been read yet.
        PainterPanel()->apply();
        ASSERT_EQ(painter().multiMarks.size(), 2u);
        EXPECT_TRUE(painter().multiMarks[1].image);
        EXPECT_NEAR(painter().multiMarks[1].angle.degrees(), 50, 1e-6);
        PainterPanel()->reset(false);
        EXPECT_EQ(painter().multiMarks.size(), 2u) << "what was collected stays";
        PainterPanel()->reset(true);
        EXPECT_TRUE(painter().multiMarks.empty());
    });
    // Not earlier, as the files are read a second time after loading.
    for (const auto& file : files) std::filesystem::remove(file);
}

TEST_F(PainterTool, ImagesAreSetUpEachByItself) {
    const std::filesystem::path file = blackPicture("third.png"), other = blackPicture("fourth.png");
    runProgram([&] {
        // Both marks use the same file, so only their values tell them apart afterwards.
        std::vector<MultiMarkSettings> marks(2);
        for (MultiMarkSettings& mark : marks) mark.filename = file.wstring();
        const auto field = [](int id) { return visible(Window::userFocus().contentView(), id); };
        // Has to be set up first: EditMultipleMarks returns only once the dialog is closed, and
        // this works the dialog meanwhile.
        whenAsked([&] {
            enter(field(106), L"120");
            enter(field(111), L"2500");
            // Goes on to the second image, whose size still reads 40, so the 120 went to the first
            // alone.
            click(field(702));
            EXPECT_EQ(field(106).text(), L"40");
            click(field(106), 2);
            type(L"77");
            // Moves the second image to the front while 77 is typed but not yet confirmed. That is
            // why 77 is expected at index 0, and 120 with the aspect 25, entered as 2500 percent,
            // at index 1.
            click(field(5));  // what was typed belongs to the image that moves
            key(KeyChar::Return);
        });
        EXPECT_TRUE(EditMultipleMarks(marks, MarksOf::Painter));
        ASSERT_EQ(marks.size(), 2u);
        EXPECT_EQ(marks[0].size, 77);
        EXPECT_EQ(marks[1].size, 120);
        EXPECT_DOUBLE_EQ(marks[1].aspect, 25);

        // The list is filled to its limit, so the dropped file must not replace an image.
        marks.resize(MostMarks, marks[0]);
        whenAsked([&] {
            dropFiles(middleOf(field(106)), {other});
            key(KeyChar::Return);
        });
        EXPECT_TRUE(EditMultipleMarks(marks, MarksOf::Painter));
        EXPECT_EQ(marks[0].filename, file.wstring()) << "there is room for no more";
    });
    for (const auto& picture : {file, other}) std::filesystem::remove(picture);
}

class PainterStyle : public PainterTool, protected TestStyle {};

TEST_F(PainterStyle, BrokenOneLoadsWithinTheLimits) {
    // Replaced before the settings object is made: that one loads from the global store and also
    // saves to it when destroyed.
    GlobalSettingsStore() = SettingsStore(style);
    CSetPainter settings;
    // Stored as the unit vector (0, 1, 0). The zero vector put in below has no direction and must
    // not take its place.
    settings.setReference({0, 3, 0});
    settings.putInt(L"Length", 2'000'000'000);
    settings.putInt(L"CellSize", 0);
    settings.putInt(L"Type", 77);
    settings.putInt(L"FadeType", 9);
    settings.putInt(L"SpreadPercent", -5);
    settings.putVector(L"Reference", {0, 0, 0});
    settings.putInt(L"Shape", 2);
    // There is no such file, yet the entry is expected to load; its picture isn't needed for that.
    settings.putPath(L"MultiFilename0", L"/nowhere/a.png");
    settings.putInt(L"MultiSize0", 1'000'000);
    settings.putInt(L"MultiAngle0", 10);
    settings.putDouble(L"MultiHookX0", 1);
    settings.putDouble(L"MultiHookY0", 1);
    settings.putPath(L"MultiFilename1", L"/nowhere/b.png");  // without the rest
    settings.load();
    const PainterSettings& loaded = settings.painter;
    EXPECT_EQ(loaded.length, 1000);
    EXPECT_EQ(loaded.cellSize, 1);
    EXPECT_EQ(loaded.cellSizeY, 1);
    EXPECT_EQ(loaded.markFrame, PainterSettings::PicturePlane);
    EXPECT_EQ(loaded.fadeType, 0);
    EXPECT_EQ(loaded.spreadPercent, 0);
    EXPECT_EQ(loaded.reference, (Zuv::Vector<3>{0, 1, 0}));
    // The second image has a file name but none of its other values, so it is left out.
    ASSERT_EQ(loaded.multiMarks.size(), 1u);
    EXPECT_EQ(loaded.multiMarks[0].size, 1000);
    EXPECT_EQ(loaded.multiMarks[0].filename, L"/nowhere/a.png");
}

}  // namespace
