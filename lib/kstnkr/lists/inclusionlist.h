#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "kstnkr/records/krptr.h"
#include "zuvcore/errors.h"
#include "zuvcore/handle.h"

// Which objects a view or a phase shows: a text with an entry a line.
//
//     wall:*                        objects of these classes
//     NOT wall:brick (1 < 2)        but not these, on a condition
//     furniture: "match=both"       or what stands in such an assembly; alone: "match=assembly"
//     "schema=rooms"                what the attributes of that schema apply to
//     "ignore" door:                has no effect
namespace Zuv {

// The text didn't follow the rules: it names the place where.
class ParseError : public ZuvError {
public:
    ParseError(std::uint32_t number, std::wstring_view rest);
    std::uint32_t messageNumber() const { return number_; }

private:
    std::uint32_t number_;
};

// A test of numbers: others can't be written yet.
struct ILClause {
    enum Test : std::uint8_t {
        Equal = 1,
        Less,
        LessEqual,
        NotEqual,
        Greater,
        GreaterEqual,
        Starts,
        Ends,
        Contains,
        Matches,
        Defined,
        Between,
        Undefined,
    };
    struct Operand {
        std::wstring text;  // as it is written
        double number = 0;
    };

    Test test = Defined;
    bool negated = false;
    std::vector<Operand> operands;
};

struct ILEntry {
    enum Match : std::uint8_t { Everything, Object, Assembly, ObjectOrAssembly, Schema };
    enum Condition : std::uint8_t { None, Single, AnyOf, AllOf };

    bool active = true;
    bool include = true;           // otherwise it excludes
    std::wstring objects = L"**";  // a pattern for names, or a schema's name
    Match match = Everything;
    Condition condition = None;
    std::vector<ILClause> clauses;
};

class InclusionList final : public Handlable {
public:
    enum Answer { Excluded, Undecided, Included };

    static Handle<const InclusionList> create(std::wstring_view text);  // ParseError, or NotImplemented

    const std::vector<ILEntry>& entries() const { return entries_; }
    std::wstring text() const;  // in one spelling, and with the same meaning

    // The first entry decides that surely applies. Undecided when one needs what isn't given.
    Answer test(const Handle<const ConstKSTNDocument>& document, const KRPtrBase& layer, const KRPtrBase& ocd,
                const KRPtrBase& object) const;
    Answer test(std::wstring_view name) const;  // of the object's class alone

private:
    std::vector<ILEntry> entries_;
};

}  // namespace Zuv
