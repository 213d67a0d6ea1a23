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

// Slopes below this sine count as level: even floors tilt a little, since depths are rounded.
constexpr double LevelSlope = 0.01;

// A unit vector along a surface that faces there, to the side of `up`. Level surfaces take the other one.
inline Zuv::Vector<3> AcrossSurface(const Zuv::Vector<3>& normal, const Zuv::Vector<3>& up = {0, 0, 1},
                                    const Zuv::Vector<3>& upIfLevel = {0, 1, 0}) {
    const Zuv::Vector<3> across = normal.cross(up);
    return (across.length() < LevelSlope ? normal.cross(upIfLevel) : across).unit();
}

// How the axes are to lie. Without any they follow the surface.
struct SurfaceFrameOptions {
    bool fixedAxes = false;
    bool viewFacing = false;
    bool level = false;
    bool normalAsV = false;
};
