/*
 * Changes the faces of a solid by relinking the rings of edges around them: two edges swap
 * successors to split or bridge a ring, and taking out a pair of partners does the reverse. The
 * edges of a ring name their loop, so a ring changes hands through Adopt, which rewrites those
 * links. The first loop of a face is its boundary and those chained behind it are holes. Area
 * along the face normal tells the two kinds apart, and winding tells which boundary a hole lies
 * in.
 */
#include <algorithm>

#include "solids/clump.h"

// Operations that cut, join and sort faces.
namespace Zuv {

using namespace SolidModeller;

namespace {

void Join(Edge& edge, Edge& next) {
    edge.next = &next;
    next.previous = &edge;
}

// Gives a ring of edges to a loop.
void Adopt(Loop& loop, Edge* ring) {
    loop.edge = ring;
    for (Edge& edge : loop.edges()) edge.loop = &loop;
}

bool Touches(const Loop& loop, const Point<3>& p) {
    for (const Edge& edge : loop.edges()) {
        const Vector<3> side = edge.end()->position - edge.point->position, offset = p - edge.point->position;
        // The nearest place on the edge, as a share of its length. For an edge from (0,0,0) to
        // (10,0,0) and p at (12,1,0) it is 120 / 100, held to 1, so the distance counts from the
        // end corner. An edge without length gives 0 instead of a division by zero.
        const double length = dot(side, side),
                     along = length > 0 ? std::clamp(dot(offset, side) / length, 0.0, 1.0) : 0;
        if ((offset - side * along).length() < Tolerance) return true;
    }
    return false;
}

// Where the two touch, as a door does that stands on the edge of its wall, rounding would decide. So a place
// that lies clear of the loop is asked for.
bool Contains(const Loop& loop, const Loop& other, const Vector<3>& normal) {
    if (!loop.edge || !other.edge) return false;
    for (const Edge& edge : other.edges()) {
        const Point<3>& corner = edge.point->position;
        for (const Point<3>& p : {corner, corner + (edge.end()->position - corner) * 0.5})
            if (!Touches(loop, p)) return loop.winding(p, normal) != 0;
    }
    // Every place tried touches the loop, so the first corner has to decide after all.
    return loop.winding(other.edge->point->position, normal) != 0;
}

// Compares the numbers exactly: planes that merely lie close together count as different.
bool SamePlane(const Plane& a, const Plane& b) {
    return a.normal() == b.normal() && a.offset() == b.offset();
}

}  // namespace

// ---- Cutting and bridging

Clump::Edge* Clump::makeEdgePair(Edge& first, Edge& second, Loop* loop) {
    // Exchanging the successors of two edges cuts their common ring in two, or makes one ring out
    // of two separate ones.
    Edge &afterFirst = *first.next, &afterSecond = *second.next;
    Loop& kept = *first.loop;
    const bool splits = &kept == second.loop;
    if (!splits) Adopt(kept, std::exchange(second.loop->edge, nullptr));
    kept.edge = &first;

    Join(first, afterSecond);
    Join(second, afterFirst);
    Edge* made = nullptr;
    // Where both edges end at the same point, the exchanged links are enough. No edge is made and
    // the caller gets null.
    if (afterFirst.point != afterSecond.point) {
        made = &newEdge(*afterFirst.point, kept, &first);
        newEdge(*afterSecond.point, kept, &second).pair(*made);
    }
    // The same edge given twice leaves the ring whole, so there is nothing to hand over.
    if (splits && &first != &second) Adopt(*loop, &second);
    return made;
}

// The ring with the second edge goes to the new face. A null result tells that no edge was needed,
// not that nothing was cut.
Clump::Edge* Clump::splitFace(Face& face, Edge& first, Edge& second, bool smooth) {
    Edge* made = makeEdgePair(first, second, &newFaceLike(face).first);
    if (made) {
        made->setSmooth(smooth);
        made->setDiagonal(true);
    }
    return made;
}

Clump::Edge* Clump::bridgeLoop(Edge& first, Edge& second) {
    // Fetched first, as the second edge belongs to the loop of the first once the rings are
    // joined.
    Loop& hole = *second.loop;
    Edge* made = makeEdgePair(first, second, nullptr);
    unlink(hole);
    if (made) {
        made->setSmooth(true);
        made->setDiagonal(true);
    }
    return made;
}

// ---- Taking edges out

// Leaves the loops of both edges without a ring. The result is an edge of what remains at each end of the
// pair; where nothing remains, null.
std::pair<Clump::Edge*, Clump::Edge*> Clump::removePair(Edge& edge) {
    Edge& partner = *edge.partner;
    Edge *atStart = edge.previous, *atEnd = partner.previous;
    edge.loop->edge = partner.loop->edge = nullptr;
    Join(*atStart, *partner.next);
    Join(*atEnd, *edge.next);
    // The pair becomes a ring of its own, so that removing it leaves the mended rings alone.
    Join(edge, partner);
    Join(partner, edge);
    // A pair that ends in a bare tip has its own partner before it, and nothing remains at that
    // corner.
    if (atStart == &partner) atStart = nullptr;
    if (atEnd == &edge) atEnd = nullptr;
    removeEdge(partner);
    removeEdge(edge);
    return {atStart, atEnd};
}

void Clump::killEdgeMergeLoops(Edge& edge) {
    Loop *kept = edge.loop, *emptied = edge.partner->loop;
    // The boundary has to survive: removing a first loop would turn the holes of its face into
    // faces.
    if (emptied == &emptied->face->first) std::swap(kept, emptied);
    const auto [atStart, atEnd] = removePair(edge);
    Adopt(*kept, atStart ? atStart : atEnd);
    removeLoop(*emptied);
}

void Clump::killEdgeMakeLoop(Edge& edge) {
    Loop& old = *edge.loop;
    Face& face = *old.face;
    const Vector<3> normal = face.plane().normal();
    const auto [atStart, atEnd] = removePair(edge);
    Adopt(old, atStart ? atStart : atEnd);
    if (!atStart || !atEnd) return;

    Loop& made = addLoop(face);
    Adopt(made, atEnd);
    const auto isOuter = [&](const Loop& loop) { return dot(loop.areaVector(), normal) >= 0; };
    // A hole has fallen apart. A part that runs like a boundary can't stay a hole and gets a face.
    if (&old != &face.first) {
        for (Loop* loop : {&old, &made})
            if (isOuter(*loop)) moveLoop(newFaceLike(face), *loop);
        return;
    }
    // The first loop has to hold a boundary, so the two rings change places.
    if (!isOuter(old)) {
        Edge* const ring = old.edge;
        Adopt(old, made.edge);
        Adopt(made, ring);
    }
    if (!isOuter(made)) {
        if (!Contains(old, made, normal)) separateLoop(made);
        return;
    }
    Face& other = newFaceLike(face);
    Loop& boundary = moveLoop(other, made);
    // The follower is read before the move, which clears the links of the hole.
    for (Loop *hole = face.first.next, *next; hole; hole = next) {
        next = hole->next;
        if (Contains(boundary, *hole, normal)) moveLoop(other, *hole);
    }
}

void Clump::killEdgeMergeFaces(Edge& edge) {
    Face &face = *edge.face(), &other = *edge.partnerFace();
    while (other.first.next) moveLoop(face, *other.first.next);
    // The partner's loop is now a later loop of this face, so killEdgeMergeLoops empties that one
    // and keeps the boundary here.
    moveLoop(face, other.first);
    killEdgeMergeLoops(edge);
    other.matstyle = Quark();
    other.tag_ = 0;
}

// The two edges run to a corner and straight back. Once they are gone, the edges on their far
// sides lie against each other and become partners.
void Clump::removeSpike(Edge& out) {
    Edge& back = *out.next;
    Edge *const outside = out.partner, *const inside = back.partner;
    const bool smooth = out.isSmooth() && back.isSmooth(), diagonal = out.isDiagonal() && back.isDiagonal();
    removeEdge(back);
    removeEdge(out);
    if (!outside || !inside || outside == &back) return;
    outside->pair(*inside);
    outside->setSmooth(smooth);
    outside->setDiagonal(diagonal);
}

// ---- Moving loops

// Takes a hole off the list of its face.
void Clump::unlink(Loop& loop) {
    // Not for the first loop: the search starts behind it and would run off the end of the list.
    Loop* before = &loop.face->first;
    while (before->next != &loop) before = before->next;
    before->next = loop.next;
    loop = Loop();
}

Clump::Loop& Clump::moveLoop(Face& to, Loop& loop) {
    Loop& target = addLoop(to);
    Adopt(target, std::exchange(loop.edge, nullptr));
    // A first loop is part of its face and stays there empty; a hole leaves the list.
    if (&loop != &loop.face->first) unlink(loop);
    return target;
}

void Clump::removeLoop(Loop& loop) {
    while (loop.edge) removeEdge(*loop.edge);
    if (&loop == &loop.face->first) {
        separateHoles(*loop.face);
    } else {
        unlink(loop);
    }
}

Clump::Face& Clump::separateLoop(Loop& loop) {
    Face& made = newFaceLike(*loop.face);
    moveLoop(made, loop);
    // A hole runs the other way round than its boundary, so as a face it looks to the opposite
    // side and needs another plane.
    made.clearPlane();
    return made;
}

void Clump::separateHoles(Face& face) {
    while (face.first.next) separateLoop(*face.first.next);
}

void Clump::reverseFace(Face& face) {
    for (Loop& loop : face.loops()) {
        // The ends are collected before any link is turned. In a ring A, B, C the edge from A to B
        // then starts at B, and the one from A to C follows it.
        std::vector<std::pair<Edge*, PointNode*>> turned;
        for (Edge& edge : loop.edges()) turned.emplace_back(&edge, edge.end());
        for (const auto& [edge, start] : turned) {
            std::swap(edge->next, edge->previous);
            edge->setPoint(start);
        }
    }
    if (face.plane_) face.plane_ = face.plane_->reversed();
}

void Clump::sortLoops(Face& face) {
    const Plane plane = face.plane();
    const Vector<3>& normal = plane.normal();
    std::vector<Face*> faces{&face};
    while (face.first.next) faces.push_back(moveLoop(newFaceLike(face), *face.first.next).face);
    const auto area = [&](const Face* f) { return dot(f->first.areaVector(), normal); };
    // Areas 100, -36, 9 and -1 become -36, -1, 9, 100: large holes are placed before small ones,
    // and the first boundary found around a hole is the smallest.
    std::stable_sort(faces.begin(), faces.end(), [&](auto a, auto b) { return area(a) < area(b); });
    const auto firstOuter = std::find_if(faces.begin(), faces.end(), [&](auto f) { return area(f) >= 0; });

    for (auto hole = faces.begin(); hole != firstOuter; ++hole) {
        Loop& loop = (*hole)->first;
        if (!loop.edge) continue;
        // The smallest face around it, unless another hole there is in its way; then that may be where it
        // belongs.
        const auto around =
            std::find_if(firstOuter, faces.end(), [&](Face* f) { return Contains(f->first, loop, normal); });
        Face* target = around == faces.end() ? nullptr : *around;
        for (Loop* other = target ? target->first.next : nullptr; other; other = other->next) {
            if (!Contains(*other, loop, normal) && !Contains(loop, *other, normal)) continue;
            // Nested holes can't share a face. A neighbour across an edge of the hole, in the very
            // same plane, is taken instead if there is one.
            target = nullptr;
            for (const Edge& edge : loop.edges())
                if (edge.partner && SamePlane(edge.partnerFace()->plane(), plane))
                    target = edge.partnerFace();
            break;
        }
        if (target) {
            moveLoop(*target, loop);
        } else {
            (*hole)->plane_ = plane.reversed();
        }
    }
}

}  // namespace Zuv
