#include "tvlmain/cutout/modelcamera.h"

#include <cmath>

#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

using Zuv::Plane;
using Zuv::Point;
using Zuv::Vector;
using Transform = Zuv::NonUniformTransform<3>;

namespace {

// View depths run over about one unit, so that planes lean by no more than they do in the picture.
constexpr double DepthCodes = 4294967294;
constexpr double Nearest = 1;  // code steps from the eye

}  // namespace

TessavelCamera::TessavelCamera(const Transform& placement, const ViewProj& projection,
                               const Zuv::IntExtent& rect, int around)
    : isParallel(projection.kind() == ViewProj::Kind::Parallel),
      depthOffset(projection.depthOffset()),
      rows(rect.max.y - rect.min.y + 1 + 2 * around),
      toPixels(placement) {
    toPixels.postMultiply(projection.toProjection());
    double left = rect.min.x;
    if (const int size = projection.faceSize()) {
        // Across a face the way to a pixel changes evenly.
        const int face = rect.min.x / size * size;
        const Vector<3> corner = CubePixelToDirection(size, PixelPoint{face, 0});
        toPixels.postMultiply(
            Transform::makeFromRows(CubePixelToDirection(size, PixelPoint{face + 1, 0}) - corner,
                                    CubePixelToDirection(size, PixelPoint{face, 1}) - corner, corner)
                .inverse());
        left -= face;
    }
    const Vector<3> toCorner{around - left, around - double(rect.min.y), isParallel ? 0.0 : 1.0};
    if (isParallel)
        toPixels.postMultiply(Zuv::UniformTransform<3>::makeTranslation(toCorner));
    else
        toPixels.postMultiply(Transform::makeFromRows({1, 0, 0}, {0, 1, 0}, toCorner));
    toModel = toPixels.inverse();
    eye = toModel.preMultiply(Point<3>{});
    lookingAlong = toModel.preMultiply(Vector<3>{0, 0, 1});
}

Point<3> TessavelCamera::toView(const Point<3>& model) const {
    const Point<3> p = toPixels.preMultiply(model);
    if (isParallel) return {p.x, p.y, p.z / DepthCodes};
    const double z = std::abs(p.z) < Nearest ? std::copysign(Nearest, p.z) : p.z;
    return {p.x / z, p.y / z, -DepthCodes / z};
}

Point<3> TessavelCamera::toWorld(const Point<3>& view) const {
    if (isParallel) return toModel.preMultiply(Point<3>{view.x, view.y, view.z * DepthCodes});
    const double z = -DepthCodes / view.z;
    return toModel.preMultiply(Point<3>{view.x * z, view.y * z, z});
}

// The plane's equation in toPixels' coordinates, seen from an eye divided by the distance.
Plane TessavelCamera::planeToView(const Plane& plane) const {
    const Vector<3>& n = plane.normal();
    const auto along = [&](const Vector<3>& axis) { return dot(toModel.preMultiply(axis), n); };
    const double x = along({1, 0, 0}), y = along({0, 1, 0}), z = along({0, 0, 1});
    const double constant = dot(toModel.preMultiply(Point<3>{}) - plane.point(), n);
    const Vector<3> normal =
        isParallel ? Vector<3>{x, y, z * DepthCodes} : Vector<3>{x, y, -constant / DepthCodes};
    return {normal, ToPoint(normal * (-(isParallel ? constant : z) / dot(normal, normal)))};
}

bool TessavelCamera::facesCamera(const Plane& plane) const {
    return isParallel ? dot(lookingAlong, plane.normal()) <= 0 : plane.distance(eye) > 0;
}

bool TessavelCamera::isInFront(const Point<3>& model) const {
    return isParallel || toPixels.preMultiply(model).z > Nearest;
}

std::uint32_t TessavelCamera::depthCode(double viewDepth) const {
    const double code = isParallel ? viewDepth * DepthCodes : -DepthCodes / viewDepth - depthOffset;
    if (!(code > 0)) return 0;
    return code < DepthCodes ? std::uint32_t(std::llround(code)) : std::uint32_t(DepthCodes);
}
