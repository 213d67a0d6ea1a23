#pragma once

#include "tvlmain/filters/blockfilter.h"
#include "tvlmain/texture/noisetexture.h"

// Takes each pixel from another one near by, as frosted glass does. Which one depends on its place alone.
class RandomFilter final : public BlockFilter {
public:
    // Cells of the noise and samples in pixels.
    RandomFilter(float cell, float distance, float sampleSize, bool restore);

protected:
    void filter(const Area& area, RgbaPixel* to) const override;

private:
    const SimpleNoise noise;
    const float distance, sampleSize;
};
