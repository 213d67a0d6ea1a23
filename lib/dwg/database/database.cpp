#include "dwg/database/database.h"

#include <algorithm>

namespace Zuv {

DrawingDatabase::DrawingDatabase() = default;
DrawingDatabase::~DrawingDatabase() = default;

const DbObject* DrawingDatabase::findObject(ObjectId id) const {
    const auto found = std::ranges::lower_bound(byId, id, {}, &DbObject::id);
    return id != 0 && found != byId.end() && (*found)->id == id ? *found : nullptr;
}

std::vector<const DbLayout*> DrawingDatabase::layouts() const {
    std::vector<const DbLayout*> result;
    for (const DbObject* object : byId)
        if (const auto* layout = dynamic_cast<const DbLayout*>(object)) result.push_back(layout);
    std::ranges::sort(result, {}, &DbLayout::name);
    return result;
}

}  // namespace Zuv
