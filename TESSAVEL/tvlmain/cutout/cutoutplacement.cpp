/*
 * Computes where the pixels of an image or the points of a model lie in the world, from the frame
 * on a surface and the settings of the cutout. Both placements are built the same way: the hook
 * goes to the origin, then come the scales, the turn, the frame's axes and at last the shift to
 * the place. Each postMultiply adds a step that acts after those before it, so the order can't be
 * changed. The other functions invert such a placement, move or turn a frame, or lead the blur
 * over the faces of a panorama.
 */
#include "tvlmain/cutout/cutoutplacement.h"

#include <cmath>

#include "tvlmain/cutout/cutoutsettings.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/surfaceframe.h"
#include "zuvvumo/viewproj.h"

using Zuv::Vector;
using Uniform = Zuv::UniformTransform<3>;
using NonUniform = Zuv::NonUniformTransform<3>;

namespace {

// Millimetres for one pixel of the image.
double pixelSize(const CutoutSettings& settings, double width, double height) {
    // An image without width or height makes these divisions infinite or undefined;
    // CutoutImageTransform catches that and uses the scale 0.
    switch (settings.measure) {
        case CutoutSettings::Width:
            return settings.size / width;
        case CutoutSettings::Height:
            return settings.size / height;
        case CutoutSettings::OwnSize:
            return settings.sourceInfo.value / height;
        default:
            return 0;
    }
}

// Millimetres for one unit of the model.
double unitSize(const CutoutSettings& settings, const Vector<3>& box) {
    // The model's x is its width, y its depth and z its height, as axesOf lays them along the
    // frame.
    switch (settings.measure) {
        case CutoutSettings::Width:
            return settings.size / box.x;
        case CutoutSettings::Height:
            return settings.size / box.z;
        case CutoutSettings::Depth:
            return settings.size / box.y;
        case CutoutSettings::ModelUnit:
            return settings.size;
        case CutoutSettings::OwnSize:
            return settings.sourceInfo.value;
        default:
            return 0;
    }
}

// The frame's axes as those of a model, or of an image, go along them.
NonUniform axesOf(const SurfaceFrame& frame, bool isModel) {
    // The rows tell where x, y and z go. A model's z goes against v, because v points down as the
    // rows of an image do.
    return isModel ? NonUniform::makeFromRows(frame.u, frame.w, -frame.v)
                   : NonUniform::makeFromRows(frame.u, frame.v, frame.w);
}

}  // namespace

SurfaceFrameOptions CutoutSettings::frameOptions() const {
    return {.fixedAxes = axisAligned, .viewFacing = frontal, .level = vertical, .normalAsV = sourceInfo.is3D};
}

NonUniform CutoutImageTransform(const SurfaceFrame& frame, const Zuv::IntExtent& imageRect,
                                const CutoutSettings& settings, double millimetresPerWorldUnit) {
    const double right = imageRect.max.x, bottom = imageRect.max.y;
    const double size = pixelSize(settings, right - imageRect.min.x, bottom - imageRect.min.y);
    // An image 200 pixels wide and 100 mm in size has 0.5 mm per pixel; with 10 mm to a world
    // unit, that makes 0.05 units.
    const double scale = std::isfinite(size) ? size / millimetresPerWorldUnit : 0;
    const double across = settings.hScale * frame.scale.x * (settings.reflectX ? -1 : 1);
    const double down = settings.vScale * frame.scale.y * (settings.reflectY ? -1 : 1);

    // A mirrored image is held by the same place of the mirrored picture.
    const Zuv::Point<3>& hook = settings.hookPoint;
    // Mirroring comes from the negative scale below. With a width of 100 and the hook at 30, pixel
    // 70 lands on the origin, which is the one seen at 30 in the mirrored image.
    const Vector<3> toHook{settings.reflectX ? hook.x - right : -hook.x,
                           settings.reflectY ? hook.y - bottom : -hook.y, -hook.z};
    const Vector<3> place =
        ToVector(frame.origin) - frame.normal * (settings.offset / millimetresPerWorldUnit);

    NonUniform result(Uniform::makeTranslation(toHook));
    result.postMultiply(NonUniform::makeScaling(scale * across, scale * down, scale * across));
    result.postMultiply(TurnOfCutout(settings, false));
    result.postMultiply(axesOf(frame, false));
    result.postMultiply(Uniform::makeTranslation(place));
    return result;
}

