/*
 * Checks what exportFaces writes by reading it back: as plain records through Exported, where
 * names, groups and smoothing bits matter, or through ReadModel3ds, where the way out and in again
 * has to keep shape and place. The models are put together from single triangles. Exports that
 * succeed go to the one file Written, so the tests have to run one after another.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <iterator>

#include "zuvtarve/3ds/chunks.h"
#include "zuvtarve/3ds/read3ds.h"
#include "zuvtarve/errors.h"
#include "zuvtarve/smoothmodelimp.h"

namespace fs = std::filesystem;

namespace Zuv {
namespace {

const fs::path Written = fs::temp_directory_path() / "exported.3ds";

std::vector<const Material*> All(const Model& model) {
    std::vector<const Material*> all;
    for (const auto& [name, entry] : model.materials()) all.push_back(entry.material);
    return all;
}

// Goes on after a failed export, since ASSERT_TRUE works only in functions that return nothing.
Studio::File Exported(const Model& model) {
    EXPECT_TRUE(model.exportFaces(All(model), Written));
    std::ifstream in(Written, std::ios::binary);
    return Studio::Read(std::string(std::istreambuf_iterator<char>(in), {}));
}

void AddTriangle(SmoothModel& model, const std::wstring& material, double x = 0) {
    model.addTriangle({Point<3>{x, 0, 0}, {x + 1, 0, 0}, {x, 1, 0}}, {}, material);
}

// A wavy sheet of size² squares whose normals run on from triangle to triangle.
void AddSheet(SmoothModel& model, int size, double z) {
    const auto at = [&](int x, int y) { return Point<3>{double(x), double(y), z + std::sin(x * 0.1)}; };
    // At right angles to the sheet, whose height rises by 0.1 * cos(x * 0.1) for each unit of x.
    // It depends on x alone, so triangles that meet in a corner have the same normal there and no
    // crease arises.
    const auto up = [](int x) { return Vector<3>{-0.1 * std::cos(x * 0.1), 0, 1}; };
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const Vector<3> left = up(x), right = up(x + 1);
            model.addTriangle({at(x, y), at(x + 1, y), at(x + 1, y + 1)}, {&left, &right, &right}, L"sheet");
            model.addTriangle({at(x, y), at(x + 1, y + 1), at(x, y + 1)}, {&left, &right, &left}, L"sheet");
        }
}

TEST(ExportFaces, WritesNothingWithoutTriangles) {
    const auto model = NewSmoothModel();
    AddTriangle(*model, L"a");
    const Material& unused = model->findOrAddMaterial(L"unused");
    // An earlier test may have left its export there.
    fs::remove(Written);
    EXPECT_FALSE(model->exportFaces({}, Written));
    EXPECT_FALSE(model->exportFaces(std::vector{&unused}, Written));
    EXPECT_FALSE(fs::exists(Written));
}

TEST(ExportFaces, MaterialNamesAreShortUniqueAndWholeCharacters) {
    const auto model = NewSmoothModel();
    // Names are cut to 16 bytes of UTF-8. The first two would then be equal, so the second gets a
    // number. The third has 17 bytes, as ü takes two. In the fourth the cut would fall inside the
    // ü, which goes as a whole.
    for (const wchar_t* name :
         {L"a name of twenty ch1", L"a name of twenty ch2", L"fünfzehn Zeichen", L"aaaaaaaaaaaaaaaü"})
        AddTriangle(*model, name);
    model->setUnits({3, Foot});
    const Studio::File file = Exported(*model);
    // Inches to the unit: 3 feet are 36.
    EXPECT_EQ(file.scene.masterScale, 36.f);
    std::vector<std::string> names;
    for (const auto& material : file.scene.materials) names.push_back(material.name);
    EXPECT_EQ(names, (std::vector<std::string>{"a name of twenty", "a name of  1", "fünfzehn Zeiche",
                                               "aaaaaaaaaaaaaaa"}));
    ASSERT_EQ(file.scene.objects.size(), 1u);
    const Studio::FaceList& triangles = file.scene.objects[0].mesh->triangles;
    // 4 + 2 + 1, so all three edges are visible.
    EXPECT_EQ(triangles.faces[0].visibleEdges, 7);
    EXPECT_EQ(triangles.groups.size(), 4u);
    EXPECT_TRUE(triangles.smoothing.empty());
}

TEST(ExportFaces, LargeModelsBecomeSeveralMeshes) {
    const auto model = NewSmoothModel();
    // The triangles don't touch, which makes 210000 vertices. A corner's 16 bits can tell 65536
    // apart, so at least four meshes are needed.
    for (int i = 0; i < 70000; ++i) AddTriangle(*model, L"a", i * 2);
    const Studio::File file = Exported(*model);
    std::size_t faces = 0;
    for (std::size_t i = 0; i < file.scene.objects.size(); ++i) {
        const Studio::Object& object = file.scene.objects[i];
        EXPECT_EQ(object.name, "mesh " + std::to_string(i + 1));
        EXPECT_TRUE(object.mesh->triangles.smoothing.empty());
        faces += object.mesh->triangles.faces.size();
    }
    EXPECT_EQ(faces, 70000u);
    SilentReporter reporter;
    const auto again = ReadModel3ds(Written, reporter);
    EXPECT_EQ(again->statistics().triangles, 70000u);
    // Whole numbers up to 139999 fit a float exactly, so the extents can be compared for equality.
    // The exported model has to be finished before it is asked for its own.
    EXPECT_EQ(again->extent(), [&] {
        model->finishModel();
        return model->extent();
    }());
}

// Forty sheets, each smooth in itself: more than there are bits for in one mesh.
TEST(ExportFaces, EverySmoothSurfaceKeepsItsOwnSmoothing) {
    const auto model = NewSmoothModel();
    // The 1960 different vertices would fit into one mesh; it is the 32 smoothing bits that make
    // two of it.
    for (int i = 0; i < 40; ++i) AddSheet(*model, 6, i * 10);
    const Studio::File file = Exported(*model);
    ASSERT_EQ(file.scene.objects.size(), 2u);
    for (const Studio::Object& object : file.scene.objects) {
        const Studio::Mesh& mesh = *object.mesh;
        std::map<int, std::set<std::uint32_t>> bitsOfSheet;
        for (std::size_t i = 0; i < mesh.triangles.faces.size(); ++i) {
            const double z = mesh.vertices[mesh.triangles.faces[i].corners[0]].z;
            // Sheet 3 lies between 30 and 30.56, so dividing by 10 and rounding gives 3 for all
            // its corners.
            bitsOfSheet[static_cast<int>(std::lround(z / 10))].insert(mesh.triangles.smoothing.at(i));
        }
        // Begins anew for each mesh, because the next one may use the same bits again.
        std::set<std::uint32_t> all;
        for (const auto& [sheet, bits] : bitsOfSheet) {
            EXPECT_EQ(bits.size(), 1u) << "a crease in sheet " << sheet;
            EXPECT_TRUE(all.insert(*bits.begin()).second) << "sheets share a bit";
        }
    }
}

// Site plans have the coordinates of the land survey, which leave the format's numbers no digits for details.
TEST(ExportFaces, ModelsFarFromTheOriginKeepTheirShapeAndPlace) {
    const struct {
        ModelUnits units;
        double perMetre;
    } cases[] = {{{1, Metre}, 1},
                 {{1, Millimetre}, 1000},
                 {{10, Centimetre}, 10},
                 {{1, Foot}, 1 / 0.3048},
                 {{1, Inch}, 1 / 0.0254}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.perMetre);
        const auto model = NewSmoothModel();
        model->setUnits(c.units);
        // In metres, a float near 5.4 million moves in steps of 0.5, while the triangles below are
        // 0.01 wide.
        const Point<3> site = ToPoint(Vector<3>{3456789.12, 5412345.67, 89.5} * c.perMetre);
        const auto at = [&](double x, double y) { return site + Vector<3>{x, y, x} * c.perMetre; };
        for (int i = 0; i < 22000; ++i)  // several meshes
            model->addTriangle({at(0, i * 1e-3), at(0.01, i * 1e-3), at(0, i * 1e-3 + 0.01)}, {}, L"a");
        model->finishModel();
        ASSERT_TRUE(model->exportFaces(All(*model), Written));
        SilentReporter reporter;
        const auto again = ReadModel3ds(Written, reporter);
        // Holds because the reader turns the float in the file, about 39.370079 for a metre, back
        // into the exact length.
        EXPECT_DOUBLE_EQ(again->units().factor * MillimetresPerUnit(again->units().unit), 1000 / c.perMetre);
        // In the model's units, so that the limit is a tenth of a real millimetre in each case.
        const double millimetre = c.perMetre / 1000;
        EXPECT_LT(again->extent().min.distance(model->extent().min), 0.1 * millimetre);
        EXPECT_LT(again->extent().max.distance(model->extent().max), 0.1 * millimetre);
    }
}

TEST(ExportFaces, AMissingFolderIsAnError) {
    const auto model = NewSmoothModel();
    AddTriangle(*model, L"a");
    // Unlike an export without triangles, which returns false.
    EXPECT_THROW(model->exportFaces(All(*model), "/nowhere/at/all.3ds"), BadFile);
}

}  // namespace
}  // namespace Zuv
