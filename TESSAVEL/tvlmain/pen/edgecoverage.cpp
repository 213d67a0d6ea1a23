#include "tvlmain/pen/edgecoverage.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/stages/coverage.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

constexpr double Horizontal = 1e-6;  // the slope below which an edge crosses a whole row at once
constexpr double FarAway = 1e9;      // an edge that many pixels away doesn't show

float joined(float value, double share, CoverageMode mode) {
    const float h = static_cast<float>(share);
    switch (mode) {
        case CoverageMode::Set:
            return h;
        case CoverageMode::Difference:
            return std::max(0.0f, value + h - 1);
        case CoverageMode::MultiplyPartial:
            return value * (h + (1 - h) * value);
        case CoverageMode::Multiply:
            break;
    }
    return value * h;
}

// The integral of u, held between 0 and the limit.
double heldIntegral(double u, double limit) {
    if (u <= 0) return 0;
    return u < limit ? u * u / 2 : (u - limit / 2) * limit;
}

// The share of a square that lies right of an edge. The edge crosses the square's upper and lower side, or
// their extensions, this far left of its right side: at a the farther one, at b the nearer.
double shareRightOf(double a, double b, double side) {
    if (a - b < 1e-9) return std::clamp(a / side, 0.0, 1.0);
    return (heldIntegral(a, side) - heldIntegral(b, side)) / ((a - b) * side);
}

// The edge along which a function of the position is 0; it is positive inside.
EdgeLine edgeWhereZero(double atOrigin, double perColumn, double perRow, double originX) {
    const double slope = std::hypot(perColumn, perRow);
    if (!(std::abs(atOrigin) < slope * FarAway)) return {{0, atOrigin > 0 ? 1.0 : -1.0}, {-FarAway, 0}};
    const double distance = atOrigin / slope;
    const Vector<2> inwards{perColumn / slope, perRow / slope};
    return {{-inwards.y, inwards.x}, {originX - inwards.x * distance, -inwards.y * distance}};
}

}  // namespace

void ClipCoverageRowByEdge(const EdgeLine& edge, CoverageMode mode, double filter, int x0, int y, float* row,
                           int& start, int& end) {
    const Vector<2>& d = edge.direction;
    // Along the pixels a soft edge is as wide as one, and between two of them it is sharp.
    filter = std::min(filter, (std::abs(d.x) + std::abs(d.y)) / 2);
    const double side = 2 * filter;
    if (std::abs(d.y) < Horizontal) {
        const double top = d.x * (y - filter - edge.point.y) - d.y * (x0 - edge.point.x);
        const double share = std::clamp((d.x > 0 ? -top : side - top) / side, 0.0, 1.0);
        if (share == 0) end = start;
        if (share < 1)
            for (int i = start; i < end; ++i) row[i] = joined(row[i], share, mode);
    } else {
        // The edge crosses the row's upper and lower side at these elements.
        const double middle = edge.point.x + (y - edge.point.y) * d.x / d.y - x0;
        const double half = std::abs(filter * d.x / d.y), a = middle - half, b = middle + half;
        const int first = Zuv::ToPixel(std::ceil(a - filter)), after = Zuv::ToPixel(std::ceil(b + filter));
        const bool insideIsRight = d.y > 0;
        if (insideIsRight)
            start = std::max(start, first);
        else
            end = std::min(end, after);
        for (int i = std::max(start, first); i < std::min(end, after); ++i) {
            const double right = shareRightOf(i + filter - a, i + filter - b, side);
            row[i] = joined(row[i], insideIsRight ? right : 1 - right, mode);
        }
    }
    if (!TrimCoverageSpan(row, start, end)) end = start;
}

EdgeLine LineOfSegment(const Point<3>& p, const Point<3>& q) {
    const Vector<3> inside = ToVector(q).cross(ToVector(p));
    return edgeWhereZero(inside.z, inside.x, inside.y, 0);
}

EdgeLine FaceLineOfSegment(const Point<3>& p, const Point<3>& q, int face, int faceSize) {
    const Vector<3> inside = ToVector(p).cross(ToVector(q));
    const int left = face * faceSize, last = std::max(faceSize - 1, 1);
    const auto at = [&](int x, int y) {
        return dot(inside, CubePixelToDirection(faceSize, PixelPoint{x, y}));
    };
    const double corner = at(left, 0);
    return edgeWhereZero(corner, (at(left + faceSize - 1, 0) - corner) / last,
                         (at(left, faceSize - 1) - corner) / last, left);
}
