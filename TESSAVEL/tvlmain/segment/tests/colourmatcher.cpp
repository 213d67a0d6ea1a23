/*
 * Checks the matcher's nearest index against a plain search through the whole palette, and against
 * colours so alike or so undefined that they cannot be told apart.
 */
#include "tvlmain/segment/colourmatcher.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "zuvcore/random.h"

namespace {

ColourEx chance(Zuv::RandomGenerator& random) {
    return ColourEx::fromRgb(random.unit(), random.unit(), random.unit());
}

TEST(ColourMatcher, FindsWhatAPlainSearchFinds) {
    Zuv::RandomGenerator random(3);
    // An empty palette has to give a negative index, every other size an index that can be used.
    for (int size : {0, 1, 8, 9, 300}) {
        ColourPalette palette;
        for (int i = 0; i < size; ++i) palette.add(chance(random));
        const ColourMatcher matcher(palette);
        for (int i = 0; i < 500; ++i) {
            const ColourEx wanted = chance(random);
            double best = std::numeric_limits<double>::max();
            for (const PaletteEntry& entry : palette.entries)
                best = std::min(best, entry.colour.labDistanceSquared(wanted));
            const int found = matcher.nearestIndex(wanted);
            ASSERT_EQ(found < 0, size == 0);
            if (size == 0) continue;
            // Distances are compared and not indices, since two entries may lie equally near.
            EXPECT_EQ(palette.colourAt(std::size_t(found)).labDistanceSquared(wanted), best);
        }
    }
}

TEST(ColourMatcher, ColoursThatNeverPartAreNoTrouble) {
    ColourPalette palette;
    palette.add(ColourEx::fromRgb(0.5, 0.5, 0.5));
    for (int i = 0; i < 20; ++i) palette.add(ColourEx::fromLab(1e9 + i * 1e-3, 0, 0));
    for (int i = 0; i < 20; ++i) palette.add(ColourEx::fromLab(std::nan(""), i, 0));
    palette.add(ColourEx::fromRgb(0.5, 0.5, 0.5));
    // The same grey stands at 0 and, after 1 + 20 + 20 entries, at 41. The first has to win.
    EXPECT_EQ(ColourMatcher(palette).nearestIndex(ColourEx::fromRgb(0.4, 0.5, 0.5)), 0);
}

}  // namespace
