#include "tessavel/tools/toolpanels.h"

#include <algorithm>
#include <array>
#include <initializer_list>

#include "tessavel/tessavelapp.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/tools.h"
#include "tvlmain/preferences/preferences.h"

namespace {

struct PanelRegistry {
    ~PanelRegistry() {
        for (auto& panel : panels) panel.reset();  // each saves its settings
    }
    std::array<std::unique_ptr<CToolUI>, PanelCount> panels;
    std::array<bool, PanelCount> active{};
};

constexpr PanelIndex None{-1};

PanelIndex indexOf(ToolMode mode) {
    switch (mode) {
        case ToolMode::Brush:
            return PanelIndex::Brush;
        case ToolMode::Cutout:
            return PanelIndex::Cutout;
        case ToolMode::Fill:
            return PanelIndex::Fill;
        case ToolMode::Painter:
            return PanelIndex::Painter;
        case ToolMode::Pen:
            return PanelIndex::Pen;
        case ToolMode::MultiFill:
            return PanelIndex::MultiFill;
        case ToolMode::Stamp:
            return PanelIndex::Stamp;
        case ToolMode::Light:
            return PanelIndex::Light;
        case ToolMode::MultiCutout:
            return PanelIndex::MultiCutout;
        default:
            return None;
    }
}

constexpr PanelIndex tools[] = {PanelIndex::Brush,   PanelIndex::Cutout,      PanelIndex::Fill,
                                PanelIndex::Painter, PanelIndex::Pen,         PanelIndex::MultiFill,
                                PanelIndex::Stamp,   PanelIndex::MultiCutout, PanelIndex::Light};
constexpr PanelIndex effects[] = {PanelIndex::Edge, PanelIndex::Construct, PanelIndex::Restore,
                                  PanelIndex::Filter, PanelIndex::Water};

// The first active one, or null.
CToolUI* activePanel(std::span<const PanelIndex> among) {
    const auto found = std::ranges::find_if(among, IsToolPanelActive);
    return found == among.end() ? nullptr : ToolPanel(*found);
}
CToolUI* activePanel(PanelIndex index) { return IsToolPanelActive(index) ? ToolPanel(index) : nullptr; }

// Has the tools read and write through that store while it lives.
class StoreBinding {
public:
    explicit StoreBinding(const SettingsStore& store) { GlobalSettingsStore() = store; }
    ~StoreBinding() { GlobalSettingsStore() = SettingsStore(); }
    StoreBinding(const StoreBinding&) = delete;
    StoreBinding& operator=(const StoreBinding&) = delete;

    void load(std::uint32_t field, CToolUI* panel) const {
        if (panel && (GlobalSettingsStore().fieldMask() & field)) panel->load();
    }
    void save(std::uint32_t field, CToolUI* panel) const {
        if (panel && (GlobalSettingsStore().fieldMask() & field)) panel->save();
    }
};

}  // namespace

// ---- Finding one

CToolUI* ToolPanel(PanelIndex index) {
    const PanelRegistry* made = TheApp().ifMade<PanelRegistry>();
    return made && int(index) >= 0 && int(index) < PanelCount ? made->panels[std::size_t(index)].get()
                                                              : nullptr;
}
CToolUI* ToolPanel(ToolMode mode) { return ToolPanel(indexOf(mode)); }
CToolUI* ToolPanel(EffectType type) { return FindEffect(type) ? ToolPanel(PanelIndex(type)) : nullptr; }

bool IsAvailable(ToolMode mode) { return FindTool(mode) && (!IsPaintingTool(mode) || ToolPanel(mode)); }
bool IsAvailable(EffectType type) { return ToolPanel(type); }

// ---- Which take part

bool IsToolPanelActive(PanelIndex index) {
    const PanelRegistry* made = TheApp().ifMade<PanelRegistry>();
    return made && made->active[std::size_t(index)];
}

