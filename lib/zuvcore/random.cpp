#include "zuvcore/random.h"

#include <algorithm>
#include <bit>

namespace Zuv {

RandomGenerator& SharedRandom() {
    thread_local RandomGenerator generator;
    return generator;
}

namespace {

// Feedback of shift registers by their width in bits. Each runs through all numbers of that width but 0.
constexpr std::uint32_t dissolveMasks[33] = {
    0,         0,         0x3,        0x6,        0xC,        0x14,       0x30,     0x60,      0xB8,
    0x110,     0x240,     0x500,      0xCA0,      0x1B00,     0x3500,     0x6000,   0xB400,    0x12000,
    0x20400,   0x72000,   0x90000,    0x140000,   0x300000,   0x420000,   0xD80000, 0x1200000, 0x3880000,
    0x7200000, 0x9000000, 0x14000000, 0x32800000, 0x48000000, 0xA3000000,
};

}  // namespace

ScatteredOrder::ScatteredOrder(std::uint32_t count, std::uint32_t start)
    : count_(count), state_(std::min(start, count - 1) + 1), taps_(dissolveMasks[std::bit_width(count)]) {}

std::uint32_t ScatteredOrder::next() {
    if (count_ == 1) return 0;  // a register of one bit doesn't move
    do state_ = (state_ >> 1) ^ (state_ & 1 ? taps_ : 0);
    while (state_ > count_);
    return state_ - 1;
}

}  // namespace Zuv
