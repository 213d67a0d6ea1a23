/*
 * Builds small models whose corners, normals, edges and materials can be counted by hand.
 * Triangles are added one by one or taken from a solid made by Column, then the tests look at the
 * lists that result. Several call finishModel first, which settles the extent; others look at
 * triangles as soon as they have been added. Ground, merged materials and the lists for drawing
 * are tried on models of a few triangles.
 */
#include <cmath>
#include <numbers>

#include <gtest/gtest.h>

#include "solids/surface.h"
#include "zuvtarve/directxmodel.h"
#include "zuvtarve/smoothmodelimp.h"

using namespace Zuv;

namespace {

// Has a type, so that it can stand in a braced list of normals; such a corner takes the normal of
// its triangle's plane.
const Vector<3>* const NoNormal = nullptr;
constexpr double Nan = std::numeric_limits<double>::quiet_NaN();

void Add(SmoothModel& model, const Point<3>& a, const Point<3>& b, const Point<3>& c,
         const std::wstring& material = L"stone") {
    model.addTriangle({a, b, c}, {NoNormal, NoNormal, NoNormal}, material);
}

Handle<SmoothModelImp> NewModel() { return MakeHandle<SmoothModelImp>(); }

// A prism of many sides, upright on the xy plane: round to the eye, with flat ends.
KSTNSurface Column(int sides, double radius, double height) {
    KSTNSurface surface;
    std::vector<Clump::PointRef> low, high;
    for (int i = 0; i < sides; ++i) {
        const double angle = 2 * std::numbers::pi * i / sides;
        const Point<3> p{radius * std::cos(angle), radius * std::sin(angle), 0};
        low.push_back(surface.addPoint(p));
        high.push_back(surface.addPoint({p.x, p.y, height}));
    }
    for (int i = 0; i < sides; ++i) {
        const int next = (i + 1) % sides;
        // Counter-clockwise as seen from outside, which makes the side face outwards; the last
        // side closes the ring through next.
        surface.addLoopByRefs(surface.addFace(Quark(L"side")),
                              std::vector{low[i], low[next], high[next], high[i]});
    }
    surface.addLoopByRefs(surface.addFace(Quark(L"end")), high);
    // Seen from above both rings run the same way, so the lower one is turned round to face down.
    std::reverse(low.begin(), low.end());
    surface.addLoopByRefs(surface.addFace(Quark(L"end")), low);
    surface.consolidate();
    surface.pairEdges();
    // In radians. With 16 sides neighbours meet at 2 pi / 16 = 0.39 and are smoothed; with 4
    // sides, and at the ends, the angle is 1.57 and the edge stays sharp.
    surface.setSmoothingAngle(0.6);
    return surface;
}

}  // namespace

TEST(SmoothModel, SharesExactlyEqualCornersOnly) {
    const auto model = NewModel();
    // The next number after 1, the smallest difference a double can show. It makes a fourth
    // vertex, whereas -0.0 equals 0 and shares the first.
    const double near = std::nextafter(1.0, 2.0);
    Add(*model, {0, 0, 0}, {1, 0, 0}, {0, 1, 0});
    Add(*model, {-0.0, 0, 0}, {near, 0, 0}, {0, 1, 0});
    EXPECT_EQ(model->vertices().size(), 4u);
    EXPECT_EQ(model->triangles()[0].corners[0], model->triangles()[1].corners[0]);
}

TEST(SmoothModel, LeavesOutWhatHasNoAreaOrNoPlace) {
    const auto model = NewModel();
    Add(*model, {0, 0, 0}, {1, 0, 0}, {1, 0, 0});
    Add(*model, {0, 0, 0}, {1, 0, 0}, {0, Nan, 0});
    Add(*model, {0, 0, 0}, {1, 0, 0}, {0, 1e200, 0});
    model->finishModel();
    EXPECT_EQ(model->triangles().size(), 0u);
    // The corners of the first triangle count though it has no area; those with an impossible
    // place don't.
    EXPECT_EQ(model->extent(), Extent<3>({0, 0, 0}, {1, 0, 0}));
}

TEST(SmoothModel, AnEmptyModelHasNoExtent) {
    const auto model = NewModel();
    model->finishModel();
    // Starts with values that must be overwritten, so that leaving them alone would fail.
    Point<3> centre{1, 1, 1};
    double radius = 1;
    model->boundingSphere(centre, radius);
    EXPECT_TRUE(model->extent().isEmpty());
    EXPECT_EQ(centre, Point<3>());
    EXPECT_EQ(radius, 0);
}

