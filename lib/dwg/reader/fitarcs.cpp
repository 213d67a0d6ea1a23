/*
 * Replaces a row of points by arcs and straight pieces, greedily: from each start, FitArcs tries
 * ever farther ends and keeps the last one that through accepts, which is where the next piece
 * starts. The final point is added by itself, so no points give an empty result.
 */
#include "dwg/reader/fitarcs.h"

#include <algorithm>
#include <cmath>

#include "zuvcore/bulgesegment.h"

namespace Zuv {
namespace {

using Points = std::span<const Point<3>>;

double distanceFromLine(const Point<3>& p, const Point<3>& start, const Point<3>& end) {
    return (p - start).cross((end - start).unit()).length();
}

// The arc from the first point to the last that the ones between suggest, or what says why there is none.
struct Candidate {
    enum { Fits, Unsure, Fails } state = Fails;
    FittedPoint piece;
};

Candidate through(Points run, double tolerance) {
    const Point<3>&start = run.front(), &end = run.back();
    const Points between = run.subspan(1, run.size() - 2);
    Vector<3> turns;
    int count = 0;
    for (const Point<3>& p : between) {
        const double before = p.distance(start), after = p.distance(end);
        if (before < tolerance || after < tolerance) continue;
        // A curve's direction turns at such a point by half the included angle, if it lies on the
        // arc. The cross product of the unit vectors has the sine of that as its length: on a
        // quarter circle 0.707, hence 45 degrees and a bulge of tan(22.5°) = 0.414.
        turns += (p - start).cross(end - p) / (before * after);
        ++count;
    }
    if (count == 0) {
        const bool straight = std::ranges::all_of(
            between, [&](const Point<3>& p) { return distanceFromLine(p, start, end) <= tolerance; });
        return {straight ? Candidate::Fits : Candidate::Fails, {start}};
    }
    turns = turns / count;
    const double sine = turns.length();  // of half the included angle
    if (sine < 1e-6) return {};
    const BulgeSegment arc(start, std::tan(std::asin(std::min(sine, 1.0)) / 2), turns, end);
    const FittedPoint piece{start, arc.bulge, arc.normal};
    // An arc can be laid through any single point, so one proves nothing unless the arc is flat
    // enough to pass for straight.
    if (count == 1) {
        const bool flat = std::abs(arc.bulge) * end.distance(start) / 2 <= tolerance;
        return {flat ? Candidate::Fits : Candidate::Unsure, piece};
    }
    const Point<3> centre = arc.arcCentre();
    const double radius = arc.radius();
    const bool round = std::ranges::all_of(
        between, [&](const Point<3>& p) { return std::abs(p.distance(centre) - radius) <= tolerance; });
    return {round ? Candidate::Fits : Candidate::Fails, piece};
}

}  // namespace

std::vector<FittedPoint> FitArcs(Points points, double tolerance) {
    std::vector<FittedPoint> result;
    const double samePlace = tolerance / 10;
    std::size_t at = 0;
    while (at + 1 < points.size()) {
        FittedPoint piece{points[at]};
        std::size_t next = at + 1;
        for (std::size_t end = at + 1; end < points.size(); ++end) {
            if (points[end].distance(points[at]) < samePlace) continue;
            const Candidate candidate = through(points.subspan(at, end - at + 1), tolerance);
            if (candidate.state == Candidate::Fails) break;
            // Farther points may still settle it, but until then the piece ends at the last sure
            // fit. The nearest end always fits, having no points between, so each round moves on.
            if (candidate.state == Candidate::Unsure) continue;
            piece = candidate.piece;
            next = end;
        }
        result.push_back(piece);
        at = next;
    }
    if (!points.empty()) result.push_back({points.back()});
    return result;
}

}  // namespace Zuv
