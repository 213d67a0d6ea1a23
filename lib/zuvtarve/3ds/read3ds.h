#pragma once

#include <filesystem>

#include "zuvcore/reporter.h"
#include "zuvtarve/leftout.h"
#include "zuvtarve/smoothmodel.h"

namespace Zuv {

// Reads a 3D Studio file: meshes where the first frame has them, materials with their colours and pictures,
// cameras, the ambient light. Everything can be made of the mesh's own material, whatever its faces say.
// Throws BadFile and Reporter::Abandoned.
Handle<SmoothModel> ReadModel3ds(const std::filesystem::path& file, Reporter& reporter,
                                 bool ignoreMaterialGroups = false, LeftOut* leftOut = nullptr);

}  // namespace Zuv
