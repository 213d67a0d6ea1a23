#pragma once

#include "tvlmain/brush/paint.h"
#include "tvlmain/light/lightparameters.h"

// Lowers the coverage to the share of the light that falls on each pixel. What has no depth gets none.
class LightEffect final : public Paint {
public:
    explicit LightEffect(const LightParameters& itsLight) : light(itsLight) {}

    void processRow(StageRow& row, int first, int end) override;

    LightParameters light;  // where the stroke has put it
};
