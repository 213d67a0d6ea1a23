#pragma once

#include <cstdint>
#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

// An FBX file, binary or text, is a tree of named elements with values. Nothing is copied out of the file's
// bytes until somebody asks for it: they must outlive the tree.
namespace Zuv::Fbx {

// The file is cut short, damaged or no FBX file at all. Line 0: a binary file, which has none.
class FormatError : public std::runtime_error {
public:
    explicit FormatError(const char* text, std::size_t itsLine = 0)
        : std::runtime_error(text), line(itsLine) {}
    std::size_t line;
};

// Called now and then during long work. To stop it, throw.
using Checkpoint = std::function<void()>;

class Value {
public:
    // As binary files mark them, and what only text files have.
    enum Kind : char {
        None = 0,
        Bool = 'C',
        Short = 'Y',
        Int = 'I',
        Long = 'L',
        Float = 'F',
        Double = 'D',
        String = 'S',
        Bytes = 'R',
        BoolArray = 'b',
        ByteArray = 'c',
        IntArray = 'i',
        LongArray = 'l',
        FloatArray = 'f',
        DoubleArray = 'd',
        NumberRun = '*',   // many single numbers of a binary file, each with its mark
        NumberText = '1',  // one number or many, with commas in between
        Word = 'w',        // a text without quotes
    };

    Value() = default;
    Value(Kind kind, std::string_view bytes) : kind_(kind), bytes_(bytes) {}

    Kind kind() const { return kind_; }
    bool isNumber() const;
    bool isText() const { return kind_ == String || kind_ == Word; }

    // What isn't of the kind asked for gives 0 or nothing.
    double real() const;
    std::int64_t integer() const;
    std::string_view text() const { return isText() ? bytes_ : std::string_view(); }
    std::string_view bytes() const { return bytes_; }

private:
    Kind kind_ = None;
    std::string_view bytes_;
};

struct Element {
    std::string_view name;
    std::vector<Value> values;
    std::vector<Element> children;

    // The first child of that name, or null.
    const Element* find(std::string_view childName) const;
    // Nothing where there are fewer values.
    Value value(std::size_t i) const { return i < values.size() ? values[i] : Value(); }

    // All the element's numbers, whichever way the file holds them. Throws where they are damaged.
    std::vector<double> reals(const Checkpoint& checkpoint = {}) const;
    std::vector<std::int32_t> integers(const Checkpoint& checkpoint = {}) const;
    std::vector<std::int64_t> longs(const Checkpoint& checkpoint = {}) const;
};

// The numbers of a child; empty when there is no such child.
std::vector<double> RealsOf(const Element& parent, std::string_view child, const Checkpoint& checkpoint = {});
std::vector<std::int32_t> IntegersOf(const Element& parent, std::string_view child,
                                     const Checkpoint& checkpoint = {});

// The root has neither name nor values.
Element ParseFile(std::string_view contents, const Checkpoint& checkpoint = {});

// What ParseFile calls for the two kinds of file.
bool IsBinary(std::string_view contents);
Element ParseBinary(std::string_view contents, const Checkpoint& checkpoint);
Element ParseText(std::string_view contents, const Checkpoint& checkpoint);

// Files nest a few levels deep. One that goes on and on would use up the stack.
inline constexpr int DeepestLevel = 100;
// Lists of single numbers longer than this are kept as one value.
inline constexpr std::size_t LongestListOfValues = 16;

}  // namespace Zuv::Fbx
