/*
 * Reads FBX files with ReadModelFbx and compares the models with what is known about them. Some
 * files lie in the data directory; the others are text that File, Node, Paint, Square and Belongs
 * put together, Write stores in the temporary directory and Read opens. In that text objects are
 * known by numbers which each test chooses, and a connection names first the part and then its
 * owner, with 0 for the scene itself. Read also checks the reports of progress, so tests that go
 * through it cover them too.
 */
#include "zuvtarve/fbx/readfbx.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>
#include <set>
#include <sstream>

#include "zuvcore/messages.h"
#include "zuvcore/widestring.h"
#include "zuvtarve/errors.h"
#include "zuvtarve/smoothmodelimp.h"

using namespace Zuv;

namespace {

const std::filesystem::path Data = TEST_DATA;

// Notes whether the progress ever runs backwards or beyond 1, and can ask the reader to stop. Once
// sound is false it stays so, and a fraction that is not a number makes it false as well.
struct TestReporter final : Reporter {
    bool progress(int, int, double fraction) override {
        sound = sound && fraction >= last && fraction <= 1;
        last = fraction;
        // Counts before it compares, so the first call is number 1. The -1 that stopAt begins with
        // is never reached, and the reading goes on to its end.
        return ++calls == stopAt;
    }
    double last = 0;
    int calls = 0, stopAt = -1;
    bool sound = true;
};

// The cast is made by reference, so a model of another class throws std::bad_cast and doesn't turn
// into a null handle.
Handle<SmoothModelImp> Read(const std::filesystem::path& file) {
    const auto reporter = MakeHandle<TestReporter>();
    const Handle<SmoothModel> model = ReadModelFbx(file, *reporter);
    EXPECT_TRUE(reporter->sound);
    return &dynamic_cast<SmoothModelImp&>(*model);
}

// Replaces a file of the same name that an earlier case has written. The stream is a temporary and
// closes at the end of its statement, so the contents are complete before the path is handed on.
std::filesystem::path Write(const std::string& name, const std::string& contents) {
    const std::filesystem::path file = std::filesystem::temp_directory_path() / name;
    std::ofstream(file, std::ios::binary) << contents;
    return file;
}

void ExpectNear(const Point<3>& a, const Point<3>& b, double tolerance = 1e-4) {
    EXPECT_NEAR(a.distance(b), 0, tolerance)
        << a.x << ' ' << a.y << ' ' << a.z << " not " << b.x << ' ' << b.y << ' ' << b.z;
}

// Every triangle that has normals of its own turns to the side to which they point.
void ExpectOutwards(const SmoothModelImp& model) {
    // Above zero means less than 90 degrees between the two. Equality would ask too much, since
    // the normals of a smooth ball lean away from the planes of its triangles.
    for (const Triangle& triangle : model.triangles())
        for (int i = 0; i < 3; ++i) EXPECT_GT(dot(triangle.cornerNormal(i), triangle.plane.normal()), 0);
}

// ---- Files made up here, with right = x, front = -y and up = z, as in our models

const std::string Axes =
    "P: \"UpAxis\", \"int\", \"\", \"\", 2\n P: \"FrontAxis\", \"int\", \"\", \"\", 1\n"
    "P: \"FrontAxisSign\", \"int\", \"\", \"\", -1\n P: \"CoordAxis\", \"int\", \"\", \"\", 0\n";

// Settings that are given take the place of the axes and are not added to them. A test that sets
// something else there, as the one for units does, leaves the axes to the reader's defaults.
std::string File(const std::string& objects, const std::string& connections,
                 const std::string& settings = Axes) {
    return "GlobalSettings: { Properties70: {\n" + settings + "} }\nObjects: {\n" + objects +
           "}\nConnections: {\n" + connections + "}\n";
}

std::string Node(int id, const std::string& name, const std::string& properties = "",
                 const char* kind = "Mesh") {
    return "Model: " + std::to_string(id) + ", \"Model::" + name + "\", \"" + kind +
           "\" { Properties70: {\n" + properties + "} }\n";
}

// Phong is one of the classic kinds, so the colour is looked for under DiffuseColor. Without
// properties the material has no colour of its own.
std::string Paint(int id, const std::string& name, const std::string& properties = "") {
    return "Material: " + std::to_string(id) + ", \"Material::" + name +
           "\", \"\" { ShadingModel: \"phong\"\n Properties70: {\n" + properties + "} }\n";
}

// In the plane z = 0. It has a layer only where it has lists of something.
std::string Square(int id, const std::string& layers = "") {
    // The corners run counter-clockwise as seen from above. The last index, -4, is corner 3 with
    // the mark that ends the polygon. Callers pass whole layer elements; the Layer added here then
    // points to one of materials.
    return "Geometry: " + std::to_string(id) +
           ", \"Geometry::\", \"Mesh\" { Vertices: *12 { a: 0,0,0,1,0,0,1,1,0,0,1,0 }\n"
           "PolygonVertexIndex: *4 { a: 0,1,2,-4 }\n" +
           layers +
           (layers.empty()
                ? ""
                : "Layer: 0 { LayerElement: { Type: \"LayerElementMaterial\"\n TypedIndex: 0 } }\n") +
           "}\n";
}

// An owner of 0 is the root of the scene. The same part may be given to several owners, and then
// it appears once for each of them.
std::string Belongs(int part, int owner) {
    return "C: \"OO\"," + std::to_string(part) + "," + std::to_string(owner) + "\n";
}

}  // namespace

// Both were made by Blender from one scene: a stretched and turned box with two materials and a texture, and
// a smooth ball that hangs on it; once with y and once with z upwards.
TEST(ReadFbx, BlenderFilesWithEitherAxisUpwards) {
    for (const char* name : {"blender-y.fbx", "blender-z.fbx"}) {
        const Handle<SmoothModelImp> model = Read(Data / name);
        EXPECT_EQ(model->units().unit, Centimetre);
        ExpectOutwards(*model);

        // Blender's units are metres, and the file's centimetres.
        const double c = std::cos(M_PI / 6), s = std::sin(M_PI / 6);
        int sides = 0, ofBall = 0;
        for (const Triangle& triangle : model->triangles()) {
            // Only the ball is green, so the material tells the triangles of the two objects
            // apart.
            if (triangle.face->material->name == L"Green") {
                ++ofBall;
                EXPECT_FALSE(triangle.texture);
                continue;
            }
            ++sides;
            for (const TriVertex* corner : triangle.corners) {
                // Takes the corner relative to the middle of the box and turns centimetres into
                // metres. Turning it back by 30 degrees then has to give half the box's size in
                // each direction: 1, 2 and 0.5. The signs differ from corner to corner, hence the
                // absolute values.
                const Vector<3> v = (corner->position - Point<3>{100, 200, 300}) / 100;
                EXPECT_NEAR(std::abs(v.x * c + v.y * s), 1, 1e-4);
                EXPECT_NEAR(std::abs(v.y * c - v.x * s), 2, 1e-4);
                EXPECT_NEAR(std::abs(v.z), 0.5, 1e-4);
            }
        }
        // Six sides of two triangles each. The ball's number depends on how finely it was divided,
        // so it has only a lower limit.
        EXPECT_EQ(sides, 12);
        EXPECT_GT(ofBall, 40);

        const auto& materials = model->materials();
        ASSERT_TRUE(materials.count(L"Brick") && materials.count(L"Red") && materials.count(L"Green"));
        EXPECT_TRUE(materials.at(L"Brick").material->texture);
        EXPECT_EQ(materials.at(L"Red").material->colour, (Rgb{1, 0, 0}));
        // Blender's own window shows it as BC7C59, the file has the strength of its light.
        const Rgb brick = materials.at(L"Brick").material->colour;
        // The colours go in as points, in steps of 1/255, so that one tolerance serves for the
        // three parts together.
        ExpectNear({brick.red * 255, brick.green * 255, brick.blue * 255}, {0xBC, 0x7C, 0x59}, 1);

        ASSERT_EQ(model->views.size(), 1u);
        // In a view with perspective, halfSize is half the diagonal of the picture at a distance
        // of one. Half the width there is 18 / 35, and half the height is that divided by the
        // aspect.
        const NamedView& view = model->views[0];
        EXPECT_EQ(view.name, L"Front");
        ExpectNear(view.eye, {0, -1000, 200});
        // One unit ahead, however its node is scaled: so the viewer knows that it has no target.
        ExpectNear(ToPoint(view.direction - ToVector(view.eye)), {0, 1, 0});
        EXPECT_FALSE(view.parallel);
        // A lens of 35 mm before a film of 36 mm.
        EXPECT_NEAR(view.halfSize, 18.0 / 35 * std::hypot(1, 1 / view.aspect), 1e-3);

        ASSERT_EQ(model->lights.size(), 1u);  // the other is no sun
        EXPECT_NEAR(model->lights[0].elevation.degrees(), -45, 1e-3);
        EXPECT_EQ(model->lights[0].colour, (Rgb{1, 1, 1}));
    }
}

