/*
 * Runs the SketchUp reader over documents made by hand and checks the model that comes out. The
 * fixture owns an Application; a test fills its document, calls read and looks at triangles,
 * materials, views or lights. Each read builds a new model from the same document, so a test can
 * change something and read again. The last test does without the fixture and asks for the library
 * that the reader uses by default.
 */
#include "zuvtarve/sketchup/readskp.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "madeup.h"
#include "zuvtarve/errors.h"
#include "zuvtarve/smoothmodelimp.h"

namespace Zuv {
namespace {

using namespace MadeUp;

constexpr std::uint32_t Red = 0xFF0000FF, Blue = 0xFFFF0000;  // texels
// The sixteen numbers are the images of the x, y and z axes and then of the origin, four for each,
// so the shift is in the last four.
constexpr SkpTransform MovedBy(double x, double y, double z) {
    return {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, y, z, 1};
}

class ReadSkp : public testing::Test {
protected:
    // The cast gives access to triangles(), which the Model interface lacks. With the default of 0
    // no light runs on between faces.
    Handle<SmoothModelImp> read(double smoothing = 0) {
        SilentReporter reporter;
        const SkpOptions options{Angle::fromDegrees(smoothing)};
        const auto model = ReadModelSkp("house.skp", L"House", options, reporter, application);
        return static_cast<SmoothModelImp*>(model.get());
    }

