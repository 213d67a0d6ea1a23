#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "solids/clump.h"

namespace Zuv {

// Finds the point of a clump that lies at a position, so that faces built from positions share their points.
class PointLocator {
public:
    // Positions that differ by no more than the tolerance on any axis are the same place.
    explicit PointLocator(double tolerance = SolidModeller::Tolerance) : tolerance_(tolerance) {}

    // The nearest such point, or null.
    Clump::PointRef nearest(const Point<3>& position) const;
    // The same among all points of the clump, with a new one where there is none.
    Clump::PointNode& findOrAdd(const Point<3>& position, Clump& clump);

    void insert(Clump::PointNode& point);
    void clear() { *this = PointLocator(tolerance_); }

private:
    // Space is divided into cubes somewhat larger than the tolerance. Each has a list, which it may share
    // with others.
    struct Entry {
        Clump::PointRef point;
        std::size_t cube;
        std::uint32_t next;
    };
    static constexpr std::uint32_t None = 0xFFFFFFFF;

    double cubeNumber(double coordinate) const;
    void enlarge();

    double tolerance_;
    std::vector<Entry> entries;
    std::vector<std::uint32_t> lists;  // the first entry of each; as many as a power of 2
};

}  // namespace Zuv
