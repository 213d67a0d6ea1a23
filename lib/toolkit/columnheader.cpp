/*
 * Shows a bar of column titles, whose right edges can be dragged and whose titles can be clicked.
 * Positions aren't stored: cell adds up the widths from the scroll origin whenever drawing or the
 * mouse needs them. What moves an edge therefore goes through changed, which renews the tracking
 * areas and redraws. A press runs a loop in track until the button is up or the tracking is
 * cancelled, and leads either to drag and widthsChanged or to titleClicked.
 */
#include "toolkit/columnheader.h"

#include <algorithm>
#include <cmath>

#include "platform/cursor.h"
#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/text.h"
#include "toolkit/textfit.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

constexpr double EdgeReach = 4;  // to both sides
constexpr int NarrowestColumn = 10, WidestColumn = 4000;
constexpr int SideArrows = 17;
const Colour Ground(0.955, 0.957, 0.963), Line(0.78, 0.79, 0.81), TitleColour(0.25, 0.27, 0.30);

}  // namespace

ColumnHeader::ColumnHeader() {
    if (View::create(PlainViewClass, bar)) return;
    handler = Handler::install(bar,
                               {Events::ControlDraw, Events::ControlTrack, Events::ControlTrackingAreaEntered,
                                Events::ControlTrackingAreaExited, Events::ControlBoundsChanged},
                               [this](HandlerCall&, const Event& event) { return handleEvent(event); });
    bar.setVisible(true);
}

ColumnHeader::~ColumnHeader() {
    // The handler calls into this object, so it must go even when the bar lives on in a parent
    // view.
    handler.remove();
    if (!bar.parent()) bar.dispose();
}

void ColumnHeader::setColumns(std::vector<ListColumn> shown) {
    all = std::move(shown);
    changed();
}

bool ColumnHeader::setWidth(Code id, int width) {
    const auto column = std::ranges::find(all, id, &ListColumn::id);
    // Too narrow is refused, too wide is cut: with a minimum of 40, 39 returns false and 5000
    // becomes 4000. The caller knows the new width, so widthsChanged isn't called.
    if (column == all.end() || width < column->minimumWidth) return false;
    column->width = std::min(width, WidestColumn);
    changed();
    return true;
}

double ColumnHeader::totalWidth() const {
    double total = 0;
    for (const ListColumn& column : all) total += column.width;
    return total;
}

void ColumnHeader::scrollTo(double origin) {
    if (origin == left) return;
    left = origin;
    changed();
}

Rect ColumnHeader::cell(std::size_t column, const Rect& row) const {
    // Scrolled by 30 with widths 100 and 80, column 1 starts at 0 - 30 + 100 = 70 and ends at 150.
    // The column must exist.
    double x = row.x - left;
    for (std::size_t i = 0; i < column; i++) x += all[i].width;
    return {x, row.y, double(all[column].width), row.height};
}

void ColumnHeader::showSorted(Code column, bool descending) {
    sorted = column;
    isDescending = descending;
    bar.invalidate();
}

void ColumnHeader::changed() {
    // The old areas go first, or the cursor would still change where an edge used to be.
    for (const std::uint64_t area : edges) bar.removeTrackingArea(area);
    edges.clear();
    const Rect bounds = bar.bounds();
    for (std::size_t i = 0; i < all.size(); i++)
        edges.push_back(
            bar.addTrackingArea({cell(i, bounds).right() - EdgeReach, 0, 2 * EdgeReach, bounds.height}));
    bar.invalidate();
}

// ---- The mouse

int ColumnHeader::edgeAt(double x) const {
    for (int i = int(all.size()) - 1; i >= 0; i--)  // of columns without width the last one grows
        if (std::abs(cell(std::size_t(i), {}).right() - x) <= EdgeReach) return i;
    return -1;
}

Status ColumnHeader::handleEvent(const Event& event) {
    if (event.is(Events::ControlDraw)) {
        draw(*event.valueOr(Params::DrawContext, nullptr));
        return NoError;
    }
    if (event.is(Events::ControlTrack)) return track(event.valueOr(Params::ViewPoint, {}));
    if (event.is(Events::ControlBoundsChanged)) {
        // The areas at the edges are as high as the bar, so a new height needs new ones. The bar's
        // width has no part in them.
        if (event.valueOr(Params::OldFrame, {}).height != event.valueOr(Params::NewFrame, {}).height)
            changed();
        return EventNotHandled;
    }
    showThemeCursor(event.is(Events::ControlTrackingAreaEntered) ? SideArrows : 0);
    return NoError;
}

