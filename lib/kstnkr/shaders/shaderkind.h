#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "kstnkr/records/words.h"

namespace Zuv {

// A kind of shader parameter: how its value is kept, and what it is called.
struct ShaderKind {
    enum Storage : std::uint8_t {
        Real,      // a double, then its unit as 4 bytes
        Integer,   // 4 bytes
        Unsigned,  // 4 bytes
        Name,      // of a file
        Flag,      // a byte, anything but 0 is true
        Position,
        Direction,
        Colour,    // red, green and blue as floats
        Byte,      // one of `words`
        Rotation,  // a byte from 0 to 6: quarter turns from -270 degrees on. More counts as 6
        Word,      // one of `words`, in 4 bytes
        Units,     // one of `words` in a byte, then 4 bytes with a sign
        Bounds,    // Extent<3>
        Date,      // a double
    };

    std::int32_t code;
    const wchar_t* typeName;  // null for one that has none
    const wchar_t* element;   // in XML
    Storage storage;
    const wchar_t* valueType = nullptr;  // in the readable form, for a value without a name
    EnumTable texts = {};                // in the readable form
    EnumTable words = {};                // in XML: of the value, or of a real number's unit

    bool takesValueOf(std::int32_t other) const;    // whether a value of that kind can be kept in this one
    std::optional<std::int32_t> unwritten() const;  // the value that XML leaves out
};

std::span<const ShaderKind> ShaderKinds();  // by code
const ShaderKind* FindShaderKind(std::int32_t code);
const ShaderKind* FindShaderKind(std::wstring_view element);

EnumTable VisibilityNames();

}  // namespace Zuv
