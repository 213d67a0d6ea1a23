/*
 * Edits a copy of the accepted settings in a modal window and takes it over when the user agrees.
 * run() makes the window when there is none yet, fills the fields from `edited`, and reads them
 * back after the loop; meanwhile handleEvent switches between the two ways to give the angle.
 * `document` is set just while run() is at work, and the handler leaves events alone without it. A
 * picked distance is stored in both copies at once.
 */
#include "tessavel/stereo/stereopairdialog.h"

#include "platform/input.h"
#include "platform/interfacefile.h"
#include "platform/runloop.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/pointpick.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"

using namespace Platform;

StereoPairDialog::~StereoPairDialog() {
    removeHandler();
    window.dispose();
}

bool StereoPairDialog::makeWindow() {
    if (window.exists()) return true;
    InterfaceFile file;
    if (InterfaceFile::open("stereo", file) || file.createWindow("StereoPair", window)) return false;
    // The order must match controlIds, as each control gets the id at its own index: `distance` is
    // the seventh and gets 7.
    AnyControl* const controls[] = {&layout,     &byAngle,        &bySeparation, &angle,
                                    &separation, &separationUnit, &distance,     &distanceUnit};
    for (std::size_t i = 0; i < std::size(controls); ++i) controls[i]->attach(window, controlIds[i]);
    return installHandler(
        window, {Events::WindowClose, Events::CommandProcess, KindOf(ProgramEvent::ControlUpdated)});
}

bool StereoPairDialog::run(const VumoDocument& about) {
    if (!makeWindow()) return false;
    document = &about;
    agreed = false;
    load(about);
    window.show();
    window.select();
    window.clearFocus();
    runModalLoop(window);
    window.hide();
    if (agreed) {
        // The fields need `document` for the distance, so they are read before it is cleared.
        readFields();
        accepted = edited;
    }
    document = nullptr;
    return agreed;
}

void StereoPairDialog::load(const VumoDocument& about) {
    edited = accepted;
    // Until the user gives a distance, it is worked out afresh for the document at hand.
    if (edited.choosesConvergence) edited.convergence = UsualConvergence(about);
    const int unit = GetDisplayUnitType(&about);
    for (TextControl* label : {&separationUnit, &distanceUnit})
        label->setText(Zuv::MessageText(Zuv::UnitSymbolMessage(unit)));
    separation.setUnit(unit);
    distance.setUnit(unit);
    angle.setValue(edited.angle.degrees());
    separation.setValue(edited.eyeSeparation);
    // Layouts count from 0 and the radio group from 1, so layout 0 shows as 1; readFields takes
    // the 1 off again.
    layout.setValue(edited.layout + 1);
    refresh();
}

void StereoPairDialog::refresh() {
    const bool withAngle = edited.mode == StereoSettings::ByAngle;
    byAngle.setChecked(withAngle);
    bySeparation.setChecked(!withAngle);
    angle.setEnabled(withAngle);
    separation.setEnabled(!withAngle);
    distance.setValue(edited.convergenceDistance(*document));
}

void StereoPairDialog::readFields() {
    edited.angle = Zuv::Angle::fromDegrees(angle.getValue());
    edited.eyeSeparation = separation.getValue();
    // A distance equal to the one refresh() would show doesn't count as typed, so the program goes
    // on choosing it. Another value ends that.
    if (const double typed = distance.getValue(); typed != edited.convergenceDistance(*document)) {
        edited.setConvergenceDistance(*document, typed);
        edited.choosesConvergence = false;
    }
    edited.layout = StereoSettings::Layout(layout.getValue() - 1);
}

Status StereoPairDialog::handleEvent(HandlerCall&, const Event& event) {
    if (!document) return EventNotHandled;
    if (event.is(Events::WindowClose)) {
        quitModalLoop(window);
        return NoError;
    }
    if (event.is(Events::CommandProcess)) return processCommand(event);
    if (event.is(KindOf(ProgramEvent::ControlUpdated))) {
        const AnyControl* changed = event.valueOr(ProgramParams::Control, nullptr);
        if (changed != &byAngle && changed != &bySeparation) return NoError;
        // Typed values are read first, since refresh() writes the distance anew.
        readFields();
        // With the angle box on, a click on the separation box compares true with false and gives
        // BySeparation. A click that turns the angle box off compares false with true, with the
        // same result.
        edited.mode =
            byAngle.isOn() == (changed == &byAngle) ? StereoSettings::ByAngle : StereoSettings::BySeparation;
        refresh();
        return NoError;
    }
    return EventNotHandled;
}

Status StereoPairDialog::processCommand(const Event& event) {
    switch (event.valueOr(Params::Command, {}).id) {
        case "ok  "_code:
            window.clearFocus();  // what is being typed counts
            agreed = true;
            quitModalLoop(window);
            return NoError;
        case "not!"_code:
            quitModalLoop(window);
            return NoError;
        case "pDep"_code:
            pickDepth();
            return NoError;
    }
    return EventNotHandled;
}

// ---- Picking the distance

class StereoPairDialog::DepthPicker final : public PointPicker {
public:
    explicit DepthPicker(StereoPairDialog& itsDialog) : dialog(itsDialog) {}

private:
    void ended(const PickPlace& place, Pick how) override {
        const auto sample = GetPickedSample(true);
        const PointPick& pick = Views().pick;  // let go beside the window, it takes nothing
        const bool isInWindow = pick.view && pick.view->contentView().bounds().contains(pick.viewPoint);
        // A depth is stored as a share of NoDepth, so half of NoDepth gives 0.5. It goes into
        // `accepted` too, and so outlasts a cancelled dialog.
        if (how != Pick::Cancelled && place.hit && isInWindow && sample)
            for (StereoSettings* settings : {&dialog.edited, &dialog.accepted}) {
                settings->convergence = sample->depth / double(NoDepth);
                settings->choosesConvergence = false;
            }
        dialog.refresh();
    }

    StereoPairDialog& dialog;
};

void StereoPairDialog::pickDepth() {
    constexpr int pickCursor = 523;
    if (!TheApp().frontDocumentView()) return;
    // The picker calls refresh() at the end even when cancelled, which would lose a distance typed
    // but not read.
    readFields();
    DepthPicker picker(*this);
    if (picker.begin(pickCursor)) LetPick(picker);
}
