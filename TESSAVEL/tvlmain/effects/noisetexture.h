#pragma once

#include <array>

#include "zuvcore/handle.h"

// Solid fractal noise: for a point in space and the size that one sample covers, a value from 0 to 1.
// Effects, grains and the dissolve blend use it to break up colour and coverage. Immutable, so that anybody
// may sample it at once.
class AlphaNoiseTexture : public Zuv::Handlable {
public:
    // A higher roughness gives a smoother noise of fewer octaves. The bias is what the value curve makes of
    // 0.5.
    AlphaNoiseTexture(float roughness, float frequency, float bias, bool invert);

    // The noise itself, without the value curve. Octaves finer than the sample are left out.
    float value(double x, double y, double z, double sampleSize) const;

    // What the texture makes of it.
    virtual float alpha(double x, double y, double z, double sampleSize) const = 0;

    float curveAt(float v) const;

protected:
    static constexpr int MaxOctaves = 20;

private:
    int octaveCount = 1;
    std::array<float, MaxOctaves> weights{};
    std::array<float, 101> valueCurve{};  // at 0.00, 0.01 … 1.00
    float frequency = 1;
};

// The noise of the dissolve blend: fixed to the document's pixels.
class DissolveNoise final : public AlphaNoiseTexture {
public:
    DissolveNoise() : AlphaNoiseTexture(1, 1, 0.5f, false) {}
    float alpha(double x, double y, double, double) const override { return value(x, y, 1.0f / 7, 1.0); }
    static const DissolveNoise& shared();
};
