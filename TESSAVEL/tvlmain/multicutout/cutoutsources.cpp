/*
 * Finds what a multiple cutout is to place: styles from a library, or cutouts that already stand
 * in the document, by selection or by group. CollectCutoutSources chooses between the two, and
 * CheckCutoutStyle runs the same style lookups just for their messages. Lookups that fail give an
 * empty result, and the user hears of it only when reports is set. CutoutOfStyle then turns a
 * style into settings and a source.
 */
#include "tvlmain/multicutout/cutoutsources.h"

#include <algorithm>
#include <functional>
#include <set>

#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/stylepath.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/widestring.h"

namespace {

enum Message : std::uint32_t {
    NothingSelected = 10302,
    NoStylesThere = 10480,
    NotForCutouts = 10482,
    NoSuchGroup = 10483,
    NoSuchStyle = 10484,
    NoSuchCategory = 10485,
    NoSuchLibrary = 10486,
    NoLibraryChosen = 90046,
    NoGroupNamed = 90084,
};

void tell(std::uint32_t message, const std::wstring& what, const std::wstring& where = {}) {
    UserDialogue& user = UserDialogue::current();
    if (!user.isQuiet())
        user.alertText(Zuv::FormatWideString(Zuv::MessageText(message), what), where, AlertKind::Caution);
}

// A style that doesn't set the tool is refused before its tool mode is looked at.
bool placesCutout(TsvStyle& style) {
    constexpr std::uint32_t toolField = 1;
    return !style.isCommand() && (style.activeFields & toolField) && style.toolMode() == ToolMode::Cutout;
}

// In the library's order, until one is enough.
using Visit = std::function<bool(StyleCat&)>;  // false: enough
// Visits a category before those inside it. A false from visit passes up through all levels, so
// nothing more is visited after it.
bool visitCategories(const std::vector<Zuv::Handle<StyleCat>>& categories, const Visit& visit) {
    for (const auto& category : categories)
        if (!visit(*category) || !visitCategories(category->categories(), visit)) return false;
    return true;
}

// Compares the full path, so categories of the same name in different places are told apart. Gives
// null when there is none; the category still belongs to the library.
StyleCat* findCategory(const StyleLib& library, const std::wstring& path) {
    StyleCat* found = nullptr;
    visitCategories(library.categories(), [&](StyleCat& category) {
        if (JoinStylePath(category.categoryPath(), category.name()) == path) found = &category;
        return !found;
    });
    return found;
}

// Looks in this category alone, not in those inside it, and wants the exact name.
TsvStyle* findStyle(const StyleCat& category, const std::wstring& name) {
    for (const auto& style : category.styles())
        if (style->name() == name) return style.get();
    return nullptr;
}

// The library's styles that the settings mean.
std::vector<Zuv::Handle<TsvStyle>> collectStyles(const MultiCutoutSettings& settings, bool reports) {
    const StyleLib* const library = FindStyleLibraryByName(settings.library);
    if (!library) {
        if (reports) tell(settings.library.empty() ? NoLibraryChosen : NoSuchLibrary, settings.library);
        return {};
    }
    std::vector<Zuv::Handle<TsvStyle>> found;
    const auto addFrom = [&](const StyleCat& category) {
        for (const auto& style : category.styles())
            if (placesCutout(*style)) found.push_back(style);
    };
    if (settings.category.empty()) {
        // The whole library includes nested categories; the comma makes each visit return true, so
        // that none ends the walk. A category chosen below gives just its own styles.
        visitCategories(library->categories(), [&](StyleCat& category) { return addFrom(category), true; });
    } else {
        const std::wstring where = StylePathLines(settings.library, settings.category);
        const StyleCat* const category = findCategory(*library, settings.category);
        if (!category) {
            if (reports) tell(NoSuchCategory, StylePathLeaf(settings.category), where);
            return {};
        }
        if (settings.style.empty()) {
            addFrom(*category);
        } else {
            TsvStyle* const style = findStyle(*category, settings.style);
            // A named style is the sole result. If it exists but doesn't place cutouts, the
            // message differs from that for a name not found.
            if (style && placesCutout(*style)) return {style};
            if (reports) tell(style ? NotForCutouts : NoSuchStyle, settings.style, where);
            return {};
        }
    }
    // Reached for a whole library or category, where the lookup succeeded but no style places
    // cutouts.
    if (found.empty() && reports) UserDialogue::current().alertMessage(NoStylesThere, AlertKind::Caution);
    return found;
}

}  // namespace

