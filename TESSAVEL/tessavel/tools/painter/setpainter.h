#pragma once

#include <filesystem>
#include <vector>

#include "tessavel/tools/axispicker.h"
#include "tessavel/tools/panesections.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"
#include "tvlmain/painter/painter.h"

class CSetPainter final : public CToolStyle {
public:
    CSetPainter() : CToolStyle(L"Painter") {}
    ~CSetPainter() override { save(); }

    void apply();
    void reset(bool all);  // all: also the shape of the marks
    void load();
    void save() const;

    // One plain value: brings it into its limits, sets and applies it.
    template <class Value>
    void change(Value PainterSettings::*member, Value value) {
        painter.*member = value;
        painter = painter.withinLimits();
        apply();
    }
    void setLengthPercent(double percent);               // of the document's width
    void setReference(const Zuv::Vector<3>& direction);  // nothing without a direction
    void setUseDynamics(bool use);                       // brings their window up when they are switched on

    // Of the lines or the first image. The other images turn with it.
    int angle() const;
    void setAngle(int degrees);
    void stepSize(bool larger);  // of all marks

    PainterSettings painter;
};

// Its panel: a thumbnail of a mark, the marks' shape and size in the toolbar, how they lie and splatter among
// the settings.
class SetPainter final : public CToolUI {
public:
    SetPainter();
    ~SetPainter() override;

    void apply() override { settings.apply(); }
    void reset(bool all) override { settings.reset(all); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    std::function<void()> copySettings() override { return CopyOf(settings.painter); }
    bool readFilesAgain() override;
    void showSettings() override;
    std::optional<StrokeDynamics> dynamics() override {
        return StrokeDynamics{.marks = &settings.painter, .canShrink = false, .canVarySize = false};
    }
    void resetDynamics() override { ResetDynamics(settings.painter); }
    PainterSettings& record() { return settings.painter; }
    void sizeUp() override { settings.stepSize(true); }
    void sizeDown() override { settings.stepSize(false); }
    bool beginPick(Platform::Code command) override;
    bool canPick(Platform::Code command) const override;
    bool isPicking() const { return referencePicker.isPicking(); }

    Platform::Window createWindows() override;
    Platform::Window toolbarWindow() override { return toolbar; }

    static void registerViews();
    static std::span<const ControlRow<SetPainter>> toolbarRows();
    static std::span<const ControlRow<SetPainter>> advancedRows();

    CSetPainter settings;

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void editImages();
    void takeImages(const std::vector<std::filesystem::path>& files);

    BoundControls<SetPainter> controls{*this, [](SetPainter& panel) { return !panel.isPicking(); }};
    PaneSections<SetPainter> sections;
    AxisPicker referencePicker;
    Platform::Window advanced, toolbar;
};

inline SetPainter* PainterPanel() { return PanelAs<SetPainter>(PanelIndex::Painter); }
