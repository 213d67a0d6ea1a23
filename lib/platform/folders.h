#pragma once

#include <filesystem>
#include <vector>

#include "platform/errors.h"

namespace Platform {

enum class Folder {
    Support,      // what programs keep for the user: $XDG_DATA_HOME
    Preferences,  // $XDG_CONFIG_HOME
    Cache,        // what can be made again: $XDG_CACHE_HOME
    Temporary,
    Trash,
    Home,
};

// The user's folder of that kind. It may not exist yet.
std::filesystem::path folderPath(Folder folder);

// Uses another folder from now on; an empty path goes back to the user's own.
void setFolderPath(Folder folder, std::filesystem::path path);

// The folders that hold colour profiles, the user's own first. Only those that exist.
std::vector<std::filesystem::path> profileFolders();
void setProfileFolders(std::vector<std::filesystem::path> folders);

// Makes the folder and those above it. No error when it is there already.
Status makeFolder(const std::filesystem::path& folder);

}  // namespace Platform
