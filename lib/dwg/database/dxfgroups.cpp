#include "dwg/database/dxfgroups.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "zuvtarve/errors.h"

namespace Zuv {
namespace {

std::string_view trimmed(std::string_view text) {
    constexpr std::string_view spaces = " \t\r";
    const std::size_t first = text.find_first_not_of(spaces);
    if (first == text.npos) return {};
    return text.substr(first, text.find_last_not_of(spaces) - first + 1);
}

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
    if (!parse(value, result) || !std::isfinite(result)) throw BadRecord();
    return result;
}

int DxfGroup::integer() const {
    int result = 0;
    if (!parse(value, result)) throw BadRecord();
    return result;
}

bool DxfGroups::line(std::string_view& result) {
    if (position_ >= text_.size()) return false;
    const std::size_t end = std::min(text_.find('\n', position_), text_.size());
    result = text_.substr(position_, end - position_);
    if (result.ends_with('\r')) result.remove_suffix(1);
    position_ = end + 1;
    return true;
}

bool DxfGroups::next(DxfGroup& group) {
    std::string_view code;
    if (!line(code)) return false;
    if (!parse(code, group.code)) {
        if (trimmed(code).empty() && trimmed(text_.substr(std::min(position_, text_.size()))).empty())
            return false;  // an empty last line
        fail(L"the number of a group is missing");
    }
    if (!line(group.value)) fail(L"it ends too early");
    return true;
}

void DxfGroups::fail(const wchar_t* reason) const {
    const auto end = text_.begin() + std::min(position_, text_.size());
    throw BadFile(1, L"could not read - %ls", reason, file_, int(std::count(text_.begin(), end, '\n')));
}

bool DxfRecord::read(DxfGroups& source) {
    groups.clear();
    DxfGroup group;
    do {
        start = source.position();
        if (!source.next(group)) return false;
    } while (group.code != 0);
    kind = trimmed(group.value);
    for (;;) {
        const std::size_t before = source.position();
        if (!source.next(group)) return true;
        if (group.code == 0) {
            source.goTo(before);
            return true;
        }
        groups.push_back(group);
    }
}

const DxfGroup* DxfRecord::find(int code) const {
    const auto found = std::ranges::find(groups, code, &DxfGroup::code);
    return found == groups.end() ? nullptr : &*found;
}

double DxfRecord::number(int code, double otherwise) const {
    const DxfGroup* group = find(code);
    return group ? group->number() : otherwise;
}

int DxfRecord::integer(int code, int otherwise) const {
    const DxfGroup* group = find(code);
    return group ? group->integer() : otherwise;
}

std::string_view DxfRecord::text(int code) const {
    const DxfGroup* group = find(code);
    return group ? trimmed(group->value) : std::string_view();
}

Point<3> DxfRecord::point(int code, const Point<3>& otherwise) const {
    if (!find(code)) return otherwise;
    return {number(code), number(code + 10), number(code + 20)};
}

Vector<3> DxfRecord::normal() const {
    Vector<3> result = ToVector(point(210, {0, 0, 1}));
    result.normalise();
    return result;
}

}  // namespace Zuv
