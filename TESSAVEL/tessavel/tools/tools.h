#pragma once

#include <memory>
#include <span>

#include "tessavel/tools/toolpanels.h"

struct PanelRow {
    PanelIndex index;
    ToolMode mode;      // of the tool that it belongs to,
    EffectType effect;  // or of the effect; stages have neither
    std::unique_ptr<CToolUI> (*make)();
};
std::span<const PanelRow> PanelRows();
