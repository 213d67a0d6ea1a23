#pragma once

#include <cstdint>

#include "zuvvumo/pixelkinds.h"

// What a pixel remembers of a stroke with wet paint.
struct WaterCell {
    float wetness = 0;  // the highest coverage of any mark; 0 is dry
    RgbPixel colour;    // the mean of what was painted there
    // That it is the mean of. They stop at 255, and later colours count as much as the last.
    std::uint8_t samples = 0;
};
static_assert(sizeof(WaterCell) == 8);

class WetLayerBitmap : public PixelBitmap<WaterCell> {
public:
    explicit WetLayerBitmap(const DocumentFrame& document) : PixelBitmap(document, PixelKind::Wet) {}
};
