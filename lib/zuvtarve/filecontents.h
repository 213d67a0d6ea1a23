#pragma once

#include <filesystem>
#include <functional>
#include <string>

namespace Zuv {

// All bytes of a file. Throws an OSError when it can't be read, and what the checkpoint throws, which is
// called now and then.
std::string FileContents(const std::filesystem::path& file, const std::function<void()>& checkpoint = {});

}  // namespace Zuv
