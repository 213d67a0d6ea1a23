/*
 * Keeps the links of a mesh of flat faces consistent, and measures its loops and faces. Each edge
 * in use hangs in the ring of its loop and in the list of edges that start at its point, and may
 * be linked with a partner; setPoint, pair, newEdge and removeEdge change both sides of such links
 * together. A face is built with newFace, addLoop, beginLoop, addLoopPoint and endLoop in that
 * order; pairEdges then joins edges still without a partner and sets closed.
 */
#include "solids/clump.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// What the parts of a clump know of themselves.
namespace Zuv {
namespace SolidModeller {

Vector<3> PointNode::normal() const {
    Vector<3> sum;
    for (const Edge* edge = edges; edge; edge = edge->nextAtPoint) sum += edge->face()->plane().normal();
    return sum.unit();
}

// Both are first freed from their old partners, which are left without one. The flags are set
// last, when the link stands, because setFlag passes them on to the partner.
void Edge::pair(Edge& other) {
    const bool eitherSmooth = smooth || other.smooth, eitherDiagonal = diagonal || other.diagonal;
    unpair();
    other.unpair();
    partner = &other;
    other.partner = this;
    setSmooth(eitherSmooth);
    setDiagonal(eitherDiagonal);
}

bool Edge::pairIfOpposite(Edge& other) {
    if (&other == this || other.point != end() || other.end() != point) return false;
    pair(other);
    return true;
}

void Edge::unpair() {
    if (partner) partner->partner = nullptr;
    partner = nullptr;
}

// The list is linked both ways, so leaving it needs no search. The edge becomes the first at its
// new point, even when that is the old one; null only takes it out.
void Edge::setPoint(PointNode* to) {
    if (point) {
        (previousAtPoint ? previousAtPoint->nextAtPoint : point->edges) = nextAtPoint;
        if (nextAtPoint) nextAtPoint->previousAtPoint = previousAtPoint;
    }
    point = to;
    previousAtPoint = nullptr;
    nextAtPoint = to ? to->edges : nullptr;
    if (nextAtPoint) nextAtPoint->previousAtPoint = this;
    if (to) to->edges = this;
}

std::size_t Loop::count() const {
    std::size_t count = 0;
    for ([[maybe_unused]] const Edge& e : edges()) ++count;
    return count;
}

std::vector<Point<3>> Loop::points() const {
    std::vector<Point<3>> points;
    for (const Edge& e : edges()) points.push_back(e.point->position);
    return points;
}

// Taken from one of the corners, so that faces far from the origin lose nothing.
Vector<3> Loop::areaVector() const {
    // Adds up a fan of triangles. For (0,0,0), (4,0,0), (0,3,0), taken from the first, only the
    // edge opposite it counts: 4 times 3, halved, gives 6 along +z. An empty loop gives zero.
    Vector<3> area;
    for (const Edge& e : edges())
        area += (e.point->position - edge->point->position).cross(e.end()->position - edge->point->position);
    return area * 0.5;
}

// Adds the signed angles under which the edges are seen from p. From the middle of a square they
// are four times 90 degrees, so 1; from outside they cancel out. The normal has to be of unit
// length, and p in the loop's plane.
int Loop::winding(const Point<3>& p, const Vector<3>& normal) const {
    double angle = 0;
    for (const Edge& e : edges()) {
        const Vector<3> from = e.point->position - p, to = e.end()->position - p;
        angle += std::atan2(dot(from.cross(to), normal), dot(from, to));
    }
    return static_cast<int>(std::lround(angle / (2 * std::numbers::pi)));
}

Face::Face(Clump& owner, Quark material, std::uint32_t tag) : matstyle(material), clump_(&owner) {
    first.face = this;
    setTag(tag);
}

void Face::setTag(std::uint32_t tag) {
    tag_ = tag;
    clump_->highestTag_ = std::max(clump_->highestTag_, tag);
}

// Worked out at the first call and then kept, so whoever moves a corner has to call clearPlane().
// An area of no more than Tolerance gives no reliable direction, and the normal becomes +z.
const Plane& Face::plane() const {
    if (!plane_) {
        const Vector<3> area = areaVector();
        plane_ = Plane(area.length() > Tolerance ? area : Vector<3>{0, 0, 1}, centroid());
    }
    return *plane_;
}

Vector<3> Face::areaVector() const {
    Vector<3> area;
    for (const Loop& loop : loops()) area += loop.areaVector();
    return area;
}

Point<3> Face::centroid() const {
    Vector<3> sum;
    double count = 0;
    const Point<3> origin = isEmpty() ? Point<3>() : first.edge->point->position;
    for (const Loop& loop : loops())
        for (const Edge& edge : loop.edges()) {
            sum += edge.point->position - origin;
            ++count;
        }
    return count > 0 ? origin + sum / count : origin;
}

Extent<3> Face::extent() const {
    Extent<3> extent;
    for (const Loop& loop : loops())
        for (const Edge& edge : loop.edges()) extent |= edge.point->position;
    return extent;
}

bool Face::liesIn(const Plane& plane) const {
    for (const Loop& loop : loops())
        for (const Edge& edge : loop.edges())
            if (!(std::abs(plane.distance(edge.point->position)) < Tolerance)) return false;
    return true;
}

}  // namespace SolidModeller

void Clump::clear() {
    for (PointNode& point : points_) point.edges = nullptr;
    faces_.clear();
    loops_.clear();
    edges_.clear();
    highestTag_ = 0;
}

Extent<3> Clump::extent() const {
    Extent<3> extent;
    for (const PointNode& point : points_)
        if (point.edges) extent |= point.position;
    return extent;
}

bool Clump::hasHoles() const {
    return std::any_of(faces_.begin(), faces_.end(), [](const Face& face) { return face.hasHoles(); });
}

// ---- Building

Clump::PointNode& Clump::newPoint(const Point<3>& position) {
    return points_.append(position, static_cast<unsigned>(points_.size()));
}

Clump::Face& Clump::newFace(Quark material, std::uint32_t tag) { return faces_.append(*this, material, tag); }

Clump::Face& Clump::newFaceLike(const Face& face) {
    Face& made = newFace(face.matstyle, face.tag());
    // Takes over a plane that was already worked out, so a piece of a face has exactly the plane
    // of the whole until clearPlane().
    made.plane_ = face.plane_;
    made.group = face.group;
    return made;
}

Clump::Loop& Clump::addLoop(Face& face) {
    if (face.isEmpty()) return face.first;
    Loop& loop = loops_.append();
    loop.face = &face;
    loop.next = face.first.next;
    face.first.next = &loop;
    return loop;
}

// After another edge of its ring, or as the first of a new one.
Clump::Edge& Clump::newEdge(PointNode& point, Loop& loop, Edge* previous) {
    Edge& edge = edges_.append();
    edge.setPoint(&point);
    edge.loop = &loop;
    edge.previous = previous ? previous : &edge;
    edge.next = previous ? previous->next : &edge;
    edge.previous->next = edge.next->previous = &edge;
    if (!loop.edge) loop.edge = &edge;
    return edge;
}

// Closes its ring behind it: the edge before it now runs to the point where this one ended.
void Clump::removeEdge(Edge& edge) {
    if (edge.loop->edge == &edge) edge.loop->edge = edge.next == &edge ? nullptr : edge.next;
    edge.previous->next = edge.next;
    edge.next->previous = edge.previous;
    edge.unpair();
    edge.setPoint(nullptr);
    // Last, since the steps before need the links. The edge stays in the collection; its null loop
    // tells pairEdges and checkClosed to pass it over.
    edge = Edge();
}

// While a loop is being built, its edge is the last one.
void Clump::beginLoop(Loop& loop, PointNode& point) { newEdge(point, loop, nullptr).open = true; }

// For a triangle A, B, C: beginLoop opens an edge at A; B completes A-B and opens one at B; C
// completes B-C; A again completes C-A and opens none, as it is the start. When a given partner
// doesn't run back, the edge stays unpaired and no other is looked for.
Clump::Edge& Clump::addLoopPoint(Loop& loop, PointNode& point, Edge* partner, bool automatic) {
    Edge* completed = loop.edge;
    PointNode& start = *completed->next->point;
    if (!completed->open)
        completed = &newEdge(start, loop, completed);  // it was closed, and goes on from there
    loop.edge = completed;
    if (&point != &start) {
        loop.edge = &newEdge(point, loop, completed);
        loop.edge->open = true;
    }
    completed->open = false;
    if (partner) {
        completed->pairIfOpposite(*partner);
    } else if (automatic) {
        if (Edge* found = automaticPartner(*completed)) completed->pair(*found);
    }
    return *completed;
}

void Clump::endLoop(Loop& loop, Edge* partner) {
    Edge& last = *loop.edge;
    last.open = false;
    if (partner && !last.partner) last.pairIfOpposite(*partner);
    // Building left the loop at its last edge; the ring leads from there back to the one it began
    // with.
    loop.edge = last.next;
}

// A partner starts where this edge ends, so only that point's list is searched. Open edges are
// passed over because their end is still provisional.
Clump::Edge* Clump::automaticPartner(const Edge& edge) const {
    for (Edge* other = edge.end()->edges; other; other = other->nextAtPoint)
        if (!other->partner && !other->open && other != &edge && other->end() == edge.point) return other;
    return nullptr;
}

bool Clump::pairEdges() {
    bool paired = false;
    closed = true;
    for (Edge& edge : edges_) {
        countStep();
        if (!edge.loop || edge.partner) continue;
        if (Edge* partner = automaticPartner(edge)) {
            edge.pair(*partner);
            paired = true;
        } else {
            closed = false;
        }
    }
    return paired;
}

bool Clump::checkClosed() {
    closed = std::none_of(edges_.begin(), edges_.end(), [](const Edge& e) { return e.loop && !e.partner; });
    return closed;
}

void Clump::setSmoothingAngle(double angle) {
    for (Edge& edge : edges_) {
        countStep();
        if (!edge.partner) continue;
        const Vector<3>&a = edge.face()->plane().normal(), &b = edge.partnerFace()->plane().normal();
        // The angle between the normals, in radians from 0 to pi. The edges of a cube, at about
        // 1.57, become smooth with a limit of 2 and creased with 1. Each pair comes up twice, with
        // the same result.
        edge.setSmooth(angle > std::atan2(a.cross(b).length(), dot(a, b)));
    }
    smoothing = Smoothing::ByAngle;
    smoothingAngle = angle;
}

}  // namespace Zuv
