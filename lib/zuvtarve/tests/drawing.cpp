// Pictures and shadows, compared with what plain loops over all triangles find.
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <limits>

#include <gtest/gtest.h>

#include "platform/image.h"
#include "platform/imagefile.h"
#include "zuvcore/random.h"
#include "zuvtarve/imagetexture.h"
#include "zuvtarve/lights.h"
#include "zuvtarve/smoothmodelimp.h"
#include "zuvtarve/testing/picture.h"

using namespace Zuv;

namespace {

// The tests below use fixed pixels such as 90, 5, which must stay inside this size.
constexpr int Width = 97, Height = 61;

using Corners = std::array<Point<3>, 3>;

// Without normals at the corners, the triangle is shaded flat.
void Add(SmoothModel& model, const Corners& corners, const std::wstring& material = L"stone") {
    model.addTriangle(corners, {nullptr, nullptr, nullptr}, material);
}

// Cuts along the line from a to c. The corners must follow each other round the edge, or the two
// halves would face different ways or overlap.
void AddQuad(SmoothModel& model, const Point<3>& a, const Point<3>& b, const Point<3>& c, const Point<3>& d,
             const std::wstring& material = L"stone") {
    Add(model, {a, b, c}, material);
    Add(model, {a, c, d}, material);
}

// Triangles of all sizes about the origin, some through the eye's plane.
Handle<SmoothModelImp> Tangle(int count) {
    // A fixed seed gives the same triangles in each run, so that a failure can be repeated.
    RandomGenerator random(7);
    const auto within = [&](double size) { return (random.unit() * 2 - 1) * size; };
    const Handle<SmoothModelImp> model = MakeHandle<SmoothModelImp>();
    for (int i = 0; i < count; ++i) {
        // One triangle in ten is large, with corners up to 8 from its middle along each axis, the
        // others up to 1.
        const double size = i % 10 == 0 ? 8 : 1;
        const Point<3> middle{within(6), within(6), within(6)};
        Corners corners;
        for (Point<3>& corner : corners)
            corner = middle + Vector<3>{within(size), within(size), within(size)};
        Add(*model, corners);
    }
    model->finishModel();
    return model;
}

// Where a line meets a triangle, in lengths of the direction; infinity where it doesn't. How far from the
// nearest edge, in parts of the triangle, tells doubtful cases.
double Meet(const Triangle& triangle, const Point<3>& from, const Vector<3>& direction, double& clearance) {
    // Solves for the point at distance 0 from the plane. For instance, a start 2 above the plane
    // and a direction that sinks 0.5 per length meet it at -2 / -0.5 = 4. A negative result lies
    // behind the start and is left to the caller.
    const Plane& plane = triangle.plane;
    const double along = -plane.distance(from) / dot(direction, plane.normal());
    const std::array<double, 3> weights = triangle.weights(from + direction * along);
    // Inside the triangle no weight is negative, so the least one tells both whether the point is
    // inside and how near the closest edge is.
    const double least = std::min({weights[0], weights[1], weights[2]});
    // Lowered but not reset, so that a caller can pass one variable through a loop over many
    // triangles and learn the closest call of them all. It must start out large, as with 1. Near
    // misses count as well as near hits.
    clearance = std::min(clearance, std::abs(least));
    return least >= 0 ? along : std::numeric_limits<double>::infinity();
}

Handle<LightSet> DayLight(bool sun = true) {
    const Handle<LightSet> lights = MakeHandle<LightSet>();
    lights->light(0) = new AmbientLight({0.25, 0.25, 0.25}, {0.25, 0.25, 0.25});
    // Shines straight down. It is the one light here that casts shadows, so it is number 0 for
    // shadowed, though it stands at place 1 in the set: shadows are numbered apart from lights.
    if (sun) lights->light(1) = new ParallelLight(0, -90, {0.75, 0.75, 0.75}, true);
    return lights;
}

// The default lights belong to a temporary handle that lasts until the whole expression with the
// call is done. That is enough for rendering, but nothing may hold on to the reference afterwards.
Handle<Picture> Draw(Model& model, const Camera& camera, const RenderOptions& options = {},
                     const Lighting& lighting = *DayLight(), bool packed = false) {
    const Handle<Picture> picture = MakeHandle<Picture>(Width, Height, packed);
    SilentReporter silent;
    model.render(camera, lighting, *picture, silent, options);
    // Holds only if the rows came from the top down without a gap, since Picture counts a row just
    // when it is the next one.
    EXPECT_EQ(picture->rows, Height);
    return picture;
}

// Width and height are in the same proportion as the pixels, so pixels are square, 2 / 61 each
// way. With the plane at distance 1, the view opens 45 degrees up and down from the middle.
PerspectiveCamera::Picture WideView() {
    return {Width, Height, 2.0 * Width / Height, 2, Width / 2.0, Height / 2.0};
}

}  // namespace

