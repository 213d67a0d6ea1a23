/*
 * Builds a pop-up menu of style libraries and categories together with a parallel list of entries,
 * which turns the chosen position back into a library or category. The menu is rebuilt on
 * attaching, on a change of library and on selecting. Libraries can close in between, so each one
 * is checked against the open ones before it is used or returned.
 */
#include "tessavel/controls/libcatlist.h"

#include <algorithm>

#include "tvlmain/program.h"
#include "tvlmain/styles/stylehosts.h"
#include "zuvcore/widestring.h"

using namespace Platform;

namespace {

std::vector<StyleLib*> openLibraries() { return StyleBrowser::current().openLibraries(); }

// Only compares the pointer and never follows it, so it can be asked about a library that has
// since been closed.
bool isOpen(const StyleLib* library) { return library && std::ranges::count(openLibraries(), library) > 0; }

template <class Items>
Items sortedByName(Items items) {
    // Works on a copy, so the caller's order is untouched; equal names keep their order.
    std::ranges::stable_sort(
        items, [](const auto& a, const auto& b) { return Zuv::Collate(a->name(), b->name()) < 0; });
    return items;
}

}  // namespace

// The base gets the builder before the members below are set, so buildMenu must not run until
// construction is over.
LibCatList::LibCatList(Content itsContent, bool withBlankItem, bool withLockedOnes)
    : DropListControl([this](Menu menu) { buildMenu(menu); }),
      content(itsContent),
      blankItem(withBlankItem),
      lockedOnes(withLockedOnes) {}

Status LibCatList::attach(Window window, int controlId) {
    const Status status = DropListControl::attach(window, controlId);
    rebuildMenu();
    return status;
}

void LibCatList::setLibrary(const StyleLib* library) {
    // A library that isn't open counts as none, which leaves the list of categories empty.
    if (!isOpen(library)) library = nullptr;
    if (library == current) return;
    current = library;
    rebuildMenu();
}

void LibCatList::select(const StyleItem* item) {
    // Rebuilt first, so that the search runs over what is open now.
    rebuildMenu();
    show(item);
}

void LibCatList::show(const StyleItem* item) {
    // For null the first entry matches, but only if there is a blank item. Menu items count from
    // 1: the entry at index 2 is value 3.
    const auto found = std::ranges::find_if(entries, [this, item](const Entry& entry) {
        return item ? entry.library == item || entry.category.get() == item : blankItem;
    });
    if (found != entries.end()) setValue(int(found - entries.begin()) + 1);
}

StyleItem* LibCatList::selectedItem() const {
    // Value 0, nothing chosen, wraps round to a huge index and is caught by the next test.
    const std::size_t index = std::size_t(getValue()) - 1;
    if (index >= entries.size()) return nullptr;
    const Entry& entry = entries[index];
    // The handle keeps the category itself, but not its library open. A blank entry has neither
    // and gives null.
    if (entry.category) return isOpen(entry.category->library()) ? entry.category.get() : nullptr;
    return isOpen(entry.library) ? entry.library : nullptr;
}

Status LibCatList::handleEvent(HandlerCall& call, const Event& event) {
    if (!event.is(Events::MenuPopulate)) return DropListControl::handleEvent(call, event);
    // Its place may have changed since the menu was last open.
    const StyleItem* const chosen = selectedItem();
    const Status status = DropListControl::handleEvent(call, event);
    show(chosen);
    return status;
}

// Menu and entries are cleared and filled together: item n must stay entries[n - 1].
void LibCatList::buildMenu(Menu menu) {
    menu.removeItems(1, menu.itemCount());
    entries.clear();
    if (content == Categories) {
        if (blankItem) addItem(menu, nullptr, 0);
        if (isOpen(current) && current->isValid()) addCategories(menu, current->categories(), 0);
    } else {
        std::vector<StyleLib*> libraries = openLibraries();
        if (!lockedOnes)
            std::erase_if(libraries,
                          [](const StyleLib* library) { return library->flags() & StyleItem::NoWrites; });
        if (blankItem && !libraries.empty()) addItem(menu, nullptr, 0);
        for (StyleLib* const library : sortedByName(libraries)) {
            addItem(menu, library, 0);
            if (content == LibrariesAndCategories && library->isValid())
                addCategories(menu, library->categories(), 1);
        }
    }
    // The menu is never left empty. This is also where the blank item comes from when there are no
    // libraries.
    if (entries.empty()) addItem(menu, nullptr, 0);
}

void LibCatList::addItem(Menu menu, StyleItem* item, int indent) {
    // Four spaces for each level, so indent 2 gives eight.
    menu.append(std::wstring(std::size_t(indent) * 4, L' ') + (item ? item->name() : std::wstring()));
    Entry& entry = entries.emplace_back();
    if (item && item->kind == StyleItem::Library)
        entry.library = static_cast<StyleLib*>(item);
    else if (item)
        entry.category = Zuv::Handle<StyleCat>(static_cast<StyleCat*>(item));
}

void LibCatList::addCategories(Menu menu, const std::vector<Zuv::Handle<StyleCat>>& categories, int indent) {
    // Each category is followed at once by its own subcategories, one level deeper.
    for (const Zuv::Handle<StyleCat>& category : sortedByName(categories)) {
        addItem(menu, category.get(), indent);
        addCategories(menu, category->categories(), indent + 1);
    }
}
