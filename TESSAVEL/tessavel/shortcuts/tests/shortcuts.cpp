/*
 * Works the shortcuts dialog with simulated clicks and keys while the program runs, then looks at
 * the menu bar, the tools and the stored preferences. A test hands its steps to runDialog, which
 * remembers the dialog's window; control and typeKey look for their controls in that window, so
 * they need it open.
 */
#include <gtest/gtest.h>

#include "platform/control.h"
#include "platform/program.h"
#include "platform/testing/driver.h"
#include "tessavel/shortcuts/shortcutsdialog.h"
#include "tessavel/testing/session.h"
#include "tvlmain/preferences/preferences.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// Modifiers of a key that is pressed without the command key. In the preferences they stand in the
// upper half of the number and the sign in the lower.
constexpr std::uint8_t Plain = MenuKey::NoCommand;

class Shortcuts : public testing::Test, protected ::Testing::Session {
protected:
    Shortcuts() { SetPrefShortcuts({}); }
    ~Shortcuts() override { endSession(); }

    CShortcutListBox& list() { return app.lasting<CShortcutListBox>(); }
    static std::wstring keyOf(Code command) { return Menu::bar().findCommand(command).keyText(); }

    // Opens the dialog, works it and ends it by the key. True when it says that the user agreed.
    bool runDialog(char32_t end, std::function<void()> user) {
        // This has to be queued first, because RunShortcutsDialog returns only after the dialog
        // has ended.
        whenAsked([&] {
            dialog = Window::userFocus();
            user();
            key(end);
            // If the end key left the dialog open, one Escape is for a sheet and the other for the
            // dialog under it.
            if (dialog.isVisible()) key(KeyChar::Escape), key(KeyChar::Escape);
        });
        return RunShortcutsDialog();
    }
    Control control(int id) const { return Control(dialog.findControl({program().signature, id})); }
    void choose(const std::wstring& command) {
        for (int row = 1; row <= list().rowCount(); ++row)
            if (const auto item = list().itemAtRow(row); item && list().commandName(*item) == command) {
                // The row is scrolled into view before its rectangle is taken, since scrolling
                // moves it.
                list().showRow(row);
                settle();
                const Rect at = list().rowRect(row);
                return click(View::convert({at.x + 60, at.y + at.height / 2}, list().listView(), {}));
            }
        ADD_FAILURE() << "no such command";
    }
    void typeKey(wchar_t sign) {
        click(control(KeyId));
        type(std::wstring(1, sign));
    }

    enum { ConflictTextId = 3, KeyId = 102, AltId = 104, ShiftId = 105, CtrlId = 106 };
    Window dialog;
};

TEST_F(Shortcuts, TheUsersKeysWorkAndComeBackAtTheNextStart) {
    runProgram([&] {
        EXPECT_TRUE(runDialog(KeyChar::Return, [&] {
            choose(L"Brush");
            EXPECT_EQ(control(KeyId).text(), L"B");
            typeKey(L'#');  // no sign for a key
            EXPECT_EQ(control(KeyId).text(), L"");
            typeKey(L'j');
            EXPECT_EQ(control(KeyId).text(), L"J");
            choose(L"Page Setup…");
            click(control(AltId));
            choose(L"Show Toolbox");  // F5 has no sign
            click(control(CtrlId));
        }));
        EXPECT_EQ(keyOf("aBru"_code), L"J");
        PreferenceDomain onDisk(program().identifier);
        // The entry's name is the command's code read backwards, so aBru is kept as urBa.
        EXPECT_TRUE((*onDisk.get<PropertyDictionaryRef>(L"Shortcuts"))->find(L"urBa")) << "also when killed";
        EXPECT_EQ(keyOf("sTbx"_code), L"Ctrl+F5");
        // The pen comes first so that a B that still worked would show: it would change the tool
        // to the brush.
        key('p');
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Pen);
        key('b');
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Pen);
        key('j');
        EXPECT_EQ(Toolbox().toolMode, ToolMode::Brush);
    });

    std::vector<Shortcut> stored;
    ASSERT_TRUE(GetPrefShortcuts(stored));
    EXPECT_EQ(std::ranges::count(stored, Shortcut{L"urBa", Plain * 0x10000 + 'J'}), 1);

    endSession();
    CTessavelApp next;
    CShortcutListBox again;
    again.loadCustom();
    EXPECT_EQ(again.shortcutForCommand("aBru"_code), (MenuShortcut{'J', Plain}));
    // Keys that equal the defaults aren't stored, so saving after a reset leaves an empty list.
    again.resetToDefaults();
    again.saveCustom();
    EXPECT_TRUE(GetPrefShortcuts(stored));
    EXPECT_TRUE(stored.empty());
}

TEST_F(Shortcuts, ATakenKeyIsSettledBeforeTheUserGoesOn) {
    runProgram([&] {
        const auto takePensKey = [&] {
            choose(L"Brush");
            typeKey(L'p');
            EXPECT_TRUE(control(ConflictTextId).isVisible());
        };
        // It is left to the other command, and the dialog stays.
        EXPECT_FALSE(runDialog(KeyChar::Escape, [&] {
            takePensKey();
            key(KeyChar::Return);
            // Answer 2 leaves P with the pen, and the brush goes back to the B it had before the
            // edit.
            EXPECT_TRUE(answer(2));
            EXPECT_TRUE(dialog.isVisible());
            EXPECT_EQ(keyOf("aBru"_code), L"B");
        }));
        // Another command is chosen: first comes the question, then that command is selected.
        EXPECT_FALSE(runDialog(KeyChar::Escape, [&] {
            takePensKey();
            // Choosing Fill raises the sheet, and the field still shows the brush's P until the
            // answer. Answer 1 takes P from the pen, and then Fill is selected with its G. The
            // final Escape gives B and P back.
            choose(L"Fill");
            EXPECT_EQ(control(KeyId).text(), L"P");
            EXPECT_TRUE(answer(1));
            EXPECT_EQ(control(KeyId).text(), L"G");
            EXPECT_EQ(keyOf("aPen"_code), L"");
        }));
        EXPECT_EQ(keyOf("aBru"_code), L"B");
        EXPECT_EQ(keyOf("aPen"_code), L"P");

        EXPECT_TRUE(runDialog(KeyChar::Return, [&] {
            takePensKey();
            key(KeyChar::Return);
            EXPECT_TRUE(answer(1));
        }));
        EXPECT_EQ(keyOf("aBru"_code), L"P");
        EXPECT_EQ(keyOf("aPen"_code), L"");
    });
}

}  // namespace
