/*
 * Checks the arithmetic between the pixels of a cube map, six square faces side by side in one
 * strip, and directions from the cube's centre. Border pixels lie exactly on the cube's edges, so
 * neighbouring faces both hold them. Most expectations follow from that: which copy is the
 * canonical one, how coordinates run on past a face, and how steps and segments pass from one face
 * to the next.
 */
#include "zuvvumo/cubemap.h"

#include <gtest/gtest.h>

#include <cmath>

using Zuv::IntExtent;
using Zuv::Point;
using Zuv::Vector;

namespace {

// Going across a face takes Side - 1 = 7 steps, not 8, since the pixel on an edge is the same
// place on both faces. The expected numbers below rest on this.
constexpr int Side = 8;

Point<3> Towards(PixelPoint p) { return Point<3>{} + CubePixelToDirection(Side, p); }

}  // namespace

TEST(CubeMap, PixelsLookWhereTheirFaceLies) {
    // Column 7 of the front and column 8, the first of the right face, share one direction; row 3
    // gives y = 1 - 3 · 2/7 = 1/7. An x of -1 wraps round to the last face.
    const struct {
        PixelPoint pixel;
        Vector<3> direction;
    } cases[] = {{{7, 3}, {1, 1 / 7.0, 1}}, {{8, 3}, {1, 1 / 7.0, 1}}, {{0, 0}, {-1, 1, 1}},
                 {{47, 7}, {1, -1, -1}},    {{-1, 0}, {1, -1, 1}},     {{32, 0}, {-1, 1, -1}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.pixel.x);
        EXPECT_LT((CubePixelToDirection(Side, c.pixel) - c.direction).length(), 1e-15);
    }
}

// Each pixel's direction leads back to a copy of it, and the copies know one another.
TEST(CubeMap, DirectionsReturnToTheirPixels) {
    for (int x = 0; x < 6 * Side; ++x) {
        for (int y = 0; y < Side; ++y) {
            SCOPED_TRACE(testing::Message() << x << ' ' << y);
            const PixelPoint pixel{x, y}, canonical = CanonicalCubePixel(Side, pixel);
            // The copies agree on their canonical pixel, so this makes it the leftmost of them.
            EXPECT_LE(canonical.x, x);
            EXPECT_EQ(CubeDirectionToFacePixel(Side, Towards(pixel)), canonical);
            int copies = 0;
            for (int face = 0; face < 6; ++face) {
                PixelPoint copy;
                if (!CubePixelCopy(Side, pixel, face, copy)) continue;
                ++copies;
                EXPECT_EQ(copy.x / Side, face);
                EXPECT_EQ(CubePixelVector(Side, copy), CubePixelVector(Side, pixel));
                EXPECT_EQ(CanonicalCubePixel(Side, copy), canonical);
                EXPECT_EQ(CubeFaceCoords(Side, x, y, face), copy);
            }
            // A pixel inside a face exists once, one on an edge twice and one at a corner three
            // times.
            const int borders = (x % Side == 0 || x % Side == 7) + (y == 0 || y == 7);
            EXPECT_EQ(copies, 1 + borders);
        }
    }
}

TEST(CubeMap, LargestComponentPicksTheFace) {
    // Where components are equally large, z goes before y and y before x: (1, 1, 0.5) falls on the
    // top, face 4.
    const struct {
        Point<3> direction;
        int face;
    } exact[] = {{{1, 0.2, 1}, 0}, {{0, 5, 5}, 0}, {{1, 1, 0.5}, 4}, {{-3, 1, 2}, 3}, {{0, 1, -5}, 2}};
    for (const auto& c : exact) {
        const Point<3> pixel = DirectionToCubePixel(Side, c.direction);
        EXPECT_EQ(int(pixel.x) / Side, c.face);
        EXPECT_EQ(pixel.z,
                  std::max({std::abs(c.direction.x), std::abs(c.direction.y), std::abs(c.direction.z)}));
    }
    // Column (1 + 0.1) / 2 · 7 = 3.85 rounds to 4, which is 12 in the strip; row (1 - 0.2) / 2 · 7
    // = 2.8 rounds to 3.
    EXPECT_EQ(CubeDirectionToFacePixel(Side, {1, 0.2, -0.1}), (PixelPoint{12, 3}));
    // A gap of 1e-8 still counts as lying on the edge and yields the copy on the lower face; one
    // of 1e-7 doesn't.
    EXPECT_EQ(CubeDirectionToFacePixel(Side, {0.99999999, 1, 0.3}).x / Side, 1);
    EXPECT_EQ(CubeDirectionToFacePixel(Side, {0.9999999, 1, 0.3}).x / Side, 4);
    EXPECT_EQ(CubeDirectionToFacePixel(Side, {NAN, 1, 0.3}), (PixelPoint{0, 0}));
}

