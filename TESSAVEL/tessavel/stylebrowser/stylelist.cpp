/*
 * Fills a column list with the open libraries and their categories, or with what one container
 * holds, and carries selections between that list and its window. show() sets the container;
 * refresh() builds rows anew from it, or from the open branches in the tree; selectShown() then
 * marks the rows that are selected. What the user does comes back through selectionChanged(),
 * which tells the window. The member selected holds what the window already knows, so a selection
 * that the list makes itself isn't reported as news. Rows count from 0 here, but showRow and
 * chooseRow count from 1.
 */
#include "tessavel/stylebrowser/stylelist.h"

#include <algorithm>
#include <numeric>
#include <set>

#include "platform/input.h"
#include "tessavel/stylebrowser/collectitems.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/styles/stylehosts.h"

using namespace Platform;

namespace {

constexpr int TreeMinimum = 70;

// Strictly inside: nothing is inside itself. A library is compared through library(), since the
// walk up through the parents meets categories alone.
bool isInside(const StyleItem& item, const StyleItem& container) {
    if (container.kind == StyleItem::Library) return &item != &container && item.library() == &container;
    for (const StyleCat* above = item.parentCategory(); above; above = above->parentCategory())
        if (above == &container) return true;
    return false;
}

}  // namespace

StyleDataBrowserControl::StyleDataBrowserControl(StyleListMode itsMode, StyleListOwner& itsOwner)
    : ColumnList(itsMode == StyleListMode::Tree ? Titles::Hidden : Titles::Shown),
      mode(itsMode),
      window(itsOwner) {
    setMultipleSelection(mode == StyleListMode::Styles || mode == StyleListMode::Recorder);
    if (mode == StyleListMode::Tree)
        setColumns({{.id = StyleColumns::Name, .minimumWidth = TreeMinimum}});
    else
        readColumns();
    header.showSorted(StyleColumns::Name, descending);
    // Only the name sorts. A click on another title leaves order and rows as they are.
    header.titleClicked = [this](Code column) {
        if (column != StyleColumns::Name) return;
        descending = !descending;
        header.showSorted(column, descending);
        refresh();
    };
}

// ---- What it shows

void StyleDataBrowserControl::show(StyleItem* item) {
    // Must be asked before container changes: it decides whether the list goes back to the top and
    // whether the window hears of it.
    const bool isOther = container != item;
    container = item;
    // Before refresh(), because fillTree() lists open branches alone. An item in a closed one
    // would get no row, and fillTree() would drop it as the container.
    if (mode == StyleListMode::Tree && item) reveal(*item);
    if (mode != StyleListMode::Tree) {
        if (isOther) scrollToRow(0);
        return refresh();
    }
    refresh();
    updateRows();
    if (const auto row = std::ranges::find(rows, container, &Row::item); row != rows.end())
        showRow(int(row - rows.begin()) + 1);
    // When the item got no row, fillTree() has made container null and told the window so; the
    // second test keeps this call from naming the item after that.
    if (isOther && container == item) window.containerChosen(item);
}

// Builds all rows anew, so row numbers, and references into rows, from before the call are no
// longer good. The rows come first, then their count, then the selection, which goes by row
// number.
void StyleDataBrowserControl::refresh() {
    rows.clear();
    if (mode == StyleListMode::Tree) {
        fillTree();
    } else if (container) {
        const Listed what = mode == StyleListMode::Styles ? Listed::Both : Listed::Styles;
        for (auto& item : CollectItems(*container, what, filter)) rows.push_back({std::move(item), {}});
        // Turns the two groups round separately, which relies on categories coming before styles:
        // A, B, x, y, z becomes B, A, z, y, x.
        if (descending) {  // categories stay in front all the same
            const auto isCategory = [](const Row& row) { return row.item->kind == StyleItem::Category; };
            const auto styles = std::ranges::find_if_not(rows, isCategory);
            std::reverse(rows.begin(), styles);
            std::reverse(styles, rows.end());
        }
    }
    setRowCount(int(rows.size()), true);
    selectShown();
}

// The tree selects its container; the other lists ask the window about each row. A selected item
// that has no row here, for instance because of the filter, is left out of selected, but the
// window isn't told that it went.
void StyleDataBrowserControl::selectShown() {
    const StyleItems before = std::exchange(selected, {});
    Items chosen;
    for (int i = 0; i < int(rows.size()); i++)
        if (mode == StyleListMode::Tree ? &itemOf(i) == container.get() : window.isItemSelected(itemOf(i))) {
            chosen.push_back(i);
            selected.push_back(rows[std::size_t(i)].item);
        }
    // Only after selected is filled: a selectionChanged() that comes of this then finds no
    // difference and stays silent.
    selectItems(chosen);
    // What was selected elsewhere comes into sight.
    if (const StyleItem* const latest = LatestOf(selected, before)) showRow(rowOf(*latest));
}

