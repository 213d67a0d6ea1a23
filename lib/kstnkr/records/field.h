#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "kstnkr/records/words.h"

namespace Zuv {

class XMLWriter;
namespace XMLR {
class Element;
}

// A value in a record, or in a plain struct: where it lies, and what the XML form makes of it.
//
//     constexpr Field phaseFields[] = {  // in the order of the XML form
//         {L"Layer", 108, Field::Int32},
//         {L"State", 66, Field::UInt16, Field::Always, phaseStateNames},
//         {L"Linestyle", 76, Field::Name, Field::IfSet},
//         {L"Fading", 92, Field::Double, Field::Always, {}, 0, 1.0},
struct Field {
    enum Kind : std::uint8_t {
        Flag,  // a byte, anything but 0 is true; or `bits` of it
        UInt8,
        Int16,
        UInt16,
        Int32,
        UInt32,
        Double,
        Name,        // a number of 4 bytes (NameNumber)
        QuarkValue,  // the name itself, in a struct
        Text,        // `room` characters of 4 bytes, the last of them 0
        Identifier,  // 16 bytes (Uuid)
    };
    enum Presence : std::uint8_t {
        Always,  // and reading fails without it, unless it is one of `words`, which may have none for a value
        Optional,  // always written
        IfSet,     // written unless it is what a missing one means
    };

    const wchar_t* name;  // null for what XML leaves out
    std::uint32_t at;
    Kind kind;
    Presence presence = Always;
    EnumTable words = {};
    int power = 0;       // XML has the number times 10^power
    double missing = 0;  // what a missing attribute means, and what a fresh record holds
    std::uint32_t bits = 0;
    std::uint32_t room = 0;
    std::uint32_t setAt = 0;  // the byte that says whether the value counts; written only then, set when read
    bool inverted = false;    // a flag that means the opposite
};

void WriteFields(XMLWriter& writer, std::span<const Field> fields, std::span<const std::byte> record);
void ReadFields(const XMLR::Element& element, std::span<const Field> fields, std::span<std::byte> record);
void FreshFields(std::span<const Field> fields, std::span<std::byte> record);  // what missing ones mean

// Numbers and flags alone.
double FieldNumber(const Field& field, std::span<const std::byte> record);
void SetFieldNumber(const Field& field, std::span<std::byte> record, double value);

// For fields of a struct.
template <class T>
std::span<const std::byte> BytesOf(const T& value) {
    return {reinterpret_cast<const std::byte*>(&value), sizeof value};
}
template <class T>
std::span<std::byte> BytesOf(T& value) {
    return {reinterpret_cast<std::byte*>(&value), sizeof value};
}

}  // namespace Zuv
