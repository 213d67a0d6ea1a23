#pragma once

#include "tessavel/tools/axispicker.h"
#include "tessavel/tools/toolpanels.h"
#include "toolkit/controltable.h"
#include "tvlmain/pen/pen.h"
#include "tvlmain/shape/shape.h"

// What the pen draws. Styles store these numbers.
enum PenType { PenLines = 0, PenRectangle = 1, PenEllipse = 2, PenPolyline = 3, PenTypeCount };

class CSetPen final : public CToolStyle {
public:
    CSetPen() : CToolStyle(L"Pen") { reset(); }
    ~CSetPen() override { save(); }

    void apply() const;
    void reset();
    void load();
    void save() const;

    void turn(int degrees);  // shapes, by keys

    int type() const;
    bool drawsShapes = false;  // else lines
    PenSettings pen;
    ShapeSettings shape;  // how wide, smooth and deep it is, the pen's settings say

private:
    friend void SetPenType(CSetPen&, int);
    friend void SetPenConstraintAxis(CSetPen&, const Zuv::Vector<3>&);
    void takeType(int type);
    void takeAxis(const Zuv::Vector<3>& axis);
    void shareWithShape();
};

// Each brings the value into its limits, sets and applies it.
void SetPenType(CSetPen& settings, int type);  // a PenType
void SetPenThreed(CSetPen& settings, bool threed);
void SetPenAntiAlias(CSetPen& settings, bool antiAlias);
void SetPenThickness(CSetPen& settings, int pixels);
void SetPenWidth(CSetPen& settings, double width);  // in the unit that lengths are shown in
void SetPenFilled(CSetPen& settings, bool filled);
void SetPenAngle(CSetPen& settings, Zuv::Angle angle);
void SetPenConstraintType(CSetPen& settings, int place);                   // in the list, from 0
void SetPenConstraintAxis(CSetPen& settings, const Zuv::Vector<3>& axis);  // nothing without a direction

class SetPen final : public CToolUI {
public:
    SetPen();
    ~SetPen() override;

    void apply() override;
    void reset(bool) override { settings.reset(); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    std::function<void()> copySettings() override {
        return CopyOf(settings.drawsShapes, settings.pen, settings.shape);
    }
    void showSettings() override { controls.refresh(); }
    void modifiersChanged() override;
    void rotateUp() override { turn(1); }
    void rotateDown() override { turn(-1); }
    bool beginPick(Platform::Code command) override;
    bool canPick(Platform::Code command) const override;

    Platform::Window createWindows() override;
    Platform::Window toolbarWindow() override { return toolbar; }
    Platform::Window effectToolbarWindow() override { return effectToolbar; }
    Platform::Window effectAdvancedWindow() override { return effectAdvanced; }

    static std::span<const ControlRow<SetPen>> typeRows();  // in both toolbars
    // In the pen's own, and among the settings of effects.
    static std::span<const ControlRow<SetPen>> detailRows();
    static std::span<const ControlRow<SetPen>> labelRows();  // their names

    CSetPen settings;

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void turn(int degrees);
    static bool isIdle(SetPen& panel) { return !panel.axisPicker.isPicking(); }

    BoundControls<SetPen> controls{*this};
    AxisPicker axisPicker;
    Platform::Window toolbar, effectToolbar, effectAdvanced;
};

inline SetPen* PenPanel() { return PanelAs<SetPen>(PanelIndex::Pen); }
