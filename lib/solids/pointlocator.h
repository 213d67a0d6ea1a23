#pragma once

#include "solids/clump.h"
#include "zuvcore/spatialindex.h"

namespace Zuv {

// Finds the point of a clump that lies at a position, so that faces built from positions share their points.
class PointLocator {
public:
    // Positions that differ by no more than the tolerance on any axis are the same place. The region is where
    // points are expected; without one the locator takes that of the clump.
    explicit PointLocator(const Extent<3>& region = {}, double tolerance = SolidModeller::Tolerance)
        : tree_(region, tolerance) {}

    // The nearest such point, or null.
    Clump::PointRef nearest(const Point<3>& position) const;
    // The same among all points of the clump, with a new one where there is none.
    Clump::PointNode& findOrAdd(const Point<3>& position, Clump& clump);

    void insert(Clump::PointNode& point);
    void clear() { tree_.clear(); }

private:
    struct Leaf : SILeaf<3> {
        explicit Leaf(Clump::PointNode& node) : point(&node) { box = {node.position, node.position}; }
        Clump::PointRef point;
    };

    SITree<Leaf, 3> tree_;
};

}  // namespace Zuv
