#include "zuvcore/drawinggeometry.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Zuv {

bool InCoordinateRange(const Point<3>& p) {
    const Point<3> limit{CoordinateLimit, CoordinateLimit, CoordinateLimit};
    return Extent<3>(ToPoint(-ToVector(limit)), limit).contains(p);
}

// Cosine and sine, exact where one of them should be 0.
static std::pair<double, double> Turn(double angle) {
    constexpr double tolerance = 5.773502691896258e-16;
    double c = std::cos(angle), s = std::sin(angle);
    if (std::abs(s) < tolerance) {
        s = 0;
        c = c < 0 ? -1 : 1;
    } else if (std::abs(c) < tolerance) {
        c = 0;
        s = s < 0 ? -1 : 1;
    }
    return {c, s};
}

Matrix<3> AnglesToMatrix(const RotationAngles& angles) {
    const auto [c0, s0] = Turn(angles[0]);
    const auto [c1, s1] = Turn(angles[1]);
    const auto [c2, s2] = Turn(angles[2]);
    return Matrix<3>({{c2 * c1, -c2 * s1 * s0 - s2 * c0, -c2 * s1 * c0 + s2 * s0},
                      {s2 * c1, -s2 * s1 * s0 + c2 * c0, -s2 * s1 * c0 - c2 * s0},
                      {s1, s0 * c1, c0 * c1}});
}

std::optional<RotationAngles> MatrixToAngles(const Matrix<3>& matrix) {
    Matrix<3> r = matrix;
    const double scale = Vector<3>{r[2][0], r[2][1], r[2][2]}.length();
    if (scale < 1e-17) return {};
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) r[i][j] /= scale;

    const double c = std::sqrt(r[2][1] * r[2][1] + r[2][2] * r[2][2]);
    // When the bottom row lies along x, the first and the third angle turn about the same line: the first
    // takes all.
    const bool apart = c > 1e-6;
    const std::pair<double, double> turns[] = {
        // cosine and sine
        apart ? std::pair(r[2][2] / c, r[2][1] / c) : std::pair(r[1][1], -r[1][2]),
        {c, r[2][0]},
        apart ? std::pair(r[0][0] / c, r[1][0] / c) : std::pair(1.0, 0.0)};
    RotationAngles angles;
    for (int i = 0; i < 3; ++i) {
        const auto [cosine, sine] = turns[i];
        if (std::abs(cosine) < 0.1 && std::abs(sine) < 0.1) return {};  // no rotation
        angles[i] = std::atan2(sine, cosine);
    }
    return angles;
}

void ObjectAxes::setAxes(const Vector<3>& x, const Vector<3>& y, const Vector<3>& z) {
    const Matrix<3> columns({{x.x, y.x, z.x}, {x.y, y.y, z.y}, {x.z, y.z, z.z}});
    angles = MatrixToAngles(columns).value_or(RotationAngles{});
}

void ObjectAxes::axes(Point<3>& outOrigin, Vector<3>& x, Vector<3>& y, Vector<3>& z) const {
    const Matrix<3> m = AnglesToMatrix(angles);
    outOrigin = origin;
    x = {m[0][0], m[1][0], m[2][0]};
    y = {m[0][1], m[1][1], m[2][1]};
    z = {m[0][2], m[1][2], m[2][2]};
}

bool ObjectAxes::isFinite() const {
    const double values[] = {origin.x, origin.y, origin.z, angles[0], angles[1], angles[2], scale};
    return std::all_of(std::begin(values), std::end(values), [](double v) { return std::isfinite(v); });
}

double TransformRmsScale(const AffineTransform<3>& transform) {
    double sum = 0;
    for (const Vector<3>& axis : {Vector<3>{1, 0, 0}, Vector<3>{0, 1, 0}, Vector<3>{0, 0, 1}}) {
        const Vector<3> image = transform.preMultiply(axis);
        sum += dot(image, image);
    }
    return std::sqrt(sum / 3);
}

void OrderByDistance(Point<3>& first, Point<3>& second, const Point<3>& reference) {
    if (first.distance(reference) > second.distance(reference)) std::swap(first, second);
}

}  // namespace Zuv
