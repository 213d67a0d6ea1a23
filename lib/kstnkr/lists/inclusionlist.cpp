/*
 * Decides whether a list of entries shows an object, and prints the list back as text. Both tests
 * hand run() a function that tells how an entry's name fits; run() goes through the entries in
 * order, adds the condition of those that fit and stops at the first one that settles the answer.
 * What can't be known is carried along as a value of its own and ends as Undecided only where it
 * could change the result. Printing builds each line from its prefixes, its name and its
 * condition.
 */
#include "kstnkr/lists/inclusionlist.h"

#include <algorithm>
#include <optional>
#include <set>

#include "kstnkr/records/krlayer.h"
#include "kstnkr/records/ownership.h"
#include "zuvcore/characters.h"
#include "zuvcore/textwalk.h"
#include "zuvcore/widestring.h"

namespace Zuv {
namespace {

// The order counts: the test of an object takes std::max of two values, so Yes must rank above No
// and Indeterminate above both. Undefined makes an entry fall away, while Indeterminate keeps it
// as a possible match.
enum class Truth : std::uint8_t {
    No,
    Yes,
    Undefined,
    Indeterminate
};  // the last one: it depends on what isn't given

Truth truth(bool value) { return value ? Truth::Yes : Truth::No; }

Truth valueOf(const ILClause& clause) {
    const auto number = [&](std::size_t i) { return clause.operands[i].number; };
    const auto value = [&] {
        switch (clause.test) {
            case ILClause::Equal:
                return truth(number(0) == number(1));
            case ILClause::NotEqual:
                return truth(number(0) != number(1));
            case ILClause::Less:
                return truth(number(0) < number(1));
            case ILClause::LessEqual:
                return truth(number(0) <= number(1));
            case ILClause::Greater:
                return truth(number(0) > number(1));
            case ILClause::GreaterEqual:
                return truth(number(0) >= number(1));
            case ILClause::Between:
                // Both ends are left out: 2 lies between 1 and 3, but 1 doesn't.
                return truth(number(1) < number(0) && number(0) < number(2));
            case ILClause::Defined:
                return Truth::Yes;
            case ILClause::Undefined:
                return Truth::No;
            default:
                return Truth::Undefined;  // a test of texts
        }
    }();
    // Undefined stays so under a negation; otherwise a test without a value would turn into a
    // match.
    if (!clause.negated || value == Truth::Undefined) return value;
    return truth(value == Truth::No);
}

Truth conditionOf(const ILEntry& entry) {
    if (entry.condition == ILEntry::None) return Truth::Yes;
    if (entry.condition == ILEntry::Single) return valueOf(entry.clauses[0]);
    // The value that ends the loop early is Yes for "or" and No for "and". The starting value is
    // its opposite and stands if there are no clauses.
    const Truth decisive = truth(entry.condition == ILEntry::AnyOf);
    Truth value = truth(entry.condition == ILEntry::AllOf);
    for (const ILClause& clause : entry.clauses) {
        const Truth next = valueOf(clause);
        // Undefined sticks and doesn't end the loop, so the order of clauses matters: (or((1 =
        // 1),(1 matches 2))) stops at Yes, but with its clauses swapped it is Undefined.
        value = value == Truth::Undefined || next == Truth::Undefined ? Truth::Undefined : next;
        if (value == decisive) break;
    }
    return value;
}

bool matches(std::wstring_view name, const std::wstring& pattern) {
    // Made once and not freed, so it can still be used while static objects are destroyed at exit.
    static const std::set<wchar_t>& separators = *new std::set<wchar_t>{L':'};
    return WildcardMatch(name, pattern, separators);
}

// Runs the entries, of which the caller tells whether their names fit.
template <class NameTest>
InclusionList::Answer run(const std::vector<ILEntry>& entries, NameTest nameTest) {
    bool includesPerhaps = false, excludesPerhaps = false, any = false;
    for (const ILEntry& entry : entries) {
        if (!entry.active) continue;
        any = true;
        const Truth name = nameTest(entry);
        if (name == Truth::No) continue;
        // For an uncertain name the condition isn't looked at: the entry stays a possible match.
        const Truth condition = name == Truth::Indeterminate ? name : conditionOf(entry);
        if (condition == Truth::No || condition == Truth::Undefined || name == Truth::Undefined) continue;
        // An earlier entry of the other kind may apply and would then win. So a possible exclusion
        // before a sure inclusion gives Undecided, while before a sure exclusion it makes no
        // difference.
        if (entry.include ? excludesPerhaps : includesPerhaps) return InclusionList::Undecided;
        if (condition == Truth::Yes) return entry.include ? InclusionList::Included : InclusionList::Excluded;
        (entry.include ? includesPerhaps : excludesPerhaps) = true;
    }
    // Inactive entries don't count, so a list of nothing else shows everything, as an empty one
    // does.
    if (!any) return InclusionList::Included;
    // What no entry takes isn't shown, so a possible exclusion changes nothing here and only a
    // possible inclusion leaves the answer open.
    return includesPerhaps ? InclusionList::Undecided : InclusionList::Excluded;
}

}  // namespace

InclusionList::Answer InclusionList::test(std::wstring_view name) const {
    return run(entries_, [&](const ILEntry& entry) {
        switch (entry.match) {
            case ILEntry::Everything:
                return Truth::Yes;
            case ILEntry::Object:
                return truth(matches(name, entry.objects));
            case ILEntry::ObjectOrAssembly:
                // If the name doesn't fit, an assembly might, and that can't be told from the
                // name.
                return matches(name, entry.objects) ? Truth::Yes : Truth::Indeterminate;
            case ILEntry::Assembly:
                return Truth::Indeterminate;
            default:
                // A schema entry is skipped here, not left open.
                return Truth::Undefined;
        }
    });
}

InclusionList::Answer InclusionList::test(const Handle<const ConstKSTNDocument>& document,
                                          const KRPtrBase& layer, const KRPtrBase& ocd,
                                          const KRPtrBase& object) const {
    const std::wstring name = ocd ? KROcd(ocd).name() : L"";
    std::optional<std::vector<std::wstring>> assemblies;  // their names, read when they are needed
    const auto objectTest = [&](const ILEntry& entry) {
        return ocd ? truth(matches(name, entry.objects)) : Truth::Indeterminate;
    };
    const auto assemblyTest = [&](const ILEntry& entry) {
        if (!ocd || !object) return Truth::Indeterminate;
        // Being set tells "already read" from "none found", so several assembly entries cost one
        // walk through the owners.
        if (!assemblies) {
            assemblies.emplace();
            for (const KRPtrBase& owner : OwnersOf(object))
                if (owner.isA(AssemblyBit)) assemblies->push_back(KROcd(owner.parent()).name());
        }
        return truth(
            std::ranges::any_of(*assemblies, [&](const auto& one) { return matches(one, entry.objects); }));
    };
    return run(entries_, [&](const ILEntry& entry) {
        switch (entry.match) {
            case ILEntry::Everything:
                return Truth::Yes;
            case ILEntry::Object:
                return objectTest(entry);
            case ILEntry::Assembly:
                return assemblyTest(entry);
            case ILEntry::ObjectOrAssembly: {
                const Truth itself = objectTest(entry);
                // Yes has to return early, since max would let an Indeterminate from the
                // assemblies hide it. Otherwise No and Yes give Yes, and No and Indeterminate give
                // Indeterminate.
                return itself == Truth::Yes ? itself : std::max(itself, assemblyTest(entry));
            }
            default:
                // Without a document the entry falls away; without a layer it stays possible. An
                // empty answer from the document drops it too.
                if (!document) return Truth::Undefined;
                if (!layer) return Truth::Indeterminate;
                const auto applies = document->schemaAppliesTo(Quark(entry.objects), layer);
                return applies ? truth(*applies) : Truth::Undefined;
        }
    });
}

// ---- Printing

namespace {

// Holds the tests that are one word between two operands. textOf() deals with the other three
// before it searches here and doesn't check the result, so a new test needs a row here or a branch
// there.
constexpr struct {
    ILClause::Test test;
    const wchar_t* word;
} operators[] = {{ILClause::Matches, L"matches"}, {ILClause::Starts, L"starts"},
                 {ILClause::Ends, L"ends"},       {ILClause::Contains, L"contains"},
                 {ILClause::LessEqual, L"<="},    {ILClause::GreaterEqual, L">="},
                 {ILClause::NotEqual, L"<>"},     {ILClause::Less, L"<"},
                 {ILClause::Greater, L">"},       {ILClause::Equal, L"="}};

// Takes the operands as they were written, not their numbers, so 1.50 stays 1.50.
std::wstring textOf(const ILClause& clause) {
    const std::wstring& first = clause.operands[0].text;
    std::wstring text;
    if (clause.test == ILClause::Defined || clause.test == ILClause::Undefined) {
        text = (clause.test == ILClause::Defined ? L"defined " : L"undefined ") + first;
    } else if (clause.test == ILClause::Between) {
        text = first + L" between " + clause.operands[1].text + L" and " + clause.operands[2].text;
    } else {
        const auto row = std::ranges::find(operators, clause.test, [](const auto& o) { return o.test; });
        text = first + L" " + row->word + L" " + clause.operands[1].text;
    }
    return clause.negated ? L"(not(" + text + L"))" : L"(" + text + L")";
}

std::wstring conditionText(const ILEntry& entry) {
    if (entry.condition == ILEntry::Single) return textOf(entry.clauses[0]);
    std::wstring text = entry.condition == ILEntry::AnyOf ? L"(or(" : L"(and(";
    for (const ILClause& clause : entry.clauses)
        text += (&clause == &entry.clauses[0] ? L"" : L",") + textOf(clause);
    return entry.clauses.empty() ? text : text + L"))";  // without a clause it can only be written unfinished
}

// Read back bare, such a name would become an exclusion, so nameText() wraps it in "ocd=". The
// name not:a needs that, notes:a doesn't, because a letter follows.
bool startsWithNot(std::wstring_view name) {
    return name.size() > 3 && EqualIgnoringCase(name.substr(0, 3), L"not") && !IsAlphanumeric(name[3]);
}

std::wstring nameText(const ILEntry& entry) {
    if (entry.match == ILEntry::Everything) return L"";
    if (entry.match == ILEntry::Schema) return L"\"schema=" + entry.objects + L"\"";
    std::wstring text = startsWithNot(entry.objects) ? L"\"ocd=" + entry.objects + L"\"" : entry.objects;
    // The option must come after the name, as the parser takes no name behind it.
    if (entry.match == ILEntry::Assembly) text += L" \"match=assembly\"";
    if (entry.match == ILEntry::ObjectOrAssembly) text += L" \"match=both\"";
    return text;
}

}  // namespace

std::wstring InclusionList::text() const {
    std::wstring result;
    for (const ILEntry& entry : entries_) {
        // This prefix goes first: the parser doesn't accept it after NOT.
        if (!entry.active) result += L"\"ignore\" ";
        if (!entry.include) result += L"NOT ";
        const std::wstring name = nameText(entry);
        const std::wstring condition = entry.condition == ILEntry::None ? L"" : conditionText(entry);
        // Without this the line would be blank or a bare prefix, and reading skips blank lines,
        // which would lose the entry.
        if (name.empty() && condition.empty()) result += L"**";
        result += name + (name.empty() || condition.empty() ? L"" : L" ") + condition + L"\r\n";
    }
    return result;
}

}  // namespace Zuv
