/*
 * Keeps visited places as names and an index to the present one, which is 0 while the list is
 * empty. go() looks the names up again, so forgetMissing() and rename() have to keep them in step
 * with the libraries.
 */
#include "tessavel/stylebrowser/stylehistory.h"

#include <algorithm>

#include "zuvcore/widestring.h"

void StyleBrowserHistory::record(const StyleCat& category, const TsvStyle* style) {
    if (!category.library()) return;
    const Entry seen{Zuv::Handle<StyleLib>(category.library()), category.fullPath(),
                     style ? style->name() : std::wstring()};
    const auto isPresent = [&] {
        return !entries.empty() && entries[present].library == seen.library &&
               entries[present].category == seen.category;
    };
    if (isPresent() && entries[present].style == seen.style) return;
    // At B in A, B, C, recording D gives A, B, D. Recording B with another style also drops C, but
    // changes B's entry instead of adding one.
    if (!entries.empty()) entries.resize(present + 1);
    if (isPresent())
        entries[present].style = seen.style;
    else
        entries.push_back(seen);
    present = entries.size() - 1;
}

bool StyleBrowserHistory::canGo(int steps) const {
    // Signed, so that going back from 0 gives -1 and not a huge number.
    const auto to = std::ptrdiff_t(present) + steps;
    return to >= 0 && to < std::ptrdiff_t(entries.size());
}

StyleBrowserHistory::Place StyleBrowserHistory::go(int steps) {
    if (!canGo(steps)) return {};
    present += std::size_t(steps);
    const Entry& entry = entries[present];
    Place place;
    place.category = entry.library->findCategory(entry.category);
    if (place.category && !entry.style.empty()) place.style = place.category->findChild(entry.style);
    return place;
}

void StyleBrowserHistory::forgetMissing() {
    // Backwards, so that erasing doesn't shift entries still to be looked at.
    for (std::size_t i = entries.size(); i-- > 0;) {
        const Entry& entry = entries[i];
        if (entry.library->isValid() && entry.library->findCategory(entry.category)) continue;
        entries.erase(entries.begin() + std::ptrdiff_t(i));
        if (present > i) --present;
    }
    present = std::min(present, entries.empty() ? 0 : entries.size() - 1);
}

void StyleBrowserHistory::rename(const StyleCat& category, const std::wstring& newPath) {
    // Entries are found by their old path, which the category must still have here.
    const std::wstring oldPath = category.fullPath();
    for (Entry& entry : entries) {
        if (entry.library != category.library()) continue;
        const StyleCat* const found = entry.library->findCategory(entry.category);
        std::wstring moved;
        if (found == &category)
            entry.category = newPath;
        else if (found && found->rebasePath(oldPath, newPath, moved))
            entry.category = moved;
    }
}
