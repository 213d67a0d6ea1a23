/*
 * Splits DXF text into groups and gathers these into records that can be asked for values by
 * number. DxfGroups moves a position through the text, two lines for each group; DxfRecord::read
 * collects groups up to the next 0 and steps back ahead of it, so that the next call begins there.
 * Values stay views of the text and are converted only when asked for, which is when a BadRecord
 * can come up. Broken lines give a DrawingError instead, after which skipToRecord finds a place to
 * go on.
 */
#include "dwg/database/dxfgroups.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>

#include "zuvcore/format.h"

namespace Zuv {
namespace {

std::string_view trimmed(std::string_view text) {
    const auto isSpace = [](char c) { return c == ' ' || c == '\t' || c == '\r'; };
    while (!text.empty() && isSpace(text.front())) text.remove_prefix(1);
    while (!text.empty() && isSpace(text.back())) text.remove_suffix(1);
    return text;
}

// The whole text has to be the number: "12abc" and an empty text fail. from_chars takes no plus
// sign, so one is removed, but not from "+-5", which would pass as -5 without it.
template <class Number>
bool parse(std::string_view text, Number& result) {
    text = trimmed(text);
    if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
    const auto [stop, error] = std::from_chars(text.data(), text.data() + text.size(), result);
    return error == std::errc() && stop == text.data() + text.size();
}

}  // namespace

double DxfGroup::number() const {
    double result = 0;
    // from_chars also accepts "inf" and "nan", hence the second test.
    if (!parse(value, result) || !std::isfinite(result)) throw BadRecord();
    return result;
}

// "3.0" is refused as well, because parsing stops at the point, and so is what doesn't fit an int.
int DxfGroup::integer() const {
    int result = 0;
    if (!parse(value, result)) throw BadRecord();
    return result;
}

int DxfGroup::colourIndex() const {
    constexpr int last = 257;
    // Clamped first, since the lowest int has no positive counterpart. -7 gives 7, and 300 gives
    // 257.
    return std::abs(std::clamp(integer(), -last, last));
}

// Never throws: "1F" is 31, while "1G", an empty value or more than 64 bits give 0, the same as no
// handle.
std::uint64_t DxfGroup::handle() const {
    const std::string_view digits = trimmed(value);
    std::uint64_t result = 0;
    const auto [stop, error] = std::from_chars(digits.data(), digits.data() + digits.size(), result, 16);
    return error == std::errc() && stop == digits.data() + digits.size() ? result : 0;
}

std::string_view DxfGroup::text() const { return trimmed(value); }

// Two digits make a byte, so "4142" is "AB". An odd digit at the end is dropped; a pair that isn't
// hexadecimal throws.
std::string DxfGroup::bytes() const {
    const std::string_view digits = text();
    std::string result;
    for (std::size_t i = 0; i + 1 < digits.size(); i += 2) {
        unsigned byte = 0;
        if (std::from_chars(&digits[i], &digits[i] + 2, byte, 16).ptr != &digits[i] + 2) throw BadRecord();
        result += char(byte);
    }
    return result;
}

bool DxfGroups::line(std::string_view& result) {
    if (position_ >= text_.size()) return false;
    const std::size_t end = std::min(text_.find('\n', position_), text_.size());
    result = text_.substr(position_, end - position_);
    if (result.ends_with('\r')) result.remove_suffix(1);
    // One past the end of the text when the last line has no line feed: after "0\nENDSEC", 8
    // characters long, it is 9. That is why the position is limited to the size before it is used
    // for a substring or an iterator.
    position_ = end + 1;
    return true;
}

bool DxfGroups::next(DxfGroup& group) {
    std::string_view code;
    if (!line(code)) return false;
    if (!parse(code, group.code)) {
        if (trimmed(code).empty() && trimmed(text_.substr(std::min(position_, text_.size()))).empty())
            return false;  // an empty last line
        fail(L"A group without its number");
    }
    if (!line(group.value)) fail(L"An early end");
    // Some programs write more, which is no part of the drawing.
    if (group.code == 0 && group.text() == "EOF") position_ = text_.size();
    return true;
}

// After damage it isn't known which lines are numbers and which are values, so each line is tried
// as a number. A place counts if "0" is followed by a name of capitals, digits and underscores
// with at least one capital.
void DxfGroups::skipToRecord() {
    const auto isLetter = [](char c) { return c >= 'A' && c <= 'Z'; };
    const auto isName = [&](std::string_view name) {
        return std::ranges::any_of(name, isLetter) && std::ranges::all_of(name, [&](char c) {
                   return isLetter(c) || (c >= '0' && c <= '9') || c == '_';
               });
    };
    std::string_view code, name;
    for (std::size_t start = position_; line(code); start = position_) {
        if (trimmed(code) != "0") continue;
        const std::size_t after = position_;
        if (!line(name) || isName(trimmed(name))) {
            position_ = start;
            return;
        }
        // Goes back by one line, as that may be the real 0: of "0", "0", "LINE" the second one
        // begins the record.
        position_ = after;
    }
}

void DxfGroups::fail(const wchar_t* reason) const {
    // As many line feeds as lines have been read, so it names the line read last, counted from 1.
    const auto end = text_.begin() + std::ptrdiff_t(std::min(position_, text_.size()));
    throw DrawingError(
        FormatWideString(L"%ls at line %d", reason, int(std::count(text_.begin(), end, '\n'))));
}

// The pointer is into groups and holds until they change.
const DxfGroup* DxfValues::find(int code) const {
    for (std::size_t i = first; i < groups.size(); ++i)
        if (groups[i].code == code) return &groups[i];
    return nullptr;
}

double DxfValues::number(int code, double otherwise) const {
    const DxfGroup* group = find(code);
    return group ? group->number() : otherwise;
}

int DxfValues::integer(int code, int otherwise) const {
    const DxfGroup* group = find(code);
    return group ? group->integer() : otherwise;
}

double DxfValues::degrees(int code) const { return number(code) * std::numbers::pi / 180; }

std::string_view DxfValues::text(int code) const {
    const DxfGroup* group = find(code);
    return group ? group->text() : std::string_view();
}

std::uint64_t DxfValues::handle(int code) const {
    const DxfGroup* group = find(code);
    return group ? group->handle() : 0;
}

double DxfValues::height(int code) const {
    const DxfGroup* group = find(code);
    return group ? group->number() : number(38);
}

// The other coordinates mostly follow the first.
double DxfValues::numberAfter(const DxfGroup* group, std::size_t steps, int code) const {
    // Group must point into groups. If x is the last but one, 2 groups remain, so y at 1 step can
    // be looked at but z at 2 steps can't.
    const bool isThere =
        std::size_t(groups.data() + groups.size() - group) > steps && group[steps].code == code;
    // If the neighbour is something else, the whole list is searched. A z that is missing there,
    // too, comes from group 38, or is 0.
    return isThere ? group[steps].number() : steps == 2 ? height(code) : number(code);
}

// The default is for a missing x only. If x is there, a missing y is 0 and not that of the
// default.
Point<3> DxfValues::point(int code, const Point<3>& otherwise) const {
    const DxfGroup* x = find(code);
    if (!x) return otherwise;
    return {x->number(), numberAfter(x, 1, code + 10), numberAfter(x, 2, code + 20)};
}

Point<2> DxfValues::point2(int code, const Point<2>& otherwise) const {
    const DxfGroup* x = find(code);
    return x ? Point<2>{x->number(), numberAfter(x, 1, code + 10)} : otherwise;
}

Vector<3> DxfValues::normal() const {
    const Vector<3> result = ToVector(point(210, {0, 0, 1}));
    // A vector of length 0 has no direction and would spoil whatever is computed with it.
    return result.length() > 0 ? result.unit() : Vector<3>{0, 0, 1};
}

// Each x begins a new point, and y and z go to the latest one; those ahead of the first x are
// ignored. Here a missing z is 0, without a look at group 38.
std::vector<Point<3>> DxfValues::points(int code) const {
    std::vector<Point<3>> result;
    for (std::size_t i = first; i < groups.size(); ++i) {
        const DxfGroup& group = groups[i];
        if (group.code == code) result.push_back({group.number(), 0, 0});
        if (group.code == code + 10 && !result.empty()) result.back().y = group.number();
        if (group.code == code + 20 && !result.empty()) result.back().z = group.number();
    }
    return result;
}

std::vector<double> DxfValues::numbers(int code) const {
    std::vector<double> result;
    for (std::size_t i = first; i < groups.size(); ++i)
        if (groups[i].code == code) result.push_back(groups[i].number());
    return result;
}

// Copies the groups between the marker with that name and the next marker. Without such a marker
// the result is empty, so all that is asked of it gives the defaults.
DxfValues DxfValues::subclass(std::string_view name) const {
    const auto isMarker = [](const DxfGroup& group) { return group.code == 100; };
    auto from = groups.begin();
    do {
        from = std::find_if(from, groups.end(), isMarker);
        if (from == groups.end()) return {};
    } while ((from++)->text() != name);
    return {{from, std::find_if(from, groups.end(), isMarker)}, 0};
}

// False only if no group with a 0 is left. At the end of the text the record read so far still
// counts.
bool DxfRecord::read(DxfGroups& source) {
    groups.clear();
    extended.clear();
    embedded.clear();
    first = 0;
    hasReactors = false;
    extensions = 0;
    DxfGroup group;
    do {
        start = source.position();
        if (!source.next(group)) return false;
    } while (group.code != 0);
    kind = group.text();
    bool isEmbedded = false;
    for (;;) {
        const std::size_t before = source.position();
        if (!source.next(group)) return true;
        if (group.code == 0) {
            // This group begins the next record.
            source.goTo(before);
            return true;
        }
        if (group.code == 102)
            readBraces(group, source);
        else if (group.code == 101)
            isEmbedded = true;
        else
            (group.code >= 1000 ? extended : isEmbedded ? embedded : groups).push_back(group);
    }
}

// Lists of other objects that any object may have, from an opening brace to a closing one.
void DxfRecord::readBraces(const DxfGroup& opening, DxfGroups& source) {
    // Of what stands in braces only the reactors' presence and the dictionary's handle are kept.
    // Otherwise a 330 among the reactors could be the first that handle(330) finds.
    if (!opening.text().starts_with('{')) return;
    hasReactors |= opening.text() == "{ACAD_REACTORS";
    const bool isDictionary = opening.text() == "{ACAD_XDICTIONARY";
    DxfGroup group;
    for (std::size_t before = source.position(); source.next(group); before = source.position()) {
        if (group.code == 102) return;
        // The closing brace is missing. Going back leaves the 0 to read(), which ends the record
        // there.
        if (group.code == 0) {
            source.goTo(before);
            return;
        }
        if (isDictionary && group.code == 360) extensions = group.handle();
    }
}

// Each 1001 names a program, and the groups up to the next 1001 are its own. The name must match
// exactly; the result is empty if there is none.
DxfValues DxfRecord::extendedBy(std::string_view program) const {
    const auto isProgram = [](const DxfGroup& group) { return group.code == 1001; };
    for (auto from = std::ranges::find_if(extended, isProgram); from != extended.end();) {
        const auto to = std::find_if(from + 1, extended.end(), isProgram);
        if (from->text() == program) return {{from + 1, to}, 0};
        from = to;
    }
    return {};
}

}  // namespace Zuv
