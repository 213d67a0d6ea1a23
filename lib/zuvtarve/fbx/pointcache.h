#pragma once

#include <filesystem>
#include <vector>

#include "zuvtarve/fbx/scene.h"

namespace Zuv::Fbx {

// Takes the points of a mesh at time 0 from the cache file that it names. False, and the points stay, when it
// names none or one that is missing, damaged or made for another mesh.
bool ReadCachedPoints(std::vector<Point<3>>& points, const Object& mesh, const std::filesystem::path& folder,
                      const Checkpoint& checkpoint);

}  // namespace Zuv::Fbx
