/*
 * Turns events of the list view into scrolling, selection and messages to the owner. handleEvent
 * sorts them: drawing, scrolling, commands and keys come before clicks, and the hooks for
 * commands, keys and double clicks are asked before the list acts itself. A plain click runs
 * track, which selects and then stays in a loop until the mouse is let go, with dragTo doing the
 * work of a step. Keys and mouse share selection and anchor, so one goes on where the other
 * stopped.
 */
#include <algorithm>
#include <utility>

#include "platform/input.h"
#include "toolkit/eventhandler.h"
#include "toolkit/focusview.h"
#include "toolkit/nsslist.h"
#include "toolkit/scrollview.h"

// What the user does in a list with mouse and keys.

using namespace Platform;

namespace {

constexpr std::uint32_t AnyShift = ShiftKey | RightShiftKey;

}  // namespace

Status NSSList::clickPart(int, int) { return EventNotHandled; }
Status NSSList::doubleClick(int, int) { return EventNotHandled; }
Status NSSList::keyDown(const Event&, char32_t, std::uint32_t) { return EventNotHandled; }
Status NSSList::contextClick(int, std::optional<int>, Point) { return EventNotHandled; }

Status NSSList::handleEvent(const Event& event) {
    if (event.is(Events::ControlDraw)) {
        draw(*event.valueOr(Params::DrawContext, nullptr), event.valueOr(Params::DrawArea, {}));
        return NoError;
    }
    if (FollowScrollView(event, view, {rowTotal * double(rowHeight), double(rowHeight), origin},
                         [this](double y) { scrollTo(y); }) == NoError)
        return NoError;
    if (event.eventClass() == Events::CommandClass) return handleCommand(event);
    if (event.eventClass() == Events::KeyboardClass) return handleKey(event);

    // Clicks into a view that lies on the list pass by here too.
    if (event.valueOr(Params::View, {}) != view) return EventNotHandled;
    if (event.is(Events::ControlClick)) return click(event);
    if (!event.is(Events::ControlContextualClick)) return EventNotHandled;
    TakeFocus(view);
    // Taking the focus may run other code, after which the view may be gone.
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
    // A page is one row less than the view, so that one row stays in sight: 82 for a view of 100
    // and rows of 18.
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
    // A new list has anchor 0, so Down gives row 1, and Up is clamped to 1 as well. The anchor
    // counts here even when it isn't valid, so after chooseNone the arrows go on from the old
    // place.
    if (!extends || !multiple || !anchorValid || selection.empty())
        return chooseRow(std::clamp(anchor + step, 1, rowTotal));
    // The end away from the anchor moves: with anchor 5 and rows 3 to 5 selected, Down goes from 3
    // to 4 and leaves 4 and 5.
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
    // Beside the rows the number may be out of range, so callers must look at part before they use
    // row. Zero for y makes this a test of the width alone.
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

// State of one press of the mouse, handed from track to dragTo. row is the last row reached;
// anchor is where a range made by dragging starts.
struct NSSList::Drag {
    int row;
    int anchor;
    bool reorders;
    bool moves = false;  // the rows go with it, not only the mouse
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
    // The hooks and the owner have been called by now and may have closed the window.
    if (!view.exists()) return;

    Drag drag{std::clamp(hit.row, 1, std::max(rowTotal, 1)), anchor, dragReorders() && hit.part != 0};
    TrackedMouse mouse;
    for (;;) {
        const Status status = trackMouse(0.05, mouse);
        if (!view.exists()) return;
        // Another status, as when the wait runs out, keeps the loop going with the last point and
        // modifiers.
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
        // The list moves no rows itself: the owner gets the place and has to do it.
        tellOwner(true, modifiers, {0, *line}, true);
    } else if (deferred && !drag.moves) {
        // The row never changed, so this was a plain click, and the selection put off above is
        // made now.
        selectOnly(drag.row);
        tellOwner(true, modifiers, where);
    }
}

void NSSList::dragTo(Drag& drag, Point where, std::uint32_t modifiers) {
    const int first = int(origin / rowHeight), fit = int(view.bounds().height / rowHeight);
    // The cast rounds towards zero, so a point above the list needs the test of where.y below.
    // With origin 40 and rows of 18, first is 2: y 30 gives 1 and row 4, while y -5 gives 0 and
    // row 2, which is hidden and makes the list scroll up.
    const int below = int((where.y - (first * double(rowHeight) - origin) - 1) / rowHeight);
    const int row = std::clamp(first + below + (where.y >= 0), 1, rowTotal);

    if (row != drag.row) {
        drag.row = row;
        if (drag.reorders) {
            // This starts with the first change of row, so small shifts within a row stay a click.
            drag.moves = true;
        } else if (dragSelects()) {
            if ((modifiers & AnyShift || dragExtends()) && anchorValid && multiple) {
                selectRange(drag.anchor, row);
            } else {
                selection.clear();
                selectRow(row);
                // Both anchors follow, so Shift pressed later in the drag extends from here.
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
    if (!drag.moves) return;
    // Beside the list, as over a picture, the rows would stay where they are.
    std::optional<double> line;
    if (where.x >= 0 && where.x < view.bounds().width) {
        // One below the edge, so that hitTestRow finds the row under the line: row 3 of height 18
        // at origin 0 gives 37, drawn from 35 to 37 across the edge at 36. With the mouse below 46
        // it becomes 55, which lies in row 4.
        line = (row - 1) * double(rowHeight) - origin + 1;
        if (where.y > *line + rowHeight / 2.0) *line += rowHeight;
    }
    if (line == insertionLine) return;
    insertionLine = line;
    view.invalidate();
}
