#pragma once

#include <cstdint>

#include "zuvvumo/pixelkinds.h"

// What a pixel remembers of a stroke with wet paint.
struct WaterCell {
    static constexpr int Wettest = 0xFFFFFF;
    std::uint32_t wetness : 24 = 0;  // the highest coverage of any mark; 0 is dry
    // That the colour is the mean of. They stop at 255, and later colours count as much as the last.
    std::uint32_t samples : 8 = 0;
    RgbaPixel colour;  // the mean of what was painted there: how it looks on white, and how opaque it is
};
static_assert(sizeof(WaterCell) == 8);

class WetLayerBitmap : public PixelBitmap<WaterCell> {
public:
    explicit WetLayerBitmap(const DocumentFrame& document) : PixelBitmap(document, PixelKind::Wet) {}
};
