#pragma once

#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

namespace Zuv {

// One argument of a format: a number, a character or a text, wide or in the encoding of the locale.
class FormatArgument {
public:
    template <class T>
    requires std::integral<T> || std::is_enum_v<T> FormatArgument(T value)
        : kind_(Integer), bytes_(sizeof(T)), integer_(static_cast<std::uint64_t>(value)) {}
    FormatArgument(double value) : kind_(Real), real_(value) {}
    FormatArgument(std::wstring_view text) : kind_(Wide), wide_(text) {}
    FormatArgument(const wchar_t* text) : kind_(Wide), wide_(text ? text : L"(null)") {}
    FormatArgument(std::string_view text) : kind_(Narrow), narrow_(text) {}
    FormatArgument(const char* text) : kind_(Narrow), narrow_(text ? text : "(null)") {}

private:
    friend class Formatter;

    enum Kind { Integer, Real, Wide, Narrow } kind_;
    unsigned bytes_ = 0;
    std::uint64_t integer_ = 0;
    double real_ = 0;
    std::wstring_view wide_;
    std::string_view narrow_;
};

std::wstring FormatWideStringV(const std::wstring& format, std::span<const FormatArgument> arguments);

// Fills arguments into a format like that of printf: "%d of %ls, %.2f m". The format may well be a translated
// text that doesn't match the arguments: then the format itself is the result. Arguments left over don't
// matter.
template <class... Arguments>
std::wstring FormatWideString(const std::wstring& format, const Arguments&... arguments) {
    if constexpr (sizeof...(arguments) == 0) {
        return FormatWideStringV(format, {});
    } else {
        const FormatArgument list[] = {FormatArgument(arguments)...};
        return FormatWideStringV(format, list);
    }
}

// The same in the encoding of the locale.
std::string FormatStringV(const std::string& format, std::span<const FormatArgument> arguments);
template <class... Arguments>
std::string FormatString(const std::string& format, const Arguments&... arguments) {
    if constexpr (sizeof...(arguments) == 0) {
        return FormatStringV(format, {});
    } else {
        const FormatArgument list[] = {FormatArgument(arguments)...};
        return FormatStringV(format, list);
    }
}

}  // namespace Zuv
