#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "zuvcore/handle.h"
#include "zuvcore/point.h"
#include "zuvtarve/triangle.h"

namespace Zuv {
class Camera;
}

// Which triangle each pixel of a picture shows, so that a click in the picture finds a place in the model.
// The model must outlive all use of it.
class SnapBuffer : public Zuv::Handlable {
public:
    SnapBuffer(int width, int height);

    void setRow(int row, std::span<const Zuv::Triangle* const> triangles);

    enum Kind { Corner = 1, Edge = 2, Face = 4, Ground = 8, Any = 15 };
    struct Snap {
        Zuv::Point<3> point;  // of the model
        int kind = 0;         // Corner and Edge with Face when there is one under the pixel itself
        const Zuv::Triangle* triangle = nullptr;  // of that face
    };
    // Looks for a corner within the radius, in pixels, then for an edge, the face at the pixel, and the
    // ground at height 0; only for these kinds, a sum of them. The camera is that of the picture. False when
    // there is nothing.
    bool snap(Zuv::Point<2> pixel, const Zuv::Camera& camera, int kinds, int radius, Snap& found) const;

private:
    const Zuv::Triangle* at(int x, int y) const;

    const int width, height;
    // The rows that aren't set are left as they are: to clear them all takes longer than a mouse move may.
    const std::unique_ptr<const Zuv::Triangle*[]> pixels;
    std::vector<char> isSet;  // of each row
};
