// Reads the text of inclusion lists.
#include <cwchar>

#include "kstnkr/lists/inclusionlist.h"
#include "kstnkr/records/filelayer.h"
#include "kstnkr/records/ocdname.h"
#include "kstnkr/records/texts.h"
#include "zuvcore/characters.h"
#include "zuvcore/textwalk.h"
#include "zuvcore/widestring.h"

namespace Zuv {

// The message is the text of that number with the unread rest of the line put in.
ParseError::ParseError(std::uint32_t number, std::wstring_view rest)
    : ZuvError(FormatWideString(DrawingText(number), std::wstring(rest))), number_(number) {}

namespace {

// Reads one line from left to right, with at_ as the place reached. The methods that answer a bool
// try one form and, apart from skipped space, put at_ back if it isn't there, so the caller can
// try the next; expect() and fail() throw. The views point into the caller's string, which must
// live as long as the parser, while the entry gets copies.
class Parser {
public:
    explicit Parser(std::wstring_view line) : line_(line), header_(line) {}

    ILEntry entry();

private:
    std::wstring_view rest() const { return line_.substr(at_); }
    [[noreturn]] void fail(std::uint32_t number) const { throw ParseError(number, rest()); }

    // Each skips white space first, and moves on only if it answers true.
    void skipSpace() {
        while (at_ < line_.size() && IsSpace(line_[at_])) ++at_;
    }
    bool character(wchar_t c) {
        skipSpace();
        if (at_ == line_.size() || line_[at_] != c) return false;
        ++at_;
        return true;
    }
    bool keyword(std::wstring_view word);
    bool symbol(std::wstring_view word);
    bool quotedKeyword(std::wstring_view word);
    bool textOption(std::wstring_view word, std::wstring& value);
    bool matchOption(int& mode);
    void expect(wchar_t c, std::uint32_t error) {
        if (!character(c)) fail(error);
    }

    void findHeader();
    void header(ILEntry& entry);
    bool list(ILEntry& entry);
    ILClause clause();
    ILClause::Operand operand();

