/*
 * Turns directions into places on the panorama: two arctangents, divided by the angle of one
 * pixel.
 */
#include "tvlmain/texture/rolledpanorama.h"

#include <cmath>
#include <numbers>

RolledPanorama::RolledPanorama(int faceSize)
    : pixelAngle_(std::atan(2.0 / faceSize)), width_(2 * std::numbers::pi / pixelAngle_) {}

Zuv::Point<2> RolledPanorama::at(const Zuv::Vector<3>& d, double middle) const {
    const double across = std::atan2(d.x, d.z) / pixelAngle_;
    // The remainder keeps it within half a width of middle.
    return {middle + std::remainder(across - middle, width_),
            std::atan2(std::hypot(d.x, d.z), d.y) / pixelAngle_};
}
