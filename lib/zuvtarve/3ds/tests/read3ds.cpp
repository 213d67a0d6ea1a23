/*
 * Reads 3D Studio files and looks at the finished model. Some files lie ready in Fixtures; for
 * others a test takes the records from Folded, changes what it is about, writes them with Saved
 * and reads them with Open. Saved overwrites the file of the same name in the temporary folder, so
 * the tests have to run one after another. Damage must either throw BadFile or cost no more than
 * the damaged part.
 */
#include "zuvtarve/3ds/read3ds.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <set>

#include "platform/image.h"
#include "platform/imagefile.h"
#include "zuvtarve/3ds/chunks.h"
#include "zuvtarve/errors.h"
#include "zuvtarve/imagetexture.h"
#include "zuvtarve/smoothmodelimp.h"

namespace fs = std::filesystem;

namespace Zuv {
namespace {

using Platform::operator""_code;

const fs::path Fixtures = TEST_DATA;

// The cast rests on NewSmoothModel making a SmoothModelImp. The handle from ReadModel3ds lives
// until the new one has taken the pointer, so the model isn't lost in between.
Handle<SmoothModelImp> Open(const fs::path& file, bool ignoreGroups = false, LeftOut* leftOut = nullptr) {
    SilentReporter reporter;
    return static_cast<SmoothModelImp*>(ReadModel3ds(file, reporter, ignoreGroups, leftOut).get());
}

fs::path Saved(const Studio::File& contents, const char* name = "model.3ds") {
    const fs::path path = fs::temp_directory_path() / name;
    // The stream is a temporary and closes at the end of the statement, so the file is complete
    // when the path is returned. Folders in name must exist already.
    std::ofstream(path, std::ios::binary) << Studio::Write(contents);
    return path;
}

bool HasVertex(const SmoothModelImp& model, const Point<3>& where) {
    return std::any_of(model.vertices().begin(), model.vertices().end(),
                       [&](const TriVertex& v) { return v.position.distance(where) < 1e-3; });
}

// A square in the xy plane, folded up along its diagonal, with its picture once over it.
Studio::File Folded(std::uint32_t smoothing, std::uint32_t otherSmoothing) {
    // The faces share the edge from (4, 0, 0) to (0, 4, 0), and the corner at (4, 4, 1) lies above
    // the first one's plane. Both are in the group tiles, so the material sheet, named after the
    // mesh, shows up only when groups are ignored.
    Studio::Mesh mesh;
    mesh.vertices = {{0, 0, 0}, {4, 0, 0}, {4, 4, 1}, {0, 4, 0}};
    mesh.textureVertices = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    mesh.triangles.faces = {{{0, 1, 3}}, {{1, 2, 3}}};
    mesh.triangles.smoothing = {smoothing, otherSmoothing};
    mesh.triangles.groups = {{"tiles", {0, 1}}};
    Studio::File file;
    file.scene.materials = {{"tiles", {.real = Studio::Colour::Real{1, 0.5, 0.25}}}};
    file.scene.objects = {{.name = "sheet", .mesh = mesh}};
    return file;
}

// Written by lib3ds. Turned, scaled, mirrored and hung on one another; lib3ds says where the corners come to
// lie.
TEST(Read3ds, PutsMeshesWhereTheirFramesKeysAndParentsSay) {
    const auto model = Open(Fixtures / "frames.3ds");
    for (const Point<3>& corner : {Point<3>{7.7765, 19.7225, 29.7785},
                                   {13.2370, 21.4054, 31.0294},
                                   {9.5489, 24.7981, 28.8349},
                                   {5.5718, 21.7697, 36.6486},
                                   {13.4381, 24.6200, 35.0127},
                                   {11.3679, 26.4751, 35.9671},
                                   {14.6728, 29.2048, 34.4417},
                                   {14.6863, 25.3666, 36.5851}})
        EXPECT_TRUE(HasVertex(*model, corner)) << corner.x;
    EXPECT_EQ(model->statistics().triangles, 8u) << "the hidden mesh stays out";

    EXPECT_EQ(model->units().factor, 2.5);
    EXPECT_EQ(model->units().unit, Inch);
    ASSERT_EQ(model->lights.size(), 1u);
    EXPECT_EQ(model->lights[0].kind, 0);
    EXPECT_EQ(model->lights[0].colour, (Rgb{0.25, 0.5, 1}));
    ASSERT_EQ(model->views.size(), 1u);
    EXPECT_EQ(model->views[0].name, L"front");
    EXPECT_EQ(model->views[0].eye, (Point<3>{0, -50, 2}));
    // The target itself, not the way to it from the eye.
    EXPECT_EQ(model->views[0].direction, (Vector<3>{0, 0, 2}));
    // Half of 48 degrees, which is what fieldOfView gives for 50 millimetres.
    EXPECT_NEAR(model->views[0].halfSize, std::tan(24 * M_PI / 180), 1e-6);

    // Faces in no group have the material named after their mesh, and what no face has isn't there.
    std::vector<std::wstring> names;
    for (const auto& [name, entry] : model->materials()) names.push_back(name);
    EXPECT_EQ(names, (std::vector<std::wstring>{L"beam", L"brick", L"post"}));
}

TEST(Read3ds, ReadsWhatAssimpWrites) {
    const auto cube = Open(Fixtures / "cube.3ds");
    EXPECT_EQ(cube->statistics().triangles, 12u);
    EXPECT_EQ(cube->extent(), (Extent<3>{{0, 0, 0}, {2, 2, 2}}));
    EXPECT_EQ(cube->materials().at(L"blue_2").material->colour, (Rgb{0, 0.25, 1}));
    // The middle of the cube lies behind each face, so all of them look outwards.
    for (const Triangle& triangle : cube->triangles()) EXPECT_LT(triangle.plane.distance({1, 1, 1}), 0);

    // Two pyramids with their tops at z = 2 and z = -3. One is turned, the other mirrored.
    const auto turned = Open(Fixtures / "turned.3ds");
    EXPECT_EQ(turned->extent(), (Extent<3>{{10, 0, -3}, {13, 6, 2}}));
    for (const Triangle& triangle : turned->triangles()) {
        // A point just inside the pyramid that the triangle belongs to; the one with its top at z
        // = -3 needs a negative z. Without the swap of corners in MeshSurface::addFace the
        // mirrored one would look inwards.
        const bool first = triangle.corners[0]->position.y >= 5;
        EXPECT_LT(triangle.plane.distance(first ? Point<3>{10.1, 5.1, 0.1} : Point<3>{10.1, 0.1, -0.1}), 0);
    }
}

TEST(Read3ds, LightRunsOnBetweenFacesOfTheSameSmoothingGroups) {
    // Equal bits aren't enough: in the third case both faces have none, and such faces are flat.
    const struct {
        std::uint32_t a, b;
        bool smooth;
    } cases[] = {{1, 1, true}, {1, 2, false}, {0, 0, false}, {0, 1, false}};
    for (const auto& c : cases) {
        const auto model = Open(Saved(Folded(c.a, c.b)));
        ASSERT_EQ(model->triangles().size(), 2u);
        const bool smooth = std::ranges::any_of(model->triangles()[0].normals, [](auto* n) { return n; });
        EXPECT_EQ(smooth, c.smooth) << c.a << " and " << c.b;
    }
}

// Thousands of thin triangles meet in one point, and nothing is left of them.
TEST(Read3ds, DenseDetailTakesFewStepsThatTheUserCanEnd) {
    struct Counting final : Reporter {
        bool progress(int, int, double fraction) override {
            // A fraction of 1 comes from the checkpoint given to addTo, since the file has one
            // mesh and the loops over its vertices and faces stay below 1. Returning true ends the
            // reading; a stopAt of -1 is not reached.
            building += fraction == 1;  // all faces are read
            return building == stopAt;
        }
        int building = 0, stopAt = -1;
    } reporter;
    Studio::File file = Folded(0, 0);
    Studio::Mesh& mesh = *file.scene.objects[0].mesh;
    // Adds 15000 vertices, few enough for 16-bit corners. The first two of each triangle are
    // 0.00001 apart, a tenth of a unit at the surface's scale of 10000, so they count as one place
    // and the triangle has no area left.
    for (int i = 0; i < 5000; ++i) {
        const auto first = static_cast<std::uint16_t>(mesh.vertices.size());
        const float place = static_cast<float>(i) * 0.01f;
        mesh.vertices.insert(mesh.vertices.end(), {{9, 9, 9}, {9.00001f, 9, 9}, {place, 20, 30}});
        mesh.triangles.faces.push_back(
            {{first, static_cast<std::uint16_t>(first + 1), static_cast<std::uint16_t>(first + 2)}});
    }
    mesh.textureVertices.clear();
    const fs::path path = Saved(file);
    const Handle<SmoothModel> model = ReadModel3ds(path, reporter, false);
    EXPECT_EQ(model->statistics().triangles, 2u);
    // Several chances to stop, yet far fewer than there are triangles.
    EXPECT_GT(reporter.building, 3);
    EXPECT_LT(reporter.building, 100);
    // The count runs on from the first reading, so the second one ends at its second checkpoint.
    reporter.stopAt = reporter.building + 2;
    EXPECT_THROW(ReadModel3ds(path, reporter, false), Reporter::Abandoned);
}

TEST(Read3ds, FindsPicturesThatWereNamedOnAnotherComputerOrNamesThem) {
    const fs::path folder = fs::temp_directory_path() / "download";
    // Red is in the lowest byte, alpha in the highest.
    const std::uint32_t texels[] = {0xFF0000FF, 0xFF00FF00, 0xFFFF0000,
                                    0xFFFFFFFF};  // red, green; blue, white
    const auto image = Platform::Image::over(texels, {.width = 2, .height = 2}, [] {});
    for (const char* place :
         {"source/Maps/Roof.png", "source/Floor.png", "Textures/Door.png", "boat/Sail.png"}) {
        fs::create_directories((folder / place).parent_path());
        ASSERT_EQ(Platform::ImageExporter("PNGf"_code, folder / place).write(image), Platform::NoError);
    }

    // The model lies in download/source. Pictures turn up beside it, in its Maps folder and in
    // Textures next to its own folder, whatever the case, the slashes or the folders of another
    // computer. Nothing leads to boat, so the sail is missing, listed without its folders. An
    // empty name asks for no picture, and Maps is a folder.
    const struct {
        const char* name;
        std::set<std::wstring> missing;
    } cases[] = {{"Maps/Roof.png", {}},
                 {"MAPS\\ROOF.PNG", {}},
                 {"C:\\work\\floor.png", {}},
                 {"C:\\work\\roof.png", {}},
                 {"door.png", {}},
                 {"C:\\work\\sail.png", {L"sail.png"}},
                 {"", {}},
                 {"Maps", {L"Maps"}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Studio::File file = Folded(0, 0);
        file.scene.materials[0].texture = {c.name};
        LeftOut leftOut;
        const auto model = Open(Saved(file, "download/source/sheet.3ds"), false, &leftOut);
        EXPECT_EQ(leftOut.pictures, c.missing);
        const auto& material = *model->materials().at(L"tiles").material;
        // The empty name is not missing and yet gives no texture, so its first character has to be
        // asked as well.
        const bool isFound = *c.name && c.missing.empty();
        ASSERT_EQ(bool(material.texture), isFound);
        if (!isFound) continue;
        // The picture's first row is its upper one: the far edge of the sheet.
        const Triangle& triangle = model->triangles()[0];
        // Each texel covers 2 by 2 units of the sheet: (1, 3) is in the upper left one, (1, 1) in
        // the lower left and (3, 0.5) in the lower right.
        EXPECT_EQ(triangle.texture->texelAt({1, 3, 0}), texels[0]);
        EXPECT_EQ(triangle.texture->texelAt({1, 1, 0}), texels[2]);
        EXPECT_EQ(triangle.texture->texelAt({3, 0.5, 0}), texels[3]);
    }
}

TEST(Read3ds, NoticesThatItsPicturesWereEdited) {
    const std::uint32_t texels[] = {0xFF0000FF, 0xFF00FF00};
    const auto write = [&](int width) {
        const auto image = Platform::Image::over(texels, {.width = width, .height = 1}, [] {});
        Platform::ImageExporter("PNGf"_code, fs::temp_directory_path() / "tiles.png").write(image);
    };
    write(1);
    Studio::File file = Folded(0, 0);
    file.scene.materials[0].texture = {"tiles.png"};
    const auto model = Open(Saved(file));
    EXPECT_FALSE(HasOutdatedPictures(*model));
    write(2);
    EXPECT_TRUE(HasOutdatedPictures(*model));
}

TEST(Read3ds, MeshesCanKeepTheirOwnMaterial) {
    const auto model = Open(Saved(Folded(0, 0)), true);
    // tiles isn't there either, as readMesh passes over a group before it registers the group's
    // material.
    EXPECT_EQ(model->materials().size(), 1u);
    EXPECT_TRUE(model->materials().contains(L"sheet"));
}

TEST(Read3ds, NamesAreUtf8OrLatin) {
    Studio::File file = Folded(0, 0);
    // 0xFC is ü in Latin-1 but can't begin a character in UTF-8. The escape ends before the r,
    // which is no hex digit.
    file.scene.materials[0].name = file.scene.objects[0].mesh->triangles.groups[0].material = "T\xFCr";
    EXPECT_TRUE(Open(Saved(file))->materials().contains(L"Tür"));
    file.scene.materials[0].name = file.scene.objects[0].mesh->triangles.groups[0].material = "Tür";
    EXPECT_TRUE(Open(Saved(file))->materials().contains(L"Tür"));
}

// ---- Damaged files

TEST(Read3ds, AFileThatIsCutOffGivesNoModel) {
    const std::string whole = Studio::Write(Folded(1, 1));
    const fs::path path = fs::temp_directory_path() / "cut.3ds";
    // Begins with an empty file and stops short of the whole one, which can be read.
    for (std::size_t size = 0; size < whole.size(); size += 7) {
        std::ofstream(path, std::ios::binary) << whole.substr(0, size);
        EXPECT_THROW(Open(path), BadFile) << size;
    }
    EXPECT_THROW(Open(fs::temp_directory_path() / "missing.3ds"), BadFile);
    EXPECT_THROW(Open(fs::temp_directory_path()), BadFile);
}

TEST(Read3ds, IndicesOutOfRangeNameTheMesh) {
    Studio::File file = Folded(0, 0);
    // With two faces, 2 is the first index that is too large; so is 4 below, with four vertices.
    file.scene.objects[0].mesh->triangles.groups[0].faces[1] = 2;
    EXPECT_THROW(Open(Saved(file)), BadFile);
    file = Folded(0, 0);
    file.scene.objects[0].mesh->triangles.faces[1].corners[0] = 4;
    try {
        Open(Saved(file));
        FAIL();
    } catch (const BadFile& error) {
        EXPECT_NE(std::wstring(error.wideWhat()).find(L"in mesh sheet"), std::wstring::npos);
    }
}

TEST(Read3ds, MeshesOfOneNameStandEachInItsPlace) {
    Studio::File file = Folded(0, 0);
    Studio::Object other = file.scene.objects[0];
    // Makes the meshes differ in one corner, whose height then tells which of them a node took: 1
    // for the first, 9 for the second.
    other.mesh->vertices[2].z = 9;
    file.scene.objects.push_back(other);
    file.keyFrames.emplace();
    for (const float x : {0.f, 10.f, 20.f})  // the last mesh twice
        file.keyFrames->nodes.push_back(
            {.header = {.object = "sheet", .parent = Studio::NodeHeader::NoParent},
             .position = {Studio::Triple{x, 0, 0}}});
    const auto model = Open(Saved(file));
    EXPECT_EQ(model->statistics().triangles, 6u);
    for (const Point<3>& corner : {Point<3>{4, 4, 1}, {14, 4, 9}, {24, 4, 9}})
        EXPECT_TRUE(HasVertex(*model, corner)) << corner.x;
}

TEST(Read3ds, ParentsInACircleAndFlatFramesDoNoHarm) {
    Studio::File file = Folded(0, 0);
    // Axes without volume can't be inverted, so ToOwnAxes changes nothing and the origin (5, 5, 5)
    // has no effect either.
    file.scene.objects[0].mesh->frame = Studio::Frame{{0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {5, 5, 5}};
    file.keyFrames.emplace();
    // The nodes hang on one another in a ring, and each moves by 1. Node 0, the one with the mesh,
    // gets all three moves, which takes the sheet from 0 to 4 in x to 3 to 7.
    for (std::uint16_t i = 0; i < 3; ++i)
        file.keyFrames->nodes.push_back({.header = {.object = i ? "$$$DUMMY" : "sheet",
                                                    .parent = static_cast<std::uint16_t>((i + 1) % 3)},
                                         .position = {Studio::Triple{1, 0, 0}}});
    const auto model = Open(Saved(file));
    EXPECT_EQ(model->extent(), (Extent<3>{{3, 0, 0}, {7, 4, 1}}));
}

TEST(Read3ds, ASenselessVertexCostsItsTrianglesOnly) {
    Studio::File file = Folded(0, 0);
    // Vertex 2 belongs to the second face alone, so the first one stays.
    file.scene.objects[0].mesh->vertices[2].x = NAN;
    EXPECT_EQ(Open(Saved(file))->statistics().triangles, 1u);
}

TEST(Read3ds, ViewsAndUnitsCanAlwaysBeCountedWith) {
    Studio::File file = Folded(0, 0);
    file.scene.masterScale = 0;
    // 0, -3 and NAN fall back to the default lens and its 48 degrees. 1 would give 2400 degrees
    // and is held at 170, where tan(85°) = 11.43 is just below the limit of 12 at the end.
    for (const float lens : {0.f, -3.f, 1.f, NAN})
        file.scene.objects.push_back({.name = "camera", .camera = Studio::Camera{.lens = lens}});
    file.scene.objects.push_back({.name = "lost", .camera = Studio::Camera{.target = {INFINITY, 0, 0}}});
    file.scene.objects.push_back(
        {.name = "plan", .camera = Studio::Camera{.position = {9, 9, 30}, .target = {9.00001f, 9, 0}}});
    const auto model = Open(Saved(file));
    EXPECT_EQ(model->units().factor, 1);
    // The four lenses and plan; lost has its target at infinity and is dropped.
    ASSERT_EQ(model->views.size(), 5u);
    EXPECT_EQ(model->views.back().direction, (Vector<3>{9, 9, 0}));  // no bearing by chance
    for (const NamedView& view : model->views)
        EXPECT_TRUE(view.halfSize > 0 && view.halfSize < 12) << view.halfSize;
}

TEST(Read3ds, StopsWhenAsked) {
    struct Impatient final : Reporter {
        // With a single mesh, 0.5 is what readMesh reports before the first face, so the reading
        // ends between vertices and faces.
        bool progress(int, int, double fraction) override { return fraction >= 0.5; }
    };
    Impatient reporter;
    EXPECT_THROW(ReadModel3ds(Fixtures / "cube.3ds", reporter), Reporter::Abandoned);
}

}  // namespace
}  // namespace Zuv
