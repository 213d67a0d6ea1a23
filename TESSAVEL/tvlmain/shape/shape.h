#pragma once

#include "tvlmain/pen/pen.h"
#include "tvlmain/shape/shapesettings.h"

// Paints a rectangle or an ellipse between the pixel at which the mouse was pressed and that at which it is
// let go, with equal sides while Shift is held. Until then its outline follows the mouse, also after a click
// that came to nothing.
class Shape : public Pen {
public:
    static Zuv::Handle<Shape> create(const ShapeSettings& settings);

    // Has a shape that is being drawn turn to the angle of these settings. False when it is none.
    static bool updateSettings(const ShapeSettings& settings, const Zuv::Handle<Applicator>& applicator);
};
