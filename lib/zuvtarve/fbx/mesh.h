#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "zuvcore/point.h"
#include "zuvtarve/fbx/element.h"

namespace Zuv::Fbx {

// Which entry of a list (normals, texture coordinates, materials …) belongs to what of a mesh.
struct LayerIndex {
    enum Mapping { None, ByPoint, ByCorner, ByPolygon, AllSame };

    Mapping mapping = None;
    bool indexed = false;  // the entry's number stands in `index`
    std::vector<std::int32_t> index;

    bool perCorner() const { return mapping == ByPoint || mapping == ByCorner; }
    // -1 when there is none. The corner is counted through the whole mesh.
    std::int64_t entry(std::int64_t point, std::int64_t corner, std::int64_t polygon) const;
};

struct Mesh {
    std::vector<Point<3>> points;
    std::vector<std::int32_t> corners;  // the point of each; at the last corner of a polygon -1 - point

    LayerIndex normalIndex, uvIndex, materialIndex, textureIndex;
    std::vector<double> normals;  // x, y, z
    std::vector<double> uvs;      // u, v
};

// Of an element that describes a mesh.
Mesh ReadMesh(const Element& element, const Checkpoint& checkpoint);

// The points of a list x, y, z, …
std::vector<Point<3>> ToPoints(std::span<const double> coordinates, const Checkpoint& checkpoint);

// Cuts polygons into triangles.
class PolygonCutter {
public:
    struct Corners {
        int a, b, c;
    };

    explicit PolygonCutter(const Checkpoint& checkpoint) : checkpoint_(checkpoint) {}

    // The numbers of the polygon's corners, three for each triangle; good until the next call.
    std::span<const Corners> cut(std::span<const Point<3>> polygon);

private:
    void cutLarge(std::span<const Point<3>> polygon);
    bool isEar(int corner) const;
    double turnAt(int corner) const;  // above 0: to the left, as everywhere in a convex polygon

    const Checkpoint& checkpoint_;
    std::vector<Corners> triangles_;
    std::vector<Point<2>> flat_;
    std::vector<int> next_, previous_;
    std::vector<int> hollow_;  // corners that turn to the right: only they can be in an ear's way
};

}  // namespace Zuv::Fbx
