#pragma once

#include <cstddef>
#include <new>
#include <utility>
#include <vector>

#include "zuvcore/slab.h"

namespace Zuv {

// A list whose items never move: a reference or pointer to one stays good until the item is removed. Items
// come and go at the end only.
template <class T, unsigned ItemsPerBlock = 128>
class Collection {
public:
    Collection() = default;
    Collection(const Collection& other) : Collection() { copyFrom(other); }
    Collection(Collection&& other) noexcept { swap(other); }
    ~Collection() { clear(); }
    Collection& operator=(Collection other) noexcept {
        swap(other);
        return *this;
    }

    std::size_t size() const { return count_; }
    bool empty() const { return count_ == 0; }

    T& item(std::size_t i) { return *place(i); }
    const T& item(std::size_t i) const { return *place(i); }
    T& operator[](std::size_t i) { return *place(i); }
    const T& operator[](std::size_t i) const { return *place(i); }
    T& back() { return *place(count_ - 1); }
    const T& back() const { return *place(count_ - 1); }

    // Makes a new item after the last.
    template <class... Arguments>
    T& append(Arguments&&... arguments) {
        if (count_ == blocks_.size() * ItemsPerBlock) addBlocks();
        T* item = ::new (raw(count_)) T(std::forward<Arguments>(arguments)...);
        ++count_;
        return *item;
    }
    // Removes from the end, or adds copies of a prototype.
    void resize(std::size_t count, const T& prototype) {
        while (count_ > count) removeLast();
        while (count_ < count) append(prototype);
    }
    void removeLast() {
        place(count_ - 1)->~T();
        --count_;
        // Who adds and removes one item in turn doesn't get and give back memory each time.
        while (!slabs_.empty() && (slabs_.back().firstBlock * ItemsPerBlock > count_ || count_ == 0)) {
            blocks_.resize(slabs_.back().firstBlock);
            slabs_.pop_back();
        }
    }
    void clear() {
        while (count_ > 0) removeLast();
    }
    // Adds copies of all the other's items.
    void copyFrom(const Collection& other) {
        for (const T& item : other) append(item);
    }
    void swap(Collection& other) noexcept {
        slabs_.swap(other.slabs_);
        blocks_.swap(other.blocks_);
        std::swap(count_, other.count_);
    }

    template <class Owner, class Item>
    class Iterator {
    public:
        using difference_type = std::ptrdiff_t;
        using value_type = T;

        Iterator() = default;
        Iterator(Owner* owner, std::size_t i) : owner_(owner), i_(i) {}
        Item& operator*() const { return owner_->item(i_); }
        Item* operator->() const { return &owner_->item(i_); }
        Iterator& operator++() {
            ++i_;
            return *this;
        }
        Iterator operator++(int) { return {owner_, i_++}; }
        friend bool operator==(const Iterator&, const Iterator&) = default;

    private:
        Owner* owner_ = nullptr;
        std::size_t i_ = 0;
    };
    auto begin() { return Iterator<Collection, T>(this, 0); }
    auto end() { return Iterator<Collection, T>(this, count_); }
    auto begin() const { return Iterator<const Collection, const T>(this, 0); }
    auto end() const { return Iterator<const Collection, const T>(this, count_); }

private:
    static constexpr std::size_t BlockSize = sizeof(T) * ItemsPerBlock;

    struct BlockSlab {
        Slab slab;
        std::size_t firstBlock;
    };

    // Half as many as there are.
    void addBlocks() {
        static_assert(alignof(T) <= alignof(std::max_align_t));
        const std::size_t first = blocks_.size();
        const BlockSlab& added = slabs_.emplace_back(BlockSlab{Slab((first / 2 + 1) * BlockSize), first});
        for (std::size_t at = 0; at + BlockSize <= added.slab.size(); at += BlockSize)
            blocks_.push_back(added.slab.data() + at);
    }

    void* raw(std::size_t i) const { return blocks_[i / ItemsPerBlock] + i % ItemsPerBlock * sizeof(T); }
    T* place(std::size_t i) const { return std::launder(static_cast<T*>(raw(i))); }

    std::vector<BlockSlab> slabs_;
    std::vector<std::byte*> blocks_;
    std::size_t count_ = 0;
};

}  // namespace Zuv
