#pragma once

#include <optional>
#include <span>

#include "zuvcore/extent.h"
#include "zuvcore/geometry.h"
#include "zuvcore/transform.h"

namespace Zuv {

// A point of a line as drawings store it, with the segment that starts there. The last point's segment isn't
// used.
struct LinePoint {
    Point<3> position;
    double bulge = 0;  // 0 is straight
    // How the arc's plane lies about its chord: the part of its normal that is horizontal and across the
    // chord. The normal's other part is always taken as positive, and the sign of the bulge chosen to match.
    double tilt = 0;
};

// One segment of a polyline, straight or an arc of a circle. All lengths are in drawing units. What lies less
// than one unit apart counts as the same place, and a bulge below 1e-6 as straight.
class BulgeSegment {
public:
    Point<3> start;
    double bulge = 0;  // tangent of a quarter of the included angle; above 1 is more than a half circle
    // Of the arc's plane, of unit length; seen from it, a positive bulge turns left.
    Vector<3> normal{0, 0, 1};
    Point<3> end;

    BulgeSegment() = default;
    BulgeSegment(const Point<3>& from, double arcBulge, const Vector<3>& arcNormal, const Point<3>& to)
        : start(from), bulge(arcBulge), normal(arcNormal.unit()), end(to) {}
    BulgeSegment(const Point<3>& from, const Point<3>& to)  // straight
        : start(from), normal(defaultNormal(from, to)), end(to) {}
    static Vector<3> defaultNormal(const Point<3>& a, const Point<3>& b);  // some normal across the chord

    static BulgeSegment fromLinePoints(const LinePoint& p, const LinePoint& q);
    void toLinePoints(LinePoint& first, LinePoint& second) const;  // of the second only the position

    bool isArc() const { return std::abs(bulge) >= 1e-6; }
    Vector<3> chord() const { return end - start; }
    double includedAngle() const { return 4 * std::atan(bulge); }  // with the sign of the bulge

    // These two don't test whether the segment is an arc at all.
    double radius() const { return std::abs(chord().length() * (bulge * bulge + 1) / (4 * bulge)); }
    Point<3> arcCentre() const;
    std::optional<Point<3>> centre() const;
    Point<3> arcMidPoint() const;  // halfway along the segment, straight or not
    void split(BulgeSegment& first, BulgeSegment& second) const;
    Extent<3> extent() const;

    Vector<3> startTangent() const;  // unit directions of travel
    Vector<3> endTangent() const;
    // From the given end towards the centre, 1 / radius long; zero when straight.
    Vector<3> curvatureAtStart() const { return curvature(start); }
    Vector<3> curvatureAtEnd() const { return curvature(end); }

    // For a point on the endless line or the whole circle: whether it lies on the segment.
    bool contains(const Point<3>& p) const;
    // How far along the segment, from its start, the point of the line or circle lies that is nearest to q.
    double arcPosition(const Point<3>& q) const;

    // Whether the arc, seen along the direction, stays a circle to within one unit.
    bool facesDirection(const Vector<3>& direction) const;
    // How many points between its ends approximate the arc, at so many chords for a full turn. None for an
    // arc that faces the direction, if there is one.
    unsigned chordPoints(unsigned chordsPerTurn, const Vector<3>* direction = nullptr) const;

    // Moved sideways, to the left of its course as seen from the axis. Nothing when the segment runs along
    // the axis.
    std::optional<BulgeSegment> offset(double distance, const Vector<3>& axis) const;

    // Cuts off what lies behind the plane, by more than half a unit. The result is the number of pieces left:
    // this becomes the first, and second is written only when there are 2. With 0 nothing changes.
    int clipToPlane(const Plane& plane, BulgeSegment& second);
    // Where it crosses the plane: of two such points the one nearer to the reference.
    std::optional<Point<3>> planeCrossing(const Plane& plane, const Point<3>& reference) const;

private:
    Vector<3> curvature(const Point<3>& p) const;
};

// Of a whole line: its points in order, the first one's segment leading to the second.
Extent<3> LinePointsExtent(std::span<const LinePoint> points);
void TransformLinePoints(std::span<LinePoint> points, const AffineTransform<3>& transform);

}  // namespace Zuv
