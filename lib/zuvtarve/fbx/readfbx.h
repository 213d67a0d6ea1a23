#pragma once

#include <filesystem>

#include "zuvcore/reporter.h"
#include "zuvtarve/leftout.h"
#include "zuvtarve/smoothmodel.h"

namespace Zuv {

// A model from an FBX file, binary or text, of version 6 or 7: meshes and curved surfaces as they stand at
// the start of its animation, cameras, and lights as far away as the sun. Throws a BadFile or a RawFileError,
// which name the file, and Reporter::Abandoned.
Handle<SmoothModel> ReadModelFbx(const std::filesystem::path& file, Reporter& reporter,
                                 LeftOut* leftOut = nullptr);

}  // namespace Zuv
