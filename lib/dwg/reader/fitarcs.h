#pragma once

#include <span>
#include <vector>

#include "zuvcore/geometry.h"

namespace Zuv {

// Where an arc or a straight piece begins. The last one ends the line.
struct FittedPoint {
    Point<3> position;
    double bulge = 0;
    Vector<3> normal{0, 0, 1};
};

// Draws as few arcs as it takes to stay within the tolerance of all points of a curve.
std::vector<FittedPoint> FitArcs(std::span<const Point<3>> points, double tolerance);

}  // namespace Zuv
