/*
 * Checks the measures, the stored form and the clipping of arc segments against points that are
 * computed here in another way. SomeSegments supplies a repeatable mixture of arcs and straight
 * pieces, Along turns the start about the centre to reach a chosen part of one, and the tests ask
 * the segment's own methods about that point. A bulge is the tangent of a quarter of the included
 * angle, so 1 is a half circle and 0 a straight piece.
 */
#include "zuvcore/bulgesegment.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

#include "zuvcore/lineoffset.h"

using namespace Zuv;

namespace {

constexpr double Pi = std::numbers::pi;
const Vector<3> Up{0, 0, 1};

void ExpectNear(const Point<3>& a, const Point<3>& b, double tolerance = 1e-9) {
    EXPECT_LE(a.distance(b), tolerance)
        << a.x << ',' << a.y << ',' << a.z << " and " << b.x << ',' << b.y << ',' << b.z;
}

// The point at a part of the way along, found by turning the start about the centre.
Point<3> Along(const BulgeSegment& s, double part) {
    if (!s.isArc()) return s.start + part * s.chord();
    // Parts below 0 or above 1 go on round the same circle, which the search for a point opposite
    // the arc relies on.
    const auto turn =
        UniformTransform<3>::makeRotation(Angle::fromRadians(part * s.includedAngle()), s.normal);
    return s.arcCentre() + turn.preMultiply(s.start - s.arcCentre());
}

// Arcs of every size and slant, some straight.
std::vector<BulgeSegment> SomeSegments(int count) {
    std::mt19937 random(1);
    // Bulges up to 3 give angles up to 4 atan 3, about 286 degrees, so arcs beyond a half circle
    // take part; negative ones turn the other way about the normal.
    std::uniform_real_distribution<> place(-1000, 1000), bulge(-3, 3);
    std::vector<BulgeSegment> result;
    for (int i = 0; i < count; ++i) {
        const Point<3> a{place(random), place(random), place(random)},
            b{place(random), place(random), place(random)};
        const Vector<3> slant{place(random), place(random), place(random)};
        // One in ten is straight. For the others the cross product makes the normal square to the
        // chord; without that, turning about it would not lead from a to b.
        result.emplace_back(a, i % 10 ? bulge(random) : 0, i % 10 ? (b - a).cross(slant) : Up, b);
    }
    result.emplace_back(Point<3>{0, 0, 0}, 0.5, Vector<3>{1, 1, 0}, Point<3>{0, 0, 100});  // a vertical chord
    result.emplace_back(Point<3>{0, 0, 0}, 0.5, Vector<3>{0, -1, 0}, Point<3>{0, 0, 100});
    return result;
}

}  // namespace

TEST(BulgeSegment, HalfCircle) {
    // The arc runs counterclockwise as seen from the tip of the normal, from (-100, 0) through (0,
    // -100), so its extent stops at y = 0.
    const BulgeSegment s({-100, 0, 0}, 1, Up, {100, 0, 0});
    ExpectNear(s.arcCentre(), {0, 0, 0});
    ExpectNear(s.arcMidPoint(), {0, -100, 0});
    EXPECT_DOUBLE_EQ(s.radius(), 100);
    const Extent<3> e = s.extent();
    ExpectNear(e.min, {-100, -100, 0});
    ExpectNear(e.max, {100, 0, 0});
    // Eight chords to the full circle leave four for a half, with 3 points between them. The bulge
    // tan(3 Pi / 8) means 270 degrees, hence six chords and 5 points.
    EXPECT_EQ(s.chordPoints(8), 3u);
    EXPECT_EQ(BulgeSegment(s.start, std::tan(3 * Pi / 8), Up, s.end).chordPoints(8), 5u);
    EXPECT_EQ(s.chordPoints(8, &Up), 0u);
    EXPECT_EQ(BulgeSegment(s.start, s.end).chordPoints(8), 0u);
}

TEST(BulgeSegment, MeasuresAgreeWithPointsOnTheArc) {
    for (const BulgeSegment& s : SomeSegments(200)) {
        ExpectNear(Along(s, 1), s.end, 1e-6);
        ExpectNear(Along(s, 0.5), s.arcMidPoint(), 1e-6);
        const double length = s.isArc() ? s.radius() * std::abs(s.includedAngle()) : s.chord().length();
        const Extent<3> extent = s.extent();
        Extent<3> sampled;
        for (int i = 0; i <= 100; ++i) {
            const Point<3> p = Along(s, i / 100.0);
            EXPECT_TRUE(extent.expanded(1e-6).contains(p));
            EXPECT_TRUE(s.contains(p)) << i << " of bulge " << s.bulge;
            EXPECT_NEAR(s.arcPosition(p), length * i / 100, 1e-6 * length);
            sampled |= p;
        }
        // The extent must not be too large either. An extreme lies at most 0.005 of the length
        // from a sample, which costs less than 0.0001 of the length in height, so 0.001 is ample.
        EXPECT_TRUE(extent.isInside(sampled.expanded(0.001 * length)));
        // A unit tangent in the right direction gives nearly the whole step of 0.001 of the
        // length; a wrong sign or a slanted one falls short.
        EXPECT_GT(dot(s.startTangent(), Along(s, 0.001) - s.start), 0.000999 * length);
        EXPECT_GT(dot(s.endTangent(), s.end - Along(s, 0.999)), 0.000999 * length);
        if (s.isArc()) {
            // Goes backwards by half of what the arc leaves of the circle. For a half circle the
            // part is -0.5 * (2 - 1) = -0.5, a quarter turn before the start.
            EXPECT_FALSE(
                s.contains(Along(s, -0.5 * (2 * Pi / std::abs(s.includedAngle()) - 1))));  // opposite
            // The curvature points to the centre and has the length 1 / radius, so multiplying by
            // the radius twice gives the way to the centre.
            ExpectNear(s.start + s.curvatureAtStart() * s.radius() * s.radius(), s.arcCentre(), 1e-6);
        }
        BulgeSegment first, second;
        s.split(first, second);
        ExpectNear(first.arcMidPoint(), Along(s, 0.25), 1e-6);
        ExpectNear(second.arcMidPoint(), Along(s, 0.75), 1e-6);
    }
}

