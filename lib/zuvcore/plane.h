#pragma once

#include "zuvcore/point.h"

namespace Zuv {

// An endless line through a point. The intersections below take its direction to be of unit length.
template <int N>
struct Line {
    Vector<N> direction;
    Point<N> point;
};

// An endless plane. Its positive side is the one its unit normal points to.
class Plane {
public:
    Plane() = default;  // the xy plane, facing +z
    Plane(const Vector<3>& normal, const Point<3>& point) : point_(point), normal_(normal.unit()) {}
    // Through three points: they run clockwise, seen from the positive side.
    Plane(const Point<3>& p1, const Point<3>& p2, const Point<3>& p3);

    const Point<3>& point() const { return point_; }
    const Vector<3>& normal() const { return normal_; }

    // Negative behind the plane.
    double distance(const Point<3>& q) const { return dot(q - point_, normal_); }
    double offset() const { return dot(ToVector(point_), normal_); }  // of the plane from the origin
    Plane reversed() const { return {-normal_, point_}; }
    // The foot of the perpendicular, and what leads from there to q.
    Point<3> project(const Point<3>& q) const { return q - normalComponent(q); }
    Vector<3> normalComponent(const Point<3>& q) const { return normal_ * distance(q); }

private:
    Point<3> point_;
    Vector<3> normal_{0, 0, 1};
};

Point<3> IntersectLinePlane(const Line<3>& line, const Plane& plane);
Point<2> IntersectLines2D(const Line<2>& a, const Line<2>& b);
void ClosestPointsOfLines(Point<3>& outA, Point<3>& outB, const Line<3>& a, const Line<3>& b);

}  // namespace Zuv
