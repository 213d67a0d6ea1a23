/*
 * Cuts a face into triangles, or just into pieces without holes, by working on a flat picture of
 * it. The corners are projected to the plane of the face and strung into rings of ears, each tied
 * to its edge, so that cuts in the picture can be made in the clump as well. Loops that can't be
 * holes become faces of their own on the way. Then holes are merged into the boundary, and ears
 * are clipped if triangles are wanted.
 */
#include "solids/trifist.h"

#include <algorithm>
#include <cmath>

#include "solids/tripoly.h"

namespace Zuv::TriFist {

using SolidModeller::Edge;
using SolidModeller::Face;
using SolidModeller::Loop;

namespace {

// For a loop that has no area because it folds back on itself: the normal of its largest corner.
Vector<3> LargestCornerNormal(const Loop& loop) {
    Vector<3> largest;
    for (const Edge& edge : loop.edges()) {
        const Point<3>& corner = edge.end()->position;
        // The cross product is twice the area of the triangle at the corner, so its length ranks
        // the corners and its direction is the normal.
        const Vector<3> normal = (corner - edge.point->position).cross(edge.next->end()->position - corner);
        if (normal.length() > largest.length()) largest = normal;
    }
    return largest;
}

// Takes points to the plane of a face: x and y in it, counter-clockwise as the face's boundary runs, z off
// it.
class Projection {
public:
    explicit Projection(const Face& face) : origin_(face.first.edge->point->position) {
        Vector<3> normal = face.first.areaVector();
        if (!(normal.length() > SolidModeller::Tolerance)) normal = LargestCornerNormal(face.first);
        // If even the largest corner has no area, the z axis stands in, as a vector without length
        // has no direction.
        normal_ = normal.length() > 0 ? normal.unit() : Vector<3>{0, 0, 1};
        const double slope = std::hypot(normal_.x, normal_.y);
        // The reference must not be parallel to the normal, or the cross product below vanishes.
        // An upright normal has no usable horizontal part, and for a level one that part is the
        // normal itself, so both get a fixed axis. For the normal (0, 0, 1) this gives u = (1, 0,
        // 0) and v = (0, 1, 0).
        const Vector<3> reference = slope < 1e-6       ? Vector<3>{0, -1, 0}
                                    : slope > 0.999999 ? Vector<3>{0, 0, -1}
                                                       : Vector<3>{normal_.x / slope, normal_.y / slope, 0};
        u_ = normal_.cross(reference).unit();
        v_ = normal_.cross(u_);
    }

    const Vector<3>& normal() const { return normal_; }
    Point<3> operator()(const Point<3>& p) const {
        const Vector<3> offset = p - origin_;
        return {dot(offset, u_), dot(offset, v_), dot(offset, normal_)};
    }

private:
    Point<3> origin_;
    Vector<3> normal_, u_, v_;
};

void Cut(Face& face, bool intoTriangles) {
    if (face.isEmpty()) return face.clump().separateHoles(face);
    Workshop shop;
    shop.intoTriangles = intoTriangles;
    TriPoly polygon(shop);
    polygon.makeLoops(face);
    if (polygon.hasHoles()) polygon.mergeHoles();
    if (intoTriangles) polygon.clipEars();
}

}  // namespace

void triangulate(Face& face) {
    // The triangles of a face that isn't flat lie in planes of their own.
    if (face.hasPlane() && !face.liesIn(face.plane())) face.clearPlane();
    Cut(face, true);
}
void removeHoles(Face& face) { Cut(face, false); }

Ear& Workshop::copy(const Ear& ear) {
    Ear& made = ears.append(ear);
    // Numbered from 1 by the count, as in makeLoops. EarQualityMore needs distinct numbers, since
    // a set would take two ears of equal quality and number for one.
    made.id = static_cast<int>(ears.size());
    made.leaf = nullptr;
    return made;
}

void TriPoly::makeLoops(Face& face) {
    const Projection projection(face);
    Clump& clump = face.clump();
    int number = 0;
    for (Loop *loop = &face.first, *next; loop; loop = next) {
        // Read first, because the loop may leave the face below.
        next = loop->next;
        const bool isHole = loop != &face.first;
        if (isHole && dot(loop->areaVector(), projection.normal()) > 0) {  // runs as the boundary does
            clump.separateLoop(*loop);
            continue;
        }
        if (!loop->edge) {
            clump.removeLoop(*loop);
            continue;
        }
        EarLoop ring;
        for (Edge& edge : loop->edges()) {
            Ear& ear = shop_.ears.append();
            ear.id = static_cast<int>(shop_.ears.size());
            ear.position = projection(edge.point->position);
            ear.edge = &edge;
            ear.loop = number;
            ring.append(ear);
        }
        // Needed here already for the box that the test below compares. The boundary comes first
        // in the chain, so ring_ is set before a hole is held against it.
        ring.update();
        ++number;
        if (!isHole) {
            ring_ = ring;
        } else if ((ring.box & ring_.box).isEmpty()) {  // a piece that lies elsewhere
            clump.separateLoop(*loop);
        } else {
            holes_.push_back(ring);
        }
    }
    rankPoints();
    // Updated a second time, now that the ranks are known.
    ring_.update();
    for (EarLoop& hole : holes_) hole.update();
    shop_.bounds = ring_.box;
    obstacles_.setBounds(shop_.bounds);
}

void TriPoly::rankPoints() {
    std::vector<Ear*> order;
    for (Ear& ear : shop_.ears) order.push_back(&ear);
    const auto isBefore = [](const Ear* a, const Ear* b) {
        return a->position.x != b->position.x ? a->position.x < b->position.x : a->position.y < b->position.y;
    };
    std::sort(order.begin(), order.end(), isBefore);
    for (std::size_t i = 1; i < order.size(); ++i) {
        const bool apart = isBefore(order[i - 1], order[i]);
        // Corners in exactly the same place share a rank. If the first has rank 0, then (0,0),
        // (0,1), (0,1), (2,0) get 0, 1, 1, 2, and touching is set.
        order[i]->rank = order[i - 1]->rank + (apart ? 1 : 0);
        if (!apart) shop_.touching = true;
    }
}

}  // namespace Zuv::TriFist
