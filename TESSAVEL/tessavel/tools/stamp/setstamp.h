#pragma once

#include "tessavel/tools/axispicker.h"
#include "tessavel/tools/brush/brushsetters.h"
#include "tessavel/tools/brush/brushthumb.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"

class CSetStamp final : public CBrushStyle {
public:
    CSetStamp();
    ~CSetStamp() override { save(); }

    void apply() override;
    void reset(bool all);  // all: also the images, and whether they lie on the surfaces
    void load();
    void save() const;
    void editMarks();
    void setScale(double scale);  // of all images
};

// Its panel: the images and their size in the toolbar, how they lie along the stroke among the settings.
class SetStamp final : public CToolUI {
public:
    SetStamp();
    ~SetStamp() override;

    void apply() override { settings.apply(); }
    void reset(bool all) override { settings.reset(all); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    bool isStored() const override;
    std::function<void()> copySettings() override { return CopyOf(settings.brush); }
    bool readFilesAgain() override;
    void showSettings() override;
    std::optional<StrokeDynamics> dynamics() override;
    void resetDynamics() override { ResetDynamics(settings.brush); }
    BrushSettings& record() { return settings.brush; }
    void sizeUp() override { settings.setScale(settings.brush.multiScale * 1.05); }
    void sizeDown() override { settings.setScale(settings.brush.multiScale / 1.05); }
    bool beginPick(Platform::Code command) override;
    bool canPick(Platform::Code command) const override;
    bool isPicking() const { return axisPicker.isPicking(); }

    Platform::Window createWindows() override;
    Platform::Window toolbarWindow() override { return toolbar; }
    Platform::Window effectToolbarWindow() override { return effectToolbar; }
    Platform::Window effectAdvancedWindow() override { return effectAdvanced; }

    static void registerViews();
    static std::span<const ControlRow<SetStamp>> imageRows();   // in both toolbars
    static std::span<const ControlRow<SetStamp>> sizeRows();    // in the stamp's own, and among the settings
    static std::span<const ControlRow<SetStamp>> strokeRows();  // of effects; these always among the settings

    CSetStamp settings;

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    BoundControls<SetStamp> controls{*this, [](SetStamp& panel) { return !panel.isPicking(); }};
    AxisPicker axisPicker;  // of constrained strokes
    Platform::Window advanced, toolbar, effectToolbar, effectAdvanced;
};

// The first of its images.
class StampThumb final : public BrushThumb {
public:
    static constexpr const char* ClassId = "tessavel.stamp.thumb";
    using BrushThumb::BrushThumb;

private:
    BrushSettings* brushSettings() override;
};

inline SetStamp* StampPanel() { return PanelAs<SetStamp>(PanelIndex::Stamp); }