// The texture's colours lie where Blender shows them: red grows to the right, green upwards.
TEST(ReadFbx, TexturesLieOnTheirFaces) {
    const Handle<SmoothModelImp> model = Read(Data / "assimp.fbx");
    ASSERT_EQ(model->triangles().size(), 3u);
    int textured = 0;
    for (const Triangle& triangle : model->triangles()) {
        if (!triangle.texture) {
            EXPECT_EQ(triangle.face->material->name, L"Plain");
            continue;
        }
        // Counted, because the loop would also pass if no triangle had a texture. The square makes
        // two of the three triangles.
        ++textured;
        // The square runs from (0, 0) to (2, 1) and stands upright, for y was upwards.
        for (const TriVertex* corner : triangle.corners) {
            const Point<2> uv = triangle.texture->uvAt(corner->position, {});
            EXPECT_NEAR(uv.x, corner->position.x / 2, 1e-6);
            EXPECT_NEAR(uv.y, corner->position.z, 1e-6);
        }
    }
    EXPECT_EQ(textured, 2);
}

// Numbers as Blender writes them for a Mapping node that makes coordinates 4 and 2 times as large, turns them
// by a right angle and moves them by 0.3 and 0.1.
TEST(ReadFbx, BlendersTexturesHaveTheSizeOfTheirMapping) {
    // The texture coordinates of the square are the same as its x and y, so the expected values
    // below can be written in terms of a corner's position. The file holds the reverse of the
    // mapping: 0.25 and 0.5 for 4 and 2 times, and minus a right angle, in radians.
    const std::string objects =
        Square(1,
               "LayerElementUV: 0 { MappingInformationType: \"ByPolygonVertex\"\n"
               "ReferenceInformationType: \"Direct\"\n UV: *8 { a: 0,0,1,0,1,1,0,1 } }\n"
               "Layer: 0 { LayerElement: { Type: \"LayerElementUV\"\n TypedIndex: 0 } }\n") +
        Node(2, "Floor") + Paint(3, "Tiles") + "Texture: 4, \"Texture::\", \"\" { FileName: \"" +
        (Data / "checker.png").string() +
        "\"\n Properties70: {\n P: \"Scaling\",\"Vector3D\",\"Vector\",\"\",0.25,0.5,1\n"
        "P: \"Rotation\",\"Vector3D\",\"Vector\",\"\",0,0,-1.5707963267949\n"
        "P: \"Translation\",\"Vector3D\",\"Vector\",\"\",0.3,0.1,0 } }\n";
    const std::string links =
        Belongs(2, 0) + Belongs(1, 2) + Belongs(3, 2) + "C: \"OP\",4,3,\"DiffuseColor\"\n";
    // Blender's pictures lie on surfaces by rules of its own, so the file has to name its creator
    // in front of everything else.
    const std::string blender = "Creator: \"Blender (stable FBX IO) - 3.4.1 - 4.37.1\"\n";
    const Handle<SmoothModelImp> model = Read(Write("mapped.fbx", blender + File(objects, links)));
    ASSERT_EQ(model->triangles().size(), 2u);
    for (const Triangle& triangle : model->triangles()) {
        ASSERT_TRUE(triangle.texture);
        for (const TriVertex* corner : triangle.corners) {
            const Point<2> uv = triangle.texture->uvAt(corner->position, {});
            // Made larger first, (x, y) becomes (4x, 2y); the right angle turns that into (-2y,
            // 4x); and the move adds (0.3, 0.1). Another order of these steps would give other
            // numbers.
            EXPECT_NEAR(uv.x, 0.3 - 2 * corner->position.y, 1e-6);
            EXPECT_NEAR(uv.y, 0.1 + 4 * corner->position.x, 1e-6);
        }
    }
}

// Binary files hold the picture as it is, text files in letters, here in two parts.
TEST(ReadFbx, TexturesInsideTheFile) {
    const std::filesystem::path binary = std::filesystem::temp_directory_path() / "embedded.fbx";
    // Copied away from the data directory, so that no picture of that directory lies beside the
    // file and the one inside has to do.
    std::filesystem::copy_file(Data / "blender-embedded.fbx", binary);
    // No picture is written under the name in the texture, and so the one in the Video must be
    // used. Its Content begins with a lone comma, and the two strings behind it have to be joined
    // before they are decoded.
    const std::string objects =
        Square(1) + Node(2, "A") + Paint(3, "Brick") +
        "Texture: 4, \"Texture::\", \"\" { FileName: \"gone.png\" }\n"
        "Video: 5, \"Video::\", \"Clip\" { Content: ,\n "
        "\"iVBORw0KGgoAAAANSUhEUgAAAAQAAAACCAIAAADwyuo0AAAACXBIWXMAAAsTAAALEwEA\",\n "
        "\"mpwYAAAAGUlEQVQIHWNg+P8/9D/Dqv9AwMDCwMgABwCZvwf+6ZnlQwAAAABJRU5ErkJggg==\"\n }\n";
    const std::string links =
        Belongs(2, 0) + Belongs(1, 2) + Belongs(3, 2) + Belongs(5, 4) + "C: \"OP\",4,3,\"DiffuseColor\"\n";
    for (const auto& file : {binary, Write("letters.fbx", File(objects, links))}) {
        const Handle<SmoothModelImp> model = Read(file);
        const auto& texture = model->materials().at(L"Brick").material->texture;
        ASSERT_TRUE(texture);
        // The lowest byte of a texel is red.
        EXPECT_EQ(texture->texelAt({0.1, 0.9}),
                  0xffffff00u);  // above the left end: no red, all green and blue
    }
}

// A box with a shape key at one half and an upper bone turned by 60 degrees. Blender itself said where its
// points are then.
TEST(ReadFbx, ShapesAndBonesMoveThePoints) {
    const Handle<SmoothModelImp> model = Read(Data / "blender-bones.fbx");
    std::ifstream in(Data / "blender-bones.txt");
    std::vector<Point<3>> expected;
    // The text file is in metres and the model in centimetres.
    for (Point<3> p; in >> p.x >> p.y >> p.z;) expected.push_back({p.x * 100, p.y * 100, p.z * 100});
    // The loop above simply ends at a missing or unreadable file, so this tells such a case from
    // points that lie wrong.
    ASSERT_GT(expected.size(), 50u);
    // The order of the vertices may differ from that of the text file, so each one is compared
    // with the nearest point expected, within half a millimetre.
    for (const TriVertex& vertex : model->vertices()) {
        double nearest = 1e9;
        for (const Point<3>& p : expected) nearest = std::min(nearest, p.distance(vertex.position));
        EXPECT_LT(nearest, 0.05);
    }
    // Its normals have turned with the bone.
    for (const Triangle& triangle : model->triangles())
        for (int i = 0; i < 3; ++i) EXPECT_GT(dot(triangle.cornerNormal(i), triangle.plane.normal()), 0.7);
}

