/*
 * Splits and joins the paths that name a category or style within its library, and finds names for
 * copies. Leaf and parent cut at the last separator by the same rule, so joining the two gives the
 * path back. The localized copy formats are used both ways: to fill in a new name, and to take an
 * existing one apart, so that a copy of a copy is named after the first.
 */
#include "tvlmain/styles/stylepath.h"

#include <algorithm>

#include "zuvcore/format.h"
#include "zuvcore/messages.h"

namespace {

constexpr std::wstring_view Separator = L"\\\\";

bool IsDigit(wchar_t c) { return c >= L'0' && c <= L'9'; }

// How copies are named, "%ls copy" and "%ls copy %ls" in English.
struct CopyFormats {
    std::wstring plain, numbered;
};
const CopyFormats& Formats() {
    // Read once, on first use, and kept for the rest of the run.
    static const CopyFormats formats = [] {
        CopyFormats f;
        if (!Zuv::GetResourceString(12037, f.plain)) f.plain = L"%ls copy";
        if (!Zuv::GetResourceString(12038, f.numbered)) f.numbered = L"%ls copy %ls";
        return f;
    }();
    return formats;
}

// Takes the text off the name's end.
bool TrimEnd(std::wstring_view& name, std::wstring_view end) {
    if (!name.ends_with(end)) return false;
    name.remove_suffix(end.size());
    return true;
}

// The name that the format was filled with; empty when it wasn't. A second place stands for a number.
std::wstring_view Unfill(std::wstring_view name, std::wstring_view format) {
    const std::wstring_view place = L"%ls";
    const auto first = format.find(place);
    if (first == format.npos || !name.starts_with(format.substr(0, first))) return {};
    name.remove_prefix(first);
    format.remove_prefix(first + place.size());
    const auto second = format.find(place);
    if (second != format.npos) {
        if (!TrimEnd(name, format.substr(second + place.size()))) return {};
        // In "Wall copy 3" one digit comes off the end, then " copy ", which leaves "Wall". "Wall
        // copy" has no digits and doesn't fit the numbered format.
        const auto digits = std::find_if_not(name.rbegin(), name.rend(), IsDigit) - name.rbegin();
        if (digits == 0) return {};
        name.remove_suffix(digits);
        format = format.substr(0, second);
    }
    // The result is a view into the caller's text and lasts no longer than that does.
    return TrimEnd(name, format) ? name : std::wstring_view();
}

}  // namespace

std::wstring JoinStylePath(const std::wstring& parent, const std::wstring& name) {
    return parent.empty() ? name : parent + std::wstring(Separator) + name;
}

// A separator at the very start belongs to a name.
std::wstring StylePathLeaf(const std::wstring& path) {
    const auto at = path.rfind(Separator);
    return at == path.npos || at == 0 ? path : path.substr(at + Separator.size());
}

std::wstring StylePathParent(const std::wstring& path) {
    const auto at = path.rfind(Separator);
    return at == path.npos || at == 0 ? std::wstring() : path.substr(0, at);
}

bool ContainsPathSeparator(const std::wstring& text) { return text.find(Separator) != text.npos; }

std::wstring StylePathLines(const std::wstring& prefix, const std::wstring& path) {
    std::wstring lines = prefix;
    // With <= an empty path, or one that ends in a separator, still gives an empty line.
    for (std::size_t start = 0; start <= path.size();) {
        const auto end = std::min(path.find(Separator, start), path.size());
        lines += L"\r\n" + path.substr(start, end - start);
        start = end + Separator.size();
    }
    return lines;
}

std::wstring CopyBaseName(const std::wstring& name) {
    for (const std::wstring& format : {Formats().plain, Formats().numbered})
        if (const auto base = Unfill(name, format); !base.empty()) return std::wstring(base);
    return name;
}

std::wstring FreeCopyName(const std::wstring& name, const std::function<bool(const std::wstring&)>& isTaken) {
    if (!isTaken(name)) return name;
    // Starting from the base keeps a copy of "Wall copy 3" from being called "Wall copy 3 copy";
    // it becomes "Wall copy" if that is free.
    const std::wstring base = CopyBaseName(name);
    std::wstring candidate = Zuv::FormatWideString(Formats().plain, base);
    // Ends when isTaken returns false, so it must do so for some number.
    for (int n = 1; isTaken(candidate); ++n)
        candidate = Zuv::FormatWideString(Formats().numbered, base, std::to_wstring(n));
    return candidate;
}
