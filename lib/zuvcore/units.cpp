/*
 * Looks up what a length unit is worth in millimetres and the numbers of its texts, in one table
 * indexed by the unit's code.
 */
#include "zuvcore/units.h"

#include <iterator>

namespace Zuv {

namespace {

constexpr struct {
    double millimetres;
    std::uint32_t name, symbol, inList;
} Units[] = {
    {1, 10097, 10112, 10121},            // none
    {0.001, 10098, 10113, 10122},        // micrometre
    {1, 10099, 10114, 10123},            // millimetre
    {10, 10100, 10115, 10124},           // centimetre
    {1000, 10101, 10116, 10125},         // metre
    {1000000, 10102, 10117, 10126},      // kilometre
    {25.4 / 1000, 10103, 10118, 10127},  // thou
    {25.4, 10104, 10119, 10128},         // inch
    {25.4 * 12, 10105, 10120, 10129},    // foot
};
// Counts the rows only; their order must match LengthUnit too, as Centimetre, 3, reads the fourth.
static_assert(std::size(Units) == LengthUnitCount);

// A code outside the table, such as -1 or 9, reads row 0 and so counts as 1 millimetre.
const auto& Unit(std::int32_t unit) {
    return Units[unit >= 0 && unit < LengthUnitCount ? unit : NoLengthUnit];
}

}  // namespace

double MillimetresPerUnit(std::int32_t unit) { return Unit(unit).millimetres; }
std::uint32_t UnitNameMessage(std::int32_t unit) { return Unit(unit).name; }
std::uint32_t UnitSymbolMessage(std::int32_t unit) { return Unit(unit).symbol; }
std::uint32_t UnitListMessage(std::int32_t unit) { return Unit(unit).inList; }

}  // namespace Zuv
