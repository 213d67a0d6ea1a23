#pragma once

#include <string>
#include <string_view>

namespace Platform {

// Takes the user's language and its way to sort for the C library, always in UTF-8. Numbers stay as in C.
// Called once at start, and again by whatever starts Qt.
void setUpLocale();

// What separates whole from fraction when people read numbers: one character, "." if in doubt.
wchar_t decimalSeparator();

// Below, at or above 0 as a stands before, with or after b in a list for people: without regard to case,
// and with numbers within names by value ("Wall 9" before "Wall 10").
int compareForPeople(std::wstring_view a, std::wstring_view b);

// The system's name and version, as in "Debian GNU/Linux 12 (bookworm)". May be empty.
std::wstring systemName();

}  // namespace Platform