TEST(SmoothModel, TrianglesShareARecordUntilTheMaterialChanges) {
    const auto model = NewModel();
    // The last one goes back to a known material and gets a new record for it, because only
    // triangles in a row share one.
    for (const wchar_t* material : {L"a", L"a", L"a", L"b", L"a"})
        Add(*model, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, material);
    const auto& triangles = model->triangles();
    EXPECT_EQ(triangles[0].face, triangles[2].face);
    EXPECT_NE(triangles[0].face, triangles[4].face);
    EXPECT_EQ(triangles[0].face->material, triangles[4].face->material);
    EXPECT_EQ(model->materials().size(), 2u);
}

// Light must run round the column and stop at its ends, and everything must face outwards.
TEST(SmoothModel, AColumnIsRoundAndItsEndsAreFlat) {
    const auto model = NewModel();
    KSTNSurface column = Column(16, 10000, 30000);
    // Scales 10000 down to a radius of 1 and 30000 to a height of 3.
    model->addClump(column.clump(), false, {}, 0.0001, TextureHelper());
    model->finishModel();

    // Each of the 16 sides gives two triangles, and each end with 16 corners gives 16 - 2 = 14.
    EXPECT_EQ(model->triangles().size(), 2u * 16 + 2 * 14);
    EXPECT_EQ(model->vertices().size(), 32u);
    EXPECT_NEAR(model->extent().max.z, 3, 1e-12);
    for (const Triangle& triangle : model->triangles()) {
        const Point<3>& corner = triangle.corners[0]->position;
        if (triangle.face->material->name == L"end") {
            EXPECT_TRUE(triangle.isFlat());
            EXPECT_NEAR(triangle.flatNormal().z, corner.z > 1 ? 1 : -1, 1e-9);
        } else {
            for (int i = 0; i < 3; ++i) {
                const Point<3>& p = triangle.corners[i]->position;
                ASSERT_TRUE(triangle.normals[i]);
                // The radius is 1, so a unit normal that points straight away from the axis gives
                // exactly 1 with the corner's x and y.
                EXPECT_NEAR(dot(*triangle.normals[i], Vector<3>{p.x, p.y, 0}), 1, 1e-9);
            }
            // A side's own plane is turned half a step from its corners, and cos(pi / 16) is 0.98;
            // a triangle facing inwards would be negative.
            EXPECT_GT(dot(triangle.plane.normal(), Vector<3>{corner.x, corner.y, 0}), 0.9);
        }
    }
}

TEST(SmoothModel, EdgesKnowWhetherASurfaceEndsThere) {
    const auto model = NewModel();
    KSTNSurface column = Column(4, 10000, 10000);  // a box: no edge is smooth
    model->addClump(column.clump(), false, {}, 0.0001, TextureHelper());
    for (const Triangle& triangle : model->triangles()) {
        // Each face of the box is cut into two triangles. The cut between them is the smooth edge,
        // the other two are edges of the box.
        EXPECT_EQ(std::count(triangle.edges.begin(), triangle.edges.end(), EdgeKind::Smooth), 1);
        EXPECT_EQ(std::count(triangle.edges.begin(), triangle.edges.end(), EdgeKind::Boundary), 2);
        EXPECT_FALSE(triangle.normals[0]);
    }
}

TEST(SmoothModel, NormalsRunOnInsideATriangle) {
    const auto model = NewModel();
    const Vector<3> up{0, 0, 1}, aside{3, 0, 4};
    model->addTriangle({Point<3>{0, 0, 0}, {4, 0, 0}, {0, 4, 0}}, {&up, &aside, nullptr}, L"");
    // A copy, so that turning it round below leaves the model alone.
    Triangle triangle = model->triangles()[0];
    EXPECT_FALSE(triangle.isFlat());
    // The second normal is brought to length 1 first, (0.6, 0, 0.8). Halfway to (0, 0, 1) that is
    // (0.3, 0, 0.9), which isn't stretched to length 1 again.
    const Vector<3> halfway = triangle.normal({2, 0, 0});
    EXPECT_NEAR(halfway.x, 0.3, 1e-12);
    EXPECT_NEAR(halfway.z, 0.9, 1e-12);
    triangle.backFacing = true;
    // The third corner has no normal of its own and uses the plane's, turned round for the back.
    EXPECT_NEAR(triangle.normal({0, 4, 0}).z, -1, 1e-12);
}

