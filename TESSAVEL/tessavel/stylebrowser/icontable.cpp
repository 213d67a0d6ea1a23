/*
 * Shows what a library or category holds as a scrolled grid of icons, and turns mouse and keys
 * into a selection that the owner hears of. A refresh builds the cells anew and takes their
 * selection from the owner. Clicks, keys and the marquee go the other way: they change the cells'
 * flags and end in tellSelection, which calls the owner when the result differs from what it last
 * heard. The owner may refill the table during that call, so indexes and references to cells don't
 * outlast it. Mouse places are in the view; origin is added before the cells are asked.
 */
#include "tessavel/stylebrowser/icontable.h"

#include <algorithm>

#include "platform/input.h"
#include "platform/program.h"
#include "tessavel/stylebrowser/collectitems.h"
#include "tessavel/stylebrowser/stylelist.h"
#include "toolkit/focusview.h"
#include "toolkit/scrollview.h"
#include "tvlmain/preferences/preferences.h"

using namespace Platform;

namespace {

constexpr std::uint32_t AnyShift = ShiftKey | RightShiftKey;

}  // namespace

StyleCatTableControl::StyleCatTableControl(StyleListMode itsMode, StyleListOwner& itsOwner)
    : mode(itsMode), owner(itsOwner), icons(itsMode != StyleListMode::Styles) {}

// Taken off here, while the members that the events work on still exist.
StyleCatTableControl::~StyleCatTableControl() { removeHandler(); }

Status StyleCatTableControl::attach(Window window, int controlId) {
    const View placeholder = window.findControl({program().signature, controlId});
    if (!placeholder) return InvalidControl;
    if (const Status status = CreateFocusView(view)) return status;
    const View scroller = CreateScrollView();
    // The events are handled on the inner view, while control() becomes the scroll view around it,
    // which takes the placeholder's place.
    installHandler(view, {Events::ControlDraw, Events::ControlClick, Events::ControlContextualClick,
                          Events::ControlBoundsChanged, Events::ControlGetPartRegion,
                          Events::ScrollableGetInfo, Events::ScrollableScrollTo, Events::KeyDown,
                          Events::KeyRepeat, Events::CommandProcess, Events::CommandUpdateStatus});
    setHelp(view, [this](Point where, Rect& about) { return helpAt(where, about); });
    scroller.addSubview(view);
    Control(scroller).setData(0, ScrollViewData::AutoHide, true);
    view.setVisible(true);
    TakePlaceOf(placeholder, scroller);
    setControl(scroller);
    return NoError;
}

// ---- What it shows

void StyleCatTableControl::show(StyleItem* item) {
    // Has to come before refresh, which scrolls to origin. The same container shown again keeps
    // its place.
    if (container != item) origin = 0;
    container = item;
    refresh();
}

void StyleCatTableControl::setFilter(int tool) {
    if (std::exchange(filter, tool) != tool) refresh();
}

void StyleCatTableControl::refresh() {
    const Listed what = mode == StyleListMode::Styles ? Listed::Both : Listed::Styles;
    icons.fill(container ? CollectItems(*container, what, filter) : StyleItems());
    for (IconCells::Cell& cell : icons.cells) cell.isSelected = owner.isItemSelected(*cell.item);
    // The owner has just been asked, so this is stored without telling it. The old selection
    // serves to find what is new in it.
    const StyleItems before = std::exchange(selected, selection());
    // The same place again, but there may be fewer rows now, and scrollTo keeps it within them.
    scrollTo(origin);
    // What was selected elsewhere comes into sight.
    if (const StyleItem* const latest = LatestOf(selected, before))
        showIcon(int(std::ranges::find(icons.cells, latest,
                                       [](const IconCells::Cell& cell) { return cell.item.get(); }) -
                     icons.cells.begin()));
    // The height may have changed though origin didn't, and then scrollTo has sent nothing.
    send(Event(Events::ScrollableInfoChanged), control());
    view.invalidate();
}

Rect StyleCatTableControl::iconFrame(int index) {
    return icons.pictureFrame(index, width()).offset(0, -origin);
}

// Keeps origin between 0 and what sticks out below: 3 rows of 100 in a view 250 high allow up to
// 50, and a table shorter than its view stays at 0.
void StyleCatTableControl::scrollTo(double y) {
    const double from = std::exchange(
        origin, std::clamp(y, 0.0, std::max(0.0, icons.height(width()) - view.bounds().height)));
    if (from == origin) return;
    view.invalidate();
    send(Event(Events::ScrollableInfoChanged), control());
}

// Scrolls no further than needed: with origin 0 and a view 250 high, a cell from 200 to 300 moves
// it to 50. One already in full sight moves nothing.
void StyleCatTableControl::showIcon(int index) {
    const Rect cell = icons.frame(index, width());
    if (cell.y < origin)
        scrollTo(cell.y);
    else if (cell.bottom() > origin + view.bounds().height)
        scrollTo(cell.bottom() - view.bounds().height);
}

// ---- Selection

