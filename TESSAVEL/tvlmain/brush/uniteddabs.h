#pragma once

#include <span>
#include <vector>

#include "tvlmain/brush/dab.h"

// How much a dab covers of the pixels from (x, y) on, where its mask has been placed.
void CoverRow(const Dab& dab, int x, int y, int count, float* row);

// What several dabs cover together. Marks of a pen often consist of the same dabs as the last one, at another
// place: they aren't united again then.
class UnitedDabs {
public:
    // Of the part's pixels, row by row. The part must lie within one face.
    const float* cover(VumoDocument&, std::span<const Dab>, DabOverlap, int face, const Zuv::IntExtent& part);

private:
    bool isSameElsewhere(std::span<const Dab>, DabOverlap, const Zuv::IntExtent& part) const;

    std::vector<float> coverage_, own_;

    // What it was made of. None when the masks change from place to place.
    std::vector<Dab> dabs_;
    DabOverlap overlap_{};
    Zuv::IntExtent part_;
};
