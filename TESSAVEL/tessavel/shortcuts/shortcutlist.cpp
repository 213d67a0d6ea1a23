/*
 * Holds rows for the commands of the menu bar and carries shortcuts between these rows, the menu
 * items and the preferences. The constructor takes the keys it finds in the menu bar as the
 * standard ones, so it must run before anything puts custom keys there. Changes to a row go
 * through setShortcut, which keeps row, menu item and run-start value in step. Rows keep their
 * places once built, since rowOfCommand and the dialog refer to them by index.
 */
#include "tessavel/shortcuts/shortcutlist.h"

#include <algorithm>
#include <cwctype>
#include <numeric>

#include "tessavel/tessavelapp.h"
#include "tvlmain/preferences/preferences.h"

using namespace Platform;

namespace {

constexpr int RecentFilesMenu = 1;  // its number in the interface file

CShortcutListBox& shortcuts() { return TheApp().lasting<CShortcutListBox>(); }

// The preferences name a command by its bytes, the lowest first.
std::wstring storedName(Code command) {
    std::wstring name;
    // Command 0x61626364 gives the name dcba, since 0x64 is d.
    for (int byte = 0; byte < 4; ++byte) name += wchar_t(command >> 8 * byte & 0xFF);
    return name;
}

// Undoes storedName. A fifth character would be shifted by 32 bits, so loadCustom lets only names
// of four through.
Code commandOf(const std::wstring& name) {
    Code command = 0;
    for (std::size_t byte = 0; byte < name.size(); ++byte) command |= Code(name[byte] & 0xFF) << 8 * byte;
    return command;
}

MenuShortcut shortcutOf(const MenuItem& item) {
    // Upper case, as the dialog makes what is typed, so that equal keys compare equal. An item
    // without a key loses its modifiers too, which makes all empty shortcuts the same.
    const auto character = char32_t(std::towupper(std::wint_t(item.keyCharacter())));
    return character ? MenuShortcut{character, item.keyModifiers()} : MenuShortcut();
}

}  // namespace

void LoadCustomShortcuts() { shortcuts().loadCustom(); }
void SaveCustomShortcuts() { shortcuts().saveCustom(); }
void ApplyCustomShortcuts(Menu menu) { shortcuts().applyToMenu(menu); }

bool IsCommandKey(char32_t character, std::uint32_t modifiers, std::uint32_t keyCode) {
    return shortcuts().isTaken(character, modifiers, keyCode);
}

bool LookupCommandShortcut(Code command, MenuShortcut& shortcut) {
    // An unknown command leaves the caller's shortcut untouched. True means only that the command
    // has a row; its shortcut may still be empty.
    const auto found = shortcuts().shortcutForCommand(command);
    if (found) shortcut = *found;
    return found.has_value();
}

void FormatShortcut(std::wstring& text, const MenuShortcut& shortcut, bool indent) {
    if (!shortcut.character) return;
    if (indent) text += L"    ";
    text += shortcut.text();
}

CShortcutListBox::CShortcutListBox() : NSSList(true) {
    setMultipleSelection(false);
    addMenu(Menu::bar(), 0);
    // Indexed only when all rows stand. A command that occurs twice leads to its last row.
    for (std::size_t row = 0; row < rows.size(); ++row)
        if (rows[row].item) rowOfCommand[rows[row].item.command()] = int(row);
}

void CShortcutListBox::addMenu(Menu menu, int depth) {
    for (int i = 1; i <= menu.itemCount(); ++i) {
        const MenuItem item = menu.item(i);
        const Menu inner = item.submenu();
        const Code command = item.command();
        if (item.isSeparator() || inner.menuId() == RecentFilesMenu || command == "vPar"_code ||
            command == "gUrl"_code)
            continue;
        const std::wstring text = item.text().empty() ? inner.title() : item.text();
        if (inner || !command) {
            if (depth == 0 && !rows.empty()) rows.emplace_back();
            rows.push_back({.item = {}, .text = text, .depth = depth});
            addMenu(inner, depth + 1);
        } else if (!text.empty()) {
            // The scope sign is needed: the member shortcutOf, which takes a row, would hide the
            // function above.
            const MenuShortcut shortcut = ::shortcutOf(item);
            rows.push_back({item, text, depth, shortcut, shortcut, {}});
        }
    }
}

// ---- What the list shows

std::wstring CShortcutListBox::rowText(int item) {
    const Row& row = rows[std::size_t(item)];
    std::wstring text = std::wstring(std::size_t(row.depth) * 4, L' ') + row.text;
    FormatShortcut(text, row.shortcut, true);
    return text;
}

