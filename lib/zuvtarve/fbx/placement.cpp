/*
 * Makes, joins and inverts placements for row vectors, so that the left factor of a product acts
 * first.
 */
#include "zuvtarve/fbx/placement.h"

#include <cmath>

namespace Zuv::Fbx {

// (p * A + a) * B + b is p * (A * B) + (a * B + b).
Placement operator*(const Placement& a, const Placement& b) {
    return {a.axes * b.axes, a.offset * b.axes + b.offset};
}

Placement Placement::inverse() const {
    const Matrix<3> back = axes.inverse();
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            if (!std::isfinite(back[i][j])) return {};
    // From q = p * axes + offset follows p = q * back - offset * back.
    return {back, -offset * back};
}

Placement Placement::scale(const Vector<3>& by) {
    return {Matrix<3>({{by.x, 0, 0}, {0, by.y, 0}, {0, 0, by.z}}), {}};
}

Placement Placement::turn(const Vector<3>& degrees, int order) {
    const Angle a[3] = {Angle::fromDegrees(degrees.x), Angle::fromDegrees(degrees.y),
                        Angle::fromDegrees(degrees.z)};
    const Matrix<3> about[3] = {
        Matrix<3>({{1, 0, 0}, {0, a[0].cos(), a[0].sin()}, {0, -a[0].sin(), a[0].cos()}}),
        Matrix<3>({{a[1].cos(), 0, -a[1].sin()}, {0, 1, 0}, {a[1].sin(), 0, a[1].cos()}}),
        Matrix<3>({{a[2].cos(), a[2].sin(), 0}, {-a[2].sin(), a[2].cos(), 0}, {0, 0, 1}}),
    };
    static constexpr int orders[][3] = {{0, 1, 2}, {0, 2, 1}, {1, 2, 0}, {1, 0, 2}, {2, 0, 1}, {2, 1, 0}};
    // Order 1 turns about x, z, then y; a number outside 0 to 5 counts as 0.
    const int* const o = orders[order >= 0 && order < 6 ? order : 0];
    return {about[o[0]] * about[o[1]] * about[o[2]], {}};
}

}  // namespace Zuv::Fbx
