#include <gtest/gtest.h>

#include <cmath>

#include "platform/testing/driver.h"
#include "platform/workspace.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "toolkit/eventhandler.h"
#include "zuvvumo/channel.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// A settings window that has the user pick a point.
class PickingAPoint : public testing::Test, protected ::Testing::Session {
protected:
    PickingAPoint() {
        view->setZoom({1, 1}, nullptr, false, true);
        Handler::install(panel,
                         {KindOf(ProgramEvent::SampleDown), KindOf(ProgramEvent::SampleUpdate),
                          KindOf(ProgramEvent::SampleEnd), KindOf(ProgramEvent::SampleKey)},
                         [this](HandlerCall&, const Event& event) {
                             last = event;
                             log += char('0' + event.kind() % 10);
                             return NoError;
                         });
        settle();
    }
    ~PickingAPoint() override {
        EndPointPick(0);
        panel.dispose();
        view = nullptr;
        document = nullptr;
        endSession();
    }
    Point at(double x, double y) const { return ::Testing::onWorkspace(*view, x, y); }
    bool hit() const { return last.valueOr(PickParams::Hit, false); }
    int reason() const { return last.valueOr(PickParams::Reason, -1); }

    const Window panel = Window::create(WindowClass::Floating, {}, {900, 500, 1000, 600});
    Event last;
    std::string log;  // the events' kinds
    Zuv::Handle<MacVumoDocument> document = ::Testing::openRoom();
    Zuv::Handle<VumoView> view = document->views()[0];
};

TEST_F(PickingAPoint, TellsTheWindowUntilTheClick) {
    ASSERT_TRUE(BeginPointPick(panel, false));
    EXPECT_FALSE(BeginPointPick(view->window(), false));
    moveTo(at(10, 20));
    EXPECT_EQ(last.valueOr(PickParams::Pixel, {}), (PixelPoint{10, 20}));
    EXPECT_EQ(last.valueOr(PickParams::Document, nullptr), document.get());
    EXPECT_TRUE(hit());
    log.clear();
    click(at(300, 200));
    EXPECT_EQ(log.substr(log.size() - 2), "13");
    EXPECT_TRUE(hit() && reason() == 1);
    EXPECT_FALSE(document->isModified()) << "the brush must not paint";
    EXPECT_EQ(GetPickedPoint().pixel, (PixelPoint{300, 200}));
    EXPECT_EQ(GetPickedPoint().depth, document->baseDepthAt(300, 200));

    log.clear();
    moveTo(at(50, 50));
    EndPointPick(0);
    EXPECT_EQ(log, "");
}

TEST_F(PickingAPoint, EndsWithoutAHit) {
    ASSERT_TRUE(BeginPointPick(panel, false));
    click(at(-9, 20));
    EXPECT_TRUE(!hit() && reason() == 1);

    ASSERT_TRUE(BeginPointPick(panel, false));
    moveTo(at(10, 20));
    key(KeyChar::Escape);
    EXPECT_TRUE(hit() && reason() == 0);

    ASSERT_TRUE(BeginPointPick(panel, false));
    moveTo(at(10, 20));
    moveTo({view->window().bounds(WindowPart::Structure).left + 200.0, 5});  // the menu bar
    EXPECT_FALSE(hit());
    EXPECT_EQ(last.valueOr(PickParams::Document, document.get()), nullptr);
}

TEST_F(PickingAPoint, TheColourShowsBesideTheMouseWhileOptionIsHeld) {
    const Point mouse = at(100, 100);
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
    ASSERT_TRUE(BeginPointPick(panel, true));
    EXPECT_TRUE(GetPickedSample(true));  // of the front document, before any click
    moveTo(at(10, 20));
    document->closeWindows();
    EXPECT_EQ(reason(), 0);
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
    EXPECT_TRUE(!outside->hit && outside->depth == NoDepth && outside->colour == RgbPixel{});
}

}  // namespace