void SetToolPanelActive(PanelIndex index, bool on, bool show) {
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

void activate(PanelIndex index, PanelIndex painting) {
    auto& active = TheApp().lasting<PanelRegistry>().active;
    for (const auto& group : {std::span<const PanelIndex>(tools), std::span<const PanelIndex>(effects)})
        for (const PanelIndex each : group) active[std::size_t(each)] = each == index || each == painting;
}

}  // namespace

void ActivateToolPanel(ToolMode mode, bool show) {
    TheApp().lasting<PanelRegistry>().active[std::size_t(PanelIndex::Paint)] = false;
    const PanelIndex index = indexOf(mode);
    const bool onlyLooks = mode == ToolMode::Pan || mode == ToolMode::Zoom;
    const bool isShown = onlyLooks || (index != None && Toolbox().effectType == EffectType::Paint);
    if (show && isShown && !IsToolboxQuiet()) ShowAdvancedSettings();
    if (index != None) activate(index, index);
}

void ActivateToolPanel(EffectType type, bool show) {
    auto& paint = TheApp().lasting<PanelRegistry>().active[std::size_t(PanelIndex::Paint)];
    paint = type == EffectType::Paint;
    CToolUI* panel = ToolPanel(type);
    if (paint || !panel) return;
    if (show && !IsToolboxQuiet()) ShowAdvancedSettings();
    activate(PanelIndex(type), indexOf(panel->getMode()));
}

bool BeginToolPick(Platform::Code command) {
    for (int i = 0; i < PanelCount; ++i)
        if (CToolUI* panel = activePanel(PanelIndex(i)); panel && panel->beginPick(command)) return true;
    return false;
}

// ---- All of them

void CreateToolPanels() {
    for (const PanelRow& row : PanelRows()) InstallToolPanel(row.index, row.make());
}

void InstallToolPanel(PanelIndex index, std::unique_ptr<CToolUI> made) {
    auto& panel = TheApp().lasting<PanelRegistry>().panels[std::size_t(index)];
    panel = std::move(made);
    bool loads = true;
    GetPrefLoadSettings(loads);
    panel->reset(false);
    if (loads) panel->load();
    panel->apply();
}

void LoadToolPanels(const SettingsStore& store) {
    {
        const StoreBinding binding(store);
        const ToolboxState& toolbox = Toolbox();
        binding.load(ToolField, ToolPanel(toolbox.toolMode));
        binding.load(MatteField, ToolPanel(PanelIndex::Matte));
        if (toolbox.effectType != EffectType::Paint) binding.load(EffectField, ToolPanel(toolbox.effectType));
        binding.load(FogField, ToolPanel(PanelIndex::Fog));
        binding.load(GrainField, ToolPanel(PanelIndex::Grain));
        binding.load(TextureField, ToolPanel(PanelIndex::Texture));
    }
    ApplyToolPanels();
}

void SaveToolPanels(const SettingsStore& store) {
    const StoreBinding binding(store);
    binding.save(ToolField, activePanel(tools));
    binding.save(MatteField, activePanel(PanelIndex::Matte));
    binding.save(EffectField, activePanel(effects));
    binding.save(FogField, activePanel(PanelIndex::Fog));
    binding.save(GrainField, activePanel(PanelIndex::Grain));
    binding.save(TextureField, activePanel(PanelIndex::Texture));
}

void ApplyToolPanels() {
    CToolUI* const paint = activePanel(PanelIndex::Paint);
    for (CToolUI* panel :
         {activePanel(tools), activePanel(PanelIndex::Matte), paint ? paint : activePanel(effects),
          activePanel(PanelIndex::Fog), activePanel(PanelIndex::Grain), activePanel(PanelIndex::Texture)})
        if (panel) panel->apply();
}

void LoadCutoutPanel(const SettingsStore& store) {
    const StoreBinding binding(store);
    if (CToolUI* panel = ToolPanel(PanelIndex::Cutout)) panel->load();
}

void SaveCutoutPanel(const SettingsStore& store) {
    const StoreBinding binding(store);
    if (CToolUI* panel = ToolPanel(PanelIndex::Cutout)) panel->save();
}
