#pragma once

#include <filesystem>

namespace Platform::Testing {

// Has this program know a font that isn't installed.
bool addFont(const std::filesystem::path& file);

}  // namespace Platform::Testing
