#pragma once

#include <cstdint>
#include <string>

#include "zuvcore/handle.h"
#include "zuvtarve/texture.h"

namespace Zuv {

// Red, green and blue, each 0 to 1; light may be brighter.
struct Rgb {
    double red = 1, green = 1, blue = 1;

    friend constexpr bool operator==(const Rgb&, const Rgb&) = default;
    friend constexpr Rgb operator+(const Rgb& a, const Rgb& b) {
        return {a.red + b.red, a.green + b.green, a.blue + b.blue};
    }
    friend constexpr Rgb operator*(const Rgb& a, const Rgb& b) {
        return {a.red * b.red, a.green * b.green, a.blue * b.blue};
    }
    friend constexpr Rgb operator*(const Rgb& a, double s) { return {a.red * s, a.green * s, a.blue * s}; }
};

// What a surface is made of. Depth images know it by its id.
struct Material {
    std::wstring name;
    std::uint16_t id;  // never 0. Each new material has the next one.
    Rgb colour;
    Handle<TextureData> texture;
    bool castsShadows = true;
    bool hidden = false;  // isn't drawn unless asked for by name, and casts no shadow

    Material(std::wstring itsName, const Rgb& itsColour);
};

}  // namespace Zuv
