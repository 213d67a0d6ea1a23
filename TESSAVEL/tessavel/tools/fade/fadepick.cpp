// Showing in the picture where paint fades.
#include <cstdlib>

#include "platform/input.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tools/fade/setfade.h"
#include "toolkit/numbertext.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/document/document.h"
#include "tvlmain/pseudocursor/dragpc.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"

using namespace Platform;

namespace {

bool isLine(const FogSettings& fog) {
    return fog.fogType == FogSettings::FogLine || fog.fogType == FogSettings::FogImageLine;
}

// While a place is asked for, and while the mouse is dragged from there to the opposite one.
int cursorFor(FogPart part, const FogSettings& fog) {
    switch (part) {
        case FogPart::Centre:
            return fog.dense ? 723 : 730;
        case FogPart::Range:
            return fog.dense ? 724 : 731;
        default:
            return isLine(fog) ? 769 : part == FogPart::None ? 516 : 517;
    }
}

// A drag sets two places at once: the pressed one is the part that was asked for, and this is the
// part at the other end. From a centre, that is the range.
FogPart draggedPart(FogPart part) {
    if (part == FogPart::None) return FogPart::Full;
    return part == FogPart::Full ? FogPart::None : FogPart::Range;
}

// With Shift, lines in the picture run straight across or down.
PixelPoint straightened(PixelPoint from, PixelPoint to) {
    // The longer way wins: from (10, 10) to (14, 30) it is 4 across and 20 down, which gives (10,
    // 30). Equal ways run across.
    const bool isDown = std::abs(double(to.x) - from.x) < std::abs(double(to.y) - from.y);
    return isDown ? PixelPoint{from.x, to.y} : PixelPoint{to.x, from.y};
}

// What the settings say of a part.
std::wstring textOf(const FogSettings& fog, FogPart part, const VumoDocument* document) {
    const auto lengths = [&](std::vector<double> numbers) { return LengthsText(numbers, document); };
    const auto point = [&](const Zuv::Point<3>& p) { return lengths({p.x, p.y, p.z}); };
    const auto pixel = [](PixelPoint p) { return std::to_wstring(p.x) + L'/' + std::to_wstring(p.y); };
    if (part == FogPart::Range) return fog.isOnScreen() ? NumberToText(fog.range2D, 0) : lengths({fog.range});
    if (part == FogPart::Centre) return fog.isOnScreen() ? pixel(fog.centre2D) : point(fog.centre);
    // Just the ends are left from here on. Fades on the picture must be sorted out first, as their
    // ends are pixels whatever the type; the last line serves the types whose ends are plain
    // distances.
    const bool full = part == FogPart::Full;
    if (fog.isOnScreen()) return pixel(full ? fog.full2D : fog.none2D);
    if (fog.fogType == FogSettings::FogElevation) return NumberToText(full ? fog.fullElev : fog.noneElev, 3);
    if (fog.fogType == FogSettings::FogPoints || fog.fogType == FogSettings::FogLine)
        return point(full ? fog.fullPoint : fog.nonePoint);
    return lengths({full ? fog.full : fog.none});
}

// The parameter hides the function of that name. Callers may pass whether the fade is centred,
// since among those just a line has ends to read out.
std::uint32_t readOut(FogPart part, bool isLine) {
    if (part == FogPart::Centre) return 10438;
    if (part == FogPart::Range) return 10440;
    if (isLine) return 10456;
    return part == FogPart::Full ? 10434 : 10436;
}

void showReadOut(std::uint32_t message, const std::wstring& text) {
    Views().showStatusMessage(Zuv::FormatWideString(Zuv::MessageText(message), text));
}

}  // namespace

void SetFog::Picker::start(FogPart what) {
    const FogSettings& fog = panel.settings.fog;
    // Any earlier pick ends before part changes, so that it can't finish with the part of the new
    // one.
    EndPointPick(0);
    from.reset();
    part = what;
    if (FrontDocumentView() && begin(cursorFor(part, fog))) explain();
}

void SetFog::Picker::explain() const {
    const FogPart wanted = from ? draggedPart(part) : part;
    if (wanted == FogPart::Centre) return ShowStatusMessage(10437);
    if (wanted == FogPart::Range) return ShowStatusMessage(10439);
    if (isLine(panel.settings.fog)) return ShowStatusMessage(10457);
    ShowStatusMessage(wanted == FogPart::Full ? 10433 : 10435);
}

