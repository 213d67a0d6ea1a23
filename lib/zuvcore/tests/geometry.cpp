/*
 * Checks angles, vectors, planes, lines and matrices on small cases that can be worked out by
 * hand, and the form in which they are printed. ExpectNear compares axis by axis; ExpectInverse
 * multiplies a matrix by its inverse and looks for the identity.
 */
#include "zuvcore/geometry.h"

#include <gtest/gtest.h>

#include <cmath>
#include <sstream>

#include "zuvcore/extent.h"

using namespace Zuv;

namespace {

template <class T>
std::wstring Printed(const T& value) {
    std::wostringstream out;
    out << value;
    return out.str();
}

template <class T, int N = 3>
void ExpectNear(const T& a, const T& b, double tolerance = 1e-12) {
    for (int i = 0; i < N; ++i) EXPECT_NEAR(a[i], b[i], tolerance) << "on axis " << i;
}

}  // namespace

TEST(Angle, DifferencesAreTakenOnTheCircle) {
    const Angle a = Angle::fromDegrees(179), b = Angle::fromDegrees(-179);
    // The two are 2 degrees apart across the turn, about 0.035 radians, which lies between the
    // tolerances.
    EXPECT_TRUE(a.nearlyEqual(b, 0.1));
    EXPECT_FALSE(a.nearlyEqual(b, 0.03));
    EXPECT_NEAR((a + Angle::fromDegrees(2)).degrees(), -179, 1e-9);
    EXPECT_NEAR((b - Angle::fromDegrees(2)).degrees(), 179, 1e-9);
    EXPECT_EQ(Angle::fromDegrees(90).degrees(), 90);
    EXPECT_NEAR((Vector<2>{1, 0}).bearing().degrees(), 90, 1e-12);
    EXPECT_NEAR((Vector<3>{0, 2, 2}).elevation().degrees(), 45, 1e-12);
}

TEST(Vector, WithoutLengthHasNoUnitButCanBeNormalised) {
    EXPECT_TRUE(std::isnan(Vector<3>{}.unit().y));
    Vector<3> v{0, 0, 1e-7};
    // So short a vector counts as having no length: 0 is returned, yet a unit vector is left
    // behind.
    EXPECT_EQ(v.normalise(), 0);
    EXPECT_EQ(v, (Vector<3>{0, 0, 1}));
    v = {3, 4, 0};
    EXPECT_EQ(v.normalise(), 5);
    ExpectNear(v, {0.6, 0.8, 0});
    // Points coincide when they are less than 1 apart; exactly 1 is too far.
    EXPECT_TRUE((Point<3>{}.coincides({0.99, 0, 0})));
    EXPECT_FALSE((Point<3>{}.coincides({1, 0, 0})));
}

TEST(Plane, ThroughThreePointsFacesWhereTheyRunClockwise) {
    // Seen from above the points run counterclockwise, so the normal points down and a point at
    // height 6 has the distance -6.
    const Plane plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
    ExpectNear(plane.normal(), {0, 0, -1});
    ExpectNear(plane.point(), {1.0 / 3, 1.0 / 3, 0});
    const Point<3> q{4, 5, 6};
    EXPECT_EQ(plane.distance(q), -6);
    EXPECT_EQ(plane.reversed().distance(q), 6);
    ExpectNear(plane.project(q), {4, 5, 0});
    // The normal is brought to unit length first; otherwise the offset would be 6.
    EXPECT_EQ(Plane({0, 0, 2}, {7, 7, 3}).offset(), 3);
}

TEST(Line, IntersectionsAndClosestPoints) {
    // A line is its direction, then a point. From z = 3 to 7 takes 4 / 0.8 = 5 steps, which move y
    // from 2 to 2 + 5 * 0.6 = 5.
    ExpectNear(IntersectLinePlane({{0, 0.6, 0.8}, {1, 2, 3}}, Plane({0, 0, 1}, {9, 9, 7})), {1, 5, 7});
    ExpectNear<Point<2>, 2>(IntersectLines2D({{1, 0}, {-3, 2}}, {{0.6, 0.8}, {0, 0}}), {1.5, 2});
    Point<3> a, b;
    // The point on the first line comes first. The second is (5, 1.32, 1.76), which is 0.4 away at
    // a right angle.
    ClosestPointsOfLines(a, b, {{1, 0, 0}, {0, 1, 2}}, {{0, 0.6, 0.8}, {5, 0, 0}});
    ExpectNear(a, {5, 1, 2});
    EXPECT_NEAR(dot(a - b, Vector<3>{0, 0.6, 0.8}), 0, 1e-12);
    EXPECT_NEAR(a.distance(b), std::abs(0.6 * 2 - 0.8 * 1), 1e-12);
}

template <int N>
void ExpectInverse(const Matrix<N>& m) {
    const Matrix<N> product = m * m.inverse();
    for (int i = 0; i < N; ++i)
        for (int j = 0; j < N; ++j) EXPECT_NEAR(product[i][j], i == j, 1e-12) << i << ',' << j;
}

TEST(Matrix, InverseUndoesIt) {
    ExpectInverse<2>({{{1, 2}, {3, 4}}});
    ExpectInverse<3>({{{1, 2, 3}, {0, 1, 4}, {5, 6, 0}}});
    ExpectInverse<4>(
        {{{0, 2, 3, 4}, {2, 0, 1, 7}, {1e6, 0, 3e6, 0}, {1, 1, 0, 1}}});  // zeros where it starts
    EXPECT_EQ(Matrix<3>({{1, 2, 3}, {0, 1, 4}, {5, 6, 0}}).determinant(), 1);
    // The determinant is 0; the inverse then holds values that aren't finite.
    EXPECT_FALSE(std::isfinite(Matrix<2>({{1, 2}, {2, 4}}).inverse()[0][0]));
}

TEST(Matrix, ActsOnRowsFromTheRightAndOnColumnsByApply) {
    const Matrix<3> m({{1, 2, 3}, {4, 5, 6}, {7, 8, 9}});
    // A row vector picks out the first row and apply the first column, so apply on the transposed
    // matrix agrees with multiplying from the left.
    EXPECT_EQ((Vector<3>{1, 0, 0}) * m, (Vector<3>{1, 2, 3}));
    EXPECT_EQ(m.apply({1, 0, 0}), (Point<3>{1, 4, 7}));
    EXPECT_EQ(m.transposed().apply({1, 0, 0}), (Point<3>{1, 2, 3}));
}

TEST(Geometry, PrintsPlainly) {
    EXPECT_EQ(Printed(Matrix<2>()), L"[1,0/0,1]");
    EXPECT_EQ(Printed(Vector<2>{1.5, -2}), L"(1.5,-2)");
    EXPECT_EQ(Printed(Extent<3>({0, 0, 0}, {1, 2, 3})), L"(0,0,0):(1,2,3)");
    EXPECT_EQ(Printed(Extent<3>()), L"degenerate");
}
