/*
 * Tests how faces with many corners, holes and touching loops are cut into triangles. Rings are
 * drawn in the plane and placed in space by MakeFace. ExpectExact then triangulates the face and
 * compares the sum of the triangles with the area measured before. Where rings cross themselves or
 * have no clear area, the tests ask only that the work ends and leaves no face with more than
 * three edges. The last ones look at planes and at the time taken.
 */
#include "solids/trifist.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <numbers>

#include "solids/surface.h"
#include "zuvcore/random.h"
#include "zuvcore/testing/processortime.h"

using namespace Zuv;

namespace {

using Ring = std::vector<Point<2>>;  // the first one counter-clockwise, holes clockwise

// One face, in a slanting plane far from the origin.
Handle<KSTNSurface> MakeFace(const std::vector<Ring>& rings) {
    // Both have length 1 and are perpendicular, so lengths and areas of the rings are kept in
    // space.
    const Vector<3> u{0.6, 0.8, 0}, v{0.64, -0.48, 0.6};
    auto surface = KSTNSurface::create();
    const Clump::FaceRef face = surface->addFace();
    // One locator for the whole face, so that loops that touch share their points.
    PointLocator locator;
    for (const Ring& ring : rings) {
        std::vector<Point<3>> points;
        for (const Point<2>& p : ring) points.push_back(Point<3>{3e6, -2e6, 5e5} + u * p.x + v * p.y);
        surface->addLoopByPoints(face, points, locator);
    }
    return surface;
}

// The triangles have the area of the face, and none lies the wrong way: so they don't overlap either.
void ExpectExact(const std::vector<Ring>& rings, const std::string& what) {
    const auto surface = MakeFace(rings);
    // Measured before the face is cut, because triangulate changes it. Holes run the other way and
    // so take their area off.
    const Vector<3> area = surface->faces()[0].areaVector(), normal = area.unit();
    std::size_t corners = 0;
    for (const Ring& ring : rings) corners += ring.size();
    // One square unit for each corner, besides a share of the area, allows for rounding at
    // coordinates in the millions.
    const double tolerance = 1e-9 * area.length() + static_cast<double>(corners);

    surface->triangulate();
    double covered = 0, reversed = 0;
    for (const SolidModeller::Face& face : surface->faces()) {
        EXPECT_TRUE(face.isEmpty() || face.isTriangle()) << what;
        // Positive for a triangle that looks the same way as the face, negative for one turned
        // over. Kept apart, the two can't cancel each other out.
        const double part = dot(face.areaVector(), normal);
        (part > 0 ? covered : reversed) += part;
    }
    EXPECT_NEAR(covered, area.length(), tolerance) << what;
    EXPECT_GT(reversed, -tolerance) << what;
}

Ring Circle(Point<2> centre, double radius, int corners, bool hole = false) {
    Ring ring;
    for (int i = 0; i < corners; ++i) {
        // A hole runs clockwise, by a negative angle.
        const double angle = (hole ? -2 : 2) * std::numbers::pi * i / corners;
        ring.push_back({centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle)});
    }
    return ring;
}

Ring Turned(Ring ring, double angle) {
    for (Point<2>& p : ring)
        p = {p.x * std::cos(angle) - p.y * std::sin(angle), p.x * std::sin(angle) + p.y * std::cos(angle)};
    return ring;
}

// Random corners. Wherever two sides cross, the way between them is turned round, until none do.
Ring Tangle(int corners, RandomGenerator& random) {
    Ring ring;
    for (int i = 0; i < corners; ++i) ring.push_back({random.unit() * 1e5, random.unit() * 1e5});
    // Twice the area of the triangle, positive when c lies to the left of the way from a to b.
    const auto side = [](Point<2> a, Point<2> b, Point<2> c) { return (b - a).cross(c - a); };
    // Ends because each turn replaces two crossing sides by two that are shorter together, and
    // there are finitely many orders of the corners.
    for (bool crossed = true; crossed;) {
        crossed = false;
        for (int i = 0; i < corners; ++i)
            for (int j = i + 2; j < corners; ++j) {
                const Point<2>&a = ring[i], &b = ring[i + 1], &c = ring[j], &d = ring[(j + 1) % corners];
                // Sides cross when each has the ends of the other on different sides of it. A
                // product of 0 is a touch and doesn't count, which also passes over the last side
                // and the first: they share a corner.
                if (side(a, b, c) * side(a, b, d) >= 0 || side(c, d, a) * side(c, d, b) >= 0) continue;
                // With the way from b to c reversed, the sides a-b and c-d become a-c and b-d.
                std::reverse(ring.begin() + i + 1, ring.begin() + j + 1);
                crossed = true;
            }
    }
    // Twice the signed area. If it is negative the ring runs clockwise and is turned, since
    // outlines must run the other way.
    double area = 0;
    for (int i = 0; i < corners; ++i) area += side({}, ring[i], ring[(i + 1) % corners]);
    if (area < 0) std::reverse(ring.begin(), ring.end());
    return ring;
}

