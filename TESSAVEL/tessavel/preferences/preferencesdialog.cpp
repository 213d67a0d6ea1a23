/*
 * Fills the preferences dialog from the stored values and writes them back when the user agrees.
 * load turns each preference into what its control shows and accept turns it back, so the two must
 * change together. While the dialog is open, its callbacks alter only the controls and the colour
 * kept beside them. accept writes what differs, applies the tool and lock options as it goes, and
 * leaves redrawing and broadcasts until everything is stored.
 */
#include "tessavel/preferences/preferencesdialog.h"

#include <algorithm>

#include "tessavel/documentwindow/lockdisplaystate.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/toolpanels.h"
#include "tvlmain/document/undobuffer.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"

using namespace Platform;

namespace {

// The getter's result is ignored: where it writes nothing, the caller gets the zero or empty value
// set up here.
template <class Value>
Value stored(bool (*get)(Value&)) {
    Value value{};
    get(value);
    return value;
}

// Writes the value when it is another one, and tells whether it is.
template <class Value>
bool store(bool (*get)(Value&), void (*set)(const Value&), const Value& value) {
    // A preference that nobody has set compares by what stored makes of it, so a value equal to
    // that is not written and the preference stays unset.
    if (stored(get) == value) return false;
    set(value);
    return true;
}

// In whole kilobytes, rounded down: a limit of 1500000 bytes shows as 1464. accept compares with
// this same figure, so the 864 bytes lost here don't count as a change by the user.
int shownUndoLimit() { return int(GetUndoBufferLimit() / 1024); }

// Its outline under the mouse is made anew.
void applyAgain(ToolMode mode) {
    if (Toolbox().toolMode != mode) return;
    if (CToolUI* panel = ToolPanel(mode)) panel->apply();
}

void redrawAllDocuments() {
    for (const auto& document : TheApp().documents())
        for (const auto& view : document->views()) view->discardBackingStore();
}

}  // namespace

DlgPreferences::DlgPreferences() : ModalDialog("preferences", "Preferences") {
    AnyControl* const controls[] = {&cutoutCursor, &brushOutline, &lockToggles,   &antiAlias,     &background,
                                    &loadSettings, &artist,       &copyright,     &undoUsedLabel, &undoUsed,
                                    &undoUsedUnit, &undoLimit,    &documentUnits, &unit,          &step,
                                    &stepUnit,     &shiftStep,    &shiftStepUnit};
    // Guards only the count. The order matters as well, since each control gets the id at its own
    // index: lockToggles is third in one list and 18 is third in the other.
    static_assert(std::size(controls) == std::size(controlIds));
    for (std::size_t i = 0; i < std::size(controls); ++i) controls[i]->attach(window, controlIds[i]);
    background.whenChanged([this](int) { pickBackgroundColour(); });
    documentUnits.whenChanged([this](int) { showLengths(); });
    unit.whenChanged([this](int) { showLengths(); });
    load();
}

void DlgPreferences::load() {
    // List items count from 1 and the preference from 0; accept takes the 1 off again.
    cutoutCursor.setValue(stored(GetPrefCutoutCursor) + 1);
    brushOutline.setChecked(stored(GetPrefBrushOutline));
    lockToggles.setValue(stored(GetPrefDisplayLockToggles) ? 2 : 1);
    // Two preferences share one list: 1 is off, 2 is on, 3 is on with the optimise option. accept
    // reads them back as "above 1" and "equal to 3", so item 1 stores both as false.
    antiAlias.setValue(!stored(GetPrefAntiAlias) ? 1 : stored(GetPrefAntiAliasOptimise) ? 3 : 2);
    const RgbPixel around = stored(GetPrefBackgroundColour);
    colour = {around.red, around.green, around.blue};
    background.setColour(colour.red, colour.green, colour.blue);
    loadSettings.setChecked(stored(GetPrefLoadSettings));
    artist.setText(stored(GetPrefDefaultArtist));
    copyright.setText(stored(GetPrefDefaultCopyright));
    undoLimit.setValue(shownUndoLimit());

    const VumoView* front = TheApp().frontDocumentView();
    // Without a front view, or without an undo buffer in its document, the figure stays blank.
    const auto history = front ? front->document().paintingState.undoBuffer() : nullptr;
    undoUsed.setText(history ? std::to_wstring(history->memoryUse() / 1024) : L"");
    undoUsedLabel.setEnabled(front);
    undoUsedUnit.setEnabled(front);

    // Button 1 stands for the documents' own unit, 2 for the one in the list. Both controls must
    // be set before showLengths, which reads them.
    documentUnits.setValue(stored(GetPrefDisplayDocUnits) ? 1 : 2);
    unit.setValue(stored(GetPrefDisplayUnitType));
    step.setValue(stored(GetPrefTweakNormalDistance));
    shiftStep.setValue(stored(GetPrefTweakShiftDistance));
    showLengths();
}

