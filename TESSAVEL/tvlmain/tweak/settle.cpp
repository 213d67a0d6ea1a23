#include <cmath>

#include "tvlmain/tweak/tweakdrag.h"

using Zuv::Vector;
using Rotation = Zuv::UniformTransform<3>;
using Rows = Zuv::NonUniformTransform<3>;

namespace {

// A negative scale of the frame is a mirrored cutout.
void settleSigns(CutoutChange& change, const CutoutSource& source) {
    CutoutSettings& settings = change.settings;
    Vector<3>& scale = change.frame.scale;
    const Zuv::IntExtent image = source.imageRect();
    if (source.model && scale.z < 0) {  // mirrored in its depth: turned round, and mirrored across
        settings.twist += Zuv::Angle::fromDegrees(180);
        scale.z = -scale.z;
        scale.x = -scale.x;
    }
    if (scale.x < 0) {
        settings.reflectX = !settings.reflectX;
        if (source.image) settings.hookPoint.x = image.max.x - settings.hookPoint.x;
        scale.x = -scale.x;
    }
    if (scale.y < 0) {
        settings.reflectY = !settings.reflectY;
        if (source.image) settings.hookPoint.y = image.max.y - settings.hookPoint.y;
        scale.y = -scale.y;
    }
}

struct Axes {
    Vector<3> across, second, third;  // of an image: down, away; of a model: away, up
};

Axes mapped(const Axes& axes, const Rotation& turn) {
    Rows rows(turn);
    rows.postMultiply(Rows::makeFromRows(axes.across, axes.second, axes.third));
    return {rows.preMultiply(Vector<3>{1, 0, 0}), rows.preMultiply(Vector<3>{0, 1, 0}),
            rows.preMultiply(Vector<3>{0, 0, 1})};
}

}  // namespace

void SettleInSettings(CutoutChange& change, const CutoutSource& source, double millimetresPerWorldUnit) {
    settleSigns(change, source);
    SurfaceFrame& frame = change.frame;
    CutoutSettings& settings = change.settings;
    const bool isModel = bool(source.model);

    // What the settings turn lies between their scales and the frame.
    Rotation turn = Rotation::makeRotation(isModel ? settings.twist : settings.angle, {0, 0, 1});
    if (isModel) turn.postMultiply(Rotation::makeRotation(settings.angle, {0, 1, 0}));
    Axes axes = mapped(isModel ? Axes{frame.u, frame.w, -frame.v} : Axes{frame.u, frame.v, frame.w}, turn);
    const double across = axes.across.length(), second = axes.second.length(), third = axes.third.length();
    if (!std::isfinite(across * second * third) || across * second * third == 0) return;
    axes = {axes.across / across, axes.second / second, axes.third / third};

    settings.hScale *= frame.scale.x * across;
    settings.vScale *= frame.scale.y * (isModel ? third : second);
    if (isModel) settings.dScale *= frame.scale.z * second;
    frame.scale = {1, 1, 1};
    if (!isModel) {
        axes.third = axes.across.cross(axes.second).unit();
    } else if (dot(axes.across.cross(axes.second), axes.third) < 0) {
        settings.reflectX = !settings.reflectX;
        axes.across = -axes.across;
    }
    // A slanted one has no turn in its settings: that would leave axes of other lengths.
    constexpr double square = 1e-9;
    if (std::abs(dot(axes.across, axes.second)) + std::abs(dot(axes.second, axes.third)) +
            std::abs(dot(axes.third, axes.across)) >
        square) {
        settings.angle = {};
        if (isModel) settings.twist = {};
        turn = {};
    }
    axes = mapped(axes, turn.inverse());
    frame.u = axes.across;
    frame.v = isModel ? -axes.third : axes.second;
    frame.w = isModel ? axes.second : axes.third;

    const Vector<3> normal = frame.normal.unit();
    frame.origin += (normal - frame.normal) * (settings.offset / millimetresPerWorldUnit);
    frame.normal = normal;
}
