/*
 * Checks how solids, regions and splines are broken up into simpler entities, and what models come
 * out of whole files with solids. Some tests fill an entity in memory and pass it to Explode; the
 * others go through ReadModelDwg. Plate supplies a solid's text with one record left open, so that
 * the same face can be tried on a flat and on a round surface.
 */
#include <gtest/gtest.h>

#include "dwg/exploding/explode.h"
#include "dwg/readmodeldwg.h"
#include "dwg/testing/dxflines.h"
#include "zuvtarve/smoothmodelimp.h"

using namespace Zuv;

namespace {

// A square plate, 4 wide, with a hole of radius 1: the fourth record says what kind of surface it is.
std::string Plate(const std::string& surface) {
    // After three header lines the records count from 0, and $ refers to them by number, with $-1
    // for none, so a record put in between would shift the references behind it. The outer loop
    // goes (0 0), (8 0), (0 8), its last coedge against the direction of its edge; the hole has
    // radius 1 around (2 2). The transform doubles everything, then moves it by 10 along X.
    return "400 0 1 0\n16 Somebody's CAD 2\n1 9.9999999999999995e-007 1e-010\n"
           "body $-1 $1 $-1 $19 #\n"
           "lump $-1 $-1 $2 $0 #\n"
           "shell $-1 $-1 $-1 $4 $-1 $1 #\n" +
           surface +
           " #\n"
           "face $-1 $-1 $5 $2 $-1 $3 forward double out #\n"
           "loop $-1 $6 $10 $4 #\n"  // the hole comes first
           "loop $-1 $-1 $7 $4 #\n"
           "coedge $-1 $8 $9 $-1 $20 0 $6 0 $-1 #\n"
           "coedge $-1 $9 $7 $-1 $21 0 $6 0 $-1 #\n"
           "coedge $-1 $7 $8 $-1 $22 1 $6 0 $-1 #\n"
           "coedge $-1 $10 $10 $-1 $11 1 $5 0 $-1 #\n"
           "edge $-1 $12 $12 $10 $13 0 #\n"
           "vertex $-1 $11 $14 #\n"
           "ellipse-curve $-1 2 2 0 0 0 1 1 0 0 1 I I #\n"
           "point $-1 3 2 0 #\n"
           "point $-1 0 0 0 #\n"
           "point $-1 8 0 0 #\n"
           "point $-1 0 8 0 #\n"
           "straight-curve $-1 0 0 0 1 0 0 I I #\n"
           "transform $-1 1 0 0 0 1 0 0 0 1 10 0 0 2 no_rotate no_reflect no_shear #\n"
           "edge $-1 $23 $24 $7 $18 0 #\n"
           "edge $-1 $24 $25 $8 $18 0 #\n"
           "edge $-1 $23 $25 $9 $18 0 #\n"
           "vertex $-1 $20 $15 #\n"
           "vertex $-1 $20 $16 #\n"
           "vertex $-1 $21 $17 #\n"
           "End-of-ACIS-data\n";
}

}  // namespace

