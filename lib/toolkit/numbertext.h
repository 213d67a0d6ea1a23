#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>

// Numbers as people write them into fields, with their own decimal separator.

// With so many decimals, and a stroke between two numbers: 0.00/0.60/0.80.
std::wstring NumbersToText(std::span<const double> numbers, int decimals);
std::wstring NumberToText(double number, int decimals);

// All of them must be there. Behind the last may stand what changes nothing: "%", "°", "px" and the like, or
// the unit that the field shows (zuvcore/units.h), which is that of typingRules() if none is given. A comma
// counts as a point. False for all else, as for another unit: half of what was typed would be wrong.
bool TextToNumbers(const std::wstring& text, std::span<double> numbers,
                   std::optional<std::int32_t> unit = {});
std::optional<double> TextToNumber(const std::wstring& text, std::optional<std::int32_t> unit = {});
std::optional<double> TextToPercent(const std::wstring& text);  // 50 for "50%"; the sign must be there

// The same for whole numbers, which lose their decimals.
bool TextToIntegers(const std::wstring& text, std::span<int> numbers);
