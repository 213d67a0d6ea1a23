/*
 * Turns binary DXF into its text form and back, group by group: a number, then a value whose
 * layout follows from that number. Both directions take the layout from DxfTypeOf(), so a change
 * to its table alters reading and writing alike. On the way to text, Source moves through the
 * bytes and reports when too few are left, which ends the work with the groups that were whole.
 * IsBinaryDxf() has to be asked first, as the conversion skips the signature without comparing it.
 */
#include "dwg/database/binarydxf.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cstdint>
#include <cstring>

namespace Zuv {
namespace {

// The length is given because the signature itself ends in a zero byte, at which a plain string
// would stop one short: 18 letters and blanks, then four control characters.
constexpr std::string_view Signature("AutoCAD Binary DXF\r\n\x1A\0", 22);

class Source {
public:
    // Keeps a view and no copy, so the contents have to outlive it.
    explicit Source(std::string_view contents) : rest(contents) {}

    template <class Number>
    bool read(Number& result) {
        if (rest.size() < sizeof result) return false;
        static_assert(std::endian::native == std::endian::little);
        // Copied rather than read through a pointer, as values follow texts of any length and so
        // lie at any address.
        std::memcpy(&result, rest.data(), sizeof result);
        rest.remove_prefix(sizeof result);
        return true;
    }
    template <class Number>
    bool copy(std::string& out) {
        Number number{};
        if (!read(number)) return false;
        // Enough for each type used here: the longest double that to_chars writes in its shortest
        // exact form has 24 characters, the longest 64-bit integer 20.
        char digits[40];
        out.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
        return true;
    }
    bool copyText(std::string& out) {
        const std::size_t end = rest.find('\0');
        if (end == rest.npos) return false;
        out += rest.substr(0, end);
        // Just the value added now: out already holds the number of the group with its line end,
        // which has to stay.
        std::replace(out.end() - std::ptrdiff_t(end), out.end(), '\n', ' ');  // it would end the value
        rest.remove_prefix(end + 1);
        return true;
    }
    bool copyBytes(std::string& out) {  // in hexadecimal
        std::uint8_t count = 0;
        if (!read(count) || rest.size() < count) return false;
        // The & 15 also drops the sign bits that the shift brings in where char is signed: the
        // byte A7 gives A and 7.
        for (const char byte : rest.substr(0, count))
            for (const int digit : {byte >> 4 & 15, byte & 15}) out += "0123456789ABCDEF"[digit];
        rest.remove_prefix(count);
        return true;
    }

private:
    std::string_view rest;
};

bool copyValue(Source& source, int code, std::string& out) {
    switch (DxfTypeOf(code)) {
        case DxfType::Text:
            return source.copyText(out);
        case DxfType::Double:
            return source.copy<double>(out);
        case DxfType::Byte:
            return source.copy<std::int8_t>(out);
        case DxfType::Int16:
            return source.copy<std::int16_t>(out);
        case DxfType::Int32:
            return source.copy<std::int32_t>(out);
        case DxfType::Int64:
            return source.copy<std::int64_t>(out);
        case DxfType::Bytes:
            return source.copyBytes(out);
    }
    return false;
}

template <class Number>
void append(std::string& out, Number number) {
    static_assert(std::endian::native == std::endian::little);
    out.append(reinterpret_cast<const char*>(&number), sizeof number);
}

void appendValue(const DxfGroup& group, std::string& out) {
    switch (DxfTypeOf(group.code)) {
        case DxfType::Text:
            out += group.value;
            out += '\0';
            break;
        case DxfType::Double:
            append(out, group.number());
            break;
        case DxfType::Byte:
            append(out, std::int8_t(group.integer()));
            break;
        case DxfType::Int16:
            append(out, std::int16_t(group.integer()));
            break;
        case DxfType::Int32:
            append(out, std::int32_t(group.integer()));
            break;
        case DxfType::Int64:
            append(out, std::int64_t(group.number()));
            break;
        case DxfType::Bytes: {
            // The length ahead of the bytes is a single byte itself, so 255 is the most a group
            // can hold; what goes beyond is left out.
            const std::string bytes = group.bytes().substr(0, 255);
            out += char(bytes.size());
            out += bytes;
            break;
        }
    }
}

}  // namespace

// What the value of a group is follows from its number: up to the next row, that of the last one.
DxfType DxfTypeOf(int code) {
    static constexpr struct {
        int from;
        DxfType type;
    } types[] = {
        {0, DxfType::Text},     {10, DxfType::Double},  {60, DxfType::Int16},  {90, DxfType::Int32},
        {100, DxfType::Text},   {110, DxfType::Double}, {160, DxfType::Int64}, {170, DxfType::Int16},
        {180, DxfType::Text},   {210, DxfType::Double}, {240, DxfType::Text},  {270, DxfType::Int16},
        {290, DxfType::Byte},   {300, DxfType::Text},   {310, DxfType::Bytes}, {320, DxfType::Text},
        {370, DxfType::Int16},  {390, DxfType::Text},   {400, DxfType::Int16}, {410, DxfType::Text},
        {420, DxfType::Int32},  {430, DxfType::Text},   {440, DxfType::Int32}, {460, DxfType::Double},
        {470, DxfType::Text},   {1004, DxfType::Bytes}, {1005, DxfType::Text}, {1010, DxfType::Double},
        {1060, DxfType::Int16}, {1071, DxfType::Int32},
    };
    // Finds the first row that begins above the code and steps back one, so the rows have to stay
    // in rising order. 62 stops at 90 and gets the row of 60, Int16. The code mustn't be negative:
    // there would be no row to step back to.
    return (std::ranges::upper_bound(types, code, {}, [](const auto& one) { return one.from; }) - 1)->type;
}

bool IsBinaryDxf(std::string_view contents) { return contents.starts_with(Signature); }

std::string TextFromBinaryDxf(std::string_view contents, const std::function<void()>& checkpoint) {
    // The first number is 0. Old files have a single byte for it, and 255 ahead of the greater ones.
    const bool old = contents.size() > Signature.size() + 1 && contents[Signature.size() + 1] != '\0';
    Source source(contents.substr(Signature.size()));
    std::string text, group;
    for (std::size_t count = 1;; ++count) {
        // Counting starts at 1, so the first call comes with group 65,536, and shorter files get
        // none.
        if (count % 0x10000 == 0) checkpoint();
        std::int16_t code = 0;
        std::uint8_t shortCode = 0;
        if (old ? !source.read(shortCode) : !source.read(code)) return text;
        if (old && shortCode == 255 && !source.read(code)) return text;
        if (old && shortCode != 255) code = shortCode;
        // Built apart from the text, so that a value cut short leaves no half group behind.
        group = std::to_string(code) + '\n';
        // The sign is checked first, as copyValue() passes the code on to DxfTypeOf().
        if (code < 0 || !copyValue(source, code, group)) return text;
        text += group + '\n';
    }
}

std::string BinaryFromTextDxf(std::string_view text, bool old) {
    std::string out(Signature);
    DxfGroups groups(text);
    for (DxfGroup group; groups.next(group);) {
        if (group.code == 999) continue;  // a comment
        if (!old) {
            append(out, std::int16_t(group.code));
        } else if (group.code < 255) {
            // 255 announces a longer number, so it can't stand for itself and takes the longer way
            // too. 1001 becomes the bytes FF E9 03.
            out += char(group.code);
        } else {
            out += char(255);
            append(out, std::int16_t(group.code));
        }
        appendValue(group, out);
    }
    return out;
}

}  // namespace Zuv
