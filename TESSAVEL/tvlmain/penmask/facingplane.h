#pragma once

#include "zuvcore/geometry.h"
#include "zuvvumo/pixel.h"

// The plane on which a flat mark lies in a cube map: square to the line of sight, one unit away. right and
// down are its steps from pixel to pixel, all in projection space.
struct FacingPlane {
    Zuv::Vector<3> ahead, right, down;

    FacingPlane(int faceSize, PixelPoint pixel);

    // How the way to another pixel sets out, counted from right towards down.
    Zuv::Vector<2> towards(int faceSize, PixelPoint pixel) const;
};
