#include "zuvcore/textwalk.h"

#include <stdexcept>
#include <vector>

#include "zuvcore/characters.h"

namespace Zuv {

namespace {

// The code point at the start of the text, and how many characters it takes.
std::size_t First(std::wstring_view text, char32_t& c) {
    c = static_cast<char32_t>(text[0]);
    return text.size() > 1 && CombineSurrogates(c, c, static_cast<char32_t>(text[1])) ? 2 : 1;
}

}  // namespace

char32_t CodePointEnumerator::operator*() const {
    if (!valid()) throw std::logic_error("Fell off the end of a string in CodePointEnumerator::operator*");
    char32_t c;
    First(rest_, c);
    return c;
}

CodePointEnumerator& CodePointEnumerator::operator++() {
    if (!valid()) throw std::logic_error("Fell off the end of a string in CodePointEnumerator::operator++");
    char32_t c;
    rest_.remove_prefix(First(rest_, c));
    return *this;
}

// Goes through the pattern once, with all places in the text that it can have reached so far. (Trying the
// places one by one would take forever on a pattern of many stars.)
bool WildcardMatch(std::wstring_view text, std::wstring_view pattern, const std::set<wchar_t>& excluded) {
    std::vector<bool> reached(text.size() + 1);
    reached[0] = true;
    while (!pattern.empty()) {
        const bool any = pattern.starts_with(L"**");
        const wchar_t p = pattern.front();
        if (p == L'*') {
            for (std::size_t i = 0; i < text.size(); ++i)
                if (reached[i] && (any || !excluded.contains(text[i]))) reached[i + 1] = true;
        } else {
            std::vector<bool> next(text.size() + 1);
            for (std::size_t i = 0; i < text.size(); ++i) {
                if (!reached[i]) continue;
                const wchar_t c = text[i];
                if (c == p) {
                    next[i + 1] = true;
                } else if (p == L'?' && c >= 0xD800 &&
                           c <= 0xDBFF) {  // together with the other half of its pair
                    if (i + 2 <= text.size()) next[i + 2] = true;
                } else if (p == L'?' && !excluded.contains(c)) {
                    next[i + 1] = true;
                }
            }
            reached = std::move(next);
        }
        pattern.remove_prefix(any ? 2 : 1);
    }
    return reached.back();
}

}  // namespace Zuv
