/*
 * Makes a run of bytes that stands for a file and finds the file again from it. The bytes hold a
 * Head with the file's identity, then its absolute path. resolveAlias tries the path first and, if
 * nothing is there, looks through the same folder for a file of that identity, so a renamed file
 * is found but not one moved elsewhere.
 */
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>

#include <cstring>
#include <string_view>

#include "platform/files.h"

namespace Platform {

namespace fs = std::filesystem;

namespace {

// What an alias holds before the path. Its bytes are read again on the same machine only.
struct Head {
    char mark[8] = {'a', 'l', 'i', 'a', 's', ' ', '1', '\n'};
    std::uint64_t device = 0, node = 0;
    std::int64_t born = 0;  // tells a file from a later one that was given its number; 0 if unknown
};

bool identify(const fs::path& file, Head& head) {
    struct statx about = {};
    if (statx(AT_FDCWD, file.c_str(), 0, STATX_INO | STATX_BTIME, &about) != 0) return false;
    head.device = makedev(about.stx_dev_major, about.stx_dev_minor);
    head.node = about.stx_ino;
    // In nanoseconds. Not every file system knows the time of birth, hence the look at the mask.
    head.born =
        about.stx_mask & STATX_BTIME ? about.stx_btime.tv_sec * 1000000000 + about.stx_btime.tv_nsec : 0;
    return true;
}

}  // namespace

std::vector<std::uint8_t> makeAlias(const fs::path& file) {
    std::error_code error;
    const std::string path = fs::absolute(file, error).lexically_normal().native();
    Head head;
    // A failure is let pass: node stays 0, and the alias then works by its path alone.
    identify(file, head);
    std::vector<std::uint8_t> alias(sizeof head + path.size());
    std::memcpy(alias.data(), &head, sizeof head);
    std::memcpy(alias.data() + sizeof head, path.data(), path.size());
    return alias;
}

fs::path aliasedPath(const std::vector<std::uint8_t>& alias) {
    const Head blank;
    // An alias without a path is refused as well, so bytes[0] below exists.
    if (alias.size() <= sizeof blank || std::memcmp(alias.data(), blank.mark, sizeof blank.mark) != 0)
        return {};
    const std::string bytes(alias.begin() + sizeof blank, alias.end());
    return bytes[0] == '/' && bytes.find('\0') == bytes.npos ? fs::path(bytes) : fs::path();
}

std::optional<fs::path> resolveAlias(const std::vector<std::uint8_t>& alias) {
    const fs::path path = aliasedPath(alias);
    if (path.empty()) return {};
    std::error_code error;
    // Whatever now stands at the path is taken, without comparing its identity.
    if (fs::exists(path, error)) return path;
    Head wanted;
    std::memcpy(&wanted, alias.data(), sizeof wanted);
    if (!wanted.node) return {};
    for (fs::directory_iterator entry(path.parent_path(), error), end; !error && entry != end;
         entry.increment(error)) {
        Head found;
        // Two unknown births, both 0, count as equal.
        if (entry->is_regular_file(error) && identify(entry->path(), found) &&
            found.device == wanted.device && found.node == wanted.node && found.born == wanted.born)
            return entry->path();
    }
    return {};
}

}  // namespace Platform
