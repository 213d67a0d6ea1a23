#pragma once

#include <array>
#include <cstdint>

#include "tvlmain/filters/blockfilter.h"

// Filters that only need the pixel itself.

// Stretches the HSV value around its middle by the slope, and moves it by the brightness: -1 black, 1 as it
// is, 3 white.
class BrightnessFilter final : public PointFilter {
public:
    BrightnessFilter(double slope, double brightness, bool restore);

protected:
    void filter(const RgbaPixel* from, RgbPixel* to, int count) override;

private:
    std::array<std::uint32_t, 256> factors;  // by the strongest channel; in 2^-22
    std::uint8_t black;                      // what has no colour to be strengthened becomes this grey
};

// Turns the hue, and strengthens or weakens the colour.
class HueFilter final : public PointFilter {
public:
    HueFilter(double saturationGain, double degrees, bool restore);

protected:
    void filter(const RgbaPixel* from, RgbPixel* to, int count) override;

private:
    float gain, turn;  // in sixths of the circle
};

// Leaves a few levels of each channel or, with byHue, of hue, lightness and saturation.
class PosteriseFilter final : public PointFilter {
public:
    PosteriseFilter(int levels, bool byHue, bool restore);

protected:
    void filter(const RgbaPixel* from, RgbPixel* to, int count) override;

private:
    int levels;
    bool byHue;
    std::array<std::uint8_t, 256> table;
};
