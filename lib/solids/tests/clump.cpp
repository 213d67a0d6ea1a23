/*
 * Tests surfaces and their clumps on small models whose counts, areas and volumes can be worked
 * out by hand. Boxes, columns and flat faces are built from positions through a PointLocator,
 * which makes neighbouring faces share points and so lets their edges pair. The tests then pair,
 * consolidate, smooth, split, cut or merge them and count what is left. A locator holds points of
 * one surface, so the two are renewed together. The numbering of parts and the stored form of
 * boxes are tested at the end.
 */
#include "solids/clump.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "solids/clumpindex.h"
#include "solids/shortextent.h"
#include "solids/surface.h"

using namespace Zuv;
using SolidModeller::Edge;
using SolidModeller::Face;

namespace {

using Corners = std::vector<Point<3>>;

Clump::LoopRef AddFace(KSTNSurface& surface, const Corners& corners, PointLocator& locator) {
    return surface.addLoopByPoints(surface.addFace(), corners, locator);
}

// Its faces look outwards.
void AddBox(KSTNSurface& surface, const Point<3>& p, double size, PointLocator& locator) {
    // Bits 1, 2 and 4 of the number choose the far side in x, y and z: corner 5 is far in x and z
    // and near in y.
    const auto corner = [&](int i) {
        return p + Vector<3>{i & 1 ? size : 0, i & 2 ? size : 0, i & 4 ? size : 0};
    };
    for (const std::array<int, 4> side :
         {std::array{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}})
        AddFace(surface, {corner(side[0]), corner(side[1]), corner(side[2]), corner(side[3])}, locator);
}

// Each face has its own edge where two meet, so a shared place counts twice, once from either
// side.
int Count(KSTNSurface& surface, bool (Edge::*is)() const) {
    int count = 0;
    for (Face& face : surface.faces())
        for (auto& loop : face.loops())
            for (Edge& edge : loop.edges()) count += (edge.*is)();
    return count;
}

TEST(KSTNSurface, BecomesASolidWhenEveryEdgeHasItsPartner) {
    PointLocator locator;
    auto surface = KSTNSurface::create();
    AddBox(*surface, {1000, 2000, 3000}, 100, locator);
    EXPECT_EQ(surface->pointCount(), 8u);
    surface->consolidate();
    EXPECT_FALSE(surface->pairEdges());  // they found each other while they were made
    EXPECT_TRUE(surface->clump().closed);
    // A surface answers 0 even when its clump is closed. Only the solid that split makes of it
    // gives the volume.
    EXPECT_EQ(surface->volume(), 0);

    const auto mass = surface->clump().massProperties();
    EXPECT_NEAR(mass.volume, 1e6, 1e-3);
    EXPECT_LT(mass.centroid.distance({1050, 2050, 3050}), 1e-6);
    // About its centroid a cube of mass m and side a has the inertia m * a * a / 6 on the
    // diagonal: 1e6 * 1e4 / 6. Taken about the origin it would be far larger, as the box stands
    // thousands of units away.
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) EXPECT_NEAR(mass.inertia[i][j], i == j ? 1e10 / 6 : 0, 1);

    const auto bodies = surface->split(true);
    ASSERT_EQ(bodies.size(), 1u);
    EXPECT_TRUE(bodies[0]->isSolidClass());
    EXPECT_NEAR(bodies[0]->volume(), 1e6, 1e-3);
    // The only body was handed over, not copied.
    EXPECT_EQ(surface->faceCount(), 0u);
}

