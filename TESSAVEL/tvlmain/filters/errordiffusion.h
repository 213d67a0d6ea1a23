#pragma once

#include <vector>

#include "tvlmain/filters/halftonefilter.h"
#include "tvlmain/texture/noisetexture.h"

// Ink or paper, whichever is nearer. What that is wrong by goes on to the neighbours, after Floyd and
// Steinberg.
class ErrorDiffusion final : public HalftoneScreen {
public:
    ErrorDiffusion(const ToneCurve& tone, const VumoDocument& document);

    void screen(int x, int y, std::span<const RgbaPixel> colours, const std::uint32_t* depths,
                std::int16_t* levels) override;
    bool sharesRows() const override { return false; }

private:
    void goTo(int y);
    void diffuse(int x, int y, float error);
    void store(PixelPoint at, float error);
    std::vector<float>& rowAt(int y);

    const ToneCurve tone;
    const int width, height, faceSize;  // 0: not a cube map
    std::vector<std::vector<float>> errors;
    std::vector<float> below;  // for the row that comes after this one
    int row = -1;
    bool isFirstRow = true;
};

// Ink or paper, whichever is nearer, perhaps after a random change.
class RandomDither final : public HalftoneScreen {
public:
    RandomDither(const ToneCurve& itsTone, bool isRandom)
        : tone(itsTone), random(isRandom), noise(0.5f, 1, 0.5f, false) {}

    void screen(int x, int y, std::span<const RgbaPixel> colours, const std::uint32_t* depths,
                std::int16_t* levels) override;

private:
    const ToneCurve tone;
    const bool random;
    const SimpleNoise noise;
};
