/*
 * Owns the settings panels of all tools and effects and records which of them are active. The
 * registry keeps one slot and one flag for each PanelIndex; PanelRows supplies the rows that link
 * an index to its tool, its effect and the function that makes it. Choosing a tool or effect sets
 * the flags, and these decide which panels are saved to a style, applied or asked to pick a point.
 * Loading a style goes by the toolbox state instead, so that state has to be set before
 * LoadToolPanels runs.
 */
#include "tessavel/tools/toolpanels.h"

#include <algorithm>

#include "tessavel/tessavelapp.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/tools.h"
#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/preferences/preferences.h"

namespace {

struct PanelRegistry {
    // Ends the panels one by one in the order of their index, while both vectors still exist.
    ~PanelRegistry() {
        for (auto& panel : panels) panel.reset();  // each saves its settings
    }
    std::vector<std::unique_ptr<CToolUI>> panels{PanelRows().size()};  // by their PanelIndex
    // Parentheses are needed: in braces the count would be taken for a list of one bool. It relies
    // on panels being declared first.
    std::vector<bool> active = std::vector<bool>(panels.size());
};

// Cast to std::size_t, -1 becomes the largest value, so ToolPanel finds it out of range and
// returns null.
constexpr PanelIndex None{-1};

template <class Owner>
PanelIndex indexOf(Owner owner, Owner PanelRow::*column) {
    const auto rows = PanelRows();
    const auto row = std::ranges::find(rows, owner, column);
    // None has to be ruled out because many rows hold it: ToolMode::None would otherwise find the
    // row of Matte.
    return owner == Owner::None || row == rows.end() ? None : row->index;
}
PanelIndex indexOf(ToolMode mode) { return indexOf(mode, &PanelRow::mode); }
PanelIndex indexOf(EffectType type) { return indexOf(type, &PanelRow::effect); }

bool isTool(const PanelRow& row) { return row.mode != ToolMode::None; }
// Paint is left out because its flag is switched separately. Matte, Fog, Grain and Texture count
// as neither tool nor effect.
bool isEffect(const PanelRow& row) {
    return row.effect != EffectType::None && row.effect != EffectType::Paint;
}

// The active one of that kind, or null.
CToolUI* activePanel(bool (*kind)(const PanelRow&)) {
    for (const PanelRow& row : PanelRows())
        if (kind(row) && IsToolPanelActive(row.index)) return ToolPanel(row.index);
    return nullptr;
}
CToolUI* activePanel(PanelIndex index) { return IsToolPanelActive(index) ? ToolPanel(index) : nullptr; }

// Has the tools read and write through that store while it lives.
class StoreBinding {
public:
    explicit StoreBinding(const SettingsStore& store) { GlobalSettingsStore() = store; }
    // Puts back a default store, not the one that was there before, so bindings must not be
    // nested.
    ~StoreBinding() { GlobalSettingsStore() = SettingsStore(); }
    // A copy would put the default store back as soon as it ended, while the first binding was
    // still in use.
    StoreBinding(const StoreBinding&) = delete;
    StoreBinding& operator=(const StoreBinding&) = delete;

    void load(std::uint32_t field, CToolUI* panel) const {
        if (panel && (GlobalSettingsStore().fieldMask() & field) && panel->isStored()) panel->load();
    }
    void save(std::uint32_t field, CToolUI* panel) const {
        // Unlike load, this doesn't ask isStored.
        if (panel && (GlobalSettingsStore().fieldMask() & field)) panel->save();
    }
};

}  // namespace

// ---- Finding them

std::vector<CToolUI*> AllToolPanels() {
    std::vector<CToolUI*> all;
    if (const PanelRegistry* made = TheApp().ifMade<PanelRegistry>())
        for (const auto& panel : made->panels)
            if (panel) all.push_back(panel.get());
    return all;
}
CToolUI* ToolPanel(PanelIndex index) {
    const PanelRegistry* made = TheApp().ifMade<PanelRegistry>();
    return made && std::size_t(index) < made->panels.size() ? made->panels[std::size_t(index)].get()
                                                            : nullptr;
}
CToolUI* ToolPanel(ToolMode mode) { return ToolPanel(indexOf(mode)); }
CToolUI* ToolPanel(EffectType type) { return ToolPanel(indexOf(type)); }

// A tool that doesn't paint needs no panel to be available.
bool IsAvailable(ToolMode mode) { return FindTool(mode) && (!IsPaintingTool(mode) || ToolPanel(mode)); }
bool IsAvailable(EffectType type) { return ToolPanel(type); }

// ---- Which take part

bool IsToolPanelActive(PanelIndex index) {
    const PanelRegistry* made = TheApp().ifMade<PanelRegistry>();
    // The index must be a real place: None is not caught here as it is in ToolPanel.
    return made && made->active[std::size_t(index)];
}

void SetToolPanelActive(PanelIndex index, bool on, bool show) {
    // The flag is set even when no window is to be shown. Fog and Grain share a window below;
    // panels not named there are in the advanced settings.
    TheApp().lasting<PanelRegistry>().active[std::size_t(index)] = on;
    if (!show || IsToolboxQuiet()) return;
    if (index == PanelIndex::Matte)
        ShowMattePalette();
    else if (index == PanelIndex::Fog || index == PanelIndex::Grain)
        ShowGrainFade();
    else if (index == PanelIndex::Texture)
        ShowColourTexture();
    else
        ShowAdvancedSettings();
}

