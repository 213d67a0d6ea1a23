#pragma once

#include <filesystem>
#include <functional>
#include <string_view>

#include "platform/errors.h"

namespace Platform {

// Each hands its request to the user's desktop and returns at once. No shell sees the text. Where the desktop
// then finds no program for it, it calls the function from the main loop.
using NothingOpens = std::function<void()>;

// Opens a page in the browser: http and https alone, else BadParameter.
Status openWebAddress(std::wstring_view address, NothingOpens function = {});

// Shows the file in the file manager: selected, or else its folder.
Status revealFile(const std::filesystem::path& file);

Status openFolder(const std::filesystem::path& folder);
// With the user's program for its kind.
Status openFile(const std::filesystem::path& file, NothingOpens function = {});

}  // namespace Platform
