#pragma once

#include <array>
#include <cstdint>

#include "zuvcore/geometry.h"
#include "zuvtarve/material.h"

// What a SmoothModel is made of. All of it stays where it is, and points to one another.
namespace Zuv {

struct TriVertex {
    enum Origin : std::int32_t { FromFile, FromTriangulation, FromGround };

    Point<3> position;
    Point<3> viewPosition;  // as seen by the camera that draws
    Origin origin = FromFile;
    std::uint32_t sectionMask = 0;  // bit i: section plane i cuts it away
};

// Triangles that share a material for good.
struct TriFace {
    Material* material;
    bool extra = false;  // the ground that the user added
};

enum class EdgeKind : std::uint8_t {
    Smooth,    // inside a surface
    Sharp,     // between two faces
    Boundary,  // no face on the other side, as far as is known
};

struct Triangle {
    std::array<TriVertex*, 3> corners;        // counter-clockwise, seen from outside
    std::array<const Vector<3>*, 3> normals;  // of unit length; null where it is that of the face
    Plane plane;                              // its normal points outwards
    TriFace* face;
    Handle<TextureReference> texture;  // or none
    std::array<EdgeKind, 3> edges;     // from corner 0 to 1, 1 to 2, 2 to 0
    bool preLit = false;               // the texture's colours hold the light already
    bool hasClearParts = false;        // the texture has
    bool backFacing = false;           // seen from inside by the camera that draws

    // Whether one normal holds for all of it. Then flatNormal is that one, else that of the plane.
    bool isFlat() const { return normals[0] == normals[1] && normals[1] == normals[2]; }
    const Vector<3>& flatNormal() const { return isFlat() && normals[0] ? *normals[0] : plane.normal(); }
    const Vector<3>& cornerNormal(int i) const { return normals[i] ? *normals[i] : plane.normal(); }

    // How much each corner counts at a point of the triangle: 1 at itself, 0 on the opposite edge.
    std::array<double, 3> weights(const Point<3>& point) const;

    // At a point of the triangle, on the side that the camera sees. Not of unit length.
    Vector<3> normal(const Point<3>& point) const;
};

}  // namespace Zuv
