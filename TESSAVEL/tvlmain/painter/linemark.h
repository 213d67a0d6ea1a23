#pragma once

#include <functional>

#include "tvlmain/painter/markgeometry.h"

// A mark that the painter draws with a pen: from the hook, where the stroke's point lies, to both ends.
struct LineMark {
    struct Node {
        Zuv::Point<3> at;  // on a MarkSheet
        double width;
    };
    Node start, hook, end;

    // Calls dab(pixel, width) for one dab after the other, so close that they make a line. Each half ends
    // where that answers false.
    using Dab = std::function<bool(PixelPoint, int)>;
    void draw(const MarkSheet& sheet, const PainterSettings& settings, const Dab& dab) const;
};
