/*
 * Makes a plane out of a click or a drag: pressed keeps where it began, moved shows the plane so
 * far in the status bar, and ended hands the final one to whenEnded. Both get it from planeAt, so
 * the preview follows the same rules as the result.
 */
#include "tessavel/tools/planepicker.h"

#include "tessavel/documentwindow/documentviews.h"
#include "toolkit/numbertext.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/document/document.h"
#include "tvlmain/pseudocursor/dragpc.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"

namespace {

constexpr std::uint32_t AskForPlane = 10421, PlaneThere = 10422;

}  // namespace

void PlanePicker::start() {
    from.reset();
    if (begin(cursor)) ShowStatusMessage(AskForPlane);
}

void PlanePicker::pressed(const PickPlace& place) {
    if (!place.hit) return cancel();
    from = place.inMillimetres();
    // Kept from the press, because a click takes the surface where it began.
    surfaceThere = GetPickedPlane();
    SetPseudoCursor(DragLinePC::create(place.pixel));
}

void PlanePicker::moved(const PickPlace& place) {
    if (!place.document || !place.hit) return ShowStatusMessage(AskForPlane);
    const int unit = GetDisplayUnitType(place.document);
    const Zuv::Plane plane = planeAt(place, from && isDragging());
    const Zuv::Vector<3>& normal = plane.normal();
    // Only the offset is a length and needs the unit; the normal has none.
    const double numbers[] = {normal.x, normal.y, normal.z, plane.offset() / Zuv::MillimetresPerUnit(unit)};
    Views().showStatusMessage(Zuv::FormatWideString(
        Zuv::MessageText(PlaneThere),
        Zuv::FormatWideString(Zuv::MessageText(Zuv::UnitNameMessage(unit)), NumbersToText(numbers, 2))));
}

void PlanePicker::ended(const PickPlace& place, Pick how) {
    HideProgressWindow();
    std::optional<Zuv::Plane> plane;
    if (how != Pick::Cancelled && place.hit) plane = planeAt(place, how == Pick::Drag);
    // Only now, as planeAt still reads the starting point.
    from.reset();
    whenEnded(plane);
}

Zuv::Plane PlanePicker::planeAt(const PickPlace& place, bool isDrag) const {
    if (isDrag) {
        const Zuv::Vector<3> along = place.inMillimetres() - *from;
        // The drag is the plane's normal and its start lies on the plane. A drag of no length
        // falls through to the surface.
        if (dot(along, along) > 0) return {along, *from};
    }
    const Zuv::Plane surface = from && !isDrag ? surfaceThere : GetPickedPlane();
    // Turns the offset from world units into millimetres. Negating the normal below flips the side
    // but leaves the plane in place.
    const double distance = surface.offset() * MillimetresPerWorldUnit(place.document->camera);
    return {-surface.normal(), Zuv::Point<3>() + surface.normal() * distance};
}
