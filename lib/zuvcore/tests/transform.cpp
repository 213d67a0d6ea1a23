/*
 * Checks the transforms: composing, inverting, mapping points and boxes, slicing to a lower
 * dimension, and printing. Points are row vectors, so preMultiply applies a transform to a point,
 * and first.compose(second) acts as first and then second. Expected values are worked out by hand
 * or by applying the parts one after another.
 */
#include "zuvcore/transform.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <sstream>

using namespace Zuv;

namespace {

using Uniform = UniformTransform<3>;
using NonUniform = NonUniformTransform<3>;
using Perspective = PerspectiveTransform<3>;
using Compound = CompoundTransform<3>;

template <class T>
std::wstring Printed(const T& value) {
    std::wostringstream out;
    out << value;
    return out.str();
}

void ExpectNear(const Point<3>& a, const Point<3>& b) {
    EXPECT_LT(a.distance(b), 1e-9) << a.x << ',' << a.y << ',' << a.z;
}

// z must not be 0, as the perspective divides by it.
const Point<3> P{1, 2, -2};

}  // namespace

TEST(Transform, CompositionKeepsTheMostSpecificKind) {
    const Uniform turn = Uniform::makeRotation(Angle::fromDegrees(30), {1, 2, 3});
    const Uniform move = Uniform::makeTranslation({1, 0, 0});
    const NonUniform stretch = NonUniform::makeScaling(1, 2, 3);
    const Perspective eye;
    const Compound both(eye.clone(), eye.clone());

    const struct {
        const Transform<3>&first, &second;
        const std::type_info& kind;
    } cases[] = {
        {turn, move, typeid(Uniform)},       {turn, stretch, typeid(NonUniform)},
        {stretch, turn, typeid(NonUniform)}, {stretch, eye, typeid(Perspective)},
        {eye, stretch, typeid(Perspective)}, {eye, eye, typeid(Compound)},
        {turn, both, typeid(Compound)},      {both, turn, typeid(Compound)},
    };
    for (const auto& c : cases) {
        const auto composed = c.first.compose(c.second);
        const Transform<3>& result = *composed;
        // typeid of a reference to a polymorphic base gives the object's real kind.
        EXPECT_EQ(typeid(result), c.kind);
        ExpectNear(result.preMultiply(P), c.second.preMultiply(c.first.preMultiply(P)));
        ExpectNear(result.preDivide(result.preMultiply(P)), P);
        ExpectNear(result.pInverse()->preMultiply(result.preMultiply(P)), P);
        ExpectNear(result.clone()->preMultiply(P), result.preMultiply(P));
    }
}

TEST(Transform, FactoriesPutAxesWhereTheySay) {
    ExpectNear(Uniform::makeRotation(Angle::fromDegrees(90), {0, 0, 5}).preMultiply(Point<3>{1, 0, 0}),
               {0, 1, 0});
    // direction has length 3, so a local point 3 along the chosen axis lands on (1, 2, 2) if the
    // axes have unit length.
    const Vector<3> direction{1, 2, 2}, hint{0, 0, 1};
    const struct {
        Uniform axes;
        Point<3> local;
    } cases[] = {{Uniform::makeAxesFromX(direction, hint), {3, 0, 0}},
                 {Uniform::makeAxesFromY(direction, hint), {0, 3, 0}},
                 {Uniform::makeAxesFromZ(direction, hint), {0, 0, 3}}};
    for (const auto& c : cases) {
        ExpectNear(c.axes.preMultiply(c.local), {1, 2, 2});
        EXPECT_NEAR(c.axes.scale(), 1, 1e-12);  // a rotation, not a mirror
    }
    const Uniform mirror = Uniform::makeReflection(Plane({0, 1, 0}, {0, 3, 0}));
    ExpectNear(mirror.preMultiply(Point<3>{1, 2, 3}), {1, 4, 3});
    EXPECT_TRUE(mirror.isReflection());
    EXPECT_NEAR(mirror.scale(), -1, 1e-12);
    EXPECT_NEAR(UniformTransform<2>::makeRotation(Angle::fromDegrees(40)).angle().degrees(), 40, 1e-12);
}

TEST(Transform, DividingUndoesMultiplying) {
    const NonUniform skew = NonUniform::makeFromRows({1, 2, 0}, {0, 1, 3}, {1, 0, 1});
    NonUniform t = NonUniform::makeScaling(2, 3, 4);
    t.postMultiply(Uniform::makeTranslation({5, 6, 7})).postMultiply(skew).postDivide(skew);
    // Scaling gives (2, 3, 4) and the translation (7, 9, 11); the multiplication by skew and the
    // division by it cancel.
    ExpectNear(t.preMultiply(Point<3>{1, 1, 1}), {7, 9, 11});
    // These rows have determinant 0, and dividing gives numbers that are not finite instead of an
    // exception.
    EXPECT_FALSE(
        std::isfinite(NonUniformTransform<2>::makeFromRows({1, 1}, {0, 0}).preDivide(Point<2>{1, 1}).x));
}

