/*
 * Checks how a table of rows ties a settings struct to the controls of a window. A row reads a
 * setting to fill its control and calls the setter once the user changes it; a row may also follow
 * a bool that enables or shows its control. The test binds and refreshes first, then compares
 * struct and window after each click or key.
 */
#include "toolkit/controltable.h"

#include "toolkit/tests/sheet.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

struct Wash {
    bool onSurface = false;
    int size = 40, clicks = 0;
    // The fraction matters: row 5 shows 33, so writing an untouched field back would turn 33.4
    // into 33.
    double strength = 1, angle = 33.4;

    void setSize(int value) { size = value; }
    // Changes size too, so refreshing just the clicked control would leave 40 in control 3.
    void setOnSurface(bool on, int itsClicks) {
        onSurface = on;
        clicks = itsClicks;
        if (on) size = 100;
    }

    static std::span<const ControlRow<Wash>> rows() {
        using Row = ControlRow<Wash>;
        // Static, because the returned span merely points at the rows and is used after the call.
        static const Row table[] = {
            Row::integer(3, {1, 500}, &Wash::size, &Wash::setSize),
            Row::decimal(4, {0.1, 10, 0.1, 10, SliderScale::Logarithmic}, &Wash::strength,
                         [](Wash& wash, double value) { wash.strength = value; })
                .enabledWhen(&Wash::onSurface),
            Row::integer(
                5, {0, 360}, [](Wash& wash) { return int(wash.angle); },
                [](Wash& wash, int degrees) { wash.angle = degrees; }),
            Row::check(10, &Wash::onSurface, &Wash::setOnSurface),
            Row::plain(13).shownWhen(&Wash::onSurface),
            Row::check(999, &Wash::onSurface, &Wash::setOnSurface),  // in another window
        };
        return table;
    }
};

TEST_F(ControlSheet, RowsShowSettingsAndCallWhatAChangeMeans) {
    Wash wash;
    BoundControls<Wash> controls(wash);
    controls.bind(window, Wash::rows());
    controls.refresh();
    const auto control = [&](int id) { return window.findControl({program().signature, id}); };
    settle();
    EXPECT_EQ(Control(control(3)).text(), L"40");
    EXPECT_FALSE(Control(control(4)).isEnabled());
    EXPECT_FALSE(control(13).isVisible());

    click(control(10), 2);
    click(control(10));
    EXPECT_TRUE(wash.onSurface);
    EXPECT_EQ(wash.clicks, 1);
    EXPECT_EQ(Control(control(3)).text(), L"100") << "shows what the change has done besides";
    EXPECT_TRUE(Control(control(4)).isEnabled());
    EXPECT_TRUE(control(13).isVisible());

    // 700 lies above the row's limit of 500, so the setter gets 500.
    click(control(3), 2);
    type(L"700");
    Testing::key(KeyChar::Return);
    EXPECT_EQ(wash.size, 500);
    click(control(5));
    window.clearFocus();
    EXPECT_EQ(wash.angle, 33.4) << "nothing was typed";
    EXPECT_EQ(reports(), L"'ok  '") << "the window hears of no change";
}

}  // namespace
