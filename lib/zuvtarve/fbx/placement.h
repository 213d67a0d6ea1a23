#pragma once

#include "zuvcore/matrix.h"

namespace Zuv::Fbx {

// Where a thing is and how it is turned, scaled and sheared: a point p goes to p * axes + offset.
struct Placement {
    Matrix<3> axes;
    Vector<3> offset;

    Point<3> operator()(const Point<3>& p) const { return ToPoint(ToVector(p) * axes + offset); }
    Placement inverse() const;  // the identity when there is none

    static Placement move(const Vector<3>& by) { return {{}, by}; }
    static Placement scale(const Vector<3>& by);
    // About x, then y, then z, by degrees; or in one of the format's other orders.
    static Placement turn(const Vector<3>& degrees, int order = 0);
};

// First a, then b.
Placement operator*(const Placement& a, const Placement& b);

}  // namespace Zuv::Fbx
