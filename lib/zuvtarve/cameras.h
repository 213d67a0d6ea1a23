#pragma once

#include <cstdint>

#include "zuvcore/cameraview.h"
#include "zuvcore/handle.h"
#include "zuvcore/plane.h"

namespace Zuv {

// The frame of a camera or of parallel light: axes of unit length, square to one another. Angles are in
// degrees.
struct Ray {
    Vector<3> xAxis, yAxis;  // to the right and to the top of the picture
    Vector<3> zAxis;         // the way one looks, or the way the light travels
    // Only frames made with a direction have these: the shear that carries steps along the view into the
    // frame, and the cosine of the angle between the view and the z axis.
    double shearX = 0, shearY = 0;
    double cosTilt = 1;

    // Azimuth 0 and elevation 0 look along -y with z up; a positive elevation looks upwards.
    Ray(double azimuth, double elevation);
    // A frame for the view of these angles whose z axis runs against the direction, a unit vector.
    Ray(double azimuth, double elevation, const Vector<3>& direction);

    friend bool operator==(const Ray&, const Ray&) = default;
};

// From the world to a picture and back. View coordinates are the pixel's column and row, counted from the top
// left, and a view depth that grows away from the eye; straight lines and planes stay straight and even in
// them. A picture's rows are drawn on several threads, so all of these are called from several at once.
class Camera : public Handlable {
public:
    virtual Point<3> toView(const Point<3>& world) const = 0;
    virtual Point<3> toWorld(const Point<3>& view) const = 0;
    virtual Plane planeToView(const Plane& world) const = 0;
    virtual bool facesCamera(const Plane& world) const = 0;   // one sees the side that its normal points to
    virtual bool isInFront(const Point<3>& world) const = 0;  // not behind the eye
    virtual CameraViewRecord viewInfo() const = 0;            // as depth pictures keep it
    // As depth pictures store it: 0 at the near depth or before it, 4294967294 at the far one, and beyond
    // that the code of the background.
    virtual std::uint32_t depthCode(double viewDepth) const = 0;
    virtual int height() const = 0;
};

class AbstractCamera : public Camera {
public:
    int height() const override { return rows; }
    const Ray& orientation() const { return frame; }

protected:
    // Depths are measured from the eye, along the z axis.
    AbstractCamera(int width, int height, const Point<3>& eye, const Ray& orientation, double nearDepth,
                   double farDepth);

    std::uint32_t codeOfDistance(double distance) const;
    CameraViewRecord describe() const;  // what both projections have in common

    Ray frame;
    double nearest, farthest;
    double depthScale;
    int columns, rows;
    Point<3> position;  // of the eye
};

// The whole view, in model units, is visible also when the picture has another shape.
class ParallelCamera : public AbstractCamera {
public:
    // Depths reach as far before the target as behind it.
    ParallelCamera(int width, int height, const Point<3>& eye, const Ray& orientation, double viewWidth,
                   double viewHeight, const Point<3>& target, double halfDepth);
    ParallelCamera(int width, int height, const Point<3>& eye, double azimuth, double elevation,
                   double viewWidth, double viewHeight, const Point<3>& target, double halfDepth)
        : ParallelCamera(width, height, eye, Ray(azimuth, elevation), viewWidth, viewHeight, target,
                         halfDepth) {}

    Point<3> toView(const Point<3>& world) const override;
    Point<3> toWorld(const Point<3>& view) const override;
    Plane planeToView(const Plane& world) const override;
    bool facesCamera(const Plane& world) const override { return dot(world.normal(), frame.zAxis) <= 0; }
    bool isInFront(const Point<3>&) const override { return true; }
    CameraViewRecord viewInfo() const override;
    std::uint32_t depthCode(double viewDepth) const override;

private:
    Point<3> centre;  // on the far plane, where the view depth is 0
    double scale;     // pixels per model unit
    double centreX, centreY;
};

// View depths are -scale / distance: below 0, and closer to it the farther away.
class PerspectiveCamera : public AbstractCamera {
public:
    // Where a picture of this size shows the world: the view's width and height at distance 1, and the pixel
    // that lies straight ahead.
    struct Picture {
        int width, height;
        double viewWidth, viewHeight;
        double centreX, centreY;
    };

    PerspectiveCamera(const Picture& picture, const Point<3>& eye, const Ray& orientation, double nearDepth,
                      double farDepth);
    PerspectiveCamera(const Picture& picture, const Point<3>& eye, double azimuth, double elevation,
                      double nearDepth, double farDepth)
        : PerspectiveCamera(picture, eye, Ray(azimuth, elevation), nearDepth, farDepth) {}
    // Depths reach halfDepth behind the target, and from the eye or, if the front is clipped, as far before
    // it.
    PerspectiveCamera(const Picture& picture, const Point<3>& eye, const Ray& orientation,
                      const Point<3>& target, double halfDepth, bool clipFront);

    Point<3> toView(const Point<3>& world) const override;
    Point<3> toWorld(const Point<3>& view) const override;
    Plane planeToView(const Plane& world) const override;
    bool facesCamera(const Plane& world) const override {
        return dot(position - world.point(), world.normal()) >= 0;
    }
    bool isInFront(const Point<3>& world) const override { return dot(world - position, frame.zAxis) > 1e-6; }
    CameraViewRecord viewInfo() const override;
    std::uint32_t depthCode(double viewDepth) const override;

private:
    Vector<3> directionOf(double x, double y) const;  // of a pixel, in the frame's axes and 1 deep

    double scale;  // pixels per unit at distance 1
    double centreX, centreY;
};

}  // namespace Zuv
