#pragma once

#include <array>
#include <functional>
#include <memory>

#include "tvlmain/fog/fogsettings.h"
#include "tvlmain/stages/pipelinetool.h"

class FogMeasure;

// Lets a mark fade with its place, as the settings ask.
class Fog final : public FogTool {
public:
    // Told where a stroke has put the centre, when that follows the strokes: the point in millimetres, and
    // the pixel.
    using CentreReport = std::function<void(const Zuv::Point<3>& point, PixelPoint pixel)>;

    explicit Fog(const FogSettings& settings, CentreReport report = {});
    ~Fog() override;

    void beginStroke(int x, int y, VumoDocument& document) override;
    void endStroke() override;
    void processRow(StageRow& row, int first, int end) override;
    bool sharesRows() const override { return true; }
    void secondPass(StageRow& row, int first, int end) override;
    int requirements() const override;

private:
    using Strengths = std::array<float, 256>;  // of one run, which lies within a tile
    Strengths strengths(const StageRow& row, int first, int end) const;

    const FogSettings settings;
    const CentreReport report;
    std::unique_ptr<FogMeasure> measure;  // for the stroke under way
};
