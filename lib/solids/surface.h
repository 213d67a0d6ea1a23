#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "solids/clump.h"
#include "solids/pointlocator.h"
#include "zuvcore/handle.h"

namespace Zuv {

// A shared model of faces: an open surface or a solid.
class KSTNClump : public Handlable {
public:
    virtual bool isSolidClass() const = 0;
    virtual double volume() const = 0;  // 0 unless it is closed

    Clump& clump() { return *clump_; }
    const Clump& clump() const { return *clump_; }

protected:
    explicit KSTNClump(std::unique_ptr<Clump> clump) : clump_(std::move(clump)) {}

    std::unique_ptr<Clump> clump_;
};

class KSTNSolid : public KSTNClump {
public:
    explicit KSTNSolid(std::unique_ptr<Clump> clump) : KSTNClump(std::move(clump)) {}

    bool isSolidClass() const override { return true; }
    double volume() const override { return clump_->closed ? clump_->massProperties().volume : 0; }
};

// What is known of a loop's edges, each of which runs from the point of the same number to the next.
struct EdgeHints {
    // 4 marks a smooth edge. -1 and the other bits say nothing.
    std::span<const std::int32_t> flags = {};
    // Edges of earlier loops to pair with, or null. Without a list, edges pair with any that waits for them.
    std::span<const Clump::EdgeRef> partners = {};
};

// Built in this order: points, faces with their loops, consolidate, pairEdges, setSmoothingAngle.
class KSTNSurface : public KSTNClump {
public:
    KSTNSurface() : KSTNSurface(std::make_unique<Clump>()) {}
    explicit KSTNSurface(std::unique_ptr<Clump> clump) : KSTNClump(std::move(clump)) {}
    KSTNSurface(const Clump& source, const FaceGroup& group) : KSTNSurface(source.copyOf(group)) {}
    static Handle<KSTNSurface> create() { return MakeHandle<KSTNSurface>(); }
    Handle<KSTNSurface> clone() const { return MakeHandle<KSTNSurface>(clump_->copy()); }

    bool isSolidClass() const override { return false; }
    double volume() const override { return 0; }

    Quark matstyle() const { return clump_->matstyle; }
    void setMatstyle(Quark material) { clump_->matstyle = material; }

    Clump::PointRef addPoint(const Point<3>& position) { return &clump_->newPoint(position); }
    Clump::PointRef findOrAddPoint(PointLocator& locator, const Point<3>& position) {
        return &locator.findOrAdd(position, *clump_);
    }
    Clump::PointRef point(std::size_t i);  // null past the end
    std::size_t pointCount() const { return clump_->points().size(); }

    // Without a material the face has that of the surface.
    Clump::FaceRef addFace(Quark material = {}, std::uint32_t tag = 0) {
        return &clump_->newFace(material, tag);
    }
    std::size_t faceCount() const { return clump_->faces().size(); }
    std::uint32_t newTag() { return clump_->newTag(); }

    // The first loop runs around the face, counter-clockwise seen from outside; the others around its holes.
    // Null, and no loop, for fewer than two points.
    Clump::LoopRef addLoopByRefs(Clump::FaceRef face, std::span<const Clump::PointRef> points,
                                 EdgeHints hints = {});
    Clump::LoopRef addLoopByPoints(Clump::FaceRef face, std::span<const Point<3>> positions,
                                   PointLocator& locator, EdgeHints hints = {});

    void consolidate() { clump_->consolidate(); }  // point references are void afterwards
    bool pairEdges() { return clump_->pairEdges(); }
    void setSmoothingAngle(double angle) { clump_->setSmoothingAngle(angle); }  // radians between the normals

    Collection<SolidModeller::Face>& faces() { return clump_->faces(); }
    Collection<SolidModeller::PointNode>& points() { return clump_->points(); }
    Extent<3> extent() const { return clump_->extent(); }
    bool hasHoles() const { return clump_->hasHoles(); }
    bool hasSmoothEdge() const;
    void clearPlanes();
    void clearTopology() { clump_->clear(); }

    void removeHoles() { clump_->removeHoles(); }
    void triangulate() { clump_->triangulate(); }
    void makeManifold() { clump_->splitCreasePoints(); }
    std::vector<FaceGroup> groupFaces(const Clump::FaceComparator& together) {
        return clump_->groupFaces(together);
    }

    // The bodies that it consists of, each a solid when it is closed. A surface of one body hands it over and
    // is empty.
    std::vector<Handle<KSTNClump>> split(bool mergePoints);
};

}  // namespace Zuv
