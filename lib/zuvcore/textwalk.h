#pragma once

#include <algorithm>
#include <iterator>
#include <set>
#include <string>
#include <string_view>

// Walks through a text: by code point, by line, by wildcard.
namespace Zuv {

// for (CodePointEnumerator c(text); c; ++c) use(*c);
// Text that came unconverted may hold halves of UTF-16 pairs: two that belong together are one code point
// here.
class CodePointEnumerator {
public:
    explicit CodePointEnumerator(std::wstring_view text) : rest_(text) {}

    bool valid() const { return !rest_.empty(); }
    explicit operator bool() const { return valid(); }
    char32_t operator*() const;  // throws std::logic_error at the end, as ++ does
    CodePointEnumerator& operator++();

private:
    std::wstring_view rest_;
};

// for (LineIterator line(a, b), end(b); line != end; ++line) use(*line);
// CR, LF and CR LF end a line, as do several CR before an LF. An empty text has one empty line; an end of
// line at the end of the text begins no other.
template <class Position>
class LineIterator {
public:
    LineIterator(Position begin, Position end) : start_(begin), textEnd_(end) { findLineEnd(); }
    explicit LineIterator(Position end) : start_(end), lineEnd_(end), textEnd_(end), atEnd_(true) {}

    std::wstring operator*() const { return {start_, lineEnd_}; }
    LineIterator& operator++() {
        start_ = std::find_if(lineEnd_, textEnd_, [](wchar_t c) { return c != L'\r'; });
        if (start_ != textEnd_ && *start_ == L'\n') ++start_;
        findLineEnd();
        atEnd_ = start_ == textEnd_;
        return *this;
    }
    friend bool operator==(const LineIterator& a, const LineIterator& b) {
        return a.atEnd_ == b.atEnd_ && a.start_ == b.start_;
    }

private:
    void findLineEnd() {
        lineEnd_ = std::find_if(start_, textEnd_, [](wchar_t c) { return c == L'\r' || c == L'\n'; });
    }

    Position start_, lineEnd_, textEnd_;
    bool atEnd_ = false;
};

// Whether the whole text matches the whole pattern: ? stands for one character and * for any number of them,
// neither for one of `excluded`; ** stands for any number of any characters.
bool WildcardMatch(std::wstring_view text, std::wstring_view pattern, const std::set<wchar_t>& excluded);

}  // namespace Zuv
