#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/menu.h"
#include "toolkit/nsslist.h"

// The keys that the user gives to the commands of the menu bar. A change acts on the menus at once; the
// preferences get those that differ from the interface file's when the dialog is done.

void LoadCustomShortcuts();  // once the menu bar stands
void SaveCustomShortcuts();
// Gives the items of a menu that pops up the keys that their commands have in the menu bar.
void ApplyCustomShortcuts(Platform::Menu menu);
bool IsCommandKey(char32_t character, std::uint32_t modifiers, std::uint32_t keyCode);  // of any command
bool LookupCommandShortcut(Platform::Code command, Platform::MenuShortcut& shortcut);

// Adds the shortcut as the menus write it, for a list some way behind what stands there.
void FormatShortcut(std::wstring& text, const Platform::MenuShortcut& shortcut, bool indent);

// The commands of the menu bar with their keys, also those of hidden items, below the names of their menus.
// Made with the menu bar, and shown by the dialog. Its items are indices of rows.
//
// A run is what happens while the dialog shows: what changed in it can be taken back.
class CShortcutListBox final : public NSSList {
public:
    CShortcutListBox();

    std::optional<int> selectedShortcut();  // the row of the command that is selected
    const Platform::MenuShortcut& shortcutOf(int row) const { return rows[std::size_t(row)].shortcut; }
    const std::wstring& commandName(int row) const { return rows[std::size_t(row)].text; }

    void setShortcut(int row, Platform::MenuShortcut shortcut);
    std::optional<int> findConflict(int row) const;  // another row with the same key

    void commitRun();
    void revertRun();
    void resetToDefaults();

    void loadCustom();
    void saveCustom() const;
    void applyToMenu(Platform::Menu menu) const;
    std::optional<Platform::MenuShortcut> shortcutForCommand(Platform::Code command) const;
    bool isTaken(char32_t character, std::uint32_t modifiers, std::uint32_t keyCode) const;

private:
    struct Row {
        Platform::MenuItem item;  // none: the name of a menu, or a space above it
        std::wstring text;
        int depth = 0;
        Platform::MenuShortcut shortcut, standard;
        std::optional<Platform::MenuShortcut> before;  // at the start of the run, where that was another one
    };

    void addMenu(Platform::Menu menu, int depth);
    bool hasStandard(const Row& row) const { return row.shortcut == row.standard; }

    std::wstring rowText(int item) override;
    bool rowIsEmphasised(int item) override;
    void rebuildRows(Items& items) override;

    std::vector<Row> rows;
    std::unordered_map<Platform::Code, int> rowOfCommand;
};
