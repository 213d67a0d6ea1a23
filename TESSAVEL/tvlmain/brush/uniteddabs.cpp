#include "tvlmain/brush/uniteddabs.h"

#include <algorithm>

#include "tvlmain/stages/coverage.h"

namespace {

bool isMoved(const Zuv::IntExtent& from, const Zuv::IntExtent& to, PixelPoint way) {
    return to.min.x - from.min.x == way.x && to.min.y - from.min.y == way.y &&
           to.max.x - from.max.x == way.x && to.max.y - from.max.y == way.y;
}

}  // namespace

void CoverRow(const Dab& dab, int x, int y, int count, float* row) {
    FillCoverageSpan(row, 0, count, dab.opacity);
    dab.mask->coverageRow(x, y, row, 0, count);
    for (int times = dab.times; times > 1; times /= 2) UnionCoverageSpan(row, 0, count, row, row);
}

const float* UnitedDabs::cover(VumoDocument& document, std::span<const Dab> dabs, DabOverlap overlap,
                               int face, const Zuv::IntExtent& part) {
    if (isSameElsewhere(dabs, overlap, part)) return coverage_.data();
    const int left = part.min.x, top = part.min.y, width = part.max.x - left + 1;
    coverage_.assign(std::size_t(width) * std::size_t(part.max.y - top + 1), 0.0f);
    own_.resize(std::max(own_.size(), std::size_t(width)));
    for (const Dab& dab : dabs) {
        const Zuv::IntExtent covered = dab.region[face] & part;
        if (covered.isEmpty()) continue;
        const int count = covered.max.x - covered.min.x + 1;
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
    dabs_.clear();
    if (std::ranges::all_of(dabs, &Dab::isAlikeEverywhere)) dabs_.assign(dabs.begin(), dabs.end());
    overlap_ = overlap;
    part_ = part;
    return coverage_.data();
}

bool UnitedDabs::isSameElsewhere(std::span<const Dab> dabs, DabOverlap overlap,
                                 const Zuv::IntExtent& part) const {
    if (dabs_.empty() || overlap != overlap_) return false;
    const PixelPoint way{part.min.x - part_.min.x, part.min.y - part_.min.y};
    return isMoved(part_, part, way) && std::ranges::equal(dabs_, dabs, [&](const Dab& a, const Dab& b) {
               return a.mask == b.mask && b.at.x - a.at.x == way.x && b.at.y - a.at.y == way.y &&
                      b.isAlikeEverywhere && a.opacity == b.opacity && a.times == b.times &&
                      isMoved(a.region[0], b.region[0], way);
           });
}
