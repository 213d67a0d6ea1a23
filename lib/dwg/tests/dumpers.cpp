/*
 * Checks which calls on a target the entities of a drawing lead to, by comparing the text that a
 * RecordingTarget collects. Calls and Dumped write a drawing, open it through a DWGHandler and let
 * that drive the target; other tests make an entity in memory and hand it to DumperOf or Dump,
 * with a target that has no drawing. The expected texts have the form that RecordingTarget::put
 * gives to values, so a change there has to be made here too.
 */
#include "dwg/dumpers/dumpers.h"

#include <gtest/gtest.h>

#include "dwg/database/classes.h"
#include "dwg/testing/dxflines.h"
#include "dwg/testing/recordingtarget.h"

using namespace Zuv;
using namespace Zuv::Testing;

namespace {

// What the target gets of a drawing.
std::string Calls(RecordingTarget& target, const std::string& entities, const std::string& before = "") {
    // Has to be set before the reading starts, as handler gives it out and the layout of Dumped
    // reads its block through it.
    target.drawing = DWGHandler::create(nullptr, false);
    std::wstring error;
    // The file is gone after this statement, so readDrawing works on what openDrawing has loaded.
    EXPECT_TRUE(target.drawing->openDrawing(WrittenFile(DxfDrawing(entities, before)).path, error));
    EXPECT_EQ(error, L"");
    EXPECT_TRUE(target.drawing->readDrawing(target));
    return target.calls;
}

// For its entities alone.
std::string Dumped(const std::string& entities, const std::string& before = "") {
    // Clears what the tables have written when the layout comes, then reads its block. The base
    // class only notes the layout, so without this override the entities would not show.
    struct : RecordingTarget {
        bool layout(const DWGHandler::BlockContext& block, const Layout&) override {
            calls.clear();
            return drawing->readBlock(*this, block);
        }
    } target;
    return Calls(target, entities, before);
}

// Whatever is passed as more has to end in a bar, since the next record follows right behind it.
std::string vertex(int flags, const char* x, const std::string& more = "") {
    return "0 VERTEX|8 a|70 " + std::to_string(flags) + "|10 " + x + "|20 0|30 0|" + more;
}

}  // namespace

