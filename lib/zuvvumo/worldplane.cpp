/*
 * Tells for each pixel how a world plane lies in a depth image: its depth code, the side on which
 * a stored depth lies, the distance between them, and how far a segment can follow the plane.
 * prepare() brings the plane into projection space once; what a_, b_ and d_ then mean depends on
 * kind_, so the queries switch on that. For perspective and cube maps the code is d_ / denominator
 * + f_, and a denominator above 0 means before the eye; for parallel rays it is a_ · x + b_ · y +
 * d_.
 */
#include "zuvvumo/worldplane.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/documentframe.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

constexpr double FarthestCode = 4294967294;

// Planes this near to the eye, in depth codes, don't show.
constexpr double EyeDistance = 0.001;

// An exact half goes down in the nearer half of the range and up in the farther.
std::uint32_t RoundToCode(double z) {
    // Catches NaN too, as it compares false with everything. Of exact halves, 2.5 gives 2 and
    // 2147483648.5 gives 2147483649.
    if (!(z > 0)) return 0;
    if (z >= NoDepth) return NoDepth;
    const auto code = static_cast<std::uint32_t>(z);
    const double fraction = z - code;
    return code + (fraction > 0.5 || (fraction == 0.5 && code >= 0x80000000u));
}

// Takes the copies of two cube-map pixels on a face that holds both.
void PutOnOneFace(int s, PixelPoint& a, PixelPoint& b) {
    // Both pixels change together or, where no face holds both, not at all.
    PixelPoint onFaceA, onFaceB;
    for (int face = 0; face < 6; ++face) {
        if (!CubePixelCopy(s, a, face, onFaceA) || !CubePixelCopy(s, b, face, onFaceB)) continue;
        a = onFaceA;
        b = onFaceB;
        return;
    }
}

}  // namespace

WorldPlane::WorldPlane(const Zuv::Plane& plane, const ViewProj& projection, double tolerance)
    : plane_(plane) {
    prepare(projection, tolerance);
}

WorldPlane::WorldPlane(const Zuv::Plane& plane, const DocumentFrame& document, double factor)
    : plane_(plane) {
    const Zuv::Handle<ViewProj> projection = document.projection();
    if (!projection) return;
    // Two pixels that touch at a corner, at the farthest code: the tolerance is factor times the
    // diagonal of a pixel there. For other depths classify() scales it with share_.
    const Point<3> pixel = projection->pixelToWorld(0, 0, FarthestCode);
    const Point<3> next = projection->pixelToWorld(1, 1, FarthestCode);
    prepare(*projection, factor * pixel.distance(next));
    share_ = ToleranceShare(*projection);
}

void WorldPlane::prepare(const ViewProj& projection, double tolerance) {
    const Zuv::Plane view = projection.toViewPlane(plane_, scale_);
    const Vector<3>& n = view.normal();
    d_ = view.offset();
    tolerance_ = tolerance / scale_;
    switch (projection.kind()) {
        case ViewProj::Kind::Perspective:
        case ViewProj::Kind::CubeMap: {
            kind_ = projection.isCubeMap() ? Kind::CubeMap : Kind::Perspective;
            faceSize_ = projection.faceSize();
            // Turning the plane so that d_ isn't negative lets the sign of the denominator alone
            // tell whether it lies before the eye. scale_ turns along, so distances keep their
            // sign.
            const double sign = d_ < 0 ? -1 : 1;
            // A cube map's pixels are looked up as directions that are this much longer.
            const double length = sign * (projection.isCubeMap() ? std::max(faceSize_ - 1, 1) : 1);
            a_ = n.x / length;
            b_ = n.y / length;
            c_ = n.z / length;
            d_ *= sign;
            scale_ *= sign;
            f_ = -projection.depthOffset();
            break;
        }
        case ViewProj::Kind::Parallel:
            // Solved for the depth: with normal (0.6, 0, 0.8) and offset 8, a_ is -0.75 and d_ is
            // 10, so at x = 4 the code is 7. A tolerance of 0.4 across the plane becomes 0.5 along
            // the depth. Without a usable n.z the plane is seen as a line, and only the distance
            // from it counts.
            if (std::abs(n.z) >= 1e-20) {
                kind_ = Kind::Parallel;
                a_ = -n.x / n.z;
                b_ = -n.y / n.z;
                d_ /= n.z;
                tolerance_ /= n.z;
                scale_ *= n.z;
            } else {
                kind_ = Kind::EdgeOn;
                a_ = n.x;
                b_ = n.y;
                d_ = -d_;
            }
            break;
        case ViewProj::Kind::Invalid:
            break;
    }
    // Dividing by a negative n.z may have turned its sign.
    tolerance_ = std::abs(tolerance_);
}

