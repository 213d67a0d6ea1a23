#include "tessavel/cutouts/cutoutoperations.h"

#include <algorithm>
#include <cmath>

#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/cutouts/cutoutpicks.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tweak/cutouttweaker.h"
#include "toolkit/alerts.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/pseudocursor/hiding.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/units.h"
#include "zuvvumo/channel.h"

using Platform::operator""_code;

namespace {

enum Message : std::uint32_t {
    CutoutLabel = 1101,
    MoveLabel = 10062,
    DeleteLabel = 10223,
    Moving = 10299,
    HiddenOnesGo = 10445,
};

VumoDocument* frontDocument() {
    VumoView* const view = TheApp().frontDocumentView();
    return view ? &view->document() : nullptr;
}

void markFrontModified() {
    if (VumoDocument* document = frontDocument()) document->setModified(true);
}

void refreshPalette() {
    if (CutoutManager* palette = TheApp().ifMade<CutoutManager>()) palette->refresh();
}

// Has composed anew what its shadow covers.
void markShadow(VumoDocument& document, const CFloatingCutoutItem& cutout) {
    const auto shadow = cutout.data().shadow();
    for (int tile = 0; shadow && tile < shadow->slotCount(); ++tile)
        if (!shadow->isEmptyTile(tile)) document.markTileDirty(tile);
}

void showShadows(VumoDocument& document) {
    document.setModified(true);
    DocumentWindows::current().invalidateViews(document, CompositeColour | CutoutShadow);
    refreshPalette();
}

void recordStep(VumoDocument& document, int label) {
    if (const auto undo = document.paintingState.undoBuffer()) undo->record(label);
    document.setModified(true);
}

}  // namespace

CCutoutManager& TheCutoutManager() { return TheApp().lasting<CCutoutManager>(); }

CFloatingCutoutImp* FrontCutouts() {
    const VumoDocument* document = frontDocument();
    return document ? PlacedCutouts(*document) : nullptr;
}

bool HasCutoutSource(const CutoutListItem& item) {
    const auto* cutout = dynamic_cast<const CFloatingCutoutItemImp*>(&item);
    return cutout && cutout->source;
}

void RefreshAllCutoutLayers() {
    for (const auto& document : TheApp().documents())
        if (CFloatingCutoutImp* cutouts = PlacedCutouts(*document)) cutouts->invalidateAllCutouts();
}

CCutoutManager::CCutoutManager() : picks(std::make_unique<CutoutPicks>()) {
    LoadCutoutDefaults();
    install();
}

CCutoutManager::~CCutoutManager() {
    const CutoutDefaults& d = CurrentCutoutDefaults();
    SetPrefGenerateShadows(d.generatesShadows);
    SetPrefShadowDir(d.lightDirection);
    SetPrefShadowSpread(d.lightSpread);
    SetPrefShadowStrength(d.shadowStrength);
    SetPrefShadowCol(d.shadowColour);
    SetPrefCMBlend(d.blendType);
    SetPrefCMBlendAlpha(d.blendOpacity);
}

void CCutoutManager::refreshList(VumoDocument& document) {
    if (&document == frontDocument()) refreshPalette();
}
void CCutoutManager::selectionChanged(VumoDocument*) { refreshPalette(); }

// ---- What all share

void CCutoutManager::resetDefaults() {
    const int deferral = CurrentCutoutDefaults().shadowDeferral;
    CurrentCutoutDefaults() = {};
    CurrentCutoutDefaults().shadowDeferral = deferral;
    RefreshAllCutoutLayers();
    refreshPalette();
}

namespace {

// Light and colour of the shadows go into files of cutouts, and so into documents. True when it is another.
template <class Value>
bool setShadows(Value CutoutDefaults::*member, const Value& value) {
    Value& now = CurrentCutoutDefaults().*member;
    if (now == value) return false;
    now = value;
    markFrontModified();
    refreshPalette();
    return true;
}

}  // namespace

void CCutoutManager::setShadowDirection(const Zuv::Vector<3>& direction) {
    const double length = direction.length();
    if (length > 0 && std::isfinite(length)) setShadows(&CutoutDefaults::lightDirection, direction.unit());
}

void CCutoutManager::setShadowSpread(double spread) {
    setShadows(&CutoutDefaults::lightSpread, float(std::clamp(spread, 0.0, 1.0)));
}

void CCutoutManager::setShadowStrength(int percent) {
    if (setShadows(&CutoutDefaults::shadowStrength, float(std::clamp(percent, 1, 100)) / 100))
        RefreshAllCutoutLayers();
}

void CCutoutManager::setShadowColour(RgbPixel colour) {
    if (setShadows(&CutoutDefaults::shadowColour, colour)) RefreshAllCutoutLayers();
}

void CCutoutManager::setGeneratesShadows(bool generates) {
    CurrentCutoutDefaults().generatesShadows = generates;
    refreshPalette();
}

