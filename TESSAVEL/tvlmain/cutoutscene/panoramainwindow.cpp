/*
 * Offers two ways to see a panorama through a view. PanoramaInWindow derives from the camera the
 * directions, focal length and centre that tie the window to the cube; FaceWindow treats one face
 * as a flat view with a camera of its own, and allIn makes one for each face that shows.
 */
#include "tvlmain/cutoutscene/panoramainwindow.h"

#include <cmath>

#include "tvlmain/cutoutscene/windowcamera.h"
#include "tvlmain/document/document.h"
#include "zuvvumo/cubemap.h"

using Zuv::Point;
using Zuv::Vector;

PanoramaInWindow::PanoramaInWindow(const ViewProj& projection, const VumoViewBase::Camera& camera,
                                   const Zuv::IntExtent& content) {
    const auto inCube = [&](const Vector<3>& inEye) {
        return projection.toProjection().preMultiply(camera.worldToEye.preDivide(inEye)).unit();
    };
    const double halfWidth = (content.max.x - content.min.x + 1) / 2.0,
                 halfHeight = (content.max.y - content.min.y + 1) / 2.0;
    const Vector<3> across = camera.eyeToWindow.preMultiply(Vector<3>{1, 0, 0}),
                    upwards = camera.eyeToWindow.preMultiply(Vector<3>{0, 1, 0});
    const Point<3> ahead = camera.eyeToWindow.preMultiply(Point<3>{});
    forward = inCube({0, 0, 1});
    right = inCube({1, 0, 0});
    // Where the eye's y axis points down in the window, its opposite leads to the top.
    up = inCube({0, upwards.y < 0 ? -1.0 : 1.0, 0});
    faceSize = projection.faceSize();
    focalLength = across.x * halfWidth;
    // Window coordinates run from -1 to 1 and upwards, rows downwards. A width of 64 with the
    // eye's axis at 0 gives 31.5, between the middles of pixels 31 and 32.
    centre = {(1 + ahead.x) * halfWidth - 0.5, (1 - ahead.y) * halfHeight - 0.5};
    updateFaceTransforms();
}

std::vector<FaceWindow> FaceWindow::allIn(const VumoViewBase& view, int around) {
    std::vector<FaceWindow> windows;
    const FaceRects shown = view.visibleFaceRects();
    for (int face = 0; face < shown.count(); ++face)
        if (!shown[face].isEmpty()) windows.push_back(FaceWindow(view, face, shown[face], around));
    return windows;
}

// Pixels have their middles at whole numbers, so the corner lies half a pixel before the first:
// from pixel 10 with 2 around it is 7.5. Ten pixels with 2 on either side, at half size, make a
// window of 7.
FaceWindow::FaceWindow(const VumoViewBase& view, int whichFace, const Zuv::IntExtent& itsPart, int around)
    : face(whichFace),
      part(itsPart),
      shown(view.document()),
      itsZoom(view.zoom()),
      scale(double(itsZoom.num) / itsZoom.den),
      corner{part.min.x - around - 0.5, part.min.y - around - 0.5},
      size{int(std::ceil((part.max.x - part.min.x + 1 + 2 * around) * scale)),
           int(std::ceil((part.max.y - part.min.y + 1 + 2 * around) * scale))} {}

VumoViewBase::Camera FaceWindow::cameraTransform() const {
    const auto projection = shown.projection();
    const int side = projection->faceSize(), left = face * side;
    // The faces lie side by side in one strip. A face is flat, so the steps to the next column and
    // row, taken at its first pixel, hold for its whole plane, and `towards` can go on beyond the
    // edges.
    const Vector<3> first = CubePixelToDirection(side, PixelPoint{left, 0}),
                    right = CubePixelToDirection(side, PixelPoint{left + 1, 0}) - first,
                    down = CubePixelToDirection(side, PixelPoint{left, 1}) - first;
    const auto towards = [&](const Point<2>& pixel) {
        return first + right * (pixel.x - left) + down * pixel.y;
    };
    const auto inWorld = [&](const Vector<3>& way) { return projection->toWorld().preMultiply(way).unit(); };
    // The middle of a face with a side of 4 is 1.5, between two pixels.
    const Vector<3> ahead = towards({left + (side - 1) / 2.0, (side - 1) / 2.0});
    return CameraOfWindow(
        shown, size.x, size.y, {inWorld(ahead), inWorld(right), inWorld(-down)},
        [&](const Point<2>& point, double code) {
            return projection->toWorld().preMultiply(Point<3>{} + towards(viewToPixel(point)) *
                                                                      (code + projection->depthOffset()));
        });
}
