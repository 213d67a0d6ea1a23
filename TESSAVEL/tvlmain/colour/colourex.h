#pragma once

#include <cstdint>

#include "zuvcore/colour.h"
#include "zuvvumo/pixel.h"

// A colour that also knows its place in CIE L*a*b* (white D50), where distances are as the eye sees them.
// L* goes from 0 to 100. Like its base, it works forms out when they are asked for: one thread at a time.
class ColourEx : public Zuv::Colour {
public:
    ColourEx() = default;  // black
    ColourEx(const Zuv::Colour& colour) : Colour(colour) {}
    explicit ColourEx(RgbPixel pixel);
    static ColourEx fromRgbaBytes(RgbaPixel pixel);  // black where there is no coverage
    static ColourEx fromRgb(double red, double green, double blue) { return Colour(red, green, blue); }
    static ColourEx fromHsv(Zuv::Angle hue, double saturation, double value) {
        return fromHSV(hue, saturation, value);
    }
    static ColourEx fromHls(Zuv::Angle hue, double lightness, double saturation) {
        return fromHLS(hue, lightness, saturation);
    }
    // Red, green and blue are the nearest that a screen has.
    static ColourEx fromLab(double l, double a, double b);

    double labL() const { return computeLab(), lab_.l; }
    double labA() const { return computeLab(), lab_.a; }
    double labB() const { return computeLab(), lab_.b; }
    bool hasLab() const { return lab_.valid; }  // it was made from L*a*b*, or has been asked for it
    bool inGamut() const { return inGamut_; }  // false when a screen doesn't have the colour it was made from
    double labDistanceSquared(const ColourEx& other) const;

    static RgbPixel toRgbBytes(const Zuv::Colour& colour);

private:
    void computeLab() const;

    mutable struct {
        bool valid = false;
        double l = 0, a = 0, b = 0;
    } lab_;
    bool inGamut_ = true;
};
