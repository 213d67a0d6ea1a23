/*
 * Tests the handler that answers questions about a drawing's entities, and the spline curves that
 * stand on their own. Except for the plot styles, which come from a test file, a handler test
 * writes a small drawing as text, opens it, makes its first entity the current one and then asks
 * about it. The questions name no entity, so they depend on that earlier step, and questions about
 * hatch edges depend on the loop begun last. The spline tests need no drawing and compare curves
 * with points known beforehand.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "dwg/database/database.h"
#include "dwg/exploding/splinecurve.h"
#include "dwg/testing/dxflines.h"
#include "dwg/testing/recordingtarget.h"
#include "zuvcore/errors.h"

using namespace Zuv;
using namespace Zuv::Testing;

namespace {

// A drawing's first entity is the current one.
struct Asked {
    // Members are destroyed in reverse order, so the handler, which was given a bare pointer to an
    // entity, lets go before the drawing that owns the entity.
    RecordingTarget target;
    std::unique_ptr<DrawingDatabase> drawing = std::make_unique<DrawingDatabase>();
    Handle<DWGHandler> handler = DWGHandler::create(nullptr, false);

    // The text is read twice, by the handler and into drawing, both times while the written file
    // is still in scope. There must be at least one entity in the model space, since at(0) throws
    // otherwise.
    explicit Asked(const std::string& entities, const std::string& before = "") {
        const WrittenFile file(DxfDrawing(entities, before));
        std::wstring error;
        EXPECT_TRUE(handler->openDrawing(file.path, error)) << error.c_str();
        drawing->read(file.path, DrawingDatabase::Damage::Refused, [](double) {});
        handler->setCurrentEntity(drawing->modelSpace().entities.at(0).get());
    }
};

}  // namespace

TEST(DWGHandler, ReadsPlotStyles) {
    const auto table = DWGHandler::loadPlotStyleTable(std::filesystem::path(TEST_DATA) / "thin.stb");
    ASSERT_EQ(table->styles.size(), 2u);
    // A missing style makes at() throw, which ends the test instead of comparing with an empty
    // style.
    const auto &normal = table->styles.at(L"Normal"), &thin = table->styles.at(L"Thin");
    EXPECT_EQ(normal.lineType, L"");
    EXPECT_EQ(normal.lineWeight, -1);
    EXPECT_EQ(normal.colour, DrawingColour());
    EXPECT_EQ(thin.lineType, L"Dashed");
    EXPECT_EQ(thin.fillStyle, L"HorizontalBars");
    EXPECT_EQ(thin.lineWeight, 0.09);
    EXPECT_EQ(thin.screening, 50);
    EXPECT_TRUE(thin.grayscale);
    EXPECT_EQ(thin.colour, DrawingColour::fromRGBA(0xFFC86432));
    // No path gives no table, but a file of another kind is an error, so a caller can tell the two
    // apart.
    EXPECT_FALSE(DWGHandler::loadPlotStyleTable({}));
    EXPECT_THROW(DWGHandler::loadPlotStyleTable(std::filesystem::path(TEST_DATA) / "r12.dxf"), ZuvError);
}

TEST(DWGHandler, TellsTheLoopsOfHatches) {
    // Of the two loops (91 2), the first has bit 2 set in its 92 and is a polyline with bulges.
    // The second has four edges: line, arc, spline and line. The spline carries two fit points
    // after its 97 2, which have to be read past or the fourth edge would not be found.
    const Asked asked(
        "0 HATCH|8 a|10 0|20 0|30 5|2 ANSI31|70 0|91 2|92 3|72 1|73 1|93 2|10 1|20 2|42 0.5|10 3|20 4|42 "
        "0|97 0|"
        "92 1|93 4|72 1|10 0|20 0|11 4|21 1|72 2|10 1|20 1|40 2|50 0|51 90|73 0|"
        "72 4|94 1|73 0|74 0|95 4|96 2|40 0|40 0|40 1|40 1|10 0|20 0|10 1|20 0|97 2|11 0|21 0|11 1|21 0|"
        "72 1|10 1|20 0|11 0|21 0|97 0|"
        "75 0|76 1|52 0|41 1|77 0|78 1|53 45|43 1|44 2|45 3|46 4|79 0|98 0|");
    DWGHandler& handler = *asked.handler;
    DWGHandler::HatchPattern pattern;
    ASSERT_TRUE(handler.hatchPattern(pattern));
    EXPECT_EQ(pattern.kind, DWGHandler::HatchPattern::Lines);
    EXPECT_EQ(pattern.name, L"ANSI31");
    EXPECT_EQ(pattern.elevation, 5);
    ASSERT_EQ(pattern.lines.size(), 1u);
    EXPECT_EQ(pattern.lines[0].base, (Point<2>{1, 2}));
    EXPECT_EQ(pattern.lines[0].offset, (Vector<2>{3, 4}));
    ASSERT_EQ(pattern.loops, 2);

    std::vector<Point<2>> points;
    std::vector<double> bulges;
    bool isExternal = false, clockwise = false;
    EXPECT_EQ(handler.beginHatchLoop(0), 0);
    ASSERT_TRUE(handler.hatchPolylineLoop(0, points, bulges, isExternal));
    EXPECT_EQ(points, (std::vector<Point<2>>{{1, 2}, {3, 4}}));
    EXPECT_EQ(bulges, (std::vector<double>{0.5, 0}));

    // This loop is made of edges, so it is no polyline, and beginHatchLoop tells how many there
    // are. The edge questions below take no loop number and mean this one.
    EXPECT_FALSE(handler.hatchPolylineLoop(1, points, bulges, isExternal));
    ASSERT_EQ(handler.beginHatchLoop(1), 4);
    Point<2> place;
    Vector<2> way;
    double radius = 0, from = 0, to = 0;
    EXPECT_TRUE(handler.hatchLineEdge(0, place, way));
    EXPECT_EQ(way, (Vector<2>{4, 1}));
    // An edge of another kind answers false, so a caller can try the kinds in turn. A number past
    // the last edge, 4 here, throws.
    EXPECT_FALSE(handler.hatchLineEdge(1, place, way));
    EXPECT_TRUE(handler.hatchArcEdge(1, place, radius, from, to, clockwise));
    // The 73 0 of the arc makes it clockwise, and its 90 degrees come back as radians.
    EXPECT_TRUE(clockwise);
    EXPECT_DOUBLE_EQ(to, std::numbers::pi / 2);
    EXPECT_TRUE(handler.hatchSplineEdge(2, points));
    EXPECT_EQ(points.back(), (Point<2>{1, 0}));
    EXPECT_FALSE(handler.hatchSplineEdge(3, points));
    EXPECT_THROW(handler.hatchSplineEdge(4, points), DWGException);
    EXPECT_THROW(handler.beginHatchLoop(-1), ZuvError);
}

TEST(DWGHandler, AsksOnceWhereAPictureLies) {
    Asked asked("0 IMAGE|8 a|11 0.5|12 0|22 0.5|13 10|23 20|340 F|70 8|280 1|71 1|14 0|24 0|14 10|24 5|",
                "0 SECTION|2 OBJECTS|0 IMAGEDEF|5 F|1 wall.png|0 ENDSEC|");
    // The second round must get the same answers without asking the target for the file name
    // again.
    for (int i = 0; i < 2; ++i) {
        DWGHandler::RasterImage image;
        asked.handler->rasterImage(image, asked.target);
        EXPECT_EQ(image.file, L"wall.png");
        // This spans the whole picture and not one pixel: 0.5 for each of 20 rows makes 10.
        EXPECT_EQ(image.v, (Vector<3>{0, 10, 0}));
        EXPECT_TRUE(image.transparent);
        EXPECT_EQ(image.clip, (std::vector<Point<2>>{{0, 0}, {10, 0}, {10, 5}, {0, 5}, {0, 5}}));
    }
    EXPECT_EQ(asked.target.calls, "imageFileName \"wall.png\"\n");
}

TEST(DWGHandler, TellsWhatBelongsToABlockReference) {
    // Two matrices, each three rows of four numbers: the first moves by 5 along x, the second
    // doubles everything.
    std::string matrices;
    for (const char* number : {"1", "0", "0", "5", "0", "1", "0", "0", "0", "0", "1", "0",  //
                               "2", "0", "0", "0", "0", "2", "0", "0", "0", "0", "2", "0"})
        matrices += std::string("40 ") + number + "|";
    // The clip hangs on the reference by a chain of handles: its dictionary A, ACAD_FILTER in B,
    // and SPATIAL in C.
    const Asked asked(
        "0 INSERT|5 20|8 a|102 {ACAD_XDICTIONARY|360 A|102 }|2 Room|66 1|"
        "0 ATTRIB|8 a|2 NAME|1 Kitchen|70 3|40 2|0 SEQEND|8 a|",
        "0 SECTION|2 BLOCKS|0 BLOCK|2 Room|10 7|0 ENDBLK|0 ENDSEC|0 SECTION|2 OBJECTS|"
        "0 DICTIONARY|5 A|3 ACAD_FILTER|360 B|0 DICTIONARY|5 B|3 SPATIAL|360 C|"
        "0 SPATIAL_FILTER|5 C|70 2|10 0|20 0|10 3|20 1|71 1|" +
            matrices + "0 ENDSEC|");
    DWGHandler& handler = *asked.handler;
    std::vector<Point<3>> corners;
    bool isRectangle = false;
    ASSERT_TRUE(handler.clipBoundary(corners, isRectangle));
    EXPECT_TRUE(isRectangle);
    // Two opposite corners in the file become four here. Moving comes before doubling, so x runs
    // from (0 + 5) * 2 = 10 to (3 + 5) * 2 = 16; the other way round it would start at 5.
    EXPECT_EQ(corners, (std::vector<Point<3>>{{10, 0, 0}, {16, 0, 0}, {16, 2, 0}, {10, 2, 0}}));

    DWGHandler::BlockContext room = handler.openBlockContext(handler.blockOf());
    ASSERT_TRUE(room);
    EXPECT_EQ(room.origin(), (Point<3>{7, 0, 0}));
    EXPECT_TRUE(handler.beginAttributes(room).any);
    DWGHandler::Attribute attribute;
    ASSERT_TRUE(handler.nextAttribute(room, attribute));
    EXPECT_EQ(attribute.tag, L"NAME");
    EXPECT_EQ(attribute.text, L"Kitchen");
    EXPECT_EQ(attribute.flags, 3);
    EXPECT_FALSE(handler.nextAttribute(room, attribute));
}

// Weights make a quarter of a circle exact.
TEST(SplineCurve, FollowsItsControlPoints) {
    // The cosine of half the arc's 90 degrees. Halfway the curve is then at (0.7071, 0.7071), at
    // distance 1; equal weights would put it at (0.75, 0.75), at distance 1.06.
    const double weight = std::numbers::sqrt2 / 2;
    // Three control points of degree 2 need six knots, and three equal ones at each end make the
    // curve start and end exactly on its outer points.
    const SplineCurve quarter(2, {0, 0, 0, 1, 1, 1}, {1, weight, 1}, {{1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
    for (const Point<3>& p : quarter.points(5)) EXPECT_NEAR(ToVector(p).length(), 1, 1e-12);
    EXPECT_EQ(quarter.points(5).back(), (Point<3>{0, 1, 0}));
}

TEST(SplineCurve, GoesThroughAllPointsWithoutACorner) {
    // The second and third places coincide, so the chord between them has no length, and both lie
    // at parameter 2.
    const std::vector<Point<3>> places{{0, 0, 0}, {2, 0, 0}, {2, 0, 0}, {2, 3, 1}, {0, 1, 5}};
    const SplineCurve curve = SplineCurve::through(places);
    double parameter = 0;
    for (std::size_t i = 1; i < places.size(); ++i) {
        parameter += places[i].distance(places[i - 1]);
        EXPECT_LT(curve.at(parameter).distance(places[i]), 1e-12);
        if (i + 1 == places.size()) break;
        // On a smooth curve two neighbouring steps differ by about the square of their length,
        // some 1e-10. At a corner they would differ by about 1e-5, far above the 1e-8 allowed.
        constexpr double little = 1e-5;
        const Vector<3> before = curve.at(parameter) - curve.at(parameter - little),
                        after = curve.at(parameter + little) - curve.at(parameter);
        EXPECT_LT((after - before).length(), 1e-3 * little);
    }
}
