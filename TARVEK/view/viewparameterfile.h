#pragma once

#include <filesystem>

#include "tarvek/view/scene.h"

// Views in files of their own (.tvp), which hold positions of the model.

// Tells the user when that fails.
bool WriteViewParameters(const ViewParameters& view, const std::filesystem::path& file,
                         const ModelPlace& place);
// False when it is no such file. What it lacks, of an older version or of a damaged file, stays as it is.
bool ReadViewParameters(ViewParameters& view, const std::filesystem::path& file, const ModelPlace& place);
