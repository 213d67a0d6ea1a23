#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "zuvcore/format.h"

// Text is held in wide strings, one code point a character. What can't be converted is left out or becomes
// U+FFFD; no conversion throws. Characters' classes and walks through a text are in characters.h and
// textwalk.h.
namespace Zuv {

// "Multibyte" is the encoding of the locale, in which the system library speaks.
std::wstring MultibyteToWide(std::string_view text);
std::string WideToMultibyte(std::wstring_view text);
std::wstring Utf8ToWide(std::string_view text);
std::string WideToUtf8(std::wstring_view text);
std::u16string WideToUnichars(std::wstring_view text);
std::wstring UnicharsToWide(std::u16string_view text);

std::wstring IntToWideString(int value);

std::wstring ToUpper(std::wstring_view text);
std::wstring ToLower(std::wstring_view text);
wchar_t AsciiToLower(wchar_t character);  // maps A to Z only
std::wstring AsciiToLower(std::wstring_view text);
bool EqualIgnoringCase(std::wstring_view a, std::wstring_view b);

// Negative, 0 or positive: the order in which the user's language lists the two.
int Collate(const std::wstring& a, const std::wstring& b);

std::wstring TrimWhiteSpace(std::wstring_view text);  // at both ends
std::wstring TrimLineEnd(std::wstring_view text);     // all CR and LF at the end

// Copies what fits into a buffer of `room` characters, with a 0 after it, and answers how many it copied.
std::size_t PackWString(std::wstring_view text, wchar_t* buffer, std::size_t room);

// The programs write numbers as 1.5,2.5; users read them with the separators of their locale, as 1,5;2,5.
// What stands in quotes is left alone.
std::wstring LocaliseNumberText(const std::wstring& text, const std::wstring& listSeparator, wchar_t decimal);
std::wstring DelocaliseNumberText(const std::wstring& text, const std::wstring& listSeparator,
                                  wchar_t decimal);

}  // namespace Zuv
