// Inserting and finding in a spatial index of growing size, against a std::map of the same size. The map's
// time grows with the logarithm of its size, so a ratio that doesn't rise says the same of the index.
#include "zuvcore/spatialindex.h"

#include <algorithm>
#include <map>
#include <random>
#include <vector>

#include "ratio.h"

using namespace Zuv;

namespace {

// Filled makes point leaves with random coordinates and puts the same handles into an SITree and a
// multimap keyed by x. It makes Batch more of them than asked for and keeps these out of both.
// InsertAndRemove adds the spare ones and takes them out again, so that the next round starts with
// the same size; Find looks up leaves that are inside. In each round the tree's turn comes before
// the map's, and Find relies on that order.
constexpr int Batch = 1000;

template <int N>
struct Filled {
    explicit Filled(std::size_t count) : tree(Region()) {
        std::uniform_real_distribution<> coordinate(0, 1e6);
        for (std::size_t i = 0; i < count + Batch; ++i) {
            auto leaf = MakeHandle<SILeaf<N>>();
            // Each leaf is a point, its min equal to its max. The generator keeps its default
            // seed, so the points are the same in each run.
            for (int k = 0; k < N; ++k) leaf->box.min[k] = leaf->box.max[k] = coordinate(random);
            if (i < count) insert(leaf);
            (i < count ? inside : outside).push_back(leaf);
        }
        // Find goes through this vector in order. Shuffled, it doesn't ask for leaves in the order
        // in which they were made.
        std::shuffle(inside.begin(), inside.end(), random);
    }

    static Extent<N> Region() {
        Extent<N> region;
        for (int k = 0; k < N; ++k) region.min[k] = 0, region.max[k] = 1e6;
        return region;
    }
    void insert(const Handle<SILeaf<N>>& leaf) {
        tree.insert(leaf);
        map.emplace(leaf->box.min.x, leaf);
    }

    std::mt19937 random;
    SITree<SILeaf<N>, N> tree;
    std::multimap<double, Handle<SILeaf<N>>> map;
    std::vector<Handle<SILeaf<N>>> inside, outside;
};

template <int N>
void InsertAndRemove(benchmark::State& state) {
    Filled<N> filled(state.range(0));
    CompareWithPlain(
        state,
        [&] {
            for (const auto& leaf : filled.outside) filled.tree.insert(leaf);
            for (const auto& leaf : filled.outside) filled.tree.remove(leaf.get());
        },
        [&] {
            for (const auto& leaf : filled.outside) filled.map.emplace(leaf->box.min.x, leaf);
            for (const auto& leaf : filled.outside) filled.map.erase(leaf->box.min.x);
        });
}

template <int N>
void Find(benchmark::State& state) {
    Filled<N> filled(state.range(0));
    // Both ways share this position. The tree reads from it without moving it, then the map moves
    // it on by Batch, so both look up the same 1000 leaves. With 10,000 inside, a round takes a
    // tenth of them and the next round the following tenth.
    std::size_t at = 0;
    CompareWithPlain(
        state,
        [&] {
            for (int i = 0; i < Batch; ++i)
                benchmark::DoNotOptimize(
                    &*filled.tree.search(filled.inside[(at + i) % filled.inside.size()]->box));
        },
        [&] {
            for (int i = 0; i < Batch; ++i, ++at)
                benchmark::DoNotOptimize(
                    filled.map.find(filled.inside[at % filled.inside.size()]->box.min.x));
        });
}

}  // namespace

BENCHMARK(InsertAndRemove<2>)->RangeMultiplier(10)->Range(1000, 1000000)->UseManualTime();
BENCHMARK(InsertAndRemove<3>)->RangeMultiplier(10)->Range(1000, 1000000)->UseManualTime();
BENCHMARK(Find<2>)->RangeMultiplier(10)->Range(1000, 1000000)->UseManualTime();
BENCHMARK(Find<3>)->RangeMultiplier(10)->Range(1000, 1000000)->UseManualTime();
