#pragma once

#include <array>
#include <span>

#include "tvlmain/texture/valuecurve.h"
#include "zuvcore/handle.h"
#include "zuvcore/plane.h"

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
    // The same at (x, y, z), (x + 1, y, z) and so on: quicker than one by one.
    void values(double x, double y, double z, double sampleSize, std::span<float> row) const;

    // What the texture makes of it.
    virtual float alpha(double x, double y, double z, double sampleSize) const = 0;

    float curveAt(float v) const { return valueCurve(v); }

protected:
    static constexpr int MaxOctaves = 20;

private:
    int octaveCount = 1;
    std::array<float, MaxOctaves> weights{};
    ValueCurve valueCurve;
    float frequency = 1;
};

// The noise as its value curve shapes it: for grains and textures.
class SimpleNoise : public AlphaNoiseTexture {
public:
    using AlphaNoiseTexture::AlphaNoiseTexture;
    float alpha(double x, double y, double z, double sampleSize) const override {
        return curveAt(value(x, y, z, sampleSize));
    }
};

// Soft bands along a plane, which the noise bends: rings and veins. A band is one unit thick.
class PlaneNoise : public AlphaNoiseTexture {
public:
    // The amplitude is in bands. Triangles rise and fall, others only rise.
    PlaneNoise(float roughness, float bandAmplitude, float bias, float scale, const Zuv::Plane& plane,
               bool asTriangle, bool invert)
        : AlphaNoiseTexture(roughness, scale, bias, invert),
          amplitude(bandAmplitude),
          normal(plane.normal()),
          offset(plane.offset()),
          triangle(asTriangle) {}
    float alpha(double x, double y, double z, double sampleSize) const override;

private:
    float amplitude;
    Zuv::Vector<3> normal;
    double offset;  // added, not taken away: callers place the bands by it
    bool triangle;
};

// The noise of the dissolve blend: fixed to the document's pixels.
class DissolveNoise final : public AlphaNoiseTexture {
public:
    DissolveNoise() : AlphaNoiseTexture(1, 1, 0.5f, false) {}
    float alpha(double x, double y, double, double) const override { return value(x, y, 1.0f / 7, 1.0); }
    static const DissolveNoise& shared();
};
