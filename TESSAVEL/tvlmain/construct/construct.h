#pragma once

#include <cstdint>
#include <optional>

#include "tvlmain/construct/constructsettings.h"
#include "tvlmain/stages/pipelinetool.h"
#include "zuvvumo/worldplane.h"

// Writes depth and material of a plane into the current layer, where what is there lies as the settings ask.
class Construct final : public EffectTool {
public:
    explicit Construct(const ConstructSettings& from) : settings(from) {}

    void beginStroke(int x, int y, VumoDocument& document) override;
    void processRow(StageRow& row, int first, int end) override;
    void finishRow(StageRow& row, int first, int end) override;
    bool strokePlane(Zuv::Plane& plane) override;
    bool runUnderPainterColour() const override { return true; }
    int undoMessage() const override { return 1202; }
    std::uint32_t whyNothingIsPainted() const override;

private:
    std::uint16_t findMaterial(VumoDocument& document) const;
    std::uint32_t depthAt(int x, int y) const;  // of the plane

    ConstructSettings settings;
    WorldPlane plane;
    bool isInSight = true;  // of the stroke's document
    enum class Found { Nothing, WrongSide, Place };
    Found found = Found::Nothing;  // the best of what the stroke has met so far
    std::uint16_t materialAtStart = 0;
    std::optional<std::uint16_t> material;  // from the first pixel on that gets it
};
