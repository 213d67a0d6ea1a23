#pragma once

#include <filesystem>
#include <string>

#include "zuvcore/angle.h"
#include "zuvcore/reporter.h"
#include "zuvtarve/sketchup/interfaces.h"
#include "zuvtarve/smoothmodel.h"

namespace Zuv {

struct SkpOptions {
    Angle smoothing;  // light runs on between faces that meet at less than this; 0 is never
};

// Reads a SketchUp document: visible faces and images, materials, its cameras and its sun. Materials that
// SketchUp made itself are named after the model. Throws BadFile, always so without a library that reads such
// files, and Reporter::Abandoned. Null when the library fails in a way that it shouldn't.
Handle<SmoothModel> ReadModelSkp(const std::filesystem::path& file, const std::wstring& modelName,
                                 const SkpOptions& options, Reporter& reporter,
                                 Handle<ISkpApplication> application = GetSketchUpSkpApplication());

}  // namespace Zuv
