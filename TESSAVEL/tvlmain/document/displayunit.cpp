/*
 * Chooses the unit in which lengths are shown and builds texts with it. Both text functions ask
 * GetDisplayUnitType first, so symbols and numbers follow the same preference.
 */
#include "tvlmain/document/displayunit.h"

#include <cmath>
#include <vector>

#include "toolkit/numbertext.h"
#include "tvlmain/document/document.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"

int GetDisplayUnitType(const VumoDocument* document) {
    bool documentsOwn = true;
    GetPrefDisplayDocUnits(documentsOwn);
    if (documentsOwn) return document ? document->camera.lengthUnit : 2;
    std::int32_t unit = 2;
    GetPrefDisplayUnitType(unit);
    return unit;
}

std::wstring LengthSymbol(const VumoDocument* document) {
    constexpr std::uint32_t pixels = 10136;
    const int unit = GetDisplayUnitType(document);
    const auto projection = document ? document->projection() : nullptr;
    if (unit == Zuv::NoLengthUnit && projection && projection->kind() == ViewProj::Kind::Parallel) {
        // In a parallel projection one pixel step speaks for all. It must be a millimetre to
        // within a millionth: a step of 1.001 mm is off by 0.001 and gets the unit's symbol.
        const double step = (projection->pixelToWorld(1, 0, 0) - projection->pixelToWorld(0, 0, 0)).length();
        if (std::abs(step * MillimetresPerWorldUnit(document->camera) - 1) < 1e-6)
            return Zuv::MessageText(pixels);
    }
    return Zuv::MessageText(Zuv::UnitSymbolMessage(unit));
}

std::wstring LengthsText(std::span<const double> millimetres, const VumoDocument* document) {
    const int unit = GetDisplayUnitType(document);
    std::vector<double> numbers(millimetres.begin(), millimetres.end());
    // Converts a copy, since the caller's values are const: 1500 mm become 1.5 in a unit of 1000
    // mm.
    for (double& number : numbers) number /= Zuv::MillimetresPerUnit(unit);
    return Zuv::FormatWideString(Zuv::MessageText(Zuv::UnitNameMessage(unit)), NumbersToText(numbers, 3));
}
