#pragma once

#include <filesystem>

namespace Zuv {

// Where a file lies now that isn't where its path says, empty when it is lost. A renamed project still has
// its order inside, so the path's last parts lead there from one of the folders around what names it; and
// what somebody was sent for a picture or model, he puts beside it, in the given folder.
std::filesystem::path FindMovedFile(const std::filesystem::path& file, const std::filesystem::path& folder);

}  // namespace Zuv
