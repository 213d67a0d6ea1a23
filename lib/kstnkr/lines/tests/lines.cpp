/*
 * Tests record names, lines, the surfaces swept from them and their storage, against figures that
 * can be worked out by hand: positions, counts, volumes and record sizes. Small helpers build
 * lines from points and count what a surface holds. Most sweeps go through swept, which takes a
 * line through profile, extruder and ExtrusionList in turn. The store tests put an object into a
 * MemoryDocument, store lines below it and read the records back.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <set>
#include <stdexcept>
#include <vector>

#include "kstnkr/lines/extrusion.h"
#include "kstnkr/lines/krline.h"
#include "kstnkr/records/ownership.h"
#include "kstnkr/records/recordname.h"
#include "kstnkr/testing/memorydocument.h"
#include "zuvcore/errors.h"

using namespace Zuv;

namespace {

constexpr double Pi = std::numbers::pi;

KRLine lineOf(const std::vector<Point<3>>& points) {
    KRLine line;
    for (const Point<3>& p : points) line.addPoint(p);
    return line;
}

std::vector<Point<3>> positions(const KRLineLike& line) {
    std::vector<Point<3>> result;
    for (const LinePoint& p : line.points()) result.push_back(p.position);
    return result;
}

}  // namespace

// Some cases come in pairs: the ideographic space U+3000 is refused at the end but taken inside,
// and 256 characters pass where 257 don't. Fullwidth forms differ among themselves: U+FF21 passes,
// U+FF1F doesn't.
TEST(RecordName, AcceptsWhatTheRulesSay) {
    const struct {
        std::wstring name;
        bool valid;
    } cases[] = {
        {L"A-1_b.c", true},
        {L"a:b", false},
        {L"a,b", false},
        {L"a(b)", false},
        {L"two words", true},
        {L" a", false},
        {L"a\u3000", false},
        {L"a\u3000b", true},
        {L"\uFF21", true},
        {L"\uFF1F", false},
        {L"\uFF5E", true},
        {L"\u20AC", false},
        {L"", false},
        {std::wstring(256, L'x'), true},
        {std::wstring(257, L'x'), false},
        {L"\U0001F600", false},
        {L"a\tb", false},
    };
    for (const auto& c : cases) EXPECT_EQ(krValidName(c.name), c.valid) << testing::PrintToString(c.name);
    EXPECT_EQ(krNameQuark(L"  wood ", true), Quark(L"wood"));
    EXPECT_EQ(krNameQuark(L"   ", true), Quark());
    // Making a quark this way is no test of the name: krValidName refuses a:b above.
    EXPECT_EQ(krNameQuark(L"a:b", false), Quark(L"a:b"));
}

TEST(KRLine, IsBuiltPointByPoint) {
    KRLine line;
    EXPECT_FALSE(line.valid());
    EXPECT_EQ(line.linestyle(), Quark(L"DEFAULT"));
    line.addPoint({5, 5, 5});
    line.addSegment({{0, 0, 0}, 1, {0, 0, 1}, {100, 0, 0}});  // moves that point
    line.addPoint({200, 0, 0});
    EXPECT_TRUE(line.valid());
    EXPECT_EQ(positions(line), (std::vector<Point<3>>{{0, 0, 0}, {100, 0, 0}, {200, 0, 0}}));
    // Bulge 1 is a half circle. An arc rises by its bulge times half the chord, here 1 * 50, and a
    // left turn about +z swings to the right of its chord, hence y = -50.
    EXPECT_EQ(line.segment(0).arcMidPoint(), (Point<3>{50, -50, 0}));
    EXPECT_FALSE(line.segment(1).isArc());
    EXPECT_THROW(line.setLinestyle({}), std::logic_error);
    line.setStartMark(false);
    EXPECT_FALSE(line.hasStartMark());
    EXPECT_TRUE(line.hasEndMark());
    line.clear();
    EXPECT_TRUE(line.hasStartMark());
    EXPECT_EQ(line.pointCount(), 0u);
}

TEST(KRLine, FlattensArcsToPointsOnThem) {
    KRLine line;
    line.addSegment({{-100, 0, 0}, 1, {0, 0, 1}, {100, 0, 0}});
    KRLine chord = line;
    EXPECT_TRUE(line.flattenArcs(nullptr, 8));
    // Half a turn, at 8 chords for a full one, makes 4 chords and so 5 points, 45 degrees apart.
    ASSERT_EQ(line.pointCount(), 5u);
    for (int i = 0; i < 5; ++i) {  // a left turn from the left: underneath
        EXPECT_NEAR(line.point(i).x, -100 * std::cos(i * Pi / 4), 1e-9);
        EXPECT_NEAR(line.point(i).y, -100 * std::sin(i * Pi / 4), 1e-9);
    }
    EXPECT_FALSE(line.flattenArcs(nullptr, 8));

    const Vector<3> fromAbove{0, 0, 1}, fromAside{0, 1, 0};
    // The arc's normal is z: seen from above it faces the viewer and stays an arc, seen from the
    // side it is flattened.
    EXPECT_FALSE(chord.flattenArcs(&fromAbove, 8));
    KRLine seenAside = chord;
    EXPECT_TRUE(seenAside.flattenArcs(&fromAside, 8));
    EXPECT_TRUE(chord.flattenArcs(nullptr, 0));
    EXPECT_EQ(chord.pointCount(), 2u);
    EXPECT_FALSE(chord.segment(0).isArc());
}

TEST(KRLine, TakesOutRepeatedPoints) {
    // In the second case (10, 0.5, 0) goes because it is 0.5 from (10, 0, 0), the last point kept.
    // In the third the ends are 0.3 apart and meet halfway, at 0.15. In the fourth the point
    // before the end goes, not the end: otherwise (0, 0.4, 0) would have met the start at 0.2. A
    // line may shrink to a single point, which valid() then refuses.
    const struct {
        std::vector<Point<3>> points, left;
    } cases[] = {
        {{{0, 0, 0}, {0.5, 0, 0}, {10, 0, 0}}, {{0, 0, 0}, {10, 0, 0}}},
        {{{0, 0, 0}, {10, 0, 0}, {10.5, 0, 0}, {10, 0.5, 0}}, {{0, 0, 0}, {10, 0, 0}}},
        {{{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}, {0.3, 0, 0}},
         {{0.15, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}, {0.15, 0, 0}}},
        {{{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 0.4, 0}, {0, 0, 0}},
         {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 0, 0}}},
        {{{0, 0, 0}, {0.1, 0, 0}, {0.2, 0, 0}, {0.1, 0, 0}}, {{0, 0, 0}}},
        {{{0, 0, 0}, {0.1, 0, 0}}, {{0, 0, 0}}},
    };
    for (const auto& c : cases) {
        KRLine line = lineOf(c.points);
        EXPECT_TRUE(line.removeRepeatedPoints());
        EXPECT_EQ(positions(line), c.left);
        EXPECT_FALSE(line.removeRepeatedPoints());
    }
}

TEST(KRLine, KeepsTheArcBesideARepeatedPoint) {
    KRLine line = lineOf({{0, 0, 0}});
    line.addPoint({0.5, 0, 0});
    line.addSegment({{0.5, 0, 0}, 0.4, {0, 0, 1}, {50, 0, 0}});
    EXPECT_TRUE(line.removeRepeatedPoints());
    ASSERT_EQ(line.pointCount(), 2u);
    // The arc now starts at 0 instead of 0.5. Its rise is 0.4 * 25 = 10, or 0.2 times the chord of
    // 50; the tolerance leaves room for the old chord of 49.5, which gives 9.9.
    EXPECT_NEAR(line.segment(0).arcMidPoint().y, -0.2 * 50, 0.2);
}

TEST(KRLine, FindsArcsForTheImageOfAnArc) {
    // A bulge is the tangent of a quarter of the angle turned: 90 degrees give tan(π/8).
    const BulgeSegment quarter({100, 0, 0}, std::tan(Pi / 8), {0, 0, 1}, {0, 100, 0});
    KRLine same;
    same.addTransformedArc(quarter, UniformTransform<3>());
    ASSERT_EQ(same.pointCount(), 2u);
    EXPECT_LT(same.segment(0).arcMidPoint().distance(quarter.arcMidPoint()), 1e-9);

    // An ellipse, 100,000 by 20,000: no point lies further than a unit from it.
    const BulgeSegment half({100, 0, 0}, 1, {0, 0, 1}, {-100, 0, 0});
    const auto stretch = NonUniformTransform<3>::makeScaling(1000, 200, 1);
    KRLine ellipse;
    ellipse.addTransformedArc(half, stretch);
    EXPECT_GT(ellipse.pointCount(), 3u);
    EXPECT_LT(ellipse.pointCount(), 200u);
    ellipse.flattenArcs(nullptr, 1000);
    for (const LinePoint& p : ellipse.points()) {
        // Divided by its half axes, the ellipse is a circle of radius 1. The tolerance of 2 / 2e4
        // = 0.0001 comes to two units along the short half axis and ten along the long one.
        const double x = p.position.x / 1e5, y = p.position.y / 2e4;
        EXPECT_NEAR(std::hypot(x, y), 1, 2 / 2e4);
    }

    // No arc fits an end that is NAN or infinite, so splitting has to stop there too. Those ends
    // get a bulge of 0.5, the finite one 0, and each must give a single segment.
    for (const Point<3>& end : {Point<3>{50, 0, 0}, Point<3>{NAN, 0, 0}, Point<3>{INFINITY, 0, 0}}) {
        KRLine straight;
        straight.addTransformedArc({{0, 0, 0}, end.x == 50 ? 0 : 0.5, {0, 0, 1}, end}, stretch);
        EXPECT_EQ(straight.pointCount(), 2u);
    }
}

TEST(KRLine, TellsTheSideOfAPlane) {
    const Plane ground;
    // 1 is above, -1 below and 0 across; a line in the plane itself counts as above. The arcs rise
    // or dip by 50: from 10 one reaches -40 and the next 60, and from -10 the last reaches 40.
    // Their ends alone would not tell.
    const struct {
        BulgeSegment segment;
        int side;
    } cases[] = {
        {{{0, 0, 0}, {9, 0, 0}}, 1},
        {{{0, 0, -1}, {9, 0, -1}}, -1},
        {{{0, 0, -5}, {0, 0, 5}}, 0},
        {{{0, 0, 10}, -1, {0, 1, 0}, {100, 0, 10}}, 0},  // dips below
        {{{0, 0, 10}, 1, {0, 1, 0}, {100, 0, 10}}, 1},   // rises
        {{{0, 0, -10}, 1, {0, 1, 0}, {100, 0, -10}}, 0},
    };
    for (const auto& c : cases) {
        KRLine line;
        line.addSegment(c.segment);
        EXPECT_EQ(line.sideOfPlane(ground), c.side) << &c - cases;
    }
    EXPECT_EQ(KRLine().sideOfPlane(ground), -2);
}

TEST(KRLine, KeepsArcsOnlyUnderAnEvenScale) {
    KRLine line;
    line.addSegment({{0, 0, 0}, 0.5, {0, 0, 1}, {100, 0, 0}});
    KRLine mirrored = line;
    // 0 chords will do, as a reflection keeps arcs. The end moves from 100 to -100 while the
    // middle stays at y = -0.5 * 50 = -25, so the arc's turn has to be reversed with its points.
    mirrored.transformPoints(UniformTransform<3>::makeReflection(Plane({1, 0, 0}, {0, 0, 0})), 0);
    EXPECT_TRUE(mirrored.isMirrored());
    EXPECT_NEAR(mirrored.segment(0).arcMidPoint().y, line.segment(0).arcMidPoint().y, 1e-9);

    const auto stretch = NonUniformTransform<3>::makeScaling(2, 1, 1);
    // Done on a copy, so that line still has its arc for the next call.
    EXPECT_THROW(KRLine(line).transformPoints(stretch, 0), std::logic_error);
    line.transformPoints(stretch, 16);
    EXPECT_EQ(line.lastPoint(), (Point<3>{200, 0, 0}));
    EXPECT_GT(line.pointCount(), 2u);
}

// ---- Sweeps

namespace {

Handle<KSTNSurface> swept(const KRLine& line, const Vector<3>& displacement, unsigned chords = 32,
                          bool forceOpen = false) {
    const Extrudable profile(line, chords, forceOpen, 0.01);
    const ExtrudeDisplace extruder(displacement);
    ExtrusionList sweep(profile, extruder, Quark(L"wood"));
    sweep.extrude(extruder, false);
    return sweep.surface();
}

std::size_t smoothEdges(KSTNSurface& surface) {
    std::size_t count = 0;
    // An edge between two faces is met once from each, so the sum holds it twice.
    for (const auto& face : surface.faces())
        for (const auto& edge : face.first.edges()) count += edge.isSmooth();
    return count / 2;
}

std::size_t tags(KSTNSurface& surface) {
    std::set<std::uint32_t> all;
    for (const auto& face : surface.faces()) all.insert(face.tag());
    return all.size();
}

}  // namespace

TEST(Extrusion, MakesASolidOfAClosedLine) {
    const KRLine square = lineOf({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}});
    const Handle<KSTNSurface> box = swept(square, {0, 0, 5});
    EXPECT_EQ(box->faceCount(), 6u);
    EXPECT_EQ(box->pointCount(), 8u);
    EXPECT_TRUE(box->clump().closed);
    EXPECT_NEAR(box->clump().massProperties().volume, 500, 1e-9);  // faces point outwards
    EXPECT_EQ(smoothEdges(*box), 0u);
    EXPECT_EQ(tags(*box), 6u);
    EXPECT_EQ(box->matstyle(), Quark(L"wood"));
    // The square runs counterclockwise seen from +z. Swept down, its faces point inwards, and the
    // sweep doesn't turn them round: the volume comes out negative.
    EXPECT_NEAR(swept(square, {0, 0, -5})->clump().massProperties().volume, -500, 1e-9);
}

TEST(Extrusion, IsSmoothAroundACylinder) {
    KRLine circle;
    circle.addSegment({{100, 0, 0}, 1, {0, 0, 1}, {-100, 0, 0}});
    circle.addSegment({{-100, 0, 0}, 1, {0, 0, 1}, {100, 0, 0}});
    const Handle<KSTNSurface> cylinder = swept(circle, {0, 0, 50});
    const std::size_t sides = cylinder->faceCount() - 2;
    EXPECT_EQ(sides, 32u);
    // The upright edges are smooth, the rims of the lids are not. So the sides share one tag and
    // each lid has its own.
    EXPECT_EQ(smoothEdges(*cylinder), sides);
    EXPECT_EQ(tags(*cylinder), 3u);
    // The solid is a prism on a 32-sided polygon: 32 triangles of 0.5 * 100² * sin(2π / 32), times
    // 50, make about 1,560,723, against 1,570,796 for a true cylinder.
    EXPECT_NEAR(cylinder->clump().massProperties().volume, 0.5 * 32 * 1e4 * std::sin(2 * Pi / 32) * 50, 1e-3);
}

TEST(Extrusion, LeavesAnOpenLineOpen) {
    KRLine bend = lineOf({{0, 0, 0}, {100, 0, 0}});
    bend.addSegment({{100, 0, 0}, std::tan(Pi / 8), {0, 0, 1}, {150, 50, 0}});  // goes on smoothly
    bend.addPoint({0, 50, 0});                                                  // after a corner
    const Handle<KSTNSurface> wall = swept(bend, {0, 0, 30}, 16);
    EXPECT_FALSE(wall->clump().closed);
    EXPECT_EQ(tags(*wall), 2u);
    // n faces in a row share n - 1 edges, and the one at the corner isn't smooth.
    EXPECT_EQ(smoothEdges(*wall), wall->faceCount() - 2);
}

TEST(Extrusion, WithoutLidsARingHasNoSeam) {
    KRLine circle;
    circle.addSegment({{100, 0, 0}, 1, {0, 0, 1}, {-100, 0, 0}});
    circle.addSegment({{-100, 0, 0}, 1, {0, 0, 1}, {100, 0, 0}});
    const Handle<KSTNSurface> room = swept(circle, {0, 0, 50}, 32, true);
    EXPECT_EQ(room->faceCount(), 32u);
    // 32 points below and 32 above: the line's end shares the points of its start.
    EXPECT_EQ(room->pointCount(), 64u);
    EXPECT_EQ(smoothEdges(*room), 32u);
    EXPECT_EQ(tags(*room), 1u);
    EXPECT_FALSE(room->clump().closed);

    const KRLine square = lineOf({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}});
    EXPECT_EQ(smoothEdges(*swept(square, {0, 0, 5}, 32, true)), 0u);

    KRLine niche;  // begins amid its round part
    niche.addSegment({{100, 0, 0}, std::tan(Pi / 8), {0, 0, 1}, {0, 100, 0}});
    niche.addPoint({0, -100, 0});
    niche.addSegment({{0, -100, 0}, std::tan(Pi / 8), {0, 0, 1}, {100, 0, 0}});
    const Handle<KSTNSurface> wall = swept(niche, {0, 0, 50}, 32, true);
    // A ring of n faces has n shared edges, and two are corners, where the flat side meets the
    // round. The edge at the line's beginning is smooth, so the faces on both sides of it must
    // share a tag.
    EXPECT_EQ(smoothEdges(*wall), wall->faceCount() - 2);
    EXPECT_EQ(tags(*wall), 2u);
}

TEST(Extrusion, CanGoOnAndComeBack) {
    const KRLine square = lineOf({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}});
    const Extrudable profile(square, 8, false, 0.01);
    const ExtrudeDisplace up({0, 0, 5});
    ExtrusionList sweep(profile, up, {});
    sweep.extrude(up, false);
    sweep.extrude(up, false);
    EXPECT_TRUE(sweep.surface()->clump().closed);
    // Four sides for each of two steps, and two lids: no face is left between the steps.
    EXPECT_EQ(sweep.surface()->faceCount(), 10u);
    EXPECT_NEAR(sweep.surface()->clump().massProperties().volume, 1000, 1e-9);

    // Its points have fixed heights, 0 and 5, whatever the height of p. With doReverse too the
    // faces must point outwards, which the positive volume shows.
    struct Backwards final : Extruder {
        Point<3> startPoint(const Point<3>& p) const override { return {p.x, p.y, 0}; }
        Point<3> endPoint(const Point<3>& p) const override { return {p.x, p.y, 5}; }
        Vector<3> direction() const override { return {0, 0, 1}; }
        bool doReverse() const override { return true; }
    } backwards;
    ExtrusionList back(profile, backwards, {});
    back.extrude(backwards, false);
    EXPECT_TRUE(back.surface()->clump().closed);
    EXPECT_NEAR(back.surface()->clump().massProperties().volume, 500, 1e-9);
}

TEST(Extrusion, RefusesWhatLeadsNowhere) {
    // Just under a unit is refused, and exactly one is taken below. NAN makes a less-than test
    // false, so asking for "too short" alone would let it through.
    for (const Vector<3>& v : {Vector<3>{0, 0, 0.99}, Vector<3>{NAN, 0, 9}, Vector<3>{INFINITY, 0, 0}}) {
        try {
            ExtrudeDisplace extruder(v);
            ADD_FAILURE();
        } catch (const GeometryError& error) {
            EXPECT_EQ(error.messageNumber(), 1210u);
        }
    }
    EXPECT_NO_THROW(ExtrudeDisplace({0, 0, 1}));
    EXPECT_THROW(swept(KRLine(), {0, 0, 9}), std::out_of_range);
}

// ---- The store

namespace {

Image plainObject(double x = 0) {
    Image object(144, PlainObjectRecord);
    ExtentState().store(object, ObjectLikeAt::Extent);
    object.put(ObjectLikeAt::Axes, x);
    object.put(ObjectLikeAt::Axes + 48, 1.0);
    return object;
}

KRLine zigzag(std::size_t points) {
    KRLine line;
    for (std::size_t i = 0; i < points; ++i) line.addPoint({i * 10.0, i % 2 * 100.0, 0});
    return line;
}

bool samePoints(const KRLine& a, const KRLine& b) {
    return std::ranges::equal(std::as_bytes(a.points()), std::as_bytes(b.points()));
}

}  // namespace

TEST(KRLine, ComesBackFromTheStoreWhateverItsLength) {
    const auto document = MakeHandle<MemoryDocument>();
    const KRPtrBase object = document->add(document->root(), 0, plainObject());
    // A record of n points takes 72 + 40n bytes: 152 for 2 and 163,992 for 4,098. That is the most
    // that one holds; the rest goes into child records in list 2.
    const struct {
        std::size_t points, record, blocks;
    } cases[] = {{2, 88 + 64, 0}, {4098, 163992, 0}, {4099, 163992, 1}, {9000, 163992, 2}};
    for (const auto& c : cases) {
        KRLine line = zigzag(c.points);
        const KRPtrBase record = line.recreateWithLinkNumber(object);
        EXPECT_EQ(record.read().image().size(), c.record);
        EXPECT_EQ(record.children(2).size(), c.blocks);
        KRLine stored(record);
        EXPECT_TRUE(samePoints(stored, line));
        EXPECT_EQ(stored.data(), line.data());

        stored.setPoints(zigzag(5000).points());
        stored.putmem();
        EXPECT_TRUE(samePoints(KRLine(record), stored));
        stored.setPoints(line.points().first(2));
        stored.putmem();
        EXPECT_EQ(record.children(2).size(), 0u);
        EXPECT_EQ(KRLine(record).pointCount(), 2u);
    }
    EXPECT_EQ(nextPrimitiveLinkNumber(object), PriLinkNum(5));
    for (const KRPtrBase& line : object.children(0)) line.erase();
    // What is left is the object. An overflow record that a shortened line left behind would be
    // counted here.
    EXPECT_EQ(document->store->recordCount(), 1u);
}

TEST(KRLine, ReportsPointsThatAreMissing) {
    const auto document = MakeHandle<MemoryDocument>();
    const KRPtrBase record = zigzag(5000).recreateImp(document->add(document->root(), 0, plainObject()));
    // 5,000 points are 902 too many for one record, so there is a child to lose, while the line's
    // count still asks for its points.
    record.firstChild(2).eraseFromStore();
    EXPECT_THROW(KRLine{record}, std::runtime_error);
    Image image = record.read().image();
    // Offset 76 holds the count. One like this must be refused before room is made for it:
    // std::bad_alloc is no std::runtime_error and would fail the test.
    image.put<std::uint32_t>(76, 0xFFFFFFFF);
    record.putData(image);
    EXPECT_THROW(KRLine{record}, std::runtime_error);
}

TEST(KRLine, HasTheExtentOfAllItsStrokes) {
    const auto document = MakeHandle<MemoryDocument>();
    document->linestyles[Quark(L"double")] = {{50, LinestyleStroke::Fixed},
                                              {-70, LinestyleStroke::Scaled},
                                              {900, LinestyleStroke::NotDrawn},
                                              {900, LinestyleStroke::Fixed, true}};
    const KRPtrBase object = document->add(document->root(), 0, plainObject());
    KRLine line = lineOf({{0, 0, 0}, {1000, 0, 0}});
    line.setLinestyle(Quark(L"double"));
    const KRPtrBase record = line.recreateImp(object);
    // The strokes at 50 and -70 set the range of y. The two at 900 must not count, one being
    // NotDrawn and the other having true as its third value.
    const Extent<3> expected({0, -70, 0}, {1000, 50, 0});
    EXPECT_EQ(KRPrim::extentState(record, true).extent(), expected);
    EXPECT_EQ(ExtentState::load(object.read().image(), ObjectLikeAt::Extent).extent(), expected);
}