// Counts from 1, as showRow does: the second of three rows gives 2. An item without a row gives
// one more than the last, here 4, so callers pass only what is listed.
int StyleDataBrowserControl::rowOf(const StyleItem& item) const {
    return int(std::ranges::find(rows, &item, [](const Row& row) { return row.item.get(); }) - rows.begin()) +
           1;
}

void StyleDataBrowserControl::clear() {
    container = nullptr;
    rows.clear();
    // Emptied before the row count changes, so that a selectionChanged() on the way finds nothing
    // new to tell the window.
    selected.clear();
    setRowCount(0, true);
}

void StyleDataBrowserControl::setFilter(int tool) {
    if (std::exchange(filter, tool) != tool) refresh();
}

// The list's number for an item is its index in rows, so items are simply 0, 1, 2 and so on.
// itemOf() and branch() depend on that.
void StyleDataBrowserControl::rebuildRows(Items& items) {
    items.resize(rows.size());
    std::iota(items.begin(), items.end(), 0);
}

// ---- The tree

void StyleDataBrowserControl::fillTree() {
    // Rows come from the libraries that are open now. Whatever belonged to one that has closed
    // also leaves the open branches.
    const std::vector<StyleLib*> libraries = StyleBrowser::current().openLibraries();
    for (StyleLib* const library : libraries) addToTree(*library, 0);
    std::erase_if(open, [&](const auto& item) { return !std::ranges::count(libraries, item->library()); });
    // A container without a row can't stay selected. The window hears null here, in the middle of
    // refresh(), before the row count is set.
    if (!container || std::ranges::find(rows, container, &Row::item) != rows.end()) return;
    container = nullptr;
    window.containerChosen(nullptr);
}

// Puts an item in front of what it holds, one level less deep: library 0, its categories 1, theirs
// 2. A library can be opened even when it is empty, a category only when it has others inside.
// What lies in a closed branch gets no rows.
void StyleDataBrowserControl::addToTree(StyleItem& item, int level) {
    const StyleItems inside = CollectItems(item, Listed::Categories);
    const Branch here{level, item.kind == StyleItem::Library || !inside.empty(), isOpen(item)};
    rows.push_back({Zuv::Handle<StyleItem>(&item), here});
    if (!here.isOpen) return;
    for (const auto& category : inside) addToTree(*category, level + 1);
}

bool StyleDataBrowserControl::isOpen(const StyleItem& item) const {
    return std::ranges::find(open, &item, &Zuv::Handle<StyleItem>::get) != open.end();
}

// Opens all that is above the item but not the item itself. Each goes into open once, and a
// library has nothing above it.
void StyleDataBrowserControl::reveal(const StyleItem& item) {
    const auto openOne = [this](StyleItem* above) {
        if (above && !isOpen(*above)) open.emplace_back(above);
    };
    for (StyleCat* above = item.parentCategory(); above; above = above->parentCategory()) openOne(above);
    if (item.kind != StyleItem::Library) openOne(item.library());
}

void StyleDataBrowserControl::openBranch(int row, bool opens) {
    // A copy of the handle, since refresh() and show() clear the rows that it comes from.
    const Zuv::Handle<StyleItem> item = rows[std::size_t(row)].item;
    // Removed first in both cases, so opening a branch that is open already doesn't enter it
    // twice.
    std::erase(open, item);
    if (opens) open.push_back(item);
    // What is selected stays in sight.
    if (!opens && container && isInside(*container, *item)) return show(item.get());
    refresh();
}

// ---- Selection and what the user does

StyleItems StyleDataBrowserControl::selectedStyleItems() {
    StyleItems items;
    for (const int row : getSelectedItems()) items.push_back(rows[std::size_t(row)].item);
    return items;
}

// Compares with what the window last heard and stops when nothing differs. In the tree the
// selected item becomes the container, and the window hears containerChosen() instead of
// selectionChanged().
void StyleDataBrowserControl::selectionChanged() {
    const StyleItems before = std::exchange(selected, selectedStyleItems());
    if (before == selected) return;
    if (mode == StyleListMode::Tree) {
        container = selected.empty() ? nullptr : selected[0];
        return window.containerChosen(container.get());
    }
    const StyleItems now = selected;  // the window may fill the list again
    window.selectionChanged(now, LatestOf(now, before));
}