void CCutoutManager::setBlendMode(int blendType) {
    CurrentCutoutDefaults().blendType = std::clamp(blendType, 0, BlendTypeCount - 1);
    RefreshAllCutoutLayers();
    refreshPalette();
}

void CCutoutManager::setBlendAlphaPercent(int percent) {
    CurrentCutoutDefaults().blendOpacity = float(std::clamp(percent, 1, 100)) / 100;
    RefreshAllCutoutLayers();
    refreshPalette();
}

// ---- One cutout

void CCutoutManager::setCutoutVisible(const Item& cutout, bool visible) {
    CFloatingCutoutImp* const cutouts = FrontCutouts();
    if (!cutout || !cutouts) return;
    cutout->setVisible(visible);
    markFrontModified();
    cutouts->invalidateCutouts({cutout});
    TheCutoutTweaker().followSelection();  // only visible ones are tweaked
    refreshPalette();
}

void CCutoutManager::toggleCutoutShadows(const Zuv::Handle<CFloatingCutoutItemImp>& cutout) {
    VumoDocument* const document = frontDocument();
    if (!cutout || !document) return;
    cutout->setCastsShadow(!cutout->castsShadow());
    markShadow(*document, *cutout);
    showShadows(*document);
}

void CCutoutManager::selectCutout(const Item& cutout, bool selected, bool exclusive) {
    CFloatingCutoutImp* const cutouts = FrontCutouts();
    if (!cutout || !cutouts) return;
    if (exclusive) cutouts->deselectAll();
    cutout->setSelected(selected);
    refreshPalette();
}

void CCutoutManager::deleteCutout(const Item& cutout) {
    CFloatingCutoutImp* const cutouts = FrontCutouts();
    if (!cutout || !cutouts) return;
    cutouts->unmarkAll();
    cutout->setMarked(true);
    deleteMarked(*frontDocument(), *cutouts);
}

void CCutoutManager::deleteMarked(VumoDocument& document, CFloatingCutoutImp& cutouts) {
    CutoutSet gone;
    cutouts.markedCutouts(0, gone);
    cutouts.deleteMarked(false);
    cutouts.invalidateCutouts(gone);
    recordStep(document, DeleteLabel);
    document.paintingState.setPending(false);
}

void CCutoutManager::changeCutout(std::uint32_t command, const Item& cutout) {
    if (!cutout) return;
    switch (command) {
        case "apCt"_code:
            return editCutoutFromView(cutout);
        case "deCt"_code:
            return deleteCutout(cutout);
        case "hiCt"_code:
            setCutoutVisible(cutout, false);
            return selectCutout(cutout, false, false);
        case "seCt"_code:
            return selectCutout(cutout, !cutout->isSelected(), false);
        case "twCt"_code:
            return TheCutoutTweaker().startWith(*cutout);
    }
}

// ---- Changing one with its tool

void CCutoutManager::loadCutoutSettings(CFloatingCutoutItemImp& cutout) {
    const PseudoCursorHidden hidden;
    const QuietApp quiet;
    SettingsStore(&cutout.style()).loadTools();
    SetCutout* const panel = CutoutPanel();
    if (!panel || Toolbox().toolMode != ToolMode::Cutout) return;
    CutoutSettings settings = cutout.settings;
    settings.shadows = cutout.castsShadow();
    panel->settings.takeSettings(settings, cutout.isText, cutout.source);
    panel->apply();
}

// From now on it is what the last stroke has placed.
void CCutoutManager::liftCutout(const Zuv::Handle<CFloatingCutoutItemImp>& cutout) {
    VumoDocument& document = cutout->data().mutableDocument();
    PlacedCutouts(document)->addCutout(cutout);
    recordStep(document, CutoutLabel);
    PaintingState& state = document.paintingState;
    if (const auto undo = state.undoBuffer()) undo->forgetCutout(cutout.get());
    state.setStrokePoints({cutout->data().strokePoint});
    state.setLastRunWasCutout(true);
    state.setPending(true);
    MakeCurrentCutoutItem(cutout);
}

void CCutoutManager::editCutoutFromView(const Item& cutout) {
    selectCutout(cutout, true, true);
    editSelectedCutout();
}

void CCutoutManager::editSelectedCutout() {
    EndPointPick(0);
    CFloatingCutoutImp* const cutouts = FrontCutouts();
    const Zuv::Handle<CFloatingCutoutItemImp> cutout = cutouts ? cutouts->singleSelectedCutout() : nullptr;
    if (!cutout || !cutout->isVisible() || !cutout->source) return;
    loadCutoutSettings(*cutout);
    liftCutout(cutout);
}

// ---- The selected ones

CCutoutManager::Selection CCutoutManager::selectionState() const {
    Selection state;
    const CFloatingCutoutImp* const cutouts = FrontCutouts();
    if (!cutouts) return state;
    CutoutSet selected;
    cutouts->selectedCutouts(selected);
    for (const auto& cutout : selected) {
        (cutout->isVisible() ? state.someVisible : state.someHidden) = true;
        (HasCutoutSource(*cutout) ? state.someWithSource : state.someWithoutSource) = true;
    }
    state.count = int(selected.size());
    return state;
}

