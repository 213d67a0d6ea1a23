#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <iterator>
#include <memory>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "zuvcore/collection.h"
#include "zuvcore/extent.h"
#include "zuvcore/geometry.h"
#include "zuvcore/quark.h"

namespace Zuv {

class Clump;

// What a clump is made of. All of it stays where it is for as long as the clump lives, and points to one
// another.
//
// A face is bounded by loops: one around it, counter-clockwise as seen from outside, and clockwise ones
// around its holes. A loop is a ring of edges. An edge runs from its point to that of the next edge; the edge
// that runs back between the same two points, on the neighbouring face, is its partner.
namespace SolidModeller {

// Points and edges nearer than this are one and the same, and areas below it are none.
inline constexpr double Tolerance = 1.0;

struct Edge;
struct Loop;
struct Face;

struct PointNode {
    Point<3> position;
    unsigned index;         // among the clump's points
    Edge* edges = nullptr;  // one of those that start here; the others follow through nextAtPoint

    PointNode(const Point<3>& where, unsigned i) : position(where), index(i) {}
    Vector<3> normal() const;  // the unit mean of the normals of the faces around
};

struct Edge {
    PointNode* point = nullptr;
    Loop* loop = nullptr;  // null once the edge has been taken out
    Edge *next = nullptr, *previous = nullptr;
    Edge* partner = nullptr;
    Edge *nextAtPoint = nullptr, *previousAtPoint = nullptr;

    PointNode* end() const { return next->point; }
    Face* face() const;
    bool hasPartner() const { return partner != nullptr; }
    Face* partnerFace() const { return partner ? partner->face() : nullptr; }

    // Both edges of a pair are smooth, or neither: light runs on across a smooth one.
    bool isSmooth() const { return smooth; }
    void setSmooth(bool on) { setFlag(&Edge::smooth, on); }
    // Made by cutting a face: no edge of the model that was read.
    bool isDiagonal() const { return diagonal; }
    void setDiagonal(bool on) { setFlag(&Edge::diagonal, on); }

    void pair(Edge& other);            // the pair is smooth when one of them was
    bool pairIfOpposite(Edge& other);  // only when it runs back between the same points
    void unpair();

    void setPoint(PointNode* to);

private:
    friend class Zuv::Clump;

    void setFlag(bool Edge::*flag, bool on) {
        this->*flag = on;
        if (partner) partner->*flag = on;
    }

    bool smooth = false, diagonal = false;
    bool open = false;  // the last edge of a loop that is being built: its end isn't known yet
};

// for (Edge& edge : loop.edges())
class EdgeRing {
public:
    class Iterator {
    public:
        using difference_type = std::ptrdiff_t;
        using value_type = Edge;

        Iterator(Edge* start = nullptr) : at_(start), start_(start) {}
        Edge& operator*() const { return *at_; }
        Edge* operator->() const { return at_; }
        Iterator& operator++() {
            at_ = at_->next == start_ ? nullptr : at_->next;
            return *this;
        }
        friend bool operator==(const Iterator& a, const Iterator& b) { return a.at_ == b.at_; }

    private:
        Edge *at_, *start_;
    };
    explicit EdgeRing(Edge* start) : start_(start) {}
    Iterator begin() const { return start_; }
    Iterator end() const { return {}; }

private:
    Edge* start_;
};

struct Loop {
    Face* face = nullptr;
    Edge* edge = nullptr;  // one of the ring; null when there is none
    Loop* next = nullptr;  // of the same face

    EdgeRing edges() const { return EdgeRing(edge); }
    std::size_t count() const;
    std::vector<Point<3>> points() const;

    // Points along the normal as seen by the right hand, and is as long as the area.
    Vector<3> areaVector() const;
    // How often the loop runs around the point, counter-clockwise about the normal. 0 is outside.
    int winding(const Point<3>& p, const Vector<3>& normal) const;
};

// for (Loop& loop : face.loops())
class LoopList {
public:
    class Iterator {
    public:
        using difference_type = std::ptrdiff_t;
        using value_type = Loop;

        Iterator(Loop* at = nullptr) : at_(at) {}
        Loop& operator*() const { return *at_; }
        Loop* operator->() const { return at_; }
        Iterator& operator++() {
            at_ = at_->next;
            return *this;
        }
        friend bool operator==(const Iterator&, const Iterator&) = default;

