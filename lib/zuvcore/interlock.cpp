#include "zuvcore/interlock.h"

#include <array>

#include "zuvcore/errors.h"

namespace Zuv {

namespace {

// How many callers are looking a second time at a word they found taken. Words share the 16 counters by a
// hash of their address, so one who leaves may be told of a collision on another word.
std::atomic<std::int32_t>& CheckCounter(const InterlockWord& word) {
    static std::array<std::atomic<std::int32_t>, 16> counters;
    const auto address = static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(&word));
    return counters[(address * 0x9E3779B4u) >> 28];
}

[[noreturn]] void ThrowCollision() { throw NotImplemented(L"Thread interlocking"); }

}  // namespace

void InterlockEnter(InterlockWord& word, std::uint32_t add, std::uint32_t mask) {
    std::uint32_t value = word;
    do {
        if (value & mask) {
            std::atomic<std::int32_t>& checks = CheckCounter(word);
            ++checks;
            value = word;
            --checks;
            if (value & mask) ThrowCollision();
        }
    } while (!word.compare_exchange_weak(value, value + add));
}

void InterlockLeave(InterlockWord& word, std::uint32_t subtract) {
    word -= subtract;
    if (CheckCounter(word) != 0) ThrowCollision();
}

}  // namespace Zuv
