/*
 * Converts between screen colours and L*a*b* by way of linear light and XYZ, adapting the white
 * between D65 and D50. The way to L*a*b* is taken when first asked for and its result kept; a
 * colour made from L*a*b* holds those numbers from the start.
 */
#include "tvlmain/colour/colourex.h"

#include <algorithm>
#include <cmath>

#include "zuvcore/srgb.h"

namespace {

using Triple = Zuv::Vector<3>;

struct Matrix {
    Triple rows[3];
    Triple operator*(const Triple& v) const { return {dot(rows[0], v), dot(rows[1], v), dot(rows[2], v)}; }
};

constexpr Matrix RgbToXyz{
    {{0.412424, 0.357579, 0.180464}, {0.212656, 0.715158, 0.0721856}, {0.0193324, 0.119193, 0.950444}}};
constexpr Matrix XyzToRgb{
    {{3.24071, -1.53726, -0.498571}, {-0.969258, 1.87599, 0.0415557}, {0.0556352, -0.203996, 1.05707}}};
// Between the white of screens (D65) and that of L*a*b* (D50), after Bradford.
constexpr Matrix ToD50{
    {{1.047811, 0.022887, -0.050127}, {0.029542, 0.990484, -0.017049}, {-0.009235, 0.015044, 0.752132}}};
constexpr Matrix ToD65{
    {{0.955577, -0.023039, 0.063164}, {-0.02829, 1.009941, 0.021007}, {0.012298, -0.020483, 1.32991}}};
constexpr Triple White{0.96422, 1, 0.82521};

// Below Epsilon the cube root gives way to a straight line of slope Kappa.
constexpr double Epsilon = 216.0 / 24389, Kappa = 24389.0 / 27;

// The two branches meet at Epsilon, where Kappa * t is 8 and both give 6/29. Cube is the inverse
// and chooses its branch by the cube, so that a value returns by the way it came.
double Root(double t) { return t > Epsilon ? std::cbrt(t) : (Kappa * t + 16) / 116; }
double Cube(double f) { return f * f * f > Epsilon ? f * f * f : (116 * f - 16) / Kappa; }

}  // namespace

ColourEx::ColourEx(RgbPixel p) : Colour(p.red / 255.0, p.green / 255.0, p.blue / 255.0) {}

ColourEx ColourEx::fromRgbaBytes(RgbaPixel p) {
    if (p.alpha == 0) return Colour(0, 0, 0, 0);
    return Colour(p.red / 255.0, p.green / 255.0, p.blue / 255.0, p.alpha / 255.0);
}

// Undoes the steps of computeLab in reverse order. L* of 100 with a and b of 0 gives exactly
// White.
ColourEx ColourEx::fromLab(double l, double a, double b) {
    const double y = (l + 16) / 116;
    const Triple xyz{Cube(a / 500 + y) * White.x, Cube(y), Cube(y - b / 200) * White.z};
    Triple rgb = XyzToRgb * (ToD65 * xyz);
    constexpr double Tolerance = 1.0 / 131070;  // half a step of 16 bits
    bool inGamut = true;
    for (int i = 0; i < 3; ++i) {
        const double v = Zuv::SrgbFromLight(rgb[i]);
        // The tolerance keeps rounding in the matrices from marking a colour at the edge, such as
        // white, as out of gamut.
        if (v < -Tolerance || v > 1 + Tolerance) inGamut = false;
        rgb[i] = std::clamp(v, 0.0, 1.0);
    }
    ColourEx colour = fromRgb(rgb.x, rgb.y, rgb.z);
    // Keeps the numbers asked for, even when red, green or blue had to be clamped, so labL and the
    // others return them unchanged.
    colour.lab_ = {true, l, a, b};
    colour.inGamut_ = inGamut;
    return colour;
}

void ColourEx::computeLab() const {
    if (lab_.valid) return;
    const Triple light{Zuv::LightFromSrgb(red()), Zuv::LightFromSrgb(green()), Zuv::LightFromSrgb(blue())};
    const Triple xyz = ToD50 * (RgbToXyz * light);
    const double x = Root(xyz.x / White.x), y = Root(xyz.y), z = Root(xyz.z / White.z);
    // For greys the three roots are nearly equal, so a and b come out near 0.
    lab_ = {true, 116 * y - 16, 500 * (x - y), 200 * (y - z)};
}

double ColourEx::labDistanceSquared(const ColourEx& other) const {
    const Triple d{labL() - other.labL(), labA() - other.labA(), labB() - other.labB()};
    return dot(d, d);
}

RgbPixel ColourEx::toRgbBytes(const Zuv::Colour& colour) {
    RgbPixel pixel;
    // The arguments go in the order blue, green, red.
    colour.toBGR(pixel.blue, pixel.green, pixel.red);
    return pixel;
}