// All copies of a cube-map pixel give the same result, to the last bit.
double WorldPlane::denominator(int x, int y) const {
    if (kind_ != Kind::CubeMap) return a_ * x + b_ * y + c_;
    const Vector<3> v = CubePixelVector(faceSize_, {x, y});
    return v.x * a_ + v.y * b_ + v.z * c_;
}

double WorldPlane::denominatorBetween(double x, double y) const {
    if (kind_ != Kind::CubeMap) return a_ * x + b_ * y + c_;
    if (x < 0) return 0;  // beside the image, where no face is
    const Vector<3> v = CubePixelToDirection(faceSize_, Point<2>{x, y}) * std::max(faceSize_ - 1, 1);
    return v.x * a_ + v.y * b_ + v.z * c_;
}

bool WorldPlane::depthAt(std::uint32_t& code, int x, int y) const {
    switch (kind_) {
        case Kind::Perspective:
        case Kind::CubeMap: {
            const double den = denominator(x, y);
            // A plane before the eye but nearer than code 0 comes out as 0 here, while classify()
            // calls it Invisible.
            if (!(den > 0)) return false;
            code = RoundToCode(codeAt(den));
            return true;
        }
        case Kind::Parallel:
            code = RoundToCode(a_ * x + b_ * y + d_);
            return true;
        case Kind::EdgeOn:
            if (!(std::abs(a_ * x + b_ * y + d_) <= tolerance_)) return false;
            code = 0;
            return true;
        case Kind::None:
            break;
    }
    return true;
}

Point<3> WorldPlane::pointAt(int x, int y, bool& inFront) const {
    const PixelPoint p = kind_ == Kind::CubeMap ? CanonicalCubePixel(faceSize_, {x, y}) : PixelPoint{x, y};
    switch (kind_) {
        case Kind::Perspective:
        case Kind::CubeMap: {
            const double den = denominator(p.x, p.y);
            inFront = den > 0;
            return {double(p.x), double(p.y), codeAt(den)};
        }
        case Kind::Parallel:
        case Kind::EdgeOn:
            return pointAtSubpixel(x, y, inFront);
        case Kind::None:
            break;
    }
    return {};
}

Point<3> WorldPlane::pointAtSubpixel(double x, double y, bool& inFront) const {
    switch (kind_) {
        case Kind::CubeMap: {
            const PixelPoint nearest{Zuv::RoundToPixel(x), Zuv::RoundToPixel(y)};
            const PixelPoint copy = CanonicalCubePixel(faceSize_, nearest);
            // A pixel can have copies on several faces. Moving the point to the face of the
            // canonical one keeps it in line with pointAt(). The face is x / faceSize_: with faces
            // of 512 pixels, x = 1030 lies on face 2.
            if (!(copy == nearest)) {
                const Point<2> moved =
                    CubeFaceCoords(faceSize_, Point<2>{x, y}, nearest.x / faceSize_ % 6, copy.x / faceSize_);
                if (moved.x >=
                    0) {  // beside the image there is no face: it stays beyond the front's left edge
                    x = moved.x;
                    y = moved.y;
                }
            }
            [[fallthrough]];
        }
        case Kind::Perspective: {
            const double den = denominatorBetween(x, y);
            inFront = den > 0;
            return {x, y, codeAt(den)};
        }
        case Kind::Parallel:
            inFront = true;
            return {x, y, a_ * x + b_ * y + d_};
        case Kind::EdgeOn:
            inFront = std::abs(a_ * x + b_ * y + d_) <= tolerance_;
            return {x, y, 0};
        case Kind::None:
            break;
    }
    return {};
}

