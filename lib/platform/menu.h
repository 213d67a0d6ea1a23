#pragma once

#include <string>

#include "platform/geometry.h"
#include "platform/object.h"

namespace Platform {

class Image;
class MenuItem;

// A menu: of the menu bar, inside another, or one that pops up. Items are counted from 1. Its first event on
// opening lets handlers fill it: populate, opening, then one update of the status for each item.
class Menu : public Object {
public:
    constexpr Menu() = default;
    constexpr explicit Menu(std::uint64_t id) : Object(id) {}
    constexpr explicit Menu(Object object) : Object(object) {}

    static Menu create(int menuId, const std::wstring& title = {});
    static Menu bar();  // holds the menus of the menu bar as submenus of its items
    static Menu withId(int menuId);
    static Status setBar(Menu menu);

    int menuId() const;
    std::wstring title() const;
    Status setTitle(const std::wstring& title) const;
    Status setSmallType(bool small) const;  // size 11

    // The control that the menu belongs to: its handlers hear of the menu's events and commands first.
    Status setOwner(Object control) const;

    int itemCount() const;
    MenuItem item(int index) const;
    // The first item with the command, submenus included; no item when there is none.
    MenuItem findCommand(Code command) const;
    MenuItem append(const std::wstring& text, Code command = 0) const;
    MenuItem insert(int before, const std::wstring& text, Code command = 0) const;
    Status appendSeparator() const;
    Status insertSeparator(int before) const;
    Status removeItem(int index) const;
    Status removeItems(int first, int count) const;

    // Pops the menu up there and waits. Its item's command is sent before this returns; the result is the
    // item's index, or 0 when none was chosen.
    int popUp(Point where) const;
    // The same, with the chosen item over the point, as pop-up buttons do.
    int popUpOver(Point where, int item) const;
};

// Bits of an item's shortcut: the Command key belongs to it unless NoCommand is set.
namespace MenuKey {
inline constexpr std::uint8_t Shift = 1, Option = 2, Control = 4, NoCommand = 8;
}

// The key of a menu's item.
struct MenuShortcut {
    char32_t character = 0;  // none
    std::uint8_t modifiers = 0;

    std::wstring text() const;  // as it stands beside the item, "Ctrl+Shift+S"
    // Whether that key press is the shortcut. Signs that need Shift on the user's keyboard don't ask for it
    // besides. The key's code tells that ! is also Shift+1.
    bool matches(char32_t pressed, std::uint32_t held, std::uint32_t keyCode = 0) const;

    bool clashesWith(const MenuShortcut& other) const;  // one key press would be both

    friend bool operator==(const MenuShortcut&, const MenuShortcut&) = default;
};

// An item by its present place in its menu: good until the menu's items change.
class MenuItem {
public:
    MenuItem() = default;  // none
    MenuItem(Menu menu, int index) : ownMenu(menu), place(index) {}

    explicit operator bool() const;
    Menu menu() const { return ownMenu; }
    int index() const { return place; }

    Code command() const;
    Status setCommand(Code command) const;
    std::wstring text() const;
    Status setText(const std::wstring& text) const;
    Status setIcon(const Image& icon) const;
    bool isEnabled() const;
    Status setEnabled(bool enabled) const;
    bool isChecked() const;
    Status setChecked(bool checked) const;
    bool isHidden() const;
    Status setHidden(bool hidden) const;
    bool isSeparator() const;
    Menu submenu() const;
    Status setSubmenu(Menu menu) const;

    char32_t keyCharacter() const;  // 0: no shortcut
    std::uint8_t keyModifiers() const;
    Status setKey(char32_t character, std::uint8_t modifiers) const;
    std::wstring keyText() const;  // see MenuShortcut::text
    bool hasVirtualKey() const;    // a key without a sign, such as F5 or an arrow

private:
    Menu ownMenu;
    int place = 0;
};

}  // namespace Platform

template <>
struct std::hash<Platform::Menu> : std::hash<Platform::Object> {};
