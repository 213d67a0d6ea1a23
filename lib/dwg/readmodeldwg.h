#pragma once

#include <filesystem>

#include "zuvcore/angle.h"
#include "zuvtarve/modelfiles.h"

namespace Zuv {

// Reads a DXF drawing as a model, with its layers as materials. Light runs on across edges where faces meet
// at less than the angle. Facet loops makes faces of closed lines. Throws a BadFile, an OSError when the file
// can't be read at all, or Reporter::Abandoned.
Handle<SmoothModel> ReadModelDwg(const std::filesystem::path& file, Reporter& reporter, Angle smoothing,
                                 bool facetLoops, LeftOut* leftOut = nullptr);

}  // namespace Zuv
