#include "zuvcore/bulgesegment.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Zuv {

Vector<3> BulgeSegment::defaultNormal(const Point<3>& a, const Point<3>& b) {
    const Vector<3> d = b - a;
    if (d.y * d.y + d.z * d.z > d.x * d.x + d.z * d.z) return Vector<3>{0, d.z, -d.y}.unit();
    if (d.x * d.x + d.z * d.z > 0) return Vector<3>{-d.z, 0, d.x}.unit();
    return {0, 0, 1};
}

// Horizontal and across the chord. The result is false for a vertical chord, whose arcs are described about
// the x and y axes instead.
static bool AcrossChord(const Vector<3>& chord, Vector<3>& across) {
    across = chord.cross({0, 0, 1});
    return across.normalise() != 0;
}

BulgeSegment BulgeSegment::fromLinePoints(const LinePoint& p, const LinePoint& q) {
    BulgeSegment segment;
    segment.start = p.position;
    segment.end = q.position;
    if (!(std::abs(p.bulge) >= 1e-6) || p.position.coincides(q.position)) return segment;

    const double other = std::sqrt(std::abs(1 - p.tilt * p.tilt));
    const Vector<3> chord = segment.chord();
    Vector<3> across;
    const Vector<3> arcNormal = AcrossChord(chord, across)
                                    ? chord.cross(across).unit() * other + across * p.tilt
                                    : Vector<3>{p.tilt, other, 0};
    return {segment.start, p.bulge, arcNormal, segment.end};
}

void BulgeSegment::toLinePoints(LinePoint& first, LinePoint& second) const {
    first = {start, 0, 0};
    second.position = end;
    if (!isArc() || start == end) return;

    Vector<3> across;
    const bool slanted = AcrossChord(chord(), across);
    const double tilt = slanted ? dot(normal, across) : normal.x;
    const double other = slanted ? dot(normal, chord().cross(across)) : normal.y;
    const double sign = other > 0 ? 1 : -1;  // the opposite normal with the opposite bulge is the same arc
    first.bulge = sign * bulge;
    first.tilt = sign * tilt;
}

Point<3> BulgeSegment::arcCentre() const {
    return Point<3>::midPoint(start, end) + (1 - bulge * bulge) / (4 * bulge) * normal.cross(chord());
}

std::optional<Point<3>> BulgeSegment::centre() const {
    if (!isArc()) return {};
    return arcCentre();
}

Point<3> BulgeSegment::arcMidPoint() const {
    const Point<3> middle = Point<3>::midPoint(start, end);
    return bulge == 0 ? middle : middle + bulge * 0.5 * chord().cross(normal);
}

void BulgeSegment::split(BulgeSegment& first, BulgeSegment& second) const {
    const double b = bulge, squared = b * b;
    const double half =
        squared > 1e-5 ? (std::sqrt(squared + 1) - 1) / b : b * (0.5 - squared * (0.125 - squared * 0.0625));
    const BulgeSegment whole = *this;  // one of the results may be this segment
    const Point<3> middle = whole.arcMidPoint();
    first = {whole.start, half, whole.normal, middle};
    second = {middle, half, whole.normal, whole.end};
}

Extent<3> BulgeSegment::extent() const {
    Extent<3> result(start, end);
    if (bulge == 0) return result;

    const Point<3> centre = arcCentre();
    const double r = radius();
    Vector<3> outwards = chord().cross(normal).unit();  // from the chord to the arc
    if (bulge < 0) outwards = -outwards;
    const auto onArc = [&](const Point<3>& p) {
        return dot(p - Point<3>::midPoint(start, end), outwards) > 0;
    };
    Point<3> highest, lowest;
    for (int i = 0; i < 3; ++i) {
        Vector<3> axis;
        axis[i] = 1;
        const Vector<3> inPlane = axis - normal[i] * normal;
        const double length = inPlane.length();
        const Vector<3> reach = inPlane * (length == 0 ? 0 : r / length);  // to the circle's end on this axis
        highest[i] = onArc(centre + reach) ? (centre + reach)[i] : start[i];
        lowest[i] = onArc(centre - reach) ? (centre - reach)[i] : start[i];
    }
    return result | highest | lowest;
}

Vector<3> BulgeSegment::startTangent() const {
    const Vector<3> along = chord().unit();
    if (bulge == 0) return along;
    const double b2 = bulge * bulge;
    return ((1 - b2) * along + 2 * bulge * along.cross(normal)) / (1 + b2);
}

