#pragma once

#include <cstdint>

struct LightColourBytes {
    std::uint8_t red = 0, green = 0, blue = 0;
};

// In which the sky chart shows a light, counted from 0, so that one can tell them apart.
constexpr LightColourBytes LightColour(int light) {
    constexpr LightColourBytes colours[] = {
        {128, 128, 0}, {255, 0, 255}, {0, 255, 255}, {255, 0, 0}, {0, 128, 128}};
    return light >= 0 && light < 5 ? colours[light] : LightColourBytes{};
}