bool SetFog::Picker::isUseful(const PickPlace& place) const {
    // A fade on the picture needs no more than a pixel, but one in the world needs a surface under
    // the mouse.
    return place.document && (place.hit || panel.settings.fog.isOnScreen());
}

void SetFog::Picker::pressed(const PickPlace& place) {
    if (!isUseful(place)) return cancel();
    from = PickedFogPlace(*place.document);
    const FogSettings& fog = panel.settings.fog;
    if (part != FogPart::Range) SetToolCursor(cursorFor(draggedPart(part), fog));
    if (part == FogPart::Range) {
        // Here the range is a distance from the centre in the picture, so the rubber line starts
        // there and not at the pressed place.
        if (fog.fogType == FogSettings::FogImageCentre) SetPseudoCursor(DragLinePC::create(fog.centre2D));
        return;
    }
    // A place in the world may lie before the surface.
    const double offset = fog.centrePickOffset / MillimetresPerWorldUnit(place.document->camera);
    // The offset counts for the centre and for lines in the world. It has been turned from
    // millimetres into world units: 50 at 10 millimetres per unit moves the start by 5 along the
    // normal.
    const bool isRaised = (part == FogPart::Centre || isLine(fog)) && !fog.isOnScreen() && offset > 0;
    const Zuv::Point<3> start = GetPickedPoint().world - from->normal * offset;
    // Empty if the raised start can't be seen; the pressed pixel then serves instead.
    const auto pixel = isRaised ? HandleSpace(*place.document, HandleSpace::World).pixelOf(start)
                                : std::optional(place.pixel);
    // The far end of a line is raised as well, while a drag from a centre ends at the range, on
    // the surface itself.
    const bool endsRaised = isRaised && isLine(fog);
    SetPseudoCursor(endsRaised ? DragOffsetLinePC::create(pixel.value_or(place.pixel), offset)
                               : DragLinePC::create(pixel.value_or(place.pixel)));
}

void SetFog::Picker::place(FogSettings& fog, const PickPlace& at, bool isDrag) const {
    // Before the press the part goes where the mouse is. After it the part stays at the pressed
    // place, and a drag also passes on the present place for the opposite part. The caller chooses
    // what is changed: moved gives a copy, ended the settings of the panel.
    FogPlace to = PickedFogPlace(*at.document);
    const bool isEnd = part == FogPart::None || part == FogPart::Full;
    // Shift works on the pixels, so it is left to the ends of fades on the picture, measured from
    // the pressed one.
    if (from && isEnd && fog.isOnScreen() && (currentModifiers() & ShiftKey))
        to.pixel = straightened(from->pixel, to.pixel);
    PlaceFog(fog, part, *at.document, from ? *from : to, isDrag ? &to : nullptr);
}

void SetFog::Picker::moved(const PickPlace& at) {
    // A copy to read out from: the settings stay as they are until the button is released.
    FogSettings fog = panel.settings.fog;
    if (!isUseful(at)) return explain();
    const bool isDrag = from && isDragging();
    place(fog, at, isDrag);
    const FogPart shown = isDrag ? draggedPart(part) : part;
    showReadOut(readOut(shown, fog.isCentred()), textOf(fog, shown, at.document));
}

void SetFog::Picker::ended(const PickPlace& at, Pick how) {
    HideProgressWindow();
    if (how != Pick::Cancelled && from && isUseful(at)) {
        place(panel.settings.fog, at, how == Pick::Drag);
        panel.settings.apply();
    }
    // Not before place, which reads it. The settings change just for a pick that was pressed and
    // ends on a useful place.
    from.reset();
    panel.updateControls();
}

void SetFog::togglePick(FogPart part) {
    if (isPicking(part)) return picker.cancel();
    picker.start(part);
    updateControls();
}

// ---- By its handles

void SetFog::Handles::start() {
    EndPointPick(0);
    grabbed.reset();
    if (!FrontDocumentView() || !begin(523)) return;
    ShowStatusMessage(10447);
    // A copy of the settings, shared with the pseudo cursor: what is drawn and what a drag changes
    // are the same outline, while the panel keeps its own values.
    outline = Zuv::MakeHandle<FadeHandle>(panel.settings.fog);
    SetPseudoCursor(outline);
}