bool CShortcutListBox::rowIsEmphasised(int item) { return !rows[std::size_t(item)].item; }

void CShortcutListBox::rebuildRows(Items& items) {
    if (items.size() == rows.size()) return;
    items.resize(rows.size());
    std::iota(items.begin(), items.end(), 0);
}

std::optional<int> CShortcutListBox::selectedShortcut() {
    const Items selected = getSelectedItems();
    if (selected.size() != 1 || !rows[std::size_t(selected.front())].item) return {};
    return selected.front();
}

// ---- Changes

void CShortcutListBox::setShortcut(int index, MenuShortcut shortcut) {
    Row& row = rows[std::size_t(index)];
    if (!shortcut.character) shortcut = {};
    row.item.setKey(shortcut.character, shortcut.modifiers);
    // Only the first change of a run is remembered. From K to L and on to M, before stays K; back
    // at K it is cleared, as nothing is left to revert.
    if (!row.before) row.before = row.shortcut;
    if (row.before == shortcut) row.before.reset();
    row.shortcut = shortcut;
    if (listView()) listView().invalidate();
}

// Two commands that share a key from the start never show both: no conflict.
std::optional<int> CShortcutListBox::findConflict(int index) const {
    const Row& row = rows[std::size_t(index)];
    for (std::size_t i = 0; i < rows.size(); ++i)
        if (int(i) != index && row.shortcut.clashesWith(rows[i].shortcut) &&
            !(hasStandard(row) && hasStandard(rows[i])))
            return int(i);
    return {};
}

void CShortcutListBox::commitRun() {
    for (Row& row : rows) row.before.reset();
    setRowCount(int(rows.size()), false);
}

void CShortcutListBox::revertRun() {
    // setShortcut finds the run-start value set again and clears before, so a second call changes
    // nothing.
    for (std::size_t i = 0; i < rows.size(); ++i)
        if (const auto before = rows[i].before) setShortcut(int(i), *before);
}

void CShortcutListBox::resetToDefaults() {
    // Headings have two empty shortcuts and are passed over, which matters as setShortcut needs an
    // item. The run-start values stay, so a cancelled dialog undoes the reset as well.
    for (std::size_t i = 0; i < rows.size(); ++i)
        if (!hasStandard(rows[i])) setShortcut(int(i), rows[i].standard);
}

// ---- Outside of the dialog

void CShortcutListBox::loadCustom() {
    std::vector<Shortcut> stored;
    if (!GetPrefShortcuts(stored)) return;
    for (const auto& [name, code] : stored) {
        const auto found = name.size() == 4 ? rowOfCommand.find(commandOf(name)) : rowOfCommand.end();
        if (found == rowOfCommand.end()) continue;
        // The low 16 bits are the character, the next four the modifiers: 0x2004B is K with
        // modifiers 2. A code of 0 takes the key away.
        const auto bits = std::uint32_t(code);
        setShortcut(found->second, {bits & 0xFFFF, std::uint8_t(bits >> 16 & 0xF)});
    }
}

void CShortcutListBox::saveCustom() const {
    std::vector<Shortcut> changed;
    // A command whose key was removed is stored too, with code 0; left out, it would keep its
    // standard key when the preferences are next loaded.
    for (const Row& row : rows)
        if (row.item && !hasStandard(row))
            changed.push_back({storedName(row.item.command()),
                               std::int32_t(row.shortcut.modifiers * 0x10000 + row.shortcut.character)});
    SetPrefShortcuts(changed);
}

void CShortcutListBox::applyToMenu(Menu menu) const {
    for (int i = 1; i <= menu.itemCount(); ++i) {
        const MenuItem item = menu.item(i);
        // Items whose command has no row keep the key they have.
        if (const Menu inner = item.submenu())
            applyToMenu(inner);
        else if (const auto shortcut = shortcutForCommand(item.command()))
            item.setKey(shortcut->character, shortcut->modifiers);
    }
}

bool CShortcutListBox::isTaken(char32_t character, std::uint32_t modifiers, std::uint32_t keyCode) const {
    return std::ranges::any_of(rows, [&](const Row& row) {
        return row.item && row.shortcut.matches(character, modifiers, keyCode);
    });
}

std::optional<MenuShortcut> CShortcutListBox::shortcutForCommand(Code command) const {
    const auto found = rowOfCommand.find(command);
    if (found == rowOfCommand.end()) return {};
    return shortcutOf(found->second);
}