// Puts corners on the sides, exactly or nearly in line with their ends.
Ring WithCornersOnSides(const Ring& ring, double offLine, RandomGenerator& random) {
    Ring result;
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const Vector<2> side = ring[(i + 1) % ring.size()] - ring[i];
        result.push_back(ring[i]);
        // Each side gets three corners, so a ring of 5 becomes one of 20. They stray from the line
        // by up to half of offLine on each axis.
        for (const double along : {0.25, 0.5, 0.75})
            result.push_back(ring[i] + side * along +
                             Vector<2>{random.unit() - 0.5, random.unit() - 0.5} * offLine);
    }
    return result;
}

TEST(TriFist, CoversConcaveFaces) {
    RandomGenerator random(7);
    for (int i = 0; i < 200; ++i) {
        // From 5 corners up to 54.
        const Ring ring = Tangle(5 + i / 4, random);
        ExpectExact({ring}, "tangle " + std::to_string(i));
        ExpectExact({WithCornersOnSides(ring, 0, random)}, "in line " + std::to_string(i));
        ExpectExact({WithCornersOnSides(ring, 1e-4, random)}, "nearly in line " + std::to_string(i));
    }
}

TEST(TriFist, CoversFacesWithHoles) {
    for (int n = 1; n <= 8; ++n) {
        std::vector<Ring> rings{Circle({0, 0}, 1e5, 50)};
        for (int i = 0; i < n * n; ++i) {
            // The centres form a grid n wide around the origin. They are 1e5 / n apart and the
            // holes reach 3e4 / n, so these touch neither each other nor the outline.
            const Point<2> centre{(i % n - (n - 1) / 2.0) * 1e5 / n, (i / n - (n - 1) / 2.0) * 1e5 / n};
            rings.push_back(Circle(centre, 3e4 / n, 3 + i % 7, true));
        }
        ExpectExact(rings, std::to_string(n * n) + " holes");
    }
}

TEST(TriFist, CoversFacesWhoseLoopsTouch) {
    // Clockwise, as a hole must run.
    const auto hole = [](double x, double y) {
        return Ring{{x, y}, {x, y + 100}, {x + 100, y + 100}, {x + 100, y}};
    };
    const Ring square{{0, 0}, {1000, 0}, {1000, 1000}, {0, 1000}};
    // Where loops share corners or lie on each other's sides, the face may fall into parts that
    // hang together at a point or not at all. The foot of the door that lies too low covers 200 *
    // 0.01 = 2 square units outside the wall, which is within the 8 that ExpectExact allows for
    // eight corners.
    const std::vector<Ring> cases[] = {
        {square, hole(0, 0)},                                      // along two sides of the outline
        {square, hole(200, 200), hole(300, 300), hole(400, 400)},  // corner to corner
        {square, {{100, 0}, {50, 90}, {170, 80}}, {{300, 0}, {230, 300}, {350, 280}}},  // standing on a side
        // A chain of holes from an inner corner of the outline to another.
        {{{0, 0},
          {300, 0},
          {300, 100},
          {500, 100},
          {500, 400},
          {400, 400},
          {400, 500},
          {300, 500},
          {300, 400},
          {200, 400},
          {200, 500},
          {0, 500}},
         hole(200, 100),
         hole(300, 200)},
        // A hole that reaches from one side to the other.
        {square, {{500, 0}, {400, 500}, {500, 1000}, {600, 500}}},
        {square, {{500, 0}, {500, 1000}, {600, 1000}, {600, 0}}},
        // A door whose foot lies beyond the edge of the wall, as rounding leaves it.
        {square, {{200, -0.01}, {200, 300}, {400, 300}, {400, -0.01}}},
        {square, hole(200, 0), hole(300, 0), hole(400, 0), hole(500, 0)},  // side by side
    };
    for (std::size_t i = 0; i < std::size(cases); ++i)
        for (int turn = 0; turn < 20; ++turn) {
            std::vector<Ring> rings;
            for (const Ring& ring : cases[i]) rings.push_back(Turned(ring, turn * 0.3));
            ExpectExact(rings, "case " + std::to_string(i) + " turn " + std::to_string(turn));
        }
}

TEST(TriFist, RemovesHolesWithoutMakingTriangles) {
    std::vector<Ring> rings{Circle({0, 0}, 1e5, 60)};
    for (int i = 0; i < 5; ++i) rings.push_back(Circle({i * 3e4 - 6e4, 0}, 1e4, 20, true));
    const auto surface = MakeFace(rings);
    const double area = surface->faces()[0].areaVector().length();
    surface->removeHoles();
    EXPECT_FALSE(surface->hasHoles());
    // Cut into triangles, the 160 corners and 5 holes would make 160 + 2 * 5 - 2 = 168 faces.
    EXPECT_LE(surface->faceCount(), 10u);
    Vector<3> sum;
    for (const SolidModeller::Face& face : surface->faces()) sum += face.areaVector();
    // The length of the sum reaches the area only if the faces all look the same way.
    EXPECT_NEAR(sum.length(), area, 1);
}