TEST(Explode, CutsFlatFacesWithHolesIntoTriangles) {
    const std::string exact = Plate("plane-surface $-1 0 0 0 0 0 1 1 0 0 0 I I I I");
    std::string tolerant = exact;
    // Makes tedge-edge, a tolerant edge, of each edge. A changed line no longer matches, which
    // ends the loop, and the newline in the pattern spares the coedges.
    for (std::size_t at; (at = tolerant.find("\nedge ")) != tolerant.npos;) tolerant.insert(at + 1, "tedge-");
    for (const std::string& text : {exact, tolerant}) {
        DbRegion region;
        // The parts have to take over the layer of the entity that they come from.
        region.layer = 7;
        region.text = text;
        const auto parts = Explode(region);
        ASSERT_EQ(parts.size(), 1u);
        EXPECT_EQ(parts[0]->layer, 7u);
        const auto& mesh = dynamic_cast<const DbPolyFaceMesh&>(*parts[0]);
        // The sum shows whether the hole is really open: filled, the plate would have 128 instead
        // of about 115.4.
        double area = 0;
        for (const DbPolyFaceMesh::Face& face : mesh.faces) {
            // Faces count vertices from 1 and mark hidden edges with a minus, so -3 is
            // vertices[2].
            const auto corner = [&](int i) {
                return mesh.vertices.at(std::size_t(std::abs(face[std::size_t(i)]) - 1));
            };
            const double twice = (corner(1) - corner(0)).cross(corner(2) - corner(0)).z;
            // Positive means counterclockwise seen from above, so no triangle is turned over and
            // no areas cancel out.
            EXPECT_GT(twice, 0);
            area += twice / 2;
        }
        EXPECT_NEAR(area, 4 * (32 - 3.14), 0.1);  // all twice as large, with a hole of chords
        // The hole's loop comes first, so its start (3 2 0) is the first vertex: doubled and moved
        // by 10 it is (16 4 0).
        EXPECT_LT(mesh.vertices[0].distance({16, 4, 0}), 1e-9);
    }
}

TEST(Explode, LeavesOutWhatIsRoundOrMakesNoSense) {
    DbRegion region;
    const std::string flat = "plane-surface $-1 0 0 0 0 0 1 1 0 0 0 I I I I";
    region.text = Plate("cone-surface $-1 0 0 0 0 0 1 1 0 0 1 I I 0 1 1 forward I I I I");
    EXPECT_TRUE(Explode(region).empty());
    const std::string whole = Plate(flat);
    // Text that is cut off anywhere may give any result, but must not crash or throw.
    for (std::size_t length = 0; length < whole.size(); length += 11) {
        region.text = whole.substr(0, length);
        Explode(region);
    }
    region.text.clear();
    EXPECT_TRUE(Explode(region).empty());
    // Begins like a binary solid but has no records to read.
    region.binary = "ASM BinaryFile8 and more";
    EXPECT_TRUE(Explode(region).empty());
}

TEST(Explode, ClosedSplinesEndWhereTheyBegin) {
    DbSpline spline;
    spline.closed = true;
    spline.fitPoints = {{0, 0, 0}, {4, 1, 0}, {2, 5, 0}};
    const auto parts = Explode(spline);
    const auto& line = dynamic_cast<const Db3dPolyline&>(*parts.at(0));
    // Compared without tolerance, so the last point has to be exactly the first.
    EXPECT_EQ(line.vertices.front().position, line.vertices.back().position);
}

// Since 2013 solids are binary, and stand in a section of their own.
TEST(Explode, SolidsOfAllReleasesAreTheSame) {
    for (const char* name : {"solid-text.dxf", "solid-binary.dxf"}) {
        SilentReporter reporter;
        LeftOut missing;
        const auto model =
            ReadModelDwg(std::filesystem::path(TEST_DATA) / name, reporter, {}, true, false, &missing);
        // Two triangles for each of the six sides of a box, which the extent gives as 2 by 3 by 4.
        EXPECT_EQ(model->statistics().triangles, 12u) << name;
        EXPECT_LT(model->extent().min.distance({0, -1.5, -2}), 1e-4);
        EXPECT_LT(model->extent().max.distance({2, 1.5, 2}), 1e-4);
        EXPECT_EQ(missing.solids, 0);
    }
}

TEST(Explode, SurfacesAreSolidsWithoutAnInside) {
    std::ifstream file(std::filesystem::path(TEST_DATA) / "solid-text.dxf");
    std::string text(std::istreambuf_iterator<char>(file), {});
    // Renames just the first 3DSOLID and leaves its data alone, so the same triangles are
    // expected. If the file had none, replace would throw std::out_of_range.
    text.replace(text.find("3DSOLID"), 7, "PLANESURFACE");
    SilentReporter reporter;
    const auto model = ReadModelDwg(Testing::WrittenFile(text).path, reporter, {}, true, false);
    EXPECT_EQ(model->statistics().triangles, 12u);
}
