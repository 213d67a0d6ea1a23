#pragma once

#include "tessavel/tools/toolpanels.h"
#include "tvlmain/matte/mattesettings.h"

// The locks of the toolbox, and how closely pixels must match where a stroke begins.
class SetMatte final : public CToolUI {
public:
    SetMatte() : CToolUI(L"Matte", PanelKind::Matte) {}

    void apply() override;
    void reset(bool) override { settings = {}; }

    MatteSettings settings;
};

inline SetMatte* MattePanel() { return PanelAs<SetMatte>(PanelIndex::Matte); }
