/*
 * Paints full coverage through a fog onto an empty layer and reads the alpha back as the fog's
 * strength. A test first makes a room or a picture, then calls cloud() with its settings, and only
 * then looks at strengthAt() or lets expectStrengths() compare a grid of pixels with a formula.
 * The formulas work in millimetres, like the settings, while the document answers in world units;
 * placeOf() goes from one to the other.
 */
#include "tvlmain/fog/fog.h"

#include <cmath>

#include "tvlmain/fog/fogpick.h"
#include "tvlmain/testing/coverall.h"
#include "tvlmain/testing/testroom.h"

namespace {

using Settings = FogSettings;

class FogInRoom : public StagesOnPicture {
protected:
    void makeRoom(CameraKind kind = CameraKind::Perspective, double lengthScale = 1) {
        // Tests may make several rooms in turn, so an earlier document has to go first.
        if (document.width() != 0) document.reset();
        MakeRoom(document, {kind, 320, 240});
        // MakeRoom isn't told of the scale: the room keeps its size in world units, and just its
        // millimetres change.
        document.camera.lengthScale = lengthScale;
    }
    void cloud(const Settings& settings, const StrokePoint& start = {}) {
        // Without a fresh layer, the alpha of an earlier cloud() would mix with this one's.
        useEmptyLayer();
        SetCurrentFogTool(
            Zuv::MakeHandle<Fog>(settings, [this](const Zuv::Point<3>& point, PixelPoint pixel) {
                reportedPoint = point, reportedPixel = pixel;
            }));
        // The start of the stroke matters to fogs with a dynamicCentre, which put their centre
        // there.
        paint(Zuv::MakeHandle<CoverAll>(), {start});
    }
    double strengthAt(int x, int y) { return painted(x, y).alpha / 255.0; }
    // In millimetres, as settings are.
    Zuv::Point<3> placeOf(const Zuv::Point<3>& world) {
        return ToPoint(ToVector(world) * document.camera.lengthScale);
    }
    Zuv::Point<3> placeAt(int x, int y) {
        return placeOf(document.pixelToWorld(x, y, document.baseDepthAt(x, y)));
    }

    // Compares some pixels with what is expected of their places.
    template <class Expected>
    void expectStrengths(Expected expected) {
        // In a picture of 320 by 240 this takes 11 columns and 6 rows.
        for (int y = 3; y < document.height(); y += 47)
            for (int x = 5; x < document.width(); x += 31) {
                // Without a depth there is no place to hand to the formula.
                if (document.baseDepthAt(x, y) == NoDepth) continue;
                // Clamped here, so that formulas may run past both ends of the fog.
                const double strength = std::clamp(double(expected(placeAt(x, y))), 0.0, 1.0);
                // Alpha comes in steps of 1/255, about 0.0039, so the tolerance allows for one
                // step.
                EXPECT_NEAR(strengthAt(x, y), strength, 0.004) << x << ' ' << y;
            }
    }