Vector<3> BulgeSegment::endTangent() const {
    const Vector<3> along = chord().unit();
    if (bulge == 0) return along;
    const double b2 = bulge * bulge;
    return ((1 - b2) * along - 2 * bulge * along.cross(normal)) / (1 + b2);
}

Vector<3> BulgeSegment::curvature(const Point<3>& p) const {
    if (!isArc()) return {};
    const Vector<3> inwards = arcCentre() - p;
    return inwards / dot(inwards, inwards);
}

bool BulgeSegment::contains(const Point<3>& p) const {
    if (p.coincides(start) || p.coincides(end)) return true;
    // Up to about 106 degrees the chord is seen from the arc, and only from there, under a right angle or
    // more.
    if (std::abs(bulge) < 0.5) return dot(p - start, p - end) <= 1e-6;
    Vector<3> outwards = (bulge < 0 ? -chord() : chord()).cross(normal);
    outwards.normalise();
    return dot(p - start, outwards) >= -1e-6;
}

double BulgeSegment::arcPosition(const Point<3>& q) const {
    if (!isArc()) {
        const double length = chord().length();
        return length > 1 ? dot(q - start, chord()) / length : q.distance(start);
    }
    const Vector<3> from = start - arcCentre(), to = q - arcCentre();
    double angle = std::atan2(dot(from.cross(to), normal), dot(from, to));
    double half = includedAngle() / 2;
    if (half < 0) {
        half = -half;
        angle = -angle;
    }
    // Counted so that the break lies opposite the middle of the arc.
    if (angle < half - std::numbers::pi) angle += 2 * std::numbers::pi;
    if (angle > half + std::numbers::pi) angle -= 2 * std::numbers::pi;
    return from.length() * angle;
}

bool BulgeSegment::facesDirection(const Vector<3>& direction) const {
    return isArc() && std::abs(dot(direction, normal)) > 1 - 1 / radius();
}

unsigned BulgeSegment::chordPoints(unsigned chordsPerTurn, const Vector<3>* direction) const {
    if (!isArc() || (direction && facesDirection(*direction))) return 0;
    const double chords = std::abs(includedAngle()) * chordsPerTurn / (2 * std::numbers::pi);
    return static_cast<unsigned>(std::clamp(std::floor(chords - 0.5), 0.0, double(chordsPerTurn)));
}

std::optional<BulgeSegment> BulgeSegment::offset(double distance, const Vector<3>& axis) const {
    BulgeSegment moved = *this;
    if (!isArc()) {
        Vector<3> sideways = axis.cross(chord());
        if (sideways.normalise() == 0) return {};
        moved.start += distance * sideways;
        moved.end += distance * sideways;
        return moved;
    }
    Vector<3> atStart = axis.cross(startTangent()), atEnd = axis.cross(endTangent());
    if (atStart.normalise() == 0 || atEnd.normalise() == 0) return {};
    moved.start += distance * atStart;
    moved.end += distance * atEnd;
    Vector<3> upright = moved.chord().cross(normal).cross(moved.chord());
    if (upright.normalise() != 0) moved.normal = upright;  // otherwise the arc has shrunk to its centre
    return moved;
}

Extent<3> LinePointsExtent(std::span<const LinePoint> points) {
    Extent<3> result;
    for (std::size_t i = 0; i < points.size(); ++i) {
        result |= points[i].position;
        if (i + 1 < points.size()) {
            const BulgeSegment segment = BulgeSegment::fromLinePoints(points[i], points[i + 1]);
            if (segment.isArc()) result |= segment.extent();
        }
    }
    return result;
}

void TransformLinePoints(std::span<LinePoint> points, const AffineTransform<3>& transform) {
    if (points.empty()) return;
    const bool mirrored = transform.isReflection();
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
        BulgeSegment segment = BulgeSegment::fromLinePoints(points[i], points[i + 1]);
        segment.start = transform.preMultiply(segment.start);
        segment.end = transform.preMultiply(segment.end);
        if (segment.isArc()) {
            segment.normal = transform.preMultiply(segment.normal);
            segment.normal.normalise();
            if (mirrored) segment.bulge = -segment.bulge;
        }
        LinePoint next;  // its segment still needs the unmapped position
        segment.toLinePoints(points[i], next);
    }
    points.back().position = transform.preMultiply(points.back().position);
}

}  // namespace Zuv
