/*
 * Defines the points, vectors and whole pixels that geometry is computed with, and their
 * arithmetic. Points and vectors are types apart, so that the operators keep positions and
 * displacements from being mixed: the difference of two points is a vector, and a vector added to
 * a point gives a point. The specialisations come first, then the free operators, and then those
 * inline members that are built on the operators.
 */
#pragma once

#include <cmath>
#include <cstdint>
#include <iosfwd>

#include "zuvcore/angle.h"

namespace Zuv {

// Positions and displacements of doubles. Nothing here tests for degenerate input: the unit of a zero vector,
// for instance, isn't a number.

template <int N>
struct Point;  // a position: N = 1, 2, 3
// Neither general template has a body, so a size without a specialisation below, such as
// Vector<1>, doesn't compile where a value of it is needed.
template <int N>
struct Vector;  // a displacement or a direction: N = 2, 3

template <>
struct Vector<2> {
    double x = 0, y = 0;

    // Any index but 0 gives y; nothing reports one that is out of range.
    constexpr double& operator[](int i) { return i == 0 ? x : y; }
    constexpr double operator[](int i) const { return i == 0 ? x : y; }
    // Compares exactly, so that even a rounding difference makes two vectors unequal.
    friend constexpr bool operator==(const Vector&, const Vector&) = default;

    double length() const { return std::sqrt(x * x + y * y); }
    Vector unit() const;
    // The z part of the cross product in space. It is positive when o points to the left of this
    // vector, as for (1, 0) and (0, 1), and 0 when both are parallel.
    constexpr double cross(const Vector& o) const { return x * o.y - y * o.x; }
    Angle angle() const { return Angle::fromXY(x, y); }
    // Swapping the coordinates mirrors the angle: (0, 1) has bearing 0 and (1, 0) a quarter turn.
    Angle bearing() const { return Angle::fromXY(y, x); }  // from the +y axis towards +x
    bool isFinite() const { return std::isfinite(x) && std::isfinite(y); }
};

template <>
struct Vector<3> {
    double x = 0, y = 0, z = 0;

    constexpr double& operator[](int i) { return i == 0 ? x : i == 1 ? y : z; }
    constexpr double operator[](int i) const { return i == 0 ? x : i == 1 ? y : z; }
    friend constexpr bool operator==(const Vector&, const Vector&) = default;

    double length() const { return std::sqrt(x * x + y * y + z * z); }
    Vector unit() const;
    // Perpendicular to both vectors, by the right-hand rule: (1, 0, 0) and (0, 1, 0) give (0, 0,
    // 1). Swapping the two turns the sign round, and parallel vectors give zero.
    constexpr Vector cross(const Vector& o) const {
        return {y * o.z - o.y * z, z * o.x - o.z * x, x * o.y - y * o.x};
    }
    // The length within the xy plane is never negative, so the angle stays within a quarter turn
    // up or down. For (3, 4, 5) that length is 5, as is z, which makes 45 degrees.
    Angle elevation() const { return Angle::fromXY(std::sqrt(x * x + y * y), z); }  // above the xy plane

    // Makes this a unit vector and returns the length it had. One shorter than 1e-6 has no direction: it
    // becomes (0, 0, 1) and the result is 0.
    double normalise();
};

template <>
struct Point<1> {
    double x = 0;

    constexpr Point() = default;
    // Not explicit, so a plain number can stand for a point on a line.
    constexpr Point(double coordinate) : x(coordinate) {}
    // The index is ignored, as there is one coordinate; it lets code for any N use the same
    // notation.
    constexpr double& operator[](int) { return x; }
    constexpr double operator[](int) const { return x; }
    friend constexpr bool operator==(const Point&, const Point&) = default;
};

template <>
struct Point<2> {
    double x = 0, y = 0;

    constexpr double& operator[](int i) { return i == 0 ? x : y; }
    constexpr double operator[](int i) const { return i == 0 ? x : y; }
    friend constexpr bool operator==(const Point&, const Point&) = default;
};

template <>
struct Point<3> {
    double x = 0, y = 0, z = 0;

    constexpr double& operator[](int i) { return i == 0 ? x : i == 1 ? y : z; }
    constexpr double operator[](int i) const { return i == 0 ? x : i == 1 ? y : z; }
    friend constexpr bool operator==(const Point&, const Point&) = default;

    static constexpr Point midPoint(const Point& a, const Point& b) {
        return {(a.x + b.x) * 0.5, (a.y + b.y) * 0.5, (a.z + b.z) * 0.5};
    }
    double distance(const Point& other) const;
    // Whether they lie less than one unit apart, which drawing geometry takes for the same place.
    constexpr bool coincides(const Point& other) const;
};

// A whole pixel: column x of row y.
struct IntPoint {
    std::int32_t x = 0, y = 0;

