#pragma once

#include <algorithm>
#include <cmath>

#include "zuvcore/rounding.h"
#include "zuvvumo/pixel.h"

// Hue, lightness and saturation as Zuv::Colour has them, for loops over pixels: the hue counts sixths of the
// circle from red, so that no angle is worked out.
struct Hls {
    float hue = 0, lightness = 0, saturation = 0;  // 0 to 6, 0 to 1, 0 to 1
};

inline Hls ToHls(RgbaPixel p) {
    const int top = std::max({p.red, p.green, p.blue}), bottom = std::min({p.red, p.green, p.blue});
    const int sum = top + bottom, span = top - bottom;
    Hls hls{0, float(sum) / 510, 0};
    if (span == 0) return hls;
    hls.saturation = float(span) / float(sum <= 255 ? sum : 510 - sum);
    if (p.red == top)
        hls.hue = float(p.green - p.blue) / float(span);
    else if (p.green == top)
        hls.hue = float(p.blue - p.red) / float(span) + 2;
    else
        hls.hue = float(p.red - p.green) / float(span) + 4;
    if (hls.hue < 0) hls.hue += 6;
    return hls;
}

inline RgbPixel ToRgb(const Hls& hls) {
    const float l = hls.lightness, s = hls.saturation;
    const float top = l > 0.5f ? s + l - s * l : (s + 1) * l, bottom = 2 * l - top;
    // Each channel rises, stays, falls and stays again, a third of the circle after the one before.
    const auto channel = [&](float turned) {
        const float hue = turned >= 6 ? turned - 6 : turned;
        const float share = std::clamp(std::abs(hue - 3) - 1, 0.0f, 1.0f);
        return Zuv::RoundToByte((bottom + share * (top - bottom)) * 255);
    };
    return {channel(hls.hue), channel(hls.hue + 4), channel(hls.hue + 2)};
}
