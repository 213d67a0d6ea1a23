/*
 * Checks the marks that show where locks still let a stroke paint, and the key state that turns
 * them on. The fixture lays two planks of one material into a room, locks the material and holds
 * the key down. Tests then either build a LockDisplay and read its extent and image, or move the
 * mouse and look at the colour on the screen. The toolbox and the key state are shared by all
 * tests, so what is changed has to be put back.
 */
#include "tessavel/lockdisplay.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/testing/driver.h"
#include "platform/workspace.h"
#include "tessavel/documentwindow/lockdisplaystate.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolpanels.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/matte/matte.h"
#include "tvlmain/styles/toolskept.h"
#include "tvlmain/toolboxstate.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// A picture with two planks of oak, and the material locked.
class Locks : public testing::Test, protected ::Testing::Session {
protected:
    // Has to come first in each test, since the camera differs and the handles are empty until
    // then. The planks cover columns 100 to 149 and 300 to 349 in rows 200 to 219, with a gap
    // between them.
    void open(const RoomCamera& camera) {
        document = ::Testing::openRoom(camera);
        view = document->views()[0];
        const std::uint16_t oak = document->createMaterial(L"Oak", {120, 90, 60}, false, false);
        TileHandle plane, mask;
        for (int y = 200; y < 220; y++)
            for (const int x : {100, 300})
                for (int i = 0; i < 50; i++) {
                    *document->layerMaterialPixel(x + i, y, plane) = oak;
                    *document->layerMaterialAlphaPixel(x + i, y, mask) = 255;
                }
        SetCurrentMattingTool(Zuv::MakeHandle<Matte>(MatteSettings(), MatteLocks{.material = true}));
        Toolbox().recolourColour = {200, 40, 40};
        // Without the toggle option the marks show as long as the key is down, so this press holds
        // until the destructor lets go.
        LockDisplayState::instance().setToggleOption(false);
        LockDisplayState::instance().press(true);
        settle();
    }
    ~Locks() override {
        LockDisplayState::instance().press(false);
        SetCurrentMattingTool(nullptr);
        view = nullptr;
        document = nullptr;
        endSession();
    }
    // Both planks are, when the mouse is at one of them.
    bool isMarked() const {
        pass(0.1);
        // Looks at the second plank while the mouse is at the first, so a mark here shows that the
        // lock reaches all of the material. The wait gives the display time to appear.
        const Colour shown = Workspace::colourAt(at({320, 215}));
        return shown.red() > shown.green() + 0.2;
    }
    Point at(PixelPoint pixel) const {
        return View::convert(view->pixelToView({double(pixel.x), double(pixel.y)}), view->contentView(), {});
    }

    Zuv::Handle<MacVumoDocument> document;
    Zuv::Handle<VumoView> view;
};

TEST_F(Locks, ShowWhereAStrokeCouldPaint) {
    open({});
    const PixelPoint pixel{120, 210};
    moveTo(at(pixel));
    if (const char* folder = std::getenv("PICTURES"))
        savePicture(std::filesystem::path(folder) / "locks.png");
    // The corners belong to the extent: 349 is the last column of the second plank.
    const Zuv::IntExtent both{{100, 200}, {349, 219}}, one{{100, 200}, {149, 219}};
    EXPECT_EQ(LockDisplay(pixel, *view).extent(), both);
    const std::vector<std::uint8_t> pixels = LockDisplay(pixel, *view).image().pixels(PixelForm::Rgba);
    // The image is as wide as the picture, 640 pixels of four bytes, and alpha is the last of
    // them. Marked pixels are half covered, and the gap between the planks stays empty.
    const auto alphaAt = [&](int x, int y) { return int(pixels[(std::size_t(y) * 640 + x) * 4 + 3]); };
    EXPECT_EQ(alphaAt(349, 219), 128);
    EXPECT_EQ(alphaAt(200, 210), 0);

    Toolbox().toolMode = ToolMode::Fill;
    EXPECT_EQ(LockDisplay(pixel, *view).extent(), one) << "a fill reaches only the region";
    // The mode is shared, so the brush is set again for the checks that follow.
    Toolbox().toolMode = ToolMode::Brush;

    // The display is only worked out for the pixel that the mouse is really at; one column beside
    // it gives nothing.
    EXPECT_TRUE(LockDisplay({121, 210}, *view).extent().isEmpty()) << "the mouse is elsewhere";
    moveTo(at({-5, 210}));
    EXPECT_TRUE(LockDisplay({-5, 210}, *view).extent().isEmpty());
    moveTo(at(pixel));
    LockDisplayState::instance().press(false);
    EXPECT_TRUE(LockDisplay(pixel, *view).extent().isEmpty());
}

