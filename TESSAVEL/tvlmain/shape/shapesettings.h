#pragma once

#include "zuvcore/angle.h"

// What the user sets up for rectangles and ellipses, which the pen draws from corner to corner.
struct ShapeSettings {
    enum Kind { Rectangle = 0, Ellipse = 1 };

    int kind = Rectangle;
    Zuv::Angle angle;    // by which it is turned in its plane
    float width = 100;   // in millimetres, of the outline of shapes in the scene
    int thickness = 10;  // in pixels, of the outline of shapes on the picture
    bool antiAlias = true;
    bool threed = true;  // it lies on the surface under the pen
    bool filled = true;  // else only its outline is painted
};
