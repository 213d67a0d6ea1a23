#pragma once

#include "tessavel/tools/toolui.h"

// The effect "paint": nothing but the colour. It has no settings.
class SetPaint final : public CToolUI {
public:
    SetPaint() : CToolUI({}, PanelKind::Effect) {}
    void apply() override;
};
