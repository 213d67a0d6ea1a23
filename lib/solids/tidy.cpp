/*
 * Cleans up the points, edges, loops and faces of a clump in place. Each pass leaves work for a
 * later one: joining points makes edges without length, and taking out edges leaves points and
 * loops without edges, which go at the end. The passes over the edges share one list of waiting
 * edges. It holds plain pointers, so an edge that was taken out must stay readable, with its loop
 * null. Consolidating also closes the gaps left by empty faces, which moves other faces to new
 * places.
 */
#include <algorithm>

#include "solids/clump.h"
#include "solids/pointlocator.h"

namespace Zuv {

using namespace SolidModeller;

// Takes out edges that have no length, spikes (two edges there and back) and edges with the same face on both
// sides. Taking out one can make others such, so those around are looked at again.
class Clump::Tidier {
public:
    explicit Tidier(Clump& clump) : clump_(clump) {}

    void mergePoints() {
        PointLocator locator;
        for (PointNode& point : clump_.points_) {
            clump_.countStep();
            if (!point.edges) continue;
            // The first point met in a place keeps its position and takes over the edges of later
            // ones. Those stay behind without edges until removeUnusedPoints.
            if (PointRef earlier = locator.nearest(point.position)) {
                moveEdges(point, *earlier);
            } else {
                locator.insert(point);
            }
        }
    }

    void removeDegenerateEdges() {
        for (Edge& edge : clump_.edges_) {
            clump_.countStep();
            edge.open = false;
            examine(edge);
        }
        work();
    }

    void dissolveInnerEdges() {
        for (Edge& edge : clump_.edges_) {
            clump_.countStep();
            if (!edge.partner || edge.partnerFace() != edge.face()) continue;
            PointNode &start = *edge.point, &end = *edge.end();
            // An edge with the same loop on both sides holds that loop together, so it falls in
            // two without it. Between two loops the edge is what parts them, and they become one.
            if (edge.loop == edge.partner->loop) {
                clump_.killEdgeMakeLoop(edge);
            } else {
                clump_.killEdgeMergeLoops(edge);
            }
            for (PointNode* point : {&start, &end}) {
                examineAround(*point);
                work();
                // Comes after work(), since spikes left at the point would add to its edges, and
                // dissolve gives up at three.
                dissolve(*point);
            }
        }
    }

    // Fills the places of points without edges with the last ones.
    void removeUnusedPoints() {
        Collection<PointNode>& points = clump_.points_;
        // The index stays put after a removal, so a filled place is looked at again. With A,
        // empty, B, empty: the last one goes, B moves to place 1, its old place goes, and A, B
        // remain.
        for (std::size_t i = 0; i < points.size();) {
            if (points[i].edges) {
                ++i;
                continue;
            }
            if (points.back().edges) {
                points[i].position = points.back().position;
                moveEdges(points.back(), points[i]);
            }
            points.removeLast();
        }
    }

private:
    static bool near(const PointNode* a, const PointNode* b) {
        return a == b || a->position.distance(b->position) < Tolerance;
    }
    static bool hasNoLength(const Edge& edge) { return near(edge.point, edge.end()); }
    static bool isSpike(const Edge& edge) { return near(edge.point, edge.next->end()); }

    // The loop ends because setPoint takes the edge off the list of the old point. With one point
    // as both source and target it would never end, hence the first test.
    static void moveEdges(PointNode& from, PointNode& to) {
        while (&from != &to && from.edges) from.edges->setPoint(&to);
    }

    void examine(Edge& edge) {
        if (edge.loop && (hasNoLength(edge) || isSpike(edge))) waiting_.push_back(&edge);
    }

    void examineAround(PointNode& point) {
        for (Edge* edge = point.edges; edge; edge = edge->nextAtPoint) {
            clump_.countStep();
            // A point counts in three tests: for the edge that starts there, for the length of the
            // one that ends there, and for the spike that the edge before that may begin.
            for (Edge* touched : {edge, edge->previous, edge->previous->previous}) examine(*touched);
        }
    }

