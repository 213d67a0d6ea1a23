#pragma once

#include <memory>

#include "tvlmain/colour/colourpalette.h"

// Finds the colour of a palette that looks most like another one, by their distance in L*a*b*.
class ColourMatcher {
public:
    explicit ColourMatcher(const ColourPalette& palette);
    ~ColourMatcher();

    // Of several that are equally near, the one found first. -1 when there is none: the palette is empty, or
    // has only colours far from all that a screen shows.
    int nearestIndex(const ColourEx& colour) const;

private:
    class Cell;
    const std::unique_ptr<Cell> root;
};