TEST(ReadFbx, AnimatedNodesStandWhereTheyStart) {
    // FBX counts time in these units. The keys below lie one second before the start and, with
    // 138558474000, three seconds after it. The start is therefore a quarter of the way from one
    // key to the next.
    constexpr auto second = "46186158000";
    const struct {
        const char *flags, *slopes;
        double x;
    } cases[] = {
        {"2", "0,0", 0},                          // stays until the next key
        {"4", "0,0", 2.5},                        // straight
        {"8", "0,0", 1.5625},                     // smooth: it leaves and arrives without speed
        {"8", "4,-4", 4.5625},                    // shoots over the end
        {"8", "1082130432,-1065353216", 4.5625},  // the same numbers' bits
    };
    // The values go from 0 to 10 within four seconds. At a quarter of the way the straight line
    // gives 2.5, and the smooth curve 10 * (3/16 - 2/64) = 1.5625. Slopes of 4 and -4 a second add
    // 4 * 4 * 9/64 = 2.25 and 4 * 4 * 3/64 = 0.75, which makes 4.5625.
    for (const auto& c : cases) {
        std::ostringstream objects, connections;
        // The node's own place, 77,5,0, counts only without an animation. With one, x comes from
        // the curve and y from the 6 that the curve node holds, for which there is no curve.
        objects << Square(1) << Node(2, "A", "P: \"Lcl Translation\",\"\",\"\",\"A\",77,5,0\n");
        connections << Belongs(2, 0) << Belongs(1, 2);
        // Two animations. The second is the one on show; its first key lies a second before the start.
        for (int i = 0; i < 2; ++i) {
            // Ids 10 to 13 belong to the first animation and 20 to 23 to the second. The first one
            // stays at 50, so choosing the wrong one shows at once in x. Both keys share one set
            // of flags and slopes, which is why KeyAttrRefCount is 2.
            const int id = 10 + 10 * i;
            objects << "AnimationStack: " << id << ", \"AnimStack::Take " << i << "\", \"\" { }\n"
                    << "AnimationLayer: " << id + 1 << ", \"AnimLayer::\", \"\" { }\n"
                    << "AnimationCurveNode: " << id + 2 << ", \"AnimCurveNode::T\", \"\" { Properties70: {\n"
                    << "P: \"d|Y\",\"Number\",\"\",\"A\",6 } }\n"
                    << "AnimationCurve: " << id + 3
                    << ", \"AnimCurve::\", \"\" { Default: 0\n KeyTime: *2 { a: -" << second
                    << ",138558474000 }\n KeyValueFloat: *2 { a: " << (i == 0 ? "50,50" : "0,10")
                    << " }\n KeyAttrFlags: *1 { a: " << c.flags
                    << " }\n KeyAttrDataFloat: *4 { a: " << c.slopes
                    << ",0,0 }\n KeyAttrRefCount: *1 { a: 2 } }\n";
            // The chain goes from curve to curve node to layer to stack. The curve node is tied to
            // the node's property as well, and the curve to the one coordinate that it moves.
            connections << Belongs(id + 1, id) << Belongs(id + 2, id + 1) << "C: \"OP\"," << id + 2
                        << ",2,\"Lcl Translation\"\nC: \"OP\"," << id + 3 << "," << id + 2 << ",\"d|X\"\n";
        }
        // One corner of the square is at the origin and the others lie at greater x and y, so the
        // least point of the extent is the place of the node.
        const auto placeWith = [&](const std::string& shown) {
            const std::string document =
                "Documents: { Document: 1, \"\", \"Scene\" { Properties70: {\n"
                "P: \"ActiveAnimStackName\", \"KString\", \"\", \"\", \"" +
                shown + "\" } } }\n";
            return Read(Write("animated.fbx", document + File(objects.str(), connections.str())))
                ->extent()
                .min;
        };
        ExpectNear(placeWith("Take 1"), {c.x, 6, 0});
        ExpectNear(placeWith(""), {77, 5, 0});  // none is on show
    }
}

TEST(ReadFbx, Version6HasMeshesCamerasAndLightsInTheirNodes) {
    const Handle<SmoothModelImp> model = Read(Data / "version6.fbx");
    ASSERT_EQ(model->triangles().size(), 2u);
    const Triangle& triangle = model->triangles()[0];
    EXPECT_EQ(triangle.face->material->name, L"Brick");
    EXPECT_EQ(triangle.face->material->colour, (Rgb{0.5, 0.25, 0.125}));
    ASSERT_TRUE(triangle.texture);
    // The upper right corner of the rectangle, so the picture must end there.
    EXPECT_NEAR(triangle.texture->uvAt({12, 0, 1}, {}).x, 1, 1e-6);
    const Extent<3> extent = model->extent();
    ExpectNear(extent.min, {10, 0, 0});  // y was upwards
    ExpectNear(extent.max, {12, 0, 1});
    ASSERT_EQ(model->views.size(), 1u);
    // In a view, direction is a point that the camera looks at, and not a difference from the eye.
    ExpectNear(ToPoint(model->views[0].direction), {10, 0, 0});  // the camera's target
    EXPECT_NEAR(model->views[0].shiftX, -0.2, 1e-9);
    EXPECT_NEAR(model->views[0].shiftY, 0.4, 1e-9);
    ASSERT_EQ(model->lights.size(), 1u);
    EXPECT_NEAR(model->lights[0].elevation.degrees(), -90, 1e-6);
    // Straight down there is no bearing to compute, and the azimuth still has to be a number.
    EXPECT_TRUE(std::isfinite(model->lights[0].azimuth.cos()));
}

TEST(ReadFbx, Version6HasShapesInItsMeshesAndTheirWeightsInTakes) {
    // Objects have no ids here and are connected by their names. The property gives the shape a
    // weight of 0, and only the current take sets it to 50, in percent. The offset of 8 for point
    // 1 is therefore halved to 4.
    const Handle<SmoothModelImp> model = Read(Write(
        "shape.fbx",
        File("Model: \"Model::A\", \"Mesh\" { Properties60: { Property: \"Tip\", \"Shape\", \"A+\",0 }\n"
             "Vertices: 0,0,0,1,0,0,0,1,0\n PolygonVertexIndex: 0,1,-3\n"
             "Shape: \"Tip\" { Indexes: 1\n Vertices: 0,0,8 }\n Layer: 0 { } }\n",
             "Connect: \"OO\", \"Model::A\", \"Model::Scene\"\n") +
            "Takes: { Current: \"T\"\n Take: \"T\" { Model: \"Model::A\" {\n"
            "Channel: \"Tip\" { Default: 0\n KeyVer: 4005\n KeyCount: 1\n Key: 0,50,L } } } }\n"));
    ExpectNear(model->extent().max, {1, 1, 4});
}

