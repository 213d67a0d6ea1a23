// The corners and sides of a cutout's box: they scale it, crop it, and push it against surfaces.
#include <cmath>

#include "tvlmain/tweak/dragsteps.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

// How many times as far from the fixed point as the handle the mouse is. Nonsense changes nothing.
double ratioOn(int axis, const Point<3>& mouse, const Point<3>& handle, const Point<3>& fixed) {
    const double ratio = (mouse[axis] - fixed[axis]) / (handle[axis] - fixed[axis]);
    return std::isfinite(ratio) && ratio != 0 ? ratio : 1;
}

// The scales of a cutout that lie along an axis of its own coordinates: that of the settings, and that of the
// frame, which also tells that it is mirrored.
struct Scales {
    double& ofSettings;
    double& ofFrame;

    void multiply(double ratio) const {
        ofSettings *= std::abs(ratio);
        if (ratio < 0) ofFrame = -ofFrame;
    }
};

Scales scalesAlong(int axis, const TweakedCutout& cutout, CutoutChange& change) {
    if (axis == 0) return {change.settings.hScale, change.frame.scale.x};
    if (axis == cutout.upAxis()) return {change.settings.vScale, change.frame.scale.y};
    return {change.settings.dScale, change.frame.scale.z};
}

void scaleCorner(const TweakDrag& drag, const Point<3>& mouse, const Point<3>& fixed, CutoutChange& change) {
    const TweakedCutout& cutout = drag.cutout;
    const bool isUpright = drag.handle <= TweakHandle::BottomRight;
    const int second = isUpright ? cutout.upAxis() : 1, third = isUpright ? 1 : cutout.upAxis();
    const Point<3> handle = cutout.handleAt(drag.handle);
    double across = ratioOn(0, mouse, handle, fixed), other = ratioOn(second, mouse, handle, fixed);
    if (drag.keys.shift) {
        const double larger = std::max(std::abs(across), std::abs(other));
        across = std::copysign(larger, across);
        other = std::copysign(larger, other);
        if (cutout.isModel) scalesAlong(third, cutout, change).multiply(larger);
    }
    scalesAlong(0, cutout, change).multiply(across);
    scalesAlong(second, cutout, change).multiply(other);
}

void cropSide(const TweakDrag& drag, int axis, const Point<3>& mouse, Zuv::Extent<3>& shown) {
    const Point<3> handle = drag.cutout.handleAt(drag.handle), opposite = drag.cutout.oppositeOf(drag.handle);
    const double part = (mouse[axis] - opposite[axis]) / (handle[axis] - opposite[axis]);
    Point<3> from, to{1, 1, 1};
    if (!shown.isEmpty()) {
        from = shown.min;
        to = shown.max;
    }
    if (part > 0 && std::isfinite(part)) {
        if (handle[axis] > opposite[axis])
            to[axis] = part;
        else
            from[axis] = 1 - part;
        shown = {from, to};
    }
    const Zuv::Extent<3> whole{Point<3>{}, {1, 1, 1}};
    if (whole.isInside(shown)) shown = {};
}

// Moves the side onto what shows under the mouse.
void push(const TweakDrag& drag, PixelPoint pixel, SurfaceFrame& frame) {
    const auto surface = TweakSteps::surfaceUnder(drag, pixel);
    if (!surface) return;
    const TweakedCutout& cutout = drag.cutout;
    const Point<3> side = cutout.toWorld.preMultiply(cutout.handleAt(drag.handle));
    const Vector<3> way = (cutout.toWorld.preMultiply(cutout.oppositeOf(drag.handle)) - side).unit();
    const Vector<3> move = way * dot(surface->point - side, way);
    if (std::isfinite(move.length())) frame.origin += move;
}

}  // namespace

void TweakSteps::scaleOrCrop(TweakDrag& drag, PixelPoint pixel, CutoutChange& change, bool& crops) {
    const TweakedCutout& cutout = drag.cutout;
    const Point<3> mouse = cutout.toWorld.preDivide(pointOnPlane(drag, drag.plane, pixel));
    const Point<3> opposite = cutout.oppositeOf(drag.handle);
    const Point<3> fixed = drag.keys.option ? cutout.hook : opposite;
    if (TweakHandle::isCorner(drag.handle)) {
        scaleCorner(drag, mouse, fixed, change);
    } else {
        const bool isHeight = drag.handle == TweakHandle::Top || drag.handle == TweakHandle::Bottom;
        const bool isWidth = drag.handle == TweakHandle::Left || drag.handle == TweakHandle::Right;
        const int axis = isWidth ? 0 : isHeight ? cutout.upAxis() : 1;
        if (drag.keys.control && !drag.keys.option) {
            crops = true;
            return cropSide(drag, axis, mouse, change.frame.extent);
        }
        if (drag.keys.shift) return push(drag, pixel, change.frame);
        const double ratio = ratioOn(axis, mouse, cutout.handleAt(drag.handle), fixed);
        scalesAlong(axis, cutout, change).multiply(ratio);
    }
    // By itself it would grow around its hook.
    if (!drag.keys.option)
        change.frame.origin -=
            cutout.placement(change).preMultiply(opposite) - cutout.toWorld.preMultiply(opposite);
}
