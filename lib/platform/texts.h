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
// The file is UTF-8; \" \\ \n and \t stand for what they do in C. Once loaded it may be read from any thread.
class TextTable {
public:
    // Adds the file's texts; one that is there already is replaced. DamagedContents when a line is wrong (the
    // texts before it are there) or the file holds a number twice (the last counts): errorLine() tells where.
    Status load(const std::filesystem::path& file);
    Status parse(std::string_view contents);
    int errorLine() const { return errorLine_; }

    // Null when the table has no such text.
    const std::wstring* find(std::uint32_t number) const;

    const std::map<std::uint32_t, std::wstring>& all() const { return texts_; }

private:
    std::map<std::uint32_t, std::wstring> texts_;
    int errorLine_ = 0;
};

}  // namespace Platform