StyleItems StyleCatTableControl::selection() const {
    StyleItems items;
    for (const IconCells::Cell& cell : icons.cells)
        if (cell.isSelected) items.push_back(cell.item);
    return items;
}

// With -1 no cell matches, which clears the selection.
void StyleCatTableControl::selectOnly(int index) {
    for (int i = 0; i < int(icons.cells.size()); i++) icons.cells[std::size_t(i)].isSelected = i == index;
    tellSelection();
}

void StyleCatTableControl::tellSelection() {
    view.invalidate();
    // Stored before the owner is called, so that a refresh from within that call compares with the
    // new selection.
    const StyleItems before = std::exchange(selected, selection());
    if (before == selected) return;
    const StyleItems now = selected;  // the window may fill the table again
    owner.selectionChanged(now, LatestOf(now, before));
}

void StyleCatTableControl::open(int index) {
    // A handle of its own, because the cell it comes from may be gone once the owner acts.
    const Zuv::Handle<StyleItem> item = icons.cells[std::size_t(index)].item;
    owner.openItem(*item);
}

// ---- Events

Status StyleCatTableControl::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(Events::ControlDraw)) {
        draw(*event.valueOr(Params::DrawContext, nullptr), event.valueOr(Params::DrawArea, {}));
        return NoError;
    }
    // Another width can mean other columns, so the whole view is drawn again. The event goes on
    // from here, for the scrolling to follow it.
    if (event.is(Events::ControlBoundsChanged)) view.invalidate();
    if (FollowScrollView(event, view, {icons.height(width()), double(icons.side()), origin},
                         [this](double y) { scrollTo(y); }) == NoError)
        return NoError;
    if (event.is(Events::ControlClick)) return click(event);
    if (event.is(Events::ControlContextualClick)) return contextClick(event);
    // What comes after this, commands and keys among it, is for the view with the focus. Clicks
    // were handled above, as they don't depend on it.
    if (view.window().focus() != view) return EventNotHandled;
    if (event.eventClass() == Events::CommandClass) return owner.listCommand(event);
    if (event.eventClass() == Events::KeyboardClass) return keyDown(event);
    return AnyControl::handleEvent(call, event);
}

Status StyleCatTableControl::click(const Event& event) {
    if (event.valueOr(Params::MouseButton, 1) != 1) return EventNotHandled;
    const Point where = event.valueOr(Params::ViewPoint, {});
    const std::uint32_t modifiers = event.valueOr(Params::KeyModifiers, 0);
    const int index = icons.cellAt({where.x, where.y + origin}, width());
    const bool several = mode != StyleListMode::Selector;
    // A press beside the icons starts a marquee; in a selector it leaves the selection as it is.
    if (index < 0) {
        if (several) trackMarquee(where, modifiers);
        return NoError;
    }
    // Refers into the cells and isn't to be used after tellSelection.
    bool& isSelected = icons.cells[std::size_t(index)].isSelected;
    // When a command click has just taken the icon out, the second click of the pair doesn't open
    // it but selects it again.
    if (event.valueOr(Params::ClickCount, 1) == 2 && isSelected) {
        open(index);
    } else if (modifiers & CommandKey && (several || isSelected)) {
        // In a selector this branch can just take an icon out; a command click on another one ends
        // in selectOnly.
        isSelected = !isSelected;
        tellSelection();
    } else if (modifiers & AnyShift && several) {
        // Adds this one icon, not the range up to it.
        isSelected = true;
        tellSelection();
    } else {
        selectOnly(index);
    }
    return NoError;
}

Status StyleCatTableControl::contextClick(const Event& event) {
    const Point where = event.valueOr(Params::ViewPoint, {});
    TakeFocus(view);
    // Changing the focus can run other code, after which the view may be gone.
    if (!view.exists()) return NoError;
    const int index = icons.cellAt({where.x, where.y + origin}, width());
    // An icon already selected keeps the others with it, for the menu to act on them together.
    // Beside the icons index is -1 and the selection is cleared.
    if (index < 0 || !icons.cells[std::size_t(index)].isSelected) selectOnly(index);
    RunStyleContextMenu(owner, mode, selection(),
                        view.convert(where, Coordinates::View, Coordinates::Workspace));
    return NoError;
}

