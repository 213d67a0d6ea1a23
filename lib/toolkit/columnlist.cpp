/*
 * Places a header, a scrolling list and a sideways scroll bar in one outer view and draws the rows
 * as cells under the header's columns. New columns, widths or bounds lead to layOut, which sets
 * the frames and the bar's range again. The header holds the sideways offset, and drawing,
 * triangle hits and help tags take their cells from it, so they agree. Whether a row is open is
 * asked of branch each time and kept nowhere here.
 */
#include "toolkit/columnlist.h"

#include <algorithm>
#include <cmath>

#include "platform/eventkinds.h"
#include "platform/input.h"
#include "toolkit/textfit.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

constexpr double BarHeight = 12, Indent = 14, Triangle = 16, Margin = 4;
constexpr double PictureGap = 2;
const Colour TriangleColour(0.42, 0.44, 0.48);

}  // namespace

ColumnList::ColumnList(Titles itsTitles) : NSSList(false), titles(itsTitles) {
    header.widthsChanged = [this] {
        layOut();
        listView().invalidate();
    };
}

ColumnList::~ColumnList() {
    // The handlers call back into this object, so they have to go before it does.
    for (Handler& each : handlers) each.remove();
}

Status ColumnList::create() {
    if (const Status status = NSSList::create()) return status;
    if (const Status status = View::create(PlainViewClass, outer)) return status;
    sideways = Control::create(ControlKind::ScrollBar, {0, 0, 50, BarHeight});
    sideways.setAction([this](Control, int part) {
        // A page is the list's width, an arrow moves by 40, and other parts step by 0, which just
        // passes on the value that the bar has by now.
        const int page = int(listView().bounds().width), line = 40;
        const int step = part == ControlPart::UpArrow     ? -line
                         : part == ControlPart::DownArrow ? line
                         : part == ControlPart::PageUp    ? -page
                         : part == ControlPart::PageDown  ? page
                                                          : 0;
        sideways.setValue(sideways.value() + step);
        header.scrollTo(sideways.value());
        listView().invalidate();
    });
    for (const View part : {header.view(), scrollView(), View(sideways)}) outer.addSubview(part);
    header.view().setVisible(titles == Titles::Shown);
    // The rows get narrower, too, when their scroll bar comes.
    for (int i = 0; const View sized : {outer, View(listView())})
        handlers[i++] =
            Handler::install(sized, {Events::ControlBoundsChanged}, [this](HandlerCall&, const Event&) {
                layOut();
                return EventNotHandled;
            });
    setHelp(listView(), [this](Point where, Rect& about) { return helpAt(where, about); });
    outer.setVisible(true);
    return NoError;
}

void ColumnList::setColumns(std::vector<ListColumn> columns) {
    header.setColumns(std::move(columns));
    layOut();
    listView().invalidate();
}

int ColumnList::columnWidth(Code column) const {
    const auto found = std::ranges::find(header.columns(), column, &ListColumn::id);
    return found == header.columns().end() ? 0 : found->width;
}

bool ColumnList::setColumnWidth(Code column, int width) {
    if (!header.setWidth(column, width)) return false;
    layOut();
    listView().invalidate();
    return true;
}

// Does nothing until create has made the outer view, so columns can be set before that; the
// handlers from create lay them out when the bounds change.
void ColumnList::layOut() {
    if (!outer) return;
    const Rect all = outer.bounds();
    const double top = titles == Titles::Shown ? ColumnHeader::Height : 0;
    // setWidth refuses less than the minimum, so the larger of the two is asked for: a list 80
    // wide with a minimum of 120 gets a column of 120 and scrolls sideways.
    if (titles == Titles::Hidden && !header.columns().empty())
        header.setWidth(header.columns()[0].id, std::max(int(all.width), header.columns()[0].minimumWidth));
    const double wide = header.totalWidth();
    const bool scrolls = wide > all.width && all.width > 0;
    const double height = std::max(0.0, all.height - top - (scrolls ? BarHeight : 0));
    header.view().setFrame({0, 0, all.width, top});
    // Has to come before hidden is worked out, as the list view gets its width within this frame.
    // With columns of 500 in a list of 400, of which the rows have 385 beside their scroll bar,
    // hidden is 115 and not 100.
    scrollView().setFrame({0, top, all.width, height});
    sideways.setVisible(scrolls);
    sideways.setFrame({0, top + height, all.width, BarHeight});
    // The last column is to come out from under the other scroll bar.
    const double hidden = scrolls ? wide - listView().bounds().width : 0;
    sideways.setRange(0, Zuv::RoundToPixel(hidden));
    sideways.setViewSize(int(all.width));
    // An old offset may be too far once the list has grown; when all columns fit, hidden is 0 and
    // they move back to the left edge.
    header.scrollTo(std::clamp(header.origin(), 0.0, hidden));
    sideways.setValue(Zuv::RoundToPixel(header.origin()));
}

// ---- Rows that open

