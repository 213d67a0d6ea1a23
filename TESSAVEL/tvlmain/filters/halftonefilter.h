#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "tvlmain/filters/blockfilter.h"
#include "tvlmain/filters/filtersettings.h"

// How light a pixel is to look, 0 to 1, by its colour on white paper.
class ToneCurve {
public:
    explicit ToneCurve(float bias);  // 0.5 keeps tones, less darkens them
    float operator()(RgbaPixel p) const { return std::clamp(unlimited(p), 0.0f, 1.0f); }
    float unlimited(RgbaPixel p) const {  // may lie beyond
        if (p.alpha == 255) return tones[p.red + p.green + p.blue];
        const RgbPixel seen = OverWhite(p);
        return tones[seen.red + seen.green + seen.blue];
    }

private:
    std::array<float, 766> tones;
};

// A way to show tones with ink on white paper. Lives for one stroke.
class HalftoneScreen {
public:
    static constexpr std::int16_t Unknown = -1;

    virtual ~HalftoneScreen() = default;

    // Finds the levels, 0 ink to 255 paper, of pixels from (x, y) on. None of them is transparent.
    virtual void screen(int x, int y, std::span<const RgbaPixel> colours, const std::uint32_t* depths,
                        std::int16_t* levels) = 0;
    // Whether several threads may do so at once, each in another row.
    virtual bool sharesRows() const { return true; }
};

// Shows the picture with ink on paper. The ink is opaque, the paper only where the picture was. A level once
// found stays for the whole stroke.
class HalftoneFilter final : public EffectTool {
public:
    explicit HalftoneFilter(const FilterSettings& from) : settings(from) {}

    void beginStroke(int x, int y, VumoDocument& document) override;
    void endStroke() override;
    void processRow(StageRow& row, int first, int end) override;
    bool sharesRows() const override { return screen && screen->sharesRows(); }
    bool replacesPaint() const override { return true; }
    int undoMessage() const override { return FilterUndoMessage; }

private:
    std::unique_ptr<HalftoneScreen> makeScreen(VumoDocument& document);

    const FilterSettings settings;
    ShownInFull inFull;
    std::unique_ptr<HalftoneScreen> screen;
    std::vector<std::vector<std::int16_t>> levels;  // row by row, as the stroke reaches them
    std::array<RgbPixel, 256> colours;              // of the levels
};
