#pragma once

#include <cstdint>
#include <iosfwd>

#include "zuvcore/angle.h"

namespace Zuv {

// A colour in any of three forms: red, green, blue; hue, lightness, saturation (HLS); hue, saturation, value
// (HSV). It is made in one of them; another is worked out when first asked for and then kept, so don't read
// one colour in two threads. Components and alpha go from 0 to 1, alpha 1 being opaque.
class Colour {
public:
    Colour() = default;  // black
    Colour(double red, double green, double blue, double alpha = 1);

    static Colour fromRGB(double red, double green, double blue) { return {red, green, blue}; }
    static Colour fromRGBA(double red, double green, double blue, double alpha) {
        return {red, green, blue, alpha};
    }
    static Colour fromHSV(Angle hue, double saturation, double value, double alpha = 1);
    static Colour fromHLS(Angle hue, double lightness, double saturation, double alpha = 1);
    static Colour fromBGR(std::uint8_t blue, std::uint8_t green, std::uint8_t red);

    double red() const { return computeRGB(), rgb.red; }
    double green() const { return computeRGB(), rgb.green; }
    double blue() const { return computeRGB(), rgb.blue; }
    Angle hlsHue() const { return computeHLS(), hls.hue; }
    double lightness() const { return computeHLS(), hls.lightness; }
    double hlsSaturation() const { return computeHLS(), hls.saturation; }
    Angle hsvHue() const { return computeHSV(), hsv.hue; }
    double hsvSaturation() const { return computeHSV(), hsv.saturation; }
    double value() const { return computeHSV(), hsv.value; }
    double alpha() const { return opacity; }

    // Rounded to bytes. Components outside 0 to 1 aren't clamped: the low 8 bits stay.
    void toBGR(std::uint8_t& blue, std::uint8_t& green, std::uint8_t& red) const;

    // Each makes its form ready for the accessors above.
    void computeRGB() const {
        if (!rgb.valid) deriveRGB();
    }
    void computeHLS() const {
        if (!hls.valid) deriveHLS();
    }
    void computeHSV() const {
        if (!hsv.valid) deriveHSV();
    }

private:
    void deriveRGB() const;
    void deriveHLS() const;
    void deriveHSV() const;

    mutable struct {
        bool valid = true;
        double red = 0, green = 0, blue = 0;
    } rgb;
    mutable struct {
        bool valid = false;
        Angle hue;
        double lightness = 0, saturation = 0;
    } hls;
    mutable struct {
        bool valid = false;
        Angle hue;
        double saturation = 0, value = 0;
    } hsv;
    double opacity = 1;
};

// The colour that drawing-model records hold.
class ColourRGB : public Colour {
public:
    ColourRGB() = default;
    ColourRGB(const Colour& other) : Colour(other) {}
};

std::wostream& operator<<(std::wostream& out, const Colour& colour);  // Colour::rgba(1,0.5,0,1)

}  // namespace Zuv
