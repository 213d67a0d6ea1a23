#pragma once

#include "tvlmain/filters/halftonefilter.h"
#include "tvlmain/texture/noisetexture.h"
#include "zuvcore/angle.h"

// Lines that grow thicker with the tone. They can follow the surfaces in the picture.
class LineScreen final : public HalftoneScreen {
public:
    LineScreen(const ToneCurve& tone, const FilterSettings& settings, VumoDocument& document);

    void screen(int x, int y, std::span<const RgbaPixel> colours, const std::uint32_t* depths,
                std::int16_t* levels) override;

private:
    // Null for a pixel whose lines don't follow any.
    Zuv::Angle surfaceDirection(int x, int y, const Zuv::Plane* surface) const;
    float lineAt(int x, int y, Zuv::Angle angle) const;

    const ToneCurve tone;
    const PlaneNoise lines;
    const Zuv::Angle angle;
    const double scale;  // lines to a pixel
    const float smudge;
    const bool align, crosshatch, restore;
    VumoDocument& document;
    const int faceSize;  // 0: not a cube map
    const Zuv::Vector<3> axisX, axisY;
};
