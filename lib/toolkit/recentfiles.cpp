/*
 * Keeps up to 16 files as aliases, oldest first, and lists those it can find in a menu, latest
 * first. The list is read from the preferences once, when first needed, and written back by add()
 * and clearAll(). fillMenu() records in shown which alias each item stands for, and resolve()
 * relies on that, so the menu has to be filled before.
 */
#include "toolkit/recentfiles.h"

#include <algorithm>

#include "platform/files.h"
#include "platform/folders.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

constexpr std::size_t Most = 16;
constexpr Code ClearCommand = "cLme"_code;

// Paths are compared part by part, so a folder "Trash2" isn't taken for "Trash". An empty trash
// path would match everything, hence the first test.
bool isInTrash(const fs::path& file) {
    std::error_code error;
    const fs::path trash = fs::weakly_canonical(folderPath(Folder::Trash), error),
                   folder = fs::weakly_canonical(file.parent_path(), error);
    return !trash.empty() && std::ranges::mismatch(trash, folder).in1 == trash.end();
}

struct Found {
    bool isReachable = false;      // else nobody knows
    std::optional<fs::path> file;  // none: it is gone, or in the trash
};

// Gives one entry for each alias, in the same order. Only aliases whose paths answer are resolved.
std::vector<Found> find(const RecentAliases& aliases) {
    std::vector<fs::path> paths;
    for (const auto& alias : aliases) paths.push_back(aliasedPath(alias->bytes));
    const std::vector<bool> reachable = Zuv::AreReachable(paths);
    std::vector<Found> all;
    for (std::size_t i = 0; i < aliases.size(); ++i) {
        Found& found = all.emplace_back(reachable[i]);
        if (reachable[i]) found.file = resolveAlias(aliases[i]->bytes);
        if (found.file && isInTrash(*found.file)) found.file.reset();
    }
    return all;
}

}  // namespace

void RecentFileList::load() {
    if (std::exchange(loaded, true)) return;
    GetPrefRecentFiles(files);
    // The surplus goes from the front, where the oldest are.
    if (files.size() > Most) files.erase(files.begin(), files.end() - Most);
}

void RecentFileList::add(const fs::path& file) {
    load();
    const std::vector<Found> found = find(files);
    RecentAliases kept;
    // Drops the file itself, wherever it stood, and entries known to be gone or in the trash. What
    // is merely out of reach stays, as it may come back.
    for (std::size_t i = 0; i < files.size(); ++i)
        if (found[i].file ? !sameFile(*found[i].file, file) : !found[i].isReachable) kept.push_back(files[i]);
    files = kept;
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
    // Of five items with the clearing one last, the first four go.
    menu.removeItems(1, canClear ? old - 1 : old);
    shown.clear();
    const std::vector<Found> all = find(files);
    std::vector<fs::path> found;
    // Runs backwards for the latest first, and fills both lists in step so that their indices
    // agree.
    for (std::size_t i = files.size(); i-- > 0;)
        if (all[i].file) {
            shown.push_back(files[i]);
            found.push_back(*all[i].file);
        }
    for (std::size_t i = 0; i < found.size(); i++) {
        const fs::path& file = found[i];
        // The file counts itself, so 1 means that no other has its name. Namesakes get their
        // folder added.
        const bool isAlone = std::ranges::count(found, displayName(file), displayName) == 1;
        menu.insert(static_cast<int>(i) + 1,
                    isAlone ? displayName(file)
                            : displayName(file) + L" (" + Zuv::TextFromPath(file.parent_path()) + L")");
    }
    if (canClear && !shown.empty()) menu.insertSeparator(static_cast<int>(shown.size()) + 1);
}

std::optional<fs::path> RecentFileList::resolve(int item) const {
    // The separator and the clearing item lie past the end of shown and give nothing.
    if (item < 1 || item > static_cast<int>(shown.size())) return {};
    return find({shown[static_cast<std::size_t>(item) - 1]}).front().file;
}
