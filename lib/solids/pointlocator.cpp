/*
 * Looks points up by position with a hash table of cubes in space. insert files a point under the
 * cube it lies in, at the head of a list, and nearest walks the lists of those cubes that
 * positions within the tolerance can fall into. Entries link to each other by index, so the vector
 * may move them. findOrAdd joins the two and fills an empty table from the clump first, so a
 * locator serves one clump until it is cleared.
 */
#include "solids/pointlocator.h"

#include <bit>
#include <cmath>
#include <limits>

namespace Zuv {

namespace {

std::size_t HashOf(double x, double y, double z) {
    std::uint64_t hash = 0;
    for (const double number : {x, y, z}) {
        hash = (hash ^ std::bit_cast<std::uint64_t>(number)) * 0x9E3779B97F4A7C15u;
        // Products carry upwards only, and small whole doubles end in zero bits. Without this the
        // low bits, which choose the list, would be the same for many cubes.
        hash ^= hash >> 32;
    }
    return hash;
}

}  // namespace

// Few searches reach into a neighbouring cube, and few cubes hold points that aren't searched for.
double PointLocator::cubeNumber(double coordinate) const {
    // With a tolerance of 1 a cube is 8 wide: 7.5 reaches from 6.5 to 8.5 and so into cubes 0 and
    // 1, while 4 stays within cube 0.
    constexpr double size = 8;
    // No negative 0, which would be another number.
    return std::floor(coordinate / (size * tolerance_)) + 0.0;
}

Clump::PointRef PointLocator::nearest(const Point<3>& position) const {
    // Before the first insert there are no lists to index.
    if (entries.empty()) return nullptr;
    double cubes[3][2];
    int counts[3];
    for (int axis = 0; axis < 3; ++axis) {
        cubes[axis][0] = cubeNumber(position[axis] - tolerance_);
        cubes[axis][1] = cubeNumber(position[axis] + tolerance_);
        counts[axis] = cubes[axis][0] == cubes[axis][1] ? 1 : 2;
    }
    Clump::PointRef found = nullptr;
    double least = std::numeric_limits<double>::infinity();
    for (int i = 0; i < counts[0]; ++i)
        for (int j = 0; j < counts[1]; ++j)
            for (int k = 0; k < counts[2]; ++k) {
                const std::size_t cube = HashOf(cubes[0][i], cubes[1][j], cubes[2][k]);
                for (std::uint32_t at = lists[cube & (lists.size() - 1)]; at != None; at = entries[at].next) {
                    // Lists mix cubes. Two cubes of equal hash do no harm, as the offsets are
                    // tested too.
                    if (entries[at].cube != cube) continue;
                    const Vector<3> offset = entries[at].point->position - position;
                    if (std::abs(offset.x) > tolerance_ || std::abs(offset.y) > tolerance_ ||
                        std::abs(offset.z) > tolerance_)
                        continue;
                    if (const double distance = dot(offset, offset); distance < least) {
                        least = distance;
                        found = entries[at].point;
                    }
                }
            }
    return found;
}

void PointLocator::insert(Clump::PointNode& point) {
    // Also makes the first 64 lists. It has to come before the reference into lists is taken.
    if (entries.size() == lists.size()) enlarge();
    const Point<3>& position = point.position;
    const std::size_t cube = HashOf(cubeNumber(position.x), cubeNumber(position.y), cubeNumber(position.z));
    std::uint32_t& first = lists[cube & (lists.size() - 1)];
    entries.push_back({&point, cube, first});
    first = static_cast<std::uint32_t>(entries.size() - 1);
}

void PointLocator::enlarge() {
    lists.assign(lists.empty() ? 64 : 2 * lists.size(), None);
    // Entries keep their whole hash, so they are linked anew without a look at positions.
    for (std::size_t i = 0; i < entries.size(); ++i) {
        std::uint32_t& first = lists[entries[i].cube & (lists.size() - 1)];
        entries[i].next = first;
        first = static_cast<std::uint32_t>(i);
    }
}

Clump::PointNode& PointLocator::findOrAdd(const Point<3>& position, Clump& clump) {
    if (entries.empty())
        for (Clump::PointNode& point : clump.points()) insert(point);
    if (Clump::PointRef found = nearest(position)) return *found;
    Clump::PointNode& point = clump.newPoint(position);
    insert(point);
    return point;
}

}  // namespace Zuv
