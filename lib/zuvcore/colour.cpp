#include "zuvcore/colour.h"

#include <algorithm>
#include <cmath>
#include <ostream>

#include "zuvcore/rounding.h"

namespace Zuv {
namespace {

// The strongest and the weakest of red, green and blue in a colour of the given lightness.
struct Range {
    double top, bottom;
};
Range RangeFromHLS(double lightness, double saturation) {
    const double top =
        lightness > 0.5 ? saturation + lightness - saturation * lightness : (saturation + 1) * lightness;
    return {top, 2 * lightness - top};
}

// Next to white, the sum of top and bottom is 2 to the last digit: what they lack of 1 has to be added
// instead.
double SaturationHLS(Range range, double lightness) {
    if (range.top == range.bottom) return 0;
    return (range.top - range.bottom) /
           (lightness <= 0.5 ? range.top + range.bottom : (1 - range.top) + (1 - range.bottom));
}

Angle HueFromRGB(double red, double green, double blue, Range range) {
    const double span = range.top - range.bottom;
    if (red == range.top) return Angle::fromDegrees((green - blue) * 60 / span);
    if (green == range.top) return Angle::fromDegrees((blue - red) * 60 / span + 120);
    return Angle::fromDegrees((red - green) * 60 / span + 240);
}

}  // namespace

Colour::Colour(double r, double g, double b, double alpha) : rgb{true, r, g, b}, opacity(alpha) {}

Colour Colour::fromHSV(Angle hue, double saturation, double value, double alpha) {
    Colour colour(0, 0, 0, alpha);
    colour.rgb.valid = false;
    colour.hsv = {true, hue, saturation, value};
    return colour;
}

Colour Colour::fromHLS(Angle hue, double lightness, double saturation, double alpha) {
    Colour colour(0, 0, 0, alpha);
    colour.rgb.valid = false;
    colour.hls = {true, hue, lightness, saturation};
    return colour;
}

Colour Colour::fromBGR(std::uint8_t blue, std::uint8_t green, std::uint8_t red) {
    return {red / 255.0, green / 255.0, blue / 255.0};
}

void Colour::toBGR(std::uint8_t& outBlue, std::uint8_t& outGreen, std::uint8_t& outRed) const {
    outBlue = static_cast<std::uint8_t>(RoundToPixel(blue() * 255));
    outGreen = static_cast<std::uint8_t>(RoundToPixel(green() * 255));
    outRed = static_cast<std::uint8_t>(RoundToPixel(red() * 255));
}

void Colour::deriveHLS() const {
    hls = {true, Angle(), 0, 0};
    if (hsv.valid) {
        hls.hue = hsv.hue;
        hls.lightness = hsv.value;
        if (hsv.saturation != 0 && hsv.value != 0) {
            const Range range{hsv.value, (1 - hsv.saturation) * hsv.value};
            hls.lightness = (range.top + range.bottom) / 2;
            hls.saturation = SaturationHLS(range, hls.lightness);
        }
        return;
    }
    const Range range{std::max({rgb.red, rgb.green, rgb.blue}), std::min({rgb.red, rgb.green, rgb.blue})};
    hls.lightness = (range.top + range.bottom) / 2;
    if (range.top != range.bottom) {
        hls.saturation = SaturationHLS(range, hls.lightness);
        hls.hue = HueFromRGB(rgb.red, rgb.green, rgb.blue, range);
    }
}

void Colour::deriveHSV() const {
    hsv = {true, Angle(), 0, 0};
    if (hls.valid) {
        hsv.hue = hls.hue;
        hsv.value = hls.lightness;
        if (hls.saturation != 0 && hls.lightness != 0) {
            const Range range = RangeFromHLS(hls.lightness, hls.saturation);
            hsv.value = range.top;
            hsv.saturation = (range.top - range.bottom) / range.top;
        }
        return;
    }
    const Range range{std::max({rgb.red, rgb.green, rgb.blue}), std::min({rgb.red, rgb.green, rgb.blue})};
    hsv.value = range.top;
    if (range.top != range.bottom) {
        hsv.saturation = (range.top - range.bottom) / range.top;
        hsv.hue = HueFromRGB(rgb.red, rgb.green, rgb.blue, range);
    }
}

void Colour::deriveRGB() const {
    const double saturation = hls.valid ? hls.saturation : hsv.saturation;
    const double grey = hls.valid ? hls.lightness : hsv.value;
    rgb = {true, grey, grey, grey};
    if (saturation == 0 || grey == 0) return;

    const Range range = hls.valid ? RangeFromHLS(grey, saturation) : Range{grey, (1 - saturation) * grey};
    const double position = (hls.valid ? hls.hue : hsv.hue).degrees() / 60 + 6;  // 3 to 9
    const double fraction = position - std::floor(position);
    const double rising = range.bottom + fraction * (range.top - range.bottom);
    const double falling = range.bottom + (1 - fraction) * (range.top - range.bottom);
    switch (ToPixel(position) % 6) {
        case 0:
            rgb = {true, range.top, rising, range.bottom};
            break;
        case 1:
            rgb = {true, falling, range.top, range.bottom};
            break;
        case 2:
            rgb = {true, range.bottom, range.top, rising};
            break;
        case 3:
            rgb = {true, range.bottom, falling, range.top};
            break;
        case 4:
            rgb = {true, rising, range.bottom, range.top};
            break;
        case 5:
            rgb = {true, range.top, range.bottom, falling};
            break;
    }
}

std::wostream& operator<<(std::wostream& out, const Colour& colour) {
    return out << "Colour::rgba(" << colour.red() << ',' << colour.green() << ',' << colour.blue() << ','
               << colour.alpha() << ')';
}

}  // namespace Zuv
