/*
 * Converts text between wide strings and the locale's multibyte form, UTF-8 and UTF-16, and
 * changes its case, compares, trims and copies it. A wide character holds a whole code point, so
 * surrogate pairs matter only on the UTF-16 side. Bad input doesn't throw: the multibyte functions
 * leave it out, while reading UTF-8 and converting UTF-16 can put Replacement in its place. The
 * number functions at the end swap decimal marks and list separators, sparing what stands in
 * quotes.
 */
#include "zuvcore/widestring.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cwchar>
#include <cwctype>
#include <stdexcept>

#include "zuvcore/characters.h"
#include "zuvcore/textwalk.h"

namespace Zuv {

namespace {

constexpr wchar_t Replacement = 0xFFFD;

bool IsHighSurrogate(char32_t c) { return c >= 0xD800 && c < 0xDC00; }

template <class Map>
std::wstring Mapped(std::wstring_view text, Map map) {
    std::wstring result(text);
    std::transform(result.begin(), result.end(), result.begin(), map);
    return result;
}

}  // namespace

std::wstring MultibyteToWide(std::string_view text) {
    std::wstring result;
    result.reserve(text.size());
    std::mbstate_t state{};
    while (!text.empty()) {
        wchar_t c;
        const std::size_t used = std::mbrtowc(&c, text.data(), text.size(), &state);
        // Failures come back as (size_t)-1 and -2, larger than any text, so one comparison finds
        // both. The state can't be relied on after them and is reset.
        if (used == 0 || used > text.size()) {  // a 0, or no character: the next byte may begin one
            state = {};
            text.remove_prefix(1);
        } else {
            result += c;
            text.remove_prefix(used);
        }
    }
    return result;
}

std::string WideToMultibyte(std::wstring_view text) {
    std::string result;
    result.reserve(text.size());
    std::mbstate_t state{};
    for (const wchar_t c : text) {
        char bytes[MB_LEN_MAX];
        const std::size_t used = std::wcrtomb(bytes, c, &state);
        // The locale has no bytes for this character. It is left out, and the state, undefined
        // after a failure, starts afresh.
        if (used == static_cast<std::size_t>(-1)) {
            state = {};
        } else {
            result.append(bytes, used);
        }
    }
    return result;
}

std::wstring Utf8ToWide(std::string_view text) {
    // What the marks in the bytes of a sequence add up to, by the number of its bytes.
    static constexpr std::uint32_t marks[] = {0, 0, 0x3080, 0xE2080, 0x3C82080, 0xFA082080, 0x82082080};

    std::wstring result;
    result.reserve(text.size());
    for (std::size_t i = 0; i < text.size();) {
        const auto lead = static_cast<std::uint8_t>(text[i]);
        // A byte from 0x80 to 0xBF in this place counts as a character of its own, with its value
        // unchanged, as marks[1] is 0.
        const std::size_t length = lead < 0xC0   ? 1
                                   : lead < 0xE0 ? 2
                                   : lead < 0xF0 ? 3
                                   : lead < 0xF8 ? 4
                                   : lead < 0xFC ? 5
                                                 : 6;
        if (length > text.size() - i) {
            result += Replacement;
            break;
        }
        std::uint32_t value = 0;
        for (const std::size_t end = i + length; i < end; ++i)
            value = (value << 6) + static_cast<std::uint8_t>(text[i]);
        // Taking all marks off at once spares masking each byte: C3 A9 adds up to 0x3169, and less
        // 0x3080 that is 0xE9. Sums and marks are both modulo 2^32, which six bytes need. If the
        // following bytes are too small, the difference can wrap to a huge number, which becomes
        // Replacement below.
        value -= marks[length];
        result += value > 0x10FFFF ? Replacement : static_cast<wchar_t>(value);
    }
    return result;
}

std::string WideToUtf8(std::wstring_view text) {
    std::string result;
    result.reserve(text.size());
    for (const wchar_t c : text) {
        char bytes[6];
        result.append(bytes, EncodeUtf8(static_cast<char32_t>(c), bytes, sizeof bytes));
    }
    return result;
}

std::u16string WideToUnichars(std::wstring_view text) {
    std::u16string result;
    result.reserve(text.size());
    for (const wchar_t wide : text) {
        const auto c = static_cast<char32_t>(wide);
        if (c <= 0xFFFF) {
            result += static_cast<char16_t>(c);
        } else if (c > 0x10FFFF) {
            result += static_cast<char16_t>(Replacement);
        } else {
            // U+1F600 less 0x10000 is 0xF600. Its upper bits, 0x3D, give 0xD83D, and its lower
            // ten, 0x200, give 0xDE00.
            result += static_cast<char16_t>(0xD800 + ((c - 0x10000) >> 10));
            result += static_cast<char16_t>(0xDC00 + ((c - 0x10000) & 0x3FF));
        }
    }
    return result;
}

std::wstring UnicharsToWide(std::u16string_view text) {
    std::wstring result;
    result.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        char32_t c = text[i];
        if (IsHighSurrogate(c)) {
            ++i;
            // The bound is tested first, so a high surrogate at the very end becomes Replacement
            // without a read past the text.
            if (i >= text.size() || !CombineSurrogates(c, c, text[i])) c = Replacement;
        }
        result += static_cast<wchar_t>(c);
    }
    return result;
}

