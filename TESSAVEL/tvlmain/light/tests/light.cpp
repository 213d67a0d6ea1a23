/*
 * Paints with lights in a test room and checks both the brightness of the pixels and the settings
 * that the strokes report. The fixture's shine paints a stroke on an empty layer and keeps the
 * placed light in reported; expectBrightness then compares the painted alpha with a formula at a
 * grid of pixels. A test has to call makeRoom before it can shine. Lights from fixed() leave the
 * stroke no say, so they suit the tests of brightness, while the last test lets strokes place the
 * lamp.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "tvlmain/light/lastlight.h"
#include "tvlmain/light/lightapplicator.h"
#include "tvlmain/testing/coverall.h"
#include "tvlmain/testing/testroom.h"

namespace {

using Light = LightParameters;
using Zuv::Point;
using Zuv::Vector;

class LightInRoom : public StagesOnPicture {
protected:
    void makeRoom(CameraKind kind = CameraKind::Perspective, double lengthScale = 1) {
        // A test may build several rooms in turn; a document that already has a size is emptied
        // first.
        if (document.width() != 0) document.reset();
        MakeRoom(document, {kind, 320, 240});
        document.camera.lengthScale = lengthScale;
    }
    // A light that no stroke changes.
    static Light fixed(int kind) {
        Light light;
        light.dirMode = kind;
        light.dynamicPosition = false;
        light.fixedDirection = light.fixedRange = true;
        light.dirRange = 3000;
        return light;
    }
    void shine(const Light& light, std::vector<StrokePoint> stroke = {{160, 120}}) {
        useEmptyLayer();
        paint(LightApplicator::create(light, [this](const Light& placed) { reported = placed; }), stroke);
    }
    double brightnessAt(int x, int y) { return painted(x, y).alpha / 255.0; }
    // In millimetres, as settings are.
    Point<3> placeAt(int x, int y) {
        // The document works in world units; the scale turns them into the millimetres in which
        // lamps are given.
        const Point<3> world = document.pixelToWorld(x, y, document.baseDepthAt(x, y));
        return ToPoint(ToVector(world) * document.camera.lengthScale);
    }

    // expected(place, normal), the normal away from the eye, or none at all.
    template <class Expected>
    void expectBrightness(Expected expected) {
        for (int y = 3; y < document.height(); y += 23)
            for (int x = 5; x < document.width(); x += 31) {
                if (document.baseDepthAt(x, y) == NoDepth) {
                    EXPECT_EQ(brightnessAt(x, y), 0) << x << ' ' << y;
                    continue;
                }
                const Point<3> p = placeAt(x, y);
                // The room's surfaces are the planes x = 0, y = 0 and z = 0, and the nearest is
                // the one the pixel shows. A place (-800, -0.2, 600) has the distances 800, 0.2
                // and 600, so it lies on y = 0 with the normal (0, 1, 0).
                std::array<std::pair<double, Vector<3>>, 3> planes{
                    {{std::abs(p.x), {1, 0, 0}}, {std::abs(p.y), {0, 1, 0}}, {std::abs(p.z), {0, 0, -1}}}};
                std::ranges::sort(planes, {}, [](const auto& plane) { return plane.first; });
                // Less than 50 mm from a second plane, a pixel is passed over.
                if (planes[1].first < 50) continue;  // in a corner
                const Vector<3> normal = planes[0].second;
                const double value = expected(p, normal);
                // A negative value means that the surface faces away from the light: it must be
                // dark. Beyond 1 the alpha can't rise. The tolerance of 0.01 is about two and a
                // half steps of alpha.
                EXPECT_NEAR(brightnessAt(x, y), value > 0 ? std::min(value, 1.0) : 0, 0.01) << x << ' ' << y;
            }
    }

    Light reported;
};

TEST_F(LightInRoom, FallsOnSurfacesThatFaceIt) {
    const Point<3> lamp{-1000, -1200, 900};
    // The second room has a scale of 2, so a lamp whose millimetres were taken for world units
    // would fail there.
    for (const auto& [kind, lengthScale] :
         {std::pair(CameraKind::Perspective, 1), {CameraKind::CubeMap, 2}}) {
        SCOPED_TRACE(int(kind));
        makeRoom(kind, lengthScale);
        Light sun = fixed(Light::Directional);
        sun.normal = Vector<3>{-1, -2, 2}.unit();
        sun.intensity = 50;
        shine(sun);
        // The normal points away from the eye and the sun's towards the light, hence the minus;
        // the half is the intensity of 50 percent. On the floor that gives 2/3 halved, so 1/3.
        expectBrightness([&](const Point<3>&, const Vector<3>& n) { return -dot(n, sun.normal) / 2; });

        Light bulb = fixed(Light::Point);
        bulb.dirCentre = lamp;
        // Half is left at 3000 mm and the fall is linear: three quarters at 1500 mm, nothing from
        // 6000 mm on.
        bulb.rangeIntensity = 50;  // so it is dark twice as far away
        const auto ofBulb = [&](const Point<3>& p, const Vector<3>& n) {
            return dot(n, (p - lamp).unit()) * std::max(0.0, 1 - p.distance(lamp) / 6000);
        };
        shine(bulb);
        expectBrightness(ofBulb);

        Light spot = bulb;
        spot.dirMode = Light::Cone;
        spot.normal = {0, 0, -1};
        shine(spot);
        expectBrightness([&](const Point<3>& p, const Vector<3>& n) {
            // The cone shines straight down, so the cosine of the angle off its axis is just the
            // negated z. From axis to edge, off goes from 0 to 1 and the light fades with its
            // square: halfway, at 0.5, three quarters are left.
            const double edge = std::cos(M_PI / 6), inside = -(p - lamp).unit().z;
            const double off = 1 - (inside - edge) / (1 - edge);
            return off < 1 ? ofBulb(p, n) * (1 - off * off) : 0;
        });
        // A cone without any width must leave the whole room dark.
        spot.coneAngle = {};
        shine(spot);
        expectBrightness([](const Point<3>&, const Vector<3>&) { return 0; });
    }
}

TEST_F(LightInRoom, ALineIsBetweenAPointAndOneWithoutEnd) {
    makeRoom();
    const auto pictureOf = [&](const Light& light) {
        shine(light);
        std::vector<int> alphas;
        for (int y = 0; y < document.height(); y += 7)
            for (int x = 0; x < document.width(); x += 7) alphas.push_back(painted(x, y).alpha);
        return alphas;
    };
    const auto expectSame = [](const std::vector<int>& a, const std::vector<int>& b) {
        // The samples of two pictures come in the same order, so they compare by index. ASSERT
        // leaves this lambda at the first difference, so one bad picture doesn't report every
        // sample.
        for (std::size_t i = 0; i < a.size(); ++i) ASSERT_NEAR(a[i], b[i], 2) << i;
    };
    Light line = fixed(Light::Line), point = fixed(Light::Point);
    const Point<3> middle{-1000, -1200, 900};
    const Vector<3> along = Vector<3>{1, 0.2, 0.3}.unit();
    // Changes the shared line and returns a copy, so infiniteLine, when set beforehand, goes
    // along.
    const auto withHalf = [&](double half) {
        line.nonePoint = middle - along * half;
        line.fullPoint = middle + along * half;
        return line;
    };
    point.dirCentre = middle;
    expectSame(pictureOf(withHalf(0.1)), pictureOf(point));
    // Without length the ends give no direction, and still it must look like the point.
    expectSame(pictureOf(withHalf(0)), pictureOf(point));

    // Ends 100 km out to either side stand for a line without end. The infinite one has its ends
    // only 100 mm from the middle: they must count for nothing but the direction.
    const std::vector<int> longLine = pictureOf(withHalf(1e8));
    line.infiniteLine = true;
    expectSame(longLine, pictureOf(withHalf(100)));
    line.infiniteLine = false;
    line.nonePoint = {-1000, 100, -500};  // behind the walls and below the floor
    line.fullPoint = {100, 100, -500};
    shine(line);
    EXPECT_EQ(totalDarkness(), 0);
}

TEST_F(LightInRoom, StrokesSetWhatIsntFixed) {
    makeRoom();
    const PixelPoint floor{160, 200}, wall{60, 60};
    const auto stroke = [](PixelPoint a, PixelPoint b) {
        return std::vector<StrokePoint>{{a.x, a.y}, {b.x, b.y}};
    };
    Light bulb;
    bulb.dirMode = Light::Point;
    bulb.centrePickOffset = 500;
    shine(bulb, stroke(floor, floor));
    // The normal of the floor points down, away from the eye, so an offset of 500 before the
    // surface is 500 up.
    const Point<3> above = placeAt(floor.x, floor.y) + Vector<3>{0, 0, 500};
    EXPECT_LT(reported.dirCentre.distance(above), 1);
    EXPECT_EQ(reported.dirRange, bulb.dirRange) << "a click says nothing of it";
    EXPECT_EQ(GetLastLightDocument(), &document);
    EXPECT_LT(GetLastLightParameters().dirCentre.distance(above), 1);

    // The stroke leaves the picture at x = -20. PlaceLight would change nothing with such an end,
    // so a range up to the wall shows that the point before it was used.
    shine(bulb, {{floor.x, floor.y}, {wall.x, wall.y}, {-20, wall.y}});
    EXPECT_NEAR(reported.dirRange, above.distance(placeAt(wall.x, wall.y)), 1) << "the last point within";
    Light spot = bulb;
    spot.dirMode = Light::Cone;
    shine(spot, stroke(floor, wall));
    // The cone aims from where the lamp hangs to the surface of the wall, not along the stroke
    // from the floor.
    EXPECT_LT((reported.normal - (placeAt(wall.x, wall.y) - above).unit()).length(), 0.001);
    shine(spot, {{-5, -5}});
    EXPECT_EQ(reported.dirCentre, spot.dirCentre) << "it began outside the picture";

    Light tube;
    tube.dirMode = Light::Line;
    shine(tube, stroke(floor, wall));
    EXPECT_LT(reported.fullPoint.distance(placeAt(wall.x, wall.y)), 1);
    EXPECT_EQ(reported.dirRange, tube.dirRange) << "both ends lie on surfaces";
    EXPECT_GT(brightnessAt(floor.x + 20, floor.y), 0.1);
    // Now the wall is at most 500 mm from the line's end. If the stroke set the range, it would
    // fall to that or less, and the floor would get dark.
    tube.centrePickOffset = 500;
    shine(tube, stroke(floor, wall));
    EXPECT_EQ(reported.dirRange, tube.dirRange) << "both ends hang before surfaces";
    EXPECT_GT(brightnessAt(floor.x + 20, floor.y), 0.1);

    Light sun;
    shine(sun, stroke(floor, floor));
    // Clicked on the floor, whose normal points down: the sun is straight above.
    EXPECT_LT((reported.normal - Vector<3>{0, 0, 1}).length(), 0.001);

    cover();
    EXPECT_FALSE(GetLastLightDocument()) << "something else was painted";
}

}  // namespace