PlaneSide WorldPlane::classify(double x, double y, double den, double code, bool stored) const {
    switch (kind_) {
        case Kind::Perspective:
        case Kind::CubeMap: {
            if (!(den > 0) || codeAt(den) < 0) return PlaneSide::Invisible;
            // Of the nearer one: where the plane runs along the line of sight, it is far behind all.
            const double tolerance = tolerance_ * share_.at(std::min(codeAt(den), code));
            // An empty pixel counts as behind. The tolerance is measured across the plane, not
            // along the ray: with d_ 500, f_ -100, a denominator of 0.5 and a tolerance of 2, the
            // plane has code 900, behind begins at 904 and in front ends at 896.
            if (!stored || code >= (d_ + tolerance) / den + f_) return PlaneSide::Behind;
            return code <= (d_ - tolerance) / den + f_ ? PlaneSide::InFront : PlaneSide::On;
        }
        case Kind::Parallel: {
            const double depth = a_ * x + b_ * y + d_;
            if (depth < 0) return PlaneSide::Invisible;
            if (!stored || code >= depth + tolerance_) return PlaneSide::Behind;
            return code < depth - tolerance_ ? PlaneSide::InFront : PlaneSide::On;
        }
        case Kind::EdgeOn:
            return std::abs(a_ * x + b_ * y + d_) <= tolerance_ ? PlaneSide::On : PlaneSide::Invisible;
        case Kind::None:
            break;
    }
    return PlaneSide::On;
}

PlaneSide WorldPlane::classifyDepth(int x, int y, std::uint32_t code) const {
    return classify(x, y, denominator(x, y), code, code != NoDepth);
}

PlaneSide WorldPlane::classifyPoint(const Point<3>& p) const {
    return classify(p.x, p.y, denominatorBetween(p.x, p.y), p.z, true);
}

// Puts the point into the plane's equation; scale_ holds what prepare() divided out or turned, so
// the result is signed and in world units. NoDepth isn't singled out by the callers: it counts as
// a depth one step beyond the last.
double WorldPlane::distance(double x, double y, double den, double code) const {
    switch (kind_) {
        case Kind::Perspective:
        case Kind::CubeMap:
            return ((code - f_) * den - d_) * scale_;
        case Kind::Parallel:
            return (code - a_ * x - b_ * y - d_) * scale_;
        case Kind::EdgeOn:
            return (a_ * x + b_ * y + d_) * scale_;
        case Kind::None:
            break;
    }
    return 0;
}

double WorldPlane::distanceAt(int x, int y, std::uint32_t code) const {
    return distance(x, y, denominator(x, y), code);
}

double WorldPlane::distanceOfPoint(const Point<3>& p) const {
    return distance(p.x, p.y, denominatorBetween(p.x, p.y), p.z);
}

double WorldPlane::planeDistanceAt(int x, int y, const WorldPlane& other) const {
    switch (kind_) {
        case Kind::Perspective:
        case Kind::CubeMap:
            // The same as distance() with the other plane's code put in. f_ drops out, which holds
            // only when both planes come from the same projection. Where the other isn't before
            // the eye, the divisor becomes 0 instead of negative.
            return (denominator(x, y) * other.d_ / std::max(other.denominator(x, y), 0.0) - d_) * scale_;
        case Kind::Parallel:
            if (other.kind_ == Kind::EdgeOn) return 0;
            return ((other.a_ - a_) * x + (other.b_ - b_) * y + other.d_ - d_) * scale_;
        case Kind::EdgeOn:
            return (a_ * x + b_ * y + d_) * scale_;
        case Kind::None:
            break;
    }
    return 0;
}

