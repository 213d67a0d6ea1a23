/*
 * Reads solid models from text or tagged binary into one common form, a type with a row of values,
 * and answers how the records point to one another. Both readers push a record only once its end
 * mark has come, so data that break off keep the whole records before. A pointer is the place of
 * its record in reading order, so no record may be left out in between or moved. The questions go
 * through find() and at(), which turn pointers that lead nowhere into "none".
 */
#include "dwg/exploding/acis.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <cstring>

namespace Zuv {
namespace {

// The whole word has to be a number: "1e3" gives 1000, but "12a" stops at the letter and gives
// none.
std::optional<double> numberOf(std::string_view word) {
    double number = 0;
    const auto [stop, error] = std::from_chars(word.data(), word.data() + word.size(), number);
    if (word.empty() || error != std::errc() || stop != word.data() + word.size()) return {};
    return number;
}

// "$4" becomes a pointer to record 4 and "$-1" one that at() answers with null. A "$" without a
// number behind it stays a word.
AcisValue valueOf(std::string_view word) {
    if (word.starts_with('$'))
        if (const auto place = numberOf(word.substr(1))) return {AcisValue::Pointer, *place, {}};
    if (const auto number = numberOf(word)) return {AcisValue::Number, *number, {}};
    return {AcisValue::Word, 0, std::string(word)};
}

class Words {
public:
    explicit Words(std::string_view itsText) : text(itsText) {}

    // Without a line break, npos + 1 wraps to 0 and nothing is skipped.
    void skipLine() { text.remove_prefix(std::min(text.find('\n') + 1, text.size())); }
    std::string_view next() {  // empty at the end
        constexpr std::string_view spaces = " \t\r\n";
        text.remove_prefix(std::min(text.find_first_not_of(spaces), text.size()));
        const std::string_view word = text.substr(0, text.find_first_of(spaces));
        text.remove_prefix(word.size());
        if (!word.starts_with('@')) return word;
        // A text, which may hold anything: its length, a space, and so many letters.
        const std::size_t length = std::size_t(std::clamp(numberOf(word.substr(1)).value_or(0), 0.0, 1e9));
        // One more than the length, for the space. "@5 a # b" gives back only "@5", so a "#" or
        // brace within a text can't be taken for the record's structure.
        text.remove_prefix(std::min(length + 1, text.size()));
        return word;
    }

private:
    std::string_view text;
};

}  // namespace

AcisModel AcisModel::fromText(std::string_view text) {
    AcisModel model;
    Words words(text);
    const double version = numberOf(words.next()).value_or(0);
    words.skipLine();
    // Each of the two header lines is skipped whole, as the count of words in it doesn't matter
    // then.
    if (version >= 200)  // who wrote it, and in which units
        for (int line = 0; line < 2; ++line) words.skipLine();
    for (;;) {
        std::string_view word = words.next();
        // It isn't kept: pointers go by the place in records_.
        if (word.starts_with('-')) word = words.next();  // the record's own number
        if (word.empty() || word.starts_with("End-of-")) return model;
        AcisRecord record{std::string(word), {}};
        // Only a "#" outside all braces ends the record, as data nested in braces may hold some of
        // their own.
        for (int depth = 0; (word = words.next()) != "#" || depth > 0;) {
            // The text ended within a record, which is dropped.
            if (word.empty()) return model;
            depth += word == "{" ? 1 : word == "}" ? -1 : 0;
            record.values.push_back(valueOf(word));
        }
        model.records_.push_back(std::move(record));
    }
}

// ---- Binary: each value has a byte ahead of it that tells its kind

namespace {

// The numbers are those in the file and count on from Char, so the order matters: EndRecord comes
// to 17 and Enumeration to 21. A tag that isn't listed, such as 22, ends the reading.
enum Tag : std::uint8_t {
    Char = 2,
    Short,
    Int,
    Float,
    Double,
    Text8,  // its length comes in so many bits
    Text16,
    Text32,
    True,
    False,
    PointerTag,
    TypeEnd,
    TypePart,
    BeginInner,
    EndInner,
    EndRecord,
    Literal,
    Location,
    Direction,
    Enumeration,
    Int64 = 23,
};

// Takes values off the front of the data. Each read checks what is left first and returns false if
// that is too little.
class Bytes {
public:
    Bytes(std::string_view itsBytes, bool wide) : rest(itsBytes), isWide(wide) {}

