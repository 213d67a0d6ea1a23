/*
 * Derives a document's length scale from a distance measured in the picture and the real length
 * typed for it. LengthPicker turns a drag into a world distance and hands it to showMeasured(),
 * which displays it and, through update(), decides whether OK can be pressed. The camera stays
 * untouched until accept() computes the new scale, so the distances shown meanwhile go by the old
 * one.
 */
#include "tessavel/properties/modelsizedialog.h"

#include <cmath>
#include <utility>

#include "tessavel/properties/documentdialog.h"
#include "toolkit/numbertext.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/pseudocursor/constraintpc.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"

using namespace Platform;

namespace {

constexpr int MeasureCursor = 760;

}  // namespace

// From where the mouse is pressed to where it is let go.
class ModelSizeDialog::LengthPicker final : public PointPicker {
public:
    explicit LengthPicker(ModelSizeDialog& itsDialog)
        : dialog(itsDialog), before(itsDialog.measuredDistance) {}

private:
    void pressed(const PickPlace& place) override {
        if (!place.hit || place.document != &dialog.document) return cancel();
        start = GetPickedPoint();
        // The list's values count from 1, the table from 0. The constraint and direction are read
        // here, at the press, and hold for the whole drag.
        line = Zuv::MakeHandle<Constraint>(ListedConstraints[dialog.constraint.getValue() - 1],
                                           dialog.direction.getValue(), dialog.document, std::nullopt, false);
        line->start(place.pixel);
        SetPseudoCursor(ConstraintPC::create(*line, place.pixel));
    }
    void moved(const PickPlace& place) override {
        if (!line || !isDragging() || place.document != &dialog.document) return;
        PickedPoint end = GetPickedPoint();
        if (line->isActive()) {
            line->apply(place.pixel, true);
            if (!line->worldPoint(end.world)) return;
            // A constrained end needs no hit of its own and takes the depth of the start. It is
            // thus measurable wherever the start is.
            end.depth = start.depth;
        } else if (!place.hit) {
            return;
        }
        // A distance of 0 disables OK, so an unmeasurable end also discards the length that was
        // shown before.
        const double distance = isMeasurable(end) ? (end.world - start.world).length() : 0;
        if (std::isfinite(distance)) dialog.showMeasured(distance);
    }
    // Where the picture has no depth, only lengths across a parallel view are known.
    bool isMeasurable(const PickedPoint& end) const {
        if (start.depth != NoDepth && end.depth != NoDepth) return true;
        // Reached when at least one end has no depth. They are equal only if both have none; one
        // end with depth and one without can't be measured in any view.
        return start.depth == end.depth && dialog.document.camera.kind == CameraKind::Parallel;
    }
    void ended(const PickPlace&, Pick how) override {
        line = nullptr;
        // Moves have already overwritten the dialog's distance, so a cancelled pick puts back the
        // earlier one.
        if (how == Pick::Cancelled) dialog.showMeasured(before);
    }

    ModelSizeDialog& dialog;
    const double before;
    PickedPoint start;
    Zuv::Handle<Constraint> line;  // null until the mouse is pressed
};

ModelSizeDialog::ModelSizeDialog(VumoDocument& about)
    : ModalDialog("fileproperties", "SetModelSize"), document(about) {
    const std::pair<int, AnyControl*> controls[] = {
        {1, &length}, {2, &unit}, {3, &constraint}, {4, &direction}, {5, &pick}, {7, &measured}, {8, &ok}};
    for (const auto& [id, control] : controls) control->attach(window, id);
    constraint.whenChanged([this](int) { update(); });
    length.setValue(1);
    unit.setValue(document.camera.lengthUnit);
    // Has to precede showMeasured(), because update() uses this value less 1 as an index.
    constraint.setValue(1);
    direction.setValue({0, 0, 1});
    showMeasured(0);
    MoveBesidePicture(window);
}

void ModelSizeDialog::showMeasured(double distance) {
    measuredDistance = distance;
    const int shownUnit = GetDisplayUnitType(&document);
    // World units to millimetres to the shown unit: at 10 mm per world unit, 250 units are 2500
    // mm, or 2.5 when metres are shown.
    const double shown =
        distance * MillimetresPerWorldUnit(document.camera) / Zuv::MillimetresPerUnit(shownUnit);
    measured.setText(
        Zuv::FormatWideString(Zuv::MessageText(Zuv::UnitNameMessage(shownUnit)), NumberToText(shown, 3)));
    update();
}

void ModelSizeDialog::update() {
    const bool alongDirection = ListedConstraints[constraint.getValue() - 1] == Constraint::Axis;
    direction.setEnabled(alongDirection);
    pick.setEnabled(alongDirection);
    ok.setEnabled(measuredDistance > 0);
}

Status ModelSizeDialog::handleEvent(HandlerCall& call, const Event& event) {
    const Code command = event.is(Events::CommandProcess) ? event.valueOr(Params::Command, {}).id : 0;
    if (command == "pMod"_code)
        measure();
    else if (command == "pCon"_code)
        pickDirection();
    else
        return ModalDialog::handleEvent(call, event);
    return NoError;
}

void ModelSizeDialog::measure() {
    window.clearFocus();
    LengthPicker picker(*this);
    if (picker.begin(MeasureCursor)) LetPick(picker);
}

void ModelSizeDialog::pickDirection() {
    window.clearFocus();
    axisPicker.toggle();
    LetPick(axisPicker);
}

bool ModelSizeDialog::accept() {
    // Written this way round so that a NaN is refused too.
    if (!(measuredDistance > 0)) return false;
    const double realLength = length.getValue();
    const int newUnit = unit.getValue();
    ProjectionParams& camera = document.camera;
    double scale = camera.lengthScale;
    // A real length of 5 over a measured 2.5 gives a scale of 2. With no length typed, 3 in
    // millimetres becomes 0.003 in metres. Both need the old camera, so nothing is assigned before
    // this is done.
    if (realLength > 0)
        scale = realLength / measuredDistance;
    else if (newUnit != camera.lengthUnit)  // all sizes stay, in the new unit
        scale = MillimetresPerWorldUnit(camera) / Zuv::MillimetresPerUnit(newUnit);
    const bool changesScale = scale > 0 && std::isfinite(scale) && scale != camera.lengthScale;
    // The same number in another unit is still a change; with neither changed, the dialog closes
    // without touching the document.
    if (!changesScale && newUnit == camera.lengthUnit) return true;
    if (changesScale) camera.lengthScale = scale;
    camera.lengthUnit = newUnit;
    KeepNewProperties(document);
    return true;
}

bool RunModelSizeDialog(VumoDocument& document) {
    EndPointPick(0);  // the dialog has picks of its own
    return ModelSizeDialog(document).run();
}
