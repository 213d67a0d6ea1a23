/*
 * Works out which styles a multi-fill takes and in what order, and tells the user when it can't go
 * ahead. The list's constructor finds the open library by name, gathers its categories in maps
 * sorted by path and style name, and flattens them. It stops at the first problem and leaves the
 * reason in the list, which the caller then passes to ReportMultiFillProblem. Alerts given during
 * a run can also request its end through a shared flag.
 */
#include "tvlmain/multifill/multifillstyles.h"

#include <algorithm>
#include <map>

#include "tvlmain/multifill/runflags.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/styles/stylepath.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/widestring.h"

namespace {

// As the user's language sorts them. What it takes for equal are still two.
struct ByCollation {
    bool operator()(const std::wstring& a, const std::wstring& b) const {
        const int order = Zuv::Collate(a, b);
        return order != 0 ? order < 0 : a < b;
    }
};
template <class Value>
using Sorted = std::map<std::wstring, Value, ByCollation>;
using CategoryStyles = Sorted<Zuv::Handle<TsvStyle>>;

bool takesPart(const StyleCat& category, const std::wstring& wanted) {
    return wanted.empty() || category.fullPath() == wanted || category.isInCategory(wanted);
}

// Returns whether any category takes part.
bool collect(Sorted<CategoryStyles>& found, const std::vector<Zuv::Handle<StyleCat>>& categories,
             const std::wstring& wanted) {
    // An empty category counts too, so the user hears that there is nothing to apply and not that
    // the category is missing.
    bool any = false;
    for (const Zuv::Handle<StyleCat>& category : categories) {
        if (takesPart(*category, wanted)) {
            any = true;
            // Categories with the same path share one entry, and of styles with the same name in
            // it the last one stays.
            CategoryStyles& styles = found[category->fullPath()];
            for (const Zuv::Handle<TsvStyle>& style : category->styles())
                styles.insert_or_assign(style->name(), style);
        }
        // Goes down even where the category itself takes no part, as the wanted one may lie
        // deeper. The |= makes the call in any case; a || would skip it once any is true.
        any |= collect(found, category->categories(), wanted);
    }
    return any;
}

// A lower level wins whatever the names: level 1 "Ash" replaces level 2 "Moss". On the same level
// the greater name wins, by plain comparison and not by collation. Without a last style any style
// wins.
bool comesLater(const TsvStyle& style, const TsvStyle* last) {
    if (!last || style.level() != last->level()) return !last || style.level() < last->level();
    return style.name() > last->name();
}

}  // namespace

// Strokes decide before the tool mode does, so a style with recorded strokes counts whatever its
// mode, provided that its tool field is active.
bool IsAppliedStyle(TsvStyle& style) {
    if (style.isCommand()) return true;
    if (!(style.activeFields & ToolField)) return false;
    if (!style.strokes.empty()) return true;
    const ToolMode mode = style.toolMode();
    if (mode != ToolMode::Painter) return mode == ToolMode::Fill || mode == ToolMode::Light;
    constexpr int firstWithSplatter = 3;
    // The version is tested first, so the setting isn't read from older styles. Where it is
    // absent, 0 makes the style one that only sets up tools.
    return style.version() >= firstWithSplatter &&
           SettingsStore(&style).getInt(L"Painter", L"Splatter", 0) != 0;
}

MultiFillList::MultiFillList(const MultiFillSettings& settings) {
    const auto open = StyleBrowser::current().openLibraries();
    // The list of open libraries may hold null entries, which are passed over.
    const auto library = std::ranges::find_if(
        open, [&](const StyleLib* each) { return each && each->name() == settings.library; });
    if (library == open.end()) {
        problem = NoLibrary;
        return;
    }
    Sorted<CategoryStyles> found;
    if (!collect(found, (*library)->categories(), settings.category)) {
        problem = NoCategory;
        return;
    }
    for (const auto& [path, category] : found)
        for (const auto& [name, style] : category) {
            // Styles that only set up tools are listed as well, and one of them can become last.
            // Just the count leaves them out.
            styles.push_back(style);
            applied += IsAppliedStyle(*style);
            if (comesLater(*style, last.get())) last = style;
        }
    // The list can be full of styles and still end here.
    if (applied == 0) problem = NothingToApply;
}

void ReportMultiFillProblem(const MultiFillSettings& settings, MultiFillList::Problem problem) {
    constexpr std::uint32_t nothingToApply = 10487, noCategory = 10488, noLibrary = 10489,
                            nothingChosen = 90046;
    const std::wstring place = StylePathLines(settings.library, settings.category);
    switch (problem) {
        case MultiFillList::None:
            return;
        case MultiFillList::NoLibrary:
            // Goes straight to the dialogue, so this alert doesn't offer to end an outer run and
            // can't set the stop flag, unlike the two below.
            UserDialogue::current().alertText(
                Zuv::FormatWideString(Zuv::MessageText(settings.library.empty() ? nothingChosen : noLibrary),
                                      settings.library),
                {}, AlertKind::Caution);
            return;
        case MultiFillList::NoCategory:
            return AlertInMultiFill(
                Zuv::FormatWideString(Zuv::MessageText(noCategory), StylePathLeaf(settings.category)), place);
        case MultiFillList::NothingToApply:
            return AlertInMultiFill(Zuv::MessageText(nothingToApply), place);
    }
}

// Outside a run the answer is ignored. In a run, declining only sets the flag; the run stops when
// it next looks at it.
void AlertInMultiFill(const std::wstring& message, const std::wstring& explanation) {
    const AlertKind kind = MultiFillAlertsCancellable ? AlertKind::CautionWithCancel : AlertKind::Caution;
    const bool goesOn = UserDialogue::current().alertText(message, explanation, kind);
    if (MultiFillAlertsCancellable && !goesOn) MultiFillStopRequested = true;
}