TEST(LinePoint, StoresEveryArc) {
    for (const BulgeSegment& s : SomeSegments(200)) {
        LinePoint p, q;
        s.toLinePoints(p, q);
        const BulgeSegment back = BulgeSegment::fromLinePoints(p, q);
        EXPECT_EQ(back.start, s.start);
        EXPECT_EQ(back.end, s.end);
        // The middle is compared instead of bulge and normal, since the stored bulge can differ in
        // sign from that of the segment.
        ExpectNear(back.arcMidPoint(), s.arcMidPoint(), 1e-6);
    }
    LinePoint p, q;
    BulgeSegment({0, 0, 0}, 0.5, Up, {9, 0, 0}).toLinePoints(p, q);
    EXPECT_EQ(p.bulge, -0.5);
    q.position = {0.5, 0, 0};
    EXPECT_EQ(BulgeSegment::fromLinePoints(p, q).bulge, 0);  // too short to bend
}

TEST(LinePoint, LinesAreMappedWithTheirArcs) {
    LinePoint line[4];
    const BulgeSegment arc({0, 0, 0}, 0.8, {0, 1, 5}, {100, 0, 0}), last({100, 0, 0}, {100, 70, 0});
    arc.toLinePoints(line[0], line[1]);
    last.toLinePoints(line[1], line[2]);
    const UniformTransform<3> mirror = UniformTransform<3>::makeReflection(Plane({1, 2, 3}, {4, 5, 6}));
    const std::span points(line, 3);
    const Extent<3> before = LinePointsExtent(points);
    // The arc rises 0.8 * 50 = 40 from its chord, and the slanted normal leaves about 39 of that
    // along y. The end points alone would give 0.
    EXPECT_LT(before.min.y, -30);  // the arc counts

    TransformLinePoints(points, mirror);
    ExpectNear(BulgeSegment::fromLinePoints(line[0], line[1]).arcMidPoint(),
               mirror.preMultiply(arc.arcMidPoint()), 1e-6);
    ExpectNear(line[2].position, mirror.preMultiply(last.end));
    // The same reflection a second time brings the line back to where it was.
    TransformLinePoints(points, mirror);
    EXPECT_TRUE(LinePointsExtent(points).isInside(before.expanded(1e-6)));

    TransformLinePoints(std::span(line, 1), UniformTransform<3>::makeTranslation({1, 2, 3}));
    ExpectNear(line[0].position, {1, 2, 3});
}

TEST(BulgeSegment, ClippingKeepsWhatStandsBeforeThePlane) {
    std::mt19937 random(2);
    std::uniform_real_distribution<> part(-1, 1);
    int twoPieces = 0;
    for (const BulgeSegment& s : SomeSegments(1000)) {
        // For an arc the plane goes through a point of the cube about its circle, so it may cut
        // twice, once or not at all. The comparison of x with itself fails for NaN; a straight
        // piece is cut in its middle.
        const Point<3> through =
            s.arcCentre().x == s.arcCentre().x && s.isArc()
                ? s.arcCentre() + s.radius() * Vector<3>{part(random), part(random), part(random)}
                : s.arcMidPoint();
        const Plane plane({part(random), part(random), part(random)}, through);
        // Clipping changes the first piece in place and fills the second when the plane takes out
        // the middle of an arc. Only as many pieces as the count says may be looked at.
        BulgeSegment pieces[2] = {s};
        const int count = pieces[0].clipToPlane(plane, pieces[1]);
        twoPieces += count == 2;
        for (int i = 0; i <= 50; ++i) {
            const Point<3> p = Along(s, i / 50.0);
            // Ends near the plane are settled to within a unit along it, which can be more along the arc.
            if (std::abs(plane.distance(p)) < 2) continue;
            bool kept = false;
            for (int k = 0; k < count; ++k) kept |= pieces[k].contains(p);
            EXPECT_EQ(kept, plane.distance(p) > 0)
                << "at " << i << " of bulge " << s.bulge << ", " << count << " pieces, " << plane.distance(p);
        }
        const auto crossing = s.planeCrossing(plane, s.start);
        if (crossing) {
            EXPECT_NEAR(plane.distance(*crossing), 0, 1e-6);
            EXPECT_TRUE(s.contains(*crossing));
        }
    }
    // Makes sure that the random planes did reach the case with two pieces.
    EXPECT_GT(twoPieces, 20);
}

TEST(BulgeSegment, ClippingAllowsHalfAUnit) {
    const Plane plane({1, 0, 0}, {0, 0, 0});
    BulgeSegment none, s({-0.4, 0, 0}, {5, 0, 0});
    // The start is 0.4 behind the plane, within the allowance, and stays as it is. At 0.6 it is
    // moved onto the plane, at x = 0.
    EXPECT_EQ(s.clipToPlane(plane, none), 1);
    EXPECT_EQ(s.start.x, -0.4);
    s.start.x = -0.6;
    EXPECT_EQ(s.clipToPlane(plane, none), 1);
    EXPECT_EQ(s.start.x, 0);
}
