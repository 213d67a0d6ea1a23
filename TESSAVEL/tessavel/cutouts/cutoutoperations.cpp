/*
 * Commands on cutouts take the front document's set through FrontCutouts, change one cutout or the
 * selected ones, and then report the change. Showing and shadow casting meet in show and
 * castShadows, which both finish with renewShadows. Deleting and merging put marks on the cutouts
 * first and then run an operation on what is marked, so the marks must be right at that moment.
 * Deleting records an undo step, whereas visibility, shadows and grouping are noted as lasting
 * changes outside undo.
 */
#include "tessavel/cutouts/cutoutoperations.h"

#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tweak/cutouttweaker.h"
#include "toolkit/alerts.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/documentoperation.h"
#include "zuvvumo/channel.h"

using Platform::operator""_code;

CCutoutManager& TheCutoutManager() { return TheApp().lasting<CCutoutManager>(); }

CFloatingCutoutImp* FrontCutouts() {
    const VumoView* const view = TheApp().frontDocumentView();
    return view ? PlacedCutouts(view->document()) : nullptr;
}

// Without a front document the set stays empty, so callers can loop over it or count it without a
// check of their own.
CutoutSet SelectedCutouts() {
    CutoutSet selected;
    if (const CFloatingCutoutImp* cutouts = FrontCutouts()) cutouts->selectedCutouts(selected);
    return selected;
}

bool HasCutoutSource(const CutoutListItem& item) {
    const auto* cutout = PlacedItem(&item);
    return cutout && cutout->source;
}

void RecordCutoutStep(VumoDocument& document, int label) {
    // A document without an undo buffer still counts as modified.
    if (const auto undo = document.paintingState.undoBuffer()) undo->record(label);
    document.setModified(true);
}

void CCutoutManager::selectionChanged(VumoDocument*) { RefreshCutoutManager(); }

// ---- Whether they show, and cast shadows

namespace {

// After a change of these. Blurred models are drawn with the shadow that they cast on themselves.
void renewShadows(CFloatingCutoutImp& cutouts, const CutoutSet& changed) {
    // Another one waits for Update.
    const Zuv::Vector<3>& light = cutouts.document().cutoutDefaults.lightDirection;
    CutoutSet blurred;
    for (const auto& cutout : changed)
        if (const auto* item = PlacedItem(cutout.get());
            item && item->data().light.direction == light &&
            item->shadingStatus() == CFloatingCutoutItem::Shading::RenderAgain)
            blurred.insert(cutout);
    // With no blurred model to draw again, casting the shadows anew is enough. Otherwise the view
    // can be dereferenced below, because both callers got these cutouts from FrontCutouts, which
    // needs a front view.
    if (blurred.empty()) return cutouts.renewShadows();
    cutouts.refreshStaleCutouts(*TheApp().frontDocumentView(), blurred);
}

void show(const CutoutSet& set, bool visible) {
    CFloatingCutoutImp* const cutouts = FrontCutouts();
    if (!cutouts || set.empty()) return;
    const WaitCursorShown waiting;
    for (const auto& cutout : set) cutout->setVisible(visible);
    NoteLastingChange(cutouts->document());
    cutouts->invalidateCutouts(set);
    // Has to follow setVisible, since hiding or showing a cutout also changes where shadows can
    // fall.
    renewShadows(*cutouts, set);
    TheCutoutTweaker().followSelection();  // only visible ones are tweaked
    DocumentChanged(cutouts->document(), Changed::Cutouts);
}

void castShadows(const CutoutSet& set, bool casts) {
    CFloatingCutoutImp* const cutouts = FrontCutouts();
    if (!cutouts || set.empty()) return;
    VumoDocument& document = cutouts->document();
    for (const auto& cutout : set) {
        auto* const item = PlacedItem(cutout.get());
        // One that already has the wanted state is passed over, so its tiles aren't marked for
        // nothing.
        if (!item || item->castsShadow() == casts) continue;
        item->setCastsShadow(casts);
        const auto shadow = item->data().shadow();
        // Testing the shadow in the condition covers a cutout that has none yet. Of 12 slots with
        // 9 empty ones, 3 tiles become dirty.
        for (int tile = 0; shadow && tile < shadow->slotCount(); ++tile)
            if (!shadow->isEmptyTile(tile)) document.markTileDirty(tile);
    }
    NoteLastingChange(document);
    DocumentChanged(document, CompositeColour | CutoutShadow);
    renewShadows(*cutouts, set);
    DocumentChanged(document, Changed::Cutouts);
}

}  // namespace

