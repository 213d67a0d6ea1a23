#include "dwg/database/binarydxf.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cstdint>
#include <cstring>

namespace Zuv {
namespace {

constexpr std::string_view Signature("AutoCAD Binary DXF\r\n\x1A\0", 22);

enum class Type { Text, Double, Byte, Int16, Int32, Int64, Bytes };

// What the value of a group is follows from its number: up to the next row, that of the last one.
constexpr struct {
    int from;
    Type type;
} types[] = {
    {0, Type::Text},     {10, Type::Double}, {60, Type::Int16},    {90, Type::Int32},   {100, Type::Text},
    {110, Type::Double}, {160, Type::Int64}, {170, Type::Int16},   {180, Type::Text},   {210, Type::Double},
    {240, Type::Text},   {270, Type::Int16}, {290, Type::Byte},    {300, Type::Text},   {310, Type::Bytes},
    {320, Type::Text},   {370, Type::Int16}, {390, Type::Text},    {400, Type::Int16},  {410, Type::Text},
    {420, Type::Int32},  {430, Type::Text},  {440, Type::Int32},   {460, Type::Double}, {470, Type::Text},
    {1004, Type::Bytes}, {1005, Type::Text}, {1010, Type::Double}, {1060, Type::Int16}, {1071, Type::Int32},
};

class Source {
public:
    explicit Source(std::string_view contents) : rest(contents) {}

    template <class Number>
    bool read(Number& result) {
        if (rest.size() < sizeof result) return false;
        static_assert(std::endian::native == std::endian::little);
        std::memcpy(&result, rest.data(), sizeof result);
        rest.remove_prefix(sizeof result);
        return true;
    }
    template <class Number>
    bool copy(std::string& out) {
        Number number{};
        if (!read(number)) return false;
        char digits[40];
        out.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
        return true;
    }
    bool copyText(std::string& out) {
        const std::size_t end = rest.find('\0');
        if (end == rest.npos) return false;
        out += rest.substr(0, end);
        std::replace(out.end() - std::ptrdiff_t(end), out.end(), '\n', ' ');  // it would end the value
        rest.remove_prefix(end + 1);
        return true;
    }
    bool skipBytes() {
        std::uint8_t count = 0;
        if (!read(count) || rest.size() < count) return false;
        rest.remove_prefix(count);
        return true;
    }

private:
    std::string_view rest;
};

bool copyValue(Source& source, int code, std::string& out) {
    const auto* row = std::ranges::upper_bound(types, code, {}, [](const auto& one) { return one.from; }) - 1;
    switch (row->type) {
        case Type::Text:
            return source.copyText(out);
        case Type::Double:
            return source.copy<double>(out);
        case Type::Byte:
            return source.copy<std::int8_t>(out);
        case Type::Int16:
            return source.copy<std::int16_t>(out);
        case Type::Int32:
            return source.copy<std::int32_t>(out);
        case Type::Int64:
            return source.copy<std::int64_t>(out);
        case Type::Bytes:
            return source.skipBytes();
    }
    return false;
}

}  // namespace

bool IsBinaryDxf(std::string_view contents) { return contents.starts_with(Signature); }

std::string TextFromBinaryDxf(std::string_view contents) {
    // The first number is 0. Old files have a single byte for it, and 255 ahead of the greater ones.
    const bool old = contents.size() > Signature.size() + 1 && contents[Signature.size() + 1] != '\0';
    Source source(contents.substr(Signature.size()));
    std::string text, group;
    for (;;) {
        std::int16_t code = 0;
        std::uint8_t shortCode = 0;
        if (old ? !source.read(shortCode) : !source.read(code)) return text;
        if (old && shortCode == 255 && !source.read(code)) return text;
        if (old && shortCode != 255) code = shortCode;
        group = std::to_string(code) + '\n';
        if (code < 0 || !copyValue(source, code, group)) return text;
        text += group + '\n';
    }
}

}  // namespace Zuv