    template <class Number>
    bool read(double& result) {
        // Copied, since a value may begin at any address, where a cast pointer could be
        // misaligned. The bytes are taken in the machine's own order.
        Number number{};
        if (rest.size() < sizeof number) return false;
        std::memcpy(&number, rest.data(), sizeof number);
        rest.remove_prefix(sizeof number);
        result = double(number);
        return true;
    }
    bool readInteger(double& result) {
        return isWide ? read<std::int64_t>(result) : read<std::int32_t>(result);
    }
    template <class Length>
    bool readText(std::string& text) {
        // A length beyond the rest fails instead of giving a shortened text.
        double length = 0;
        if (!read<Length>(length) || length > double(rest.size())) return false;
        text = rest.substr(0, std::size_t(length));
        rest.remove_prefix(std::size_t(length));
        return true;
    }

private:
    std::string_view rest;
    const bool isWide;  // newer files have integers of 8 bytes
};

struct BinaryRecord {
    AcisRecord record;
    // Set once the type's last part is read; later type tags belong to nested data and leave the
    // type alone.
    bool isTyped = false;

    void add(AcisValue::Kind kind, double number) { record.values.push_back({kind, number, {}}); }
    void add(std::string word) { record.values.push_back({AcisValue::Word, 0, std::move(word)}); }
};

bool readNumbers(Bytes& bytes, BinaryRecord& to, int count) {
    for (double number = 0; count > 0; --count) {
        if (!bytes.read<double>(number)) return false;
        to.add(AcisValue::Number, number);
    }
    return true;
}

// False at the end, or where it makes no sense.
bool readValue(Bytes& bytes, std::uint8_t tag, BinaryRecord& to) {
    double number = 0;
    std::string text;
    // Values that are of no use here, such as texts, are read but not added. Their bytes must be
    // taken all the same, or the next tag would be looked for in the middle of a value.
    switch (tag) {
        case Char:
            return bytes.read<std::int8_t>(number);
        case Short:
            return bytes.read<std::int16_t>(number);
        case Int:
        case Enumeration:
            if (!bytes.readInteger(number)) return false;
            to.add(AcisValue::Number, number);
            return true;
        case Int64:
            return bytes.read<std::int64_t>(number);
        case Float:
            return bytes.read<float>(number);
        case Double:
            return readNumbers(bytes, to, 1);
        case Location:
        case Direction:
            return readNumbers(bytes, to, 3);
        case PointerTag:
            if (!bytes.readInteger(number)) return false;
            to.add(AcisValue::Pointer, number);
            return true;
        case True:
        case False:
            // The same words as in the text form, so isReversed() needn't know where a record came
            // from.
            to.add(tag == True ? "reversed" : "forward");
            return true;
        case BeginInner:
        case EndInner:
            to.add(tag == BeginInner ? "{" : "}");
            return true;
        case Text8:
            return bytes.readText<std::uint8_t>(text);
        case Text16:
            return bytes.readText<std::uint16_t>(text);
        case Text32:
            return bytes.readText<std::uint32_t>(text);
        case Literal: {  // numbers and words as in a text file
            if (!bytes.readText<std::uint32_t>(text)) return false;
            Words words(text);
            for (std::string_view word = words.next(); !word.empty(); word = words.next())
                to.record.values.push_back(valueOf(word));
            return true;
        }
        // The parts come one by one: TypePart "plane" gives "plane-", then TypeEnd "surface"
        // completes "plane-surface".
        case TypePart:
        case TypeEnd:
            if (!bytes.readText<std::uint8_t>(text)) return false;
            if (to.isTyped) return true;  // of something within
            to.record.type += text;
            if (tag == TypePart) to.record.type += '-';
            to.isTyped = tag == TypeEnd;
            return true;
    }
    // The size of an unknown value can't be told, so nothing behind it could be read either.
    return false;
}

}  // namespace

AcisModel AcisModel::fromBinary(std::string_view data) {
    AcisModel model;
    constexpr std::size_t signature = 15;
    if (data.size() < signature) return model;
    // The signature's last character tells the size of integers, which must be known before the
    // first one is read.
    const bool isWide = data[signature - 1] == '8';
    Bytes bytes(data.substr(signature), isWide);
    double number = 0;
    for (int i = 0; i < 4; ++i)  // version, counts of records and bodies, flags
        if (!bytes.readInteger(number)) return model;
    // The header's values go into a record that is never pushed, just to get past them.
    BinaryRecord header, next;
    for (int i = 0; i < 6; ++i)  // who wrote it and when, units and tolerances
        if (!bytes.read<std::uint8_t>(number) || !readValue(bytes, std::uint8_t(number), header))
            return model;
    while (bytes.read<std::uint8_t>(number)) {
        if (number == double(EndRecord)) {
            model.records_.push_back(std::move(next.record));
            // This also clears isTyped; otherwise the following record would get no type.
            next = {};
        } else if (!readValue(bytes, std::uint8_t(number), next)) {
            break;
        }
    }
    return model;
}

// ---- Questions

std::vector<double> AcisRecord::numbers() const {
    std::vector<double> result;
    for (const AcisValue& value : values) {
        // Pointers are passed over without ending the row: $-1 0 0 1 forward 5 gives 0 0 1.
        if (value.kind == AcisValue::Number) result.push_back(value.number);
        if (value.kind == AcisValue::Word) break;
    }
    return result;
}

bool AcisRecord::is(std::string_view kind) const {
    // For "plane-surface" and "surface" this is 13 - 7 = 6, and the letter at 5 is the "-".
    // "tedge" isn't an "edge", as a "t" stands there.
    const std::size_t ahead = type.size() - std::min(kind.size(), type.size());
    return type.ends_with(kind) && (ahead == 0 || type[ahead - 1] == '-');
}

const AcisRecord* AcisModel::at(const AcisValue& pointer) const {
    const bool isThere =
        pointer.kind == AcisValue::Pointer && pointer.number >= 0 && pointer.number < double(records_.size());
    // The address is into records_, so it holds only while the model lives and its records stay
    // unchanged.
    return isThere ? &records_[std::size_t(pointer.number)] : nullptr;
}

std::size_t AcisModel::find(const AcisRecord& from, std::string_view type, int further) const {
    for (std::size_t i = 0; i < from.values.size(); ++i) {
        const AcisRecord* record = at(from.values[i]);
        // Only records that match count down: with further = 1 the first match is passed over and
        // the second returned.
        if (record && record->is(type) && further-- == 0) return i;
    }
    return from.values.size();
}

const AcisRecord* AcisModel::follow(const AcisRecord& from, std::string_view type, int further) const {
    const std::size_t place = find(from, type, further);
    return place < from.values.size() ? at(from.values[place]) : nullptr;
}

bool AcisModel::isReversed(const AcisRecord& from, std::string_view behind) const {
    // If there is no such pointer, find() gives the size, and one more is out of range too, so the
    // answer is false.
    const std::size_t place = find(from, behind, 0) + 1;
    if (place >= from.values.size()) return false;
    const AcisValue& sense = from.values[place];
    // The sense may be a word or a number, where 1 means reversed.
    return sense.kind == AcisValue::Word ? sense.word == "reversed" : sense.number == 1;
}

}  // namespace Zuv
