/*
 * Plays the user's part in a running program: pictures are dropped, controls clicked and keys
 * pressed, and then the settings and the painted pixels are compared with what should have come of
 * it. The fixture writes small pictures to the temporary folder and finds controls in the toolbar,
 * and the steps of a test run inside runProgram. A dialog holds up the code that opens it, so its
 * answer is handed to whenAsked beforehand. Panel settings pass from one run to the next, which is
 * why the tests end by resetting the stamp or brush panel that they changed.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "platform/imagefile.h"
#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/dynamics/brushdynamics.h"
#include "tessavel/tools/painter/marksdialog.h"
#include "tessavel/tools/stamp/setstamp.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/testing/teststyle.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class StampTool : public testing::Test, protected ::Testing::Session {
protected:
    // The session has to end in this body. Its own destructor, as that of a base class, would run
    // only after the pictures have been removed.
    ~StampTool() override {
        endSession();
        for (const auto& file : files) std::filesystem::remove(file);
    }
    // A control that shows in the toolbar of the tool in use.
    static Control inToolbar(int id) {
        // The search goes two levels deep, through the panes and then the controls in them. A
        // hidden control counts as absent, so a false result also tells that the control isn't
        // shown.
        for (const View pane : TheApp().lasting<CToolbarContainer>().window().contentView().subviews())
            for (const View view : pane.subviews())
                if (view.isVisible() && view.controlId().id == id) return Control(view);
        return {};
    }
    // This refers to the panel's own settings, not to a copy. Tests see at once what a click has
    // changed, and can change what the program uses next.
    static BrushSettings& stamp() { return StampPanel()->settings.brush; }
    // A picture of 30 × 40 pixels in one colour.
    std::filesystem::path picture(const char* name, RgbPixel colour) {
        // The path is noted before the file is written, so that the destructor also removes a
        // picture whose writing broke off.
        files.push_back(std::filesystem::temp_directory_path() / name);
        std::vector<std::uint8_t> pixels;
        // Four bytes for each of 1200 pixels make 4800, with an alpha of 255 throughout.
        for (int i = 0; i < 30 * 40; ++i)
            pixels.insert(pixels.end(), {colour.red, colour.green, colour.blue, 255});
        ImageExporter(exportFormats()[0].code, files.back())
            .write(Image::owning(std::move(pixels), {.width = 30, .height = 40}));
        // The caller gets a copy. A reference into the vector would dangle once a second picture
        // makes it grow, as in the first test.
        return files.back();
    }
    std::vector<std::filesystem::path> files;
};

TEST_F(StampTool, LaysItsImagesInTurnWithTheirOwnColoursOrThePaints) {
    const std::filesystem::path green = picture("green.png", {0, 50, 0}),
                                blue = picture("blue.png", {0, 0, 200});
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        const auto at = [&](int x, int y) { return ::Testing::onWorkspace(*app.frontDocumentView(), x, y); };
        const auto colourAt = [&](int x, int y) {
            // The colour is copied out while the tile handle is still in scope, since the pointer
            // leads into that tile.
            TileHandle tile;
            const RgbaPixel* pixel = room->compositeColourPixel(x, y, tile);
            return RgbPixel{pixel->red, pixel->green, pixel->blue};
        };
        ChooseTool(ToolMode::Stamp);
        ASSERT_EQ(Toolbox().toolMode, ToolMode::Stamp);
        const auto inDialog = [](int id) {
            // The dialog has the keyboard focus while it is open, so its controls are looked up
            // from there. This works only inside a whenAsked callback.
            return Control(Window::userFocus().findControl({program().signature, id}));
        };
        // The answer must be in place before editMarks, which returns when the dialog has closed.
        // The lines after it already count the new images.
        whenAsked([&] {
            dropFiles(middleOf(inDialog(101)), {green, blue});
            EXPECT_FALSE(inDialog(112).value());
            key(KeyChar::Return);
        });
        StampPanel()->settings.editMarks();
        // A failed ASSERT leaves this lambda and not the whole test. It guards the uses of marks
        // by index further down.
        ASSERT_EQ(stamp().marks.size(), 2u);
        EXPECT_EQ(inToolbar(10).text(), L"2 images");

        click(at(100, 100));
        click(at(200, 100));
        EXPECT_EQ(colourAt(100, 100), (RgbPixel{0, 50, 0}));
        const RgbPixel second = colourAt(200, 100);
        // Either image may come second, so this rules out just the colours that belong to neither
        // of them.
        EXPECT_TRUE(second == (RgbPixel{0, 0, 200}) || second == (RgbPixel{0, 50, 0}));

        // The green image stays as the only one, and the dialog that follows changes how it is
        // laid.
        stamp().marks.pop_back();
        whenAsked([&] {
            click(inDialog(112));  // in the paint's colour
            key(KeyChar::Return);
        });
        StampPanel()->settings.editMarks();
        EXPECT_TRUE(stamp().marks[0].forceAlpha);
        // A value other than the default shows that reset(false) does put back the ordinary
        // settings, while the images and their forceAlpha survive it.
        stamp().spacing = 3;
        StampPanel()->reset(false);
        EXPECT_EQ(stamp().spacing, BrushSettings().spacing);
        ASSERT_EQ(stamp().marks.size(), 1u) << "what was collected stays";
        EXPECT_TRUE(stamp().marks[0].forceAlpha);
        SetRecolourColour({255, 0, 0});
        // In its own colour the image would give a red of 0 here, as it did at the first click. A
        // high red therefore comes from the paint.
        click(at(100, 200));
        EXPECT_GT(colourAt(100, 200).red, 200) << "dark images cover most";
        StampPanel()->reset(true);  // the next run starts with what this one ends with
    });
}

TEST_F(StampTool, ImagesAreChosenAndDroppedInTheToolbarOfAnEffect) {
    const std::filesystem::path image = picture("mark.png", {});
    runProgram([&] {
        ::Testing::openRoom();
        ChooseEffect(EffectType::Edge);
        // These buttons lie directly in the toolbar's content view, one level above the controls
        // that inToolbar finds.
        const auto paintWith = [](int button) {
            for (const View view : TheApp().lasting<CToolbarContainer>().window().contentView().subviews())
                if (view.controlId().id == button) click(view);
        };
        paintWith(1004);
        // Escape leaves no trace in the settings, so this flag is the one sign that the dialog did
        // open.
        bool isAsked = false;
        whenAsked([&] {
            isAsked = true;
            key(KeyChar::Escape);
        });
        const Point mark = middleOf(inToolbar(3));
        // The button is reached by its distance, 59 to the right of the middle of control 3. A new
        // layout of the toolbar would need another number.
        click({mark.x + 59, mark.y});  // the button beside it
        EXPECT_TRUE(isAsked);

        paintWith(1001);
        BrushSettings& brush = BrushPanel()->settings.brush;
        // Settings left from before are cleared, so that the type checked below can come only from
        // the drop.
        brush = {};
        dropFiles(middleOf(inToolbar(3)), {image});
        EXPECT_EQ(brush.type, ImageBrush);
        BrushPanel()->reset(true);
    });
}

TEST_F(StampTool, ControlsFollowTheKindOfStamp) {
    runProgram([&] {
        ::Testing::openRoom();
        ChooseTool(ToolMode::Stamp);
        EXPECT_TRUE(inToolbar(13));
        EXPECT_FALSE(inToolbar(14));
        // This click changes the kind of stamp, and with it control 13 gives way to control 14.
        click(inToolbar(12));
        EXPECT_EQ(stamp().type, MultiImageBrush3d);
        EXPECT_FALSE(inToolbar(13));
        EXPECT_TRUE(inToolbar(14));
        // One step up and one down must meet again: 1.000 becomes 1.050 and then 1.000.
        key(']');
        EXPECT_EQ(inToolbar(11).text(), L"1.050");
        key('[');
        EXPECT_EQ(inToolbar(11).text(), L"1.000");
        // One click does two things: it turns the dynamics on and brings up their window.
        click(inToolbar(15));
        EXPECT_TRUE(stamp().useDynamics);
        const Window window = TheApp().lasting<CSetBrushDynamics>().window();
        EXPECT_TRUE(window.isVisible());
        // Which dynamics are enabled depends on the kind of stamp. For the 3D stamp chosen above
        // it is the first of these three.
        for (const auto& [id, hasEffect] : {std::pair{10, true}, {11, false}, {12, false}})
            EXPECT_EQ(window.findControl({program().signature, id}).isEnabled(), hasEffect) << id;
        StampPanel()->reset(true);
    });
}

// Bases are destroyed in reverse order, so TestStyle goes first and the session ends after it.
class StampStyle : public StampTool, protected TestStyle {};

TEST_F(StampStyle, OfTheTimeWhenItWasABrushSelectsAndFillsIt) {
    const std::filesystem::path image = picture("old.png", {});
    runProgram([&] {
        style->setVersion(3);
        // This is set before the store is made, because a store keeps the fields that the style
        // had at that moment.
        style->activeFields = ToolField;
        SettingsStore store(style);
        // The first number, 2001, stands for the brush. Together with the brush type 7 below it
        // must turn into the stamp tool when the style is loaded.
        store.putString(L"Toolbox", L"ToolState", L"2001,0,1,0,0,0");
        store.putInt(L"Brush", L"Type", 7);
        store.putInt(L"Brush", L"Size", 300);
        // The 0 at the end of these keys is the index of the image, so the values arrive in
        // marks[0].
        store.putPath(L"Brush", L"MultiFilename0", image.wstring());
        store.putDouble(L"Brush", L"MultiModelSize0", 250);
        store.putInt(L"Brush", L"MultiAngle0", 30);
        // This is switched on by hand, so that the load has something to switch off. The old style
        // says nothing about dynamics.
        stamp().useDynamics = true;
        store.loadTools();
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Stamp);
        EXPECT_EQ(stamp().type, MultiImageBrush3d);
        ASSERT_EQ(stamp().marks.size(), 1u);
        EXPECT_TRUE(stamp().marks[0].image);
        EXPECT_EQ(stamp().marks[0].modelSize, 250);
        EXPECT_FALSE(stamp().useDynamics) << "there were none";
        StampPanel()->reset(true);
    });
}

}  // namespace
