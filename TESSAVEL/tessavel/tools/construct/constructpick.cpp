#include "tessavel/tools/construct/constructpick.h"

#include "tessavel/documentwindow/documentviews.h"
#include "toolkit/numbertext.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/document/document.h"
#include "tvlmain/pseudocursor/dragpc.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"

void SetConstruct::Picker::start() {
    constexpr int planeCursor = 725, materialCursor = 783;
    dragging = false;
    if (begin(what == Sample::Plane ? planeCursor : materialCursor)) explain();
}

void SetConstruct::Picker::explain() const { ShowStatusMessage(what == Sample::Plane ? 10421 : 10424); }

void SetConstruct::Picker::pressed(const PickPlace& place) {
    if (!place.hit) return cancel();
    if (what != Sample::Plane) return;
    dragging = true;
    pressPoint = place.inMillimetres();
    SetPseudoCursor(DragLinePC::create(place.pixel));
}

void SetConstruct::Picker::moved(const PickPlace& place) {
    if (!place.document || !place.hit) return explain();
    std::uint32_t message = 10422;
    std::wstring found;
    if (what == Sample::Plane) {
        const int unit = GetDisplayUnitType(place.document);
        const Zuv::Plane plane = planeAt(place, dragging && place.pixel != pressedAt().pixel);
        const Zuv::Vector<3>& normal = plane.normal();
        const double numbers[] = {normal.x, normal.y, normal.z,
                                  plane.offset() / Zuv::MillimetresPerUnit(unit)};
        found =
            Zuv::FormatWideString(Zuv::MessageText(Zuv::UnitNameMessage(unit)), NumbersToText(numbers, 2));
    } else {
        message = 10423;
        found = materialAt(place).value_or(Zuv::MessageText(10132));
    }
    Views().showStatusMessage(Zuv::FormatWideString(Zuv::MessageText(message), found));
}

void SetConstruct::Picker::ended(const PickPlace& place, Pick how) {
    dragging = false;
    HideProgressWindow();
    if (how != Pick::Cancelled && place.hit) {
        ConstructSettings& settings = panel.settings.construct;
        if (what == Sample::Plane) {
            settings.plane = planeAt(place, how == Pick::Drag);
        } else {
            const bool isBase = what == Sample::BaseMaterial;
            (isBase ? settings.materialBaseName : settings.materialName) =
                materialAt(place).value_or(std::wstring());
            settings.materialAtMouse = false;
            settings.newMaterial = isBase;
        }
        panel.settings.apply();
    }
    panel.updateControls();
}

Zuv::Plane SetConstruct::Picker::planeAt(const PickPlace& place, bool isDrag) const {
    if (isDrag) {
        const Zuv::Vector<3> along = place.inMillimetres() - pressPoint;
        if (dot(along, along) > 0) return {along, pressPoint};
    }
    const Zuv::Plane surface = GetPickedPlane();
    const double distance = surface.offset() * MillimetresPerWorldUnit(place.document->camera);
    return {-surface.normal(), Zuv::Point<3>() + surface.normal() * distance};
}

std::optional<std::wstring> SetConstruct::Picker::materialAt(const PickPlace& place) {
    const auto sample = GetPickedSample(true);
    if (!sample || !place.document) return {};
    const std::wstring name = place.document->materialNameCopy(sample->material);
    return name.empty() ? std::nullopt : std::optional(name);
}
