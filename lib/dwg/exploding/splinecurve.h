#pragma once

#include <vector>

#include "zuvcore/geometry.h"

namespace Zuv {

// A curve that control points pull, each by its weight.
class SplineCurve {
public:
    // No weights are equal ones. Knots that don't belong to the points are replaced by even ones.
    SplineCurve(int degree, std::vector<double> knots, std::vector<double> weights,
                std::vector<Point<3>> controlPoints);

    // A smooth curve through all of these.
    static SplineCurve through(const std::vector<Point<3>>& points);

    double start() const { return knots[degree]; }
    double end() const { return knots[controlPoints.size()]; }
    Point<3> at(double parameter) const;

    // From start to end, so many between two control points.
    std::vector<Point<3>> points(int perControlPoint) const;

private:
    std::size_t degree;
    std::vector<double> knots, weights;
    std::vector<Point<3>> controlPoints;
};

}  // namespace Zuv
