#include "toolkit/recentfiles.h"

#include <algorithm>

#include "platform/files.h"
#include "platform/folders.h"
#include "zuvcore/pathtext.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

constexpr std::size_t Most = 16;
constexpr Code ClearCommand = "cLme"_code;

bool isInTrash(const fs::path& file) {
    const fs::path trash = folderPath(Folder::Trash);
    for (fs::path folder = file.parent_path(); folder != folder.parent_path(); folder = folder.parent_path())
        if (sameFile(folder, trash)) return true;
    return false;
}

std::optional<fs::path> find(const Zuv::Handle<PrefDataItem>& alias) {
    const auto file = resolveAlias(alias->bytes);
    return file && !isInTrash(*file) ? file : std::nullopt;
}

}  // namespace

void RecentFileList::load() {
    if (std::exchange(loaded, true)) return;
    GetPrefRecentFiles(files);
    if (files.size() > Most) files.erase(files.begin(), files.end() - Most);
}

void RecentFileList::add(const fs::path& file) {
    load();
    std::erase_if(files, [&](const auto& alias) {
        const auto known = find(alias);
        return !known || sameFile(*known, file);
    });
    if (files.size() == Most) files.erase(files.begin());
    files.push_back(Zuv::MakeHandle<PrefDataItem>(makeAlias(file)));
    SetPrefRecentFiles(files);
}

int RecentFileList::count() {
    load();
    return static_cast<int>(files.size());
}

void RecentFileList::clearAll() {
    load();
    files.clear();
    SetPrefRecentFiles(files);
}

void RecentFileList::fillMenu(Menu menu) {
    load();
    const int old = menu.itemCount();
    const bool canClear = menu.item(old).command() == ClearCommand;
    menu.removeItems(1, canClear ? old - 1 : old);
    shown.clear();
    std::vector<fs::path> found;
    for (auto alias = files.rbegin(); alias != files.rend(); ++alias)
        if (const auto file = find(*alias)) {
            shown.push_back(*alias);
            found.push_back(*file);
        }
    for (std::size_t i = 0; i < found.size(); i++) {
        const fs::path& file = found[i];
        const bool isAlone = std::ranges::count(found, displayName(file), displayName) == 1;
        menu.insert(static_cast<int>(i) + 1,
                    isAlone ? displayName(file)
                            : displayName(file) + L" (" + Zuv::TextFromPath(file.parent_path()) + L")");
    }
    if (canClear && !shown.empty()) menu.insertSeparator(static_cast<int>(shown.size()) + 1);
}

std::optional<fs::path> RecentFileList::resolve(int item) const {
    if (item < 1 || item > static_cast<int>(shown.size())) return {};
    return find(shown[static_cast<std::size_t>(item) - 1]);
}
