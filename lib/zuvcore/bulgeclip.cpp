// Segments against planes.
#include <cmath>
#include <numbers>
#include <utility>

#include "zuvcore/bulgesegment.h"
#include "zuvcore/drawinggeometry.h"

namespace Zuv {
namespace {

// How an arc's circle stands to a plane.
struct CircleAndPlane {
    CircleAndPlane(const BulgeSegment& arc, const Plane& plane)
        : centre(arc.arcCentre()),
          radius(centre.distance(arc.start)),
          height(plane.distance(centre)),
          along(arc.normal.cross(plane.normal())),
          steepness(along.length()) {}

    bool meet() const { return std::abs(height) < radius * steepness; }

    Point<3> centre;
    double radius;
    double height;     // of the centre above the plane
    Vector<3> along;   // the line in which the plane cuts the plane of the circle
    double steepness;  // sine of the angle between the two planes
};

struct Passages {
    int count = 0;
    Point<3> at[2];
};

// Where the arc itself passes the plane, its ends apart.
Passages PassagesThrough(const BulgeSegment& arc, const CircleAndPlane& circle) {
    const Vector<3> across = circle.along.unit(), uphill = across.cross(arc.normal);
    const double down = circle.height / circle.steepness;
    const double half = std::sqrt(circle.radius * circle.radius - down * down);
    Passages result;
    for (const double side : {half, -half}) {
        const Point<3> p = circle.centre - down * uphill + side * across;
        if (arc.contains(p) && !p.coincides(arc.start) && !p.coincides(arc.end))
            result.at[result.count++] = p;
    }
    return result;
}

Point<3> Crossing(const BulgeSegment& straight, double startHeight, double endHeight) {
    return straight.start + straight.chord() * (startHeight / (startHeight - endHeight));
}

// The part of the arc between two points of it.
BulgeSegment Piece(const BulgeSegment& arc, const Point<3>& centre, const Point<3>& from,
                   const Point<3>& to) {
    const Vector<3> a = from - centre, b = to - centre;
    double angle = std::atan2(dot(a.cross(b), arc.normal), dot(a, b));
    if (angle > 0 && arc.bulge < 0) angle -= 2 * std::numbers::pi;
    if (angle < 0 && arc.bulge > 0) angle += 2 * std::numbers::pi;
    BulgeSegment piece = arc;
    piece.start = from;
    piece.end = to;
    piece.bulge = std::tan(angle / 4);
    return piece;
}

}  // namespace

int BulgeSegment::clipToPlane(const Plane& plane, BulgeSegment& second) {
    const double f = plane.distance(start), g = plane.distance(end);
    if (!isArc()) {
        if (f >= -0.5 && g >= -0.5) return 1;
        if (f < 0 && g < 0) return 0;
        (f < -0.5 ? start : end) = Crossing(*this, f, g);
        return 1;
    }

    const double sagitta = std::abs(bulge) * chord().length() / 2;
    if (f + sagitta < -0.5 && g + sagitta < -0.5) return 0;
    if (f >= sagitta && g >= sagitta) return 1;
    if (std::abs(f) < 1 && std::abs(g) < 1) {  // both ends on the plane: the middle decides
        const double middle = plane.distance(arcMidPoint());
        return middle <= -1 || (f <= -0.5 && g <= -0.5 && middle <= 1) ? 0 : 1;
    }

    const CircleAndPlane circle(*this, plane);
    if (!circle.meet()) return circle.height >= 0 ? 1 : 0;
    const double rise = sagitta * circle.steepness;
    if (f < -rise && g < -rise) return 0;
    if (f > rise && g > rise) return 1;

    Passages passages = PassagesThrough(*this, circle);
    const auto& [near, far] = passages.at;
    if (passages.count == 2) {
        if (arcPosition(near) > arcPosition(far)) std::swap(passages.at[0], passages.at[1]);
        const BulgeSegment whole = *this;
        if (f > 1 || g > 1) {  // the middle dips behind the plane
            *this = Piece(whole, circle.centre, whole.start, near);
            second = Piece(whole, circle.centre, far, whole.end);
            return 2;
        }
        *this = Piece(whole, circle.centre, near, far);
        return 1;
    }
    if (passages.count == 1) {
        const bool startStays = f > 1 || g < -1;
        *this =
            startStays ? Piece(*this, circle.centre, start, near) : Piece(*this, circle.centre, near, end);
        return 1;
    }
    return f > 1 || g > 1 ? 1 : 0;
}

std::optional<Point<3>> BulgeSegment::planeCrossing(const Plane& plane, const Point<3>& reference) const {
    const double f = plane.distance(start), g = plane.distance(end);
    if (!isArc()) {
        if ((f < 0) == (g < 0)) return {};
        return Crossing(*this, f, g);
    }
    const CircleAndPlane circle(*this, plane);
    const double rise = std::abs(bulge) * chord().length() / 2 * circle.steepness;
    if (!circle.meet() || (f < -rise && g < -rise) || (f > rise && g > rise)) return {};
    Passages passages = PassagesThrough(*this, circle);
    if (passages.count == 0) return {};
    if (passages.count == 2) OrderByDistance(passages.at[0], passages.at[1], reference);
    return passages.at[0];
}

}  // namespace Zuv
