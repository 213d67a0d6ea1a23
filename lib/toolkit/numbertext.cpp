/*
 * Turns numbers into field text and back. Writing formats with a point and localises the finished
 * text; reading delocalises first, takes number by number, and then judges what is left behind the
 * last one. The functions for a single number or for integers go through those for several, while
 * percent asks the parser directly.
 */
#include "toolkit/numbertext.h"

#include <algorithm>
#include <cmath>
#include <cwchar>
#include <limits>
#include <string_view>
#include <vector>

#include "platform/locale.h"
#include "toolkit/textcontrol.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"
#include "zuvcore/widestring.h"

namespace {

// The numbers at the beginning, and what follows them without the spaces around it. None when one is missing.
std::optional<std::wstring> readNumbers(const std::wstring& text, std::span<double> numbers) {
    std::wstring plain = Zuv::DelocaliseNumberText(text, L",", Platform::decimalSeparator());
    std::ranges::replace(plain, L',', L'.');
    const wchar_t* at = plain.c_str();
    for (std::size_t i = 0; i < numbers.size(); i++) {
        // The stroke must follow the number directly, though wcstod skips spaces behind it: "1/ 2"
        // passes, "1 /2" doesn't. A text that ends too early fails here as well.
        if (i > 0 && *at++ != L'/') return {};
        wchar_t* end = nullptr;
        numbers[i] = std::wcstod(at, &end);
        // Without digits, end stays where the reading began. wcstod also takes "inf" and "nan",
        // and makes infinity of numbers that are too large.
        if (end == at || !std::isfinite(numbers[i])) return {};
        at = end;
    }
    return Zuv::TrimWhiteSpace(at);
}

// What stands beside fields that aren't lengths.
constexpr std::wstring_view plainUnits[] = {L"%", L"°", L"degrees", L"px", L"pixels", L"ms", L"KB"};

bool meansNothingMore(const std::wstring& behind, std::int32_t unit) {
    if (behind.empty() || std::ranges::count(plainUnits, behind) > 0) return true;
    if (behind == L"\"") return unit == Zuv::Inch;
    if (behind == L"'") return unit == Zuv::Foot;
    return behind == Zuv::MessageText(Zuv::UnitSymbolMessage(unit));
}

}  // namespace

std::wstring NumbersToText(std::span<const double> numbers, int decimals) {
    std::wstring text;
    for (const double number : numbers) {
        if (!text.empty()) text += L'/';
        // With two decimals, -0.004 gives 0.4 and is written as 0, while -0.006 gives 0.6 and
        // stays -0.01.
        const bool showsAsZero = std::abs(number) * std::pow(10, decimals) < 0.5;
        text += Zuv::FormatWideString(L"%.*f", decimals, showsAsZero ? 0 : number);  // never -0.00
    }
    return Zuv::LocaliseNumberText(text, L",", Platform::decimalSeparator());
}

std::wstring NumberToText(double number, int decimals) { return NumbersToText({&number, 1}, decimals); }

bool TextToNumbers(const std::wstring& text, std::span<double> numbers, std::optional<std::int32_t> unit) {
    const auto behind = readNumbers(text, numbers);
    return behind && meansNothingMore(*behind, unit ? *unit : typingRules().lengthUnit());
}

std::optional<double> TextToNumber(const std::wstring& text, std::optional<std::int32_t> unit) {
    double number = 0;
    if (!TextToNumbers(text, {&number, 1}, unit)) return {};
    return number;
}

std::optional<double> TextToPercent(const std::wstring& text) {
    double number = 0;
    // A failed reading holds no text at all, so it differs from the sign too.
    if (readNumbers(text, {&number, 1}) != L"%") return {};
    return number;
}

bool TextToIntegers(const std::wstring& text, std::span<int> numbers) {
    std::vector<double> read(numbers.size());
    if (!TextToNumbers(text, read)) return false;
    for (std::size_t i = 0; i < read.size(); i++) {
        // Tested before the cast, which is undefined beyond the range of int. The cast cuts
        // towards zero: -2.7 becomes -2.
        if (std::abs(read[i]) > std::numeric_limits<int>::max()) return false;
        numbers[i] = static_cast<int>(read[i]);
    }
    return true;
}
