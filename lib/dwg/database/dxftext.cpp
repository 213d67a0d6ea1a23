#include "dwg/database/dxftext.h"

#include <iconv.h>

#include <algorithm>
#include <charconv>
#include <optional>
#include <utility>

#include "zuvcore/widestring.h"

namespace Zuv {
namespace {

constexpr const char* Western = "CP1252";

void* openConverter(const std::string& encoding) {
    const iconv_t converter = iconv_open("UTF-8", encoding.c_str());
    return converter == iconv_t(-1) ? nullptr : converter;
}

// What can't be converted is replaced, byte by byte.
std::string toUtf8(std::string_view text, void* converter) {
    if (!converter) return std::string(text);
    std::string in(text), out(4 * text.size() + 4, '\0');
    char *from = in.data(), *to = out.data();
    std::size_t left = in.size(), room = out.size();
    iconv(converter, nullptr, nullptr, nullptr, nullptr);
    while (left > 0 && iconv(converter, &from, &left, &to, &room) == std::size_t(-1) && left > 0 &&
           room > 0) {
        *to++ = '?';
        --room;
        ++from;
        --left;
    }
    out.resize(out.size() - room);
    return out;
}

std::string encodingOf(std::string_view codePage) {
    std::string name(codePage);
    std::ranges::transform(name, name.begin(),
                           [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
    const std::size_t number = name.find_first_of("0123456789");
    const std::string digits = number == name.npos ? "" : name.substr(number);
    if (name.starts_with("iso8859"))
        return "ISO-8859-" + name.substr(std::min(name.find_last_of('-') + 1, name.size()));
    if (name == "gb2312" || name == "big5" || name == "johab") return name;
    if (name == "ksc5601") return "CP949";
    if (name == "mac-roman") return "MACINTOSH";
    return digits.empty() ? Western : "CP" + digits;
}

std::optional<unsigned> hexadecimal(std::wstring_view digits) {
    const std::string narrow = WideToUtf8(digits);
    unsigned result = 0;
    const auto [stop, error] = std::from_chars(narrow.data(), narrow.data() + narrow.size(), result, 16);
    if (narrow.size() != 4 || error != std::errc() || stop != narrow.data() + 4) return {};
    return result;
}

std::wstring fromPage(const char* page, std::string_view text) {
    void* converter = openConverter(page);
    const std::wstring result = Utf8ToWide(toUtf8(text, converter));
    if (converter) iconv_close(converter);
    return result;
}

std::wstring fromAsianPage(wchar_t page, unsigned character) {
    constexpr const char* pages[] = {"CP932", "CP950", "CP949", "JOHAB", "CP936"};
    if (page < L'1' || page > L'5') return {};
    const char bytes[] = {char(character >> 8), char(character)};
    return fromPage(pages[page - L'1'], {bytes + (bytes[0] == 0), bytes + 2});
}

std::wstring withCodedCharacters(std::wstring text) {
    for (std::size_t at = 0; (at = text.find(L'\\', at)) != text.npos; ++at) {
        std::wstring character;
        std::size_t length = 7;
        if (text.compare(at, 3, L"\\U+") == 0) {
            if (const auto code = hexadecimal(std::wstring_view(text).substr(at + 3, 4)); code && *code != 0)
                character = wchar_t(*code);
        } else if (text.compare(at, 3, L"\\M+") == 0 && at + 4 <= text.size()) {
            length = 8;
            if (const auto code = hexadecimal(std::wstring_view(text).substr(at + 4, 4)))
                character = fromAsianPage(text[at + 3], *code);
        }
        if (!character.empty()) text.replace(at, length, character);
    }
    return text;
}

}  // namespace

DxfText::DxfText(std::string_view codePage) {
    if (const std::string encoding = encodingOf(codePage); encoding != Western)
        converter = openConverter(encoding);
}

DxfText::DxfText(DxfText&& other) noexcept : converter(std::exchange(other.converter, nullptr)) {}

DxfText& DxfText::operator=(DxfText&& other) noexcept {
    std::swap(converter, other.converter);
    return *this;
}

DxfText::~DxfText() {
    if (converter) iconv_close(converter);
}

std::wstring DxfText::operator()(std::string_view text) const {
    const bool isPlain =
        std::ranges::all_of(text, [](unsigned char c) { return c > 0 && c < 0x80 && c != '\\'; });
    if (isPlain) return std::wstring(text.begin(), text.end());
    std::wstring result = Utf8ToWide(toUtf8(text, converter));
    if (!converter && WideToUtf8(result) != text) result = fromPage(Western, text);
    return withCodedCharacters(std::move(result));
}

}  // namespace Zuv
