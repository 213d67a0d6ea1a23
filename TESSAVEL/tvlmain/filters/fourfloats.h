#pragma once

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

// To the nearest values of a byte, exact halves down.
inline FourInts ToByteRange(FourFloats v) {
    const FourFloats low = {}, high = {255, 255, 255, 255};
    v = v > low ? v : low;
    v = v < high ? v : high;
    const FourInts whole = __builtin_convertvector(v, FourInts);
    return whole - (v - __builtin_convertvector(whole, FourFloats) > 0.5f);  // true is -1
}

// Red, green and blue as far as the pixel is opaque. The fourth is 0.
inline FourFloats OpaquePart(RgbaPixel p) {
    const FourFloats colour = {float(p.red), float(p.green), float(p.blue), 0};
    return p.alpha == 255 ? colour : colour * (float(p.alpha) / 255);
}
inline RgbaPixel ToOpaquePixel(FourFloats colour) {
    const FourInts bytes = ToByteRange(colour);
    return {std::uint8_t(bytes[0]), std::uint8_t(bytes[1]), std::uint8_t(bytes[2]), 255};
}