    private:
        Loop* at_;
    };
    explicit LoopList(Loop* first) : first_(first) {}
    Iterator begin() const { return first_; }
    Iterator end() const { return {}; }

private:
    Loop* first_;
};

struct Face {
    Quark matstyle;  // the material; without one it is that of the clump

    Face(Clump& owner, Quark material, std::uint32_t tag);
    Face(const Face&) = delete;
    Face& operator=(const Face&) = delete;

    Clump& clump() const { return *clump_; }
    std::uint32_t tag() const { return tag_; }  // whatever its maker wants to find again
    void setTag(std::uint32_t tag);

    LoopList loops() const { return LoopList(const_cast<Loop*>(&first)); }
    bool isEmpty() const { return !first.edge; }
    bool hasHoles() const { return first.next != nullptr; }
    bool isTriangle() const { return !hasHoles() && first.edge && first.count() == 3; }

    const Plane& plane() const;  // through the centre; kept until it is cleared
    void clearPlane() { plane_.reset(); }
    bool hasPlane() const { return plane_.has_value(); }
    Vector<3> areaVector() const;
    Point<3> centroid() const;  // the mean of the corners
    Extent<3> extent() const;
    bool liesIn(const Plane& plane) const;

    Loop first;               // the one around the face; the holes follow it
    std::uint32_t group = 0;  // as groupFaces counted them; what is cut off a face stays in its group

private:
    friend class Zuv::Clump;

    Clump* clump_;
    std::uint32_t tag_;
    mutable std::optional<Plane> plane_;
};

}  // namespace SolidModeller

// Faces that belong together: those of a body, or those that light runs on across.
using FaceGroup = std::vector<SolidModeller::Face*>;

// A model of flat faces, and the operations that change how its faces hang together. KSTNSurface builds and
// reads it.
class Clump {
public:
    using Face = SolidModeller::Face;
    using Loop = SolidModeller::Loop;
    using Edge = SolidModeller::Edge;
    using PointNode = SolidModeller::PointNode;

    // What others keep of a clump's parts.
    using FaceRef = Face*;
    using LoopRef = Loop*;
    using EdgeRef = Edge*;
    using PointRef = PointNode*;

    // Whether the faces on both sides of a paired edge belong together.
    using FaceComparator = std::function<bool(const Edge&)>;
    static bool FaceSmoothAndMatstyleEqual(const Edge& edge);
    static bool FaceConnectedEqual(const Edge&) { return true; }

    enum class Smoothing : std::uint8_t { ByInteraction, ByGeneration, ByAngle };

    Quark matstyle;
    // As of the last pairEdges or checkClosed: every edge has a partner, so this is a solid.
    bool closed = false;
    Smoothing smoothing = Smoothing::ByGeneration;
    double smoothingAngle = 0;

    // Called now and then by the operations below that take long in large clumps. It may throw to end them;
    // the clump is good for nothing then.
    std::function<void()> checkpoint;
    void countStep(std::size_t weight = 1) {  // of such work
        steps += weight;
        if (steps < 0x1000) return;
        steps = 0;
        if (checkpoint) checkpoint();
    }

    Clump() = default;
    Clump(const Clump&) = delete;
    Clump& operator=(const Clump&) = delete;
    std::unique_ptr<Clump> copy() const;  // without empty faces
    void clear();                         // removes the faces; the points stay

    Collection<Face>& faces() { return faces_; }
    const Collection<Face>& faces() const { return faces_; }
    Collection<PointNode>& points() { return points_; }
    const Collection<PointNode>& points() const { return points_; }
    Extent<3> extent() const;  // of the points that have edges
    bool hasHoles() const;
    std::uint32_t newTag() { return ++highestTag_; }

    // ---- Building

    PointNode& newPoint(const Point<3>& position);
    Face& newFace(Quark material = {}, std::uint32_t tag = 0);
    Face& newFaceLike(const Face& face);
    Loop& addLoop(Face& face);  // the one around it, or a further one when it has that

