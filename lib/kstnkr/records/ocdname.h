#pragma once

#include <string>
#include <string_view>

// Names of object classes: up to six words, with colons between them and one behind a single word.
namespace Zuv {

// The name that a text stands for, whatever separates its words; "invalid:name" for one without words.
std::wstring ocdCanonicalName(std::wstring_view text, bool* hasWords = nullptr);
std::wstring ocdCanonicalPattern(std::wstring_view text, bool* hasWords = nullptr);  // with * and ?

}  // namespace Zuv
