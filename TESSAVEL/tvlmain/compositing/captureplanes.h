#pragma once

#include "zuvvumo/pixelkinds.h"

// How far away each pixel of a captured picture comes from.
class DistanceBitmap : public PixelBitmap<float> {
public:
    explicit DistanceBitmap(const DocumentFrame& document) : PixelBitmap(document, PixelKind::Distance) {}
};

// Yes or no for each pixel.
class BoolBitmap : public PixelBitmap<std::uint8_t> {
public:
    explicit BoolBitmap(const DocumentFrame& document) : PixelBitmap(document, PixelKind::Flag) {}
};