namespace {

// Sets the flags of all tools and effects in one pass. For Filter painted with Brush, those two
// become true and the other tools and effects false, while Matte, Paint, Fog, Grain and Texture
// keep theirs. A tool alone passes its index twice.
void activate(PanelIndex index, PanelIndex painting) {
    auto& active = TheApp().lasting<PanelRegistry>().active;
    for (const PanelRow& row : PanelRows())
        if (isTool(row) || isEffect(row))
            active[std::size_t(row.index)] = row.index == index || row.index == painting;
}

}  // namespace

void ActivateToolPanel(ToolMode mode, bool show) {
    TheApp().lasting<PanelRegistry>().active[std::size_t(PanelIndex::Paint)] = false;
    const PanelIndex index = indexOf(mode);
    // While an effect is in use, choosing a tool doesn't bring up the settings, unless the tool
    // only looks.
    const bool isShown = OnlyLooks(mode) || (index != None && Toolbox().effectType == EffectType::Paint);
    if (show && isShown && !IsToolboxQuiet()) ShowAdvancedSettings();
    // A tool without a panel, such as pan, leaves the flags of the previous tool on, so that one's
    // settings still take part.
    if (index != None) activate(index, index);
}

void ActivateToolPanel(EffectType type, bool show) {
    const bool paints = type == EffectType::Paint;
    TheApp().lasting<PanelRegistry>().active[std::size_t(PanelIndex::Paint)] = paints;
    CToolUI* panel = ToolPanel(type);
    // Going back to Paint changes no flag but its own. The flag of an earlier effect can stay on,
    // which ApplyToolPanels allows for.
    if (paints || !panel) return;
    if (show && !IsToolboxQuiet()) ShowAdvancedSettings();
    // The effect's own panel says which tool it is painted with.
    activate(indexOf(type), indexOf(panel->getMode()));
}

// Panels are asked in the order of PanelRows, and the first that takes the command ends the
// search.
bool BeginToolPick(Platform::Code command) {
    for (const PanelRow& row : PanelRows())
        if (CToolUI* panel = activePanel(row.index); panel && panel->beginPick(command)) return true;
    return false;
}

bool CanBeginToolPick(Platform::Code command) {
    for (const PanelRow& row : PanelRows())
        if (const CToolUI* panel = activePanel(row.index); panel && panel->canPick(command)) return true;
    return false;
}

// ---- All of them

void CreateToolPanels() {
    for (const PanelRow& row : PanelRows()) InstallToolPanel(row.index, row.make());
}

void InstallToolPanel(PanelIndex index, std::unique_ptr<CToolUI> made) {
    auto& panel = TheApp().lasting<PanelRegistry>().panels[std::size_t(index)];
    // Destroys the panel that was in this slot, if there was one, before the new one is reset and
    // loaded.
    panel = std::move(made);
    bool loads = true;
    GetPrefLoadSettings(loads);
    // The reset comes first so that the panel has values even where nothing is loaded; apply comes
    // last, to pass on the final ones.
    panel->reset(false);
    if (loads) panel->load();
    panel->apply();
}

void ReadToolFilesAgain() {
    if (CutoutHost::current().isBusy()) return;
    for (const PanelRow& row : PanelRows())
        if (CToolUI* const panel = ToolPanel(row.index); panel && panel->readFilesAgain())
            IsToolPanelActive(row.index) ? panel->apply() : panel->updateControls();
}

void LoadToolPanels(const SettingsStore& store) {
    {
        const StoreBinding binding(store);
        const ToolboxState& toolbox = Toolbox();
        binding.load(ToolField, ToolPanel(toolbox.toolMode));
        binding.load(MatteField, ToolPanel(PanelIndex::Matte));
        // Without this test the Paint panel would be found and loaded as if it were an effect.
        if (toolbox.effectType != EffectType::Paint) binding.load(EffectField, ToolPanel(toolbox.effectType));
        binding.load(FogField, ToolPanel(PanelIndex::Fog));
        binding.load(GrainField, ToolPanel(PanelIndex::Grain));
        binding.load(TextureField, ToolPanel(PanelIndex::Texture));
    }
    // The binding has ended by now, so the panels are applied with the default store in place.
    ApplyToolPanels();
}

void SaveToolPanels(const SettingsStore& store) {
    const StoreBinding binding(store);
    // Panels that aren't active give null here, and save passes over them.
    binding.save(ToolField, activePanel(isTool));
    binding.save(MatteField, activePanel(PanelIndex::Matte));
    binding.save(EffectField, activePanel(isEffect));
    binding.save(FogField, activePanel(PanelIndex::Fog));
    binding.save(GrainField, activePanel(PanelIndex::Grain));
    binding.save(TextureField, activePanel(PanelIndex::Texture));
}

void ApplyToolPanels() {
    CToolUI* const paint = activePanel(PanelIndex::Paint);
    // Paint takes the place of any effect whose flag is still on, so the two are never applied
    // together.
    for (CToolUI* panel :
         {activePanel(isTool), activePanel(PanelIndex::Matte), paint ? paint : activePanel(isEffect),
          activePanel(PanelIndex::Fog), activePanel(PanelIndex::Grain), activePanel(PanelIndex::Texture)})
        if (panel) panel->apply();
}

// Loads whatever the field mask and the active flags say, unlike LoadToolPanels.
void LoadCutoutPanel(const SettingsStore& store) {
    const StoreBinding binding(store);
    if (CToolUI* panel = ToolPanel(PanelIndex::Cutout)) panel->load();
}

void SaveCutoutPanel(const SettingsStore& store) {
    const StoreBinding binding(store);
    if (CToolUI* panel = ToolPanel(PanelIndex::Cutout)) panel->save();
}
