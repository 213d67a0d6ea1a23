#include "solids/pointlocator.h"

#include <limits>

namespace Zuv {

Clump::PointRef PointLocator::nearest(const Point<3>& position) const {
    Clump::PointRef found = nullptr;
    double least = std::numeric_limits<double>::infinity();
    for (auto leaf = tree_.search({position, position}); !leaf.atEnd(); ++leaf) {
        const Vector<3> offset = leaf->point->position - position;
        if (const double distance = dot(offset, offset); distance < least) {
            least = distance;
            found = leaf->point;
        }
    }
    return found;
}

void PointLocator::insert(Clump::PointNode& point) { tree_.insert(MakeHandle<Leaf>(point)); }

Clump::PointNode& PointLocator::findOrAdd(const Point<3>& position, Clump& clump) {
    if (tree_.size() == 0) {
        if (tree_.bounds().isEmpty()) tree_.setBounds(clump.extent());
        for (Clump::PointNode& point : clump.points()) insert(point);
    }
    if (Clump::PointRef found = nearest(position)) return *found;
    Clump::PointNode& point = clump.newPoint(position);
    insert(point);
    return point;
}

}  // namespace Zuv
