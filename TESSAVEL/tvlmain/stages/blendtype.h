#pragma once

#include "zuvcore/rounding.h"
#include "zuvvumo/pixel.h"

// How colour meets what lies under it. Layers, cutouts and the blend stage store these numbers.
enum class BlendType : int {
    Normal,
    Multiply,
    Tint,
    Screen,
    Dissolve,
    Lighten,
    Darken,
    Difference,
    Exclusion,
    HardLight,
    Overlay,
    ColourDodge,
    ColourBurn,
    SoftLight,
    Hue,
    Luminosity,
    Saturation,
    Chroma,
    Count,  // of them all
};
inline constexpr int BlendTypeCount = int(BlendType::Count);

// The number of the message that names a blend type.
int BlendModeMessage(int type);

// The share of the way from one pixel to another, each counting as much as it shows.
inline RgbaPixel PixelTowards(RgbaPixel from, RgbaPixel to, float share) {
    const float fromWeight = float(from.alpha) * (1 - share), toWeight = float(to.alpha) * share;
    const float alpha = fromWeight + toWeight;
    if (alpha <= 0) return {};
    const auto channel = [&](int a, int b) {
        return Zuv::RoundToByte((float(a) * fromWeight + float(b) * toWeight) / alpha);
    };
    return {channel(from.red, to.red), channel(from.green, to.green), channel(from.blue, to.blue),
            Zuv::RoundToByte(alpha)};
}

// Blends source[i] onto destination[i] for i in [first, end). A type acts as far as there is something under
// the source: over what can be seen through, that shows as it is. Its alpha is scaled by the opacity; (x, y)
// is the document pixel of index 0, which fixes the pattern of Dissolve. A number that is no blend type
// changes nothing, nor does an empty pixel, not even the colour of one that is clear: a layer without
// anything there can be left out. Of a cube map the size of its faces is needed, so that all copies of a
// pixel dissolve alike.
void BlendRgbaRow(RgbaPixel* destination, const RgbaPixel* source, int type, float opacity, int first,
                  int end, int x, int y, int cubeFace = 0);

// The same for paint, whose strength is its coverage times the opacity. What lies under it is read from its
// own row: the layer as it was when the run began. Paint with alphas takes the place of that instead of lying
// on it: the layer becomes as opaque. Types that mix colours lay it nevertheless, as far as it is opaque.
void BlendPaintRow(RgbaPixel* destination, const RgbPixel* paint, const RgbaPixel* under, int type,
                   float opacity, const float* coverage, int first, int end, int x, int y, int cubeFace = 0,
                   const std::uint8_t* alpha = nullptr);

// Moves each of the colours towards the paint of one more mark, by the mark's share of all that covers the
// pixel.
void MixMarkRow(RgbPixel* mixed, const RgbPixel* paint, const float* mark, const float* covered, int count);
// The same for paint with alphas.
void MixMarkRow(RgbPixel* mixed, std::uint8_t* mixedAlpha, const RgbPixel* paint, const std::uint8_t* alpha,
                const float* mark, const float* covered, int count);