    // A loop point by point, ending with the first one again. An edge is complete when the next point comes:
    // then it pairs with the given partner or, when that is asked for, with any edge that waits for it.
    void beginLoop(Loop& loop, PointNode& point);
    Edge& addLoopPoint(Loop& loop, PointNode& point, Edge* partner = nullptr, bool automatic = false);
    void endLoop(Loop& loop, Edge* partner = nullptr);

    // Pairs every edge that has no partner with one that runs back. True when it paired any.
    bool pairEdges();
    bool checkClosed();
    void setSmoothingAngle(double angle);

    // Makes one point of those that lie together, and removes what has no length or area, edges that a face
    // shares with itself, points without edges and empty faces.
    void consolidate();
    void tidy(bool mergePoints);
    void removeEmptyFaces();

    // ---- Changing faces. Edges are named by where they arrive.

    // Joins the points where two edges arrive, and answers the new edge from the first to the second. It cuts
    // a ring in two: what follows the first edge, up to the second, goes to the given loop. Of two rings it
    // makes one, and leaves the second loop empty. Null when the two arrive at the same point: then no edge
    // is needed.
    Edge* makeEdgePair(Edge& first, Edge& second, Loop* loop);
    // The same, where what is cut off becomes a new face.
    Edge* splitFace(Face& face, Edge& first, Edge& second, bool smooth);
    // The same, where the second edge belongs to a hole, which becomes part of the first one's loop.
    Edge* bridgeLoop(Edge& first, Edge& second);

    // Takes an edge out, with its partner. The first is for one between two loops of a face, the second for
    // one that has the same loop on both sides, the third for one between two faces.
    void killEdgeMergeLoops(Edge& edge);
    void killEdgeMakeLoop(Edge& edge);
    void killEdgeMergeFaces(Edge& edge);

    // Takes out an edge and the next one, which runs back to where it started. Their partners become a pair.
    void removeSpike(Edge& edge);

    Loop& moveLoop(Face& to, Loop& loop);  // answers where it is now
    void removeLoop(Loop& loop);
    Face& separateLoop(Loop& loop);  // makes a face of a hole
    void separateHoles(Face& face);
    void reverseFace(Face& face);
    // Finds out which of a face's loops are holes of which others, and makes faces of the others.
    void sortLoops(Face& face);

    // ---- Whole surfaces

    // Groups of the faces that are joined by edges which the comparator accepts, from either side. Each face
    // then knows the number of its group.
    std::vector<FaceGroup> groupFaces(const FaceComparator& together);
    std::unique_ptr<Clump> copyOf(const FaceGroup& group) const;

    // Copies a face of this or another clump, here, where it shares points and edges with those copied
    // before.
    struct PointerMap {
        std::unordered_map<const PointNode*, PointNode*> points;
        std::unordered_map<const Edge*, Edge*> edges;
    };
    Face& copyFace(const Face& face, PointerMap& copied);

    // Parts faces at edges that aren't smooth, so that each point has one normal.
    void splitCreasePoints();

    void removeHoles();  // cuts faces with holes into such without
    void triangulate();

    struct MassProperties {
        double volume = 0;
        Point<3> centroid;
        Matrix<3> inertia;  // about the centroid
    };
    MassProperties massProperties() const;  // of a solid, filled with a density of 1

private:
    class Tidier;

    Edge& newEdge(PointNode& point, Loop& loop, Edge* previous);
    void removeEdge(Edge& edge);
    std::pair<Edge*, Edge*> removePair(Edge& edge);
    void unlink(Loop& loop);
    Edge* automaticPartner(const Edge& edge) const;
    void joinTouchingLoops(Face& face);
    Edge& splitEdge(Edge& edge, PointNode& point);
    void triangulateFace(Face& face);
    void splitQuadrilateral(Face& face);
    static bool isOneFan(const PointNode& point);
    void splitFans(PointNode& point);
    std::unique_ptr<Clump> copyFaces(const FaceGroup& group) const;

    Collection<PointNode> points_;
    Collection<Edge> edges_;
    Collection<Loop> loops_;  // all but the first loops of the faces
    Collection<Face> faces_;
    std::uint32_t highestTag_ = 0;
    std::size_t steps = 0;

    friend struct SolidModeller::Face;
};

inline SolidModeller::Face* SolidModeller::Edge::face() const { return loop->face; }

}  // namespace Zuv
