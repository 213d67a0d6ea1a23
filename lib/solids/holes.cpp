#include <algorithm>
#include <cmath>

#include "solids/tripoly.h"

// Frees a face of its holes: each is joined to the ring by an edge, and then the face is cut a second time
// beside that edge, from the hole to the ring.
namespace Zuv::TriFist {

using SolidModeller::Edge;
using SolidModeller::Face;

void TriPoly::mergeHoles() {
    EdgeTree edges(shop_.bounds);
    cutHoles(bridgeHoles(edges), edges);
}

// ---- Joining holes to the ring

// From left to right, so that a hole can be joined to those before it. Answers the rightmost ear of each.
std::vector<Ear*> TriPoly::bridgeHoles(EdgeTree& edges) {
    classifyAll(false);
    ring_.insertEdges(edges);
    std::sort(holes_.begin(), holes_.end(),
              [](const EarLoop& a, const EarLoop& b) { return a.min->rank > b.min->rank; });

    // The edges of holes that still wait are in the way as well. Those of joined holes stay there for a
    // while.
    EdgeTree otherHoles(shop_.bounds);
    const auto batch = std::max<std::size_t>(10, static_cast<std::size_t>(std::sqrt(holes_.size())));
    std::vector<Ear*> joined;
    for (std::size_t since = batch; !holes_.empty(); ++since) {
        if (since >= batch) {
            otherHoles.clear();
            for (const EarLoop& hole : holes_) hole.insertEdges(otherHoles);
            since = 0;
        }
        EarLoop hole = holes_.back();
        const auto joint = findBridge(hole, edges, otherHoles);
        holes_.pop_back();
        if (joint) {
            joined.push_back(hole.max);
            hole.insertEdges(edges);
            bridge(*joint, hole, edges);
        } else {  // nothing of the ring can be seen from it: it can't be a hole of this face
            SolidModeller::Loop& loop = *hole.head->edge->loop;
            loop.face->clump().separateLoop(loop);
            since = batch;
        }
    }
    return joined;
}

std::optional<TriPoly::Joint> TriPoly::findBridge(EarLoop& hole, const EdgeTree& edges,
                                                  const EdgeTree& otherHoles) const {
    for (const Direction direction : {Direction::Left, Direction::Right}) {
        Ear* ear = direction == Direction::Left ? hole.min : hole.max->next;
        for (std::size_t i = 0; i < hole.count; ++i, ear = ear->next)
            if (Ear* outer = nearestVisible(direction, *ear, *ring_.head, nullptr, edges, &otherHoles))
                return Joint{outer, ear};
    }
    return std::nullopt;
}

// Of the ring's ears from the first up to the one to stop at, or all around, on one side of an ear.
Ear* TriPoly::nearestVisible(Direction direction, const Ear& ear, Ear& first, const Ear* stop,
                             const EdgeTree& edges, const EdgeTree* otherHoles) const {
    struct Distant {
        double distance;
        Ear* ear;
        bool operator<(const Distant& other) const {  // the nearest is on top of the heap
            return distance != other.distance ? distance > other.distance : ear->id > other.ear->id;
        }
    };
    std::vector<Distant> candidates;
    for (Ear* other = &first; other != stop;) {
        const Vector<2> offset = other->at() - ear.at();
        if ((direction == Direction::Left ? offset.x : -offset.x) <= SolidModeller::Tolerance)
            candidates.push_back({dot(offset, offset), other});
        other = other->next;
        if (other == &first) break;
    }

    ear.edge->face()->clump().countStep(ring_.count);
    std::make_heap(candidates.begin(), candidates.end());
    for (; !candidates.empty(); candidates.pop_back()) {
        std::pop_heap(candidates.begin(), candidates.end());
        Ear* const other = candidates.back().ear;
        if (ConeTest(*other, *ear.previous, ear, ear.turn, *ear.next) != Side::Inside) continue;
        if (ConeTest(ear, *other->previous, *other, other->turn, *other->next) != Side::Inside) continue;
        const EarEdge line(ear, *other);
        if (CrossesAny(line, edges) || (otherHoles && CrossesAny(line, *otherHoles))) continue;
        if (isInside(ear, *other)) return other;
    }
    return nullptr;
}

// A line from corner to corner that crosses nothing can still run through a hole that touches both.
bool TriPoly::isInside(const Ear& a, const Ear& b) const {
    if (!shop_.touching) return true;
    const Point<2> middle = a.at() + (b.at() - a.at()) * 0.5;
    int winding = ring_.winding(middle);
    for (const EarLoop& hole : holes_) winding += hole.winding(middle);
    return winding == 1;
}

// The ring goes on from the outer ear across the new edge, around the hole, and back.
void TriPoly::bridge(const Joint& joint, EarLoop& hole, EdgeTree& edges) {
    Ear &outer = *joint.outer, &inner = *joint.inner;
    Edge* const made = inner.edge->face()->clump().bridgeLoop(*outer.previous->edge, *inner.previous->edge);
    ring_.head = &outer;
    hole.head = &inner;
    if (!made) {
        ring_.splice(hole);
        classify(outer);
        classify(inner);
        return;
    }
    Ear &outerAgain = shop_.copy(outer), &innerAgain = shop_.copy(inner);
    outerAgain.edge = made;
    innerAgain.edge = made->partner;
    ring_.append(outerAgain);
    ring_.splice(hole);
    ring_.append(innerAgain);
    for (Ear* ear : {&outer, &outerAgain, &inner, &innerAgain}) classify(*ear);
    edges.insert(MakeHandle<EarEdge>(outerAgain, inner));
    edges.insert(MakeHandle<EarEdge>(innerAgain, outer));
}

// ---- Cutting beside the joints

void TriPoly::cutHoles(std::vector<Ear*> joined, EdgeTree& edges) {
    const auto isHere = [this](const Ear* ear) { return ear->edge->face() == ring_.head->edge->face(); };
    while (!joined.empty()) {
        Ear& ear = *joined.back();
        joined.pop_back();
        const auto [before, after] = runEnds(ear);
        if (before->loop != after->loop) continue;  // an earlier cut has opened it
        const auto cut = findCut(ear, edges);
        if (!cut) return clipEars();
        const auto piece = splitAlong(*cut->outer, *cut->inner, &edges);
        const auto there = std::stable_partition(joined.begin(), joined.end(), isHere);
        piece->cutHoles({there, joined.end()}, edges);
        // At once, as later it would be seen in a plane of its own: where the face is uneven, narrow pieces
        // would look turned over.
        if (shop_.intoTriangles) piece->clipEars();
        joined.erase(there, joined.end());
    }
}

// The ears next to those of the same loop that an ear stands among.
std::pair<Ear*, Ear*> TriPoly::runEnds(Ear& ear) {
    Ear *before = ear.previous, *after = ear.next;
    while (after->loop == ear.loop && after != &ear) after = after->next;
    while (before->loop == ear.loop && before != &ear) before = before->previous;
    return {before, after};
}

// From an ear of a joined hole, the nearest to the given one first, to the ring around it.
std::optional<TriPoly::Joint> TriPoly::findCut(Ear& ear, const EdgeTree& edges) const {
    const auto [before, after] = runEnds(ear);
    if (before == &ear || after == &ear) return std::nullopt;
    std::vector<Ear*> run;
    for (Ear *forward = &ear, *backward = ear.previous; forward != after || backward != before;) {
        if (forward != after) run.push_back(std::exchange(forward, forward->next));
        if (backward != before) run.push_back(std::exchange(backward, backward->previous));
    }
    for (const Direction direction : {Direction::Right, Direction::Left})
        for (Ear* inner : run)
            if (Ear* outer = nearestVisible(direction, *inner, *after->next, before, edges, nullptr))
                return Joint{outer, inner};
    return std::nullopt;
}

}  // namespace Zuv::TriFist
