/*
 * Runs whole drawings through ReadModelDwg and looks at the model that comes out: triangles,
 * extents, materials, lights and views. A test puts its entities and sections together as short
 * text, where a bar ends each group; this becomes a drawing file that is read like any other.
 * Further tests cut files short, damage entities, nest blocks in themselves and place huge grids,
 * to see that reading ends in a known error or goes on without the bad part. Triangle counts and
 * extents are worked out by hand, so a change in how surfaces are divided shows up here.
 */
#include "dwg/readmodeldwg.h"

#include <gtest/gtest.h>

#include "dwg/testing/dxflines.h"
#include "zuvtarve/errors.h"
#include "zuvtarve/modelfiles.h"
#include "zuvtarve/smoothmodelimp.h"

using namespace Zuv;
using namespace Zuv::Testing;

namespace {

// The written file is a temporary that lives until ReadModelDwg has returned. The 30 degrees
// matter for the expected counts: a full circle gets 360 / 30 = 12 chords unless something asks
// for more.
Handle<SmoothModel> Read(const std::string& text) {
    SilentReporter reporter;
    return ReadModelDwg(WrittenFile(text).path, reporter, Angle::fromDegrees(30), true, false);
}

// A flat square of 2 by 2 at height 0, as the corner groups of a 3DFACE. It makes two triangles.
const std::string Square = "10 0|20 0|30 0|11 2|21 0|31 0|12 2|22 2|32 0|13 0|23 2|33 0|";
// Blocks for the INSERT cases. Chair has its base at x = 1, so its square reaches from -1 to 1
// around the place of insertion. Its face lies on layer 0, which lets it take the layer of the
// reference. The bulge of Apse, 0.41421356, is the tangent of a quarter of 90 degrees, so that
// wall bends through a quarter circle.
const std::string Block = "0 SECTION|2 BLOCKS|0 BLOCK|2 Chair|70 0|10 1|20 0|30 0|0 3DFACE|8 0|" + Square +
                          "0 ENDBLK|0 BLOCK|2 Post|0 CIRCLE|8 0|40 1|39 3|0 ENDBLK|"
                          "0 BLOCK|2 Bay|0 ARC|8 0|40 1|39 3|50 0|51 90|0 ENDBLK|"
                          "0 BLOCK|2 Apse|0 LWPOLYLINE|8 0|90 2|70 0|43 0.2|39 3|10 0|20 0|42 0.41421356|"
                          "10 1|20 1|0 ENDBLK|0 ENDSEC|";

// Splits "x y z" at its first and last blank, so exactly two blanks must stand in it. "4 3 0"
// becomes 10 4, 20 3 and 30 0. Whatever is in more follows the coordinates, such as the corner
// numbers of a polyface.
std::string vertex(const std::string& flags, const std::string& at, const std::string& more = "") {
    const auto space = at.find(' '), last = at.rfind(' ');
    return "0 VERTEX|8 Mesh|70 " + flags + "|10 " + at.substr(0, space) + "|20 " +
           at.substr(space + 1, last - space - 1) + "|30 " + at.substr(last + 1) + "|" + more;
}

}  // namespace

