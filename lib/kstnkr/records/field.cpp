/*
 * Carries values between the raw bytes of a record and XML attributes, as tables of Field direct.
 * WriteFields and ReadFields go through a table in its order and treat numbers and flags apart
 * from names, texts and identifiers. Numbers of each stored width pass through a double, which
 * holds 32-bit integers exactly, by way of FieldNumber and SetFieldNumber. A value that is missing
 * on reading is set by the same function that FreshFields uses.
 */
#include "kstnkr/records/field.h"

#include <cmath>
#include <limits>

#include "kstnkr/records/image.h"
#include "kstnkr/xml/element.h"
#include "kstnkr/xml/xmlwriter.h"
#include "zuvcore/errors.h"
#include "zuvcore/uuid.h"

namespace Zuv {
namespace {

using Bytes = std::span<std::byte>;
using ConstBytes = std::span<const std::byte>;

// Calls with a value of the type that the kind is stored as.
template <class Use>
auto withType(Field::Kind kind, Use use) {
    // Only the type of the argument counts, not its value; callers get at it with decltype. A
    // name, text or identifier would end in the default and be taken for one byte, so those kinds
    // have to be sorted out before.
    switch (kind) {
        case Field::UInt8:
            return use(std::uint8_t());
        case Field::Int16:
            return use(std::int16_t());
        case Field::UInt16:
            return use(std::uint16_t());
        case Field::Int32:
            return use(std::int32_t());
        case Field::UInt32:
            return use(std::uint32_t());
        case Field::Double:
            return use(double());
        default:
            return use(std::uint8_t());  // a flag
    }
}

// Rests on the order of Field::Kind: a new kind of number has to stand ahead of Name there.
bool isNumber(Field::Kind kind) { return kind < Field::Name; }

Quark nameIn(const Field& field, ConstBytes record) {
    return field.kind == Field::Name ? LoadName(record, field.at) : LoadValue<Quark>(record, field.at);
}
void putName(const Field& field, Bytes record, Quark name) {
    if (field.kind == Field::Name)
        StoreName(record, field.at, name);
    else
        StoreValue(record, field.at, name);
}

void write(XMLWriter& writer, const Field& field, ConstBytes record) {
    // Offset 0 means that there is no such byte, so the byte that says whether a value counts
    // can't be the first of a record.
    if (field.setAt && !LoadValue<std::uint8_t>(record, field.setAt)) return;
    const bool onlyIfSet = field.presence == Field::IfSet;
    switch (field.kind) {
        case Field::Name:
        case Field::QuarkValue: {
            const Quark name = nameIn(field, record);
            if (name || !onlyIfSet) writer.quarkAttribute(field.name, name);
            return;
        }
        case Field::Text: {
            const std::wstring text = LoadText(record, field.at, field.room);
            if (!text.empty() || !onlyIfSet) writer.attribute(field.name, text);
            return;
        }
        case Field::Identifier: {
            const Uuid id(LoadValue<Uuid::Bytes>(record, field.at));
            if (!id.isNull() || !onlyIfSet) writer.attribute(field.name, id.toString());
            return;
        }
        default:
            break;
    }
    const double value = FieldNumber(field, record);
    // Compares the number as it is stored, before the power of ten is applied, so "missing" has to
    // be given in the record's unit.
    if (onlyIfSet && value == field.missing) return;
    if (!field.words.empty())
        writer.enumAttribute(field.name, static_cast<std::int64_t>(value), field.words);
    else if (field.kind == Field::Double)
        writer.doubleAttribute(field.name, value, field.power);
    else if (field.kind == Field::Flag)
        writer.boolAttribute(field.name, value != 0);
    else
        writer.signedAttribute(field.name, static_cast<std::int64_t>(value));
}

bool readNumber(const XMLR::Element& element, const Field& field, Bytes record) {
    double value = 0;
    bool isThere = false;
    if (!field.words.empty()) {
        std::int32_t code = 0;
        isThere = element.optionalEnum(field.name, field.words, code);
        value = code;
    } else if (field.kind == Field::Double) {
        isThere = element.optionalAttribute(field.name, value, field.power);
    } else if (field.kind == Field::Flag) {
        bool flag = false;
        isThere = element.optionalAttribute(field.name, flag);
        value = flag;
    } else if (field.kind == Field::UInt32) {
        // Read apart from the other integers, because numbers above 2147483647 don't fit the
        // signed 32-bit variable that those use.
        std::uint32_t number = 0;
        isThere = element.optionalUnsigned(field.name, number);
        value = number;
    } else {
        std::int32_t number = 0;
        // Hands over the range of the stored type, for example 0 to 255 for UInt8 and -32768 to
        // 32767 for Int16.
        isThere = withType(field.kind, [&](auto type) {
            using Limits = std::numeric_limits<decltype(type)>;
            return element.optionalSigned(field.name, number, static_cast<std::int32_t>(Limits::lowest()),
                                          static_cast<std::int32_t>(Limits::max()));
        });
        value = number;
    }
    if (isThere) SetFieldNumber(field, record, value);
    return isThere;
}

bool readOther(const XMLR::Element& element, const Field& field, Bytes record) {
    if (field.kind == Field::Name || field.kind == Field::QuarkValue) {
        Quark name;
        if (!element.optionalAttribute(field.name, name)) return false;
        putName(field, record, name);
        return true;
    }
    std::wstring text;
    if (!element.optionalAttribute(field.name, text)) return false;
    if (field.kind == Field::Text) {
        StoreText(record, field.at, field.room, text);
    } else {
        Uuid id;
        id.parse(text);
        StoreValue(record, field.at, id.bytes());
    }
    return true;
}

void makeFresh(const Field& field, Bytes record) {
    if (field.setAt) StoreValue(record, field.setAt, std::uint8_t{0});
    switch (field.kind) {
        case Field::Name:
        case Field::QuarkValue:
            return putName(field, record, {});
        case Field::Text:
            return StoreText(record, field.at, field.room, {});
        case Field::Identifier:
            return StoreValue(record, field.at, Uuid::Bytes{});
        default:
            // Goes through SetFieldNumber so that inversion is respected: an inverted flag whose
            // missing value is 0 is stored as 1, or with its bits set.
            return SetFieldNumber(field, record, field.missing);
    }
}

}  // namespace

double FieldNumber(const Field& field, ConstBytes record) {
    if (field.kind == Field::Flag) {
        const auto byte = LoadValue<std::uint8_t>(record, field.at);
        // With bits 4, a byte of 6 reads as true, and as false if the flag is inverted. Without
        // bits, any byte but 0 is true before inversion.
        return (field.bits ? (byte & field.bits) != 0 : byte != 0) != field.inverted;
    }
    return withType(field.kind, [&](auto type) {
        return static_cast<double>(LoadValue<decltype(type)>(record, field.at));
    });
}

void SetFieldNumber(const Field& field, Bytes record, double value) {
    if (field.kind == Field::Flag) {
        const bool on = (value != 0) != field.inverted;
        auto byte = LoadValue<std::uint8_t>(record, field.at);
        // With bits, the rest of the byte belongs to other flags and is kept: switching bits 4 off
        // turns 6 into 2. Without bits, the whole byte becomes 0 or 1.
        byte = static_cast<std::uint8_t>(field.bits ? (on ? byte | field.bits : byte & ~field.bits) : on);
        return StoreValue(record, field.at, byte);
    }
    withType(field.kind, [&](auto type) {
        using T = decltype(type);
        // The test is written as a negation so that NaN, for which both comparisons are false, is
        // refused too. For UInt8, 300 throws, while 2.7 passes and is cut to 2. A double is stored
        // as it comes.
        if constexpr (std::is_integral_v<T>)
            if (!(value >= std::numeric_limits<T>::min() && value <= std::numeric_limits<T>::max()))
                ThrowIntegerOutOfRange();
        StoreValue(record, field.at, static_cast<T>(value));
    });
}

void WriteFields(XMLWriter& writer, std::span<const Field> fields, ConstBytes record) {
    for (const Field& field : fields)
        if (field.name) write(writer, field, record);
}

void ReadFields(const XMLR::Element& element, std::span<const Field> fields, Bytes record) {
    for (const Field& field : fields) {
        // A field without a name keeps what the record already holds; FreshFields, in contrast,
        // sets it as well. A record that is built from XML therefore needs a start value for it
        // beforehand.
        if (!field.name) continue;
        const bool isThere =
            isNumber(field.kind) ? readNumber(element, field, record) : readOther(element, field, record);
        if (isThere) {
            if (field.setAt) StoreValue(record, field.setAt, std::uint8_t{1});
        } else {
            // A missing attribute is an error only if nothing else can express its absence: a
            // field with a byte at setAt has that byte cleared, and one with words falls back to
            // its missing value.
            if (field.presence == Field::Always && !field.setAt && field.words.empty())
                element.throwNoAttribute(field.name);
            makeFresh(field, record);
        }
    }
}

void FreshFields(std::span<const Field> fields, Bytes record) {
    for (const Field& field : fields) makeFresh(field, record);
}

}  // namespace Zuv
