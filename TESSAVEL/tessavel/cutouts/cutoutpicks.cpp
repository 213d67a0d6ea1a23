/*
 * Three picks live in CutoutPicks: the light, the shadows' colour and the selection. The manager's
 * methods pass one of them to toggle, which ends the running pick and starts the wanted one unless
 * it was already running. After begin, the mouse arrives through pressed, moved and ended, which
 * read the point or sample under it and hand the result to TheCutoutManager. The light and colour
 * pickers don't start again by themselves, but the selector does after each click that wasn't
 * cancelled and hit the picture.
 */
#include "tessavel/cutouts/cutoutpicks.h"

#include "platform/input.h"
#include "platform/locale.h"
#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tvlmain/pseudocursor/dragpc.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/widestring.h"

namespace {

enum Message : std::uint32_t {
    AskForColour = 10164,
    AskForLight = 10241,
    LightFrom = 10242,
    AskForCutout = 10254,
    TakeColour = 10510,
};
enum Cursor : int {
    ColourCursor = 519,
    LightCursor = 729,
    AddCursor = 753,
    SelectCursor = 755,
    RemoveCursor = 759
};

bool isShiftDown() { return Platform::currentModifiers() & (Platform::ShiftKey | Platform::RightShiftKey); }

void refreshPanels() {
    if (CutoutManager* palette = TheApp().ifMade<CutoutManager>()) palette->refresh();
    if (SetCutout* tool = CutoutPanel()) tool->updateControls();
}

// Ends what else is picked, and starts this one unless it was this one.
template <class Picker>
void toggle(Picker& picker) {
    // Asked before EndPointPick, after which the answer would be false and a second call could not
    // switch the pick off.
    const bool wasPicking = picker.isPicking();
    EndPointPick(0);
    if (!wasPicking) picker.start();
    refreshPanels();
}

}  // namespace

void CCutoutManager::pickShadowDirection() { toggle(picks->light); }
void CCutoutManager::pickShadowColour() { toggle(picks->colour); }
void CCutoutManager::pickSelection() { toggle(picks->selection); }
bool CCutoutManager::isPicking() const {
    return picks->light.isPicking() || picks->colour.isPicking() || picks->selection.isPicking();
}
bool CCutoutManager::isPickingColour() const { return picks->colour.isPicking(); }
bool CCutoutManager::isPickingSelection() const { return picks->selection.isPicking(); }
void CCutoutManager::selectBehind() { picks->selection.stepBehind(); }

// ---- The light

void ShadowDirectionPicker::start() {
    // A press from an earlier pick must not count, since ended takes a direction only after a
    // press in this one.
    isPressed = false;
    if (begin(LightCursor)) ShowStatusMessage(AskForLight);
}

void ShadowDirectionPicker::pressed(const PickPlace& place) {
    const PickedPoint point = GetPickedPoint();
    // Without a depth the point has no place in space from which a direction could be worked out.
    if (!place.hit || !place.document || point.depth == NoDepth) return cancel();
    isPressed = true;
    top = point.world;
    // Kept for the case that the press turns out to be a click. On a floor it gives about 0/0/1,
    // light from straight above.
    facing = -GetPickedPlane().normal();
    SetPseudoCursor(DragLinePC::create(place.pixel));
}

Zuv::Vector<3> ShadowDirectionPicker::directionFrom(bool dragged) const {
    if (!dragged) return facing;
    const PickedPoint shadow = GetPickedPoint();
    // Points from the shadow back to what casts it. A top at 0/0/100 with its shadow at 100/0/0
    // gives -100/0/100, as a unit about -0.707/0/0.707. A shadow point without depth or equal to
    // the top gives a vector without length, which setShadowDirection ignores.
    const Zuv::Vector<3> way = top - shadow.world;
    return shadow.depth != NoDepth && way.length() > 0 ? way.unit() : Zuv::Vector<3>();
}

void ShadowDirectionPicker::moved(const PickPlace& place) {
    if (!isPressed || !place.hit) return ShowStatusMessage(AskForLight);
    const Zuv::Vector<3> light = directionFrom(isDragging());
    // Slashes keep the three numbers apart where the decimal separator is a comma.
    const std::wstring numbers =
        Zuv::LocaliseNumberText(Zuv::FormatWideString(L"%0.3f/%0.3f/%0.3f", light.x, light.y, light.z), L",",
                                Platform::decimalSeparator());
    Views().showStatusMessage(Zuv::FormatWideString(Zuv::MessageText(LightFrom), numbers));
}

