// Showing in the picture where paint fades.
#include <cstdlib>

#include "platform/input.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/fade/setfade.h"
#include "tvlmain/pseudocursor/dragpc.h"

using namespace Platform;

namespace {

FogPlace fogPlace(const PickPlace& place) {
    const auto sample = GetPickedSample(true);
    return {place.pixel, sample ? sample->depth : NoDepth, place.inMillimetres(), GetPickedPlane().normal()};
}

bool isOnScreen(const FogSettings& fog) {
    return fog.fogType == FogSettings::FogImageGradient || fog.fogType == FogSettings::FogImageCentre ||
           fog.fogType == FogSettings::FogImageLine;
}

int cursorFor(FogPart part, bool dense) {
    switch (part) {
        case FogPart::None:
            return 516;
        case FogPart::Full:
            return 517;
        case FogPart::Centre:
            return dense ? 723 : 730;
        default:
            return dense ? 724 : 731;
    }
}

void explain(FogPart part, bool isLine) {
    if (part == FogPart::Centre) return ShowStatusMessage(10437);
    if (part == FogPart::Range) return ShowStatusMessage(10439);
    if (isLine) return ShowStatusMessage(10457);
    ShowStatusMessage(part == FogPart::Full ? 10433 : 10435);
}

// With Shift, lines in the picture run straight across or down.
PixelPoint straightened(PixelPoint from, PixelPoint to) {
    const bool isDown = std::abs(double(to.x) - from.x) < std::abs(double(to.y) - from.y);
    return isDown ? PixelPoint{from.x, to.y} : PixelPoint{to.x, from.y};
}

}  // namespace

void SetFog::Picker::start(FogPart what) {
    const FogSettings& fog = panel.settings.fog;
    EndPointPick(0);
    from.reset();
    part = what;
    if (FrontDocumentView() && begin(cursorFor(part, fog.dense))) explain(part, fog.isCentred());
}

bool SetFog::Picker::isUseful(const PickPlace& place) const {
    return place.document && (place.hit || isOnScreen(panel.settings.fog));
}

void SetFog::Picker::pressed(const PickPlace& place) {
    if (!isUseful(place)) return cancel();
    from = fogPlace(place);
    if (part != FogPart::Range) SetPseudoCursor(DragLinePC::create(place.pixel));
}

void SetFog::Picker::ended(const PickPlace& place, Pick how) {
    HideProgressWindow();
    if (how != Pick::Cancelled && from && isUseful(place)) {
        FogSettings& fog = panel.settings.fog;
        FogPlace to = fogPlace(place);
        const bool isLine = part == FogPart::None || part == FogPart::Full;
        if (isLine && isOnScreen(fog) && (currentModifiers() & ShiftKey))
            to.pixel = straightened(from->pixel, to.pixel);
        PlaceFog(fog, part, *place.document, *from, how == Pick::Drag ? &to : nullptr);
        panel.settings.apply();
    }
    from.reset();
    panel.updateControls();
}

void SetFog::togglePick(FogPart part) {
    if (isPicking(part)) return picker.cancel();
    picker.start(part);
    updateControls();
}

void SetFog::takeAxis(const std::optional<Zuv::Vector<3>>& axis) {
    FogSettings& fog = settings.fog;
    if (axis) (fog.fogType == FogSettings::FogElevation ? fog.elevAxis : fog.axis) = *axis;
    apply();
}

bool SetFog::beginPick(Code command) {
    const bool centred = settings.fog.isCentred();
    switch (command) {
        case "NnPk"_code:
        case "EnPk"_code:
            if (centred == (command == "EnPk"_code)) togglePick(FogPart::None);
            return true;
        case "FuPk"_code:
        case "StPk"_code:
            if (centred == (command == "StPk"_code)) togglePick(FogPart::Full);
            return true;
        case "CnPk"_code:
            if (centred) togglePick(FogPart::Centre);
            return true;
        case "RaPk"_code:
            if (centred) togglePick(FogPart::Range);
            return true;
        case "AxPk"_code:
            if (!centred) toggleAxisPick();
            return true;
    }
    return false;
}
