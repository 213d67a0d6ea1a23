#pragma once

#include "platform/colourdialog.h"
#include "toolkit/checkcontrol.h"
#include "toolkit/droplistcontrol.h"
#include "toolkit/lengthunitcontrol.h"
#include "toolkit/measurefields.h"
#include "toolkit/modaldialog.h"
#include "toolkit/numberfields.h"
#include "toolkit/swatchbuttons.h"

// What the user has chosen for the whole program. Nothing is stored, or changes, before OK.
class DlgPreferences final : public ModalDialog {
public:
    static constexpr int controlIds[] = {1, 2, 18, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17};

    DlgPreferences();

private:
    void load();
    bool accept() override;
    void pickBackgroundColour();
    void showLengths();  // in the unit that is chosen here

    DropListControl cutoutCursor, lockToggles, antiAlias;
    LengthUnitControl unit{Zuv::Micrometre};
    CheckControl brushOutline, loadSettings;
    ColourButton background;
    TextControl artist, copyright, undoUsed;
    AnyControl undoUsedLabel, undoUsedUnit;
    IntegerControl undoLimit;
    RadioControl documentUnits;
    DistanceControl step, shiftStep;  // of the arrow keys
    TextControl stepUnit, shiftStepUnit;

    Platform::ChosenColour colour;  // as the button shows it
};

bool RunPreferencesDialog();  // true when the user agreed
