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
//
// Two directions on it: to the right and down, as long as the way from the eye to the plane.
struct PanoramaAxes {
    Zuv::Vector<3> ahead, across, down;

    PanoramaAxes(const ViewProj& view, const Zuv::Vector<3>& towards) : ahead(towards.unit()) {
        const auto towardsFace = [&](int face) {
            const double half = (view.faceSize() - 1) / 2.0;
            return view.viewingRay(face * view.faceSize() + half, half).unit();
        };
        const Zuv::Vector<3> front = towardsFace(0), right = towardsFace(1), up = towardsFace(4);
        const double hand = dot(up.cross(front), right) < 0 ? -1 : 1;  // of the world's axes
        across = up.cross(ahead) * hand;
        if (across.length() < 0.01) across = front.cross(ahead) * hand;
        across = across.unit();
        down = across.cross(ahead).unit() * hand;
    }
    Zuv::Vector<2> at(const Zuv::Vector<3>& ray) const {
        const double depth = dot(ray, ahead);
        return {dot(ray, across) / depth, dot(ray, down) / depth};
    }
    Zuv::Vector<3> along(const Zuv::Vector<2>& way) const { return across * way.x + down * way.y; }
};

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
