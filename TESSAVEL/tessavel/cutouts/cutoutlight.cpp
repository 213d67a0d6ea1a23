// What all cutouts share: the light, the shadows, and how they mix with the picture.
#include <algorithm>
#include <cmath>

#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/cutouts/cutoutpicks.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/stages/blendtype.h"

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

void RefreshAllCutoutLayers() {
    for (const auto& document : TheApp().documents())
        if (CFloatingCutoutImp* cutouts = PlacedCutouts(*document)) cutouts->invalidateAllCutouts();
}

void CCutoutManager::shadowsChanged() { RefreshAllCutoutLayers(); }

void CCutoutManager::resetDefaults() {
    CutoutDefaults standard;
    standard.shadowDeferral = CurrentCutoutDefaults().shadowDeferral;
    if (const CFloatingCutoutImp* cutouts = FrontCutouts())  // the light that its file came with
        if (const Zuv::Vector<3> light = ToVector(cutouts->document().saveOrigin); light.length() > 0)
            standard.lightDirection = LightDirectionAsKept(light);
    CurrentCutoutDefaults() = standard;
    RefreshAllCutoutLayers();
    RefreshCutoutManager();
}

namespace {

// Light and colour of the shadows go into files of cutouts, and so into documents. True when it is another.
template <class Value>
bool setShadows(Value CutoutDefaults::*member, const Value& value) {
    Value& now = CurrentCutoutDefaults().*member;
    if (now == value) return false;
    now = value;
    if (const CFloatingCutoutImp* cutouts = FrontCutouts()) KeepCutoutChange(cutouts->document());
    RefreshCutoutManager();
    return true;
}

}  // namespace

void CCutoutManager::setShadowDirection(const Zuv::Vector<3>& direction) {
    const double length = direction.length();
    if (length > 0 && std::isfinite(length))
        setShadows(&CutoutDefaults::lightDirection, LightDirectionAsKept(direction));
}

void CCutoutManager::setShadowSpread(double spread) {
    constexpr double steps = 1e6;  // as files keep it
    setShadows(&CutoutDefaults::lightSpread, float(std::round(std::clamp(spread, 0.0, 1.0) * steps) / steps));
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
    RefreshCutoutManager();
}

void CCutoutManager::setBlendMode(int blendType) {
    CurrentCutoutDefaults().blendType = std::clamp(blendType, 0, BlendTypeCount - 1);
    RefreshAllCutoutLayers();
    RefreshCutoutManager();
}

void CCutoutManager::setBlendAlphaPercent(int percent) {
    CurrentCutoutDefaults().blendOpacity = float(std::clamp(percent, 1, 100)) / 100;
    RefreshAllCutoutLayers();
    RefreshCutoutManager();
}

// ---- Drawn again

void CCutoutManager::regenerateSet(const CutoutSet& set) {
    EndPointPick(0);
    VumoView* const view = TheApp().frontDocumentView();
    if (!view || set.empty()) return;
    const WaitCursorShown waiting;
    PlacedCutouts(view->document())->refreshStaleCutouts(*view, set);
    if (const auto applicator = GetCurrentApplicator()) applicator->activate();
    RefreshCutoutManager();
}

void CCutoutManager::regenerateSelected() { regenerateSet(SelectedCutouts()); }

void CCutoutManager::regenerateAll() {
    CutoutSet visible;
    if (const CFloatingCutoutImp* cutouts = FrontCutouts()) cutouts->visibleCutouts(visible);
    regenerateSet(visible);
}
