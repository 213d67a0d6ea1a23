/*
 * Changes the tool, effect, locks, optional stages and colour, and tells the windows that watch.
 * An operation typically writes ToolboxState first and then calls an Apply function, which reads
 * it to rebuild a stage of the engine. Guards of ToolboxChange nest across these calls, so
 * watchers hear once, when the outermost one ends and the state is complete. QuietToolbox holds
 * them back for longer. The functions at the end derive from the same state what the tool in use
 * can have.
 */
#include "tessavel/tools/toolbox.h"

#include <algorithm>
#include <vector>

#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/navigator/navigator.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/fade/setfade.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/toolboxstages.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/multifill/runflags.h"
#include "tvlmain/preferences/preferences.h"

// ---- Windows that watch

namespace {

// Not owned. Watchers enter and remove themselves, so none stays in the list beyond its life.
std::vector<ToolboxWatcher*> watchers;
int changesUnderWay = 0;  // these two count guards that live
int quiet = 0;

}  // namespace

ToolboxWatcher::ToolboxWatcher() { watchers.push_back(this); }
ToolboxWatcher::~ToolboxWatcher() { std::erase(watchers, this); }

void NotifyToolboxWatchers() {
    // Nothing is queued. The end of the outermost ToolboxChange asks again, and watchers read the
    // whole state rather than a list of changes.
    if (changesUnderWay || quiet || MultiFillRunning) return;
    // By index, as a watcher may create another one in its answer: push_back can move the storage,
    // which would leave iterators invalid.
    for (std::size_t i = 0; i < watchers.size(); ++i) watchers[i]->toolboxChanged();
}

ToolboxChange::ToolboxChange() { ++changesUnderWay; }
ToolboxChange::~ToolboxChange() {
    // Counted down first, or the guard would block its own notification. With two nested guards
    // the inner one leaves 1 and nothing happens; the outer one leaves 0 and the watchers are
    // called.
    --changesUnderWay;
    NotifyToolboxWatchers();
}

bool IsToolboxQuiet() { return quiet; }
QuietToolbox::QuietToolbox() { ++quiet; }
QuietToolbox::~QuietToolbox() {
    if (--quiet) return;
    // Binds what the panels do in catchUp into one notification. It also makes up for those that
    // were held back, even if no panel changes anything.
    const ToolboxChange change;
    for (CToolUI* panel : AllToolPanels()) panel->catchUp();
}

// ---- Tool, effect and locks

namespace {

// Handles that show in the picture belong to the tools as they were: with other ones, the next drag would
// change what was painted before.
void endPick() {
    if (!CutoutHost::current().isBusy()) EndPointPick(0);
}
template <class Panel>
void endPickOf(const Panel* panel) {
    // Only this panel's own picking ends; one that belongs to another panel goes on.
    if (panel && panel->isPicking()) EndPointPick(0);
}

}  // namespace

void ChooseTool(ToolMode mode, bool show) {
    if (mode == ToolMode::ColourPick) return ToggleColourPick(show);
    // Before endPick, so that a refused choice leaves the picking in progress alone.
    if (!IsAvailable(mode)) return;
    const ToolboxChange change;
    endPick();
    // Set before SetToolState, which would otherwise bring out the panel of the old effect instead
    // of the tool's.
    Toolbox().effectType = EffectType::Paint;
    SetToolState(mode, show);
}

void ChooseEffect(EffectType type, bool show) {
    if (!IsAvailable(type)) return;
    const ToolboxChange change;
    endPick();
    Toolbox().effectType = type;
    ApplyEffectType(show);
}

void SetToolState(ToolMode mode, bool show) {
    if (mode == ToolMode::ColourPick) return ToggleColourPick(show);
    if (!IsAvailable(mode)) return;
    const ToolboxChange change;
    Toolbox().toolMode = mode;
    SetToolboxMode(show);
    DeselectCutouts();
    if (!OnlyLooks(mode)) return;

    ShowNavigator();
    // The zoom changes only with show. A plain choice of such a tool leaves the view as it is.
    VumoView* view = show ? TheApp().frontDocumentView() : nullptr;
    if (!view) return;
    bool resizesWindow = true;
    GetPrefFitWindowResize(resizesWindow);
    if (mode == ToolMode::Pan)
        view->zoomToFit(resizesWindow);
    else
        view->setZoom({1, 1}, nullptr, false, true);
}

void SetLocks(int mask) {
    const ToolboxChange change;
    Toolbox().lockMask = mask;
    ApplyLocks(false);
}

void ToggleLock(LockBits lock, bool force) {
    const ToolboxChange change;
    int& mask = Toolbox().lockMask;
    // Other locks stay as they are. With a mask of 5 and lock 1, toggling gives 4 and forcing
    // gives 5.
    mask = force ? mask | lock : mask ^ lock;
    ApplyLocks(force);
}

void ClearLocks() { SetLocks(0); }

// ---- Optional stages

