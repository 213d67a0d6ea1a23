/*
 * Keeps the rows, the selection and the scroll position of a list, and draws them into a focus
 * view inside a scroll view. The derived class fills rowItems through rebuildRows; row n is
 * element n - 1 there. The selection holds row numbers, not items, so it doesn't follow an item
 * that changes its place. Positions in the view are row positions less origin, which scrollTo
 * alone changes. create must come before the calls that count, scroll or select, as they use the
 * views.
 */
#include "toolkit/nsslist.h"

#include <algorithm>
#include <cmath>

#include "platform/eventkinds.h"
#include "platform/program.h"
#include "toolkit/focusview.h"
#include "toolkit/scrollview.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

const Colour Background(1, 1, 1), Highlight(0.80, 0.88, 0.97), Accent(0.18, 0.45, 0.75);

}  // namespace

const Colour NSSList::TextColour(0.13, 0.14, 0.16);

NSSList::NSSList(bool regularSize)
    : rowHeight(regularSize ? 22 : 18),
      plainFont(regularSize ? SystemFont::System : SystemFont::SmallSystem) {}

// The handler's function holds this, so it must be gone before the list is.
NSSList::~NSSList() { handler.remove(); }

Status NSSList::create() {
    scroller = CreateScrollView();
    View made;
    if (const Status status = CreateFocusView(made)) return status;
    view = Control(made);
    handler = Handler::install(view,
                               {Events::ControlDraw, Events::ControlGetPartRegion, Events::ControlClick,
                                Events::ControlContextualClick, Events::ControlBoundsChanged,
                                Events::ScrollableGetInfo, Events::ScrollableScrollTo, Events::KeyDown,
                                Events::KeyRepeat, Events::CommandProcess, Events::CommandUpdateStatus},
                               [this](HandlerCall&, const Event& event) { return handleEvent(event); });
    scroller.addSubview(view);
    Control(scroller).setData(0, ScrollViewData::AutoHide, true);
    view.setVisible(true);
    scroller.setVisible(true);
    setRowCount(0, true);
    return NoError;
}

Status NSSList::attach(Window window, int placeholderId) {
    const View placeholder = window.findControl({program().signature, placeholderId});
    if (!placeholder) return InvalidControl;
    if (const Status status = create()) return status;
    TakePlaceOf(placeholder, outerView());
    setOwner(window);
    return NoError;
}

// ---- Rows and selection

void NSSList::setRowCount(int newCount, bool clearSelection) {
    rowTotal = newCount;
    if (clearSelection) {
        selection.clear();
        anchorValid = false;
        stale = true;
    }
    // The anchor stays inside the new count; 0 means before the first row, so Down then chooses
    // row 1.
    anchor = std::clamp(anchor, 0, rowTotal);
    send(Event(Events::ScrollableInfoChanged), scroller);
    // With fewer rows the old origin may lie beyond the end; scrollTo brings it back into range.
    // It says nothing when origin stays, hence the event above.
    scrollTo(origin);
    view.invalidate();
}

void NSSList::updateRows() {
    // The flag falls before the rebuild, so a call of updateRows from within rebuildRows does not
    // recurse.
    if (std::exchange(stale, false)) rebuildRows(rowItems);
}

std::optional<int> NSSList::itemAtRow(int row) const {
    if (row < 1 || row > int(rowItems.size())) return {};
    return rowItems[std::size_t(row) - 1];
}

int NSSList::rowOfItem(int item) const {
    const auto found = std::ranges::find(rowItems, item);
    return found == rowItems.end() ? 0 : int(found - rowItems.begin()) + 1;
}

Rect NSSList::rowRect(int row) const {
    return {0, (row - 1) * double(rowHeight) - origin, view.bounds().width, double(rowHeight)};
}

int NSSList::selectedCount() {
    updateRows();
    return int(selection.size());
}

NSSList::Items NSSList::getSelectedItems() {
    updateRows();
    Items selected;
    for (const int row : selection)
        if (const auto item = itemAtRow(row)) selected.push_back(*item);
    return selected;
}

bool NSSList::isItemSelected(int item) const { return selection.contains(rowOfItem(item)); }

void NSSList::selectItem(int item, bool clearFirst) {
    rebuildRows(rowItems);
    const int row = rowOfItem(item);
    if (!row) return;
    if (clearFirst) selection.clear();
    selection.insert(row);
    rowSelected(row);
    anchor = row;
    anchorValid = true;
    view.invalidate();
}

void NSSList::selectItems(const Items& items) {
    rebuildRows(rowItems);
    const std::set<int> wanted(items.begin(), items.end());
    selection.clear();
    for (int row = 1; row <= int(rowItems.size()); row++)
        if (wanted.contains(rowItems[std::size_t(row) - 1])) selection.insert(row);
    // Shift and the arrows go on from the last selected row; with nothing selected there is no
    // anchor to extend from.
    anchorValid = !selection.empty();
    if (anchorValid) anchor = *selection.rbegin();
    view.invalidate();
}

