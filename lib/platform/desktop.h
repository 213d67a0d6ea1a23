#pragma once

#include <filesystem>
#include <string_view>

#include "platform/errors.h"

namespace Platform {

// Each hands its request to the user's desktop and returns at once. No shell sees the text.

// Opens a page in the browser: http and https alone, else BadParameter.
Status openWebAddress(std::wstring_view address);

// Shows the file in the file manager: selected, or else its folder.
Status revealFile(const std::filesystem::path& file);

Status openFolder(const std::filesystem::path& folder);
Status openFile(const std::filesystem::path& file);  // with the user's program for its kind

}  // namespace Platform
