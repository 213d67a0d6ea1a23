#pragma once

#include "tvlmain/stages/pipelinetool.h"

// These two together take painting away, so that the picture as it was loaded shows again. In the lowest
// layer, which began as a copy of that picture, they lay it back instead.

// Takes the current layer's own depth and material away.
class Restore final : public EffectTool {
public:
    void processRow(StageRow& row, int first, int end) override;
    void finishRow(StageRow& row, int first, int end) override;
    int undoMessage() const override { return 1203; }
};

// Fades its colour out.
class RestoreBlend final : public BlendTool {
public:
    explicit RestoreBlend(float itsOpacity) : opacity(itsOpacity) {}  // 0 to 1; at least a hundredth counts
    void processRow(StageRow& row, int first, int end) override;

private:
    float opacity;
};
