/*
 * Pins down the ratios that zooming in and out leads to, by steps or by doubling, and the bounded
 * list of past zooms that back and forward walk along.
 */
#include "tessavel/documentwindow/zoomhistory.h"

#include <gtest/gtest.h>

namespace {

TEST(Zoom, GoesByStepsAndByDoubling) {
    const struct {
        ZoomRatio from;
        bool twice;
        ZoomRatio in, out;
    } cases[] = {
        {{1, 1}, false, {2, 1}, {1, 2}}, {{1, 3}, false, {1, 2}, {1, 4}}, {{2, 1}, false, {3, 1}, {1, 1}},
        {{1, 1}, true, {2, 1}, {1, 2}},  {{3, 1}, true, {6, 1}, {2, 1}},  {{2, 1}, true, {4, 1}, {1, 1}},
        {{1, 2}, true, {1, 1}, {1, 4}},  {{2, 5}, true, {1, 1}, {1, 5}},
    };
    // Halving 3:1 would give 3:2, but 2:1 is expected; doubling 2:5 likewise leads to 1:1, not to
    // 4:5.
    for (const auto& c : cases) {
        EXPECT_EQ(ZoomedIn(c.from, c.twice), c.in) << c.from.num << ":" << c.from.den << " " << c.twice;
        EXPECT_EQ(ZoomedOut(c.from, c.twice), c.out) << c.from.num << ":" << c.from.den << " " << c.twice;
    }
}

TEST(ZoomHistory, KeepsTheLast101AndDropsWhatLayAhead) {
    ZoomHistory history;
    for (int i = 1; i <= 150; ++i) history.record({{1, i}, {}});
    EXPECT_EQ(history.size(), 101u);
    int steps = 0;
    while (history.back()) ++steps;
    EXPECT_EQ(steps, 100);

    // Of 1:50 to 1:150 the view is now at the oldest. One step forward is 1:51, so 7:1 leaves just
    // 1:50, 1:51 and itself.
    history.forward();
    history.record({{7, 1}, {}});
    EXPECT_EQ(history.size(), 3u);
    EXPECT_FALSE(history.canGoForward());
    EXPECT_EQ(history.back()->zoom, (ZoomRatio{1, 51}));
}

}  // namespace
