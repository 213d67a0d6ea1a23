/*
 * Splits a text that is held in memory into words, numbers and names. One position moves forwards
 * through it: each reading call first skips separators by way of atEnd, then takes its item. A
 * number or name that is missing or unfit ends in fail, which throws a BadFile with the file's
 * path.
 */
#include "zuvtarve/thf/thftext.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>

#include "zuvcore/widestring.h"
#include "zuvtarve/errors.h"
#include "zuvtarve/filecontents.h"

namespace Zuv {

namespace {

bool IsSeparator(char c) { return c == ' ' || (c >= '\t' && c <= '\r') || c == '@'; }

}  // namespace

// at and end point into text, so text has to be set first and must not change afterwards.
ThfText::ThfText(std::filesystem::path file, const std::function<void()>& checkpoint)
    : file_(std::move(file)), text(FileContents(file_, checkpoint)), at(text.data()), end(at + text.size()) {}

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
    // from_chars knows no plus sign. One before a minus is left, so that +-1 fails.
    if (!atEnd() && *at == '+' && end - at > 1 && at[1] != '-') ++at;
    const auto [stop, error] = std::from_chars(at, end, result);
    // from_chars leaves the result alone in these cases. strtod gives 0 for 1e-999 and infinity
    // for 1e999, which fails below.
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
    // In 64 bits, so that 99999999999 counts as out of range and not as unreadable.
    const auto result = number<std::int64_t>();
    if (result < 1 || static_cast<std::uint64_t>(result) > count) fail(13, L"vertex number out of range");
    return static_cast<std::uint32_t>(result);
}

std::wstring ThfText::name() {
    if (atEnd()) fail(12, L"material expected");
    const char* const start = at;
    at = std::find(start, start + std::min<std::ptrdiff_t>(end - start, 31), '\n');
    // Trimming stops at the first character at the latest, since atEnd has made sure that it is no
    // separator.
    const char* last = at;
    while (IsSeparator(last[-1])) --last;
    return MultibyteToWide({start, last});
}

void ThfText::fail(int code, const wchar_t* message) const { throw BadFile(code, message, file_); }

}  // namespace Zuv
