/*
 * Runs the dialog in which the user gives keys to commands. Changes go straight into the shared
 * list, whose run-start values let a cancelled dialog take them back. The first change to a row
 * opens an edit, and leaving the row or agreeing checks it for a conflict. A sheet then asks who
 * gets the key; its answer comes later as a command event, so sheet and wanted remember what was
 * interrupted. showSelection brings the controls back in line with the list.
 */
#include "tessavel/shortcuts/shortcutsdialog.h"

#include <cwctype>

#include "platform/alert.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/alerts.h"
#include "toolkit/cursors.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/characters.h"
#include "zuvcore/messages.h"

using namespace Platform;

namespace {

enum {
    ListId = 1,
    ConflictIconId,
    ConflictTextId,
    EditorId = 100,
    KeyId = 102,
    MetaId,
    AltId,
    ShiftId,
    CtrlId
};
enum : std::uint32_t { IsTaken = 15008, TakeKey, KeepKey };

bool canBeKey(wchar_t sign) {
    const auto character = char32_t(sign);
    // The preferences keep 16 bits for the character, so nothing above 0xFFFF may become a key.
    return character <= 0xFFFF &&
           (Zuv::IsLetter(character) || Zuv::IsNumber(character) ||
            std::wstring_view(L"[]{};:'\"/?.,<>`~!@$%^&*()=_").find(sign) != std::wstring_view::npos);
}

std::wstring keyName(const MenuShortcut& shortcut) {
    // NoCommand, because modifiers of 0 stand for the Command key, which is not part of the key's
    // name.
    return MenuShortcut{shortcut.character, MenuKey::NoCommand}.text();
}

std::wstring conflictMessage(const CShortcutListBox& list, int with) {
    return Zuv::FormatWideString(Zuv::MessageText(IsTaken), list.shortcutOf(with).text(),
                                 list.commandName(with));
}

}  // namespace

bool RunShortcutsDialog() { return TheApp().lasting<DlgShortcuts>().run(); }

DlgShortcuts::DlgShortcuts()
    : ModalDialog("preferences", "Shortcuts"), list(TheApp().lasting<CShortcutListBox>()) {
    const EventKind listUpdate[] = {KindOf(ProgramEvent::ListUpdate)};
    addEventTypes(listUpdate);
    list.attach(window, ListId);
    editor.attach(window, EditorId);
    key.attach(window, KeyId);
    key.setSingleCharacter();
    key.whenChanged([this](int) { keyChanged(); });
    // Go by the members, not by the names of the ids: MetaId is the box for Control, CtrlId the
    // one for Command.
    const std::pair<CheckControl*, int> boxes[] = {
        {&control, MetaId}, {&option, AltId}, {&shift, ShiftId}, {&command, CtrlId}};
    for (const auto& [box, id] : boxes) {
        box->attach(window, id);
        box->whenChanged([this](int) {
            if (const auto row = list.selectedShortcut()) applyEdit(list.shortcutOf(*row).character);
        });
    }
    conflictIcon.attach(window, ConflictIconId);
    conflictText.attach(window, ConflictTextId);
}

bool DlgShortcuts::run() {
    sheet = Sheet::None;
    edit.reset();
    // Makes the present shortcuts the ones to go back to; otherwise cancelling could also take
    // back keys that loadCustom set.
    list.commitRun();
    showSelection();
    const bool agreed = ModalDialog::run();
    if (agreed) {
        TheApp().refreshShortcuts();
        list.saveCustom();
        KeepPreferences();
    } else {
        list.revertRun();
    }
    LoadCursorTable(CursorId());
    return agreed;
}

// ---- The selected command

void DlgShortcuts::showSelection() {
    refused = false;
    const auto row = list.selectedShortcut();
    const MenuShortcut shortcut = row ? list.shortcutOf(*row) : MenuShortcut();
    const auto has = [&](std::uint8_t modifier) {
        return shortcut.character && shortcut.modifiers & modifier;
    };
    EnableView(editor.control(), row.has_value());
    key.setText(keyName(shortcut));
    control.setChecked(has(MenuKey::Control));
    option.setChecked(has(MenuKey::Option));
    shift.setChecked(has(MenuKey::Shift));
    // Command is stored the other way round: on when NoCommand is missing, but off for a row
    // without a key.
    command.setChecked(shortcut.character && !has(MenuKey::NoCommand));

    const auto conflict = row ? list.findConflict(*row) : std::nullopt;
    if (conflict) conflictText.setText(conflictMessage(list, *conflict));
    conflictText.setVisible(conflict.has_value());
    conflictIcon.setVisible(conflict.has_value());
}

