#pragma once

#include <algorithm>
#include <memory>

#include "tvlmain/fog/fog.h"
#include "zuvvumo/viewproj.h"

// How strong a mark is at each pixel, by one of the fog's types. Made when a stroke begins.
class FogMeasure {
public:
    virtual ~FogMeasure() = default;

    // For the pixels of the row that are covered: 0 none to 1 full.
    virtual void measure(const StageRow& row, int first, int end, float* strengths) = 0;
};

std::unique_ptr<FogMeasure> MakeLinearFog(const FogSettings& settings, VumoDocument& document);
std::unique_ptr<FogMeasure> MakeCentredFog(const FogSettings& settings, PixelPoint start,
                                           VumoDocument& document, const Fog::CentreReport& report);

// ---- What both are made of ----

// Within 0 and 1. What isn't a number gives 0.
inline double FogStrength(double value) { return value > 0 ? std::min(value, 1.0) : 0; }

// Goes from 0 to 1 between two values; a step when they are the same.
struct FogRamp {
    double none = 0, full = 0;

    double operator()(double value) const {
        return none == full ? value >= full : FogStrength((value - none) / (full - none));
    }
    bool falls() const { return full < none; }
};

// Asks a function for each pixel: strength(x, y).
template <class Strength>
class PixelFog final : public FogMeasure {
public:
    explicit PixelFog(Strength of) : strength(std::move(of)) {}
    void measure(const StageRow& row, int first, int end, float* strengths) override {
        for (int i = first; i < end; ++i)
            if (row.coverage[i] != 0) strengths[i] = float(strength(row.x + i, row.y));
    }

private:
    Strength strength;
};

// The same with the depth code: strength(x, y, code).
template <class Strength>
class DepthFog final : public FogMeasure {
public:
    explicit DepthFog(Strength of) : strength(std::move(of)) {}
    void measure(const StageRow& row, int first, int end, float* strengths) override {
        for (int i = first; i < end; ++i)
            if (row.coverage[i] != 0) strengths[i] = float(strength(row.x + i, row.y, row.depthRow[i]));
    }

private:
    Strength strength;
};

template <class Strength>
std::unique_ptr<FogMeasure> MakePixelFog(Strength strength) {
    return std::make_unique<PixelFog<Strength>>(std::move(strength));
}
template <class Strength>
std::unique_ptr<FogMeasure> MakeDepthFog(Strength strength) {
    return std::make_unique<DepthFog<Strength>>(std::move(strength));
}

// In a panorama, positions on the screen are judged on a plane that touches the sphere around the eye.
class PanoramaPlane {
public:
    PanoramaPlane(const Zuv::Handle<ViewProj>& view, const Zuv::Vector<3>& ahead)
        : view_(view), ahead_(ahead.unit()) {}

    // From where the plane touches to where the pixel shows it, in radii of the sphere. False when the pixel
    // looks away from it.
    bool offsetAt(int x, int y, Zuv::Vector<3>& offset) const {
        const Zuv::Vector<3> ray = view_->viewingRay(x, y);
        const double depth = dot(ray, ahead_);
        offset = ray / depth - ahead_;
        return depth > 0;
    }

private:
    Zuv::Handle<ViewProj> view_;
    Zuv::Vector<3> ahead_;
};
