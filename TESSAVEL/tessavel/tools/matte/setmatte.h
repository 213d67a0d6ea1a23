#pragma once

#include <string>

#include "tessavel/tools/toolpanels.h"
#include "tvlmain/matte/mattesettings.h"

// How closely pixels must match where a stroke begins. Which locks hold, the toolbox says.
class CSetMatte final : public CToolStyle {
public:
    CSetMatte() : CToolStyle(L"Matte") {}
    ~CSetMatte() override { save(); }

    void apply() const;
    void reset() { matte = {}; }
    void load();
    void save() const;

    bool addMaterial(const std::wstring& material);  // to the list; false when it is there, or no name

    MatteSettings matte;

private:
    void loadMaterials();
    void loadColours();
    void saveColours() const;
};

// Its controls stand in a palette of their own: lockpalette.h.
class SetMatte final : public CToolUI {
public:
    SetMatte() : CToolUI(L"Matte", PanelKind::Matte) {}

    void apply() override;
    void reset(bool) override { settings.reset(); }
    void load() override { settings.load(); }
    void save() override { settings.save(); }
    std::function<void()> copySettings() override { return CopyOf(settings.matte); }
    void showSettings() override;

    CSetMatte settings;
};

inline SetMatte* MattePanel() { return PanelAs<SetMatte>(PanelIndex::Matte); }