TEST(KSTNSurface, SplitsIntoItsBodies) {
    PointLocator locator;
    auto surface = KSTNSurface::create();
    AddBox(*surface, {0, 0, 0}, 100, locator);
    // A lone triangle between the boxes, which touches neither and can't be closed.
    AddFace(*surface, {{500, 0, 0}, {600, 0, 0}, {600, 100, 0}}, locator);
    AddBox(*surface, {1000, 0, 0}, 10, locator);
    const auto bodies = surface->split(true);
    ASSERT_EQ(bodies.size(), 3u);
    EXPECT_NEAR(bodies[0]->volume(), 1e6, 1e-3);
    EXPECT_FALSE(bodies[1]->isSolidClass());
    EXPECT_NEAR(bodies[2]->volume(), 1e3, 1e-3);
    // With several bodies the surface keeps its faces: 6 + 1 + 6.
    EXPECT_EQ(surface->faceCount(), 13u);
}

TEST(KSTNSurface, PairsEdgesAsItIsTold) {
    PointLocator locator;
    // The two triangles share the side between {100, 0, 0} and {0, 100, 0}. It is the third edge
    // of the right one, which the third flag marks as smooth.
    const Corners left{{0, 0, 0}, {100, 0, 0}, {0, 100, 0}}, right{{100, 0, 0}, {100, 100, 0}, {0, 100, 0}};
    for (const bool alone : {false, true}) {
        // The points it knows belong to the surface of the round before.
        locator.clear();
        auto surface = KSTNSurface::create();
        AddFace(*surface, left, locator);
        // A list of nulls differs from no list: it keeps the edges from pairing by themselves
        // until pairEdges is called.
        const std::vector<Clump::EdgeRef> none(3);
        const std::vector<std::int32_t> flags{-1, 0, 4};
        surface->addLoopByPoints(surface->addFace(), right, locator,
                                 {flags, alone ? std::span(none) : std::span<const Clump::EdgeRef>()});
        EXPECT_EQ(Count(*surface, &Edge::hasPartner), alone ? 0 : 2);
        // The mark counts for both edges of a pair, but for one where the edge is alone.
        EXPECT_EQ(Count(*surface, &Edge::isSmooth), alone ? 1 : 2);
        EXPECT_EQ(Count(*surface->clone(), &Edge::isSmooth), alone ? 1 : 2);
        EXPECT_EQ(surface->pairEdges(), alone);
        EXPECT_FALSE(surface->clump().closed);
    }
}

// The locator already gives corners at one place the same point, which leaves edges without length
// for consolidate to take out. It must also drop ways that go out and come straight back: the
// spike runs from 100 to 300 and returns, so its five corners become three. The seam is such a way
// too. Its ten edges lose the two between {0, 0, 0} and {300, 300, 0}, and four remain on each
// ring.
TEST(KSTNSurface, ConsolidateLeavesWhatHasLengthAndArea) {
    const struct {
        const char* what;
        std::vector<Corners> faces;
        std::size_t faceCount, edges, points;
    } cases[] = {
        {"first corner repeated", {{{0, 0, 0}, {100, 0, 0}, {100, 100, 0}, {0, 100, 0}, {0, 0, 0}}}, 1, 4, 4},
        {"corners nearer than the tolerance",
         {{{0, 0, 0}, {100, 0, 0}, {100.5, 0.5, 0}, {0, 100, 0}}},
         1,
         3,
         3},
        {"a spike", {{{0, 0, 0}, {100, 0, 0}, {300, 0, 0}, {100, 0, 0}, {0, 100, 0}}}, 1, 3, 3},
        {"no area at all",
         {{{0, 0, 0}, {100, 0, 0}, {200, 0, 0}, {100, 0, 0}}, {{0, 0, 0}, {0, 100, 0}}},
         0,
         0,
         0},
        // A ring drawn as one loop, with a seam: an outline with a hole.
        {"a seam",
         {{{0, 0, 0},
           {900, 0, 0},
           {900, 900, 0},
           {0, 900, 0},
           {0, 0, 0},
           {300, 300, 0},
           {300, 600, 0},
           {600, 600, 0},
           {600, 300, 0},
           {300, 300, 0}}},
         1,
         8,
         8},
    };
    for (const auto& c : cases) {
        PointLocator locator;
        auto surface = KSTNSurface::create();
        for (const Corners& corners : c.faces) AddFace(*surface, corners, locator);
        surface->consolidate();
        std::size_t edges = 0;
        for (Face& face : surface->faces())
            for (auto& loop : face.loops()) edges += loop.count();
        // The name of the case goes with each count, as the loop would not tell which one failed.
        EXPECT_EQ(surface->faceCount(), c.faceCount) << c.what;
        EXPECT_EQ(edges, c.edges) << c.what;
        EXPECT_EQ(surface->pointCount(), c.points) << c.what;
    }
}

