#pragma once

#include <optional>
#include <span>
#include <string>

// Numbers as people write them into fields, with their own decimal separator.

// With so many decimals, and a stroke between two numbers: 0.00/0.60/0.80.
std::wstring NumbersToText(std::span<const double> numbers, int decimals);
std::wstring NumberToText(double number, int decimals);

// All of them must be there; what follows the last is ignored. False for what is no finite number.
bool TextToNumbers(const std::wstring& text, std::span<double> numbers);
std::optional<double> TextToNumber(const std::wstring& text);
std::optional<double> TextToPercent(const std::wstring& text);  // 50 for "50%"; the sign must be there

// The same for whole numbers. "12abc" is 12.
bool TextToIntegers(const std::wstring& text, std::span<int> numbers);
