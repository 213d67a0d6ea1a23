#pragma once

#include "tessavel/tools/toolpanels.h"
#include "tvlmain/brush/brushsettings.h"

class CSetBrush final : public CToolStyle {
public:
    CSetBrush() : CToolStyle(L"Brush") {}
    ~CSetBrush() override { save(); }

    void apply();
    void reset(bool all);  // all: also the kind of mark
    void load();
    void save() const;

    // Steps by keys. A stroke that is under way goes on with the new size or angle.
    void increaseSize();
    void decreaseSize();
    void turn(int degrees);

    BrushSettings brush = FirstBrush();

private:
    void applyStep();
};

class SetBrush final : public CToolUI {
public:
    SetBrush() : CToolUI(L"Brush", PanelKind::Tool) {}

    void apply() override { settings.apply(); }
    void reset(bool all) override { settings.reset(all); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    void sizeUp() override { settings.increaseSize(); }
    void sizeDown() override { settings.decreaseSize(); }
    void rotateUp() override { settings.turn(10); }
    void rotateDown() override { settings.turn(-10); }

    CSetBrush settings;
};

inline SetBrush* BrushPanel() { return PanelAs<SetBrush>(PanelIndex::Brush); }