    // What was waiting may have gone or changed since.
    void work() {
        while (!waiting_.empty()) {
            clump_.countStep();
            Edge& edge = *waiting_.back();
            waiting_.pop_back();
            if (!edge.loop) continue;
            const bool spike = !hasNoLength(edge);
            if (spike && !isSpike(edge)) continue;

            PointNode &start = *edge.point, &end = spike ? *edge.next->end() : *edge.end();
            Edge* const before[] = {edge.previous, edge.partner ? edge.partner->previous : nullptr};
            // Joins the two ends first, so that the loop still closes when what lies between them
            // is gone.
            moveEdges(end, start);
            if (spike) {
                clump_.removeSpike(edge);
            } else {
                if (edge.partner) clump_.removeEdge(*edge.partner);
                clump_.removeEdge(edge);
            }
            // A point may have so many edges that to go through them each time would take for ever.
            if (&start != &end) {
                examineAround(start);
            } else {
                // No point has moved, so the only new spikes can begin at the edges that now have
                // another one after them.
                for (Edge* changed : before)
                    if (changed) examine(*changed);
            }
        }
    }

    // Takes out a point in the middle of a straight side that has at most one face on each side.
    void dissolve(PointNode& point) {
        Edge* const edge = point.edges;
        if (!edge) return;
        // Two edges may start here only if they belong to two sides that run through the point,
        // each edge paired with the one before the other.
        Edge* const other = edge->nextAtPoint;
        if (other &&
            (other->nextAtPoint || edge->partner != other->previous || other->partner != edge->previous))
            return;
        for (const Edge* e : {edge, other})
            if (e && e->next->next->next == e) return;  // a triangle needs its corners

        const Point<3>&before = edge->previous->point->position, &after = edge->end()->position;
        const Vector<3> side = after - before, offset = point.position - before;
        // The part of the way from before to after at which the point lies. For corners at x = 0
        // and 4 and a point at x = 1 it is 4 / 16 = 0.25. If before and after coincide it is no
        // number, and the negated test below then keeps the point.
        const double along = dot(offset, side) / dot(side, side);
        if (!(along > 0 && along < 1 && (offset - side * along).length() < Tolerance)) return;

        Edge& joined = *edge->previous;
        // Read while both halves are still there: the joined side is smooth or diagonal only if
        // both were.
        const bool smooth = edge->isSmooth() && joined.isSmooth(),
                   diagonal = edge->isDiagonal() && joined.isDiagonal();
        clump_.removeEdge(*edge);
        if (!other) return;
        Edge& joinedBack = *other->previous;
        clump_.removeEdge(*other);
        joined.pair(joinedBack);
        joined.setSmooth(smooth);
        joined.setDiagonal(diagonal);
    }

    Clump& clump_;
    std::vector<Edge*> waiting_;
};

void Clump::tidy(bool mergePoints) {
    Tidier tidier(*this);
    if (mergePoints) tidier.mergePoints();
    tidier.removeDegenerateEdges();
    tidier.dissolveInnerEdges();
    tidier.removeUnusedPoints();
    for (Face& face : faces_) {
        face.clearPlane();
        if (face.isEmpty()) separateHoles(face);
        for (Loop *hole = face.first.next, *next; hole; hole = next) {
            next = hole->next;
            if (!hole->edge) unlink(*hole);
        }
    }
    for (Edge& edge : edges_)
        if (!edge.partner) edge.setSmooth(false);
}

void Clump::consolidate() {
    tidy(true);
    removeEmptyFaces();
}

// Later faces move down into the gaps.
void Clump::removeEmptyFaces() {
    std::size_t count = 0;
    for (Face& face : faces_) {
        if (face.isEmpty()) continue;
        Face& place = faces_[count++];
        if (&place == &face) continue;
        place.matstyle = face.matstyle;
        place.tag_ = face.tag_;
        place.plane_ = face.plane_;
        place.first.edge = std::exchange(face.first.edge, nullptr);
        place.first.next = std::exchange(face.first.next, nullptr);
        // The first loop is part of the face itself, so its edges must learn its new address. The
        // holes are objects of their own and only need to know their new face.
        for (Edge& edge : place.first.edges()) edge.loop = &place.first;
        for (Loop& loop : place.loops()) loop.face = &place;
    }
    while (faces_.size() > count) faces_.removeLast();
}

}  // namespace Zuv