TEST(Rendering, ShowsTheNearestTriangleAtEveryPixel) {
    const Handle<SmoothModelImp> model = Tangle(400);
    // In parts of the model's extent, not in world units: here the upper half in y, and most of x
    // and z.
    const Extent<3> half({0.1, 0.5, 0}, {0.8, 1, 0.9});
    const Handle<Camera> within = new PerspectiveCamera(WideView(), {0.3, 0.2, 0.1}, 30, 10, 0, 20);
    const Handle<Camera> parallel = new ParallelCamera(Width, Height, {0, 9, 4}, 10, -20, 12, 12, {}, 10);
    const struct {
        const char* name;
        const Camera& camera;
        double start;  // a view depth before all triangles
        Extent<3> section;
    } cases[] = {{"from within", *within, -1e8, {}},
                 {"parallel", *parallel, -1e3, {}},
                 {"from within, cut", *within, -1e8, half},
                 {"parallel, cut", *parallel, -1e3, half}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        RenderOptions options;
        options.section = c.section;
        const Handle<Picture> picture = Draw(*model, c.camera, options);
        Extent<3> left = model->extent();
        // An empty section means that nothing is cut off, so the extent stays whole.
        if (!c.section.isEmpty())
            for (int k = 0; k < 3; ++k) {
                // Both values are read before the extent changes, as the new ends are each
                // reckoned from the old ones. With low = -10 and size = 20, the parts 0.1 to 0.8
                // become -8 to 6.
                const double low = left.min[k], size = left.max[k] - low;
                left.max[k] = low + size * c.section.max[k];
                left.min[k] = low + size * c.section.min[k];
            }
        int hits = 0;
        for (int y = 0; y < Height; ++y)
            for (int x = 0; x < Width; ++x) {
                const Point<3> from = c.camera.toWorld({double(x), double(y), c.start});
                // Two depths at the same pixel give the pixel's line in the world. Depth grows
                // away from the viewer, so the direction points into the scene and along > 0
                // leaves out what lies on the other side of the start.
                const Vector<3> direction = c.camera.toWorld({double(x), double(y), -1}) - from;
                const Triangle* nearest = nullptr;
                double least = std::numeric_limits<double>::infinity(), clearance = 1;
                for (const Triangle& triangle : model->triangles()) {
                    const double along = Meet(triangle, from, direction, clearance);
                    // The section is applied to the point that was met, not to the triangle as a
                    // whole: a triangle that is partly cut away still shows with the rest, and
                    // behind the missing part the next one must appear.
                    if (along > 0 && along < least && left.contains(from + direction * along)) {
                        least = along;
                        nearest = &triangle;
                    }
                }
                // Somewhere on this line an edge is so near that rounding decides between hit and
                // miss. Such pixels prove nothing and are passed over, even if the edge belongs to
                // a hidden triangle.
                if (clearance < 1e-6) continue;
                // Compares addresses, so the picture must point at the model's own triangles and
                // not at copies.
                ASSERT_EQ(picture->hits[picture->at(x, y)], nearest) << x << ' ' << y;
                if (!nearest) continue;
                ++hits;
                const Point<3> shown =
                    c.camera.toWorld({double(x), double(y), picture->depths[picture->at(x, y)]});
                ASSERT_LT(shown.distance(from + direction * least), 1e-6);
            }
        // At least 296 of the 5917 pixels must have been compared with a triangle; otherwise a run
        // that skipped nearly everything would pass.
        EXPECT_GT(hits, Width * Height / 20);
    }
}