// Files by MotionBuilder bring the cameras of its windows.
TEST(ReadFbx, ViewsAreThoseOfTheScene) {
    std::string objects, links;
    // Beginning with Producer isn't enough for a camera to be left out: the third name does so
    // too, and belongs to the scene.
    for (const char* name : {"Producer Perspective", "Producer Top", "Producer's desk"}) {
        objects += "Model: \"Model::" + std::string(name) + "\", \"Camera\" { Properties60: { } }\n";
        links += "Connect: \"OO\", \"Model::" + std::string(name) + "\", \"Model::Scene\"\n";
    }
    const Handle<SmoothModelImp> model = Read(Write("views.fbx", File(objects, links)));
    ASSERT_EQ(model->views.size(), 1u);
    EXPECT_EQ(model->views[0].name, L"Producer's desk");
}

TEST(ReadFbx, ParallelCamerasAreAsWideAsTheirZoomOrElseTheirFilm) {
    // With 8 the zoom counts, multiplied by the node's scaling of 100. At 1 it is taken as not
    // set, and so is one that is not a number; then the film decides, whose 1.2 inches are 3.048
    // cm and aren't scaled.
    const struct {
        const char* zoom;
        double width;
    } cases[] = {{"8", 800}, {"1", 1.2 * 2.54}, {"nan", 1.2 * 2.54}};
    for (const auto& c : cases) {
        const std::string camera =
            "NodeAttribute: 2, \"NodeAttribute::\", \"Camera\" { Properties70: {\n"
            "P: \"CameraProjectionType\", \"enum\", \"\", \"\", 1\n P: \"OrthoZoom\", \"double\", \"\", "
            "\"\", " +
            std::string(c.zoom) +
            "\nP: \"FilmWidth\", \"double\", \"\", \"\", 1.2\n P: \"FilmHeight\", \"double\", \"\", \"\", "
            "0.8\n"
            "P: \"FilmOffsetX\", \"double\", \"\", \"\", 0.3\n"
            "P: \"FilmAspectRatio\", \"double\", \"\", \"\", 1.5\n} }\n";
        const std::string scaled = "P: \"Lcl Scaling\", \"\", \"\", \"A\", 100,100,100\n";
        const Handle<SmoothModelImp> model = Read(Write(
            "parallel.fbx", File(Node(1, "Plan", scaled, "Camera") + camera, Belongs(1, 0) + Belongs(2, 1))));
        ASSERT_EQ(model->views.size(), 1u);
        EXPECT_TRUE(model->views[0].parallel);
        // For a parallel view halfSize is half the diagonal in lengths of the model. The height
        // follows from the film's aspect of 1.5.
        EXPECT_NEAR(model->views[0].halfSize * 2, std::hypot(c.width, c.width / 1.5), 1e-6) << c.zoom;
        // The offset of 0.3 is a quarter of the film's width of 1.2, and stays a quarter of the
        // picture whichever width was chosen.
        EXPECT_NEAR(model->views[0].centre.x, c.width / 4, 1e-6) << c.zoom;
    }
}

// With the film and lens that are usual there: the longer side of its picture sees 36 mm from 50 mm away, or
// all of the width that a parallel view has.
TEST(ReadFbx, BlendersCamerasHaveTheShapeOfItsPictures) {
    // The last two numbers are the sides of the picture as parts of the longer one. Pixels twice
    // as wide as high make 600 by 600 a picture of 1200 by 600, hence 1 and 0.5.
    const struct {
        int width, height, widthOfPixel;
        double across, upwards;
    } cases[] = {{1920, 1080, 1, 1, 0.5625}, {540, 960, 1, 0.5625, 1}, {600, 600, 2, 1, 0.5}};
    for (const bool isParallel : {false, true})
        for (const auto& c : cases) {
            std::string properties;
            // Appends one property for each call. The sizes of the film and its offset are in
            // inches, which is why the calls below divide millimetres by 25.4.
            const auto set = [&](const char* name, auto value) {
                std::ostringstream line;
                line << "P: \"" << name << "\", \"double\", \"\", \"\", " << value << '\n';
                properties += line.str();
            };
            set("AspectWidth", c.width);
            set("AspectHeight", c.height);
            set("PixelAspectRatio", c.widthOfPixel);
            set("FilmWidth", 36 / 25.4);
            set("FilmHeight", 24 / 25.4);
            set("FilmAspectRatio", 1.5);
            set("FilmOffsetX", 0.1 * 36 / 25.4);
            set("ApertureMode", 3);
            set("FocalLength", 50);
            set("CameraProjectionType", int(isParallel));
            set("OrthoZoom", 1);
            const std::string camera =
                "NodeAttribute: 2, \"NodeAttribute::\", \"Camera\" { Properties70: {\n" + properties +
                "} }\n";
            const Handle<SmoothModelImp> model = Read(Write(
                "shape.fbx", "Creator: \"Blender (stable FBX IO) - 3.4.1 - 4.37.1\"\n" +
                                 File(Node(1, "Eye", "", "Camera") + camera, Belongs(1, 0) + Belongs(2, 1))));
            ASSERT_EQ(model->views.size(), 1u);
            // The offset is a tenth of the film's width. A parallel view has it as a shift of its
            // centre, while one with perspective counts it in halves of the picture's width and
            // with the opposite sign.
            const NamedView& view = model->views[0];
            // Half of the longer side: 18 mm of film before a lens of 50 mm give 0.36 at a
            // distance of one. In Blender's files a zoom of 1 is a real width of one, so a
            // parallel view has 0.5.
            const double half = isParallel ? 0.5 : 0.36;
            EXPECT_NEAR(view.aspect, c.across / c.upwards, 1e-9) << c.width;
            EXPECT_NEAR(view.halfSize, half * std::hypot(c.across, c.upwards), 1e-6) << c.width;
            // A tenth of the longer side.
            EXPECT_NEAR(isParallel ? view.centre.x : -view.shiftX * c.across / 2, 0.1, 1e-6) << c.width;
        }
}

// Blender's angles of -90 degrees miss by a hundred thousandth. The picture's top is where the camera's is.
TEST(ReadFbx, CamerasThatLookStraightDownOrUpKeepTheirBearing) {
    const struct {
        const char* turn;   // from looking along x with y upwards
        // When the camera looks down, the bearing is that of its upward axis: y, or y turned by 30
        // degrees to (-0.5, 0.866). When it looks up, the top of the picture lies behind it, and
        // the bearing is the reverse.
        Vector<3> bearing;  // of the line of sight, as far as there is one
        double z;
    } cases[] = {
        {"0,90.00000933,0", {0, 1, 0}, -1},
        {"0,90.00000933,30", {-0.5, std::sqrt(0.75), 0}, -1},
        {"0,-90.00000933,30", {0.5, -std::sqrt(0.75), 0}, 1},
        {"0,0,30", {std::sqrt(0.75), 0.5, 0}, 0},
    };
    for (const char* kind : {"0", "1"})
        for (const auto& c : cases) {
            const std::string camera =
                "NodeAttribute: 2, \"NodeAttribute::\", \"Camera\" { Properties70: {\n"
                "P: \"CameraProjectionType\", \"enum\", \"\", \"\", " +
                std::string(kind) + "\n} }\n";
            // The camera stands far from the origin. Looking down, it misses the vertical by only
            // 1.6e-7 for each unit of length, whereas coordinates of 5 million are rounded to
            // steps of 9e-10. A target just one unit ahead would lose the bearing within the
            // tolerance below.
            const std::string turned = "P: \"Lcl Rotation\",\"\",\"\",\"A\"," + std::string(c.turn) +
                                       "\n P: \"Lcl Translation\",\"\",\"\",\"A\",3456789,5412345,9\n";
            const Handle<SmoothModelImp> model = Read(Write(
                "plan.fbx", File(Node(1, "Plan", turned, "Camera") + camera, Belongs(1, 0) + Belongs(2, 1))));
            ASSERT_EQ(model->views.size(), 1u);
            const Vector<3> look = model->views[0].direction - ToVector(model->views[0].eye);
            EXPECT_NEAR(look.unit().z, c.z, 1e-4) << c.turn;
            // The height is dropped and the rest brought to length one, because almost nothing
            // remains of it beside a view straight down.
            ExpectNear(ToPoint(Vector<3>{look.x, look.y, 0}.unit()), ToPoint(c.bearing), 1e-3);
        }
}

