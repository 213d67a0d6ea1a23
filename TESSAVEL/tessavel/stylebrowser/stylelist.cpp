#include "tessavel/stylebrowser/stylelist.h"

#include <numeric>

#include "tessavel/stylebrowser/collectitems.h"
#include "tvlmain/styles/stylehosts.h"

using namespace Platform;

StyleDataBrowserControl::StyleDataBrowserControl(StyleListMode itsMode, StyleListOwner& itsOwner)
    : NSSList(false), mode(itsMode), window(itsOwner) {
    setMultipleSelection(mode == StyleListMode::Styles || mode == StyleListMode::Recorder);
}

void StyleDataBrowserControl::setVisible(bool visible) { scrollView().setVisible(visible); }

void StyleDataBrowserControl::show(StyleItem* item) {
    container = item;
    refresh();
    if (mode == StyleListMode::Tree) {
        const auto row = std::ranges::find(rows, container);
        if (row == rows.end()) return;
        selectRow(int(row - rows.begin()) + 1);
        showRow(int(row - rows.begin()) + 1);
    } else {
        scrollToRow(0);
    }
}

void StyleDataBrowserControl::refresh() {
    rows.clear();
    if (mode == StyleListMode::Tree) {
        for (StyleLib* const library : StyleBrowser::current().openLibraries()) {
            rows.emplace_back(library);
            addCategories(library->categories());
        }
    } else if (container) {
        rows =
            CollectItems(*container, mode == StyleListMode::Styles ? Listed::Both : Listed::Styles, filter);
    }
    setRowCount(int(rows.size()), true);
    for (std::size_t i = 0; i < rows.size(); i++)
        if (mode == StyleListMode::Tree ? rows[i] == container : window.isItemSelected(*rows[i]))
            selectItem(int(i), false);
}

void StyleDataBrowserControl::addCategories(const std::vector<Zuv::Handle<StyleCat>>& categories) {
    for (const Zuv::Handle<StyleCat>& category : categories) {
        rows.push_back(category);
        addCategories(category->categories());
    }
}

void StyleDataBrowserControl::clear() {
    container = nullptr;
    rows.clear();
    setRowCount(0, true);
}

void StyleDataBrowserControl::setFilter(int tool) {
    if (filter == tool) return;
    filter = tool;
    refresh();
}

std::wstring StyleDataBrowserControl::rowText(int item) {
    const StyleItem& shownItem = *rows[std::size_t(item)];
    const int level =
        mode == StyleListMode::Tree && shownItem.kind != StyleItem::Library ? shownItem.level() : 0;
    return std::wstring(std::size_t(level) * 4, L' ') + shownItem.name();
}

void StyleDataBrowserControl::rebuildRows(Items& items) {
    items.resize(rows.size());
    std::iota(items.begin(), items.end(), 0);
}

void StyleDataBrowserControl::selectionChanged() {
    StyleItems selected;
    for (const int item : getSelectedItems()) selected.push_back(rows[std::size_t(item)]);
    if (mode == StyleListMode::Tree) {
        container = selected.empty() ? nullptr : selected[0];
        return window.containerChosen(container.get());
    }
    window.selectionChanged(selected, selected.empty() ? nullptr : selected.back().get());
}

Status StyleDataBrowserControl::doubleClick(int, int item) {
    if (mode == StyleListMode::Tree) return EventNotHandled;
    const Zuv::Handle<StyleItem> opened = rows[std::size_t(item)];
    window.openItem(*opened);
    return NoError;
}
