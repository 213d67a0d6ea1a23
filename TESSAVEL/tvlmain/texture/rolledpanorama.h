#pragma once

#include "zuvcore/geometry.h"
#include "zuvvumo/pixel.h"

// A panorama rolled out flat: once around the vertical axis, and down from above. Its pixels are as large as
// those in the middle of a face.
class RolledPanorama {
public:
    explicit RolledPanorama(int faceSize);

    double width() const { return width_; }
    double height() const { return width_ / 2; }
    double pixelAngle() const { return pixelAngle_; }
    // Where it shows what lies in a direction of the projection space. The seam is opposite the middle.
    Zuv::Point<2> at(const Zuv::Vector<3>& direction, double middle) const;

private:
    double pixelAngle_, width_;
};