TEST(ReadFbx, HiddenNodesShowNothingButTheirCamerasSee) {
    for (const char* property : {"Visibility", "Show"}) {
        const std::string hidden = "P: \"" + std::string(property) + "\",\"\",\"\",\"A\",0\n",
                          aside = "P: \"Lcl Translation\",\"\",\"\",\"A\",5,0,0\n";
        // The hidden node and its child share one square. Only the child is moved by 5, so the
        // extent tells which of the two is shown.
        const std::string objects = Square(1) + Node(2, "Cutter", hidden) + Node(3, "Child", aside) +
                                    Node(4, "Front", hidden, "Camera") +
                                    "NodeAttribute: 5, \"NodeAttribute::\", \"Camera\" { }\n";
        const Handle<SmoothModelImp> model =
            Read(Write("hidden.fbx", File(objects, Belongs(2, 0) + Belongs(1, 2) + Belongs(3, 2) +
                                                       Belongs(1, 3) + Belongs(4, 0) + Belongs(5, 4))));
        // A least x of 0 would mean that the hidden node was drawn. Without any square the child
        // would have been hidden along with its parent.
        ExpectNear(model->extent().min, {5, 0, 0});
        EXPECT_EQ(model->views.size(), 1u);
    }
}

TEST(ReadFbx, Units) {
    // The unit is chosen so that the factor comes out handy: a mile of 160934.4 cm is 5280 feet,
    // and a yard 3 feet. Where no unit fits, centimetres take the number as it is. Zero and what
    // is not a number count as one centimetre.
    const struct {
        const char* centimetres;
        double factor;
        LengthUnit unit;
    } cases[] = {
        {"100", 1, Metre},      {"160934.4", 5280, Foot}, {"91.44", 3, Foot},   {"10", 10, Centimetre},
        {"0.1", 1, Millimetre}, {"2.5", 2.5, Centimetre}, {"0", 1, Centimetre}, {"nan", 1, Centimetre},
    };
    for (const auto& c : cases) {
        const std::string setting =
            std::string("P: \"UnitScaleFactor\", \"double\", \"\", \"\", ") + c.centimetres;
        // A scene without objects has to be read without an error as well.
        const ModelUnits units = Read(Write("units.fbx", File("", "", setting)))->units();
        EXPECT_DOUBLE_EQ(units.factor, c.factor) << c.centimetres;
        EXPECT_EQ(units.unit, c.unit) << c.centimetres;
    }
}

TEST(ReadFbx, MaterialsKeepApartWhatTheFileKeepsApart) {
    // Supplies the texts from which names for nameless materials are made, so that the expected
    // names don't depend on a language. It replaces the lookup for the whole program, and has to
    // be taken back after the reading.
    SetTextLookup([](std::uint32_t number, std::wstring& text) {
        text = number == 15999 ? L"%ls material %d" : L" part";
        return number == 15998 || number == 15999;
    });
    const std::string red = "P: \"DiffuseColor\", \"Color\", \"\", \"A\", 1,0,0\n";
    // Number 7 has no material behind it, as the nodes with this mesh own none. A material then
    // has to be made up and named after the node and the number.
    const std::string byPolygon =
        "LayerElementMaterial: 0 { MappingInformationType: \"ByPolygon\"\n"
        "ReferenceInformationType: \"IndexToDirect\"\n Materials: *1 { a: 7 } }\n";
    std::string objects = Square(1) + Square(2, byPolygon), connections;
    objects += Paint(10, "ProxyObject_Brick") + Paint(11, "Brick", red) + Paint(12, "Brick");
    // Three houses share one mesh, and each has a material of its own. Their names come down to
    // Brick in all three cases, once the ProxyObject_ in front of the first is gone.
    for (int i = 0; i < 3; ++i) {
        objects += Node(20 + i, "House [" + std::to_string(i) + "]");
        connections += Belongs(20 + i, 0) + Belongs(1, 20 + i) + Belongs(10 + i, 20 + i);
    }
    objects += Node(30, "House [3]") + Node(31, "Door");
    // The door hangs on the fourth house and uses the same mesh. Its material is therefore named
    // as that of a part of the house, and not after the door.
    connections += Belongs(30, 0) + Belongs(31, 30) + Belongs(2, 30) + Belongs(2, 31);
    const Handle<SmoothModelImp> model = Read(Write("materials.fbx", File(objects, connections)));
    SetTextLookup({});

    const auto& materials = model->materials();
    std::wstring names;
    for (const auto& [name, entry] : materials) names += name + L", ";
    // Numbers keep materials of the same name apart. The number in brackets is cut from the node's
    // name but the blank before it stays, and so there are two blanks.
    EXPECT_EQ(names, L"Brick, Brick 1, Brick 2, House  material 7, House  part material 7, ");
    // With another set of names, the calls of at below would throw and hide the comparison above.
    if (materials.size() != 5) return;
    EXPECT_EQ(materials.at(L"Brick 1").material->colour, (Rgb{1, 0, 0}));
    EXPECT_EQ(materials.at(L"Brick 2").material->colour, (Rgb{0.8, 0.8, 0.8}));
    // The first had no colour of its own and got a new one.
    EXPECT_NE(materials.at(L"Brick").material->colour, (Rgb{0.8, 0.8, 0.8}));
}

// Each has what the classic materials of the file leave out, as the file says: black that glows.
TEST(ReadFbx, MaterialsOfNewerKindsShowTheirSurface) {
    // The defaults make both colours black. A classic material would take them over, and one of
    // another kind must not.
    const std::string classic =
        "Definitions: { ObjectType: \"Material\" { PropertyTemplate: \"FbxSurfacePhong\" { Properties70: {\n"
        "P: \"EmissiveColor\",\"Color\",\"\",\"A\",0,0,0\n P: \"DiffuseColor\",\"Color\",\"\",\"A\",0,0,0 } "
        "} } }\n";
    const std::string glow = "P: \"EmissiveColor\",\"Color\",\"\",\"A\",0,0,0\n", red = "1,0,0\n";
    // A picture at a property of unknown meaning, such as Gloss, is taken for a newer kind when
    // there is no other. For Lambert it is not, as there the place of the picture is known. The
    // fourth case has no colour at all, and must not turn black for that.
    const struct {
        const char* kind;
        std::string properties;
        const char* picture;  // where it belongs, beside one of bumps
        bool isRed, isTextured;
    } cases[] = {
        {"unknown", glow + "P: \"DiffuseColor\",\"Color\",\"\",\"A\"," + red, "DiffuseColor", true, true},
        {"unknown", glow + "P: \"3dsMax|Parameters|base_color\",\"ColorAndAlpha\",\"\",\"A\"," + red,
         "3dsMax|Parameters|base_color_map", true, true},
        {"unknown", "P: \"Tint\",\"ColorRGB\",\"Color\",\"\"," + red, "Gloss", true, true},
        {"unknown", "", "DiffuseColor", false, true},
        {"Lambert", "P: \"DiffuseColor\",\"Color\",\"\",\"A\"," + red, "Gloss", true, false},
    };
    for (const auto& c : cases) {
        const std::string objects = Square(1) + Node(2, "A") +
                                    "Material: 3, \"Material::Wall\", \"\" { ShadingModel: \"" + c.kind +
                                    "\"\n Properties70: {\n" + c.properties +
                                    "} }\nTexture: 4, \"Texture::\", \"\" { FileName: \"bumps.png\" }\n"
                                    "Texture: 5, \"Texture::\", \"\" { FileName: \"" +
                                    (Data / "checker.png").string() + "\" }\n";
        // The texture of bumps is connected first, so a reader that takes the first picture finds
        // the wrong one. It is left out beside Gloss, where the only picture is to be used.
        const std::string links = Belongs(2, 0) + Belongs(1, 2) + Belongs(3, 2) +
                                  (c.picture == std::string("Gloss") ? "" : "C: \"OP\",4,3,\"NormalMap\"\n") +
                                  "C: \"OP\",5,3,\"" + c.picture + "\"\n";
        const Handle<SmoothModelImp> model = Read(Write("newer.fbx", classic + File(objects, links)));
        const Material& wall = *model->materials().at(L"Wall").material;
        EXPECT_EQ(wall.colour == (Rgb{1, 0, 0}), c.isRed) << c.kind << c.properties;
        EXPECT_NE(wall.colour, (Rgb{0, 0, 0})) << c.kind << c.properties;
        EXPECT_EQ(bool(wall.texture), c.isTextured) << c.kind << c.properties;
    }
}

