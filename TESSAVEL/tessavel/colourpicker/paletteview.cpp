/*
 * Shows the palette's colours as a grid or list that scrolls by whole rows, turns a mouse position
 * back into an entry, and lets the button's colour be dragged away. Entries, cell sizes and the
 * list switch are read from the lasting PickerPalette at each use; the palette view itself keeps
 * just the first row shown. Drawing and hit testing count from that row with the same columns and
 * cells, so a click finds the colour that is seen there. A removal goes through the palette's
 * noteChange, while refresh tells the scroll view of new measures and redraws.
 */
#include "tessavel/colourpicker/paletteview.h"

#include <algorithm>
#include <cstdlib>

#include "platform/context.h"
#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/interfacefile.h"
#include "platform/text.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/colourmanagement.h"
#include "toolkit/cursors.h"
#include "toolkit/scrollview.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

PickerPalette& palette() { return TheApp().lasting<PickerPalette>(); }
int entryCount() { return int(palette().colours.entries.size()); }

// An entry without a name is told by its three numbers in the palette's present model, so its text
// changes with the model.
std::wstring labelOf(const PaletteEntry& entry) {
    if (!entry.name.empty()) return entry.name;
    const ColourNumbers n = NumbersOf(entry.colour, palette().model);
    const auto name = [&](int i) { return Zuv::MessageText(n.labels[i]); };
    return Zuv::FormatWideString(L"%ls: %d  %ls: %d  %ls: %d", name(0).c_str(), n.values[0], name(1).c_str(),
                                 n.values[1], name(2).c_str(), n.values[2]);
}

}  // namespace

ColourPaletteObject::ColourPaletteObject(Object made) : ZuvHIObject(made) {
    const EventKind kinds[] = {Events::ControlDraw,       Events::ControlBoundsChanged,
                               Events::ControlClick,      Events::ControlContextualClick,
                               Events::ScrollableGetInfo, Events::ScrollableScrollTo};
    addEventTypes(kinds);
}

// Each cell holds the grid line at its left, so the one that closes the right edge is taken off
// first: a width of 171 with cells of 17 and a grid of 1 gives 170 / 17 = 10. Never below 1, as
// handleEvent divides by it.
int ColourPaletteObject::columns() const {
    const PickerPalette& p = palette();
    return p.isList ? 1 : std::max((Zuv::RoundToPixel(view().bounds().width) - p.grid) / p.cellWidth, 1);
}

// Whole rows only: one that is cut off at the bottom is neither drawn nor hit.
int ColourPaletteObject::visibleRows() const {
    const PickerPalette& p = palette();
    return (Zuv::RoundToPixel(view().bounds().height) - p.grid) / p.cellHeight;
}

int ColourPaletteObject::entryAt(Point where) const {
    if (!view().bounds().contains(where)) return -1;
    const PickerPalette& p = palette();
    const int column = p.isList ? 0 : Zuv::RoundToPixel(where.x) / p.cellWidth;
    const int row = Zuv::RoundToPixel(where.y) / p.cellHeight;
    if (column >= columns() || row >= visibleRows()) return -1;
    // With 10 columns, cells of 17 and firstRow 2, the point 40, 20 is in column 2 and row 1,
    // which makes entry 2 + 10 * 3 = 32. The last row may be partly empty, hence the test that
    // follows.
    const int entry = column + columns() * (firstRow + row);
    return entry < entryCount() ? entry : -1;
}

void ColourPaletteObject::draw(Context& context) const {
    const PickerPalette& p = palette();
    const Rect bounds = view().bounds();
    context.setFillColour(Colour(1, 1, 1));
    context.fillRect(bounds);
    const int across = columns(), from = firstRow * across;
    const int end = std::min(from + visibleRows() * across, entryCount());
    for (int i = from; i < end; ++i) {
        const PaletteEntry& entry = p.colours.entries[std::size_t(i)];
        // The swatch leaves out the grid line at its left and top, where the white ground shows
        // through: with cells of 17 and a grid of 1, the second one begins at 18 and is 16 wide.
        const Rect swatch{double(p.cellWidth * ((i - from) % across) + p.grid),
                          double(p.cellHeight * ((i - from) / across) + p.grid), double(p.cellWidth - p.grid),
                          double(p.cellHeight - p.grid)};
        context.setFillColour(Colour(entry.colour.red(), entry.colour.green(), entry.colour.blue()));
        context.fillRect(swatch);
        if (!p.isList) continue;
        const double left = swatch.right() + p.cellWidth / 2;
        context.setFillColour(Colour(0, 0, 0));
        drawText(context, labelOf(entry), SystemFont::SmallSystem,
                 {left, swatch.y, bounds.right() - left, swatch.height});
    }
}

