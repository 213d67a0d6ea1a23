/*
 * Reads the points, corners and first layer of a mesh element into a Mesh, and cuts polygons into
 * triangles. ReadMesh keeps the lists in the file's order; LayerIndex::entry then tells which
 * entry belongs to a point, corner or polygon. PolygonCutter takes one polygon at a time: up to
 * four corners are handled directly, more are laid flat and cut corner by corner. For that, next_
 * and previous_ link the corners that are left into a ring.
 */
#include "zuvtarve/fbx/mesh.h"

#include <algorithm>
#include <cmath>

namespace Zuv::Fbx {

namespace {

// A missing or unknown mapping leaves None, for which entry() answers -1.
LayerIndex ReadIndex(const Element& list, std::string_view indexName, const Checkpoint& checkpoint) {
    static constexpr struct {
        std::string_view name;
        LayerIndex::Mapping mapping;
    } mappings[] = {
        {"ByPolygonVertex", LayerIndex::ByCorner}, {"ByVertice", LayerIndex::ByPoint},
        {"ByVertex", LayerIndex::ByPoint},         {"ByControlPoint", LayerIndex::ByPoint},
        {"ByPolygon", LayerIndex::ByPolygon},      {"AllSame", LayerIndex::AllSame},
    };
    LayerIndex result;
    const Element* const mapping = list.find("MappingInformationType");
    for (const auto& known : mappings)
        if (mapping && mapping->value(0).text() == known.name) result.mapping = known.mapping;
    // Whether there is an index is seen by itself: some programs promise one and leave it out, others have
    // one and deny it.
    result.index = IntegersOf(list, indexName, checkpoint);
    result.indexed = !result.index.empty();
    return result;
}

// The element of the mesh's first layer, which names one of several of a type by its number.
const Element* FindInLayer(const Element& mesh, const Element& layer, std::string_view type) {
    // An entry without a number means element 0. If an entry's element isn't there, later entries
    // of the same type are still tried.
    for (const Element& entry : layer.children) {
        const Element* const entryType = entry.find("Type");
        const Element* const number = entry.find("TypedIndex");
        if (!entryType || entryType->value(0).text() != type) continue;
        for (const Element& child : mesh.children)
            if (child.name == type && child.value(0).integer() == (number ? number->value(0).integer() : 0))
                return &child;
    }
    return nullptr;
}

double Cross(const Point<2>& a, const Point<2>& b, const Point<2>& c) { return (b - a).cross(c - a); }

// Adds up the cross products of a fan around corner 0. Its length is twice the area of a flat
// polygon; triangles of the fan that lie outside count negative, so the direction is right for
// hollow polygons too.
Vector<3> AreaVector(std::span<const Point<3>> polygon) {
    Vector<3> sum;
    for (std::size_t i = 2; i < polygon.size(); ++i)
        sum += (polygon[i - 1] - polygon[0]).cross(polygon[i] - polygon[0]);
    return sum;
}

}  // namespace

// Without an index the position itself is the entry. With the index 4, 4, 7 and ByCorner, corner 2
// gives 7, and corner 3 lies beyond the end and gives -1. The number found is passed on as it
// stands, so it has to be compared with the length of the list it is used for.
std::int64_t LayerIndex::entry(std::int64_t point, std::int64_t corner, std::int64_t polygon) const {
    std::int64_t at = 0;
    switch (mapping) {
        case None:
            return -1;
        case ByPoint:
            at = point;
            break;
        case ByCorner:
            at = corner;
            break;
        case ByPolygon:
            at = polygon;
            break;
        case AllSame:
            break;
    }
    if (!indexed) return at;
    return at >= 0 && at < std::ssize(index) ? index[at] : -1;
}

std::vector<Point<3>> ToPoints(std::span<const double> coordinates, const Checkpoint& checkpoint) {
    std::vector<Point<3>> points;
    points.reserve(coordinates.size() / 3);
    // Numbers left over at the end are dropped: 7 of them make two points. Adding 2 to i avoids
    // size() - 2, which would wrap around for an empty list.
    for (std::size_t i = 0; i + 2 < coordinates.size(); i += 3) {
        points.push_back({coordinates[i], coordinates[i + 1], coordinates[i + 2]});
        if (checkpoint && points.size() % 0x40000 == 0) checkpoint();
    }
    return points;
}

Mesh ReadMesh(const Element& element, const Checkpoint& checkpoint) {
    Mesh mesh;
    mesh.points = ToPoints(RealsOf(element, "Vertices", checkpoint), checkpoint);
    mesh.corners = IntegersOf(element, "PolygonVertexIndex", checkpoint);
    const Element* layer = nullptr;
    for (const Element& child : element.children)
        if (child.name == "Layer" && child.value(0).integer() == 0 && !layer) layer = &child;
    if (!layer) return mesh;  // points and faces are all that it has
    if (const Element* list = FindInLayer(element, *layer, "LayerElementNormal")) {
        // The index comes first because its mapping decides whether the normals are read at all;
        // the texture coordinates below go the same way.
        mesh.normalIndex = ReadIndex(*list, "NormalsIndex", checkpoint);
        if (mesh.normalIndex.perCorner()) mesh.normals = RealsOf(*list, "Normals", checkpoint);
    }
    if (const Element* list = FindInLayer(element, *layer, "LayerElementUV")) {
        mesh.uvIndex = ReadIndex(*list, "UVIndex", checkpoint);
        if (mesh.uvIndex.perCorner()) mesh.uvs = RealsOf(*list, "UV", checkpoint);
    }
    if (const Element* list = FindInLayer(element, *layer, "LayerElementMaterial"))
        mesh.materialIndex = ReadIndex(*list, "Materials", checkpoint);
    if (const Element* list = FindInLayer(element, *layer, "LayerElementTexture"))
        mesh.textureIndex = ReadIndex(*list, "TextureId", checkpoint);
    return mesh;
}

// Fewer than three corners give no triangles.
std::span<const PolygonCutter::Corners> PolygonCutter::cut(std::span<const Point<3>> polygon) {
    triangles_.clear();
    if (polygon.size() == 3) {
        triangles_.push_back({0, 1, 2});
    } else if (polygon.size() == 4) {
        // Along the diagonal that lies inside: then the two halves face the same way.
        const Vector<3> first = (polygon[1] - polygon[0]).cross(polygon[2] - polygon[0]);
        const Vector<3> second = (polygon[2] - polygon[0]).cross(polygon[3] - polygon[0]);
        // For (4,0), (1,1), (0,4), (0,0) the products are -8 and 16: corner 1 is hollow, the
        // diagonal from 0 to 2 would run outside, and the one from 1 to 3 is taken.
        if (dot(first, second) >= 0) {
            triangles_ = {{0, 1, 2}, {0, 2, 3}};
        } else {
            triangles_ = {{0, 1, 3}, {1, 2, 3}};
        }
    } else if (polygon.size() > 4) {
        cutLarge(polygon);
    }
    return triangles_;
}

// Goes by the present neighbours, so the answer may change once a corner next to this one is cut
// off.
double PolygonCutter::turnAt(int corner) const {
    return Cross(flat_[previous_[corner]], flat_[corner], flat_[next_[corner]]);
}

bool PolygonCutter::isEar(int corner) const {
    if (turnAt(corner) <= 0) return false;
    const Point<2>&a = flat_[previous_[corner]], &b = flat_[corner], &c = flat_[next_[corner]];
    return std::none_of(hollow_.begin(), hollow_.end(), [&](int other) {
        const Point<2>& p = flat_[other];
        // Corners at the same place as one of the triangle's own don't count, or an outline that
        // touches itself there would block its own ears. Others on the border do count.
        if (p == a || p == b || p == c) return false;
        return Cross(a, b, p) >= 0 && Cross(b, c, p) >= 0 && Cross(c, a, p) >= 0;
    });
}

// Cuts off one corner after another, where no other corner lies in the triangle.
void PolygonCutter::cutLarge(std::span<const Point<3>> polygon) {
    const int count = static_cast<int>(polygon.size());
    // Seen along the axis to which it is most square.
    const Vector<3> area = AreaVector(polygon);
    const double size[3] = {std::abs(area.x), std::abs(area.y), std::abs(area.z)};
    // Dropping the axis with the largest part of the area keeps the polygon from being seen edge
    // on. The other two follow it in cyclic order, and a negative area flips one of them, so the
    // flat outline runs counterclockwise, as turnAt and isEar expect.
    const int away = static_cast<int>(std::max_element(size, size + 3) - size);
    const int right = (away + 1) % 3, up = (away + 2) % 3;
    flat_.resize(count);
    next_.resize(count);
    previous_.resize(count);
    for (int i = 0; i < count; ++i) {
        flat_[i] = {polygon[i][right], polygon[i][up] * (area[away] < 0 ? -1 : 1)};
        next_[i] = i + 1 < count ? i + 1 : 0;
        previous_[i] = i > 0 ? i - 1 : count - 1;
    }
    hollow_.clear();
    for (int i = 0; i < count; ++i)
        if (turnAt(i) < 0) hollow_.push_back(i);

    // Without hollow corners nothing can be in the way, so no corner is tested. Five corners then
    // give 0 1 2, 0 2 3 and 0 3 4.
    bool anyCorner = hollow_.empty();
    int corner = 1, misses = 0;
    std::size_t work = 0;
    for (int left = count; left > 3;) {
        // Counts roughly the comparisons made by isEar, so that the checkpoint comes round in time
        // for large polygons with many hollow corners.
        work += hollow_.size() + 1;
        if (checkpoint_ && work > 10000000) {
            checkpoint_();
            work = 0;
        }
        const int next = next_[corner], previous = previous_[corner];
        // Once a full round of misses has set anyCorner, this branch isn't entered again and the
        // rest is cut off untested.
        if (!anyCorner && !isEar(corner)) {
            corner = next;
            // The polygon crosses itself: there is no right answer, but there must be an end.
            anyCorner = ++misses > left;
            continue;
        }
        triangles_.push_back({previous, corner, next});
        // The ring must be closed before the hollow corners are looked at again, because turnAt
        // reads the new neighbours.
        next_[previous] = next;
        previous_[next] = previous;
        --left;
        misses = 0;
        // Beside a corner that was cut off, others turn less sharply and may cease to be hollow.
        std::erase_if(hollow_,
                      [&](int i) { return i == corner || ((i == previous || i == next) && turnAt(i) >= 0); });
        corner = next;
    }
    // The last three corners form the ring, whichever of them this is. A polygon of n corners thus
    // gives n - 2 triangles.
    triangles_.push_back({previous_[corner], corner, next_[corner]});
}

}  // namespace Zuv::Fbx
