#include "zuvcore/pathtext.h"

#include <algorithm>
#include <optional>

#include "zuvcore/widestring.h"

namespace Zuv {

namespace fs = std::filesystem;

// A byte that isn't part of any character is U+DC00 plus its value in the text: no other text holds these.
namespace {

constexpr wchar_t LoneByte = 0xDC00;
constexpr bool IsLoneByte(wchar_t c) { return c >= LoneByte + 0x80 && c <= LoneByte + 0xFF; }

// The whole text, or nothing when it isn't UTF-8.
std::optional<std::wstring> StrictlyWide(const std::string& bytes) {
    std::wstring text = Utf8ToWide(bytes);
    if (WideToUtf8(text) != bytes || std::any_of(text.begin(), text.end(), IsLoneByte)) return {};
    return text;
}

}  // namespace

fs::path PathFromText(std::wstring_view text) {
    std::string bytes;
    while (!text.empty()) {
        std::size_t plain = 0;
        while (plain < text.size() && !IsLoneByte(text[plain])) plain++;
        bytes += WideToUtf8(text.substr(0, plain));
        text.remove_prefix(plain);
        for (; !text.empty() && IsLoneByte(text.front()); text.remove_prefix(1))
            bytes += static_cast<char>(text.front() - LoneByte);
    }
    return bytes;
}

std::wstring TextFromPath(const fs::path& path) {
    const std::string& bytes = path.native();
    if (auto text = StrictlyWide(bytes)) return *text;
    std::wstring text;
    for (std::size_t at = 0; at < bytes.size();) {
        std::size_t length = 1;  // of the character here, at most 4
        std::optional<std::wstring> character;
        for (; length <= 4 && at + length <= bytes.size(); length++)
            if ((character = StrictlyWide(bytes.substr(at, length)))) break;
        text += character ? *character : std::wstring(1, LoneByte + static_cast<unsigned char>(bytes[at]));
        at += character ? length : 1;
    }
    return text;
}

}  // namespace Zuv
