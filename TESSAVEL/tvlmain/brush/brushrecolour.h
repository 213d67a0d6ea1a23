#pragma once

#include <vector>

#include "tvlmain/penmask/penmask.h"
#include "tvlmain/stages/pipelinetool.h"
#include "zuvcore/handle.h"

// Gives marks the colours of their own images, where these have some, and leaves all others to the stage that
// it stands in for. That stage's amount says how much of their own colour marks keep.
class BrushRecolour final : public RecolourTool {
public:
    // mask is that of the mark being laid, which its owner changes.
    BrushRecolour(const Zuv::Handle<PenMask>& mask, const Zuv::Handle<RecolourTool>& standsFor);

    void processRow(StageRow& row, int first, int end) override;
    void endStroke() override { inner->endStroke(); }  // else it would keep a varied colour for other tools
    void jitterColour(int amount, int mode) override { inner->jitterColour(amount, mode); }
    float amount() const override { return inner->amount(); }

private:
    const Zuv::Handle<PenMask>& mask;
    const Zuv::Handle<RecolourTool> inner;
    const float strength;
    std::vector<RgbPixel> own;  // of the row
};
