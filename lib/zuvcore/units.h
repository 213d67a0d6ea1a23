#pragma once

#include <cstdint>

// Lengths that users read. Settings keep millimetres; a document has a unit of its own, with a scale.
namespace Zuv {

// The codes are stored in files. 0 and unknown codes count as millimetres without a name.
enum LengthUnit : std::int32_t {
    NoLengthUnit,
    Micrometre,
    Millimetre,
    Centimetre,
    Metre,
    Kilometre,
    Thou,
    Inch,
    Foot,
    LengthUnitCount,  // another one needs a row in units.cpp, and the texts that it names
};

double MillimetresPerUnit(std::int32_t unit);

// The number of the message that a number text is formatted into: "%ls mm".
std::uint32_t UnitNameMessage(std::int32_t unit);

// The number of the short form that stands beside a field: "mm".
std::uint32_t UnitSymbolMessage(std::int32_t unit);

// The number of the name that stands in a list of units: "Millimetres".
std::uint32_t UnitListMessage(std::int32_t unit);

}  // namespace Zuv
