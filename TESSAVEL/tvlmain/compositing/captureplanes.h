#pragma once

#include "zuvvumo/pixelkinds.h"

// How far away each pixel of a captured picture comes from.
class DistanceBitmap : public PixelBitmap<float> {
public:
    explicit DistanceBitmap(const DocumentFrame& document) : PixelBitmap(document, PixelKind::Distance) {}
};
