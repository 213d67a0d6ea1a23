#pragma once

#include <array>
#include <cmath>
#include <limits>

#include "zuvcore/extent.h"

namespace Zuv {

// A box as drawings store it: where it lies in another box, in whole steps from the smallest T to the
// largest.
template <class T>
struct ShortExtentT {
    static constexpr double Smallest = std::numeric_limits<T>::min(), Largest = std::numeric_limits<T>::max();

    std::array<T, 3> min, max;

    ShortExtentT() {  // empty
        min.fill(std::numeric_limits<T>::max());
        max.fill(std::numeric_limits<T>::min());
    }
    // Both corners are rounded down.
    ShortExtentT(const Extent<3>& box, const Extent<3>& reference) {
        for (int k = 0; k < 3; ++k) {
            const double size = reference.max[k] - reference.min[k];
            min[k] = step((box.min[k] - reference.min[k]) / size);
            max[k] = step((box.max[k] - reference.min[k]) / size);
        }
    }

private:
    static T step(double fraction) {
        const double value = fraction * (Largest - Smallest + 1) + Smallest;
        if (!std::isfinite(value) || value <= Smallest) return std::numeric_limits<T>::min();
        return value >= Largest ? std::numeric_limits<T>::max() : static_cast<T>(std::floor(value));
    }
};

}  // namespace Zuv
