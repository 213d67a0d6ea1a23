#pragma once

#include "zuvcore/geometry.h"

struct Histogram;

// What contrast and brightness make of each shade: a line over a square, from the shades of the picture at
// its bottom, 0 to 1, to those that are painted, upwards. Its two ends lie on the border of the square.
struct TransferLine {
    float contrast = 0, brightness = 0;  // -100 to 100

    Zuv::Point<2> lowEnd() const;   // on the left or the lower side
    Zuv::Point<2> highEnd() const;  // on the upper or the right side

    // The other end stays, and the two keep apart. Points may lie outside the square.
    void dragLowEnd(const Zuv::Point<2>& to);
    void dragHighEnd(const Zuv::Point<2>& to);

    // Spreads the picture's shades over all there are, but for half a percent at each end.
    static TransferLine fitted(const Histogram& histogram);

private:
    void runThrough(const Zuv::Point<2>& low, const Zuv::Point<2>& high);
};
