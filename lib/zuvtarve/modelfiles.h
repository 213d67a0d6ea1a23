#pragma once

#include <filesystem>
#include <string>

#include "zuvcore/angle.h"
#include "zuvcore/reporter.h"
#include "zuvtarve/smoothmodel.h"

// Models by the extension of their file, whatever its case.

namespace Zuv {

struct ModelFileOptions {
    Angle thfSmoothing = Angle::fromDegrees(30);  // light runs on between faces that meet at less than this
    Angle skpSmoothing = Angle::fromDegrees(30);
    bool ignoreMaterialGroups = false;  // of 3DS files
    std::wstring modelName;             // for materials that SketchUp made itself
};

bool IsModelFile(const std::filesystem::path& file);  // of a kind that can be read

// Throws what the readers throw; a BadFile for a file of another kind.
Handle<SmoothModel> ReadModelFile(const std::filesystem::path& file, const ModelFileOptions& options,
                                  Reporter& reporter);

}  // namespace Zuv
