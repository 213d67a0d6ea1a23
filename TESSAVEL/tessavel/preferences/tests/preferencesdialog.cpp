/*
 * Works the preferences dialog by clicks and keys and checks what ends up stored. The tests hand
 * answer the user's actions and the key that ends the dialog, then read back the preferences or
 * the undo limit. They cover cancelling against agreeing, the bounds of the undo memory, and the
 * unit in which the arrow key steps are shown.
 */
#include "tessavel/preferences/preferencesdialog.h"

#include <gtest/gtest.h>

#include "platform/control.h"
#include "platform/program.h"
#include "platform/testing/driver.h"
#include "tessavel/testing/session.h"
#include "tvlmain/document/undobuffer.h"
#include "tvlmain/preferences/preferences.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class Preferences : public testing::Test, protected ::Testing::Session {
protected:
    ~Preferences() override { endSession(); }

    // Opens the dialog, works it and ends it by the key. True when it says that the user agreed.
    bool answer(char32_t end, std::function<void()> user) {
        // Has to be set up beforehand, because RunPreferencesDialog returns only when the dialog
        // has ended.
        whenAsked([&] {
            dialog = Window::first();
            while (dialog && dialog.title() != L"Preferences") dialog = dialog.next();
            ASSERT_TRUE(dialog);
            user();
            key(end);
        });
        return RunPreferencesDialog();
    }
    Control control(int id) const { return Control(dialog.findControl({program().signature, id})); }
    void enter(int id, const std::wstring& text) {
        click(control(id));
        // Selects the old text, so that what is typed replaces it; Tab then leaves the field.
        key('a', CommandKey);
        type(text);
        key(KeyChar::Tab);
    }

    Window dialog;
};

// These must match DlgPreferences::controlIds. Those without a number count on from 11, so
// ShiftStepId is 16.
enum {
    BrushOutlineId = 2,
    ArtistId = 6,
    UndoLimitId = 11,
    DocumentUnitsId,
    UnitId,
    StepId,
    StepUnitId,
    ShiftStepId
};

TEST_F(Preferences, AreStoredOnlyWhenTheUserAgrees) {
    SetPrefBrushOutline(true);
    SetPrefDefaultArtist(L"Ada");
    const auto change = [this] {
        click(control(BrushOutlineId));
        enter(ArtistId, L"Grace");
    };
    // Starts as the opposite of what is expected after Escape, so a getter that wrote nothing
    // would fail the test.
    bool outline = false;
    std::wstring artist;

    EXPECT_FALSE(answer(KeyChar::Escape, change));
    GetPrefBrushOutline(outline);
    GetPrefDefaultArtist(artist);
    EXPECT_TRUE(outline);
    EXPECT_EQ(artist, L"Ada");

    EXPECT_TRUE(answer(KeyChar::Return, change));
    GetPrefBrushOutline(outline);
    GetPrefDefaultArtist(artist);
    EXPECT_FALSE(outline);
    EXPECT_EQ(artist, L"Grace");
    // Read from the preference domain itself, not through the getter.
    EXPECT_EQ(*PreferenceDomain(program().identifier).get<std::wstring>(L"Settings:DefaultArtist"), L"Grace")
        << "also when the program is killed";

    // A newly made dialog has to load what the last one stored.
    answer(KeyChar::Escape, [this] {
        EXPECT_EQ(control(BrushOutlineId).value(), 0);
        EXPECT_EQ(control(ArtistId).text(), L"Grace");
    });
}

TEST_F(Preferences, KeepTheMemoryForUndoInItsRange) {
    std::int32_t stored = 0;
    // Agreeing with the field untouched must not turn the shown limit into a chosen one.
    EXPECT_TRUE(answer(KeyChar::Return, [] {}));
    EXPECT_FALSE(GetPrefUndoBufferKB(stored)) << "nobody has chosen one";
    const std::uint64_t before = GetUndoBufferLimit(), half = 4 * before;  // of the machine's memory
    // Entries are in kilobytes: 2048 gives 2097152 bytes, 2000000000 is cut to half the memory,
    // and -5 is raised to 0.
    const struct {
        const wchar_t* entry;
        std::uint64_t bytes;
    } cases[] = {{L"2048", 2048 * 1024}, {L"2000000000", half}, {L"-5", 0}};
    for (const auto& [entry, bytes] : cases) {
        EXPECT_TRUE(answer(KeyChar::Return, [&, text = entry] { enter(UndoLimitId, text); }));
        EXPECT_NEAR(double(GetUndoBufferLimit()), double(bytes), 4096) << entry;
    }
    SetPrefUndoBufferKB(65536);  // as former versions did unasked
    EXPECT_EQ(GetUndoBufferLimit(), before);
    SetUndoBufferLimit(65536 * 1024);
    EXPECT_NEAR(double(GetUndoBufferLimit()), 65536 * 1024, 4096);
    SetUndoBufferLimit(before);
}

TEST_F(Preferences, ShowTheStepsOfTheArrowKeysInTheChosenUnit) {
    SetPrefDisplayDocUnits(false);
    SetPrefDisplayUnitType(3);
    // The preference is in millimetres, so this step shows as 1 cm.
    SetPrefTweakNormalDistance(10);
    EXPECT_TRUE(answer(KeyChar::Return, [this] {
        EXPECT_EQ(control(StepUnitId).text(), L"cm");
        enter(StepId, L"2.5");
        enter(ShiftStepId, L"30");
        // Picks the documents' own unit, so the label and the number just typed must both change.
        click(
            View::convert({20, 14}, control(DocumentUnitsId), {}));  // without a document that is millimetres
        EXPECT_EQ(control(StepUnitId).text(), L"mm");
        EXPECT_EQ(std::stod(control(StepId).text()), 25);
    }));
    double step = 0, shiftStep = 0;
    GetPrefTweakNormalDistance(step);
    GetPrefTweakShiftDistance(shiftStep);
    // Stored in millimetres whatever unit was shown: 2.5 cm gives 25, and 30 cm gives 300.
    EXPECT_DOUBLE_EQ(step, 25);
    EXPECT_DOUBLE_EQ(shiftStep, 300);
}

}  // namespace
