#pragma once

#include <filesystem>

#include "zuvcore/angle.h"
#include "zuvtarve/modelfiles.h"

namespace Zuv {

// Reads a DXF drawing as a model, with its layers as materials. Light runs on across edges where faces meet
// at less than the angle. Facet loops makes faces of closed lines; with the drawing's units the model gets
// those that it names for insertion. Throws a BadFile, a Reporter::Abandoned, or std::bad_alloc when blocks
// would take more memory than is free.
Handle<SmoothModel> ReadModelDwg(const std::filesystem::path& file, Reporter& reporter, Angle smoothing,
                                 bool facetLoops, bool useDrawingUnits, LeftOut* leftOut = nullptr);

}  // namespace Zuv
