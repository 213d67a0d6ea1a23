#pragma once

#include <cstdint>

namespace Zuv {

// The same seed gives the same numbers on every machine: x <- 16807 x mod (2^31 - 1).
class RandomGenerator {
public:
    static constexpr std::uint32_t Largest = 0x7FFFFFFE;

    explicit constexpr RandomGenerator(std::uint32_t start = 1) { seed(start); }
    constexpr void seed(std::uint32_t start) {
        state_ = start % (Largest + 1);
        if (state_ == 0) state_ = 1;  // 0 would only ever give 0
    }
    constexpr std::uint32_t next() {  // 1 to Largest
        state_ = static_cast<std::uint32_t>(std::uint64_t{16807} * state_ % (Largest + 1));
        return state_;
    }
    constexpr double unit() { return next() / double{Largest + 1u}; }  // between 0 and 1, neither included

private:
    std::uint32_t state_;
};

// For all who need chance and no sequence of their own. Each thread has one; tests seed it.
RandomGenerator& SharedRandom();

// A quicker, coarser one for draws in the middle of a mark: s <- 69069 s + 1 mod 2^32. Each user keeps its
// own.
class QuickRandom {
public:
    explicit constexpr QuickRandom(std::uint32_t start) : state_(start) {}
    constexpr std::uint32_t next() { return state_ = state_ * 69069u + 1u; }
    constexpr double unit() { return next() / 4294967295.0; }  // 0 to 1, both included

private:
    std::uint32_t state_;
};

// Visits the numbers from 0 to count - 1 in an order that looks random, without a list of them: each once,
// the start last, and then all over again. The count is at least 1.
class ScatteredOrder {
public:
    ScatteredOrder(std::uint32_t count, std::uint32_t start);
    std::uint32_t next();

private:
    std::uint32_t count_, state_, taps_;
};

}  // namespace Zuv
