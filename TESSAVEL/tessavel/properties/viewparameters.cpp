/*
 * Shows a document's camera in dialog fields, with its lengths in the display unit, and writes
 * back what was edited. load() works out the factor shownPerUnit, which all length fields share,
 * and fills the controls; apply() edits a copy of the camera, field by field. A field counts as
 * edited when its text differs from that of the camera's value. Only if something was edited does
 * the document get the copy.
 */
#include "tessavel/properties/viewparameters.h"

#include <array>
#include <cmath>
#include <utility>

#include "platform/program.h"
#include "toolkit/numbertext.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/document/documentchange.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"

using namespace Platform;

namespace {

// What shows the same counts as unchanged.
template <class Triple>
bool looksDifferent(const Triple& a, const Triple& b) {
    // The camera may hold more digits than the field shows, so comparing the numbers themselves
    // could take rounding for an edit.
    const auto text = [](const Triple& t) { return NumbersToText(std::array{t.x, t.y, t.z}, 2); };
    return text(a) != text(b);
}

Zuv::Point<3> scaled(const Zuv::Point<3>& p, double by) { return {p.x * by, p.y * by, p.z * by}; }

}  // namespace

ViewParameters::ViewParameters(MacVumoDocument& about, Window sheetParent)
    : DocumentDialog("ViewParam", about, sheetParent) {
    const std::pair<int, AnyControl*> controls[] = {
        {1, &kind}, {2, &eye},        {3, &direction}, {4, &yAxis},     {5, &xAxis},
        {6, &rays}, {7, &firstPixel}, {8, &lastPixel}, {9, &nearDepth}, {10, &farDepth}};
    for (const auto& [id, control] : controls) control->attach(window, id);
    // Comes after attaching, since it writes into the controls.
    load();
}

void ViewParameters::load() {
    const ProjectionParams& camera = document->camera;
    const int unit = GetDisplayUnitType(document.get());
    // With a camera unit of 25.4 mm, a display unit of 10 mm and a lengthScale of 2, the factor is
    // 25.4 / 10 * 2 = 5.08.
    shownPerUnit =
        Zuv::MillimetresPerUnit(camera.lengthUnit) / Zuv::MillimetresPerUnit(unit) * camera.lengthScale;
    // Infinity and NaN become 0, the one mark for "no scale" that load() and takeLengths() test.
    if (!std::isfinite(shownPerUnit)) shownPerUnit = 0;

    constexpr std::pair<CameraKind, int> items[] = {
        {CameraKind::Perspective, 1}, {CameraKind::Parallel, 2}, {CameraKind::CubeMap, 3}};
    // Stays for a kind that isn't in the list.
    int item = 4;
    for (const auto& [known, its] : items)
        if (camera.kind == known) item = its;
    kind.setValue(item);
    // Only items 1 and 2 can be exchanged for each other; apply() leaves the kind alone for higher
    // ones.
    kind.setEnabled(item <= 2);

    eye.setValue(scaled(camera.eye, shownPerUnit));
    firstPixel.setValue(scaled(camera.windowMinimum, shownPerUnit));
    lastPixel.setValue(scaled(camera.windowMaximum, shownPerUnit));
    nearDepth.setValue(camera.nearDepth * shownPerUnit);
    farDepth.setValue(camera.farDepth * shownPerUnit);
    // Directions have no length to convert, so they stay editable without a scale.
    direction.setValue(camera.viewDirection);
    yAxis.setValue(camera.viewYAxis);
    xAxis.setValue(camera.viewXAxis);
    rays.setValue(camera.projectionDirection);

    for (AnyControl* length :
         std::initializer_list<AnyControl*>{&eye, &firstPixel, &lastPixel, &nearDepth, &farDepth})
        length->setEnabled(shownPerUnit != 0);
    for (int id = 11; id <= 15; ++id)
        Control(window.findControl({program().signature, id}))
            .setText(Zuv::MessageText(Zuv::UnitSymbolMessage(unit)));
}

Status ViewParameters::handleEvent(HandlerCall& call, const Event& event) {
    // ControlUpdated ends here and doesn't reach DocumentDialog.
    return event.is(KindOf(ProgramEvent::ControlUpdated)) ? NoError
                                                          : DocumentDialog::handleEvent(call, event);
}

// The point is in camera lengths before and after. With a factor of 2, an x of 10 shows as 20;
// typing 30 stores 15. If all three show the same, the point keeps its full precision.
bool ViewParameters::takePoint(Zuv::Point<3>& point, const Point3Control& field) const {
    const Zuv::Point<3> typed = field.getValue();
    if (!looksDifferent(scaled(point, shownPerUnit), typed)) return false;
    point = scaled(typed, 1 / shownPerUnit);
    return true;
}

bool ViewParameters::takeLengths(ProjectionParams& camera) const {
    // It also keeps the divisions by shownPerUnit below from dividing by zero.
    if (shownPerUnit == 0) return false;  // what the fields hold means nothing
    bool changes = takePoint(camera.eye, eye);
    // With || instead of |=, the first change would keep the later fields from being read.
    changes |= takePoint(camera.windowMinimum, firstPixel);
    changes |= takePoint(camera.windowMaximum, lastPixel);
    const auto takeDepth = [&](double& depth, const DoubleControl& field) {
        const double typed = field.getValue();
        if (NumberToText(depth * shownPerUnit, 3) == NumberToText(typed, 3)) return;
        depth = typed / shownPerUnit;
        changes = true;
    };
    takeDepth(camera.nearDepth, nearDepth);
    takeDepth(camera.farDepth, farDepth);
    return changes;
}

void ViewParameters::apply() {
    ProjectionParams camera = document->camera;
    bool changes = takeLengths(camera);
    // True only when the choice differs: item 2 with Perspective, or item 1 with another kind.
    if (const int item = kind.getValue();
        item <= 2 && (item == 2) != (camera.kind != CameraKind::Perspective)) {
        camera.kind = item == 2 ? CameraKind::Parallel : CameraKind::Perspective;
        changes = true;
    }
    const std::pair<Zuv::Vector<3>*, const VectorControl*> vectors[] = {{&camera.viewDirection, &direction},
                                                                        {&camera.viewYAxis, &yAxis},
                                                                        {&camera.viewXAxis, &xAxis},
                                                                        {&camera.projectionDirection, &rays}};
    for (const auto& [vector, field] : vectors) {
        if (!looksDifferent(*vector, field->getValue())) continue;
        *vector = field->getValue();
        changes = true;
    }
    // Without an edit the document isn't touched or announced as changed.
    if (!changes) return;
    // The new camera has to be in the document before the picture plane is computed and the change
    // is announced.
    document->setProjectionParams(camera);
    document->computePicturePlane();
    KeepNewProperties(*document);
    DocumentChanged(*document, Changed::Size);
}
