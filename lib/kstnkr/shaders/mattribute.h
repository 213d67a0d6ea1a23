#pragma once

#include <array>
#include <cstdint>
#include <iosfwd>
#include <string>

#include "kstnkr/shaders/shaderkind.h"
#include "zuvcore/colour.h"
#include "zuvcore/extent.h"
#include "zuvcore/quark.h"

namespace Zuv {

// A parameter of a shader: a name and a value. The value's kind is a row of shaderkind.h, which says what of
// it counts.
struct MATTRIBUTE {
    enum Visibility : std::int32_t { InvisibleTemp = -1, Invisible, Visible, Suppressed };

    std::uint32_t id = 0;  // of the text that users would read
    Quark name;
    Quark implementationName;  // what a renderer calls it
    std::int32_t visibility = Invisible;
    std::int32_t kind = 0;
    std::array<double, 6> numbers{};  // a colour's with the precision of floats
    std::int32_t second = 0;          // the unit of a real number, or what stands beside one of light
    Quark file;

    MATTRIBUTE() = default;
    MATTRIBUTE(Quark its, std::int32_t ofKind, double value = 0, std::int32_t unit = 0)
        : name(its), kind(ofKind), numbers{value}, second(unit) {}
    void setHeader(std::uint32_t number, Quark implementation, std::int32_t visible) {
        id = number;
        implementationName = implementation ? implementation : name;
        visibility = visible;
    }

    // ---- The value, for the kinds that have such a one
    double number() const { return numbers[0]; }
    std::int32_t integer() const { return static_cast<std::int32_t>(numbers[0]); }
    bool flag() const { return numbers[0] != 0; }
    std::int32_t rotation() const;  // 0 to 6: quarter turns from -270 degrees on
    Point<3> point() const { return {numbers[0], numbers[1], numbers[2]}; }
    Vector<3> vector() const { return {numbers[0], numbers[1], numbers[2]}; }
    Colour colour() const { return Colour::fromRGB(numbers[0], numbers[1], numbers[2]); }
    Extent<3> bounds() const;

    void set(double value) { numbers[0] = value; }
    void set(const Point<3>& p) { numbers = {p.x, p.y, p.z}; }
    void set(const Vector<3>& v) { numbers = {v.x, v.y, v.z}; }
    void set(const Colour& colour);
    void set(const Extent<3>& bounds);
    void takeValueOf(const MATTRIBUTE& other);  // if the kinds allow it. `second` stays

    // One line for developers.
    std::wostream& putOn(std::wostream& out) const;

    friend bool operator==(const MATTRIBUTE&, const MATTRIBUTE&) = default;
};

// The nearest quarter turn, counted as above.
std::int32_t rot90Code(double degrees);

// The value's name in the readable form, or "Detail(9)".
std::wstring ShaderValueName(const ShaderKind& kind, std::int32_t value);
std::wstring VisibilityName(std::int32_t visibility);

}  // namespace Zuv
