#pragma once

#include <cstdint>

#include "zuvcore/point.h"

#include "zuvcore/point.h"

// A colour pixel as every plane, stage row and view buffer holds it. Alpha 0 is transparent and isn't
// multiplied in.
struct RgbaPixel {
    std::uint8_t red = 0, green = 0, blue = 0, alpha = 0;

    friend bool operator==(const RgbaPixel&, const RgbaPixel&) = default;
};
static_assert(sizeof(RgbaPixel) == 4);

struct RgbPixel {
    std::uint8_t red = 0, green = 0, blue = 0;

    friend bool operator==(const RgbPixel&, const RgbPixel&) = default;
};
static_assert(sizeof(RgbPixel) == 3);

// How a colour looks on white paper.
inline RgbPixel OverWhite(RgbaPixel p) {
    const auto channel = [&](int c) { return std::uint8_t(c * p.alpha / 255 + 255 - p.alpha); };
    return {channel(p.red), channel(p.green), channel(p.blue)};
}
// The pixel so opaque that looks so there, as nearly as there is one.
inline RgbaPixel FromOverWhite(RgbPixel seen, std::uint8_t alpha) {
    if (alpha == 0) return {};
    if (alpha == 255) return {seen.red, seen.green, seen.blue, 255};
    const auto channel = [&](int c) {
        const int missing = ((255 - c) * 255 + alpha / 2) / alpha;
        return std::uint8_t(missing > 255 ? 0 : 255 - missing);
    };
    return {channel(seen.red), channel(seen.green), channel(seen.blue), alpha};
}

// A position in a document: column x of row y, row 0 on top.
using PixelPoint = Zuv::IntPoint;

// The depth code of a pixel at which nothing stands. It is also the farthest depth a view reaches.
inline constexpr std::uint32_t NoDepth = 0xFFFFFFFF;
