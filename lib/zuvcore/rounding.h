#pragma once

#include <cmath>
#include <cstdint>
#include <limits>

// From real numbers to pixels. Values beyond the range give its nearest end, and what isn't a number gives 0.
namespace Zuv {

// Drops the fraction. For the pixel at or below, or at or above: ToPixel(std::floor(v)),
// ToPixel(std::ceil(v)).
inline int ToPixel(double value) {
    constexpr double lowest = std::numeric_limits<int>::min(), highest = std::numeric_limits<int>::max();
    if (!(value > lowest)) return value <= lowest ? std::numeric_limits<int>::min() : 0;
    return value < highest ? static_cast<int>(value) : std::numeric_limits<int>::max();
}

// To the nearest, halves away from zero. (The largest number below a half, for 0.5 would lift that very
// number to 1.)
inline int RoundToPixel(double value) { return ToPixel(value + std::copysign(0x1.fffffffffffffp-2, value)); }

// The same for channels of colour and coverage.
inline std::uint8_t RoundToByte(double value) {
    if (!(value > 0)) return 0;
    return value < 255 ? static_cast<std::uint8_t>(value + 0x1.fffffffffffffp-2) : 255;
}

}  // namespace Zuv