void NSSList::selectRow(int row) {
    if (selection.contains(row)) return;
    if (!multiple) selection.clear();
    selection.insert(row);
    rowSelected(row);
    selectionChanged();
}

// The ends may come in either order: 5 and 3 select 3, 4 and 5. selectionChanged comes once, after
// the last row.
void NSSList::selectRange(int a, int b) {
    selection.clear();
    for (int row = std::min(a, b); row <= std::max(a, b); row++) {
        selection.insert(row);
        rowSelected(row);
    }
    selectionChanged();
}

bool NSSList::selectAll() {
    updateRows();
    if (rowItems.empty() || !multiple) return false;
    selectRange(1, int(rowItems.size()));
    view.invalidate();
    return true;
}

bool NSSList::toggleRow(int row) {
    if (selection.erase(row)) {
        selectionChanged();
        return false;
    }
    selectRow(row);
    return true;
}

void NSSList::selectOnly(int row) {
    // Cleared first, or selectRow would return at once for a row among several selected ones and
    // leave the others.
    selection.clear();
    anchor = row;
    anchorValid = true;
    selectRow(row);
}

// ---- Scrolling

int NSSList::topRow() const { return Zuv::RoundToPixel(origin / rowHeight); }
void NSSList::scrollToRow(int index) { scrollTo(double(index) * rowHeight); }

void NSSList::showRow(int row) {
    // With rows of 18, a view of 100 and origin 0, row 7 ends at 126, so the list scrolls to 26.
    const double top = (row - 1) * double(rowHeight), height = view.bounds().height;
    if (top < origin)
        scrollTo(top);
    else if (top + rowHeight > origin + height)
        scrollTo(top + rowHeight - height);
}

void NSSList::scrollTo(double y) {
    const double height = view.bounds().height;
    // Ten rows of 18 in a view of 100 allow 0 to 80. Three rows give -46 as the upper end, and the
    // outer max makes that 0, where std::clamp would have its bounds reversed.
    y = std::max(0.0, std::min(y, rowTotal * double(rowHeight) - height));
    if (y == origin) return;
    const double moved = y - origin;
    origin = y;
    // Moving pixels helps only while part of the old picture remains in view. The insertion line
    // would move along with them, so it asks for a full redraw.
    if (insertionLine || std::abs(moved) >= height)
        view.invalidate();
    else
        view.scrollPixels(view.bounds(), 0, -moved);
    for (const View& above : view.subviews()) above.moveBy(0, -moved);  // a field belongs to its row
    send(Event(Events::ScrollableInfoChanged), scroller);
}

// ---- Drawing

void NSSList::draw(Context& context, const Area& part) {
    rebuildRows(rowItems);
    const Rect bounds = view.bounds(), dirty = part.bounds();
    // With origin 40 and rows of 18, a dirty part from 0 to 100 covers rows 3 to 8. shownRows caps
    // that, as drawRow reads rowItems without a check.
    const int first = std::max(1, int((dirty.y + origin) / rowHeight) + 1);
    const int last = std::min(shownRows(), int((dirty.bottom() + origin) / rowHeight) + 1);
    for (int row = first; row <= last; row++) drawRow(context, row);

    const double end = shownRows() * double(rowHeight) - origin;
    if (end < bounds.height) {
        context.setFillColour(Background);
        context.fillRect({0, end, bounds.width, bounds.height - end});
    }
    if (insertionLine) {
        // The line is two high and ends at insertionLine; the clamp keeps it whole at the top and
        // bottom edges.
        const double y = std::clamp(*insertionLine - 2, 0.0, bounds.height - 2);
        context.setFillColour(Accent);
        context.fillRect({0, y, bounds.width, 2});
    }
}

void NSSList::drawRow(Context& context, int row) {
    const int item = rowItems[std::size_t(row) - 1];
    const Rect rect = rowRect(row);
    const Colour& background = selection.contains(row) ? Highlight : Background;
    context.setFillColour(background);
    context.fillRect(rect);
    context.save();
    drawRowContent(context, rect, item, background);
    context.restore();
}

void NSSList::drawRowContent(Context& context, Rect rect, int item, const Colour& background) {
    context.save();
    // The lead may shrink rect, and the text below uses what is left. The save around it keeps its
    // colours and clipping away from the text.
    drawRowLead(rect, context, item, background);
    context.restore();

    const SystemFont font = rowIsEmphasised(item) ? SystemFont::EmphasizedSystem : plainFont;
    const std::wstring text = cutInMiddle(rowText(item), font, rect.width - 4);
    const double textHeight = measureText(text, font).height;
    context.setFillColour(TextColour);
    setRowTextColour(context, item);
    drawText(context, text, font,
             {rect.x + 2, rect.y + std::max(0.0, std::floor((rect.height - textHeight) / 2)), rect.width - 2,
              rect.height});
}