std::wstring IntToWideString(int value) { return std::to_wstring(value); }

std::wstring ToUpper(std::wstring_view text) {
    return Mapped(text,
                  [](wchar_t c) { return static_cast<wchar_t>(std::towupper(static_cast<std::wint_t>(c))); });
}

std::wstring ToLower(std::wstring_view text) {
    return Mapped(text,
                  [](wchar_t c) { return static_cast<wchar_t>(std::towlower(static_cast<std::wint_t>(c))); });
}

// Changes A to Z alone, whatever the locale, while ToLower() follows the locale.
wchar_t AsciiToLower(wchar_t character) {
    return character >= L'A' && character <= L'Z' ? character + (L'a' - L'A') : character;
}

std::wstring AsciiToLower(std::wstring_view text) {
    return Mapped(text, [](wchar_t c) { return AsciiToLower(c); });
}

bool EqualIgnoringCase(std::wstring_view a, std::wstring_view b) {
    // ToLower() keeps the length, so texts of different sizes can't match and needn't be copied.
    return a.size() == b.size() && ToLower(a) == ToLower(b);
}

int Collate(const std::wstring& a, const std::wstring& b) {
    // wcscoll has no return value for failure and reports it through errno alone, so that must be
    // 0 beforehand. Texts that can't be compared count as equal.
    errno = 0;
    const int order = std::wcscoll(a.c_str(), b.c_str());
    return errno ? 0 : order;
}

std::wstring TrimWhiteSpace(std::wstring_view text) {
    std::wstring result;
    std::size_t length = 0;  // up to the last character that isn't space
    for (CodePointEnumerator c(text); c; ++c) {
        const bool space = IsSpace(*c);
        // Space is skipped while nothing has been kept. Later space is appended, since more text
        // may follow, and cut off after the loop if none does: " a b " grows to "a b " and is
        // resized to 3.
        if (space && result.empty()) continue;
        result += static_cast<wchar_t>(*c);
        if (!space) length = result.size();
    }
    result.resize(length);
    return result;
}

std::wstring TrimLineEnd(std::wstring_view text) {
    // For a text of line ends alone find_last_not_of gives npos, and npos + 1 is 0, so nothing is
    // left.
    return std::wstring(text.substr(0, text.find_last_not_of(L"\r\n") + 1));
}

std::size_t PackWString(std::wstring_view text, wchar_t* buffer, std::size_t room) {
    if (room == 0) throw std::logic_error("illegal buffer to pack wstring");
    // One place is kept for the closing 0: five characters into a room of 4 leave three and the 0,
    // and the result is 3.
    const std::size_t length = text.copy(buffer, room - 1);
    buffer[length] = 0;
    return length;
}

namespace {

// Copies the text. `replace` gets what follows outside quotes, and answers how many characters it has dealt
// with.
template <class Replace>
std::wstring ReplacedOutsideQuotes(std::wstring_view text, Replace replace) {
    std::wstring result;
    wchar_t quote = 0;
    while (!text.empty()) {
        std::size_t used = quote ? 0 : replace(text, result);
        if (used == 0) {
            const wchar_t c = text.front();
            // Holds the mark that opened the passage, so only the same one closes it and the other
            // kind is plain text inside. After a mark that is never closed, the rest is copied
            // unchanged.
            if (quote ? c == quote : c == L'\'' || c == L'"') quote = quote ? L'\0' : c;
            result += c;
            used = 1;
        }
        text.remove_prefix(used);
    }
    return result;
}

}  // namespace

std::wstring LocaliseNumberText(const std::wstring& text, const std::wstring& listSeparator,
                                wchar_t decimal) {
    if (listSeparator == L"," && decimal == L'.') return text;
    // A single pass, so a comma made from a point isn't taken for a separator afterwards: with ";"
    // and a decimal comma, "1.5,2" becomes "1,5;2".
    return ReplacedOutsideQuotes(text, [&](std::wstring_view rest, std::wstring& result) -> std::size_t {
        if (rest.front() == L'.') {
            result += decimal;
        } else if (rest.front() == L',') {
            result += listSeparator;
        } else {
            return 0;
        }
        return 1;
    });
}

std::wstring DelocaliseNumberText(const std::wstring& text, const std::wstring& listSeparator,
                                  wchar_t decimal) {
    if (listSeparator == L"," && decimal == L'.') return text;
    return ReplacedOutsideQuotes(text, [&](std::wstring_view rest, std::wstring& result) -> std::size_t {
        // Tested before the separator, so the decimal mark wins where a separator begins with the
        // same character.
        if (rest.front() == decimal) {
            result += L'.';
            return 1;
        }
        // Any text starts with an empty separator; without the first test, commas would be put in
        // between the characters.
        if (listSeparator.empty() || !rest.starts_with(listSeparator)) return 0;
        result += L',';
        return listSeparator.size();
    });
}

}  // namespace Zuv
