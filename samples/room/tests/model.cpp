/*
 * Checks the room's two model files against the room itself. Each is read and rendered through a
 * camera, and for the same pixels rays are sent into a Room with nearest(). Where both show
 * something, and no outline is near, the material's name and the place in space must agree.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "dwg/readmodeldwg.h"
#include "room/room.h"
#include "zuvtarve/cameras.h"
#include "zuvtarve/lights.h"
#include "zuvtarve/testing/picture.h"
#include "zuvtarve/thf/readthf.h"

using namespace SampleRoom;

namespace {

void compareWithRoom(Zuv::SmoothModel& model) {
    constexpr int width = 450, height = 300;
    Zuv::SilentReporter reporter;

    const Point<3> eye{1000, 150, 1520};
    // The numbers are those of RoomCamera: 1.64 is twice its halfWidth, and the angles follow from
    // towards. Rounding them does no harm, as the rays below are taken from this camera too.
    const Zuv::Handle<Zuv::PerspectiveCamera> camera = new Zuv::PerspectiveCamera(
        {width, height, 1.64, 1.64 * height / width, (width - 1) / 2.0, (height - 1) / 2.0}, eye,
        180 - std::atan(0.33) * 180 / M_PI, -8.6, 100, 10000);
    const Zuv::Handle<Zuv::LightSet> lights = new Zuv::LightSet;
    lights->light(0) = new Zuv::AmbientLight({1, 1, 1}, {1, 1, 1});
    const Zuv::Handle<Zuv::Picture> picture = new Zuv::Picture(width, height);
    model.render(*camera, *lights, *picture, reporter, {});

    const Room room;
    std::vector<Hit> hits;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            hits.push_back(room.nearest(eye, (camera->toWorld({double(x), double(y), -1}) - eye).unit()));

    int compared = 0;
    for (int y = 1; y < height - 1; ++y)
        for (int x = 1; x < width - 1; ++x) {
            const std::size_t i = picture->at(x, y);
            const Hit& hit = hits[i];
            // The room here is closed, while WriteDrawing() draws the open one, so pixels that
            // look at a left-out wall or ceiling have no material to compare.
            if (!hit || !picture->materials[i]) continue;
            bool outline = false;
            // The eight neighbours. The loops leave out the border, so that none of these falls
            // outside the picture.
            for (const int step : {-width - 1, -width, -width + 1, -1, 1, width - 1, width, width + 1}) {
                const Hit& other = hits[i + step];
                // Near an edge, a shift of less than a pixel can show another surface. A neighbour
                // counts as one if its normal turns by more than about 53 degrees or it lies over
                // 20 mm off this plane.
                outline |= other.material != hit.material || dot(other.normal, hit.normal) < 0.6 ||
                           std::abs(dot(other.at - hit.at, hit.normal)) > 20;
            }
            if (outline) continue;
            ++compared;
            ASSERT_EQ(picture->materials[i]->name, looks[hit.material].name) << x << " " << y;
            const Point<3> seen = camera->toWorld({double(x), double(y), picture->depths[i]});
            ASSERT_LT(seen.distance(hit.at), 10) << x << " " << y;
        }
    // Without this an empty rendering would pass, since each of its pixels is skipped.
    EXPECT_GT(compared, width * height / 2);
}

}  // namespace

// Models and pictures of the room must show the same things in the same places, or a picture rendered from
// the one would not fit the other.
TEST(SampleRoom, ModelsAndPicturesAreOfTheSameRoom) {
    Zuv::SilentReporter reporter;
    const Zuv::Angle smoothing = Zuv::Angle::fromDegrees(30);
    {
        SCOPED_TRACE("text model");
        compareWithRoom(*Zuv::ReadModelThf(TEST_DATA / "../../room.thf", smoothing, reporter));
    }
    SCOPED_TRACE("drawing");
    compareWithRoom(*Zuv::ReadModelDwg(TEST_DATA / "../../room.dxf", reporter, smoothing, true, false));
}
