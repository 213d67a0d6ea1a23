/*
 * Stores the toolbox in styles and preferences, loads it again, and puts it back to its first
 * values. One string, "ToolState", holds six numbers in a fixed order that reading and writing
 * share; colour, fog and percentages have keys of their own. Loading changes only what the store's
 * field mask covers, translates what older versions wrote, and calls SetToolboxMode once at the
 * end to build the stages. Resets work on the same state and likewise apply it afterwards. At the
 * start the panels must exist before the first reset.
 */
#include <algorithm>
#include <cwchar>

#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolboxstages.h"
#include "tessavel/tools/toolpanels.h"
#include "tvlmain/brush/stampstorage.h"
#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/program.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/styles/settingsstore.h"
#include "zuvcore/format.h"

// The toolbox in styles and preferences, and as it is at first.

namespace {

constexpr const wchar_t* Section = L"Toolbox";

// Red lies in the lowest byte: red 1, green 2, blue 3 give 1 + 512 + 196608 = 197121. Unpacking
// cuts each shifted value down to its low byte.
int packed(RgbPixel c) { return c.red | c.green << 8 | c.blue << 16; }
RgbPixel unpacked(int c) { return {std::uint8_t(c), std::uint8_t(c >> 8), std::uint8_t(c >> 16)}; }

// The numbers of "ToolState". Absent leaves alone what it stands for.
struct StoredState {
    static constexpr int Absent = -1;
    int tool = Absent, locks = Absent, effect = Absent, texture = Absent, grain = Absent, blend = Absent;

    explicit StoredState(const SettingsStore& store) {
        // Reading stops at the first number that is missing, and the rest stay Absent: "4,0,1"
        // sets tool, locks and effect only. The order must match that in SaveToolboxState.
        std::swscanf(store.getString(Section, L"ToolState", L"").c_str(), L"%d,%d,%d,%d,%d,%d", &tool, &locks,
                     &effect, &texture, &grain, &blend);
    }
};

constexpr int OldFogEffect = 2;  // older versions knew fog as an effect,
constexpr int OldLightFog = 3;   // and light as fog

bool carriesEffects(ToolMode mode) { return StyleFieldsForMode(mode, false) & EffectField; }

// Returns whether the effect of an old style was fog.
bool loadEffect(const StoredState& stored, bool withTool) {
    ToolboxState& toolbox = Toolbox();
    const bool wasFog = stored.effect == OldFogEffect;
    if (wasFog) toolbox.effectType = EffectType::Paint;
    // A code that no available effect has leaves effectType as it was.
    for (const EffectRow& effect : Effects())
        if (effect.storedCode == stored.effect && IsAvailable(effect.type)) toolbox.effectType = effect.type;
    if (withTool && toolbox.effectType != EffectType::Paint) {
        // The effect is kept only if styles of the stored tool carry one; otherwise the tool is
        // loaded with plain paint.
        if (carriesEffects(ToolMode(stored.tool)))
            ToolPanel(toolbox.effectType)->setMode(toolbox.toolMode);
        else
            toolbox.effectType = EffectType::Paint;
    }
    return wasFog;
}

void loadCutoutOpacity(const SettingsStore& store, int version) {
    // Not -1, as SaveToolboxState writes that for a cutout whose opacity has no use.
    constexpr int absent = -2;
    int opacity = store.getInt(Section, L"Cutout", absent);
    if (opacity == absent && version == 1) opacity = store.getInt(Section, L"Tex", absent);
    // A number out of range counts as full opacity and isn't brought to the nearest limit: -1
    // gives 100, not 0.
    if (opacity != absent) Toolbox().cutoutOpacity = opacity < 0 || opacity > 100 ? 100 : opacity;
}

}  // namespace

void LoadRecolourColour(const SettingsStore& store) {
    // The present colour is the default, so a store without the key changes nothing.
    if (store.fieldMask() & ColourField)
        SetRecolourColour(unpacked(store.getInt(Section, L"Col", packed(Toolbox().recolourColour))));
}

