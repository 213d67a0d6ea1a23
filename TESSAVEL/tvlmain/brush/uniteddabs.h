#pragma once

#include <span>
#include <vector>

#include "tvlmain/brush/dab.h"

// How much a dab covers of the pixels from (x, y) on, where its mask has been placed.
void CoverRow(const Dab& dab, int x, int y, int count, float* row);

// What several dabs cover together.
class UnitedDabs {
public:
    // Of the part's pixels, row by row. The part must lie within one face.
    const float* cover(VumoDocument&, std::span<const Dab>, DabOverlap, int face, const Zuv::IntExtent& part);

private:
    std::vector<float> coverage_, own_;
};