// The side of a column with its two ends.
Handle<KSTNSurface> Column(int sides) {
    PointLocator locator;
    auto surface = KSTNSurface::create();
    Corners bottom, top;
    for (int i = 0; i < sides; ++i) {
        const double angle = 2 * std::numbers::pi * i / sides;
        top.push_back({1000 * std::cos(angle), 1000 * std::sin(angle), 500});
        // Put in front, so the bottom runs the other way round than the top and looks down.
        bottom.insert(bottom.begin(), {top.back().x, top.back().y, 0});
    }
    // The sides come first, which makes faces 0 to sides - 1 of the column, and the ends follow.
    for (int i = 0; i < sides; ++i) {
        const int next = (i + 1) % sides;
        const Vector<3> down{0, 0, -500};
        AddFace(*surface, {top[i], top[i] + down, top[next] + down, top[next]}, locator);
    }
    AddFace(*surface, top, locator);
    AddFace(*surface, bottom, locator);
    return surface;
}

TEST(KSTNSurface, IsSmoothWhereFacesMeetBelowTheAngle) {
    auto column = Column(12);  // 30 degrees from side to side
    column->setSmoothingAngle(std::numbers::pi / 6 - 1e-9);
    EXPECT_FALSE(column->hasSmoothEdge());
    column->setSmoothingAngle(std::numbers::pi / 6 + 1e-9);
    // Twelve uprights with an edge on either side. The rims meet at 90 degrees and stay sharp.
    EXPECT_EQ(Count(*column, &Edge::isSmooth), 24);
    // The side is one group, and each end is another.
    EXPECT_EQ(column->groupFaces(Clump::FaceSmoothAndMatstyleEqual).size(), 3u);
    // One side of another material doesn't cut the ring in two: the other eleven still connect the
    // long way round. So there are the eleven, the one and the two ends.
    column->faces()[3].matstyle = Quark(L"glass");
    EXPECT_EQ(column->groupFaces(Clump::FaceSmoothAndMatstyleEqual).size(), 4u);

    column->makeManifold();  // each point of the rims parts into one of the side and one of the end
    EXPECT_EQ(column->pointCount(), 48u);
    // Faces of four edges are the upright sides, whose normals are level. At the ends, the points
    // must have the normal of the end itself, without a share of the side.
    for (Face& face : column->faces())
        for (Edge& edge : face.first.edges())
            EXPECT_NEAR(edge.point->normal().z, face.first.count() == 4 ? 0 : face.plane().normal().z, 1e-9);
}

TEST(Clump, CopiesKeepPairsAndMarks) {
    auto column = Column(12);
    // One radian is about 57 degrees, between the 30 of the uprights and the 90 of the rims.
    column->setSmoothingAngle(1);
    column->addFace();
    const auto copy = column->clone();
    EXPECT_EQ(copy->faceCount(), 14u);  // without the empty one
    EXPECT_EQ(copy->pointCount(), 24u);
    // Twelve sides of 4 edges and two ends of 12.
    EXPECT_EQ(Count(*copy, &Edge::hasPartner), 72);
    EXPECT_EQ(Count(*copy, &Edge::isSmooth), 24);
}

// ---- Faces

struct Faces : testing::Test {
    PointLocator locator;
    Handle<KSTNSurface> surface = KSTNSurface::create();