void ShadowDirectionPicker::ended(const PickPlace& place, Pick how) {
    HideProgressWindow();
    // A pick can end without a press, and then top and facing don't belong to it.
    if (how != Pick::Cancelled && isPressed && place.hit)
        TheCutoutManager().setShadowDirection(directionFrom(how == Pick::Drag));
    refreshPanels();
}

// ---- The shadows' colour

void ShadowColourPicker::start() {
    if (begin(ColourCursor)) ShowStatusMessage(AskForColour);
}

void ShadowColourPicker::moved(const PickPlace& place) {
    const auto sample = GetPickedSample(true);
    if (!place.hit || !sample) return ShowStatusMessage(AskForColour);
    // The swatch follows the mouse while the document keeps its colour until ended. A palette that
    // was never made isn't made just for this.
    if (CutoutManager* palette = TheApp().ifMade<CutoutManager>())
        palette->setShadowColourSwatch(sample->colour);
    ShowStatusMessage(TakeColour);
}

void ShadowColourPicker::ended(const PickPlace& place, Pick how) {
    HideProgressWindow();
    const auto sample = GetPickedSample(true);
    if (how != Pick::Cancelled && place.hit && sample) TheCutoutManager().setShadowColour(sample->colour);
    // Also needed after cancelling, because moved has already changed the swatch.
    refreshPanels();
}

// ---- Selecting by clicks

void CutoutSelector::start() {
    behind = 0;
    where = {};
    if (begin(SelectCursor)) ShowStatusMessage(AskForCutout);
}

void CutoutSelector::aimAt(const Zuv::Handle<CFloatingCutoutItem>& cutout) {
    // Outlines are redrawn only when the aim changes, not on each mouse move. The cursor below is
    // worked out anyway, as Shift may have changed over the same cutout.
    if (!(cutout == target)) {
        target = cutout;
        if (CFloatingCutoutImp* cutouts = FrontCutouts())
            target ? cutouts->showOutlines({target}) : cutouts->clearOutlines();
    }
    const int cursor = !target || !isShiftDown() ? SelectCursor
                       : target->isSelected()    ? RemoveCursor
                                                 : AddCursor;
    if (Views().toolCursor() != cursor) SetToolCursor(cursor);
}

void CutoutSelector::moved(const PickPlace& place) {
    where = place;
    Zuv::Handle<CFloatingCutoutItem> under;
    const CFloatingCutoutImp* const cutouts = FrontCutouts();
    if (place.hit && place.document && cutouts && cutouts == PlacedCutouts(*place.document))
        cutouts->cutoutAt(under, place.pixel, behind, true);
    // Past the last cutout nothing is found and the count begins again. With two on top of each
    // other, a count of 2 finds none, and the next move aims at the front one.
    if (!under) behind = 0;
    aimAt(under);
    ShowStatusMessage(AskForCutout);
}

void CutoutSelector::stepBehind() {
    ++behind;
    // The mouse hasn't moved, so the place kept from its last move is used again.
    moved(where);
}

void CutoutSelector::ended(const PickPlace& place, Pick how) {
    HideProgressWindow();
    // Copied first, because aimAt(nullptr) clears target together with the outline.
    const Zuv::Handle<CFloatingCutoutItem> chosen = target;
    aimAt(nullptr);
    CFloatingCutoutImp* const cutouts = FrontCutouts();
    if (how == Pick::Cancelled || !place.hit || !cutouts) return refreshPanels();
    const bool adds = isShiftDown();
    // Without Shift the cutout becomes the only selected one. With Shift it changes its own state
    // and the others stay, and a Shift-click beside all cutouts changes nothing.
    if (chosen)
        TheCutoutManager().selectCutout(chosen, !adds || !chosen->isSelected(), !adds);
    else if (!adds)
        cutouts->deselectAll();
    // Makes ready for the next click; a cancelled pick has already returned above.
    start();
    refreshPanels();
}