Status StyleCatTableControl::keyDown(const Event& event) {
    if (event.valueOr(Params::KeyModifiers, 0) & (CommandKey | OptionKey | ControlKey))
        return EventNotHandled;
    const int count = int(icons.cells.size()), across = icons.columns(width());
    // Moves start from the first selected icon, or from -1 when there is none: Right then gives 0,
    // while Left and Up stay negative and do nothing.
    const auto chosen = std::ranges::find(icons.cells, true, &IconCells::Cell::isSelected);
    const int from = chosen == icons.cells.end() ? -1 : int(chosen - icons.cells.begin());
    int to = from;
    switch (event.valueOr(Params::KeyCharacter, 0)) {
        case KeyChar::Left:
            to = from - 1;
            break;
        case KeyChar::Right:
            to = from + 1;
            break;
        case KeyChar::Up:
            to = from - across;
            break;
        case KeyChar::Down:
            // Without the test, Down with nothing selected would go to the last icon of the first
            // row: -1 + 4 = 3.
            to = from < 0 ? 0 : from + across;
            break;
        case KeyChar::Home:
            to = 0;
            break;
        case KeyChar::End:
            to = count - 1;
            break;
        case KeyChar::Return:
        case KeyChar::Enter:
            if (selected.size() == 1) open(from);
            return NoError;
        default:
            return EventNotHandled;
    }
    // Moves past the ends are dropped, not shortened: with 10 icons, 4 across, Down from 7 gives
    // 11 and stays put. An empty table stops here too, with Home and End.
    if (to < 0 || to >= count) return NoError;
    // Before selectOnly, since the owner may refill the table there and the index could then mean
    // another icon.
    showIcon(to);
    selectOnly(to);
    return NoError;
}

// ---- The marquee

void StyleCatTableControl::trackMarquee(Point from, std::uint32_t modifiers) {
    // The flags as they were at the press. Each step starts from these, so icons that the marquee
    // leaves again get their old state back.
    std::vector<bool> before;
    for (const IconCells::Cell& cell : icons.cells) before.push_back(cell.isSelected);
    // A made-up first step, so that the loop selects and draws once before it waits for the mouse.
    TrackedMouse mouse{.step = MouseStep::Down, .where = View::convert(from, view, {})};
    // A copy that outlives this object: if the table goes away while the mouse is tracked, its
    // members can't be touched any more.
    const View self = view;
    while (mouse.step != MouseStep::Up && mouse.step != MouseStep::Cancelled) {
        const Point here = View::convert(mouse.where, {}, view);
        const Rect spanned{std::min(from.x, here.x), std::min(from.y, here.y), std::abs(here.x - from.x),
                           std::abs(here.y - from.y)};
        marquee = spanned.intersected(view.bounds());
        selectInside(*marquee, before, modifiers);
        view.draw();
        mouse = trackMouse();
        if (!self.exists()) return;
    }
    marquee.reset();
    if (mouse.step == MouseStep::Cancelled)
        for (std::size_t i = 0; i < before.size(); i++) icons.cells[i].isSelected = before[i];
    // The owner hears of the outcome once, not at each step of the mouse.
    tellSelection();
}

void StyleCatTableControl::selectInside(const Rect& area, const std::vector<bool>& before,
                                        std::uint32_t modifiers) {
    // The marquee is in the view, the cells' places are in the unscrolled table.
    const Rect scrolled = area.offset(0, origin);
    for (int i = 0; i < int(before.size()); i++) {
        const bool was = before[std::size_t(i)];
        // The cell's frame is tested first because it costs nothing; the other two decode the
        // picture if it hasn't been seen yet.
        const bool touched = scrolled.intersects(icons.frame(i, width())) &&
                             (scrolled.intersects(icons.pictureFrame(i, width())) ||
                              scrolled.intersects(icons.nameFrame(i, width())));
        // Command turns round what it touches, Shift adds to it, and without either just the
        // touched icons are selected.
        icons.cells[std::size_t(i)].isSelected = modifiers & CommandKey ? touched != was
                                                 : modifiers & AnyShift ? touched || was
                                                                        : touched;
    }
}

// ---- Drawing and help

void StyleCatTableControl::draw(Context& context, const Area& part) {
    const Rect dirty = part.bounds();
    context.setFillColour({1, 1, 1});
    context.fillRect(dirty);
    context.save();
    context.translate(0, -origin);
    const int across = icons.columns(width()), side = icons.side();
    // Draws the rows that the dirty part meets, so pictures further down aren't decoded yet. From
    // 120 to 330 with origin 50 and a side of 100 these are rows 170 / 100 = 1 to 380 / 100 = 3.
    const int top = int((dirty.y + origin) / side), bottom = int((dirty.bottom() + origin) / side);
    for (int i = top * across; i < std::min((bottom + 1) * across, int(icons.cells.size())); i++)
        icons.draw(context, i, width());
    context.restore();
    // The marquee is kept in the view's places, so it is drawn after the shift by origin is
    // undone.
    if (!marquee) return;
    context.setFillColour({0, 0, 0, 0.25});
    context.fillRect(*marquee);
}

HelpContent StyleCatTableControl::helpAt(Point where, Rect& about) {
    const int index = icons.cellAt({where.x, where.y + origin}, width());
    if (index < 0) return {};
    about = icons.frame(index, width()).offset(0, -origin);
    bool tells = true;
    GetPrefStyleBrowserInfoTip(tells);
    // The preference turns off the description; names are still told.
    const std::wstring note = tells ? icons.cells[std::size_t(index)].item->description() : std::wstring();
    // Small icons have no names below them.
    const std::wstring name =
        mode == StyleListMode::Styles ? icons.cutName(index) : icons.cells[std::size_t(index)].item->name();
    return name.empty() ? HelpContent{note, {}} : HelpContent{name, note};
}