// Slivers, corners where many triangles meet, and some of them behind the eye.
TEST(Rendering, LeavesNoGapsBetweenTriangles) {
    const Handle<SmoothModel> model = NewSmoothModel();
    constexpr int Rings = 90;
    const auto at = [](int i, int j) -> Point<3> {
        // Wrapping i makes the last column use the very same numbers as the first. The angle 2 pi
        // would give slightly different ones, and corners are shared only if they are exactly
        // equal.
        const double a = (i % Rings) * 2 * M_PI / Rings,
                     e = j == Rings ? M_PI / 2 : (j * M_PI / Rings - M_PI / 2);
        // The poles are given outright because the cosine of a rounded pi / 2 isn't quite 0, and
        // each column would get a pole of its own.
        if (j == 0 || j == Rings) return {0, 0, j ? 1.0 : -1.0};
        return {std::cos(a) * std::cos(e), std::sin(a) * std::cos(e), std::sin(e)};
    };
    // In the first and last ring one triangle of each quad has two corners at the pole and so no
    // area; the model leaves it out. The other one is a sliver, and 90 of these meet at each pole.
    for (int j = 0; j < Rings; ++j)
        for (int i = 0; i < Rings; ++i)
            AddQuad(*model, at(i, j), at(i + 1, j), at(i + 1, j + 1), at(i, j + 1));
    model->finishModel();
    // These eyes are inside the closed ball, two of them close to its skin, so whichever way one
    // looks each pixel must hit something. One missing triangle at one pixel is a gap.
    const Point<3> eyes[] = {{0, 0, 0}, {0.3, -0.2, 0.1}, {0, 0, 0.9999}, {0.99, 0, 0}};
    for (const Point<3>& eye : eyes)
        for (int azimuth = 0; azimuth < 360; azimuth += 60)
            for (int elevation : {-90, -30, 0, 90}) {
                const PerspectiveCamera camera(WideView(), eye, azimuth, elevation, 0, 4);
                const Handle<Picture> picture = Draw(*model, camera);
                EXPECT_EQ(std::count(picture->hits.begin(), picture->hits.end(), nullptr), 0)
                    << eye.x << ' ' << azimuth << ' ' << elevation;
            }
}

TEST(Rendering, DrawsTheMaterialsThatAreWanted) {
    const Handle<SmoothModel> model = NewSmoothModel();
    // The last argument keeps the material out of pictures unless the options ask for it. So back
    // shows at first, although front at y = 1 is nearer to the camera at y = 5.
    const Material& front = model->addMaterial(L"front", {1, 0, 0}, true);
    const Material& back = model->addMaterial(L"back", {0, 0.5, 1});
    AddQuad(*model, {-9, 1, -9}, {9, 1, -9}, {9, 1, 9}, {-9, 1, 9}, L"front");
    AddQuad(*model, {-9, 0, -9}, {9, 0, -9}, {9, 0, 9}, {-9, 0, 9}, L"back");
    model->finishModel();
    const ParallelCamera camera(Width, Height, {0, 5, 0}, 0, 0, 4, 4, {}, 6);

    Handle<Picture> picture = Draw(*model, camera, {}, *DayLight(false));
    EXPECT_EQ(picture->materials[0], &back);
    // The material's own colour in bytes: 0.5 * 255 = 127.5 is rounded up to 128.
    const std::uint8_t blue[] = {0, 128, 255};
    EXPECT_TRUE(std::equal(blue, blue + 3, picture->colour(5, 5)));
    EXPECT_EQ(picture->materials[picture->at(Width - 1, Height - 1)], &back) << "up to the last row";

    RenderOptions options;
    // Naming materials brings out the hidden one and leaves out the rest.
    options.materials = {&front};
    options.white = true;
    picture = Draw(*model, camera, options, *DayLight(false), true);
    EXPECT_EQ(picture->materials[0], &front);
    for (int k = 0; k < 4; ++k) EXPECT_EQ(picture->colour(5, 5)[k], 255);

    const Handle<LightSet> dark = MakeHandle<LightSet>();
    EXPECT_EQ(Draw(*model, camera, {}, *dark)->colour(5, 5)[2], 0) << "without any light all is black";
}