TEST_F(Locks, FollowTheMouseAndThePicture) {
    open({});
    const PixelPoint pixel{120, 210};
    moveTo(at({10, 10}));
    moveTo(at(pixel));
    EXPECT_TRUE(isMarked());
    // With no time allowed the search gives up, and then it shows nothing rather than a part of
    // the marks.
    const LockDisplay hurried(pixel, *view, 0);
    EXPECT_TRUE(hurried.tookTooLong() && hurried.extent().isEmpty());
    const Window dialog = Window::create(WindowClass::MovableModal, {}, {600, 400, 700, 500});
    dialog.show();
    dialog.select();
    EXPECT_FALSE(isMarked()) << "nobody can paint while a dialog asks";
    dialog.dispose();
    // The mouse leaves the plank and comes back, so that the marks are asked for anew after the
    // dialog.
    moveTo(at({10, 10}));
    moveTo(at(pixel));
    EXPECT_TRUE(isMarked());

    TileHandle plane;
    const std::uint16_t other = document->createMaterial(L"Ash", {120, 90, 60}, false, false);
    // Changes the very row that isMarked() looks at. The colour is the same as that of the oak, so
    // only the material can make the mark go away.
    for (int x = 300; x < 350; x++) *document->layerMaterialPixel(x, 215, plane) = other;
    // Lets go of the tile before the layers are flattened.
    plane = nullptr;
    document->flattenAll();
    document->invalidateViews(0);
    EXPECT_FALSE(isMarked());
}

// The marks would look like paint that a script has left in the picture.
TEST_F(Locks, OfBorrowedToolsDontShowWhileTheMouseRests) {
    open({});
    CreateToolPanels();
    ClearLocks();
    moveTo(at({10, 10}));  // the test before may have left the mouse there
    moveTo(at({120, 210}));
    EXPECT_FALSE(isMarked());
    {
        // Keeps the user's tools for the length of this block and brings them back at its end. The
        // lock set inside is thus a borrowed one and must not show, although the key is down and
        // the mouse is on a plank.
        const ToolsKept own;
        SetLocks(MaterialLock);
        EXPECT_FALSE(isMarked());
    }
    EXPECT_FALSE(isMarked()) << "the user's own tools are back";
}

TEST_F(Locks, InAPanoramaTheyLieOnItsView) {
    open({.kind = CameraKind::CubeMap, .height = 400});
    const PixelPoint pixel{120, 210};
    moveTo(at(pixel));
    if (const char* folder = std::getenv("PICTURES"))
        savePicture(std::filesystem::path(folder) / "panoramalocks.png");
    // Starts from the mouse's place on the screen and asks the view which pixel lies there, since
    // a panorama is seen through its own projection.
    const LockDisplay locks(view->pixelAt(View::convert(mouseLocation(), {}, view->contentView())), *view);
    const Zuv::IntExtent marked = locks.extent();
    ASSERT_FALSE(marked.isEmpty());
    // The extent is compared with positions in the view, not with picture pixels. The halves give
    // the outer edges of the two planks.
    const Zuv::Point<2> first = view->pixelToView({99.5, 200}), last = view->pixelToView({349.5, 199.5});
    EXPECT_NEAR(marked.min.x, first.x, 2);
    EXPECT_NEAR(marked.max.x, last.x, 2);
}

TEST(LockDisplayStates, FollowTheKeyOrChangeAtEachPress) {
    auto& state = LockDisplayState::instance();
    // Switching there and back makes sure that the option really changes, whatever an earlier test
    // has left, and a change turns the marks off.
    state.setToggleOption(true);
    state.setToggleOption(false);
    EXPECT_FALSE(state.isOn());
    state.press(true);
    EXPECT_TRUE(state.isOn());
    state.press(false);
    EXPECT_FALSE(state.isOn());
    state.press(true);
    state.setToggleOption(true);
    EXPECT_FALSE(state.isOn()) << "another way of showing begins with nothing shown";
    // With the toggle option a press changes the state and letting go does nothing: the first
    // round turns the marks on, the second off.
    for (const bool on : {true, false}) {
        state.press(true);
        state.press(false);
        EXPECT_EQ(state.isOn(), on);
    }
}

}  // namespace
