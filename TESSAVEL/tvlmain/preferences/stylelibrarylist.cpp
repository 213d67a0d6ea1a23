/*
 * Keeps the user's list of style libraries in the preferences, as an array of strings in which
 * each path may be followed by marks for its two flags. GetStyleLibraryList reads the strings
 * through libraryList, makes the paths absolute for where the program stands now and, until the
 * upgraded flag is set, appends the libraries of the previous version. SetPrefStyleLibraries goes
 * the other way and shortens paths of supplied libraries, so that they can be resolved again from
 * another place.
 */
#include <filesystem>

#include "platform/program.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"
#include "zuvcore/widestring.h"

namespace {

constexpr std::wstring_view ShareMark = L",share", AwayMark = L",away";
// Both are in lower case, as they are compared with lowered paths, and the slashes make them match
// a whole folder name only.
constexpr std::wstring_view ThisVersion = L"/tessavel 6/", PreviousVersion = L"/tessavel 5/";
constexpr char PreviousIdentifier[] = "com.halvorsine.tessavel5";
constexpr std::uint32_t LibrariesNotToTakeOver = 10048;  // their names, each between bars

// Cuts the mark off only where it ends the text, so a comma elsewhere in a path does no harm.
bool takeMark(std::wstring& text, std::wstring_view mark) {
    const bool isThere = text.ends_with(mark);
    if (isThere) text.resize(text.size() - mark.size());
    return isThere;
}

// Returns false and leaves the list as it was when nothing is stored under the key; a stored but
// empty array empties the list and returns true.
bool ReadPrefLibraryList(std::wstring_view key, std::vector<StyleLibraryEntry>& libraries,
                         Platform::PreferenceDomain& domain) {
    const auto* stored = domain.get<Platform::PropertyArrayRef>(key);
    if (!stored) return false;
    libraries.clear();
    for (const auto& item : (*stored)->items) {
        const auto* text = std::get_if<std::wstring>(&item);
        // Items that are not strings are passed over, and the rest still count.
        if (!text) continue;
        StyleLibraryEntry library{*text};
        // The marks come off in the reverse of the order in which they are written:
        // "a.xml,away,share" loses ",share" first, and only then does ",away" stand at the end.
        library.share = takeMark(library.path, ShareMark);
        library.isAway = takeMark(library.path, AwayMark);
        libraries.push_back(library);
    }
    return true;
}

bool ReadOwnList(std::wstring_view, std::wstring_view key, std::vector<StyleLibraryEntry>& libraries) {
    return ReadPrefLibraryList(key, libraries, Platform::preferences());
}

// Those that come with the program are found again when it stands elsewhere.
std::wstring StoredPath(const std::wstring& path) {
    // The closing slash keeps a neighbour such as "halvorsine2" from passing for this folder.
    const std::wstring supplied =
        Zuv::TextFromPath(Platform::program().resources.parent_path() / "halvorsine") + L'/';
    return path.starts_with(supplied) ? L"../halvorsine/" + path.substr(supplied.size()) : path;
}

void WritePrefLibraryList(std::wstring_view, std::wstring_view key,
                          const std::vector<StyleLibraryEntry>& libraries) {
    auto array = std::make_shared<Platform::PropertyArray>();
    for (const StyleLibraryEntry& library : libraries)
        array->items.push_back(StoredPath(library.path) + std::wstring(library.isAway ? AwayMark : L"") +
                               std::wstring(library.share ? ShareMark : L""));
    Platform::preferences().set(key, array);
}

PrefEntry<std::vector<StyleLibraryEntry>, ReadOwnList, WritePrefLibraryList> libraryList(L"",
                                                                                         L"StyleLibraries",
                                                                                         {});
PrefBool upgraded(L"General", L"StyleLibrariesUpgraded", false);

// Where a library that came with a program that stood elsewhere lies today; empty when it's none.
std::wstring SuppliedToday(const std::wstring& path) {
    constexpr std::wstring_view supplied = L"/halvorsine/";
    // The last such folder in the path counts, and the slash before it stays in what is appended
    // below: "/old/share/halvorsine/a.xml" becomes the parent of today's resources plus
    // "/halvorsine/a.xml".
    const auto from = path.rfind(supplied);
    // A file that still exists at its old place is left there.
    if (from == path.npos || Zuv::IsThere(Zuv::PathFromText(path))) return {};
    const std::wstring today =
        Zuv::TextFromPath(Platform::program().resources.parent_path()) + path.substr(from);
    return Zuv::IsThere(Zuv::PathFromText(today)) ? today : std::wstring();
}

// Paths are kept relative to the program's folder where they lie in it, and that of the previous version
// counts as this one.
void MakeAbsolute(std::wstring& path) {
    const std::wstring own = Zuv::TextFromPath(Platform::program().resources);
    if (!path.starts_with(L'/')) {
        const auto& resources = Platform::program().resources;
        // Normalising resolves the ".." that StoredPath writes: "../halvorsine/a.xml" under
        // "/opt/T/resources" gives "/opt/T/halvorsine/a.xml".
        path = Zuv::TextFromPath((resources / Zuv::PathFromText(path)).lexically_normal());
        return;
    }
    if (const std::wstring supplied = SuppliedToday(path); !supplied.empty()) {
        path = supplied;
        return;
    }
    std::wstring previous = Zuv::ToLower(own + L'/');
    const auto version = previous.find(ThisVersion);
    // Without this version's folder name in the program's own path, there is no telling where the
    // previous version stood.
    if (version == previous.npos) return;
    previous.replace(version, ThisVersion.size(), PreviousVersion);
    // Case is ignored in the comparison, but the rest of the path keeps its own. The 1 taken off
    // keeps the slash: with "/opt/tessavel 5/resources/" of 26 characters, "/Old.xml" is left from
    // position 25.
    if (Zuv::ToLower(path).starts_with(previous)) path = own + path.substr(previous.size() - 1);
}

void AddPreviousVersionsLibraries(std::vector<StyleLibraryEntry>& libraries) {
    Platform::PreferenceDomain domain(PreviousIdentifier);
    std::vector<StyleLibraryEntry> previous;
    if (!ReadPrefLibraryList(L"StyleLibraries", previous, domain)) return;
    std::wstring excluded;
    Zuv::GetResourceString(LibrariesNotToTakeOver, excluded);
    excluded = Zuv::ToLower(excluded);
    for (const StyleLibraryEntry& library : previous) {
        // In a path without a slash, rfind gives npos, and adding 1 wraps to 0, so the whole path
        // is the name.
        const std::wstring name = library.path.substr(library.path.rfind(L'/') + 1);
        // With the bars around it, "wood.xml" is not found inside "|oldwood.xml|".
        if (excluded.find(L'|' + Zuv::ToLower(name) + L'|') == excluded.npos) libraries.push_back(library);
    }
}

}  // namespace

bool GetStyleLibraryList(std::vector<StyleLibraryEntry>& libraries) {
    libraryList.get(libraries);
    for (StyleLibraryEntry& library : libraries) MakeAbsolute(library.path);
    bool done = false;
    upgraded.get(done);
    if (!done) {
        AddPreviousVersionsLibraries(libraries);
        if (!libraries.empty()) SetPrefStyleLibraries(libraries);  // they come over only once
        // Set even when nothing was found, so later calls don't look into the previous version's
        // preferences again.
        upgraded.set(true);
    }
    return !libraries.empty();
}

void SetPrefStyleLibraries(const std::vector<StyleLibraryEntry>& libraries) { libraryList.set(libraries); }
