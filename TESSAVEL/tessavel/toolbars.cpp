#include "tessavel/toolbars.h"

#include <algorithm>
#include <iterator>

#include "platform/program.h"
#include "zuvcore/messages.h"

using namespace Platform;

namespace {

constexpr double refreshDelay = 0.1;  // several changes at once are one refresh
constexpr const char* browserClass = "tessavel.toolbar.browser";

struct Row {
    std::string_view identifier;
    Code command;
    int number;  // of its text and its icon
};

constexpr Row rows[] = {
    {"tessavel.browser.goto.url", "gUrl"_code, 824},
    {"tessavel.browser.category.previous", "caBk"_code, 831},
    {"tessavel.browser.category.next", "caNx"_code, 832},
    {"tessavel.browser.category.new", "caNe"_code, 825},
    {"tessavel.browser.category.delete", "caDe"_code, 826},
    {"tessavel.browser.style.apply", "sApp"_code, 827},
    {"tessavel.browser.style.new", "sAdd"_code, 828},
    {"tessavel.browser.style.delete", "sDel"_code, 829},
    {"tessavel.browser.selection.properties", "lcsP"_code, 830},
    {"tessavel.browser.bitmaps.update", "sThu"_code, 837},
};

const Row* findRow(const std::string& identifier) {
    const auto* row = std::ranges::find(rows, identifier, &Row::identifier);
    return row == std::end(rows) ? nullptr : row;
}

// None for those that the layer makes itself, and for what an older version may have had.
ToolbarItem createItem(const std::string& identifier) {
    const Row* row = findRow(identifier);
    if (!row) return {};
    const ToolbarItem item = ToolbarItem::create(identifier);
    std::wstring label;
    Zuv::GetResourceString(std::uint32_t(row->number), label);
    item.setLabel(label);
    item.setCommand(row->command);
    Icon icon = Icon::numbered(row->number);
    if (!icon) icon = Icon::stock(row->command == "caBk"_code ? "baro"_code : "faro"_code);
    item.setIcon(icon);
    return item;
}

}  // namespace

TessavelToolbar::TessavelToolbar(Object made, const std::string& identifier)
    : ZuvHIObject(made), ownToolbar(Toolbar::create(identifier)), timer([this] { refreshStatus(); }) {
    const EventKind kinds[] = {Events::ToolbarGetDefaultIdentifiers, Events::ToolbarGetAllowedIdentifiers,
                               Events::ToolbarCreateItem};
    addEventTypes(kinds);
    ownToolbar.setDelegate(made);
}

TessavelToolbar::~TessavelToolbar() { ownToolbar.dispose(); }

Status TessavelToolbar::attachTo(Window itsWindow) {
    window = itsWindow;
    installSecondHandler(window, {KindOf(ProgramEvent::UpdateToolbar)});
    timer.fireIn(refreshDelay);
    return ownToolbar.attachTo(window);
}

Status TessavelToolbar::handleEvent(HandlerCall&, const Event& event) {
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
    auto* identifiers = event.valueOr(Params::Identifiers, nullptr);
    if (!identifiers) return EventNotHandled;
    if (event.is(Events::ToolbarGetDefaultIdentifiers))
        getDefaultIdentifiers(*identifiers);
    else
        getAllowedIdentifiers(*identifiers);
    return NoError;
}

void TessavelToolbar::refreshStatus() const {
    for (const ToolbarItem& item : ownToolbar.items()) {
        const Row* row = findRow(item.identifier());
        if (!row) continue;
        Event event(Events::CommandUpdateStatus);
        event.set(Params::Command, {.id = row->command}).set(Params::MenuContext, 0);
        send(event.set(Params::ToolbarItem, item), window);
    }
}

TessavelBrowserToolbar::TessavelBrowserToolbar(Object made) : TessavelToolbar(made, browserClass) {}

TessavelBrowserToolbar* TessavelBrowserToolbar::create(Window window) {
    registerSubclass<TessavelBrowserToolbar>(browserClass, {});
    Object made;
    if (createObject(browserClass, made)) return nullptr;
    auto* toolbar = of<TessavelBrowserToolbar>(made, browserClass);
    if (!toolbar->attachTo(window)) return toolbar;
    made.dispose();
    return nullptr;
}

void TessavelBrowserToolbar::getDefaultIdentifiers(std::vector<std::string>& identifiers) const {
    using namespace ToolbarItems;
    const auto add = [&](int from, int to) {
        for (int i = from; i <= to; i++) identifiers.emplace_back(rows[i].identifier);
    };
    add(0, 0);
    identifiers.emplace_back(Separator);
    add(1, 2);
    identifiers.emplace_back(Separator);
    add(3, 4);
    identifiers.emplace_back(Separator);
    add(5, 8);
    for (const char* item : {FlexibleSpace, Customize}) identifiers.emplace_back(item);
}

void TessavelBrowserToolbar::getAllowedIdentifiers(std::vector<std::string>& identifiers) const {
    using namespace ToolbarItems;
    for (const char* item : {Separator, Space, FlexibleSpace, Customize}) identifiers.emplace_back(item);
    for (const Row& row : rows) identifiers.emplace_back(row.identifier);
}
