/*
 * Copies clumps or some of their faces, gathers faces into groups, splits points at creases,
 * measures volume and inertia, and cuts faces into triangles. Most of it walks from edge to edge
 * through next, previous and partner. The copies all go through copyFaces, which hands one map of
 * copied points and edges to each copyFace call, so that neighbouring faces share points and are
 * joined again. Triangulating first joins touching loops in all faces, then cuts each face by its
 * number of corners.
 */
#include <algorithm>
#include <array>
#include <limits>
#include <unordered_set>

#include "solids/clump.h"
#include "solids/trifist.h"

// Operations on a whole clump.
namespace Zuv {

using namespace SolidModeller;

// ---- Copies and groups

Clump::Face& Clump::copyFace(const Face& face, PointerMap& copied) {
    Face& made = newFaceLike(face);
    for (const Loop& loop : face.loops()) {
        if (!loop.edge) continue;
        Loop& target = made.isEmpty() ? made.first : loops_.append();
        if (&target != &made.first) {  // holes keep their order
            Loop* last = &made.first;
            while (last->next) last = last->next;
            last->next = &target;
            target.face = &made;
        }
        Edge* previous = nullptr;
        for (const Edge& edge : loop.edges()) {
            PointRef& point = copied.points[edge.point];
            if (!point) point = &newPoint(edge.point->position);
            previous = &newEdge(*point, target, previous);
            previous->smooth = edge.smooth;
            previous->diagonal = edge.diagonal;
            copied.edges[&edge] = previous;
            // A pair is joined when its second edge is copied, as only then both exist. An edge
            // whose partner is not in the group stays without one.
            if (const auto partner = copied.edges.find(edge.partner);
                edge.partner && partner != copied.edges.end())
                previous->pair(*partner->second);
        }
    }
    return made;
}

std::unique_ptr<Clump> Clump::copyFaces(const FaceGroup& group) const {
    auto result = std::make_unique<Clump>();
    result->matstyle = matstyle;
    result->smoothing = smoothing;
    result->smoothingAngle = smoothingAngle;
    PointerMap copied;
    for (const Face* face : group)
        if (!face->isEmpty()) result->copyFace(*face, copied);
    return result;
}

std::unique_ptr<Clump> Clump::copyOf(const FaceGroup& group) const {
    auto result = copyFaces(group);
    for (Edge& edge : result->edges_)
        if (!edge.partner) edge.setSmooth(false);
    result->checkClosed();
    return result;
}

// Takes over whether the clump is closed instead of finding it again. Empty faces and points
// without edges are left behind.
std::unique_ptr<Clump> Clump::copy() const {
    FaceGroup all;
    for (const Face& face : faces_) all.push_back(const_cast<Face*>(&face));
    auto result = copyFaces(all);
    result->closed = closed;
    return result;
}

bool Clump::FaceSmoothAndMatstyleEqual(const Edge& edge) {
    return edge.isSmooth() && edge.face()->matstyle == edge.partnerFace()->matstyle;
}

// Faces join through chains: where A goes with B and B with C, all three share a group even if A
// and C don't touch. A face's number is its group's place in the result; empty faces keep the mark
// for none.
std::vector<FaceGroup> Clump::groupFaces(const FaceComparator& together) {
    constexpr std::uint32_t none = std::numeric_limits<std::uint32_t>::max();
    for (Face& face : faces_) face.group = none;
    std::vector<FaceGroup> groups;
    for (Face& first : faces_) {
        if (first.isEmpty() || first.group != none) continue;
        first.group = static_cast<std::uint32_t>(groups.size());
        FaceGroup& group = groups.emplace_back(1, &first);
        // The group is its own queue and grows while it is walked. An index stays right when the
        // vector moves its contents, an iterator would not.
        for (std::size_t i = 0; i < group.size(); ++i) {
            countStep();
            for (const Loop& loop : group[i]->loops()) {
                for (const Edge& edge : loop.edges()) {
                    Face* const other = edge.partnerFace();
                    if (!other || other->group != none) continue;
                    if (!together(edge) && !together(*edge.partner)) continue;
                    other->group = first.group;
                    group.push_back(other);
                }
            }
        }
    }
    return groups;
}

// ---- Points with one normal each

void Clump::splitCreasePoints() {
    // With the partners gone, a walk around a point can't get across a crease, so each fan ends
    // there.
    for (Edge& edge : edges_)
        if (edge.partner && !edge.isSmooth()) edge.unpair();
    for (std::size_t i = 0, count = points_.size(); i < count; ++i) {
        countStep();
        if (!isOneFan(points_[i])) splitFans(points_[i]);
    }
}

// The edges that start at a point and are joined through partners are a fan.
bool Clump::isOneFan(const PointNode& point) {
    std::size_t count = 0, reached = 0;
    for (const Edge* edge = point.edges; edge; edge = edge->nextAtPoint) ++count;
    // Goes back to where the fan begins, or once around if it is closed, so that the walk below
    // meets all of it. At a cube's corner with three creases count is 3 but reached only 1, so the
    // point has to be split.
    const Edge* first = point.edges;
    while (first && first->partner && first->partner->next != point.edges) first = first->partner->next;
    for (const Edge* edge = first; edge; edge = edge->previous->partner) {
        ++reached;
        if (edge->previous->partner == first) break;
    }
    return reached == count;
}

// The first fan keeps the point, each other gets one of its own.
void Clump::splitFans(PointNode& point) {
    std::vector<Edge*> edges;
    for (Edge* edge = point.edges; edge; edge = edge->nextAtPoint) edges.push_back(edge);
    std::unordered_set<Edge*> seen;
    for (Edge* start : edges) {
        if (seen.contains(start)) continue;
        PointNode& own = seen.empty() ? point : newPoint(point.position);
        Edge* first = start;
        while (first->partner && first->partner->next != start) first = first->partner->next;
        // In a closed fan the walk comes back to its first edge, where the failed insert ends it.
        for (Edge* edge = first; edge && seen.insert(edge).second; edge = edge->previous->partner)
            if (&own != &point) edge->setPoint(&own);
    }
}

// ---- Measures

// The sum of the tetrahedra that a corner of the clump makes with the triangles of each face; those that lie
// outside count negative, as do holes.
Clump::MassProperties Clump::massProperties() const {
    if (faces_.empty() || points_.empty()) return {};
    const Point<3> origin = points_[0].position;
    double volume = 0, second[3][3] = {};
    Vector<3> first;
    for (const Face& face : faces_) {
        for (const Loop& loop : face.loops()) {
            for (const Edge& edge : loop.edges()) {
                // Each loop is a fan of triangles from its first corner, a. Edges that touch this
                // corner have a determinant of 0 and add nothing.
                const Vector<3> a = loop.edge->point->position - origin, b = edge.point->position - origin,
                                c = edge.end()->position - origin, sum = a + b + c;
                const double determinant = dot(a, b.cross(c));
                volume += determinant / 6;
                // Volume is determinant / 6 and the tetrahedron's centre is sum / 4, hence 24.
                // With a, b and c one unit along the axes, the volume is 1/6, first is 1/24 each
                // way, and second is 1/60 on the diagonal and 1/120 off it.
                first += sum * (determinant / 24);
                for (int i = 0; i < 3; ++i)
                    for (int j = 0; j < 3; ++j)
                        second[i][j] +=
                            determinant / 120 * (a[i] * a[j] + b[i] * b[j] + c[i] * c[j] + sum[i] * sum[j]);
            }
        }
    }
    MassProperties result;
    const Vector<3> centre = first / volume;
    result.volume = volume;
    result.centroid = origin + centre;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) second[i][j] -= volume * centre[i] * centre[j];
    const double trace = second[0][0] + second[1][1] + second[2][2];
    // About the x axis only the distances in y and z matter, so its own moment is taken off the
    // trace.
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) result.inertia[i][j] = (i == j ? trace : 0) - second[i][j];
    return result;
}

