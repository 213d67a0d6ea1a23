// A million short lines, each with an arc, as a drawing import builds and reads them.
#include <cmath>
#include <numbers>
#include <vector>

#include "kstnkr/lines/krline.h"
#include "ratio.h"

namespace {

using namespace Zuv;

constexpr int Lines = 1000000;
constexpr unsigned ChordsPerTurn = 32;

Point<3> cornerOf(int line, int corner) { return {line * 10.0 + corner * 100, corner % 2 * 100.0, 0}; }

// Both ways add up their lengths with this, so that the points are really read and the work can't
// be left out.
double length(double sum, const Point<3>& a, const Point<3>& b) { return sum + a.distance(b); }

void ShortLines(benchmark::State& state) {
    // A bulge is the tangent of a quarter of the arc's angle, so this one makes a quarter turn.
    const double bulge = std::tan(std::numbers::pi / 8);
    CompareWithPlain(
        state,
        [&] {
            double sum = 0;
            for (int i = 0; i < Lines; ++i) {
                KRLine line;
                line.addPoint(cornerOf(i, 0));
                line.addPoint(cornerOf(i, 1));
                // The arc starts at the corner that the line has just reached, and ends where the
                // last straight piece begins.
                line.addSegment({cornerOf(i, 1), bulge, {0, 0, 1}, cornerOf(i, 2)});
                line.addPoint(cornerOf(i, 3));
                line.flattenArcs(nullptr, ChordsPerTurn);
                const auto points = line.points();
                for (std::size_t k = 1; k < points.size(); ++k)
                    sum = length(sum, points[k - 1].position, points[k].position);
            }
            benchmark::DoNotOptimize(sum);
        },
        [&] {
            double sum = 0;
            for (int i = 0; i < Lines; ++i) {
                // New for each line, as the KRLine is above, so that this loop pays for its memory
                // each time, too.
                std::vector<Point<3>> points;
                points.push_back(cornerOf(i, 0));
                points.push_back(cornerOf(i, 1));
                const BulgeSegment arc(cornerOf(i, 1), bulge, {0, 0, 1}, cornerOf(i, 2));
                const unsigned between = arc.chordPoints(ChordsPerTurn);
                const Point<3> centre = arc.arcCentre();
                // Across is at right angles to the spoke and as long, because the normal has
                // length 1 and is perpendicular to it. Cosine and sine of the two then run around
                // the circle from the arc's start.
                const Vector<3> spoke = arc.start - centre, across = arc.normal.cross(spoke);
                for (unsigned k = 1; k <= between; ++k) {
                    // Both ends are left out, as they are added as corners. With 7 points between,
                    // a quarter turn goes in steps of 90 / 8 = 11.25 degrees.
                    const double angle = arc.includedAngle() * k / (between + 1);
                    points.push_back(centre + std::cos(angle) * spoke + std::sin(angle) * across);
                }
                points.push_back(cornerOf(i, 2));
                points.push_back(cornerOf(i, 3));
                for (std::size_t k = 1; k < points.size(); ++k) sum = length(sum, points[k - 1], points[k]);
            }
            benchmark::DoNotOptimize(sum);
        });
}
BENCHMARK(ShortLines)->UseManualTime()->Unit(benchmark::kMillisecond)->MinTime(2);

}  // namespace
