#pragma once

#include <filesystem>
#include <string>

namespace Zuv {

// All bytes of a file. Throws an OSError when it can't be read.
std::string FileContents(const std::filesystem::path& file);

}  // namespace Zuv