    // What the callback in cloud() was last given. Both stay as they are until it is called again.
    Zuv::Point<3> reportedPoint;
    PixelPoint reportedPixel;
};

TEST_F(FogInRoom, ByThePlaceInSpace) {
    const Zuv::Point<3> middle{-1000, -1500, 500};
    // Starts from the defaults each time, so no type inherits what was changed for another.
    const auto set = [](int type, auto change) {
        Settings settings;
        settings.fogType = type;
        change(settings);
        return settings;
    };
    // The last room has two millimetres to a world unit, which shows up lengths that were not
    // converted.
    const std::pair<CameraKind, double> rooms[] = {
        {CameraKind::Perspective, 1}, {CameraKind::CubeMap, 1}, {CameraKind::Perspective, 2}};
    for (const auto& [kind, lengthScale] : rooms) {
        SCOPED_TRACE(testing::Message() << int(kind) << ' ' << lengthScale);
        makeRoom(kind, lengthScale);
        cloud(set(Settings::FogHeight, [](Settings& s) { s.none = 2000, s.full = 500; }));
        expectStrengths([](const Zuv::Point<3>& p) { return (2000 - p.z) / 1500; });

        // fullPoint stays at the origin, so the ramp runs along x from -2000 to 0. Amount lifts
        // its lower end: at x = -1000 the ramp gives 0.5 and the mark keeps 0.25 + 0.75 * 0.5 =
        // 0.625.
        cloud(set(Settings::FogPoints, [](Settings& s) { s.nonePoint = {-2000, 0, 0}, s.amount = 0.25; }));
        expectStrengths(
            [](const Zuv::Point<3>& p) { return 0.25 + 0.75 * std::clamp(p.x / 2000 + 1, 0.0, 1.0); });

        cloud(set(Settings::FogCentre, [&](Settings& s) { s.centre = middle, s.range = 3000; }));
        expectStrengths([&](const Zuv::Point<3>& p) { return 1 - p.distance(middle) / 3000; });

        cloud(set(Settings::FogLine, [&](Settings& s) {
            s.nonePoint = {-1000, -1500, 0}, s.fullPoint = {-1000, -1500, 1000}, s.range = 3000,
            s.dense = false;
        }));
        expectStrengths([&](const Zuv::Point<3>& p) {
            // Distance to the upright piece of line from z = 0 to 1000: the last part is 0 beside
            // it and grows beyond its ends, such as 200 at z = 1200.
            const double v = std::min(
                1.0, std::hypot(p.x + 1000, p.y + 1500, std::max(std::abs(p.z - 500) - 500, 0.0)) / 3000);
            // Lines fade along a curve that keeps 0 and 1 but lifts the middle: 0.5 becomes 0.5 *
            // 1.25 = 0.625.
            return v * (1 + v - v * v);
        });

        // Ahead or, in a panorama, which shows no edges of its faces, from the eye.
        Settings depth;
        const PixelPoint end{300, 100};
        // Sets the full end from a picked pixel. None stays 0, so the strength expected elsewhere
        // is the depth there divided by the depth at that pixel.
        PlaceFog(
            depth, FogPart::Full, document,
            {.pixel = end, .depth = document.baseDepthAt(end.x, end.y), .surface = placeAt(end.x, end.y)});
        cloud(depth);
        const auto depthOf = [&](const Zuv::Point<3>& p) {
            const Zuv::Vector<3> way = p - placeOf(document.camera.eye);
            return kind == CameraKind::CubeMap ? way.length() : dot(way, document.camera.viewDirection);
        };
        expectStrengths([&](const Zuv::Point<3>& p) { return depthOf(p) / depthOf(placeAt(end.x, end.y)); });
    }
}

TEST_F(FogInRoom, ByThePlaceOnTheScreen) {
    makeRoom();
    Settings settings;
    settings.fogType = Settings::FogImageGradient;
    cloud(settings);
    // full2D is {0, 200} by default, so row 100 is halfway, whatever the column.
    EXPECT_NEAR(strengthAt(300, 100), 0.5, 0.003);
    EXPECT_EQ(strengthAt(9, 220), 1);

    settings.fogType = Settings::FogImageCentre;
    settings.dense = false;
    settings.dynamicCentre = true;
    cloud(settings, {100, 100});
    EXPECT_EQ(reportedPixel, (PixelPoint{100, 100}));
    EXPECT_EQ(strengthAt(100, 100), 0);
    // 50 of the 100 pixels of range2D. Not being dense, the fog grows outwards from 0 at the
    // centre, and 150 pixels away it is past its range.
    EXPECT_NEAR(strengthAt(150, 100), 0.5, 0.003);
    EXPECT_EQ(strengthAt(250, 100), 1);

    settings.fogType = Settings::FogImageLine;
    settings.dynamicCentre = false;
    settings.none2D = {50, 100}, settings.full2D = {150, 100};
    cloud(settings);
    EXPECT_EQ(strengthAt(60, 100), 0);
    // 50 pixels beyond the line's end at x = 150: half the range, which the curve for lines lifts
    // to 0.625.
    EXPECT_NEAR(strengthAt(200, 100), 0.625, 0.003);
    settings.infiniteLine = true;
    cloud(settings);
    // The endless line runs through this pixel, so its distance is now 0.
    EXPECT_EQ(strengthAt(200, 100), 0);
}

TEST_F(FogInRoom, TheCentreFollowsTheStroke) {
    makeRoom(CameraKind::Perspective, 2);
    Settings settings;
    settings.fogType = Settings::FogCentre;
    settings.dynamicCentre = true;
    settings.range = 2000;
    settings.centrePickOffset = 500;
    cloud(settings, {160, 220});
    Zuv::Point<3> centre = placeAt(160, 220);
    // Makes sure that the stroke begins on the floor, since the offset is expected straight up
    // from there.
    EXPECT_NEAR(centre.z, 0, 1);
    centre.z += 500;  // over the floor
    EXPECT_LT(reportedPoint.distance(centre), 1);
    expectStrengths([&](const Zuv::Point<3>& p) { return 1 - p.distance(centre) / 2000; });
}

// Between the eye and a far wall hangs a lamp: its glow shows before the wall, unless that stands nearer.
TEST_F(FogInRoom, GlowsInTheAir) {
    makeRoom();
    // Half the wall's depth code gives a place on the same ray, before the wall. The scale is 1
    // here, so world units serve as millimetres.
    const Zuv::Point<3> lamp = document.pixelToWorld(160, 120, document.baseDepthAt(160, 120) / 2);
    Settings settings;
    settings.range = 200;
    settings.atmospheric = true;
    settings.fogType = Settings::FogCentre;
    settings.centre = lamp;
    cloud(settings);
    EXPECT_GT(strengthAt(160, 120), 0.99);
    settings.fogType = Settings::FogLine;
    settings.nonePoint = lamp, settings.fullPoint = lamp + Zuv::Vector<3>{0, 0, 1};
    cloud(settings);
    EXPECT_GT(strengthAt(160, 120), 0.98);
    settings.atmospheric = false;
    cloud(settings);
    // Measured at the surface alone, the wall is out of the lamp's range of 200.
    EXPECT_EQ(strengthAt(160, 120), 0);
}

TEST_F(FogInRoom, WithoutDepthTheViewGoesOnForEver) {
    makePicture(64, 64, [](int, int) { return RgbaPixel{255, 255, 255, 255}; });
    fill(document.baseDepth, [](int, int) { return NoDepth; });
    useEmptyLayer();
    // Full at the far end gives 1, none at the far end 0. Equal ends count as a ramp that doesn't
    // fall, which gives 1 too.
    for (const auto& [none, full, strength] :
         {std::tuple(0.0f, 100.0f, 1.0), {100.0f, 0.0f, 0.0}, {50.0f, 50.0f, 1.0}}) {
        Settings settings;
        settings.none = none, settings.full = full;
        cloud(settings);
        EXPECT_EQ(strengthAt(30, 30), strength) << none;
    }
}

TEST_F(FogInRoom, ColoursInsteadOfFading) {
    makePicture(64, 300, [](int, int) { return RgbaPixel{0, 100, 201, 255}; });
    Settings settings;
    settings.fogType = Settings::FogImageGradient;
    settings.transparent = false;
    settings.colour = {255, 0, 0};
    cloud(settings);
    // Halfway, the mark's own colour and the fog's mix about evenly, while alpha stays 255. Row
    // 250 lies past the full end at 200 and keeps its own colour.
    EXPECT_EQ(painted(9, 100), (RgbaPixel{127, 50, 101, 255}));
    EXPECT_EQ(painted(9, 250), (RgbaPixel{0, 100, 201, 255}));
}

}  // namespace
