#pragma once

#include <cstdint>
#include <span>

#include "zuvcore/handle.h"

namespace Zuv {

struct Material;
struct Triangle;

// What a model is drawn into, row by row from the top.
class Buffer : public Handlable {
public:
    // One row; the spans hold only during the call. Where nothing was hit, the depth is the largest number,
    // and material and triangle are null. Depths are the camera's view depths.
    struct Line {
        std::span<const double> depths;
        std::span<const Material* const> materials;
        std::span<const Triangle* const> hits;
        std::span<const std::uint8_t> colours;  // 4 bytes for each pixel, or 3
    };

    int width;  // of a row, in pixels

    virtual void putLine(int row, const Line& line) = 0;
    // Whether colours come as red, green, blue and alpha, which isn't multiplied in. Otherwise there are red,
    // green and blue alone, over black.
    virtual bool takesPackedColour() const = 0;

protected:
    explicit Buffer(int itsWidth) : width(itsWidth) {}
};

}  // namespace Zuv
