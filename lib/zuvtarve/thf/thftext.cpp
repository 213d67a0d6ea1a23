#include "zuvtarve/thf/thftext.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <memory>

#include "zuvcore/widestring.h"
#include "zuvtarve/errors.h"

namespace Zuv {

namespace {

bool IsSeparator(char c) { return c == ' ' || (c >= '\t' && c <= '\r') || c == '@'; }

std::string Contents(const std::filesystem::path& file) {
    const auto failed = [&] { return OSError(Utf8ToWide(file.string())); };
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> stream(std::fopen(file.c_str(), "rb"),
                                                                 &std::fclose);
    if (!stream) throw failed();
    std::error_code unknown;
    const std::uintmax_t size = std::filesystem::file_size(file, unknown);
    std::string text(unknown ? 0x10000 : size + 1, '\0');  // a byte more, to see that it ends there
    for (std::size_t length = 0;; text.resize(2 * length)) {
        length += std::fread(text.data() + length, 1, text.size() - length, stream.get());
        if (std::ferror(stream.get())) throw failed();
        if (length < text.size()) {
            text.resize(length);
            return text;
        }
    }
}

}  // namespace

ThfText::ThfText(std::filesystem::path file)
    : file_(std::move(file)), text(Contents(file_)), at(text.data()), end(at + text.size()) {}

bool ThfText::atEnd() {
    while (at != end && IsSeparator(*at)) ++at;
    return at == end;
}

std::string_view ThfText::word() {
    atEnd();
    const char* const start = at;
    at = std::find(start, start + std::min<std::ptrdiff_t>(end - start, 9), ' ');
    return {start, at};
}

template <class Number>
Number ThfText::number() {
    Number result{};
    if (!atEnd() && *at == '+' && end - at > 1 && at[1] != '-') ++at;
    const auto [stop, error] = std::from_chars(at, end, result);
    if constexpr (std::is_floating_point_v<Number>)  // too small to tell from 0, or too large
        if (error == std::errc::result_out_of_range)
            result = std::strtod(std::string(at, stop).c_str(), nullptr);
    if (error == std::errc::invalid_argument || !std::isfinite(static_cast<double>(result)) ||
        (std::is_integral_v<Number> && error != std::errc()))
        fail(15, L"number expected");
    at = stop;
    return result;
}

std::int32_t ThfText::integer() { return number<std::int32_t>(); }

std::int32_t ThfText::count() {
    const std::int32_t result = integer();
    if (result < 0) fail(15, L"number expected");
    return result;
}

double ThfText::coordinate() { return number<double>(); }

std::uint32_t ThfText::vertexNumber(std::size_t count) {
    const auto result = number<std::int64_t>();
    if (result < 1 || static_cast<std::uint64_t>(result) > count) fail(13, L"vertex number out of range");
    return static_cast<std::uint32_t>(result);
}

std::wstring ThfText::name() {
    if (atEnd()) fail(12, L"material expected");
    const char* const start = at;
    at = std::find(start, start + std::min<std::ptrdiff_t>(end - start, 31), '\n');
    const char* last = at;
    while (IsSeparator(last[-1])) --last;
    return MultibyteToWide({start, last});
}

void ThfText::fail(int code, const wchar_t* message) const { throw BadFile(code, message, file_); }

}  // namespace Zuv
