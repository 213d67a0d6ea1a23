/*
 * Evaluates curves given by weighted control points, and finds the control points for a smooth
 * curve through given places. The constructor refuses or repairs its input, so that at() can index
 * knots, weights and points without checks of its own. through() ends in that same constructor,
 * and points() samples at() evenly.
 */
#include "dwg/exploding/splinecurve.h"

#include <algorithm>
#include <array>

#include "dwg/dwghandler.h"

namespace Zuv {
namespace {

// Also sets the size of the arrays in at(), so the constructor must refuse higher degrees.
constexpr std::size_t MostDegree = 25;

// As many as the points want, the first and last repeated, so that the curve begins and ends in its points.
std::vector<double> evenKnots(std::size_t degree, std::size_t points) {
    // Degree 3 with 5 points gives 0 0 0 0 1 2 2 2 2: four equal ones at each end, 5 + 3 + 1 in
    // all.
    std::vector<double> knots(degree + 1, 0.0);
    while (knots.size() < points) knots.push_back(knots.back() + 1);
    knots.resize(points + degree + 1, knots.back() + 1);
    return knots;
}

}  // namespace

SplineCurve::SplineCurve(int itsDegree, std::vector<double> itsKnots, std::vector<double> itsWeights,
                         std::vector<Point<3>> points)
    : degree(std::size_t(itsDegree)),
      knots(std::move(itsKnots)),
      weights(std::move(itsWeights)),
      controlPoints(std::move(points)) {
    if (itsDegree < 1 || degree > MostDegree || controlPoints.size() <= degree)
        throw DWGException("a spline lacks points");
    // Written as !(w > 0) so that NaN is caught too. A sum of positive weights can't be zero when
    // at() divides by it.
    if (weights.size() != controlPoints.size() ||
        std::ranges::any_of(weights, [](double w) { return !(w > 0); }))
        weights.assign(controlPoints.size(), 1);
    // The count is tested first, because start() and end() index into the knots.
    if (knots.size() != controlPoints.size() + degree + 1 || !std::ranges::is_sorted(knots) ||
        !(start() < end()))
        knots = evenKnots(degree, controlPoints.size());
}

// De Boor's way: between the points that matter here, again and again.
Point<3> SplineCurve::at(double parameter) const {
    // Searching only these knots keeps the span within the curve: with the nine knots above, 0.5
    // gives span 3, and the end, 2, still gives the last one, 4.
    const auto above = std::upper_bound(knots.begin() + std::ptrdiff_t(degree) + 1,
                                        knots.begin() + std::ptrdiff_t(controlPoints.size()), parameter);
    const std::size_t span = std::size_t(above - knots.begin()) - 1;
    std::array<Vector<3>, MostDegree + 1> sums;
    std::array<double, MostDegree + 1> shares;
    // Points are multiplied by their weights here and divided by the blended weight at the very
    // end, which makes the curve rational.
    for (std::size_t i = 0; i <= degree; ++i) {
        shares[i] = weights[span - degree + i];
        sums[i] = ToVector(controlPoints[span - degree + i]) * shares[i];
    }
    // Downwards, as each sum needs its lower neighbour from the round before.
    for (std::size_t round = 1; round <= degree; ++round)
        for (std::size_t i = degree; i >= round; --i) {
            const double from = knots[span - degree + i], width = knots[span + 1 + i - round] - from;
            // Repeated knots can leave no width, and so nothing to divide by.
            const double part = width > 0 ? (parameter - from) / width : 0;
            sums[i] = sums[i - 1] * (1 - part) + sums[i] * part;
            shares[i] = shares[i - 1] * (1 - part) + shares[i] * part;
        }
    return ToPoint(sums[degree] / shares[degree]);
}

std::vector<Point<3>> SplineCurve::points(int perControlPoint) const {
    std::vector<Point<3>> result;
    // Five control points and 8 between two make 32 steps, so 33 points with both ends. It must
    // not be 0, as it divides.
    const int count = perControlPoint * int(controlPoints.size() - 1);
    for (int i = 0; i <= count; ++i) result.push_back(at(start() + (end() - start()) * i / count));
    return result;
}

// The cubic one whose pieces join without a change of curvature. Its control points follow from the slopes at
// the points, and these from a row of equations that each bind three neighbours.
SplineCurve SplineCurve::through(const std::vector<Point<3>>& points) {
    // Neighbours in the same place are merged, since the distances between them become divisors.
    std::vector<Point<3>> places;
    for (const Point<3>& p : points)
        if (places.empty() || p.distance(places.back()) > 0) places.push_back(p);
    if (places.size() < 2) throw DWGException("a spline lacks points");
    const std::size_t last = places.size() - 1;
    std::vector<double> lengths;
    for (std::size_t i = 0; i < last; ++i) lengths.push_back(places[i + 1].distance(places[i]));
    const auto slope = [&](std::size_t i) { return (places[i + 1] - places[i]) / lengths[i]; };

    // The equations are solved in one pass forwards, which leaves each slope depending only on the
    // next, and one backwards. The end rows lack a neighbour, which makes the curvature zero
    // there.
    std::vector<double> factors(last + 1);
    std::vector<Vector<3>> slopes(last + 1);
    for (std::size_t i = 0; i <= last; ++i) {
        const double before = i > 0 ? 1 / lengths[i - 1] : 0, after = i < last ? 1 / lengths[i] : 0;
        Vector<3> right;
        if (i > 0) right += slope(i - 1) * (3 * before);
        if (i < last) right += slope(i) * (3 * after);
        const double pivot = 2 * (before + after) - (i > 0 ? before * factors[i - 1] : 0);
        factors[i] = after / pivot;
        slopes[i] = (right - (i > 0 ? slopes[i - 1] * before : Vector<3>())) / pivot;
    }
    for (std::size_t i = last; i-- > 0;) slopes[i] = slopes[i] - slopes[i + 1] * factors[i];

    std::vector<Point<3>> controls{places[0]};
    std::vector<double> knots(4, 0.0);
    // Each stretch becomes a cubic with inner control points a third along the slopes. Two places
    // 6 apart get controls at 0, 2, 4 and 6, and knots 0 0 0 0 6 6 6 6.
    for (std::size_t i = 0; i < last; ++i) {
        const double third = lengths[i] / 3;
        controls.insert(controls.end(), {places[i] + slopes[i] * third, places[i + 1] - slopes[i + 1] * third,
                                         places[i + 1]});
        knots.insert(knots.end(), 3, knots.back() + lengths[i]);
    }
    // The fourth repeat at the end, which brings the knots to the controls' count plus 4, as the
    // constructor demands.
    knots.push_back(knots.back());
    return {3, knots, {}, controls};
}

}  // namespace Zuv
