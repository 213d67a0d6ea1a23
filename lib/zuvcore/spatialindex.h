#pragma once

#include <cstddef>
#include <memory>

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

// Items by where they are, in two or three dimensions. Inserting and finding one takes a time that grows with
// the logarithm of their number, unless they crowd in one spot. A region that holds too many items is divided
// about a centre into 2^N; an item that reaches across the centre stays with the undivided region.
template <int N>
class SITreeBase {
    struct Node;

public:
    enum SearchMode { All, Inside, Overlapping, Outside };
    class Iterator;

    SITreeBase();
    ~SITreeBase();

    std::size_t size() const { return count; }
    void clear();  // forgets the bounds too

    // The region that items are expected in. A tree with bounds is divided about their middle, one without
    // about the middle of the items that it holds at that moment.
    void setBounds(const Extent<N>& region);
    const Extent<N>& bounds() const;  // empty when there are none

    void insert(Handle<SILeaf<N>> leaf);
    bool remove(const SILeaf<N>* leaf);  // false when it isn't in the tree

    Iterator find(const SILeaf<N>* leaf) const;  // at its end when the item isn't in the tree
    void erase(const Iterator& at);              // what find has found

    // Steps through the items whose boxes stand to the given one as the mode says; touching counts as
    // overlapping. An empty box finds nothing. The tree must not change meanwhile.
    Iterator begin(SearchMode mode, const Extent<N>& box) const;

private:
    std::unique_ptr<Node> root;
    std::size_t count = 0;
};

template <int N>
class SITreeBase<N>::Iterator {
public:
    bool atEnd() const { return !leaf; }
    SILeaf<N>& operator*() const { return *leaf; }
    SILeaf<N>* operator->() const { return leaf; }
    Iterator& operator++();

private:
    friend SITreeBase;
    bool matches(const Extent<N>& box) const;
    void settle();

    SILeaf<N>* leaf = nullptr;
    Node* node = nullptr;
    std::size_t position = 0;  // of the leaf in its node
    SearchMode mode = All;
    Extent<N> query;
};

// A tree of items of type T, which derives from SILeaf<N>. It keeps its bounds when it is cleared.
template <class T, int N>
class SITree : public SITreeBase<N> {
public:
    // Searches reach further than their box by the tolerance.
    explicit SITree(const Extent<N>& region = {}, double searchTolerance = 0) : tolerance(searchTolerance) {
        this->setBounds(region);
    }

    void clear() {
        const Extent<N> region = this->bounds();
        SITreeBase<N>::clear();
        this->setBounds(region);
    }

    // for (auto at = tree.search(box); !at.atEnd(); ++at) use(*at);
    class Iterator : public SITreeBase<N>::Iterator {
    public:
        explicit Iterator(const typename SITreeBase<N>::Iterator& at) : SITreeBase<N>::Iterator(at) {}
        T& operator*() const { return static_cast<T&>(SITreeBase<N>::Iterator::operator*()); }
        T* operator->() const { return &**this; }
    };
    Iterator search(const Extent<N>& box) const {
        return Iterator(this->begin(SITreeBase<N>::Overlapping, box.expanded(tolerance)));
    }

private:
    double tolerance;
};

}  // namespace Zuv
