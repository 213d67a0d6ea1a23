/*
 * Checks that ShareAmongCores runs its function once for each index, also when nested, and that an
 * exception comes out after the workers have stopped, leaving the function usable again.
 */
#include "zuvcore/parallel.h"

#include <gtest/gtest.h>

#include <atomic>
#include <stdexcept>
#include <vector>

TEST(ShareAmongCores, DoesEachPartOnceAlsoWithinOthers) {
    std::vector<std::atomic<int>> done(50 * 40);
    // i * 40 + j gives each pair its own counter, up to 49 * 40 + 39 = 1999.
    ShareAmongCores(50, [&](int i) { ShareAmongCores(40, [&](int j) { ++done[std::size_t(i * 40 + j)]; }); });
    for (const auto& times : done) EXPECT_EQ(times, 1);
}

TEST(ShareAmongCores, AnExceptionComesOutWhenNobodyWorksAnyMore) {
    std::atomic<int> working{0};
    const auto fail = [&](int i) {
        ++working;
        const bool fails = i == 20;
        --working;
        if (fails) throw std::runtime_error("enough");
    };
    EXPECT_THROW(ShareAmongCores(1000, fail), std::runtime_error);
    // A part still running when the exception arrived could show here as a count above 0.
    EXPECT_EQ(working, 0);
    ShareAmongCores(10, [&](int) { ++working; });
    EXPECT_EQ(working, 10);
}
