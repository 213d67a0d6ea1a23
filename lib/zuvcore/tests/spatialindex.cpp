/*
 * Checks the tree of boxes against a plain look at each item. MixedItems makes reproducible boxes
 * of awkward kinds, and ExpectSearchesAgreeWithLooking runs several queries in four modes and
 * compares the two answers. FillSearchAndEmpty takes a tree through insertion, removal and
 * clearing, repeating the comparison while it is full and after two thirds of the items have gone.
 * The items vector keeps its own handles, so the counts show when the tree has let go.
 */
#include "zuvcore/spatialindex.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

using namespace Zuv;

namespace {

template <int N>
struct Item : SILeaf<N> {
    explicit Item(const Extent<N>& place) { this->box = place; }
};

// Boxes spread widely, crowded in one spot, stacked on one point, flat, and without any extent.
template <int N>
std::vector<Handle<Item<N>>> MixedItems(std::size_t count) {
    std::mt19937 random(1);
    std::uniform_real_distribution<> wide(0, 1000), narrow(0, 3);
    std::vector<Handle<Item<N>>> items;
    for (std::size_t i = 0; i < count; ++i) {
        Point<N> a, b;
        for (int k = 0; k < N; ++k) {
            // Items 0, 4 and 8 crowd between 500 and 503; items 1, 17 and 33 get 250 on each axis
            // and so share one point; most others start anywhere.
            a[k] = i % 4 == 0 ? 500 + narrow(random) : i % 16 == 1 ? 250 : wide(random);
            b[k] = i % 4 == 1 ? a[k] : a[k] + narrow(random);
        }
        // Items 7, 57, 107 and so on get an empty box, which the tree must take in and give back
        // too.
        items.push_back(MakeHandle<Item<N>>(i % 50 == 7 ? Extent<N>() : Extent<N>(a, b)));
    }
    return items;
}

template <int N>
Extent<N> Cube(double from, double to) {
    Extent<N> e;
    for (int k = 0; k < N; ++k) e.min[k] = from, e.max[k] = to;
    return e;
}

template <int N>
void ExpectSearchesAgreeWithLooking(const SITree<Item<N>, N>& tree,
                                    const std::vector<Handle<Item<N>>>& items) {
    using Tree = SITreeBase<N>;
    for (const Extent<N>& query : {Cube<N>(0, 2000), Cube<N>(250, 250), Cube<N>(490, 501), Cube<N>(100, 400)})
        for (const auto mode : {Tree::All, Tree::Inside, Tree::Overlapping, Tree::Outside}) {
            std::vector<SILeaf<N>*> found, expected;
            for (auto at = tree.begin(mode, query); !at.atEnd(); ++at) found.push_back(&*at);
            for (const auto& item : items) {
                const bool overlaps = !(item->box & query).isEmpty();
                const bool wanted = mode == Tree::Inside        ? item->box.isInside(query)
                                    : mode == Tree::Overlapping ? overlaps
                                    : mode == Tree::Outside     ? !overlaps
                                                                : true;
                if (wanted) expected.push_back(item.get());
            }
            // The order of a search does not count here. Sorting makes the lists comparable, and
            // an item found twice would still show as a difference.
            std::sort(found.begin(), found.end());
            std::sort(expected.begin(), expected.end());
            EXPECT_EQ(found, expected) << "mode " << mode << " from " << query.min.x;
        }
    // An empty query finds nothing, even in the mode that otherwise takes everything.
    EXPECT_TRUE(tree.begin(Tree::All, Extent<N>()).atEnd());
}

template <int N>
void FillSearchAndEmpty(const Extent<N>& bounds) {
    auto items = MixedItems<N>(3000);
    SITree<Item<N>, N> tree(bounds);
    for (const auto& item : items) tree.insert(item);
    EXPECT_EQ(tree.size(), items.size());
    ExpectSearchesAgreeWithLooking(tree, items);

    for (const auto& item : items) EXPECT_EQ(&*tree.find(item.get()), item.get());
    std::shuffle(items.begin(), items.end(), std::mt19937(2));
    while (items.size() > 1000) {
        ASSERT_TRUE(tree.remove(items.back().get()));
        EXPECT_FALSE(tree.remove(items.back().get()));
        // Checked while items still holds its handle, which accounts for the count of 1.
        EXPECT_EQ(items.back()->refCount(), 1);
        items.pop_back();
    }
    EXPECT_EQ(tree.size(), items.size());
    ExpectSearchesAgreeWithLooking(tree, items);

    tree.clear();
    EXPECT_EQ(tree.size(), 0u);
    EXPECT_EQ(tree.bounds(), bounds);
    EXPECT_EQ(items[0]->refCount(), 1);
    EXPECT_TRUE(tree.search(Cube<N>(0, 2000)).atEnd());
}

}  // namespace

TEST(SpatialIndex, FindsInThePlaneWhatLookingAtEachItemFinds) {
    FillSearchAndEmpty<2>({});
    // Boxes start below 1000 and may reach almost 1003, so some can stick out of these bounds.
    FillSearchAndEmpty<2>(Cube<2>(0, 1000));
}

TEST(SpatialIndex, FindsInSpaceWhatLookingAtEachItemFinds) {
    FillSearchAndEmpty<3>({});
    FillSearchAndEmpty<3>(Cube<3>(0, 1000));
}

TEST(SpatialIndex, SearchesReachAsFarAsTheTolerance) {
    SITree<Item<3>, 3> tree({}, 1.0);
    tree.insert(MakeHandle<Item<3>>(Cube<3>(5, 5)));
    // Box and query are 1 apart on each axis, exactly the tolerance, which still counts.
    EXPECT_FALSE(tree.search(Cube<3>(6, 6)).atEnd());
    EXPECT_TRUE(tree.search(Cube<3>(6.1, 6.1)).atEnd());
}
