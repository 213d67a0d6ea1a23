#pragma once

#include <cstdint>
#include <vector>

#include "zuvcore/transform.h"

// Grey pixels, the lowest row first: small pictures of marks.
struct GreyMap {
    GreyMap(int itsWidth, int itsHeight);  // black; the width grows to a multiple of 4

    int width, height;
    std::vector<std::uint8_t> pixels;
};

// What can be asked for its grey anywhere, such as the mark of a brush.
class GreySource {
public:
    virtual ~GreySource() = default;
    virtual double width() const = 0;
    virtual double height() const = 0;
    virtual double valueAt(Zuv::Point<2> where) const = 0;  // 0 to 1, in its own pixels
};

// Fills the map with the source. From the middle of the map the transform leads to the middle of the source,
// whose pixels are then `scale` times as dense, in height divided by the aspect.
void DrawGreyMap(GreyMap& map, const GreySource& source, const Zuv::Transform<2>& transform, double scale,
                 double aspect);
