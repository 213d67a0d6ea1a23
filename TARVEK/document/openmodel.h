#pragma once

#include <filesystem>

#include "zuvtarve/smoothmodel.h"

// Reads the model in the file while a window tells how far it is. None when that fails, which the user hears,
// or when the user cancels.
Zuv::Handle<Zuv::SmoothModel> OpenModelFile(const std::filesystem::path& file);
