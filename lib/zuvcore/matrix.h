/*
 * Does the arithmetic of small square matrices and the rows they act on. As vectors stand on the
 * left, a product applies its left factor first: v * (a * b) equals (v * a) * b, apart from
 * rounding. Products, transposes and determinants are worked out here and can run at compile time,
 * while inverses are declared for each size and defined elsewhere.
 */
#pragma once

#include <iosfwd>

#include "zuvcore/point.h"

namespace Zuv {

// A square matrix, N = 2, 3 or 4: m[i][j] is column j of row i. Points and vectors are rows, and a matrix
// acts on them from the right: v * m. The inverse of a singular matrix holds infinities or no numbers.
template <int N>
class Matrix {
public:
    constexpr Matrix() {  // the identity
        for (int i = 0; i < N; ++i) rows[i][i] = 1;
    }
    constexpr Matrix(const double (&elements)[N][N]) {  // Matrix<2>({{1, 2}, {3, 4}})
        for (int i = 0; i < N; ++i)
            for (int j = 0; j < N; ++j) rows[i][j] = elements[i][j];
    }

    constexpr double* operator[](int row) { return rows[row]; }
    constexpr const double* operator[](int row) const { return rows[row]; }

    constexpr double determinant() const requires(N < 4);
    Matrix inverse() const;
    constexpr Matrix transposed() const;

    // The matrix times the point as a column.
    constexpr Point<3> apply(const Point<3>& p) const requires(N == 3) {
        // This is the opposite side from v * m: the result is the same as that of the row times
        // the transposed matrix.
        const auto& m = rows;
        return {m[0][0] * p.x + m[0][1] * p.y + m[0][2] * p.z, m[1][0] * p.x + m[1][1] * p.y + m[1][2] * p.z,
                m[2][0] * p.x + m[2][1] * p.y + m[2][2] * p.z};
    }

private:
    // The zeros matter to the default constructor, which sets nothing but the diagonal.
    double rows[N][N] = {};
};

// A position or direction of three-dimensional space with a weight w, for Matrix<4>.
struct HomogeneousRow {
    double x = 0, y = 0, z = 0, w = 0;

    // Any index other than 0, 1 and 2 gives w.
    constexpr double& operator[](int i) { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    constexpr double operator[](int i) const { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
};

constexpr Vector<2> operator*(const Vector<2>& v, const Matrix<2>& m) {
    return {v.x * m[0][0] + v.y * m[1][0], v.x * m[0][1] + v.y * m[1][1]};
}

constexpr Vector<3> operator*(const Vector<3>& v, const Matrix<3>& m) {
    return {v.x * m[0][0] + v.y * m[1][0] + v.z * m[2][0], v.x * m[0][1] + v.y * m[1][1] + v.z * m[2][1],
            v.x * m[0][2] + v.y * m[1][2] + v.z * m[2][2]};
}

constexpr Vector<3>& operator*=(Vector<3>& v, const Matrix<3>& m) { return v = v * m; }

// With w = 1 the last row of the matrix is added in full, which moves a position; with w = 0 it
// drops out, so a direction isn't moved.
constexpr HomogeneousRow operator*(const HomogeneousRow& v, const Matrix<4>& m) {
    return {v.x * m[0][0] + v.y * m[1][0] + v.z * m[2][0] + v.w * m[3][0],
            v.x * m[0][1] + v.y * m[1][1] + v.z * m[2][1] + v.w * m[3][1],
            v.x * m[0][2] + v.y * m[1][2] + v.z * m[2][2] + v.w * m[3][2],
            v.x * m[0][3] + v.y * m[1][3] + v.z * m[2][3] + v.w * m[3][3]};
}

template <int N>
constexpr Matrix<N> operator*(const Matrix<N>& a, const Matrix<N>& b) {
    Matrix<N> product;
    for (int i = 0; i < N; ++i)
        for (int j = 0; j < N; ++j) {
            // Summed apart from the product, which starts as the identity and would add its ones.
            double sum = 0;
            for (int k = 0; k < N; ++k) sum += a[i][k] * b[k][j];
            product[i][j] = sum;
        }
    return product;
}

template <int N>
constexpr double Matrix<N>::determinant() const requires(N < 4) {
    const auto& m = rows;
    if constexpr (N == 2) {
        return m[0][0] * m[1][1] - m[0][1] * m[1][0];
    } else {
        // Expanded along the first row. The minus of the middle term is already in the order of
        // its two products.
        return (m[1][1] * m[2][2] - m[1][2] * m[2][1]) * m[0][0] +
               (m[1][2] * m[2][0] - m[2][2] * m[1][0]) * m[0][1] +
               (m[2][1] * m[1][0] - m[2][0] * m[1][1]) * m[0][2];
    }
}

template <int N>
constexpr Matrix<N> Matrix<N>::transposed() const {
    Matrix result;
    for (int i = 0; i < N; ++i)
        for (int j = 0; j < N; ++j) result[j][i] = rows[i][j];
    return result;
}

// Declared before any use, so that callers link to these and don't look for a general definition.
template <>
Matrix<2> Matrix<2>::inverse() const;
template <>
Matrix<3> Matrix<3>::inverse() const;
template <>
Matrix<4> Matrix<4>::inverse() const;

template <int N>
std::wostream& operator<<(std::wostream& out, const Matrix<N>& m);  // [1,0/0,1]

}  // namespace Zuv
