/*
 * Compares, converts and joins file names. Comparison and conversion ask the current FileLayer
 * whether a name is a URL, and leave it as it is if so.
 */
#include "kstnkr/records/filename.h"

#include <algorithm>

#include "kstnkr/records/filelayer.h"
#include "zuvcore/widestring.h"

namespace Zuv {

// Slashes are not unified here, so a/b and a\b count as different.
bool sameFileName(const std::wstring& a, const std::wstring& b) {
    const auto plain = [](const std::wstring& name) {
        return FileLayer::current().isURL(name) ? name : ToLower(name);
    };
    return plain(a) == plain(b);
}

std::wstring toBackslashes(const std::wstring& name) {
    if (FileLayer::current().isURL(name)) return name;
    std::wstring result = name;
    std::ranges::replace(result, L'/', L'\\');
    return result;
}

std::wstring joinWithBackslash(const std::wstring& folder, const std::wstring& name) {
    // An empty part adds no separator.
    if (folder.empty() || name.empty()) return folder + name;
    return folder + L'\\' + name;
}

std::wstring storedFileName(const std::wstring& name, const std::wstring& baseFolder) {
    return name.starts_with(L'<') || baseFolder.empty() ? name : toBackslashes(name);
}

}  // namespace Zuv
