/*
 * Builds a camera's axes from angles, or from angles and a direction, and uses them to carry
 * points and planes between the world and the picture. Both projections measure a point along the
 * axes of the frame; the parallel one then scales these lengths, the perspective one first divides
 * them by the distance along the z axis. Near and far distances are fixed at construction, and
 * depthCode turns a view depth back into a distance before codeOfDistance places it between them.
 * After construction the conversions only read the members.
 */
#include "zuvtarve/cameras.h"

#include <algorithm>
#include <cmath>

namespace Zuv {

static constexpr double Degree = 0.017453292519943295;

// Azimuth 90 at elevation 0 gives (1, 0, 0); elevation 90 gives straight up, whatever the azimuth.
static Vector<3> ViewDirection(double azimuth, double elevation) {
    const double a = azimuth * Degree, e = elevation * Degree;
    return {std::sin(a) * std::cos(e), -std::cos(a) * std::cos(e), std::sin(e)};
}

Ray::Ray(double azimuth, double elevation) : zAxis(ViewDirection(azimuth, elevation)) {
    const double a = azimuth * Degree, e = elevation * Degree;
    xAxis = {-std::cos(a), -std::sin(a), 0};
    yAxis = {-std::sin(a) * std::sin(e), std::cos(a) * std::sin(e), std::cos(e)};
}

Ray::Ray(double azimuth, double elevation, const Vector<3>& direction)
    : xAxis(Ray(azimuth, elevation).xAxis), zAxis(-direction) {
    const Vector<3> view = ViewDirection(azimuth, elevation);
    // Within about 0.06 degrees of the vertical the cross product is too short to give a steady
    // direction, so the x axis of the angles stays.
    if (const Vector<3> sideways = zAxis.cross({0, 0, 1}); dot(sideways, sideways) >= 1e-6)
        xAxis = sideways.unit();
    // The order of the factors matters: (-1, 0, 0) cross (0, -1, 0) is (0, 0, 1), which points up;
    // swapped, the picture would be upside down.
    yAxis = xAxis.cross(zAxis);
    cosTilt = dot(view, zAxis);

    const Vector<3> across = view.cross(zAxis);
    if (across.length() < 1e-12) return;  // along the view nothing is sheared
    // Points against the part of the view that lies across the z axis, so the shears below cancel
    // that part and a step along the view stays on one pixel.
    const Vector<3> tilted = across.cross(zAxis).unit();
    // Rounding can take the cosine just past 1, where acos has no result.
    const double slope = std::tan(std::acos(std::clamp(cosTilt, -1.0, 1.0)));
    shearX = slope * dot(tilted, xAxis);
    shearY = -slope * dot(tilted, yAxis);
}

AbstractCamera::AbstractCamera(int width, int height, const Point<3>& eye, const Ray& orientation,
                               double nearDepth, double farDepth)
    : frame(orientation),
      nearest(nearDepth),
      farthest(farDepth),
      depthScale(4294967294.0 / (farDepth - nearDepth)),
      columns(width),
      rows(height),
      position(eye) {}

std::uint32_t AbstractCamera::codeOfDistance(double distance) const {
    const double code = (distance - nearest) * depthScale;
    // Written as a negation so that a NaN also gives 0 and never reaches the cast.
    if (!(code > 0)) return 0;
    // With depths from 10 to 20, a distance of 15 comes out at about half the range, and 25 is
    // held at the top code.
    return code < 4294967295.0 ? static_cast<std::uint32_t>(code) : 4294967295u;
}

CameraViewRecord AbstractCamera::describe() const {
    CameraViewRecord view;
    view.origin = position;
    view.right = frame.xAxis;
    view.up = frame.yAxis;
    view.direction = frame.zAxis;
    view.nearDepth = nearest;
    view.farDepth = farthest;
    return view;
}

static double DepthOf(const Point<3>& target, const Point<3>& eye, const Ray& frame) {
    return dot(target - eye, frame.zAxis);
}

ParallelCamera::ParallelCamera(int width, int height, const Point<3>& eye, const Ray& orientation,
                               double viewWidth, double viewHeight, const Point<3>& target, double halfDepth)
    : AbstractCamera(width, height, eye, orientation, DepthOf(target, eye, orientation) - halfDepth,
                     DepthOf(target, eye, orientation) + halfDepth),
      centre(eye + orientation.zAxis * farthest),
      scale(std::min(width / viewWidth, height / viewHeight)),
      centreX((width - 1) * 0.5),
      centreY((height - 1) * 0.5) {}

Point<3> ParallelCamera::toView(const Point<3>& world) const {
    const Vector<3> p = (world - centre) * scale;
    return {dot(p, frame.xAxis) + centreX, centreY - dot(p, frame.yAxis), dot(p, frame.zAxis)};
}

Point<3> ParallelCamera::toWorld(const Point<3>& view) const {
    return centre +
           (frame.xAxis * (view.x - centreX) - frame.yAxis * (view.y - centreY) + frame.zAxis * view.z) /
               scale;
}

Plane ParallelCamera::planeToView(const Plane& world) const {
    const Vector<3>& n = world.normal();
    const Vector<3> normal{dot(n, frame.xAxis), -dot(n, frame.yAxis), dot(n, frame.zAxis)};
    // A view point v is on the plane if normal · v equals this; the plane's distance is taken at
    // centre, whose view coordinates are (centreX, centreY, 0).
    const double offset = dot(normal, {centreX, centreY, 0}) - scale * world.distance(centre);
    return {normal, ToPoint(normal * (offset / dot(normal, normal)))};
}

CameraViewRecord ParallelCamera::viewInfo() const {
    CameraViewRecord view = describe();
    view.projection = 1;
    // A view depth of -farthest * scale is the eye's own depth, so the origin is the top left
    // pixel moved level with the eye.
    view.origin = toWorld({0, 0, -farthest * scale});
    view.firstPixel = {0, 0, 0};
    view.lastPixel = {(columns - 1) / scale, (1 - rows) / scale, 0};
    return view;
}

std::uint32_t ParallelCamera::depthCode(double viewDepth) const {
    // Undoes toView's depth, which is 0 on the far plane and negative before it.
    return codeOfDistance(viewDepth / scale + farthest);
}

PerspectiveCamera::PerspectiveCamera(const Picture& picture, const Point<3>& eye, const Ray& orientation,
                                     double nearDepth, double farDepth)
    : AbstractCamera(picture.width, picture.height, eye, orientation, nearDepth, farDepth),
      scale(std::min(picture.width / picture.viewWidth, picture.height / picture.viewHeight)),
      centreX(picture.centreX),
      centreY(picture.centreY) {}

// With a target 100 deep and halfDepth 20, clipping gives 80 to 120, otherwise 0 to 120. A target
// only 10 deep would give -10, which is raised to 0.
PerspectiveCamera::PerspectiveCamera(const Picture& picture, const Point<3>& eye, const Ray& orientation,
                                     const Point<3>& target, double halfDepth, bool clipFront)
    : PerspectiveCamera(picture, eye, orientation,
                        clipFront ? std::max(0.0, DepthOf(target, eye, orientation) - halfDepth) : 0.0,
                        DepthOf(target, eye, orientation) + halfDepth) {}

Point<3> PerspectiveCamera::toView(const Point<3>& world) const {
    const Vector<3> p = world - position;
    double distance = dot(p, frame.zAxis);
    // A point beside the eye has no place in the picture; this gives it a finite one.
    if (std::abs(distance) < scale * 1e-12) distance = std::copysign(scale * 1e-12, distance);
    // A point t along the view is only t * cosTilt deep, so this factor makes its magnification
    // scale / t.
    const double zoom = scale * frame.cosTilt;
    return {centreX + zoom * (dot(p, frame.xAxis) / distance + frame.shearX),
            centreY + zoom * (frame.shearY - dot(p, frame.yAxis) / distance), -scale / distance};
}

Vector<3> PerspectiveCamera::directionOf(double x, double y) const {
    const double zoom = scale * frame.cosTilt;
    return {(x - centreX) / zoom - frame.shearX, frame.shearY - (y - centreY) / zoom, 1};
}

// The depth gives the distance back: at scale 500, a depth of -50 means 10. It must not be 0.
Point<3> PerspectiveCamera::toWorld(const Point<3>& view) const {
    const Vector<3> d = directionOf(view.x, view.y);
    return position + (frame.xAxis * d.x + frame.yAxis * d.y + frame.zAxis) * (-scale / view.z);
}

// The points v of the picture with normal · v = offset: the plane's own equation, divided by the distance.
Plane PerspectiveCamera::planeToView(const Plane& world) const {
    const Vector<3>& n = world.normal();
    const double right = dot(n, frame.xAxis), up = dot(n, frame.yAxis);
    const double zoom = scale * frame.cosTilt;
    const Vector<3> normal{right, -up, dot(world.point() - position, n) * frame.cosTilt};
    // Comes from putting directionOf into the plane's equation and multiplying by zoom, which is
    // why the shears appear here and cosTilt in the normal.
    const double offset = normal.x * centreX + normal.y * centreY +
                          zoom * (right * frame.shearX - up * frame.shearY - dot(n, frame.zAxis));
    return {normal, ToPoint(normal * (offset / dot(normal, normal)))};
}

CameraViewRecord PerspectiveCamera::viewInfo() const {
    CameraViewRecord view = describe();
    view.projection = 0;
    view.firstPixel = directionOf(0, 0);
    view.lastPixel = directionOf(columns - 1, rows - 1);
    return view;
}

std::uint32_t PerspectiveCamera::depthCode(double viewDepth) const {
    return codeOfDistance(-scale / viewDepth);
}

}  // namespace Zuv