TEST(Rendering, LaysClearTexturesOverBlack) {
    // Red, half clear to the left and wholly clear to the right.
    struct Glass final : TextureReference {
        std::uint32_t texelAt(const Point<3>& point) const override {
            // Copied as bytes below, so red comes first and the cover last in memory, whichever
            // byte order the machine has.
            const std::uint8_t texel[] = {200, 0, 0,
                                          std::uint8_t(point.x > 0 ? 128 : 0)};  // x runs to the left
            std::uint32_t pixel;
            std::memcpy(&pixel, texel, 4);
            return pixel;
        }
        // The colour has its light in it already, so the numbers expected below don't depend on
        // the lights.
        bool preLit() const override { return true; }
        Point<2> uvAt(const Point<3>&, const Vector<3>&) const override { return {}; }
        RasterData* raster() const override { return nullptr; }
    };
    const Handle<SmoothModel> model = NewSmoothModel();
    model->addTriangle({{{-50, 0, -50}, {50, 0, -50}, {0, 0, 50}}}, {nullptr, nullptr, nullptr}, L"glass",
                       new Glass);
    model->finishModel();
    const ParallelCamera camera(Width, Height, {0, 5, 0}, 0, 0, 4, 4, {}, 6);
    // The same scene in both forms: three bytes have no room for the cover and need the colour
    // laid over black, four bytes keep colour and cover apart.
    const Handle<Picture> flat = Draw(*model, camera), packed = Draw(*model, camera, {}, *DayLight(), true);
    // 200 * 128 / 255 is 100.4.
    EXPECT_EQ(flat->colour(5, 5)[0], 100);
    EXPECT_NE(flat->hits[flat->at(5, 5)], nullptr);
    // A wholly clear place counts as empty: it keeps no triangle, and its depth is the greatest
    // there is.
    EXPECT_EQ(flat->hits[flat->at(90, 5)], nullptr);
    EXPECT_EQ(flat->depths[flat->at(90, 5)], std::numeric_limits<double>::max());
    EXPECT_EQ(packed->colour(5, 5)[0], 200);
    EXPECT_EQ(packed->colour(5, 5)[3], 128);
}

