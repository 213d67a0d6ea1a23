#include "toolkit/nsslist.h"

#include <algorithm>
#include <cmath>

#include "platform/input.h"
#include "platform/program.h"
#include "toolkit/eventhandler.h"
#include "toolkit/focusview.h"
#include "toolkit/scrollview.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

constexpr std::uint32_t AnyShift = ShiftKey | RightShiftKey;
const Colour Background(1, 1, 1), Highlight(0.80, 0.88, 0.97), Accent(0.18, 0.45, 0.75);

}  // namespace

const Colour NSSList::TextColour(0.13, 0.14, 0.16);

NSSList::NSSList(bool regularSize)
    : rowHeight(regularSize ? 22 : 18),
      plainFont(regularSize ? SystemFont::System : SystemFont::SmallSystem) {}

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
    anchor = std::clamp(anchor, 0, rowTotal);
    send(Event(Events::ScrollableInfoChanged), scroller);
    scrollTo(origin);
    view.invalidate();
}

void NSSList::updateRows() {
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

void NSSList::selectRange(int a, int b) {
    selection.clear();
    for (int row = std::min(a, b); row <= std::max(a, b); row++) {
        selection.insert(row);
        rowSelected(row);
    }
    selectionChanged();
}

bool NSSList::selectAll() {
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
    selection.clear();
    anchor = row;
    anchorValid = true;
    selectRow(row);
}

// ---- Scrolling

int NSSList::topRow() const { return Zuv::RoundToPixel(origin / rowHeight); }
void NSSList::scrollToRow(int index) { scrollTo(double(index) * rowHeight); }

void NSSList::showRow(int row) {
    const double top = (row - 1) * double(rowHeight), height = view.bounds().height;
    if (top < origin)
        scrollTo(top);
    else if (top + rowHeight > origin + height)
        scrollTo(top + rowHeight - height);
}

void NSSList::scrollTo(double y) {
    const double height = view.bounds().height;
    y = std::max(0.0, std::min(y, rowTotal * double(rowHeight) - height));
    if (y == origin) return;
    const double moved = y - origin;
    origin = y;
    if (insertionLine || std::abs(moved) >= height)
        view.invalidate();
    else
        view.scrollPixels(view.bounds(), 0, -moved);
    for (const View& above : view.subviews()) above.moveBy(0, -moved);  // a field belongs to its row
    send(Event(Events::ScrollableInfoChanged), scroller);
}

// ---- Events

Status NSSList::clickPart(int, int) { return EventNotHandled; }
Status NSSList::doubleClick(int, int) { return EventNotHandled; }
Status NSSList::keyDown(const Event&, char32_t, std::uint32_t) { return EventNotHandled; }
Status NSSList::contextClick(int, std::optional<int>, Point) { return EventNotHandled; }

Status NSSList::handleEvent(const Event& event) {
    if (event.is(Events::ControlDraw)) {
        draw(*event.valueOr(Params::DrawContext, nullptr), event.valueOr(Params::DrawArea, {}));
        return NoError;
    }
    if (event.is(Events::ScrollableGetInfo)) {
        const Rect bounds = view.bounds();
        event.set(Params::ImageSize, {0, rowTotal * double(rowHeight)})
            .set(Params::ViewSize, {bounds.width, bounds.height})
            .set(Params::LineSize, {0, double(rowHeight)})
            .set(Params::Origin, {0, origin});
        return NoError;
    }
    if (event.is(Events::ScrollableScrollTo)) {
        scrollTo(event.valueOr(Params::Origin, {}).y);
        return NoError;
    }
    if (event.is(Events::ControlBoundsChanged)) {
        scrollTo(origin);
        return EventNotHandled;
    }
    if (event.is(Events::ControlGetPartRegion)) {
        if (event.valueOr(Params::Part, 0) != View::OpaquePart) return EventNotHandled;
        event.set(Params::DrawArea, view.bounds());
        return NoError;
    }
    if (event.eventClass() == Events::CommandClass) return handleCommand(event);
    if (event.eventClass() == Events::KeyboardClass) return handleKey(event);

    // Clicks into a view that lies on the list pass by here too.
    if (event.valueOr(Params::View, {}) != view) return EventNotHandled;
    if (event.is(Events::ControlClick)) return click(event);
    // This button, too, ends what is being typed elsewhere.
    const Window window = view.window();
    if (Window::userFocus() != window) Window::setUserFocus(window);
    window.setFocus(view);
    if (!view.exists()) return NoError;
    const Point where = event.valueOr(Params::ViewPoint, {});
    const Hit hit = hitTestRow(where);
    return contextClick(hit.part, hit.part ? itemAtRow(hit.row) : std::nullopt,
                        view.convert(where, Coordinates::View, Coordinates::Workspace));
}

Status NSSList::command(const Event&) { return EventNotHandled; }

Status NSSList::handleCommand(const Event& event) {
    if (view.window().focus() != view) return EventNotHandled;
    if (const Status status = command(event); status != EventNotHandled) return status;
    if (event.valueOr(Params::Command, {}).id != "sall"_code) return EventNotHandled;
    if (event.is(Events::CommandUpdateStatus)) return CommandStatus(event).enable(rowTotal > 0 && multiple);
    if (!selectAll()) return EventNotHandled;
    tellOwner(false);
    return NoError;
}

Status NSSList::handleKey(const Event& event) {
    if (view.window().focus() != view) return EventNotHandled;  // somebody types into a field on the list
    const char32_t character = event.valueOr(Params::KeyCharacter, 0);
    const std::uint32_t modifiers = event.valueOr(Params::KeyModifiers, 0);
    const Status status = keyDown(event, character, modifiers);
    if (status != EventNotHandled) return status;
    if (character == 'a' && modifiers & CommandKey && selectAll()) {
        tellOwner(false);
        return NoError;
    }
    const double page = view.bounds().height - rowHeight;
    switch (character) {
        case KeyChar::Home:
            scrollTo(0);
            return NoError;
        case KeyChar::End:
            scrollTo(rowTotal * double(rowHeight));
            return NoError;
        case KeyChar::PageUp:
            scrollTo(origin - page);
            return NoError;
        case KeyChar::PageDown:
            scrollTo(origin + page);
            return NoError;
        case KeyChar::Up:
        case KeyChar::Down:
            moveSelection(character == KeyChar::Up, modifiers & AnyShift);
            return NoError;
        default:
            return EventNotHandled;
    }
}

void NSSList::moveSelection(bool up, bool extends) {
    updateRows();
    if (rowTotal == 0) return;
    const int step = up ? -1 : 1;
    if (!extends || !multiple || !anchorValid || selection.empty())
        return chooseRow(std::clamp(anchor + step, 1, rowTotal));
    const int end = *selection.begin() < anchor ? *selection.begin() : *selection.rbegin();
    const int row = std::clamp(end + step, 1, rowTotal);
    showRow(row);
    selectRange(anchor, row);
    view.invalidate();
    tellOwner(false);
}

void NSSList::chooseRow(int row) {
    showRow(row);
    selectOnly(row);
    view.invalidate();
    tellOwner(false);
}

void NSSList::chooseNone() {
    selection.clear();
    anchorValid = false;
    view.invalidate();
    selectionChanged();
}

void NSSList::tellOwner(bool byMouse, std::uint32_t modifiers, Point where, bool drop) {
    const Event event(KindOf(ProgramEvent::ListUpdate));
    event.set(ListParams::List, this).set(ListParams::ByMouse, byMouse).set(ListParams::IsDrop, drop);
    if (byMouse) event.set(Params::KeyModifiers, modifiers).set(Params::ViewPoint, where);
    send(event, owner);
}

// ---- Mouse

NSSList::Hit NSSList::hitTestRow(Point where) {
    updateRows();
    const int row = int((where.y + origin - 1) / rowHeight) + 1;  // the edge between two belongs to the upper
    if (row < 1 || row > shownRows() || !view.bounds().contains(Point{where.x, 0})) return {row, 0};
    return {row, partAtPoint(rowRect(row), where, *itemAtRow(row))};
}

Status NSSList::click(const Event& event) {
    if (event.valueOr(Params::MouseButton, 1) != 1) return EventNotHandled;
    const Point where = event.valueOr(Params::ViewPoint, {});
    const Hit hit = hitTestRow(where);
    if (hit.part && event.valueOr(Params::ClickCount, 1) == 2) {
        const Status status = doubleClick(hit.part, *itemAtRow(hit.row));
        if (status != EventNotHandled) return status;
    }
    if (hit.part && hit.part != RowPart) return clickPart(hit.part, *itemAtRow(hit.row));
    track(where, event.valueOr(Params::KeyModifiers, 0), hit);
    return NoError;
}

struct NSSList::Drag {
    int row;
    int anchor;
    bool reorders;
};

void NSSList::track(Point where, std::uint32_t modifiers, Hit hit) {
    bool deferred = false;  // rows that are selected already may be about to be dragged together
    if (!hit.part) {
        if (!(modifiers & (CommandKey | AnyShift))) chooseNone();
        tellOwner(true, modifiers, where);
    } else {
        if (modifiers & AnyShift && anchorValid && multiple) {
            selectRange(anchor, hit.row);
        } else if (modifiers & CommandKey) {
            if (toggleRow(hit.row)) {
                anchor = hit.row;
                anchorValid = true;
            } else if (anchor == hit.row) {
                anchorValid = false;
            }
        } else if (selection.empty() || clickChangesSelection(where)) {
            deferred = dragReorders() && selection.contains(hit.row);
            if (!deferred) selectOnly(hit.row);
        }
        if (!deferred) tellOwner(true, modifiers, where);
    }
    view.invalidate();
    if (!view.exists()) return;

    Drag drag{std::clamp(hit.row, 1, std::max(rowTotal, 1)), anchor, dragReorders() && hit.part != 0};
    TrackedMouse mouse;
    for (;;) {
        const Status status = trackMouse(0.05, mouse);
        if (!view.exists()) return;
        if (status == NoError && mouse.step != MouseStep::Dragged && mouse.step != MouseStep::Moved) break;
        if (status == NoError) where = View::convert(mouse.where, {}, view), modifiers = mouse.modifiers;
        // Outside the list it goes on scrolling while the mouse rests.
        const bool isOutside = where.y < 0 || where.y > view.bounds().height;
        if (rowTotal > 0 && hit.part && (status == NoError || isOutside)) dragTo(drag, where, modifiers);
    }
    const std::optional<double> line = std::exchange(insertionLine, std::nullopt);
    view.invalidate();
    if (mouse.step == MouseStep::Cancelled) return;
    if (line) {
        tellOwner(true, modifiers, {0, *line}, true);
    } else if (deferred) {
        selectOnly(drag.row);
        tellOwner(true, modifiers, where);
    }
}

void NSSList::dragTo(Drag& drag, Point where, std::uint32_t modifiers) {
    const int first = int(origin / rowHeight), fit = int(view.bounds().height / rowHeight);
    const int below = int((where.y - (first * double(rowHeight) - origin) - 1) / rowHeight);
    const int row = std::clamp(first + below + (where.y >= 0), 1, rowTotal);

    if (row != drag.row) {
        drag.row = row;
        if (drag.reorders) {
            if (!insertionLine) insertionLine = 0;
        } else if (dragSelects()) {
            if ((modifiers & AnyShift || dragExtends()) && anchorValid && multiple) {
                selectRange(drag.anchor, row);
            } else {
                selection.clear();
                selectRow(row);
                anchor = drag.anchor = row;
            }
            view.invalidate();
            tellOwner(true, modifiers, where);
        }
        if (row - 1 < first)
            scrollToRow(row - 1);
        else if (row > first + fit)
            scrollToRow(row - fit);
    }
    if (!insertionLine) return;
    double line = (row - 1) * double(rowHeight) - origin + 1;
    if (where.y > line + rowHeight / 2.0) line += rowHeight;
    if (line == *insertionLine) return;
    insertionLine = line;
    view.invalidate();
}

// ---- Drawing

void NSSList::draw(Context& context, const Area& part) {
    rebuildRows(rowItems);
    const Rect bounds = view.bounds(), dirty = part.bounds();
    const int first = std::max(1, int((dirty.y + origin) / rowHeight) + 1);
    const int last = std::min(shownRows(), int((dirty.bottom() + origin) / rowHeight) + 1);
    for (int row = first; row <= last; row++) drawRow(context, row);

    const double end = shownRows() * double(rowHeight) - origin;
    if (end < bounds.height) {
        context.setFillColour(Background);
        context.fillRect({0, end, bounds.width, bounds.height - end});
    }
    if (insertionLine) {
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
