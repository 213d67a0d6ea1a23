/*
 * Keeps the list of open style libraries and carries it from one run to the next through the
 * preferences. The list is read by restore() on first need, which is why functions that depend on
 * it call that first or check whether it has happened. Libraries that can't be reached are
 * remembered apart and written back by saveState(), so that they aren't lost from the list.
 * Opening, creating and closing all go through the same list, and the browser is refreshed after
 * changes that it has to show.
 */
#include "tessavel/stylebrowser/stylelibraries.h"

#include <algorithm>
#include <utility>

#include "platform/files.h"
#include "platform/safefile.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/alerts.h"
#include "tvlmain/preferences/papersizes.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"
#include "zuvcore/widestring.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/filestatus.h"

namespace fs = std::filesystem;

namespace {

constexpr wchar_t Nameless[] = L"<?>";

std::wstring nameOf(const fs::path& file) { return Platform::displayName(file.stem()); }

bool isEditable(const StyleLib& library) { return !(library.flags() & StyleItem::NoWrites); }

void addFirstCategory(StyleLib& library) {
    if (StyleCat* const category = library.addCategory(nullptr, Zuv::MessageText(90100)))
        category->setDesc(Zuv::MessageText(10268));
}

}  // namespace

StyleLibraries::StyleLibraries() { install(); }

StyleLibraries::~StyleLibraries() {
    // These are the libraries that couldn't be saved in saveBeforeQuitting(); their changes are
    // dropped before the handles go.
    for (const auto& library : givenUp) library->giveUpChanges();
}

std::vector<StyleLib*> StyleLibraries::openLibraries() {
    restore();
    std::vector<StyleLib*> open;
    for (const auto& library : libraries) open.push_back(library.get());
    return open;
}

namespace {

// As on a drive that isn't mounted yet.
bool isFolderAway(const fs::path& file) {
    std::error_code error;
    // A file that is missing from a folder that exists isn't away. If the look itself fails,
    // exists() gives false, and the folder counts as away.
    return Zuv::IsReachable(file) && !fs::exists(file.parent_path(), error);
}

}  // namespace

void StyleLibraries::restore() {
    // The flag is set before the work starts, because open() and create() below call restore()
    // again and would otherwise never end.
    if (std::exchange(restored, true)) return;
    std::vector<StyleLibraryEntry> entries;
    GetStyleLibraryList(entries);
    int starting = -1, number = 0;
    GetPrefStartupLibrary(starting);
    for (const StyleLibraryEntry& entry : entries) {
        const fs::path file = Zuv::PathFromText(entry.path);
        // An entry stored as away is left alone while its folder is still missing, and is tried
        // again once the folder is back.
        StyleLib* const library = entry.isAway && isFolderAway(file) ? nullptr : open(file, entry.share);
        const bool isAway = !library && isFolderAway(file);
        // What is away or unreachable is kept for the next start. An entry that fails to open
        // although its file's folder is there and reachable drops out of the list.
        if (isAway || (!library && !Zuv::IsReachable(file)))
            outOfReach.push_back({entry.path, entry.share, isAway});
        // Counted from 1 over all entries, including those that didn't open, since the stored
        // number refers to the whole list.
        if (++number == starting) startingLibrary = library;
    }
    // Those that come with the program are locked. A new user also has one of his own to save into.
    const fs::path own = PaperSizesFile().parent_path() / Zuv::PathFromText(Zuv::MessageText(15002));
    const bool isListed = std::ranges::any_of(
        entries, [&](const auto& entry) { return Platform::sameFile(Zuv::PathFromText(entry.path), own); });
    std::error_code error;
    // Only when libraries are open, none of them can be written and the own one isn't listed. An
    // existing file is opened rather than replaced.
    if (!isListed && !libraries.empty() &&
        std::ranges::none_of(libraries, [](const auto& library) { return isEditable(*library); }))
        fs::exists(own, error) ? open(own) : create(own);
}

StyleItem* StyleLibraries::startingPlace() {
    restore();
    // Given out once: the exchange clears it, so a second call returns null. The library may also
    // have been closed since it was restored.
    const Zuv::Handle<StyleLib> library = std::exchange(startingLibrary, nullptr);
    if (!library || !library->isValid()) return nullptr;
    std::wstring path;
    GetPrefStartupCategoryName(path);
    StyleCat* const category = path.empty() ? nullptr : library->findCategory(path);
    // A category that is no longer found falls back to its library.
    return category ? static_cast<StyleItem*>(category) : library.get();
}

void StyleLibraries::saveState(const StyleItem* current) const {
    if (!restored) return;  // the stored list still holds
    const StyleLib* const library = current ? current->library() : nullptr;
    std::vector<StyleLibraryEntry> entries;
    int starting = -1;
    for (const auto& open : libraries) {
        entries.push_back({open->location(), bool(open->flags() & StyleItem::Locked)});
        // The position counted from 1, as restore() reads it; it stays -1 when nothing is current.
        if (open == library) starting = int(entries.size());
    }
    // Added behind the open ones, so that the starting number stays right, and skipped if the same
    // path has been opened meanwhile.
    for (const StyleLibraryEntry& missing : outOfReach)
        if (std::ranges::count(entries, missing.path, &StyleLibraryEntry::path) == 0)
            entries.push_back(missing);
    SetPrefStyleLibraries(entries);
    SetPrefStartupLibrary(starting);
    SetPrefStartupCategoryName(current && current->kind == StyleItem::Category ? current->fullPath() : L"");
}

