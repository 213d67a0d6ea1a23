#pragma once

#include <cmath>

// Between the strength of light and the numbers by which screens show it, each from 0 to 1.
namespace Zuv {

inline double LightFromSrgb(double v) {
    return v <= 0.04045 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4);
}

// Written so that 1 stays exactly 1.
inline double SrgbFromLight(double v) {
    return v <= 0.0031308 ? 12.92 * v : 1 + 1.055 * (std::pow(v, 1 / 2.4) - 1);
}

}  // namespace Zuv
