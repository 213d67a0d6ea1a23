/*
 * Turns the pixel of a drag into a new placement for the cutout. The constructor fixes the planes
 * on which the mouse is followed; SolveTweakTransform then chooses by the handle between moving,
 * turning, and scaling or cropping. Each solution starts from the placement before the drag, so
 * moves don't add up from one pixel to the next. What moving does carry over is the surface on
 * which a slide with Shift began.
 */
#include "tvlmain/tweak/tweakdrag.h"

#include "tvlmain/cutout/withoutcutouts.h"
#include "tvlmain/document/document.h"
#include "tvlmain/tweak/dragsteps.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

CutoutSet with(CutoutSet others, const Zuv::Handle<CFloatingCutoutItem>& cutout) {
    others.insert(cutout);
    return others;
}

}  // namespace

TweakDrag::TweakDrag(const TweakedCutout& itsCutout, int itsHandle, PixelPoint itsStart,
                     const TweakKeys& held, const CutoutSet& others)
    : cutout(itsCutout),
      moving(with(others, itsCutout.item)),
      handle(itsHandle),
      start(itsStart),
      keys(held) {
    using namespace TweakHandle;
    const auto& [across, up, away] = cutout.axes;
    const auto through = [&](const Vector<3>& a, const Vector<3>& b, const Point<3>& point) {
        return WorldPlane({a.cross(b), point}, cutout.document(), 0.0);
    };
    const SurfaceFrame& frame = cutout.before.frame;
    const Point<3> hangsAt = frame.origin - cutout.offset(frame);
    switch (handle) {
        case Hook:
        case Inside:
            grabbed = handle == Hook ? hangsAt : cutout.pointUnder(start).value_or(hangsAt);
            plane = through(across, up, grabbed);
            controlPlane = through(across, away, grabbed);
            break;
        // Each axis gets two planes that contain it, and its control plane is the plane of the
        // next axis in the round: across takes that of up, up that of depth, depth that of across.
        case AcrossAxis:
            plane = through(across, away, hangsAt);
            controlPlane = through(up, across, hangsAt);
            break;
        case UpAxis:
            plane = through(up, across, hangsAt);
            controlPlane = through(away, up, hangsAt);
            break;
        case DepthAxis:
            plane = through(away, up, hangsAt);
            controlPlane = through(across, away, hangsAt);
            break;
        default: {
            const bool isLevel =
                (handle >= NearLeft && handle <= FarRight) || handle == Near || handle == Far;
            plane = through(across, isLevel ? away : up, cutout.centre());
            const bool isWidth = handle == Left || handle == Right;
            // Edge on, the upright plane is a mere line in the view, as when a model is seen from
            // straight above. The level plane holds the same across direction, so a width can be
            // read there instead. Top and Bottom can't change over, as up doesn't lie in it.
            if (cutout.isModel && isWidth && plane.kind() == WorldPlane::Kind::EdgeOn)
                plane = through(across, away, cutout.centre());
        }
    }
}

Point<3> TweakSteps::pointOnPlane(const TweakDrag& drag, const WorldPlane& plane, PixelPoint pixel) {
    const auto projection = drag.cutout.document().projection();
    if (!projection) return {};
    PixelPoint target = pixel;
    const double depth = plane.clippedDepthAt(drag.start, target);
    return projection->pixelToWorld(target.x, target.y, depth);
}

std::optional<TweakSteps::Surface> TweakSteps::surfaceUnder(const TweakDrag& drag, PixelPoint pixel) {
    VumoDocument& document = drag.cutout.document();
    const auto projection = document.projection();
    if (!projection || !document.tiles.contains(pixel.x, pixel.y)) return {};
    bool noDepth = false, inFront = false;
    // Has to live until the surface has been read, or the moving cutouts could be taken for the
    // ground under themselves.
    const WithoutCutouts behind(document, drag.moving, pixel);
    const Zuv::Plane surface = document.surfacePlaneWithCutouts(pixel, nullptr, noDepth);
    if (noDepth) return {};
    const WorldPlane plane(surface, document, 0.0);
    const Point<3> seen = plane.pointAt(pixel.x, pixel.y, inFront);
    return Surface{projection->pixelToWorld(seen), plane};
}

namespace {

void slideOnSurface(TweakDrag& drag, PixelPoint pixel, SurfaceFrame& frame) {
    // Where the pixel shows no surface, nothing is kept and the next pixel tries again. Once kept,
    // the plane also serves pixels where the picture shows another surface.
    if (!drag.slide)
        if (const auto surface = TweakSteps::surfaceUnder(drag, pixel)) drag.slide = {pixel, surface->plane};
    const auto projection = drag.cutout.document().projection();
    if (!drag.slide || !projection) return;
    bool inFront = false;
    const Point<3> seen = drag.slide->surface.pointAt(pixel.x, pixel.y, inFront);
    if (!inFront) return;
    frame.origin = projection->pixelToWorld(seen);
    frame.normal = drag.slide->surface.plane().normal();
}

void move(TweakDrag& drag, PixelPoint pixel, SurfaceFrame& frame) {
    if (drag.staysInPlace()) return;
    // Option wins over Control, and both win over Shift. Dropping the slide here and in the last
    // branch makes the next Shift look for a surface anew.
    if (drag.keys.option || drag.keys.control) {
        drag.slide.reset();
        const WorldPlane& plane = drag.keys.option ? drag.plane : drag.controlPlane;
        // Taken hold of at (1, 0, 2) and with the mouse now over (1.5, 0, 2.5), the origin shifts
        // by (0.5, 0, 0.5); the normal stays.
        frame.origin += TweakSteps::pointOnPlane(drag, plane, pixel) - drag.grabbed;
    } else if (drag.keys.shift) {
        slideOnSurface(drag, pixel, frame);
    } else {
        drag.slide.reset();
        const auto surface = TweakSteps::surfaceUnder(drag, pixel);
        // The frame is then the one from before the drag, not that of the last pixel.
        if (!surface) return;
        frame.origin = surface->point;
        frame.normal = surface->plane.plane().normal();
    }
}

}  // namespace

CutoutChange SolveTweakTransform(TweakDrag& drag, PixelPoint pixel, bool& crops) {
    CutoutChange change = drag.cutout.before;
    crops = false;
    if (TweakHandle::moves(drag.handle))
        move(drag, pixel, change.frame);
    else if (TweakHandle::isAxis(drag.handle))
        TweakSteps::turn(drag, pixel, change);
    else if (TweakHandle::isCorner(drag.handle) || TweakHandle::isSide(drag.handle))
        TweakSteps::scaleOrCrop(drag, pixel, change, crops);
    return change;
}
