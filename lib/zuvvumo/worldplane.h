#pragma once

#include <cmath>
#include <cstdint>

#include "zuvcore/geometry.h"
#include "zuvvumo/pixel.h"
#include "zuvvumo/toleranceshare.h"
#include "zuvvumo/viewproj.h"

class DocumentFrame;

// How a stored depth lies to a plane, seen from the eye.
enum class PlaneSide : int {
    Invisible = 0,  // the plane doesn't show at the pixel
    Behind = 1,     // the plane hides the stored surface, or nothing is stored
    On = 2,
    InFront = 3,  // the stored surface hides the plane
};

// A plane of the world prepared for one projection, so that each question about a pixel costs a few
// multiplications. It stays right as long as the document keeps that projection.
class WorldPlane {
public:
    enum class Kind { None = 0, Perspective = 1, EdgeOn = 2, Parallel = 3, CubeMap = 4 };

    WorldPlane() = default;
    // Points within the tolerance, in world units, count as lying on the plane.
    WorldPlane(const Zuv::Plane& plane, const ViewProj& projection, double tolerance);
    // The tolerance in diagonals of a pixel at the farthest depth. It shrinks towards the eye.
    WorldPlane(const Zuv::Plane& plane, const DocumentFrame& document, double factor);

    const Zuv::Plane& plane() const { return plane_; }
    Kind kind() const { return kind_; }

    // The plane's depth code at the pixel; NoDepth where it is too far away. False where it doesn't show.
    bool depthAt(std::uint32_t& code, int x, int y) const;
    // The same as an exact (x, y, code), also behind the eye. In a cube map x and y are the canonical copy's.
    Zuv::Point<3> pointAt(int x, int y, bool& inFront) const;
    Zuv::Point<3> pointAtSubpixel(double x, double y, bool& inFront) const;
    // The plane's depth at the target. Where it doesn't show, the target moves back towards from until it
    // does.
    double clippedDepthAt(PixelPoint from, PixelPoint& target) const;

    PlaneSide classifyDepth(int x, int y, std::uint32_t code) const;
    PlaneSide classifyPoint(const Zuv::Point<3>& pixel) const;
    double toleranceAt(double code) const { return std::abs(tolerance_ * scale_) * share_.at(code); }

    // World distance of the stored point from the plane; positive on the side of the normal.
    double distanceAt(int x, int y, std::uint32_t code) const;
    double distanceOfPoint(const Zuv::Point<3>& pixel) const;
    // The same for the point in which the other plane shows at the pixel.
    double planeDistanceAt(int x, int y, const WorldPlane& other) const;

private:
    void prepare(const ViewProj& projection, double tolerance);
    double denominator(int x, int y) const;
    double denominatorBetween(double x, double y) const;
    double codeAt(double denominator) const { return d_ / denominator + f_; }
    bool shows(double denominator) const;
    PlaneSide classify(double x, double y, double denominator, double code, bool stored) const;
    double distance(double x, double y, double denominator, double code) const;
    double clipOnFace(PixelPoint from, PixelPoint& target, PixelPoint towards) const;

    // With D / den + F the plane's depth code where den = A·x + B·y + C, or its like in a cube map, is
    // positive. Parallel: A·x + B·y + D is the code. Seen edge-on: that is the distance from the plane's line
    // instead.
    Zuv::Plane plane_;
    Kind kind_ = Kind::None;
    double a_ = 0, b_ = 0, c_ = 0, d_ = 0, tolerance_ = 0, f_ = 0;
    int faceSize_ = 0;
    double scale_ = 0;  // from those coefficients' units to the world's
    ToleranceShare share_;
};