// Solids with walls, floor and roof follow simple sums. A straight wall with a width is a box of
// 12 triangles, a wall that tapers to nothing is a wedge of 8, and a bent wall of n chords has 8n
// + 4. A round column of n sides has 2n triangles around it and n - 2 at each end.
TEST(ReadModelDwg, EntitiesGiveTheirSurfaces) {
    const std::string corners = vertex("64", "0 0 0") + vertex("64", "4 0 0") + vertex("64", "4 3 0");
    // Some cases in numbers. The stretched post has 76 triangles, so 20 sides and not the usual
    // 12, because its radius grows to 4 one way; the quarter circle stretched alike has 5 chords,
    // a quarter of those. An ellipse of 54 triangles has 56 corners, whether it is 4 or 4000 long.
    // The yard has three walls of 12, since its repeated last point adds none. The mirrored chair
    // is doubled to 4 along y and then turned, so it reaches from x = 10 - 4 = 6 to 10.
    const struct {
        const char* what;
        std::string entities;
        std::size_t triangles;
        Extent<3> extent;
    } cases[] = {
        {"face", "0 3DFACE|8 a|" + Square, 2, {{0, 0, 0}, {2, 2, 0}}},
        {"solid, whose corners cross over",
         "0 SOLID|8 a|10 0|20 0|11 2|21 0|12 0|22 2|13 2|23 2|",
         2,
         {{0, 0, 0}, {2, 2, 0}}},
        {"thick line", "0 LINE|8 a|39 3|10 0|20 0|11 2|21 0|", 2, {{0, 0, 0}, {2, 0, 3}}},
        {"thick line that was drawn on a wall",
         "0 LINE|8 a|39 3|10 0|20 0|11 2|21 0|210 0|220 -1|230 0|",
         2,
         {{0, -3, 0}, {2, 0, 0}}},
        {"thick line of an old drawing",
         "0 LINE|8 a|38 5|39 3|10 0|20 0|11 2|21 0|",
         2,
         {{0, 0, 5}, {2, 0, 8}}},
        {"closed polyline",
         "0 LWPOLYLINE|8 a|90 3|70 1|38 5|10 0|20 0|10 2|20 0|10 2|20 1|",
         1,
         {{0, 0, 5}, {2, 1, 5}}},
        {"room, which has no floor or roof",
         "0 LWPOLYLINE|8 a|90 4|70 1|39 3|10 0|20 0|10 2|20 0|10 2|20 1|10 0|20 1|",
         8,
         {{0, 0, 0}, {2, 1, 3}}},
        {"wall that tapers off towards the north-east",
         "0 LWPOLYLINE|8 a|90 2|70 0|39 3|10 0|20 0|40 2.828427|41 0|10 10|20 10|",
         8,
         {{-1, -1, 0}, {10, 10, 3}}},
        {"wall of a certain width",
         "0 LWPOLYLINE|8 a|90 2|70 0|43 0.5|39 3|10 0|20 0|10 4|20 0|",
         12,
         {{0, -0.25, 0}, {4, 0.25, 3}}},
        {"two walls that meet in a corner",
         "0 LWPOLYLINE|8 a|90 3|70 0|43 2|39 3|10 0|20 0|10 10|20 0|10 10|20 10|",
         24,
         {{0, -1, 0}, {11, 10, 3}}},
        {"walls around a yard, whose first point is also the last",
         "0 LWPOLYLINE|8 a|90 4|70 1|43 2|39 3|10 0|20 0|10 30|20 30|10 30|20 -30|10 0|20 0|",
         36,
         {{-1.41421, -32.41421, 0}, {31, 32.41421, 3}}},
        {"polyface mesh",
         "0 POLYLINE|8 a|70 64|" + corners + vertex("128", "0 0 0", "71 1|72 -2|73 3|") + "0 SEQEND|8 a|",
         1,
         {{0, 0, 0}, {4, 3, 0}}},
        {"polygon mesh",
         "0 POLYLINE|8 a|70 16|71 2|72 2|" + vertex("64", "0 0 0") + vertex("64", "1 0 0") +
             vertex("64", "0 1 0") + vertex("64", "1 1 2") + "0 SEQEND|8 a|",
         2,
         {{0, 0, 0}, {1, 1, 2}}},
        {"mesh",
         "0 MESH|8 a|92 4|10 0|20 0|30 0|10 1|20 0|30 0|10 1|20 1|30 0|10 0|20 0|30 1|93 8|90 3|90 0|90 1|90 "
         "2|"
         "90 3|90 0|90 1|90 3|94 1|90 0|90 1|",
         2,
         {{0, 0, 0}, {1, 1, 1}}},
        {"ellipse",
         "0 ELLIPSE|8 a|10 5|20 5|30 1|11 0|21 4|31 0|40 0.5|41 0|42 6.283185307179586|",
         54,
         {{3, 1, 1}, {7, 9, 1}}},
        {"ellipse of a drawing in millimetres",
         "0 ELLIPSE|8 a|10 0|20 0|30 1|11 0|21 4000|31 0|40 0.5|41 0|42 6.283185307179586|",
         54,
         {{-2000, -4000, 1}, {2000, 4000, 1}}},
        {"ellipse whose short axis was turned around",
         "0 ELLIPSE|8 a|10 5|20 5|30 1|11 0|21 4|31 0|40 -0.5|41 0|42 6.283185307179586|",
         54,
         {{3, 1, 1}, {7, 9, 1}}},
        {"post in a stretched block", "0 INSERT|8 a|2 Post|10 10|20 0|41 4|", 76, {{6, -1, 0}, {14, 1, 3}}},
        {"quarter of a circle in a stretched block", "0 INSERT|8 a|2 Bay|41 4|", 10, {{0, 0, 0}, {4, 1, 3}}},
        {"round wall in a stretched block", "0 INSERT|8 a|2 Apse|41 4|", 28, {{0, -0.1, 0}, {4.4, 1, 3}}},
        {"block about its base, turned and mirrored",
         "0 INSERT|8 a|2 CHAIR|10 10|20 0|41 -1|42 2|50 90|",
         2,
         {{6, -1, 0}, {10, 1, 0}}},
        {"blocks on a grid",
         "0 INSERT|8 a|2 Chair|10 1|20 0|70 3|71 2|44 10|45 20|",
         12,
         {{0, 0, 0}, {22, 22, 0}}},
        {"thin line", "0 LINE|8 a|10 0|20 0|11 2|21 0|0 3DFACE|8 a|" + Square, 2, {{0, 0, 0}, {2, 2, 0}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const auto model = Read(DxfDrawing(c.entities, Block));
        EXPECT_EQ(model->statistics().triangles, c.triangles);
        const Extent<3> extent = model->extent();
        // The expected corners are rounded to five decimals, as in 1.41421 for the mitre of a
        // right angle, so they can't be compared exactly.
        EXPECT_LT(extent.min.distance(c.extent.min), 1e-3)
            << extent.min.x << " " << extent.min.y << " " << extent.min.z;
        EXPECT_LT(extent.max.distance(c.extent.max), 1e-3)
            << extent.max.x << " " << extent.max.y << " " << extent.max.z;
    }
}

TEST(ReadModelDwg, ColumnsStaySolidHoweverFewTheirSides) {
    // An angle of 180 degrees asks for only two chords. The column must still reach 1 in all four
    // directions, which a triangle can't do.
    const WrittenFile drawing(DxfDrawing("0 CIRCLE|8 a|40 1|39 3|"));
    SilentReporter reporter;
    const auto model = ReadModelDwg(drawing.path, reporter, Angle::fromDegrees(180), true, false);
    EXPECT_LT(model->extent().min.distance({-1, -1, 0}), 1e-3);
    EXPECT_LT(model->extent().max.distance({1, 1, 3}), 1e-3);
}

// The same room, written by another program.
TEST(ReadModelDwg, TextAndBinaryFilesOfAllReleasesSayTheSame) {
    // One is text and two are binary, from two releases, so the same count, extent and material
    // name must come out of different encodings.
    for (const char* name : {"r12.dxf", "r12-binary.dxf", "r2000-binary.dxf"}) {
        SCOPED_TRACE(name);
        SilentReporter reporter;
        const auto model = ReadModelDwg(std::filesystem::path(TEST_DATA) / name, reporter,
                                        Angle::fromDegrees(30), true, false);
        EXPECT_EQ(model->statistics().triangles, 522u);
        EXPECT_LT(model->extent().max.distance({10.15, 8.15, 3}), 1e-6);
        // The letter beyond ASCII shows that names are decoded and not just copied byte by byte.
        EXPECT_TRUE(model->materials().contains(L"B\u00F6x"));
    }
}

TEST(ReadModelDwg, TakesFilesThatAreNotQuiteByTheBook) {
    const std::string face = "0 3DFACE|8 Walls|" + Square;
    std::string ofOldMac = DxfDrawing(face);
    // Without the line feeds only carriage returns are left to end the lines.
    std::erase(ofOldMac, '\n');
    // The block record names a layout, 22, that no object has. The second case puts the layer
    // after the marker of the face's own data, where it usually comes before. In the third the
    // header holds values that are not numbers, though no surface depends on them.
    const struct {
        const char* what;
        std::string text;
    } cases[] = {
        {"a layout that isn't there",
         DxfDrawing(face, "0 SECTION|2 TABLES|0 BLOCK_RECORD|5 1F|2 *Model_Space|340 22|0 ENDSEC|")},
        {"the layer stands among the values of the face",
         DxfDrawing("0 3DFACE|100 AcDbEntity|100 AcDbFace|8 Walls|" + Square)},
        {"an extent that was never computed",
         DxfDrawing(face, "0 SECTION|2 HEADER|9 $EXTMIN|10 nan|20 nan|30 nan|0 ENDSEC|")},
        {"lines of old Macs", ofOldMac},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        SilentReporter reporter;
        LeftOut missing;
        const auto model = ReadModelDwg(WrittenFile(c.text).path, reporter, {}, true, false, &missing);
        EXPECT_EQ(model->statistics().triangles, 2u);
        EXPECT_TRUE(model->materials().contains(L"Walls"));
        // These oddities have to be accepted as they are, without being counted as damage.
        EXPECT_EQ(missing.damaged, 0);
    }
}

TEST(ReadModelDwg, LayersAreMaterialsAndHideWhatLiesOnThem) {
    // A negative colour turns a layer off, and bit 1 of its 70 freezes it. Either way its entities
    // are left out.
    const std::string layers =
        "0 SECTION|2 TABLES|0 TABLE|2 LAYER|0 LAYER|2 Off|70 0|62 -3|0 LAYER|2 Frozen|70 1|62 3|"
        "0 LAYER|2 Walls|70 0|62 3|0 ENDTAB|0 ENDSEC|";
    // Four triangles remain: the face on walls, and the chair on Seats, whose own face is on layer
    // 0. Layer names are compared without regard to case, and a material takes the spelling of the
    // layer table, so walls gives Walls. Seats isn't in the table and is drawn all the same.
    const auto model =
        Read(DxfDrawing("0 3DFACE|8 Off|" + Square + "0 3DFACE|8 FROZEN|" + Square + "0 3DFACE|8 walls|" +
                            Square + "0 INSERT|8 Seats|2 Chair|10 9|20 9|0 INSERT|8 off|2 Chair|10 9|",
                        layers + Block));
    EXPECT_EQ(model->statistics().triangles, 4u);
    std::vector<std::wstring> names;
    for (const auto& [name, entry] : model->materials()) names.push_back(name);
    EXPECT_EQ(names, (std::vector<std::wstring>{L"Seats", L"Walls"}));
}

TEST(ReadModelDwg, MaterialsOfEntitiesComeBeforeThoseOfLayers) {
    // Handle A is a material of layer Tiled, and B one that entities name themselves. C, D and E
    // carry the special names ByBlock, Global and ByLayer, which mostly send the search on to
    // somewhere else.
    const std::string before =
        "0 SECTION|2 TABLES|0 LAYER|2 Plain|0 LAYER|2 Tiled|347 A|0 LAYER|2 Other|347 D|0 ENDSEC|"
        "0 SECTION|2 OBJECTS|0 MATERIAL|5 A|1 Tiles|0 MATERIAL|5 B|1 Oak|0 MATERIAL|5 C|1 ByBlock|"
        "0 MATERIAL|5 D|1 Global|0 MATERIAL|5 E|1 ByLayer|0 ENDSEC|"
        "0 SECTION|2 BLOCKS|0 BLOCK|2 Seat|0 3DFACE|8 0|347 C|" +
        Square + "0 ENDBLK|0 ENDSEC|";
    // ByLayer on a face of Tiled leads to Tiles, and Global on layer Other to the layer's own
    // name. ByBlock means the reference's material inside a block, Oak or Tiles here, but outside
    // one there is nothing to look up and the name itself remains.
    const struct {
        const char* entity;
        std::wstring material;
    } cases[] = {
        {"0 3DFACE|8 Plain|", L"Plain"},         {"0 3DFACE|8 Tiled|347 E|", L"Tiles"},
        {"0 3DFACE|8 Other|", L"Other"},         {"0 3DFACE|8 Tiled|347 B|", L"Oak"},
        {"0 3DFACE|8 Tiled|347 C|", L"ByBlock"}, {"0 INSERT|8 Tiled|2 Seat|347 B|", L"Oak"},
        {"0 INSERT|8 Tiled|2 Seat|", L"Tiles"},
    };
    for (const auto& c : cases) {
        // Faces need corners to give a surface. References get theirs from the block Seat.
        const bool isFace = std::string(c.entity).starts_with("0 3DFACE");
        const auto model = Read(DxfDrawing(c.entity + (isFace ? Square : ""), before));
        ASSERT_EQ(model->materials().size(), 1u) << c.entity;
        EXPECT_EQ(model->materials().begin()->first, c.material) << c.entity;
    }
}

// At noon of a summer's day in London, and a lamp that shines straight down.
TEST(ReadModelDwg, BringsTheSunAndDistantLights) {
    // The sun is found through handle F of the active viewport. Its colour 16711680 is 0xFF0000,
    // pure red, which goes before the colour number 63, and its time of 43200000 milliseconds is
    // noon.
    const std::string before =
        "0 SECTION|2 HEADER|9 $LATITUDE|40 51.5|9 $LONGITUDE|40 0|9 $TIMEZONE|70 0|0 ENDSEC|"
        "0 SECTION|2 TABLES|0 VPORT|2 *Active|40 1|361 F|0 ENDSEC|"
        "0 SECTION|2 OBJECTS|0 SUN|5 F|290 1|63 7|421 16711680|40 0.5|291 0|91 2460482|92 43200000|292 0|0 "
        "ENDSEC|";
    const auto model =
        Read(DxfDrawing("0 LIGHT|8 a|70 1|290 0|10 0|20 0|30 9|11 0|21 0|31 0|"
                        "0 LIGHT|8 a|70 2|0 3DFACE|8 a|" +
                            Square,
                        before));
    // The sun comes first. Of the two LIGHT entities only the one of type 1, a distant light, is
    // brought along.
    ASSERT_EQ(model->lights.size(), 2u);
    const ModelLight &sun = model->lights[0], &lamp = model->lights[1];
    // The angles tell where the light goes and not where it comes from, so a sun 61.9 degrees high
    // has a negative elevation. An azimuth near the half turn may come out as 180 or -180, hence
    // the absolute value.
    EXPECT_NEAR(std::abs(sun.azimuth.degrees()), 180, 2);
    EXPECT_NEAR(sun.elevation.degrees(), -61.9, 0.2);
    EXPECT_EQ(sun.colour.red, 1);
    EXPECT_EQ(sun.colour.blue, 0);
    EXPECT_EQ(sun.intensity, 0.5);
    EXPECT_FALSE(sun.castsShadows);
    EXPECT_NEAR(lamp.elevation.degrees(), -90, 1e-9);
    // Light that falls straight down has no azimuth of its own, so a fixed 0 is expected.
    EXPECT_EQ(lamp.azimuth.degrees(), 0);
    EXPECT_FALSE(lamp.on);

    // Some times of day are given in seconds. Taken as milliseconds, 43200 would be less than a
    // minute after midnight and the sun would be below the horizon.
    std::string inSeconds = before;
    inSeconds.replace(inSeconds.find("43200000"), 8, "43200");
    const auto same = Read(DxfDrawing("0 3DFACE|8 a|" + Square, inSeconds));
    EXPECT_DOUBLE_EQ(same->lights.at(0).elevation.degrees(), sun.elevation.degrees());
}

TEST(ReadModelDwg, KeepsTheViewsOfTheModel) {
    // Five views, of which three are kept: Sheet has bit 1 set in its 70 and belongs to the paper,
    // and Flat has no height.
    const std::string views =
        "0 SECTION|2 TABLES|0 VPORT|2 *Active|12 3|22 4|16 0|26 0|36 1|40 40|41 0.75|42 50|71 0|"
        "0 VIEW|2 Street|70 0|40 3|41 4|10 0|20 0|11 1|21 -5|31 2|12 1|22 1|32 1|42 50|71 1|"
        "0 VIEW|2 Sheet|70 1|40 3|41 4|0 VIEW|2 Flat|70 0|40 0|41 4|"
        "0 VIEW|2 Twisted|40 3|41 4|10 8|20 0|50 90|0 ENDSEC|";
    const auto model = Read(DxfDrawing("0 3DFACE|8 a|" + Square, views));
    ASSERT_EQ(model->views.size(), 3u);
    const NamedView &active = model->views[0], &street = model->views[1];
    EXPECT_TRUE(active.parallel);
    // Half the diagonal of what is seen: 40 high and 40 * 0.75 = 30 wide gives 50 / 2.
    EXPECT_DOUBLE_EQ(active.halfSize, 25);
    EXPECT_LT(active.eye.distance({3, 4, 1}), 1e-7);
    EXPECT_EQ(active.eye.x, active.direction.x);  // no bearing by chance
    EXPECT_EQ(street.name, L"Street");
    EXPECT_FALSE(street.parallel);
    // With perspective this is no length in the drawing: half the diagonal of 3 by 4 would be 2.5.
    EXPECT_DOUBLE_EQ(street.halfSize, 0.4206476488041321);
    // The eye is the point looked at plus the way from there to the viewer: (1, 1, 1) + (1, -5,
    // 2). The member direction holds the first of these, the point looked at.
    EXPECT_EQ(street.eye, (Point<3>{2, -4, 3}));
    EXPECT_EQ(street.direction, (Vector<3>{1, 1, 1}));
    // The view's centre, (8, 0), is given in turned axes. Undoing the twist of 90 degrees puts it
    // at (0, -8).
    EXPECT_LT(model->views[2].eye.distance({0, -8, 1}), 1e-9);
}

TEST(ReadModelDwg, DamagedFilesEndInErrorsAndDamagedEntitiesAreSkipped) {
    const std::string sound = DxfDrawing("0 3DFACE|8 a|" + Square, Block);
    // A drawing cut at any of these lengths, the empty file among them, must not pass for a
    // smaller one.
    for (std::size_t length = 0; length + 8 < sound.size(); length += 7)
        EXPECT_THROW(Read(sound.substr(0, length)), BadFile) << length;
    for (const char* other : {"AC1015 and more", "AutoCAD Binary DXF\r\n\x1A", "Dear Sir,\nhow are you?"})
        EXPECT_THROW(Read(other), BadFile) << other;
    SilentReporter reporter;
    EXPECT_THROW(ReadModelDwg("/nowhere/a.dxf", reporter, {}, true, false), BadFile);

    // Each damaged entity stands before a sound face, whose two triangles must survive. Among the
    // traps are numbers that are not numbers or far out of range, 65536 * 65536, which is 0 in 32
    // bits, and -2147483648, which has no positive counterpart in an int. At least two are asked
    // for, since a damaged entity may still leave some surface.
    for (const std::string damaged :
         {"0 3DFACE|8 a|10 nan|20 0|", "0 3DFACE|8 a|10 1e300|20 0|11 5|21 5|12 7|22 0|",
          "0 INSERT|8 a|2 Missing|", "0 POLYLINE|8 a|70 16|71 65536|72 65536|0 SEQEND|",
          "0 ARC|8 a|39 1|40 1|50 -1e300|51 7|",
          "0 POLYLINE|8 a|70 64|0 VERTEX|70 128|71 -2147483648|72 1|73 9|0 SEQEND|",
          "0 LINE|8 a|39 1e300|11 4|"})
        EXPECT_GE(Read(DxfDrawing(damaged + "0 3DFACE|8 a|" + Square))->statistics().triangles, 2u)
            << damaged;
    for (const char* all : {"0 3DSOLID|8 a|", "0 OTHER_WALL|8 a|"})
        EXPECT_THROW(Read(DxfDrawing(all)), BadFile) << all << " rather than an empty model";
    LeftOut missing;
    const std::string hidden = "0 SECTION|2 TABLES|0 LAYER|2 off|62 -3|0 ENDSEC|";
    const std::string some =
        "0 3DSOLID|8 off|0 3DSOLID|8 a|0 BODY|8 a|0 3DFACE|8 a|10 nan|0 3DFACE|8 a|" + Square;
    ReadModelDwg(WrittenFile(DxfDrawing(some, hidden)).path, reporter, {}, true, false, &missing);
    // The solid on the layer that is off doesn't count, as nobody would have seen it. That leaves
    // the 3DSOLID and the BODY on layer a.
    EXPECT_EQ(missing.solids, 2);
    EXPECT_EQ(missing.damaged, 1);
    EXPECT_EQ(missing.ofOtherPrograms, 0);
}

TEST(ReadModelDwg, CountsWhatOnlyOtherProgramsCanDraw) {
    // Two are expected: the proxy and the wall on layer a. The other wall is on a layer that is
    // off and the door is invisible by its 60 1. Text, rays and underlays have no surface to miss,
    // so they don't count either.
    const std::string objects =
        "0 ACAD_PROXY_ENTITY|8 a|0 OTHER_WALL|8 a|0 OTHER_WALL|8 off|0 OTHER_DOOR|8 a|60 1|"
        "0 TEXT|8 a|1 b|0 RAY|8 a|0 PDFUNDERLAY|8 a|0 3DFACE|8 a|" +
        Square;
    SilentReporter reporter;
    LeftOut missing;
    ReadModelDwg(WrittenFile(DxfDrawing(objects, "0 SECTION|2 TABLES|0 LAYER|2 off|62 -3|0 ENDSEC|")).path,
                 reporter, {}, true, false, &missing);
    EXPECT_EQ(missing.ofOtherPrograms, 2);
    EXPECT_EQ(missing.solids + missing.damaged, 0);
}

// Some programs count their blocks, layers and materials each from the same number.
TEST(ReadModelDwg, ObjectsWithTheSameHandleAreToldApart) {
    // The third and fourth corners are the same, so each block is a single triangle, as wide as it
    // is told.
    const auto block = [](const std::string& name, const std::string& width) {
        return "0 BLOCK|2 " + name + "|70 0|10 0|20 0|0 3DFACE|8 0|10 0|20 0|11 " + width +
               "|21 0|12 0|22 1|13 0|23 1|0 ENDBLK|";
    };
    const std::string before =
        "0 SECTION|2 TABLES|0 LAYER|5 21|2 Walls|347 21|0 BLOCK_RECORD|5 21|2 Wide|0 BLOCK_RECORD|5 21|2 "
        "Narrow|"
        "0 ENDSEC|0 SECTION|2 BLOCKS|" +
        block("Wide", "8") + block("Narrow", "1") +
        "0 ENDSEC|0 SECTION|2 OBJECTS|0 MATERIAL|5 21|1 Brick|0 ENDSEC|";
    const auto model =
        Read(DxfDrawing("0 INSERT|8 Walls|2 Narrow|10 20|20 0|0 INSERT|8 Walls|2 Wide|10 0|20 0|", before));
    // Narrow reaches from 20 to 21. If its handle led to Wide instead, the extent would end at 28.
    EXPECT_EQ(model->extent(), (Extent<3>{{0, 0, 0}, {21, 1, 0}}));
    EXPECT_EQ(model->statistics().triangles, 2u);
    EXPECT_TRUE(model->materials().contains(L"Brick"));
}

// Dialogs don't offer such drawings, but who drops one learns what to do.
TEST(ReadModelDwg, DrawingsOfTheOtherFormatSayHowToGoOn) {
    // The first six characters tell the release; AC1024 stands for 2010. The rest is no drawing,
    // so the refusal must come before anything else is read.
    const WrittenFile written("AC1024 and more");
    std::filesystem::path file = written.path;
    file.replace_extension("DWG");
    std::filesystem::copy_file(written.path, file, std::filesystem::copy_options::overwrite_existing);
    // ReadModelFile only reaches drawings through the reader installed here, so this must come
    // before the call.
    InstallDrawingReader(ReadModelDwg);
    // The name alone says it may be a model, in capitals too, yet it isn't offered as one that can
    // be read.
    EXPECT_FALSE(IsModelFile(file));
    EXPECT_TRUE(IsNamedAsModel(file));
    SilentReporter reporter;
    try {
        ReadModelFile(file, {}, reporter);
        // Without this line the test would pass if nothing were thrown.
        ADD_FAILURE() << "it was read";
    } catch (const BadFile& error) {
        // Finding the text at position 0, with the search held to that position, means that the
        // message starts with it; the path that follows differs from one machine to the next.
        EXPECT_EQ(
            std::wstring(error.wideWhat()).rfind(L"Unreadable DWG 2010 drawing (save it as DXF) in /", 0),
            0u);
    }
    // WrittenFile knows nothing of the renamed copy, so it has to be removed by hand.
    std::filesystem::remove(file);
}

TEST(ReadModelDwg, BlocksThatHoldThemselvesCanBeEnded) {
    // Returning true asks for the reading to stop, which comes out of ReadModelDwg as Abandoned
    // and not as BadFile.
    struct Impatient final : Reporter {
        int calls = 0;
        bool progress(int, int, double) override { return ++calls > 100; }
    } reporter;
    // The block holds itself twice, so the work doubles at each level. Even with a limit on depth
    // that is long enough for somebody to want to stop it.
    const std::string self = "0 INSERT|8 a|2 Chair|";
    const WrittenFile file(
        DxfDrawing(self, "0 SECTION|2 BLOCKS|0 BLOCK|2 Chair|" + self + self + "0 ENDBLK|0 ENDSEC|"));
    EXPECT_THROW(ReadModelDwg(file.path, reporter, {}, true, false), Reporter::Abandoned);
}

// Nobody has the time or the memory for them. Grids of what has no surface need neither.
TEST(ReadModelDwg, GridsThatAreTooLargeAreRefusedAtOnce) {
    const std::string face = "0 3DFACE|8 a|" + Square, line = "0 LINE|8 a|10 0|20 0|11 2|21 0|";
    // A square grid of side * side references, 10 apart both ways.
    const auto grid = [](const char* block, int side) {
        const std::string count = std::to_string(side);
        return "0 INSERT|8 a|2 " + std::string(block) + "|70 " + count + "|71 " + count + "|44 10|45 10|";
    };
    // 32767 squared is over a thousand million cells. Two nested grids of 500 are harmless one by
    // one, but multiply to 62.5 thousand million. Grids of 5 in 5 are small enough and give 625
    // squares of two triangles. In the last case the inner grid holds only thin lines, so just the
    // 25 faces beside it count.
    const struct {
        std::string inner, outer, placed;
        std::size_t triangles;  // 0 when it is refused
    } cases[] = {
        {face, "", grid("Inner", 32767), 0},
        {face, grid("Inner", 500), grid("Outer", 500), 0},
        {face, grid("Inner", 5), grid("Outer", 5), 5 * 5 * 5 * 5 * 2},
        {line, grid("Inner", 50) + face, grid("Outer", 5), 5 * 5 * 2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.placed);
        struct Counter final : Reporter {
            int calls = 0;
            // Counts the calls and never asks to stop, so the reader has to give up by itself.
            bool progress(int, int, double) override { return ++calls, false; }
        } reporter;
        const WrittenFile file(DxfDrawing(c.placed, "0 SECTION|2 BLOCKS|0 BLOCK|2 Inner|" + c.inner +
                                                        "0 ENDBLK|0 BLOCK|2 Outer|" + c.outer +
                                                        "0 ENDBLK|0 ENDSEC|"));
        if (c.triangles > 0) {
            EXPECT_EQ(ReadModelDwg(file.path, reporter, {}, true, false)->statistics().triangles,
                      c.triangles);
            continue;
        }
        EXPECT_THROW(ReadModelDwg(file.path, reporter, {}, true, false), BadFile);
        // Few calls mean that the refusal came early and not after long drawing.
        EXPECT_LT(reporter.calls, 20);
    }
}