TEST(ReadFbx, FacesFindTheirMaterialsByNumber) {
    for (const char* reference : {"IndexToDirect", "Direct"}) {
        // Two triangles, both with number 1. Counting starts at 0 in the order of the connections,
        // so that is Stone, the second material of the node. The numbers mean the same when the
        // reference is called Direct.
        const std::string mesh =
            "Geometry: 1, \"Geometry::\", \"Mesh\" { Vertices: *12 { a: 0,0,0,1,0,0,1,1,0,0,1,0 }\n"
            "PolygonVertexIndex: *6 { a: 0,1,-3,0,2,-4 }\n"
            "LayerElementMaterial: 0 { MappingInformationType: \"ByPolygon\"\n ReferenceInformationType: \"" +
            std::string(reference) +
            "\"\n Materials: *2 { a: 1,1 } }\n"
            "Layer: 0 { LayerElement: { Type: \"LayerElementMaterial\"\n TypedIndex: 0 } } }\n";
        const Handle<SmoothModelImp> model =
            Read(Write("numbers.fbx", File(mesh + Node(2, "A") + Paint(3, "Brick") + Paint(4, "Stone"),
                                           Belongs(2, 0) + Belongs(1, 2) + Belongs(3, 2) + Belongs(4, 2))));
        for (const Triangle& triangle : model->triangles())
            EXPECT_EQ(triangle.face->material->name, L"Stone") << reference;
    }
}

// Programs unpack the pictures of a model into a folder beside it, and whole projects are renamed or handed
// on.
TEST(ReadFbx, TexturesAreFoundByEachOfTheirNames) {
    // Named like the model, but with another ending: the folder that belongs to names.fbx.
    const std::filesystem::path media = std::filesystem::temp_directory_path() / "names.fbm";
    std::filesystem::create_directories(media);
    std::filesystem::copy_file(Data / "checker.png", media / "wall.png");
    // An ordinary folder beside the model. A picture is found there by the last folder of its path
    // together with its name.
    const std::filesystem::path moved = std::filesystem::temp_directory_path() / "textures";
    std::filesystem::create_directories(moved);
    std::filesystem::copy_file(Data / "checker.png", moved / "moved.png");
    // In turn: only the last part of a Windows path fits, then the last folder and the name, then
    // the name stands in the Video alone, and at last in a property of the texture. The fourth has
    // no Video, so the connection from 5 leads nowhere and must do no harm.
    for (const char* texture :
         {"{ FileName: \"C:\\Work\\wall.png\" }\nVideo: 5, \"Video::\", \"Clip\" { }\n",
          "{ FileName: \"/home/anna/kitchen/textures/moved.png\" }\nVideo: 5, \"Video::\", \"Clip\" { }\n",
          "{ FileName: \"\" }\nVideo: 5, \"Video::\", \"Clip\" { Filename: \"wall.png\" }\n",
          "{ Properties70: { P: \"Path\",\"KString\",\"XRefUrl\",\"\",\"wall.png\" } }\n"}) {
        const std::string objects =
            Square(1) + Node(2, "A") + Paint(3, "Wall") + "Texture: 4, \"Texture::\", \"\" " + texture;
        const std::string links = Belongs(2, 0) + Belongs(1, 2) + Belongs(3, 2) + Belongs(5, 4) +
                                  "C: \"OP\",4,3,\"DiffuseColor\"\n";
        const Handle<SmoothModelImp> model = Read(Write("names.fbx", File(objects, links)));
        EXPECT_TRUE(model->materials().at(L"Wall").material->texture) << texture;
    }
    LeftOut leftOut;
    const std::string objects = Square(1) + Node(2, "A") + Paint(3, "Wall") +
                                "Texture: 4, \"Texture::\", \"\" { FileName: \"C:\\Work\\gone.png\" }\n";
    const std::string links =
        Belongs(2, 0) + Belongs(1, 2) + Belongs(3, 2) + "C: \"OP\",4,3,\"DiffuseColor\"\n";
    ReadModelFbx(Write("names.fbx", File(objects, links)), *MakeHandle<TestReporter>(), &leftOut);
    // Of the path only the name of the picture is reported, and the model is read all the same.
    EXPECT_EQ(leftOut.pictures, (std::set<std::wstring>{L"gone.png"}));
}

TEST(ReadFbx, NodesPlaceTheirMeshes) {
    // In the first case the turn comes before the move: (1, 0, 0) goes to (0, 1, 0) and then to
    // (5, 1, 0). In the third the corner is itself the pivot, so the turn leaves it where it is.
    // The geometric translation moves the mesh within its node.
    const struct {
        const char* properties;
        Point<3> corner;  // where (1, 0, 0) goes
    } cases[] = {
        {"P: \"Lcl Rotation\",\"\",\"\",\"A\",0,0,90\n P: \"Lcl Translation\",\"\",\"\",\"A\",5,0,0\n",
         {5, 1, 0}},
        {"P: \"Lcl Scaling\",\"\",\"\",\"A\",-2,1,1\n", {-2, 0, 0}},
        {"P: \"RotationPivot\",\"\",\"\",\"\",1,0,0\n P: \"Lcl Rotation\",\"\",\"\",\"A\",0,0,90\n",
         {1, 0, 0}},
        {"P: \"GeometricTranslation\",\"\",\"\",\"\",0,0,3\n", {1, 0, 3}},
        // Turned before everything else, but only with the switch on.
        {"P: \"PreRotation\",\"\",\"\",\"\",0,0,90\n", {1, 0, 0}},
        {"P: \"PreRotation\",\"\",\"\",\"\",0,0,90\n P: \"RotationActive\",\"\",\"\",\"\",1\n", {0, 1, 0}},
    };
    for (const auto& c : cases) {
        const Handle<SmoothModelImp> model = Read(
            Write("nodes.fbx", File(Square(1) + Node(2, "A", c.properties), Belongs(2, 0) + Belongs(1, 2))));
        // Looks for the nearest vertex, so the order in which the reader stores them doesn't
        // matter.
        double nearest = 1e9;
        for (const TriVertex& vertex : model->vertices())
            nearest = std::min(nearest, vertex.position.distance(c.corner));
        EXPECT_LT(nearest, 1e-9) << c.properties;
    }
}

