#include "dwg/database/objects.h"

#include "dwg/database/entities.h"

namespace Zuv {

std::wstring HandleText(ObjectId id) {
    std::wstring digits;
    do digits.insert(digits.begin(), L"0123456789ABCDEF"[id % 16]);
    while ((id /= 16) != 0);
    return digits;
}

Vector<3> DbSection::normal() const {
    if (vertices.size() < 2) return {0, 0, 1};
    return (vertices[1] - vertices[0]).cross(vertical).unit();
}

}  // namespace Zuv