void CCutoutManager::setSelectedVisible(bool visible) {
    CFloatingCutoutImp* const cutouts = FrontCutouts();
    if (!cutouts) return;
    const WaitCursorShown waiting;
    CutoutSet selected;
    cutouts->selectedCutouts(selected);
    for (const auto& cutout : selected) cutout->setVisible(visible);
    markFrontModified();
    cutouts->invalidateCutouts(selected);
    TheCutoutTweaker().followSelection();
    refreshPalette();
}

void CCutoutManager::toggleSelectedVisible() { setSelectedVisible(!selectionState().someVisible); }

void CCutoutManager::setSelectedShadows(bool shadows) {
    CFloatingCutoutImp* const cutouts = FrontCutouts();
    if (!cutouts) return;
    CutoutSet selected;
    cutouts->selectedCutouts(selected);
    for (const auto& cutout : selected) {
        auto* const item = dynamic_cast<CFloatingCutoutItemImp*>(cutout.get());
        if (!item || item->castsShadow() == shadows) continue;
        item->setCastsShadow(shadows);
        markShadow(*frontDocument(), *item);
    }
    if (!selected.empty()) showShadows(*frontDocument());
}

void CCutoutManager::groupSelected() {
    EndPointPick(0);
    if (CFloatingCutoutImp* cutouts = FrontCutouts()) cutouts->groupSelection();
    markFrontModified();
}

void CCutoutManager::ungroupSelected() {
    EndPointPick(0);
    if (CFloatingCutoutImp* cutouts = FrontCutouts()) cutouts->ungroupSelection();
    markFrontModified();
}

void CCutoutManager::deleteSelected() {
    if (selectionState().count == 0) return;
    EndPointPick(0);
    FrontCutouts()->markSelection();
    deleteMarked(*frontDocument(), *FrontCutouts());
}

void CCutoutManager::mergeSelected(bool intoCurrentLayer) {
    EndPointPick(0);
    const Selection selection = selectionState();
    if (selection.count == 0) return;
    if ((selection.someHidden || selection.someWithoutSource) &&
        !AlertMessage(HiddenOnesGo, AlertKind::CautionWithCancel))
        return;
    VumoDocument& document = *frontDocument();
    FrontCutouts()->markSelection();
    DoDocumentOperation(document.paintingState, DocumentOperation::MergeCutouts, intoCurrentLayer);
    FrontCutouts()->refreshList();
    DocumentWindows::current().updateViews(document, false);
}

// ---- Its place

namespace {

// From the world to what the user reads.
double shownUnits(const VumoDocument& document) {
    return MillimetresPerWorldUnit(document.camera) / Zuv::MillimetresPerUnit(GetDisplayUnitType(&document));
}

// How far it hangs from the point on which it was placed, in the world.
Zuv::Vector<3> offsetOf(const CFloatingCutoutItemImp& cutout) {
    const double millimetres = MillimetresPerWorldUnit(cutout.data().document()->camera);
    return cutout.data().frame.normal * (cutout.settings.offset / millimetres);
}

}  // namespace

bool CCutoutManager::selectedPosition(Zuv::Vector<3>& position) const {
    const CFloatingCutoutImp* const cutouts = FrontCutouts();
    const CFloatingCutoutItemImp* const cutout = cutouts ? cutouts->singleSelectedCutout() : nullptr;
    if (!cutout) return false;
    position = (ToVector(cutout->data().frame.origin) - offsetOf(*cutout)) * shownUnits(*frontDocument());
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
        constexpr double rounding = 0.0005;
        return std::abs(a - b) > rounding;
    };
    if (isMoved(before.x, frame.origin.x) || isMoved(before.y, frame.origin.y) ||
        isMoved(before.z, frame.origin.z)) {
        const ProgressLevel progress(Moving);
        if (!(MoveCutout(cutout, frame, view) == cutout)) recordStep(view.document(), MoveLabel);
        view.document().paintingState.setPending(false);
    }
    HideProgressWindow();
    refreshPalette();
}

// ---- Light and shadows

void CCutoutManager::regenerateSet(const CutoutSet& set) {
    EndPointPick(0);
    VumoView* const view = TheApp().frontDocumentView();
    if (!view || set.empty()) return;
    const WaitCursorShown waiting;
    PlacedCutouts(view->document())->refreshStaleCutouts(*view, set);
    if (const auto applicator = GetCurrentApplicator()) applicator->activate();
    refreshPalette();
}

void CCutoutManager::regenerateSelected() {
    CutoutSet selected;
    if (const CFloatingCutoutImp* cutouts = FrontCutouts()) cutouts->selectedCutouts(selected);
    regenerateSet(selected);
}

void CCutoutManager::regenerateAll() {
    CutoutSet visible;
    if (const CFloatingCutoutImp* cutouts = FrontCutouts()) cutouts->visibleCutouts(visible);
    regenerateSet(visible);
}
