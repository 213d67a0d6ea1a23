#include "toolkit/numbertext.h"

#include <cmath>
#include <cwchar>
#include <cwctype>
#include <limits>

#include "platform/locale.h"
#include "zuvcore/widestring.h"

namespace {

bool readNumber(const wchar_t*& at, double& number) {
    wchar_t* end = nullptr;
    const double read = std::wcstod(at, &end);
    if (end == at || !std::isfinite(read)) return false;
    at = end;
    number = read;
    return true;
}

bool readNumber(const wchar_t*& at, int& number) {
    wchar_t* end = nullptr;
    const long long read = std::wcstoll(at, &end, 10);
    if (end == at || read < std::numeric_limits<int>::min() || read > std::numeric_limits<int>::max())
        return false;
    at = end;
    number = static_cast<int>(read);
    return true;
}

template <class Number>
bool readAll(const std::wstring& text, std::span<Number> numbers) {
    const wchar_t* at = text.c_str();
    for (std::size_t i = 0; i < numbers.size(); i++) {
        if (i > 0 && *at++ != L'/') return false;
        if (!readNumber(at, numbers[i])) return false;
    }
    return true;
}

std::wstring delocalised(const std::wstring& text) {
    return Zuv::DelocaliseNumberText(text, L",", Platform::decimalSeparator());
}

}  // namespace

std::wstring NumbersToText(std::span<const double> numbers, int decimals) {
    std::wstring text;
    for (const double number : numbers) {
        if (!text.empty()) text += L'/';
        const bool showsAsZero = std::abs(number) * std::pow(10, decimals) < 0.5;
        text += Zuv::FormatWideString(L"%.*f", decimals, showsAsZero ? 0 : number);  // never -0.00
    }
    return Zuv::LocaliseNumberText(text, L",", Platform::decimalSeparator());
}

std::wstring NumberToText(double number, int decimals) { return NumbersToText({&number, 1}, decimals); }

bool TextToNumbers(const std::wstring& text, std::span<double> numbers) {
    return readAll(delocalised(text), numbers);
}

std::optional<double> TextToNumber(const std::wstring& text) {
    double number = 0;
    if (!TextToNumbers(text, {&number, 1})) return {};
    return number;
}

std::optional<double> TextToPercent(const std::wstring& text) {
    const std::wstring plain = delocalised(text);
    const wchar_t* at = plain.c_str();
    double number = 0;
    if (!readNumber(at, number)) return {};
    while (std::iswspace(static_cast<wint_t>(*at))) at++;
    if (*at != L'%') return {};
    return number;
}

bool TextToIntegers(const std::wstring& text, std::span<int> numbers) { return readAll(text, numbers); }
