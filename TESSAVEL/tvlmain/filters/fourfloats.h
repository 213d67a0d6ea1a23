#pragma once

#include <cstdint>

#include "zuvvumo/pixel.h"

// The channels of a pixel, worked on at once.
using FourFloats = float __attribute__((vector_size(16)));

// Red, green and blue as far as the pixel is opaque. The fourth is 0.
inline FourFloats OpaquePart(RgbaPixel p) {
    const FourFloats colour = {float(p.red), float(p.green), float(p.blue), 0};
    return p.alpha == 255 ? colour : colour * (float(p.alpha) / 255);
}

// To the nearest bytes, exact halves down; opaque.
inline RgbaPixel ToPixelBytes(FourFloats v) {
    using FourInts = std::int32_t __attribute__((vector_size(16)));
    const FourFloats low = {}, high = {255, 255, 255, 255};
    v = v > low ? v : low;
    v = v < high ? v : high;
    FourInts whole = __builtin_convertvector(v, FourInts);
    whole -= v - __builtin_convertvector(whole, FourFloats) > 0.5f;  // true is -1
    return {std::uint8_t(whole[0]), std::uint8_t(whole[1]), std::uint8_t(whole[2]), 255};
}