TEST(Dumpers, HandOnTheirEntities) {
    // On this plane Y is the world's Z, so the arc's centre 1 2 arrives as (1 0 2).
    const std::string wall = "210 0|220 -1|230 0|";
    // Vertex flag 16 marks control points of a fitted curve, which are passed over, while vertices
    // with flag 8 are handed on. The mesh with 70 20 is smoothed, so it is announced with 73 and
    // 74, 5 by 6, not with 71 and 72. In the polyface mesh 192 is a place and 128 alone a face;
    // the face 5 6 0 8 counts among the two announced but is not handed on.
    const struct {
        // Empty calls mean that nothing may reach the target, as for a hidden line or a viewport
        // that is switched off. Some values are worked out: the wipeout's side is 0.5 a pixel
        // times 4 pixels, so (2 0 0); the light's direction is its target 4 less its position 1;
        // the section's box begins at -1 and is 3 + 1 = 4 high. The last two corners of a trace
        // change places, so that the four go round.
        std::string entity, calls;
    } cases[] = {
        {"0 LINE|8 a|10 1|11 2|", "line (1 0 0) (2 0 0)\n"},
        {"0 ARC|8 a|10 1|20 2|40 3|50 0|51 0|" + wall, "arc (1 0 2) 3 0 0\n"},
        {"0 CIRCLE|8 a|10 1|20 2|40 3|" + wall, "circle (1 0 2) 3 (0 -1 0)\n"},
        {"0 ELLIPSE|8 a|10 1|11 2|40 0.5|41 0|42 0|", "ellipse (1 0 0) (2 0 0) (0 0 1) 0.5 0 0\n"},
        {"0 POINT|8 a|10 1|50 0|", "point (1 0 0) 0\n"},
        {"0 LWPOLYLINE|8 a|70 1|10 0|20 0|10 4|20 1|",
         "lightweightPolyline 0 0 0 [(0 0) (4 1)] [] [] 1 (0 0 1)\n"},
        {"0 LWPOLYLINE|8 a|43 2|38 5|39 3|10 0|20 0|42 1|10 4|20 1|",
         "lightweightPolyline 2 5 3 [(0 0) (4 1)] [1 0] [2/2 2/2] 0 (0 0 1)\n"},
        {"0 POLYLINE|8 a|70 1|30 5|40 1|" + vertex(0, "0") + vertex(16, "7") + vertex(8, "2", "42 1|") +
             "0 SEQEND|",
         "polyline2d 1 0 1 5\npolyline2dVertex (0 0 0) 0 1 0\npolyline2dVertex (2 0 0) 1 1 0\nsequenceEnd\n"},
        {"0 POLYLINE|8 a|70 8|" + vertex(32, "0") + vertex(48, "7") + "0 SEQEND|",
         "polyline3d 0\npolyline3dVertex (0 0 0)\nsequenceEnd\n"},
        {"0 POLYLINE|8 a|70 20|71 2|72 3|73 5|74 6|75 6|" + vertex(80, "1") + vertex(72, "2") + "0 SEQEND|",
         "polygonMesh 5 6 0 0\nmeshVertex (2 0 0)\nsequenceEnd\n"},
        {"0 POLYLINE|8 a|70 64|" + vertex(192, "1") + vertex(128, "0", "71 5|72 -6|73 7|") +
             vertex(128, "0", "71 5|72 6|73 0|74 8|") + "0 SEQEND|",
         "polyfaceMesh 1 2\nmeshVertex (1 0 0)\npolyfaceFace [5 -6 7]\nsequenceEnd\n"},
        {"0 3DFACE|8 a|10 0|11 1|12 2|13 3|70 2|", "face [(0 0 0) (1 0 0) (2 0 0) (3 0 0)] [1 0 1 1]\n"},
        {"0 TRACE|8 a|10 0|11 1|12 2|13 3|", "solid [(0 0 0) (1 0 0) (3 0 0) (2 0 0)]\n"},
        {"0 INSERT|8 a|2 b|10 1|41 2|", "blockReference 1 1 0 0 (1 0 0) 0 2 1 1\n"},
        {"0 INSERT|8 a|2 b|70 3|44 10|", "blockReference 3 1 10 0 (0 0 0) 0 1 1 1\n"},
        {"0 TEXT|8 a|1 Hi|71 6|", "text (0 0 0) \"Hi\" 6 \"\" 0\n"},
        {"0 ATTDEF|8 a|2 T|3 What?|1 x|70 3|", "attributeDefinition \"T\" 3 \"What?\" \"x\" 0\n"},
        {"0 DIMENSION|8 a|70 1|", "dimension\n"},
        {"0 WIPEOUT|8 a|11 0.5|12 0|22 0.5|13 4|23 2|14 0|24 0|",
         "wipeout (0 0 0) (2 0 0) (0 1 0) [(0 0)]\n"},
        {"0 VIEWPORT|8 a|69 1|90 0|", "viewport 1 []\n"},
        {"0 VIEWPORT|8 a|69 1|90 131072|", ""},
        {"0 LIGHT|8 a|70 2|10 1|11 4|", "light 1 2 1 (3 0 0) 1\n"},
        {"0 SECTIONOBJECT|8 a|90 4|91 1|40 3|41 1|10 0|20 0|30 2|11 0|11 10|11 10|21 5|11 0|21 5|",
         "section (0 0 -1) [(10 0 0) (0 5 0) (0 0 4)] 0 0\n"},
        {"0 SECTIONOBJECT|8 a|90 4|91 0|", ""},
        {"0 RAY|8 a|", "otherEntity AcDbRay\n"},
        {"0 SPLINE|8 a|71 3|10 0|", "otherEntity AcDbSpline\n"},
        {"0 3DSOLID|8 a|", "otherEntity AcDb3dSolid\n"},
        {"0 LINE|8 a|60 1|", ""},
    };
    for (const auto& c : cases) EXPECT_EQ(Dumped(c.entity), c.calls) << c.entity;
}

TEST(Dumpers, PartsOfAnEntityStandBetweenTheirMarks) {
    // Group 347 holds the handle F, which leads to the material with 5 F and so to its name.
    const std::string calls = Dumped("0 SPLINE|8 a|347 F|71 1|10 0|20 0|30 0|10 8|20 0|30 0|",
                                     "0 SECTION|2 OBJECTS|0 MATERIAL|5 F|1 Oak|0 ENDSEC|");
    // The marks nest: the material is pushed first and popped last, with the decomposing inside
    // it.
    EXPECT_TRUE(calls.starts_with(
        "pushMaterial \"Oak\"\nsetDecomposing 1\npolyline3d 0\npolyline3dVertex (0 0 0)\n"));
    // Only both ends are compared, so the number of points between them is left open.
    EXPECT_TRUE(calls.ends_with("polyline3dVertex (8 0 0)\nsequenceEnd\nsetDecomposing 0\npopMaterial\n"));
}