// Seen from the side to which the corners run counter-clockwise in the file, a mirror image looks mirrored
// and not turned inside out.
TEST(ReadFbx, MirroredMeshesKeepTheirOutside) {
    const std::string normals =
        "Geometry: 1, \"Geometry::\", \"Mesh\" { Vertices: *12 { a: 0,0,0,1,0,0,1,1,0,0,1,0 }\n"
        "PolygonVertexIndex: *4 { a: 0,1,2,-4 }\n LayerElementNormal: 0 { MappingInformationType: "
        "\"AllSame\"\n"
        "MappingInformationType: \"ByVertice\"\n ReferenceInformationType: \"Direct\"\n"
        "Normals: *12 { a: 0,0,1,0,0,1,0,0,1,0,0,1 } }\n"
        "Layer: 0 { LayerElement: { Type: \"LayerElementNormal\"\n TypedIndex: 0 } } }\n";
    // An odd number of negative factors reverses the way in which the corners run. With three of
    // them the normal turns round as well, from (0, 0, 1) to (0, 0, -1), and the two must still
    // agree.
    for (const char* scale : {"1,1,1", "-1,1,1", "2,-3,1", "-1,-1,-1"}) {
        const std::string node =
            Node(2, "A", std::string("P: \"Lcl Scaling\",\"\",\"\",\"A\",") + scale + "\n");
        ExpectOutwards(*Read(Write("mirror.fbx", File(normals + node, Belongs(2, 0) + Belongs(1, 2)))));
    }
}

TEST(ReadFbx, CurvedSurfaces) {
    // A quarter of a tube around the z axis, of radius 1 and length 2.
    const std::string tube =
        "Geometry: 1, \"Geometry::\", \"NurbsSurface\" { NurbsSurfaceOrder: 3,2\n Dimensions: 3,2\n Step: "
        "8,1\n"
        "Form: \"Open\",\"Open\"\n"
        "Points: *24 { a: 1,0,0,1, 1,1,0,0.70710678118654752, 0,1,0,1, 1,0,2,1, 1,1,2,0.70710678118654752, "
        "0,1,2,1 }\n"
        "KnotVectorU: *6 { a: 0,0,0,1,1,1 }\n KnotVectorV: *4 { a: 0,0,1,1 } }\n";
    const Handle<SmoothModelImp> model =
        Read(Write("tube.fbx", File(tube + Node(2, "A"), Belongs(2, 0) + Belongs(1, 2))));
    // Eight steps by one make 8 quadrangles, of two triangles each.
    EXPECT_EQ(model->triangles().size(), 16u);
    // The weight of the middle control point is the cosine of 45 degrees. With it the curve is a
    // true arc, so the radius is exact at each sample and not only at the ends.
    for (const TriVertex& vertex : model->vertices())
        EXPECT_NEAR(std::hypot(vertex.position.x, vertex.position.y), 1, 1e-9);
    ExpectOutwards(*model);

    // A square pipe: closed, it has its first control points once, and still four sides.
    const std::string pipe =
        "Geometry: 1, \"Geometry::\", \"Nurb\" { NurbOrder: 2,2\n Dimensions: 4,2\n Step: 1,1\n"
        "Form: \"Closed\",\"Open\"\n"
        "Points: *32 { a: 0,0,0,1, 1,0,0,1, 1,1,0,1, 0,1,0,1, 0,0,1,1, 1,0,1,1, 1,1,1,1, 0,1,1,1 }\n"
        "KnotVectorU: *7 { a: 0,0,1,2,3,4,4 }\n KnotVectorV: *4 { a: 0,0,1,1 } }\n";
    // Four sides of one quadrangle each. If the first control point were not used again at the
    // end, there would be three sides and 6 triangles.
    EXPECT_EQ(
        Read(Write("pipe.fbx", File(pipe + Node(2, "A"), Belongs(2, 0) + Belongs(1, 2))))->triangles().size(),
        8u);

    // Flat patches whose control points stand in a grid from 0 to 3.
    for (const char* type : {"Bezier", "BSpline", "Cardinal", "Linear"}) {
        std::ostringstream patch;
        patch << "Geometry: 1, \"Geometry::\", \"Patch\" { PatchType: \"" << type << "\",\"" << type
              << "\"\n Dimensions: 4,4\n Step: 4,4\n Closed: 0,0\n Points: *64 { a: ";
        // Four by four points with x running faster, each with z = 0 and a weight of 1.
        for (int i = 0; i < 16; ++i) patch << (i ? "," : "") << i % 4 << ',' << i / 4 << ",0,1";
        patch << " } }\n";
        const Handle<SmoothModelImp> flat =
            Read(Write("patch.fbx", File(patch.str() + Node(2, "A"), Belongs(2, 0) + Belongs(1, 2))));
        // Those that don't run through their outer points end at the next ones.
        const bool whole = type[0] == 'L' || type == std::string("Bezier");
        // A B-spline with even knots begins at (1 * 0 + 4 * 1 + 1 * 2) / 6 = 1, and by symmetry
        // ends at 2. A cardinal curve starts at its second point and ends at its last but one.
        ExpectNear(flat->extent().min, whole ? Point<3>{0, 0, 0} : Point<3>{1, 1, 0});
        ExpectNear(flat->extent().max, whole ? Point<3>{3, 3, 0} : Point<3>{2, 2, 0});
    }
}

TEST(ReadFbx, CachedPoints) {
    // Of times -1, 0 and 1. At time 0 the four points are (10, 11, 5), (13, 14, 5), …
    const auto coordinate = [](int time, int i) {
        // Other times have 99 throughout, so a wrong time shows in the extent. At time 0, x runs
        // from 10 to 19 and y from 11 to 20.
        return static_cast<float>(time != 0 ? 99 : i % 3 == 2 ? 5 : 10 + i);
    };
    // One format has its numbers in the machine's own order, and the other with the highest byte
    // first, for which the bytes are turned round.
    const auto raw = [](auto value, bool bigEndian) {
        std::string bytes(reinterpret_cast<const char*>(&value), sizeof value);
        if (bigEndian) std::reverse(bytes.begin(), bytes.end());
        return bytes;
    };
    // The length is given so that the zero at the end of the mark is kept. Behind it stand the
    // version, the number of points, the first time, the step between times and the number of
    // times.
    std::string points("POINTCACHE2\0", 12);
    points += raw(1, false) + raw(4, false) + raw(-1.0f, false) + raw(1.0f, false) + raw(3, false);
    // A mark of four letters, the size of the contents and the contents themselves. Blocks may lie
    // within blocks, as below.
    const auto block = [&](const std::string& mark, const std::string& contents) {
        return mark + raw(static_cast<int>(contents.size()), true) + contents;
    };
    std::string maya = block("FOR4", "CACH" + block("VRSN", std::string("0.1\0", 4)));
    for (int time = -1; time <= 1; ++time) {
        std::string numbers;
        for (int i = 0; i < 12; ++i) {
            points += raw(coordinate(time, i), false);
            numbers += raw(coordinate(time, i), true);
        }
        // Each time holds two channels, each a name followed by its points. The first is full of
        // zeros, so a reader that ignores the name gets the wrong one. Names are filled up with
        // zeros to a multiple of four bytes.
        maya += block("FOR4", "MYCH" + block("TIME", raw(time * 250, true)) +
                                  block("CHNM", std::string("other\0\0\0", 8)) +
                                  block("FVCA", std::string(48, '\0')) +
                                  block("CHNM", std::string("sign\0\0\0\0", 8)) + block("FVCA", numbers));
    }
    Write("cache.pc2", points);
    Write("cache.mc", maya);
    // Only this description is named in the model; the points are looked for in the file of the
    // same name that ends in .mc.
    Write("cache.xml", "<Autodesk_Cache_File/>");
    const auto pipe = Write("pipe.xml", "<Autodesk_Cache_File/>").replace_extension(".mc");
    // To open a pipe for reading waits until someone writes, so the reader would hang here if it
    // didn't look first at what kind of file it is.
    mkfifo(pipe.c_str(), 0600);  // nobody ever writes into it
    for (const auto& [name, type, channel] :
         {std::tuple("cache.pc2", 1, "Channel"), std::tuple("cache.xml", 2, "Channel"),
          std::tuple("cache.xml", 2, "ChannelName"), std::tuple("none.pc2", 1, "Channel"),
          std::tuple("pipe.xml", 2, "Channel")}) {
        const std::string cache =
            "Deformer: 3, \"Deformer::\", \"VertexCacheDeformer\" { Properties70: {\n"
            "P: \"Active\",\"bool\",\"\",\"\",1\n P: \"" +
            std::string(channel) +
            "\",\"KString\",\"\",\"\",\"sign\" } }\n"
            "Cache: 4, \"Cache::\", \"\" { Properties70: { P: \"CacheFileName\",\"KString\",\"\",\"\",\"" +
            std::string(name) + "\"\n P: \"CacheFileType\",\"enum\",\"\",\"\"," + std::to_string(type) +
            " } }\n";
        // The cache belongs to the deformer, the deformer to the mesh, and the mesh to the node.
        const std::string links = Belongs(2, 0) + Belongs(1, 2) + Belongs(3, 1) + Belongs(4, 3);
        const Extent<3> extent =
            Read(Write("cached.fbx", File(Square(1) + Node(2, "A") + cache, links)))->extent();
        const bool missing = !std::string_view(name).starts_with("cache");  // then the points stay
        ExpectNear(extent.min, missing ? Point<3>{0, 0, 0} : Point<3>{10, 11, 5});
        ExpectNear(extent.max, missing ? Point<3>{1, 1, 0} : Point<3>{19, 20, 5});
    }
}

