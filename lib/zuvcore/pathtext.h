#pragma once

#include <filesystem>
#include <string>
#include <string_view>

namespace Zuv {

// Paths are bytes to the system and wide text to the programs. Bytes that aren't UTF-8 survive both ways.
std::filesystem::path PathFromText(std::wstring_view text);
std::wstring TextFromPath(const std::filesystem::path& path);

}  // namespace Zuv
