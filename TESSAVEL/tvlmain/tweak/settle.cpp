/*
 * Moves scale, mirroring and the lengths of the axes out of the frame of a change and into the
 * settings, without moving the cutout. Signs come first, since they can alter the twist from which
 * the turn is computed; then the axes are measured as turned, brought to length one and turned
 * back.
 */
#include <cmath>

#include "tvlmain/cutout/cutouthook.h"
#include "tvlmain/cutout/cutoutplacement.h"
#include "tvlmain/tweak/tweakdrag.h"

using Zuv::Vector;
using Rotation = Zuv::UniformTransform<3>;

namespace {

// A negative scale of the frame is a mirrored cutout.
void settleSigns(CutoutChange& change, const CutoutSource& source) {
    CutoutSettings& settings = change.settings;
    Vector<3>& scale = change.frame.scale;
    const Zuv::IntExtent image = source.imageRect();
    // With x negative as well, nothing is mirrored in the end: a scale of -1, 1, -1 is just half a
    // turn, and reflectX stays as it was.
    if (source.model && scale.z < 0) {  // mirrored in its depth: turned round, and mirrored across
        settings.twist += Zuv::Angle::fromDegrees(180);
        scale.z = -scale.z;
        scale.x = -scale.x;
    }
    if (scale.x < 0) {
        settings.reflectX = !settings.reflectX;
        // The hook goes along with the picture: where that ends at 60, 25 becomes 35.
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

}  // namespace

void SettleInSettings(CutoutChange& change, const CutoutSource& source, double millimetresPerWorldUnit) {
    settleSigns(change, source);
    SurfaceFrame& frame = change.frame;
    CutoutSettings& settings = change.settings;
    const bool isModel = bool(source.model);

    Rotation turn = TurnOfCutout(settings, isModel);
    const SurfaceFrame turned = TurnCutoutFrame(frame, turn, isModel);
    Axes axes = isModel ? Axes{turned.u, turned.w, -turned.v} : Axes{turned.u, turned.v, turned.w};
    const double across = axes.across.length(), second = axes.second.length(), third = axes.third.length();
    // Such lengths can't be divided by. The signs are settled by then, but the scale stays in the
    // frame.
    if (!std::isfinite(across * second * third) || across * second * third == 0) return;
    axes = {axes.across / across, axes.second / second, axes.third / third};

    settings.hScale *= frame.scale.x * across;
    settings.vScale *= frame.scale.y * (isModel ? third : second);
    if (isModel) settings.dScale *= frame.scale.z * second;
    TakeScaleIntoSize(settings);
    frame.scale = {1, 1, 1};
    if (!isModel) {
        axes.third = axes.across.cross(axes.second).unit();
    } else if (dot(axes.across.cross(axes.second), axes.third) < 0) {
        // No turn makes a right-handed set of axes left-handed, so this has to be mirroring.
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
    frame.u = axes.across;
    frame.v = isModel ? -axes.third : axes.second;
    frame.w = isModel ? axes.second : axes.third;
    // Takes off the turn that the settings will add again.
    frame = TurnCutoutFrame(frame, turn.inverse(), isModel);

    const Vector<3> normal = frame.normal.unit();
    // Keeps origin minus normal times offset where it was. With a normal of length 2 and an offset
    // of 10 world units, the origin goes back by 10.
    frame.origin += (normal - frame.normal) * (settings.offset / millimetresPerWorldUnit);
    frame.normal = normal;
}
