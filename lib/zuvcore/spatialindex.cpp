#include "zuvcore/spatialindex.h"

#include <algorithm>
#include <array>
#include <vector>

namespace Zuv {
namespace {

constexpr std::size_t Crowd = 30;         // leaves that a region takes before it is to be divided
constexpr int DeepestLevel = 40;          // isn't divided any more: enough for a detail in a wide scene,
constexpr double SmallestDiagonal = 2.0;  // and no more is a region whose leaves lie closer together

template <int N>
bool Overlap(const Extent<N>& a, const Extent<N>& b) {
    for (int k = 0; k < N; ++k)
        if (!(a.min[k] <= b.max[k] && b.min[k] <= a.max[k])) return false;
    return true;
}

}  // namespace

template <int N>
struct SITreeBase<N>::Node {
    static constexpr int Children = 1 << N;
    using Siblings = std::array<Node, Children>;

    // The child that a box belongs to, or -1 when it reaches across the centre or is empty.
    int quadrant(const Extent<N>& box) const {
        if (box.isEmpty()) return -1;
        int result = 0;
        for (int k = 0; k < N; ++k) {
            if (box.max[k] <= centre[k]) continue;
            if (!(box.min[k] >= centre[k])) return -1;
            result |= 1 << k;
        }
        return result;
    }

    void insert(const Handle<SILeaf<N>>& leaf) {
        if (!children && leaves.size() >= Crowd) divide();
        const int child = children ? quadrant(leaf->box) : -1;
        if (child >= 0) {
            (*children)[child].insert(leaf);
        } else {
            leaves.push_back(leaf);
            ownBox |= leaf->box;
        }
        subtreeBox |= leaf->box;
    }

    // Does nothing where that wouldn't spread the leaves.
    void divide() {
        if (depth >= DeepestLevel || ownBox.isEmpty() ||
            (ownBox.max - ownBox.min).length() < SmallestDiagonal)
            return;
        const Extent<N> region = bounds.isEmpty() ? ownBox : ownBox | bounds;
        for (int k = 0; k < N; ++k) centre[k] = region.min[k] * 0.5 + region.max[k] * 0.5;

        std::array<std::size_t, Children + 1> groups{};  // the first one stays here
        for (const auto& leaf : leaves) ++groups[quadrant(leaf->box) + 1];
        const std::size_t largest = *std::max_element(groups.begin(), groups.end());
        if (largest < 2 * Crowd && largest > leaves.size() / 2) return;

        auto parts = std::make_unique<Siblings>();
        for (int i = 0; i < Children; ++i) {
            Node& part = (*parts)[i];
            part.parent = this;
            part.index = i;
            part.depth = depth + 1;
            if (!bounds.isEmpty()) part.bounds = Extent<N>(region.corner(i), centre);
        }
        for (const auto& leaf : leaves)
            if (const int child = quadrant(leaf->box); child >= 0) (*parts)[child].insert(leaf);
        std::erase_if(leaves, [this](const auto& leaf) { return quadrant(leaf->box) >= 0; });
        children = std::move(parts);
        updateOwnBox();
    }

    void updateOwnBox() {
        ownBox = {};
        for (const auto& leaf : leaves) ownBox |= leaf->box;
    }

    // False when it was right already.
    bool updateSubtreeBox() {
        const Extent<N> old = subtreeBox;
        subtreeBox = ownBox;
        if (children)
            for (const Node& child : *children) subtreeBox |= child.subtreeBox;
        return subtreeBox != old;
    }

    // The next one when children follow their parent.
    Node* following(bool skipChildren) {
        if (children && !skipChildren) return &children->front();
        Node* node = this;
        while (node->parent && node->index == Children - 1) node = node->parent;
        return node->parent ? &(*node->parent->children)[node->index + 1] : nullptr;
    }

    std::vector<Handle<SILeaf<N>>> leaves;  // in the order they came
    Extent<N> ownBox, subtreeBox;           // around the leaves here, and with those of the children
    Extent<N> bounds;
    Point<N> centre;
    std::unique_ptr<Siblings> children;
    Node* parent = nullptr;
    int index = 0;  // among its siblings: bit k is set on the upper side of axis k
    int depth = 1;
};

template <int N>
SITreeBase<N>::SITreeBase() : root(std::make_unique<Node>()) {}
template <int N>
SITreeBase<N>::~SITreeBase() = default;

template <int N>
void SITreeBase<N>::clear() {
    root = std::make_unique<Node>();
    count = 0;
}

template <int N>
void SITreeBase<N>::setBounds(const Extent<N>& region) {
    root->bounds = region;
}

template <int N>
const Extent<N>& SITreeBase<N>::bounds() const {
    return root->bounds;
}

template <int N>
void SITreeBase<N>::insert(Handle<SILeaf<N>> leaf) {
    root->insert(leaf);
    ++count;
}

template <int N>
bool SITreeBase<N>::remove(const SILeaf<N>* leaf) {
    const Iterator at = find(leaf);
    if (at.atEnd()) return false;
    erase(at);
    return true;
}

template <int N>
typename SITreeBase<N>::Iterator SITreeBase<N>::find(const SILeaf<N>* leaf) const {
    Node* node = root.get();
    for (int child; node->children && (child = node->quadrant(leaf->box)) >= 0;)
        node = &(*node->children)[child];

    Iterator found;
    for (std::size_t i = 0; i < node->leaves.size(); ++i)
        if (node->leaves[i]->compare(leaf)) {
            found.leaf = node->leaves[i].get();
            found.node = node;
            found.position = i;
            found.query = Extent<N>::wholeSpace;
            break;
        }
    return found;
}

template <int N>
void SITreeBase<N>::erase(const Iterator& at) {
    if (at.atEnd()) return;
    at.node->leaves.erase(at.node->leaves.begin() + at.position);
    --count;
    at.node->updateOwnBox();
    for (Node* node = at.node; node && node->updateSubtreeBox();) node = node->parent;
}

template <int N>
typename SITreeBase<N>::Iterator SITreeBase<N>::begin(SearchMode mode, const Extent<N>& box) const {
    Iterator at;
    if (box.isEmpty()) return at;
    at.node = root.get();
    at.mode = mode;
    at.query = box;
    at.settle();
    return at;
}

template <int N>
typename SITreeBase<N>::Iterator& SITreeBase<N>::Iterator::operator++() {
    ++position;
    settle();
    return *this;
}

template <int N>
bool SITreeBase<N>::Iterator::matches(const Extent<N>& box) const {
    switch (mode) {
        case Inside:
            return box.isInside(query);
        case Overlapping:
            return Overlap(box, query);
        case Outside:
            return !Overlap(box, query);
        default:
            return true;
    }
}

// Moves to the first match at or after the position.
template <int N>
void SITreeBase<N>::Iterator::settle() {
    // The root is always looked through: items without any extent stay there.
    const auto passes = [this](const Extent<N>& box) {
        return (mode == Inside || mode == Overlapping) && node->parent && !Overlap(box, query);
    };
    while (node) {
        const bool skipAll = passes(node->subtreeBox);
        if (!skipAll && !passes(node->ownBox))
            for (; position < node->leaves.size(); ++position)
                if (matches(node->leaves[position]->box)) {
                    leaf = node->leaves[position].get();
                    return;
                }
        node = node->following(skipAll);
        position = 0;
    }
    leaf = nullptr;
}

template class SITreeBase<2>;
template class SITreeBase<3>;

}  // namespace Zuv
