/*
 * Turns a click or a drag into a unit vector and hands it to the callback. A press keeps the point
 * where a drag starts, moving the mouse shows the axis so far, and the end of the pick works out
 * the final one. Both ask axisAt, so the status bar shows what letting go would give.
 */
#include "tessavel/tools/axispicker.h"

#include <cmath>

#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/pseudocursor/dragpc.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

namespace {

constexpr std::uint32_t AskForAxis = 10443, AxisThere = 10444;

}  // namespace

void AxisPicker::toggle() {
    if (isPicking()) return cancel();
    EndPointPick(0);
    if (FrontDocumentView() && begin(cursor)) ShowStatusMessage(AskForAxis);
}

void AxisPicker::pressed(const PickPlace& place) {
    if (!place.hit) return cancel();
    start = place.inMillimetres();
    SetPseudoCursor(DragLinePC::create(place.pixel));
}

std::optional<Zuv::Vector<3>> AxisPicker::axisAt(const PickPlace& place, bool isDrag) const {
    if (!place.hit || !place.document) return {};
    Zuv::Vector<3> axis;
    if (isDrag && start) axis = place.inMillimetres() - *start;
    // A drag from (0, 0, 0) to (0, 0, 2) gives (0, 0, 1), or (0, 0, -1) with ToPress.
    if (way == Drag::ToPress) axis = -axis;
    if (!(axis.length() > 0)) axis = -GetPickedPlane().normal();  // also for a drag that comes to nothing
    if (!(axis.length() > 0) || !std::isfinite(axis.length())) return {};
    return axis.unit();
}

void AxisPicker::moved(const PickPlace& place) {
    const auto axis = axisAt(place, start && isDragging());
    if (!axis) return ShowStatusMessage(AskForAxis);
    const auto shown = [](double part) { return std::abs(part) < 0.0005 ? 0.0 : part; };  // no "-0.000"
    const std::wstring text =
        Zuv::FormatWideString(L"%.3f/%.3f/%.3f", shown(axis->x), shown(axis->y), shown(axis->z));
    Views().showStatusMessage(
        Zuv::FormatWideString(Zuv::MessageText(AxisThere), TheApp().localiseNumberText(text)));
}

void AxisPicker::ended(const PickPlace& place, Pick how) {
    const auto axis = how == Pick::Cancelled ? std::nullopt : axisAt(place, how == Pick::Drag);
    // Cleared before the callback runs, so that neither it nor the next pick measures from an old
    // point.
    start.reset();
    HideProgressWindow();
    whenEnded(axis);
}
