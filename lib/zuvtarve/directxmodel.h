#pragma once

#include <map>
#include <vector>

#include "zuvtarve/material.h"

namespace Zuv {

// A model as graphics cards take it: for each look a list of corners, three for each
// triangle. Without what is hidden.
struct DirectXModel {
    struct Material {
        Rgb colour;
        Handle<RasterData> texture;
        Colour filterColour{1, 1, 1, 1};  // tells no looks apart: that of the first triangle holds
    };
    struct Matless {
        bool operator()(const Material& a, const Material& b) const;
    };
    struct Vertex {
        float x, y, z;     // position
        float nx, ny, nz;  // normal
        float u, v;        // place in the texture
    };

    std::map<Material, std::vector<Vertex>, Matless> triangles;
};

}  // namespace Zuv
