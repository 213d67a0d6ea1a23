#include "zuvtarve/drawing/band.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace Zuv {

// What must be nearer by more than this to hide what was there first.
static constexpr double SameDepth = 1e-10;

Band::Band(int theFirstRow, int theRows, int theWidth)
    : firstRow(theFirstRow),
      rows(theRows),
      width(theWidth),
      depths_(static_cast<std::size_t>(theRows) * theWidth, std::numeric_limits<double>::max()),
      hits_(static_cast<std::size_t>(theRows) * theWidth) {}

struct Band::Edge {
    Edge(const Point<3>& from, const Point<3>& to) : start(from) {
        const double perRow = 1 / (to.y - from.y);
        slope = (to.x - from.x) * perRow;
        steepness = (to.z - from.z) * perRow;
    }

    double x(double row) const { return start.x + (row - start.y) * slope; }
    double depth(double row) const { return start.z + (row - start.y) * steepness; }

    Point<3> start;
    double slope, steepness;
};

void Band::draw(const Piece& piece, const std::vector<Plane>& sections) {
    const auto& [top, middle, bottom] = piece.corners;
    const Edge whole(top, bottom);
    if (middle.y > top.y) drawRows(piece, whole, Edge(top, middle), top.y, middle.y, sections);
    if (bottom.y > middle.y) drawRows(piece, whole, Edge(middle, bottom), middle.y, bottom.y, sections);
}

// Rows and pixels at the upper or left end belong to the neighbour, those at the lower or right end to this
// piece.
void Band::drawRows(const Piece& piece, const Edge& one, const Edge& other, double top, double bottom,
                    const std::vector<Plane>& sections) {
    const int first = static_cast<int>(std::max(std::floor(top) + 1, static_cast<double>(firstRow)));
    const int last = static_cast<int>(std::min(std::floor(bottom), firstRow + rows - 1.0));
    for (int row = first; row <= last; ++row) {
        double left = one.x(row), right = other.x(row);
        const bool swapped = left > right;
        if (swapped) std::swap(left, right);
        const double start = std::max(std::floor(left) + 1, 0.0),
                     end = std::min(std::floor(right), width - 1.0);
        if (!(start <= end)) continue;

        const double leftDepth = (swapped ? other : one).depth(row);
        const double step = ((swapped ? one : other).depth(row) - leftDepth) / (right - left);
        const auto depthAt = [&](int x) { return leftDepth + (x - left) * step; };
        int x = static_cast<int>(start), stop = static_cast<int>(end) + 1;
        for (std::size_t i = 0; piece.sections >> i; ++i) {
            if (!(piece.sections >> i & 1)) continue;
            const auto isGone = [&](int at) {
                return sections[i].distance(
                           {static_cast<double>(at), static_cast<double>(row), depthAt(at)}) < 0;
            };
            while (x < stop && isGone(x)) ++x;
            while (x < stop && isGone(stop - 1)) --stop;
        }

        double* depths = this->depths(row);
        const Triangle** hits = this->hits(row);
        for (; x < stop; ++x) {
            const double depth = depthAt(x);
            if (depth < depths[x] - SameDepth) {
                depths[x] = depth;
                hits[x] = piece.triangle;
            }
        }
    }
}

}  // namespace Zuv
