/*
 * Compares screens to prove that a cutout dragged with the mouse already looks as it will once it
 * is placed. For pictures and models, in flat pictures and panoramas, with styles and locks, it
 * takes the workspace empty, during the drag and after the release. The change made by the placed
 * cutout is the measure for what the other two may differ. A second pass for each case checks that
 * the preference for a mere outline shows far less than the whole cutout.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/pathtext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

const std::filesystem::path Samples = std::filesystem::path(TEST_DATA) / "../../../../../samples";

// Light, with wide soft edges: a dark rim would be seen.
CutoutSource softDisk() {
    // The disk has a radius of 100 pixels and fills the square up to its edges.
    constexpr int side = 200;
    std::vector<RgbPixel> colour;
    std::vector<std::uint8_t> alpha;
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            // Distance to the rim, in units of the 30 pixels over which the edge fades. At 85 from
            // the centre this is (100 - 85) / 30 = 0.5, so alpha is 127; from 70 inwards it is
            // full. The halves measure from the middle of each pixel.
            const double inside = (side / 2.0 - std::hypot(x + 0.5 - side / 2.0, y + 0.5 - side / 2.0)) / 30;
            alpha.push_back(std::uint8_t(255 * std::clamp(inside, 0.0, 1.0)));
            // Pixels with no alpha are black, so colours blended without regard to alpha would
            // darken the rim. Blue grows with x, which makes a shifted or mirrored picture differ
            // as well.
            colour.push_back(alpha.back() ? RgbPixel{250, 230, std::uint8_t(x)} : RgbPixel{0, 0, 0});
        }
    return {Zuv::MakeHandle<RasterTexture>(
                Zuv::MakeHandle<MipMap>(std::move(colour), std::move(alpha), false, side, side, false)),
            {}};
}

CutoutSource wholeRoom() {
    CutoutSettings settings;
    settings.fileName = Zuv::TextFromPath(Samples / "room.thf");
    return LoadCutoutSource(settings, nullptr, false);
}

// How much two pictures of the workspace differ in the rectangle, on average and in channels of 0 to 255.
double difference(const Image& a, const Image& b, const Rect& part) {
    // Both pictures must have the same size, since the width of the first finds the pixels of
    // both. The rectangle must hold at least one pixel, or the average has nothing to divide by.
    const auto one = a.pixels(PixelForm::Rgbx), other = b.pixels(PixelForm::Rgbx);
    double sum = 0;
    int count = 0;
    for (int y = int(part.y); y < part.bottom(); ++y)
        for (int x = int(part.x); x < part.right(); ++x)
            for (int channel = 0; channel < 3; ++channel, ++count) {
                // Four bytes a pixel, the fourth of which is not compared. With a width of 1280,
                // channel 1 of pixel (3, 2) is at 4 * (2 * 1280 + 3) + 1 = 10253.
                const std::size_t at = std::size_t(4) * (std::size_t(y) * a.width() + x) + channel;
                sum += std::abs(int(one[at]) - int(other[at]));
            }
    return sum / count;
}

class LivePlacing : public testing::Test, protected ::Testing::Session {};

// What one sees while the mouse is down is what then stands there: behind the furniture, and in its colours.
TEST_F(LivePlacing, ShowsTheCutoutAsItWillLook) {
    setWorkspaceSize(1280, 800);
    runProgram([&] {
        using Style = CutoutSettings;
        // Cases that leave out the last members get a plain style, no locks and a press at the
        // middle, three quarters down.
        const struct {
            const char *name, *file;
            CutoutSource source;
            double size;
            int style = Style::Plain;
            int locks = 0;
            Point from{0.5, 0.75};  // as parts of the window
        } cases[] = {
            {"picture", "room.vmx", softDisk(), 1500},
            {"picture in a panorama", "room.vmp", softDisk(), 1500},
            {"model", "room.vmx", wholeRoom(), 1200},
            {"model in a panorama", "room.vmp", wholeRoom(), 1200},
            {"blurred picture", "room.vmx", softDisk(), 1500, Style::Blur},
            {"blurred over faces", "room.vmp", softDisk(), 1500, Style::Blur, 0, {0.25, 0.75}},
            {"outlined picture", "room.vmx", softDisk(), 1500, Style::Outline},
            {"outlined model in a panorama", "room.vmp", wholeRoom(), 1200, Style::Outline},
            {"blurred model", "room.vmx", wholeRoom(), 1200, Style::Blur},
            {"blurred model in a panorama", "room.vmp", wholeRoom(), 1200, Style::Blur},
            {"on one material", "room.vmx", softDisk(), 1500, Style::Plain, MaterialLock, {0.45, 0.3}},
            {"on one surface", "room.vmp", softDisk(), 1500, Style::Blur, PlaneLock, {0.2, 0.5}}};
        for (const auto& [name, file, source, size, style, locks, from] : cases) {
            SCOPED_TRACE(name);
            ASSERT_TRUE(app.openDocumentFile(Samples / file));
            VumoView& view = *app.frontDocumentView();
            ChooseTool(ToolMode::Cutout);
            CSetCutout& settings = CutoutPanel()->settings;
            // No file has this name: the source is handed over ready made, so nothing is loaded
            // here.
            settings.installSource(L"thing", source, {});
            settings.imageSettings.size = size;
            settings.imageSettings.shadows = false;
            settings.imageSettings.frontal = settings.imageSettings.vertical = !locks;  // or it lies there
            settings.imageSettings.cutoutStyle = style;
            settings.imageSettings.blurDistance = 20;
            settings.imageSettings.outlineWidth = 12;
            settings.imageSettings.outlineColour = {200, 0, 0};
            CutoutPanel()->apply();
            const Rect room = view.contentView().bounds();
            // From parts of the window to a place on the screen, rounded down to whole pixels of
            // the view.
            const auto at = [&](const Point& p) {
                return View::convert({std::floor(room.width * p.x), std::floor(room.height * p.y)},
                                     view.contentView(), {});
            };
            const auto alone = [&] {  // the picture without anything under the mouse
                // The mouse goes aside first and the cursor's cutout is removed after that, as a
                // move over the picture can bring it up again.
                moveTo(at({0.1, 0.1}));
                SetPseudoCursor(nullptr);
                settle();
                return screen();
            };
            // Called once before the drag and once after it, so the locks of a case are off again
            // for the next.
            const auto toggleLocks = [&] {
                for (const LockBits lock : {MaterialLock, PlaneLock})
                    if (locks & lock) ToggleLock(lock);
            };
            const Rect part{at({}).x, at({}).y, room.width, room.height};
            const Image empty = alone();
            toggleLocks();
            const Point to{from.x + 0.1, from.y};
            press(at(from));
            // The stop halfway makes this a real drag: what is shown must have followed the mouse
            // and not stayed where it was pressed.
            moveTo(at({(from.x + to.x) / 2, from.y}));
            moveTo(at(to));
            const Image live = screen();
            release(at(to));
            toggleLocks();  // they show what they let through
            const Image placed = alone();
            EXPECT_EQ(PlacedCutouts(view.document())->cutoutCount(), 1);
            // The limit goes with the size of the effect. If placing changes the channels by 8 on
            // average, the live picture may be off by less than 0.4.
            const double added = difference(empty, placed, part);
            EXPECT_LT(difference(live, placed, part), 0.05 * added);

            SetPrefCutoutCursor(1);  // only its outline
            // Undo takes the placed cutout away, so that the outline is compared with the same
            // empty picture as before.
            key(U'z', CommandKey);
            CutoutPanel()->apply();
            moveTo(at(to));
            EXPECT_LT(difference(empty, screen(), part), 0.3 * added);
            // Back to the whole cutout, which the next case needs during its drag.
            SetPrefCutoutCursor(2);
            // Without changes to save, closing has nothing to ask that would hold up the loop.
            app.documents()[0]->setModified(false);
            app.documents()[0]->close();
        }
    });
}

}  // namespace
