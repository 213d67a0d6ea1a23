/*
 * Checks the conversions between rotation angles, matrices and object axes, together with the
 * range, order and scale helpers for drawing coordinates.
 */
#include "zuvcore/drawinggeometry.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

using namespace Zuv;

constexpr double Pi = std::numbers::pi;

TEST(RotationAngles, ComeBackFromTheirMatrix) {
    // In the last case the middle angle is a quarter turn, where the first and third turn about
    // the same axis. The whole turn is then expected in the first, with 0 for the third.
    for (const RotationAngles& angles : {RotationAngles{0.3, -1.2, 2.5}, {-3, 0.4, -0.1}, {0.7, Pi / 2, 0}}) {
        Matrix<3> m = AnglesToMatrix(angles);
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j) m[i][j] *= 2;  // an even scale doesn't matter
        const auto back = MatrixToAngles(m);
        ASSERT_TRUE(back);
        for (int i = 0; i < 3; ++i) EXPECT_NEAR((*back)[i], angles[i], 1e-9);
    }
    const Matrix<3> upright = AnglesToMatrix({0, Pi / 2, 0});
    EXPECT_EQ(upright[2][0], 1);
    // The cosine of the double nearest to a quarter turn is about 6e-17, so the conversion has to
    // settle this itself.
    EXPECT_EQ(upright[2][2], 0);  // exactly
    // A flattened axis or scales that differ a hundredfold leave no rotation to be read, so the
    // result is empty.
    EXPECT_FALSE(MatrixToAngles(Matrix<3>({{1, 0, 0}, {0, 1, 0}, {0, 0, 0}})));
    EXPECT_FALSE(MatrixToAngles(Matrix<3>({{0.01, 0, 0}, {0, 0.01, 0}, {0, 0, 1}})));
}

TEST(ObjectAxes, KeepTheDirectionsTheyAreGiven) {
    ObjectAxes placed;
    placed.setAxes({0, 1, 0}, {0, 0, 1}, {1, 0, 0});
    Point<3> origin;
    Vector<3> x, y, z;
    placed.axes(origin, x, y, z);
    EXPECT_LT((x - Vector<3>{0, 1, 0}).length() + (y - Vector<3>{0, 0, 1}).length() +
                  (z - Vector<3>{1, 0, 0}).length(),
              1e-12);
    EXPECT_TRUE(placed.isFinite());
    placed.scale = INFINITY;
    EXPECT_FALSE(placed.isFinite());
    placed.setAxes({}, {}, {});
    EXPECT_EQ(placed.angles, (RotationAngles{}));
}

TEST(DrawingGeometry, RangeOrderAndScale) {
    EXPECT_TRUE(InCoordinateRange({5e14, 0, -5e14}));
    // The limit itself belongs to the range and the next double doesn't; NaN must fail too.
    EXPECT_FALSE(InCoordinateRange({0, std::nextafter(5e14, 1e15), 0}));
    EXPECT_FALSE(InCoordinateRange({0, NAN, 0}));
    Point<3> a{4, 0, 0}, b{1, 0, 0};
    OrderByDistance(a, b, {0, 0, 0});
    EXPECT_EQ(a.x, 1);
    // The root of (1 + 25 + 49) / 3 = 25 is 5; the sign of a factor drops out.
    EXPECT_DOUBLE_EQ(TransformRmsScale(NonUniformTransform<3>::makeScaling(1, -5, 7)), 5);
}
