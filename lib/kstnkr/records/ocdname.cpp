/*
 * Brings a name or a search pattern into one form: up to six words joined by colons, at most 256
 * characters in all. Text without a usable word becomes a fixed substitute, which hasWords lets
 * the caller tell from a real name.
 */
#include "kstnkr/records/ocdname.h"

#include <vector>

#include "kstnkr/records/recordname.h"
#include "zuvcore/characters.h"
#include "zuvcore/textwalk.h"

namespace Zuv {
namespace {

constexpr std::size_t MostWords = 6, Longest = 256;

void append(std::wstring& text, char32_t c) { text += static_cast<wchar_t>(c); }

std::vector<std::wstring> wordsOf(std::wstring_view text, bool wildcards) {
    std::vector<std::wstring> words;
    std::wstring word;
    std::size_t kept = 0, counted = 0;  // up to the word's last character that isn't a space
    for (CodePointEnumerator c(text); c && counted < Longest; ++c) {
        if (word.empty() && IsSpace(*c)) continue;
        if (krValidNameChar(*c) || (wildcards && (*c == U'*' || *c == U'?'))) {
            // A seventh word ends the reading; the six before it are kept.
            if (words.size() == MostWords) return words;
            // Further characters of a word of 255 are dropped, which leaves room for the colon
            // that canonical adds to a single word: 255 + 1 = 256.
            if (word.size() + 1 >= Longest) continue;
            append(word, *c);
            ++counted;
            // Spaces at the end of a word lie past kept and are cut off.
            if (!IsSpace(*c)) kept = word.size();
        } else if (kept > 0) {
            words.push_back(word.substr(0, kept));
            word.clear();
            kept = 0;
            ++counted;
        }
    }
    if (kept > 0 && words.size() < MostWords) words.push_back(word.substr(0, kept));
    return words;
}

std::wstring canonical(std::wstring_view text, bool wildcards, bool* hasWords) {
    const std::vector<std::wstring> words = wordsOf(text, wildcards);
    if (hasWords) *hasWords = !words.empty();
    if (words.empty()) return L"invalid:name";
    std::wstring name = words[0];
    for (std::size_t i = 1; i < words.size(); ++i) name += L":" + words[i];
    // A lone word A becomes A: but a lone pattern such as A** stays as it is.
    if (words.size() == 1 && !(wildcards && name.find(L"**") != name.npos)) name += L':';
    return name.substr(0, Longest);
}

}  // namespace

std::wstring ocdCanonicalName(std::wstring_view text, bool* hasWords) {
    return canonical(text, false, hasWords);
}
std::wstring ocdCanonicalPattern(std::wstring_view text, bool* hasWords) {
    return canonical(text, true, hasWords);
}

}  // namespace Zuv
