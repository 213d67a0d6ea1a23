/*
 * Turns the settings of a view into the camera and lights that draw it, and makes those of
 * panoramas and thumbnails too. Eyes and targets are normalised and go through the ModelPlace
 * before a camera gets them. Directions become an azimuth, 0 towards -y and 90 towards +x, and an
 * elevation that is negative when looking down. Nothing is kept between calls.
 */
#include "tarvek/view/scene.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "tarvek/app/viewerpreferences.h"

using namespace Zuv;
using Size = ::PictureSize;

namespace {

constexpr double degree = std::numbers::pi / 180;

double clipReach(const ModelPlace& place) { return place.sceneSize * Preferences().clipFactor / 100; }

// The way the plane of the picture faces, unless it is square to the view.
std::optional<Vector<3>> pictureNormal(int kind, const Vector<3>& d) {
    if (kind == ViewParameters::UprightPicture) {
        // The cross product's length is the sine of the angle to the vertical. Within about 10
        // degrees of it the horizontal part of d is too short for a useful normal, so the picture
        // stays square to the view.
        const bool isSteep = d.unit().cross({0, 0, 1}).length() < 10 * degree;
        return isSteep ? -d.unit() : Vector<3>{-d.x, -d.y, 0}.unit();
    }
    if (kind == ViewParameters::AxisPicture) {
        const double x = std::abs(d.x), y = std::abs(d.y), z = std::abs(d.z);
        // The longest component wins. In a tie y goes first, then x.
        const int axis = z <= x ? (x <= y ? 1 : 0) : (y < z ? 2 : 1);
        Vector<3> normal;
        // Points against the sight: {0.2, -0.9, 0.4} gives {0, 1, 0}.
        normal[axis] = d[axis] <= 0 ? 1 : -1;
        return normal;
    }
    return {};
}

Rgb grey(double level) { return {level, level, level}; }

void addLight(LightSet& lights, std::size_t place, double azimuth, double elevation, double level,
              bool castsShadows) {
    lights.light(place) = MakeHandle<ParallelLight>(azimuth, elevation, grey(level), castsShadows);
}

// The way the thumbnails look.
double thumbnailAzimuth(int orientationCode) {
    switch (orientationCode) {
        case 3:
            return 90;
        case 4:
            return -90;
        case 5:
            return 180;
        default:
            return 0;
    }
}

}  // namespace

double ElevationAngle(const Vector<3>& v) { return std::atan2(v.z, std::hypot(v.x, v.y)) / degree; }

Handle<Camera> CameraForView(const ModelPlace& place, const ViewParameters& view, Size output, Size picture) {
    // The lens is half the picture's diagonal at distance 1: 800 by 600 with a lens of 0.5 gives
    // 0.8 by 0.6.
    const double corner = view.lens / std::hypot(output.width, output.height);
    const double width = 2 * output.width * corner, height = 2 * output.height * corner;
    const Vector<3> d = view.direction();
    const double azimuth = std::atan2(d.x, -d.y) / degree, elevation = ElevationAngle(d);
    const double reach = clipReach(place);
    if (view.parallel)
        return MakeHandle<ParallelCamera>(picture.width, picture.height, place.toModel(view.target), azimuth,
                                          elevation, place.size * width * ViewParameters::ParallelLens,
                                          place.size * height * ViewParameters::ParallelLens, place.centre,
                                          reach);

    const auto normal = pictureNormal(view.perspectiveKind, d);
    // Shifts count in halves of the picture, whatever its size: 0.4 in 800 pixels puts the centre
    // at 560.
    const PerspectiveCamera::Picture plane{picture.width,
                                           picture.height,
                                           width,
                                           height,
                                           (view.centreShiftX + 1) * picture.width / 2,
                                           (view.centreShiftY + 1) * picture.height / 2};
    return MakeHandle<PerspectiveCamera>(plane, place.toModel(view.eye),
                                         normal ? Ray(azimuth, elevation, *normal) : Ray(azimuth, elevation),
                                         place.centre, reach, Preferences().frontClip);
}

