#pragma once

#include <cstddef>
#include <cstdint>

// What kind of character a code point is. The classes are those of Unicode 5.0, whatever the system knows:
// names in stored files depend on them. Younger characters are in no class.
namespace Zuv {

bool IsLetter(char32_t c);
bool IsNumber(char32_t c);
bool IsAlphanumeric(char32_t c);
bool IsPunctuation(char32_t c);
bool IsSpace(char32_t c);
bool IsPrintable(char32_t c);

// Puts a code point at `out` and answers how many elements it took: 0 when it doesn't fit into `room`.
std::size_t EncodeWide(char32_t c, wchar_t* out, std::size_t room);
std::size_t EncodeUtf8(char32_t c, char* out, std::size_t room);  // 1 to 6 bytes: up to 0x7FFFFFFF

// Makes one code point of the two halves that stand for it in UTF-16, or answers false.
bool CombineSurrogates(char32_t& out, char32_t high, char32_t low);

// Numbers of the general categories. 0 is unassigned, 17 isn't used.
// clang-format off
enum class Category : std::uint8_t {
    Cn, Lu, Ll, Lt, Mn, Mc, Me, Nd, Nl, No, Zs, Zl, Zp, Cc, Cf, Cs, Co,
    Lm = 18, Lo, Pc, Pd, Ps, Pe, Pi, Pf, Po, Sm, Sc, Sk, So,
};
// clang-format on

// One byte for each code point, in pages of 256; equal pages are kept once.
extern const std::uint8_t UnicodeCategoryPages[0x1100];
extern const std::uint8_t UnicodeCategoryTable[][256];

inline Category CategoryOf(char32_t c) {
    return c < 0x110000 ? Category{UnicodeCategoryTable[UnicodeCategoryPages[c >> 8]][c & 0xFF]}
                        : Category::Cn;
}

}  // namespace Zuv