void StyleLibraries::saveState() {
    // Checked first, because startingPlace() would itself read the list and open the libraries.
    if (restored) saveState(startingPlace());
}

void StyleLibraries::keepNewStyles(const StyleCat& category) const {
    if (StyleLib* const library = category.library()) library->save();
    saveState(&category);  // the next start has to open a new library, too
    KeepPreferences();
}

StyleLib* StyleLibraries::open(const fs::path& file, bool locked) {
    restore();
    // An open library is never added twice: it is read again if its file is newer, and the locked
    // argument has no effect on it.
    if (StyleLib* const known = FindOpenStyleLibrary(file)) {
        known->readAgainIfNewer();
        return known;
    }
    const auto library = Zuv::MakeHandle<StyleLib>(file, locked ? +StyleLib::Lock : 0u);
    if (!library->isValid()) return nullptr;
    // A placeholder name and a missing first category are put right before the library is listed,
    // and are saved at once if they changed it.
    if (library->name() == Nameless) library->setName(nameOf(file));
    if (library->categories().empty()) addFirstCategory(*library);
    if (library->isModified()) library->save();
    libraries.push_back(library);
    return library.get();
}

void StyleLibraries::prefer(StyleLib& library) {
    // Swaps places with the first library of the same name, so that a search by name meets this
    // one first. With X, Y, Z, where X and Z share a name, preferring Z gives Z, Y, X. Nothing
    // happens if it is already first or isn't open.
    const auto first = std::ranges::find(libraries, library.name(), [](const auto& l) { return l->name(); });
    const auto own = std::ranges::find(libraries, &library);
    if (first == own || own == libraries.end()) return;
    std::iter_swap(first, own);
    RefreshStyleBrowser();
}

StyleLib* StyleLibraries::create(const fs::path& file) {
    const auto fresh = Zuv::MakeHandle<StyleLib>(nameOf(file));
    addFirstCategory(*fresh);
    // The file is written before an open library is touched, so a failure leaves that one as it
    // was.
    if (const Platform::Status error = Platform::replaceFile(file, fresh->xmlData({}))) {
        AlertText(Zuv::FormatWideString(Zuv::MessageText(10388), Zuv::TextFromPath(file),
                                        Zuv::ErrorText(MacErrorToStatus(error, WriteFailed))),
                  {}, AlertKind::Stop);
        return nullptr;
    }
    // An open library of this file has to go before open() is called, which would otherwise find
    // it and return it instead of the new one.
    if (StyleLib* const replaced = FindOpenStyleLibrary(file)) {
        replaced->giveUpChanges();  // they belong to the old file
        close(*replaced);
    }
    return open(file);
}

bool StyleLibraries::close(StyleLib& library) {
    const auto found = std::ranges::find(libraries, &library);
    if (found == libraries.end()) return true;
    // The handle keeps the library alive after it leaves the list, and its path is read before it
    // closes.
    const Zuv::Handle<StyleLib> closing = *found;
    const fs::path file = Zuv::PathFromText(closing->location());
    // A status other than 0 means that it didn't close, and it stays listed.
    if (closing->close()) return false;
    std::erase(libraries, closing);
    // Otherwise saveState() would write the closed library back as a missing one, and it would
    // return at the next start.
    std::erase_if(outOfReach, [&](const StyleLibraryEntry& missing) {
        return Platform::sameFile(Zuv::PathFromText(missing.path), file);
    });
    RefreshStyleBrowser();
    return true;
}

bool StyleLibraries::saveBeforeQuitting() {
    // An earlier attempt to quit may have filled this before it was called off.
    givenUp.clear();
    // Stops at the first library for which the user cancels; those after it aren't saved.
    return std::ranges::all_of(libraries, [this](const auto& library) {
        // Unchanged libraries and those that can't be written count as done.
        const int status = library->isModified() && isEditable(*library) ? WriteStyleLibrary(*library) : 0;
        if (status == 0) return true;
        givenUp.push_back(library);
        return AlertText(Zuv::FormatWideString(Zuv::MessageText(90101), library->name()),
                         status == Cancelled ? L"" : Zuv::ErrorText(status), AlertKind::CautionWithCancel);
    });
}

void StyleLibraries::forget(const StyleItem&) { RefreshStyleBrowserSoon(); }

void StyleLibraries::fileReplaced(const fs::path& file) {
    // Before the list is restored nothing is open here, and a replaced file is no reason to
    // restore it.
    StyleLib* const library = restored ? FindOpenStyleLibrary(file) : nullptr;
    if (!library) return;
    library->reloadWithoutAsking();
    RefreshStyleBrowser();
}

// ---- For other windows

StyleLib* OpenStyleLibrary(const fs::path& file, bool locked) {
    StyleLib* const library = TheApp().lasting<StyleLibraries>().open(file, locked);
    RefreshStyleBrowser();
    return library;
}

bool CloseStyleLibrary(StyleLib* library) {
    // No library counts as closed.
    return !library || TheApp().lasting<StyleLibraries>().close(*library);
}

bool FindStyleLibraryNameByLocation(std::wstring& name, const std::wstring& path) {
    for (const StyleLib* const library : StyleBrowser::current().openLibraries()) {
        // Paths are compared without regard to case, and the name is left untouched when none
        // matches.
        if (!Zuv::EqualIgnoringCase(library->location(), path)) continue;
        name = library->name();
        return true;
    }
    return false;
}
