/*
 * Tests the splatter, which fills the whole picture with marks, one for each cell of a grid. Two
 * tests ask SplatterCells directly for its order; the others paint with a real painter and watch
 * both the picture and the progress reports. The fixture is itself the progress display, so it can
 * log those reports and press Escape at a chosen percentage.
 */
#include <set>
#include <thread>

#include "painting.h"
#include "platform/input.h"
#include "platform/testing/driver.h"
#include "platform/window.h"
#include "toolkit/progress.h"
#include "tvlmain/painter/splattercells.h"

namespace {

class Splatter : public Painting, protected ProgressDisplay {
protected:
    void SetUp() override {
        Painting::SetUp();
        SetProgressDisplay(this);
    }
    // The display is taken away before the base class tears down, so that no report reaches a
    // fixture that is half gone.
    void TearDown() override {
        SetProgressDisplay(nullptr);
        Painting::TearDown();
    }
    void begin(const std::wstring&) override { log.push_back("begin"); }
    void show(int percent) override {
        // Only this exact percentage presses the key, and setting cancelAt to -1 makes sure that
        // it happens once.
        if (percent == cancelAt) {
            Platform::Testing::keyAhead(Platform::KeyChar::Escape);
            std::this_thread::sleep_for(std::chrono::milliseconds(250));  // until it is looked for again
            cancelAt = -1;
        }
        shown = percent;
    }
    void end() override { log.push_back("end"); }

    PainterSettings splatter(int cell) {
        PainterSettings settings = still();
        settings.splatter = true;
        settings.cellSize = settings.cellSizeY = cell;
        settings.length = 1;
        settings.start = settings.end = 4;
        return settings;
    }

    std::vector<std::string> log;
    // The last percentage reported, and the one at which to cancel; -1 stands for none.
    int shown = -1, cancelAt = -1;
};

}  // namespace

// Cells cut off by the border count too: 25 pixels in cells of 10 make 3 each way, so 9. The
// stroke's point is first held inside the picture: {-5, 900} becomes {0, 24}, whose cell starts at
// {0, 20}.
TEST_F(Splatter, EveryCellComesOnceAndThatOfTheStrokeLast) {
    struct Case {
        int width, height, cell;
        PixelPoint last;
        std::uint32_t count;
    } const cases[] = {
        {25, 25, 10, {12, 24}, 9},
        {25, 25, 30, {3, 3}, 1},
        {25, 25, 10, {-5, 900}, 9},
        {300, 7, 1, {299, 6}, 2100},
    };
    for (const Case& c : cases) {
        document.reset();
        document.paintingState.dropDocumentBuffers();
        document.createNew(BlankParams(c.width, c.height));
        SplatterCells cells(document, c.last, {c.cell, c.cell, 0, false});
        ASSERT_EQ(cells.count(), c.count);
        std::set<std::pair<int, int>> seen;
        PixelPoint at;
        for (std::uint32_t i = 0; i < c.count; ++i) {
            at = cells.next();
            EXPECT_TRUE(document.tiles.contains(at.x, at.y));
            // Inside the picture neither remainder is negative, so a sum of 0 means that both are
            // 0.
            EXPECT_EQ(at.x % c.cell + at.y % c.cell, 0);
            seen.insert({at.x, at.y});
        }
        // The set drops duplicates; it reaches the full count only if no cell came twice.
        EXPECT_EQ(seen.size(), c.count);
        EXPECT_EQ(at.x, std::clamp(c.last.x, 0, c.width - 1) / c.cell * c.cell);
        EXPECT_EQ(at.y, std::clamp(c.last.y, 0, c.height - 1) / c.cell * c.cell);
    }
}

// Depth may only stay or fall from one cell to the next. A cell that jitter moves out of the
// picture counts as NoDepth, the value the comparison starts with.
TEST_F(Splatter, FarCellsComeFirst) {
    MakeRoom(document, {});
    for (const int jitter : {0, 80}) {
        SplatterCells cells(document, {}, {20, 20, jitter, true});
        std::uint32_t before = NoDepth;
        for (std::uint32_t i = 0; i < cells.count(); ++i) {
            const PixelPoint at = cells.next();
            const bool isInside = document.tiles.contains(at.x, at.y);
            const std::uint32_t depth = isInside ? document.compositeDepthAt(at.x, at.y) : NoDepth;
            EXPECT_LE(depth, before);
            before = depth;
        }
    }
}

TEST_F(Splatter, CoversThePictureWhenTheStrokeEnds) {
    document.createNew(BlankParams(200, 100));
    SetCurrentApplicator(Painter::create(splatter(10)));
    press({50, 50});
    drag({60, 50});
    // Dragging alone leaves the picture white; the marks come when the stroke is finished.
    EXPECT_EQ(totalDarkness(), 0);
    finish();
    // Each cell has its mark at its upper left corner, and the mark is small enough to leave the
    // middle, 5 pixels further on, white.
    for (int y = 0; y < 100; y += 10)
        for (int x = 0; x < 200; x += 10) {
            EXPECT_EQ(darkness(x, y), 255);
            EXPECT_EQ(darkness(x + 5, y + 5), 0);
        }
    EXPECT_EQ(log, (std::vector<std::string>{"begin", "end"}));
    EXPECT_EQ(shown, 100);
}

TEST_F(Splatter, EndsSoonAfterTheUserCancels) {
    auto window = Platform::Window::create(Platform::WindowClass::Document, {}, {100, 100, 400, 300});
    window.show();  // keys need one
    document.createNew(BlankParams(600, 600));
    cancelAt = 10;
    paintAt(splatter(2), {50, 50});
    window.dispose();
    EXPECT_GT(totalDarkness(), 0);
    // With 300 by 300 cells there is plenty left to do at 10 percent, so a last report below 20
    // shows that the work was broken off.
    EXPECT_LT(shown, 20);
    EXPECT_TRUE(document.paintingState.isPending());  // what was painted can be undone
    EXPECT_EQ(log, (std::vector<std::string>{"begin", "end"}));
}