void LoadToolboxState(const SettingsStore& store) {
    if (!store.hasStyle()) return;
    const ToolboxChange change;
    // Declared after the ToolboxChange and so destroyed before it: when the windows are told,
    // loading is over.
    const LoadingState loading;
    ToolboxState& toolbox = Toolbox();
    const std::uint32_t fields = store.fieldMask();
    const int version = store.settingsVersion();
    const StoredState stored(store);
    // A missing key keeps the present value, and a number out of range goes to the nearest limit.
    const auto percentage = [&](const wchar_t* key, int now, int least) {
        return std::clamp(store.getInt(Section, key, now), least, 100);
    };

    bool fog = version != 1 && store.getInt(Section, L"Fog", toolbox.fogOn);
    const bool hasEffect = (fields & EffectField) && stored.effect != StoredState::Absent;
    // In version 1 the effect tells whether there was fog, so the flag is cleared here, and the
    // "Fog" key isn't used for it above.
    if (version == 1 && hasEffect) toolbox.fogOn = false;
    const bool hasTool = (fields & ToolField) && stored.tool != StoredState::Absent;
    if (hasTool) {
        // Before the tool is written, since the end of picking may itself put back an earlier one.
        if (!CutoutHost::current().isBusy()) EndPointPick(0);
        // A tool that isn't available leaves the present one in use, but the effect still goes
        // back to Paint.
        if (IsAvailable(ToolMode(stored.tool))) toolbox.toolMode = ToolMode(stored.tool);
        if (toolbox.toolMode == ToolMode::Brush && IsStampAsBrush(store)) toolbox.toolMode = ToolMode::Stamp;
        toolbox.effectType = EffectType::Paint;
    }
    // The upper limit is all four locks together: a larger number sets them all, a negative one
    // none.
    if ((fields & MatteField) && stored.locks != StoredState::Absent)
        toolbox.lockMask =
            std::clamp(stored.locks, 0, PlaneLock | MaterialLock | ColourLock | OrientationLock);

    if ((fields & FogField) && store.getInt(Section, L"Fog", 0) == OldLightFog) {
        if (IsAvailable(ToolMode::Light)) toolbox.toolMode = ToolMode::Light;
        toolbox.effectType = EffectType::Paint;
        fog = false;
    } else if (hasEffect && loadEffect(stored, hasTool)) {
        SettingsStore(store).addStyleFields(FogField);
        fog = true;
    }
    if (fields & FogField) {
        toolbox.fogOn = fog;
        // "Fog" holds 0 for off and otherwise the group plus one: 2 gives group 1, and 1 or a
        // missing key gives group 0.
        if (fog) toolbox.fogGroup = store.getInt(Section, L"Fog", 1) == 2;
    }
    if (fields & ColourField) {
        toolbox.recolourAmount = percentage(L"Res", toolbox.recolourAmount, 0);
        LoadRecolourColour(store);
    }
    if (fields & TextureField) {
        if (stored.texture != StoredState::Absent) toolbox.textureOn = stored.texture != 0;
        toolbox.textureOpacity = percentage(L"Tex", toolbox.textureOpacity, 0);
    }
    // Goes by the tool in the store, as that one decided under which key the opacity was saved.
    if (PlacesCutouts(ToolMode(stored.tool))) loadCutoutOpacity(store, version);
    if ((fields & GrainField) && stored.grain != StoredState::Absent) toolbox.grainOn = stored.grain != 0;
    if (fields & BlendField) {
        const bool isKnown = stored.blend >= 0 && stored.blend < BlendTypeCount;
        // A number outside the known modes falls back to mode 0, while an absent one keeps the
        // present mode.
        if (stored.blend != StoredState::Absent) toolbox.blendMode = isKnown ? stored.blend : 0;
        toolbox.fade = percentage(L"Fad", toolbox.fade, 1);
    }
    // Only now, when all fields are written, since the stages are built from them.
    SetToolboxMode(false);
    if (hasTool) DeselectCutouts();
}

