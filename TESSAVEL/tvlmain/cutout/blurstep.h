#pragma once

#include <vector>

#include "zuvcore/point.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/pixel.h"

// From a blurred pixel to one of those whose average it shows.
struct BlurStep {
    PixelPoint from(int x, int y) const {
        if (scale == 1) return {x + whole.x, y + whole.y};
        return {Zuv::RoundToPixel(x * scale + shift.x), Zuv::RoundToPixel(y * scale + shift.y)};
    }

    double scale = 1;
    Zuv::Vector<2> shift;
    PixelPoint whole{0, 0};  // of the shift
};

// So many steps to both sides, the nearest first. The step is one of CubeStepOnFace. The pixels are those of
// a window whose (0, 0) is this pixel of the face, and that shows each so large.
inline std::vector<BlurStep> BlurSteps(const Zuv::Vector<3>& step, int count, const Zuv::Point<2>& corner,
                                       double zoom = 1) {
    constexpr double nearest = 0.1;  // what comes from beside or behind the eye
    std::vector<BlurStep> steps{{}};
    for (int i = 1; i <= count; ++i)
        for (const int t : {i, -i}) {
            const double ahead = 1 + t * step.z, scale = 1 / ahead;
            if (ahead < nearest) continue;
            const Zuv::Vector<2> shift{(corner.x * (scale - 1) + t * step.x * scale) * zoom,
                                       (corner.y * (scale - 1) + t * step.y * scale) * zoom};
            steps.push_back({scale, shift, {Zuv::RoundToPixel(shift.x), Zuv::RoundToPixel(shift.y)}});
        }
    return steps;
}
