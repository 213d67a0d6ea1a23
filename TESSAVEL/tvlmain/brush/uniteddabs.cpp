/*
 * Adds up the coverage of several dabs over a rectangle of one face. Each dab's row is worked out
 * in a scratch buffer and then merged into the result, by union or by taking the higher value.
 * Both buffers are kept between calls to save allocations.
 */
#include "tvlmain/brush/uniteddabs.h"

#include <algorithm>

#include "tvlmain/stages/coverage.h"

void CoverRow(const Dab& dab, int x, int y, int count, float* row) {
    FillCoverageSpan(row, 0, count, dab.opacity);
    dab.mask->coverageRow(x, y, row, 0, count);
    // Uniting the row with itself doubles the dabs that it stands for, so 8 times takes three
    // passes. Between powers of two the lower one counts: 5 takes two passes, like 4.
    for (int times = dab.times; times > 1; times /= 2) UnionCoverageSpan(row, 0, count, row, row);
}

const float* UnitedDabs::cover(VumoDocument& document, std::span<const Dab> dabs, DabOverlap overlap,
                               int face, const Zuv::IntExtent& part) {
    const int left = part.min.x, top = part.min.y, width = part.max.x - left + 1;
    // Starts from zero each time, so pixels that no dab reaches stay uncovered.
    coverage_.assign(std::size_t(width) * std::size_t(part.max.y - top + 1), 0.0f);
    own_.resize(std::max(own_.size(), std::size_t(width)));
    for (const Dab& dab : dabs) {
        const Zuv::IntExtent covered = dab.region[face] & part;
        if (covered.isEmpty()) continue;
        const int count = covered.max.x - covered.min.x + 1;
        // Has to come before CoverRow, which reads the mask where it was last placed.
        dab.mask->placeAt({dab.at.x, dab.at.y}, document);
        for (int y = covered.min.y; y <= covered.max.y; ++y) {
            CoverRow(dab, covered.min.x, y, count, own_.data());
            float* const row = coverage_.data() + std::size_t(y - top) * width + (covered.min.x - left);
            if (overlap == DabOverlap::Unite)
                UnionCoverageSpan(row, 0, count, row, own_.data());
            else
                HighestCoverageSpan(row, 0, count, own_.data());
        }
    }
    // Belongs to this object and holds until the next call, which overwrites it.
    return coverage_.data();
}