    // Must stay before document, which is initialised from it.
    Handle<Application> application = MakeHandle<Application>();
    // Refers to the first document only: once application->document is replaced, this may no
    // longer be used.
    Document& document = *application->document;
};

// Names come in the order of the model's own table, not in that of the document.
std::vector<std::wstring> MaterialNames(const Model& model) {
    std::vector<std::wstring> names;
    for (const auto& [name, entry] : model.materials()) names.push_back(name);
    return names;
}

TEST_F(ReadSkp, PutsNestedThingsInPlaceWithTheMaterialsTheyInherit) {
    auto& outer = document.add<Group>();
    outer.transform = MovedBy(10, 0, 0);
    outer.material = MakeHandle<MadeUp::Material>(L"*2", 0x0000FF);
    auto inner = MakeHandle<Instance>();
    // x goes to (0, 2, 0), y to (-2, 0, 0) and the origin to (0, 5, 0). So the corner (1, 1, 0)
    // lands at (-2, 7, 0), and the group's shift by 10 takes it to (8, 7, 0); (0, 0, 0) ends at
    // (10, 5, 0).
    inner->transform =
        SkpTransform{0, 2, 0, 0, -2, 0, 0, 0, 0, 0, 2, 0, 0, 5, 0, 1};  // turned, and twice as large
    inner->definition->entities->items = {MakeHandle<Square>()};
    outer.entities->items = {inner};

    const auto model = read();
    EXPECT_EQ(model->triangles().size(), 2u);
    const Extent<3> extent = model->extent();
    EXPECT_LT(extent.min.distance({8, 5, 0}), 1e-5);
    EXPECT_LT(extent.max.distance({10, 7, 0}), 1e-5);
    // The square and the instance have no material, so that of the group holds. The star in its
    // name gives way to the name of the model.
    EXPECT_EQ(MaterialNames(*model), std::vector<std::wstring>{L"House2"});
    EXPECT_EQ(model->triangles()[0].face->material->colour, (Rgb{1, 0, 0}));
    EXPECT_EQ(model->units().unit, Inch);
}

TEST_F(ReadSkp, LeavesOutWhatIsHidden) {
    document.add<Square>().visible = false;
    // No layer at all counts as hidden too.
    document.add<Square>().layer = {};
    auto hidden = MakeHandle<Layer>();
    hidden->visible = false;
    document.add<Square>().layer = hidden;
    auto& instance = document.add<Instance>();
    instance.definition->entities->items = {MakeHandle<Square>()};
    // The instance itself stays visible; its hidden definition is enough.
    instance.definition->visible = false;
    EXPECT_EQ(read()->triangles().size(), 0u);
}

TEST_F(ReadSkp, TexturesLieOnFacesAndImages) {
    const auto tiles =
        MakeHandle<MadeUp::Material>(L"tiles", 0, MakeHandle<Texture>(L"C:\\maps.old\\tiles.png"));
    document.add<Square>(tiles);
    // Only the back has a material here, and it still has to give the texture.
    document.add<Square>(Handle<ISkpMaterial>(), tiles).mesh->points[0].z = 5;
    document.add<Picture>(L"/photos/tree.png", 640, 480);
    const auto model = read();
    EXPECT_EQ(MaterialNames(*model), (std::vector<std::wstring>{L"* tree.png", L"tiles"}));

    ASSERT_EQ(model->triangles().size(), 8u);
    for (const Triangle& triangle : model->triangles()) {
        ASSERT_TRUE(triangle.texture);
        if (triangle.face->material->name == L"tiles") {
            // The texture lies once over the unit square, so 0.9 is in its upper half, which is
            // red.
            EXPECT_EQ(triangle.texture->texelAt({0.9, 0.9, 0}), Red);
        }
    }
    const Triangle& picture = model->triangles()[6];
    // The picture is 480 high with its middle at 240: y = 400 is in the red half, y = 100 in the
    // blue one.
    EXPECT_EQ(picture.texture->texelAt({320, 400, 0}), Red);
    EXPECT_EQ(picture.texture->texelAt({320, 100, 0}), Blue);

    // Each was written once, and nothing is left of it.
    ASSERT_EQ(application->writer->written.size(), 2u);
    // The file is named after the writer's handle for a textured material. Two faces use that
    // material, yet it appears once.
    EXPECT_EQ(application->writer->written[0].filename(), "17.png");
    EXPECT_FALSE(std::filesystem::exists(application->writer->written[0].parent_path()));
}

TEST_F(ReadSkp, EqualNamesOfDifferentThingsGetNumbers) {
    const auto plain = MakeHandle<MadeUp::Material>(L"wall", 0xFF);
    const auto textured = MakeHandle<MadeUp::Material>(L"wall", 0xFF, MakeHandle<Texture>(L"wall"));
    // The third square uses the first material again and must not get a third name.
    for (const auto& material : {plain, textured, plain}) document.add<Square>(material);
    document.add<Picture>(L"/one/door.png", 1, 1);
    // Only the folder differs from the picture before, and that makes it another material.
    document.add<Picture>(L"/two/door.png", 1, 1);
    EXPECT_EQ(MaterialNames(*read()),
              (std::vector<std::wstring>{L"* door.png", L"* door.png_1", L"wall", L"wall 1"}));
}

TEST_F(ReadSkp, CamerasAndSun) {
    document.camera = MakeHandle<MadeUp::Camera>();
    document.camera->parallel = true;
    // Only Garden becomes a view: the second page doesn't use its camera, and the third throws
    // when asked for its name.
    document.pages->pages = {MakeHandle<Page>(L"Garden", true), MakeHandle<Page>(L"Unused", false),
                             MakeHandle<Page>(L"", true)};
    document.pages->pages[0]->camera->twoD = true;
    document.shadowOptions = {{L"SunDirection", Vector<3>{1, 0, 1}}};
    auto model = read();
    ASSERT_EQ(model->views.size(), 2u);
    EXPECT_EQ(model->views[0].name, L"DEFAULT");
    EXPECT_EQ(model->views[0].halfSize, 50);
    EXPECT_TRUE(model->views[0].parallel);
    EXPECT_EQ(model->views[1].lens, 102);
    // Half of the 60 degree field of view is M_PI / 6; the 2D scale of 4 multiplies its tangent.
    EXPECT_NEAR(model->views[1].halfSize, 4 * std::tan(M_PI / 6), 1e-12);
    EXPECT_EQ(model->views[1].shiftX, -0.25);
    EXPECT_EQ(model->views[1].shiftY, 0.5);

    ASSERT_EQ(model->lights.size(), 1u);
    EXPECT_FALSE(model->lights[0].castsShadows);
    EXPECT_NEAR(model->lights[0].azimuth.degrees(), -90, 1e-9);
    // The direction (1, 0, 1) is as high as it is long, hence 45 degrees.
    EXPECT_NEAR(model->lights[0].elevation.degrees(), -45, 1e-9);
    document.shadowOptions[L"DisplayShadows"] = 1.0;
    EXPECT_TRUE(read()->lights[0].castsShadows);
    document.shadowOptions.erase(L"SunDirection");
    // DisplayShadows is still set, but without a direction there is no sun.
    EXPECT_TRUE(read()->lights.empty());
}

TEST_F(ReadSkp, LightRunsOnAcrossFlatAnglesAndHiddenEdges) {
    // Lifting one corner folds the square along its hidden diagonal by about 16 degrees, less than
    // the 30 asked for below.
    document.add<Square>().mesh->points[2].z = 0.2;
    const auto isSmooth = [](const SmoothModelImp& model) {
        return std::any_of(model.triangles().begin(), model.triangles().end(), [](const Triangle& t) {
            // A normal that is null leaves the triangle flat there, so one that isn't shows that
            // light runs on.
            return std::ranges::any_of(t.normals, [](auto* n) { return n; });
        });
    };
    EXPECT_TRUE(isSmooth(*read(30)));
}

TEST_F(ReadSkp, DamagedDocumentsAreNamed) {
    // Catches BadFile alone: any other exception, such as std::out_of_range from the mesh, fails
    // the test.
    const auto messageOf = [&]() -> std::wstring {
        try {
            read();
        } catch (const BadFile& error) {
            return error.wideWhat();
        }
        return L"no error";
    };
    auto& face = document.add<Square>();
    face.mesh->polygons[1] = {1, 2, 3, 4};
    EXPECT_NE(messageOf().find(L"bad triangulation"), std::wstring::npos);
    // The mesh has four points, so 5 is one too many.
    face.mesh->polygons[1] = {1, 2, 5};
    EXPECT_NE(messageOf().find(L"bad point"), std::wstring::npos);
    // Lets go of the square as well, so face may not be used from here on.
    document.entities = {};
    EXPECT_NE(messageOf().find(L"get_Entities"), std::wstring::npos);
    application->document = {};
    EXPECT_NE(messageOf().find(L"house.skp"), std::wstring::npos);
}

TEST(ReadModelSkp, SaysThatNoLibraryReadsSuchFiles) {
    SilentReporter reporter;
    // Leaves out the application, so the default one is asked for. This holds only where no
    // library for such files is present.
    EXPECT_THROW(ReadModelSkp("house.skp", L"House", {}, reporter), BadFile);
}

}  // namespace
}  // namespace Zuv