Status StyleDataBrowserControl::doubleClick(int part, int row) {
    if (part != RowPart) return EventNotHandled;
    // Copied because openItem() may make the window fill this list again, which clears rows.
    const Zuv::Handle<StyleItem> item = rows[std::size_t(row)].item;
    if (mode != StyleListMode::Tree)
        window.openItem(*item);
    else if (branch(row).opens)
        openBranch(row, !branch(row).isOpen);
    return NoError;
}

// Return or Enter on a single selected row acts as a double click, so in the tree it opens or
// closes the branch. Shift makes no difference; with one of the other three keys, or with none or
// several selected, ColumnList gets the key.
Status StyleDataBrowserControl::keyDown(const Event& event, char32_t character, std::uint32_t modifiers) {
    const bool opens = character == KeyChar::Return || character == KeyChar::Enter;
    if (!opens || modifiers & (CommandKey | OptionKey | ControlKey) || selected.size() != 1)
        return ColumnList::keyDown(event, character, modifiers);
    return doubleClick(RowPart, getSelectedItems()[0]);
}

Status StyleDataBrowserControl::contextClick(int, std::optional<int> row, Point inWorkspace) {
    // A row that is selected already keeps the whole selection, so the menu can act on several.
    // Otherwise the row is chosen first. A click beside the rows selects nothing, except in the
    // tree, which keeps its container.
    if (row && !isItemSelected(*row))
        chooseRow(*row + 1);
    else if (!row && mode != StyleListMode::Tree)
        chooseNone();
    RunStyleContextMenu(window, mode, selectedStyleItems(), inWorkspace);
    return NoError;
}

void RunStyleContextMenu(StyleListOwner& window, StyleListMode list, const StyleItems& selected,
                         Point inWorkspace) {
    const Menu menu = window.buildContextMenu(list, selected);
    if (!menu) return;
    // A result of 0 means that nothing was chosen. The menu is disposed of only after the command,
    // because the MenuItem refers to it.
    if (const int chosen = menu.popUp(inWorkspace)) window.doContextCommand(selected, MenuItem(menu, chosen));
    menu.dispose();
}

// The last goes by the order in selected, not by time: with A, B before and A, C, D, B now, the
// search from the end passes B and gives D.
StyleItem* LatestOf(const StyleItems& selected, const StyleItems& before) {
    std::set<const StyleItem*> old;
    for (const auto& item : before) old.insert(item.get());
    const auto latest = std::find_if(selected.rbegin(), selected.rend(),
                                     [&](const auto& item) { return !old.contains(item.get()); });
    return latest == selected.rend() ? nullptr : latest->get();
}

// ---- Cells

std::wstring StyleDataBrowserControl::cellText(int row, Code column) {
    return StyleCellText(itemOf(row), column);
}

bool StyleDataBrowserControl::hasCellPicture(int row, Code column) {
    if (mode == StyleListMode::Styles) return HasStyleCellPicture(itemOf(row), column);
    return mode != StyleListMode::Tree && column == StyleColumns::Name;
}

void StyleDataBrowserControl::drawCellPicture(Context& context, const Rect& in, int row, Code column) {
    const ItemPicture picture = mode == StyleListMode::Styles ? StyleCellPicture(itemOf(row), column)
                                                              : StyleNamePicture(itemOf(row), filter);
    picture.draw(context, in);
}

std::wstring StyleDataBrowserControl::cellNote(int row, Code column) {
    bool tells = true;
    // The result isn't looked at: notes show unless this call sets tells to false.
    GetPrefStyleBrowserInfoTip(tells);
    return tells && column != StyleColumns::Description ? itemOf(row).description() : std::wstring();
}

void StyleDataBrowserControl::setRowTextColour(Context& context, int row) {
    if (const auto colour = MarkColour(itemOf(row))) context.setFillColour(*colour);
}

std::optional<Colour> MarkColour(const StyleItem& item) {
    const std::uint32_t marks = item.ownFlags();
    RgbPixel colour;
    // Updated goes before New. An item with both marks whose updated colour isn't stored gets no
    // colour at all, not the one for new items.
    const bool isStored = marks & StyleItem::Updated ? GetPrefStyleBrowserUpdatedTextColour(colour)
                          : marks & StyleItem::New   ? GetPrefStyleBrowserNewTextColour(colour)
                                                     : false;
    if (!isStored) return {};
    return Colour::fromBGR(colour.blue, colour.green, colour.red);
}
