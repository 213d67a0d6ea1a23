// What the cutouts of a document share: the light, the shadows, and how they mix with the picture.
#include <algorithm>
#include <cmath>
#include <utility>

#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/cutouts/cutoutpicks.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/storedlight.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/stages/blendtype.h"

// Holds the light, shadow and blending values in two places: the program's current defaults and
// the front document's own copy. Most setters bring their value into range and hand it to choose,
// which writes both copies, notes a change only where the document's value differs, and refreshes
// the palette. Whether shadows are generated is kept apart from these, with the shadow casting,
// and not in the document's copy. The constructor loads the defaults and the destructor puts them
// into the preferences. The regenerate methods bring stale cutouts up to date.
CCutoutManager::CCutoutManager() : picks(std::make_unique<CutoutPicks>()) {
    LoadCutoutDefaults();
    install();
}

CCutoutManager::~CCutoutManager() {
    // Taken from the program's defaults and not from defaults(), which would give a front
    // document's values.
    const CutoutDefaults& d = CurrentCutoutDefaults();
    SetPrefGenerateShadows(CurrentShadowCasting().generatesShadows);
    SetPrefShadowDir(d.lightDirection);
    SetPrefShadowSpread(d.lightSpread);
    SetPrefShadowStrength(d.shadowStrength);
    SetPrefShadowCol(d.shadowColour);
    SetPrefCMBlend(d.blendType);
    SetPrefCMBlendAlpha(d.blendOpacity);
}

const CutoutDefaults& CCutoutManager::defaults() const {
    const CFloatingCutoutImp* const cutouts = FrontCutouts();
    return cutouts ? cutouts->document().cutoutDefaults : CurrentCutoutDefaults();
}

// Only the program's defaults are replaced. The front document keeps its own values, and since
// defaults() prefers those, the palette goes on showing them.
void CCutoutManager::resetDefaults() {
    CutoutDefaults standard;
    // A stored light of zero length has no direction; the standard one then stays.
    if (const CFloatingCutoutImp* cutouts = FrontCutouts())  // the light that its file came with
        if (const Zuv::Vector<3> light = ToVector(cutouts->document().saveOrigin); light.length() > 0)
            standard.lightDirection = LightDirectionAsKept(light);
    CurrentCutoutDefaults() = standard;
    CurrentShadowCasting().generatesShadows = true;
    RefreshCutoutManager();
}

namespace {

// Strength, colour and blending redraw the cutouts as soon as they are chosen. Direction and
// spread don't: nothing is invalidated for them here, and the cutouts wait to be regenerated.
enum class Shows { AtOnce, OnceUpdated };

template <class Value>
void choose(Value CutoutDefaults::*member, const Value& value, Shows shows) {
    CurrentCutoutDefaults().*member = value;
    if (CFloatingCutoutImp* const cutouts = FrontCutouts()) {
        VumoDocument& document = cutouts->document();
        // The exchange stores the new value and yields the old one, so choosing the same value
        // twice neither marks the document nor redraws it.
        if (std::exchange(document.cutoutDefaults.*member, value) != value) {
            KeepCutoutDefaults(document);
            NoteLastingChange(document);
            if (shows == Shows::AtOnce) cutouts->invalidateAllCutouts();
        }
    }
    RefreshCutoutManager();
}

}  // namespace

void CCutoutManager::setShadowDirection(const Zuv::Vector<3>& direction) {
    const double length = direction.length();
    // Zero has no direction and infinity can't be scaled to one; NaN fails the first comparison.
    // Such input leaves the old light in place.
    if (length > 0 && std::isfinite(length))
        choose(&CutoutDefaults::lightDirection, LightDirectionAsKept(direction), Shows::OnceUpdated);
}

void CCutoutManager::setShadowSpread(double spread) {
    constexpr double steps = 1e6;  // as files keep it
    // Rounded to six decimals after clamping: 0.12345678 becomes 0.123457, and 1.7 becomes 1. The
    // value in memory then equals the one read back.
    choose(&CutoutDefaults::lightSpread, float(std::round(std::clamp(spread, 0.0, 1.0) * steps) / steps),
           Shows::OnceUpdated);
}

void CCutoutManager::setShadowStrength(int percent) {
    // Zero is raised to 1 percent, so the strength kept lies between 0.01 and 1.
    choose(&CutoutDefaults::shadowStrength, float(std::clamp(percent, 1, 100)) / 100, Shows::AtOnce);
}

void CCutoutManager::setShadowColour(RgbPixel colour) {
    choose(&CutoutDefaults::shadowColour, colour, Shows::AtOnce);
}

void CCutoutManager::setGeneratesShadows(bool generates) {
    CurrentShadowCasting().generatesShadows = generates;
    RefreshCutoutManager();
}

void CCutoutManager::setBlendMode(int blendType) {
    choose(&CutoutDefaults::blendType, std::clamp(blendType, 0, BlendTypeCount - 1), Shows::AtOnce);
}

void CCutoutManager::setBlendAlphaPercent(int percent) {
    choose(&CutoutDefaults::blendOpacity, float(std::clamp(percent, 1, 100)) / 100, Shows::AtOnce);
}

// ---- Drawn again

void CCutoutManager::regenerateSet(const CutoutSet& set) {
    // Comes before the early return, so it happens even with no document or an empty set.
    EndPointPick(0);
    VumoView* const view = TheApp().frontDocumentView();
    if (!view || set.empty()) return;
    const WaitCursorShown waiting;
    PlacedCutouts(view->document())->refreshStaleCutouts(*view, set);
    ShowCurrentApplicator();
    RefreshCutoutManager();
}

void CCutoutManager::regenerateSelected() { regenerateSet(SelectedCutouts()); }

void CCutoutManager::regenerateAll() {
    CutoutSet visible;
    // Without a front document the set stays empty, and regenerateSet returns early.
    if (const CFloatingCutoutImp* cutouts = FrontCutouts()) cutouts->visibleCutouts(visible);
    regenerateSet(visible);
}
