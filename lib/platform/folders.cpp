/*
 * Finds the user's standard folders from environment variables, and falls back to places under the
 * home folder when a variable is unset. The setters store overrides in one shared object, and the
 * lookups consult it before anything else. Nothing else is remembered, so a changed variable takes
 * effect at the next call. Looking a folder up doesn't create it; that is left to makeFolder.
 */
#include "platform/folders.h"

#include <pwd.h>
#include <unistd.h>

#include <cstdlib>
#include <map>
#include <optional>
#include <string>

namespace Platform {

namespace {

namespace fs = std::filesystem;

// A folder without an entry follows the environment. The optional tells an unset list from one
// that was set empty, which yields no profile folders at all.
struct Choices {
    std::map<Folder, fs::path> folders;
    std::optional<std::vector<fs::path>> profiles;
};
// Made at the first call and never destroyed, so it can still be used while other static objects
// are being torn down.
Choices& choices() {
    static auto& made = *new Choices;
    return made;
}

// Relative paths in these variables don't count, as the XDG rules have it.
fs::path fromEnvironment(const char* variable) {
    const char* value = std::getenv(variable);
    return value && *value == '/' ? fs::path(value) : fs::path();
}

// HOME goes before the password database, so a changed HOME moves all defaults built on it.
fs::path home() {
    if (fs::path path = fromEnvironment("HOME"); !path.empty()) return path;
    const passwd* user = getpwuid(getuid());
    return user && user->pw_dir ? user->pw_dir : "/";
}

fs::path xdg(const char* variable, const char* underHome) {
    fs::path path = fromEnvironment(variable);
    return path.empty() ? home() / underHome : path;
}

}  // namespace

fs::path folderPath(Folder folder) {
    if (const auto chosen = choices().folders.find(folder); chosen != choices().folders.end())
        return chosen->second;
    switch (folder) {
        case Folder::Support:
            return xdg("XDG_DATA_HOME", ".local/share");
        case Folder::Preferences:
            return xdg("XDG_CONFIG_HOME", ".config");
        case Folder::Cache:
            return xdg("XDG_CACHE_HOME", ".cache");
        case Folder::Temporary: {
            const fs::path path = fromEnvironment("TMPDIR");
            return path.empty() ? "/tmp" : path;
        }
        case Folder::Trash:
            // With XDG_DATA_HOME unset and HOME=/home/me this gives
            // /home/me/.local/share/Trash/files.
            return xdg("XDG_DATA_HOME", ".local/share") / "Trash/files";
        case Folder::Home:
            return home();
    }
    return {};
}

void setFolderPath(Folder folder, fs::path path) {
    if (path.empty())
        choices().folders.erase(folder);
    else
        choices().folders[folder] = std::move(path);
}

std::vector<fs::path> profileFolders() {
    const std::vector<fs::path> all =
        choices().profiles ? *choices().profiles
                           : std::vector<fs::path>{xdg("XDG_DATA_HOME", ".local/share") / "icc",
                                                   home() / ".color/icc", "/usr/local/share/color/icc",
                                                   "/usr/share/color/icc", "/var/lib/color/icc"};
    std::vector<fs::path> existing;
    // With an error code to fill, a folder that can't be examined counts as missing instead of
    // throwing.
    std::error_code ignored;
    for (const fs::path& path : all)
        if (fs::is_directory(path, ignored)) existing.push_back(path);
    return existing;
}

void setProfileFolders(std::vector<fs::path> folders) { choices().profiles = std::move(folders); }

Status makeFolder(const fs::path& folder) {
    std::error_code error;
    fs::create_directories(folder, error);
    return statusFromError(error);
}

}  // namespace Platform
