#pragma once

#include "zuvcore/extent.h"
#include "zuvcore/geometry.h"

// A place on a surface of the picture with its own axes: where textures and cutouts are put.
struct SurfaceFrame {
    Zuv::Point<3> origin;
    Zuv::Vector<3> normal;
    Zuv::Vector<3> u, v, w;  // unit axes, w = u × v
    Zuv::Vector<3> scale{1, 1, 1};
    Zuv::Extent<3> extent;  // the part of a cutout that shows, each side from 0 to 1; empty: all of it
};

// How the axes are to lie. Without any they follow the surface.
struct SurfaceFrameOptions {
    bool fixedAxes = false;
    bool viewFacing = false;
    bool level = false;
    bool normalAsV = false;
};
