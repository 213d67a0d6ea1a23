#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <string>
#include <string_view>

#include "platform/errors.h"

namespace Platform {

// Numbered texts from a .strings file:
//
//     /* the program's name */
//     "10000" = "Tessavel";
//
// The file is UTF-8; \" \\ \n \r \t and \U0041 stand for what they do in C. Once loaded it may be read from
// any thread.
class TextTable {
public:
    // Adds the file's texts; a later file's text replaces an earlier one. When a line is wrong
    // (DamagedContents), the texts before it are there, and errorLine() tells which it is.
    Status load(const std::filesystem::path& file);
    Status parse(std::string_view contents);
    int errorLine() const { return _errorLine; }

    // Null when the table has no such text.
    const std::wstring* find(std::uint32_t number) const;

    const std::map<std::uint32_t, std::wstring>& all() const { return _texts; }

private:
    std::map<std::uint32_t, std::wstring> _texts;
    int _errorLine = 0;
};

}  // namespace Platform
