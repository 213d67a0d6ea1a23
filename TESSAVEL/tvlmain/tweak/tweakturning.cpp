// The lines through a cutout's hook: they turn it, slant it, and set it upright on surfaces.
#include <cmath>

#include "tvlmain/tweak/dragsteps.h"

using Zuv::Angle;
using Zuv::Vector;
using Rotation = Zuv::UniformTransform<3>;
using Rows = Zuv::NonUniformTransform<3>;

namespace {

bool isFinite(const Vector<3>& v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }
bool isFinite(Angle angle) { return std::isfinite(angle.cos()) && std::isfinite(angle.sin()); }

void mapAxes(SurfaceFrame& frame, const Zuv::AffineTransform<3>& map) {
    for (Vector<3>* axis : {&frame.u, &frame.v, &frame.w}) *axis = map.preMultiply(*axis);
}

// Gives the frame the axes with which the cutout, turned in its settings by now, is just what it was before
// the drag and then turned so.
void turnInAll(const TweakedCutout& cutout, CutoutChange& change, const Rotation& rotation) {
    Rows map = cutout.placement(change).inverse();
    map.postMultiply(cutout.toWorld);
    map.postMultiply(rotation);
    mapAxes(change.frame, map);
}

// Has the cutout's axis follow the mouse while the other two stay. What lies between them stays as high.
void slant(const TweakedCutout& cutout, std::size_t axis, const Vector<3>& towards, SurfaceFrame& frame) {
    const auto& axes = cutout.axes;
    const Vector<3> across = axes[(axis + 1) % 3].cross(axes[(axis + 2) % 3]);
    auto slanted = axes;
    slanted[axis] = towards / std::abs(dot(across, towards) / dot(across, axes[axis]));
    if (!isFinite(slanted[axis])) return;
    Rows map = Rows::makeFromRows(axes[0], axes[1], axes[2]).inverse();
    map.postMultiply(Rows::makeFromRows(slanted[0], slanted[1], slanted[2]));
    mapAxes(frame, map);
}

// Turns the cutout's axis until it stands out of the surface. The one that goes away from the viewer goes
// into it, as the normals of surfaces do: so the cutout has its back to a wall.
void standOnSurface(const TweakedCutout& cutout, std::size_t axis, const Vector<3>& intoSurface,
                    CutoutChange& change) {
    const Vector<3>&from = cutout.axes[axis], normal = axis == 2 ? intoSurface : -intoSurface;
    Vector<3> about = from.cross(normal).unit();
    if (!isFinite(about)) {
        if (!(dot(from, normal) < 0)) return;
        const Vector<3> beside = from.cross({0, 0, 1}).unit();
        about = isFinite(beside) ? from.cross(beside).unit() : Vector<3>{1, 0, 0};
    }
    const Rotation rotation =
        Rotation::makeRotation(Angle::fromXY(dot(from, normal), dot(from.cross(normal), about)), about);
    const Angle level = Angle::fromXY(dot(from, normal), dot(cutout.axes[1], from.cross(normal)));
    if (axis == 1 || !cutout.isModel || !isFinite(level)) return mapAxes(change.frame, rotation);
    change.settings.twist += level;
    turnInAll(cutout, change, rotation);
}

}  // namespace

void TweakSteps::turn(const TweakDrag& drag, PixelPoint pixel, CutoutChange& change) {
    const TweakedCutout& cutout = drag.cutout;
    const std::size_t axis = std::size_t(drag.handle - TweakHandle::AcrossAxis);
    const TweakKeys& keys = drag.keys;
    if (keys.shift && !keys.option && !keys.control) {
        if (const auto surface = surfaceUnder(drag, pixel))
            standOnSurface(cutout, axis, surface->plane.plane().normal(), change);
        return;
    }
    const WorldPlane& plane = keys.control ? drag.controlPlane : drag.plane;
    const Zuv::Point<3> hangsAt = change.frame.origin - cutout.offset(change.frame);
    const Vector<3> towards = (pointOnPlane(drag, plane, pixel) - hangsAt).unit();
    if (!isFinite(towards)) return;
    if (keys.option) return slant(cutout, axis, towards, change.frame);

    const Vector<3>&from = cutout.axes[axis], &about = plane.plane().normal();
    const Angle by = Angle::fromXY(dot(from, towards), dot(from.cross(towards), about));
    if (!isFinite(by)) return;
    const Rotation rotation = Rotation::makeRotation(by, about);

    // The plane of the drag is that of the picture, the level one, or the one that cuts through it.
    enum { Level, Picture, Through };
    constexpr int planes[3][2] = {{Level, Picture}, {Picture, Through}, {Through, Level}};
    switch (planes[axis][keys.control]) {
        case Level:  // the settings of an image know no such turn
            if (!cutout.isModel) return mapAxes(change.frame, rotation);
            change.settings.twist += by;
            return;
        case Picture:
            change.settings.angle += by;
            return turnInAll(cutout, change, rotation);
        default:
            return mapAxes(change.frame, rotation);
    }
}
