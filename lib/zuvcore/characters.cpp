#include "zuvcore/characters.h"

namespace Zuv {

namespace {

using enum Category;

template <class... Categories>
constexpr std::uint32_t CategoryMask(Categories... categories) {
    return ((1u << static_cast<unsigned>(categories)) | ...);
}
constexpr std::uint32_t Letters = CategoryMask(Lu, Ll, Lt, Lm, Lo);
constexpr std::uint32_t Numbers = CategoryMask(Nd, Nl, No);
constexpr std::uint32_t Punctuation = CategoryMask(Pc, Pd, Ps, Pe, Pi, Pf, Po);
constexpr std::uint32_t Spaces = CategoryMask(Zs, Zl, Zp);
constexpr std::uint32_t Printables =
    Letters | Numbers | Punctuation | Spaces | CategoryMask(Mn, Mc, Me, Sm, Sc, Sk, So);
constexpr char32_t ByteOrderMark = 0xFEFF;  // stands for a space of no width where it isn't at the start

bool HasCategory(char32_t c, std::uint32_t mask) { return mask >> static_cast<unsigned>(CategoryOf(c)) & 1; }

}  // namespace

bool IsLetter(char32_t c) { return HasCategory(c, Letters); }
bool IsNumber(char32_t c) { return HasCategory(c, Numbers); }
bool IsAlphanumeric(char32_t c) { return HasCategory(c, Letters | Numbers); }
bool IsPunctuation(char32_t c) { return HasCategory(c, Punctuation); }
bool IsSpace(char32_t c) { return (c >= 0x9 && c <= 0xD) || c == ByteOrderMark || HasCategory(c, Spaces); }
bool IsPrintable(char32_t c) { return c == ByteOrderMark || HasCategory(c, Printables); }

std::size_t EncodeWide(char32_t c, wchar_t* out, std::size_t room) {
    if (room == 0) return 0;
    *out = static_cast<wchar_t>(c);
    return 1;
}

std::size_t EncodeUtf8(char32_t c, char* out, std::size_t room) {
    if (c >= 0x80000000) return 0;
    const std::size_t length = c < 0x80        ? 1
                               : c < 0x800     ? 2
                               : c < 0x10000   ? 3
                               : c < 0x200000  ? 4
                               : c < 0x4000000 ? 5
                                               : 6;
    if (length > room) return 0;
    if (length == 1) {
        *out = static_cast<char>(c);
        return 1;
    }
    for (std::size_t i = length - 1; i > 0; --i, c >>= 6) out[i] = static_cast<char>(0x80 | (c & 0x3F));
    *out = static_cast<char>((0xFF00u >> length) | c);  // as many high bits as there are bytes
    return length;
}

bool CombineSurrogates(char32_t& out, char32_t high, char32_t low) {
    if (high < 0xD800 || high > 0xDBFF || low < 0xDC00 || low > 0xDFFF) return false;
    out = ((high - 0xD800) << 10 | (low - 0xDC00)) + 0x10000;
    return true;
}

}  // namespace Zuv
