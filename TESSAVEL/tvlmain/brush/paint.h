#pragma once

#include <algorithm>
#include <cmath>

#include "tvlmain/stages/pipelinetool.h"
#include "zuvcore/rounding.h"

// The plain stages, which every tool starts from.

// The document's base picture, over white.
class Paint : public EffectTool {
public:
    int requirements() const override { return 0; }
    void processRow(StageRow& row, int first, int end) override;
    bool sharesRows() const override { return true; }
};

// The share of the way from one colour to the other: 0 is the first, 1 the second. More than 1 goes on beyond
// it, as far as there are colours.
inline RgbPixel ColourTowards(RgbPixel from, RgbPixel to, float share) {
    const auto channel = [&](int a, int b) {
        const float way = static_cast<float>(b - a) * share;
        const int steps = static_cast<int>(way + std::copysign(0x1.fffffep-2f, way));
        return static_cast<std::uint8_t>(std::clamp(a + steps, 0, 255));
    };
    return {channel(from.red, to.red), channel(from.green, to.green), channel(from.blue, to.blue)};
}

// Moves the colour towards a fixed one: an amount of 1 lays that colour, 0 leaves what is there.
class LinearRecolour : public RecolourTool {
public:
    LinearRecolour(RgbPixel towards, float amount) : colour(towards), share(amount) {}

    void processRow(StageRow& row, int first, int end) override;
    bool sharesRows() const override { return true; }
    void endStroke() override { jittered = false; }
    void jitterColour(int amount, int mode) override;
    float amount() const override { return share; }

private:
    RgbPixel colour;
    float share;
    bool jittered = false;
    RgbPixel jitteredColour;
};

// Lays the colour into the current layer, by the coverage of the whole run so far: marks that overlap don't
// pile up.
class Blender : public BlendTool {
public:
    explicit Blender(float ofOpacity = 1, int type = 0) : opacity(ofOpacity), blendType(type) {}
    void processRow(StageRow& row, int first, int end) override;
    bool sharesRows() const override { return true; }  // of which the target is known

private:
    float opacity;
    int blendType;  // a BlendType
};

// A random variant of a colour, changed by the amount at the most. mode: a JitterMode.
RgbPixel ColourJitter(RgbPixel colour, int amount, int mode);
