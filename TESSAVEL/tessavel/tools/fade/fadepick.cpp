// Showing in the picture where paint fades.
#include <cstdlib>

#include "platform/input.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/fade/setfade.h"
#include "toolkit/numbertext.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/pseudocursor/dragpc.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"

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

// What the settings say of a part.
std::wstring textOf(const FogSettings& fog, FogPart part, const VumoDocument* document) {
    const int unit = GetDisplayUnitType(document);
    const auto lengths = [&](std::vector<double> numbers) {
        for (double& number : numbers) number /= Zuv::MillimetresPerUnit(unit);
        return Zuv::FormatWideString(Zuv::MessageText(Zuv::UnitNameMessage(unit)), NumbersToText(numbers, 2));
    };
    const auto point = [&](const Zuv::Point<3>& p) { return lengths({p.x, p.y, p.z}); };
    const auto pixel = [](PixelPoint p) { return std::to_wstring(p.x) + L'/' + std::to_wstring(p.y); };
    if (part == FogPart::Range) return isOnScreen(fog) ? NumberToText(fog.range2D, 0) : lengths({fog.range});
    if (part == FogPart::Centre) return isOnScreen(fog) ? pixel(fog.centre2D) : point(fog.centre);
    const bool full = part == FogPart::Full;
    if (isOnScreen(fog)) return pixel(full ? fog.full2D : fog.none2D);
    if (fog.fogType == FogSettings::FogElevation) return NumberToText(full ? fog.fullElev : fog.noneElev, 3);
    if (fog.fogType == FogSettings::FogPoints || fog.fogType == FogSettings::FogLine)
        return point(full ? fog.fullPoint : fog.nonePoint);
    return lengths({full ? fog.full : fog.none});
}

std::uint32_t readOut(FogPart part, bool isLine) {
    if (part == FogPart::Centre) return 10438;
    if (part == FogPart::Range) return 10440;
    if (isLine) return 10456;
    return part == FogPart::Full ? 10434 : 10436;
}

FogPart draggedPart(FogPart part) {
    if (part == FogPart::None) return FogPart::Full;
    return part == FogPart::Full ? FogPart::None : FogPart::Range;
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

void SetFog::Picker::place(FogSettings& fog, const PickPlace& at, bool isDrag) const {
    FogPlace to = fogPlace(at);
    const bool isLine = part == FogPart::None || part == FogPart::Full;
    if (from && isLine && isOnScreen(fog) && (currentModifiers() & ShiftKey))
        to.pixel = straightened(from->pixel, to.pixel);
    PlaceFog(fog, part, *at.document, from ? *from : to, isDrag ? &to : nullptr);
}

void SetFog::Picker::moved(const PickPlace& at) {
    FogSettings fog = panel.settings.fog;
    if (!isUseful(at)) return explain(part, fog.isCentred());
    const bool isDrag = from && isDragging();
    place(fog, at, isDrag);
    const FogPart shown = isDrag ? draggedPart(part) : part;
    Views().showStatusMessage(Zuv::FormatWideString(Zuv::MessageText(readOut(shown, fog.isCentred())),
                                                    textOf(fog, shown, at.document)));
}

void SetFog::Picker::ended(const PickPlace& at, Pick how) {
    HideProgressWindow();
    if (how != Pick::Cancelled && from && isUseful(at)) {
        place(panel.settings.fog, at, how == Pick::Drag);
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