    std::wstring_view line_, header_;
    std::size_t at_ = 0;
};

// The word must be given in lower case, since only the text is lowered. No letter or digit may
// follow it, so "order" isn't read as "or".
bool Parser::keyword(std::wstring_view word) {
    skipSpace();
    const std::wstring_view next = rest();
    if (next.size() < word.size() || AsciiToLower(next.substr(0, word.size())) != word) return false;
    if (next.size() > word.size() && IsAlphanumeric(next[word.size()])) return false;
    at_ += word.size();
    return true;
}

// What follows isn't checked, so 1<2 needs no spaces, but the caller has to try <= before <.
bool Parser::symbol(std::wstring_view word) {
    skipSpace();
    if (!rest().starts_with(word)) return false;
    at_ += word.size();
    return true;
}

// The closing quote must follow the word at once, without a space.
bool Parser::quotedKeyword(std::wstring_view word) {
    const std::size_t start = at_;
    if (character(L'"') && keyword(word) && rest().starts_with(L'"')) {
        ++at_;
        return true;
    }
    at_ = start;
    return false;
}

// An empty value is refused, so "schema=" ends as an error in header(). The quote is searched for
// in line_, which header() has shortened by then.
bool Parser::textOption(std::wstring_view word, std::wstring& value) {
    const std::size_t start = at_;
    if (character(L'"') && keyword(word) && character(L'=')) {
        skipSpace();
        const std::size_t end = line_.find(L'"', at_);
        if (end != line_.npos && end > at_) {
            value = line_.substr(at_, end - at_);
            at_ = end + 1;
            return true;
        }
    }
    at_ = start;
    return false;
}

// Sets mode to 1, 2 or 3 in the order of the table, and leaves it alone on failure.
bool Parser::matchOption(int& mode) {
    static constexpr std::wstring_view modes[] = {L"object", L"assembly", L"both"};
    const std::size_t start = at_;
    if (character(L'"') && keyword(L"match") && character(L'=')) {
        for (int i = 0; i < 3; ++i) {
            if (!keyword(modes[i])) continue;
            if (!character(L'"')) break;
            mode = i + 1;
            return true;
        }
    }
    at_ = start;
    return false;
}

// It ends where the condition begins.
void Parser::findHeader() {
    bool quoted = false;
    std::size_t end = 0;
    // A parenthesis within quotes doesn't count: in "ocd=a(b" (1 < 2) the header ends before the
    // second one. A line without a condition is all header.
    for (; end < line_.size() && (quoted || line_[end] != L'('); ++end) quoted ^= line_[end] == L'"';
    if (quoted) fail(266);
    header_ = line_.substr(0, end);
}

void Parser::header(ILEntry& entry) {
    const std::wstring_view whole = line_;
    // Shortened so that no step below reads into the condition. An error meanwhile quotes only the
    // rest of the header.
    line_ = header_;
    // The comparisons below rely on this order: a part is taken only while the state hasn't passed
    // its place, so "ignore" comes before NOT, and NOT before the name. Nothing may follow a
    // schema.
    enum { Start, Ignored, Negated, Named, Final } state = Start;
    std::wstring name, schema, text;
    int mode = 0;
    for (skipSpace(); at_ < line_.size(); skipSpace()) {
        if (state == Start && quotedKeyword(L"ignore")) {
            entry.active = false;
            state = Ignored;
        } else if (state <= Ignored && keyword(L"not")) {
            entry.include = false;
            state = Negated;
        } else if (state <= Negated && textOption(L"schema", schema)) {
            state = Final;
        } else if (state <= Negated && textOption(L"ocd", text)) {
            name = ocdCanonicalPattern(text);
            state = Named;
        } else if (state <= Negated && line_[at_] != L'"') {
            // A bare name runs to the next quote or the end of the header, so furniture:
            // "match=both" leaves the option for the next round.
            const std::size_t end = std::min(line_.find(L'"', at_), line_.size());
            name = ocdCanonicalPattern(line_.substr(at_, end - at_));
            at_ = end;
            state = Named;
        } else if (state <= Named && matchOption(mode)) {
            // The state allows a further match option, which replaces this one, but no name any
            // more.
            state = Named;
        } else {
            fail(268);
        }
    }
    line_ = whole;

    // An empty name or ** leaves the match at Everything, unless the option asks for assemblies;
    // those then keep ** as their default pattern.
    if (!schema.empty()) {
        entry.match = ILEntry::Schema;
        entry.objects = schema;
    } else if (mode == 2) {
        entry.match = ILEntry::Assembly;
        if (!name.empty()) entry.objects = name;
    } else if (!name.empty() && name != L"**") {
        entry.match = mode == 3 ? ILEntry::ObjectOrAssembly : ILEntry::Object;
        entry.objects = name;
    }
}

ILEntry Parser::entry() {
    ILEntry entry;
    findHeader();
    header(entry);
    // header() has read its whole part, so at_ is now at the end or at the parenthesis that opens
    // the condition.
    if (at_ == line_.size()) return entry;
    if (!list(entry)) {
        entry.condition = ILEntry::Single;
        entry.clauses.push_back(clause());
    }
    skipSpace();
    if (at_ < line_.size()) fail(107);
    return entry;
}

bool Parser::list(ILEntry& entry) {
    const std::size_t start = at_;
    // The answer can be ignored, as entry() comes here only with a parenthesis next.
    character(L'(');
    if (keyword(L"or")) {
        entry.condition = ILEntry::AnyOf;
    } else if (keyword(L"and")) {
        entry.condition = ILEntry::AllOf;
    } else {
        // Back before the parenthesis, because clause() expects to read it itself.
        at_ = start;
        return false;
    }
    if (!character(L'(')) throw ParseError(262, line_.substr(start));
    // A line that ends right after "(or(" gives a list without clauses, which conditionText()
    // writes in the same way.
    for (skipSpace(); at_ < line_.size(); skipSpace()) {
        entry.clauses.push_back(clause());
        skipSpace();
        if (at_ == line_.size()) fail(264);
        if (character(L')')) {
            // The first parenthesis closes the clauses and this one the list, as in (or((1 < 2),(3
            // = 3))).
            expect(L')', 265);
            break;
        }
        expect(L',', 261);
    }
    return true;
}

// A negation is taken with the tests of texts and with "between" only: (not(2 between 1 and 3)) is
// read, (not(1 < 2)) fails with 263.
ILClause Parser::clause() {
    ILClause clause;
    expect(L'(', 103);
    if (keyword(L"not")) {
        clause.negated = true;
        expect(L'(', 103);
    }
    const bool undefined = keyword(L"undefined");
    if (undefined || keyword(L"defined")) {
        if (clause.negated) fail(263);
        clause.test = undefined ? ILClause::Undefined : ILClause::Defined;
        clause.operands.push_back(operand());
    } else {
        // The longer signs stand before their beginnings. With < ahead of <=, the text 1<=2 would
        // leave =2 as the second operand.
        static constexpr struct {
            std::wstring_view word;
            ILClause::Test test;
            bool ofTexts;
        } tests[] = {{L"matches", ILClause::Matches, true}, {L"starts", ILClause::Starts, true},
                     {L"ends", ILClause::Ends, true},       {L"contains", ILClause::Contains, true},
                     {L"<=", ILClause::LessEqual, false},   {L">=", ILClause::GreaterEqual, false},
                     {L"<>", ILClause::NotEqual, false},    {L"<", ILClause::Less, false},
                     {L">", ILClause::Greater, false},      {L"=", ILClause::Equal, false}};
        clause.operands.push_back(operand());
        bool found = false;
        for (const auto& [word, test, ofTexts] : tests) {
            if (!(ofTexts ? keyword(word) : symbol(word))) continue;
            if (clause.negated && !ofTexts) fail(263);
            clause.test = test;
            clause.operands.push_back(operand());
            found = true;
            break;
        }
        if (!found) {
            if (!keyword(L"between")) fail(105);
            clause.test = ILClause::Between;
            // The operands end up as value, lower end and upper end, the order valueOf() counts
            // on.
            clause.operands.push_back(operand());
            if (!keyword(L"and")) fail(267);
            clause.operands.push_back(operand());
        }
    }
    if (clause.negated) expect(L')', 104);
    expect(L')', 104);
    return clause;
}

ILClause::Operand Parser::operand() {
    skipSpace();
    // What can belong to a number, as the C library reads it.
    std::size_t end = at_;
    while (end < line_.size() &&
           (IsAlphanumeric(line_[end]) || line_[end] == L'.' || line_[end] == L'-' || line_[end] == L'+'))
        ++end;
    // A copy, since the C function needs a terminated string and a view has no terminator.
    const std::wstring text(line_.substr(at_, end - at_));
    // Keeps out words such as inf and nan, which the C library would otherwise read as numbers.
    const bool begins = !text.empty() && (text[0] == L'-' || text[0] == L'.' || IsNumber(text[0]));
    static const locale_t plainNumbers = newlocale(LC_ALL_MASK, "C", nullptr);  // whatever the user's are
    wchar_t* stop = nullptr;
    const double number = begins ? wcstod_l(text.c_str(), &stop, plainNumbers) : 0;
    // A lone - or . begins like a number but gives none, so stop stays at the start. This call
    // must not return, as stop can be null below.
    if (!begins || stop == text.c_str()) NotHere(L"InclusionListImp::parseDateTime");
    const auto length = static_cast<std::size_t>(stop - text.c_str());
    // Moves past what was really read: of 1-2 it takes 1 and leaves -2 to the caller.
    at_ += length;
    return {text.substr(0, length), number};
}

}  // namespace

Handle<const InclusionList> InclusionList::create(std::wstring_view text) {
    const Handle<InclusionList> list = MakeHandle<InclusionList>();
    using Lines = LineIterator<std::wstring_view::const_iterator>;
    const Lines end(text.end());
    // Blank lines give no entry. The first line that can't be read throws, and the whole list is
    // given up with it.
    for (Lines line(text.begin(), text.end()); line != end; ++line)
        if (const std::wstring one = TrimWhiteSpace(*line); !one.empty())
            list->entries_.push_back(Parser(one).entry());
    return list;
}

}  // namespace Zuv