TEST(SmoothModel, TheGroundGoesAndLeavesTheModelAsItWas) {
    const auto model = NewModel();
    Add(*model, {0, 0, 0}, {1, 0, 0}, {0, 1, 0});
    model->finishModel();
    const Extent<3> extent = model->extent();
    model->addGroundRectangle({-10, -10, 0}, {10, 10, 0}, L"grass");
    ASSERT_EQ(model->triangles().size(), 3u);
    EXPECT_EQ(model->vertices().size(), 7u);
    EXPECT_EQ(model->triangles()[1].plane.normal(), (Vector<3>{0, 0, 1}));
    EXPECT_EQ(model->extent(), extent);
    Point<3> centre;
    double radius;
    model->boundingSphere(centre, radius);
    // The ground stays out of the extent but counts for the sphere: its corners are 14.14 from the
    // middle.
    EXPECT_GT(radius, 14);

    model->removeGroundRectangle();
    // A second removal must do nothing.
    model->removeGroundRectangle();
    EXPECT_EQ(model->triangles().size(), 1u);
    EXPECT_EQ(model->vertices().size(), 3u);
    EXPECT_FALSE(model->shadowed({0, 0, 0}, 0));
}

TEST(SmoothModel, MergedAndReplacedMaterialsStayWithTheirFaces) {
    const auto model = NewModel();
    for (const wchar_t* name : {L"a", L"b", L"c"}) Add(*model, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, name);
    Material& a = *model->materials().at(L"a").material;
    Material* const others[] = {model->materials().at(L"b").material, model->materials().at(L"c").material};
    model->mergeMaterials(a, others);
    EXPECT_EQ(model->triangles()[2].face->material, &a);
    EXPECT_EQ(model->materials().size(), 1u);
    EXPECT_EQ(model->materials().at(L"a").aliases, (std::set<std::wstring>{L"a", L"b", L"c"}));

    // A name in use gets a new material, but faces made before keep pointing at the old one, so
    // that must not be destroyed. Triangles added later take the new one.
    model->addMaterial(L"a", {1, 0, 0});
    EXPECT_EQ(model->triangles()[0].face->material->name, L"a");  // the one before lives on
    EXPECT_EQ(model->materials().at(L"a").material->colour, (Rgb{1, 0, 0}));
    Add(*model, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, L"a");
    EXPECT_EQ(model->triangles()[3].face->material, model->materials().at(L"a").material);
}

TEST(Material, NewOnesAreLightUnlikeTheLastAndAlikeInEachModel) {
    const auto model = NewModel(), again = NewModel();
    const Material &first = model->addMaterial(L"first"), &second = model->addMaterial(L"second");
    EXPECT_EQ(second.id, first.id + 1);
    for (const Material* material : {&first, &second}) {
        const Rgb& c = material->colour;
        EXPECT_EQ(std::max({c.red, c.green, c.blue}), 1);
        EXPECT_GE(std::min({c.red, c.green, c.blue}), 0.5);
        // Asked for in the same order, since a default colour may depend on how many came before.
        EXPECT_EQ(again->addMaterial(material->name).colour, c);
    }
    const Rgb &a = first.colour, &b = second.colour;
    EXPECT_GT(std::abs(a.red - b.red) + std::abs(a.green - b.green) + std::abs(a.blue - b.blue), 0.3);
}

TEST(DirectXModel, ListsTrianglesByTheirLook) {
    const auto model = NewModel();
    model->addMaterial(L"a", {1, 0, 0});
    model->addMaterial(L"also red", {1, 0, 0});
    model->addMaterial(L"b", {0, 1, 0});
    model->addMaterial(L"hidden", {0, 0, 1}, true);
    for (const wchar_t* name : {L"a", L"b", L"also red", L"hidden"})
        Add(*model, {0, 0, 5}, {1, 0, 5}, {0, 1, 5}, name);
    const auto lists = model->DxModel();
    // Red and green: two materials of one colour share a list, and the hidden one gets none.
    ASSERT_EQ(lists->triangles.size(), 2u);
    // The lists are sorted by look, and red comes last. It holds three corners for each of two
    // triangles, so corner 4 belongs to the second.
    const auto& red = lists->triangles.rbegin()->second;
    ASSERT_EQ(red.size(), 6u);
    EXPECT_EQ(red[1].x, 1);
    EXPECT_EQ(red[4].nz, 1);
}