Status ColourPaletteObject::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::ControlDraw)) {
        if (Context* context = event.valueOr(Params::DrawContext, nullptr)) draw(*context);
        return NoError;
    }
    // Rounded up, so that a last row that isn't full counts: 23 entries in 10 columns need 32 / 10
    // = 3 rows.
    const int cellHeight = palette().cellHeight, rows = (entryCount() + columns() - 1) / columns();
    const Status status = FollowScrollView(
        event, view(), {double(rows * cellHeight), double(cellHeight), double(firstRow * cellHeight)},
        [&](double y) {
            // Rounded up to a whole row, or the last one could stay out of reach. With 30 rows of
            // 17 in a height of 100, the offset ends at 510 - 100 = 410; row 25 with the 5 visible
            // rows reaches the end, row 24 would not.
            firstRow = (std::max(Zuv::RoundToPixel(y), 0) + cellHeight - 1) / cellHeight;
            view().invalidate();
        });
    // What goes on from here are the two kinds of click, which need a place in the view.
    if (status == NoError || event.is(Events::ControlBoundsChanged)) return status;
    const Point where = event.valueOr(Params::ViewPoint, {});
    const int entry = entryAt(where);
    if (entry < 0) return EventNotHandled;
    if (event.is(Events::ControlClick)) {
        if (picked) picked(std::size_t(entry));
        return NoError;
    }
    InterfaceFile file;
    Menu menu;
    if (InterfaceFile::open("colourpicker", file) || file.createMenu("paletterightbuttonmenu", menu))
        return EventNotHandled;
    // The menu wants a place on the workspace, so the point is converted out of the view. A result
    // of 0 or less leaves the palette as it is.
    if (menu.popUp(View::convert(where, view(), {})) > 0) {
        palette().colours.remove(std::size_t(entry));
        palette().noteChange();
    }
    menu.dispose();
    return NoError;
}

// The window's own control only marks the place: a scroll view takes over its frame, layout and
// id, and the palette goes inside. The class has to be registered before a view of it can be
// created.
Status ColourPaletteControl::attach(Window window, int controlId) {
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    ZuvHIObject::registerSubclass<ColourPaletteObject>(ColourPaletteObject::ClassId);
    const View place = control(), scroller = CreateScrollView();
    View content;
    if (const Status status = View::create(ColourPaletteObject::ClassId, content)) return status;
    object = ZuvHIObject::of<ColourPaletteObject>(content, ColourPaletteObject::ClassId);
    place.parent().addSubview(scroller);
    scroller.setFrame(place.frame());
    scroller.setLayout(place.layout());
    scroller.setControlId(place.controlId());
    scroller.addSubview(content);
    content.setVisible(true);
    scroller.setVisible(true);
    // Only now, as the lines above still read from it. From setControl on, this object stands for
    // the scroll view.
    place.dispose();
    setControl(scroller);
    return NoError;
}

void ColourPaletteControl::refresh() {
    if (!object) return;
    send(Event(Events::ScrollableInfoChanged), object->view().parent());
    object->view().invalidate();
}

// ---- The colour that can be dragged

Status DragColourButton::attach(Window window, int controlId) {
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    installHandler(control(), {Events::ControlDraw, Events::ControlTrack, Events::ControlHitTest});
    return NoError;
}

// The button shows bytes, so a smaller change needs no redrawing; the exact colour is kept all the
// same.
void DragColourButton::setColour(const ColourEx& now) {
    if (ColourEx::toRgbBytes(now) == ColourEx::toRgbBytes(colour)) {
        colour = now;
        return;
    }
    colour = now;
    control().invalidate();
}

Status DragColourButton::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(Events::ControlHitTest)) {
        event.set(Params::Part, 1);
        return NoError;
    }
    if (event.is(Events::ControlTrack)) {
        event.set(Params::Part, 1);
        track(View::convert(event.valueOr(Params::ViewPoint, {}), control(), {}));
        return NoError;
    }
    if (!event.is(Events::ControlDraw)) return AnyControl::handleEvent(call, event);
    Context* context = event.valueOr(Params::DrawContext, nullptr);
    if (!context) return EventNotHandled;
    const Rect bounds = control().bounds(), inside = bounds.inset(1, 1);
    context->setFillColour(Colour(0.45, 0.47, 0.5));
    context->fillRect(bounds);
    const RgbPixel c = ColourEx::toRgbBytes(colour);
    context->drawImage(inside, ColourManagement::instance().patchImage(
                                   c.red, c.green, c.blue, int(inside.width), int(inside.height)));
    return NoError;
}

// Stays in its loop until the mouse is let go or the drag is cancelled. Both points are on the
// workspace. A move of 2 either way still counts as a click; once it was further, it remains a
// drag even if the mouse comes back.
void DragColourButton::track(Point start) {
    constexpr int dragCursor = 742, nearness = 2;
    control().window().clearFocus();
    bool drags = false;
    for (;;) {
        const TrackedMouse mouse = trackMouse();
        if (std::abs(mouse.where.x - start.x) > nearness || std::abs(mouse.where.y - start.y) > nearness) {
            if (!drags) LoadCursorTable(dragCursor);
            drags = true;
        }
        if (mouse.step != MouseStep::Up && mouse.step != MouseStep::Cancelled) continue;
        // The cursor is put back on either end, and before dropped runs. A cancelled drag calls
        // nothing.
        LoadCursorTable({});
        if (mouse.step == MouseStep::Up && dropped) dropped(mouse.where, !drags);
        return;
    }
}
