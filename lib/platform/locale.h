#pragma once

#include <filesystem>
#include <string>

namespace Platform {

// Takes the user's way to sort for the C library, always in UTF-8. Numbers stay as in C, and so do small and
// capital letters: in Turkish, i and I are two letters, and names in files wouldn't be found.
// Called once at start, and again by whatever starts Qt.
void setUpLocale();

// What separates whole from fraction when people read numbers: one character, "." if in doubt.
wchar_t decimalSeparator();

// When the file was last changed, as people write it here. Empty when there is none.
std::wstring modificationDateText(const std::filesystem::path& file);

std::wstring presentDateText();  // in the same way, with seconds

// The system's name and version, as in "Debian GNU/Linux 12 (bookworm)". May be empty.
std::wstring systemName();

}  // namespace Platform
