#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "zuvcore/errors.h"
#include "zuvcore/geometry.h"

// What a DXF file is written in: groups of a number, which tells the meaning, and a value, each on its own
// line.
namespace Zuv {

// A file that can't be read as a drawing, or what can't be done with one.
struct DrawingError : ZuvError {
    using ZuvError::ZuvError;
};

// A value of a record makes no sense. The record can be left out, and reading goes on.
struct BadRecord : std::runtime_error {
    BadRecord() : std::runtime_error("a value makes no sense") {}
};

struct DxfGroup {
    int code = 0;
    std::string_view value;

    // Throw a BadRecord for what isn't a finite number.
    double number() const;
    int integer() const;
    int colourIndex() const;        // layers that are off have it negative
    std::uint64_t handle() const;   // 0 for none
    std::string_view text() const;  // without the spaces around it
    std::string bytes() const;      // of a value in hexadecimal
};

// The groups of a file, or of a part of it, in their order.
class DxfGroups {
public:
    explicit DxfGroups(std::string_view text) : text_(text) {}

    bool next(DxfGroup& group);  // false after "EOF" and at the end; a DrawingError for what is no group
    std::size_t position() const { return position_; }
    void goTo(std::size_t position) { position_ = position; }
    void skipToRecord();                                  // the next one that looks like it, or the end
    [[noreturn]] void fail(const wchar_t* reason) const;  // a DrawingError that names the line

private:
    bool line(std::string_view& result);

    std::string_view text_;
    std::size_t position_ = 0;
};

// Groups that belong together, asked by their numbers. The first one of a number counts.
struct DxfValues {
    std::vector<DxfGroup> groups;
    std::size_t first = 0;  // those ahead of it are known already

    const DxfGroup* find(int code) const;  // null for none
    double number(int code, double otherwise = 0) const;
    int integer(int code, int otherwise = 0) const;
    bool flag(int code, bool otherwise) const { return integer(code, otherwise) != 0; }
    double degrees(int code) const;  // as radians
    std::string_view text(int code) const;
    std::uint64_t handle(int code) const;  // 0 for none
    double height(int code) const;         // z, which files before release 11 only tell once, for all points
    Point<3> point(int code, const Point<3>& otherwise = {}) const;  // y is at code + 10, z at code + 20
    Point<2> point2(int code, const Point<2>& otherwise = {}) const;
    Vector<3> normal() const;                      // of the plane that it was drawn in
    std::vector<Point<3>> points(int code) const;  // all that have the number
    std::vector<double> numbers(int code) const;

    DxfValues subclass(std::string_view name) const;  // what one class of the object's ancestry says

private:
    double numberAfter(const DxfGroup* group, std::size_t steps, int code) const;
};

// A group with the number 0, which names the kind, and all that belong to it.
struct DxfRecord : DxfValues {
    std::string_view kind;
    std::size_t start = 0;  // in the text
    bool hasReactors = false;
    std::uint64_t extensions = 0;    // the object's own dictionary
    std::vector<DxfGroup> extended;  // what programs add
    std::vector<DxfGroup> embedded;  // another object that belongs to this one

    bool read(DxfGroups& source);
    DxfValues extendedBy(std::string_view program) const;

private:
    void readBraces(const DxfGroup& opening, DxfGroups& source);
};

}  // namespace Zuv
