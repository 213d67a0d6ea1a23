/*
 * Checks OffsetLineSegment, which moves one straight or arc segment sideways and joins it to its
 * similarly moved neighbours. Positive distances go to the left of travel as seen from the side Up
 * points to: a line along x moves to larger y. The tests compare the resulting points, the join
 * flags and the moved neighbours that the result carries along.
 */
#include "zuvcore/lineoffset.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace Zuv;

namespace {

const Vector<3> Up{0, 0, 1};

std::vector<Point<3>> Positions(const OffsetLine& line) {
    std::vector<Point<3>> result;
    for (const LinePoint& p : line.points) result.push_back(p.position);
    return result;
}

void ExpectNear(const std::vector<Point<3>>& a, const std::vector<Point<3>>& b) {
    ASSERT_EQ(a.size(), b.size());
    for (std::size_t i = 0; i < a.size(); ++i)
        EXPECT_LT(a[i].distance(b[i]), 1e-6) << i << ": " << a[i].x << ',' << a[i].y << ',' << a[i].z;
}

}  // namespace

TEST(OffsetLine, CornersOfStraightLines) {
    const BulgeSegment before({0, -100, 0}, {0, 0, 0}), across({0, 0, 0}, {100, 0, 0}),
        after({100, 0, 0}, {100, -100, 0});
    // sharp turns back almost onto across. Moved by 2, the two lines would meet near x = 180,
    // about 80 beyond the corner.
    const BulgeSegment sharp({100, 0, 0}, {0, -5, 0}), onwards({100, 0, 0}, {200, 0, 0});
    using enum OffsetLine::Joins;
    // An outside corner adds the meeting point and keeps the segment's own moved end: before moves
    // to x = -2 and across to y = 2, giving (-2, 2) and then (0, 2). With -2 the corner is inside,
    // and the line is cut at (2, -2).
    const struct {
        const BulgeSegment *previous, *next;
        double distance;
        std::vector<Point<3>> points;
        unsigned joins;
    } cases[] = {
        {nullptr, nullptr, 2, {{0, 2, 0}, {100, 2, 0}}, 0},
        {&before, nullptr, 2, {{-2, 2, 0}, {0, 2, 0}, {100, 2, 0}}, StartJoined | StartOutside},
        {&before, &after, 2, {{-2, 2, 0}, {0, 2, 0}, {100, 2, 0}, {102, 2, 0}}, 15},
        {&before, &after, -2, {{2, -2, 0}, {98, -2, 0}}, StartJoined | EndJoined},
        {nullptr, &sharp, 2, {{0, 2, 0}, {100, 2, 0}}, EndOutside},  // its mitre would stick out too far
        {nullptr, &onwards, 2, {{0, 2, 0}, {100, 2, 0}}, EndJoined},
    };
    for (const auto& c : cases) {
        const auto line = OffsetLineSegment(c.previous, across, c.next, c.distance, Up);
        ASSERT_TRUE(line);
        ExpectNear(Positions(*line), c.points);
        EXPECT_EQ(line->joins, c.joins);
    }
}

TEST(OffsetLine, ASegmentAlongTheAxisTakesAnotherFromItsNeighbours) {
    const BulgeSegment post({0, 0, 0}, {0, 0, 100}), beam({0, 0, 100}, {100, 0, 100});
    EXPECT_FALSE(OffsetLineSegment(nullptr, post, nullptr, 2, Up));
    Vector<3> lastAxis;
    // beam runs along x and so moves along y; post has to move the same way for the two to fit.
    // Which sign it gets is left open, hence the abs.
    const auto joined = OffsetLineSegment(nullptr, post, &beam, 2, Up, &lastAxis);
    ASSERT_TRUE(joined);
    EXPECT_NEAR(std::abs(joined->segment.start.y), 2, 1e-9);
    // Uses the axis that the call above left in lastAxis, so the order of these two calls matters.
    const auto alone = OffsetLineSegment(nullptr, post, nullptr, 2, Up, &lastAxis);
    ASSERT_TRUE(alone);
    EXPECT_EQ(alone->segment.start, joined->segment.start);
}

TEST(OffsetLine, ArcsKeepTheirCentreWhenJoined) {
    // Five eighths of a turn about (0, 0), entered and left by lines that cut into the moved arc.
    const double r = 100, h = r * std::sqrt(0.5);
    // A bulge is the tangent of a quarter of the sweep. Here it is about 1.5, and a value above 1
    // means more than a half circle.
    const BulgeSegment arc({r, 0, 0}, std::tan(5 * M_PI / 16), Up, {-h, -h, 0});
    const BulgeSegment entry({50, -40, 0}, arc.start), leave(arc.end, {0, -30, 0});
    const auto line = OffsetLineSegment(&entry, arc, &leave, 10, Up);
    ASSERT_TRUE(line);
    EXPECT_EQ(line->joins, OffsetLine::StartJoined | OffsetLine::EndJoined);
    ASSERT_EQ(line->points.size(), 3u);  // more than a half circle comes in two arcs
    for (int i : {0, 1}) {
        const BulgeSegment piece = BulgeSegment::fromLinePoints(line->points[i], line->points[i + 1]);
        EXPECT_LT(piece.arcCentre().distance({0, 0, 0}), 1e-6);
        EXPECT_NEAR(piece.radius(), r - 10, 1e-6);
        EXPECT_LT(std::abs(piece.bulge), 1);
    }
    // The joins lie on the moved neighbours.
    EXPECT_LT(
        std::abs(line->previous->startTangent().cross(line->points[0].position - line->previous->start).z),
        1e-6);
    // The cross product is zero for a point on the straight line through the moved neighbour, even
    // beyond its ends.
    EXPECT_LT(std::abs(line->next->startTangent().cross(line->points[2].position - line->next->start).z),
              1e-6);

    // The last argument turns the splitting off: one arc remains, with its bulge held at 1.
    const auto whole = OffsetLineSegment(&entry, arc, &leave, 10, Up, nullptr, false);
    ASSERT_EQ(whole->points.size(), 2u);
    EXPECT_EQ(std::abs(whole->points[0].bulge), 1);
}

TEST(OffsetLine, ArcsMeetArcs) {
    // Mirror images about x = 0, both turning left, so -10 moves them away from their centres and
    // the radius grows from 72.5 to 82.5.
    const BulgeSegment first({-100, 0, 0}, 0.4, Up, {0, 0, 0}), second({0, 0, 0}, 0.4, Up, {100, 0, 0});
    const auto line = OffsetLineSegment(&first, second, nullptr, -10, Up);
    ASSERT_TRUE(line);
    ASSERT_EQ(line->points.size(), 2u);
    EXPECT_EQ(line->joins, unsigned{OffsetLine::StartJoined});
    EXPECT_NEAR(line->points[0].position.x, 0, 1e-6);  // on the line of symmetry
    const BulgeSegment moved = BulgeSegment::fromLinePoints(line->points[0], line->points[1]);
    EXPECT_LT(moved.arcCentre().distance(second.arcCentre()), 1e-6);
}
