#pragma once

#include <atomic>
#include <cstdint>

namespace Zuv {

// Finds out when two users get in each other's way in a shared structure. It isn't a lock: it never waits,
// but throws NotImplemented "Thread interlocking". The code it guards must keep its users apart by other
// means.
//
//     SharedInterlock reading(layers_);       any number at a time
//     ExclusiveInterlock writing(layers_);    alone
//
// The low 28 bits of the word count readers, the high 4 writers; 0 is free.
using InterlockWord = std::atomic<std::uint32_t>;

inline constexpr std::uint32_t InterlockReader = 1, InterlockReaderMask = 0xF0000000;
inline constexpr std::uint32_t InterlockWriter = 0x10000000, InterlockWriterMask = 0xFFFFFFFF;

// Adds to the word, or throws while one of the mask's bits is set in it.
void InterlockEnter(InterlockWord& word, std::uint32_t add, std::uint32_t mask);

// Subtracts from the word; then throws if somebody is being turned away at that very moment.
void InterlockLeave(InterlockWord& word, std::uint32_t subtract);

template <std::uint32_t Add, std::uint32_t Mask>
class InterlockGuard {
public:
    explicit InterlockGuard(InterlockWord& word) : word_(word) { InterlockEnter(word, Add, Mask); }
    ~InterlockGuard() { word_ -= Add; }  // never throws: the one who is turned away reports the collision
    InterlockGuard(const InterlockGuard&) = delete;
    InterlockGuard& operator=(const InterlockGuard&) = delete;

private:
    InterlockWord& word_;
};
using SharedInterlock = InterlockGuard<InterlockReader, InterlockReaderMask>;
using ExclusiveInterlock = InterlockGuard<InterlockWriter, InterlockWriterMask>;

}  // namespace Zuv
