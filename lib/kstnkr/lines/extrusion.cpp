/*
 * Builds a surface by moving a profile step by step. Extrudable turns a line into straight pieces
 * and marks its corners; ExtrusionList makes points and a run of pieces from it, and each call of
 * extrude adds one face per piece. The run carries the state between steps: where each piece now
 * ends, and which edge waits there for the next face. A closed profile has a cap, which travels
 * along at the far end, and a second lid that the first step puts at the near end.
 */
#include "kstnkr/lines/extrusion.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <unordered_map>

#include "zuvcore/errors.h"

namespace Zuv {

ExtrudeDisplace::ExtrudeDisplace(const Vector<3>& displacement) : displacement_(displacement) {
    // Written as a negated comparison so that NaN is refused too; the second test catches a square
    // that overflows to infinity. A displacement of (0.6, 0.6, 0) has the square 0.72 and is too
    // short.
    const double squared = dot(displacement, displacement);
    if (!(squared >= 1) || !std::isfinite(squared)) throw GeometryError(1210);
}

// ---- The profile

Extrudable::Extrudable(const KRLineLike& line, unsigned chordsPerTurn, bool forceOpen, double creaseAngle) {
    const std::size_t count = line.pointCount();
    // The profile stays empty and open, which the sweep refuses with an exception.
    if (count < 2) return;
    const bool meets = count > 2 && line.point(0).coincides(line.lastPoint());
    closed = meets && !forceOpen;

    const double crease = std::cos(creaseAngle);
    // At the start of a line whose ends meet, the direction of its last segment arrives, so the
    // joint is tested like the other points. An open line compares its first tangent with itself.
    Vector<3> arriving = meets ? line.segment(count - 2).endTangent() : line.segment(0).startTangent();
    for (std::size_t i = 0; i + 1 < count; ++i) {
        const BulgeSegment segment = line.segment(i);
        points.push_back(segment.start);
        // A larger turn has a smaller cosine: at a right angle the product is 0, well below the
        // 0.99995 of an angle of 0.01, so there is a corner.
        creases.push_back(dot(arriving, segment.startTangent()) < crease);
        if (segment.chordPoints(chordsPerTurn) != 0) {
            KRLine arc;
            arc.addSegment(segment);
            arc.flattenArcs(nullptr, chordsPerTurn);
            // Both ends of the flattened arc are left out: its start is already in the list, and
            // its end comes with the next segment or as the last point.
            for (const LinePoint& p : arc.points().subspan(1, arc.pointCount() - 2)) {
                points.push_back(p.position);
                creases.push_back(false);
            }
        }
        arriving = segment.endTangent();
    }
    if (!meets) creases.front() = true;
    // The first point is copied, not the line's last, which may differ slightly. The sweep
    // recognises a ring by exact equality.
    points.push_back(meets ? points.front() : line.lastPoint());
    creases.push_back(creases.front());
}

void Extrudable::reverse() {
    std::ranges::reverse(points);
    std::reverse(creases.begin(), creases.end());
}

void Extrudable::transform(const Transform<3>& transform) {
    for (Point<3>& p : points) p = transform.preMultiply(p);
}

// ---- The sweep

ExtrusionList::ExtrusionList(const Extrudable& profile, const Extruder& extruder, Quark matstyle)
    : capPending_(profile.closed) {
    if (profile.points.empty()) throw std::out_of_range("Extrusion of a line without points");
    surface_->setMatstyle(matstyle);
    const std::size_t edges = profile.points.size() - 1;
    const bool isRing = edges > 1 && profile.points.front() == profile.points.back();  // with or without lids
    if (profile.closed) cap_ = surface_->addFace({}, surface_->newTag());

    std::vector<Clump::PointRef> points;
    // A ring has as many points as edges, an open run one more: five profile points give four
    // points for a closed square and five for an open line.
    for (std::size_t i = 0; i < edges + !isRing; ++i) {
        const Point<3>& p = profile.points[i];
        points.push_back(
            surface_->addPoint(extruder.doReverse() ? extruder.endPoint(p) : extruder.startPoint(p)));
    }
    for (std::size_t i = 0; i < edges; ++i)
        run_.push_back(
            {.from = points[i], .to = points[(i + 1) % points.size()], .smooth = !profile.creases[i]});
    if (profile.closed) {
        // The pieces must still be in the order of the loop here, so that each meets its own edge;
        // the rotation below comes later.
        Clump::EdgeRef edge = surface_->addLoopByRefs(cap_, points)->edge;
        for (EdgeExtrusion& piece : run_) {
            piece.capEdge = edge;
            edge = edge->next;
        }
    }
    if (isRing) {
        // Faces up to the next corner share a tag: so it begins at one.
        const auto corner = std::ranges::find(run_, false, &EdgeExtrusion::smooth);
        // Smooth flags of yes, no, yes, no become no, yes, no, yes, and the tags then run a, a, b,
        // b. Unrotated, the first piece would get a tag apart from the last one, which it
        // continues smoothly.
        if (corner != run_.end()) std::ranges::rotate(run_, corner);
    }
    // A ring without corners, such as a circle, gets one tag all round.
    for (std::size_t i = 0; i < run_.size(); ++i)
        run_[i].tag = i > 0 && run_[i].smooth ? run_[i - 1].tag : surface_->newTag();
}

// The same face as the cap, seen from the other side.
void ExtrusionList::closeNearEnd(const std::vector<Clump::PointRef>& points) {
    std::vector<Clump::PointRef> backwards(points.rbegin(), points.rend());
    const Clump::EdgeRef none[] = {nullptr};
    // With four pieces the edges of this loop go to pieces 2, 1, 0 and 3 in turn.
    Clump::EdgeRef edge =
        surface_->addLoopByRefs(surface_->addFace({}, surface_->newTag()), backwards, {.partners = none})
            ->edge;
    // The first edge runs from the last point to the one before it, beside the last piece but one.
    for (std::size_t i = run_.size(); i-- > 0; edge = edge->next)
        run_[(i + run_.size() - 1) % run_.size()].partner = edge;
    capPending_ = false;
}

void ExtrusionList::extrude(const Extruder& extruder, bool smoothBase) {
    const bool reverse = extruder.doReverse();
    std::unordered_map<Clump::PointRef, Clump::PointRef> copies;
    // Neighbouring pieces ask for the same point, and the map gives them the same copy; otherwise
    // their faces wouldn't share points.
    const auto moved = [&](Clump::PointRef p) {
        Clump::PointRef& copy = copies[p];
        if (!copy)
            copy = surface_->addPoint(reverse ? extruder.startPoint(p->position)
                                              : extruder.endPoint(p->position));
        return copy;
    };
    // Whichever way the sweep is built, near is the side of the start and far that of the end, so
    // the faces turn the same way round.
    const auto nearEnd = [&](Clump::PointRef p) { return reverse ? moved(p) : p; };
    const auto farEnd = [&](Clump::PointRef p) { return reverse ? p : moved(p); };

    // This must precede the side faces, which take the lid's edges as their partners.
    if (capPending_) {
        std::vector<Clump::PointRef> points;
        for (const EdgeExtrusion& piece : run_) points.push_back(nearEnd(piece.from));
        closeNearEnd(points);
    }
    if (cap_) {
        // The cap lets go of the faces of the step before and moves on to the far points, which
        // leaves room for the new faces in between.
        for (const EdgeExtrusion& piece : run_) {
            piece.capEdge->unpair();
            piece.capEdge->setPoint(farEnd(piece.from));
        }
        cap_->clearPlane();
    }

    const Clump::EdgeRef none = nullptr;
    Clump::EdgeRef first = nullptr, previous = nullptr;  // the edges along the sweep
    for (EdgeExtrusion& piece : run_) {
        const Clump::PointRef corners[] = {nearEnd(piece.from), nearEnd(piece.to), farEnd(piece.to),
                                           farEnd(piece.from)};
        // In the order of the corners: along the near end, ahead, back along the far end, behind.
        const Clump::EdgeRef partners[] = {piece.partner, none, piece.capEdge, none};
        const Clump::EdgeRef base =
            surface_->addLoopByRefs(surface_->addFace({}, piece.tag), corners, {.partners = partners})->edge;
        const Clump::EdgeRef ahead = base->next, top = ahead->next, behind = top->next;
        base->setSmooth(smoothBase);
        if (previous) behind->pairIfOpposite(*previous);
        if (!first) first = behind;
        if (piece.smooth) behind->setSmooth(true);
        previous = ahead;
        // The far side of this face is the near side of the next step, and its top edge waits
        // there.
        piece.from = corners[3];
        piece.to = corners[2];
        piece.partner = top;
    }
    // In a ring the last face meets the first one here; the sides of an open run don't lie
    // opposite each other and stay unpaired.
    if (previous && first && !first->partner) first->pairIfOpposite(*previous);
    surface_->clump().checkClosed();
}

void ExtrusionList::moveProfile(const Extruder& extruder) {
    if (run_.empty()) return;
    const auto move = [&](Clump::PointRef p) { p->position = extruder.startPoint(p->position); };
    // The first point of an open run is the end of no piece. In a ring it is the end of the last
    // one, and moving it here as well would move it twice.
    if (run_.front().from != run_.back().to) move(run_.front().from);
    for (const EdgeExtrusion& piece : run_) move(piece.to);
    // The points move in place, so faces already built on them change as well.
    for (auto& face : surface_->faces()) face.clearPlane();
}

}  // namespace Zuv
