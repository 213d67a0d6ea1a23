/*
 * Lets a PointPicker take the mouse over from the tools and follows what it is told until the pick
 * ends by a click, a drag or a cancel. After begin() the picker hears of moves and of the press,
 * then once of the end, and the test's Picker keeps this as a string of letters together with the
 * last place. The other half asks GetPickedPoint() and GetPickedSample() what lies under the
 * mouse, which works without a picker too.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "platform/testing/driver.h"
#include "platform/workspace.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "zuvvumo/channel.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class PickingAPoint : public testing::Test, protected ::Testing::Session {
protected:
    PickingAPoint() {
        view->setZoom({1, 1}, nullptr, false, true);
        // Gives the tool a cursor of known number, so that a test can see it replaced during a
        // pick and put back afterwards.
        SetToolCursor(toolCursor);
        settle();
    }
    ~PickingAPoint() override {
        // Some tests leave a pick under way, and a failed ASSERT may do so anywhere. It has to end
        // while the view and the document still exist.
        picker.cancel();
        view = nullptr;
        document = nullptr;
        endSession();
    }
    Point at(double x, double y) const { return ::Testing::onWorkspace(*view, x, y); }

    // Writes one letter for each call: p for a press, m for a move, and at the end x if cancelled,
    // d for a drag or c for a click. A plain click thus ends the log with "pc".
    struct Picker final : PointPicker {
        void pressed(const PickPlace& place) override { log += 'p', last = place; }
        void moved(const PickPlace& place) override { log += 'm', last = place; }
        void ended(const PickPlace& place, Pick how) override {
            log += how == Pick::Cancelled ? 'x' : how == Pick::Drag ? 'd' : 'c';
            last = place;
            // Read inside the call, because the tool's cursor must already be back when the picker
            // hears of the end.
            cursorAtEnd = Views().toolCursor();
            start = pressedAt();
        }
        std::string log;
        PickPlace last, start;
        int cursorAtEnd = 0;
    };

    static constexpr int toolCursor = 511, pickCursor = 519;
    Picker picker;
    Zuv::Handle<MacVumoDocument> document = ::Testing::openRoom();
    Zuv::Handle<VumoView> view = document->views()[0];
};

TEST_F(PickingAPoint, TellsThePickerUntilTheClick) {
    ASSERT_TRUE(picker.begin(pickCursor));
    EXPECT_EQ(Views().toolCursor(), pickCursor);
    // Only one pick can be under way, so a second picker is refused and the first keeps the mouse.
    EXPECT_FALSE(Picker().begin(pickCursor));
    moveTo(at(10, 20));
    EXPECT_EQ(picker.last.pixel, (PixelPoint{10, 20}));
    EXPECT_EQ(picker.last.document, document.get());
    EXPECT_TRUE(picker.last.hit);
    click(at(300, 200));
    // How many moves came before isn't fixed, so only the last two letters are compared.
    EXPECT_EQ(picker.log.substr(picker.log.size() - 2), "pc");
    EXPECT_TRUE(picker.last.hit);
    EXPECT_EQ(picker.cursorAtEnd, toolCursor);
    EXPECT_FALSE(document->isModified()) << "the brush must not paint";
    EXPECT_EQ(GetPickedPoint().pixel, (PixelPoint{300, 200}));
    EXPECT_EQ(GetPickedPoint().depth, document->baseDepthAt(300, 200));

    picker.log.clear();
    moveTo(at(50, 50));
    // No pick is under way. Neither this nor the move may reach a picker that has already ended.
    EndPointPick(0);
    EXPECT_EQ(picker.log, "");

    ASSERT_TRUE(picker.begin(pickCursor));
    drag(at(100, 100), at(100, 130));
    EXPECT_EQ(picker.log.back(), 'd');
    EXPECT_EQ(picker.start.pixel, (PixelPoint{100, 100}));
    EXPECT_EQ(picker.last.pixel, (PixelPoint{100, 130}));
}

TEST_F(PickingAPoint, ADragFromThePictureCountsBeyondTheWindowToo) {
    const Bounds frame = view->window().bounds(WindowPart::Structure);
    // The window becomes 200 high. The drag ends 300 below its top, which is 100 below its lower
    // edge but still over a pixel that the picture has, as the ASSERT below makes sure.
    view->window().setBounds(WindowPart::Structure, {frame.left, frame.top, frame.right, frame.top + 200});
    const Zuv::Point<2> corner{100, 50};
    view->setZoom({1, 1}, &corner, false, true);
    settle();
    const Point below{at(100, 60).x, double(frame.top) + 300};
    const PixelPoint there = view->pixelAt(View::convert(below, {}, view->contentView()));
    ASSERT_TRUE(view->isInPicture(there));
    ASSERT_TRUE(picker.begin(pickCursor));
    drag(at(100, 60), below);
    EXPECT_TRUE(picker.last.hit && picker.log.back() == 'd');
    EXPECT_EQ(picker.last.pixel, there);
    EXPECT_EQ(picker.last.document, document.get());

    Toolbox().toolMode = ToolMode::Zoom;
    // The zoom tool's rectangle ends outside the window in the same way. A drag that got lost
    // there would leave the zoom at 1:1.
    drag(at(150, 60), below);
    EXPECT_NE(view->zoom(), (ZoomRatio{1, 1}));
}

TEST_F(PickingAPoint, EndsWithoutAHit) {
    ASSERT_TRUE(picker.begin(pickCursor));
    click(at(-9, 20));
    EXPECT_TRUE(!picker.last.hit && picker.log.back() == 'c');

    ASSERT_TRUE(picker.begin(pickCursor));
    // This move is a hit, so the missing hit after Escape comes from the cancelling and not from
    // where the mouse was.
    moveTo(at(10, 20));
    key(KeyChar::Escape);
    EXPECT_TRUE(!picker.last.hit && picker.log.back() == 'x') << "what is cancelled counts for nothing";

    ASSERT_TRUE(picker.begin(pickCursor));
    moveTo(at(10, 20));
    moveTo({view->window().bounds(WindowPart::Structure).left + 200.0, 5});  // the menu bar
    EXPECT_FALSE(picker.last.hit);
    EXPECT_EQ(picker.last.document, nullptr);
}

TEST_F(PickingAPoint, TheColourShowsBesideTheMouseWhileOptionIsHeld) {
    const Point mouse = at(100, 100);
    // Looks a little to the right of and below the mouse, where the bare picture is nearly white.
    // Less blue means that something is drawn over it.
    const auto showsBeside = [&] { return Workspace::colourAt({mouse.x + 7, mouse.y + 8}).blue() < 0.95; };
    moveTo(mouse, OptionKey);
    EXPECT_TRUE(showsBeside());
    moveTo({mouse.x + 1, mouse.y});
    EXPECT_FALSE(showsBeside());
    moveTo(mouse, OptionKey);
    moveTo({mouse.x, 5}, OptionKey);  // the menu bar
    EXPECT_FALSE(showsBeside());
}

TEST_F(PickingAPoint, EndsWithItsDocument) {
    ASSERT_TRUE(picker.begin(pickCursor));
    EXPECT_TRUE(GetPickedSample(true));  // of the front document, before any click
    moveTo(at(10, 20));
    // The pick ends as the windows close, while the test still holds its handles. Only when these
    // are emptied can the document go, and then there is no sample and the point is back at zero.
    document->closeWindows();
    EXPECT_EQ(picker.log.back(), 'x');
    view = nullptr;
    document = nullptr;
    EXPECT_FALSE(GetPickedSample(true));
    EXPECT_EQ(GetPickedPoint().world, (Zuv::Point<3>{}));
    moveTo({300, 300});
}

TEST_F(PickingAPoint, SamplesWhatTheDocumentHoldsThere) {
    const auto paint = [&](int x, int y, RgbaPixel colour) {
        TileHandle holder;
        *document->layerColourPixel(x, y, holder) = colour;
    };
    // Alpha 128 over white gives 200 × 128 / 255 + 127 = 227 for red, and likewise 177 for green
    // and 127 for blue. With alpha 0 only the white remains.
    paint(10, 20, {200, 100, 0, 128});
    paint(11, 20, {200, 100, 0, 0});
    moveTo(at(10, 20));
    EXPECT_EQ(GetPickedSample(true)->colour, (RgbPixel{227, 177, 127}));
    moveTo(at(11, 20));
    EXPECT_EQ(GetPickedSample(true)->colour, (RgbPixel{255, 255, 255}));

    view->setDisplayMode(BaseDepth);
    moveTo(at(300, 300));
    const auto sample = GetPickedSample(true);
    EXPECT_EQ(sample->colour, (RgbPixel{255, 255, 255})) << "its colour, not a picture of its depth";
    EXPECT_EQ(sample->depth, document->baseDepthAt(300, 300));
    EXPECT_NEAR(GetPickedPlane().distance(GetPickedPoint().world), 0, 1);
    EXPECT_NE(SampleColourUnderCursor(), (RgbPixel{255, 255, 255})) << "but here it is what shows";

    moveTo(at(-5, 20));
    const auto outside = GetPickedSample(true);
    // There is a sample even beside the picture, but it is no hit and has neither depth nor
    // colour.
    EXPECT_TRUE(!outside->hit && outside->depth == NoDepth && outside->colour == RgbPixel{});
}

}  // namespace