TEST(CubeMap, UnfoldsAroundAFace) {
    // The result is where the pixel would lie if the strip were folded flat around the given face,
    // so it may be outside that face. From (35, 6) on the top to the bottom, the way leads over
    // the front: row 0 of the bottom is the front's row 7, the front's row 0 is then -7, and one
    // row further up is -8.
    const struct {
        PixelPoint pixel;
        int face;
        PixelPoint at;
    } cases[] = {{{3, 0}, 4, {35, 7}},  {{35, 0}, 2, {20, 0}},  {{3, 4}, 1, {4, 4}},
                 {{3, 4}, 2, {5, 4}},   {{3, 4}, 3, {34, 4}},   {{19, 4}, 0, {17, 4}},
                 {{10, 3}, 4, {42, 5}}, {{10, 3}, 5, {51, 2}},  {{26, 5}, 4, {27, 2}},
                 {{26, 5}, 1, {24, 5}}, {{35, 6}, 5, {43, -8}}, {{43, 2}, 4, {35, 16}}};
    for (const auto& c : cases)
        EXPECT_EQ(CubeFaceCoords(Side, c.pixel.x, c.pixel.y, c.face), c.at) << c.pixel.x << " on " << c.face;

    // The square of radius 2 around (6, 3) covers columns 4 to 8. The front keeps 4 to 7; seen
    // from the right face the centre is column 7, so 5 to 9 is cut to 8 and 9.
    EXPECT_EQ(CubeFaceRect(Side, 6, 3, 2, 0), IntExtent({4, 1}, {7, 5}));
    EXPECT_EQ(CubeFaceRect(Side, 6, 3, 2, 1), IntExtent({8, 1}, {9, 5}));
    EXPECT_TRUE(CubeFaceRect(Side, 6, 3, 2, 3).isEmpty());
}

TEST(CubeMap, StepsGoOnAcrossEdges) {
    // Five to the right of column 3 is one past column 7, hence column 1 of the next face: 9. Once
    // around is 4 · 7 = 28 steps, so 28000005 ends where 5 does. From the corner (7, 7) the result
    // is that of going down to (47, 2) first and then right.
    const struct {
        PixelPoint from;
        int dx, dy;
        PixelPoint to;
        bool crossed;
    } cases[] = {
        {{3, 3}, 4, 0, {7, 3}, false},       {{3, 3}, 5, 0, {9, 3}, true},   {{3, 3}, 28, 0, {3, 3}, true},
        {{3, 3}, -28, 0, {3, 3}, true},      {{3, 3}, 0, -4, {35, 6}, true}, {{7, 7}, 2, 2, {10, 5}, true},
        {{3, 3}, 0, -12, {20, 2}, true},  // up, over the top, and down the back
        {{3, 3}, 28000005, 0, {9, 3}, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.dx << ' ' << c.dy);
        PixelPoint p = c.from;
        EXPECT_EQ(StepCubePixel(Side, p.x, p.y, c.dx, c.dy), c.crossed);
        EXPECT_EQ(p, c.to);
    }
    int x = 0, y = 0;
    EXPECT_FALSE(StepCubePixel(1, x, y, 3, 0));  // no way to go on faces of one pixel
}

TEST(CubeMap, StraightWayLeavesAFaceAtItsBorder) {
    Point<3> exit;
    int face;
    // x = 0.2 + 0.8t meets z = 1 - 1.2t at t = 0.4, where both are 0.52 and y is 0.18; scaled up
    // to the edge, y is 0.18 / 0.52 = 9/26. The face reported is the one being left.
    EXPECT_TRUE(CubeFaceExit({0.2, 0.1, 1}, {1, 0.3, -0.2}, exit, face));
    EXPECT_EQ(face, 0);
    EXPECT_LT(exit.distance({1, 9 / 26.0, 1}), 1e-12);
    EXPECT_FALSE(CubeFaceExit({0.2, 0.1, 1}, {0.2, 0.5, 1}, exit, face));
    EXPECT_EQ(face, 0);
    // The straight line runs through the cube's centre here and points to no edge, so the way out
    // is over the right one at the same height.
    EXPECT_TRUE(CubeFaceExit({0.25, 0.5, 1}, {-0.25, -0.5, -1}, exit, face));  // opposite
    EXPECT_EQ(exit, (Point<3>{1, 0.5, 1}));
    EXPECT_FALSE(CubeFaceExit({0.2, 0.1, 1}, {NAN, 0, 0}, exit, face));
    EXPECT_FALSE(CubeFaceExit({0, 0, 0}, {0, 0, 0}, exit, face));
}

TEST(CubeMap, SegmentsListTheEdgesTheyCross) {
    using Pixels = std::vector<PixelPoint>;
    EXPECT_EQ(CubeSegmentCrossings(Side, {0, 3}, {7, 5}), Pixels{});
    EXPECT_EQ(CubeSegmentCrossings(Side, {6, 3}, {17, 3}), (Pixels{{7, 3}, {8, 3}, {15, 3}, {16, 3}}));
    EXPECT_EQ(CubeSegmentCrossings(Side, {4, 1}, {36, 3}), (Pixels{{4, 0}, {36, 7}}));

    // From any pixel to any other, the pieces between the crossings lie on one face each.
    for (int from = 0; from < 6 * Side * Side; from += 5) {
        for (int to = 0; to < 6 * Side * Side; ++to) {
            const PixelPoint a{from % (6 * Side), from / (6 * Side)}, b{to % (6 * Side), to / (6 * Side)};
            const Pixels way = CubeSegmentCrossings(Side, a, b);
            ASSERT_LE(way.size(), 6u) << from << ' ' << to;
            // Crossings come in pairs, the last pixel on one face and its copy on the next, so
            // entries i - 1 and i are where a piece enters a face and where it leaves it.
            for (std::size_t i = 2; i < way.size(); i += 2) ASSERT_EQ(way[i - 1].x / Side, way[i].x / Side);
            if (way.empty()) continue;
            PixelPoint copy;
            // An end on a border may be counted to the neighbouring face, so a copy of it on that
            // face is enough.
            ASSERT_TRUE(CubePixelCopy(Side, a, way.front().x / Side, copy));
            ASSERT_TRUE(CubePixelCopy(Side, b, way.back().x / Side, copy));
        }
    }
}
