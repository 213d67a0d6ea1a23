#include "zuvcore/geometry.h"

#include <algorithm>
#include <ostream>
#include <utility>

#include "zuvcore/extent.h"

namespace Zuv {

std::wostream& operator<<(std::wostream& out, Angle angle) { return out << angle.degrees(); }
std::wostream& operator<<(std::wostream& out, const Vector<2>& v) {
    return out << '(' << v.x << ',' << v.y << ')';
}
std::wostream& operator<<(std::wostream& out, const Vector<3>& v) {
    return out << '(' << v.x << ',' << v.y << ',' << v.z << ')';
}

std::wostream& operator<<(std::wostream& out, const Extent<3>& e) {
    if (e.isEmpty()) return out << "degenerate";
    return out << ToVector(e.min) << ':' << ToVector(e.max);
}

template <int N>
std::wostream& operator<<(std::wostream& out, const Matrix<N>& m) {
    out << '[';
    for (int i = 0; i < N; ++i)
        for (int j = 0; j < N; ++j) out << (j ? "," : i ? "/" : "") << m[i][j];
    return out << ']';
}
template std::wostream& operator<<(std::wostream&, const Matrix<2>&);
template std::wostream& operator<<(std::wostream&, const Matrix<3>&);
template std::wostream& operator<<(std::wostream&, const Matrix<4>&);

template <>
Matrix<2> Matrix<2>::inverse() const {
    const auto& m = rows;
    const double d = determinant();
    return Matrix({{m[1][1] / d, -m[0][1] / d}, {-m[1][0] / d, m[0][0] / d}});
}

template <>
Matrix<3> Matrix<3>::inverse() const {
    const auto& m = rows;
    const double d = determinant();
    Matrix result;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            const int r1 = (j + 1) % 3, r2 = (j + 2) % 3, c1 = (i + 1) % 3, c2 = (i + 2) % 3;
            result[i][j] = (m[r1][c1] * m[r2][c2] - m[r1][c2] * m[r2][c1]) / d;
        }
    return result;
}

// Elimination. Rows stay where they are and the order holds their turns: next comes the one whose leading
// element is largest against what the row held at first.
template <>
Matrix<4> Matrix<4>::inverse() const {
    Matrix a = *this, b, result;
    double scale[4];
    for (int r = 0; r < 4; ++r) {
        scale[r] = 0;
        for (double element : a.rows[r]) scale[r] = std::max(scale[r], std::abs(element));
    }
    int order[4] = {0, 1, 2, 3};
    for (int k = 0; k < 3; ++k) {
        int best = k;
        const auto size = [&](int i) { return std::abs(a[order[i]][k]) / scale[order[i]]; };
        for (int i = k + 1; i < 4; ++i)
            if (size(i) > size(best)) best = i;
        std::swap(order[k], order[best]);
        const int pivot = order[k];
        for (int i = k + 1; i < 4; ++i) {
            const int row = order[i];
            const double factor = a[row][k] / a[pivot][k];
            for (int j = k + 1; j < 4; ++j) a[row][j] -= factor * a[pivot][j];
            for (int j = 0; j < 4; ++j) b[row][j] -= factor * b[pivot][j];
        }
    }
    for (int k = 3; k >= 0; --k) {
        const int pivot = order[k];
        for (int i = 0; i < k; ++i) {
            const double factor = a[order[i]][k] / a[pivot][k];
            for (int j = 0; j < 4; ++j) b[order[i]][j] -= factor * b[pivot][j];
        }
        for (int j = 0; j < 4; ++j) result[k][j] = b[pivot][j] /= a[pivot][k];
    }
    return result;
}

Plane::Plane(const Point<3>& p1, const Point<3>& p2, const Point<3>& p3) {
    for (int i = 0; i < 3; ++i) point_[i] = (p1[i] + p2[i] + p3[i]) / 3;
    const Vector<3> u = p1 - point_, v = p2 - point_, w = p3 - point_;
    normal_ = (u.cross(w) + w.cross(v) + v.cross(u)).unit();
}

Point<3> IntersectLinePlane(const Line<3>& line, const Plane& plane) {
    return line.point - line.direction * (plane.distance(line.point) / dot(line.direction, plane.normal()));
}

// How far along a, from its point, the place lies that is nearest to b.
template <int N>
static double NearestOnFirst(const Line<N>& a, const Line<N>& b) {
    const double g = dot(a.direction, b.direction);
    const Vector<N> w = a.point - b.point;
    return (g * dot(w, b.direction) - dot(w, a.direction)) / (1 - g * g);
}

Point<2> IntersectLines2D(const Line<2>& a, const Line<2>& b) {
    return a.point + a.direction * NearestOnFirst(a, b);
}

void ClosestPointsOfLines(Point<3>& outA, Point<3>& outB, const Line<3>& a, const Line<3>& b) {
    outA = a.point + a.direction * NearestOnFirst(a, b);
    outB = b.point + b.direction * NearestOnFirst(b, a);
}

}  // namespace Zuv
