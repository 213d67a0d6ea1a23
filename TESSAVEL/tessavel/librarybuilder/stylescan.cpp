/*
 * Walks a tree of folders level by level and turns the accepted files into styles, in categories
 * that mirror the folders. Each call of next() handles one entry of the current folder or moves on
 * to the next pending one, so the caller can do other work in between. A category is only made
 * when a file needs it, and goes again if it ends up empty. count() walks the same tree beforehand
 * to give percent() its total.
 */
#include "tessavel/librarybuilder/stylescan.h"

#include <algorithm>

#include "toolkit/progress.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/styles/stylepath.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/widestring.h"

namespace fs = std::filesystem;

// pending copies the member source, not the parameter, which has been moved from by then; this
// relies on source being declared before pending.
StyleScan::StyleScan(Zuv::Handle<StyleLib> itsLibrary, fs::path itsSource, Takes takesFile, Make makeStyle)
    : library(std::move(itsLibrary)),
      source(std::move(itsSource)),
      takes(std::move(takesFile)),
      make(std::move(makeStyle)),
      pending{source} {}

// A link to a folder could lead round in a circle.
bool StyleScan::isFolder(const fs::directory_entry& entry) {
    // An entry that can't be examined is no folder either: it counts as a file, and next() then
    // passes over it.
    std::error_code error;
    return entry.is_directory(error) && !entry.is_symlink(error);
}

// Nothing of a folder that can't be read.
StyleScan::Folder StyleScan::read(const fs::path& path) {
    Folder found{path, {}};
    std::error_code error;
    for (fs::directory_iterator entry(path, error), end; !error && entry != end; entry.increment(error))
        found.entries.push_back(*entry);
    // Directories list their entries in no set order. Names that differ only in case, such as
    // Stone.PNG and stone.png, compare equal and may come either way round.
    std::ranges::sort(found.entries, {}, [](const fs::directory_entry& entry) {
        return Zuv::ToLower(Zuv::TextFromPath(entry.path().filename()));
    });
    return found;
}

// Counts whatever isn't a folder, also files that will be refused, because next() raises done for
// the same entries: 3 of 4 gives 75 percent.
void StyleScan::count() {
    fileCount = 0;
    for (std::deque<fs::path> folders{source}; !folders.empty() && !UserCancelled(); folders.pop_front())
        for (const fs::directory_entry& entry : read(folders.front()).entries)
            if (isFolder(entry))
                folders.push_back(entry.path());
            else
                ++fileCount;
}

bool StyleScan::next(const std::function<void(const std::wstring&)>& tell) {
    if (position == folder.entries.size()) {
        // Of files that couldn't be read there are no styles.
        if (category && category->styles().empty() && category->categories().empty())
            library->removeCategory(*category);
        // The next folder looks up its own category, and only once it has a file to add.
        category = nullptr;
        if (pending.empty()) return false;
        folder = read(pending.front());
        pending.pop_front();
        position = 0;
        return true;
    }
    // The position moves on before the entry is handled, so a file that fails isn't tried again.
    // The reference holds, as folder is only replaced in the branch above.
    const fs::directory_entry& entry = folder.entries[position++];
    if (isFolder(entry)) {
        pending.push_back(entry.path());
        return true;
    }
    ++done;
    std::error_code error;
    if (entry.is_regular_file(error) && takes(entry.path())) addStyle(entry.path(), tell);
    return true;
}

void StyleScan::addStyle(const fs::path& file, const std::function<void(const std::wstring&)>& tell) {
    if (!category) category = categoryFor(folder.path);
    if (!category) return;
    const std::wstring name = Zuv::TextFromPath(file.stem());
    TsvStyle* style = category->addStyle(name);
    // The name may be taken, as when two files differ only in their extension; the second then
    // gets a copy's name.
    if (!style) style = category->addStyle(category->uniqueCopyName(name));
    if (!style) return;
    tell(style->name());
    if (make(*style, Zuv::TextFromPath(file))) return;
    // A style that couldn't be filled doesn't stay. After a cancel the failure says nothing about
    // the file, so it isn't listed as damaged.
    category->removeStyle(*style);
    if (!UserCancelled()) damagedFiles.push_back(file.lexically_relative(source));
}

// Files at the top have one that is called like the source; those below are called like their folders.
StyleCat* StyleScan::categoryFor(const fs::path& place) {
    if (place == source) {
        const std::wstring name = Zuv::TextFromPath(source.filename());
        StyleCat* const known = library->findCategory(name);
        return known ? known : library->addCategory(nullptr, name);
    }
    StyleCat* found = nullptr;
    std::wstring path;
    // For Walls/Old this finds or adds Walls, then Old inside it. found is the parent for the next
    // part, so parents come into being even when they have no pictures themselves.
    for (const fs::path& part : place.lexically_relative(source)) {
        const std::wstring name = Zuv::TextFromPath(part);
        path = JoinStylePath(path, name);
        StyleCat* const known = library->findCategory(path);
        found = known ? known : library->addCategory(found, name);
        if (!found) return nullptr;
    }
    return found;
}