void SetFog::Handles::pressed(const PickPlace& place) {
    const VumoView* view = Views().pick.view;
    // Empty where a line can't be seen; the drag that follows then does nothing.
    grabbed = outline->partAt(*view, place.pixel);
    if (grabbed) outline->grab(*grabbed, *view, place.pixel);
}

// A click on the centre or line leaves it where it is.
bool SetFog::Handles::drag(const PickPlace& at) {
    VumoView* view = Views().pick.view;
    // The range is exempt from the test for a bare click: clicking beside the centre or line moves
    // the range to that place.
    if (!grabbed || !view || (*grabbed != FogPart::Range && at.pixel == pressedAt().pixel)) return false;
    return outline->drag(*view);
}

void SetFog::Handles::explain(FogPart part) const {
    switch (part) {
        case FogPart::Centre:
            SetToolCursor(768);
            return ShowStatusMessage(10450);
        case FogPart::Range:
            SetToolCursor(772);
            return ShowStatusMessage(10452);
        case FogPart::Line:
            SetToolCursor(770);
            return ShowStatusMessage(10455);
        default:
            SetToolCursor(769);
            return ShowStatusMessage(10454);
    }
}

void SetFog::Handles::moved(const PickPlace& at) {
    const VumoView* view = Views().pick.view;
    if (!view) return;
    if (!grabbed) {
        // Nothing is held yet, so this tells what a press here would take hold of.
        if (const auto part = outline->partAt(*view, at.pixel)) explain(*part);
        return;
    }
    // Where the part can't go, or hasn't left the pressed pixel, the hint stays instead of a
    // read-out.
    if (!drag(at)) return explain(*grabbed);
    const FogSettings& fog = outline->settings();
    // True, as an end that can be held belongs to a line.
    if (*grabbed != FogPart::Line)
        return showReadOut(readOut(*grabbed, true), textOf(fog, *grabbed, at.document));
    showReadOut(10458, textOf(fog, FogPart::Full, at.document));
}

void SetFog::Handles::ended(const PickPlace& at, Pick how) {
    HideProgressWindow();
    if (how != Pick::Cancelled) {
        // Dragged once more to the final place, so that the settings taken over don't depend on
        // the last drawing.
        if (drag(at)) {
            panel.settings.fog = outline->settings();
            panel.settings.apply();
        }
        // Begins afresh from the settings just stored, so the handles stay for another drag until
        // they are cancelled.
        start();
    }
    // Still picking if start has just succeeded, and then the new outline is needed; otherwise it
    // is let go.
    if (!isPicking()) outline = nullptr;
    panel.updateControls();
}

void SetFog::toggleHandles() {
    if (showsHandles()) return handles.cancel();
    handles.start();
    updateControls();
}

// ---- The panel

void SetFog::takeAxis(const std::optional<Zuv::Vector<3>>& axis) {
    FogSettings& fog = settings.fog;
    // An elevation fade has an axis of its own. Without a new axis the old one stays, but the
    // settings are applied all the same.
    if (axis) (fog.fogType == FogSettings::FogElevation ? fog.elevAxis : fog.axis) = *axis;
    apply();
}

bool SetFog::canPick(Code command) const {
    const bool centred = settings.fog.isCentred();
    switch (command) {
        case "NnPk"_code:
        case "FuPk"_code:
            return !centred;
        case "StPk"_code:
        case "EnPk"_code:
            return isLine(settings.fog);
        case "CnPk"_code:
            return centred && !isLine(settings.fog);
        case "RaPk"_code:
            return centred;
        case "AxPk"_code:
            return hasAxis();
    }
    return false;
}

// True means that the command belongs here, even if it doesn't suit the present fade and so does
// nothing.
bool SetFog::beginPick(Code command) {
    const bool centred = settings.fog.isCentred();
    switch (command) {
        case "NnPk"_code:
        case "EnPk"_code:
            // Two commands set the same end: NnPk for fades that are not centred, EnPk for centred
            // ones. A centred fade with NnPk compares true with false and is left alone; with EnPk
            // both are true and the pick begins.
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
        case "Twek"_code:
            if (centred) toggleHandles();
            return true;
        case "AxPk"_code:
            if (hasAxis()) toggleAxisPick();
            return true;
    }
    return false;
}
