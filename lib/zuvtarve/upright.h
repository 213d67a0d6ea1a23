#pragma once

#include <cmath>

#include "zuvcore/geometry.h"

namespace Zuv {

// Whether a line of sight leads straight down or up. What bearing it still has is left over from rounding.
inline bool IsUpright(const Vector<3>& look) {
    constexpr double rounding = 1e-4;
    return std::hypot(look.x, look.y) < rounding * std::abs(look.z);
}

}  // namespace Zuv