// Whether the plane lies before the eye there, and not too near.
bool WorldPlane::shows(double den) const { return den > 0 && den <= d_ / EyeDistance; }

// Moves target back towards from, if need be, to a pixel where the plane still shows, and returns
// the unrounded code there. If it doesn't show at from either, target becomes from, and the code
// is merely what the formula gives.
double WorldPlane::clippedDepthAt(PixelPoint from, PixelPoint& target) const {
    switch (kind_) {
        case Kind::Perspective:
        case Kind::CubeMap:
            break;
        case Kind::Parallel:
            return a_ * target.x + b_ * target.y + d_;
        case Kind::EdgeOn:
            if (!(std::abs(a_ * target.x + b_ * target.y + d_) <= tolerance_)) target = from;
            return 0;
        case Kind::None:
            return 0;
    }

    if (const double den = denominator(target.x, target.y); shows(den)) return codeAt(den);
    if (const double den = denominator(from.x, from.y); !shows(den)) {
        target = from;
        return codeAt(den);
    }
    const PixelPoint start{from.x, from.y}, end{target.x, target.y};
    if (kind_ == Kind::Perspective) return clipOnFace(start, target, end);

    // Over the cube's edges: the last piece of the way on which the plane still shows at the start.
    const std::vector<PixelPoint> crossings = CubeSegmentCrossings(faceSize_, start, end);
    PixelPoint entry = start;
    // Crossings come in pairs: where the way leaves a face and where it enters the next. If the
    // plane is lost only at the second, the first is the target, and a segment of no length gives
    // just that.
    for (std::size_t i = 0; i < crossings.size(); i += 2) {
        const PixelPoint exit = crossings[i], next = crossings[i + 1];
        if (!shows(denominator(exit.x, exit.y))) return clipOnFace(entry, target, exit);
        if (const double den = denominator(next.x, next.y); !shows(den))
            return clipOnFace(exit, target, exit);
        entry = next;
    }
    return clipOnFace(entry, target, end);
}

// Moves the target to the last pixel on the straight line between two pixels of one face at which the plane
// shows. It does at the first.
double WorldPlane::clipOnFace(PixelPoint from, PixelPoint& target, PixelPoint towards) const {
    // Only within one face does the denominator change evenly along the line, as the proportions
    // below need.
    if (kind_ == Kind::CubeMap) PutOnOneFace(faceSize_, from, towards);  // they may be copies on two
    const double nearest = d_ / EyeDistance;
    const double start = denominator(from.x, from.y), end = denominator(towards.x, towards.y);
    const int dx = towards.x - from.x, dy = towards.y - from.y;
    // The part of the way at which the denominator reaches 0. With d_ 5 and a denominator going
    // from 4 to -6 over ten pixels it is 0.4; pixel 4 has 0 and doesn't show, so the loop steps
    // back to pixel 3, which has 1.
    const double behindEye = end > 0 ? 1 : start / (start - end);
    // Below 0 when the denominator falls, as the plane then recedes and can't come too near.
    const double tooNear = (start - nearest) / (start - end);
    // One pixel along the longer side; the 1 avoids a division by 0 when both pixels are the same.
    const double step = 1.0 / std::max({std::abs(dx), std::abs(dy), 1});

    for (double part = std::min(behindEye, tooNear < 0 ? 1 : tooNear);; part = std::max(part - step, 0.0)) {
        const PixelPoint p{from.x + Zuv::RoundToPixel(dx * part), from.y + Zuv::RoundToPixel(dy * part)};
        const double den = denominator(p.x, p.y);
        // Rounding to whole pixels can leave the exact line and lose the plane, so the search goes
        // back pixel by pixel. Part 0 is taken without the test, which ends the loop.
        if (!shows(den) && part > 0) continue;
        target.x = p.x;
        target.y = p.y;
        return codeAt(den);
    }
}