void SaveToolboxState(const SettingsStore& store) {
    if (!store.hasStyle()) return;
    const ToolboxState& toolbox = Toolbox();
    // A mode that FindTool doesn't know is stored as Brush, so that loading finds a tool.
    const ToolMode mode = FindTool(toolbox.toolMode) ? toolbox.toolMode : ToolMode::Brush;
    const EffectRow* effect = FindEffect(toolbox.effectType);
    store.putString(Section, L"ToolState",
                    Zuv::FormatWideString(L"%d,%d,%d,%d,%d,%d", int(mode), toolbox.lockMask,
                                          effect ? effect->storedCode : 0, int(toolbox.textureOn),
                                          int(toolbox.grainOn), toolbox.blendMode));
    store.putInt(Section, L"Fog", toolbox.fogOn ? toolbox.fogGroup + 1 : 0);
    store.putInt(Section, L"Col", packed(toolbox.recolourColour));
    // Only one of the two opacities is written. A style of a cutout tool has no "Tex" from here,
    // so loading it keeps the texture's opacity.
    if (mode == ToolMode::MultiCutout)
        store.putInt(Section, L"Cutout", toolbox.cutoutOpacity);
    else if (mode == ToolMode::Cutout)
        store.putInt(Section, L"Cutout", OpacityAvailable() ? toolbox.cutoutOpacity : -1);
    else
        store.putInt(Section, L"Tex", toolbox.textureOpacity);
    store.putInt(Section, L"Fad", toolbox.fade);
    store.putInt(Section, L"Res", toolbox.recolourAmount);
}

std::uint32_t StyleFieldsForCurrentMode() {
    return StyleFieldsForMode(Toolbox().toolMode, IsToolPanelActive(PanelIndex::Restore));
}

// ---- Start and end

void SetUpTools() {
    // First, because the reset looks up panels and applies them.
    CreateToolPanels();
    ResetToolbox();
    bool wanted = true;
    GetPrefLoadSettings(wanted);
    if (!wanted) return;
    const SettingsStore lastRun;
    LoadRecolourColour(lastRun);
    LoadToolPanels(lastRun);
    if (CToolUI* fill = ToolPanel(PanelIndex::Fill)) fill->load();  // the reset has changed it
}

void SaveToolboxOnQuit() {
    // Ends the picking, so that the tool before it is stored and not the picking itself.
    if (Toolbox().toolMode == ToolMode::ColourPick) ToggleColourPick();
    const auto live = Zuv::MakeHandle<TsvStyle>();  // stands for the preferences
    SaveToolboxState(SettingsStore(live.get()));
}

// ---- As it is at first

void ResetToolbox() {
    const ToolboxChange change;
    // Before the state is replaced, as it may write an earlier tool into it.
    EndPointPick(0);
    ToolboxState first;
    // These three outlive the reset: the colour, the amount of the filter, and whether the pen is
    // turned round at the moment.
    first.recolourColour = Toolbox().recolourColour;
    first.filterAmount = Toolbox().filterAmount;
    first.recolourSuspended = Toolbox().recolourSuspended;
    Toolbox() = first;
    if (CToolUI* fill = ToolPanel(PanelIndex::Fill)) fill->reset(false);
    SetToolboxMode(false);
}

// Tool, effect, locks and colour stay. Only the stages that change are rebuilt, after flags,
// percentages and panels have their first values.
void ResetStages() {
    const ToolboxChange change;
    EndPointPick(0);
    const ToolboxState first;
    ToolboxState& toolbox = Toolbox();
    toolbox.textureOn = toolbox.grainOn = toolbox.fogOn = false;
    toolbox.textureOpacity = first.textureOpacity;
    toolbox.cutoutOpacity = first.cutoutOpacity;
    toolbox.recolourAmount = first.recolourAmount;
    toolbox.fade = first.fade;
    toolbox.blendMode = first.blendMode;
    for (const PanelIndex index : {PanelIndex::Texture, PanelIndex::Grain, PanelIndex::Fog})
        if (CToolUI* panel = ToolPanel(index)) panel->reset(true);
    ApplyRecolour();
    ApplyTexture(false);
    ApplyGrain(false);
    ApplyFog(false);
    ApplyBlend();
}

void ResetAllTools() {
    const ToolboxChange change;
    // Two passes, so that every panel is reset before any applies: none works with old settings of
    // another.
    for (const bool applies : {false, true})
        for (CToolUI* panel : AllToolPanels()) applies ? panel->apply() : panel->reset(true);
    ResetToolbox();
    // ResetToolbox keeps the colour on purpose, so it has to be put back separately here.
    SetRecolourColour(ToolboxState().recolourColour);
    ResetCutoutManager();
    RefreshCutoutManager();
}
