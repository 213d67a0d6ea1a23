#pragma once

#include <vector>

#include "room/room.h"

namespace SampleRoom {

// Corners are numbered from 1, and run counter-clockwise around a face.
struct Mesh {
    std::vector<Point<3>> points;
    std::vector<std::vector<int>> faces;
};

Mesh MeshOf(const Box& box);
Mesh MeshOf(const Ball& ball);

}  // namespace SampleRoom
