#pragma once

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

// Blends source[i] onto destination[i] for i in [first, end). A type acts as far as there is something under
// the source: over what can be seen through, that shows as it is. Its alpha is scaled by the opacity; (x, y)
// is the document pixel of index 0, which fixes the pattern of Dissolve. A number that is no blend type
// changes nothing, nor does an empty pixel, not even the colour of one that is clear: a layer without
// anything there can be left out. Of a cube map the size of its faces is needed, so that all copies of a
// pixel dissolve alike.
void BlendRgbaRow(RgbaPixel* destination, const RgbaPixel* source, int type, float opacity, int first,
                  int end, int x, int y, int cubeFace = 0);

// The same for paint without alpha, whose strength is its coverage times the opacity. What lies under it is
// read from its own row: the layer as it was when the run began.
void BlendPaintRow(RgbaPixel* destination, const RgbPixel* paint, const RgbaPixel* under, int type,
                   float opacity, const float* coverage, int first, int end, int x, int y, int cubeFace = 0);

// Moves each of the colours towards the paint of one more mark, by the mark's share of all that covers the
// pixel.
void MixMarkRow(RgbPixel* mixed, const RgbPixel* paint, const float* mark, const float* covered, int count);
