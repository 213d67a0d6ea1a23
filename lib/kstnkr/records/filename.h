#pragma once

#include <string>

// Names of other files as drawings keep them: with backslashes, unless they are web addresses.
namespace Zuv {

// Capitals and small letters count alike, but not in an address.
bool sameFileName(const std::wstring& a, const std::wstring& b);
std::wstring toBackslashes(const std::wstring& name);
std::wstring joinWithBackslash(const std::wstring& folder, const std::wstring& name);
// Names that begin with "<" stand for something else, and stay.
std::wstring storedFileName(const std::wstring& name, const std::wstring& baseFolder);

}  // namespace Zuv