    friend constexpr bool operator==(const IntPoint&, const IntPoint&) = default;
};

constexpr Vector<2> operator+(const Vector<2>& a, const Vector<2>& b) { return {a.x + b.x, a.y + b.y}; }
constexpr Vector<3> operator+(const Vector<3>& a, const Vector<3>& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr Vector<2> operator-(const Vector<2>& a, const Vector<2>& b) { return {a.x - b.x, a.y - b.y}; }
constexpr Vector<3> operator-(const Vector<3>& a, const Vector<3>& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr Vector<2> operator-(const Vector<2>& v) { return {-v.x, -v.y}; }
constexpr Vector<3> operator-(const Vector<3>& v) { return {-v.x, -v.y, -v.z}; }
constexpr Vector<2> operator*(const Vector<2>& v, double s) { return {v.x * s, v.y * s}; }
constexpr Vector<3> operator*(const Vector<3>& v, double s) { return {v.x * s, v.y * s, v.z * s}; }
constexpr Vector<2> operator/(const Vector<2>& v, double s) { return {v.x / s, v.y / s}; }
constexpr Vector<3> operator/(const Vector<3>& v, double s) { return {v.x / s, v.y / s, v.z / s}; }
constexpr double dot(const Vector<2>& a, const Vector<2>& b) { return a.x * b.x + a.y * b.y; }
constexpr double dot(const Vector<3>& a, const Vector<3>& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

// There is no sum of two points and no multiple of one. Code that needs these goes through
// ToVector and ToPoint.
constexpr Vector<2> operator-(const Point<2>& a, const Point<2>& b) { return {a.x - b.x, a.y - b.y}; }
constexpr Vector<3> operator-(const Point<3>& a, const Point<3>& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr Point<2> operator+(const Point<2>& p, const Vector<2>& v) { return {p.x + v.x, p.y + v.y}; }
constexpr Point<3> operator+(const Point<3>& p, const Vector<3>& v) {
    return {p.x + v.x, p.y + v.y, p.z + v.z};
}
constexpr Point<2> operator-(const Point<2>& p, const Vector<2>& v) { return {p.x - v.x, p.y - v.y}; }
constexpr Point<3> operator-(const Point<3>& p, const Vector<3>& v) {
    return {p.x - v.x, p.y - v.y, p.z - v.z};
}

// From the origin.
constexpr Vector<2> ToVector(const Point<2>& p) { return {p.x, p.y}; }
constexpr Vector<3> ToVector(const Point<3>& p) { return {p.x, p.y, p.z}; }
constexpr Point<2> ToPoint(const Vector<2>& v) { return {v.x, v.y}; }
constexpr Point<3> ToPoint(const Vector<3>& v) { return {v.x, v.y, v.z}; }

template <int N>
constexpr Vector<N> operator*(double s, const Vector<N>& v) {
    return v * s;
}
template <int N>
constexpr Vector<N>& operator+=(Vector<N>& a, const Vector<N>& b) {
    // The sum is complete before it is assigned, so a += a works as well. The operators below do
    // likewise.
    return a = a + b;
}
template <int N>
constexpr Vector<N>& operator-=(Vector<N>& a, const Vector<N>& b) {
    return a = a - b;
}
template <int N>
constexpr Vector<N>& operator*=(Vector<N>& v, double s) {
    return v = v * s;
}
template <int N>
constexpr Vector<N>& operator/=(Vector<N>& v, double s) {
    return v = v / s;
}
template <int N>
constexpr Point<N>& operator+=(Point<N>& p, const Vector<N>& v) {
    return p = p + v;
}
template <int N>
constexpr Point<N>& operator-=(Point<N>& p, const Vector<N>& v) {
    return p = p - v;
}

// These are defined down here because they need the operators above, and inline because members of
// a full specialisation are ordinary functions, which several source files would otherwise define
// twice.
inline Vector<2> Vector<2>::unit() const { return *this / length(); }
inline Vector<3> Vector<3>::unit() const { return *this / length(); }
inline double Vector<3>::normalise() {
    const double len = length();
    // (0, 3, 4) becomes (0, 0.6, 0.8) and gives 5, while (0, 5e-7, 0) becomes (0, 0, 1) and gives
    // 0. Callers can tell by the 0 that the direction is a substitute.
    if (len < 1e-6) {
        *this = {0, 0, 1};
        return 0;
    }
    *this /= len;
    return len;
}
inline double Point<3>::distance(const Point& other) const { return (*this - other).length(); }
constexpr bool Point<3>::coincides(const Point& other) const {
    // Compares the squared distance, which needs no root and so can run at compile time. Points
    // exactly 1 apart don't coincide. Nor does it carry over from pair to pair: of x = 0, 0.9 and
    // 1.8 the neighbours coincide, but the outer two don't.
    return dot(*this - other, *this - other) < 1.0;
}

std::wostream& operator<<(std::wostream& out, const Vector<2>& v);  // (1.5,-2)
std::wostream& operator<<(std::wostream& out, const Vector<3>& v);

}  // namespace Zuv
