#pragma once

#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"
#include "tvlmain/cutout/cutout.h"

// The settings of the cutout tool, and the picture that it places.
class CSetCutout final : public CToolStyle {
public:
    CSetCutout() : CToolStyle(L"Cutout") {}
    ~CSetCutout() override { save(); }

    void apply();
    void reset();
    void load();
    void save() const;

    // Another picture keeps the size, and stands on its lower edge or lies around its middle.
    void installSource(const std::wstring& file, const CutoutSource& source, const CutoutSourceInfo& info);
    void setHookType(HookType type);  // a place of the picture: it is what the user points with

    void setMeasure(int measure);  // a CutoutSettings::Measure; what is to be placed keeps its size

    CutoutSettings settings;
    CutoutSource source;

private:
    void hookModel(HookType type);
};

class SetCutout final : public CToolUI {
public:
    SetCutout() : CToolUI(L"Cutout", PanelKind::Tool) {}
    ~SetCutout() override;

    void apply() override;
    void reset(bool) override { settings.reset(); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    void updateControls() override { controls.refresh(); }
    Zuv::Handle<RasterTexture> image() override { return settings.source.image; }

    Platform::Window createWindows() override;
    Platform::Window toolbarWindow() override { return toolbar; }

    static std::span<const ControlRow<SetCutout>> toolbarRows();
    static std::span<const ControlRow<SetCutout>> advancedRows();

    CSetCutout settings;

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void chooseFile();

    BoundControls<SetCutout> controls{*this};
    Platform::Window toolbar, advanced;
};

inline SetCutout* CutoutPanel() { return PanelAs<SetCutout>(PanelIndex::Cutout); }