CutoutSources CollectCutoutSources(const MultiCutoutSettings& settings, const VumoDocument& document,
                                   bool reports) {
    // One half of the result stays empty: the placed cutouts here, the styles further down.
    if (settings.usesStyles()) return {{}, collectStyles(settings, reports)};
    CutoutSources sources;
    CFloatingCutoutImp* const placed = PlacedCutouts(document);
    if (!placed) return sources;
    CutoutSet cutouts;
    if (settings.managerType == MultiCutoutSettings::Selected) {
        placed->selectedCutouts(cutouts);
    } else {
        const std::wstring& path = settings.groupPath;
        // An empty path is not searched for, so that it can be reported as a group not named
        // rather than one not found.
        const CutoutGroup* const group = path.empty() ? nullptr : placed->root().findGroup(path);
        if (!group) {
            if (reports) tell(path.empty() ? NoGroupNamed : NoSuchGroup, path);
            return sources;
        }
        group->forEachCutout([&](CFloatingCutoutItem& cutout) { cutouts.insert(&cutout); });
    }
    // Cutouts without an item or a source are left out. If that leaves nothing, the message is the
    // same as for an empty selection.
    for (const auto& cutout : cutouts)
        if (auto* item = PlacedItem(cutout.get()); item && item->source) sources.placed.push_back(item);
    if (sources.isEmpty() && reports)
        UserDialogue::current().alertMessage(NothingSelected, AlertKind::Caution);
    return sources;
}

void CheckCutoutStyle(const MultiCutoutSettings& settings) {
    // The libraries would open without a word of what is wrong with them.
    if (UserDialogue::current().isQuiet()) return;
    if (!settings.usesStyles() || settings.library.empty()) return;
    // A whole library or category may still get its styles.
    if (!settings.style.empty()) {
        // Called for its messages; the styles it finds are dropped.
        collectStyles(settings, true);
    } else if (const StyleLib* library = FindStyleLibraryByName(settings.library); !library) {
        tell(settings.library.empty() ? NoLibraryChosen : NoSuchLibrary, settings.library);
    } else if (!settings.category.empty() && !findCategory(*library, settings.category)) {
        tell(NoSuchCategory, StylePathLeaf(settings.category),
             StylePathLines(settings.library, settings.category));
    }
}

std::vector<std::wstring> NamesOfCutoutStyles(const std::wstring& library, const std::wstring& category) {
    const StyleLib* const open = FindStyleLibraryByName(library);
    const StyleCat* const from = open ? findCategory(*open, category) : nullptr;
    // The set removes names that occur twice and puts the rest in a fixed order. The stable sort
    // keeps that order between names that collate as equal, so the list comes out the same each
    // time. It is empty if the library or category isn't found.
    std::set<std::wstring> found;
    if (from)
        for (const auto& style : from->styles())
            if (!style->isCommand() && style->toolMode() == ToolMode::Cutout) found.insert(style->name());
    std::vector<std::wstring> names(found.begin(), found.end());
    std::ranges::stable_sort(names, [](const auto& a, const auto& b) { return Zuv::Collate(a, b) < 0; });
    return names;
}

StyledCutout CutoutOfStyle(TsvStyle& style, const VumoDocument& document) {
    const SettingsStore store(&style);
    StyledCutout cutout;
    // The order matters: whether it is text decides how the settings load, the source is made from
    // the loaded settings, and the fitting needs both.
    cutout.isText = HoldsTextCutout(store);
    LoadCutoutSettings(store, cutout.settings, cutout.isText);
    cutout.source =
        cutout.isText ? MakeTextSource(cutout.settings) : LoadCutoutSource(cutout.settings, &document, true);
    FitCutoutSettings(cutout.settings, cutout.source, cutout.isText);
    return cutout;
}