TEST(TriFist, MakesFacesOfLoopsThatAreNoHoles) {
    const Ring square{{0, 0}, {1000, 0}, {1000, 1000}, {0, 1000}};
    // The first lies within the square but runs as an outline does. The second runs as a hole but
    // lies outside. Neither may be taken off the square, so three faces of two triangles each
    // remain.
    const Ring sameWay{{200, 200}, {300, 200}, {300, 300}, {200, 300}},
        elsewhere{{2000, 0}, {2000, 100}, {2100, 100}, {2100, 0}};
    const auto surface = MakeFace({square, sameWay, elsewhere});
    surface->triangulate();
    EXPECT_EQ(surface->faceCount(), 6u);
}

TEST(TriFist, EndsOnRingsThatCrossThemselves) {
    RandomGenerator random(3);
    for (int i = 0; i < 200; ++i) {
        Ring ring;
        // Corners fall on a grid of 8 by 8, so some may repeat, and sides can cross, overlap or
        // have no length.
        for (int k = 0; k < 20; ++k) ring.push_back({random.next() % 8 * 100., random.next() % 8 * 100.});
        // The second loop goes back over the first, without its last three corners and its first
        // four, so many sides lie exactly on each other.
        const auto surface = MakeFace({ring, Ring(ring.rbegin() + 3, ring.rend() - 4)});
        // Such rings have no area to compare with. It counts that this returns, and with nothing
        // larger than a triangle.
        surface->triangulate();
        for (const SolidModeller::Face& face : surface->faces()) EXPECT_LE(face.first.count(), 3u);
    }
}

TEST(TriFist, TurnsNoTriangleOverWhereAFaceIsUneven) {
    RandomGenerator random(1);
    for (int i = 0; i < 1000; ++i) {
        Ring outline = Circle({0, 0}, 1e5, 5 + i % 20);
        // Each corner moves inwards to between 0.7 and 1 of the radius, which still leaves room
        // for the holes.
        for (Point<2>& p : outline) p = Point<2>{} + (p - Point<2>{}) * (0.7 + 0.3 * random.unit());
        auto surface = KSTNSurface::create();
        const Clump::FaceRef face = surface->addFace();
        PointLocator locator;
        for (const Ring& ring : {outline, Circle({-2e4, -2e4}, 1e4, 5, true),
                                 Circle({2e4, -2e4}, 1e4, 5, true), Circle({-2e4, 2e4}, 1e4, 5, true)}) {
            std::vector<Point<3>> points;
            // The ring lies in x and z, and y is up to 100 of unevenness. Counter-clockwise in x
            // and z looks towards negative y, so a triangle with a clearly positive y would be
            // turned over.
            for (const Point<2>& p : ring) points.push_back({p.x, 100 * random.unit(), p.y});
            surface->addLoopByPoints(face, points, locator);
        }
        surface->triangulate();
        for (const SolidModeller::Face& triangle : surface->faces())
            EXPECT_LT(triangle.areaVector().y, 1) << i;
    }
}

TEST(TriFist, EndsWhenTheLastCornersOfAFaceAreInOneLine) {
    // The outline repeats a corner, and the other loop passes through two of its corners, {200,
    // 100} and {0, 0}.
    const auto surface =
        MakeFace({{{0, 0}, {200, 100}, {100, 200}, {100, 200}}, {{100, 100}, {200, 100}, {0, 0}, {100, 0}}});
    surface->triangulate();
    for (const SolidModeller::Face& face : surface->faces()) EXPECT_LE(face.first.count(), 3u);
}

TEST(TriFist, GivesTheTrianglesOfABentFaceTheirOwnPlanes) {
    // Two slopes that meet in a ridge at x = 500, so the six corners don't lie in one plane.
    const std::vector<Point<3>> roof{{0, 0, 0},      {500, 0, 300},   {1000, 0, 0},
                                     {1000, 900, 0}, {500, 900, 300}, {0, 900, 0}};
    PointLocator locator;
    auto surface = KSTNSurface::create();
    surface->addLoopByPoints(surface->addFace(), roof, locator);
    surface->faces()[0].plane();  // known before, as after setSmoothingAngle
    surface->triangulate();
    // Six corners make 6 - 2 triangles.
    EXPECT_EQ(surface->faceCount(), 4u);
    // Fails if a triangle keeps the plane that was worked out for the whole roof.
    for (const SolidModeller::Face& face : surface->faces()) EXPECT_TRUE(face.liesIn(face.plane()));
}

TEST(TriFist, IsDoneSoonWithTenThousandCorners) {
    Ring star = Circle({0, 0}, 1e6, 10000);
    // Every second corner moves to half the radius, which makes 5000 spikes with an inner corner
    // between each two.
    for (std::size_t i = 0; i < star.size(); i += 2) star[i] = {star[i].x / 2, star[i].y / 2};
    const auto start = ProcessorTime::now();
    ExpectExact({star}, "star");
    // Processor time, so that other work on the machine counts less. It includes building the face
    // and adding up the triangles.
    EXPECT_LT(ProcessorTime::now() - start, std::chrono::seconds(3));
}

}  // namespace
