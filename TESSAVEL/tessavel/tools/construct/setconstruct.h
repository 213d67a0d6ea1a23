/*
 * Declares the stored settings of the construct effect and the panel that edits them. The panel
 * owns the settings object and passes reset, load, save and the tool mode on to it. It also owns
 * the three pickers and the windows, and keeps their controls in step with the settings.
 */
#pragma once

#include "tessavel/tools/effectmode.h"
#include "tessavel/tools/planepicker.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"
#include "tvlmain/construct/constructsettings.h"

// The settings of the construct effect, which builds surfaces into the picture.
class CSetConstruct final : public CToolStyle {
public:
    // Starts from a full reset, so that load() has sound values to fall back on.
    CSetConstruct() : CToolStyle(L"Construct") { reset(true); }
    // Settings are written when the object goes, without a call from outside.
    ~CSetConstruct() override { save(); }

    void apply();
    void reset(bool all);  // all: also the tool that lays it
    void load();
    void save() const;

    ConstructSettings construct;
    EffectMode mode;
};

class SetConstruct final : public CToolUI {
public:
    SetConstruct();
    ~SetConstruct() override;

    void apply() override;
    // Changes the record only; the effect and the controls follow with apply().
    void reset(bool all) override { settings.reset(all); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    std::function<void()> copySettings() override { return CopyOf(settings.construct, settings.mode); }
    void showSettings() override;
    void setMode(ToolMode tool) override { settings.mode.set(tool); }
    ToolMode getMode() override { return settings.mode.get(); }
    bool beginPick(Platform::Code command) override;
    bool canPick(Platform::Code command) const override;

    Platform::Window createWindows() override;
    Platform::Window toolbarWindow() override { return toolbar; }

    static std::span<const ControlRow<SetConstruct>> toolbarRows();
    static std::span<const ControlRow<SetConstruct>> advancedRows();

    // What the user can take from the picture.
    enum class Sample { Plane, Material, BaseMaterial };
    bool isPicking(Sample what) const;
    // True while any of the three picks runs; the rows use it to lock the other controls.
    bool isPicking() const;
    void togglePick(Sample what);

    CSetConstruct settings;
    ConstructSettings& record() { return settings.construct; }

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    void takePlane(const std::optional<Zuv::Plane>& plane);

    // Defined in constructpick.h, which needs this class first. The destructor therefore stands in
    // the source file, where the type is complete and the pointers can delete it.
    class MaterialPicker;
    PlanePicker planePicker;
    std::unique_ptr<MaterialPicker> materialPicker, basePicker;
    BoundControls<SetConstruct> controls{*this};
    Platform::Window toolbar, advanced;
};

inline SetConstruct* ConstructPanel() { return PanelAs<SetConstruct>(PanelIndex::Construct); }
