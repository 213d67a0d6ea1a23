#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <cstring>

#include "zuvvumo/pixel.h"

// Four numbers that are worked on at once: neighbours in a row, or the channels of a pixel.
using FourFloats = float __attribute__((vector_size(16)));
using FourInts = std::int32_t __attribute__((vector_size(16)));

inline FourFloats LoadFour(const float* from) {
    FourFloats four;
    std::memcpy(&four, from, sizeof four);
    return four;
}

// The compiler has an instruction for each of these steps, but none for the whole.
inline FourInts ChannelsOf(RgbaPixel p) {
    using Bytes = std::uint8_t __attribute__((vector_size(16)));
    using Words = std::uint16_t __attribute__((vector_size(16)));
    const auto bytes = Bytes(FourInts{std::bit_cast<std::int32_t>(p)});
    const auto words = Words(
        __builtin_shuffle(bytes, Bytes{}, Bytes{0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23}));
    return FourInts(__builtin_shuffle(words, Words{}, Words{0, 8, 1, 9, 2, 10, 3, 11}));
}

// Each must be from 0 to 255.
inline RgbaPixel PixelOfChannels(FourInts channels) {
    const auto [redGreen, blueAlpha] = std::bit_cast<std::array<std::uint64_t, 2>>(channels);
    const auto together = [](std::uint64_t two) { return std::uint32_t(two | two >> 24) & 0xFFFF; };
    return std::bit_cast<RgbaPixel>(together(redGreen) | together(blueAlpha) << 16);
}

// To the nearest values of a byte, exact halves down.
inline FourInts ToByteRange(FourFloats v) {
    const FourFloats low = {}, high = {255, 255, 255, 255};
    v = v > low ? v : low;
    v = v < high ? v : high;
    const FourInts whole = __builtin_convertvector(v, FourInts);
    return whole - (v - __builtin_convertvector(whole, FourFloats) > 0.5f);  // true is -1
}

// Red, green and blue as far as the pixel is opaque. The fourth is its alpha.
inline FourFloats OpaquePart(RgbaPixel p) {
    const FourFloats colour = {float(p.red), float(p.green), float(p.blue), 255};
    return p.alpha == 255 ? colour : colour * (float(p.alpha) / 255);
}
// The pixel of which that is the opaque part.
inline RgbaPixel FromOpaquePart(FourFloats part) {
    const float alpha = part[3];
    if (alpha <= 0.5f) return {};
    const FourInts bytes = ToByteRange(alpha > 254.5f ? part : part * (255 / alpha));
    return {std::uint8_t(bytes[0]), std::uint8_t(bytes[1]), std::uint8_t(bytes[2]),
            std::uint8_t(ToByteRange(part)[3])};
}
