#pragma once

#include <algorithm>

#include "zuvvumo/viewproj.h"

// How much of a tolerance counts at a depth. Tolerances go by the size of a pixel, and are known for the
// farthest depth, where pixels are largest: at a horizon, metres. Towards the eye they shrink with the
// pixels, but not at once: a picture mostly reaches some times as far as what it is about.
struct ToleranceShare {
    ToleranceShare() = default;  // all of it, everywhere
    explicit ToleranceShare(const ViewProj& projection, double leeway = 3) {
        if (projection.kind() == ViewProj::Kind::Parallel) return;
        perCode = leeway / (double(NoDepth) + projection.depthOffset());
        atFirstCode = perCode * projection.depthOffset();
    }

    double at(double code) const { return std::min(1.0, atFirstCode + perCode * code); }

    double atFirstCode = 1, perCode = 0;
};
