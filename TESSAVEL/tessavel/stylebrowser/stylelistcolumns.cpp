// The columns of StyleDataBrowserControl, and what of them lasts.

#include <algorithm>

#include "tessavel/stylebrowser/stylelist.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/messages.h"

using namespace Platform;

void StyleDataBrowserControl::readColumns() {
    const bool isBrowser = mode == StyleListMode::Styles;
    // The index into widths is a column's order number, not its place on the screen.
    widths.fill(85);
    for (const StyleColumn& column : isBrowser ? BrowserColumns() : SelectorColumns()) {
        widths[std::size_t(column.order)] = column.width;
        ownColumns.push_back(column.order);
    }
    if (isBrowser) {
        std::wstring stored;
        GetPrefStyleBrowserColumns(stored);
        std::ranges::copy(NumbersFromText(stored), widths.begin());
        GetPrefStyleBrowserFields(stored);
        // Text without numbers leaves all the columns from the table above.
        if (const std::vector<int> orders = NumbersFromText(stored); !orders.empty()) ownColumns = orders;
    }
    applyColumns(ownColumns);
}

// Shows the columns in the sequence of orders. Numbers that match no column and repeats drop out:
// with columns 1 to 5, the orders 3, 42, 1, 3 show 3 and 1.
void StyleDataBrowserControl::applyColumns(const std::vector<int>& orders) {
    // Must come before setColumns(), or the widths of columns that now go would be lost.
    rememberWidths();
    std::vector<ListColumn> shownColumns;
    for (const int order : orders)
        for (const StyleColumn& column :
             mode == StyleListMode::Styles ? BrowserColumns() : SelectorColumns()) {
            const bool isThere = std::ranges::count(shownColumns, column.id, &ListColumn::id);
            if (column.order != order || isThere) continue;
            shownColumns.push_back({column.id, Zuv::MessageText(column.title),
                                    std::max(widths[std::size_t(order)], column.minimumWidth),
                                    column.minimumWidth});
        }
    setColumns(std::move(shownColumns));
}

void StyleDataBrowserControl::rememberWidths() {
    // A column that isn't shown has width 0 and keeps the width it had last.
    for (const StyleColumn& column : mode == StyleListMode::Styles ? BrowserColumns() : SelectorColumns())
        if (const int width = columnWidth(column.id)) widths[std::size_t(column.order)] = width;
}

// Looks only in BrowserColumns(), so each column shown must come from there, as in the Styles
// list.
std::vector<int> StyleDataBrowserControl::shownOrders() const {
    std::vector<int> orders;
    for (const ListColumn& shownColumn : header.columns())
        orders.push_back(std::ranges::find(BrowserColumns(), shownColumn.id, &StyleColumn::id)->order);
    return orders;
}

void StyleDataBrowserControl::setColumnsFromText(const std::wstring& text) {
    const std::vector<int> orders = NumbersFromText(text);
    // ownColumns stays as it is, so a category's columns don't replace the user's until
    // keepColumns() is called.
    applyColumns(orders.empty() ? ownColumns : orders);
}

std::wstring StyleDataBrowserControl::columnsText() const { return TextOfNumbers(shownOrders()); }

bool StyleDataBrowserControl::isColumnShown(Code column) const { return columnWidth(column) > 0; }

void StyleDataBrowserControl::toggleColumn(Code column) {
    const auto known = std::ranges::find(BrowserColumns(), column, &StyleColumn::id);
    if (known == BrowserColumns().end()) return;
    std::vector<int> orders = shownOrders();
    // Nothing erased means that it was hidden, so it goes in before the first higher number, or at
    // the end. With 1, 3, 5 shown, 4 gives 1, 3, 4, 5, while 3 gives 1, 5.
    if (std::erase(orders, known->order) == 0)
        orders.insert(std::ranges::find_if(orders, [&](int order) { return order > known->order; }),
                      known->order);
    applyColumns(orders);
}

void StyleDataBrowserControl::keepColumns() { ownColumns = shownOrders(); }

void StyleDataBrowserControl::saveColumns() {
    // Takes in widths changed since the last applyColumns(). The columns saved are ownColumns,
    // which may differ from those that show.
    rememberWidths();
    SetPrefStyleBrowserFields(TextOfNumbers(ownColumns));
    SetPrefStyleBrowserColumns(TextOfNumbers(widths));
}
