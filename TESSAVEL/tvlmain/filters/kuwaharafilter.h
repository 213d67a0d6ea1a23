#pragma once

#include "tvlmain/filters/blockfilter.h"

// Smooths, but keeps edges: of the four windows that have the pixel in a corner, it takes the mean of the one
// whose brightness varies least.
class KuwaharaFilter final : public BlockFilter {
public:
    KuwaharaFilter(int windowSide, bool restore)  // at most 9: the sums take 32 bits
        : BlockFilter(restore, {.reach = windowSide - 1}) {}

protected:
    void filter(const Area& area, RgbaPixel* to) const override;
};
