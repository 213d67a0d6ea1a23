// One placed cutout goes back to its tool, or to another place.
#include <cmath>

#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/document/document.h"
#include "tvlmain/pseudocursor/hiding.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/units.h"

namespace {
enum Message : std::uint32_t { CutoutLabel = 1101, MoveLabel = 10062, Moving = 10299 };
}

// ---- Its settings

void CCutoutManager::loadCutoutSettings(CFloatingCutoutItemImp& cutout) {
    // Both objects last until the end of the method and so cover the loading as well as the
    // panel's update.
    const PseudoCursorHidden hidden;
    const QuietApp quiet;
    SettingsStore(&cutout.style()).loadTools();
    // Comes after the tools are loaded, because it does nothing unless the toolbox is then in
    // cutout mode.
    showInTool(cutout);
}

void CCutoutManager::showInTool(const CFloatingCutoutItemImp& cutout) {
    SetCutout* const panel = CutoutPanel();
    if (!panel || Toolbox().toolMode != ToolMode::Cutout) return;
    CutoutSettings settings = cutout.settings;
    // Whether it casts a shadow is asked of the cutout itself and replaces the value in its
    // settings. isShownInTool must do the same, or the two would differ right after showing.
    settings.shadows = cutout.castsShadow();
    panel->settings.takeSettings(settings, cutout.isText, cutout.source);
    panel->apply();
}

bool CCutoutManager::isShownInTool(const CFloatingCutoutItemImp& cutout) const {
    const SetCutout* const panel = CutoutPanel();
    if (!panel || Toolbox().toolMode != ToolMode::Cutout || panel->settings.isText != cutout.isText)
        return false;
    // Settings are compared in their stored form: each set is written to a style in a temporary
    // library, and the dictionaries are compared. Only what SaveCutoutSettings writes can make a
    // difference.
    const auto stored = [&](const CutoutSettings& settings) {
        const auto library = Zuv::MakeHandle<StyleLib>(L"*");
        TsvStyle* const style = library->addCategory(nullptr, L"c")->addStyle(L"s");
        SaveCutoutSettings(SettingsStore(style), settings, cutout.isText);
        // Copied in depth, since the temporary library goes away on return.
        return Platform::deepCopy(*style->dictionary());
    };
    CutoutSettings settings = cutout.settings;
    settings.shadows = cutout.castsShadow();
    return Platform::sameContents(stored(panel->settings.current()), stored(settings));
}

// From now on it is what the last stroke has placed.
void CCutoutManager::liftCutout(const Zuv::Handle<CFloatingCutoutItemImp>& original) {
    VumoDocument& document = original->data().mutableDocument();
    // From here on the copy counts, not the original.
    const Zuv::Handle<CFloatingCutoutItemImp> cutout = PlacedCutouts(document)->putCopyInPlaceOf(original);
    PaintingState& state = document.paintingState;
    // There may be no undo buffer; the rest is set up all the same.
    if (const auto undo = state.undoBuffer()) {
        undo->record(CutoutLabel);
        undo->markSameState();  // nobody has changed anything yet
    }
    state.setStrokePoints({cutout->data().strokePoint});
    state.setLastRunWasCutout(true);
    state.setPending(true);
    MakeCurrentCutoutItem(cutout);
    // isEditing compares this with the selected cutout, together with the current item set above.
    editedOrder = cutout->order();
}

// Derived afresh from the selection, the current item and the painting state. Editing therefore
// ends by itself when one of them changes, and no flag has to be reset.
bool CCutoutManager::isEditing() const {
    const CFloatingCutoutImp* const cutouts = FrontCutouts();
    const CFloatingCutoutItemImp* const cutout = cutouts ? cutouts->singleSelectedCutout() : nullptr;
    if (!cutout || cutout->order() != editedOrder || !IsCurrentCutoutItem(*cutout)) return false;
    const PaintingState& state = cutouts->document().paintingState;
    return state.isPending() && state.lastRunWasCutout();
}

void CCutoutManager::editCutoutFromView(const Item& cutout) {
    // Selected first, because the editing works on the single selected cutout.
    selectCutout(cutout, true, true);
    editSelectedCutout();
}

void CCutoutManager::editSelectedCutout() {
    EndPointPick(0);
    CFloatingCutoutImp* const cutouts = FrontCutouts();
    // Held by a handle, because liftCutout puts a copy in its place.
    const Zuv::Handle<CFloatingCutoutItemImp> cutout = cutouts ? cutouts->singleSelectedCutout() : nullptr;
    if (!cutout || !cutout->isVisible() || !cutout->source) return;
    // The settings are read before the original is replaced.
    loadCutoutSettings(*cutout);
    liftCutout(cutout);
}

// ---- Its place

namespace {

// From the world to what the user reads.
double shownUnits(const VumoDocument& document) {
    // With 2 mm to a world unit and a display unit of 10 mm this is 0.2, so 50 in the world reads
    // as 10.
    return MillimetresPerWorldUnit(document.camera) / Zuv::MillimetresPerUnit(GetDisplayUnitType(&document));
}

// How far it hangs from the point on which it was placed, in the world.
Zuv::Vector<3> offsetOf(const CFloatingCutoutItemImp& cutout) {
    const double millimetres = MillimetresPerWorldUnit(cutout.data().document()->camera);
    // The offset is in millimetres: 6 mm at 2 mm to a world unit moves it 3 times the normal.
    return cutout.data().frame.normal * (cutout.settings.offset / millimetres);
}

}  // namespace

bool CCutoutManager::selectedPosition(Zuv::Vector<3>& position) const {
    const CFloatingCutoutImp* const cutouts = FrontCutouts();
    const CFloatingCutoutItemImp* const cutout = cutouts ? cutouts->singleSelectedCutout() : nullptr;
    if (!cutout) return false;
    // The user sees the point on the surface, without the offset. moveSelectedCutout reverses
    // this: an origin of 53 with an offset of 3 and a factor of 0.2 reads as 10, and 10 / 0.2 + 3
    // is 53 again.
    position = (ToVector(cutout->data().frame.origin) - offsetOf(*cutout)) * shownUnits(cutouts->document());
    return true;
}

void CCutoutManager::moveSelectedCutout(const Zuv::Vector<3>& position) {
    EndPointPick(0);
    CFloatingCutoutImp* const cutouts = FrontCutouts();
    const Zuv::Handle<CFloatingCutoutItemImp> cutout = cutouts ? cutouts->singleSelectedCutout() : nullptr;
    if (!cutout || CutoutHost::current().isBusy()) return;
    VumoView& view = *TheApp().frontDocumentView();
    SurfaceFrame frame = cutout->data().frame;
    const Zuv::Point<3> before = frame.origin;
    frame.origin = ToPoint(position / shownUnits(view.document()) + offsetOf(*cutout));
    const auto isMoved = [](double a, double b) {
        // In world units. Converting to display units and back isn't exact, so a difference of
        // 0.0004 on an axis counts as unmoved and 0.001 as moved.
        constexpr double rounding = 0.0005;
        return std::abs(a - b) > rounding;
    };
    if (isMoved(before.x, frame.origin.x) || isMoved(before.y, frame.origin.y) ||
        isMoved(before.z, frame.origin.z)) {
        const ProgressLevel progress(Moving);
        // An undo step is recorded only if MoveCutout gives back another cutout than the one
        // passed in.
        if (!(MoveCutout(cutout, frame, view) == cutout)) RecordCutoutStep(view.document(), MoveLabel);
    }
    // Done even if nothing moved.
    HideProgressWindow();
    RefreshCutoutManager();
}
