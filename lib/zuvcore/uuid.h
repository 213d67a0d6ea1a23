#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <string>

namespace Zuv {

// An identifier that nobody else has. A default one is nil.
class Uuid {
public:
    using Bytes = std::array<std::uint8_t, 16>;

    Uuid() = default;
    explicit Uuid(const Bytes& bytes) : bytes_(bytes) {}
    static Uuid generate();

    // The standard text: 8-4-4-4-12 hexadecimal digits, written in upper case, read in either. Throws
    // ZuvError for any other text.
    void parse(const std::wstring& text);
    static bool isValidText(const std::wstring& text);
    std::wstring toString() const;

    void clear() { bytes_ = {}; }
    bool isNull() const { return bytes_ == Bytes{}; }

    const Bytes& bytes() const { return bytes_; }
    friend auto operator<=>(const Uuid&, const Uuid&) = default;

private:
    Bytes bytes_{};
};

}  // namespace Zuv