void ToggleFog(int group, bool force) {
    const ToolboxChange change;
    ToolboxState& toolbox = Toolbox();
    // Must come before the state is written, as it compares with the old one. Picking goes on only
    // if force meets a group that already shows, where nothing changes.
    if (!force || !toolbox.fogOn || toolbox.fogGroup != group) endPickOf(FogPanel());
    // Needs the old group, so fogGroup is written after it. While group 0 shows, a call with 0
    // turns fog off, and a call with 1 leaves it on and switches over.
    toolbox.fogOn = force || !toolbox.fogOn || toolbox.fogGroup != group;
    toolbox.fogGroup = group;
    ApplyFog(force);
}

namespace {

void setTexture(bool on, bool show) {
    const ToolboxChange change;
    if (!on) endPickOf(TexturePanel());
    Toolbox().textureOn = on;
    ApplyTexture(show);
    ApplyRecolour();
}

void setGrain(bool on, bool show) {
    const ToolboxChange change;
    Toolbox().grainOn = on;
    ApplyGrain(show);
}

int percentage(int value, int least = 0) { return std::clamp(value, least, 100); }

}  // namespace

void ToggleTexture(bool show) { setTexture(!Toolbox().textureOn, show); }
void EnableTexture(bool show) { setTexture(true, show); }
void ToggleGrain(bool show) { setGrain(!Toolbox().grainOn, show); }
void EnableGrain(bool show) { setGrain(true, show); }

void SetTextureOpacity(int percent) {
    const ToolboxChange change;
    // No stage is rebuilt here; the end of the guard has the windows follow.
    Toolbox().textureOpacity = percentage(percent);
}

void SetCutoutOpacity(int percent) {
    const ToolboxChange change;
    Toolbox().cutoutOpacity = percentage(percent);
}

void SetBlendMode(int mode) {
    // No guard is needed: ApplyBlend opens one after the value is written, so windows read the new
    // mode.
    Toolbox().blendMode = mode;
    ApplyBlend();
}

void SetFade(int percent) {
    Toolbox().fade = percentage(percent, 1);
    ApplyBlend();
}

// ---- Colour

void ShowToolboxColour(RgbPixel colour) {
    // Not held back by the two counts, unlike toolboxChanged; SetRecolourColour therefore checks
    // for quiet itself.
    for (std::size_t i = 0; i < watchers.size(); ++i) watchers[i]->showColour(colour);
}

void SetRecolourColour(RgbPixel colour) {
    Toolbox().recolourColour = colour;
    ApplyRecolour();
    if (!CutoutHost::current().isBusy() && !quiet) ShowToolboxColour(colour);
}

void SetRecolourAmount(int percent) {
    Toolbox().recolourAmount = percentage(percent);
    ApplyRecolour();
}

void SetFilterAmount(int percent) {
    if (Toolbox().filterAmount == percent) return;
    Toolbox().filterAmount = percentage(percent);
    ApplyRecolour();
}

void SetRecolourSuspended(bool suspended) {
    if (Toolbox().recolourSuspended == suspended) return;
    Toolbox().recolourSuspended = suspended;
    // More than the recolouring depends on this: TakesPaintAway reads it, so texture and blending
    // are rebuilt as well.
    ApplyEffectType(false);
}

// ---- What the tool in use has a need for

bool IsPaintingMode() { return IsPaintingTool(Toolbox().toolMode); }

bool RecolourAvailable() {
    const ToolMode mode = Toolbox().toolMode;
    const EffectType effect = Toolbox().effectType;
    // Relies on the order of EffectType: the effects before Restore recolour with any painting
    // tool. From Restore on it depends on the tool: Restore with Light gives true, Restore with
    // MultiCutout false.
    if (effect < EffectType::Restore) return IsPaintingMode();
    return mode == ToolMode::Cutout || mode == ToolMode::Light ||
           (mode == ToolMode::MultiCutout && effect != EffectType::Restore);
}

bool ColourPickAvailable() {
    const ToolMode mode = Toolbox().toolMode;
    if (CutoutHost::current().isBusy()) return false;
    return Toolbox().effectType != EffectType::Restore || !IsPaintingMode() || mode == ToolMode::Cutout ||
           mode == ToolMode::Light;
}

bool TextureAvailable() {
    return Toolbox().effectType != EffectType::Restore && IsPaintingMode() &&
           !PlacesCutouts(Toolbox().toolMode);
}

bool OpacityAvailable() {
    const ToolMode mode = Toolbox().toolMode;
    if (mode == ToolMode::MultiCutout) return true;
    if (mode == ToolMode::Cutout) {
        const auto* const cutout = dynamic_cast<const Cutout*>(GetCurrentApplicator().get());
        // The cast gives null for no applicator or one of another type, and the answer is then
        // false.
        return cutout && cutout->usesColourStrength();
    }
    return IsPaintingMode() && Toolbox().effectType != EffectType::Restore && Toolbox().textureOn &&
           GetCurrentTextureTool();
}