Handle<Lighting> LightsForView(const ViewParameters& view) {
    auto lights = MakeHandle<LightSet>();
    std::size_t place = 0;
    lights->light(place++) = MakeHandle<AmbientLight>(grey(view.ambientUp), grey(view.ambientDown));
    // Lights that are off take no place, so the places stay consecutive. A ViewLight tells where
    // light comes from, a ParallelLight where it goes, hence the minus signs.
    for (const ViewLight& light : view.lights)
        if (light.intensity != 0)
            addLight(*lights, place++, -light.azimuth, -light.elevation, light.intensity, light.castsShadows);
    return lights;
}

void ViewWholeModel(ViewParameters& view, Size output) {
    view.lens = 0.364;  // 40 degrees from corner to corner
    // The shorter side limits the fit. For 800 by 600 this is atan(0.364 * 0.6), about 12.3
    // degrees, which puts the eye about 4.69 radii from the middle.
    const double half = std::atan(view.lens * std::min(output.width, output.height) /
                                  std::hypot(output.width, output.height));
    view.target = {};
    view.centreShiftX = view.centreShiftY = 0;
    view.eye = ToPoint(Vector<3>{-1.75, -1.75, 1.43}.unit() / std::sin(half));
    view.parallel = false;
    view.perspectiveKind = ViewParameters::Ordinary;
}

std::array<Handle<Camera>, 6> PanoramaCameras(const ModelPlace& place, const ViewParameters& view,
                                              int faceSize) {
    // The middles of the outermost pixels lie 45 degrees off the axis.
    const double side = 2.0 * faceSize / (faceSize - 1), middle = (faceSize - 1) / 2.0;
    const Point<3> eye = place.toModel(view.eye);
    // Reaches past the centre to the far side of the clipping sphere, so one distance serves the
    // six directions.
    const double farthest = eye.distance(place.centre) + clipReach(place);
    constexpr double directions[6][2] = {{0, 0}, {270, 0}, {180, 0}, {90, 0}, {0, 90}, {0, -90}};
    std::array<Handle<Camera>, 6> cameras;
    std::ranges::transform(directions, cameras.begin(), [&](const auto& angles) -> Handle<Camera> {
        return MakeHandle<PerspectiveCamera>(
            PerspectiveCamera::Picture{faceSize, faceSize, side, side, middle, middle}, eye, angles[0],
            angles[1], 0, farthest);
    });
    return cameras;
}

Handle<Camera> ThumbnailCamera(const ModelPlace& place, const Thumbnails& thumbnails, ThumbnailKind kind,
                               Size picture) {
    const double elevation = kind == ThumbnailKind::Elevation ? 0 : thumbnails.planSense == 2 ? 90 : -90;
    // A scale of 60 and a size of 250 give about 4.17, so 200 pixels show about 833 of the model.
    const double unit = place.size / thumbnails.of(kind).scale;  // of a pixel, in the model
    return MakeHandle<ParallelCamera>(
        picture.width, picture.height, place.toModel(ToPoint(-thumbnails.offset)),
        thumbnailAzimuth(thumbnails.orientationCode), elevation, unit * picture.width, unit * picture.height,
        place.centre, place.sceneSize);
}

Handle<Lighting> ThumbnailLights(const Thumbnails& thumbnails, ThumbnailKind kind) {
    // For the plan from above and from below, then the elevations.
    constexpr double angles[][2] = {{330, -60}, {330, 60}, {70, -30}, {240, -30}, {150, -30}, {330, -30}};
    const int code = kind == ThumbnailKind::Plan ? thumbnails.planSense : thumbnails.orientationCode;
    // Codes start at 1. The clamp keeps others from reading outside the table.
    const auto& [azimuth, elevation] = angles[std::clamp(code, 1, 6) - 1];
    auto lights = MakeHandle<LightSet>();
    lights->light(0) = MakeHandle<AmbientLight>(grey(0.4), grey(0.3));
    addLight(*lights, 1, azimuth, elevation, 0.6, false);
    return lights;
}
