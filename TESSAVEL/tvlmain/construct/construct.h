#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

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
    void endStroke() override { depthsBelow.clear(); }
    bool strokePlane(Zuv::Plane& plane) override;
    bool runUnderPainterColour() const override { return true; }
    int undoMessage() const override { return 1202; }
    std::uint32_t whyNothingIsPainted() const override;

private:
    std::uint16_t findMaterial(VumoDocument& document) const;
    std::uint32_t depthAt(int x, int y) const;  // of the plane
    bool isHiddenByLowerLayers(VumoDocument& document, int x, int y);

    ConstructSettings settings;
    WorldPlane plane;
    bool isInSight = true;  // of the stroke's document
    enum class Found { Nothing, WrongSide, BehindLowerLayers, Place };
    Found found = Found::Nothing;                           // the best of what the stroke has met so far
    std::map<int, std::vector<std::uint32_t>> depthsBelow;  // the current layer, by tile, as far as asked for
    std::uint16_t materialAtStart = 0;
    std::optional<std::uint16_t> material;  // from the first pixel on that gets it
};
