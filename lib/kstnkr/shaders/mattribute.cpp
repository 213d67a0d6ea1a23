/*
 * Reads, copies and prints the value of a shader attribute, whose meaning depends on its kind.
 * Values of different types share the array numbers, and the row from FindShaderKind tells which
 * type applies. Both takeValueOf and putOn ask for that row first: without one, the former changes
 * nothing and the latter prints the bare kind number. Rotations are held as codes around 3, which
 * rot90Code makes from degrees and putOn turns back.
 */
#include "kstnkr/shaders/mattribute.h"

#include <cmath>
#include <ostream>

#include "kstnkr/records/filelayer.h"

namespace Zuv {
namespace {

// A value that the table lacks still shows up, as the type with the number in parentheses, such as
// Visibility(99).
std::wstring nameIn(EnumTable table, const wchar_t* type, std::int32_t value) {
    if (const wchar_t* name = WordOf(table, value)) return name;
    return std::wstring(type) + L"(" + std::to_wstring(value) + L")";
}

}  // namespace

std::wstring ShaderValueName(const ShaderKind& kind, std::int32_t value) {
    // A std::wstring can't be made from a null pointer, so a kind without valueType passes an
    // empty text and an unnamed 5 appears as (5).
    return nameIn(kind.texts, kind.valueType ? kind.valueType : L"", value);
}
std::wstring VisibilityName(std::int32_t visibility) {
    return nameIn(VisibilityNames(), L"Visibility", visibility);
}

// Rounds to the nearest quarter turn, halves away from zero, and drops full turns. The code is 3
// plus the signed quarters, so 0 to 6: 100 degrees gives floor(145 / 90) = 1 and so 4, -100 gives
// 2, and 360 gives 4, which fmod makes 0, so 3. The sign is kept: 270 gives 6 but -90 gives 2.
std::int32_t rot90Code(double degrees) {
    const double turns = std::fmod(std::floor((std::abs(degrees) + 45) / 90), 4);
    return static_cast<std::int32_t>(degrees >= 0 ? 3 + turns : 3 - turns);
}

// The range is tested on the stored number itself, so NaN fails the comparisons and ends as 6 like
// other values outside 0 to 6.
std::int32_t MATTRIBUTE::rotation() const { return numbers[0] >= 0 && numbers[0] <= 6 ? integer() : 6; }

Extent<3> MATTRIBUTE::bounds() const {
    Extent<3> extent;  // which may be inverted, and so empty
    extent.min = {numbers[0], numbers[1], numbers[2]};
    extent.max = {numbers[3], numbers[4], numbers[5]};
    return extent;
}

// Each part is rounded to float precision, so 0.1 is held as about 0.10000000149. Compare it with
// values rounded in the same way.
void MATTRIBUTE::set(const Colour& colour) {
    const auto single = [](double part) { return double{static_cast<float>(part)}; };
    numbers = {single(colour.red()), single(colour.green()), single(colour.blue())};
}

// The order must match bounds(), which takes the minimum from places 0 to 2 and the maximum from 3
// to 5.
void MATTRIBUTE::set(const Extent<3>& bounds) {
    numbers = {bounds.min.x, bounds.min.y, bounds.min.z, bounds.max.x, bounds.max.y, bounds.max.z};
}

void MATTRIBUTE::takeValueOf(const MATTRIBUTE& other) {
    const ShaderKind* own = FindShaderKind(kind);
    // A refused value leaves this attribute untouched, and the caller isn't told.
    if (!own || !own->takesValueOf(other.kind)) return;
    numbers = other.numbers;
    file = other.file;
    // This follows the plain copy because it replaces what was copied: a source holding 9 arrives
    // as rotation 6.
    if (own->storage == ShaderKind::Rotation) set(other.rotation());
    // A source of kind 4 is reduced to exactly 1 or 0, whatever number it held.
    if (other.kind == 4) set(other.flag() ? 1.0 : 0.0);
}

std::wostream& MATTRIBUTE::putOn(std::wostream& out) const {
    const auto quoted = [&](Quark text) { out << L'"' << (text ? text.text() : L"") << L"\" "; };
    out << L"MATTRIBUTE ";
    quoted(name);
    if (id == 0) out << L"ID==0 ";
    // The second name appears just where it differs, with LW directly before its quotation mark.
    if (implementationName != name) {
        out << L"LW";
        quoted(implementationName);
    }
    if (visibility != Visible) out << VisibilityName(visibility) << L' ';

    const ShaderKind* const row = FindShaderKind(kind);
    if (!row) return out << L"ShaderAttribute(" << kind << L")<<<<unknown>>>>\n";
    switch (row->storage) {
        case ShaderKind::Real:
            return out << L"Float(" << number() << L';' << ShaderValueName(*row, second) << L')';
        case ShaderKind::Integer:
            return out << integer();
        case ShaderKind::Unsigned:
            return out << L"unsigned(" << static_cast<std::uint32_t>(number()) << L')';
        case ShaderKind::Name:
            return out << file;
        case ShaderKind::Flag:
            return out << flag();
        case ShaderKind::Position:
        case ShaderKind::Direction:
            return out << vector();
        case ShaderKind::Colour:
            return out << colour();
        case ShaderKind::Rotation:
            // Undoes the coding of rot90Code: 4 * 90 - 270 = 90, and 3 gives 0. As rotation()
            // stays within 0 to 6, the result lies between -270 and 270.
            return out << L"Rotation90(" << rotation() * 90 - 270 << L')';
        case ShaderKind::Units:
            return out << L"IntensityUnits(" << ShaderValueName(*row, integer()) << L')';
        case ShaderKind::Bounds:
            return out << bounds();
        case ShaderKind::Date:
            return out << FileLayer::current().formatDateTime(number());
        // Any storage without a case above is printed as an integer with its word from the kind's
        // table, or as the number if there is no word.
        default:
            return out << ShaderValueName(*row, integer());
    }
}

}  // namespace Zuv