    Face& add(const std::vector<Corners>& loops) {
        const Clump::FaceRef face = surface->addFace();
        for (const Corners& corners : loops) surface->addLoopByPoints(face, corners, locator);
        return *face;
    }
    static Corners square(double x, double y, double size, bool hole = false) {
        Corners corners{{x, y, 0}, {x + size, y, 0}, {x + size, y + size, 0}, {x, y + size, 0}};
        // Clockwise from above, against the direction of an outline.
        if (hole) std::reverse(corners.begin(), corners.end());
        return corners;
    }
};

// A square has equal diagonals and is cut from corner 0. The kite measures 100 between corners 0
// and 2 but 400 between 1 and 3, so it is cut along the latter. In the last case a cut from 0 to 2
// would run along the side and leave a triangle without area.
TEST_F(Faces, QuadrilateralsAreCutFromTheirInnerCornerOrAlongTheLongerDiagonal) {
    const struct {
        Corners corners;
        int from;  // the cut joins this corner to the one across
    } cases[] = {
        {square(0, 0, 100), 0},
        {{{0, 0, 0}, {200, 100, 0}, {0, 200, 0}, {100, 100, 0}},
         1},  // an arrow: the fourth corner turns inwards
        {{{0, -50, 0}, {100, 0, 0}, {0, 50, 0}, {-300, 0, 0}}, 1},
        {{{0, 0, 0}, {100, 0, 0}, {200, 0, 0}, {100, 100, 0}}, 1},  // the second lies on a side
    };
    for (const auto& c : cases) {
        Face& face = add({c.corners});
        Clump& clump = surface->clump();
        const std::size_t before = clump.faces().size();
        clump.triangulate();
        EXPECT_EQ(clump.faces().size(), before + 1);
        // The face itself remains as one of the two triangles, so its loop has the cut as one of
        // its edges.
        for (Edge& edge : face.first.edges()) {
            if (!edge.isDiagonal()) continue;
            EXPECT_TRUE(edge.isSmooth());
            const int low = c.from, high = c.from + 2;
            const Point<3>&a = edge.point->position, &b = edge.end()->position;
            // Which way the edge runs depends on the half that the face has kept.
            EXPECT_TRUE((a == c.corners[low] && b == c.corners[high]) ||
                        (b == c.corners[low] && a == c.corners[high]));
        }
        // Both go together: a locator with entries doesn't look at a new clump, and would return
        // points of the old one.
        locator.clear();
        surface = KSTNSurface::create();
    }
}

TEST_F(Faces, LoopsAreSortedIntoOutlinesAndHoles) {
    // In no order: two outlines, one in the hole of the other, which has another hole besides.
    Face& face = add({square(0, 0, 1000), square(300, 300, 100), square(200, 200, 500, true),
                      square(800, 100, 100, true)});
    surface->clump().sortLoops(face);
    std::vector<double> areas;
    std::size_t holes = 0;
    for (Face& f : surface->faces()) {
        // Sorting may leave faces without loops behind.
        if (f.isEmpty()) continue;
        areas.push_back(f.areaVector().z);
        for (auto& loop : f.loops()) holes += &loop != &f.first;
    }
    std::sort(areas.begin(), areas.end());
    // 1000 * 1000 - 500 * 500 - 100 * 100 for the large one, and 100 * 100 for the one inside its
    // hole.
    EXPECT_EQ(areas, (std::vector<double>{10000, 740000}));
    EXPECT_EQ(holes, 2u);
}

