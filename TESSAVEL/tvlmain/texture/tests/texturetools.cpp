/*
 * Checks that textures land where geometry says, in single views and in panoramas, whose six
 * square faces lie side by side in one strip. The PlaneMapping tests ask the mapping directly,
 * while the TextureTools tests paint a document and look at its pixels, often beside the points of
 * the world that their depths stand for. Bricks serves as a picture; Coordinates, Boxes and
 * Footprints are textures whose colour tells where or how widely they were sampled. World lengths
 * are in millimetres.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "tvlmain/import/rasterimport.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/texture/tests/texturestrokes.h"
#include "tvlmain/texture/texturesettings.h"
#include "tvlmain/texture/texturetool2d.h"
#include "tvlmain/texture/texturetool3d.h"
#include "tvlmain/texture/texturetoolplane.h"
#include "zuvvumo/cubemap.h"

namespace {

// Red bricks in white mortar, 8 by 4 of them on 2 by 1 metres.
constexpr int BrickTexels = 256;
Zuv::Handle<RasterTexture> Bricks() {
    RasterArray image;
    image.width = BrickTexels;
    image.height = BrickTexels / 2;
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x) {
            // Odd courses are shifted by 16 texels, half a brick. Wrapping at 256 gives both parts
            // of a brick that crosses the right edge one number, so that tiles join without a
            // seam: in course 1, x 250 gives 266, hence 10 and brick 0 + 5.
            const int course = y / 16, along = x + (course % 2) * 16, brick = (along % 256) / 32 + course * 5;
            const bool mortar = y % 16 < 2 || along % 32 < 2;
            // The remainder stays below 40, so the brightest red is 150 + 39 and nothing overflows
            // a byte.
            const auto shade = [&](int c) { return std::uint8_t(c + brick * 37 % 40); };
            image.colour.push_back(mortar ? RgbPixel{230, 225, 215}
                                          : RgbPixel{shade(150), shade(60), shade(40)});
        }
    return MakeTexture(image, TextureKind::Tiled);
}

SurfaceTexture twoMetres(int mode) {
    SurfaceTexture settings;
    settings.mode = mode;
    // That is 2000 / 256 = 7.8125 millimetres for a texel, both ways.
    settings.texelWidth = settings.texelHeight = 2000.0 / BrickTexels;
    return settings;
}

}  // namespace

// Where a plane shows, the texture is what it has at that point of the world.
TEST(PlaneMapping, ShowsPlanesInTruePerspective) {
    TestDocument document;
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap}) {
        // The same document serves one camera after the other, so the last room has to go first; a
        // width of 0 means there is none yet.
        if (document.width() != 0) document.reset();
        MakeRoom(document, {kind, 100, 80});
        const Zuv::Plane surface({0.2, 0.3, 1}, {100, 200, 300});
        const TextureFrame frame{{0.01, 0.002, 0}, {0, 0.01, -0.003}, {5, 7}};
        const auto projection = document.projection();
        const PlaneMapping mapping(surface, frame, *projection);
        const WorldPlane plane(surface, document, 0);
        int seen = 0;
        for (int y = 0; y < document.height(); y += 7)
            for (int x = 0; x < document.width(); x += 7) {
                bool inFront = false;
                const Zuv::Point<3> point = plane.pointAt(x, y, inFront);
                // Behind the viewer the plane has no point to compare. The count below makes sure
                // that enough pixels remain.
                if (!inFront) continue;
                const Zuv::Point<2> is = mapping.textureAt(x, y),
                                    ought = frame.at(projection->pixelToWorld(point));
                // Coordinates grow without bound towards the horizon, and the tolerance grows with
                // them: at (3000, 1000) it is about 0.004.
                const double exact = 1e-6 * (1 + std::abs(ought.x) + std::abs(ought.y));
                ASSERT_NEAR(is.x, ought.x, exact) << int(kind) << ' ' << x << ' ' << y;
                ASSERT_NEAR(is.y, ought.y, exact);
                ++seen;
            }
        EXPECT_GT(seen, 10);
    }
}

// Over the edges of a panorama's faces, too, and for pixels as for strips.
TEST(PlaneMapping, RowsAreWhatSinglePixelsAre) {
    TestDocument document;
    MakeRoom(document, {CameraKind::CubeMap, 0, 60});
    const auto texture = Bricks();
    PlaneMapping mapping(Zuv::Plane({0.2, 0.3, 1}, {100, 200, 300}), {{0.1, 0.02, 0}, {0, 0.1, -0.03}, {}},
                         *document.projection());
    // Plain pixels come first, as nothing here takes the quad away again once it is set.
    for (const bool isStrip : {false, true}) {
        std::array<Zuv::Vector<3>, 6> steps;
        for (int face = 0; face < 6; ++face)
            steps[std::size_t(face)] = CubeStepOnFace(60, 1, {0.8, 0.6}, face);
        if (isStrip) mapping.setSampleQuad(steps, 3);
        // Rows start at x 5 and run to the end of the strip, crossing from face to face at 60, 120
        // and so on.
        std::vector<TextureSample> row(document.width() - 5);
        for (int y = 0; y < document.height(); ++y) {
            mapping.sampleRow(*texture, 5, y, row);
            for (std::size_t i = 0; i < row.size(); ++i) {
                const TextureSample single = mapping.sample(*texture, 5.0 + double(i), y);
                ASSERT_TRUE(row[i].colour == single.colour && row[i].alpha == single.alpha) << i << ' ' << y;
            }
        }
    }
}

// What shows at an edge of a panorama's faces is the same from both of them.
TEST(PlaneMapping, StripsGoOnOverTheEdgesOfFaces) {
    constexpr int s = 200;
    TestDocument document;
    MakeRoom(document, {CameraKind::CubeMap, 0, s});
    const auto texture = Bricks();
    const Zuv::Vector<3> normal{0.2, 0.3, 1};
    // The normal is about 1.063 long, so the plane lies some 1063 millimetres from the eye,
    // wherever the room puts the camera.
    PlaneMapping mapping(Zuv::Plane(normal, document.camera.eye + normal * 1000),
                         {{0.05, 0.01, 0}, {0, 0.05, -0.1}, {}}, *document.projection());
    std::array<Zuv::Vector<3>, 6> steps;
    for (int face = 0; face < 6; ++face) steps[std::size_t(face)] = CubeStepOnFace(s, 1, {0.8, 0.6}, face);
    mapping.setSampleQuad(steps, 20);
    double difference = 0;
    int count = 0;
    for (int x = 0; x < 6 * s; ++x)
        for (int y = 0; y < s; ++y) {
            const PixelPoint copy = CanonicalCubePixel(s, {x, y});
            // A pixel that is its own canonical copy has no twin to be compared with.
            if (copy == PixelPoint{x, y}) continue;
            const TextureSample here = mapping.sample(*texture, x, y),
                                there = mapping.sample(*texture, copy.x, copy.y);
            // Pixels that the plane covers only in part, or not at all, would bring the soft end
            // at the horizon into the average.
            if (here.alpha < 1 || there.alpha < 1) continue;
            difference += std::abs(here.colour.red - there.colour.red);
            ++count;
        }
    EXPECT_GT(count, s);
    EXPECT_LT(difference / count, 1);
}

// A plain colour stays what it is up to the horizon, where it ends softly.
TEST(PlaneMapping, EndsAtTheHorizon) {
    TestDocument document;
    MakeRoom(document, {CameraKind::Perspective, 60, 200});
    const auto texture = Bricks();
    const TextureFrame frame{{0.1, 0, 0}, {0, 0.1, 0}, {}};
    const PlaneMapping floor({{0, 0, 1}, {0, 0, 0}}, frame, *document.projection());
    double covered = 0, before = 0;
    for (int y = 0; y < 200; ++y) {
        const float alpha = floor.sample(*texture, 30, y).alpha;
        EXPECT_GE(alpha, before);
        // Keeps the value for the next row's comparison and adds it as well. The sum counts
        // covered rows, a half covered one as 0.5.
        covered += before = alpha;
    }
    // The row that looks straight ahead.
    double horizon = 0;
    // The last row whose ray still rises, plus one, is the number of rows without floor: if that
    // is row 99, the other 100 should be covered.
    for (int y = 0; y < 200; ++y)
        if (document.projection()->viewingRay(30, y).unit().z > 0) horizon = y + 1;
    EXPECT_NEAR(covered, 200 - horizon, 1);
}

// Tells by its colour where it was looked up.
class Coordinates final : public Texture2d {
public:
    void sample(RgbPixel& colour, float& alpha, double x, double y, double) const override {
        // Texel 0 becomes 128 and the fraction is dropped, so (10, -3) gives red 138 and green
        // 125. Below -128 and above 127 the colour no longer changes.
        const auto part = [](double v) { return std::uint8_t(std::clamp(v + 128, 0.0, 255.0)); };
        colour = {part(x), part(y), 0};
        alpha = 1;
    }
    unsigned channels() const override { return HasColour; }
};
TEST_F(TextureTools, LieOnEachSurfaceOrRunAroundCorners) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::CubeMap})
        for (const int mode : {SurfaceTexture::Autoplane, SurfaceTexture::Autowrapped}) {
            if (document.width() != 0) document.reset();
            MakeRoom(document, {kind, 120, 90});
            SurfaceTexture settings;
            settings.mode = mode;
            settings.texelWidth = 40;
            settings.texelHeight = 50;
            const PixelPoint start{60, 80};  // on the floor
            paintAll(Zuv::MakeHandle<TextureToolPlane>(Zuv::MakeHandle<Coordinates>(), settings,
                                                       TextureThreshold()),
                     start);
            int corners = 0;
            // The row below is read too, so y stops early. The condition on x ends a row before
            // 89, which keeps a panorama to its first face, 90 pixels wide.
            for (int y = 1; y < 89; ++y)
                for (int x = 1; x < 119 && x % 90 != 89; ++x) {
                    const std::uint32_t depth = document.baseDepthAt(x, y),
                                        below = document.baseDepthAt(x, y + 1);
                    if (depth == NoDepth || below == NoDepth) continue;
                    const Zuv::Point<3> p = document.pixelToWorld(x, y, depth),
                                        q = document.pixelToWorld(x, y + 1, below);
                    const RgbaPixel is = document.compositeColourAt(x, y);
                    const bool onFloor = std::abs(p.z) < 1, floorBelow = std::abs(q.z) < 1;
                    if (mode == SurfaceTexture::Autoplane) {
                        // Close to two surfaces at once it is uncertain which of them a pixel
                        // belongs to, so it is passed over: (10, 300, 20) is within 50 of both the
                        // left wall and the floor.
                        if ((std::abs(p.x) < 50) + (std::abs(p.y) < 50) + (std::abs(p.z) < 50) > 1) continue;
                        const bool onLeftWall = std::abs(p.x) < 1;
                        // The texture runs along x on the floor and along -y on the left wall, and
                        // its rows go down the walls with -z. The floor's point (400, 500, 0)
                        // gives 400 / 40 = 10 and -500 / 50 = -10, so red 138 and green 118.
                        const double across = onFloor || !onLeftWall ? p.x : -p.y,
                                     down = onFloor ? -p.y : -p.z;
                        RgbPixel ought;
                        float alpha;
                        Coordinates().sample(ought, alpha, across / 40, down / 50, 1);
                        // Coordinates drops fractions, so a tiny error in the position may move a
                        // colour by one.
                        ASSERT_LE(std::abs(is.red - ought.red), 1) << x << ' ' << y;
                        ASSERT_LE(std::abs(is.green - ought.green), 1) << x << ' ' << y;
                    } else if (!onFloor && floorBelow && std::abs(p.x - p.y) > 200) {
                        const RgbaPixel next = document.compositeColourAt(x, y + 1);
                        // From the foot of a wall to the floor below it the texture may advance
                        // only about as far as the two points lie apart. 40 is the shorter side of
                        // a texel and gives the larger bound: 80 millimetres allow 2 + 2 levels.
                        const double texels = p.distance(q) / 40 + 2;
                        ASSERT_LE(std::abs(is.red - next.red), texels) << x << ' ' << y;
                        ASSERT_LE(std::abs(is.green - next.green), texels) << x << ' ' << y;
                        ++corners;
                    }
                }
            if (mode == SurfaceTexture::Autowrapped) {
                // Without enough such places the checks above would pass by hardly running.
                EXPECT_GT(corners, 20);
            }
        }
}

// Hung by its middle or a corner, wherever it is clicked.
TEST_F(TextureTools, FlatPicturesLieWhereTheStrokeBegins) {
    RasterArray pixels;
    pixels.width = 40, pixels.height = 20;
    pixels.colour.resize(800);
    TextureSettings settings;
    settings.type = TextureSettings::Image;
    settings.mode = TextureSettings::TwoD;
    settings.hookFloat = true;
    settings.repeatX = settings.repeatY = false;
    const TextureImages images{.raster = MakeTexture(pixels, TextureKind::Tiled)};
    const struct {
        CameraKind kind;
        float scale;  // a panorama counts as about five times as wide here
        std::vector<PixelPoint> places;
    } cases[] = {{CameraKind::Perspective, 0.1f, {{60, 45}, {20, 20}}},
                 {CameraKind::CubeMap, 0.02f, {{45, 45}, {180 + 45, 45}, {90, 30}, {270 + 20, 60}}}};
    for (const auto& c : cases) {
        if (document.width() != 0) document.reset();
        MakeRoom(document, {c.kind, 120, 90});
        settings.hScale = settings.vScale = c.scale;
        for (const PixelPoint place : c.places)
            for (const bool byCorner : {false, true}) {
                SCOPED_TRACE(testing::Message() << int(c.kind) << ": " << place.x << ", " << byCorner);
                // The hook is the upper left corner of the picture or its middle, (20, 10) in 40
                // by 20 pixels.
                settings.hookX = byCorner ? 0 : 20, settings.hookY = byCorner ? 0 : 10;
                useEmptyLayer();
                // The document object stays the same, so the placement that the last stroke left
                // must be dropped for this one to begin anew.
                placements.forget();
                paintAll(MakeTextureTool(settings, images), place);
                const auto covers = [&](int right, int down) {
                    return painted(place.x + right, place.y + down).alpha > 127;
                };
                // Down and right of the click there is picture in both cases, up and left of it
                // only when it hangs by its middle.
                EXPECT_TRUE(covers(2, 2));
                EXPECT_EQ(covers(-2, -2), !byCorner);
                EXPECT_FALSE(covers(0, -10) || covers(0, 10));
            }
    }
}

TEST_F(TextureTools, SmallPicturesOfThemLeaveTheStrokeAlone) {
    MakeRoom(document, {.width = 120, .height = 90});
    const TextureImages images{.raster = Bricks()};
    TextureSettings settings;
    settings.type = TextureSettings::Image;
    settings.hScale = settings.vScale = 0.2f;
    settings.size = 100;
    settings.repeatX = settings.repeatY = false;
    for (const int mode : {TextureSettings::TwoD, TextureSettings::Tangent}) {
        settings.mode = mode;
        const auto tool = MakeTextureTool(settings, images);
        tool->beginStroke(100, 80, document);
        // The tool shares this raster, so its anchor shows what the tool does to it. The stroke
        // must have put it outside the first copy, 256 by 128 texels; otherwise a small picture
        // that anchors the raster there could go unnoticed.
        const Zuv::Point<2> painted = images.raster->anchoredAt();
        std::vector<RgbPixel> swatch(16 * 16);
        tool->drawSwatch(16, 16, swatch.data(), {}, {});
        ThumbInfo info{.width = 16, .height = 16};
        tool->thumbnail(info);
        EXPECT_EQ(images.raster->anchoredAt(), painted);
        EXPECT_FALSE(painted.x < BrickTexels && painted.y < BrickTexels / 2) << "the hook has another copy";
    }
}

// What a label shows lies as far from its middle as the way around the tin is long.
TEST_F(TextureTools, LabelsGoAroundTinsWithoutTears) {
    constexpr double radius = 700, height = 1000, texel = 20;
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::CubeMap})
        for (const int sides : {24, 64}) {
            if (document.width() != 0) document.reset();
            MakeRoom(document, {kind, 180, 180, 8000});
            const Zuv::Point<3> eye = document.camera.eye, axis{-1500, -2000, eye.z - 900};
            // Side 0 faces the eye, and the others are counted from it in both directions.
            const double front = std::atan2(eye.y - axis.y, eye.x - axis.x),
                         turn = 2 * std::numbers::pi / sides;
            // A flat side is the chord of its turn: for 24 sides 1400 * sin(7.5°), about 182.7
            // millimetres.
            const double width = 2 * radius * std::sin(turn / 2);

            struct Seen {
                PixelPoint pixel;
                double around;  // millimetres
            };
            std::vector<Seen> tin;
            PixelPoint middle;
            double nearest = height;
            TileBitmapAccess<std::uint32_t> depths(document.baseDepth);
            // A sixth of the sides each way stays within 60 degrees of the front: 9 sides of 24,
            // 21 of 64.
            for (int side = -sides / 6; side <= sides / 6; ++side) {
                const Zuv::Angle way = Zuv::Angle::fromRadians(front + side * turn);
                const Zuv::Vector<3> normal{way.cos(), way.sin(), 0}, along{-way.sin(), way.cos(), 0};
                // The middle of a chord lies nearer to the axis than its ends, at about 694
                // instead of 700 for 24 sides.
                const Zuv::Point<3> centre = axis + normal * (radius * std::cos(turn / 2));
                const WorldPlane plane(Zuv::Plane(normal, centre), document, 0);
                for (int y = 0; y < document.height(); ++y)
                    for (int x = 0; x < document.width(); ++x) {
                        std::uint32_t depth = NoDepth;
                        if (!plane.depthAt(depth, x, y)) continue;
                        const Zuv::Vector<3> at = document.pixelToWorld(x, y, depth) - centre;
                        const double aside = dot(at, along);
                        // The plane goes on beyond the side, which ends at half its width and half
                        // the tin's height.
                        if (std::abs(aside) > width / 2 || std::abs(at.z) > height / 2) continue;
                        // The tin is given to the tool as depth alone, written straight into the
                        // base, so this must be done before painting.
                        depths.write(x, y, depth);
                        // Lengths add up from side to side as if the tin were unrolled: on side 2
                        // of 24, 10 millimetres past its middle, that is 2 * 182.7 + 10, about
                        // 375.
                        tin.push_back({{x, y}, side * width + aside});
                        const double distance = std::hypot(tin.back().around, at.z);
                        // The stroke begins at the pixel nearest to the middle of the front side,
                        // from which around is measured.
                        if (distance < nearest) nearest = distance, middle = {x, y};
                    }
            }
            useEmptyLayer();

            SurfaceTexture settings;
            settings.mode = SurfaceTexture::Autowrapped;
            settings.texelWidth = settings.texelHeight = texel;
            placements.forget();
            paintAll(Zuv::MakeHandle<TextureToolPlane>(Zuv::MakeHandle<Coordinates>(), settings,
                                                       TextureThreshold()),
                     middle);
            // Only differences from the start count, so it doesn't matter which texel lies there.
            // 375 millimetres at 20 for a texel should raise red by about 19.
            const int begin = painted(middle.x, middle.y).red;
            int torn = 0;  // but at the upper corners, where nothing tells how a pixel faces
            for (const Seen& seen : tin)
                torn += std::abs(painted(seen.pixel.x, seen.pixel.y).red - begin - seen.around / texel) > 2;
            EXPECT_GT(tin.size(), 2000);
            EXPECT_LE(torn, 2) << int(kind) << ' ' << sides;
        }
}

// A panorama that is painted with itself stays as it is: nothing is turned, mirrored or shifted.
TEST_F(TextureTools, PanoramasSurroundTheirOwnEye) {
    open("room.vmp");
    const int width = document.width(), height = document.height();
    std::vector<RgbPixel> strip;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const RgbaPixel p = document.baseColourAt(x, y);
            strip.push_back({p.red, p.green, p.blue});
        }
    const auto panorama =
        Zuv::MakeHandle<CubeTexture>(strip, std::vector<std::uint8_t>(), false, width, height, 1.0f);
    paintAll(
        Zuv::MakeHandle<TextureToolCube>(panorama, Zuv::Vector<3>{0, 1, 0}, Zuv::Angle(), TextureThreshold()),
        {10, 10});
    double difference = 0;
    for (int y = 0; y < height; y += 3)
        for (int x = 0; x < width; x += 3)
            difference +=
                std::abs(document.compositeColourAt(x, y).green - document.baseColourAt(x, y).green);
    // Taking every third pixel both ways leaves about a ninth of them, hence the divisor.
    EXPECT_LT(difference / (width * height / 9.0), 4);
}

// Boxes of half a metre that fill space.
class Boxes final : public Texture3d {
public:
    void sample(RgbPixel& colour, float& alpha, double x, double y, double z, double) const override {
        // Rounding down keeps the boxes on both sides of 0 apart, where a cast alone would merge
        // -0.5 and 0.5. An odd negative sum leaves a remainder of -1, which still counts as true.
        const int odd = int(std::floor(x)) + int(std::floor(y)) + int(std::floor(z));
        colour = odd % 2 ? RgbPixel{220, 200, 120} : RgbPixel{60, 90, 140};
        alpha = 1;
    }
    unsigned channels() const override { return HasColour; }
};

// Tells how much of it a pixel sees.
class Footprints final : public Texture3d {
public:
    void sample(RgbPixel& colour, float& alpha, double, double, double, double footprint) const override {
        // A footprint of 0.05 gives a red of 50; from 0.255 on it stays at 255, and differences no
        // longer show.
        colour = {std::uint8_t(std::clamp(footprint * 1000, 0.0, 255.0)), 0, 0};
        alpha = 1;
    }
    unsigned channels() const override { return HasColour; }
};

// Those on the edges of a panorama's faces, which each face sees from its own side.
TEST_F(TextureTools, PixelsThatTwoFacesShowGetOneColour) {
    constexpr int side = 90;
    std::vector<std::pair<std::string, Zuv::Handle<TextureTool>>> tools{
        {"flat", Zuv::MakeHandle<TextureTool2d>(Bricks(), FlatTexture(), TextureThreshold())},
        {"solid", Zuv::MakeHandle<TextureTool3d>(Zuv::MakeHandle<Footprints>(), 500, TextureThreshold())}};
    // Modes are run through by number, so the order of their constants decides which ones are
    // tried.
    for (int mode = SurfaceTexture::Front; mode <= SurfaceTexture::Autoplane; ++mode)
        tools.emplace_back("mode " + std::to_string(mode),
                           Zuv::MakeHandle<TextureToolPlane>(Bricks(), twoMetres(mode), TextureThreshold()));
    for (const auto& [name, tool] : tools) {
        if (document.width() != 0) document.reset();
        MakeRoom(document, {CameraKind::CubeMap, 0, side});
        paintAll(tool, {60, 80});
        int different = 0;
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < 6 * side; ++x) {
                const PixelPoint same = CanonicalCubePixel(side, {x, y});
                // A pixel that is its own canonical one is compared with itself and adds nothing.
                different +=
                    !(document.compositeColourAt(x, y) == document.compositeColourAt(same.x, same.y));
            }
        // In the very corner of two walls it counts which of them the stroke has met before.
        EXPECT_LE(different, 1) << name;
    }
}

// Each pixel has the box that its point of the world lies in, also across the edges of a panorama's faces.
TEST_F(TextureTools, SolidTexturesFillSpace) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::CubeMap}) {
        if (document.width() != 0) document.reset();
        MakeRoom(document, {kind, 120, 90});
        paintAll(Zuv::MakeHandle<TextureTool3d>(Zuv::MakeHandle<Boxes>(), 500, TextureThreshold()), {60, 80});
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) {
                const std::uint32_t depth = document.baseDepthAt(x, y);
                if (depth == NoDepth) continue;
                const Zuv::Point<3> p = document.pixelToWorld(x, y, depth);
                // Within half a millimetre of a border, rounding may decide which box a point
                // gets, so such points are left out: 1000.3 / 500 is only 0.0006 off a whole
                // number.
                const auto isInside = [](double v) {
                    return std::abs(v / 500 - std::round(v / 500)) > 0.001;
                };
                if (!isInside(p.x) || !isInside(p.y) || !isInside(p.z)) continue;
                RgbPixel ought;
                float alpha;
                // The tool was given boxes of 500 millimetres, so dividing by that yields the
                // coordinates it should have sampled. Boxes takes no notice of the footprint, so 0
                // will do.
                Boxes().sample(ought, alpha, p.x / 500, p.y / 500, p.z / 500, 0);
                const RgbaPixel is = document.compositeColourAt(x, y);
                ASSERT_EQ((RgbPixel{is.red, is.green, is.blue}), ought) << x << ' ' << y;
            }
    }
}
