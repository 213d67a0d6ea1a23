#pragma once

#include <cstdint>
#include <string>
#include <vector>

// ICC profiles made for tests, so that none need be installed.
namespace Platform::Testing {

// A display whose red and green stand for what the other shows.
std::vector<std::uint8_t> swappedRgbProfile(const std::wstring& name = L"Swapped");

// A printer with ideal inks: red is magenta and yellow, grey is black alone.
std::vector<std::uint8_t> cmykProfile(const std::wstring& name = L"Ideal inks");

// A printer with the same black ink and no other.
std::vector<std::uint8_t> greyPrinterProfile(const std::wstring& name = L"Black ink");

}  // namespace Platform::Testing
