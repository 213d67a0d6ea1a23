/*
 * Carries out what callers ask of menus and their items. Menu and MenuItem hold only numbers and
 * places, so each call looks up the body, and the entry in it, anew. When that fails, questions
 * get an empty value and most changes a status that says what was missing. Changes to entries go
 * through one helper or straight to the body, which is then told that it changed.
 */
#include "platform/menu.h"

#include "platform/input.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/menu.h"
#include "platform/internal/window.h"

namespace Platform {

using Internal::MenuBody;
using Internal::MenuEntry;

namespace {

// Every menu there is, for looking up by number.
auto& menus() {
    // Never freed, so it can still be used while static objects are destroyed at exit.
    static auto& all = *new std::vector<Menu>;
    return all;
}

// Null on any other thread as well as for a menu that is gone, so callers treat both alike.
MenuBody* bodyOf(Menu menu) { return Internal::onMainThread() ? Internal::find<MenuBody>(menu) : nullptr; }

// The pointer is good only until the entries change, since they lie in a vector: use it at once
// and don't keep it.
MenuEntry* entryOf(const MenuItem& item) {
    MenuBody* body = bodyOf(item.menu());
    return body ? body->entry(item.index()) : nullptr;
}

// Changes an entry and what is shown of it.
template <class Function>
Status change(const MenuItem& item, Function&& function) {
    MenuEntry* entry = entryOf(item);
    // With the menu still there, the place must be wrong. On another thread exists() is false, and
    // the answer is InvalidMenu.
    if (!entry) return item.menu().exists() ? MenuItemNotFound : InvalidMenu;
    function(*entry);
    // Comes after the function, so that the body sees the entry's new state.
    bodyOf(item.menu())->changed();
    return NoError;
}

MenuItem insertEntry(Menu menu, int before, MenuEntry entry) {
    MenuBody* body = bodyOf(menu);
    if (!body) return {};
    // Places out of range are moved to the nearest end: in a menu of 3 items, 0 becomes 1, and 9
    // becomes 4, behind the last.
    const int place = std::clamp(before, 1, int(body->entries.size()) + 1);
    body->entries.insert(body->entries.begin() + place - 1, std::move(entry));
    body->changed();
    return {menu, place};
}

// Callers give points relative to the workspace area, while the menu body is handed points of the
// whole screen.
QPoint globalPoint(Point where) {
    return Internal::workspaceArea().mapToGlobal(QPointF(where.x, where.y)).toPoint();
}

}  // namespace

Menu Menu::create(int menuId, const std::wstring& title) {
    if (!Internal::onMainThread()) return {};
    // The list is tidied only here. Until the next menu is made it may hold some that are gone,
    // which withId passes over because they have no body.
    std::erase_if(menus(), [](Menu menu) { return !menu.exists(); });
    menus().push_back((new MenuBody(menuId, title))->reference());
    return menus().back();
}

Menu Menu::bar() {
    const MenuBody* body = Internal::onMainThread() ? Internal::menuBarBody() : nullptr;
    return body ? body->reference() : Menu();
}

// Ids aren't checked for being unique. When several menus share one, the menu created first is
// found.
Menu Menu::withId(int menuId) {
    for (const Menu menu : menus())
        if (const MenuBody* body = bodyOf(menu); body && body->menuId == menuId) return menu;
    return {};
}

Status Menu::setBar(Menu menu) {
    MenuBody* body = bodyOf(menu);
    if (!body) return InvalidMenu;
    Internal::setMenuBar(*body);
    return NoError;
}

int Menu::menuId() const {
    const MenuBody* body = bodyOf(*this);
    return body ? body->menuId : 0;
}

std::wstring Menu::title() const {
    const MenuBody* body = bodyOf(*this);
    return body ? body->title : std::wstring();
}

Status Menu::setTitle(const std::wstring& title) const {
    MenuBody* body = bodyOf(*this);
    if (!body) return InvalidMenu;
    body->title = title;
    body->changed();
    return NoError;
}

Status Menu::setSmallType(bool small) const {
    MenuBody* body = bodyOf(*this);
    if (!body) return InvalidMenu;
    body->small = small;
    return NoError;
}

Status Menu::setOwner(Object control) const {
    MenuBody* body = bodyOf(*this);
    if (!body) return InvalidMenu;
    // Only the number is kept, so the menu holds no pointer to a control that may go before it.
    body->owner = control.id();
    return NoError;
}

int Menu::itemCount() const {
    const MenuBody* body = bodyOf(*this);
    return body ? int(body->entries.size()) : 0;
}

MenuItem Menu::item(int index) const {
    MenuBody* body = bodyOf(*this);
    return body && body->entry(index) ? MenuItem(*this, index) : MenuItem();
}

// Searches in depth: an item's own command is compared first, then its submenu is searched, then
// the next item follows. Each submenu that is reached is populated in turn by the inner call.
MenuItem Menu::findCommand(Code command) const {
    // Before counting, so that items which handlers add only on demand are found too.
    if (MenuBody* body = bodyOf(*this)) body->populate(CommandSearch);
    for (int i = 1; i <= itemCount(); i++) {
        const MenuItem here = item(i);
        // A separator's command can be 0 like that of an item without one; a search for 0 must not
        // end at it.
        if (here.command() == command && !here.isSeparator()) return here;
        if (const Menu inner = here.submenu())
            if (const MenuItem found = inner.findCommand(command)) return found;
    }
    return {};
}

// For a menu that is gone the count is 0, and the insertion then returns no item.
MenuItem Menu::append(const std::wstring& text, Code command) const {
    return insert(itemCount() + 1, text, command);
}

MenuItem Menu::insert(int before, const std::wstring& text, Code command) const {
    MenuEntry entry;
    entry.text = text;
    entry.command = command;
    return insertEntry(*this, before, std::move(entry));
}

Status Menu::appendSeparator() const { return insertSeparator(itemCount() + 1); }

Status Menu::insertSeparator(int before) const {
    MenuEntry entry;
    entry.separator = true;
    // The new item converts to false when there was no menu to put it in.
    return insertEntry(*this, before, std::move(entry)) ? NoError : InvalidMenu;
}

Status Menu::removeItem(int index) const { return removeItems(index, 1); }

Status Menu::removeItems(int first, int count) const {
    MenuBody* body = bodyOf(*this);
    if (!body) return InvalidMenu;
    // In a menu of 5 items, first 4 with count 2 ends at 5 and is fine; count 3 would end at 6 and
    // removes nothing at all. A count of 0 is allowed, even with first at 6.
    if (count < 0 || first < 1 || first + count - 1 > itemCount()) return MenuItemNotFound;
    const auto from = body->entries.begin() + first - 1;
    // Copied, so that the entries are out of the menu before any submenu is disposed of. Code that
    // runs during the disposal then finds the menu already without them.
    const std::vector<MenuEntry> removed(from, from + count);
    body->entries.erase(from, from + count);
    // Submenus go with their items. For a number that belongs to no object, dispose changes
    // nothing.
    for (const MenuEntry& entry : removed) Menu(entry.submenu).dispose();
    // Asked by number, because disposing of the submenus may have ended this menu too, and body
    // would then point to nothing.
    if (exists()) body->changed();
    return NoError;
}

int Menu::popUp(Point where) const {
    MenuBody* body = bodyOf(*this);
    // Item 0 means that none is to lie over the point, as items count from 1.
    return body ? body->popUp(globalPoint(where), 0) : 0;
}

int Menu::popUpOver(Point where, int item) const {
    MenuBody* body = bodyOf(*this);
    return body ? body->popUp(globalPoint(where), item) : 0;
}

MenuItem::operator bool() const { return entryOf(*this) != nullptr; }

// 0 stands for an item without a command as well as for a missing item; test the item itself to
// tell them apart.
Code MenuItem::command() const {
    const MenuEntry* entry = entryOf(*this);
    return entry ? entry->command : 0;
}

Status MenuItem::setCommand(Code command) const {
    return change(*this, [=](MenuEntry& entry) { entry.command = command; });
}

std::wstring MenuItem::text() const {
    const MenuEntry* entry = entryOf(*this);
    return entry ? entry->text : std::wstring();
}

Status MenuItem::setText(const std::wstring& text) const {
    return change(*this, [&](MenuEntry& entry) { entry.text = text; });
}

Status MenuItem::setIcon(const Image& icon) const {
    return change(*this, [&](MenuEntry& entry) { entry.icon = icon; });
}

bool MenuItem::isEnabled() const {
    const MenuEntry* entry = entryOf(*this);
    return entry && entry->enabled;
}

Status MenuItem::setEnabled(bool enabled) const {
    return change(*this, [=](MenuEntry& entry) { entry.enabled = enabled; });
}

bool MenuItem::isChecked() const {
    const MenuEntry* entry = entryOf(*this);
    return entry && entry->checked;
}

Status MenuItem::setChecked(bool checked) const {
    return change(*this, [=](MenuEntry& entry) { entry.checked = checked; });
}

bool MenuItem::isHidden() const {
    const MenuEntry* entry = entryOf(*this);
    return entry && entry->hidden;
}

Status MenuItem::setHidden(bool hidden) const {
    return change(*this, [=](MenuEntry& entry) { entry.hidden = hidden; });
}

bool MenuItem::isSeparator() const {
    const MenuEntry* entry = entryOf(*this);
    return entry && entry->separator;
}

// The stored number isn't checked: after the submenu was disposed of on its own, this still
// returns a Menu, whose exists() is false.
Menu MenuItem::submenu() const {
    const MenuEntry* entry = entryOf(*this);
    return entry ? Menu(entry->submenu) : Menu();
}

Status MenuItem::setSubmenu(Menu menu) const {
    // A submenu that was there before is only replaced in the entry, not disposed of here, unlike
    // in removeItems.
    return change(*this, [=](MenuEntry& entry) { entry.submenu = menu.id(); });
}

char32_t MenuItem::keyCharacter() const {
    const MenuEntry* entry = entryOf(*this);
    return entry ? entry->key : 0;
}

std::uint8_t MenuItem::keyModifiers() const {
    const MenuEntry* entry = entryOf(*this);
    return entry ? entry->modifiers : 0;
}

std::wstring MenuItem::keyText() const {
    const MenuEntry* entry = entryOf(*this);
    return entry ? MenuShortcut{entry->key, entry->modifiers}.text() : std::wstring();
}

Status MenuItem::setKey(char32_t character, std::uint8_t modifiers) const {
    // Both parts are set in one change, so the body never hears of a new character with old
    // modifiers.
    return change(*this, [=](MenuEntry& entry) {
        entry.key = character;
        entry.modifiers = modifiers;
    });
}

bool MenuItem::hasVirtualKey() const {
    const char32_t character = keyCharacter();
    // No shortcut is 0, which would count as below Space, so it is ruled out first.
    return character &&
           (character < KeyChar::Space || character == KeyChar::Delete || character >= KeyChar::F1);
}

}  // namespace Platform
