#pragma once

#include "tessavel/tools/axispicker.h"
#include "tessavel/tools/brush/brushsetters.h"
#include "tessavel/tools/toolimage.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"

class CSetBrush final : public CBrushStyle {
public:
    CSetBrush() : CBrushStyle(L"Brush") {}
    ~CSetBrush() override { save(); }

    void apply() override;
    void reset(bool all);  // all: also the kind of mark
    void load();
    void save() const;

    // Steps by keys. A stroke that is under way goes on with the new size or angle.
    void increaseSize();
    void decreaseSize();
    void turn(int degrees);

private:
    void applyStep();
};

// Its panel: a thumbnail of the mark, its shape and size in the toolbar, the rest among the settings. While
// the brush lays an effect, the toolbar has room for its size alone.
class SetBrush final : public ImagePanel {
public:
    SetBrush();
    ~SetBrush() override;

    void apply() override { settings.apply(); }
    void reset(bool all) override { settings.reset(all); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    std::function<void()> copySettings() override { return CopyOf(settings.brush); }
    bool readFilesAgain() override;
    void showSettings() override;
    Zuv::Handle<RasterTexture> image() override { return settings.brush.image; }
    std::optional<StrokeDynamics> dynamics() override;
    void resetDynamics() override { ResetDynamics(settings.brush); }
    BrushSettings& record() { return settings.brush; }

    void sizeUp() override { settings.increaseSize(); }
    void sizeDown() override { settings.decreaseSize(); }
    void rotateUp() override { settings.turn(10); }
    void rotateDown() override { settings.turn(-10); }
    bool beginPick(Platform::Code command) override;
    bool canPick(Platform::Code command) const override;
    bool isPicking() const { return axisPicker.isPicking(); }

    Platform::Window createWindows() override;
    Platform::Window toolbarWindow() override { return toolbar; }
    Platform::Window effectToolbarWindow() override { return effectToolbar; }
    Platform::Window effectAdvancedWindow() override { return effectAdvanced; }

    static void registerViews();
    static std::span<const ControlRow<SetBrush>> sizeRows();   // in both toolbars
    static std::span<const ControlRow<SetBrush>> shapeRows();  // in the brush's own, and among the settings
    // Of effects; these always among the settings.
    static std::span<const ControlRow<SetBrush>> advancedRows();

    CSetBrush settings;

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    ImportPurpose imagePurpose() const override { return ImportPurpose::Mark; }
    void takeImage(RasterImport& loaded) override;
    void turnToImages() override;

    BoundControls<SetBrush> controls{*this, [](SetBrush& panel) { return !panel.isPicking(); }};
    struct Group {
        UserPaneControlSet views;
        bool (*isShown)(int kind);
    };
    std::vector<Group> groups;
    AxisPicker axisPicker;  // of constrained strokes
    Platform::Window advanced, toolbar, effectToolbar, effectAdvanced;
};

inline SetBrush* BrushPanel() { return PanelAs<SetBrush>(PanelIndex::Brush); }