// ---- Triangles

void Clump::removeHoles() {
    for (Face& face : faces_)
        if (face.hasHoles()) joinTouchingLoops(face);
    for (std::size_t i = 0; i < faces_.size(); ++i)
        if (faces_[i].hasHoles()) TriFist::removeHoles(faces_[i]);
}

// Cutting a face adds its pieces at the end, where they get their turn.
void Clump::triangulate() {
    for (Face& face : faces_)
        if (face.hasHoles()) joinTouchingLoops(face);
    for (std::size_t i = 0; i < faces_.size(); ++i) {
        countStep();
        triangulateFace(faces_[i]);
    }
}

void Clump::triangulateFace(Face& face) {
    // Counts the outer loop only: a triangle with a hole still has to be cut, while a plain one
    // passes all branches untouched.
    const std::size_t count = face.first.count();
    if (count < 3) {
        separateHoles(face);
    } else if (face.hasHoles() || count > 4) {
        TriFist::triangulate(face);
    } else if (count == 4) {
        splitQuadrilateral(face);
    }
}

// From the corner that turns inwards most, or where none does, along the longer diagonal.
void Clump::splitQuadrilateral(Face& face) {
    std::array<Edge*, 4> edges;
    std::array<Point<3>, 4> p;
    std::size_t i = 0;
    for (Edge& edge : face.first.edges()) {
        edges[i] = &edge;
        p[i++] = edge.point->position;
    }
    const Vector<3> normal = face.first.areaVector().unit();
    // The turn is the sine of the angle at a corner, positive where it bends inwards. Starting
    // just below 0 lets a straight corner win too; a diagonal between its neighbours would leave a
    // flat triangle.
    double sharpest = -1e-6;
    std::size_t corner = (p[3] - p[1]).length() > (p[2] - p[0]).length() ? 1 : 0;
    for (i = 0; i < 4; ++i) {
        const Vector<3> in = (p[i] - p[(i + 3) % 4]).unit(), out = (p[(i + 1) % 4] - p[i]).unit();
        if (const double turn = dot(out, in.cross(normal).unit()); turn > sharpest) {
            sharpest = turn;
            corner = i;
        }
    }
    const bool hadPlane = face.hasPlane();
    Edge* made = splitFace(face, *edges[(corner + 3) % 4], *edges[(corner + 1) % 4], true);
    // Four corners needn't lie in one plane, so the old plane may fit neither triangle.
    if (hadPlane && made) {
        face.clearPlane();
        made->partnerFace()->clearPlane();
    }
}

}  // namespace Zuv
