/*
 * Checks how boxes grow, meet and widen, for real coordinates and for whole pixels.
 */
#include "zuvcore/extent.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace Zuv;

TEST(Extent, GrowsFromNothing) {
    Extent<2> e;
    EXPECT_TRUE(e.isEmpty());
    // The corners may come in any order and are sorted on each axis. A NaN coordinate, further
    // down, leaves its own axis alone while the other still grows.
    e |= Extent<2>({2, 3}, {1, 4});
    EXPECT_EQ(e, (Extent<2>({1, 3}, {2, 4})));
    e |= Extent<2>();
    EXPECT_EQ(e, (Extent<2>({1, 3}, {2, 4})));
    e |= Point<2>{NAN, 9};
    EXPECT_EQ(e, (Extent<2>({1, 3}, {2, 9})));
}

TEST(Extent, IntersectionIsEmptyOnlyWhenNothingIsShared) {
    const Extent<2> a({0, 0}, {1, 1});
    EXPECT_EQ(a & Extent<2>({2, 0}, {3, 1}), Extent<2>::emptyExtent);
    // Boxes that just touch share one point, which is a box of no size but not an empty one.
    const Extent<2> corner = a & Extent<2>({1, 1}, {2, 2});
    EXPECT_FALSE(corner.isEmpty());
    EXPECT_EQ(corner, (Extent<2>({1, 1}, {1, 1})));
}

TEST(Extent, MarginsAndCorners) {
    // Each bit of the corner's number picks the upper bound of an axis: 5 is 1 + 4, so x and z are
    // upper and y is lower.
    EXPECT_EQ((Extent<3>({0, 0, 0}, {1, 2, 3}).corner(5)), (Point<3>{1, 0, 3}));
    const Extent<2> flat({0, 0}, {1, 5});
    // The x side would turn into 1 to 0, which empties the whole box although y still has room.
    EXPECT_EQ(flat.expanded(-1), Extent<2>::emptyExtent);
    EXPECT_EQ(flat.expanded(1), (Extent<2>({-1, -1}, {2, 6})));
    EXPECT_TRUE(Extent<2>().expanded(10).isEmpty());
    EXPECT_TRUE((Extent<3>::wholeSpace.contains({1e300, -1e300, 0})));
}

TEST(Extent, TellsWhetherAReplacedMemberMayHaveReachedABound) {
    const auto cube = [](double lo, double hi) { return Extent<3>({lo, lo, lo}, {hi, hi, hi}); };
    const struct {
        Extent<3> removed, added, grown;
        bool exact;
    } cases[] = {
        {cube(0, 5), cube(2, 3), cube(0, 10), false},
        {cube(1, 5), cube(2, 3), cube(0, 10), true},
        {cube(0, 5), cube(-1, 3), cube(-1, 10), true},
    };
    for (const auto& c : cases) {
        Extent<3> members = cube(0, 10);
        // False means that the box may now be too large: the removed cube touched the bound at 0
        // and the added one doesn't reach it. The box isn't shrunk. In the last case the new cube
        // goes beyond 0 to -1, so the result is exact again.
        EXPECT_EQ(members.growReplacing(c.removed, c.added), c.exact);
        EXPECT_EQ(members, c.grown);
    }
}

TEST(IntExtent, HoldsItsCornerPixels) {
    const IntExtent e({5, 7}, {2, 9});
    EXPECT_EQ(e.lower(), (IntPoint{2, 7}));
    EXPECT_EQ(e.upper(), (IntPoint{5, 9}));
    EXPECT_TRUE(e.isInside(e));
    EXPECT_FALSE(e.isProperlyInside(e));
    // Both bounds belong to the extent, so the two share the pixels at x = 5. Starting from 6
    // instead, nothing is shared.
    EXPECT_FALSE((e & IntExtent({5, 9}, {8, 8})).isEmpty());
    EXPECT_EQ((e & IntExtent({6, 7}, {8, 9})), IntExtent::emptyExtent);
    IntExtent grown;
    grown.include({3, 3});
    EXPECT_EQ(grown, (IntExtent({3, 3}, {3, 3})));
}