// Meshes that are refused get no end, 2-D polylines do.
TEST(Dumpers, StopWhereTheTargetRefuses) {
    // The entities are made without values, so their numbers are zeros and their lists empty.
    const struct {
        const char* refused;
        std::unique_ptr<DbEntity> entity;
        const char* calls;
    } cases[] = {
        {"polyline2d", std::make_unique<Db2dPolyline>(), "polyline2d 0 0 0 0\nsequenceEnd\n"},
        {"polyline3d", std::make_unique<Db3dPolyline>(), "polyline3d 0\n"},
        {"polygonMesh", std::make_unique<DbPolygonMesh>(), "polygonMesh 0 0 0 0\n"},
        {"polyfaceMesh", std::make_unique<DbPolyFaceMesh>(), "polyfaceMesh 0 0\n"},
    };
    for (const auto& c : cases) {
        RecordingTarget target;
        target.refused = c.refused;
        // The refusal has to come back as the dumper's own answer, or its caller could not stop.
        EXPECT_FALSE(DumperOf(*c.entity)(*c.entity, target));
        EXPECT_EQ(target.calls, c.calls);
    }
}

TEST(Dumpers, DimensionsAreToldApartOnDemand) {
    DbAlignedDimension aligned;
    DbRadialDimension radial;
    radial.text = L"<> all around";
    const auto dumped = [](const DbDimension& dimension, bool separate) {
        RecordingTarget target;
        DumperOf(dimension, separate)(dimension, target);
        return target.calls;
    };
    // Unless the kinds are asked for, a dimension is handed on as a plain one, without its text.
    EXPECT_EQ(dumped(aligned, false), "dimension\n");
    EXPECT_EQ(dumped(aligned, true), "linearDimension 1 \"\"\n");
    EXPECT_EQ(dumped(radial, true), "radialDimension (0 0 0) (0 0 0) \"<> all around\"\n");
    // The sign <> stands for the measured value. A text without it replaces the measurement, so
    // this one goes out as a plain dimension even when kinds are asked for.
    aligned.text = L"about 3 m";
    EXPECT_EQ(dumped(aligned, true), "dimension\n");
}

TEST(Dumpers, AttributeDefinitionsComeBackAsTheTextThatTheTargetGives) {
    DbAttributeDefinition definition;
    RecordingTarget target;
    target.givenTag = L"ROOM";
    EXPECT_TRUE(Dump(definition, target));
    // A tag alone is not enough: with an empty text given back, no text follows.
    EXPECT_EQ(target.calls.find("text "), std::string::npos);
    target.givenText = L"Kitchen";
    EXPECT_TRUE(Dump(definition, target));
    // Here calls holds both runs, so only its end is compared. The last 1 is isReplacement.
    EXPECT_TRUE(target.calls.ends_with("text (0 0 0) \"Kitchen\" 0 \"ROOM\" 1\n"));
}

TEST(DWGHandler, GoesThroughTablesLayoutsAndEntities) {
    // In layer Walls 70 5 is 1 for frozen and 4 for locked, and the minus of 62 -3 means switched
    // off. Its linetype is written in capitals but is found all the same, and comes out in the
    // spelling of its own table.
    const std::string before =
        "0 SECTION|2 TABLES|0 LTYPE|2 Dashed|0 LAYER|2 Walls|70 5|62 -3|6 DASHED|347 F|0 LAYER|2 Defpoints|"
        "0 STYLE|2 Plain|1001 ACAD|1000 Arial|1071 34|0 STYLE|2 shapes.shx|70 1|"
        "0 VPORT|2 *active|40 4|41 0.5|0 VIEW|2 Front|70 0|0 ENDSEC|"
        "0 SECTION|2 OBJECTS|0 MATERIAL|5 F|1 Oak|0 ENDSEC|";
    // No table has the layer a; it is there because the entities name it. The style with 70 1 is a
    // shape file and is left out. The viewport is 4 high and 4 * 0.5 = 2 wide. The layout counts
    // one entity, as 67 1 puts the second line into paper space.
    const std::string tables =
        "beginDrawing\n"
        "layer \"Walls\" \"Dashed\" \"Oak\" -3 1 1 0 \"Color_3\"\n"
        "layer \"Defpoints\" \"\" \"\" 7 0 0 1 \"Color_7\"\n"
        "layer \"a\" \"\" \"\" 7 0 0 0 \"Color_7\"\n"
        "textStyle \"Plain\" \"Arial\" 34\n"
        "activeViewport 4 2\n"
        "namedView \"Front\" \"Model\"\n"
        "layout \"Model\" 1 1 1\n";
    const std::string entities = "0 LINE|8 a|11 4|0 LINE|8 a|67 1|11 9|";
    RecordingTarget model, all;
    EXPECT_EQ(Calls(model, entities, before), tables);
    // Only the paper's line is added, since this target's layout doesn't read the model's block.
    all.wantsPaper = true;
    EXPECT_EQ(Calls(all, entities, before), tables + "line (0 0 0) (9 0 0)\n");
}
