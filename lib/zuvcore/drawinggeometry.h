#pragma once

#include <array>
#include <optional>

#include "zuvcore/geometry.h"
#include "zuvcore/transform.h"

// How drawings keep positions and orientations.
namespace Zuv {

// Coordinates of a drawing lie between minus and plus this, bounds included.
inline constexpr double CoordinateLimit = 5e14;
bool InCoordinateRange(const Point<3>& p);

// Radians. They stand for a turn by the first about x, then by minus the second about y, then by the third
// about z.
using RotationAngles = std::array<double, 3>;

// The columns of the matrix are the images of the x, y and z axes. Right angles come out exact.
Matrix<3> AnglesToMatrix(const RotationAngles& angles);
// A rotation scaled evenly counts as well; nothing for any other matrix.
std::optional<RotationAngles> MatrixToAngles(const Matrix<3>& matrix);

// Where an object of a drawing stands. A negative scale marks a mirrored object.
struct ObjectAxes {
    Point<3> origin;
    RotationAngles angles{};
    double scale = 1;

    void setAxes(const Vector<3>& x, const Vector<3>& y, const Vector<3>& z);  // the angles alone
    void axes(Point<3>& outOrigin, Vector<3>& x, Vector<3>& y, Vector<3>& z) const;
    bool isFinite() const;
};

// The root mean square of the lengths that the three unit vectors get.
double TransformRmsScale(const AffineTransform<3>& transform);

// Swaps the two when the second is nearer to the reference.
void OrderByDistance(Point<3>& first, Point<3>& second, const Point<3>& reference);

}  // namespace Zuv
