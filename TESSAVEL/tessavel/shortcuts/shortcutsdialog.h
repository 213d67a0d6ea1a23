#pragma once

#include "tessavel/shortcuts/shortcutlist.h"
#include "toolkit/checkcontrol.h"
#include "toolkit/modaldialog.h"
#include "toolkit/textcontrol.h"

// The user gives the commands of the menu bar other keys. Each change acts at once; Cancel takes all of them
// back. A key that another command has must be settled before the user goes on: a sheet asks.
class DlgShortcuts final : public ModalDialog {
public:
    static constexpr int controlIds[] = {1, 100, 102, 103, 104, 105, 106, 2, 3};

    DlgShortcuts();
    bool run();

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    bool accept() override;
    void selectionChanged();
    void answered(bool takesKey);

    void showSelection();
    void keyChanged();
    void applyEdit(char32_t character);
    bool raiseConflict();
    void resolveConflict();

    CShortcutListBox& list;
    AnyControl editor, conflictIcon;
    TextControl key, conflictText;
    CheckControl control, option, shift, command;

    bool refused = false;  // the key field is empty because the sign in it can't be a key

    // The last command that was changed, with the key it had.
    struct Edit {
        int row;
        Platform::MenuShortcut before;
    };
    std::optional<Edit> edit;

    enum class Sheet { None, BeforeOk, BeforeSelection } sheet = Sheet::None;
    NSSList::Items wanted;  // to be selected after the sheet
};

bool RunShortcutsDialog();  // true when the user agreed
