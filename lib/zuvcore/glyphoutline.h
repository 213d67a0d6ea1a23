#pragma once

#include <vector>

#include "zuvcore/geometry.h"

namespace Zuv {

// The shape of a letter, as fonts give it. All in the units of its text, whose y grows downwards.
struct GlyphOutline {
    // On from where the one before ended. A straight line has its control between its ends.
    struct Curve {
        Point<2> control, end;
    };
    struct Contour {  // closed
        Point<2> start;
        std::vector<Curve> curves;
    };

    Point<2> origin;      // in the text; contours count from here
    double diagonal = 0;  // of the box around it
    std::vector<Contour> contours;
};

}  // namespace Zuv
