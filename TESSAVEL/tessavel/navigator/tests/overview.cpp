#include "tessavel/navigator/overview.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/testing/session.h"
#include "zuvcore/rounding.h"

using namespace Platform;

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
            while (!overview->drawSome()) {
            }
            const auto pixels = overview->image().pixels(PixelForm::Rgb);
            const int width = overview->image().width(), height = overview->image().height();
            int alike = 0, all = 0;
            for (int y = 5; y < height; y += 10)
                for (int x = 5; x < width; x += 10, ++all) {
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

}  // namespace
