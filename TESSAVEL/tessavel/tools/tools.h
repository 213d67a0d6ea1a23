#pragma once

#include <memory>
#include <span>

#include "tessavel/tools/toolpanels.h"

struct PanelRow {
    PanelIndex index;
    std::unique_ptr<CToolUI> (*make)();
};
std::span<const PanelRow> PanelRows();
