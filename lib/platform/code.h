#pragma once

#include <cstddef>
#include <cstdint>

namespace Platform {

// A four-character code: the name of a command, an event class, an event parameter, a control signature.
using Code = std::uint32_t;

inline namespace Literals {

// "save"_code. Anything but four characters doesn't compile.
consteval Code operator""_code(const char* text, std::size_t length) {
    if (length != 4) throw "a code has four characters";
    Code code = 0;
    for (std::size_t i = 0; i < 4; i++) code = code << 8 | static_cast<unsigned char>(text[i]);
    return code;
}

}  // namespace Literals
}  // namespace Platform
