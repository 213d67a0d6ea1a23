#include <algorithm>
#include <cmath>

#include "zuvcore/widestring.h"
#include "zuvtarve/fbx/reader.h"
#include "zuvtarve/upright.h"

namespace Zuv::Fbx {

namespace {

constexpr double CentimetresPerInch = 2.54;

double HalfTangent(double degrees) {
    return Angle::fromDegrees(std::min(std::abs(degrees), 179.0) / 2).tan();
}

Vector<3> Row(const Placement& placement, int row) {
    const double* const r = placement.axes[row];
    return {r[0], r[1], r[2]};
}

double OrElse(double value, double otherwise) {
    return std::isfinite(value) && value > 0 ? value : otherwise;
}

// The point that a camera looks at. Of who looks straight down or up, the bearing tells where the picture's
// top is: the angles in files are too rough for that, but the camera's own axes know it.
Vector<3> PointSeen(const Placement& camera, const Vector<3>& target) {
    constexpr double lean = 1e-5;
    const Vector<3> look = target - camera.offset;
    if (!IsUpright(look)) return target;
    const Vector<3> up = Row(camera, 1);
    const Vector<3> bearing = Vector<3>{up.x, up.y, 0} * (look.z < 0 ? 1 : -1);
    if (!(bearing.length() > 0)) return target;
    return camera.offset + Vector<3>{0, 0, look.z} + bearing.unit() * (lean * look.length());
}

// MotionBuilder puts the views of its own windows among the cameras of every file.
bool BelongsToWindow(std::string_view name) {
    constexpr std::string_view windows[] = {"Perspective", "Front", "Back", "Left", "Right", "Top", "Bottom"};
    constexpr std::string_view start = "Producer ";
    return name.starts_with(start) && std::ranges::count(windows, name.substr(start.size())) > 0;
}

}  // namespace

void FbxReader::addCamera(const Object& node, const Object& camera) {
    if (BelongsToWindow(node.name())) return;
    enum Aperture { BothWays, Horizontal, Vertical, ByFocalLength };
    const Placement placement = evaluator_.placement(node);
    // One property holds both numbers, or each has its own.
    const Vector<3> offset =
        camera.vector("FilmOffset", {camera.real("FilmOffsetX", 0), camera.real("FilmOffsetY", 0), 0});
    double width = OrElse(camera.real("FilmWidth", 0.816), 0),
           height = OrElse(camera.real("FilmHeight", 0.612), 0),
           aspect = OrElse(camera.real("FilmAspectRatio", 4.0 / 3), 1),
           zoom = OrElse(camera.real("OrthoZoom", 1), 1);
    const bool isBlenders = scene_.isByBlender(), hasZoom = isBlenders || zoom != 1;
    if (isBlenders) {
        // The width of its film and its zoom belong to the longer side of the picture, and the shape of the
        // film to nothing.
        aspect = OrElse(camera.real("AspectWidth", 320) * camera.real("PixelAspectRatio", 1) /
                            camera.real("AspectHeight", 200),
                        aspect);
        width *= std::min(aspect, 1.0);
        height = width / aspect;
        zoom *= std::min(aspect, 1.0);
    }
    const int aperture = camera.integer("ApertureMode", Vertical);

    NamedView view;
    view.name = Utf8ToWide(node.name());
    view.eye = ToPoint(placement.offset);
    // Cameras look along their x axis.
    const Vector<3> axis = Row(placement, 0), ahead = axis.length() > 0 ? axis.unit() : axis;
    const Object* const target = node.partAt("LookAtProperty");
    view.direction =
        PointSeen(placement, target ? evaluator_.placement(*target).offset : placement.offset + ahead);
    view.parallel = camera.integer("CameraProjectionType", 0) != 0;
    view.lens = view.parallel ? 0 : 103;
    view.aspect = aspect;
    const double wide = std::sqrt(1 + 1 / (aspect * aspect));
    if (view.parallel) {
        // Programs that set it mean the width of the view, as long as the camera isn't scaled itself.
        const double viewWidth = hasZoom ? zoom * Row(placement, 2).length() : width * CentimetresPerInch;
        view.halfSize = hasZoom ? viewWidth * wide / 2 : std::hypot(width, height) * CentimetresPerInch / 2;
        if (width > 0) view.centre = {offset.x * viewWidth / width, offset.y * viewWidth / width};
        model_->views.push_back(view);
        return;
    }
    if (aperture == BothWays)
        view.centre = {camera.real("OpticalCenterX", 0), camera.real("OpticalCenterY", 0)};
    if (width > 0) view.shiftX = -2 * offset.x / width;
    if (height > 0) view.shiftY = 2 * offset.y / height;
    const double angle = HalfTangent(camera.real("FieldOfView", 25.114999));
    switch (aperture) {
        case BothWays:
            view.halfSize = std::hypot(HalfTangent(camera.real("FieldOfViewX", 40)),
                                       HalfTangent(camera.real("FieldOfViewY", 40)));
            break;
        case Horizontal:
            view.halfSize = angle * wide;
            break;
        case Vertical:
            view.halfSize = angle * std::sqrt(1 + aspect * aspect);
            break;
        case ByFocalLength:
            view.halfSize =
                width * CentimetresPerInch * 10 / 2 / OrElse(camera.real("FocalLength", 34.89), 34.89) * wide;
            break;
        default:
            view.halfSize = 0;
    }
    model_->views.push_back(view);
}

void FbxReader::addLight(const Object& node, const Object& light) {
    enum { Directional = 1 };
    if (light.integer("LightType", 0) != Directional) return;
    const Placement placement = evaluator_.placement(node);
    const Object* const target = node.partAt("LookAtProperty");
    // Lights shine down their y axis.
    const Vector<3> dir =
        target ? placement.offset - evaluator_.placement(*target).offset : Row(placement, 1);

    ModelLight sun;
    const Vector<3> colour = light.vector("Color", {1, 1, 1});
    sun.colour = forScreen({colour.x, colour.y, colour.z});
    sun.intensity = light.real("Intensity", 100);
    sun.on = light.integer("CastLight", 1) != 0;
    sun.castsShadows = light.integer("CastShadows", 1) != 0;
    // Straight from above it has no bearing.
    if (dir.x != 0 || dir.y != 0) sun.azimuth = -Vector<2>{dir.x, dir.y}.bearing();
    if (dir.length() > 0) sun.elevation = -dir.elevation();
    model_->lights.push_back(sun);
}

}  // namespace Zuv::Fbx