int ColumnList::partAtPoint(const Rect& row, Point where, int item) {
    // The triangle's zone is the 16 before the content. Without titles, a cell at 0 has its
    // content at 14 + 16 = 30 for level 1, so 14 up to 30 hits it.
    const Branch here = branch(item);
    const double right = cellContent(0, row, here).x;
    return here.opens && where.x < right && where.x >= right - Triangle ? TrianglePart : RowPart;
}

Status ColumnList::clickPart(int part, int item) {
    if (part != TrianglePart) return EventNotHandled;
    openBranch(item, !branch(item).isOpen);
    return NoError;
}

Status ColumnList::keyDown(const Event&, char32_t character, std::uint32_t modifiers) {
    if (modifiers & (CommandKey | OptionKey | ControlKey)) return EventNotHandled;
    const bool opens = character == KeyChar::Right;
    const Items selected = getSelectedItems();
    if ((!opens && character != KeyChar::Left) || selected.size() != 1) return EventNotHandled;
    // Right opens a closed row and Left closes an open one. Otherwise Left looks upward for the
    // first lower level: with levels 0, 1, 2, 2 in rows 1 to 4 it goes from row 4 to row 2.
    const Branch here = branch(selected[0]);
    if (here.opens && here.isOpen != opens) {
        openBranch(selected[0], opens);
        return NoError;
    }
    // Else to the row that it belongs to.
    for (int row = rowOfItem(selected[0]) - 1; !opens && row > 0; row--)
        if (branch(*itemAtRow(row)).level < here.level) {
            chooseRow(row);
            break;
        }
    return NoError;
}

// ---- Cells

Rect ColumnList::cellContent(std::size_t column, const Rect& row, const Branch& of) const {
    Rect cell = header.cell(column, row);
    // At level 2 without titles, a cell 200 wide loses 44 on the left and 4 on the right and keeps
    // 152. Narrow columns can come out below 0, which drawRowContent skips.
    const double lead = column == 0 && titles == Titles::Hidden ? of.level * Indent + Triangle : Margin;
    cell.x += lead;
    cell.width -= lead + Margin;
    return cell;
}

void ColumnList::drawRowContent(Context& context, Rect row, int item, const Colour&) {
    const Branch here = branch(item);
    if (here.opens) drawTriangle(context, row, here);
    // Set after drawTriangle, which leaves its own fill colour in the context.
    context.setFillColour(NSSList::TextColour);
    setRowTextColour(context, item);
    const double height = measureText(L"A", font()).height;
    for (std::size_t i = 0; i < header.columns().size(); i++) {
        const Code column = header.columns()[i].id;
        Rect cell = cellContent(i, row, here);
        if (cell.width <= 0 || cell.right() < 0 || cell.x > row.right()) continue;
        if (hasCellPicture(item, column)) {
            // Keeps the clip, and whatever colours the derived class sets, from the text that
            // follows.
            context.save();
            context.clip(cell);
            drawCellPicture(context, {cell.x, cell.y + 1, cell.height - 2, cell.height - 2}, item, column);
            context.restore();
            cell.x += cell.height + PictureGap;
            cell.width -= cell.height + PictureGap;
        }
        const std::wstring text = cutAtEnd(cellText(item, column), font(), cell.width);
        if (text.empty()) continue;
        drawText(context, text, font(),
                 {cell.x, cell.y + std::max(0.0, std::floor((cell.height - height) / 2)), cell.width + 2,
                  cell.height});
    }
}

void ColumnList::drawTriangle(Context& context, const Rect& row, const Branch& drawn) const {
    // With content at 30 the open triangle spans 17 to 26, inside the zone that partAtPoint takes.
    const double x = cellContent(0, row, drawn).x - Triangle + 3, y = row.y + std::floor(row.height / 2);
    context.setFillColour(TriangleColour);
    context.beginPath();
    if (drawn.isOpen) {
        context.moveTo({x, y - 2.5});
        context.lineTo({x + 9, y - 2.5});
        context.lineTo({x + 4.5, y + 3});
    } else {
        context.moveTo({x + 2, y - 4.5});
        context.lineTo({x + 7.5, y});
        context.lineTo({x + 2, y + 4.5});
    }
    context.closePath();
    context.fillPath();
}

HelpContent ColumnList::helpAt(Point where, Rect& about) {
    const Hit hit = hitTestRow(where);
    if (!hit.part) return {};
    const int item = *itemAtRow(hit.row);
    for (std::size_t i = 0; i < header.columns().size(); i++) {
        const Rect row = rowRect(hit.row);
        about = header.cell(i, row);
        if (!about.contains(where)) continue;
        const Code column = header.columns()[i].id;
        const Rect content = cellContent(i, row, branch(item));
        // The same room that drawRowContent leaves for the text, so that the tag gives the full
        // text when it was cut there: content 100 wide and 18 high with a picture leaves 80.
        const double room = content.width - (hasCellPicture(item, column) ? content.height + PictureGap : 0);
        const std::wstring text = cellText(item, column), note = cellNote(item, column);
        const bool cut = measureText(text, font()).width > room;
        return cut ? HelpContent{text, note} : HelpContent{note, {}};
    }
    return {};
}