Code ColumnHeader::titleAt(Point where) const {
    for (std::size_t i = 0; i < all.size(); i++)
        if (cell(i, bar.bounds()).contains(where)) return all[i].id;
    return 0;
}

Status ColumnHeader::track(Point from) {
    // While the loop waits for the mouse, other code may delete this header. The copy on the stack
    // can still be asked whether the view exists, before any member is touched.
    const View self = bar;
    const int edge = edgeAt(from.x);
    const int before = edge < 0 ? 0 : all[std::size_t(edge)].width;
    // Starting with Down makes the loop run at least once.
    TrackedMouse mouse{.step = MouseStep::Down};
    while (mouse.step != MouseStep::Up && mouse.step != MouseStep::Cancelled) {
        mouse = trackMouse();
        if (!self.exists()) return NoError;
        const Point here = View::convert(mouse.where, {}, self);
        const bool isCancelled = mouse.step == MouseStep::Cancelled;
        // The width comes from the one at the press plus the whole way since, so going past a
        // limit and back adds no error. With 120 at the press and the mouse 15 to the left it's
        // 105; cancelling restores 120. A title counts as clicked if the button comes up over the
        // one where it went down.
        if (edge >= 0)
            drag(edge, isCancelled ? before : before + Zuv::RoundToPixel(here.x - from.x));
        else if (const Code title = titleAt(from);
                 mouse.step == MouseStep::Up && title && title == titleAt(here) && titleClicked)
            titleClicked(title);
    }
    if (edge >= 0) showThemeCursor(0);  // the mouse may have left the edge long ago
    return NoError;
}

void ColumnHeader::drag(int edge, int wanted) {
    if (std::size_t(edge) >= all.size()) return;  // another choice of columns came meanwhile
    ListColumn& column = all[std::size_t(edge)];
    // A column with a minimum of 0 still stops at 10, so that its edge stays within reach.
    const int width = std::clamp(wanted, std::max(column.minimumWidth, NarrowestColumn), WidestColumn);
    // exchange stores the new width and returns the old one; if they are equal there's nothing to
    // redraw or tell.
    if (width == std::exchange(column.width, width)) return;
    changed();
    if (widthsChanged) widthsChanged();
}

// ---- Drawing

void ColumnHeader::draw(Context& context) const {
    const Rect bounds = bar.bounds();
    context.setFillColour(Ground);
    context.fillRect(bounds);
    context.setFillColour(Line);
    context.fillRect({0, bounds.height - 1, bounds.width, 1});
    for (std::size_t i = 0; i < all.size(); i++) {
        const Rect title = cell(i, bounds);
        context.setFillColour(Line);
        context.fillRect({title.right() - 1, 2, 1, bounds.height - 4});

        const bool marked = all[i].id == sorted;
        // Four units stay free on both sides, and 12 more for the arrow: a sorted column of 100
        // leaves 80. In a very narrow one this falls below 0, hence the max for the text's
        // rectangle.
        const double room = title.width - 8 - (marked ? 12 : 0);
        context.setFillColour(TitleColour);
        drawText(context, cutAtEnd(all[i].title, SystemFont::SmallSystem, room), SystemFont::SmallSystem,
                 {title.x + 4, 1, std::max(room + 1, 0.0), bounds.height - 1});
        // The arrow starts 14 before the right edge and would crowd a column narrower than 24.
        if (!marked || title.width < 24) continue;
        const double x = title.right() - 14, top = 5.5, bottom = 9.5;
        context.beginPath();
        // The base is 8 wide with the tip at its middle. Descending has the base at 5.5 and the
        // tip at 9.5; ascending swaps them.
        context.moveTo({x, isDescending ? top : bottom});
        context.lineTo({x + 8, isDescending ? top : bottom});
        context.lineTo({x + 4, isDescending ? bottom : top});
        context.closePath();
        context.fillPath();
    }
}