ImagePixelAxes::ImagePixelAxes(const NonUniform& placement) {
    const Vector<3> u = placement.preMultiply(Vector<3>{1, 0, 0}),
                    v = placement.preMultiply(Vector<3>{0, 1, 0}), normal = u.cross(v);
    const double square = dot(normal, normal);
    // Each of the two is perpendicular to the other's direction, so they read the pixels correctly
    // even if u and v aren't at right angles. With u = (2, 0, 0) and v = (0, 4, 0), `across` is
    // (0.5, 0, 0): two units to the right are one pixel more. An image without area divides by 0
    // here, and pictureAt checks for the result.
    across = v.cross(normal) / square;
    down = normal.cross(u) / square;
}

NonUniform CutoutModelTransform(const SurfaceFrame& frame, const Zuv::Extent<3>& modelBox,
                                const CutoutSettings& settings, double millimetresPerWorldUnit) {
    const double size = unitSize(settings, modelBox.max - modelBox.min);
    const double scale = std::isfinite(size) ? size / millimetresPerWorldUnit : 0;
    const double across = settings.hScale * frame.scale.x * (settings.reflectX ? -1 : 1);
    const double deep = settings.dScale * frame.scale.z;
    const double up = settings.vScale * frame.scale.y * (settings.reflectY ? -1 : 1);
    const Vector<3> place =
        ToVector(frame.origin) - frame.normal * (settings.offset / millimetresPerWorldUnit);

    // A model's hook needs no shift when mirrored: it is a point of the model and stays where it
    // is.
    NonUniform result(Uniform::makeTranslation(-ToVector(settings.hookPoint)));
    result.postMultiply(NonUniform::makeScaling(scale * across, scale * deep, scale * up));
    result.postMultiply(TurnOfCutout(settings, true));
    result.postMultiply(axesOf(frame, true));
    result.postMultiply(Uniform::makeTranslation(place));
    return result;
}

SurfaceFrame TransformCutoutPlacement(const SurfaceFrame& frame, const Zuv::AffineTransform<3>& transform) {
    SurfaceFrame result = frame;
    result.origin = transform.preMultiply(frame.origin);
    // As vectors, these take no part in the transform's shift. The frame's own scales are left
    // alone, since the new lengths of the axes carry the scaling.
    for (Vector<3> SurfaceFrame::*axis :
         {&SurfaceFrame::normal, &SurfaceFrame::u, &SurfaceFrame::v, &SurfaceFrame::w})
        result.*axis = transform.preMultiply(frame.*axis);
    return result;
}

Uniform TurnOfCutout(const CutoutSettings& settings, bool isModel) {
    if (!isModel) return Uniform::makeRotation(settings.angle, {0, 0, 1});
    // A model is first twisted about its upright axis and then turned about its depth axis. In the
    // other order the twist would go about a slanted axis.
    Uniform turn = Uniform::makeRotation(settings.twist, {0, 0, 1});
    turn.postMultiply(Uniform::makeRotation(settings.angle, {0, 1, 0}));
    return turn;
}

SurfaceFrame TurnCutoutFrame(const SurfaceFrame& frame, const Uniform& turn, bool isModel) {
    NonUniform axes(turn);
    axes.postMultiply(axesOf(frame, isModel));
    const Vector<3> second = axes.preMultiply(Vector<3>{0, 1, 0}),
                    third = axes.preMultiply(Vector<3>{0, 0, 1});
    SurfaceFrame result = frame;
    result.u = axes.preMultiply(Vector<3>{1, 0, 0});
    // Undoes the exchange in axesOf, where a model's y lies along w and its z against v.
    result.v = isModel ? -third : second;
    result.w = isModel ? second : third;
    return result;
}

std::array<Zuv::Vector<3>, 6> BlurStepsOfCutout(const CutoutSettings& settings, const ViewProj& projection,
                                                const Zuv::Point<3>& middle) {
    const Zuv::Vector<2> step{settings.blurAngle.cos(), settings.blurAngle.sin()};
    std::array<Zuv::Vector<3>, 6> steps;
    steps.fill({step.x, step.y, 0});
    if (const int size = projection.faceSize()) {
        // The faces lie side by side, so x gives the face: with a size of 512, x = 1300 is on face
        // 2.
        const int face =
            CubeDirectionToFacePixel(size, projection.toProjection().preMultiply(middle)).x / size;
        for (int other = 0; other < 6; ++other)
            steps[std::size_t(other)] = CubeStepOnFace(size, face, step, other);
    }
    return steps;
}
