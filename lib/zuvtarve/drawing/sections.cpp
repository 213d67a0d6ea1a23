#include "zuvtarve/drawing/sections.h"

namespace Zuv {

std::vector<Plane> SectionPlanes(const Extent<3>& extent, const Extent<3>& section) {
    std::vector<Plane> planes;
    if (section.isEmpty() || extent.isEmpty()) return planes;
    const auto corner = [&](const Point<3>& fraction) {
        Point<3> p;
        for (int k = 0; k < 3; ++k) p[k] = (1 - fraction[k]) * extent.min[k] + fraction[k] * extent.max[k];
        return p;
    };
    // A face in the plane itself stays: rounding must not make a sieve of it.
    const double slack = 1e-9 * (extent.max - extent.min).length();
    for (int k = 0; k < 3; ++k) {
        Vector<3> axis;
        axis[k] = 1;
        if (section.min[k] > 0) planes.emplace_back(axis, corner(section.min) - axis * slack);
        if (section.max[k] < 1) planes.emplace_back(-axis, corner(section.max) + axis * slack);
    }
    return planes;
}

}  // namespace Zuv
