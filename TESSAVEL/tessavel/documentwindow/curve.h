#pragma once

#include <array>
#include <utility>

// Both halves of a Bézier curve, whatever its points are.
template <class Point>
std::pair<std::array<Point, 4>, std::array<Point, 4>> halves(const std::array<Point, 4>& p) {
    const auto between = [](const Point& a, const Point& b) { return a + (b - a) * 0.5; };
    const Point a = between(p[0], p[1]), b = between(p[1], p[2]), c = between(p[2], p[3]);
    const Point ab = between(a, b), bc = between(b, c), middle = between(ab, bc);
    return {{p[0], a, ab, middle}, {middle, bc, c, p[3]}};
}