// The doors stand on the lower edge of the wall and share the side at 300, so their corners lie on
// the border of what holds them. Forty directions vary how these positions are rounded.
TEST_F(Faces, DoorsAreHolesWhereverTheirWallStands) {
    for (int i = 0; i < 40; ++i) {
        const Vector<3> along{std::cos(i * 0.3), std::sin(i * 0.3), 0}, up{0, 0, 1};
        const auto opening = [&](double from, double to, double height) {
            Corners corners;
            for (const auto& [x, y] : {std::pair{from, 0.}, {to, 0.}, {to, height}, {from, height}})
                corners.push_back(Point<3>{} + along * x + up * y);
            return corners;
        };
        Corners left = opening(100, 300, 400), right = opening(300, 500, 400);
        for (Corners* door : {&left, &right}) {
            // Reversed to run as holes, and then begun at each of the four corners in turn, as the
            // result must not depend on the first one.
            std::reverse(door->begin(), door->end());
            std::rotate(door->begin(), door->begin() + i % 4, door->end());
        }
        Face& wall = add({opening(0, 1000, 500), left, right});
        surface->clump().sortLoops(wall);
        // 1000 * 500 for the wall, less two doors of 200 * 400.
        EXPECT_NEAR(wall.areaVector().length(), 340000, 1) << i;
        locator.clear();
        surface = KSTNSurface::create();
    }
}

TEST_F(Faces, EdgesBetweenFacesCanBeTakenOut) {
    Face& left = add({square(0, 0, 100)});
    add({square(100, 0, 100)});
    for (Edge& edge : left.first.edges())
        if (edge.partner) {
            surface->clump().killEdgeMergeFaces(edge);
            // The loop that is being walked has just changed, so the walk can't go on.
            break;
        }
    surface->clump().removeEmptyFaces();
    ASSERT_EQ(surface->faceCount(), 1u);
    // Four and four edges less the two that met. The corners at 100 remain, although they now lie
    // within straight sides.
    EXPECT_EQ(surface->faces()[0].first.count(), 6u);
    EXPECT_EQ(surface->faces()[0].areaVector().z, 20000);

    Face& face = surface->faces()[0];
    surface->clump().reverseFace(face);
    EXPECT_EQ(face.areaVector().z, -20000);
    // The plane has to turn with the face.
    EXPECT_EQ(face.plane().normal().z, -1);
}

TEST_F(Faces, PartsAreNumberedAsTheyAreWritten) {
    surface->addPoint({-500, 0, 0});
    Face& face = add({square(0, 0, 1000), square(200, 200, 500, true)});
    // The point that belongs to no face is numbered only on request. It was added first, so it
    // then moves the others up by one.
    const PointIndex points(surface->clump()), allPoints(surface->clump(), true);
    const EdgeIndex edges(surface->clump());
    EXPECT_EQ(points.size(), 8u);
    EXPECT_EQ(edges.size(), 8u);
    EXPECT_EQ(points.find(surface->point(0)), -1);
    EXPECT_EQ(points.find(face.first.edge->point), 0);
    EXPECT_EQ(allPoints.find(face.first.edge->point), 1);
    // The outline has the numbers 0 to 3, so the hole begins at 4.
    EXPECT_EQ(edges.find(face.first.next->edge), 4);
    EXPECT_EQ(edges.find(nullptr), -1);
}

// With 8 bits the reference has 256 steps: 25 of 100 is 64 steps above -128, so -64. At 99.9 the
// value is 127.7, and at 150 it is 256; both end at 127. In z the size is 0 and the division gives
// no number, which becomes the smallest step.
TEST(ShortExtent, IsRoundedDownWithinItsReference) {
    const Extent<3> whole({0, 0, 0}, {100, 100, 0});
    const ShortExtentT<std::int16_t> all(whole, whole);
    EXPECT_EQ(all.min, (std::array<std::int16_t, 3>{-32768, -32768, -32768}));
    EXPECT_EQ(all.max, (std::array<std::int16_t, 3>{32767, 32767, -32768}));  // flat in z
    const ShortExtentT<std::int8_t> part({{25, 50, 0}, {99.9, 150, 0}}, whole);
    EXPECT_EQ(part.min, (std::array<std::int8_t, 3>{-64, 0, -128}));
    EXPECT_EQ(part.max, (std::array<std::int8_t, 3>{127, 127, -128}));
}

}  // namespace
