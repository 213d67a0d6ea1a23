#pragma once

#include <memory>
#include <span>

#include "tessavel/tools/toolpanels.h"

struct PanelRow {
    PanelIndex index;
    ToolMode mode;  // of the tool that it belongs to; None for effects and stages
    std::unique_ptr<CToolUI> (*make)();
};
std::span<const PanelRow> PanelRows();