void DlgShortcuts::keyChanged() {
    const auto row = list.selectedShortcut();
    const std::wstring typed = key.getText();
    if (!row || typed == keyName(list.shortcutOf(*row))) return;
    // After a refused sign the empty field is no wish to remove the key: with K set, typing a
    // hyphen and then leaving the field shows K again.
    if (std::exchange(refused, false) && typed.empty()) return showSelection();  // the field is left
    if (typed.empty()) return applyEdit(0);
    const auto sign = wchar_t(std::towupper(wint_t(typed[0])));
    if (canBeKey(sign)) return applyEdit(char32_t(sign));
    key.setText({});
    refused = true;
}

void DlgShortcuts::applyEdit(char32_t character) {
    const auto row = list.selectedShortcut();
    if (!row) return;
    MenuShortcut shortcut;
    if (character)
        shortcut = {
            character,
            std::uint8_t((control.isOn() ? MenuKey::Control : 0) | (option.isOn() ? MenuKey::Option : 0) |
                         (shift.isOn() ? MenuKey::Shift : 0) | (command.isOn() ? 0 : MenuKey::NoCommand))};
    const MenuShortcut before = list.shortcutOf(*row);
    if (shortcut != before) {
        // An edit keeps the shortcut from before its first change: after K to L to M, a user who
        // gives way in the conflict gets K back.
        if (!edit || edit->row != *row) edit = {*row, before};
        list.setShortcut(*row, shortcut);
    }
    showSelection();
}

// ---- Keys that two commands have

// Whether the sheet shows now: the user has given the selected command a key that is taken.
bool DlgShortcuts::raiseConflict() {
    const auto row = list.selectedShortcut();
    // Only a row with an open edit is asked about; other conflicts are just shown in the dialog.
    const auto conflict = row && edit && edit->row == *row ? list.findConflict(*row) : std::nullopt;
    return conflict &&
           ShowAlertSheet(conflictMessage(list, *conflict), {}, AlertKind::CautionWithCancel,
                          {Zuv::MessageText(TakeKey), Zuv::MessageText(KeepKey), {}}, window) == NoError;
}

void DlgShortcuts::resolveConflict() {
    while (const auto conflict = list.findConflict(edit->row)) list.setShortcut(*conflict, {});
}

void DlgShortcuts::selectionChanged() {
    const NSSList::Items selected = list.getSelectedItems();
    if (edit && selected != NSSList::Items{edit->row}) {
        // The selection has already moved, so the edited row is selected again first:
        // raiseConflict looks at the selected row, and the sheet is about that one.
        list.selectItem(edit->row, true);
        if (sheet != Sheet::None) return;
        if (raiseConflict()) {
            sheet = Sheet::BeforeSelection;
            wanted = selected;
            return;
        }
        // Without an edit, an update that the next line causes goes straight to showSelection.
        edit.reset();
        list.selectItems(selected);
    }
    showSelection();
}

void DlgShortcuts::answered(bool takesKey) {
    // Cleared before the selection changes, as selectionChanged holds the edited row while a sheet
    // is up. Only a sheet that interrupted a move has a selection to go on to; a user who gives
    // way stays on the row.
    const Sheet asked = std::exchange(sheet, Sheet::None);
    if (takesKey)
        resolveConflict();
    else
        list.setShortcut(edit->row, edit->before);
    edit.reset();
    if (takesKey && asked == Sheet::BeforeSelection) list.selectItems(wanted);
    showSelection();
}

// ---- Events

bool DlgShortcuts::accept() {
    if (!raiseConflict()) return true;
    sheet = Sheet::BeforeOk;
    return false;
}

Status DlgShortcuts::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(KindOf(ProgramEvent::ListUpdate))) {
        selectionChanged();
        return NoError;
    }
    const Code chosen = event.is(Events::CommandProcess) ? event.valueOr(Params::Command, {}).id : 0;
    if (chosen == "kbDf"_code) {
        list.resetToDefaults();
        edit.reset();
        showSelection();
        return NoError;
    }
    if (sheet != Sheet::None && (chosen == AlertCommand::Default || chosen == AlertCommand::Cancel)) {
        // Worked out before answered clears sheet. Taking the key at OK lets the same event go on
        // to ModalDialog; by then edit is empty, so raiseConflict has nothing more to ask.
        const bool takesKey = chosen == AlertCommand::Default, closes = takesKey && sheet == Sheet::BeforeOk;
        answered(takesKey);
        if (!closes) return NoError;
    }
    return ModalDialog::handleEvent(call, event);
}