TEST(ReadFbx, PolygonsWithManyCornersAreFilledOnce) {
    // In the U and the L some corners point inwards, so triangles that all start at the first
    // corner would overlap or turn over. The U is a square of 9 without a gap of 1 by 2, which
    // leaves 7.
    const struct {
        const char* points;
        int corners;
        double area;
    } cases[] = {
        {"0,0,0, 2,0,0, 0.5,0.5,0, 0,2,0", 4, 1},                          // an arrow head
        {"0,0,0, 3,0,0, 3,3,0, 2,3,0, 2,1,0, 1,1,0, 1,3,0, 0,3,0", 8, 7},  // a U
        {"0,0,0, 0,0,3, 0,1,3, 0,1,1, 0,3,1, 0,3,0", 6, 5},                // an L, upright
        {"0,0,0, 2,0,0, 3,1,0, 2,2,0, 0,2,0, -1,1,0", 6, 6},               // a convex one
    };
    for (const auto& c : cases) {
        std::ostringstream mesh;
        // The numbers behind the stars are not the true counts: in text, the list itself decides
        // how long it is.
        mesh << "Geometry: 1, \"Geometry::\", \"Mesh\" { Vertices: *1 { a: " << c.points
             << " }\n PolygonVertexIndex: *1 { a: ";
        for (int i = 0; i + 1 < c.corners; ++i) mesh << i << ',';
        // The last corner has the index corners - 1, and ending the polygon makes that -1 -
        // (corners - 1), or -corners.
        mesh << -c.corners << " }\n Layer: 0 { } }\n";
        const Handle<SmoothModelImp> model =
            Read(Write("polygon.fbx", File(mesh.str() + Node(2, "A"), Belongs(2, 0) + Belongs(1, 2))));
        double area = 0;
        // The right sum of areas doesn't suffice, for an overlap might make up for a gap. When the
        // triangles also face the same way as the first one, none has been turned over.
        const Vector<3> up = model->triangles()[0].plane.normal();
        for (const Triangle& triangle : model->triangles()) {
            const auto& k = triangle.corners;
            area += (k[1]->position - k[0]->position).cross(k[2]->position - k[0]->position).length() / 2;
            EXPECT_NEAR(dot(triangle.plane.normal(), up), 1, 1e-9);
        }
        EXPECT_NEAR(area, c.area, 1e-9) << c.points;
    }
}

TEST(ReadFbx, BadFilesAreNamed) {
    // Gives the message of the error, or "none" when the file could be read. Errors of other
    // classes are not caught and make the test fail.
    const auto textOf = [](const std::filesystem::path& file) {
        const auto reporter = MakeHandle<TestReporter>();
        try {
            ReadModelFbx(file, *reporter);
        } catch (const ZuvError& error) {
            return std::wstring(error.wideWhat());
        }
        return std::wstring(L"none");
    };
    std::ifstream in(Data / "blender-y.fbx", std::ios::binary);
    const std::string whole((std::istreambuf_iterator<char>(in)), std::istreambuf_iterator<char>());
    EXPECT_NE(textOf(Write("cut.fbx", whole.substr(0, whole.size() / 2))).find(L"cut.fbx"),
              std::wstring::npos);
    EXPECT_NE(textOf(Write("empty.fbx", "")).find(L"empty.fbx"), std::wstring::npos);
    EXPECT_NE(textOf(Write("text.fbx", "Dear Sir: no")).find(L"text.fbx"), std::wstring::npos);
    EXPECT_NE(textOf("/nowhere/missing.fbx"), L"none");
    EXPECT_NE(textOf(Write("open.fbx", "Objects: {\n\n Model: 1, \"A\", \"B\" {\n")).find(L"line 4"),
              std::wstring::npos);
}

// Parents in a circle, and what points to nothing.
TEST(ReadFbx, SenselessScenesEnd) {
    // 1e999 is too large for a double. Points 7 to 9 don't exist, two polygons have a single
    // corner, and the last one never ends.
    const std::string mesh =
        "Geometry: 1, \"Geometry::\", \"Mesh\" { Vertices: *9 { a: 0,0,0,1,0,0,0,1e999,0 }\n"
        "PolygonVertexIndex: *9 { a: 0,1,-3,7,8,-10,-1,-1,2 }\n Layer: 0 { } }\n";
    const std::string objects = mesh + Node(2, "A") + Node(3, "B") + Node(4, "C");
    // Nodes 2, 3 and 4 belong to one another in a circle, which hangs on the scene through node 2.
    // Objects 98 and 99 don't exist. Following the parts without a limit would never come to an
    // end here.
    const Handle<SmoothModelImp> model =
        Read(Write("circle.fbx", File(objects, Belongs(2, 3) + Belongs(3, 4) + Belongs(4, 2) + Belongs(2, 0) +
                                                   Belongs(1, 3) + Belongs(1, 99) + Belongs(98, 1))));
    // Only the first polygon has corners that exist, and one of them is not finite. It may be kept
    // or dropped; what counts is that the reading ends.
    EXPECT_LE(model->triangles().size(), 1u);
}

TEST(ReadFbx, StopsWhenToldTo) {
    const auto reporter = MakeHandle<TestReporter>();
    // A first run to the end finds out how many reports there are. The stops can then be set to
    // the first, the middle and the very last of them, where the model is all but ready.
    ReadModelFbx(Data / "blender-y.fbx", *reporter);
    for (int stopAt : {1, reporter->calls / 2, reporter->calls}) {
        const auto impatient = MakeHandle<TestReporter>();
        impatient->stopAt = stopAt;
        EXPECT_THROW(ReadModelFbx(Data / "blender-y.fbx", *impatient), Reporter::Abandoned);
    }
}
