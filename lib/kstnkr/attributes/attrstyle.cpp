/*
 * Makes an attribute on the fly from the computation of its style. The first letter of the name
 * decides which kind of record the parent has to be, and the type decides whether the computation
 * is asked for a text or a number. The result belongs to the caller and has no record.
 */
#include "kstnkr/attributes/attrstyle.h"

#include <cmath>

#include "kstnkr/records/krlayer.h"
#include "kstnkr/records/krobjectlike.h"
#include "kstnkr/records/krprim.h"

namespace Zuv {

std::int32_t roundToInt(double value) {
    const double rounded = std::round(value);
    // Put as a negation so that NaN, which fails every comparison, is refused too. 2147483647.4
    // still fits, but 2147483647.5 rounds up beyond the range.
    if (!(rounded >= -2147483648.0 && rounded <= 2147483647.0)) ThrowIntegerOutOfRange();
    return static_cast<std::int32_t>(rounded);
}

std::unique_ptr<KRAttribute> computedAttribute(const KRPtrBase& parent, const void* context,
                                               const Attrstyle& style) {
    if (!style.isComputed()) return nullptr;
    const KRAttribute::Type type = style.attType();
    const wchar_t place = style.mnemonic() ? style.mnemonic().text()[0] : L'\0';
    const struct {
        wchar_t letter;
        RecordTest test;
    } places[] = {
        {L'P', KRPrim::Test}, {L'R', KRObjectLike::Test}, {L'O', KROcd::Test}, {L'L', KRBody::Test}};
    KRPtrBase record;
    // A window passes with an empty record. Any other letter outside the table gives no attribute.
    bool isPlace = place == L'W';
    for (const auto& [letter, test] : places) {
        if (letter != place) continue;
        record = CheckRecord(parent, test);
        isPlace = true;
    }
    if (!isPlace) return nullptr;

    auto attribute = std::make_unique<KRAttribute>(parent.document(), style.mnemonic(), type);
    const Attrstyle::Computation& computation = *style.constComputation();
    switch (type) {
        case KRAttribute::Text:
        case KRAttribute::URL:
            if (const auto text = computation.text(place, record, context)) {
                attribute->setText(*text);
                return attribute;
            }
            return nullptr;
        case KRAttribute::Words:
        case KRAttribute::Link:
        case KRAttribute::NoType:
            return nullptr;
        default:
            const auto number = computation.number(place, record, context);
            if (!number) return nullptr;
            // An integer attribute takes no fractions: 2.5 is added as 3 and -2.5 as -3.
            if (type == KRAttribute::Integer)
                attribute->addInteger(roundToInt(*number));
            else
                attribute->addReal(*number);
            return attribute;
    }
}

}  // namespace Zuv
