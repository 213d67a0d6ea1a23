/*
 * Answers a toolbar's requests for identifiers and items from a table of rows, and has the items'
 * status brought up to date through one shared timer. Attaching, an update event and a newly made
 * item only start that timer; when it fires, refreshStatus sends the window a status event for
 * each item that has a row.
 */
#include "toolkit/commandtoolbar.h"

#include <algorithm>

#include "zuvcore/messages.h"

using namespace Platform;

namespace {

constexpr double refreshDelay = 0.1;  // several changes at once are one refresh

void allow(std::vector<std::string>& identifiers, std::span<const ToolbarRow> rows) {
    using namespace ToolbarItems;
    for (const char* item : {Separator, Space, FlexibleSpace, Customize}) identifiers.emplace_back(item);
    for (const ToolbarRow& row : rows) identifiers.emplace_back(row.identifier);
}

}  // namespace

CommandToolbar::CommandToolbar(Object made, const std::string& identifier,
                               std::span<const ToolbarRow> itsRows)
    : ZuvHIObject(made),
      rows(itsRows),
      ownToolbar(Toolbar::create(identifier)),
      timer([this] { refreshStatus(); }) {
    const EventKind kinds[] = {Events::ToolbarGetDefaultIdentifiers, Events::ToolbarGetAllowedIdentifiers,
                               Events::ToolbarCreateItem};
    addEventTypes(kinds);
    // Comes after the event types are added, so that the object can answer as soon as the toolbar
    // asks its delegate.
    ownToolbar.setDelegate(made);
}

CommandToolbar::~CommandToolbar() { ownToolbar.dispose(); }

Status CommandToolbar::attachTo(Window itsWindow) {
    window = itsWindow;
    installSecondHandler(window, {KindOf(ProgramEvent::UpdateToolbar)});
    timer.fireIn(refreshDelay);
    // A failure here makes create dispose of the object and return null.
    return ownToolbar.attachTo(window);
}

Status CommandToolbar::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(KindOf(ProgramEvent::UpdateToolbar))) {
        timer.fireIn(refreshDelay);
        return EventNotHandled;  // the window may want to know, too
    }
    if (event.is(Events::ToolbarCreateItem)) {
        const ToolbarItem item = createItem(event.valueOr(Params::Identifier, {}));
        if (!item) return EventNotHandled;
        event.set(Params::ToolbarItem, item);
        timer.fireIn(refreshDelay);  // it may have to be grey
        return NoError;
    }
    // What is left are the two requests for identifiers, which are answered by filling the list
    // that the event points to.
    auto* identifiers = event.valueOr(Params::Identifiers, nullptr);
    if (!identifiers) return EventNotHandled;
    if (event.is(Events::ToolbarGetDefaultIdentifiers))
        getDefaultIdentifiers(*identifiers);
    else
        allow(*identifiers, rows);
    return NoError;
}

const ToolbarRow* CommandToolbar::find(const std::string& identifier) const {
    const auto row = std::ranges::find(rows, identifier, &ToolbarRow::identifier);
    return row == rows.end() ? nullptr : &*row;
}

// None for those that the layer makes itself, and for what an older version may have had.
ToolbarItem CommandToolbar::createItem(const std::string& identifier) const {
    const ToolbarRow* row = find(identifier);
    if (!row) return {};
    const ToolbarItem item = ToolbarItem::create(identifier);
    std::wstring text;
    Zuv::GetResourceString(std::uint32_t(row->number), text);
    // "Open|Opens a trip" has its bar at 4, so the label is "Open" and the help starts at 5.
    // Without a bar both positions are held to the text's length, as substr throws beyond it: the
    // label is the whole text and the help is empty.
    const std::size_t bar = std::min(text.find(L'|'), text.size());
    item.setLabel(text.substr(0, bar));
    item.setHelp(text.substr(std::min(bar + 1, text.size())));
    item.setCommand(row->command);
    Icon icon = Icon::numbered(row->number);
    // The stock icon counts only when there is none with the row's number.
    if (!icon && row->stockIcon) icon = Icon::stock(row->stockIcon);
    item.setIcon(icon);
    return item;
}

void CommandToolbar::refreshStatus() const {
    for (const ToolbarItem& item : ownToolbar.items()) {
        const ToolbarRow* row = find(item.identifier());
        // Separators, spaces and the like have no row and so no command to ask about.
        if (!row) continue;
        Event event(Events::CommandUpdateStatus);
        event.set(Params::Command, {.id = row->command}).set(Params::MenuContext, 0);
        send(event.set(Params::ToolbarItem, item), window);
    }
}