void CCutoutManager::setCutoutVisible(const Item& cutout, bool visible) { show({cutout}, visible); }
void CCutoutManager::setSelectedVisible(bool visible) { show(SelectedCutouts(), visible); }
// One visible cutout is enough to hide the whole selection. With two visible and one hidden, the
// first call hides all three and the second shows all three.
void CCutoutManager::toggleSelectedVisible() { setSelectedVisible(!selectionState().someVisible); }

void CCutoutManager::toggleCutoutShadows(const Item& cutout) {
    castShadows({cutout}, !cutout->castsShadow());
}
void CCutoutManager::setSelectedShadows(bool shadows) { castShadows(SelectedCutouts(), shadows); }

// ---- Selecting and grouping

CCutoutManager::Selection CCutoutManager::selectionState() const {
    Selection state;
    for (const auto& cutout : SelectedCutouts()) {
        // Both flags of a pair can be true at once: two visible cutouts and a hidden one give a
        // count of 3 with someVisible and someHidden set.
        ++state.count;
        (cutout->isVisible() ? state.someVisible : state.someHidden) = true;
        (HasCutoutSource(*cutout) ? state.someWithSource : state.someWithoutSource) = true;
    }
    return state;
}

void CCutoutManager::selectCutout(const Item& cutout, bool selected, bool exclusive) {
    CFloatingCutoutImp* const cutouts = FrontCutouts();
    if (!cutouts) return;
    // Comes before setSelected, as deselecting afterwards would drop the chosen cutout too.
    if (exclusive) cutouts->deselectAll();
    cutout->setSelected(selected);
    RefreshCutoutManager();
}

// Grouping and ungrouping differ just in the member function that is passed in. A running pick is
// ended before the list is rearranged.
void CCutoutManager::regroupSelected(void (CFloatingCutoutImp::*regroup)()) {
    EndPointPick(0);
    CFloatingCutoutImp* const cutouts = FrontCutouts();
    if (!cutouts) return;
    (cutouts->*regroup)();
    NoteLastingChange(cutouts->document());
}
void CCutoutManager::groupSelected() { regroupSelected(&CFloatingCutoutImp::groupSelection); }
void CCutoutManager::ungroupSelected() { regroupSelected(&CFloatingCutoutImp::ungroupSelection); }

// ---- Deleting and merging

namespace {

void deleteMarked(CFloatingCutoutImp& cutouts) {
    constexpr int label = 10223;
    CutoutSet gone;
    // Gathered before the deletion, because afterwards the marks can no longer tell which areas
    // must be redrawn.
    cutouts.markedCutouts(0, gone);
    cutouts.deleteMarked(false);
    cutouts.invalidateCutouts(gone);
    RecordCutoutStep(cutouts.document(), label);
}

}  // namespace

void CCutoutManager::deleteCutout(const Item& cutout) {
    CFloatingCutoutImp* const cutouts = FrontCutouts();
    if (!cutouts) return;
    // Marks left from something else would be deleted along with this cutout.
    cutouts->unmarkAll();
    cutout->setMarked(true);
    deleteMarked(*cutouts);
}

void CCutoutManager::deleteSelected() {
    // A count above zero also proves that there is a front document, which the dereference below
    // relies on.
    if (selectionState().count == 0) return;
    EndPointPick(0);
    FrontCutouts()->markSelection();
    deleteMarked(*FrontCutouts());
}

void CCutoutManager::mergeSelected(bool intoCurrentLayer) {
    constexpr std::uint32_t hiddenOnesGo = 10445;
    EndPointPick(0);
    const Selection selection = selectionState();
    if (selection.count == 0) return;
    // Asked before anything is marked, so cancelling leaves the cutouts as they were.
    if ((selection.someHidden || selection.someWithoutSource) &&
        !AlertMessage(hiddenOnesGo, AlertKind::CautionWithCancel))
        return;
    CFloatingCutoutImp& cutouts = *FrontCutouts();
    cutouts.markSelection();
    DoDocumentOperation(cutouts.document().paintingState, DocumentOperation::MergeCutouts, intoCurrentLayer);
}

// ---- The picture's menu

void CCutoutManager::changeCutout(std::uint32_t command, const Item& cutout) {
    switch (command) {
        case "apCt"_code:
            return editCutoutFromView(cutout);
        case "deCt"_code:
            return deleteCutout(cutout);
        case "hiCt"_code:
            setCutoutVisible(cutout, false);
            // A hidden cutout also leaves the selection, while the others stay selected because
            // exclusive is false.
            return selectCutout(cutout, false, false);
        case "seCt"_code:
            return selectCutout(cutout, !cutout->isSelected(), false);
        case "twCt"_code:
            return TheCutoutTweaker().startWith(*cutout);
    }
}
