#pragma once

#include <filesystem>
#include <stdexcept>
#include <string_view>
#include <vector>

#include "zuvcore/geometry.h"

// What a DXF file is written in: groups of a number, which tells the meaning, and a value, each on its own
// line.
namespace Zuv {

struct DxfGroup {
    int code = 0;
    std::string_view value;

    // Throw a BadRecord for what isn't a finite number.
    double number() const;
    int integer() const;
};

// A value of a record makes no sense. The record can be left out, and reading goes on.
struct BadRecord : std::runtime_error {
    BadRecord() : std::runtime_error("a value makes no sense") {}
};

// The groups of a file, or of a part of it, in their order.
class DxfGroups {
public:
    DxfGroups(const std::filesystem::path& file, std::string_view text) : file_(file), text_(text) {}

    bool next(DxfGroup& group);  // false at the end; a BadFile for what is no group
    std::size_t position() const { return position_; }
    void goTo(std::size_t position) { position_ = position; }
    [[noreturn]] void fail(const wchar_t* reason) const;  // a BadFile that names the line

private:
    bool line(std::string_view& result);

    const std::filesystem::path& file_;
    std::string_view text_;
    std::size_t position_ = 0;
};

// A group with the number 0, which names the kind, and all that belong to it.
struct DxfRecord {
    std::string_view kind;
    std::vector<DxfGroup> groups;
    std::size_t start = 0;  // in the text

    bool read(DxfGroups& source);

    const DxfGroup* find(int code) const;  // the first one, or null
    double number(int code, double otherwise = 0) const;
    int integer(int code, int otherwise = 0) const;
    std::string_view text(int code) const;
    Point<3> point(int code, const Point<3>& otherwise = {}) const;  // y is at code + 10, z at code + 20
    Vector<3> normal() const;                                        // of the plane that it was drawn in
};

}  // namespace Zuv
