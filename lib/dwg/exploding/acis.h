#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "zuvcore/geometry.h"

// Solids as the modelling kernel of building programs writes them: records that point to one another, in text
// or binary.
namespace Zuv {

struct AcisValue {
    enum Kind { Pointer, Number, Word } kind = Word;
    double number = 0;  // a pointer's is the place of its record, or -1
    std::string word;
};

// What its values mean depends on the version, but their order and what they point to don't change.
struct AcisRecord {
    std::string type;  // "face", "plane-surface", …
    std::vector<AcisValue> values;

    // "surface" for all surfaces, "edge" also for a "tedge-edge", which has a tolerance.
    bool is(std::string_view kind) const;
    std::vector<double> numbers() const;  // those in a row, up to the first word
};

class AcisModel {
public:
    // Records are left out from where the data make no sense.
    static AcisModel fromText(std::string_view text);
    static AcisModel fromBinary(std::string_view bytes);

    const std::vector<AcisRecord>& records() const { return records_; }

    // The record's first pointer, or one of the further ones, to a record of a kind; null for none.
    const AcisRecord* follow(const AcisRecord& from, std::string_view type, int further = 0) const;
    // What stands behind that pointer: whether something runs backwards.
    bool isReversed(const AcisRecord& from, std::string_view behind) const;

private:
    const AcisRecord* at(const AcisValue& pointer) const;
    std::size_t find(const AcisRecord& from, std::string_view type, int further) const;

    std::vector<AcisRecord> records_;
};

}  // namespace Zuv
