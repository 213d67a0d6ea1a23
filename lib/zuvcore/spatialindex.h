#pragma once

#include <array>
#include <memory>
#include <vector>

#include "zuvcore/extent.h"
#include "zuvcore/handle.h"

namespace Zuv {

// An item of a spatial index and the box it occupies, which must not change while the item is in a tree.
template <int N>
class SILeaf : public Handlable {
public:
    Extent<N> box;

    // Whether this is the item that is looked for.
    virtual bool compare(const SILeaf* other) const { return this == other; }
};

// Items by where they are, in two or three dimensions: inserting and finding one takes a time that grows with
// the logarithm of their number, as long as they don't all crowd in one spot. A region that holds too many
// items is divided about a centre into 2^N; an item that reaches across the centre stays with the undivided
// region.
template <int N>
class SITreeBase {
    struct Node;

public:
    enum SearchMode { All, Inside, Overlapping, Outside };
    class Iterator;

    SITreeBase();
    SITreeBase(const SITreeBase&) = delete;
    SITreeBase& operator=(const SITreeBase&) = delete;

    std::size_t size() const { return count; }
    void clear();  // forgets the bounds too

    // The region that items are expected in. A tree with bounds is divided about their middle, one without
    // about the middle of the items that it holds at that moment.
    void setBounds(const Extent<N>& region) { root.bounds = region; }
    const Extent<N>& bounds() const { return root.bounds; }  // empty when there are none

    void insert(Handle<SILeaf<N>> leaf);
    bool remove(const SILeaf<N>* leaf);  // false when it isn't in the tree

    // The iterator of an item, for erase; one at its end when the item isn't in the tree.
    Iterator find(const SILeaf<N>* leaf) const;
    void erase(const Iterator& at);

    // Steps through the items whose boxes stand to the given one as the mode says; touching counts as
    // overlapping. An empty box finds nothing. The tree must not change meanwhile.
    Iterator begin(SearchMode mode, const Extent<N>& box) const;

private:
    Node root;
    std::size_t count = 0;
};

template <int N>
class SITreeBase<N>::Iterator {
public:
    bool atEnd() const { return !node; }
    SILeaf<N>& operator*() const { return *node->leaves[position]; }
    SILeaf<N>* operator->() const { return &**this; }
    Iterator& operator++();

private:
    friend SITreeBase;
    bool matches(const Extent<N>& box) const;
    void settle();

    const Node* node = nullptr;
    std::size_t position = 0;
    SearchMode mode = All;
    Extent<N> query;
};

template <int N>
struct SITreeBase<N>::Node {
    static constexpr int Children = 1 << N;

    void insert(Handle<SILeaf<N>>&& leaf);
    void divide();
    int quadrant(const Extent<N>& box) const;  // -1 for a box that belongs to no single child
    bool updateExtent();
    const Node* following(bool skipChildren) const;

    std::vector<Handle<SILeaf<N>>> leaves;  // in the order they came
    Extent<N> ownBox, subtreeBox;           // around the leaves here; around those of the children too
    Extent<N> bounds;
    Point<N> centre;
    std::unique_ptr<std::array<Node, Children>> children;
    Node* parent = nullptr;
    int index = 0;  // among the parent's children: bit k is set on the upper side of axis k
    int depth = 1;
};

// A tree of items of type T, derived from SILeaf<N>.
template <class T, int N>
class SITree : public SITreeBase<N> {
public:
    // Searches reach further than their box by the tolerance.
    explicit SITree(const Extent<N>& region = {}, double searchTolerance = 0) : tolerance(searchTolerance) {
        this->setBounds(region);
    }

    void clear() {  // keeps the bounds
        const Extent<N> region = this->bounds();
        SITreeBase<N>::clear();
        this->setBounds(region);
    }

    // for (auto at = tree.search(box); !at.atEnd(); ++at) use(*at);
    class Iterator : public SITreeBase<N>::Iterator {
    public:
        Iterator(const typename SITreeBase<N>::Iterator& at) : SITreeBase<N>::Iterator(at) {}
        T& operator*() const { return static_cast<T&>(SITreeBase<N>::Iterator::operator*()); }
        T* operator->() const { return &**this; }
    };
    Iterator search(const Extent<N>& box) const {
        return this->begin(SITreeBase<N>::Overlapping, box.expanded(tolerance));
    }

private:
    double tolerance;
};

}  // namespace Zuv
