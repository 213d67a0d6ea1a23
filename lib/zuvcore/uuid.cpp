/*
 * Makes identifiers, reads them from text and writes them back. Read() does the checking for both
 * parse() and isValidText(), so the two accept the same texts. Reading and writing place the
 * hyphens by one rule, HyphenBefore(), so what toString() gives can be parsed again.
 */
#include "zuvcore/uuid.h"

#include <algorithm>
#include <optional>
#include <random>
#include <string_view>

#include "zuvcore/errors.h"

namespace Zuv {

namespace {

constexpr std::uint32_t NotAnIdentifier = 218;  // a format for the text
constexpr std::wstring_view Digits = L"0123456789ABCDEF";

bool HyphenBefore(std::size_t byte) { return byte == 4 || byte == 6 || byte == 8 || byte == 10; }

std::optional<Uuid::Bytes> Read(std::wstring_view text) {
    Uuid::Bytes bytes{};
    // Tested once for the whole loop: 32 digits and 4 hyphens use up exactly 36 characters, so the
    // reads at text[at++] stay inside.
    if (text.size() != 36) return std::nullopt;
    for (std::size_t i = 0, at = 0; i < bytes.size(); ++i) {
        if (HyphenBefore(i) && text[at++] != L'-') return std::nullopt;
        for (int half = 0; half < 2; ++half) {
            wchar_t c = text[at++];
            if (c >= L'a' && c <= L'f') c -= L'a' - L'A';
            const std::size_t digit = Digits.find(c);
            if (digit == std::wstring_view::npos) return std::nullopt;
            bytes[i] = static_cast<std::uint8_t>(bytes[i] << 4 | digit);
        }
    }
    return bytes;
}

}  // namespace

// Version 4, all random but for the marks that say so.
Uuid Uuid::generate() {
    std::random_device random;
    Uuid uuid;
    std::generate(uuid.bytes_.begin(), uuid.bytes_.end(),
                  [&] { return static_cast<std::uint8_t>(random()); });
    // The high half of byte 6 becomes 4, the version, and the top two bits of byte 8 become binary
    // 10, the variant: 0xFF turns into 0x4F and 0xBF.
    uuid.bytes_[6] = (uuid.bytes_[6] & 0x0F) | 0x40;
    uuid.bytes_[8] = (uuid.bytes_[8] & 0x3F) | 0x80;
    return uuid;
}

void Uuid::parse(const std::wstring& text) {
    const auto bytes = Read(text);
    // Throws before bytes_ is touched, so a failed parse leaves the old identifier.
    if (!bytes) throw ZuvError(FormatWideString(MessageText(NotAnIdentifier), text));
    bytes_ = *bytes;
}

bool Uuid::isValidText(const std::wstring& text) { return Read(text).has_value(); }

std::wstring Uuid::toString() const {
    std::wstring text;
    for (std::size_t i = 0; i < bytes_.size(); ++i) {
        if (HyphenBefore(i)) text += L'-';
        text += Digits[bytes_[i] >> 4];
        text += Digits[bytes_[i] & 0xF];
    }
    return text;
}

}  // namespace Zuv
