#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <type_traits>
#include <vector>

#include "kstnkr/records/krptr.h"

// Arrays that may be longer than a record: they are kept in a chain of records below the one that they belong
// to.
namespace Zuv {

inline constexpr std::size_t GreatestRecord = 164000;

// All elements' bytes. Every record of the chain is full but the last; others are passed over.
std::vector<std::byte> LoadArray(const KRPtrBase& owner, int list, std::size_t elementSize);
// Uses the records that are there, and erases those that are too many. An empty array keeps one.
void StoreArray(const KRPtrBase& owner, int list, std::uint16_t type, std::size_t elementSize,
                std::span<const std::byte> bytes);

template <class T, int List, std::uint16_t Type>
requires std::is_trivially_copyable_v<T>
struct DMSArrayVector : std::vector<T> {
    using std::vector<T>::vector;

    void getmem(const KRPtrBase& owner) {
        const std::vector<std::byte> bytes = LoadArray(owner, List, sizeof(T));
        this->resize(bytes.size() / sizeof(T));
        if (!bytes.empty()) std::memcpy(static_cast<void*>(this->data()), bytes.data(), bytes.size());
    }
    void doPutCreate(const KRPtrBase& owner) const {
        StoreArray(owner, List, Type, sizeof(T),
                   {reinterpret_cast<const std::byte*>(this->data()), this->size() * sizeof(T)});
    }
};

}  // namespace Zuv