TEST(Transform, ExtentsHoldTheWholeImage) {
    const Uniform turn = Uniform::makeRotation(Angle::fromDegrees(45), {0, 0, 1});
    const Extent<3> image = turn.preMultiply(Extent<3>({0, 0, 0}, {1, 1, 1}));
    // In the plane, the corner (0, 1) goes to (-0.707, 0.707) and (1, 1) to (0, 1.414). The box
    // has to enclose the turned corners; turning min and max alone would miss the left one.
    ExpectNear(image.min, {-std::sqrt(0.5), 0, 0});
    ExpectNear(image.max, {std::sqrt(0.5), std::sqrt(2), 1});
    ExpectNear(turn.preDivide(Extent<3>({0, 0, 0}, {1, 1, 1})).min, {0, -std::sqrt(0.5), 0});
    EXPECT_TRUE(turn.preMultiply(Extent<3>()).isEmpty());
}

TEST(PerspectiveTransform, SeesOnlyWhatLiesBeforeTheEye) {
    const Perspective eye;
    // A point goes to (x / z, y / z, -1 / z), so (1, 2, -2) gives (-0.5, -1, 0.5).
    ExpectNear(eye.preMultiply(P), {-0.5, -1, 0.5});
    const Extent<3> before = eye.preMultiply(Extent<3>({-1, -1, -3}, {1, 1, -2}));
    // The nearer face at z = -2 decides the width, 1 / 2 to each side, while the depth runs from 1
    // / 3 at z = -3 to 1 / 2.
    ExpectNear(before.min, {-0.5, -0.5, 1.0 / 3});
    ExpectNear(before.max, {0.5, 0.5, 0.5});
    EXPECT_TRUE(eye.preMultiply(Extent<3>({-1, -1, 2}, {1, 1, 3})).isEmpty());
    // This box reaches across the plane of the eye, where the division grows without bound; the
    // largest double stands for that.
    const Extent<3> through = eye.preMultiply(Extent<3>({-1, -1, -1}, {1, 1, 1}));
    const double endless = std::numeric_limits<double>::max();
    EXPECT_EQ(through.min.x, -endless);
    EXPECT_EQ(through.max.y, endless);
}

TEST(Transform, SlicingWorksOnThePlaneAtZero) {
    const NonUniform t = NonUniform::makeFromRows({1, 2, 5}, {0, 1, 5}, {9, 9, 9});
    const auto flat = t.slice();
    EXPECT_NE(dynamic_cast<NonUniformTransform<2>*>(flat.get()), nullptr);
    // z is 0 going in and dropped coming out: x = 1 + 0 and y = 2 + 1. The third row and column
    // play no part.
    EXPECT_EQ(flat->preMultiply(Point<2>{1, 1}), (Point<2>{1, 3}));
    EXPECT_THROW(flat->slice(), const char*);

    const Uniform back = Uniform::makeTranslation({0, 0, -4});
    const auto eye = back.compose(Perspective());
    // Moved back, the plane lies at z = -4, which gives 2 / -4 and 4 / -4.
    EXPECT_EQ(eye->slice()->preMultiply(Point<2>{2, 4}), (Point<2>{-0.5, -1}));

    // The depth between the two steps counts: (1, 1, 0) goes to (1, 3, 10), then to 1 + 90 = 91
    // and 2 + 3 + 90 = 95. Slicing both parts first would give (1, 5).
    const auto twice = Compound(t.clone(), t.clone()).slice();
    EXPECT_EQ(twice->preMultiply(Point<2>{1, 1}), (Point<2>{91, 95}));
    EXPECT_EQ(twice->preMultiply(Extent<2>({0, 0}, {1, 1})).max, (Point<2>{91, 95}));
    const auto line = twice->slice();
    const auto& row = dynamic_cast<SlicedTransform<1>&>(*line);
    // x = 1 goes to (1, 2, 5) and then to 1 + 45 = 46.
    EXPECT_EQ(row.preMultiply(Extent<1>(0.0, 1.0)), Extent<1>(0.0, 46.0));
    EXPECT_THROW(row.preMultiply(Point<1>(1)), const char*);
}

TEST(Transform, PrintsWhatItIs) {
    EXPECT_EQ(Printed(Uniform()), L"UniformTfm[[1,0,0/0,1,0/0,0,1] + (0,0,0)]");
    EXPECT_EQ(Printed(UniformTransform<2>()), L"(0,0)*1~0");
    NonUniformTransform<2> t = NonUniformTransform<2>::makeScaling(2, 3);
    // The translation follows the scaling, so the offset is printed unscaled.
    t.postMultiply(UniformTransform<2>::makeTranslation({1, 2}));
    EXPECT_EQ(Printed(t), L"(1,2)+[2,0/0,3]");
    EXPECT_EQ(Printed(CompoundTransform<2>(t.clone(), t.clone())), L"(1,2)+[2,0/0,3]*(1,2)+[2,0/0,3]");
}
