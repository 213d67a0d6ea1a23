/*
 * Changes colours one pixel at a time. What is the same for the whole picture is worked out in the
 * constructors: a factor for each value of the strongest channel, a turn of less than a full
 * circle, a table of levels. The filter() methods then look it up, or go through HLS and back.
 */
#include "tvlmain/filters/pointfilters.h"

#include <cmath>

#include "tvlmain/filters/hls.h"

BrightnessFilter::BrightnessFilter(double slope, double brightness, bool restore) : PointFilter(restore) {
    // With hue and saturation kept, all channels grow as the strongest one does.
    const auto changed = [&](int value) {
        return std::clamp((value / 255.0 - 0.5) * slope + brightness * 0.5, 0.0, 1.0) * 255;
    };
    black = Zuv::RoundToByte(changed(0));
    factors[0] = 0;
    // If 100 is to become 255, the factor is 2.55 * 2^22, rounded up to 10695476. A channel of 50
    // then gives 128, where 10695475 would give 127. The 1e-6 keeps a tiny error from lifting a
    // whole number to the next.
    for (int value = 1; value < 256; ++value)  // rounded up, so that exact halves stay halves
        factors[value] = std::uint32_t(std::ceil(changed(value) / value * (1 << 22) - 1e-6));
}

void BrightnessFilter::filter(const RgbaPixel* from, RgbPixel* to, int count) {
    for (int i = 0; i < count; ++i) {
        const RgbaPixel p = from[i];
        const int value = std::max({p.red, p.green, p.blue});
        const std::uint64_t factor = factors[value];
        const auto channel = [&](std::uint8_t c) { return std::uint8_t((c * factor + (1 << 21)) >> 22); };
        to[i] = value == 0 ? RgbPixel{black, black, black}
                           : RgbPixel{channel(p.red), channel(p.green), channel(p.blue)};
    }
}

HueFilter::HueFilter(double saturationGain, double degrees, bool restore)
    : PointFilter(restore), gain(float(saturationGain)) {
    // fmod keeps the sign, so -120 degrees give -2, which becomes 4. As the turn isn't negative,
    // filter() only has to wrap at the upper end.
    const double sixths = std::fmod(degrees / 60, 6);
    turn = float(sixths < 0 ? sixths + 6 : sixths);
}

void HueFilter::filter(const RgbaPixel* from, RgbPixel* to, int count) {
    for (int i = 0; i < count; ++i) {
        Hls hls = ToHls(from[i]);
        hls.hue += turn;
        if (hls.hue >= 6) hls.hue -= 6;
        hls.saturation = std::min(1.0f, gain * hls.saturation);
        to[i] = ToRgb(hls);
    }
}

PosteriseFilter::PosteriseFilter(int itsLevels, bool inHls, bool restore)
    : PointFilter(restore), levels(std::max(itsLevels, 2)), byHue(inHls) {
    // Fewer than 2 levels would divide by zero here. With 3 the step is 127.5: 63 becomes 0, 64
    // becomes 127 and 192 becomes 255.
    const float step = 255.0f / float(levels - 1);
    for (int i = 0; i < 256; ++i) table[i] = std::uint8_t(std::floor(float(i) / step + 0.5f) * step);
}

void PosteriseFilter::filter(const RgbaPixel* from, RgbPixel* to, int count) {
    if (!byHue) {
        for (int i = 0; i < count; ++i)
            to[i] = {table[from[i].red], table[from[i].green], table[from[i].blue]};
        return;
    }
    const float hues = float(levels) / 2, last = float(levels - 1);  // hues in a sixth of the circle
    for (int i = 0; i < count; ++i) {
        Hls hls = ToHls(from[i]);
        hls.hue = std::round(hls.hue * hues) / hues;
        // Rounding can bring a hue just below 6 up to 6, which is the same as 0.
        if (hls.hue >= 6) hls.hue -= 6;
        hls.lightness = std::round(hls.lightness * last) / last;
        hls.saturation = std::round(hls.saturation * last) / last;
        to[i] = ToRgb(hls);
    }
}
