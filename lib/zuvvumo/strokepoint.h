#pragma once

#include <cstdint>

// One point of a run: a pixel, how hard the pen was pressed, and the modifier keys that were down.
struct StrokePoint {
    int x = 0, y = 0;
    float pressure = 1;
    std::uint32_t flags = 0;

    friend bool operator==(const StrokePoint&, const StrokePoint&) = default;
};
