/*
 * Keeps what the style selector showed per context and turns it into preference text and back. An
 * entry is five numbers, each followed by a comma: context, library, category, view and column
 * width. Library and category are stored as numbers and looked up among the open libraries, so
 * these have to be open both for load and for save. load and reset share one parser, which leaves
 * out entries whose library isn't found.
 */
#include "tessavel/stylebrowser/selectormemory.h"

#include <algorithm>
#include <cwchar>

#include "tessavel/stylebrowser/collectitems.h"
#include "tessavel/tools/toolcommands.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/stylelib.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

namespace {

constexpr std::uint32_t FirstState = 2051;
constexpr int AllTools = 0;
constexpr int FilesNumbers = 1000;  // libraries have numbers of their own below it

bool isContext(int number) {
    return number == AllTools || IsPartContext(number) ||
           std::ranges::any_of(ToolChoices(),
                               [&](const ToolChoice& choice) { return choice.styleFilter() == number; });
}

std::vector<StyleLib*> openLibraries() { return StyleBrowser::current().openLibraries(); }

// Negative: the library with that number; else the one at that place among the open ones.
StyleLib* referredTo(int reference) {
    // A place past the end falls back to the first library, but an unknown number gives null: -7
    // finds the library whose libraryId is 7 or nothing.
    const auto open = openLibraries();
    if (open.empty()) return nullptr;
    if (reference >= 0) return open[std::size_t(reference) < open.size() ? std::size_t(reference) : 0];
    const auto found = std::ranges::find(open, -reference, &StyleLib::libraryId);
    return found == open.end() ? nullptr : *found;
}

// All categories, each before those that it holds: stored states count them.
void collect(const std::vector<Zuv::Handle<StyleCat>>& from, std::vector<std::wstring>& paths) {
    for (const auto& category : from) {
        paths.push_back(category->fullPath());
        collect(category->categories(), paths);
    }
}
std::vector<std::wstring> categoryPaths(const StyleLib& library) {
    std::vector<std::wstring> paths;
    collect(library.categories(), paths);
    return paths;
}

// As text; empty when its library or category isn't there any more.
std::wstring storedForm(int context, const SelectorMemory::Shown& shown) {
    const auto open = openLibraries();
    for (std::size_t i = 0; i < open.size(); ++i) {
        if (shown.library.empty() || !open[i]->isValid() || open[i]->location() != shown.library) continue;
        const auto paths = categoryPaths(*open[i]);
        const auto category = std::ranges::find(paths, shown.category);
        if (category == paths.end()) continue;
        // Numbers 1 to 999 are stored negated and don't depend on the order of opening; other
        // libraries go by their place. Context 0, library 7, its third category as a list 120 wide
        // gives "0,-7,2,1,120,".
        const int id = open[i]->libraryId();
        return Zuv::FormatWideString(L"%d,%d,%d,%d,%d,", context, id > 0 && id < FilesNumbers ? -id : int(i),
                                     int(category - paths.begin()), int(shown.isList), shown.nameWidth);
    }
    return {};
}

}  // namespace

bool IsPartContext(int context) { return context == TextureFilter || context == GrainFilter; }

const SelectorMemory::Shown* SelectorMemory::find(int context) const {
    // While shared, tools read the common entry; texture and grain still read their own.
    const auto found = contexts.find(isShared && !IsPartContext(context) ? AllTools : context);
    return found == contexts.end() ? nullptr : &found->second;
}

void SelectorMemory::remember(int context, const Shown& shown) {
    // Also kept under its own context while shared, so each tool has an entry to return to when
    // sharing ends.
    contexts[context] = shown;
    if (isShared && !IsPartContext(context)) contexts[AllTools] = shown;
}

void SelectorMemory::parse(std::wstring_view text, int filter) {
    std::wstring rest(text);
    int context, reference, category, view, width, length;
    // At most nine digits are read for a number, which always fits an int.
    while (std::swscanf(rest.c_str(), L"%9d,%9d,%9d,%9d,%9d,%n", &context, &reference, &category, &view,
                        &width, &length) == 5) {
        // A bad number ends the reading, but entries taken before it stay.
        if (context < 0 || view < 0 || view > 2 || width < 0) return;
        rest.erase(0, std::size_t(length));
        if (!isContext(context)) return;
        // With texture or grain as filter only that entry is taken; with any other filter but
        // Everything, only those of tools.
        if (IsPartContext(context) ? filter != Everything && filter != context : IsPartContext(filter))
            continue;
        const StyleLib* const library = referredTo(reference);
        if (!library || !library->isValid()) continue;
        const auto paths = categoryPaths(*library);
        // When the category is gone the library is still kept, with an empty path.
        const bool exists = category >= 0 && std::size_t(category) < paths.size();
        contexts[context] = {library->location(), exists ? paths[std::size_t(category)] : std::wstring(),
                             view == 1, width};
    }
}

void SelectorMemory::load() {
    std::wstring text;
    GetPrefStyleSelectorLibraries(text);
    parse(text, Everything);
    int shared = 0, filters = 0;
    if (GetPrefStyleSelectorSettings(text) &&
        std::swscanf(text.c_str(), L"%9d,%9d", &shared, &filters) == 2) {
        // Both settings change together or keep their defaults.
        isShared = shared != 0;
        filtersByTool = filters != 0;
    }
}

void SelectorMemory::save() const {
    std::wstring text;
    for (const auto& [context, shown] : contexts) text += storedForm(context, shown);
    // With nothing to store, the earlier preference stays.
    if (!text.empty()) SetPrefStyleSelectorLibraries(text);
    SetPrefStyleSelectorSettings(Zuv::FormatWideString(L"%d,%d", int(isShared), int(filtersByTool)));
}

void SelectorMemory::reset(int context) {
    if (!IsPartContext(context)) {
        isShared = false;
        filtersByTool = true;
    }
    parse(Zuv::MessageText(FirstState), context);
}