// A picture lies above a floor, in four strips: clear, nearly clear, nearly opaque, opaque.
TEST(Rendering, ShowsWhatLiesBehindClearPartsOfTextures) {
    constexpr int covers[] = {0, 64, 192, 255};
    std::array<std::uint32_t, 4> texels;
    for (int i = 0; i < 4; ++i)
        texels[i] =
            std::bit_cast<std::uint32_t>(std::array<std::uint8_t, 4>{200, 0, 0, std::uint8_t(covers[i])});
    const std::filesystem::path file = std::filesystem::temp_directory_path() / "strips.png";
    // Lies over the array above, which must stay in place until the file is written.
    const auto image = Platform::Image::over(texels.data(), {.width = 4, .height = 1}, [] {});
    using Platform::operator""_code;
    ASSERT_EQ(Platform::ImageExporter("PNGf"_code, file).write(image), Platform::NoError);
    const Handle<ImageTexture> texture = ImageTexture::load(file);
    ASSERT_TRUE(texture);
    const auto addPicture = [&](SmoothModel& model, double height) {
        for (const std::array<int, 3> corners : {std::array{0, 1, 2}, {0, 2, 3}}) {
            Corners at;
            std::array<Vector<3>, 3> uvs;
            for (int k = 0; k < 3; ++k) {
                // Corners 0 to 3 get the texture's corners (0, 0), (1, 0), (1, 1) and (0, 1).
                // Scaled by 4 they make a square in which each of the four strips is one unit
                // wide, so strip i runs from x = i to i + 1.
                uvs[k] = {corners[k] == 1 || corners[k] == 2 ? 1.0 : 0.0, corners[k] >= 2 ? 1.0 : 0.0, 0};
                at[k] = {4 * uvs[k].x, 4 * uvs[k].y, height};
            }
            model.addTriangle(at, {}, L"picture", texture->makeReference(TextureTransform(1, at, uvs)));
        }
    };

    const ParallelCamera camera(Width, Height, {2, 2, 9}, 0, -90, 6, 6, {2, 2, 0}, 9);
    for (const bool twice : {false, true}) {
        const Handle<SmoothModel> model = NewSmoothModel();
        model->addMaterial(L"floor", {0, 0, 1});
        // The lower picture is added first, so the result can't come from drawing whatever was
        // added last beneath the rest.
        if (twice) addPicture(*model, 0.5);
        addPicture(*model, 1);
        AddQuad(*model, {-1, -1, 0}, {5, -1, 0}, {5, 5, 0}, {-1, 5, 0}, L"floor");
        model->finishModel();
        RenderOptions options;
        for (const bool white : {false, true}) {
            options.white = white;
            const Handle<Picture> flat = Draw(*model, camera, options, *DayLight(false)),
                                  packed = Draw(*model, camera, options, *DayLight(false), true);
            SilentReporter silent;
            // Shadows get the same white setting as the picture, because with it clear parts count
            // as solid and must throw shadows too.
            model->buildShadows(*DayLight(), silent, {}, white);
            for (int i = 0; i < 4; ++i) {
                SCOPED_TRACE(covers[i]);
                // A cover of 128 or more makes a surface solid for material, depth and shadow: 64
                // lets the floor through, 192 doesn't.
                const bool covered = white || covers[i] >= 128;
                // The middle of strip i on the floor. The light falls straight down, so the
                // picture's point above it, 1 higher, is both what the camera sees and what would
                // throw the shadow.
                const Point<3> there{i + 0.5, 1.7, 0},
                    seen = camera.toView(there + Vector<3>{0, 0, covered ? 1.0 : 0});
                const int x = int(std::lround(seen.x)), y = int(std::lround(seen.y));
                EXPECT_EQ(flat->materials[flat->at(x, y)]->name, covered ? L"picture" : L"floor");
                // Rounding to a whole pixel doesn't matter here: floor and picture are square to
                // the view, so depth is the same all over each of them.
                EXPECT_NEAR(flat->depths[flat->at(x, y)], seen.z, 1e-9);
                EXPECT_EQ(model->shadowed(there, 0), covered);
                if (white) continue;
                // What shows through the nearest surface is the next solid one, in its full
                // colour. With 192 once, red is 200 * 192 / 255 = 150.6 and blue 63; with 192
                // twice the lower picture is solid and hides the floor, so red is 200 and blue 0.
                // With 64 the second picture changes nothing: red 50, blue 191.
                const int behind = twice && covers[i] == 192 ? 0 : 255 - covers[i];
                for (const std::uint8_t* colour : {flat->colour(x, y), packed->colour(x, y)}) {
                    EXPECT_NEAR(colour[0], 200 * (twice && covers[i] == 192 ? 255 : covers[i]) / 255, 1);
                    EXPECT_NEAR(colour[2], behind, 1);
                }
                // The floor closes the picture from behind, so nothing clear remains.
                EXPECT_EQ(packed->colour(x, y)[3], 255);
            }
        }
    }
}