void DlgPreferences::showLengths() {
    const bool documentsOwn = documentUnits.getValue() == 1;
    unit.setEnabled(!documentsOwn);
    const VumoView* front = TheApp().frontDocumentView();
    // With the documents' own unit the front document decides; millimetres serve when there is
    // none.
    const std::int32_t shown = !documentsOwn ? unit.getValue()
                               : front       ? front->document().camera.lengthUnit
                                             : std::int32_t(Zuv::Millimetre);
    // Changes how the steps are written, not how long they are: 2.5 in centimetres becomes 25 in
    // millimetres, and getValue gives 25 either way.
    for (DistanceControl* field : {&step, &shiftStep}) field->setUnit(shown);
    for (TextControl* label : {&stepUnit, &shiftStepUnit})
        label->setText(Zuv::MessageText(Zuv::UnitSymbolMessage(shown)));
}

void DlgPreferences::pickBackgroundColour() {
    // Only the member and the button change here; the preference waits for accept.
    showColourDialog(window, colour, [this](ChosenColour chosen) {
        colour = chosen;
        background.setColour(colour.red, colour.green, colour.blue);
    });
}

bool DlgPreferences::accept() {
    if (store(GetPrefCutoutCursor, SetPrefCutoutCursor, cutoutCursor.getValue() - 1))
        applyAgain(ToolMode::Cutout);
    if (store(GetPrefBrushOutline, SetPrefBrushOutline, brushOutline.isOn())) applyAgain(ToolMode::Brush);
    const bool toggles = lockToggles.getValue() == 2;
    if (store(GetPrefDisplayLockToggles, SetPrefDisplayLockToggles, toggles))
        LockDisplayState::instance().setToggleOption(toggles);

    bool looksChange = store(GetPrefAntiAlias, SetPrefAntiAlias, antiAlias.getValue() > 1);
    store(GetPrefAntiAliasOptimise, SetPrefAntiAliasOptimise, antiAlias.getValue() == 3);
    // With |= the call is made whatever looksChange holds already. Written with ||, a new colour
    // would not be stored when anti-aliasing had changed too.
    looksChange |= store(GetPrefBackgroundColour, SetPrefBackgroundColour,
                         RgbPixel{colour.red, colour.green, colour.blue});

    store(GetPrefLoadSettings, SetPrefLoadSettings, loadSettings.isOn());
    store(GetPrefDefaultArtist, SetPrefDefaultArtist, artist.getText());
    store(GetPrefDefaultCopyright, SetPrefDefaultCopyright, copyright.getText());
    // Left alone, it goes on following the machine's memory.
    if (const std::int64_t kilobytes = undoLimit.getValue(); kilobytes != shownUndoLimit())
        SetUndoBufferLimit(std::uint64_t(std::max<std::int64_t>(kilobytes, 0)) * 1024);

    store(GetPrefDisplayDocUnits, SetPrefDisplayDocUnits, documentUnits.getValue() == 1);
    store(GetPrefDisplayUnitType, SetPrefDisplayUnitType, unit.getValue());

    store(GetPrefTweakNormalDistance, SetPrefTweakNormalDistance, step.getValue());
    store(GetPrefTweakShiftDistance, SetPrefTweakShiftDistance, shiftStep.getValue());

    // Comes after the last store, so that all the new values last even if the program is killed.
    KeepPreferences();
    if (looksChange) redrawAllDocuments();
    BroadcastFrontView(TheApp().frontDocumentView());
    BroadcastStatusChange();
    return true;
}

bool RunPreferencesDialog() { return DlgPreferences().run(); }
