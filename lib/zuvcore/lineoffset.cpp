#include "zuvcore/lineoffset.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "zuvcore/drawinggeometry.h"

namespace Zuv {
namespace {

// Moves a segment; where it runs along the axis, about an axis across it, found by way of a neighbour.
std::optional<BulgeSegment> Offset(const BulgeSegment& segment, const BulgeSegment* previous,
                                   const BulgeSegment* next, double distance, const Vector<3>& axis,
                                   Vector<3>* lastAxis) {
    if (auto moved = segment.offset(distance, axis)) return moved;
    for (const BulgeSegment* neighbour : {previous, next}) {
        if (!neighbour) continue;
        const Vector<3> aside = neighbour->chord().cross(axis);
        if (!(aside.length() > 1)) continue;
        Vector<3> other = segment.chord().cross(aside);
        if (!(other.length() > 1)) continue;
        other.normalise();
        if (dot(other, axis) < 0) other = -other;
        if (auto moved = segment.offset(distance, other)) {
            if (lastAxis) *lastAxis = other;
            return moved;
        }
    }
    if (lastAxis && dot(*lastAxis, *lastAxis) >= 0.9) return segment.offset(distance, *lastAxis);
    return {};
}

// Where two segments meet: -1 when their lines or circles don't, 0 when those meet beside the segments. In
// the second case the points are the places beside them.
struct Meeting {
    int count = -1;
    Point<3> at[2];
};

Meeting IntersectStraight(const BulgeSegment& a, const BulgeSegment& b) {
    const Vector<3> turn = a.chord().unit().cross(b.chord().unit());
    if (dot(turn, turn) < 5e-10) return {};  // parallel
    const Vector<3> between = b.start - a.start, across = a.chord().cross(b.chord());
    const double squared = dot(across, across);
    const double onA = dot(between.cross(b.chord()), across) / squared;
    const double onB = dot(between.cross(a.chord()), across) / squared;
    Meeting result{0, {a.start + onA * a.chord(), b.start + onB * b.chord()}};
    if (!result.at[0].coincides(result.at[1]) || !InCoordinateRange(result.at[0])) return {};

    const Point<3> clampedA = onA < 0 ? a.start : onA > 1 ? a.end : result.at[0];
    const Point<3> clampedB = onB < 0 ? b.start : onB > 1 ? b.end : result.at[1];
    if (clampedA.coincides(clampedB)) {
        const Point<3> middle = Point<3>::midPoint(clampedA, clampedB);
        return {1, {middle, middle}};
    }
    return result;
}

// Of two points where a line or circle meets the circle of an arc: those that lie in the planes of both, the
// ones on both segments first.
Meeting Sorted(const Point<3>& p, const Point<3>& q, const BulgeSegment& a, const BulgeSegment& b) {
    const auto inPlane = [](const BulgeSegment& s, const Point<3>& x) {
        return !s.isArc() || std::abs(dot(x - s.arcCentre(), s.normal)) < 1;
    };
    const bool pCounts = inPlane(a, p) && inPlane(b, p), qCounts = inPlane(a, q) && inPlane(b, q);
    if (!pCounts && !qCounts) return {};
    Meeting result{0, {pCounts ? p : q, qCounts ? q : p}};
    const bool first = a.contains(result.at[0]) && b.contains(result.at[0]);
    const bool second = a.contains(result.at[1]) && b.contains(result.at[1]);
    result.count = first + second;
    if (second && !first) std::swap(result.at[0], result.at[1]);
    return result;
}

Meeting IntersectLineArc(const BulgeSegment& line, const BulgeSegment& arc) {
    const double length = line.chord().length();
    if (length < 1) return {};
    const Vector<3> along = line.chord() / length;
    const Point<3> centre = arc.arcCentre();
    const Point<3> foot = line.start + dot(centre - line.start, along) * along;
    const double away = centre.distance(foot), radius = centre.distance(arc.start);
    if (away > 1 + radius) return {};
    // A line that passes within a unit of touching the circle touches it.
    const double half = away < radius - 1 ? std::sqrt(radius * radius - away * away) : 0;
    return Sorted(foot - half * along, foot + half * along, line, arc);
}

Meeting IntersectArcs(const BulgeSegment& a, const BulgeSegment& b) {
    const BulgeSegment *large = &a, *small = &b;
    if (!(a.arcCentre().distance(a.start) > b.arcCentre().distance(b.start))) std::swap(large, small);
    const Point<3> centre = large->arcCentre();
    const Vector<3> across = small->arcCentre() - centre;
    const double r = centre.distance(large->start), s = small->arcCentre().distance(small->start);
    const double d = across.length();
    if (s < 1 || d < 1 || d > r + s + 1) return {};
    const double along = (d * d + r * r - s * s) / (2 * d);
    if (along > 1 + r) return {};  // one circle lies within the other
    const double half = std::sqrt(std::max(0.0, r * r - along * along));
    const Point<3> middle = centre + (along / d) * across;
    const Vector<3> aside = half * across.cross(large->normal).unit();
    return Sorted(middle + aside, middle - aside, a, b);
}

Meeting Intersect(const BulgeSegment& a, const BulgeSegment& b) {
    if (a.isArc()) return b.isArc() ? IntersectArcs(a, b) : IntersectLineArc(b, a);
    return b.isArc() ? IntersectLineArc(a, b) : IntersectStraight(a, b);
}

struct Join {
    enum { None, AtPoint, Mitre } kind = None;
    Point<3> point;
    bool outside = false;
};

bool IsOutsideCorner(const BulgeSegment& p, const BulgeSegment& q) {
    const Vector<3> gap = q.start - p.end;
    double ahead = dot(gap, q.startTangent());
    if (ahead == 0) ahead = -dot(gap, p.curvatureAtEnd());
    if (ahead == 0) ahead = dot(gap, q.curvatureAtStart());
    return ahead > 0;
}

// Joins two moved segments whose originals met at the corner; ours is the one of them that is being drawn.
Join JoinOffsets(const BulgeSegment& p, const BulgeSegment& q, double distance, const Point<3>& corner,
                 const BulgeSegment& ours) {
    Join join;
    join.outside = IsOutsideCorner(p, q);
    const Vector<3> leaving = p.endTangent(), entering = q.startTangent();
    if (join.outside) {
        const Meeting rays =
            IntersectStraight({p.end - 100 * leaving, p.end}, {q.start, q.start + 100 * entering});
        if (rays.count < 0) return join;
        const Vector<3> reach = rays.at[0] - corner;
        const bool between = !(dot(reach, leaving) < 0 || dot(reach, entering) > 0);
        if (between && reach.length() < 5 * std::abs(distance)) {
            join.kind = Join::Mitre;
            join.point = rays.at[0];
        }
        return join;
    }

    Meeting meeting = Intersect(p, q);
    if (meeting.count < 0) return join;
    if (meeting.count == 2) OrderByDistance(meeting.at[0], meeting.at[1], corner);
    if (meeting.count > 0) {
        join.kind = Join::AtPoint;
        join.point = meeting.at[0];
        return join;
    }
    // They miss each other: cut each off where the other one ends.
    const auto onP = p.planeCrossing(Plane(-entering, q.end), q.end);
    const auto onQ = q.planeCrossing(Plane(p.startTangent(), p.start), p.start);
    if (onP || onQ) {
        join.kind = Join::AtPoint;
        join.point = onP && (!onQ || &ours == &p) ? *onP : *onQ;
    }
    return join;
}

// What a moved segment becomes when a join gives it another end: an arc keeps the centre of the one it was
// made from.
BulgeSegment Refitted(const Point<3>& start, const Point<3>& end, const BulgeSegment& original) {
    BulgeSegment result(start, end);
    if (!original.isArc()) return result;
    const Vector<3> along = result.chord().unit(), inwards = original.arcCentre() - start;
    const double radius = std::copysign(inwards.length(), original.bulge);
    const double w = dot(original.normal, along.cross(inwards)) + radius;
    if (!(std::abs(w) >= 1e-7)) return result;
    return {start, dot(inwards, along) / w, original.normal, end};
}

BulgeSegment Shifted(BulgeSegment segment, const Vector<3>& by) {
    segment.start += by;
    segment.end += by;
    return segment;
}

}  // namespace

std::optional<OffsetLine> OffsetLineSegment(const BulgeSegment* previous, const BulgeSegment& segment,
                                            const BulgeSegment* next, double distance, const Vector<3>& axis,
                                            Vector<3>* lastAxis, bool splitArcs) {
    // Worked out about the origin, where numbers are finest.
    const Vector<3> home = ToVector(Point<3>::midPoint(segment.start, segment.end));
    const BulgeSegment original = Shifted(segment, -home);
    std::optional<BulgeSegment> before, after;
    if (previous) before = Shifted(*previous, -home);
    if (next) after = Shifted(*next, -home);
    const auto optional = [](const auto& s) { return s ? &*s : nullptr; };

    const auto moved = Offset(original, optional(before), optional(after), distance, axis, lastAxis);
    if (!moved) return {};
    OffsetLine result;
    result.segment = Shifted(*moved, home);

    BulgeSegment body = *moved;
    bool refitted = false;
    std::optional<Point<3>> mitreBefore, mitreAfter;
    if (before) {
        if (const auto p = Offset(*before, &original, nullptr, distance, axis, nullptr)) {
            result.previous = Shifted(*p, home);
            Join join{Join::AtPoint, body.start};
            if (!p->end.coincides(body.start)) {
                join = JoinOffsets(*p, body, distance, original.start, body);
                if (join.kind == Join::AtPoint) {
                    body = Refitted(join.point, body.end, original);
                    refitted = true;
                }
                if (join.kind == Join::Mitre) mitreBefore = join.point;
            }
            if (join.kind != Join::None) result.joins |= OffsetLine::StartJoined;
            if (join.outside) result.joins |= OffsetLine::StartOutside;
        }
    }
    if (after) {
        if (const auto n = Offset(*after, &original, nullptr, distance, axis, nullptr)) {
            result.next = Shifted(*n, home);
            Join join{Join::AtPoint, body.end};
            if (!body.end.coincides(n->start)) {
                join = JoinOffsets(body, *n, distance, original.end, body);
                if (join.kind == Join::AtPoint) {
                    body = Refitted(body.start, join.point, original);
                    refitted = true;
                }
                if (join.kind == Join::Mitre) mitreAfter = join.point;
            }
            if (join.kind != Join::None) result.joins |= OffsetLine::EndJoined;
            if (join.outside) result.joins |= OffsetLine::EndOutside;
        }
    }

    const auto add = [&](const BulgeSegment& s) {
        LinePoint end;
        if (result.points.empty()) result.points.emplace_back();
        Shifted(s, home).toLinePoints(result.points.back(), end);
        result.points.push_back(end);
    };
    if (mitreBefore) add({*mitreBefore, body.start});
    if (refitted && std::abs(body.bulge) > 1 && splitArcs) {
        BulgeSegment first, second;
        body.split(first, second);
        add(first);
        add(second);
    } else {
        if (refitted) body.bulge = std::clamp(body.bulge, -1.0, 1.0);
        add(body);
    }
    if (mitreAfter) add({body.end, *mitreAfter});
    return result;
}

}  // namespace Zuv