TEST(Shadows, FallWhereATriangleLiesBeforeTheLight) {
    const Handle<SmoothModelImp> model = Tangle(3000);
    const Handle<LightSet> lights = DayLight();
    // Place 3 in the set, but shadow number 1, since the lights without shadows aren't counted.
    lights->light(3) = new ParallelLight(40, -30, {1, 1, 1}, true);
    SilentReporter silent;
    model->buildShadows(*lights, silent, Extent<3>({0, 0, 0}, {1, 0.6, 1}));
    // The same height as the section's 0.6 of the extent: from -10 to 10 it would be -4 + 6 = 2.
    // Parts of triangles above it must throw no shadow.
    const double cut = model->extent().min.y * 0.4 + model->extent().max.y * 0.6;
    int shadowed = 0;
    RandomGenerator random(3);
    for (int i = 0; i < 1000; ++i) {
        const Point<3> point{random.unit() * 12 - 6, random.unit() * 12 - 6, random.unit() * 12 - 6};
        for (int light : {0, 1}) {
            const Vector<3> towards = -lights->shadowRay(light).zAxis;
            bool dark = false;
            double clearance = 1;
            for (const Triangle& triangle : model->triangles()) {
                const double along = Meet(triangle, point, towards, clearance);
                if (!std::isfinite(along)) continue;
                // A point almost in a triangle's plane, within the triangle, is doubtful as well,
                // for rounding decides on which side of it the point lies.
                clearance = std::min(clearance, std::abs(along));
                dark |= along > 0 && (point + towards * along).y <= cut;
            }
            if (clearance < 1e-4) continue;
            ASSERT_EQ(model->shadowed(point, light), dark) << i;
            shadowed += dark;
        }
    }
    EXPECT_GT(shadowed, 100);
    // Shadows 0 and 1 were built; a number beyond them means lit.
    EXPECT_FALSE(model->shadowed({}, 2));
}

TEST(Shadows, FollowTheGroundAndTheMaterials) {
    const Handle<SmoothModel> model = NewSmoothModel();
    Material& roof = model->addMaterial(L"roof", {1, 1, 1});
    AddQuad(*model, {-1, -1, 1}, {1, -1, 1}, {1, 1, 1}, {-1, 1, 1}, L"roof");
    AddQuad(*model, {-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}, L"floor");
    model->finishModel();
    SilentReporter silent;
    const Handle<LightSet> lights = DayLight();
    // The roof at z = 1 shades the first point, roof and floor both shade the second.
    const Point<3> onFloor{0.5, 0.2, 0}, below{0.5, 0.2, -0.5};
    model->buildShadows(*lights, silent, {});
    EXPECT_TRUE(model->shadowed(onFloor, 0));
    // Takes effect without building the shadows again. The floor still casts its own, so the point
    // below it stays dark.
    roof.castsShadows = false;
    EXPECT_FALSE(model->shadowed(onFloor, 0));
    EXPECT_TRUE(model->shadowed(below, 0));

    model->addGroundRectangle({-3, -3, -1}, {3, 3, -1}, L"ground");
    model->buildShadows(*lights, silent, {});
    EXPECT_TRUE(model->shadowed({0.5, 0.2, -1}, 0));
    // Taking the ground away drops the shadows altogether, so each place counts as lit until the
    // next build.
    model->removeGroundRectangle();
    EXPECT_FALSE(model->shadowed(below, 0)) << "nobody knows until the shadows are built again";

    struct Stop final : Reporter {
        // True asks for a stop, which buildShadows answers by throwing. The build after it shows
        // that an abandoned one leaves the model fit for use.
        bool progress(int, int, double) override { return true; }
    } stop;
    EXPECT_THROW(model->buildShadows(*lights, stop, {}), Reporter::Abandoned);
    model->buildShadows(*lights, silent, {});
    EXPECT_TRUE(model->shadowed(below, 0));
}

