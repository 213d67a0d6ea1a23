/*
 * Builds a view's camera from the document's projection and the place of its window in the world.
 * World points first move into a frame at the eye that looks along z. The window's corners, sent
 * through that same step, then fix the map from there to a box from -1 to 1 across and up, and
 * from 0 to 1 in depth.
 */
#include "tvlmain/cutoutscene/windowcamera.h"

#include <limits>

#include "tvlmain/document/document.h"

VumoViewBase::Camera CameraOfWindow(
    const VumoDocument& document, double width, double height, const WindowAxes& axes,
    const std::function<Zuv::Point<3>(const Zuv::Point<2>& where, double code)>& behind) {
    const auto projection = document.projection();
    // An empty window would make corners coincide, and the frame spanned by them further down
    // would have no inverse.
    if (!projection || width <= 0 || height <= 0) return {};
    const ProjectionParams& camera = document.camera;
    const double farthest = std::numeric_limits<std::uint32_t>::max();

    VumoViewBase::Camera result;
    result.perspective = projection->kind() != ViewProj::Kind::Parallel;
    result.worldToEye = Zuv::UniformTransform<3>::makeTranslation(Zuv::Point<3>{} - camera.eye);
    result.worldToEye.postDivide(Zuv::UniformTransform<3>::makeAxesFromZ(axes.ahead, axes.right));
    // Right, up and ahead along x, y and z give 1 here. A mirrored set gives a negative number,
    // and since no rotation can mirror, y is flipped as well.
    if (dot(axes.right, axes.up.cross(axes.ahead)) < 0)
        result.worldToEye.postMultiply(Zuv::UniformTransform<3>::makeReflection({{0, 1, 0}, {}}));

    // The window's corners, far behind it, and one of them near the eye, go to their places in it.
    const auto inEye = [&](const Zuv::Point<2>& corner, double code) {
        const Zuv::Point<3> p = result.worldToEye.preMultiply(behind(corner, code));
        return result.perspective ? Zuv::PerspectiveTransform<3>().preMultiply(p) : p;
    };
    // A near depth of 0 is the eye itself, where all corners meet.
    const double nearest = result.perspective && camera.nearDepth <= 0 ? 1 : 0;
    const Zuv::Point<3> corner = inEye({0, 0}, farthest);
    result.eyeToWindow =
        Zuv::NonUniformTransform<3>(Zuv::UniformTransform<3>::makeTranslation(Zuv::Point<3>{} - corner));
    result.eyeToWindow.postDivide(Zuv::NonUniformTransform<3>::makeFromRows(
        inEye({width, 0}, farthest) - corner, inEye({0, height}, farthest) - corner,
        inEye({0, 0}, nearest) - corner));
    // In units of the three edges, the far corner (0, 0) is the origin and goes to (-1, 1, 1). The
    // far (width, 0) goes to (1, 1, 1), the far (0, height) to (-1, -1, 1) and the near corner to
    // (-1, 1, 0).
    result.eyeToWindow.postMultiply(
        Zuv::NonUniformTransform<3>::makeFromRows({2, 0, 0}, {0, -2, 0}, {0, 0, -1}));
    result.eyeToWindow.postMultiply(Zuv::UniformTransform<3>::makeTranslation({-1, 1, 1}));

    result.depthRatio = !result.perspective    ? 0
                        : camera.nearDepth > 0 ? camera.farDepth / camera.nearDepth
                                               : farthest;
    return result;
}
