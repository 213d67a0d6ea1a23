/*
 * Tests a scroll view together with its bar and a content view that the fixture simulates. The
 * content's handler answers questions about size and position from length and origin, and stores
 * the position it is told to scroll to in origin. The tests act through the wheel, the frame or a
 * change of these two numbers, then compare the bar and origin. After changing the numbers
 * directly, a test has to send ScrollableInfoChanged or resize the view, or the bar isn't brought
 * up to date.
 */
#include "toolkit/scrollview.h"

#include <gtest/gtest.h>

#include "platform/control.h"
#include "platform/eventkinds.h"
#include "platform/testing/driver.h"
#include "toolkit/tests/sheet.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// Ten lines of 20 points each.
struct ScrollViews : testing::Test {
    const Window window = Window::create(WindowClass::Document, {}, {100, 100, 300, 300});
    const View scroll = CreateScrollView();
    View content;
    double length = 200, origin = 0;
    Handler handler;

    ScrollViews() {
        View::create(PlainViewClass, content);
        handler = Handler::install(
            content, {Events::ScrollableGetInfo, Events::ScrollableScrollTo},
            [this](HandlerCall&, const Event& event) {
                if (event.is(Events::ScrollableScrollTo)) {
                    origin = event.valueOr(Params::Origin, {}).y;
                    return NoError;
                }
                event.set(Params::ImageSize, {0, length}).set(Params::LineSize, {0, 20});
                event.set(Params::ViewSize, {0, content.bounds().height}).set(Params::Origin, {0, origin});
                return NoError;
            });
        window.contentView().addSubview(scroll);
        scroll.setFrame({0, 0, 100, 80});
        scroll.addSubview(content);
        content.setVisible(true);
        scroll.setVisible(true);
        window.show();
        settle();
    }
    ~ScrollViews() override { window.dispose(); }

    // The scroll view makes its bar itself, so it is found as the subview that isn't the content.
    Control bar() const {
        for (const View view : scroll.subviews())
            if (view != content) return Control(view);
        return {};
    }
};

TEST_F(ScrollViews, FollowBarAndWheelToTheEndsAndNoFurther) {
    // The highest value is what doesn't fit: 200 points of content less 80 of view.
    EXPECT_EQ(bar().maximum(), 120);
    wheel(middleOf(content), -1);
    // One step of the wheel moves three lines of 20 points.
    EXPECT_EQ(origin, 60);
    EXPECT_EQ(bar().value(), 60);
    wheel(middleOf(content), -5);
    // Five steps would add 300 to the 60, but the end is at 120.
    EXPECT_EQ(origin, 120);
    wheel(middleOf(content), 9);
    EXPECT_EQ(origin, 0);

    origin = 40;  // the content has scrolled by itself
    send(Event(Events::ScrollableInfoChanged), scroll);
    EXPECT_EQ(bar().value(), 40);
}

TEST_F(ScrollViews, HideTheirBarWhileAllIsInView) {
    Control(scroll).setData(0, ScrollViewData::AutoHide, true);
    const double beside = content.frame().width;
    EXPECT_LT(beside, 100);
    origin = 120;
    // At 60 points the content is lower than the view's 80, so the bar has nothing left to do.
    length = 60;
    send(Event(Events::ScrollableInfoChanged), scroll);
    EXPECT_FALSE(bar().isVisible());
    EXPECT_EQ(content.frame().width, 100);
    EXPECT_EQ(origin, 0) << "what was scrolled out of view is back";
    length = 200;
    scroll.setFrame({0, 0, 100, 60});
    EXPECT_TRUE(bar().isVisible());
    EXPECT_EQ(content.frame(), (Rect{0, 0, beside, 60}));
    // The view is now 60 high, which leaves 200 - 60 = 140 to scroll.
    EXPECT_EQ(bar().maximum(), 140);
}

}  // namespace