// However coarse the triangles of a round body are, light fades on it as on a round one.
TEST(Shadows, DontStepWhereLightGrazesARoundBody) {
    const Handle<SmoothModel> model = NewSmoothModel();
    constexpr int Rings = 9;
    const auto at = [](int i, int j) -> Vector<3> {
        const double a = i * 2 * M_PI / Rings, e = j * M_PI / Rings - M_PI / 2;
        return {std::cos(a) * std::cos(e), std::sin(a) * std::cos(e), std::sin(e)};
    };
    const auto add = [&](const Vector<3>& a, const Vector<3>& b, const Vector<3>& c) {
        // On a ball about the origin with radius 1, a corner's place is also its normal. The
        // addresses are those of temporaries that last only for the call to add.
        model->addTriangle({ToPoint(a), ToPoint(b), ToPoint(c)}, {&a, &b, &c}, L"ball");
    };
    for (int j = 0; j < Rings; ++j)
        for (int i = 0; i < Rings; ++i) {
            add(at(i, j), at(i + 1, j), at(i + 1, j + 1));
            add(at(i, j), at(i + 1, j + 1), at(i, j + 1));
        }
    model->finishModel();
    const Handle<LightSet> lights = MakeHandle<LightSet>();
    lights->light(0) = new ParallelLight(70, -20, {1, 1, 1}, true);
    const ParallelCamera camera(Width, Height, {0, 5, 0}, 0, 0, 2, 2, {}, 6);
    RenderOptions options;
    const Handle<Picture> plain = Draw(*model, camera, options, *lights);
    options.shadows = true;
    // The body is convex, so no part shades another, and the sides turned away are dark anyway.
    // Shadows must therefore change not a single byte; flat triangles under smooth shading would
    // otherwise show their edges near the rim.
    EXPECT_EQ(Draw(*model, camera, options, *lights)->colours, plain->colours);
}

// A plane of many triangles.
TEST(Shadows, DontStripeTheSurfacesThatThrowThem) {
    const Handle<SmoothModel> model = NewSmoothModel();
    constexpr int Parts = 12;
    for (int i = 0; i < Parts; ++i)
        for (int j = 0; j < Parts; ++j) {
            const auto at = [&](int a, int b) -> Point<3> {
                // Neighbouring quads reach a common corner with the same sum, 0 + 1 or 1 + 0, so
                // the results are exactly equal and the corner is shared.
                const double x = 7.3 * (a + i) / Parts, y = 5.1 * (b + j) / Parts;
                return {x, y, 0.3 * x + 0.7 * y};
            };
            AddQuad(*model, at(0, 0), at(1, 0), at(1, 1), at(0, 1));
        }
    model->finishModel();
    const Handle<LightSet> lights = MakeHandle<LightSet>();
    lights->light(0) = new ParallelLight(33, -41, {1, 1, 1}, true);
    RenderOptions options;
    // White leaves nothing but shadow that could darken a pixel, so a surface that shaded itself
    // would show as a value below 255.
    options.shadows = options.white = true;
    const PerspectiveCamera camera(WideView(), {3, 2, 9}, 12, -80, 0, 20);
    const Handle<Picture> picture = Draw(*model, camera, options, *lights);
    int hits = 0;
    for (int y = 0; y < Height; ++y)
        for (int x = 0; x < Width; ++x)
            if (picture->hits[picture->at(x, y)]) {
                ++hits;
                ASSERT_EQ(picture->colour(x, y)[0], 255) << x << ' ' << y;
            }
    EXPECT_GT(hits, 500);
}
