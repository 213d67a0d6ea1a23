/*
 * Checks names by code point and turns them into quarks. krNameQuark trims before it asks
 * krValidName, so spaces around a name do no harm there, while krValidName itself refuses them.
 */
#include "kstnkr/records/recordname.h"

#include "zuvcore/characters.h"
#include "zuvcore/textwalk.h"
#include "zuvcore/widestring.h"

namespace Zuv {
namespace {

constexpr char32_t WideSpace = 0x3000;

// The marks ! # $ % & ' + - . / < = > @ \ _ ` and the space, the middle dot, and small forms of the marks.
constexpr std::u32string_view Marks =
    U" !#$%&'+-./"
    U"<=>@\\_`\u30FB\uFE52\uFE57\uFE5F\uFE60\uFE62\uFE63\uFE64\uFE65\uFE66\uFE68\uFE69\uFE6A\uFE6B";

constexpr bool within(char32_t c, char32_t first, char32_t last) { return first <= c && c <= last; }

}  // namespace

bool krValidNameChar(char32_t c) {
    if (IsAlphanumeric(c)) return true;
    if (!IsPrintable(c)) return false;
    if (Marks.find(c) != Marks.npos) return true;
    // These blocks count only for printable characters, because of the test above.
    if (within(c, 0x3000, 0x303F) || within(c, 0x3200, 0x33FF) || within(c, 0xF900, 0xFAFF)) return true;
    // Full-width forms, but * : ; ?
    return within(c, 0xFF00, 0xFFEF) && c != 0xFF0A && c != 0xFF1A && c != 0xFF1B && c != 0xFF1F;
}

bool krValidName(std::wstring_view name) {
    // Must come first, since front and back need a character. The length counts wchar_t units, not
    // code points.
    if (name.empty() || name.size() > 256) return false;
    const auto isSpace = [](wchar_t c) { return c == L' ' || static_cast<char32_t>(c) == WideSpace; };
    if (isSpace(name.front()) || isSpace(name.back())) return false;
    for (CodePointEnumerator c(name); c; ++c)
        if (!krValidNameChar(*c)) return false;
    return true;
}

Quark krNameQuark(std::wstring_view name, bool check) {
    const std::wstring trimmed = TrimWhiteSpace(name);
    // A blank text becomes empty by trimming, and so gives none when checked; unchecked, the
    // trimmed text is taken as it is.
    return check && !krValidName(trimmed) ? Quark() : Quark(trimmed);
}

}  // namespace Zuv
