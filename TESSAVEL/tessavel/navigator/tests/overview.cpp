/*
 * Checks that points of the overview lead to the right pixels and that the mouse turns a panorama
 * steadily. The first test draws an overview directly and compares its colours with the document's
 * where pixelAt() leads. The second works the palette itself with simulated presses, moves and
 * wheel notches, and watches the direction in which the view looks.
 */
#include "tessavel/navigator/overview.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>

#include "platform/clock.h"
#include "platform/testing/driver.h"
#include "tessavel/documentwindow/maccubicview.h"
#include "tessavel/navigator/navigator.h"
#include "tessavel/testing/session.h"
#include "zuvcore/rounding.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class OverviewTest : public testing::Test, protected ::Testing::Session {};

// Whatever the user points at in the overview must be what lies there in the document.
TEST_F(OverviewTest, ShowsWhereItsPointsLead) {
    runProgram([this] {
        for (const char* name : {"room.vmx", "room.vmp"}) {
            SCOPED_TRACE(name);
            VumoView* view =
                app.openDocumentFile(std::filesystem::path(TEST_DATA) / "../../../../samples" / name);
            ASSERT_TRUE(view);
            const auto overview = Overview::of(*view, 1, 218, 186);
            ASSERT_TRUE(overview);
            // The image is there only once drawSome() has returned true.
            while (!overview->drawSome()) {
            }
            const auto pixels = overview->image().pixels(PixelForm::Rgb);
            const int width = overview->image().width(), height = overview->image().height();
            int alike = 0, all = 0;
            // Every tenth pixel both ways is enough: a panorama fills 218 by 186, which gives 22
            // times 19, or 418 points, of which more than 334 must be alike.
            for (int y = 5; y < height; y += 10)
                for (int x = 5; x < width; x += 10, ++all) {
                    // The half leads from the pixel's corner to its middle.
                    const Zuv::Point<2> p = overview->pixelAt({x + 0.5, y + 0.5});
                    const RgbaPixel there =
                        view->document().compositeColourAt(Zuv::RoundToPixel(p.x), Zuv::RoundToPixel(p.y));
                    const std::uint8_t* shown = &pixels[3 * (std::size_t(y) * std::size_t(width) + x)];
                    alike += std::abs(shown[0] - there.red) + std::abs(shown[1] - there.green) +
                                 std::abs(shown[2] - there.blue) <
                             40;
                }
            EXPECT_GT(alike, all * 8 / 10) << "of " << all;  // edges are blended
        }
    });
}

// Also when the hand rests for a while, and where one face of the panorama ends.
TEST_F(OverviewTest, PullsAPanoramaWithTheHand) {
    runProgram([this] {
        auto* view = dynamic_cast<MacCubicView*>(
            app.openDocumentFile(std::filesystem::path(TEST_DATA) / "../../../../samples/room.vmp"));
        ASSERT_TRUE(view);
        const auto ahead = [&] {
            Zuv::Angle toEdge;
            return view->viewDirection(toEdge);
        };
        // Until the overview is drawn anew, which takes longer on a busy machine.
        const auto rest = [&] {
            const double begun = eventTime();
            const auto same = Overview::of(*view, 1, 218, 186);
            while (!same->drawSome()) {
            }
            // Waits as long as the machine needs: if drawing takes half a second, this makes
            // three. The fixed second covers the delay before drawing begins.
            pass(1 + 4 * (eventTime() - begun));
        };
        ShowNavigator();
        const View overview = app.lasting<Navigator>().window().findControl({program().signature, 1});
        const Zuv::Point<2> besideAnEdge{view->document().height() - 2.0, view->document().height() / 2.0};
        // Button 1 brings the view to the mouse, button 3 pulls it from where it is; both have to
        // move evenly.
        for (const int button : {1, 3}) {
            view->setZoom({1, 1}, &besideAnEdge, false, true);
            rest();
            Point at = middleOf(overview);
            at.x += 30;
            std::vector<Zuv::Vector<3>> directions;
            // Moves four times by 2 points and lets go at the fifth call. It has to run before the
            // press, since the moves come while the button is down.
            Timer hand([&] {
                if (directions.size() == 4) return release(at, 0, button);
                at.x += 2;
                moveTo(at);
                directions.push_back(ahead());
            });
            // Longer than the quarter of a second after which drawing begins, so an overview drawn
            // anew during the drag would show up as a jump.
            hand.fireEvery(0.6);
            press(at, 0, button);
            hand.stop();
            ASSERT_EQ(directions.size(), 4u);
            // From one move to the next the direction may change by less than 0.1 radians, about 6
            // degrees.
            for (std::size_t i = 1; i < directions.size(); ++i)
                EXPECT_GT(dot(directions[i - 1], directions[i]), std::cos(0.1)) << button << ' ' << i;
            // The whole drag must turn the view by more than about 0.014 radians, or it hasn't
            // followed at all.
            EXPECT_LT(dot(directions.front(), directions.back()), 1 - 1e-4) << "it follows";
        }
        rest();
        Point at = middleOf(overview);
        at.x += 30;
        wheel(at, 1);
        const Zuv::Vector<3> turned = ahead();
        rest();
        wheel(at, 1);
        // By now another pixel lies under the mouse. The second notch must still keep the first
        // one's, so the direction may differ by some 0.0014 radians at most.
        EXPECT_GT(dot(turned, ahead()), 1 - 1e-6) << "the wheel turns it once";
    });
}

}  // namespace
