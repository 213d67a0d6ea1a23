#pragma once

#include <filesystem>
#include <vector>

#include "zuvtarve/fbx/evaluator.h"

namespace Zuv::Fbx {

// What a mesh hangs on, and how it stands there.
struct Seat {
    const Object& node;
    const Object& shape;
    Placement offset;     // of the shape in the node's coordinates
    Placement placement;  // of the shape in the scene
};

// Moves a mesh's points to where its cache, its shapes and its bones have them at time 0. Answers how bones
// turned the surface at each point; nothing when there are no bones.
std::vector<Matrix<3>> Deform(std::vector<Point<3>>& points, const Seat& seat, Evaluator& evaluator,
                              const std::filesystem::path& folder, const Checkpoint& checkpoint);

}  // namespace Zuv::Fbx
